/*
 * Fills parts of artwork that the caller owns: text fields, bars and rows of rewards.
 * showRewards() clears its placeholder, builds one clickable tile for each item and puts the
 * finished row in the placeholder's spot.
 */
#include "ui/job/QuestParts.h"

#include "runtime/art/Art.h"
#include "ui/item/Inspect.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/ProgressBar.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

class QuestReward : public GameSprite {
 public:
  // The click handler keeps its own reference to the item and its own copy of `onClick`, so a tile
  // still works after the caller's list and RewardRow are gone.
  QuestReward(const Ref<ItemData>& item, const std::function<void(const ItemData&)>& onClick) {
    Art::fill(*this, "QuestReward");
    name = item->itemRef()->name();
    Util::showPicture(child("placeholderItem"), item->itemRef()->icon());
    QuestParts::write(*this, "qtyTxt", Util::numberFormat(item->qty()));
    Util::makeClickable(*this);
    on(event::click, this, [item, onClick](Event& click) {
      click.stop();  // some announcements close when they are clicked
      if (onClick)
        onClick(*item);
      else
        inspect(item->itemRef(), item->qty());
    });
  }
};

}  // namespace

TextField& QuestParts::write(Sprite& owner, const char* field, std::string_view html) {
  TextField& text = owner.child<TextField>(field);
  Util::setFittedHtml(text, html);
  return text;
}

void QuestParts::showBar(DisplayObject& placeholder, double progress) {
  constexpr Color green = 0x7FDC3C;
  ProgressBar::in(placeholder, green, progress);
}

void QuestParts::showRewards(DisplayObject& placeholder, const ItemList& items,
                             const RewardRow& look) {
  constexpr double gap = 8;
  // This comes before the check for an empty list, so the placeholder is vacated even if there is
  // nothing to show.
  const Rect box = Util::vacate(placeholder);
  if (items.empty()) return;

  const auto row = make<Sprite>();
  for (const Ref<ItemData>& item : items)
    Util::addToRow(*row, make<QuestReward>(item, look.onClick), gap);
  Util::showIn(placeholder, row);  // centres the row
  // Undoes the horizontal centring: the row starts at the left edge of the placeholder's old box.
  if (!look.centered) row->setX(box.x);
}
