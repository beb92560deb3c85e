#pragma once

#include "model/book/BaseBook.h"
#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicTabbedWindow.h"

class BattleRef;
class RevampedPreBattleSelectContent;
class ZoneNodeRef;

// The window before most battles: the team, the pets to choose from, the enemies where they are
// known, and the button that starts the fight.
class RevampedPreBattleSelectWindow : public BasicTabbedWindow {
 public:
  enum Location {
    ZONE_NODE_TILE,       // with the node
    GUILD_ZONE_TILE,      // with the raid's battle
    PVP_FIGHT,            // the opener gives the enemies
    ARENA_FIGHT,          // with an ArenaBattleRef
    GUILD_ARENA_FIGHT,    // the same
    DAILY_DUNGEON_FIGHT,  // with a DailyDungeonBattleRef
    BOSS_PVP_FIGHT
  };

  explicit RevampedPreBattleSelectWindow(Location location, Record<ZoneNodeRef> node = {},
                                         Record<BattleRef> battle = {});

  RevampedPreBattleSelectContent& pbsContent() const { return *editor_; }
  // Shows another player's team as the enemies.
  void setCustomEnemiesList(const PetList& pets);
  // The button saves the defence team of this kind in place of fighting.
  void setUpForTeam(int teamKind);

 protected:
  void onTabSelected() override;
  void closeWindow() override;

 private:
  std::vector<int> filters_;  // by tab
  RevampedPreBattleSelectContent* editor_;
};
