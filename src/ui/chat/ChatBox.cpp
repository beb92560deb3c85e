#include "ui/chat/ChatBox.h"

#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatLine.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/friend/FriendData.h"
#include "model/variable/VariableBook.h"
#include "ui/chat/ChatCommands.h"
#include "ui/chat/ChatLists.h"
#include "ui/chat/RevampedChatPlayerOptionsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/friend/FriendList.h"
#include "ui/friend/FriendWindow.h"
#include "ui/game/GameContainer.h"
#include "ui/options/SettingBox.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/ScrolledText.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

namespace {

constexpr int messageMax = 5;          // number of messages that can be sent at once
constexpr double messageDelay = 2000;  // milliseconds until the player can send another message

// Switches the world chat on or off, and saves this choice.
void setWorldChatEnabled(bool enabled) {
  if (enabled == player().globalChatEnabled()) return;
  player().setGlobalChatEnabled(enabled);
  CharacterDALC::doSaveConfig(player());
}

}  // namespace

ChatBox::ChatBox(std::string_view symbol) : ChatPane(symbol, MAX_LINES) {
  const auto onAnswer = [this](DALCEvent& message) {
    if (message.error()) allowRepeat();
  };
  ChatDALC::on(ChatDALCEvent::GLOBAL_MESSAGE, this, onAnswer);
  ChatDALC::on(ChatDALCEvent::ONE_TO_ONE_MESSAGE, this, onAnswer);
}

void ChatBox::send(const std::string& text) {
  if (!player().globalChatEnabled())
    return refuse("You cannot send messages while chat is disabled!");
  if (Util::upperCase(text) == Util::upperCase(previousMessage_))
    return refuse("You cannot send the same message twice!");
  if (runChatCommand(*this, text)) return;
  if (messageCount_ >= messageMax) return refuse("Whoa! Slow down buddy!");

  countMessage();
  previousMessage_ = text;
  sendLine(text);
}

// Counts a recent message. The timer forgets one of them at a time.
void ChatBox::countMessage() {
  ++messageCount_;
  if (messageTimer_ && messageTimer_->running()) return;

  messageTimer_ = Timer::every(messageDelay, this, [this] {
    if (messageCount_ > 0)
      --messageCount_;
    else
      messageTimer_->stop();
  });
}

WorldChat::WorldChat() : ChatBox("WorldChat") {
  addChannels();
  addAutoscrollBox();
  addEnabledBox();
  Util::onClick(child("optionsBtn"), this, showIgnoreList);
}

void WorldChat::sendLine(const std::string& text) { ChatDALC::doGlobalMessage(text); }

void WorldChat::addChannels() {
  std::vector<DropdownObject> channels;
  for (const std::string& name : VariableBook::chatChannels()) channels.push_back({name});
  auto& dropdown = RevampedDropdown::in(child("placeholderDropdown"), "Language", channels,
                                        {.isOldStyle = true, .layer = GameContainer::LAYER_CHAT});
  dropdown.setIndex(player().chatChannel());

  // If the saved channel no longer exists, the dropdown has selected the first one.
  join(dropdown.selectedIndex());
  dropdown.on(event::change, this, [this, &dropdown] { join(dropdown.selectedIndex()); });
}

// Switches to another channel. Does nothing if the player is already in it.
void WorldChat::join(int channel) {
  if (channel == player().chatChannel()) return;

  clearChat();
  player().setChatChannel(channel);
  CharacterDALC::doSaveConfig(player());
}

// Adds a box that is always checked at first.
void WorldChat::addAutoscrollBox() {
  Droskans::SAVE_STATE().setGlobalChatAutoscroll(true);
  CheckBox& autoscroll =
      addSettingBox(child("placeholderAutoscroll"), "Autoscroll", &SaveState::globalChatAutoscroll,
                    &SaveState::setGlobalChatAutoscroll);
  log().autoscroll = true;
  autoscroll.on(event::change, this, [this, &autoscroll] {
    log().autoscroll = autoscroll.checked();
    if (autoscroll.checked()) log().scrollToEnd();
  });
}

// Adds a box that switches the world chat on and off. The chat is always on at first.
void WorldChat::addEnabledBox() {
  CheckBox& box = CheckBox::in(child("placeholderEnabled"), "Enabled");
  box.setChecked(true);
  setWorldChatEnabled(true);
  box.on(event::change, this, [&box] { setWorldChatEnabled(box.checked()); });
}

