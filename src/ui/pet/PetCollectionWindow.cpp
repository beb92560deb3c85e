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

std::string attackBonus(const PetCollectionRankRef* rank) {
  double sum = 0;
  if (rank)
    for (const PetCollectionBonusRef& bonus : rank->bonuses())
      sum += bonus.getStatPerc(PetStats::STAT_ATTACK);
  return sum > 0 ? Util::numberFormat(Util::wholePercent(sum)) + "%" : "-";
}

class PetCollectionTile : public GameSprite {
 public:
  explicit PetCollectionTile(const PetCollectionData& data) {
    Art::fill(*this, "PetCollectionTile");
    const auto &reached = data.currentRankRef, &next = data.nextRankRef;
    name = data.collectionRef->name();
    mouseChildren = false;
    Util::showPicture(child("placeholderIcon"), data.collectionRef->thumbnail());
    Util::setFittedText(child<TextField>("titleTxt"), name);
    child("rankBG").setVisible(reached != nullptr);
    child<TextField>("rankTxt").setText(reached ? Util::numberFormat(reached->id() + 1) : "");
    Util::setFittedText(child<TextField>("fromTxt"), attackBonus(reached.get()));
    Util::setFittedText(child<TextField>("toTxt"), attackBonus(next.get()));
    Util::setCenteredHtml(child<TextField>("descTxt"), next      ? Util::parseString(next->desc())
                                                       : reached ? "Collection Complete"
                                                                 : data.collectionRef->desc());
    if (next) showProgress(data.nextRankCount, next->count());
  }

 private:
  void showProgress(int count, int needed) {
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
    const double bonus =
        collection.getBonusStats(element, nullptr).getStatPerc(PetStats::STAT_ATTACK);
    Util::setFittedText(child<TextField>("attackTxt"),
                        "+" + Util::numberFormat(roundHalfUp(bonus * 100)) + "%");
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
  list.setRows(int(rows.size()), [rows](int i) { return make<PetCollectionTile>(rows[i]); });
  return content;
}

Ref<Sprite> createStrip(const PetCollection& collection) {
  constexpr double gap = 12;
  const auto strip = make<Sprite>();
  for (const Record<PetTypeRef>& element : PetTypeBook::types()) {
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
