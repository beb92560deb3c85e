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
constexpr const char* WELCOMED = "welcomed";  // key in a mailbox that has received `welcome`
// Days until a letter with unclaimed items expires. Messages need a date, so this is a thousand
// years.
constexpr int DAYS_WITH_ITEMS = 365'000;

const Letter welcome{
    .sender = "Maple",
    .subject = "Welcome, Keeper!",
    .text =
        "No journey should begin with empty pockets, so here is a little for the road. The "
        "sandwiches did not fit into the envelope.<br>Look in here now and then: the rewards of "
        "events and raids come by mail, and so do invitations.",
    .items = {{CURRENCY, GOLD, 2500}, {CURRENCY, CREDITS, 25}, {CURRENCY, EXPERIENCE, 500}}};

std::string dateIn(int days) { return dateText(Loop::wallClock() + days * DAY); }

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

// Returns a letter in the format of messages, without its id and recipient. Leaves out items that
// aren't in the data files.
Json messageOf(const Server& server, const Letter& letter) {
  Json items = Json::array();
  for (const Item& item : letter.items)
    if (isKnown(server, item)) items.push_back(preview(server, item));
  const bool hasItems = !items.empty();
  const bool isGift = letter.type == Letter::PLAIN && hasItems;

  Json message = {{MESSAGE_TYPE, isGift ? Letter::ITEMS : letter.type},
                  {MESSAGE_SENDER_NAME, letter.sender},
                  {MESSAGE_SUBJECT, letter.subject},
                  {MESSAGE_TEXT, letter.text},
                  {MESSAGE_CREATE_DATE, dateIn(0)},
                  {MESSAGE_EXPIRE_DATE, dateIn(hasItems ? DAYS_WITH_ITEMS : letter.days)},
                  {MESSAGE_IS_OPENED, false},
                  {MESSAGE_REWARDS_CLAIMED, false},
                  {MESSAGE_IS_ACTIVE, true}};
  if (hasItems) message[ITEM_LIST] = items;
  if (!letter.link.empty()) message[MESSAGE_GONOW_URL] = letter.link;
  if (!letter.picture.empty()) message[MESSAGE_IMAGE_ASSET] = letter.picture;
  if (letter.guild != 0) message[GUILD_ID] = letter.guild;
  return message;
}

// Adds a letter to the player's mailbox, and returns it in the format of messages.
Json& post(Server& server, const Player& player, const Letter& letter) {
  Json& mailbox = mailboxOf(server, player);
  const int id = mailbox.value(MESSAGE_ID, 0) + 1;
  mailbox[MESSAGE_ID] = id;  // the id of the latest message

  Json message = messageOf(server, letter);
  message[MESSAGE_ID] = id;
  message[MESSAGE_RECIPIENT] = player.id;
  Json& messages = mailbox.at(MESSAGES_LIST);
  return *messages.insert(messages.begin(), std::move(message));  // the newest comes first
}

Json& messagesOf(Session& session) {
  return mailboxOf(session.server, *session.player).at(MESSAGES_LIST);
}

// Returns the message named in the request, or null if it no longer exists.
Json* findMessage(Json& messages, const ServerObject& request) {
  const std::int64_t id = request.getLong(MESSAGE_ID);
  const auto message = std::ranges::find_if(
      messages, [id](const Json& message) { return message.at(MESSAGE_ID) == id; });
  return message == messages.end() ? nullptr : &*message;
}

// Marks a message as claimed or answered. Throws a Refusal if that has already happened.
const Json& settle(Session& session, const ServerObject& request, Letter::Type type) {
  Json* message = findMessage(messagesOf(session), request);
  const bool isOpen =
      message && message->at(MESSAGE_TYPE) == type && message->at(MESSAGE_REWARDS_CLAIMED) == false;
  if (!isOpen) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};

  (*message)[MESSAGE_REWARDS_CLAIMED] = true;
  (*message)[MESSAGE_EXPIRE_DATE] = dateIn(Letter::USUAL_DAYS);
  return *message;
}

// Requests

Json getMessages(Session& session, const ServerObject&) {
  const Player& player = *session.player;
  Json& mailbox = mailboxOf(session.server, player);

  // Welcome new players when they first open their mailbox.
  const bool isFirstTime = !mailbox.contains(WELCOMED);
  mailbox[WELCOMED] = true;
  const bool isNewPlayer = player.state().at(CHARACTER_LEVEL) == 1;
  if (isFirstTime && isNewPlayer) post(session.server, player, welcome);

  return {{MESSAGES_LIST, mailbox.at(MESSAGES_LIST)}};
}

Json openMessage(Session& session, const ServerObject& request) {
  if (Json* message = findMessage(messagesOf(session), request))
    (*message)[MESSAGE_IS_OPENED] = true;
  return Json::object();
}

Json deleteMessage(Session& session, const ServerObject& request) {
  const std::int64_t id = request.getLong(MESSAGE_ID);
  std::erase_if(messagesOf(session).get_ref<Json::array_t&>(),
                [id](const Json& message) { return message.at(MESSAGE_ID) == id; });
  return Json::object();
}

std::vector<Item> itemsIn(const Json& message) {
  std::vector<Item> items;
  for (const Json& entry : message.value(ITEM_LIST, Json::array())) {
    Item item(entry.at(ITEM_TYPE), entry.at(ITEM_ID), entry.at(ITEM_QTY), entry.value(PET_SKIN, 0));
    // Letters from earlier versions can contain too many bags.
    if (item.type == GRABBAG) item.count = std::min(item.count, MAX_BAGS);
    items.push_back(item);
  }
  return items;
}

Json claimItems(Session& session, const ServerObject& request) {
  const std::vector<Item> items = itemsIn(settle(session, request, Letter::ITEMS));
  return withTotals(*session.player, giveRewards(session.server, *session.player, items));
}

Json answerInvite(Session& session, const ServerObject& request) {
  const int guild = settle(session, request, Letter::GUILD_INVITE).at(GUILD_ID);
  if (request.getBoolean(GUILD_APPLICATIONSRESPONSE))
    acceptInvitation(session.server, *session.player, guild);
  else
    dropInvitation(*session.player, guild);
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
void sendTestMail(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Letter letter{.sender = "The Oracle", .subject = "Greetings", .text = "All is well."};
  Json& message = post(server, player, letter);
  message.merge_patch(readWord<Json>(words));
  push(player, DALC, MailDALC::NEW_MESSAGE);
}

const Switches switches{{"mail", sendTestMail}};

}  // namespace

void sendMail(Server& server, const Player& player, const Letter& letter) {
  if (isResident(player)) return;
  post(server, player, letter);
  push(player, DALC, MailDALC::NEW_MESSAGE);
}

}  // namespace localserver
