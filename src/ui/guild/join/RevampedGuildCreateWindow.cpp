/*
 * Shows a form for founding a guild, with a preview of its name and crest, and sends the request.
 * Edits of the name or the initials run update(), which redraws the preview. create() sends
 * nothing until problem() finds no fault with the input. A successful reply updates the player's
 * record through storeFounding(), and the content then removes the window around it.
 */
#include "ui/guild/join/RevampedGuildCreateWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/filter/Filter.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildCrest.h"
#include "ui/guild/join/LocationDropdown.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"
#include "utility/Markup.h"

namespace {

constexpr int maxNameLength = 20;

// Stores the founder as a member, so that GuildPushes doesn't report a new membership.
void storeFounding(DALCEvent& reply) {
  player().setGuildPlayerData(GuildPlayerData::fromEsObject(reply.esob));
  creditTotals(reply.esob);
}

class RevampedGuildCreateContent : public GameSprite {
 public:
  RevampedGuildCreateContent() {
    Art::fill(*this, "RevampedGuildCreateContent");
    Util::showIn(child("placeholderCrest"), crest_);
    restrictInput("guildNameTxt", Util::GUILD_NAME_RESTRICTIONS, maxNameLength);
    restrictInput("guildInitialsTxt", Util::INITIAL_RESTRICTIONS,
                  VariableBook::guildInitialChars());
    location_ = &showLocationDropdown(child("placeholderLocation"));

    Util::showPicture(child("placeholderCurrency"),
                      CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_GOLD));
    Util::setFittedText(child<TextField>("costTxt"),
                        Util::numberFormat(VariableBook::guildCreateCost()));
    Util::onClick(child("createBtn"), this, [this] { create(); });
    update();
  }

  void update() override {
    crest_->setInitials(initials());
    Util::writeName(child<TextField>("previewTxt"),
                    guildName().empty() ? "Your Guild" : guildName());
  }

 private:
  // Limits the characters and the length in the field itself, so problem() only has to look for
  // empty and forbidden texts.
  void restrictInput(const char* name, const char* characters, int maxLength) {
    TextField& field = child<TextField>(name);
    field.setAllowed(characters);
    field.setMaxLength(maxLength);
    field.on(event::change, this, &RevampedGuildCreateContent::update);
  }

  // The preview, the checks and the request all use the trimmed name, so the player sees the name
  // that is sent.
  std::string guildName() { return Util::trimSpacing(child<TextField>("guildNameTxt").text()); }
  std::string initials() { return child<TextField>("guildInitialsTxt").text(); }

  // Returns the key of the error message, or null if the input is valid.
  const char* problem() {
    // The checks for empty texts come first, so the filter never gets one. Only the first problem
    // is reported: if both fields are empty, the key is "guild_name".
    if (guildName().empty()) return "guild_name";
    if (initials().empty()) return "guild_initials";
    if (!Filter::allow(guildName())) return "bad_guild_name";
    if (!Filter::allow(initials())) return "bad_guild_initials";
    return nullptr;
  }

  void create() {
    if (const char* key = problem()) {
      DialogManager::showError(LangBook::lookupString("error", key));
      return;
    }

    // `apply` captures nothing from this form, because the guild has been founded and paid for
    // even if the window closes before the reply arrives.
    ask(GuildDALC::doGuildCreate(guildName(), initials(), chosenLocation(*location_)), this,
        [this] {
          DialogManager::showSuccess(LangBook::lookupString("guild", "create"));
          getParentClass<BasicWindow>()->remove();
        },
        {.apply = [](DALCEvent& reply) { storeFounding(reply); }});
  }

  // The guild has no ID yet, so the crest is made with 0 and gets its initials from update().
  const Ref<GuildCrest> crest_ = make<GuildCrest>(0);
  RevampedDropdown* location_;
};

}  // namespace

RevampedGuildCreateWindow::RevampedGuildCreateWindow()
    : BasicWindow({.title = LangBook::lookupString("guild", "create_guild")}) {
  setContent(make<RevampedGuildCreateContent>());
}
