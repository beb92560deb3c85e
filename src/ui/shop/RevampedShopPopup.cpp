#include "ui/shop/RevampedShopPopup.h"

#include "model/app/AppInfo.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/shop/ShopBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/shop/RevampedShopPopupPanel.h"
#include "ui/supersonic/Supersonic.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/vip/RevampedVIPWindow.h"

namespace {

const AtStartup registration([] {
  DialogManager::openers().shop = [](int tab) { return make<RevampedShopPopup>(tab); };
});

// Returns a tab for each section. All of them show the same page. The tabs are in the order of
// ShopType, so a type is also the index of its tab.
BasicTabbedWindowOptions marketOptions(int startTab) {
  BasicTabbedWindowOptions options{{.backgroundPanelType = BasicWindowConstants::panelBlue,
                                    .title = LangBook::lookupString("title", "market"),
                                    .showResources = true}};

  const Ref<Sprite> page = Art::create("RevampedShopPopup");
  for (int type = ShopType::SPECIALS; type <= ShopType::RUBIES; ++type) {
    const std::string name = Util::upperCase(ShopType::getShopName(type));
    options.allTabs.push_back({make<RevampedTab>(name), page});
  }

  const bool exists = startTab >= ShopType::SPECIALS && startTab <= ShopType::RUBIES;
  if (exists) options.defaultTabToDisplay = startTab;
  return options;
}

}  // namespace

RevampedShopPopup::RevampedShopPopup(int startTab)
    : BasicTabbedWindow(marketOptions(startTab)),
      panel_(&RevampedShopPopupPanel::in(content().child("placeholderTiles"))) {
  addButtons();
  constexpr double belowBalances = 12;  // keeps the tabs clear of the player's balances
  setY(y() + belowBalances);

  // Wait until the window is shown, so that a message about missing prices appears above it.
  Loop::nextFrame(this, [this, startTab] { loadOffers(startTab); });
}

// Loads the prices, and then shows the offers of a tab.
void RevampedShopPopup::loadOffers(int tab) {
  const auto onPrices = [this, tab](bool priced) {
    ready_ = true;
    // The tab is already selected, but stays empty until it is selected again.
    if (priced) setTab(tab);
  };
  RevampedShopPopupPanel::prepare(this, {.onPrices = onPrices});
}

void RevampedShopPopup::addButtons() {
  const Ref<Sprite> buttons = Art::create("ShopPopupButtons");
  Util::onClick(buttons->child("vipBtn"), this,
                [] { DialogManager::showDialog(make<RevampedVIPWindow>()); });

  auto& offerWall = buttons->child<StateButton>("offerWallBtn");
  if (AppInfo::isMobile())
    setUpOfferWall(offerWall);
  else
    offerWall.detach();
  setBottomContent(buttons);
}

void RevampedShopPopup::setUpOfferWall(StateButton& button) {
  offerWallBtn_ = &button;
  button.setVisible(false);  // until the section with diamonds is selected
  Util::setButtonText(button,
                      "Free " + CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS));
  Util::onClick(button, this, [] { Supersonic::showOfferwall(); });
}

void RevampedShopPopup::onTabSelected() {
  panel_->setTab(selectedTabIndex());
  if (offerWallBtn_) offerWallBtn_->setVisible(selectedTabIndex() == ShopType::RUBIES);
}
