// Tests the pages of the main screen, its HUD, and the way from one account to the next.

#include <sstream>

#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/MailDALC.h"
#include "model/error/ErrorCode.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetData.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/display/Bitmap.h"
#include "tests/menu/MainScreen.h"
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

using namespace EsConstants;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

bool hasGlow(const Sprite& object) { return Util::getChildByClass<Glow>(&object) != nullptr; }

// Replaces the pages and the parts of the HUD that belong to other features.
class Pages : public MainScreen {
 protected:
  Pages() {
    for (int id : {Page::PAGE_EVENTS, Page::PAGE_GUILD, Page::PAGE_SHOP, Page::PAGE_GUILD_ZONE})
      openers().pages[id] = [id] { return make<Page>(id, PageOptions{.windowed = false}); };
    openers().questButton = [] { return standIn("quests"); };
    openers().taskBar = [] { return standIn("tasks"); };
  }

  // Returns the names of the visible parts of the HUD.
  std::vector<std::string> hud() {
    std::vector<std::string> visible;
    for (const std::string part :
         {"backBtn", "Chat", "Heroes", "Mail", "More", "quests", "tasks", "DifficultySelect",
          "MenuVIPTile", "MenuSpiritStoneTile", "MenuStarLevelTile"})
      if (game.has("MenuHud/" + part)) visible.push_back(part);
    return visible;
  }
};

TEST_F(Pages, HaveTheirOwnHud) {
  const struct {
    int page;
    std::vector<std::string> hud;
  } rows[] = {
      {Page::PAGE_EVENTS, {"backBtn", "Chat", "quests"}},
      {Page::PAGE_QUEST,
       {"backBtn", "Chat", "Heroes", "quests", "tasks", "DifficultySelect", "MenuStarLevelTile"}},
      {Page::PAGE_GUILD, {"backBtn", "Chat", "quests", "MenuSpiritStoneTile"}},
      {Page::PAGE_SHOP, {"backBtn", "MenuVIPTile"}},
      {Page::PAGE_GUILD_ZONE, {"backBtn", "Chat"}},
      {Page::PAGE_BATTLEFIELD_MAP, {"backBtn"}},
      {MenuScreen::NO_PAGE, {"backBtn", "Chat", "Heroes", "Mail", "More"}},
      {Page::PAGE_HOME, {"Chat", "Heroes", "Mail", "More", "quests", "tasks"}},
  };
  game.login("veteran");

  for (const auto& row : rows) {
    menu().setPage(row.page);
    game.wait(600);
    EXPECT_EQ(hud(), row.hud) << "on page " << row.page;
  }
}

TEST_F(Pages, LeadHomeByBackButtonAndBackKey) {
  constexpr int pages[] = {Page::PAGE_EVENTS, Page::PAGE_QUEST, Page::PAGE_GUILD, Page::PAGE_SHOP};
  loginOnPhone();

  for (int page : pages) {
    menu().setPage(page);
    game.click("backBtn");
    EXPECT_TRUE(game.has("HomePage")) << "after the back button on page " << page;

    menu().setPage(page);
    game.comeToRest();
    pressBackKey();
    EXPECT_TRUE(game.has("HomePage")) << "after the back key on page " << page;
  }
}

TEST_F(Pages, GuildZoneAndBattlefieldLeadBackToSameGuildPage) {
  game.login("veteran");
  menu().setPage(Page::PAGE_GUILD_ZONE);
  game.click("backBtn");
  EXPECT_EQ(menu().pageID(), Page::PAGE_GUILD);
  const Weak<Page> guild = menu().currentPage();

  menu().setPage(Page::PAGE_BATTLEFIELD_MAP);
  game.click("backBtn");
  EXPECT_EQ(menu().pageID(), Page::PAGE_BATTLEFIELD);
  game.click("backBtn");

  EXPECT_EQ(menu().currentPage(), guild.get());  // not created again
}

