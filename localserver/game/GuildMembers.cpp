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

constexpr int MAX_OFFICERS = 4, REMOVED_NOTICE = 8;
constexpr const char* CHAT_LOGS = "guildChats";  // the shelf of messages, by guild id
constexpr std::size_t KEPT_LINES = 100;
constexpr int MAX_LINE_LENGTH = 250 * 7;  // clients send each apostrophe as an entity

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
  if (!member || guild.rankOf(*member) == NO_RANK) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  if (member == session.player) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  return *member;
}

void kick(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_KICK);
  Player& member = otherMember(session, guild, request);
  if (guild.rankOf(member) == LEADER) throw Refusal{ErrorCode::CANT_KICK_GUILD_LEADER};
  guild.dismiss(member);
  guild.pushChange();
  push(member, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE, {{GUILD_RANK, NO_RANK}});
  push(member, ServerPlugin::GAME_DALC, GameDALC::NOTIFICATION,
       {{NOTIFICATION_TYPE, REMOVED_NOTICE}, {CHARACTER_NAME, guild.name()}});
}

bool hasRoomForOfficer(const Guild& guild) {
  const auto isOfficer = [&](const Player* each) { return guild.rankOf(*each) == OFFICER; };
  return std::ranges::count_if(guild.members(), isOfficer) < MAX_OFFICERS;
}

void moveRank(Session& session, const ServerObject& request, int by) {
  const Guild guild = Guild::require(session, MAY_PROMOTE);
  const Player& member = otherMember(session, guild, request);
  const int before = guild.rankOf(member), rank = before + by;
  if (before == LEADER || rank == LEADER || rank > RECRUIT)
    throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  if (rank == OFFICER && !hasRoomForOfficer(guild)) throw Refusal{ErrorCode::GUILD_MAX_OFFICERS};
  guild.setRank(member, Rank(rank));
  guild.pushChange();
}

Json changeRank(Session& session, const ServerObject& request) {
  enum { PROMOTE = 1, DEMOTE, KICK };
  const int change = request.getInteger(GUILD_CHANGERANK);
  if (change < PROMOTE || change > KICK) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  change == KICK ? kick(session, request) : moveRank(session, request, change == PROMOTE ? -1 : 1);
  return Json::object();
}

Json switchLeader(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session);
  if (guild.rankOf(*session.player) != LEADER) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  guild.setRank(otherMember(session, guild, request), LEADER);
  guild.setRank(*session.player, hasRoomForOfficer(guild) ? OFFICER : SOLDIER);
  guild.pushChange();
  return Json::object();
}

// Players lose their spirit stones when they leave a guild.
Json leave(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session);
  Player& player = *session.player;
  pay(player, {CURRENCY, SPIRIT_STONES, countOf(player, CURRENCY, SPIRIT_STONES)},
      ErrorCode::NOT_ENOUGH_GUILD_RESOURCES);
  if (guild.dismiss(player)) guild.pushChange();
  return Json::object();
}

Json savePermissions(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_EDIT_PERMISSIONS);
  for (std::string_view rank :
       {GUILD_MEMBERPERMISSIONS, GUILD_SOLDIERPERMISSIONS, GUILD_OFFICERPERMISSIONS}) {
    std::vector<int> held;
    for (int id : request.getIntegers(rank))
      if (id >= MAY_PROMOTE && id < PERMISSION_COUNT && !std::ranges::count(held, id))
        held.push_back(id);
    guild.state()[rank] = held;
  }
  guild.pushChange();
  return Json::object();
}

void announce(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_ANNOUNCE);
  const std::string text = cleanText(request.getString(GUILD_ANNOUNCEMENTS));
  if (Util::countCharacters(text) > variable(session.server, "maxGuildAnnouncement"))
    throw Refusal{ErrorCode::GUILD_ANNOUNCEMENTS_TOO_LONG};
  guild.state().update(
      {{GUILD_ANNOUNCEMENTS, text}, {GUILD_ANNOUNCEMENTS_POST_DATE, Loop::wallClock()}});
  guild.markAnnouncementSeen(*session.player);
}

// The request contains an index into the list `guildRecruitmentStars`.
void setRecruitment(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_SET_RECRUITMENT);
  const std::vector<int> choices = variableList(session.server, "guildRecruitmentStars");
  const int index = request.getInteger(GUILD_RECRUITMENT_STARS);
  if (index < 0 || index >= std::ssize(choices)) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  guild.state().update(
      {{GUILD_OPEN, request.getBoolean(GUILD_OPEN)}, {GUILD_RECRUITMENT_STARS, choices[index]}});
}

Json saveOption(Session& session, const ServerObject& request) {
  enum { ANNOUNCEMENT = 1, RECRUITMENT };
  const int option = request.getInteger(GUILD_OPTION);
  if (option != ANNOUNCEMENT && option != RECRUITMENT) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  option == ANNOUNCEMENT ? announce(session, request) : setRecruitment(session, request);
  const Guild guild = Guild::require(session);
  guild.pushChange();
  return {{GUILD_DATAOBJ, guild.toJson()}};
}

Json seeAnnouncement(Session& session, const ServerObject&) {
  Guild::require(session).markAnnouncementSeen(*session.player);
  return Json::object();
}

// Sends no reply, because the sender also receives the message as a push.
Json say(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session);
  const std::string text = cleanText(request.getString(CHAT_MESSAGE));
  if (text.empty() || Util::countCharacters(text) > MAX_LINE_LENGTH)
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const Json line = {{CHARACTER_ID, session.player->id},
                     {CHARACTER_NAME, std::as_const(*session.player).state().at(CHARACTER_NAME)},
                     {CHAT_MESSAGE, text},
                     {GUILD_MSG_TIME, dateText(Loop::wallClock()) + ".0"}};
  Json& log = session.server.accounts.shelf(CHAT_LOGS).edit(guild.id())[GUILD_MSG_OBJ];
  log.push_back(line);
  if (log.size() > KEPT_LINES) log.erase(0);
  guild.push(ServerPlugin::CHAT_DALC, ChatDALC::GUILD_MESSAGE, line);
  return nullptr;
}

Json readLog(Session& session, const ServerObject&) {
  const Json* log = session.server.accounts.shelf(CHAT_LOGS).find(Guild::require(session).id());
  return log ? *log : Json::object();
}

void dropLog(Server& server, const Guild& guild) {
  server.accounts.shelf(CHAT_LOGS).erase(guild.id());
}

const GuildHooks guildHooks{{.disbanded = dropLog}};

constexpr int DALC = ServerPlugin::GUILD_DALC;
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
