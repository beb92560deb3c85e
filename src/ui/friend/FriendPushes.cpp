#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "ui/game/GameNotification.h"
#include "ui/menu/MenuPushes.h"
#include "utility/ForeignText.h"

using namespace EsConstants;

namespace {

class FriendPushes : public MenuPushes {
 public:
  explicit FriendPushes(MenuScreen& menu);

 private:
  void onReceiveRequest(Message news);
  void onFriendAdded(Message news);
  void onFriendLogin(Message news);
  void onFriendLogout(Message news);
  void onFriendRemoved(Message news);
  void onFriendsOnline(Message news);
};

FriendPushes::FriendPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<FriendDALC>(FriendDALCEvent::RECEIVE_REQUEST, &FriendPushes::onReceiveRequest);
  take<FriendDALC>(FriendDALCEvent::FRIEND_ADDED, &FriendPushes::onFriendAdded);
  take<FriendDALC>(FriendDALCEvent::FRIEND_LOGIN, &FriendPushes::onFriendLogin);
  take<FriendDALC>(FriendDALCEvent::FRIEND_LOGOUT, &FriendPushes::onFriendLogout);
  take<FriendDALC>(FriendDALCEvent::FRIEND_REMOVED, &FriendPushes::onFriendRemoved);
  take<FriendDALC>(FriendDALCEvent::FRIENDS_ONLINE, &FriendPushes::onFriendsOnline);
  FriendDALC::doCheckFriendsAchievements();
}

void FriendPushes::onReceiveRequest(Message news) {
  const RequestData request = RequestData::fromEsObject(news);
  player().addRequestData(request);
  broadcast(request.charID, Util::escapeHTML(request.name), GameNotification::TYPE_FRIEND_REQUEST);
}

void FriendPushes::onFriendAdded(Message news) {
  const Ref<FriendData> added = FriendData::fromEsObject(news);
  player().addFriendData(added);
  broadcast(added->charID(), Util::escapeHTML(added->name()), GameNotification::TYPE_FRIEND_ACCEPT);
}

void FriendPushes::onFriendLogin(Message news) {
  if (!news.has(CHARACTER_ID)) return;
  const Ref<FriendData> known = player().getFriendData(news.getInteger(CHARACTER_ID));
  if (!known) return;
  player().setFriendOnline(known->charID(), true);
  broadcast(known->charID(), Util::escapeHTML(known->name()), GameNotification::TYPE_FRIEND_LOGIN);
}

void FriendPushes::onFriendLogout(Message news) {
  player().setFriendOnline(news.getInteger(CHARACTER_ID), false);
}

void FriendPushes::onFriendRemoved(Message news) {
  if (news.has(CHARACTER_ID)) player().removeFriendData(news.getInteger(CHARACTER_ID));
}

void FriendPushes::onFriendsOnline(Message news) {
  if (!news.has(FRIEND_CHARID)) return;
  for (int id : news.getIntegers(FRIEND_CHARID)) player().setFriendOnline(id, true);
}

const bool entered = MenuPushes::enter<FriendPushes>();

}  // namespace
