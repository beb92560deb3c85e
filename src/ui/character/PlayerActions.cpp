/*
 * Sends friend and guild requests for any window and updates the player's lists after the replies.
 * The requests belong to the session rather than to a window, so a reply is handled even if the
 * window that started it has closed. Callbacks passed in as `sent` run only after success,
 * possibly much later, and must not rely on their window.
 */
#include "ui/character/PlayerActions.h"

#include "dalcs/FriendDALC.h"
#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/PlayerSession.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "utility/UntrustedText.h"

namespace {

void inviteFriend(const Request& request, std::function<void()> sent) {
  ask(request, PlayerSession::owner(), [sent = std::move(sent)] {
    sent();
    DialogManager::showSuccess(LangBook::lookupString("menu", "friend_request"));
  });
}

// Removes a friend request from the list if the server reports that it no longer exists.
AskOptions removeIfGone(int charID) {
  return {.failed = [charID](DALCEvent& refusal) {
    // Other errors leave the request in the list, so the player can still answer it.
    if (refusal.error() == ErrorCode::REQUEST_DOESNT_EXIST) player().removeRequestData(charID);
  }};
}

}  // namespace

void sendFriendRequest(const std::string& playerID) {
  inviteFriend(FriendDALC::doSendRequest(playerID), [] {});
}

void sendFriendRequestByCharID(int charID, std::function<void()> sent) {
  inviteFriend(FriendDALC::doSendCharIDRequest(charID), std::move(sent));
}

void acceptFriendRequest(int charID) {
  const auto befriend = [](DALCEvent& reply) {
    // The reply describes the new friend, so the request can leave one list and the friend join
    // the other without a further query.
    const Ref<FriendData> added = FriendData::fromEsObject(reply.esob);
    player().removeRequestData(added->charID());
    player().addFriendData(added);
    FriendDALC::doFriendOnline(added->charID());
  };
  ask(FriendDALC::doAcceptRequest(charID), PlayerSession::owner(), befriend, removeIfGone(charID));
}

void denyFriendRequest(int charID) {
  ask(
      FriendDALC::doDenyRequest(charID), PlayerSession::owner(),
      [charID] { player().removeRequestData(charID); }, removeIfGone(charID));
}

// `owner` applies to the question only. Once confirmed, the removal is sent for the session, and
// the friend leaves the local list only after the server has agreed.
void askToRemoveFriend(int charID, const std::string& name, const Object* owner) {
  DialogManager::ask(LangBook::lookupString("friend", "remove_title", Util::shortName(name)),
                     LangBook::lookupString("friend", "remove_msg", Util::escapeHTML(name)), owner,
                     [charID] {
                       ask(FriendDALC::doRemoveFriend(charID), PlayerSession::owner(),
                           [charID] { player().removeFriendData(charID); });
                     });
}

void sendGuildInvite(const std::string& playerID, std::function<void()> sent) {
  ask(GuildDALC::doInvitePlayer(playerID), PlayerSession::owner(), [sent = std::move(sent)] {
    sent();
    DialogManager::showSuccess(LangBook::lookupString("general", "player_invite"));
  });
}
