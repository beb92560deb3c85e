/*
 * Builds the shop page: four section buttons, a banner for one current sale, and a panel of offers
 * for the section on display. The page registers a factory at startup, so it is built when that
 * factory is called. The constructor wires the buttons and selects the first section, then leaves
 * the banner and the panel to two callbacks, one for the player's counters and one for store
 * prices. Both parts share section_ and saleBundleID_, which is how a button click or a newly
 * chosen sale reaches the panel.
 */
#include "ui/shop/RevampedShopPage.h"

#include <algorithm>
#include <optional>

#include "events/shop/ShopEvent.h"
#include "model/bundles/BundleChecker.h"
#include "model/bundles/Bundles.h"
#include "model/character/CurrentPlayer.h"
#include "model/shop/ShopBook.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/starterPack/StarterPacks.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Numbers.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/shop/RevampedShopPopupPanel.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/shop/StopWatchCounter.h"
#include "ui/starterpack/RevampedStarterPackWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

namespace {

constexpr int DARK = 1, LIT = 2;  // frames of the buttons

const AtStartup registration([] {
  MenuOpeners::get().pages[Page::PAGE_SHOP] = [] { return make<RevampedShopPage>(); };
});

// Returns a sale for the player's newest starter pack, or nullopt if no pack is on offer.
std::optional<SalesBannerRef> starterPackSale() {
  const StarterPacks& packs = *player().starterPacks();
  const Record<StarterPackRef> pack = packs.getNewestStarterPackRef();
  if (!pack) return std::nullopt;

  SalesBannerRef sale;
  sale.isStarterPack = true;
  sale.bundleID = pack->id();
  sale.image = pack->starterPack()->specialBannerSrc;
  sale.kongImage = pack->starterPack()->specialBannerSrcKong;
  const double now = ServerPlugin::getDate() / 1000;
  // The server date is in milliseconds and endTime in seconds, hence the division above. With an
  // endTime of 5000 and a date of 4,940,000, 60 seconds are left. A pack that has already ended
  // gives 0, not a negative time.
  sale.secondsLeft = std::max(0, toInt(packs.getNewestData()->endTime - now));
  return sale;
}

// Returns the player's starter pack, or else the first sale offer that the player has never bought.
std::optional<SalesBannerRef> currentSale() {
  if (const std::optional<SalesBannerRef> sale = starterPackSale()) return sale;

  for (const SalesBannerRef& banner : ShopBook::banners()) {
    // While the player's counters are null, an offer counts as never bought.
    const bool bought = player().bundles() && player().bundles()->getBundle(banner.bundleID);
    if (!bought && BundleRef::bundleCanBeShownInShop(BundleBook::lookup(banner.bundleID), banner))
      return banner;
  }
  return std::nullopt;
}

// Shows the picture of a sale and its remaining time. Opens the offer when clicked.
class SaleBanner : public GameSprite {
 public:
  // The sale's ID is looked up in only one of the two books, depending on isStarterPack. For any
  // other sale the bundle must exist, because its name is read without a check.
  explicit SaleBanner(const SalesBannerRef& sale)
      : pack_(sale.isStarterPack ? StarterPackBook::lookup(sale.bundleID) : nullptr),
        bundle_(sale.isStarterPack ? nullptr : BundleBook::lookup(sale.bundleID)) {
    Art::fill(*this, "SaleBanner");
    Util::showPicture(child("placeholderPicture"), sale.imageURL());
    Util::setFittedText(child<TextField>("nameTxt"), pack_ ? pack_->name() : bundle_->name);
    // A starter pack brings its seconds along, while a dated sale has them computed from its end.
    // Other sales show no countdown.
    if (sale.isStarterPack)
      showTimeLeft(sale.secondsLeft);
    else if (sale.isDated())
      showTimeLeft(toInt(sale.getMillisecondsUntilEnd() / 1000));

    Util::makeClickable(*this);
    on(event::click, this, &SaleBanner::open);
  }

 private:
  void showTimeLeft(int seconds) {
    Util::showIn(child("placeholderTime"), make<StopWatchCounter>(seconds));
  }

