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
#include "runtime/display/Stage.h"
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
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// The second argument is the time that the potion has left, not the moment at which it ends.
std::shared_ptr<TimedModifierData> potion(int id, double milliseconds) {
  return std::make_shared<TimedModifierData>(TimedModifierBook::lookup(id), milliseconds);
}

// A glow is a child of the object that glows, so a missing child means no glow.
bool hasGlow(const Sprite& object) { return Util::getChildByClass<Glow>(&object) != nullptr; }

// Replaces the pages and the parts of the HUD that belong to other features.
class Pages : public MainScreen {
 protected:
  // The openers are global. They are changed here, before a test logs in, and the destructor of
  // MainScreen puts the saved ones back, so the replacements don't reach other tests.
  Pages() {
    // The opener runs long after the loop has ended, so it must capture the id by value.
    for (int id : {Page::PAGE_EVENTS, Page::PAGE_GUILD, Page::PAGE_SHOP, Page::PAGE_GUILD_ZONE})
      openers().pages[id] = [id] { return make<Page>(id, PageOptions{.windowed = false}); };
    openers().questButton = [] { return standIn("quests"); };
    openers().taskBar = [] { return standIn("tasks"); };
  }

  // Puts an empty page with a frame in the place of a page.
  void putInFrame(int page) {
    // Call this before the page is opened, as a page that already exists isn't exchanged here.
    openers().pages[page] = [page] { return make<Page>(page, PageOptions{.windowed = true}); };
  }

  // Returns the names of the visible parts of the HUD.
  std::vector<std::string> hud() {
    std::vector<std::string> visible;
    // The result has the order of this list, not the order on the screen, and the expectations
    // with ElementsAre rely on it. A part that is missing from the list goes unnoticed, so a new
    // part of the HUD has to be added here.
    for (const std::string part :
         {"backBtn", "Chat", "Heroes", "Mail", "More", "quests", "tasks", "DifficultySelect",
          "MenuVIPTile", "MenuSpiritStoneTile", "MenuStarLevelTile"})
      if (game.has("MenuHud/" + part)) visible.push_back(part);
    return visible;
  }

  // Changes the current page as a side effect, so each call starts from the page of the previous
  // one.
  std::vector<std::string> hudOf(int page) {
    menu().setPage(page);
    game.wait(600);
    return hud();
  }

  void sayThatPlayerIsTooYoungToChat() {
    game.click("Chat");
    game.click("noBtn");  // the player isn't old enough
    game.wait(700);
    game.click("yesBtn");  // and is sure about it
  }
};

TEST_F(Pages, HaveTheirOwnHud) {
  game.login("veteran");

  EXPECT_THAT(hudOf(Page::PAGE_EVENTS), ElementsAre("backBtn", "Chat", "quests"));
  EXPECT_THAT(hudOf(Page::PAGE_QUEST), ElementsAre("backBtn", "Chat", "Heroes", "quests", "tasks",
                                                   "DifficultySelect", "MenuStarLevelTile"));
  EXPECT_THAT(hudOf(Page::PAGE_GUILD),
              ElementsAre("backBtn", "Chat", "quests", "MenuSpiritStoneTile"));
  EXPECT_THAT(hudOf(Page::PAGE_SHOP), ElementsAre("backBtn", "MenuVIPTile"));
  EXPECT_THAT(hudOf(Page::PAGE_HOME),
              ElementsAre("Chat", "Heroes", "Mail", "More", "quests", "tasks"));
  // Without a page, the quests and tasks are gone and the back button is there, unlike on the home
  // page.
  EXPECT_THAT(hudOf(MenuScreen::NO_PAGE), ElementsAre("backBtn", "Chat", "Heroes", "Mail", "More"));
}

TEST_F(Pages, HaveFewButtonsInGuildZone) {
  game.login("veteran");

  EXPECT_THAT(hudOf(Page::PAGE_GUILD_ZONE), ElementsAre("backBtn", "Chat"));
  EXPECT_THAT(hudOf(Page::PAGE_BATTLEFIELD_MAP), ElementsAre("backBtn"));
}

