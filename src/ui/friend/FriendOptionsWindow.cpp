/*
 * Shows one friend and what can be done with them. The constructor builds the content, listens for
 * changes to the friends and asks the server for the dates, which are filled in when the reply
 * comes. Each change runs update(), which closes the window if the friend is gone and otherwise
 * sets the icons and buttons. Chatting closes this window first and then opens either the chat
 * window or a conversation.
 */
#include "ui/friend/FriendOptionsWindow.h"

#include "dalcs/FriendDALC.h"
#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "ui/character/PlayerActions.h"
#include "ui/chat/ChatAgreement.h"
#include "ui/chat/ChatPushes.h"
#include "ui/chat/RevampedChatWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/FriendWindow.h"
#include "ui/friend/PlayerTile.h"
#include "ui/utility/Clicks.h"
#include "utility/Dates.h"
#include "utility/Format.h"

using namespace EsConstants;

namespace {

// Returns the time that has passed since the date in a field of the reply.
std::string timeSince(const ServerObject& reply, std::string_view key) {
  // A date that can't be parsed is NaN, which is shown as "Never".
  const double date = Util::parseServerDate(reply.getString(key, ""));
  if (std::isnan(date)) return "Never";

  // Dates are in milliseconds: a difference of 90,000 gives 90 seconds.
  const double seconds = (Util::dateToNumber() - date) / 1000;
  return Util::timeFormatShort(seconds);
}

// Opens the chat window, because only that shows unread messages. The player must have accepted the
// terms of the chat. Otherwise, the window wouldn't open at once.
void showUnreadMessages(const FriendData& partner) {
  // Does nothing if the friend window isn't open, since this window can also be shown without it.
  if (auto* friends = DialogManager::getDialogByClass<FriendWindow>()) friends->close();
  MenuOpeners::get().openChat();
  // The chat has to be opened first, because the window that it creates is the one used here.
  MenuPushes::of<ChatPushes>()->window()->talkTo(partner.charID());
}

}  // namespace

FriendOptionsWindow::FriendOptionsWindow(const Ref<FriendData>& data)
    : BasicWindow({.title = "Friend"}), friend_(data) {
  const int charID = data->charID();
  setContent(make<PlayerTile>("FriendOptionsWindow", charID, data->name(), data->guildInitials()));
  Util::onClick(content().child("chatBtn"), this, &FriendOptionsWindow::chat);
  Util::onClick(content().child("inviteBtn"), this, &FriendOptionsWindow::invite);
  Util::onClick(content().child("viewBtn"), this,
                [charID] { DialogManager::showPublicProfile(charID); });
  Util::onClick(content().child("removeBtn"), this,
                [this] { askToRemoveFriend(friend_->charID(), friend_->name(), this); });

  player().on(CharacterEvent::FRIEND_CHANGE, this, [this] { update(); });
  update();
  // The dates are an extra, so the request neither blocks the window nor reports an error.
  // Everything else works without them.
  ask(FriendDALC::doFriendDates(charID), this, [this](DALCEvent& reply) { showDates(reply.esob); },
      {.loading = false, .showError = false});
}

// Defined here because the header only declares FriendData, whose full definition is known in this
// file.
FriendOptionsWindow::~FriendOptionsWindow() = default;

void FriendOptionsWindow::update() {
  // The friend may have been removed from this window or by a message from the server.
  if (!player().getFriendData(friend_->charID())) return closeWindow();

  content().child("onlineMC").setVisible(friend_->online());
  content().child("offlineMC").setVisible(friend_->offline());
  Util::enableButton(&content().child("chatBtn"), friend_->online());

  const auto membership = player().guildPlayerData();
  const bool isInGuild = membership && membership->guildID > 0;
  // For a player in guild 7 and a friend with guild id 0, the button is enabled until an
  // invitation has gone out.
  const bool friendIsFree = friend_->guildID() <= 0 && !invited_;
  Util::enableButton(&content().child("inviteBtn"), isInGuild && friendIsFree);
}

void FriendOptionsWindow::showDates(const ServerObject& reply) {
  // A reply without an id reads as 0 and is dropped like one for another character.
  if (reply.getInteger(CHARACTER_ID, 0) != friend_->charID()) return;
  Util::setFittedText(content().child<TextField>("loginTxt"),
                      timeSince(reply, CHARACTER_LAST_LOGIN));
  Util::setFittedText(content().child<TextField>("giftTxt"), timeSince(reply, FRIEND_GIFT_OBJ));
}

void FriendOptionsWindow::chat() {
  // The chat opens from the callback, because the player may first have to accept the terms.
  checkChat(this, [this] { openChat(); });
}

void FriendOptionsWindow::openChat() {
  const Ref<FriendData> partner = friend_;  // this window may be gone once it has closed
  closeWindow();
  if (ChatNotificationManager::hasUnread(*partner))
    showUnreadMessages(*partner);
  else
    DialogManager::showConversation(player().conversationWith(partner->charID(), partner->name()));
}

void FriendOptionsWindow::invite() {
  ask(GuildDALC::doInvitePlayer(friend_->playerID()), this, [this] {
    // Must be set before update(), which then disables the button. The flag lasts as long as this
    // window, so a new window allows another invitation.
    invited_ = true;
    update();
    DialogManager::showSuccess(LangBook::lookupString("general", "player_invite"));
  });
}
