#pragma once

#include "model/book/BaseBook.h"
#include "runtime/display/Sprite.h"

class RevampedDropdown;
class RevampedGuildRaidBattleRef;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// Functions shared by the windows for raids and spirit wells.

using ShowBattle = std::function<void(const RevampedGuildRaidBattleRef&)>;

// Shows a dropdown with the raid's difficulties, and selects the one last used in this zone. If the
// raid has battles, calls `showBattle` for the selected one, now and after every change.
RevampedDropdown& showDifficulties(DisplayObject& placeholder, RevampedGuildZoneTile& tile,
                                   const RevampedGuildRaidRef& raid, const ShowBattle& showBattle);

// Starts a raid if the player's rank allows it, and updates the tile.
void summonRaid(RevampedGuildZoneTile& tile);
// Joins a raid that is already running, and updates the tile.
void joinRaid(RevampedGuildZoneTile& tile, const Object* owner,
              const std::function<void()>& joined);

// Opens the team selection, shows the raid's story and starts the battle. Returns false if there is
// no such difficulty, or if the map has closed.
bool attackRaid(DisplayObject& popup, RevampedGuildZoneTile& tile, int difficulty);
