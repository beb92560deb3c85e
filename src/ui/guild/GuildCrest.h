#pragma once

#include <string>

#include "runtime/display/Sprite.h"

// A guild's shield. Its colour and pattern depend only on the guild's id.
class GuildCrest : public Sprite {
 public:
  // Shows an emblem if `initials` is empty.
  explicit GuildCrest(int guildID, const std::string& initials = {});

  void setInitials(const std::string& initials);
};
