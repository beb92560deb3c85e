#pragma once

#include "localserver/game/Guilds.h"

// What a guild keeps of the places behind its portal. Whatever goes by the clock follows from time
// stamps, and is caught up with by settle() whenever somebody looks.
namespace localserver {

// A <zone> of GuildZoneBook.xml as one guild plays it.
class Site {
 public:
  Site(Server& server, const Guild& guild, int id);  // refused when there is none
  static std::vector<Site> all(Server& server, const Guild& guild);

  bool isSpiritWell() const;
  bool isOpen() const;
  int tier() const;
  // The <raid> of a tier, or of the guild's.
  pugi::xml_node rules(int tier) const;
  pugi::xml_node rules() const { return rules(tier()); }
  // The <reward> for a number of points, or for a well's health. May be none.
  static pugi::xml_node rewardFor(const pugi::xml_node& rules, int value);

  // The site's part of the guild's record; empty until somebody has been there.
  const Json& view() const;
  Json& state() const;

  Server& server;
  const Guild guild;
  const int id;

 private:
  pugi::xml_node entry_;
};

// A boss that is summoned for a time. Its health is the whole guild's. Each who has fought is paid
// by mail, when the raid is over or they have left the guild, and their battle has ended. Who comes
// back and fights on gets the rest in the end.
class Raid : public Site {
 public:
  explicit Raid(const Site& site) : Site(site) {}

  bool isActive() const;
  bool isResting() const;
  bool wasCompleted() const;
  void summon() const;
  void join(const Player& player) const;

  // Gives the number of the summoning, which strike() takes.
  int beginBattle(const Player& player) const;
  // A blow that comes too late for the boss still counts for the player.
  void strike(const Player& player, int summoning, int damage) const;
  void settle() const;
  void abandon() const;  // the guild is about to go: all are paid as they stand

  // The latest summoning and the player's part in it; none before the first.
  Json describeFor(const Player& player) const;
  Json leaderboard() const;

 private:
  const Json& summonings() const;
  Json* find(int summoning) const;
  bool isDue(const Json& raid, const Json& fighter) const;
  void pay(const Json& raid, Json& fighter) const;
};

// A well that spoils by the hour and is healed by battles.
class Well : public Site {
 public:
  static constexpr std::size_t HOURS_KEPT = 12;  // of loot that nobody has taken

  explicit Well(const Site& site) : Site(site) {}

  // The guild finds it once it is open.
  void settle() const;
  bool isWhole() const;
  void heal(int amount) const;

  // Lists what was given.
  Json giveLoot(Player& player) const;
  // What the well has set aside so far is not for this player.
  void markLooted(Player& player) const;

  // The well and the player's part in it; none before it is found.
  Json describeFor(const Player& player) const;

 private:
  bool isFound() const;
  std::int64_t lastLooted(const Player& player) const;
  std::vector<pugi::xml_node> lootOf(const Player& player) const;
};

}  // namespace localserver
