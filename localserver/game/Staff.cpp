// Requests from the staff's console. The sender must be logged in as staff.

#include <algorithm>
#include <sstream>

#include "dalcs/AdminDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/EventPrizes.h"
#include "localserver/game/Mail.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int GLOBAL_MESSAGE = 10;
constexpr std::size_t MAX_LINE_LENGTH = 800, MAX_LETTER_LENGTH = 8000;  // in bytes
constexpr const char* TEMPLATES = "mailTemplates";
constexpr std::size_t MAX_ATTACHMENTS = 20;  // each pet and piece of equipment counts separately
constexpr int MAX_STACK = 1'000'000;

// Lets an administrator use the staff's console. The password alone isn't enough, because it is
// also needed for creating ordinary accounts. Clients send the password as this hash.
Json enterConsole(Session& session, const ServerObject& request) {
  const Settings& settings = session.server.settings;
  const bool isAdmin = session.player->saved().at(CHARACTER_ADMIN);
  const std::string expectedHash = md5(settings.adminPassword + settings.hashSalt);
  if (!isAdmin || request.getString(ADMIN_PASSWORD) != expectedHash)
    throw Refusal{ErrorCode::INCORRECT_PASSWORD};

  session.staff = true;
  return Json::object();
}

// Returns a text of the request. Throws a Refusal if it is too long.
std::string textOf(const ServerObject& request, std::string_view key,
                   std::size_t maxLength = MAX_LINE_LENGTH) {
  const std::string text = request.getString(key, "");
  if (text.size() > maxLength) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return text;
}

// Sends a notice to everybody who is logged in.
Json broadcast(Session& session, const ServerObject& request) {
  const Json notice = {{NOTIFICATION_TYPE, GLOBAL_MESSAGE},
                       {NOTIFICATION_DATA, textOf(request, NOTIFICATION_DATA)}};
  for (const Ref<Session>& each : session.server.sessions)
    if (each->player) each->push(ServerPlugin::GAME_DALC, GameDALC::NOTIFICATION, notice);
  return nullptr;
}

// Doesn't affect battles that have already started.
Json switchBattles(Session& session, const ServerObject& request) {
  session.server.battlesEnabled = !request.getBoolean(BATTLE_DISABLED);
  return Json::object();
}

// Disconnects a player.
Json kick(Session& session, const ServerObject& request) {
  const std::string playerId = request.getString(CHARACTER_PLAYER_ID);
  const Player* player = session.server.accounts.withPlayerId(playerId);
  if (!player || !player->session) return nullptr;

  // First answer the request, because staff members can kick themselves. The Ref keeps the session
  // alive until close() has returned.
  Session* kicked = player->session;
  Loop::later(0, kicked, [kicked] { Ref(kicked)->close(); });
  return nullptr;
}

// Returns the item's record in the catalogue, or an empty node if players can't have such an item.
pugi::xml_node recordOf(const Server& server, const Item& item) {
  struct Book {
    const char *file, *list;  // the list can be the root element
  };
  static const std::map<int, Book> books = {{PET, {"PetBook.xml", "pets"}},
                                            {SHARD, {"PetBook.xml", "pets"}},
                                            {MATERIAL, {"MaterialBook.xml", "materials"}},
                                            {CURRENCY, {"CurrencyBook.xml", "currencies"}},
                                            {CONSUMABLE, {"ConsumableBook.xml", "consumables"}},
                                            {GRABBAG, {"GrabBagBook.xml", "."}},
                                            {SKIN, {"SkinBook.xml", "skins"}},
                                            {STARTERPACK, {"StarterPackBook.xml", "."}},
                                            {TIMED_MODIFIER, {"TimedModifierBook.xml", "."}},
                                            {EQUIPMENT, {"EquipmentBook.xml", "items"}},
                                            {GEM, {"GemBook.xml", "items"}}};
  const auto found = books.find(item.type);
  if (found == books.end()) return {};
  const Book& book = found->second;
  const pugi::xml_node list = server.data.root(book.file).first_element_by_path(book.list);
  return withId(list, item.id);
}

// Mail

// Returns the name under which a letter is sent. An id of 0 stands for the staff.
std::string senderName(Server& server, int id) {
  if (id == 0) return "The Staff";
  const Player* sender = server.accounts.withId(id);
  if (!sender) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  return sender->state().at(CHARACTER_NAME);
}

// Saves a letter, which can then be sent to players. Returns its id.
Json createTemplate(Session& session, const ServerObject& request) {
  const int type = request.getInteger(MESSAGE_TYPE);
  const bool isValidType =
      type >= Letter::PLAIN && type <= Letter::READ_MORE && type != Letter::GUILD_INVITE;
  if (!isValidType) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const std::string sender = senderName(session.server, request.getInteger(MESSAGE_SENDER_ID));
  Json letter = {{MESSAGE_TYPE, type},
                 {MESSAGE_SENDER_NAME, sender},
                 {MESSAGE_TEXT, textOf(request, MESSAGE_TEXT, MAX_LETTER_LENGTH)}};
  for (std::string_view key : {MESSAGE_SUBJECT, MESSAGE_GONOW_URL, MESSAGE_IMAGE_ASSET})
    letter[key] = textOf(request, key);
  return {{MESSAGE_TEMPLATE_ID, session.server.accounts.shelf(TEMPLATES).add(letter)}};
}

