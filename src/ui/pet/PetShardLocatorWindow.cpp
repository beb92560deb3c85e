/*
 * Builds a window that lists where a pet's shards can be found, or a notice if there is nothing to
 * list. The content is a header with a list below it, and each row has a button that leads to its
 * place. Other windows attach all this to a button of their own through openFrom().
 */
#include "ui/pet/PetShardLocatorWindow.h"

#include "model/pet/PetRef.h"
#include "model/pet/PetShardLocatorRef.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetViews.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"

namespace {

std::string wordForShards() { return ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_SHARD); }

class PetShardLocatorTilePanel : public GameSprite {
 public:
  PetShardLocatorTilePanel(const Record<PetShardLocatorRef>& place, const PetRef& pet) {
    Art::fill(*this, "PetShardLocatorTilePanel");
    showShardPicture(child("placeholderIcon"), pet);
    Util::setFittedText(child<TextField>("locationTxt"), place->desc());
    // The handler keeps its own reference to the place, as the parameter ends with the
    // constructor.
    Util::onClick(child("goNowBtn"), this, [place] { place->gotoObjective(); });
  }
};

Ref<Sprite> createNotice(const std::string& text) {
  const Ref<Sprite> notice = Art::create("PetShardLocatorNotice");
  notice->child<TextField>("noticeTxt").setText(text);
  return notice;
}

Ref<RowList> createList(const PetRef& pet) {
  std::vector<Ref<DisplayObject>> tiles;
  for (const Record<PetShardLocatorRef>& place : pet.shardLocators())
    tiles.push_back(make<PetShardLocatorTilePanel>(place, pet));

  constexpr std::size_t maxRows = 7;  // more rows would push the close button off the screen
  const std::size_t rowsInView = std::min(tiles.size(), maxRows);
  const bool scrolls = tiles.size() > maxRows;

  constexpr double tileWidth = 450, gapBeforeBar = 4;
  const double width = tileWidth + (scrolls ? ScrollBar::WIDTH + gapBeforeBar : 0);

  // Each row includes half a gap above and below its tile. Cut it off at both ends of the list.
  constexpr double pitch = 45, gap = 5, halfGap = gap / 2;
  // Three tiles give 3 * 45 - 5 = 130. Ten tiles give 7 * 45 - 5 = 310, with a scroll bar for the
  // rest.
  const double height = rowsInView * pitch - gap;
  const RowList::Layout layout{.pitch = pitch, .scrollBar = scrolls, .padding = -halfGap};

  const auto list = make<RowList>(width, height, layout);
  list->setRows(std::move(tiles));
  return list;
}

// The null check must stay first, since the next one already reads the pet.
Ref<Sprite> generateContent(const PetRef* pet) {
  if (!pet) return createNotice("Invalid Data.");
  if (pet->shardLocators().empty())
    return createNotice(wordForShards() + " are currently unavailable.");

  const Ref<Sprite> content = Art::create("PetShardLocatorHeader");
  const std::string petShards = Util::upperCase(pet->name() + " " + wordForShards());
  Util::setFittedText(content->child<TextField>("headerTxt"), petShards + " CAN BE FOUND IN:");

  constexpr double gap = 5;
  Util::addToColumn(*content, createList(*pet), gap);
  return content;
}

}  // namespace

PetShardLocatorWindow::PetShardLocatorWindow(const PetRef* pet)
    : BasicWindow({.title = "FIND " + wordForShards()}) {
  setContent(generateContent(pet));
}

// Each click makes a new window. The handler keeps the record, so the plain pointer passed to the
// constructor is valid.
void PetShardLocatorWindow::openFrom(DisplayObject& button, const Record<PetRef>& pet) {
  Util::onClick(button, &button, [&button, pet] {
    DialogManager::showAbove(make<PetShardLocatorWindow>(pet.get()), &button);
  });
}
