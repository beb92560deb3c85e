#pragma once

#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class ServerContent;
class RevampedGuildJoinBaseContent;

// Lets the player find a guild to join or apply to, or create one. Closes when the player becomes a
// member of a guild.
class RevampedGuildJoinWindow : public BasicWindow {
 public:
  RevampedGuildJoinWindow();

 private:
  void onGuildChange();
  void onList(DALCEvent& reply);
  void show(RevampedGuildJoinBaseContent& view);

  RevampedGuildJoinBaseContent *basic_, *advanced_;
  ServerContent* serverContent_;  // loads the guilds shown before the first search
};
