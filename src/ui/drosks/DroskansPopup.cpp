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

Ref<DisplayObject> createLabel() {
  const Ref<Sprite> label = Art::create("DroskansPopupLabel");
  Util::setFittedText(label->child<TextField>("labelTxt"),
                      Util::upperCase(LangBook::lookupString("pet", "not_been_summoned")));
  return label;
}

}  // namespace

DroskansPopupPanel::DroskansPopupPanel() : roster_(player()) {
  Art::fill(*this, "DroskansPopupPanel");
  list_ = &RowList::in(
      child("placeholderList"),
      {.pitch = DroskTile::HEIGHT + DroskTile::Y_OFFSET, .columns = 2, .scrollBar = false});
  setTab(0);
}

void DroskansPopupPanel::setTab(int tab) {
  list_->setRows({});  // scroll back to the top
  shown_.clear();
  roster_.sort(player());
  const auto admit = [&](const Record<PetRef>& pet) {
    if (tab == 0 || (pet->petTypeRef() && pet->petTypeRef()->id() == tab)) shown_.push_back(pet);
  };
  for (const Record<PetRef>& pet : roster_.summonable) admit(pet);
  for (const Ref<PetData>& pet : roster_.owned) admit(pet->petRef());
  shown_.push_back(nullptr);
  for (const Record<PetRef>& pet : roster_.missing) admit(pet);
  update();
}

void DroskansPopupPanel::update() {
  constexpr double labelHeight = 35;
  list_->refill(
      int(shown_.size()),
      [this](int i) {
        return shown_[i] ? Ref<DisplayObject>(make<DroskTile>(shown_[i])) : createLabel();
      },
      [this](int i) { return shown_[i] ? 0 : labelHeight; });
}

DroskTile* DroskansPopupPanel::revealTile(int petID) {
  for (int i = 0; i < std::ssize(shown_); ++i)
    if (shown_[i] && shown_[i]->id() == petID) return static_cast<DroskTile*>(list_->reveal(i));
  return nullptr;
}

DroskansPopup::DroskansPopup()
    : BasicTabbedWindow({{.backgroundPanelType = BasicWindowConstants::panelBlue,
                          .title = LangBook::lookupString("title", "drosks_popup"),
                          .tweenOut = player().railManager()->tutorialComplete()}}),
      panel_(make<DroskansPopupPanel>()) {
  createButtons();
  std::vector<TabContent> tabs;
  for (const Ref<RevampedTab>& tab : PetTypeIconTabs::generateTabs()) tabs.push_back({tab, panel_});
  setAllTabs(std::move(tabs));
}

void DroskansPopup::createButtons() {
  const Ref<Sprite> buttons = Art::create("DroskansPopupButtons");
  const auto bind = [&](const char* name, const std::string& caption, auto createWindow) {
    auto& button = buttons->child<StateButton>(name);
    Util::setButtonText(button, caption);
    Util::onClick(button, this,
                  [this, createWindow] { DialogManager::showDialog(createWindow(), this); });
  };
  bind("inventoryBtn", LangBook::lookupString("title", "inventory"),
       [] { return make<RevampedCharacterInventoryWindow>(); });
  bind("bonusBtn", "Collection Bonuses", [] { return make<PetCollectionWindow>(); });
  setBottomContent(buttons);
}

bool DroskansPopup::determineVisibilityOfIndicator() { return PetRoster::canImproveAny(player()); }

// Updates the list when the window reappears, because the player may have spent shards in the
// meantime.
void DroskansPopup::setVisible(bool shown) {
  if (shown && !visible() && stage()) panel_->update();
  BasicTabbedWindow::setVisible(shown);
}

void DroskansPopup::remove() {
  if (GameAnalytics::instance().eventTriggered(GameAnalyticsEventIDs::TUTORIAL_CLOSE_ZUVUDA))
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_CLOSE_DROSKS);
  BasicTabbedWindow::remove();
}
