#include "ui/chat/ChatPushes.h"

#include "dalcs/ChatDALC.h"
#include "dalcs/GameDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/friend/FriendData.h"
#include "runtime/core/Text.h"
#include "ui/chat/ChatAgreement.h"
#include "ui/chat/ChatBox.h"
#include "ui/chat/PersistentChatScroller.h"
#include "ui/chat/RevampedChatWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

// Returns the conversation that a whisper belongs to, or a new one if it is the first.
static Ref<Conversation> conversationOf(const ServerObject& whisper) {
  const int partnerID = whisper.getInteger(CHAT_PLAYER_CHAR_ID);
  const std::string partner = Util::plainName(whisper.getString(CHAT_PLAYER_NAME));
  return player().conversationWith(partnerID, partner);
}

const AtStartup ChatPushes::registration([] {
  MenuOpeners::get().openChat = [] {
    if (ChatPushes* chat = of<ChatPushes>()) checkChat(chat, [chat] { chat->open(); });
  };
  MenuOpeners::get().closeChat = [] {
    if (auto* window = DialogManager::getDialogByClass<RevampedChatWindow>()) window->dismiss();
  };
  add<ChatPushes>();
});

ChatPushes::ChatPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<ChatDALC>(ChatDALCEvent::GLOBAL_MESSAGE, &ChatPushes::onGlobalMessage, errorsToo);
  take<ChatDALC>(ChatDALCEvent::PRIVATE_MESSAGE, &ChatPushes::onPrivateMessage, errorsToo);
  take<ChatDALC>(ChatDALCEvent::ONE_TO_ONE_MESSAGE, &ChatPushes::onOneToOneMessage, errorsToo);
  take<GameDALC>(GameDALCEvent::NOTIFICATION, &ChatPushes::onNotification);
  ChatNotificationManager::watch(this, {this, &ChatPushes::updateBadge});
  updateBadge();
}

// Closing the chat window only hides it, so remove it here, together with the main screen.
ChatPushes::~ChatPushes() {
  if (window_) window_->discard();
}

void ChatPushes::open() {
  if (!window_) createWindow();
  window_->show();
  showUnseenWhispers();
  updateBadge();
}

void ChatPushes::createWindow() {
  window_ = make<RevampedChatWindow>();
  for (const ChatLine& line : persistentChatMessages_) window_->worldChat().addText(line.markup());
  persistentChatMessages_.clear();
}

void ChatPushes::showUnseenWhispers() {
  const std::set<int> senders = std::exchange(unseenWhispers_, {});
  for (int charID : senders) DialogManager::showConversation(player().getConversation(charID));
}

int ChatPushes::findByName(const std::string& name) const {
  for (const Ref<FriendData>& each : player().friends())
    if (sameIgnoringCase(each->name(), name)) return each->charID();

  const auto writer = writers_.find(lowerCase(name));
  return writer == writers_.end() ? 0 : writer->second;
}

void ChatPushes::offerToTicker(const ChatLine& line) {
  const bool isChatOpen = window_ && window_->isOpen();
  if (!isChatOpen && !line.isIgnored()) ticker().updateText(line);
}

// Returns the ticker of the current battle. If there is no battle, returns the main screen's
// ticker.
PersistentChatScroller& ChatPushes::ticker() {
  GameSprite* battle = menu_.battleScreen();
  DisplayObject& chatButton = battle ? battle->child("chatBtn") : menu_.chatButton();
  Sprite& screen = *chatButton.parent();
  auto* existing = Util::getChildByClass<PersistentChatScroller>(&screen);
  if (existing) return *existing;

  const auto ticker = make<PersistentChatScroller>(chatButton);
  screen.insert(ticker, screen.indexOf(&chatButton));  // behind the button
  return *ticker;
}

void ChatPushes::updateBadge() {
  const bool hasNews =
      ChatNotificationManager::hasDirectMessageNotification() || !unseenWhispers_.empty();
  menu_.chatButton().homePageIcon().makeIndicatorVisible(hasNews);
}

