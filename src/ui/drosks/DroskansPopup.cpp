/*
 * Shows the player's pets in a two-column list with a tab for each element, and registers the
 * window as the menu's roster at startup. The tabs share a single panel: setTab() sorts the
 * roster, collects the matching pets in shown_ and calls update(), which turns them into tiles.
 * update() by itself leaves shown_ alone, so pets keep their places until a tab is set again. The
 * window also refreshes the panel when it reappears.
 */
#include "ui/drosks/DroskansPopup.h"

#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/assets/AssetLoader.h"
#include "ui/character/CharacterInventoryWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/drosks/DroskTile.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/pet/PetCollectionWindow.h"
#include "ui/pet/PetTypeIconTabs.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"

namespace {

// Preloads the pictures of the elements, because nearly every screen shows them.
void preloadElements(MenuScreen&) {
  for (const Record<PetTypeRef>& type : PetTypeBook::types())
    AssetLoader::preload({type->getIconAsset(), type->getThumbnailAsset()});
}

const AtStartup registration([] {
  MenuOpeners::get().roster = [] { return make<DroskansPopup>(); };
  MenuOpeners::get().onCreate.push_back(preloadElements);
});

// Takes the place of a pet in the list, and shows the label above the missing pets.
const Record<PetRef> LABEL = nullptr;

// Returns true if a tab shows this pet.
bool belongsTo(int tab, const PetRef& pet) {
  constexpr int allPets = 0;
  // The first tab also takes pets without an element. They appear in no other tab, because the
  // check below needs a petTypeRef().
  if (tab == allPets) return true;

  // The index of any other tab is the id of its element.
  return pet.petTypeRef() && pet.petTypeRef()->id() == tab;
}

Ref<DisplayObject> createLabel() {
  const Ref<Sprite> label = Art::create("DroskansPopupLabel");
  Util::setFittedText(label->child<TextField>("labelTxt"),
                      Util::upperCase(LangBook::lookupString("pet", "not_been_summoned")));
  return label;
}

}  // namespace

DroskansPopupPanel::DroskansPopupPanel() : roster_(player()) {
  Art::fill(*this, "DroskansPopupPanel");
  // The pitch is 90 + 5 = 95, the height of a tile plus the gap below it.
  list_ = &RowList::in(
      child("placeholderList"),
      {.pitch = DroskTile::HEIGHT + DroskTile::Y_OFFSET, .columns = 2, .scrollBar = false});
  constexpr int allPets = 0;
  setTab(allPets);
}

void DroskansPopupPanel::setTab(int tab) {
  list_->setRows({});  // scroll back to the top

  // The roster is sorted only here and not in update(), so a pet that was just summoned doesn't
  // jump to another section under the player's hands.
  roster_.sort(player());
  shown_.clear();
  const auto add = [this, tab](const Record<PetRef>& pet) {
    if (belongsTo(tab, *pet)) shown_.push_back(pet);
  };
  for (const Record<PetRef>& pet : roster_.summonable) add(pet);
  for (const Ref<PetData>& pet : roster_.owned) add(pet->petRef());
  // Pushed directly, because add() dereferences its pet and LABEL is null.
  shown_.push_back(LABEL);
  for (const Record<PetRef>& pet : roster_.missing) add(pet);

  // update() keeps the scroll position, which is why the list had to be emptied at the start.
  update();
}

void DroskansPopupPanel::update() {
  const auto createRow = [this](int i) -> Ref<DisplayObject> {
    // Must come before the tile is made, because the constructor of DroskTile dereferences its
    // pet.
    if (shown_[i] == LABEL) return createLabel();
    return make<DroskTile>(shown_[i]);
  };
  // The label takes a row of its own. The tiles share their rows.
  const auto heightOfOwnRow = [this](int i) {
    // With three pets before the label, indexes 0 to 2 give 0 and index 3 gives 35.
    constexpr double labelHeight = 35, sharesRow = 0;
    return shown_[i] == LABEL ? labelHeight : sharesRow;
  };
  // Both functions look up shown_ by index when the list calls them, so a change to shown_ must be
  // followed by a refill.
  list_->refill(int(shown_.size()), createRow, heightOfOwnRow);
}

DroskTile* DroskansPopupPanel::revealTile(int petID) {
  // An index in shown_ is also the index in the list. The cast holds because createRow makes a
  // DroskTile for each entry other than LABEL, which is skipped here before its id is read.
  for (int i = 0; i < std::ssize(shown_); ++i)
    if (shown_[i] != LABEL && shown_[i]->id() == petID)
      return static_cast<DroskTile*>(list_->reveal(i));
  return nullptr;
}

DroskansPopup::DroskansPopup()
    : BasicTabbedWindow({{.backgroundPanelType = BasicWindowConstants::panelBlue,
                          .title = LangBook::lookupString("title", "drosks_popup"),
                          .tweenOut = player().railManager()->tutorialComplete()}}),
      panel_(make<DroskansPopupPanel>()) {
  createButtons();
  std::vector<TabContent> tabs;
  // Each tab gets the same panel, so onTabSelected() has to refill it for the new tab.
  for (const Ref<RevampedTab>& tab : PetTypeIconTabs::generateTabs()) tabs.push_back({tab, panel_});
  setAllTabs(std::move(tabs));
}

void DroskansPopup::createButtons() {
  const Ref<Sprite> buttons = Art::create("DroskansPopupButtons");

  auto& inventory = buttons->child<StateButton>("inventoryBtn");
  Util::setButtonText(inventory, LangBook::lookupString("title", "inventory"));
  Util::onClick(inventory, this, [this] {
    DialogManager::showDialog(make<RevampedCharacterInventoryWindow>(), this);
  });

  auto& bonuses = buttons->child<StateButton>("bonusBtn");
  Util::setButtonText(bonuses, "Collection Bonuses");
  Util::onClick(bonuses, this,
                [this] { DialogManager::showDialog(make<PetCollectionWindow>(), this); });

  setBottomContent(buttons);
}

bool DroskansPopup::determineVisibilityOfIndicator() { return PetRoster::canImproveAny(player()); }

void DroskansPopup::setVisible(bool shown) {
  // The player may have spent shards while another window covered this one.
  const bool reappears = shown && !visible() && stage();
  // Decided before the call to the base class, which changes the visibility. Calling update()
  // instead of setTab() keeps the scroll position and the sections.
  if (reappears) panel_->update();
  BasicTabbedWindow::setVisible(shown);
}

void DroskansPopup::remove() {
  // Closing the window counts for the tutorial only after the earlier event was triggered.
  if (GameAnalytics::instance().eventTriggered(GameAnalyticsEventIDs::TUTORIAL_CLOSE_ZUVUDA))
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_CLOSE_DROSKS);
  BasicTabbedWindow::remove();
}