  // The tile for a bundle is created just to open its popup and isn't added to the banner.
  void open() {
    if (pack_)
      RevampedStarterPackWindow::open(pack_);
    else
      make<RevampedShopTile>(bundle_)->openPopup();
  }

  // What is on sale. One of the two is null.
  const Record<StarterPackRef> pack_;
  const Record<BundleRef> bundle_;
};

}  // namespace

RevampedShopPage::RevampedShopPage() : Page(PAGE_SHOP, {.windowed = false}) {
  Art::fill(*this, "RevampedShopPage");
  for (int i = 0; i < count(); ++i) Util::anchor(at(i), Util::POSITION_CENTER);
  Util::coverScreen(&child("bg"), 1);
  connectButtons();
  // Needs the buttons from connectButtons(), because it sets the frame of each one.
  showSection(ShopType::SPECIALS);

  on(event::toStage, this, &RevampedShopPage::checkBadge);
  BundleChecker::internalDispatcher().on(event::change, this, &RevampedShopPage::checkBadge);
  on(ShopEvent::SALE_CHANGED, this, &RevampedShopPage::chooseSale);

  // Show the offers even if the store has sent no prices, because most offers don't need them.
  RevampedShopPopupPanel::prepare(
      this, {.onCounters = [this] { chooseSale(); }, .onPrices = [this](bool) { createPanel(); }});
}

void RevampedShopPage::connectButtons() {
  // The buttons are in the order of ShopType, so a type is also the index of its button.
  buttons_ = {&child<Clip>("bundlesBtn"), &child<Clip>("summonsBtn"), &child<Clip>("resourcesBtn"),
              &child<Clip>("rubiesBtn")};
  for (int type = 0; type < std::ssize(buttons_); ++type) {
    Clip& button = *buttons_[type];
    Util::makeClickable(button, {.over = 20, .down = -20, .scale = 0.9});
    // The reference is to the clip itself and not to the loop's variable, so it stays valid after
    // the loop.
    button.on(event::over, this, [&button] { button.goStop(LIT); });
    button.on(event::out, this, [this, type] { showState(type); });
    Util::onClick(button, this, [this, type] { showSection(type); });
  }
}

// Lights the button if its section is on display.
void RevampedShopPage::showState(int type) {
  buttons_[type]->goStop(type == section_ ? LIT : DARK);
}

void RevampedShopPage::createPanel() {
  panel_ = &RevampedShopPopupPanel::in(child("placeholderBanners"), saleBundleID_);
  panel_->spanScreen();
  // The player may have changed section before the panel existed, when showSection() could only
  // record the choice.
  panel_->setTab(section_);
  dispatch(event::complete);
}

void RevampedShopPage::dispatchShopSalesChangeEvent() {
  const MenuScreen* menu = MenuScreen::current();
  if (Page* page = menu ? menu->getPage(PAGE_SHOP) : nullptr)
    page->dispatch(ShopEvent::SALE_CHANGED);
}

Clip& RevampedShopPage::summonsBtn() const { return *buttons_[ShopType::SUMMONS]; }

void RevampedShopPage::showSection(int shopType) {
  // Must come first, because showState() and checkBadge() both read section_.
  section_ = shopType;
  for (int type = 0; type < std::ssize(buttons_); ++type) showState(type);
  checkBadge();
  if (panel_) panel_->setTab(section_);
}

void RevampedShopPage::chooseSale() {
  const std::optional<SalesBannerRef> sale = currentSale();
  // For a starter pack, bundleID holds a pack's ID, which must not be passed on as that of a
  // bundle.
  const bool hasBundle = sale && !sale->isStarterPack;
  saleBundleID_ = hasBundle ? sale->bundleID : RevampedShopPopupPanel::NO_SALE;

  Util::showIn(child("placeholderSale"), sale ? make<SaleBanner>(*sale) : nullptr, Fit::none);
  child<TextField>("checkBackLaterTxt").setText(sale ? "" : "CHECK BACK LATER");
}

void RevampedShopPage::checkBadge() {
  // The glow points to a free bag in a section that isn't open, so it goes out once the player
  // selects SUMMONS.
  const bool hidesBag = section_ != ShopType::SUMMONS;
  Util::setGlow(&summonsBtn(), hidesBag && BundleChecker::isFreeBagAvailable());
}
