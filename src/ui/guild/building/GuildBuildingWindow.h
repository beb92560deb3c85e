#pragma once

#include "ui/basicwindow/BasicWindow.h"
#include "ui/guild/building/GuildBuilding.h"

// The window of a building that can be upgraded: its level and the way to the upgrades stand below
// the content. It closes when the player loses the guild.
class GuildBuildingWindow : public BasicWindow {
 public:
  GuildBuildingWindow(const std::string& title, GuildBuilding& building);

 protected:
  // The guild or the player's part in it has changed.
  virtual void handleGuildChangeEvent() {}
  // A member's gift has brought the building to its next level.
  virtual void onLevelChange() {}

  const Ref<GuildBuilding> building_;

 private:
  void onUpgrade();
};

// What only their buildings open.
void openGuildHall(GuildBuilding& hall);
void openGuildTreasury(GuildBuilding& vault);
void openGuildAnnouncements();
