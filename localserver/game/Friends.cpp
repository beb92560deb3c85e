#include "localserver/game/Friends.h"

#include "dalcs/FriendDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Books.h"
#include "localserver/game/Chat.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int DALC = ServerPlugin::FRIEND_DALC;
constexpr Circle FRIENDS{"friends"}, ASKERS{"friendRequests"}, GIVERS{"givers"},
    APPROACHED_BY{"approachedBy"};
// Shelf with each player's number of unclaimed gifts, and the date of their last gift to each
// friend.
constexpr const char* GIFTS = "gifts";
constexpr int MAX_REQUESTS = 50, MAX_GIFTS = 999;

Json asFriend(Server& server, const Player& player) {
  Json entry = whoIs(server, player);
  entry.update({{FRIEND_CHARID, player.id},
                {FRIEND_NAME, entry.at(CHARACTER_NAME)},
                {FRIEND_LEVEL, player.state().at(CHARACTER_LEVEL)},
                {FRIEND_ONLINE, isOnline(player)}});
  return entry;
}

bool isFull(const Server& server, const Player& player) {
  return std::ssize(FRIENDS.of(server, player)) >= variable(server, "friendsMax");
}

void befriend(Server& server, const Player& one, const Player& other) {
  FRIENDS.add(server, one, other.id);
  FRIENDS.add(server, other, one.id);
}

Player& friendOf(Session& session, int id) {
  if (!FRIENDS.has(session.server, *session.player, id))
    throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};
  return playerWithId(session.server, id);
}

Json askPlayer(Session& session, const Player* asked) {
  Server& server = session.server;
  const Player& asker = *session.player;
  if (!asked) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  const std::pair<bool, int> refusals[] = {
      {asked == &asker, ErrorCode::CANNOT_FRIEND_SELF},
      {areFriends(server, asker, *asked), ErrorCode::ALREADY_FRIENDS},
      {ASKERS.has(server, asker, asked->id), ErrorCode::ALREADY_HAS_REQUEST},
      {ASKERS.has(server, *asked, asker.id), ErrorCode::ALREADY_SENT_REQUEST},
      {asked->state().at(CHARACTER_FRIEND_REQUESTS_ENABLED) == false,
       ErrorCode::FRIEND_REQUESTS_DISABLED},
      {isFull(server, asker) || isFull(server, *asked), ErrorCode::MAX_FRIENDS},
      {ASKERS.of(server, *asked).size() >= MAX_REQUESTS, ErrorCode::MAX_REQUESTS}};
  for (const auto& [applies, code] : refusals)
    if (applies) throw Refusal{code};
  ASKERS.add(server, *asked, asker.id);
  push(*asked, DALC, FriendDALC::RECEIVE_REQUEST, asFriend(server, asker));
  return {{ACTION_TYPE, FriendDALC::SEND_REQUEST.code}};
}

Json askByPlayerId(Session& session, const ServerObject& request) {
  return askPlayer(session,
                   session.server.accounts.withPlayerId(request.getString(CHARACTER_PLAYER_ID)));
}

// Replies with the action code SEND_REQUEST, even if there is an error, because clients expect it.
Json askByCharId(Session& session, const ServerObject& request) try {
  return askPlayer(session, session.server.accounts.withId(request.getInteger(CHARACTER_ID)));
} catch (const Refusal& refusal) {
  return {{ACTION_TYPE, FriendDALC::SEND_REQUEST.code}, {ACTION_ERROR, refusal.code}};
}

Json deny(Session& session, const ServerObject& request) {
  if (!ASKERS.remove(session.server, *session.player, request.getInteger(CHARACTER_ID)))
    throw Refusal{ErrorCode::REQUEST_DOESNT_EXIST};
  return Json::object();
}

Json accept(Session& session, const ServerObject& request) {
  Server& server = session.server;
  deny(session, request);  // a later Refusal undoes this
  const Player &player = *session.player,
               &asker = playerWithId(server, request.getInteger(CHARACTER_ID));
  if (isFull(server, player) || isFull(server, asker)) throw Refusal{ErrorCode::MAX_FRIENDS};
  befriend(server, player, asker);
  push(asker, DALC, FriendDALC::FRIEND_ADDED, asFriend(server, player));
  return asFriend(server, asker);
}

