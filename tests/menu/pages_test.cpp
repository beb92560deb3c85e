#include <sstream>

#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/DataAccess.h"
#include "model/error/ErrorCode.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetData.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "tests/menu/Hub.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePage.h"
#include "ui/home/HomePetTile.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/TopBarTiles.h"
#include "ui/page/PageButton.h"
#include "ui/page/PageButtonRow.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"
#include "ui/zone/RevampedZoneWindow.h"

namespace {

class Pages : public Hub {
 protected:
  Pages() {
    for (int id : {Page::PAGE_EVENTS, Page::PAGE_GUILD, Page::PAGE_SHOP, Page::PAGE_GUILD_ZONE})
      openers().pages[id] = [id] { return make<Page>(id, PageOptions{.windowed = false}); };
    openers().questButton = [] { return standIn("quests"); };
    openers().taskBar = [] { return standIn("tasks"); };
  }

  std::string shown() {
    std::string names;
    for (const char* piece :
         {"backBtn", "Chat", "Heroes", "Mail", "More", "quests", "tasks", "DifficultySelect",
          "MenuVIPTile", "MenuSpiritStoneTile", "MenuStarLevelTile"})
      if (game.has(std::string("MenuHud/") + piece))
        names += (names.empty() ? "" : " ") + std::string(piece);
    return names;
  }
};

TEST_F(Pages, HaveTheirOwnHudAndLeadHome) {
  loginOnPhone();
  const struct {
    int page;
    const char* hud;
  } rows[] = {
      {Page::PAGE_EVENTS, "backBtn Chat quests"},
      {Page::PAGE_QUEST, "backBtn Chat Heroes quests tasks DifficultySelect MenuStarLevelTile"},
      {Page::PAGE_GUILD, "backBtn Chat quests MenuSpiritStoneTile"},
      {Page::PAGE_SHOP, "backBtn MenuVIPTile"},
      {Page::PAGE_GUILD_ZONE, "backBtn Chat"},
      {Page::PAGE_BATTLEFIELD_MAP, "backBtn"},
      {MenuScreen::NO_PAGE, "backBtn Chat Heroes Mail More"},
  };
  for (const auto& row : rows) {
    for (bool byKey : {false, true}) {
      menu().setPage(row.page);
      game.wait(600);
      EXPECT_EQ(shown(), row.hud) << row.page;
      for (int i = 0; i < 3 && menu().pageID() != Page::PAGE_HOME; ++i)
        byKey ? game.key("F1") : game.click("backBtn");
      ASSERT_TRUE(game.has("HomePage")) << row.page;
      EXPECT_EQ(shown(), "Chat Heroes Mail More quests tasks") << row.page;
    }
  }
  game.key("F1");
  game.expect("RevampedDialogWindow/yesBtn");
  EXPECT_THROW(menu().setPage(5), std::invalid_argument);
}

TEST_F(Pages, BackKeyDoesNothingDuringTransition) {
  loginOnPhone();
  play({"server fight veteran 1 0 3", "expect TransitionScreen", "key F1", "until ability0"});
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Pages, HomeStaysInMemoryAndBattlefieldLeadsBackToGuild) {
  game.login("veteran");
  const Weak<Page> home = menu().currentPage();
  menu().setPage(Page::PAGE_GUILD);
  const Weak<Page> guild = menu().currentPage();
  menu().setPage(Page::PAGE_BATTLEFIELD);
  EXPECT_EQ(menu().currentPage(), nullptr);
  game.click("backBtn");
  EXPECT_EQ(menu().currentPage(), guild.get());
  EXPECT_EQ(shown(), "backBtn Chat quests MenuSpiritStoneTile");

  DialogManager::showMessage("Title", "Text");
  menu().setPage(Page::PAGE_GUILD);
  EXPECT_TRUE(DialogManager::hasPopup());
  menu().setPage(Page::PAGE_HOME);
  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_EQ(menu().currentPage(), home.get());
  EXPECT_FALSE(guild);
}

TEST_F(Hub, BackButtonClosesWindowBesideIt) {
  play({"login veteran", "click storyBtn", "click MenuGoldTile", "expect RevampedShopPopup",
        "double backBtn", "gone RevampedShopPopup", "expect DifficultySelect", "click backBtn",
        "gone DifficultySelect"});
}

TEST_F(Hub, OfferWaitsWhilePointerIsPressed) {
  game.login("veteran");
  player().starterPacks()->getPack(1)->isNew = true;
  menu().checkStarterPack();
  play({"wait 500", "hold Chat", "move storyBtn", "wait 2000", "gone RevampedStarterPackWindow",
        "release", "expect RevampedStarterPackWindow", "click 400 405", "expect DifficultySelect",
        "click RevampedStarterPackWindow/closeBtn"});
}

TEST_F(Hub, DelayedCallIsDroppedWithItsOwner) {
  game.login("veteran");
  tellServer("fight veteran 1 0 2");
  game.until("BattleScreen");
  int calls = 0;
  auto gone = make<Object>();
  const auto stays = make<Object>();
  for (const Object* owner : {gone.get(), stays.get()}) whenFree(owner, [&] { ++calls; });
  gone = nullptr;
  menu().setBattleScreen(nullptr);
  game.wait(100);
  EXPECT_EQ(calls, 1);
}

TEST_F(Hub, SceneryCoversWidestWindow) {
  play({"size 1600 500", "login veteran", "click shopBtn", "expect RevampedShopPage"});
  const auto covers = [&](const std::string& scene) {
    const auto& sprite = dynamic_cast<Sprite&>(game.find(scene));
    const Rect box = sprite.child("extent").bounds(nullptr);
    EXPECT_TRUE(box.x <= 0 && box.right() >= 1600 && box.y <= 0 && box.bottom() >= 500) << scene;
  };
  covers("RevampedShopPage/bg");
  play({"click backBtn", "click storyBtn", "click MenuStarLevelTile", "expect StarLevelWindow"});
  covers("StarLevelWindow/sky");
}

TEST_F(Pages, SnowBlocksNeitherClicksNorBackKey) {
  tellServer("spoil VariableBook.xml " + [&] {
    const pugi::xml_node book = game.server().data.root("VariableBook.xml");
    book.select_node(".//season").node().text().set("winter");
    std::ostringstream file;
    book.print(file, "", pugi::format_raw);
    return file.str();
  }());
  loginOnPhone();
  game.click("storyBtn");
  game.click("zone3/hitbox");
  EXPECT_TRUE(DialogManager::hasPopup());
  game.expect("RevampedZoneWindow");
  game.key("F1");
  EXPECT_TRUE(game.has("HomePage"));
  EXPECT_FALSE(game.has("RevampedZoneWindow"));
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Pages, YoungPlayersSeeChatIconOnlyOnEventsPage) {
  game.login("veteran");
  game.click("Chat");
  game.click("noBtn");
  game.wait(700);
  game.click("yesBtn");
  EXPECT_FALSE(game.has("Chat"));
  menu().setPage(Page::PAGE_EVENTS);
  EXPECT_TRUE(game.has("Chat"));
  menu().setPage(Page::PAGE_HOME);
  EXPECT_FALSE(game.has("Chat"));
}

TEST_F(Hub, RefillTimersCountDownAndRefill) {
  game.login("veteran");
  EXPECT_FALSE(game.has("MenuEnergyTile/timeTxt"));
  player().setEnergy(VariableBook::energyMax() - 1);
  player().setEnergyMilliseconds(-66'000);
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "59 / 60");
  EXPECT_EQ(text("MenuEnergyTile/timeTxt"), "1:05");
  game.wait(6050);
  EXPECT_EQ(text("MenuEnergyTile/timeTxt"), "0:59");
  game.wait(61'000);
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "60 / 60");
  EXPECT_FALSE(game.has("MenuEnergyTile/timeTxt"));
}

TEST_F(Hub, ExpiredPotionLeavesRow) {
  game.login("veteran");
  player().setTimedModifiers(
      {std::make_shared<TimedModifierData>(TimedModifierBook::lookup(1), 2500),
       std::make_shared<TimedModifierData>(TimedModifierBook::lookup(2), 90 * 60'000)});
  const double first = game.find("TimedModifierTile#1").x();
  game.wait(3100);
  EXPECT_FALSE(game.has("TimedModifierTile#2"));
  EXPECT_EQ(text("TimedModifierTile/timeTxt"), "2h");
  EXPECT_EQ(game.find("TimedModifierTile").x(), first);
}

TEST_F(Hub, StarTileGlowsOnlyWhileLevelCanBeClaimed) {
  game.login("veteran");
  game.click("storyBtn");
  const auto claimed = [&](int level) {
    player().setLastStarLevelClaimed(level);
    player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HARD)->setStarsForNode(1, 3);
    menu().menuStarLevelTile().checkGlow();
    return Util::getChildByClass<Glow>(&menu().menuStarLevelTile()) != nullptr;
  };
  EXPECT_TRUE(claimed(1));
  EXPECT_THAT(text("starsTxt"),
              testing::StartsWith(std::to_string(player().zones()->getStarCount()) + " / "));
  EXPECT_FALSE(claimed(StarLevelBook::size() - 1));
  EXPECT_EQ(text("starsTxt"), "MAX");
}

TEST_F(Hub, NextAccountSeesNothingOfPreviousOne) {
  play({R"(as Fennel ask 6 15 {"cha0": $veteran})"});
  game.login("veteran");
  EXPECT_TRUE(game.has("Chat/badge"));
  tellServer("push 18 1");
  tellServer(R"(push 1 2 {"not0": 10, "not1": "The Sky Fair opens tonight!"})");
  game.click("storyBtn");
  game.click("heroicBtn");
  game.click("zone3/hitbox");
  game.expect("GameNotification", "Sky Fair");
  const Weak<Object> old[] = {&menu(),
                              &player(),
                              menu().getPage(Page::PAGE_HOME),
                              menu().currentPage(),
                              menu().zoneWindow(),
                              &menu().menuStarLevelTile(),
                              Droskans::PROJECT()->notification()};

  refuseNext(game.server(), CharacterDALC::LOGOUT, ErrorCode::LOGIN_ERROR);
  menu().doLogout();
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_FALSE(menu().disabled());
  menu().doLogout();
  game.until("CharacterLoginWindow");
  game.wait(1500);
  for (const Weak<Object>& object : old) EXPECT_FALSE(object) << &object - old;

  tellServer("copy veteran newcomer rail1");
  tellServer("set newcomer cha5 2");  // at level 2, there is no welcome letter
  game.login("newcomer");
  for (const char* gone : {"Chat/badge", "Mail/badge", "GameNotification", "ZonePage"})
    EXPECT_FALSE(game.has(gone)) << gone;
  EXPECT_THAT(game.tree("MenuHud"), testing::Not(testing::HasSubstr("5,000,000")));
  game.check();
}

TEST_F(Hub, LoggingInAgainReturnsToHomePage) {
  loginOnPhone();
  const Weak<MenuScreen> first = &menu();
  tellServer("lag 1000");
  menu().doRelog();
  game.untilGone("MenuScreen");
  for (int i = 0; !game.has("MenuScreen") && i < 200; ++i, game.wait(34))
    ASSERT_NE(game.screenshot()->at(250, 70) & 0xFFFFFF, 0u) << i << "\n" << game.tree();
  game.until("HomePage");
  EXPECT_FALSE(first);
  EXPECT_EQ(player().name(), "Rowan");
  EXPECT_FALSE(Droskans::DISCONNECTED());
}

TEST_F(Pages, WindowedPageOpensOverScreenshot) {
  openers().pages[Page::PAGE_EVENTS] = [] { return make<Page>(Page::PAGE_EVENTS); };
  loginOnPhone();
  const Sprite& session = Droskans::PROJECT()->container();
  menu().setPage(Page::PAGE_EVENTS);
  const Weak<Page> page = menu().currentPage();
  EXPECT_EQ(session.at(1), page.get());
  EXPECT_FALSE(menu().stage());
  game.key("F1");
  game.click("storyBtn");
  EXPECT_FALSE(page);
  EXPECT_EQ(session.count(), 1);
}

TEST_F(Pages, ButtonsOpenPagesUnlessDisabled) {
  game.login("veteran");
  PageButtonRow& row = menu().pageButtons();
  PageButton& story = row.createPageButton(Page::PAGE_QUEST);
  PageButton& shop = row.createPageButton(Page::PAGE_SHOP);
  row.repositionPageButtons();
  game.wait(500);
  const double place = shop.x();
  EXPECT_GT(place, 0);
  EXPECT_EQ(story.x(), -place);
  EXPECT_TRUE(game.has("PageButton#2/purse"));
  EXPECT_TRUE(Util::getChildByClass<Glow>(&shop));  // for the free grab bag
  EXPECT_FALSE(Util::getChildByClass<Glow>(&story));

  row.animateLeaveHome();
  game.expect("OpeningDoor");
  game.wait(1500);
  EXPECT_FALSE(game.has("OpeningDoor"));
  EXPECT_GT(shop.bounds(&menu()).x, 800);
  row.animateEnterHome();
  game.wait(1500);
  EXPECT_EQ(shop.x(), place);

  story.disable();
  game.click(story.bounds(&menu()).center());
  game.expect("RevampedDialogWindow", "This page isn't open yet.");
  game.click("RevampedDialogWindow/closeBtn");
  story.enable();
  game.click("PageButton#1/hitbox");
  EXPECT_EQ(menu().pageID(), Page::PAGE_QUEST);
  row.respawnPageButtons();
  EXPECT_FALSE(row.getPageButton(Page::PAGE_QUEST));
  EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
}

TEST_F(Hub, HomePageShowsSeasonalBackdropAndPetTile) {
  game.login("veteran");
  static_cast<HomePage*>(menu().currentPage())->updateBackgroundForSeasons();
  EXPECT_EQ(menu().alpha(), 0);
  const Ref<PetData> pet = player().pets().front();
  HomePetTile& tile = menu().add(make<HomePetTile>(pet));
  tile.setPosition(500, 300);
  game.wait(500);
  EXPECT_EQ(menu().alpha(), 1);
  game.click("HomePetTile");
  EXPECT_EQ(tile.child<TextField>("nameTxt").text(), "");

  tile.updateName();
  tile.updateLevel();
  tile.createTypeAsset();
  tile.createStars();
  tile.createStars();
  game.wait(200);
  EXPECT_EQ(text("HomePetTile/nameTxt"), pet->name());
  EXPECT_FALSE(game.has("HomePetTile/RarityStars#2"));
  game.check();
}

}  // namespace
