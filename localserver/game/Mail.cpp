#include "localserver/game/Mail.h"

#include "dalcs/MailDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Residents.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char* MAILBOXES = "mailboxes";  // by player

Json getMessages(Session& session, const ServerObject&) {
  const Json* mailbox = session.server.accounts.shelf(MAILBOXES).find(session.player->id);
  return {{MESSAGES_LIST, mailbox ? mailbox->at(MESSAGES_LIST) : Json::array()}};
}

const Answers answers{{ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES, getMessages}};

}  // namespace

void sendMail(Server& server, const Player& player, const Letter& letter) {
  if (isResident(player)) return;
  Json& mailbox = server.accounts.shelf(MAILBOXES).edit(player.id);
  const int id = mailbox.value(MESSAGE_ID, 0) + 1;
  const bool gift = letter.type == Letter::PLAIN && !letter.items.empty();
  Json message = {{MESSAGE_ID, id},
                  {MESSAGE_TYPE, gift ? Letter::ITEMS : letter.type},
                  {MESSAGE_RECIPIENT, player.id},
                  {MESSAGE_SENDER_NAME, letter.sender},
                  {MESSAGE_SUBJECT, letter.subject},
                  {MESSAGE_TEXT, letter.text},
                  {MESSAGE_CREATE_DATE, dateText(Loop::wallClock())},
                  {MESSAGE_EXPIRE_DATE, dateText(Loop::wallClock() + letter.days * DAY)},
                  {MESSAGE_IS_OPENED, false},
                  {MESSAGE_REWARDS_CLAIMED, false},
                  {MESSAGE_IS_ACTIVE, true}};
  for (const Item& item : letter.items) message[ITEM_LIST].push_back(item.toJson());
  if (!letter.link.empty()) message[MESSAGE_GONOW_URL] = letter.link;
  if (!letter.picture.empty()) message[MESSAGE_IMAGE_ASSET] = letter.picture;
  if (letter.guild) message[GUILD_ID] = letter.guild;
  mailbox[MESSAGE_ID] = id;
  mailbox[MESSAGES_LIST].push_back(message);
  push(player, ServerPlugin::MAIL_DALC, MailDALC::NEW_MESSAGE);
}

}  // namespace localserver
