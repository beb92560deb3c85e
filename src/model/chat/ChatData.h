#pragma once

#include <string>

#include "es/ServerObject.h"

// A player whose chat lines are not shown.
struct ChatData {
  int charID = 0;
  std::string name, initials;  // the guild's initials; empty without a guild

  static ChatData fromEsObject(const ServerObject& object);
};
