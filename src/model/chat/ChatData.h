#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"

// A player whose chat lines are not shown.
struct ChatData {
  int charID = 0;
  std::string name, initials;  // the guild's initials; empty without a guild

  static ChatData fromEsObject(const ServerObject& object);
};

// A player who may not write.
struct ChatMuteData : ChatData {
  double muteSeconds = 0;
  int muteReason = 0;  // for VariableBook::getChatMuteReason

  static ChatMuteData fromEsObject(const ServerObject& object);
  static std::vector<ChatMuteData> listFromEsObject(const ServerObject& reply);
};
