// The tutorial's steps on the home page, which lead to a free summon in the shop and then back to
// the campaign.

#include <pugixml.hpp>

#include "dalcs/CharacterDALC.h"
#include "model/assets/AssetURL.h"
#include "model/audio/AudioManager.h"
#include "model/bundles/BundleBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/shop/ShopBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Lists.h"
#include "runtime/display/Clip.h"
#include "runtime/display/StateButton.h"
#include "ui/dialog/DialogManager.h"
#include "ui/home/HomePage.h"
#include "ui/job/JobNotices.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/shop/Price.h"
#include "ui/shop/RevampedGrabbagPopup.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"
#include "ui/shop/RevampedShopPage.h"
#include "ui/shop/RevampedShopPopupPanel.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/tutorial/GuideTexts.h"
#include "ui/tutorial/Steps.h"
#include "ui/utility/Layout.h"

using namespace GameAnalyticsEventIDs;
using namespace GuideTexts;
using namespace Steps;

namespace {

using Rail = TutorialRail;

HomePage* homePage() { return dynamic_cast<HomePage*>(menu().getPage(Page::PAGE_HOME)); }

void onCampaignPageButtonSelect() {
  AudioManager::playClick();
  report(SECOND_RAIL, Rail::CAMPAIGN_CLICK_STEP_ID);
  menu().setPage(Page::PAGE_QUEST);
  pointAtNextBattle();
}

void doCampaignClickTutorial(HomePage* home) {
  Oracle::showOracle({.text = CAMPAIGN_CLICK_TEXT1,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .targets = {&home->storyBtn().child("sign")},
                      .alsoHighlighted = {&home->storyBtn()},
                      .onClickAnywhere = onCampaignPageButtonSelect});
}

// Steps of the free summon, in reverse order

void pointAtWayBack() {
  if (!rails().tutorialComplete()) Oracle::pointAt(menu().backBtn());
}

// Waits until the player returns to the home page. The main screen handles the click first, so it
// has already changed the page when this listener runs.
void awaitWayBack() {
  menu().backBtn().once(event::click, &menu(), [] {
    // If the click only closed a window, keep waiting.
    if (menu().pageID() != Page::PAGE_HOME) return awaitWayBack();
    if (!rails().tutorialComplete() && homePage()) doCampaignClickTutorial(homePage());
    GameAnalytics::trackOnce(TUTORIAL_LEAVE_SHOP);
  });
}

void celebrateSummonQuest() {
  const Record<JobRef> job = JobBook::lookup(SUMMON_JOB);
  const bool isComplete = job && player().jobs()->isJobComplete(SUMMON_JOB);
  if (isComplete) DialogManager::showDialog(make<JobCompletePopup>(job));
}

void acceptPet(RevampedShopItemsRecievedPage& reveal) {
  AudioManager::playClick();
  reveal.remove();
  celebrateSummonQuest();
  GameAnalytics::trackOnce(TUTORIAL_ACCEPT_RAVADAZO);
  pointAtWayBack();
}

// Lets a click anywhere on the page only break the crystal. The crystal still breaks by itself if
// the player doesn't click.
void replaceButtons(RevampedShopItemsRecievedPage& reveal) {
  reveal.removeEventListeners(RevampedShopItemsRecievedPage::KEEP_AUTO_OPEN);
  reveal.once(event::click, &reveal, [&reveal] { Util::click(&reveal.crystal()); });
}

// Reveals the summoned pet. The guide appears once the button to continue is visible.
void revealPet(const Ref<PetData>& pet) {
  const auto page = make<RevampedShopItemsRecievedPage>(ItemList{pet});
  RevampedShopItemsRecievedPage& reveal = *page;
  replaceButtons(reveal);
  DialogManager::showDialog(page);

  Oracle::showOracle({.text = SHOP_CLICK_TEXT5,
                      .mappings = {{"drosk_name", pet->petRef()->name()}},
                      .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                      .cover = Lesson::CLEAR,
                      .targets = {&reveal.continueBtn()},
                      .onClickTarget = [&reveal] { acceptPet(reveal); },
                      .fromLeft = true});
}

// Reopens the shop to replace the tutorial's prices with the real ones.
void renewShop() {
  menu().setPage(Page::PAGE_HOME);
  menu().setPage(Page::PAGE_SHOP);
  awaitWayBack();
}

void onSummoned(DALCEvent& reply) {
  report(SECOND_RAIL, Rail::SHOP_CLICK_STEP_ID);
  renewShop();

  const Ref<PetData> pet =
      PetData::fromEsObject(reply.esob.getObject(EsConstants::CHARACTER_INVENTORY_ITEMS));
  if (!pet) return pointAtWayBack();

  player().addPet(pet);
  revealPet(pet);
}

// Takes the player back to the free summon, or on to the campaign if they already own the pet.
void onRefused(DALCEvent& reply) {
  menu().setPage(Page::PAGE_HOME);
  const bool ownsPet = reply.error() == ErrorCode::PET_OWNED;
  if (ownsPet) report(SECOND_RAIL, Rail::SHOP_CLICK_STEP_ID);

  const auto proceed = [ownsPet] {
    if (ownsPet)
      doCampaignClickTutorial(homePage());
    else
      rails().continueTutorialRail(homePage());
  };
  if (const auto message = DialogManager::showErrorCode(reply.error()))
    message->once(event::removed, &menu(), proceed);
  else
    proceed();
}

void summon() {
  AudioManager::playClick();
  ask(CharacterDALC::doGetRavadazo(), &menu(), [](DALCEvent& reply) { onSummoned(reply); },
      {.showError = false, .failed = [](DALCEvent& reply) { onRefused(reply); }});
  GameAnalytics::trackOnce(TUTORIAL_BUY_SELECT);
}

// Returns the pets that the first offer shows. The contents of an offer can only be read from XML.
BundleItemsRef possiblePets() {
  constexpr int petIDs[] = {14, 22, 23, 24, 25, 27, 28, 29};
  pugi::xml_document items;
  for (int id : petIDs) {
    pugi::xml_node item = items.append_child("item");
    item.append_attribute("id") = id;
    item.append_attribute("type") = "pet";
    item.append_attribute("qty") = 1;
    item.append_attribute("perc") = 100;
    item.append_attribute("topPrize") = true;
    item.append_attribute("offset") = "-6,40";  // position on the tile
    item.append_attribute("scale") = 0.58;
  }
  return BundleItemsRef::fromXML(items);
}

// Returns an offer that is only for display. The server doesn't know about it.
Record<BundleRef> firstOffer() {
  return std::make_shared<BundleRef>(BundleRef{
      .name = "Epic Recruitment",
      .type = BundleType::GRABBAG,
      .costRef = {.currencyRef = CurrencyBook::lookup(CurrencyRef::CURRENCY_CREDITS), .qty = 200},
      .itemsRef = possiblePets(),
      .crystalType = "red",
      .background = std::string(AssetURL::GRABBAG_BACKGROUND) + "tileroyalsummon.png",
      .displayItemType = ItemRef::ITEM_TYPE_PET,
      .iconOffset = {0, 30},
      .iconScale = 1});
}

// Creates the shop's window for the first offer. Its buttons for summoning do nothing, because the
// player can't buy this offer.
Ref<RevampedGrabbagPopup> createOfferWindow() {
  const auto window = make<RevampedGrabbagPopup>(make<RevampedShopTile>(firstOffer()));
  window->removeEventListeners();
  Price::free().writeOn(window->oneSummon());
  return window;
}

// Shows the first offer. The guide's lesson handles the click on its button, which summons the
// free pet.
void showOffer() {
  AudioManager::playClick();
  const auto window = createOfferWindow();
  DialogManager::showDialog(window);
  Oracle::showOracle({.text = SHOP_CLICK_TEXT4,
                      .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                      .targets = {&window->oneSummon()},
                      .onClickTarget = summon,
                      .fromLeft = true});
  GameAnalytics::trackOnce(TUTORIAL_BAG_SELECT);
}

void showSummons(RevampedShopPage& shop) {
  AudioManager::playClick();
  shop.showSection(ShopType::SUMMONS);
  RevampedShopTile* tile = valueAt(shop.shopPanel()->shopTiles(), 0);
  if (!tile) return showOffer();

  tile->loadAssets();
  tile->setPrice(Price::free());
  Oracle::showOracle({.text = SHOP_CLICK_TEXT3,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .targets = {tile},
                      .onClickTarget = showOffer});
}

void onShopLoadedTutorial(RevampedShopPage& shop) {
  Oracle::showOracle({.text = SHOP_CLICK_TEXT2,
                      .targets = {&shop.summonsBtn()},
                      .onClickTarget = [&shop] { showSummons(shop); }});
}

// Starts the lessons about the free first summon. The shop page must be open.
void showRavadazoPopup() {
  auto* shop = dynamic_cast<RevampedShopPage*>(menu().getPage(Page::PAGE_SHOP));
  if (!shop) return;
  if (shop->ready()) return onShopLoadedTutorial(*shop);
  shop->once(event::complete, shop, [shop] { onShopLoadedTutorial(*shop); });
}

void onTutorialShopPageButtonClick() {
  AudioManager::playClick();
  menu().setPage(Page::PAGE_SHOP);
  showRavadazoPopup();
}

void doShopClickTutorial(HomePage* home) {
  Oracle::showOracle({.text = SHOP_CLICK_TEXT1,
                      .targets = {&home->shopBtn()},
                      .onClickAnywhere = onTutorialShopPageButtonClick});
}

void loadShopClickTutorial() {
  loadPage(Page::PAGE_HOME);
  rails().continueTutorialRail(homePage());
}

void loadCampaignClickTutorial() {
  loadPage(Page::PAGE_HOME);
  doCampaignClickTutorial(homePage());
}

const AtStartup registration([] {
  MenuOpeners::get().firstSummon = showRavadazoPopup;
  Rail::setAction(SECOND_RAIL, Rail::SHOP_CLICK_STEP_ID,
                  TutorialAction::on<HomePage>(loadShopClickTutorial, doShopClickTutorial));
  Rail::setAction(SECOND_RAIL, Rail::CAMPAIGN_CLICK_STEP_ID,
                  TutorialAction::on<HomePage>(loadCampaignClickTutorial, doCampaignClickTutorial));
});

}  // namespace
