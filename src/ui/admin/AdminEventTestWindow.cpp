#include "ui/admin/AdminEventTestWindow.h"

#include "dalcs/AdminDALC.h"
#include "model/event/EventRef.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/ScrolledText.h"
#include "utility/UntrustedText.h"

namespace {

class AdminTestEventContent : public GameSprite {
 public:
  AdminTestEventContent() {
    Art::fill(*this, "AdminTestEventContent");
    printOut_ = &ScrolledText::over(child<TextField>("rewardsTxt"));
    bind("addBtn", &AdminTestEventContent::askToInsert);
    bind("rewardsBtn", &AdminTestEventContent::checkRewards);
    bind("eventTypeBtn", &AdminTestEventContent::showTypes);
    for (const char* name :
         {"eventTypeTxt", "minPoints", "maxPoints", "pointsTxt", "guildPointsTxt"}) {
      TextField& field = child<TextField>(name);
      field.on(event::change, this, [&field] { Util::resizeText(field, 4); });
    }
  }

 private:
  std::string typed(const char* field) const { return child<TextField>(field).text(); }
  int number(const char* field) const { return toInt(typed(field)); }
  int eventType() const { return EventRef::getEventType(lowerCase(typed("eventTypeTxt"))); }

  void bind(const char* button, void (AdminTestEventContent::*action)()) {
    child(button).on(event::click, this, [this, action] {
      if (validateInputs()) (this->*action)();
    });
  }

  bool validateInputs() const {
    const char* positive = " is not a valid amount. Must be an integer value greater than 0.";
    const struct {
      bool fails;
      const char *before, *field, *after;
    } checks[] = {
        {eventType() == 0, "", "eventTypeTxt", " does not have a valid event type ID."},
        {number("eventIDTxt") <= 0, "", "eventIDTxt",
         " is not a valid event ID. IDs must be an integer value greater than 0."},
        {number("numPeople") <= 0, "Num: ", "numPeople", positive},
        {number("minPoints") < 0, "Min-Points: ", "minPoints",
         " is not a valid amount. Must be an integer value greater than or equal to 0."},
        {number("maxPoints") <= 0, "Max-Points: ", "maxPoints", positive},
        {number("rankTxt") == 0, "", "rankTxt",
         " is not a valid rank to check at. Ranks must be an integer value greater than 0 or a "
         "negative for checking percent rewards."}};
    for (const auto& check : checks) {
      if (!check.fails) continue;
      DialogManager::showError(check.before + Util::escapeHTML(typed(check.field)) + check.after);
      return false;
    }
    return true;
  }

  void checkRewards() {
    ask(AdminDALC::doRequestRewardsPrintOut(eventType(), number("eventIDTxt"), number("rankTxt"),
                                            number("pointsTxt"), number("guildPointsTxt")),
        this, [this](DALCEvent& reply) {
          constexpr auto key = EsConstants::ADMIN_EVENT_TEST_REWARDS_PRINT_OUT;
          if (!reply.esob.has(key)) return;
          printOut_->setText(reply.esob.getString(key));
          child("emptyHint").setVisible(false);
        });
  }

  void showTypes() {
    const auto panel = Art::create("AdminEventTypes");
    panel->child<TextField>("typesTxt")
        .setText("pvp\narena\narenaguild\ngvg\npve\nfvf\ngve\nraid\nholdpoint");
    DialogManager::showDialog(
        make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "Event Types"}, panel));
  }

  void askToInsert() {
    const std::string where =
        eventType() == EventRef::EVENT_TYPE_ARENA_GUILD
            ? "Guild Arena Event? Keep in mind you are inserting 1 record per guild."
            : typed("eventTypeTxt") + " Event?";
    DialogManager::ask("Confirm",
                       "Are you sure you want to insert " + std::to_string(number("numPeople")) +
                           " records to the " + where,
                       this, [this] {
                         if (AdminDALC::doInsertDummysForEvent(
                                 eventType(), number("eventIDTxt"), number("numPeople"),
                                 number("minPoints"), number("maxPoints")))
                           DialogManager::showError("You cannot insert records on this platform.");
                       });
  }

  ScrolledText* printOut_;
};

}  // namespace

AdminEventTestWindow::AdminEventTestWindow() : BasicWindow({.title = "Event Testing"}) {
  setContent(make<AdminTestEventContent>());
}
