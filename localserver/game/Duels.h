#pragma once

#include "localserver/game/Battles.h"
#include "localserver/game/EventRun.h"

// Event battles against another player's saved team, which is played by the computer.
namespace localserver {

// A player's pets that fight together, and their total power.
struct Lineup {
  const Player* owner;
  std::vector<int> uids;
  int power;
};

// Returns the first `size` pets of a saved team, or fewer if it isn't full.
Lineup lineupOf(const Server& server, const Player& owner, int team, int size);
// Returns the total power of the player's `count` strongest pets.
int powerOfStrongest(int count, const Server& server, const Player& player);
// Returns possible opponents, starting with those nearest to `power`. These are the residents, and
// all players who have entered the event and have a full team. Opponents without a saved team of
// this type use their campaign team.
std::vector<Lineup> opponentsFor(const EventRun& run, const Player& player, int team, int size,
                                 double power);
// Returns the pets in the format of CHARACTER_PUBLIC_PETS.
Json publicPetsOf(const Server& server, const Lineup& lineup);

// The points that the player and the opponent win or lose. Nobody can fall below 0 points.
struct Stakes {
  int win = 0, lose = 0, enemyWin = 0, enemyLose = 0;
};

// Records a defeat without a battle.
void forfeit(const EventRun& run, const Player& player, const Player& opponent,
             const Stakes& stakes);
// Starts a battle, which counts as a defeat until it is won, so that players gain nothing by
// leaving it. `refund` returns any other costs if the battle is cancelled. Call this at the end of
// a request handler, like startBattle().
void startDuel(Session& session, const EventRun& run, std::vector<Fighter> own,
               const Player& opponent, std::vector<Fighter> enemies, const Stakes& stakes,
               std::function<void(const EventRun& run, Player& player)> refund);

}  // namespace localserver
