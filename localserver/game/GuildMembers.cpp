// Requests of guild members: ranks, permissions, announcements, chat, and leaving the guild.

#include "dalcs/ChatDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Markup.h"
#include "utility/UntrustedText.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Counted anew by hasRoomForOfficer() whenever someone could become an officer; the leader isn't
// included.
constexpr int MAX_OFFICERS = 4;
constexpr int REMOVED_NOTICE = 8;  // type of the notice for a kicked member, as in messages
constexpr const char* CHAT_LOGS = "guildChats";  // the shelf of messages, by guild id
constexpr std::size_t KEPT_LINES = 100;
// That makes 1750 characters, which say() compares with the length of the cleaned text.
constexpr int MAX_LINE_LENGTH = 250 * 7;  // clients send each apostrophe as an entity

// Lists every member, including the sender, with the rank and donations that the guild keeps for
// them.
Json listMembers(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session);
  Json list = Json::array();
  for (const Player* member : guild.members())
    list.push_back(
        {{CHARACTER_ID, member->id},
         {CHARACTER_NAME, member->state().at(CHARACTER_NAME)},
         {CHARACTER_LEVEL, member->state().at(CHARACTER_LEVEL)},
         {CHARACTER_IS_ONLINE, isOnline(*member)},
         {GUILD_RANK, guild.rankOf(*member)},
         {GUILD_RESOURCES_DONATED, guild.donated(*member)},
         {CHARACTER_LAST_LOGIN_MILLIS, dateOf(member->state().at(CHARACTER_LAST_LOGIN))}});
  return {{GUILD_MEMBERSOBJ, list}};
}

// Returns the member named in the request. Throws a Refusal if the sender named themselves.
Player& otherMember(Session& session, const Guild& guild, const ServerObject& request) {
  Player* member = session.server.accounts.withId(request.getInteger(CHARACTER_ID));
  // The id can belong to any player on the server, so membership is checked too. The null check
  // has to come first, because rankOf() needs a player.
  if (!member || guild.rankOf(*member) == NO_RANK) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  // Comparing addresses is enough, because the session and the accounts refer to the same Player
  // object.
  if (member == session.player) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  return *member;
}

// Checks its own permission, because changeRank() also handles promotions, which need a different
// one.
void kick(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_KICK);
  Player& member = otherMember(session, guild, request);
  // Leaders can't get here by naming themselves, so this stops other members with MAY_KICK from
  // removing the leader.
  if (guild.rankOf(member) == LEADER) throw Refusal{ErrorCode::CANT_KICK_GUILD_LEADER};

  // The sender is still a member, so the guild can't be empty now, and the result of dismiss()
  // isn't needed.
  guild.dismiss(member);

  guild.pushChange();
  // The kicked player is no longer among the members, so they are told separately that they have
  // no rank.
  push(member, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE, {{GUILD_RANK, NO_RANK}});
  push(member, ServerPlugin::GAME_DALC, GameDALC::NOTIFICATION,
       {{NOTIFICATION_TYPE, REMOVED_NOTICE}, {CHARACTER_NAME, guild.name()}});
}

bool hasRoomForOfficer(const Guild& guild) {
  const auto isOfficer = [&](const Player* member) { return guild.rankOf(*member) == OFFICER; };
  // With three officers there is room for one more, with four there isn't.
  return std::ranges::count_if(guild.members(), isOfficer) < MAX_OFFICERS;
}

// Promotes or demotes a member by one rank.
void moveRank(Session& session, const ServerObject& request, GuildDALC::RankChange change) {
  const Guild guild = Guild::require(session, MAY_PROMOTE);
  const Player& member = otherMember(session, guild, request);

  const int before = guild.rankOf(member);
  // Smaller numbers are higher ranks, so a promotion from 3 leads to 2, and a demotion from 3 to
  // 4.
  const int after = change == GuildDALC::PROMOTE ? before - 1 : before + 1;  // 1 is the leader
  const bool concernsLeader = before == LEADER || after == LEADER;
  // Promoting a member of rank 2 would give 1 and make a second leader, so it is refused;
  // switchLeader() hands over that rank. A recruit can't be demoted further, only kicked.
  if (concernsLeader || after > RECRUIT) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  // The member still has the old rank here, so they aren't counted among the officers yet.
  if (after == OFFICER && !hasRoomForOfficer(guild)) throw Refusal{ErrorCode::GUILD_MAX_OFFICERS};

  // The checks above keep `after` below the leader and no lower than RECRUIT, so the cast gives a
  // real rank.
  guild.setRank(member, Rank(after));
  guild.pushChange();
}

