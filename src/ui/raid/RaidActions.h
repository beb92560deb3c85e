#pragma once

#include "model/book/BaseBook.h"
#include "runtime/display/Sprite.h"

class RevampedDropdown;
class RevampedGuildRaidBattleRef;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// What the raid's popup, the well's and the tracker's compact one have in common.

// Fills a placeholder with the raid's difficulties, at the one last chosen for the zone. `chosen`
// runs at once and with every change; not at all for a raid without battles.
RevampedDropdown& showDifficulties(
    DisplayObject& placeholder, RevampedGuildZoneTile& tile, const RevampedGuildRaidRef& raid,
    const std::function<void(const RevampedGuildRaidBattleRef&)>& chosen);

// Asks the server, if the player's rank may. The tile takes the new raid.
void summonRaid(RevampedGuildZoneTile& tile);
// The same request makes the player one of a raid that is running.
void joinRaid(RevampedGuildZoneTile& tile, const Object* owner,
              const std::function<void()>& joined);

// Leads from a popup over the choice of the team and the raid's story to the battle. Gives whether
// there is such a difficulty.
bool attackRaid(DisplayObject& popup, RevampedGuildZoneTile& tile, int difficulty);
