#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "model/raid/RevampedGuildRaidData.h"

// A rank in a guild, with its permissions. A lower number means a higher rank.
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

  // These functions return an empty string for players without a rank.
  static std::string getRankName(int rank);
  static std::string rankTag(int rank);

  // Creates an editable copy of a rank. The guild's own ranks only change when the server accepts
  // the edited copy.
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

// The player's guild, or a guild that was found in a search.
struct GuildData {
  int guildID = 0;
  std::string name, initials;
  int recruitmentStars = 0;  // stars needed to join an open guild
  int maxMembers = 0, numMembers = 0, numApplications = 0;
  std::string leaderName;
  int hallLevel = 1;
  bool isOpen = false;
  std::vector<int> permissionsMember, permissionsOfficer, permissionsSoldier;
  std::string announcements;
  double announcementUpdate_DtTm = 0;
  // Keyed by raid id. Contains only the raids whose data has already been requested.
  std::map<int, RevampedGuildRaidUpgradeData> raidUpgrades{};

  // Returns null if the object contains no guild.
  static std::shared_ptr<GuildData> fromEsObject(const ServerObject& object);

  bool hasPermission(int rank, int permission) const;
  // Returns true if a player with this many stars can join without applying.
  bool isOpenTo(int stars) const { return isOpen && stars >= recruitmentStars; }
};

// The player's membership in a guild.
struct GuildPlayerData {
  int guildID = 0;  // 0 if not in a guild
  int rank = 0;
  double resourcesDonated = 0;
  double lastAnnouncementSeen = 0, lastTreasuryCollect = 0;

  static std::shared_ptr<GuildPlayerData> fromEsObject(const ServerObject& object);

  bool canCollectFromTreasury() const;  // possible once a day, starting at 00:00 UTC
};

// Returns the player's rank, or RANK_NONE if the player isn't in a guild.
int playerGuildRank();
bool playerMay(int permission);

struct GuildMemberData {
  int charID = 0;
  std::string name;
  bool online = false;
  int rank = 0;
  double reputation = 0;  // resources donated
  double lastLogin = 0;

  bool operator==(const GuildMemberData&) const = default;
  static GuildMemberData fromEsObject(const ServerObject& object);
  static std::vector<GuildMemberData> listFromEsObject(const ServerObject& reply);
};

struct GuildApplicantData {
  int charID = 0;
  std::string name;
  int level = 0;

  static GuildApplicantData fromEsObject(const ServerObject& object);
};

// The player's progress with the guild that appears in the story.
struct GuildStoryGuildStatus {
  enum { NOT_STARTED, STARTED, EXPIRED, NEEDS_NOTIFY, NORMAL };
};
