#include "ui/friend/FriendList.h"

#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/friend/FriendData.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/FriendRequestWindow.h"
#include "ui/friend/PlayerTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"

namespace {

class FriendListTile : public PlayerTile {
 public:
  FriendListTile(const FriendData& data, bool chatting)
      : PlayerTile("FriendListTile", data.charID(), data.name(), data.guildInitials()) {
    const bool unread = ChatNotificationManager::hasUnread(data);
    child("onlineIcon").setVisible(data.online());
    child("offlineIcon").setVisible(data.offline());
    child("chattingIcon").setVisible(chatting);
    child("unreadIcon").setVisible(unread);
    if (data.offline()) Util::adjustColor(&child("medalMC"), 0.45, 0x2D3F76);
    Util::setGlow(&child("plate"), unread, {.inner = true});
    Util::makeClickable(*this);
  }
};

class FriendListRequestTile : public GameSprite {
 public:
  explicit FriendListRequestTile(int count) {
    Art::fill(*this, "FriendListRequestTile");
    Util::setFittedText(child<TextField>("countTxt"),
                        std::to_string(count) + " NEW FRIEND REQUEST" + (count > 1 ? "S" : ""));
    Util::makeClickable(*this);
    Util::onClick(*this, this, [] { DialogManager::showDialog(make<FriendRequestWindow>()); });
  }
};

}  // namespace

FriendList::FriendList(double width, double height, int columns, Pick pick)
    : list_(add(make<RowList>(width, height,
                              RowList::Layout{.pitch = PlayerTile::PITCH, .columns = columns}))),
      pick_(std::move(pick)) {
  list_.setEmptyText("No friends yet. Press a name in the chat to ask!", "FriendlyPets");
  ChatNotificationManager::watch(this, {this, &FriendList::invalidate});
  update();
}

FriendList& FriendList::in(DisplayObject& placeholder, int columns, Pick pick) {
  const auto list =
      make<FriendList>(placeholder.width(), placeholder.height(), columns, std::move(pick));
  Util::usePlaceHolderPosition(&placeholder, list);
  return *list;
}

void FriendList::setCurrentlyChatting(int charID) {
  chatting_ = charID;
  invalidate();
}

// Updates the list in the next frame, because a single message may change many friends.
void FriendList::invalidate() { Loop::phases().once(event::frame, this, &FriendList::update); }

void FriendList::update() {
  // Wait until the mouse button is released. Otherwise the click would be lost.
  if (stage() && stage()->pointerPressed()) return invalidate();
  std::vector<Ref<FriendData>> friends = player().friends();
  std::ranges::sort(friends, {}, [](const Ref<FriendData>& each) {
    return std::pair(each->offline(), std::string_view(each->name()));
  });
  const int requests = player().requests().size(), first = requests > 0;
  std::vector<RequestData> players(first);
  for (const Ref<FriendData>& each : friends) players.push_back({each->charID(), each->name()});
  list_.renew(players, [=, this](int index) -> Ref<DisplayObject> {
    if (index < first) return make<FriendListRequestTile>(requests);
    const FriendData& data = *friends[index - first];
    const auto tile = make<FriendListTile>(data, data.charID() == chatting_);
    Util::onClick(*tile, this, [this, charID = data.charID()] { pick_(charID); });
    return tile;
  });
}
