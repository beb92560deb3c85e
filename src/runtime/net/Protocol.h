#pragma once

#include <string_view>

// What client and server write into the objects that they exchange.
namespace Protocol {

enum Operation {
  LOGIN = 1,    // USER, DATA with the user's variables; answered with SUCCESS and DATA
  PLUGIN = 2,   // PLUGIN_NAME and DATA; ZONE and ROOM when it belongs to a room
  ROOM_IN = 3,  // from the server: the client is in ZONE, ROOM with USERS, itself included; the
                // client says the same of ZONE and ROOM when it has heard
  LEAVE = 4,    // ZONE and ROOM; from the server: the client is out of it
  DONE = 5,     // from the server: one more message of the client is fully handled
};

inline constexpr std::string_view OPERATION = "op", DATA = "data", USER = "user",
                                  SUCCESS = "success", PLUGIN_NAME = "plugin", ZONE = "zone",
                                  ROOM = "room", USERS = "users";

}  // namespace Protocol
