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
constexpr Circle FRIENDS{"friends"};
constexpr Circle ASKERS{"friendRequests"};       // players whose friend requests are unanswered
constexpr Circle GIVERS{"givers"};               // players to whom a resident owes a gift
constexpr Circle APPROACHED_BY{"approachedBy"};  // residents who have sent a friend request
// Shelf with each player's number of unclaimed gifts, and the date of their last gift to each
// friend.
constexpr const char* GIFTS = "gifts";
constexpr int MAX_REQUESTS = 50, MAX_GIFTS = 999;
constexpr int SHY_TURNS = 20;  // turns after which a resident approaches a player, on average

// Returns the player as an entry of a friends list.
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

// Returns the player's friend with this id. Throws a Refusal if they aren't friends.
Player& friendOf(Session& session, int id) {
  if (!FRIENDS.has(session.server, *session.player, id))
    throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};
  return playerWithId(session.server, id);
}

// True if `asker` has sent `asked` a friend request that is still unanswered.
bool hasAsked(const Server& server, const Player& asker, const Player& asked) {
  return ASKERS.has(server, asked, asker.id);
}

bool acceptsRequests(const Player& player) {
  return player.state().at(CHARACTER_FRIEND_REQUESTS_ENABLED).get<bool>();
}

// Throws a Refusal if `asker` can't send a friend request to `asked`.
void checkRequest(const Server& server, const Player& asker, const Player& asked) {
  if (&asked == &asker) throw Refusal{ErrorCode::CANNOT_FRIEND_SELF};
  if (areFriends(server, asker, asked)) throw Refusal{ErrorCode::ALREADY_FRIENDS};
  if (hasAsked(server, asked, asker)) throw Refusal{ErrorCode::ALREADY_HAS_REQUEST};
  if (hasAsked(server, asker, asked)) throw Refusal{ErrorCode::ALREADY_SENT_REQUEST};
  if (!acceptsRequests(asked)) throw Refusal{ErrorCode::FRIEND_REQUESTS_DISABLED};
  if (isFull(server, asker) || isFull(server, asked)) throw Refusal{ErrorCode::MAX_FRIENDS};
  if (ASKERS.of(server, asked).size() >= MAX_REQUESTS) throw Refusal{ErrorCode::MAX_REQUESTS};
}

// Sends a friend request. Throws a Refusal if `asked` is null, which means that no such player
// exists.
Json askPlayer(Session& session, const Player* asked) {
  if (!asked) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  const Player& asker = *session.player;
  checkRequest(session.server, asker, *asked);

  ASKERS.add(session.server, *asked, asker.id);
  push(*asked, DALC, FriendDALC::RECEIVE_REQUEST, asFriend(session.server, asker));
  return {{ACTION_TYPE, FriendDALC::SEND_REQUEST.code}};
}

Json askByPlayerId(Session& session, const ServerObject& request) {
  const std::string playerId = request.getString(CHARACTER_PLAYER_ID);
  return askPlayer(session, session.server.accounts.withPlayerId(playerId));
}

// Replies with the action code SEND_REQUEST, even if there is an error, because clients expect it.
Json askByCharId(Session& session, const ServerObject& request) {
  try {
    return askPlayer(session, session.server.accounts.withId(request.getInteger(CHARACTER_ID)));
  } catch (const Refusal& refusal) {
    return {{ACTION_TYPE, FriendDALC::SEND_REQUEST.code}, {ACTION_ERROR, refusal.code}};
  }
}

Json deny(Session& session, const ServerObject& request) {
  const int askerId = request.getInteger(CHARACTER_ID);
  const bool existed = ASKERS.remove(session.server, *session.player, askerId);
  if (!existed) throw Refusal{ErrorCode::REQUEST_DOESNT_EXIST};
  return Json::object();
}

Json accept(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& player = *session.player;
  const int askerId = request.getInteger(CHARACTER_ID);
  if (!ASKERS.has(server, player, askerId)) throw Refusal{ErrorCode::REQUEST_DOESNT_EXIST};
  const Player& asker = playerWithId(server, askerId);
  if (isFull(server, player) || isFull(server, asker)) throw Refusal{ErrorCode::MAX_FRIENDS};

  ASKERS.remove(server, player, askerId);
  befriend(server, player, asker);
  push(asker, DALC, FriendDALC::FRIEND_ADDED, asFriend(server, player));
  return asFriend(server, asker);
}

