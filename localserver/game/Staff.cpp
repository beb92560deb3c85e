// Requests from the staff's console. The sender must be logged in as staff.

#include <set>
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

// The password isn't enough, because it is also needed for creating ordinary accounts. The player
// must be an administrator, too.
Json logIn(Session& session, const ServerObject& request) {
  const Settings& settings = session.server.settings;
  if (!session.player->saved().at(CHARACTER_ADMIN) ||
      request.getString(ADMIN_PASSWORD) != md5(settings.adminPassword + settings.hashSalt))
    throw Refusal{ErrorCode::INCORRECT_PASSWORD};
  session.staff = true;
  return Json::object();
}

std::string textOf(const ServerObject& request, std::string_view key,
                   std::size_t maxLength = MAX_LINE_LENGTH) {
  const std::string text = request.getString(key, "");
  if (text.size() > maxLength) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return text;
}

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

// Disconnects a player after the request has been answered, because staff members can kick
// themselves.
Json kick(Session& session, const ServerObject& request) {
  const Player* player =
      session.server.accounts.withPlayerId(request.getString(CHARACTER_PLAYER_ID));
  if (Session* kicked = player ? player->session : nullptr)
    Loop::later(0, kicked, [kicked] { Ref(kicked)->close(); });
  return nullptr;
}

// Returns the item's record in the catalogue, or an empty node if players can't have such an item.
pugi::xml_node recordOf(const Server& server, const Item& item) {
  static const std::map<int, std::pair<const char*, const char*>> books = {
      {PET, {"PetBook.xml", "pets"}},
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
  const auto book = books.find(item.type);
  if (book == books.end()) return {};
  return withId(server.data.root(book->second.first).first_element_by_path(book->second.second),
                item.id);
}

// Mail

Json createTemplate(Session& session, const ServerObject& request) {
  const int type = request.getInteger(MESSAGE_TYPE), sender = request.getInteger(MESSAGE_SENDER_ID);
  if (type < Letter::PLAIN || type > Letter::READ_MORE || type == Letter::GUILD_INVITE)
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const Player* from = session.server.accounts.withId(sender);
  if (sender != 0 && !from) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  Json letter = {{MESSAGE_TYPE, type},
                 {MESSAGE_SENDER_NAME, from ? from->state().at(CHARACTER_NAME) : Json("The Staff")},
                 {MESSAGE_TEXT, textOf(request, MESSAGE_TEXT, MAX_LETTER_LENGTH)}};
  for (std::string_view key : {MESSAGE_SUBJECT, MESSAGE_GONOW_URL, MESSAGE_IMAGE_ASSET})
    letter[key] = textOf(request, key);
  return {{MESSAGE_TEMPLATE_ID, session.server.accounts.shelf(TEMPLATES).add(letter)}};
}

std::vector<Item> attachmentsOf(const Server& server, const ServerObject& request) {
  std::vector<Item> items;
  for (const ServerObject& entry : request.getObjects(ITEM_LIST)) {
    const Item item(entry.getInteger(ITEM_TYPE), entry.getInteger(ITEM_ID),
                    entry.getInteger(ITEM_QTY));
    if (!recordOf(server, item) || item.count < 1) throw Refusal{ErrorCode::INVALID_ITEM};
    const bool single = !item.stacks();
    const std::size_t entries = single ? item.count : 1;
    if (item.count > (item.type == GRABBAG ? MAX_BAGS : MAX_STACK) ||
        items.size() + entries > MAX_ATTACHMENTS)
      throw Refusal{ErrorCode::MAX_ITEM_QTY};
    items.insert(items.end(), entries, {item.type, item.id, single ? 1 : item.count});
  }
  return items;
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
  std::set<const Player*> recipients;
  for (const std::string& playerID : request.getStrings(MESSAGE_RECIPIENT)) {
    const Player* player = server.accounts.withPlayerId(playerID);
    if (!player) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
    if (isResident(*player)) throw Refusal{ErrorCode::INVALID_PLAYER};  // residents have no mailbox
    if (recipients.insert(player).second) sendMail(server, *player, letter);
  }
  return Json::object();
}

// Returns the rewards that a player would get at the end of the event.
Json printRewards(Session& session, const ServerObject& request) {
  const Server& server = session.server;
  const EventKind& kind = kindOf(request.getInteger(ADMIN_EVENT_TEST_TYPE));
  const pugi::xml_node event =
      findRecord(server, kind.book, "events", request.getInteger(ADMIN_EVENT_TEST_ID));
  if (!event) throw Refusal{ErrorCode::INVALID_EVENT};
  const int rank = request.getInteger(ADMIN_EVENT_TEST_REWARDS_RANK),
            points = request.getInteger(ADMIN_EVENT_TEST_REWARDS_POINTS);

  std::ostringstream text;
  text << event.attribute("name").value() << "\n";
  text << (rank > 0 ? "Rank " + std::to_string(rank)
                    : "Top " + std::to_string(-std::int64_t{rank}) + "%");
  text << " with " << points << " points gets:\n";
  const std::vector<Item> items =
      rewardsOf(event, rank, points, request.getInteger(ADMIN_EVENT_TEST_REWARDS_GUILD_POINTS));
  for (const Item& item : items)
    text << "\n"
         << item.count << " x " << recordOf(server, item).attribute("name").value()
         << (item.type == SHARD ? " Badge" : "");
  if (items.empty()) text << "\nNothing";
  return {{ADMIN_EVENT_TEST_REWARDS_PRINT_OUT, text.str()}};
}

const Answers answers{
    {ServerPlugin::ADMIN_DALC, AdminDALC::LOGIN, logIn},
    {ServerPlugin::ADMIN_DALC, AdminDALC::GLOBAL_MESSAGE, broadcast},
    {ServerPlugin::ADMIN_DALC, AdminDALC::DISABLE_BATTLES, switchBattles},
    {ServerPlugin::ADMIN_DALC, AdminDALC::KICK_PLAYER_ID, kick},
    {ServerPlugin::ADMIN_DALC, AdminDALC::REQUEST_EVENT_REWARDS_PRINT_OUT, printRewards},
    {ServerPlugin::ADMIN_DALC, AdminDALC::CREATE_MAIL_TEMPLATE, createTemplate},
    {ServerPlugin::ADMIN_DALC, AdminDALC::SEND_MAIL_FROM_TEMPLATE, sendFromTemplate}};

}  // namespace

}  // namespace localserver
