/*
 * Fills a player's tile with a name and a coloured medal, and prepares windows that list such
 * tiles.
 */
#include "ui/friend/PlayerTile.h"

#include "runtime/art/Art.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

PlayerTile::PlayerTile(std::string_view symbol, int charID, const std::string& name,
                       const std::string& initials) {
  Art::fill(*this, symbol);
  Util::writeName(child<TextField>("nameTxt"), Util::parseName(name, initials));

  // A player's medal always has the same colour.
  constexpr Color colors[] = {0x3D9BF2, 0x6CC934, 0xFFA22C, 0xF0503F, 0xA565F0, 0x22C4B4, 0xF56AB0};
  // The colour depends only on the id: 10 % 7 = 3 picks the fourth. The cast keeps the index from
  // being negative for a negative id.
  const Color color = colors[unsigned(charID) % std::size(colors)];
  auto& medal = child<Sprite>("medalMC");
  Util::colorize(&medal.child("face"), color);
  // "anna" gives the letter "A".
  Util::setFittedText(medal.child<TextField>("letterTxt"),
                      Util::upperCase(Util::firstCharacters(name, 1)));
}

RowList& setPlayerList(BasicWindow& window, std::string_view symbol) {
  // The content must be set first, since the placeholder is part of it.
  window.setContent(Art::create(symbol));
  return RowList::in(window.content().child("placeholderTiles"), {.pitch = PlayerTile::PITCH});
}