Json changeRank(Session& session, const ServerObject& request) {
  // One request covers three actions. The reply is empty, because members learn of the new ranks
  // through pushChange().
  switch (const int change = request.getInteger(GUILD_CHANGERANK)) {
    case GuildDALC::PROMOTE:
    case GuildDALC::DEMOTE:
      moveRank(session, request, GuildDALC::RankChange(change));
      break;
    case GuildDALC::KICK:
      kick(session, request);
      break;
    default:
      throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  }
  return Json::object();
}

Json switchLeader(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session);
  const Player& oldLeader = *session.player;
  // Handing over the guild depends on the rank itself, not on a permission that could be granted
  // to others.
  if (guild.rankOf(oldLeader) != LEADER) throw Refusal{ErrorCode::GUILD_PERMISSIONS};

  // If the new leader was an officer, that leaves room for the old one.
  guild.setRank(otherMember(session, guild, request), LEADER);
  // The old leader still counts as LEADER here, not as an officer. If one of four officers takes
  // over, three remain and the old leader becomes the fourth; if a soldier takes over from a
  // leader with four officers, the old leader becomes a soldier.
  guild.setRank(oldLeader, hasRoomForOfficer(guild) ? OFFICER : SOLDIER);

  guild.pushChange();
  return Json::object();
}

// Players lose their spirit stones when they leave a guild.
Json leave(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session);
  Player& player = *session.player;
  const int stones = countOf(player, CURRENCY, SPIRIT_STONES);
  // The price is exactly the number of stones counted above, so nothing is left over.
  pay(player, {CURRENCY, SPIRIT_STONES, stones}, ErrorCode::NOT_ENOUGH_GUILD_RESOURCES);

  // The guild may end when this player leaves, and then there is nobody to inform of a change.
  const bool stillExists = guild.dismiss(player);
  if (stillExists) guild.pushChange();
  return Json::object();
}

// Returns the ids that are valid permissions, without duplicates.
std::vector<int> validPermissions(const std::vector<int>& ids) {
  std::vector<int> valid;
  for (int id : ids) {
    // PERMISSION_COUNT is one past the last valid id.
    const bool exists = id >= MAY_PROMOTE && id < PERMISSION_COUNT;
    // Keeps the order of the request: if 1 and 2 are valid ids, the list 2, 1, 2 becomes 2, 1.
    if (exists && !std::ranges::count(valid, id)) valid.push_back(id);
  }
  return valid;
}

Json savePermissions(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_EDIT_PERMISSIONS);
  // The request uses the same keys as the guild's state, and each list replaces the stored one
  // completely.
  for (std::string_view rank :
       {GUILD_MEMBERPERMISSIONS, GUILD_SOLDIERPERMISSIONS, GUILD_OFFICERPERMISSIONS})
    guild.state()[rank] = validPermissions(request.getIntegers(rank));

  guild.pushChange();
  return Json::object();
}

void announce(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_ANNOUNCE);
  // The text is cleaned first, so the limit applies to what is actually stored.
  const std::string text = cleanText(request.getString(GUILD_ANNOUNCEMENTS));
  if (Util::countCharacters(text) > variable(session.server, "maxGuildAnnouncement"))
    throw Refusal{ErrorCode::GUILD_ANNOUNCEMENTS_TOO_LONG};

  guild.state()[GUILD_ANNOUNCEMENTS] = text;
  guild.state()[GUILD_ANNOUNCEMENTS_POST_DATE] = Loop::wallClock();
  // The author counts as having seen the announcement; other members report that through
  // seeAnnouncement().
  guild.markAnnouncementSeen(*session.player);
}

// Decides whether players can join without an application, and how many stars they need. The
// request contains an index into the list `guildRecruitmentStars`.
void setRecruitment(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_SET_RECRUITMENT);
  const std::vector<int> choices = variableList(session.server, "guildRecruitmentStars");
  const int index = request.getInteger(GUILD_RECRUITMENT_STARS);
  // With three choices, only the indices 0 to 2 pass. This comes before both assignments, so a bad
  // index changes neither setting.
  if (index < 0 || index >= std::ssize(choices)) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  guild.state()[GUILD_OPEN] = request.getBoolean(GUILD_OPEN);
  // Stores the number of stars, not the index, since joinGuild() compares it directly with the
  // player's stars.
  guild.state()[GUILD_RECRUITMENT_STARS] = choices[index];
}

