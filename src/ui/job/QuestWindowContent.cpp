#include "ui/job/QuestWindowContent.h"

#include "runtime/art/Art.h"
#include "ui/utility/RowList.h"

QuestWindowContent::QuestWindowContent(const char* symbol, double tileHeight, bool scrollBar) {
  Art::fill(*this, symbol);
  box_ = GameSprite::contentBounds();
  list_ = &RowList::in(child("placeholderPanel"),
                       {.pitch = tileHeight + TILE_SPACING, .scrollBar = scrollBar});
}

void QuestWindowContent::show() {
  if (std::exchange(built_, true)) return;
  setup();
  createTiles();
}
