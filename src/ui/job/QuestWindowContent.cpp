/*
 * Loads a tab's artwork at once but delays its tiles until the first show(), which calls setup()
 * before createTiles().
 */
#include "ui/job/QuestWindowContent.h"

#include "runtime/art/Art.h"
#include "ui/utility/RowList.h"

QuestWindowContent::QuestWindowContent(const char* symbol, double tileHeight, ScrollBar scrollBar) {
  Art::fill(*this, symbol);
  // Measured before the list is added to the artwork.
  box_ = GameSprite::contentBounds();
  list_ = &RowList::in(child("placeholderPanel"), {.pitch = tileHeight + TILE_SPACING,
                                                   .scrollBar = scrollBar == ScrollBar::SHOWN});
}

void QuestWindowContent::show() {
  if (built_) return;
  built_ = true;
  setup();
  createTiles();
}
