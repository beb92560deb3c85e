#pragma once

#include "ui/basicwindow/BasicWindow.h"

class GuildBuilding;

// Lets a guild member donate to a building, and shows the rewards of its levels.
class GuildBuildingUpgradeWindow : public BasicWindow {
 public:
  explicit GuildBuildingUpgradeWindow(const GuildBuilding& building);
};
