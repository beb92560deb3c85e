/*
 * Converts server objects into the guild, its members and applicants, and the player's own
 * membership, and answers questions about ranks and permissions. The guild and the membership are
 * separate records of the current player: the guild holds a permission list per rank, the
 * membership holds the rank. playerMay brings the two together. GuildRankData works on its own
 * copy of a permission list, so editing it leaves the guild untouched.
 */
#include "model/guild/GuildData.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace EsConstants;

namespace {

struct RankTexts {
  const char *name, *tag;
};

const RankTexts& textsOf(int rank) {
  // Indexed by the rank. The texts don't match the names of the constants: RANK_SOLDIER is a
  // "Member", and RANK_MEMBER a "Recruit".
  static constexpr RankTexts texts[] = {
      {"", ""}, {"Leader", "[L]"}, {"Officer", "[O]"}, {"Member", "[M]"}, {"Recruit", "[R]"}};
  // The rank can come straight from the server, so it is checked before it is used as an index.
  // Ranks 1 to 4 have texts, and 3 gives "Member" and "[M]". Anything else, such as -1 or 7, uses
  // the empty texts at index 0.
  const bool exists = rank >= GuildRankData::RANK_LEADER && rank <= GuildRankData::RANK_MEMBER;
  return texts[exists ? rank : GuildRankData::RANK_NONE];
}

}  // namespace

std::string GuildRankData::getRankName(int rank) { return textsOf(rank).name; }
std::string GuildRankData::rankTag(int rank) { return textsOf(rank).tag; }

bool GuildRankData::hasPermission(int id) const { return std::ranges::count(permissions_, id) > 0; }

void GuildRankData::addPermission(int id) {
  // Keeps each id from being added twice.
  if (!hasPermission(id)) permissions_.push_back(id);
}

std::shared_ptr<GuildData> GuildData::fromEsObject(const ServerObject& object) {
  if (!object.has(GUILD_DATAOBJ)) return nullptr;
  const ServerObject& guild = object.getObject(GUILD_DATAOBJ);
  // Designated initializers must follow the order in which the fields are declared, so a new field
  // needs the same position in both places. `raidUpgrades` isn't set here and starts empty, which
  // means that a newly read guild has no raid data until it is requested again.
  return std::make_shared<GuildData>(
      GuildData{.guildID = guild.getInteger(GUILD_ID),
                .name = guild.getString(GUILD_NAME),
                .initials = guild.getString(GUILD_INITIALS),
                .recruitmentStars = guild.getInteger(GUILD_RECRUITMENT_STARS),
                .maxMembers = guild.getInteger(GUILD_MAXMEMBERS),
                .numMembers = guild.getInteger(GUILD_NUMMEMBERS),
                .numApplications = guild.getInteger(GUILD_NUM_APPLICATIONS),
                .leaderName = guild.getString(GUILD_LEADER),
                .hallLevel = guild.getInteger(GUILD_HALL_LEVEL, 1),
                .isOpen = guild.getBoolean(GUILD_OPEN, false),
                .permissionsMember = guild.getIntegers(GUILD_MEMBERPERMISSIONS),
                .permissionsOfficer = guild.getIntegers(GUILD_OFFICERPERMISSIONS),
                .permissionsSoldier = guild.getIntegers(GUILD_SOLDIERPERMISSIONS),
                .announcements = guild.getString(GUILD_ANNOUNCEMENTS),
                .announcementUpdate_DtTm = guild.getNumber(GUILD_ANNOUNCEMENTS_POST_DATE)});
}

bool GuildData::hasPermission(int rank, int permission) const {
  const auto holds = [=](const std::vector<int>& list) {
    return std::ranges::count(list, permission) > 0;
  };
  // The leader needs no list. The other ranks don't inherit from each other: a permission that
  // only the soldiers' list contains is denied to officers, although their rank is higher.
  // RANK_NONE and unknown ranks may do nothing.
  switch (rank) {
    case GuildRankData::RANK_LEADER:
      return true;
    case GuildRankData::RANK_OFFICER:
      return holds(permissionsOfficer);
    case GuildRankData::RANK_SOLDIER:
      return holds(permissionsSoldier);
    case GuildRankData::RANK_MEMBER:
      return holds(permissionsMember);
    default:
      return false;
  }
}

std::shared_ptr<GuildPlayerData> GuildPlayerData::fromEsObject(const ServerObject& object) {
  if (!object.has(GUILD_PLAYER_OBJ)) return nullptr;
  const ServerObject& player = object.getObject(GUILD_PLAYER_OBJ);
  return std::make_shared<GuildPlayerData>(
      GuildPlayerData{.guildID = player.getInteger(GUILD_ID),
                      .rank = player.getInteger(GUILD_RANK),
                      .resourcesDonated = player.getNumber(GUILD_RESOURCES_DONATED),
                      .lastAnnouncementSeen = player.getNumber(GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE),
                      .lastTreasuryCollect = player.getNumber(GUILD_TREASURY_LAST_COLLECT)});
}

bool GuildPlayerData::canCollectFromTreasury() const {
  // Compares calendar days, not the time elapsed. After collecting at 23:50 UTC, the player can
  // collect again at 00:10, but after collecting at 00:10 has to wait until the next midnight. The
  // current time comes from ServerPlugin rather than the device's clock.
  return Util::utcDay(lastTreasuryCollect) < Util::utcDay(ServerPlugin::getDate());
}

int playerGuildRank() {
  const auto& member = player().guildPlayerData();
  return member ? member->rank : GuildRankData::RANK_NONE;
}

bool playerMay(int permission) {
  const auto guild = player().guildData();
  // Without a guild the answer is false. With a guild but no membership record, the rank is
  // RANK_NONE, which hasPermission also refuses.
  return guild && guild->hasPermission(playerGuildRank(), permission);
}

GuildMemberData GuildMemberData::fromEsObject(const ServerObject& object) {
  // Reputation is filled from the donated resources. It is a total, not a reputation level.
  return {.charID = object.getInteger(CHARACTER_ID),
          .name = object.getString(CHARACTER_NAME),
          .online = object.getBoolean(CHARACTER_IS_ONLINE),
          .rank = object.getInteger(GUILD_RANK),
          .reputation = object.getNumber(GUILD_RESOURCES_DONATED),
          .lastLogin = object.getNumber(CHARACTER_LAST_LOGIN_MILLIS)};
}

std::vector<GuildMemberData> GuildMemberData::listFromEsObject(const ServerObject& reply) {
  std::vector<GuildMemberData> members;
  // Members keep the order in which the server sent them.
  eachObject(reply.getObjects(GUILD_MEMBERSOBJ),  // throws if the list is missing
             [&](const ServerObject& member) { members.push_back(fromEsObject(member)); });
  return members;
}

GuildApplicantData GuildApplicantData::fromEsObject(const ServerObject& object) {
  return {.charID = object.getInteger(CHARACTER_ID),
          .name = object.getString(CHARACTER_NAME),
          .level = object.getInteger(CHARACTER_LEVEL)};
}