TEST_F(Pages, BackKeyAsksBeforeLeavingGame) {
  loginOnPhone();

  pressBackKey();

  game.expect("RevampedDialogWindow/yesBtn");
}

TEST_F(Pages, BackKeyDoesNothingDuringTransition) {
  loginOnPhone();
  startBattle();
  game.expect("TransitionScreen");

  pressBackKey();

  game.until("ability0");
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Pages, StayInMemoryOnlyIfPersistent) {
  game.login("veteran");
  const Weak<Page> home = menu().currentPage();
  menu().setPage(Page::PAGE_GUILD);
  const Weak<Page> guild = menu().currentPage();

  menu().setPage(Page::PAGE_HOME);

  EXPECT_EQ(menu().currentPage(), home.get());
  EXPECT_FALSE(guild);
}

TEST_F(Pages, RejectUnknownId) {
  constexpr int unknown = 5;
  game.login("veteran");

  EXPECT_THROW(menu().setPage(unknown), std::invalid_argument);

  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);
}

TEST_F(Pages, CloseWindowsOnlyIfPageChanges) {
  game.login("veteran");
  DialogManager::showMessage("Title", "Text");

  menu().setPage(Page::PAGE_HOME);
  EXPECT_TRUE(DialogManager::hasPopup());

  menu().setPage(Page::PAGE_GUILD);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(MainScreen, DoubleClickOnBackButtonClosesOnlyWindow) {
  game.login("veteran");
  game.click("storyBtn");
  game.click("MenuGoldTile");
  game.expect("RevampedShopPopup");

  play({"double backBtn"});

  game.gone("RevampedShopPopup");
  game.expect("DifficultySelect");  // still on the campaign's map
  game.click("backBtn");
  game.gone("DifficultySelect");
}

TEST_F(MainScreen, OfferWaitsWhilePointerIsPressed) {
  game.login("veteran");
  player().starterPacks()->getPack(1)->isNew = true;
  menu().checkStarterPack();

  game.wait(500);
  play({"hold Chat", "move storyBtn"});
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedStarterPackWindow"));

  game.release();
  game.expect("RevampedStarterPackWindow");
}

// The window opens without warning, just before the player clicks an island behind it.
TEST_F(MainScreen, OfferLetsClickThroughThatWasMeantForPage) {
  game.login("veteran");
  player().starterPacks()->getPack(1)->isNew = true;
  menu().checkStarterPack();
  const Point island = game.aim("storyBtn");
  game.expect("RevampedStarterPackWindow");

  game.click(island);

  game.expect("ZonePage");  // the page that the island opens
  game.click("RevampedStarterPackWindow/closeBtn");
}

TEST_F(MainScreen, DelayedCallIsDroppedWithItsOwner) {
  game.login("veteran");
  startBattle();
  game.until("BattleScreen");
  std::vector<std::string> calls;
  auto removed = make<Object>();
  const auto kept = make<Object>();
  whenFree(removed, [&] { calls.push_back("removed"); });
  whenFree(kept, [&] { calls.push_back("kept"); });

  removed = nullptr;
  menu().setBattleScreen(nullptr);  // the player is free now
  game.wait(100);

  EXPECT_THAT(calls, ElementsAre("kept"));
}

TEST_F(MainScreen, SceneryCoversWidestWindow) {
  constexpr int width = 1600, height = 500;
  const auto expectToCoverScreen = [&](const std::string& scene) {
    const auto& sprite = dynamic_cast<Sprite&>(game.find(scene));
    const Rect box = sprite.child("extent").bounds(nullptr);  // as large as the scenery
    EXPECT_LE(box.x, 0) << scene;
    EXPECT_LE(box.y, 0) << scene;
    EXPECT_GE(box.right(), width) << scene;
    EXPECT_GE(box.bottom(), height) << scene;
  };
  game.setSize(width, height);
  game.login("veteran");

  game.click("shopBtn");
  game.expect("RevampedShopPage");
  expectToCoverScreen("RevampedShopPage/bg");

  game.click("backBtn");
  game.click("storyBtn");
  game.click("MenuStarLevelTile");
  game.expect("StarLevelWindow");
  expectToCoverScreen("StarLevelWindow/sky");
}

// Plays the game in winter, when it snows on some pages.
class Snow : public Pages {
 protected:
  Snow() {
    pugi::xml_document book;
    book.append_copy(game.server().data.root("VariableBook.xml"));
    book.select_node("//season").node().text().set("winter");
    std::ostringstream file;
    book.save(file);
    game.server().data.put("VariableBook.xml", file.str());
  }
};

// Snow falls on the map, in front of all windows there. It disappears together with the page.
TEST_F(Snow, BlocksNeitherClicksNorBackKey) {
  const auto isSnowing = [] { return DialogManager::hasPopup(); };  // nothing else is a popup here
  loginOnPhone();
  game.click("storyBtn");
  game.click("zone3/hitbox");
  game.expect("RevampedZoneWindow");
  ASSERT_TRUE(isSnowing());

  pressBackKey();

  EXPECT_TRUE(game.has("HomePage"));
  EXPECT_FALSE(game.has("RevampedZoneWindow"));
  EXPECT_FALSE(isSnowing());
}

TEST_F(Pages, YoungPlayersSeeChatIconOnlyOnEventsPage) {
  game.login("veteran");
  game.click("Chat");
  game.click("noBtn");
  game.wait(700);
  game.click("yesBtn");  // too young, and sure about it

  EXPECT_THAT(hud(), Not(testing::Contains("Chat")));

  menu().setPage(Page::PAGE_EVENTS);
  EXPECT_THAT(hud(), testing::Contains("Chat"));
}

TEST_F(MainScreen, RefillTimerCountsDownAndRefills) {
  constexpr double untilNextPoint = 66'000;
  game.login("veteran");
  ASSERT_EQ(VariableBook::energyMax(), 60);

  player().setEnergy(59);
  player().setEnergyMilliseconds(-untilNextPoint);  // like the server, which counts up to 0
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "59 / 60");

  game.wait(7000);
  EXPECT_THAT(text("MenuEnergyTile/timeTxt"), testing::StartsWith("0:5"));  // less than a minute

  game.wait(untilNextPoint);
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "60 / 60");
  EXPECT_FALSE(game.has("MenuEnergyTile/timeTxt"));
}

