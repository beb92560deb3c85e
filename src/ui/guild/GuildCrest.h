#pragma once

#include <string>

#include "runtime/display/Sprite.h"

// A guild's shield. Its colour and pattern follow from the guild's number, so it looks the same
// wherever it shows.
class GuildCrest : public Sprite {
 public:
  // Without initials, as where it is too small for them, it bears an emblem.
  explicit GuildCrest(int guildID, const std::string& initials = {});

  void setInitials(const std::string& initials);
};
