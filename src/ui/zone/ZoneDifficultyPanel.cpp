#include "ui/zone/ZoneDifficultyPanel.h"

#include "model/character/CurrentPlayer.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "ui/utility/RowList.h"
#include "ui/zone/ZoneNodeTile.h"

ZoneDifficultyPanel::ZoneDifficultyPanel(const ZoneDifficultyRef& difficulty, double width,
                                         double height)
    : zoneID_(difficulty.zoneID()), type_(difficulty.type()) {
  for (int id = 0; id < difficulty.nodes().size(); ++id)
    if (const Record<ZoneNodeRef> node = difficulty.getNode(id))
      tiles_.push_back(make<ZoneNodeTile>(node));

  const auto rowHeight = [this](int index) {
    return tiles_[index]->height() + SPACE_BETWEEN_TILES;
  };
  list_ = make<RowList>(width, height,
                        RowList::Layout{.pitch = tiles_.empty() ? height : rowHeight(0)});
  list_->setEmptyText("There are no battles here.");
  list_->setRows(
      std::ssize(tiles_), [this](int index) { return tiles_[index]; }, rowHeight);
  add(list_);
  scrollToNode(lastOpenIndex() + 1);
}

ZoneDifficultyPanel::~ZoneDifficultyPanel() = default;

ZoneNodeTile* ZoneDifficultyPanel::getZoneNodeTileByID(int index) const {
  return valueAt(tiles_, index);
}

int ZoneDifficultyPanel::lastOpenIndex() const {
  const auto locked = std::ranges::find_if(tiles_, &ZoneNodeTile::greyscaled);
  return std::max<int>(locked - tiles_.begin() - 1, 0);
}

void ZoneDifficultyPanel::scrollToNode(int number, bool animated) {
  if (getZoneNodeTileByID(number - 1)) list_->scrollTo(number - 1, animated);
}

void ZoneDifficultyPanel::update() {
  for (const Ref<ZoneNodeTile>& tile : tiles_) {
    tile->update();
    tile->updateStars();
  }
  if (!player().zones()->zoneIsCompleted(ZoneBook::lookupDifficulty(zoneID_, type_)))
    scrollToNode(lastOpenIndex() + 1, true);
}
