#pragma once

#include <optional>
#include <string>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Dispatcher.h"

class RevampedGuildRaidRef;

// The guild's raid at one of its zones. It raises event::change when its times are set.
class RevampedGuildRaidData : public Dispatcher {
 public:
  RevampedGuildRaidData(Record<RevampedGuildRaidRef> raidRef, const ServerObject& object);
  // None for a zone that the catalogue lacks.
  static Ref<RevampedGuildRaidData> fromEsObject(const ServerObject& object);

  int guildRaidID() const { return guildRaidID_; }  // a new one for each summoning
  // The zone's raid, and the tier of it that the guild plays.
  const Record<RevampedGuildRaidRef>& raidRef() const { return raidRef_; }
  Record<RevampedGuildRaidRef> tierRaidRef() const;
  int health() const { return health_; }

  // The milliseconds that are left to win, and until the next summoning. They run down by the
  // server's clock and below 0.
  double duration() const;
  void setDuration(double milliseconds);
  double cooldown() const;
  void setCooldown(double milliseconds);

  bool isActive() const { return isActive_; }
  void setIsActive(bool active) { isActive_ = active; }
  bool isOnCooldown() const { return !isActive_ && cooldown() > 0; }
  int tier() const { return tier_; }
  void setTier(int tier) { tier_ = tier; }

 private:
  Record<RevampedGuildRaidRef> raidRef_;
  int guildRaidID_, health_;
  double end_, cooldownEnd_;
  bool isActive_;
  int tier_;
};

// What the player has done for a raid.
struct RevampedGuildRaidCharData {
  static constexpr int NOT_JOINED = -1;

  static RevampedGuildRaidCharData fromEsObject(const ServerObject& object);

  int guildRaidID = 0;
  int damageContributed = NOT_JOINED;
};

// One of the guild's spirit wells.
struct RevampedGuildHoldpointData {
  // None for a zone that the catalogue lacks.
  static std::optional<RevampedGuildHoldpointData> fromEsObject(const ServerObject& object);

  // What the well lacks of its full health.
  double corruption() const;
  int corruptionPercent() const;
  int healthPercent() const;

  int guildRaidID = 0;
  Record<RevampedGuildRaidRef> raidRef;
  int health = 0, healthPerHour = 0;
  double lasthit = 0, lasthourly = 0;
  bool canLoot = false;
};

// When the player last took something from a well.
struct RevampedGuildHoldpointCharData {
  static RevampedGuildHoldpointCharData fromEsObject(const ServerObject& object);

  int id = 0, guildHoldpointID = 0, charID = 0;
  double lastCollect = 0;
};

// How far the guild is on the way to the next tier of a raid.
struct RevampedGuildRaidUpgradeData {
  static RevampedGuildRaidUpgradeData fromEsObject(const ServerObject& object);

  int raidID = 0, guildID = 0, tier = 0;
  double currentStones = 0;
};

// A line of a raid's leaderboard.
struct RevampedGuildleaderBoardData {
  static RevampedGuildleaderBoardData fromEsob(const ServerObject& object);

  int charID = 0;
  std::string playerName;
  int damageContributed = 0, guildRaidID = 0;
};