TEST_F(MainScreen, ExpiredPotionLeavesRow) {
  const auto potion = [](int id, double milliseconds) {
    return std::make_shared<TimedModifierData>(TimedModifierBook::lookup(id), milliseconds);
  };
  const double ninetyMinutes = 90 * 60'000;
  game.login("veteran");
  player().setTimedModifiers({potion(1, 2500), potion(2, ninetyMinutes)});
  const double firstPlace = game.find("TimedModifierTile#1").x();

  game.wait(3100);

  EXPECT_FALSE(game.has("TimedModifierTile#2"));
  EXPECT_EQ(text("TimedModifierTile/timeTxt"), "2h");  // rounded up
  EXPECT_EQ(game.find("TimedModifierTile").x(), firstPlace);
}

// The tile on the campaign's map that leads to the star levels.
class StarLevelTile : public MainScreen {
 protected:
  StarLevelTile() { play({"login veteran", "click storyBtn"}); }

  void claimLevel(int level) {
    player().setLastStarLevelClaimed(level);
    menu().menuStarLevelTile().onCharacterStarsChange();
    menu().menuStarLevelTile().checkGlow();
  }
};

TEST_F(StarLevelTile, GlowsWhileLevelCanBeClaimed) {
  const int highest = StarLevelBook::size() - 1;

  claimLevel(1);  // the player has enough stars for level 2
  EXPECT_TRUE(hasGlow(menu().menuStarLevelTile()));

  claimLevel(highest);
  EXPECT_FALSE(hasGlow(menu().menuStarLevelTile()));
  EXPECT_EQ(text("starsTxt"), "MAX");
}