TEST_F(Pages, LeadHomeByBackButtonAndBackKey) {
  constexpr int pages[] = {Page::PAGE_EVENTS, Page::PAGE_QUEST, Page::PAGE_GUILD, Page::PAGE_SHOP};
  loginOnPhone();

  for (int page : pages) {
    menu().setPage(page);
    game.click("backBtn");
    EXPECT_TRUE(game.has("HomePage")) << "after the back button on page " << page;

    // Opens the page a second time, because the back button has just led away from it.
    menu().setPage(page);
    game.comeToRest();
    pressBackKey();
    EXPECT_TRUE(game.has("HomePage")) << "after the back key on page " << page;
  }
}

TEST_F(Pages, GuildPagesLeadBackStepByStep) {
  // Each page has a fixed predecessor, which doesn't depend on the page that was really open
  // before. The last entry shows this: the second round ends on the guild's page, the map is
  // opened from there, and the way back still leads to PAGE_BATTLEFIELD.
  const struct {
    int page, previous;
  } ways[] = {{Page::PAGE_GUILD_ZONE, Page::PAGE_GUILD},
              {Page::PAGE_BATTLEFIELD, Page::PAGE_GUILD},
              {Page::PAGE_BATTLEFIELD_MAP, Page::PAGE_BATTLEFIELD}};
  game.login("veteran");

  for (const auto& way : ways) {
    menu().setPage(way.page);
    game.click("backBtn");
    EXPECT_EQ(menu().pageID(), way.previous) << "after page " << way.page;
  }
}

TEST_F(Pages, BackKeyAsksBeforeLeavingGame) {
  loginOnPhone();

  // The home page has no page to go back to, so the key leads to a question instead.
  pressBackKey();

  game.expect("RevampedDialogWindow/yesBtn");
}

TEST_F(Pages, BackKeyDoesNothingDuringTransition) {
  loginOnPhone();
  startBattle();
  // Makes sure that the key is pressed during the transition. Without this check, the test could
  // press it too early and prove nothing.
  game.expect("TransitionScreen");

  pressBackKey();

  game.until("ability0");
  // Checked only after the battle has begun, so that a dialog which the key opened with a delay
  // would be found as well.
  EXPECT_FALSE(DialogManager::hasPopup());
}

// The home page is persistent. The guild's page isn't.
TEST_F(Pages, StayInMemoryOnlyIfPersistent) {
  game.login("veteran");
  // A weak reference doesn't keep the page alive and becomes null when the page is deleted. That
  // is how the test can tell the old page from a new one of the same kind.
  const Weak<Page> home = menu().currentPage();
  menu().setPage(Page::PAGE_GUILD);
  const Weak<Page> guild = menu().currentPage();

  menu().setPage(Page::PAGE_HOME);

  // If the home page had been deleted and built anew, home.get() would be null and differ from the
  // current page.
  EXPECT_EQ(menu().currentPage(), home.get());
  EXPECT_FALSE(guild);
}

// The battlefield is shown in front of the guild's page.
TEST_F(Pages, GuildPageIsKeptBehindBattlefield) {
  game.login("veteran");
  menu().setPage(Page::PAGE_GUILD);
  const Weak<Page> guild = menu().currentPage();

  menu().setPage(Page::PAGE_BATTLEFIELD);
  menu().setPage(Page::PAGE_GUILD);

  // Compared by address, because a rebuilt guild page would look the same but would have lost its
  // state.
  EXPECT_EQ(menu().currentPage(), guild.get());
}

TEST_F(Pages, RejectUnknownId) {
  constexpr int unknown = 5;
  game.login("veteran");

  // The id has to be rejected before anything changes, so that the player stays on a page that
  // works.
  EXPECT_THROW(menu().setPage(unknown), std::invalid_argument);

  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);
}

TEST_F(Pages, CloseWindowsOnlyIfPageChanges) {
  game.login("veteran");
  DialogManager::showMessage("Title", "Text");

  // The home page is already open after the login, so this call changes nothing and must leave the
  // message alone.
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

  // The first click closes the window. The second one hits the same button, which would now lead
  // away from the map, and must have no effect.
  play({"double backBtn"});

  game.gone("RevampedShopPopup");
  EXPECT_TRUE(game.has("ZonePage")) << "the player has left the map, too";
}

TEST_F(MainScreen, ZoneWindowClosesTogetherWithMap) {
  game.login("veteran");
  game.click("storyBtn");
  game.click("zone3/hitbox");
  game.expect("RevampedZoneWindow");

  game.click("backBtn");

  EXPECT_FALSE(game.has("RevampedZoneWindow"));
}

