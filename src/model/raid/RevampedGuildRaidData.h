#pragma once

#include <optional>
#include <string>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Dispatcher.h"

class RevampedGuildRaidRef;

// One of the guild's raids. Dispatches event::change when its duration or cooldown is set.
class RevampedGuildRaidData : public Dispatcher {
 public:
  RevampedGuildRaidData(Record<RevampedGuildRaidRef> raidRef, const ServerObject& object);
  // Returns null if the zone isn't in the catalogue.
  static Ref<RevampedGuildRaidData> fromEsObject(const ServerObject& object);

  int guildRaidID() const { return guildRaidID_; }  // changes each time the raid is summoned
  // Returns the first tier of the raid. tierRaidRef() returns the current tier.
  const Record<RevampedGuildRaidRef>& raidRef() const { return raidRef_; }
  Record<RevampedGuildRaidRef> tierRaidRef() const;
  int health() const { return health_; }

  // Returns the milliseconds left to win the raid, or a negative number after the end.
  double duration() const;
  void setDuration(double milliseconds);
  // Returns the milliseconds until the raid can be summoned again, or a negative number if it
  // already can.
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

// The player's contribution to a raid.
struct RevampedGuildRaidCharData {
  static constexpr int NOT_JOINED = -1;

  static RevampedGuildRaidCharData fromEsObject(const ServerObject& object);

  int guildRaidID = 0;
  int damageContributed = NOT_JOINED;
};

// One of the guild's spirit wells.
struct RevampedGuildHoldpointData {
  // Returns std::nullopt if the zone isn't in the catalogue.
  static std::optional<RevampedGuildHoldpointData> fromEsObject(const ServerObject& object);

  // Returns how much health the spirit well has lost.
  double corruption() const;
  int corruptionPercent() const;
  int healthPercent() const;

  int guildRaidID = 0;
  Record<RevampedGuildRaidRef> raidRef;
  int health = 0, healthPerHour = 0;
  double lasthit = 0, lasthourly = 0;
  bool canLoot = false;
};

// The time when the player last collected from a spirit well.
struct RevampedGuildHoldpointCharData {
  static RevampedGuildHoldpointCharData fromEsObject(const ServerObject& object);

  int id = 0, guildHoldpointID = 0, charID = 0;
  double lastCollect = 0;
};

// The guild's progress towards the next tier of a raid.
struct RevampedGuildRaidUpgradeData {
  static RevampedGuildRaidUpgradeData fromEsObject(const ServerObject& object);

  int raidID = 0, guildID = 0, tier = 0;
  double currentStones = 0;
};

// A row in the leaderboard of a raid.
struct RevampedGuildleaderBoardData {
  static RevampedGuildleaderBoardData fromEsob(const ServerObject& object);

  int charID = 0;
  std::string playerName;
  int damageContributed = 0, guildRaidID = 0;
};
