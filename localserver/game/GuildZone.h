#pragma once

#include "localserver/game/Guilds.h"

// The raids and spirit wells of a guild. Everything that changes with time is computed from time
// stamps in settle(), which is called whenever the data is needed.
namespace localserver {

// A <zone> of GuildZoneBook.xml, with a guild's progress in it.
class Site {
 public:
  Site(Server& server, const Guild& guild, int id);  // throws a Refusal if there is no such site
  static std::vector<Site> all(Server& server, const Guild& guild);

  bool isSpiritWell() const;
  bool isOpen() const;
  int tier() const;  // 0 if the data file doesn't contain the tier that the guild has reached
  // Returns the <raid> for a tier, or for the guild's current tier.
  pugi::xml_node rules(int tier) const;
  pugi::xml_node rules() const { return rules(tier()); }
  // Returns the <reward> for a number of points or for a spirit well's health, or an empty node.
  static pugi::xml_node rewardFor(const pugi::xml_node& rules, int value);

  // The site's part of the guild's record, which is empty at first.
  const Json& view() const;
  Json& state();

  Server& server;
  const Guild guild;
  const int id;

 protected:
  int storedTier() const { return view().value("tier", 0); }

 private:
  pugi::xml_node entry_;
};

// Key in a site's state for the damage that residents should still do there, because players have
// fought.
constexpr const char* HELP_WANTED = "help";

// A boss that a guild summons and fights together within a time limit. Fighters receive their
// reward by mail when the raid is over, or when they leave the guild.
class Raid : public Site {
 public:
  explicit Raid(const Site& site) : Site(site) {}

  bool isActive() const;
  bool isResting() const;
  bool wasCompleted() const;
  void summon();
  void join(const Player& player);

  // Returns the value to pass to strike() as `summoning` after the battle.
  int beginBattle(const Player& player);
  // Adds the damage to the player's points, even if the raid is already over.
  void strike(const Player& player, int summoning, int damage);
  // Ends the raid if its time is up, and pays all rewards that are due.
  void settle();
  void abandon();  // pays everybody before the guild is disbanded

  // Returns the latest raid with the player's points, or null if there hasn't been one.
  Json describeFor(const Player& player) const;
  Json leaderboard() const;

 private:
  const Json& summonings() const;  // records of the latest raids, the newest last
  Json& editSummonings();
  void dropPaidRaids();
  void weaken(Json& raid, int damage);
  void endIfTimeIsUp();
  bool isDue(const Json& raid, const Json& fighter) const;
  bool owesRewards() const;
  void pay(const Json& raid, Json& fighter);
};

// A spirit well, which loses health every hour and is healed by battles.
class Well : public Site {
 public:
  static constexpr std::size_t HOURS_KEPT = 12;  // hours for which unclaimed loot is kept

  explicit Well(const Site& site) : Site(site) {}

  // Updates the health and loot. The guild discovers a spirit well as soon as it is open.
  void settle();
  bool isWhole() const;
  void heal(int amount);

  // Gives the player all loot that they haven't claimed, and returns a list of the items.
  Json giveLoot(Player& player) const;
  // Excludes the player from all loot that the spirit well has produced so far.
  void markLooted(Player& player) const;

  // Returns the spirit well's state for this player, or null if the guild hasn't discovered it.
  Json describeFor(const Player& player) const;

 private:
  bool isFound() const;
  void discover();
  void passHours();
  std::int64_t lastLooted(const Player& player) const;
  std::vector<pugi::xml_node> lootOf(const Player& player) const;
};

}  // namespace localserver