Json removeFriend(Session& session, const ServerObject& request) {
  const Player &player = *session.player,
               &other = friendOf(session, request.getInteger(CHARACTER_ID));
  FRIENDS.remove(session.server, player, other.id);
  FRIENDS.remove(session.server, other, player.id);
  deleteMessages(session.server, player, other);
  push(other, DALC, FriendDALC::FRIEND_REMOVED, {{CHARACTER_ID, player.id}});
  return {{CHARACTER_ID, other.id}};
}

Json whoIsOnline(Session& session, const ServerObject& request) {
  const std::vector<int> asked = request.getIntegers(FRIEND_CHARID);
  Json reply = Json::object();
  for (int id : FRIENDS.of(session.server, *session.player))
    if (std::ranges::count(asked, id) && isOnline(playerWithId(session.server, id)))
      reply[FRIEND_CHARID].push_back(id);
  return reply;
}

Json giftsOf(const Server& server, const Player& player) {
  const Json* gifts = server.accounts.shelf(GIFTS).find(player.id);
  return gifts ? *gifts : Json::object();
}

// Returns false if the recipient has already received a gift from this player today. The date is
// kept when a friendship ends, so that players can't send another gift by becoming friends again.
bool giveGift(Server& server, const Player& giver, const Player& recipient) {
  Shelf& shelf = server.accounts.shelf(GIFTS);
  Json& last = shelf.edit(giver.id)[std::to_string(recipient.id)];
  if (last.is_string() && last.get<std::string>().starts_with(today())) return false;
  last = dateText(Loop::wallClock());
  Json& waiting = shelf.edit(recipient.id);
  waiting[FRIEND_GIFT_COUNT] = std::min(waiting.value(FRIEND_GIFT_COUNT, 0) + 1, MAX_GIFTS);
  if (isResident(recipient)) GIVERS.add(server, recipient, giver.id);
  return true;
}

Json sendGifts(Session& session, const ServerObject& request) {
  const std::vector<int> recipients = request.getBoolean(FRIEND_GIFT_ALL)
                                          ? FRIENDS.of(session.server, *session.player)
                                          : std::vector{request.getInteger(FRIEND_CHARID)};
  if (recipients.empty()) throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};
  bool any = false;
  for (int id : recipients) any |= giveGift(session.server, *session.player, friendOf(session, id));
  if (!any) throw Refusal{ErrorCode::ALREADY_GIFTED_TODAY};
  return Json::object();
}

Json countGifts(Session& session, const ServerObject&) {
  return {
      {FRIEND_GIFT_COUNT, giftsOf(session.server, *session.player).value(FRIEND_GIFT_COUNT, 0)}};
}

Json claimGifts(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const int count = countGifts(session, request).at(FRIEND_GIFT_COUNT);
  if (count == 0) throw Refusal{ErrorCode::NO_GIFTS};
  server.accounts.shelf(GIFTS).edit(session.player->id).erase(FRIEND_GIFT_COUNT);
  const Item gold(CURRENCY, GOLD, count * variable(server, "friendGiftGold"));
  return withTotals(*session.player, Json::array({give(server, *session.player, gold)}));
}

Json getDates(Session& session, const ServerObject& request) {
  const Player& other = friendOf(session, request.getInteger(CHARACTER_ID));
  Json reply = {{CHARACTER_ID, other.id},
                {CHARACTER_LAST_LOGIN, other.state().at(CHARACTER_LAST_LOGIN)}};
  const Json gifts = giftsOf(session.server, *session.player);
  if (const auto last = gifts.find(std::to_string(other.id)); last != gifts.end())
    reply[FRIEND_GIFT_OBJ] = *last;
  return reply;
}

const Answers answers{
    {DALC, FriendDALC::SEND_REQUEST, askByPlayerId},
    {DALC, FriendDALC::SEND_CHARID_REQUEST, askByCharId},
    {DALC, FriendDALC::ACCEPT_REQUEST, accept},
    {DALC, FriendDALC::DENY_REQUEST, deny},
    {DALC, FriendDALC::REMOVE_FRIEND, removeFriend},
    {DALC, FriendDALC::FRIENDS_ONLINE, whoIsOnline},
    {DALC, FriendDALC::SEND_GIFT, sendGifts},
    {DALC, FriendDALC::LOAD_GIFT_COUNT, countGifts},
    {DALC, FriendDALC::CLAIM_GIFT, claimGifts},
    {DALC, FriendDALC::FRIEND_DATES, getDates},
};

