/*
 * Shows the player's current name and id in two editable fields and sends changes of either to the
 * server. Input is checked locally first, and the first problem found appears as an error dialog
 * instead of a request. A name change is a purchase: the number of earlier changes selects the
 * service, the player confirms its price, and the reply updates the name and the balances. An id
 * change is sent at once, and the server's reply decides which id is stored.
 */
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

// Keys of the error messages.
constexpr const char *NAME_MISSING = "player_name1", *NAME_UNCHANGED = "player_name2",
                     *NAME_RESERVED = "player_name3", *NAME_INVALID = "player_name4",
                     *NO_NAME_CHANGE_FOR_SALE = "player_name5";
constexpr const char *ID_MISSING = "player_id1", *ID_UNCHANGED = "player_id2",
                     *ID_INVALID = "player_id3";

// Both values share this check. A text of 45 chars passes if the filter allows it, and one of 46
// fails.
bool isInvalid(const std::string& text) {
  return !Filter::allow(text) || std::ssize(text) > RevampedCharacterWindow::INPUT_MAX_CHARS;
}

// Returns the key of the error message, or null if the player may use the name.
const char* problemWithName(const std::string& name) {
  const bool isReservedForStaff = name.starts_with("MOD") || name.starts_with("DEV");
  // The order decides which message appears when several rules are broken. A player called
  // "MODRex" who saves that name again is told that it is unchanged, not that it is reserved. The
  // prefix test is case sensitive: "MODRex" is reserved, but "Modesty" goes on to the filter.
  if (name.empty()) return NAME_MISSING;
  if (sameIgnoringCase(name, player().name())) return NAME_UNCHANGED;
  if (isReservedForStaff) return NAME_RESERVED;
  if (isInvalid(name)) return NAME_INVALID;
  return nullptr;
}

// Returns the key of the error message, or null if the player may use the id.
const char* problemWithID(const std::string& id) {
  if (id.empty()) return ID_MISSING;
  if (sameIgnoringCase(id, player().playerID())) return ID_UNCHANGED;
  if (isInvalid(id)) return ID_INVALID;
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
  // If the request fails, the button stays disabled, because `earlierNames_` would still be 0 and
  // could select the wrong price.
  ask(CharacterDALC::getPriorNameChanges(player().id()), this, [this, &saveName](DALCEvent& reply) {
    // Just the number of entries matters. With two earlier names, the next change is looked up as
    // getNameChange(2).
    earlierNames_ = static_cast<int>(reply.esob.getObjects(PRIOR_NAMES).size());
    Util::enableButton(&saveName);
  });
}

void RevampedCharacterWindow::fillField(const char* name, const std::string& text) {
  field(name).setAllowed(Util::NAME_RESTRICTIONS);
  // This is the same limit that isInvalid checks again when the player saves.
  field(name).setMaxLength(INPUT_MAX_CHARS);
  field(name).setText(text);
}

// Validates the name, finds the service for the current number of changes and asks for
// confirmation. Nothing is sent until the player agrees.
void RevampedCharacterWindow::askToRename() {
  const std::string name = field("nameTxt").text();
  if (const char* problem = problemWithName(name)) return showProblem(problem);
  const Record<ServiceRef> service = ServiceBook::getNameChange(earlierNames_);
  if (!service) return showProblem(NO_NAME_CHANGE_FOR_SALE);

  const std::string question =
      LangBook::lookupString("character", "name_change_msg", service->costCredits(),
                             CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS));
  // The callback holds copies of the service and the name, so the player gets the name and the
  // price that the question was about, even if the field is edited in the meantime.
  DialogManager::ask(LangBook::lookupString("character", "name_change_title"), question, this,
                     [this, service, name] { rename(*service, name); });
}

void RevampedCharacterWindow::rename(const ServiceRef& service, const std::string& name) {
  // The new name is the requested one, while the balances come from the reply. The lambda doesn't
  // use the window, in contrast to onRenamed, which handles the visible part.
  const auto storeName = [name](DALCEvent& reply) {
    GameAnalytics::track(GameAnalyticsEventIDs::CHARACTER_NAME_CHANGED);
    player().setName(name);
    creditTotals(reply.esob);
  };
  // The reply contains the player's current balances even if the request fails.
  const auto storeBalances = [](DALCEvent& reply) { creditTotals(reply.esob); };

  constexpr int quantity = 1;
  // The name travels with the purchase, so paying and renaming are a single request.
  ask(MerchantDALC::doBuyService(service.id(), CurrencyRef::CURRENCY_CREDITS, quantity, name), this,
      &RevampedCharacterWindow::onRenamed, {.apply = storeName, .failed = storeBalances});
}

void RevampedCharacterWindow::onRenamed() {
  // Keeps the count in step with the server, so that another change in the same window finds the
  // next service without a new request.
  ++earlierNames_;
  AudioManager::playSound(SoundRef::PURCHASE);
  Util::flash(&field("nameTxt"));
}

void RevampedCharacterWindow::changeID() {
  const std::string id = field("idTxt").text();
  if (const char* problem = problemWithID(id)) return showProblem(problem);

  // Stores the id from the reply, not the typed one, and then copies it to the saved state as the
  // last id used.
  const auto apply = [](DALCEvent& reply) {
    player().setPlayerID(reply.esob.getString(CHARACTER_PLAYER_ID));
    Droskans::SAVE_STATE().setLastPlayerID(player().playerID());
  };
  // Reads the id back from the player, so it relies on `apply` having run first. The field is
  // rewritten because the stored id may differ from what was typed.
  const auto changed = [this] {
    field("idTxt").setText(player().playerID());
    DialogManager::showSuccess(
        LangBook::lookupString("character", "playerid_change_msg", player().playerID()));
  };
  ask(CharacterDALC::doChangePlayerID(id), this, changed, {.apply = apply});
}
