#pragma once

#include "localserver/Server.h"
#include "localserver/battle/Combat.h"

namespace localserver {

// Returns the player's pets with these uids as fighters, with the skills that they have learnt.
// Throws a Refusal if there are no such pets.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner,
                                const std::vector<int>& uids);
// Returns the pets of a saved team.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner, int team);
// Returns a fighter without an owner. Its skills are listed in the attribute "skillSlots" of
// `element`.
Fighter strayFighter(const Server& server, Json pet, const pugi::xml_node& element);
// Splits pets into teams that fit on the field and fight one after the other.
Waves inTeams(const Server& server, const std::vector<Fighter>& pets);
// True if the team meets the <restrictions> of a <battle>.
bool mayFight(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& battle);
// Returns the <pets> of a <battle>, at the battle's level.
Waves enemiesOf(const Server& server, const pugi::xml_node& battle);
CombatRules combatRules(const Server& server);

// One side of a battle. A side that has only `pets` is played by the computer.
struct BattleSide {
  static BattleSide playedBy(Session& session, Waves pets);
  // Returns a side that the computer plays for its owner, who can be offline.
  static BattleSide standingFor(const Player& owner, Waves pets);

  Waves pets;
  std::string name{}, playerID{};  // clients only show the names if the opponent has an ID
  Session* session = nullptr;
};

// The result of a battle for one of its players.
struct BattleEnd {
  enum How { FOUGHT_OUT, CONCEDED, LEFT };  // how the battle ended; LEFT includes a lost connection

  Player& player;  // may be offline
  bool won;
  How how;
  Combat::Tally own, enemy;
};

// The settings of a battle, which depend on its kind.
struct BattleTerms {
  int type;                         // a value of BattleType
  Json keys;                        // fields that tell the client which battle it is
  std::array<BattleSide, 2> sides;  // the first side starts
  // Called once for each player when the battle ends. Gives the player their rewards and returns
  // the fields of the results, or nullptr if there are none. Must not throw a Refusal.
  //
  // This isn't called if the server crashes or a move fails with an error, so charge all costs
  // before startBattle(). If only a defeat costs something, refund it after a victory.
  std::function<Json(const BattleEnd& end)> onEnd;
  // Called instead of onEnd if the staff cancels the battle, or if the connection drops before the
  // client has entered the battle. Refunds its full cost. Only for battles with a single player.
  std::function<void(Player& player)> refund{};
  // True if the first player may pay once to revive their pets. Only for battles with a single
  // player.
  bool mayRevive = false;
  // Time limit for each move, after which the computer moves for the player. 0 means no limit.
  double turnSeconds = 0;
  // Returns a side's score. Null if the battle has no score.
  std::function<int(const Combat::Tally& own)> points{};
  std::function<void(Session& session)> afterSkill{};  // called after a player has used a skill
};

// Moves the players into a room and starts the battle. Call this at the end of a request handler,
// because a later Refusal would disconnect the players.
//
// Throws a Refusal if the staff has switched battles off, or if a player has to finish another
// battle first. An unfinished campaign battle is abandoned instead. Within actAs(), the computer
// plays for the player, and the battle is over when this function returns.
void startBattle(Server& server, BattleTerms terms);
// Ends all running battles without a winner.
void callOffBattles(Server& server);
// True if the player has to finish a battle before starting another one. Campaign battles don't
// count.
bool mustFinishBattle(const Player& player);

// Returns a different seed for each battle. The sequence is always the same, so that scripts are
// repeatable.
unsigned nextSeed(Player& player);

// What a victory brings.
struct Spoils {
  std::string tables;  // comma-separated list of tables in LootBook.xml
  int draws = 1;       // number of random items from these tables
  int experience = 0;
};
// Gives the player the gold, battle points, experience and random items of a victory, including the
// bonuses of active potions and the VIP level. Returns the fields of the results.
Json giveSpoils(const Server& server, Player& player, const Spoils& spoils);

}  // namespace localserver
