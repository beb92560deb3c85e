/*
 * Creates one tile for each node in use and hands the tiles to a scrolling list. The tiles' locked
 * state determines which one the list scrolls to, at first and after each update.
 */
#include "ui/zone/ZoneDifficultyPanel.h"

#include "model/character/CurrentPlayer.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "ui/utility/RowList.h"
#include "ui/zone/ZoneNodeTile.h"

ZoneDifficultyPanel::ZoneDifficultyPanel(const ZoneDifficultyRef& difficulty, double width,
                                         double height)
    : zoneID_(difficulty.zoneID()), type_(difficulty.type()) {
  for (const Record<ZoneNodeRef>& node : difficulty.nodes()) {
    if (!node) continue;  // some ids aren't in use
    tiles_.push_back(make<ZoneNodeTile>(node));
  }

  const auto tileAt = [this](int index) { return tiles_[index]; };
  const auto rowHeight = [this](int index) {
    return tiles_[index]->height() + SPACE_BETWEEN_TILES;
  };
  // An empty panel has no first row to measure, so its own height stands in.
  const double pitch = tiles_.empty() ? height : rowHeight(0);
  list_ = make<RowList>(width, height, RowList::Layout{.pitch = pitch});
  list_->setEmptyText("There are no battles here.");
  list_->setRows(std::ssize(tiles_), tileAt, rowHeight);
  add(list_);
  scrollToLastNode();
}

ZoneDifficultyPanel::~ZoneDifficultyPanel() = default;

ZoneNodeTile* ZoneDifficultyPanel::getZoneNodeTileByID(int index) const {
  return valueAt(tiles_, index);
}

// If the first locked tile has index 3, the result is 2. If no tile is locked, the search ends
// behind the last tile and yields that one. An empty list or a locked first tile gives 0.
int ZoneDifficultyPanel::lastOpenIndex() const {
  const auto firstLocked = std::ranges::find_if(tiles_, &ZoneNodeTile::greyscaled);
  const auto openTiles = firstLocked - tiles_.begin();
  return std::max<int>(openTiles - 1, 0);
}

void ZoneDifficultyPanel::scrollToNode(int number, bool animated) {
  // Number 1 is the tile at index 0. Numbers without a tile are ignored.
  const int index = number - 1;
  if (getZoneNodeTileByID(index)) list_->scrollTo(index, animated);
}

// Shows the last unlocked node, which is usually the next one to play.
void ZoneDifficultyPanel::scrollToLastNode(bool animated) {
  scrollToNode(lastOpenIndex() + 1, animated);
}

void ZoneDifficultyPanel::update() {
  // Refresh the tiles before scrolling, because lastOpenIndex() reads the locked state that they
  // store.
  for (const Ref<ZoneNodeTile>& tile : tiles_) {
    tile->update();
    tile->updateStars();
  }

  // A completed zone has no next node to show.
  const Record<ZoneDifficultyRef> difficulty = ZoneBook::lookupDifficulty(zoneID_, type_);
  if (player().zones()->zoneIsCompleted(difficulty)) return;
  constexpr bool animated = true;
  scrollToLastNode(animated);
}