OneToOneChat::OneToOneChat() : ChatBox("OneToOneChat") {
  constexpr int columns = 1;
  friends_ =
      &FriendList::in(child("placeholderFriends"), columns, [this](int id) { onPicked(id); });
  Util::onClick(child("friendsBtn"), this, [this] {
    DialogManager::showDialog(make<FriendWindow>(), getParentClass<BasicWindow>());
  });
  FriendDALC::on(FriendDALCEvent::REMOVE_FRIEND, this, [this](DALCEvent& reply) {
    const bool isPartner = reply.esob.getInteger(CHARACTER_ID, 0) == charIDToSend_;
    if (isPartner && !reply.error()) clearChat();
  });
  awaitChoice();
}

// Disables the chat until the player selects a friend.
void OneToOneChat::awaitChoice() {
  friends_->setCurrentlyChatting(0);
  close("Select a friend to chat!");
}

void OneToOneChat::send(const std::string& text) {
  sentTo_ = typingTo_;
  ChatBox::send(text);
}

void OneToOneChat::sendLine(const std::string& text) {
  ChatDALC::doOneToOneMessage(text, charIDToSend_);
}

void OneToOneChat::refuse(std::string_view why) {
  if (sentTo_ == typingTo_) return ChatPane::refuse(why);

  std::string& draft = drafts_[sentTo_];
  if (draft.empty()) draft = sent();
}

// Switches to a friend. If the friend's messages are already shown, opens their profile instead.
void OneToOneChat::onPicked(int charID) {
  const bool isShown = charID == charIDToSend_ && !log().lines().empty();
  if (isShown)
    RevampedChatPlayerOptionsWindow::createChatPlayerOptions(charID, *this);
  else
    updateChatPanel(charID);
}

void OneToOneChat::updateChatPanel(int charID) {
  const Ref<FriendData> partner = player().getFriendData(charID);
  if (!partner) return;

  if (charID != typingTo_) allowRepeat();
  switchDraft(charID);
  charIDToSend_ = 0;  // until the history has loaded
  friends_->setCurrentlyChatting(charID);
  clearChat();
  open();
  takeFocus();
  loadHistory(*partner);
}

// Keeps the text that the player was typing, and restores the one for the new friend.
void OneToOneChat::switchDraft(int charID) {
  drafts_[typingTo_] = input().text();
  typingTo_ = charID;
  setTyped(drafts_[charID]);
}

void OneToOneChat::loadHistory(const FriendData& partner) {
  const int charID = partner.charID();
  const std::string name = partner.name();
  const auto show = [this, charID, name](DALCEvent& reply) {
    charIDToSend_ = charID;
    showHistory(reply.esob, name);
    ChatNotificationManager::markMessagesRead(charID);
  };
  ask(ChatDALC::doLoadOneToOneMessages(player().id(), charID, name), this, show,
      {.failed = [this] { awaitChoice(); }});
}

void OneToOneChat::showHistory(const ServerObject& reply, const std::string& name) {
  clearChat();  // the history replaces the messages shown so far
  showError("Your chat with " + Util::escapeHTML(name));
  eachObject(reply, ONE_ON_ONE_MSG_OBJECT,
             [&](const ServerObject& entry) { addFromHistory(entry, name); });
}

void OneToOneChat::addFromHistory(ServerObject entry, const std::string& name) {
  // The history doesn't contain the names.
  const bool isOwn = entry.getInteger(CHARACTER_ID, 0) == player().id();
  entry.setString(CHARACTER_NAME, Util::escapeHTML(isOwn ? player().name() : name));

  const std::optional<ChatLine> line = ChatLine::fromHistory(entry, MESSAGE_CREATE_DATE);
  if (line && !line->isIgnored()) addOneToOneMessage(*line, entry.getInteger(MESSAGE_RECIPIENT, 0));
}

void OneToOneChat::addOneToOneMessage(const ChatLine& line, int recipient) {
  if (charIDToSend_ == 0) return;  // no messages are shown yet

  const bool wasSent = line.isOwn() && recipient == charIDToSend_;
  const bool wasReceived = recipient == player().id() && line.charID == charIDToSend_;
  if (wasSent || wasReceived) addText(line.markup());
}
