/*
 * Provides a form with which staff print the rewards for a given rank and points, or insert test
 * records into an event. The buttons are connected through bind(), which checks the fields at each
 * click and runs the action only if findMistake() returns an empty string. The actions then read
 * the fields again through typed(), number() and eventType(), so the text fields are the only
 * place where the input is kept. Replies with rewards end up in the scrolled text.
 */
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
      // The capture refers to the text field itself and not to the loop's local name, so it stays
      // valid after the loop.
      field.on(event::change, this, [&field] { Util::resizeText(field, 4); });
    }
  }

 private:
  std::string typed(const char* field) const { return child<TextField>(field).text(); }
  int number(const char* field) const { return toInt(typed(field)); }
  // Lower case makes "PVP" and "pvp" the same type. findMistake() treats a result of 0 as an
  // unknown type.
  int eventType() const { return EventRef::getEventType(lowerCase(typed("eventTypeTxt"))); }

  // Runs the action when the button is clicked, or shows an error if a field is invalid.
  void bind(const char* button, void (AdminTestEventContent::*action)()) {
    // The check runs at the time of the click, so it sees the current text and not what the fields
    // held when the button was connected.
    child(button).on(event::click, this, [this, action] {
      const std::string mistake = findMistake();
      if (mistake.empty())
        (this->*action)();
      else
        DialogManager::showError(mistake);
    });
  }

  // Returns what is wrong with the first invalid field, as HTML, or an empty string.
  std::string findMistake() const {
    // The checks run from top to bottom and stop at the first failure, so the user sees one
    // mistake at a time.
    const std::string mustBePositive =
        " is not a valid amount. Must be an integer value greater than 0.";
    const auto quoted = [this](const char* field) { return Util::escapeHTML(typed(field)); };

    if (eventType() == 0) return quoted("eventTypeTxt") + " does not have a valid event type ID.";
    if (number("eventIDTxt") <= 0)
      return quoted("eventIDTxt") +
             " is not a valid event ID. IDs must be an integer value greater than 0.";
    if (number("numPeople") <= 0) return "Num: " + quoted("numPeople") + mustBePositive;
    // Unlike the maximum, the minimum may be 0.
    if (number("minPoints") < 0)
      return "Min-Points: " + quoted("minPoints") +
             " is not a valid amount. Must be an integer value greater than or equal to 0.";
    if (number("maxPoints") <= 0) return "Max-Points: " + quoted("maxPoints") + mustBePositive;
    // Only 0 is rejected, because negative numbers select percent rewards: both 10 and -10 pass.
    if (number("rankTxt") == 0)
      return quoted("rankTxt") +
             " is not a valid rank to check at. Ranks must be an integer value greater than 0 or a "
             "negative for checking percent rewards.";
    return "";
  }

  void checkRewards() {
    ask(AdminDALC::doRequestRewardsPrintOut(eventType(), number("eventIDTxt"), number("rankTxt"),
                                            number("pointsTxt"), number("guildPointsTxt")),
        this, &AdminTestEventContent::showRewards);
  }

  void showRewards(DALCEvent& reply) {
    constexpr auto key = EsConstants::ADMIN_EVENT_TEST_REWARDS_PRINT_OUT;
    // A reply without a printout leaves the previous text and the hint as they are.
    if (!reply.esob.has(key)) return;
    printOut_->setText(reply.esob.getString(key));
    // The hint is only needed until the first printout and isn't shown again.
    child("emptyHint").setVisible(false);
  }

  void showTypes() {
    const auto panel = Art::create("AdminEventTypes");
    panel->child<TextField>("typesTxt")
        .setText("pvp\narena\narenaguild\ngvg\npve\nfvf\ngve\nraid\nholdpoint");
    DialogManager::showDialog(
        make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "Event Types"}, panel));
  }

  // Builds the question from the current fields. With 20 in the number field it begins "Are you
  // sure you want to insert 20 records to the". Guild arenas get their own wording, because there
  // a record stands for a guild and not for a player.
  void askToInsert() {
    std::string question = "Are you sure you want to insert " +
                           std::to_string(number("numPeople")) + " records to the ";
    if (eventType() == EventRef::EVENT_TYPE_ARENA_GUILD)
      question += "Guild Arena Event? Keep in mind you are inserting 1 record per guild.";
    else
      question += typed("eventTypeTxt") + " Event?";
    DialogManager::ask("Confirm", question, this, [this] { insert(); });
  }

  void insert() {
    // The call returns its error code directly, so a refusal is reported here without waiting for
    // a reply. 0 means that there was no error.
    const int error =
        AdminDALC::doInsertDummysForEvent(eventType(), number("eventIDTxt"), number("numPeople"),
                                          number("minPoints"), number("maxPoints"));
    if (error != 0) DialogManager::showError("You cannot insert records on this platform.");
  }

  // Set in the constructor, before a click can lead to showRewards().
  ScrolledText* printOut_;
};

}  // namespace

AdminEventTestWindow::AdminEventTestWindow() : BasicWindow({.title = "Event Testing"}) {
  setContent(make<AdminTestEventContent>());
}
