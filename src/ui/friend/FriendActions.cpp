#include "ui/friend/FriendActions.h"

#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/Invitation.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"

namespace {

const bool entered = [] {
  MenuOpeners::get().sendFriendRequestByCharID = sendFriendRequestByCharID;
  MenuOpeners::get().removeFriendByCharID = removeFriendByCharID;
  return true;
}();

void inviteFriend(const Request& request) {
  awaitInvitation(request, LangBook::lookupString("menu", "friend_request"),
                  GameContainer::LAYER_CHAT);
}

}  // namespace

void sendFriendRequest(const std::string& playerID) {
  inviteFriend(FriendDALC::doSendRequest(playerID));
}

void sendFriendRequestByCharID(int charID) {
  inviteFriend(FriendDALC::doSendCharIDRequest(charID));
}

void removeFriendByCharID(int charID) {
  ask(FriendDALC::doRemoveFriend(charID), MenuScreen::current(), [](DALCEvent& reply) {
    player().removeFriendData(reply.esob.getInteger(EsConstants::CHARACTER_ID));
  });
}
