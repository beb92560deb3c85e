#include "localserver/game/Mail.h"

#include "dalcs/MailDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Residents.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

// The shelf of all mailboxes, by player id.
constexpr const char* MAILBOXES = "mailboxes";
constexpr const char* WELCOMED = "welcomed";

const Letter welcome{
    .sender = "Maple",
    .subject = "Welcome, Keeper!",
    .text =
        "No journey should begin with empty pockets, so here is a little for the road. The "
        "sandwiches did not fit into the envelope.<br>Look in here now and then: the rewards of "
        "events and raids come by mail, and so do invitations.",
    .items = {{CURRENCY, GOLD, 2500}, {CURRENCY, CREDITS, 25}, {CURRENCY, EXPERIENCE, 500}}};

bool hasExpired(const Json& message) {
  return dateOf(message.at(MESSAGE_EXPIRE_DATE)) <= Loop::wallClock();
}

// Returns the player's mailbox without expired messages. The newest message is first.
Json& mailboxOf(Server& server, const Player& player) {
  Json& mailbox = server.accounts.shelf(MAILBOXES).edit(player.id);
  mailbox.emplace(MESSAGES_LIST, Json::array());
  std::erase_if(mailbox.at(MESSAGES_LIST).get_ref<Json::array_t&>(), hasExpired);
  return mailbox;
}

Json& post(Server& server, const Player& player, const Letter& letter) {
  Json& mailbox = mailboxOf(server, player);
  const int id = mailbox.value(MESSAGE_ID, 0) + 1;
  std::vector<Item> items = letter.items;
  std::erase_if(items, [&](const Item& item) { return !isKnown(server, item); });
  const bool gift = letter.type == Letter::PLAIN && !items.empty();
  const int days = items.empty() ? letter.days : 365'000;  // letters with items don't expire
  Json message = {{MESSAGE_ID, id},
                  {MESSAGE_TYPE, gift ? Letter::ITEMS : letter.type},
                  {MESSAGE_RECIPIENT, player.id},
                  {MESSAGE_SENDER_NAME, letter.sender},
                  {MESSAGE_SUBJECT, letter.subject},
                  {MESSAGE_TEXT, letter.text},
                  {MESSAGE_CREATE_DATE, dateText(Loop::wallClock())},
                  {MESSAGE_EXPIRE_DATE, dateText(Loop::wallClock() + days * DAY)},
                  {MESSAGE_IS_OPENED, false},
                  {MESSAGE_REWARDS_CLAIMED, false},
                  {MESSAGE_IS_ACTIVE, true}};
  for (const Item& item : items) message[ITEM_LIST].push_back(preview(server, item));
  if (!letter.link.empty()) message[MESSAGE_GONOW_URL] = letter.link;
  if (!letter.picture.empty()) message[MESSAGE_IMAGE_ASSET] = letter.picture;
  if (letter.guild) message[GUILD_ID] = letter.guild;
  mailbox[MESSAGE_ID] = id;
  Json& messages = mailbox.at(MESSAGES_LIST);
  return *messages.insert(messages.begin(), std::move(message));
}

Json& messagesOf(Session& session) {
  return mailboxOf(session.server, *session.player).at(MESSAGES_LIST);
}

Json::iterator findMessage(Json& messages, const ServerObject& request) {
  const std::int64_t id = request.getLong(MESSAGE_ID);
  return std::find_if(messages.begin(), messages.end(),
                      [id](const Json& message) { return message.at(MESSAGE_ID) == id; });
}

// Marks a message as claimed or answered. Throws a Refusal if that has already happened.
const Json& settle(Session& session, const ServerObject& request, Letter::Type type) {
  Json& messages = messagesOf(session);
  const auto message = findMessage(messages, request);
  if (message == messages.end() || message->at(MESSAGE_TYPE) != type ||
      message->at(MESSAGE_REWARDS_CLAIMED) == true)
    throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};
  (*message)[MESSAGE_REWARDS_CLAIMED] = true;
  (*message)[MESSAGE_EXPIRE_DATE] = dateText(Loop::wallClock() + Letter().days * DAY);
  return *message;
}

// Requests

Json getMessages(Session& session, const ServerObject&) {
  const Player& player = *session.player;
  Json& mailbox = mailboxOf(session.server, player);
  const bool isNew = player.state().at(CHARACTER_LEVEL) == 1;
  if (mailbox.emplace(WELCOMED, true).second && isNew) post(session.server, player, welcome);
  return {{MESSAGES_LIST, mailbox.at(MESSAGES_LIST)}};
}

Json openMessage(Session& session, const ServerObject& request) {
  Json& messages = messagesOf(session);
  if (const auto message = findMessage(messages, request); message != messages.end())
    (*message)[MESSAGE_IS_OPENED] = true;
  return Json::object();
}

Json deleteMessage(Session& session, const ServerObject& request) {
  Json& messages = messagesOf(session);
  if (const auto message = findMessage(messages, request); message != messages.end())
    messages.erase(message);
  return Json::object();
}

Json claimItems(Session& session, const ServerObject& request) {
  std::vector<Item> items;
  for (const Json& item : settle(session, request, Letter::ITEMS).value(ITEM_LIST, Json::array()))
    items.emplace_back(item.at(ITEM_TYPE), item.at(ITEM_ID), item.at(ITEM_QTY),
                       item.value(PET_SKIN, 0));
  for (Item& item : items)  // letters from earlier versions can contain too many bags
    if (item.type == GRABBAG) item.count = std::min(item.count, MAX_BAGS);
  return withTotals(*session.player, giveRewards(session.server, *session.player, items));
}

Json answerInvite(Session& session, const ServerObject& request) {
  const int guild = settle(session, request, Letter::GUILD_INVITE).at(GUILD_ID);
  answerInvitation(session.server, *session.player, guild,
                   request.getBoolean(GUILD_APPLICATIONSRESPONSE));
  return Json::object();
}

constexpr int DALC = ServerPlugin::MAIL_DALC;
const Answers answers{{DALC, MailDALC::GET_MESSAGES, getMessages},
                      {DALC, MailDALC::OPEN_MESSAGE, openMessage},
                      {DALC, MailDALC::DELETE_MESSAGE, deleteMessage},
                      {DALC, MailDALC::CLAIM_ITEMS, claimItems},
                      {DALC, MailDALC::GUILD_INVITE, answerInvite}};

// mail PLAYER JSON: sends a test letter with these fields. A value of null removes a field.
// Example: mail veteran {"mes14": 3}
void mail(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Letter letter{.sender = "The Oracle", .subject = "Greetings", .text = "All is well."};
  post(server, player, letter).merge_patch(readWord<Json>(words));
  push(player, DALC, MailDALC::NEW_MESSAGE);
}

const Switches switches{{"mail", mail}};

}  // namespace

void sendMail(Server& server, const Player& player, const Letter& letter) {
  if (isResident(player)) return;
  post(server, player, letter);
  push(player, DALC, MailDALC::NEW_MESSAGE);
}

}  // namespace localserver
