#include "ui/character/RevampedCharacterWindow.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/MerchantDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/filter/Filter.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ServiceBook.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Text.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"

using namespace EsConstants;

namespace {

// Shows the message of the first failed check and returns true. Returns false if all checks passed.
bool showFirstError(std::initializer_list<std::pair<bool, std::string>> checks) {
  for (const auto& [failed, message] : checks) {
    if (!failed) continue;
    DialogManager::showError(message);
    return true;
  }
  return false;
}

bool isInvalid(const std::string& text) {
  return !Filter::allow(text) || std::ssize(text) > RevampedCharacterWindow::INPUT_MAX_CHARS;
}

}  // namespace

RevampedCharacterWindow::RevampedCharacterWindow() : BasicWindow({.title = "PLAYER INFO"}) {
  setContent(Art::create("RevampedCharacterWindow"));
  for (const auto& [name, text] :
       {std::pair("nameTxt", player().name()), {"idTxt", player().playerID()}}) {
    field(name).setAllowed(Util::NAME_RESTRICTIONS);
    field(name).setMaxLength(INPUT_MAX_CHARS);
    field(name).setText(text);
  }
  DisplayObject& saveName = content().child("saveNameBtn");
  Util::onClick(saveName, this, &RevampedCharacterWindow::askToRename);
  Util::onClick(content().child("saveIdBtn"), this, &RevampedCharacterWindow::changeID);

  // Disable the button until the number of previous name changes is known, because the price
  // depends on it.
  Util::disableButton(&saveName);
  ask(CharacterDALC::getPriorNameChanges(player().id()), this, [this, &saveName](DALCEvent& reply) {
    earlierNames_ = static_cast<int>(reply.esob.getObjects(PRIOR_NAMES).size());
    Util::enableButton(&saveName);
  });
}

void RevampedCharacterWindow::askToRename() {
  const std::string name = field("nameTxt").text();
  const Record<ServiceRef> service = ServiceBook::getNameChange(earlierNames_);
  if (showFirstError({{name.empty(), LangBook::lookupString("error", "player_name1")},
                      {sameIgnoringCase(name, player().name()),
                       LangBook::lookupString("error", "player_name2")},
                      {name.starts_with("MOD") || name.starts_with("DEV"),
                       LangBook::lookupString("error", "player_name3")},
                      {isInvalid(name), LangBook::lookupString("error", "player_name4")},
                      {!service, LangBook::lookupString("error", "player_name5")}}))
    return;
  DialogManager::ask(
      LangBook::lookupString("character", "name_change_title"),
      LangBook::lookupString("character", "name_change_msg", service->costCredits(),
                             CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS)),
      this, [this, service, name] { rename(*service, name); });
}

void RevampedCharacterWindow::rename(const ServiceRef& service, const std::string& name) {
  const auto apply = [name](DALCEvent& reply) {
    GameAnalytics::track(GameAnalyticsEventIDs::CHARACTER_NAME_CHANGED);
    player().setName(name);
    creditTotals(reply.esob);
  };
  const auto renamed = [this] {
    ++earlierNames_;
    AudioManager::playSound(SoundRef::PURCHASE);
    Util::flash(&field("nameTxt"));
  };
  // The reply contains the player's current balances even if the request fails.
  ask(MerchantDALC::doBuyService(service.id(), CurrencyRef::CURRENCY_CREDITS, 1, name), this,
      renamed, {.apply = apply, .failed = [](DALCEvent& reply) { creditTotals(reply.esob); }});
}

void RevampedCharacterWindow::changeID() {
  const std::string id = field("idTxt").text();
  if (showFirstError({{id.empty(), LangBook::lookupString("error", "player_id1")},
                      {sameIgnoringCase(id, player().playerID()),
                       LangBook::lookupString("error", "player_id2")},
                      {isInvalid(id), LangBook::lookupString("error", "player_id3")}}))
    return;
  const auto changed = [this] {
    field("idTxt").setText(player().playerID());
    DialogManager::showSuccess(
        LangBook::lookupString("character", "playerid_change_msg", player().playerID()));
  };
  ask(CharacterDALC::doChangePlayerID(id), this, changed, {.apply = [](DALCEvent& reply) {
        player().setPlayerID(reply.esob.getString(CHARACTER_PLAYER_ID));
        Droskans::SAVE_STATE().setLastPlayerID(player().playerID());
      }});
}
