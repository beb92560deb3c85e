#pragma once

#include <string_view>

// The operations and keys of the objects that client and server exchange.
namespace Protocol {

enum Operation {
  // The client sends USER, and DATA with the user's variables. The server answers with SUCCESS and
  // DATA.
  LOGIN = 1,
  // A message to or from a plugin, with PLUGIN_NAME and DATA. If the plugin belongs to a room, the
  // message also contains ZONE and ROOM.
  PLUGIN = 2,
  // Sent by the server when the client has entered ZONE and ROOM. USERS contains everyone in the
  // room, including this client. The client confirms with ZONE and ROOM.
  ROOM_IN = 3,
  // Sent by the client to leave ZONE and ROOM, and by the server once the client has left them.
  LEAVE = 4,
  // The server has finished handling a message from the client.
  DONE = 5,
};

inline constexpr std::string_view OPERATION = "op", DATA = "data", USER = "user",
                                  SUCCESS = "success", PLUGIN_NAME = "plugin", ZONE = "zone",
                                  ROOM = "room", USERS = "users";

}  // namespace Protocol
