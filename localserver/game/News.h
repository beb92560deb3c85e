#pragma once

#include "localserver/Server.h"

namespace localserver {

// A message for the ticker at the top of the screen.
struct Notice {
  enum Type {
    ITEM_OBTAINED = 4,
    GAUNTLET_WON,
    GAUNTLET_LOST,
    GUILD_INVITED = 9
  };  // numbered as in messages

  Type type;
  const Player& about;
  std::string data;  // "id,type" of an item, a number of points, or a guild's name
};

void tell(const Player& reader, const Notice& notice);
void tellOthers(const Server& server, const Notice& notice);  // everybody except `notice.about`

}  // namespace localserver