Json removeFriend(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& player = *session.player;
  const Player& other = friendOf(session, request.getInteger(CHARACTER_ID));

  FRIENDS.remove(server, player, other.id);
  FRIENDS.remove(server, other, player.id);
  deleteMessages(server, player, other);

  push(other, DALC, FriendDALC::FRIEND_REMOVED, {{CHARACTER_ID, player.id}});
  return {{CHARACTER_ID, other.id}};
}

// Returns those of the given friends who are online.
Json whoIsOnline(Session& session, const ServerObject& request) {
  const std::vector<int> asked = request.getIntegers(FRIEND_CHARID);
  Json reply = Json::object();
  for (int id : FRIENDS.of(session.server, *session.player)) {
    const bool isAsked = std::ranges::count(asked, id);
    if (isAsked && isOnline(playerWithId(session.server, id))) reply[FRIEND_CHARID].push_back(id);
  }
  return reply;
}

Json giftsOf(const Server& server, const Player& player) {
  const Json* gifts = server.accounts.shelf(GIFTS).find(player.id);
  if (!gifts) return Json::object();
  return *gifts;
}

int unclaimedGifts(const Server& server, const Player& player) {
  return giftsOf(server, player).value(FRIEND_GIFT_COUNT, 0);
}

void addUnclaimedGift(Server& server, const Player& recipient) {
  const int count = unclaimedGifts(server, recipient) + 1;
  server.accounts.shelf(GIFTS).edit(recipient.id)[FRIEND_GIFT_COUNT] = std::min(count, MAX_GIFTS);
}

// Returns false if the recipient has already received a gift from this player today. The date is
// kept when a friendship ends, so that players can't send another gift by becoming friends again.
bool giveGift(Server& server, const Player& giver, const Player& recipient) {
  // The giver's record also contains the date of their last gift to each friend, by the friend's
  // id.
  Json& record = server.accounts.shelf(GIFTS).edit(giver.id);
  Json& lastDate = record[std::to_string(recipient.id)];  // null before the first gift
  const bool gaveToday = lastDate.is_string() && lastDate.get<std::string>().starts_with(today());
  if (gaveToday) return false;

  lastDate = dateText(Loop::wallClock());
  addUnclaimedGift(server, recipient);
  // Residents return the gift later. See returnGifts().
  if (isResident(recipient)) GIVERS.add(server, recipient, giver.id);
  return true;
}

// Sends a gift to one friend, or to all friends who haven't received one today.
Json sendGifts(Session& session, const ServerObject& request) {
  std::vector<int> recipients;
  if (request.getBoolean(FRIEND_GIFT_ALL))
    recipients = FRIENDS.of(session.server, *session.player);
  else
    recipients = {request.getInteger(FRIEND_CHARID)};
  if (recipients.empty()) throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};

  int given = 0;
  for (int id : recipients)
    if (giveGift(session.server, *session.player, friendOf(session, id))) ++given;
  if (given == 0) throw Refusal{ErrorCode::ALREADY_GIFTED_TODAY};
  return Json::object();
}

Json countGifts(Session& session, const ServerObject&) {
  return {{FRIEND_GIFT_COUNT, unclaimedGifts(session.server, *session.player)}};
}

Json claimGifts(Session& session, const ServerObject&) {
  Server& server = session.server;
  Player& player = *session.player;
  const int count = unclaimedGifts(server, player);
  if (count == 0) throw Refusal{ErrorCode::NO_GIFTS};

  server.accounts.shelf(GIFTS).edit(player.id).erase(FRIEND_GIFT_COUNT);
  const int gold = count * variable(server, "friendGiftGold");
  const Json given = give(server, player, {CURRENCY, GOLD, gold});
  return withTotals(player, Json::array({given}));
}