constexpr const char* OFFER = "RevampedStarterPackWindow";

// Adds a starter pack that the player hasn't seen yet. The game offers it in a window a second
// later.
void addNewOffer() {
  // Needs a player and a main screen, so it can only be called after a login. The pack has to be
  // marked as new before the main screen checks for offers.
  player().starterPacks()->getPack(1)->isNew = true;
  MenuScreen::current()->checkStarterPack();
}

TEST_F(MainScreen, OfferWaitsUntilPlayerReleasesPointer) {
  game.login("veteran");
  addNewOffer();

  // Presses where nothing can be clicked, so that the press itself doesn't open anything.
  game.hold(PLACE_WITHOUT_BUTTONS);
  // Twice the delay of the offer. By now it is due, and only the held pointer keeps it back.
  game.wait(2000);
  EXPECT_FALSE(game.has(OFFER));

  game.release();
  game.expect(OFFER);
}

// The offer may cover a button in the moment in which the player clicks it.
TEST_F(MainScreen, OfferLetsFirstClickThroughToButtonBehind) {
  game.login("veteran");
  // The point is determined while the button is still uncovered. The click below then goes to this
  // place on the screen, whatever lies in front of it.
  const Point storyButton = game.aim("storyBtn");
  addNewOffer();
  game.expect(OFFER);

  game.click(storyButton);

  game.expect("ZonePage");
  EXPECT_TRUE(game.has(OFFER));
}

// whenFree() calls a function as soon as nothing else demands the player's attention.
TEST_F(MainScreen, DelayedCallIsDroppedWithItsOwner) {
  game.login("veteran");
  // The battle demands the player's attention, so both calls have to wait until it ends.
  startBattle();
  game.until("BattleScreen");
  std::vector<std::string> calls;
  auto removed = make<Object>();
  const auto kept = make<Object>();
  whenFree(removed, [&] { calls.push_back("removed"); });
  whenFree(kept, [&] { calls.push_back("kept"); });

  // Gives up the test's only reference to the owner. If whenFree() kept a strong reference of its
  // own, the object would survive and its function would be called, too.
  removed = nullptr;
  menu().setBattleScreen(nullptr);  // the battle ends
  game.wait(100);

  EXPECT_THAT(calls, ElementsAre("kept"));
}

// Expects a picture without gaps beside it.
void expectToFillScreen(const DisplayObject& scenery) {
  // Measures the child that marks the visible part, not the whole picture.
  const auto& visiblePart = dynamic_cast<const Sprite&>(scenery).child("extent");
  // The tolerance is one pixel on each side. A left edge at 0.4 moves to -0.6 and passes, while an
  // edge at 2 moves to 1 and fails.
  const Rect box = visiblePart.bounds(nullptr).grown(1);  // allows rounding errors
  const Stage& screen = *Droskans::STAGE();
  // Two opposite corners are enough, because a rectangle that contains both contains everything
  // between them.
  EXPECT_TRUE(box.contains({0, 0}));
  EXPECT_TRUE(box.contains({double(screen.stageWidth()), double(screen.stageHeight())}));
}

TEST_F(MainScreen, ShopFillsWideScreen) {
  // Much wider than the usual 800 x 480: the ratio is 3.2 instead of about 1.67. The destructor of
  // MainScreen restores the usual size.
  game.setSize(1600, 500);
  game.login("veteran");

  game.click("shopBtn");

  game.expect("RevampedShopPage");
  expectToFillScreen(game.find("RevampedShopPage/bg"));
}

TEST_F(MainScreen, StarLevelsFillWideScreen) {
  game.setSize(1600, 500);
  game.login("veteran");
  game.click("storyBtn");

  game.click("MenuStarLevelTile");

  game.expect("StarLevelWindow");
  expectToFillScreen(game.find("StarLevelWindow/sky"));
}

// The map in winter, when snow falls in front of it.
class Snow : public Pages {
 protected:
  Snow() {
    // The season has to be in the server's data before the game restarts and logs in. The phone is
    // needed for the back key.
    setSeason("winter");
    loginOnPhone();
    game.click("storyBtn");
    // Without snow, both tests below could pass without showing anything. This can't be an ASSERT,
    // because GoogleTest doesn't allow fatal assertions in constructors.
    EXPECT_TRUE(isSnowing());
  }

