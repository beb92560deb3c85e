/*
 * Sends the player's friend requests, answers and removals to the server. The local lists of
 * friends and requests change in the callbacks that take the reply, not when the button is
 * pressed, so they follow what the server has done.
 */
#include "ui/friend/FriendActions.h"

#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/Invitation.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "utility/ForeignText.h"

namespace {

// Runs during static initialization, so that code which knows only MenuOpeners can reach these two
// functions.
const bool entered = [] {
  MenuOpeners::get().sendFriendRequestByCharID = sendFriendRequestByCharID;
  MenuOpeners::get().askToRemoveFriend = askToRemoveFriend;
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

void acceptFriendRequest(int charID) {
  // The id comes from the friend in the reply. It serves to drop the answered request, and the
  // last call needs it too.
  ask(FriendDALC::doAcceptRequest(charID), MenuScreen::current(), [](DALCEvent& reply) {
    const Ref<FriendData> added = FriendData::fromEsObject(reply.esob);
    player().removeRequestData(added->charID());
    player().addFriendData(added);
    FriendDALC::doFriendOnline(added->charID());
  });
}

void denyFriendRequest(int charID) {
  ask(FriendDALC::doDenyRequest(charID), MenuScreen::current(),
      [charID] { player().removeRequestData(charID); });
}

void askToRemoveFriend(int charID, const std::string& name, const Object* owner) {
  DialogManager::ask(LangBook::lookupString("friend", "remove_title", Util::shortName(name)),
                     LangBook::lookupString("friend", "remove_msg", Util::escapeHTML(name)), owner,
                     [charID] {
                       // This request belongs to the menu screen instead of `owner`, so closing
                       // the window that asked doesn't detach the handler that updates the
                       // friends.
                       ask(FriendDALC::doRemoveFriend(charID), MenuScreen::current(),
                           [charID] { player().removeFriendData(charID); });
                     });
}
