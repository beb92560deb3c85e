/*
 * Combines the world, guild and one-to-one chats as tabs of a single window. Closing it doesn't
 * discard it, so the panes keep their logs until show() brings it back. Clicked names bubble up
 * from the panes to onLink(). Unread messages are tracked by ChatNotificationManager: markRead()
 * reports what the player is looking at, and updateBadging() makes the tab glow for the rest.
 */
#include "ui/chat/RevampedChatWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatLine.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/friend/FriendData.h"
#include "model/lang/LangBook.h"
#include "ui/chat/ChatBox.h"
#include "ui/chat/RevampedChatPlayerOptionsWindow.h"
#include "ui/dialog/DialogManager.h"

RevampedChatWindow::RevampedChatWindow()
    : BasicTabbedWindow({{.title = "Chat"}}),
      worldChat_(make<WorldChat>()),
      oneToOneChat_(make<OneToOneChat>()) {
  removeOnClose = false;
  // MESSAGING is used as an index into these tabs, so their order must agree with it.
  setAllTabs({{make<RevampedTab>("World"), worldChat_},
              {make<RevampedTab>(LangBook::lookupString("title", "guild")), makeGuildChat()},
              {make<RevampedTab>("Messaging"), oneToOneChat_}});
  on(event::link, this, &RevampedChatWindow::onLink);
  on(event::focusIn, this, &RevampedChatWindow::onTabSelected);
  ChatNotificationManager::watch(this, {this, &RevampedChatWindow::updateBadging});
  updateBadging();
}

RevampedChatWindow::~RevampedChatWindow() = default;

void RevampedChatWindow::show() {
  if (isOpen()) return;

  remove();  // it may still be sliding out
  setVisible(true);
  DialogManager::showDialog(this);
  Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET});
  // Has to follow showDialog(), because markRead() tests isOpen() and takeFocus() needs a stage.
  onTabSelected();
}

void RevampedChatWindow::remove() {
  Util::stopTween(this);
  detach();
}

void RevampedChatWindow::onOneToOneMessage(const ChatLine& line, int recipient) {
  oneToOneChat_->addOneToOneMessage(line, recipient);
  // ChatPushes has already counted the message as unread. This clears it again if its conversation
  // is being read: with player 7 selected, a message from 7 is marked read, but one from 9 stays
  // unread.
  markRead();
}

void RevampedChatWindow::onTabSelected() {
  markRead();
  if (auto* pane = dynamic_cast<ChatPane*>(&content())) pane->takeFocus();
}

// Called when the player clicks a name. Opens the conversation with a friend, or the profile of
// anybody else. Staff always get the profile, because it lets them mute the player. So does anybody
// in "Messaging", where the conversation is already open.
void RevampedChatWindow::onLink(const LinkEvent& link) {
  const int charID = ChatLine::charIDOfLink(link.address);
  if (charID <= 0 || charID == player().id()) return;

  const bool isStaff = player().admin() || player().moderator();
  const bool isTalking = selectedTabIndex() == MESSAGING;
  if (!isStaff && !isTalking && player().getFriendData(charID))
    talkTo(charID);
  else
    RevampedChatPlayerOptionsWindow::createChatPlayerOptions(charID, *this);
}

void RevampedChatWindow::talkTo(int friendID) {
  // The friend is set first, because markRead() takes the partner from charIDToSend(). Selecting
  // the tab first could mark the former partner's messages as read.
  oneToOneChat_->updateChatPanel(friendID);
  selectTab(MESSAGING);
}

void RevampedChatWindow::markRead() {
  const bool isReading = isOpen() && visible() && selectedTabIndex() == MESSAGING;
  if (isReading) ChatNotificationManager::markMessagesRead(oneToOneChat_->charIDToSend());
}

void RevampedChatWindow::updateBadging() {
  Util::setGlow(tab(MESSAGING), ChatNotificationManager::hasDirectMessageNotification(),
                {.inner = true});
}
