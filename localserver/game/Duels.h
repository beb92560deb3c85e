#pragma once

#include "localserver/game/Battles.h"
#include "localserver/game/EventRun.h"

// Fights in an event against the stored team of another player, whom the computer plays.
namespace localserver {

// Some pets of a player.
struct Lineup {
  const Player* owner;
  std::vector<int> uids;
  int power;
};

// The first so many pets of a saved team; fewer when it is not full.
Lineup lineupOf(const Server& server, const Player& owner, int team, int size);
// What the player could field at best.
int fullPowerOf(const Server& server, const Player& player, int size);
// The teams of the residents and the full ones of the others who have entered, the nearest to this
// power first. Who has not saved a team of the kind stands there with that of the campaign.
std::vector<Lineup> opponentsFor(const EventRun& run, const Player& player, int team, int size,
                                 double power);
// As CHARACTER_PUBLIC_PETS lists them.
Json publicPetsOf(const Server& server, const Lineup& lineup);

// The points that the player wins or loses, and the opponent. Nobody falls below 0.
struct Stakes {
  int win = 0, lose = 0, enemyWin = 0, enemyLose = 0;
};

// Counts as a defeat without a battle.
void forfeit(const EventRun& run, const Player& player, const Player& opponent,
             const Stakes& stakes);
// Starts the battle, last in an answer. It stands as a defeat until it is won, so no way of leaving
// it pays. A victory's results hold the spoils of the event's `loot` and `exp`, and the new stats.
// `refund` gives back what else the battle has cost, should it be called off.
void startDuel(Session& session, const EventRun& run, std::vector<Fighter> own,
               const Player& opponent, std::vector<Fighter> enemies, const Stakes& stakes,
               std::function<void(const EventRun& run, Player& player)> refund);

}  // namespace localserver
