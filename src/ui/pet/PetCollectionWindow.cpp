/*
 * Builds a window that lists the player's rank in each pet collection above a strip of attack
 * bonuses by element. The constructor passes the player's collections to createList() and
 * createStrip(), which turn them into tiles. Nothing here listens for later changes, so an open
 * window keeps the numbers it was built with.
 */
#include "ui/pet/PetCollectionWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/Descriptions.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Returns the attack bonus of a rank, such as "5%", or "-" if there is none.
std::string attackBonus(const Record<PetCollectionRankRef>& rank) {
  // A rank can hold several bonuses, so their attack parts are added up. Without a rank the sum
  // stays 0, which gives "-".
  double sum = 0;
  if (rank)
    for (const PetCollectionBonusRef& bonus : rank->bonuses())
      sum += bonus.getStatPerc(PetStats::STAT_ATTACK);

  return sum > 0 ? Util::numberFormat(Util::wholePercent(sum)) + "%" : "-";
}

// Checks the next rank first, because a player can have a current and a next rank at once, and the
// collection is complete only if no next rank is left.
std::string describe(const PetCollectionData& data) {
  if (data.nextRankRef) return Util::parseString(data.nextRankRef->desc());
  if (data.currentRankRef) return "Collection Complete";
  return data.collectionRef->desc();
}

class PetCollectionTile : public GameSprite {
 public:
  explicit PetCollectionTile(const PetCollectionData& data) {
    Art::fill(*this, "PetCollectionTile");
    name = data.collectionRef->name();
    mouseChildren = false;

    Util::showPicture(child("placeholderIcon"), data.collectionRef->thumbnail());
    Util::setFittedText(child<TextField>("titleTxt"), name);
    Util::setCenteredHtml(child<TextField>("descTxt"), describe(data));

    const Record<PetCollectionRankRef>& current = data.currentRankRef;
    child("rankBG").setVisible(current != nullptr);
    // Adds 1, so that the rank with id 0 is shown as 1.
    child<TextField>("rankTxt").setText(current ? Util::numberFormat(current->id() + 1) : "");
    Util::setFittedText(child<TextField>("fromTxt"), attackBonus(current));

    const Record<PetCollectionRankRef>& next = data.nextRankRef;
    Util::setFittedText(child<TextField>("toTxt"), attackBonus(next));
    if (next) showProgress(data.nextRankCount, next->count());
  }

 private:
  void showProgress(int count, int needed) {
    // The bar takes the needed number before the count: for 3 out of 5 it gets 5, 3, while the
    // text reads "Next Rank: 3 / 5".
    auto& bar = RevampedGuildRaidHealthBar::in(child("placeholderBar"), needed, count);
    bar.setCustomColors(Util::LIGHT_GREEN, Util::GREEN);
    bar.setText("Next Rank: " + Util::numberFormat(count) + " / " + Util::numberFormat(needed));
  }
};

class PetCollectionStatTile : public GameSprite {
 public:
  PetCollectionStatTile(const PetCollection& collection, const Record<PetTypeRef>& element) {
    Art::fill(*this, "PetCollectionStatTile");
    Util::showIn(child("placeholderIcon"), make<PetTypeIcon>(element.get()));
    const Record<RarityRef> anyRarity;
    const PetBonusStats bonuses = collection.getBonusStats(element, anyRarity);
    // The bonus is a fraction: 0.125 becomes 12.5 and is shown as "+13%". Unlike in attackBonus(),
    // 0 is shown as "+0%".
    const double percent = roundHalfUp(bonuses.getStatPerc(PetStats::STAT_ATTACK) * 100);
    Util::setFittedText(child<TextField>("attackTxt"), "+" + Util::numberFormat(percent) + "%");
  }
};

Ref<Sprite> createList(const PetCollection& collection) {
  constexpr double rowHeight = 143;
  const Ref<Sprite> content = Art::create("PetCollectionContent");

  std::vector<PetCollectionData> rows;
  for (const Record<PetCollectionRef>& each : PetCollectionBook::records())
    rows.push_back(collection.getCollectionData(each));

  RowList& list = RowList::in(content->child("placeholderPanel"), {.pitch = rowHeight});
  list.setEmptyText("There are no collections yet.");
  // The function holds its own copy of the rows, so it stays valid even if it is called after
  // createList() has returned.
  list.setRows(int(rows.size()), [rows](int i) { return make<PetCollectionTile>(rows[i]); });
  return content;
}

// Creates a row with the total bonus for each element.
Ref<Sprite> createStrip(const PetCollection& collection) {
  constexpr double gap = 12;
  const auto strip = make<Sprite>();
  for (const Record<PetTypeRef>& element : PetTypeBook::types()) {
    // DARK gets no tile even if it is marked as visible.
    if (!element->visible() || element->id() == PetTypeRef::DARK) continue;
    Util::addToRow(*strip, make<PetCollectionStatTile>(collection, element), gap);
  }
  return strip;
}

}  // namespace

PetCollectionWindow::PetCollectionWindow()
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = "BONUSES"}) {
  const PetCollection& collection = *player().petCollection();
  setContent(createList(collection));
  setBottomContent(createStrip(collection));
}
