#pragma once

#include "localserver/Server.h"
#include "localserver/battle/Combat.h"

namespace localserver {

// These pets of any player, online or not, with the skills that they have learnt. Refused when
// there are none.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner,
                                const std::vector<int>& uids);
// Those of a saved team.
std::vector<Fighter> fightersOf(const Server& server, const Player& owner, int team);
// A pet that nobody owns, with the "skillSlots" of an element.
Fighter strayFighter(const Server& server, Json pet, const pugi::xml_node& element);
// More pets than the field holds, as teams that follow one another.
Waves inTeams(const Server& server, const std::vector<Fighter>& pets);
// Whether the team meets the <restrictions> of a <battle>.
bool mayFight(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& battle);
// The <pets> of a <battle>, at its level.
Waves enemiesOf(const Server& server, const pugi::xml_node& battle);
CombatRules combatRules(const Server& server);

// With nothing but pets, it is the computer's: {enemiesOf(server, battle)}.
struct BattleSide {
  static BattleSide playedBy(Session& session, Waves pets);
  // The computer plays for a player who needn't be there.
  static BattleSide standingFor(const Player& owner, Waves pets);

  Waves pets;
  std::string name{}, playerID{};  // clients show the names when the opponent has an ID
  Session* session = nullptr;
};

// How a battle has ended for one of its players.
struct BattleEnd {
  enum How { FOUGHT_OUT, CONCEDED, LEFT };  // by the loser; a lost connection has LEFT

  Player& player;  // has no session any more, perhaps
  bool won;
  How how;
  Combat::Tally own, enemy;
};

// What the kind of a battle decides.
struct BattleTerms {
  int type;                         // of BattleType
  Json keys;                        // which battle it is, for the client
  std::array<BattleSide, 2> sides;  // the first begins
  // The one ending: called exactly once for each side that a player plays, however the battle ends,
  // and may not refuse. Gives the player what it brings and returns the keys of the results (see
  // giveSpoils; gold, experience and battle points that are left out are 0), or nullptr for none.
  // Only a server that is killed, or fails in a move, books nothing: so take fees before
  // startBattle, and where a defeat costs something, book it there too and let a victory make up
  // for it.
  std::function<Json(const BattleEnd& end)> onEnd;
  // Called in its place when the battle is called off, as the line broke before the player's game
  // had entered it, or the staff has ended it. Gives back all that it has cost. This and
  // mayRevive are for battles of one player only.
  std::function<void(Player& player)> refund{};
  bool mayRevive = false;  // the first side, once, for diamonds; of several teams all come again
  double turnSeconds = 0;  // after which the computer moves for a player; 0 for no clock
  std::function<int(const Combat::Tally& own)> points{};  // for the types that show them
  std::function<void(Session& session)> afterSkill{};     // of a player's own choosing
};

// Takes the players into a room and plays the battle there. Call it last in an answer: a refusal
// after it costs the players their connections. Refused itself while the staff has switched battles
// off, and for a player who is still fighting (but for a battle of the campaign, which is given
// up). Under actAs() the computer fights for the player, and the battle ends before this returns.
void startBattle(Server& server, BattleTerms terms);
// All that are not over.
void callOffBattles(Server& server);
// In a battle that is not of the campaign, and not over.
bool mustFinishBattle(const Player& player);

// Each battle of a player has other dice, and a script always finds the same.
unsigned nextSeed(Player& player);

// Gives the gold, battle points, experience and drawn items of a victory, with what the player's
// potions add, and returns their keys. `tables` names some of LootBook.xml, with commas between.
Json giveSpoils(const Server& server, Player& player, const std::string& tables, int draws,
                int experience);

}  // namespace localserver
