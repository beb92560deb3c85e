#pragma once

#include "localserver/Server.h"
#include "localserver/battle/Combat.h"

namespace localserver {

// The pets of a saved team, with the skills that they have learnt. Refused when there are none.
std::vector<Fighter> fightersOf(const Server& server, Player& player, int team);
// Whether the team meets the <restrictions> of a <battle>.
bool mayFight(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& battle);
// The <pets> of a <battle>, at its level.
Waves enemiesOf(const Server& server, const pugi::xml_node& battle);
CombatRules combatRules(const Server& server);

// What the kind of a battle decides. The player is side 0, the computer plays side 1.
struct BattleTerms {
  int type;   // of BattleType
  Json keys;  // which battle it is, for the client
  Waves team, enemies;
  std::string enemyName{};
  bool mayRevive = true;                               // once, for diamonds
  std::function<void(Session& session)> afterSkill{};  // of the player's own choosing
  // Gives the player what a victory brings, and returns the keys of the results.
  std::function<Json(Session& session, const Combat& combat)> reward;
};

// Takes the player into a room and plays the battle there. One that is left unfinished brings
// nothing.
void startBattle(Session& session, BattleTerms terms);

// Gives the gold, battle points, experience and drawn items of a victory, with what the player's
// potions add, and returns their keys. `tables` names some of LootBook.xml, with commas between.
Json giveSpoils(const Server& server, Player& player, const std::string& tables, int draws,
                int experience);

}  // namespace localserver
