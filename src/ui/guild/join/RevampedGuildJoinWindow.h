#pragma once

#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class ServerContent;
class RevampedGuildJoinBaseContent;

// Lists and searches guilds, to join one, to apply to one or to found one's own. It closes when the
// player has a guild.
class RevampedGuildJoinWindow : public BasicWindow {
 public:
  RevampedGuildJoinWindow();

 private:
  void onList(DALCEvent& reply);
  void show(RevampedGuildJoinBaseContent& view);

  RevampedGuildJoinBaseContent *basic_, *advanced_;
  ServerContent* serverContent_;  // of the guilds to begin with
};
