#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"

// A player whose chat messages are hidden.
struct ChatData {
  int charID = 0;
  std::string name, initials;  // initials of the guild, or empty

  static ChatData fromEsObject(const ServerObject& object);
};

// A player who isn't allowed to write in the chat.
struct ChatMuteData : ChatData {
  double muteSeconds = 0;
  int muteReason = 0;  // index for VariableBook::getChatMuteReason()

  static ChatMuteData fromEsObject(const ServerObject& object);
  static std::vector<ChatMuteData> listFromEsObject(const ServerObject& reply);
};