TEST_F(StarLevelTile, CountsNewStars) {
  claimLevel(1);  // after the highest level, the tile no longer counts stars
  const Ref<ZoneData> zone = player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HARD);
  zone->setStarsForNode(1, 1);
  const int stars = player().zones()->getStarCount();

  zone->setStarsForNode(1, 3);

  EXPECT_THAT(text("starsTxt"), testing::StartsWith(std::to_string(stars + 2) + " / "));
}

TEST_F(MainScreen, RejectedLogoutCanBeRepeated) {
  game.login("veteran");
  refuseNext(game.server(), CharacterDALC::LOGOUT, ErrorCode::LOGIN_ERROR);

  menu().doLogout();
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_FALSE(menu().disabled());

  menu().doLogout();
  game.until("CharacterLoginWindow");
}

// Logs out while the main screen shows many things of the player.
class Logout : public MainScreen {
 protected:
  Logout() {
    game.as("Fennel").ask(FriendDALC::SEND_CHARID_REQUEST,
                          {{CHARACTER_ID, game.account("veteran").id}});
    game.login("veteran");
    EXPECT_TRUE(game.has("Chat/badge"));

    push(MailDALC::NEW_MESSAGE);
    push(GameDALC::NOTIFICATION, {{NOTIFICATION_TYPE, GameNotification::TYPE_GLOBAL_MESSAGE},
                                  {NOTIFICATION_DATA, "The Sky Fair opens tonight!"}});
    game.click("storyBtn");
    game.click("heroicBtn");
    game.click("zone3/hitbox");
    game.expect("GameNotification", "Sky Fair");
  }

  void logOut() {
    menu().doLogout();
    game.until("CharacterLoginWindow");
    game.wait(1500);
  }
};

TEST_F(Logout, DeletesMainScreenAndPlayer) {
  const std::map<std::string, Weak<Object>> objects = {
      {"main screen", &menu()},
      {"player", &player()},
      {"home page", menu().getPage(Page::PAGE_HOME)},
      {"map", menu().currentPage()},
      {"zone window", menu().zoneWindow()},
      {"star level tile", &menu().menuStarLevelTile()},
      {"ticker", Droskans::PROJECT()->notification()}};

  logOut();

  for (const auto& [name, object] : objects) EXPECT_FALSE(object) << name;
}

TEST_F(Logout, LeavesNothingForNextAccount) {
  logOut();

  tellServer("copy veteran newcomer rail1");  // skips the tutorial
  setValue("newcomer", CHARACTER_LEVEL, 2);   // at level 2, there is no welcome letter
  game.login("newcomer");

  for (const char* leftover : {"Chat/badge", "Mail/badge", "GameNotification", "ZonePage"})
    EXPECT_FALSE(game.has(leftover)) << leftover;
  EXPECT_THAT(game.tree("MenuHud"), Not(HasSubstr("5,000,000")));  // the veteran's gold
  game.check();
}

TEST_F(MainScreen, LoggingInAgainReturnsToHomePage) {
  loginOnPhone();
  const Weak<MenuScreen> previous = &menu();

  menu().doRelog();
  game.untilGone("MenuScreen");
  game.until("HomePage");

  EXPECT_FALSE(previous);
  EXPECT_EQ(player().name(), "Rowan");
  EXPECT_FALSE(Droskans::DISCONNECTED());
}

TEST_F(MainScreen, BackgroundIsNeverBlackWhileLoggingInAgain) {
  constexpr int x = 250, y = 70;  // a place without buttons or windows
  loginOnPhone();
  tellServer("lag 1000");
  menu().doRelog();
  game.untilGone("MenuScreen");

  constexpr double frame = 34;
  for (double waited = 0; !game.has("MenuScreen") && waited < 7000; waited += frame) {
    const unsigned background = game.screenshot()->at(x, y) & 0xFFFFFF;  // without its opacity
    ASSERT_NE(background, 0u) << "after " << waited << " ms\n" << game.tree();
    game.wait(frame);
  }
  game.until("HomePage");
}

