#include "ui/chat/ChatPushes.h"

#include "Droskans.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/GameDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/error/ErrorCode.h"
#include "model/filter/Filter.h"
#include "model/friend/FriendData.h"
#include "runtime/display/Markup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuScreen.h"
#include "utility/Markup.h"

using namespace EsConstants;

namespace {

const bool entered = MenuPushes::enter<ChatPushes>();

}  // namespace

ChatPushes::ChatPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<ChatDALC>(ChatDALCEvent::GLOBAL_MESSAGE, &ChatPushes::onGlobalMessage, errorsToo);
  take<ChatDALC>(ChatDALCEvent::PRIVATE_MESSAGE, &ChatPushes::onPrivateMessage, errorsToo);
  take<ChatDALC>(ChatDALCEvent::ONE_TO_ONE_MESSAGE, &ChatPushes::onOneToOneMessage);
  take<GameDALC>(GameDALCEvent::NOTIFICATION, &ChatPushes::onNotification);
  chat().on(HomePageIcon::WINDOW_MADE, this, [this] {
    for (Message line : std::exchange(persistentChatMessages, {}))
      chat().tellWindow(ChatDALCEvent::GLOBAL_MESSAGE, line);
  });
}

void ChatPushes::onGlobalMessage(Message news) {
  if (!chat().windowToDisplay()) return persistentChatMessages.push_back(news);
  chat().tellWindow(ChatDALCEvent::GLOBAL_MESSAGE, news);
  if (!chat().iconWindowAlreadyOnScreen()) chatMessagesOnHold.push_back(news);
}

void ChatPushes::onPrivateMessage(Message news) {
  const int error = errorOf(news);
  if (error && !news.has(CHAT_PLAYER_CHAR_ID)) return void(DialogManager::showErrorCode(error));
  const int partner = news.getInteger(CHAT_PLAYER_CHAR_ID);
  const bool own = news.getInteger(CHARACTER_ID) == player().id();
  const std::string line =
      colored(Util::stripHTML(news.getString(CHARACTER_NAME)), own ? "BD0068" : "00A9E8") + ": " +
      Filter::filter(Util::stripHTML(news.getString(CHAT_MESSAGE)));

  Ref<Conversation> conversation = player().getConversation(partner);
  if (conversation)
    conversation->addText(line);
  else
    conversation = player().addConversation(make<Conversation>(
        Droskans::CENTER(), partner, Util::stripHTML(news.getString(CHAT_PLAYER_NAME)), line));
  if (error) conversation->addText(colored(ErrorCode::getErrorMessage(error), "CCCCCC"));
  DialogManager::showConversation(conversation);
}

void ChatPushes::onOneToOneMessage(Message news) {
  if (!news.has(CHARACTER_ID) || !news.has(MESSAGE_RECIPIENT)) return;
  const Ref<FriendData> sender = player().getFriendData(news.getInteger(CHARACTER_ID));
  if (sender && news.getInteger(MESSAGE_RECIPIENT) == player().id()) sender->messageReceived();
  chat().makeIndicatorVisible(ChatNotificationManager::hasDirectMessageNotification());
}

void ChatPushes::onNotification(Message news) {
  const int type = news.getInteger(NOTIFICATION_TYPE);
  if (type == GameNotification::TYPE_GLOBAL_MESSAGE && player().globalChatEnabled())
    chat().tellWindow(GameDALCEvent::NOTIFICATION, news);
}

HomePageIcon& ChatPushes::chat() const { return menu_.chatButton().homePageIcon(); }