// Returns when a friend last logged in, and when the player last sent them a gift.
Json getDates(Session& session, const ServerObject& request) {
  const Player& other = friendOf(session, request.getInteger(CHARACTER_ID));
  Json reply = {{CHARACTER_ID, other.id},
                {CHARACTER_LAST_LOGIN, other.state().at(CHARACTER_LAST_LOGIN)}};

  const Json gifts = giftsOf(session.server, *session.player);
  const std::string key = std::to_string(other.id);
  if (gifts.contains(key)) reply[FRIEND_GIFT_OBJ] = gifts.at(key);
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

Json listOf(Server& server, const std::vector<int>& ids) {
  Json list = Json::array();
  for (int id : ids) list.push_back(asFriend(server, playerWithId(server, id)));
  return list;
}

// Adds the player's friends and the players who have sent them a request.
void addFriends(Server& server, Player& player, Json& record) {
  record[CHARACTER_FRIENDS] = listOf(server, FRIENDS.of(server, player));
  record[CHARACTER_REQUESTS] = listOf(server, ASKERS.of(server, player));
}

// Notifies the player's friends of a login or logout.
void tellFriends(Server& server, const Player& player, Action action) {
  for (int id : FRIENDS.of(server, player))
    push(playerWithId(server, id), DALC, action, {{CHARACTER_ID, player.id}});
}

void onEntered(Server& server, Player& player) {
  tellFriends(server, player, FriendDALC::FRIEND_LOGIN);
}

void onLeft(Server& server, Player& player) {
  tellFriends(server, player, FriendDALC::FRIEND_LOGOUT);
}

const Hooks hooks{{.record = addFriends, .entered = onEntered, .left = onLeft}};

// Accepts all friend requests for which there is room, and denies the others.
void answerRequests(Server& server, Player& resident) {
  for (int id : ASKERS.of(server, resident)) {
    const bool hasRoom = !isFull(server, resident) && !isFull(server, playerWithId(server, id));
    const Action answer = hasRoom ? FriendDALC::ACCEPT_REQUEST : FriendDALC::DENY_REQUEST;
    actAs(server, resident, DALC, answer, {{CHARACTER_ID, id}});
  }
}

void returnGifts(Server& server, Player& resident) {
  for (int id : GIVERS.of(server, resident)) {
    GIVERS.remove(server, resident, id);
    const bool areStillFriends = FRIENDS.has(server, resident, id);
    if (areStillFriends) giveGift(server, resident, playerWithId(server, id));
  }
}

// True if the player could have friends by now but doesn't, and no resident has approached them.
bool needsFriend(const Server& server, const Player& player) {
  return isReadyForGuilds(player) && FRIENDS.of(server, player).empty() &&
         APPROACHED_BY.of(server, player).empty();
}

// Sends friend requests to the players without friends, to introduce them to the feature.
void approachPlayers(Server& server, Player& resident) {
  if (!feelsLikeIt(server, SHY_TURNS)) return;
  for (const Ref<Session>& session : server.sessions) {
    const Player* player = session->player;
    if (!player || !needsFriend(server, *player)) continue;

    // Approach each player only once, even if they don't accept friend requests now.
    APPROACHED_BY.add(server, *player, resident.id);
    if (acceptsRequests(*player))
      actAs(server, resident, DALC, FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, player->id}});
  }
}

const Habits habits{
    {"befriend", 4, answerRequests}, {"gift", 8, returnGifts}, {"approach", 210, approachPlayers}};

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
  // The name is empty until the tutorial asks for it.
  const bool hasName = state.at(CHARACTER_NAME) != "";
  Json who = guildKeysOf(server, player);
  who.update({{CHARACTER_ID, player.id},
              {CHARACTER_NAME, state.at(hasName ? CHARACTER_NAME : CHARACTER_USERNAME)},
              {CHARACTER_PLAYER_ID, state.at(CHARACTER_PLAYER_ID)}});
  return who;
}

bool isOnline(const Player& player) { return player.session || isResident(player); }

bool areFriends(const Server& server, const Player& one, const Player& other) {
  return FRIENDS.has(server, one, other.id);
}

std::vector<int> Circle::of(const Server& server, const Player& owner) const {
  const Json* ids = server.accounts.shelf(name_).find(owner.id);
  if (!ids) return {};
  return *ids;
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
