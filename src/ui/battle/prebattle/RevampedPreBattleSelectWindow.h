#pragma once

#include "model/book/BaseBook.h"
#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicTabbedWindow.h"

class BattleRef;
class RevampedPreBattleSelectContent;
class ZoneNodeRef;

// The window that opens before most battles, with the team editor, the enemies and the button that
// starts the fight.
class RevampedPreBattleSelectWindow : public BasicTabbedWindow {
 public:
  enum Location {
    ZONE_NODE_TILE,       // requires the node
    GUILD_ZONE_TILE,      // requires the raid's battle
    PVP_FIGHT,            // the caller sets the enemies
    ARENA_FIGHT,          // requires an ArenaBattleRef
    GUILD_ARENA_FIGHT,    // requires an ArenaBattleRef
    DAILY_DUNGEON_FIGHT,  // requires a DailyDungeonBattleRef
    BOSS_PVP_FIGHT
  };

  explicit RevampedPreBattleSelectWindow(Location location, Record<ZoneNodeRef> node = {},
                                         Record<BattleRef> battle = {});

  RevampedPreBattleSelectContent& pbsContent() const { return *editor_; }
  // Shows another player's team as the enemies.
  void setCustomEnemiesList(const PetList& pets);
  // Makes the button save a defence team of this kind instead of starting a fight.
  void setUpForTeam(int teamKind);

 protected:
  void onTabSelected() override;
  void closeWindow() override;

 private:
  void addTabs(const Ref<RevampedPreBattleSelectContent>& editor);

  std::vector<int> filters_;  // roster filter of each tab
  RevampedPreBattleSelectContent* editor_;
};
