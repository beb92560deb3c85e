#pragma once

#include "ui/basicwindow/BasicWindow.h"

class GuildBuilding;

// Where a member donates to a building, and sees what its levels bring.
class GuildBuildingUpgradeWindow : public BasicWindow {
 public:
  explicit GuildBuildingUpgradeWindow(const GuildBuilding& building);
};