void addFriends(Server& server, Player& player, Json& record) {
  for (const auto& [key, circle] :
       {std::pair(CHARACTER_FRIENDS, FRIENDS), std::pair(CHARACTER_REQUESTS, ASKERS)}) {
    record[key] = Json::array();
    for (int id : circle.of(server, player))
      record[key].push_back(asFriend(server, playerWithId(server, id)));
  }
}

// Tells the player's friends that the player has logged in or out.
template <const auto& action>
void tellFriends(Server& server, Player& player) {
  for (int id : FRIENDS.of(server, player))
    push(playerWithId(server, id), DALC, action, {{CHARACTER_ID, player.id}});
}

const Hooks hooks{{.record = addFriends,
                   .entered = tellFriends<FriendDALC::FRIEND_LOGIN>,
                   .left = tellFriends<FriendDALC::FRIEND_LOGOUT>}};

void answerRequests(Server& server, Player& resident) {
  for (int id : ASKERS.of(server, resident)) {
    const bool room = !isFull(server, resident) && !isFull(server, playerWithId(server, id));
    actAs(server, resident, DALC, room ? FriendDALC::ACCEPT_REQUEST : FriendDALC::DENY_REQUEST,
          {{CHARACTER_ID, id}});
  }
}

void returnGifts(Server& server, Player& resident) {
  for (int id : GIVERS.of(server, resident)) {
    GIVERS.remove(server, resident, id);
    if (FRIENDS.has(server, resident, id)) giveGift(server, resident, playerWithId(server, id));
  }
}

// Sends a friend request to a player without friends, to introduce them to the feature.
void approachPlayer(Server& server, Player& resident) {
  if (!feelsLikeIt(server, 20)) return;
  for (const Ref<Session>& session : server.sessions) {
    Player* player = session->player;
    if (!player || !isReadyForGuilds(*player) || !FRIENDS.of(server, *player).empty() ||
        !APPROACHED_BY.of(server, *player).empty())
      continue;
    APPROACHED_BY.add(server, *player, resident.id);
    if (player->saved().at(CHARACTER_FRIEND_REQUESTS_ENABLED) == false) continue;
    actAs(server, resident, DALC, FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, player->id}});
  }
}

const Habits habits{
    {"befriend", 4, answerRequests}, {"gift", 8, returnGifts}, {"approach", 210, approachPlayer}};

// friends PLAYER OTHER…: makes the player friends with the others. Clients show the new friends
// after logging in again.
void makeFriends(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  while (!(words >> std::ws).eof()) befriend(server, player, readPlayer(server, words));
}

const Switches switches{{"friends", makeFriends}};

}  // namespace

Player& playerWithId(Server& server, int id) {
  Player* player = server.accounts.withId(id);
  if (!player) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  return *player;
}

Json whoIs(Server& server, const Player& player) {
  const Json& state = player.state();
  const bool named = state.at(CHARACTER_NAME) != "";  // empty until the tutorial asks for it
  Json who = guildKeysOf(server, player);
  who.update({{CHARACTER_ID, player.id},
              {CHARACTER_NAME, state.at(named ? CHARACTER_NAME : CHARACTER_USERNAME)},
              {CHARACTER_PLAYER_ID, state.at(CHARACTER_PLAYER_ID)}});
  return who;
}

bool isOnline(const Player& player) { return player.session || isResident(player); }

bool areFriends(const Server& server, const Player& one, const Player& other) {
  return FRIENDS.has(server, one, other.id);
}

std::vector<int> Circle::of(const Server& server, const Player& owner) const {
  const Json* kept = server.accounts.shelf(name_).find(owner.id);
  return kept ? kept->get<std::vector<int>>() : std::vector<int>();
}

bool Circle::has(const Server& server, const Player& owner, int id) const {
  return std::ranges::count(of(server, owner), id) > 0;
}

bool Circle::add(Server& server, const Player& owner, int id) const {
  std::vector<int> ids = of(server, owner);
  if (std::ranges::count(ids, id)) return false;
  ids.push_back(id);
  server.accounts.shelf(name_).edit(owner.id) = ids;
  return true;
}

bool Circle::remove(Server& server, const Player& owner, int id) const {
  std::vector<int> ids = of(server, owner);
  if (!std::erase(ids, id)) return false;
  server.accounts.shelf(name_).edit(owner.id) = ids;
  return true;
}

}  // namespace localserver
