#pragma once

#include "localserver/Server.h"
#include "localserver/battle/Combat.h"

namespace localserver {

// Returns the player's pets with these uids, and the skills that the pets have learnt. The player
// needn't be online. Throws a Refusal if there are no such pets.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner,
                                const std::vector<int>& uids);
// Returns the pets of a saved team.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner, int team);
// Returns a fighter without an owner, which has the skills in the "skillSlots" of an element.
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
  // Returns a side that represents a player but is played by the computer. The player needn't be
  // online.
  static BattleSide standingFor(const Player& owner, Waves pets);

  Waves pets;
  std::string name{}, playerID{};  // clients only show the names if the opponent has an ID
  Session* session = nullptr;
};

// The result of a battle for one of its players.
struct BattleEnd {
  enum How { FOUGHT_OUT, CONCEDED, LEFT };  // what the loser did; LEFT includes a lost connection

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
  // the fields of the results, or nullptr if there are none. Gold, experience and battle points
  // default to 0 (see giveSpoils). It must not throw a Refusal.
  //
  // It isn't called if the server is killed or a move throws an exception. So charge fees before
  // startBattle(). If a defeat costs something, charge that before, too, and give it back after a
  // victory.
  std::function<Json(const BattleEnd& end)> onEnd;
  // Called instead of onEnd if the battle is called off, either by the staff or because the
  // connection dropped before the player's game had entered the battle. Gives back everything that
  // the battle has cost. Only for battles of a single player.
  std::function<void(Player& player)> refund{};
  // Lets the player of the first side revive their pets once for diamonds. If they had several
  // teams, all of them return. Only for battles of a single player.
  bool mayRevive = false;
  // Time limit for each move, after which the computer moves for the player. 0 means no limit.
  double turnSeconds = 0;
  // Returns the score of a side. Null if this type of battle shows no score.
  std::function<int(const Combat::Tally& own)> points{};
  std::function<void(Session& session)> afterSkill{};  // called after a player has used a skill
};

// Moves the players into a room and starts the battle. Call it last in an answer, because a later
// Refusal would disconnect the players.
//
// Throws a Refusal if the staff has switched battles off, or if a player is still in another
// battle. A battle of the campaign is given up instead. In actAs(), the computer plays for the
// player, and the battle is over when this returns.
void startBattle(Server& server, BattleTerms terms);
// Ends all running battles without a winner.
void callOffBattles(Server& server);
// True if the player is in a battle that isn't over. Battles of the campaign don't count.
bool mustFinishBattle(const Player& player);

// Returns a different seed for each battle. The sequence is always the same, so that scripts are
// repeatable.
unsigned nextSeed(Player& player);

// Gives the player the gold, battle points, experience and random items of a victory, including the
// bonuses of active potions and the VIP level. Returns the fields of the results. `tables` is a
// comma-separated list of tables in LootBook.xml.
Json giveSpoils(const Server& server, Player& player, const std::string& tables, int draws,
                int experience);

}  // namespace localserver
