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

bool isInvalid(const std::string& text) {
  return !Filter::allow(text) || std::ssize(text) > RevampedCharacterWindow::INPUT_MAX_CHARS;
}

// These functions return the key of the error message, or null if the player may use the text.
const char* problemWithName(const std::string& name) {
  const bool reservedForStaff = name.starts_with("MOD") || name.starts_with("DEV");
  if (name.empty()) return "player_name1";
  if (sameIgnoringCase(name, player().name())) return "player_name2";
  if (reservedForStaff) return "player_name3";
  if (isInvalid(name)) return "player_name4";
  return nullptr;
}

const char* problemWithID(const std::string& id) {
  if (id.empty()) return "player_id1";
  if (sameIgnoringCase(id, player().playerID())) return "player_id2";
  if (isInvalid(id)) return "player_id3";
  return nullptr;
}

void showProblem(const char* key) {
  DialogManager::showError(LangBook::lookupString("error", key));
}

}  // namespace

RevampedCharacterWindow::RevampedCharacterWindow() : BasicWindow({.title = "PLAYER INFO"}) {
  setContent(Art::create("RevampedCharacterWindow"));
  fillField("nameTxt", player().name());
  fillField("idTxt", player().playerID());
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

void RevampedCharacterWindow::fillField(const char* name, const std::string& text) {
  field(name).setAllowed(Util::NAME_RESTRICTIONS);
  field(name).setMaxLength(INPUT_MAX_CHARS);
  field(name).setText(text);
}

void RevampedCharacterWindow::askToRename() {
  const std::string name = field("nameTxt").text();
  if (const char* problem = problemWithName(name)) return showProblem(problem);
  const Record<ServiceRef> service = ServiceBook::getNameChange(earlierNames_);
  if (!service) return showProblem("player_name5");  // no name change is for sale

  const std::string question =
      LangBook::lookupString("character", "name_change_msg", service->costCredits(),
                             CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS));
  DialogManager::ask(LangBook::lookupString("character", "name_change_title"), question, this,
                     [this, service, name] { rename(*service, name); });
}

void RevampedCharacterWindow::rename(const ServiceRef& service, const std::string& name) {
  // Runs even if the window has closed, unlike `renamed`.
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
  const auto failed = [](DALCEvent& reply) { creditTotals(reply.esob); };

  constexpr int quantity = 1;
  ask(MerchantDALC::doBuyService(service.id(), CurrencyRef::CURRENCY_CREDITS, quantity, name), this,
      renamed, {.apply = apply, .failed = failed});
}

void RevampedCharacterWindow::changeID() {
  const std::string id = field("idTxt").text();
  if (const char* problem = problemWithID(id)) return showProblem(problem);

  const auto apply = [](DALCEvent& reply) {
    player().setPlayerID(reply.esob.getString(CHARACTER_PLAYER_ID));
    Droskans::SAVE_STATE().setLastPlayerID(player().playerID());
  };
  const auto changed = [this] {
    field("idTxt").setText(player().playerID());
    DialogManager::showSuccess(
        LangBook::lookupString("character", "playerid_change_msg", player().playerID()));
  };
  ask(CharacterDALC::doChangePlayerID(id), this, changed, {.apply = apply});
}
