#pragma once

#include "model/book/BaseBook.h"
#include "runtime/display/Sprite.h"

class RevampedDropdown;
class RevampedGuildRaidBattleRef;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// Functions shared by the windows for raids and spirit wells.

// Shows a dropdown with the raid's difficulties, and selects the one last used in this zone. If the
// raid has battles, calls `chosen` immediately and after every change.
RevampedDropdown& showDifficulties(
    DisplayObject& placeholder, RevampedGuildZoneTile& tile, const RevampedGuildRaidRef& raid,
    const std::function<void(const RevampedGuildRaidBattleRef&)>& chosen);

// Starts a raid if the player's rank allows it, and updates the tile.
void summonRaid(RevampedGuildZoneTile& tile);
// Joins a raid that is already running, and updates the tile.
void joinRaid(RevampedGuildZoneTile& tile, const Object* owner,
              const std::function<void()>& joined);

// Opens the team selection, shows the raid's story and starts the battle. Returns false if there is
// no such difficulty.
bool attackRaid(DisplayObject& popup, RevampedGuildZoneTile& tile, int difficulty);
