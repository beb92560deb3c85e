/*
 * Shows the player's friends as clickable tiles and reports the id of the one pressed through a
 * callback. Changes to the chat notifications or the current chat partner call invalidate(), which
 * schedules one update() for the next frame. That sorts the friends afresh and gives the RowList
 * matching entries and tiles. While the mouse button is down, update() keeps postponing itself.
 */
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
  // The state is read once, here. A tile doesn't follow later changes, so the list has to be
  // renewed to show them.
  FriendListTile(const FriendData& data, bool chatting)
      : PlayerTile("FriendListTile", data.charID(), data.name(), data.guildInitials()) {
    constexpr Color darkBlue = 0x2D3F76;
    child("onlineIcon").setVisible(data.online());
    child("offlineIcon").setVisible(data.offline());
    if (data.offline()) Util::adjustColor(&child("medalMC"), 0.45, darkBlue);

    const bool unread = ChatNotificationManager::hasUnread(data);
    child("chattingIcon").setVisible(chatting);
    child("unreadIcon").setVisible(unread);
    Util::setGlow(&child("plate"), unread, {.inner = true});
    Util::makeClickable(*this);
  }
};

class FriendListRequestTile : public GameSprite {
 public:
  explicit FriendListRequestTile(int count) {
    Art::fill(*this, "FriendListRequestTile");
    // One request gives "1 NEW FRIEND REQUEST", two give "2 NEW FRIEND REQUESTS".
    const std::string what = count > 1 ? " NEW FRIEND REQUESTS" : " NEW FRIEND REQUEST";
    Util::setFittedText(child<TextField>("countTxt"), std::to_string(count) + what);
    Util::makeClickable(*this);
    Util::onClick(*this, this, [] { DialogManager::showDialog(make<FriendRequestWindow>()); });
  }
};

// Returns the player's friends by name, first those who are online.
std::vector<Ref<FriendData>> sortedFriends() {
  // This is a copy, so sorting leaves the player's own list in its order.
  std::vector<Ref<FriendData>> friends = player().friends();
  // False sorts before true, so an online "Zoe" comes before an offline "Adam". Names are compared
  // by character code, which puts "Zoe" before "adam".
  std::ranges::sort(friends, {}, [](const Ref<FriendData>& each) {
    return std::pair(each->offline(), std::string_view(each->name()));
  });
  return friends;
}

// Returns an entry for each tile. The list uses their ids to notice whether the tiles have moved.
std::vector<RequestData> entriesFor(const std::vector<Ref<FriendData>>& friends, bool anyRequests) {
  std::vector<RequestData> entries;
  if (anyRequests) entries.emplace_back();  // the tile for new requests, with the id 0
  for (const Ref<FriendData>& each : friends) entries.push_back({each->charID(), each->name()});
  return entries;
}

}  // namespace

// `list_` refers to the RowList that has just been added as a child. The first update() is called
// directly, so the tiles don't wait for a frame.
FriendList::FriendList(double width, double height, int columns, Pick pick)
    : list_(add(make<RowList>(width, height,
                              RowList::Layout{.pitch = PlayerTile::PITCH, .columns = columns}))),
      pick_(std::move(pick)) {
  list_.setEmptyText("No friends yet. Press a name in the chat to ask!", "FriendlyPets");
  ChatNotificationManager::watch(this, {this, &FriendList::invalidate});
  update();
}

// The placeholder gives both the size and the position of the list.
FriendList& FriendList::in(DisplayObject& placeholder, int columns, Pick pick) {
  const auto list =
      make<FriendList>(placeholder.width(), placeholder.height(), columns, std::move(pick));
  Util::usePlaceHolderPosition(&placeholder, list);
  return *list;
}

// The mark for the current partner is set when a tile is created, hence the renewal. No tile is
// marked while the id is 0, unless a friend has that id.
void FriendList::setCurrentlyChatting(int charID) {
  chatting_ = charID;
  invalidate();
}

// Updates the list in the next frame, because a single message may change many friends.
void FriendList::invalidate() { Loop::phases().once(event::frame, this, &FriendList::update); }

void FriendList::update() {
  // Wait until the mouse button is released. Otherwise the click would be lost.
  if (stage() && stage()->pointerPressed()) return invalidate();

  const std::vector<Ref<FriendData>> friends = sortedFriends();
  const int requests = player().requests().size();
  const bool anyRequests = requests > 0;
  // Indices must match those of entriesFor(). With 2 requests and 3 friends there are 4 entries:
  // index 0 is the request tile and index 3 shows friends[2]. The function holds its own copy of
  // the sorted friends, so the indices stay right if the player's list changes.
  list_.renew(entriesFor(friends, anyRequests), [=, this](int index) -> Ref<DisplayObject> {
    if (!anyRequests) return createTile(friends[index]);

    // The tile for new requests comes before the friends.
    if (index == 0) return make<FriendListRequestTile>(requests);
    return createTile(friends[index - 1]);
  });
}

Ref<DisplayObject> FriendList::createTile(const Ref<FriendData>& data) {
  const int charID = data->charID();
  const auto tile = make<FriendListTile>(*data, charID == chatting_);
  // Only the id is kept, so whoever handles the pick looks up the friend as they are at that
  // moment.
  Util::onClick(*tile, this, [this, charID] { pick_(charID); });
  return tile;
}