  void setSeason(const char* season) {
    pugi::xml_document book;
    // Edits a copy and puts the whole book back as text. If the book had no season element,
    // setting the text would silently do nothing, and the check in the constructor would fail.
    book.append_copy(game.server().data.root("VariableBook.xml"));
    book.select_node("//season").node().text().set(season);
    std::ostringstream file;
    book.save(file);
    game.server().data.put("VariableBook.xml", file.str());
  }

  // The snow is shown like a dialog. No other dialog appears in these tests.
  static bool isSnowing() { return DialogManager::hasPopup(); }
};

TEST_F(Snow, DoesNotBlockClicks) {
  game.click("zone3/hitbox");

  game.expect("RevampedZoneWindow");
}

TEST_F(Snow, EndsWhenBackKeyLeavesMap) {
  // The snow counts as a popup, yet a single press has to leave the map instead of just closing
  // the snow.
  pressBackKey();

  EXPECT_TRUE(game.has("HomePage"));
  EXPECT_FALSE(isSnowing());
}

TEST_F(Pages, YoungPlayersSeeChatIconOnlyOnEventsPage) {
  game.login("veteran");

  sayThatPlayerIsTooYoungToChat();

  // The veteran normally has the chat icon on the home page, as HaveTheirOwnHud shows, so its
  // absence comes from the answers given above.
  EXPECT_THAT(hudOf(Page::PAGE_HOME), Not(Contains("Chat")));
  EXPECT_THAT(hudOf(Page::PAGE_EVENTS), Contains("Chat"));
}

TEST_F(MainScreen, EnergyRisesWhenItsTimerEnds) {
  constexpr double oneMinute = 60'000;
  game.login("veteran");
  // One below the maximum, so that a single run of the timer fills the energy.
  player().setEnergy(59);
  player().setEnergyMilliseconds(-oneMinute);  // negative, because the server counts up to 0

  game.wait(oneMinute / 2);
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "59 / 60");
  EXPECT_EQ(text("MenuEnergyTile/timeTxt"), "0:29");  // just under half a minute

  game.wait(oneMinute / 2);
  EXPECT_EQ(text("MenuEnergyTile/valueTxt"), "60 / 60");
  // With full energy there is nothing left to wait for, so the time disappears instead of showing
  // zero.
  EXPECT_FALSE(game.has("MenuEnergyTile/timeTxt"));
}

TEST_F(MainScreen, PotionTakesPlaceOfExpiredOne) {
  constexpr double twoSeconds = 2000, twoHours = 2 * 3600'000;
  game.login("veteran");
  player().setTimedModifiers({potion(1, twoSeconds), potion(2, twoHours)});
  // Remembers the real position, so the test doesn't depend on the layout of the HUD.
  const double firstPlace = game.find("TimedModifierTile#1").x();

  // One second longer than the first potion lasts. The other one then has about 7,197,000 ms left,
  // a little less than two hours.
  game.wait(3000);

  EXPECT_EQ(text("TimedModifierTile#1/timeTxt"), "2h");  // rounded up
  EXPECT_EQ(game.find("TimedModifierTile#1").x(), firstPlace);
  // The name with #1 now belongs to the second potion. A remaining tile of the expired one would
  // appear as #2.
  EXPECT_FALSE(game.has("TimedModifierTile#2"));
}

// The tile on the campaign's map that leads to the star levels. The player has enough stars for
// level 2, but has only claimed level 1.
class StarLevelTile : public MainScreen {
 protected:
  StarLevelTile() {
    game.login("veteran");
    game.click("storyBtn");
    claimLevel(1);
  }

  // Updates the tile by hand after changing the player: first its number of stars, then its glow.
  void claimLevel(int level) {
    player().setLastStarLevelClaimed(level);
    menu().menuStarLevelTile().onCharacterStarsChange();
    menu().menuStarLevelTile().checkGlow();
  }
};

