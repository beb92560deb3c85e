#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "model/raid/RevampedGuildRaidData.h"

// A rank in a guild and what its members may do. The lower the number, the higher the rank.
class GuildRankData {
 public:
  enum { RANK_NONE, RANK_LEADER, RANK_OFFICER, RANK_SOLDIER, RANK_MEMBER };
  enum {
    PERMISSION_PROMOTIONS = 1,
    PERMISSION_PERMISSIONS,
    PERMISSION_INVITATIONS,
    PERMISSION_EDIT_MESSAGE,
    PERMISSION_RAID_SUMMON,
    PERMISSION_OPENRECRUITMENT,
    PERMISSION_KICK,
    PERMISSION_ELEMENTAL_SUMMON,
    PERMISSION_RAID_UPGRADE
  };

  // Both are empty for whoever has no rank.
  static std::string getRankName(int rank);
  static std::string rankTag(int rank);

  // For editing: the guild keeps its own list until the server has accepted this one.
  GuildRankData(int rank, std::vector<int> permissions)
      : rank_(rank), permissions_(std::move(permissions)) {}

  int rank() const { return rank_; }
  const std::vector<int>& permissions() const { return permissions_; }
  bool hasPermission(int id) const;
  void addPermission(int id);
  void removePermission(int id) { std::erase(permissions_, id); }

 private:
  int rank_;
  std::vector<int> permissions_;
};

// The player's guild.
struct GuildData {
  int guildID = 0;
  std::string name, initials;
  int recruitmentStars = 0;  // what an open guild asks of new members
  int maxMembers = 0, numMembers = 0, numApplications = 0;
  std::string leaderName;
  int hallLevel = 1;
  bool isOpen = false;
  std::vector<int> permissionsMember, permissionsOfficer, permissionsSoldier;
  std::string announcements;
  double announcementUpdate_DtTm = 0;
  std::map<int, RevampedGuildRaidUpgradeData> raidUpgrades{};  // by raid, as far as known

  // None for an object without a guild.
  static std::shared_ptr<GuildData> fromEsObject(const ServerObject& object);

  bool hasPermission(int rank, int permission) const;
  // Whether a player with so many stars joins without applying.
  bool isOpenTo(int stars) const { return isOpen && stars >= recruitmentStars; }
};

// The player's own part in the guild.
struct GuildPlayerData {
  int guildID = 0;  // 0 for none
  int rank = 0;
  double resourcesDonated = 0;
  double lastAnnouncementSeen = 0, lastTreasuryCollect = 0;

  static std::shared_ptr<GuildPlayerData> fromEsObject(const ServerObject& object);

  bool canCollectFromTreasury() const;  // once a day, which begins at 00:00 UTC
};

// The player's rank, RANK_NONE without a guild, and whether it has a permission.
int playerGuildRank();
bool playerMay(int permission);

// A line in the list of members.
struct GuildMemberData {
  int charID = 0;
  std::string name;
  bool online = false;
  int rank = 0;
  double reputation = 0;  // the resources donated
  double lastLogin = 0;

  bool operator==(const GuildMemberData&) const = default;
  static GuildMemberData fromEsObject(const ServerObject& object);
  static std::vector<GuildMemberData> listFromEsObject(const ServerObject& reply);
};

// Somebody who wants to join.
struct GuildApplicantData {
  int charID = 0;
  std::string name;
  int level = 0;

  static GuildApplicantData fromEsObject(const ServerObject& object);
};

// How far the player is with the guild of the story.
struct GuildStoryGuildStatus {
  enum { NOT_STARTED, STARTED, EXPIRED, NEEDS_NOTIFY, NORMAL };
};
