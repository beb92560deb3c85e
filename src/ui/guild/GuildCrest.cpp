/*
 * Draws a guild's shield, with either initials or an emblem on it.
 */
#include "ui/guild/GuildCrest.h"

#include "runtime/art/Art.h"
#include "runtime/display/Clip.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"

GuildCrest::GuildCrest(int guildID, const std::string& initials) {
  constexpr Color colors[] = {0x3D9BF2, 0xF0503F, 0x5DBE2C, 0xFF9A24, 0x22C4BE, 0xF268B4, 0x4F6BFF};
  // Unsigned, so that a negative id can't give a negative index. Id 9 gives 9 % 7 = 2, the third
  // colour; pattern frames count from 1.
  const auto number = static_cast<unsigned>(guildID);

  Art::fill(*this, "GuildCrest");
  Util::colorize(&child("field"), colors[number % std::size(colors)]);
  Clip& pattern = child<Clip>("pattern");
  pattern.goStop(1 + number % pattern.frames());
  setInitials(initials);
}

void GuildCrest::setInitials(const std::string& initials) {
  Sprite& lettering = child<Sprite>("lettering");
  Util::setFittedText(lettering.child<TextField>("initialsTxt"), initials);
  lettering.setVisible(!initials.empty());
  child("emblem").setVisible(initials.empty());
}
