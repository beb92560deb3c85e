#pragma once

#include "ui/basicwindow/BasicWindow.h"
#include "ui/guild/building/GuildBuilding.h"

class GuildBuildingProgressBar;

// The window of a building that can be upgraded. Shows the building's level and an upgrade button
// below the content, and closes when the player is no longer in a guild.
class GuildBuildingWindow : public BasicWindow {
 public:
  GuildBuildingWindow(const std::string& title, GuildBuilding& building);

 protected:
  // Called when the guild's data or the player's membership changes.
  virtual void handleGuildChangeEvent() {}
  virtual void onLevelChange() {}

  const Ref<GuildBuilding> building_;

 private:
  void onBuildingUpdate();
  void onGuildChange();
  void onUpgrade();

  GuildBuildingProgressBar* progressBar_;
  int shownLevel_;
};

void openGuildHall(GuildBuilding& hall);
void openGuildTreasury(GuildBuilding& vault);
void openGuildAnnouncements();