// A windowed page is surrounded by the main screen. That is expensive to draw, so a picture takes
// its place.
TEST_F(Pages, WindowedPageOpensOverScreenshot) {
  openers().pages[Page::PAGE_EVENTS] = [] { return make<Page>(Page::PAGE_EVENTS); };
  game.login("veteran");
  const Sprite& session = Droskans::PROJECT()->container();
  const auto isPicture = [](DisplayObject* object) { return dynamic_cast<Bitmap*>(object); };

  menu().setPage(Page::PAGE_EVENTS);
  EXPECT_TRUE(isPicture(session.at(0)));
  EXPECT_EQ(session.at(1), menu().currentPage());
  EXPECT_FALSE(menu().stage());

  menu().setPage(Page::PAGE_HOME);
  EXPECT_EQ(session.at(0), &menu());
  EXPECT_EQ(session.count(), 1);
}

// A row with two buttons.
class PageButtons : public Pages {
 protected:
  PageButtons() {
    game.login("veteran");
    row = &menu().pageButtons();
    story = &row->createPageButton(Page::PAGE_QUEST);
    shop = &row->createPageButton(Page::PAGE_SHOP);
    row->repositionPageButtons();
    game.wait(500);
  }

  PageButtonRow* row;
  PageButton *story, *shop;
};

TEST_F(PageButtons, ShowEmblemsAndGlowForFreeBag) {
  EXPECT_TRUE(game.has("PageButton#2/purse"));
  EXPECT_TRUE(hasGlow(*shop));
  EXPECT_FALSE(hasGlow(*story));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(PageButtons, SlideOffTheScreenAndBack) {
  const double place = shop->x();
  ASSERT_GT(place, 0);
  ASSERT_EQ(story->x(), -place);

  row->animateLeaveHome();
  game.expect("OpeningDoor");  // appears between the buttons while they move
  game.wait(1500);
  EXPECT_FALSE(game.has("OpeningDoor"));
  EXPECT_GT(shop->bounds(&menu()).x, 800);

  row->animateEnterHome();
  game.wait(1500);
  EXPECT_EQ(shop->x(), place);
}

TEST_F(PageButtons, OpenPagesUnlessDisabled) {
  const Point storyButton = game.aim("PageButton#1/hitbox");

  story->disable();
  game.click(storyButton);
  dismiss("This page isn't open yet.");
  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);

  story->enable();
  game.click(storyButton);
  EXPECT_EQ(menu().pageID(), Page::PAGE_QUEST);
}

TEST_F(PageButtons, AreRemovedByRespawn) {
  row->respawnPageButtons();

  EXPECT_FALSE(row->getPageButton(Page::PAGE_QUEST));
  EXPECT_FALSE(game.has("PageButton"));
}

TEST_F(MainScreen, IsHiddenUntilSeasonalBackdropHasLoaded) {
  game.login("veteran");

  static_cast<HomePage*>(menu().currentPage())->updateBackgroundForSeasons();
  EXPECT_EQ(menu().alpha(), 0);

  game.wait(500);
  EXPECT_EQ(menu().alpha(), 1);
  game.check();
}

// At first, the tile only shows the pet's figure. Its owner adds what else it should show.
TEST_F(MainScreen, PetTileShowsOnlyRequestedDetails) {
  game.login("veteran");
  const Ref<PetData> pet = player().pets().front();
  HomePetTile& tile = menu().add(make<HomePetTile>(pet));
  tile.setPosition(500, 300);
  EXPECT_EQ(tile.child<TextField>("nameTxt").text(), "");
  EXPECT_FALSE(game.has("HomePetTile/RarityStars"));

  tile.updateName();
  tile.createStars();
  tile.createStars();  // replaces the previous stars

  EXPECT_EQ(text("HomePetTile/nameTxt"), pet->name());
  EXPECT_TRUE(game.has("HomePetTile/RarityStars"));
  EXPECT_FALSE(game.has("HomePetTile/RarityStars#2"));
  game.check();
}

}  // namespace