// Returns the items that the request attaches to a letter. Throws a Refusal if there are too many.
std::vector<Item> attachmentsOf(const Server& server, const ServerObject& request) {
  std::vector<Item> items;
  for (const ServerObject& entry : request.getObjects(ITEM_LIST)) {
    const Item item(entry.getInteger(ITEM_TYPE), entry.getInteger(ITEM_ID),
                    entry.getInteger(ITEM_QTY));
    if (!recordOf(server, item) || item.count < 1) throw Refusal{ErrorCode::INVALID_ITEM};
    const int maxCount = item.type == GRABBAG ? MAX_BAGS : MAX_STACK;
    if (item.count > maxCount) throw Refusal{ErrorCode::MAX_ITEM_QTY};

    const std::size_t entries = item.stacks() ? 1 : item.count;
    if (items.size() + entries > MAX_ATTACHMENTS) throw Refusal{ErrorCode::MAX_ITEM_QTY};
    if (item.stacks()) {
      items.push_back(item);
    } else {
      // Attach pets and equipment one by one, because each of them has a record of its own.
      const Item single(item.type, item.id, 1);
      items.insert(items.end(), entries, single);
    }
  }
  return items;
}

// Returns the players whose IDs are in the request, each of them once.
std::vector<const Player*> recipientsOf(Server& server, const ServerObject& request) {
  std::vector<const Player*> recipients;
  for (const std::string& playerId : request.getStrings(MESSAGE_RECIPIENT)) {
    const Player* player = server.accounts.withPlayerId(playerId);
    if (!player) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
    if (isResident(*player)) throw Refusal{ErrorCode::INVALID_PLAYER};  // residents have no mailbox
    if (!std::ranges::count(recipients, player)) recipients.push_back(player);
  }
  return recipients;
}

Json sendFromTemplate(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Json* stored = server.accounts.shelf(TEMPLATES).find(request.getLong(MESSAGE_TEMPLATE_ID));
  if (!stored) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const Letter letter{.sender = stored->at(MESSAGE_SENDER_NAME),
                      .subject = stored->at(MESSAGE_SUBJECT),
                      .text = stored->at(MESSAGE_TEXT),
                      .items = attachmentsOf(server, request),
                      .type = stored->at(MESSAGE_TYPE),
                      .link = stored->at(MESSAGE_GONOW_URL),
                      .picture = stored->at(MESSAGE_IMAGE_ASSET)};
  for (const Player* player : recipientsOf(server, request)) sendMail(server, *player, letter);
  return Json::object();
}

std::string rankText(int rank) {
  if (rank > 0) return "Rank " + std::to_string(rank);
  return "Top " + std::to_string(-std::int64_t{rank}) + "%";
}

std::string itemText(const Server& server, const Item& item) {
  const std::string name = recordOf(server, item).attribute("name").value();
  return std::to_string(item.count) + " x " + name + (item.type == SHARD ? " Badge" : "");
}

// Returns the rewards that a player would get at the end of the event.
Json printRewards(Session& session, const ServerObject& request) {
  const Server& server = session.server;
  const EventKind& kind = kindOf(request.getInteger(ADMIN_EVENT_TEST_TYPE));
  const pugi::xml_node event =
      findRecord(server, kind.book, "events", request.getInteger(ADMIN_EVENT_TEST_ID));
  if (!event) throw Refusal{ErrorCode::INVALID_EVENT};
  const int rank = request.getInteger(ADMIN_EVENT_TEST_REWARDS_RANK);
  const int points = request.getInteger(ADMIN_EVENT_TEST_REWARDS_POINTS);
  const int guildPoints = request.getInteger(ADMIN_EVENT_TEST_REWARDS_GUILD_POINTS);

  std::ostringstream text;
  text << event.attribute("name").value() << "\n";
  text << rankText(rank) << " with " << points << " points gets:\n";
  const std::vector<Item> items = rewardsOf(event, rank, points, guildPoints);
  for (const Item& item : items) text << "\n" << itemText(server, item);
  if (items.empty()) text << "\nNothing";
  return {{ADMIN_EVENT_TEST_REWARDS_PRINT_OUT, text.str()}};
}

const Answers answers{
    {ServerPlugin::ADMIN_DALC, AdminDALC::LOGIN, enterConsole},
    {ServerPlugin::ADMIN_DALC, AdminDALC::GLOBAL_MESSAGE, broadcast},
    {ServerPlugin::ADMIN_DALC, AdminDALC::DISABLE_BATTLES, switchBattles},
    {ServerPlugin::ADMIN_DALC, AdminDALC::KICK_PLAYER_ID, kick},
    {ServerPlugin::ADMIN_DALC, AdminDALC::REQUEST_EVENT_REWARDS_PRINT_OUT, printRewards},
    {ServerPlugin::ADMIN_DALC, AdminDALC::CREATE_MAIL_TEMPLATE, createTemplate},
    {ServerPlugin::ADMIN_DALC, AdminDALC::SEND_MAIL_FROM_TEMPLATE, sendFromTemplate}};

}  // namespace

}  // namespace localserver
