/*
 * Shows a tile with two buttons for each pending friend request. An answer doesn't touch the tile:
 * it changes the player's requests, and the resulting event rebuilds the list or, when none are
 * left, removes the window.
 */
#include "ui/friend/FriendRequestWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "ui/character/PlayerActions.h"
#include "ui/friend/PlayerTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"

namespace {

class FriendRequestTile : public PlayerTile {
 public:
  explicit FriendRequestTile(const RequestData& request)
      : PlayerTile("FriendRequestTile", request.charID, request.name) {
    const int charID = request.charID;
    Util::onClick(child("acceptBtn"), this, [charID] { acceptFriendRequest(charID); });
    Util::onClick(child("denyBtn"), this, [charID] { denyFriendRequest(charID); });
  }
};

}  // namespace

// setPlayerList() sets the window's content while `list_` is being initialized, so the content is
// ready before the tiles are made.
FriendRequestWindow::FriendRequestWindow()
    : BasicWindow({.title = "FRIEND REQUESTS"}),
      list_(setPlayerList(*this, "FriendRequestContent")) {
  player().on(CharacterEvent::REQUEST_CHANGE, this, &FriendRequestWindow::onChange);
  updateTiles();
}

void FriendRequestWindow::onChange() {
  if (player().requests().empty())
    remove();
  else
    updateTiles();
}

void FriendRequestWindow::updateTiles() {
  const std::vector<RequestData> requests = player().requests();
  // The function keeps its own copy, so an index still fits its request after the player's list
  // has changed.
  list_.renew(requests, [requests](int i) { return make<FriendRequestTile>(requests[i]); });
}
