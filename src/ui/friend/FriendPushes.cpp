/*
 * Applies the server's messages about friends to the player's data and announces some of them. The
 * constructor binds a handler to each kind of message, and the handlers change only the current
 * player, whose listeners refresh the windows. Requests, new friends and logins are also broadcast
 * as notifications; logouts, removals and the list of online friends are applied silently.
 */
#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "ui/game/GameNotification.h"
#include "ui/menu/MenuPushes.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

namespace {

class FriendPushes : public MenuPushes {
 public:
  explicit FriendPushes(MenuScreen& menu);

 private:
  void onReceiveRequest(Message message);
  void onFriendAdded(Message message);
  void onFriendLogin(Message message);
  void onFriendLogout(Message message);
  void onFriendRemoved(Message message);
  void onFriendsOnline(Message message);
};

FriendPushes::FriendPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<FriendDALC>(FriendDALCEvent::RECEIVE_REQUEST, &FriendPushes::onReceiveRequest);
  take<FriendDALC>(FriendDALCEvent::FRIEND_ADDED, &FriendPushes::onFriendAdded);
  take<FriendDALC>(FriendDALCEvent::FRIEND_LOGIN, &FriendPushes::onFriendLogin);
  take<FriendDALC>(FriendDALCEvent::FRIEND_LOGOUT, &FriendPushes::onFriendLogout);
  take<FriendDALC>(FriendDALCEvent::FRIEND_REMOVED, &FriendPushes::onFriendRemoved);
  take<FriendDALC>(FriendDALCEvent::FRIENDS_ONLINE, &FriendPushes::onFriendsOnline);
  // Sent last, when the handlers above are already in place.
  FriendDALC::doCheckFriendsAchievements();
}

void FriendPushes::onReceiveRequest(Message message) {
  const RequestData request = RequestData::fromEsObject(message);
  player().addRequestData(request);
  // The name was chosen by another player, so it is escaped before it goes into the notification's
  // markup.
  broadcast(request.charID, Util::escapeHTML(request.name), GameNotification::TYPE_FRIEND_REQUEST);
}

void FriendPushes::onFriendAdded(Message message) {
  const Ref<FriendData> added = FriendData::fromEsObject(message);
  player().addFriendData(added);
  broadcast(added->charID(), Util::escapeHTML(added->name()), GameNotification::TYPE_FRIEND_ACCEPT);
}

void FriendPushes::onFriendLogin(Message message) {
  if (!message.has(CHARACTER_ID)) return;

  const Ref<FriendData> known = player().getFriendData(message.getInteger(CHARACTER_ID));
  // A login by someone who isn't in the player's list changes nothing and isn't announced.
  if (!known) return;

  player().setFriendOnline(known->charID(), true);
  broadcast(known->charID(), Util::escapeHTML(known->name()), GameNotification::TYPE_FRIEND_LOGIN);
}

void FriendPushes::onFriendLogout(Message message) {
  player().setFriendOnline(message.getInteger(CHARACTER_ID), false);
}

void FriendPushes::onFriendRemoved(Message message) {
  if (message.has(CHARACTER_ID)) player().removeFriendData(message.getInteger(CHARACTER_ID));
}

// Only marks friends as online. Those whose ids are missing from the message keep their state, and
// an empty list changes nothing.
void FriendPushes::onFriendsOnline(Message message) {
  if (!message.has(FRIEND_CHARID)) return;
  for (int id : message.getIntegers(FRIEND_CHARID)) player().setFriendOnline(id, true);
}

// Registers the class during static initialization. Nothing outside can name it, as it is in an
// unnamed namespace.
const bool registered = MenuPushes::add<FriendPushes>();

}  // namespace
