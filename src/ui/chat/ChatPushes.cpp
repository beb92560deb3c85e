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

namespace {

// Returns nullopt if the message is malformed or the player ignores its sender.
std::optional<ChatLine> wanted(const ServerObject& message) {
  const std::optional<ChatLine> line = ChatLine::fromEsObject(message);
  return line && !line->isIgnored() ? line : std::nullopt;
}

}  // namespace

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
  menu.once(event::close, &menu, [self = Ref(this)] {
    if (self->window_) self->window_->discard();
  });
}

ChatPushes::~ChatPushes() = default;

void ChatPushes::open() {
  if (!window_) {
    window_ = make<RevampedChatWindow>();
    for (const ChatLine& line : std::exchange(persistentChatMessages_, {}))
      window_->worldChat().addText(line.markup());
  }
  window_->show();
  for (int charID : std::exchange(unseenWhispers_, {}))
    DialogManager::showConversation(player().getConversation(charID));
  updateBadge();
}

int ChatPushes::findByName(const std::string& name) const {
  for (const Ref<FriendData>& each : player().friends())
    if (sameIgnoringCase(each->name(), name)) return each->charID();
  const auto writer = writers_.find(lowerCase(name));
  return writer == writers_.end() ? 0 : writer->second;
}

void ChatPushes::offerToTicker(const ChatLine& line) {
  if (!line.isIgnored() && !(window_ && window_->isOpen())) ticker().updateText(line);
}

// Returns the ticker of the current battle. If there is no battle, returns the main screen's
// ticker.
PersistentChatScroller& ChatPushes::ticker() {
  using Ticker = PersistentChatScroller;
  GameSprite* battle = menu_.battleScreen();
  DisplayObject& button = battle ? battle->child("chatBtn") : menu_.chatButton();
  Sprite& screen = *button.parent();
  if (Ticker* known = Util::getChildByClass<Ticker>(&screen)) return *known;
  const auto made = make<Ticker>(button);
  screen.insert(made, screen.indexOf(&button));
  return *made;
}

void ChatPushes::updateBadge() {
  menu_.chatButton().homePageIcon().makeIndicatorVisible(
      ChatNotificationManager::hasDirectMessageNotification() || !unseenWhispers_.empty());
}

void ChatPushes::onGlobalMessage(Message message) {
  if (errorOf(message)) {
    if (window_) window_->worldChat().refuse(ChatLine::refusal(message));
    return;
  }
  const std::optional<ChatLine> line = wanted(message);
  const bool enabled = player().globalChatEnabled();
  // Creating the chat window enables the chat, so keep messages that arrive before that.
  if (!line || (window_ && !enabled)) return;
  writers_[lowerCase(Util::plainName(message.getString(CHARACTER_NAME)))] = line->charID;
  if (window_) {
    window_->worldChat().addText(line->markup());
  } else {
    persistentChatMessages_.push_back(*line);
    if (persistentChatMessages_.size() > ChatBox::MAX_LINES) persistentChatMessages_.pop_front();
  }
  if (enabled && (window_ || menu_.battleScreen())) offerToTicker(*line);
}

void ChatPushes::onPrivateMessage(Message message) {
  const int error = errorOf(message);
  if (error && !message.has(CHAT_PLAYER_CHAR_ID))
    return DialogManager::whenUndisturbed(this, [error] { DialogManager::showErrorCode(error); });
  std::optional<ChatLine> line = ChatLine::fromEsObject(message);
  if (!line) return;
  line->name = Util::plainName(message.getString(CHARACTER_NAME));  // without the guild's initials
  const Ref<Conversation> conversation =
      player().conversationWith(message.getInteger(CHAT_PLAYER_CHAR_ID),
                                Util::plainName(message.getString(CHAT_PLAYER_NAME)));
  writers_[lowerCase(conversation->name())] = conversation->charID();
  conversation->addText(line->whisperMarkup());
  if (error) conversation->addText(ChatLine::refusal(message));
  if (DialogManager::openConversation(conversation->charID())) return;
  if (!mayChat() || line->isIgnored()) {
    unseenWhispers_.insert(conversation->charID());
  } else {
    unseenWhispers_.erase(conversation->charID());
    DialogManager::whenUndisturbed(
        this, [conversation] { DialogManager::showConversation(conversation); });
  }
  updateBadge();
}

void ChatPushes::onOneToOneMessage(Message message) {
  if (errorOf(message)) {
    if (window_) window_->oneToOneChat().refuse(ChatLine::refusal(message));
    return;
  }
  if (!message.has(CHARACTER_ID) || !message.has(MESSAGE_RECIPIENT)) return;
  const int sender = message.getInteger(CHARACTER_ID),
            recipient = message.getInteger(MESSAGE_RECIPIENT);
  const std::optional<ChatLine> line = wanted(message);
  if (recipient == player().id() && (line || !player().getChatData(sender)))
    ChatNotificationManager::messageReceived(sender);
  if (!line || !window_) return;
  window_->onOneToOneMessage(*line, recipient);
  if (player().globalChatEnabled()) offerToTicker(*line);
}

void ChatPushes::onNotification(Message message) {
  if (message.getInteger(NOTIFICATION_TYPE) == GameNotification::TYPE_GLOBAL_MESSAGE && window_ &&
      player().globalChatEnabled())
    window_->worldChat().showError(message.getString(NOTIFICATION_DATA, ""));
}
