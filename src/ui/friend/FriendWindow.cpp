/*
 * Runs the friend window: the list of friends, the field for adding one, and the gifts. update()
 * refreshes what depends on the friends or on the typed text, and runs on both kinds of change.
 * The gift count comes from the server instead: doGiftCount() shows a waiting state, and
 * showGiftCount() replaces it when the reply arrives.
 */
#include "ui/friend/FriendWindow.h"

#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/friend/FriendData.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/character/PlayerActions.h"
#include "ui/character/RevampedCharacterWindow.h"
#include "ui/friend/FriendList.h"
#include "ui/friend/FriendOptionsWindow.h"
#include "ui/item/ItemListWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Keys.h"
#include "utility/Format.h"
#include "utility/Markup.h"

namespace {

// Lets the menu open this window through MenuOpeners, without including its header.
const AtStartup registration([] {
  MenuOpeners::get().friends = [] { return make<FriendWindow>(); };
});

}  // namespace

FriendWindow::FriendWindow() : BasicWindow({.title = "Friends"}) {
  setContent(Art::create("FriendWindow"));
  constexpr int columns = 2;
  FriendList::in(content().child("placeholderFriends"), columns, [](int charID) {
    // The friend may have been removed since the tile was made. Then the click does nothing.
    if (const Ref<FriendData> picked = player().getFriendData(charID))
      DialogManager::showDialog(make<FriendOptionsWindow>(picked));
  });
  Util::setFittedText(content().child<TextField>("ownIdTxt"), "Your ID: " + player().playerID());
  Util::onClick(content().child("addBtn"), this, &FriendWindow::addFriend);
  Util::onClick(content().child("collectBtn"), this, &FriendWindow::collect);
  Util::onClick(content().child("giftAllBtn"), this, &FriendWindow::giftAll);
  player().on(CharacterEvent::FRIEND_CHANGE, this, [this] { update(); });
  // Clears the field before update() reads it, so the hint is visible at first.
  setUpInput();
  update();
  doGiftCount();
}

void FriendWindow::setUpInput() {
  auto& input = content().child<TextField>("friendNameTxt");
  input.setText("");
  input.setMaxLength(RevampedCharacterWindow::INPUT_MAX_CHARS);
  input.on(event::change, this, [this] { update(); });
  Util::onEnter(input, this, [this] { addFriend(); });
  // Keeps the hint from taking clicks that are meant for the field.
  content().child("hintTxt").mouseEnabled = false;
}

void FriendWindow::update() {
  const std::size_t count = player().friends().size();
  const std::string share =
      std::to_string(count) + "/" + std::to_string(VariableBook::friendsMax());
  content().child<TextField>("friendCountTxt").setText(share);
  Util::enableButton(&content().child("giftAllBtn"), count > 0);
  // The hint gives way as soon as something is typed and returns when the field is blank.
  content().child("hintTxt").setVisible(content().child<TextField>("friendNameTxt").blank());
}

void FriendWindow::addFriend() {
  auto& input = content().child<TextField>("friendNameTxt");
  // " 123 " becomes "123", and an entry of nothing but spaces counts as empty.
  const std::string playerID = Util::trimSpacing(input.text());
  if (playerID.empty())
    return DialogManager::showError(LangBook::lookupString("error", "friend_id"));

  input.select(0, input.length());  // typing another id replaces this one
  sendFriendRequest(playerID);
}

// Requests the number of gifts. Until the server has replied, gifts can't be collected, and dots
// replace their number.
void FriendWindow::doGiftCount() {
  Util::enableButton(&content().child("collectBtn"), false);
  content().child("shineMC").setVisible(false);
  content().child<TextField>("giftCountTxt").setText("...");

  const auto show = [this](DALCEvent& reply) {
    // A reply without a count is taken as 0, which leaves the button disabled.
    showGiftCount(reply.esob.getInteger(EsConstants::FRIEND_GIFT_COUNT, 0));
  };
  // Runs in the background. If it fails, no error is shown, and the dots and the disabled button
  // remain.
  ask(FriendDALC::doLoadGiftCount(), this, show, {.loading = false, .showError = false});
}

void FriendWindow::showGiftCount(int count) {
  Util::setFittedText(content().child<TextField>("giftCountTxt"), Util::numberFormat(count));
  Util::enableButton(&content().child("collectBtn"), count > 0);
  content().child("shineMC").setVisible(count > 0);
}

void FriendWindow::collect() {
  // The reward is credited in `apply`, which captures nothing and so doesn't depend on this
  // window, while showCollected() does.
  ask(FriendDALC::doClaimGifts(), this, &FriendWindow::showCollected,
      {.apply = [](DALCEvent& reply) { creditReward(reply.esob); }});
}

void FriendWindow::showCollected(DALCEvent& reply) {
  // All gifts have just been claimed, so the count is set without asking the server again. This
  // also disables the button.
  showGiftCount(0);
  constexpr bool opensItems = true;
  DialogManager::showDialog(
      make<RevampedItemSelectWindow>(itemsOf(reply.esob), "Gifts Claimed", opensItems));
}

void FriendWindow::giftAll() {
  constexpr int nobody = 0;
  constexpr bool toAll = true;
  // With `toAll` set, the id names no recipient, so 0 is passed.
  ask(FriendDALC::doSendGift(nobody, toAll), this,
      [] { DialogManager::showSuccess(LangBook::lookupString("friend", "gift_sent")); });
}