TEST_F(StarLevelTile, GlowsWhileLevelCanBeClaimed) {
  // The highest level is one less than the number of entries. With 11 entries, it would be 10.
  const int highestLevel = StarLevelBook::size() - 1;
  EXPECT_TRUE(hasGlow(menu().menuStarLevelTile())) << "level 2 can be claimed";

  claimLevel(highestLevel);

  EXPECT_FALSE(hasGlow(menu().menuStarLevelTile()));
  EXPECT_EQ(text("starsTxt"), "MAX");
}

TEST_F(StarLevelTile, CountsNewStars) {
  constexpr int firstNode = 1;
  const Ref<ZoneData> zone = player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HARD);
  // Gives the node a known number of stars before counting, whatever the account had there.
  zone->setStarsForNode(firstNode, 1);
  const int before = player().zones()->getStarCount();

  // Replaces the node's single star by three, so the total rises by two: from 40 to 42, for
  // example. The tile isn't told about this here, so it has to follow the change of the zone by
  // itself.
  zone->setStarsForNode(firstNode, 3);

  EXPECT_THAT(text("starsTxt"), StartsWith(std::to_string(before + 2) + " / "));
}

TEST_F(MainScreen, RejectedLogoutCanBeRepeated) {
  game.login("veteran");
  // Only the next logout is refused, so the second attempt below reaches the server normally.
  refuseNext(game.server(), CharacterDALC::LOGOUT, ErrorCode::LOGIN_ERROR);

  menu().doLogout();
  game.click("RevampedDialogWindow/closeBtn");
  // A main screen that stayed disabled after the refusal would leave the player stuck.
  EXPECT_FALSE(menu().disabled());

  menu().doLogout();
  game.until("CharacterLoginWindow");
}

// Logs out after the player has received a friend request, a letter and an announcement.
class Logout : public MainScreen {
 protected:
  Logout() {
    // The request is sent before the login, so the game learns of it while logging in. The letter
    // and the announcement arrive afterwards, while the game is running.
    game.as("Fennel").ask(FriendDALC::SEND_CHARID_REQUEST,
                          {{CHARACTER_ID, game.account("veteran").id}});
    game.login("veteran");
    push(MailDALC::NEW_MESSAGE);
    push(GameDALC::NOTIFICATION, {{NOTIFICATION_TYPE, GameNotification::TYPE_GLOBAL_MESSAGE},
                                  {NOTIFICATION_DATA, "The Sky Fair opens tonight!"}});
  }

  // Returns the signs of news that the player sees.
  std::vector<std::string> news() {
    // Like in hud(), the result follows the order of the list below, which the first check in
    // LeavesNothingForNextAccount relies on.
    std::vector<std::string> visible;
    for (const std::string sign : {"Chat/badge", "Mail/badge", "GameNotification"})
      if (game.has(sign)) visible.push_back(sign);
    return visible;
  }

  // Leaves the home page, so that the logout has to clean up a map and an open window as well.
  void openHeroicZone() {
    game.click("storyBtn");
    game.click("heroicBtn");
    game.click("zone3/hitbox");
    game.expect("RevampedZoneWindow");
  }

  void logOut() {
    menu().doLogout();
    game.until("CharacterLoginWindow");
    game.wait(1500);
  }

  // Logs in as another player, who has finished the tutorial and has no mail.
  void logInAsNewcomer() {
    // Both changes must precede the login, because the running game doesn't receive them.
    skipTutorial("newcomer");
    setValue("newcomer", CHARACTER_LEVEL, 2);  // at level 1, there is a welcome letter
    game.login("newcomer");
  }
};

TEST_F(Logout, DeletesMainScreenAndPlayer) {
  openHeroicZone();
  // Weak references watch the objects without keeping them alive. They are collected while the
  // zone window is open, because it has to exist for this.
  const std::map<std::string, Weak<Object>> objects = {
      {"main screen", &menu()},
      {"player", &player()},
      {"home page", menu().getPage(Page::PAGE_HOME)},
      {"map", menu().currentPage()},
      {"zone window", menu().zoneWindow()},
      {"star level tile", &menu().menuStarLevelTile()},
      {"ticker", Droskans::PROJECT()->notification()}};
  // A reference that was null from the start would pass the last check without proving anything,
  // so the test stops here in that case.
  for (const auto& [name, object] : objects) ASSERT_TRUE(object) << name;

  logOut();

  // One forgotten strong reference, for example in a callback, keeps an object alive. The name in
  // the message tells which one.
  for (const auto& [name, object] : objects) EXPECT_FALSE(object) << name;
}