void ChatPushes::onGlobalMessage(Message message) {
  if (errorOf(message)) {
    if (window_) window_->worldChat().refuse(ChatLine::refusal(message));
    return;
  }
  const std::optional<ChatLine> line = ChatLine::fromEsObject(message);
  if (!line || line->isIgnored()) return;

  // Creating the chat window enables the chat, so keep messages that arrive before that.
  const bool enabled = player().globalChatEnabled();
  const bool isSwitchedOff = window_ && !enabled;
  if (isSwitchedOff) return;

  // Remember the sender, so that the player can whisper to them by name.
  writers_[lowerCase(Util::plainName(message.getString(CHARACTER_NAME)))] = line->charID;
  addToWorldChat(*line);

  // On the main screen, the ticker shows world messages only once the chat has been opened.
  const bool hasTicker = window_ || menu_.battleScreen();
  if (enabled && hasTicker) offerToTicker(*line);
}

// Shows a message in the chat window, or keeps it until the window exists.
void ChatPushes::addToWorldChat(const ChatLine& line) {
  if (window_) return window_->worldChat().addText(line.markup());

  persistentChatMessages_.push_back(line);
  if (persistentChatMessages_.size() > ChatBox::MAX_LINES) persistentChatMessages_.pop_front();
}

// Receives whispers from others, and the server's answers to the player's own.
void ChatPushes::onPrivateMessage(Message message) {
  const int error = errorOf(message);
  const bool hasConversation = message.has(CHAT_PLAYER_CHAR_ID);
  if (error && !hasConversation)
    return DialogManager::whenUndisturbed(this, [error] { DialogManager::showErrorCode(error); });

  std::optional<ChatLine> line = ChatLine::fromEsObject(message);
  if (!line) return;
  line->name = Util::plainName(message.getString(CHARACTER_NAME));  // without the guild's initials

  const Ref<Conversation> conversation = conversationOf(message);
  writers_[lowerCase(conversation->name())] = conversation->charID();
  conversation->addText(line->whisperMarkup());
  if (error) conversation->addText(ChatLine::refusal(message));

  const Ref<DisplayObject> openWindow = DialogManager::openConversation(conversation->charID());
  if (!openWindow) announceWhisper(conversation, *line);
}

// Opens the conversation when this doesn't disturb the player. If the player doesn't want to see
// it, only marks the chat button.
void ChatPushes::announceWhisper(const Ref<Conversation>& conversation, const ChatLine& line) {
  const int charID = conversation->charID();
  if (mayChat() && !line.isIgnored()) {
    unseenWhispers_.erase(charID);
    DialogManager::whenUndisturbed(
        this, [conversation] { DialogManager::showConversation(conversation); });
  } else {
    unseenWhispers_.insert(charID);
  }
  updateBadge();
}

void ChatPushes::onOneToOneMessage(Message message) {
  if (errorOf(message)) {
    if (window_) window_->oneToOneChat().refuse(ChatLine::refusal(message));
    return;
  }
  if (!message.has(CHARACTER_ID) || !message.has(MESSAGE_RECIPIENT)) return;

  const int sender = message.getInteger(CHARACTER_ID);
  const int recipient = message.getInteger(MESSAGE_RECIPIENT);
  const std::optional<ChatLine> line = ChatLine::fromEsObject(message);  // empty without a text
  const bool isOnIgnoreList = player().getChatData(sender) != nullptr;
  const bool isIgnored = line ? line->isIgnored() : isOnIgnoreList;
  if (isIgnored) return;

  // Messages without a text count as unread, too.
  if (recipient == player().id()) ChatNotificationManager::messageReceived(sender);
  if (!line || !window_) return;
  window_->onOneToOneMessage(*line, recipient);
  if (player().globalChatEnabled()) offerToTicker(*line);
}

// Shows the staff's announcements in the world chat.
void ChatPushes::onNotification(Message message) {
  if (message.getInteger(NOTIFICATION_TYPE) != GameNotification::TYPE_GLOBAL_MESSAGE) return;

  if (window_ && player().globalChatEnabled())
    window_->worldChat().showError(message.getString(NOTIFICATION_DATA, ""));
}