Json saveOption(Session& session, const ServerObject& request) {
  enum { ANNOUNCEMENT = 1, RECRUITMENT };
  switch (request.getInteger(GUILD_OPTION)) {
    case ANNOUNCEMENT:
      announce(session, request);
      break;
    case RECRUITMENT:
      setRecruitment(session, request);
      break;
    default:
      throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  }

  // Both options only change the state, so the push and the reply with the updated guild happen
  // here for either of them.
  const Guild guild = Guild::require(session);
  guild.pushChange();
  return {{GUILD_DATAOBJ, guild.toJson()}};
}

Json seeAnnouncement(Session& session, const ServerObject&) {
  Guild::require(session).markAnnouncementSeen(*session.player);
  return Json::object();
}

// Adds a message to the guild's log, which keeps only the newest messages.
void addToLog(Server& server, const Guild& guild, const Json& line) {
  // A missing list starts as null, which push_back() turns into an array, so the first message
  // needs no preparation.
  Json& lines = server.accounts.shelf(CHAT_LOGS).edit(guild.id())[GUILD_MSG_OBJ];
  lines.push_back(line);
  // Each call adds one line, so removing the oldest one is enough to get from 101 back to 100.
  if (lines.size() > KEPT_LINES) lines.erase(0);
}

// Sends a chat message to the guild. There is no reply, because the sender also receives the
// message as a push.
Json say(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session);
  const Player& sender = *session.player;
  const std::string text = cleanText(request.getString(CHAT_MESSAGE));
  // Text of which nothing remains after cleaning is refused as well.
  if (text.empty() || Util::countCharacters(text) > MAX_LINE_LENGTH)
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  // Dates of chat messages end with tenths of a second, such as "2024-05-31 18:00:00.0".
  const std::string date = dateText(Loop::wallClock()) + ".0";
  // The log and the push share this object, so old and new messages have the same keys.
  const Json line = {{CHARACTER_ID, sender.id},
                     {CHARACTER_NAME, sender.state().at(CHARACTER_NAME)},
                     {CHAT_MESSAGE, text},
                     {GUILD_MSG_TIME, date}};
  addToLog(session.server, guild, line);
  guild.push(ServerPlugin::CHAT_DALC, ChatDALC::GUILD_MESSAGE, line);
  return nullptr;
}

Json readLog(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session);
  // Unlike edit() in addToLog(), this only looks the log up. A guild without messages has none and
  // gets an empty object.
  const Json* log = session.server.accounts.shelf(CHAT_LOGS).find(guild.id());
  if (!log) return Json::object();
  return *log;
}

// Logs are stored apart from the guild's state, so they have to be erased separately when a guild
// is disbanded.
void dropLog(Server& server, const Guild& guild) {
  server.accounts.shelf(CHAT_LOGS).erase(guild.id());
}

const GuildHooks guildHooks{{.disbanded = dropLog}};

constexpr int DALC = ServerPlugin::GUILD_DALC;
// The void functions above are missing here, because they are reached through changeRank() and
// saveOption(). GUILD_DISBAND leads to leave(), which removes only the sender.
const Answers answers{{DALC, GuildDALC::LOAD_MEMBERS, listMembers},
                      {DALC, GuildDALC::CHANGE_RANK, changeRank},
                      {DALC, GuildDALC::SWITCH_GUILD_LEADER, switchLeader},
                      {DALC, GuildDALC::GUILD_DISBAND, leave},
                      {DALC, GuildDALC::SAVE_PERMISSIONS, savePermissions},
                      {DALC, GuildDALC::GUILD_OPTIONS, saveOption},
                      {DALC, GuildDALC::SET_LAST_SEEN, seeAnnouncement},
                      {ServerPlugin::CHAT_DALC, ChatDALC::GUILD_MESSAGE, say},
                      {ServerPlugin::CHAT_DALC, ChatDALC::LOAD_GUILDLOGS, readLog}};

}  // namespace

}  // namespace localserver