TEST_F(Logout, LeavesNothingForNextAccount) {
  const std::string gold = text("MenuGoldTile/valueTxt");
  // Proves that there is news to lose. Otherwise, the empty list after the second login would mean
  // nothing.
  ASSERT_THAT(news(), ElementsAre("Chat/badge", "Mail/badge", "GameNotification"));
  openHeroicZone();

  logOut();
  logInAsNewcomer();

  EXPECT_THAT(news(), IsEmpty());
  // Works because the two accounts own different amounts of gold.
  EXPECT_NE(text("MenuGoldTile/valueTxt"), gold);
  EXPECT_TRUE(game.has("HomePage")) << "the map is still open";
}

// Logging in again means that the game logs out and in without asking the player.
TEST_F(MainScreen, LoggingInAgainReturnsToHomePage) {
  game.login("veteran");
  const std::string name = player().name();
  const Weak<MenuScreen> previous = &menu();

  menu().doRelog();
  // The old main screen has to be gone first. Otherwise, the next line could find the old home
  // page and end the wait at once.
  game.untilGone("MenuScreen");
  game.until("HomePage");

  // The new main screen has the same name as the old one, so only the weak reference shows that it
  // was really replaced.
  EXPECT_FALSE(previous);
  EXPECT_EQ(player().name(), name);
}

bool backgroundIsBlack(Driver& game) {
  constexpr int x = 250, y = 70;  // a place that no window covers
  constexpr unsigned withoutOpacity = 0xFFFFFF, black = 0;
  // The mask removes the highest eight bits, because an opaque black pixel isn't 0 as a whole:
  // 0xFF000000 becomes 0, while 0xFF102030 becomes 0x102030.
  return (game.screenshot()->at(x, y) & withoutOpacity) == black;
}

// A black background would mean that nothing is drawn there.
TEST_F(MainScreen, BackgroundIsNeverBlackWhileLoggingInAgain) {
  constexpr double fiveSeconds = 5000;
  game.login("veteran");
  // Slow answers stretch the gap between the two main screens, in which the background could be
  // missing.
  tellServer("lag 1000");

  menu().doRelog();
  game.untilGone("MenuScreen");

  // waitFor() returns true as soon as the condition holds, so false means that no black background
  // was seen in the whole time.
  EXPECT_FALSE(game.waitFor(fiveSeconds, [this] { return backgroundIsBlack(game); }));
}

// Returns what is visible, from back to front.
std::vector<std::string> layers() {
  const Sprite& session = Droskans::PROJECT()->container();
  std::vector<std::string> names;
  // The child with index 0 is the one farthest back. Objects of other types are left out of the
  // result.
  for (int i = 0; i < session.count(); ++i) {
    const DisplayObject* object = session.at(i);
    if (dynamic_cast<const MenuScreen*>(object))
      names.push_back("main screen");
    else if (dynamic_cast<const Page*>(object))
      names.push_back("page");
    else if (dynamic_cast<const Bitmap*>(object))
      names.push_back("picture");
  }
  return names;
}

// It takes long to draw the main screen, so a picture replaces it behind a page with a frame.
TEST_F(Pages, PictureReplacesMainScreenBehindWindowedPage) {
  // Replaces the page without a frame that the constructor of Pages has registered for the same
  // id.
  putInFrame(Page::PAGE_EVENTS);
  game.login("veteran");

  menu().setPage(Page::PAGE_EVENTS);
  EXPECT_THAT(layers(), ElementsAre("picture", "page"));

  menu().setPage(Page::PAGE_HOME);
  // Leaving the page has to remove the picture and bring back the real main screen, or the player
  // would see a frozen image.
  EXPECT_THAT(layers(), ElementsAre("main screen"));
}

// A row with two buttons.
class PageButtons : public Pages {
 protected:
  PageButtons() {
    game.login("veteran");
    row = &menu().pageButtons();
    story = &row->createPageButton(Page::PAGE_QUEST);
    shop = &row->createPageButton(Page::PAGE_SHOP);
    // Both buttons have to exist before the row arranges them.
    row->repositionPageButtons();
    game.wait(500);
  }

  // A button that is only partly visible still counts as being on the screen. The rectangle has
  // the usual size of the screen, so a test that changes the size can't use this method.
  bool isOnScreen(const PageButton& button) {
    const Rect screen{0, 0, 800, 480};
    return button.bounds(nullptr).intersects(screen);
  }

  PageButtonRow* row;
  // These pointers don't own the buttons. After the row has removed its buttons, they must not be
  // used.
  PageButton *story, *shop;
};

TEST_F(PageButtons, ShowEmblemsAndGlowForFreeBag) {
  // The numbers follow the order of creation, so #2 is the button of the shop.
  EXPECT_TRUE(game.has("PageButton#2/purse"));
  EXPECT_TRUE(hasGlow(*shop));
  EXPECT_FALSE(hasGlow(*story));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(PageButtons, SlideOffTheScreenAndBack) {
  const double usualPlace = shop->x();

  row->animateLeaveHome();
  game.wait(1500);
  EXPECT_FALSE(isOnScreen(*story));
  EXPECT_FALSE(isOnScreen(*shop));

  row->animateEnterHome();
  game.wait(1500);
  EXPECT_TRUE(isOnScreen(*story));
  // Compared exactly, because a small error would add up each time the player leaves the home page
  // and returns.
  EXPECT_EQ(shop->x(), usualPlace);
}

TEST_F(PageButtons, OpenDoorBetweenThemWhileTheySlide) {
  row->animateLeaveHome();

  // Both checks are needed in this order: a door that never appeared would pass the second one
  // alone.
  game.expect("OpeningDoor");
  game.gone("OpeningDoor");
}

TEST_F(PageButtons, OpenPagesUnlessDisabled) {
  // Both clicks go to the same point, so the state of the button is the only difference between
  // them.
  const Point storyButton = game.aim("PageButton#1/hitbox");

  story->disable();
  game.click(storyButton);
  // The message has to be closed before the next click, so that it doesn't lie between the pointer
  // and the button.
  dismiss("This page isn't open yet.");
  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);

  story->enable();
  game.click(storyButton);
  EXPECT_EQ(menu().pageID(), Page::PAGE_QUEST);
}

TEST_F(PageButtons, AreRemovedByRespawn) {
  // Despite its name, this call leaves the row empty. New buttons have to be created afterwards
  // with createPageButton().
  row->respawnPageButtons();

  EXPECT_FALSE(row->getPageButton(Page::PAGE_QUEST));
  EXPECT_FALSE(game.has("PageButton"));
}

TEST_F(MainScreen, IsHiddenWhileBackdropOfSeasonLoads) {
  game.login("veteran");
  // Casting to a reference throws if another page is open, so the test fails clearly instead of
  // using a null pointer.
  auto& home = dynamic_cast<HomePage&>(*menu().currentPage());

  home.updateBackgroundForSeasons();
  // Checked before the game runs on, because the main screen becomes visible again once the
  // picture has loaded.
  EXPECT_EQ(menu().alpha(), 0);

  game.wait(500);  // more than enough to load the picture
  EXPECT_EQ(menu().alpha(), 1);
}

// Shows a tile that contains nothing but the figure of a pet.
HomePetTile& addPetTile() {
  // The tile belongs to the main screen, so the reference is valid only as long as that screen
  // exists. The player must be logged in and have at least one pet.
  HomePetTile& tile = MenuScreen::current()->add(make<HomePetTile>(player().pets().front()));
  tile.setPosition(500, 300);
  return tile;
}

TEST_F(MainScreen, PetTileShowsNameOnRequest) {
  game.login("veteran");
  HomePetTile& tile = addPetTile();
  // The tile starts without a name, so the text below can only come from updateName().
  EXPECT_EQ(text("HomePetTile/nameTxt"), "");

  tile.updateName();

  EXPECT_EQ(text("HomePetTile/nameTxt"), player().pets().front()->name());
  game.check();  // fails if the name is cut off
}

TEST_F(MainScreen, PetTileReplacesItsStars) {
  game.login("veteran");
  HomePetTile& tile = addPetTile();

  tile.createStars();
  EXPECT_TRUE(game.has("HomePetTile/RarityStars"));

  // The second call has to remove the stars of the first. If both rows existed, the older or newer
  // one would be found as #2.
  tile.createStars();
  EXPECT_FALSE(game.has("HomePetTile/RarityStars#2"));
}

}  // namespace
