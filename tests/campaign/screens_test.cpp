// Tests the map of the campaign, the window of a zone, the start of battles, and conversations.

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "tests/BareStage.h"
#include "tests/SharedGame.h"
#include "tests/menu/MainScreen.h"
#include "tools/Sight.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/zone/RevampedZoneWindow.h"
#include "ui/zone/ZoneDifficultyPanel.h"
#include "ui/zone/ZoneNodeTile.h"
#include "utility/Dates.h"

namespace {

using namespace EsConstants;
using localserver::Json;
using testing::ElementsAre;
using testing::IsEmpty;

MenuScreen& menu() { return *MenuScreen::current(); }

// Returns the bounds of the map's picture on the screen.
Rect worldIn(const Driver& game) {
  const DisplayObject& picture = game.find("ZonePage/DisplayAsset");
  return picture.bounds(picture.stage());
}

// The map and the window of its first zone. The veteran logs in once for all of these tests, which
// must not change the player's record.
class CampaignMap : public SharedGame {
 protected:
  CampaignMap() {
    menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_STORY);
    menu().setPage(Page::PAGE_QUEST);
    game.until("ZonePage/DisplayAsset");
  }
  ~CampaignMap() override {
    menu().clearZoneWindow();
    game.setSize(800, 480);
    game.wait(600);  // otherwise, the next click could count as the second of a double click
  }

  // These functions drag the map as far as it goes.
  void dragToStart() { drag({100, 90}, {700, 90}); }
  void dragToEnd() { drag({700, 90}, {100, 90}); }
  void drag(Point from, Point to) {
    game.drag(from, to);
    game.wait(2000);  // the map glides on
  }

  void openFirstZone() {
    RevampedZoneWindow::open(ZoneBook::lookup(1));
    game.wait(600);
  }

  Driver& game = *SharedGame::game;
};

TEST_F(CampaignMap, FillsEveryScreen) {
  constexpr double screenWidth = 800;
  dragToEnd();
  ASSERT_NEAR(worldIn(game).right(), screenWidth, 1) << "the map hasn't reached its end";

  for (const Point size : {Point{1024, 768}, {1680, 720}, {2400, 600}, {800, 480}}) {
    game.setSize(size.x, size.y);
    const Rect world = worldIn(game).grown(1);  // allows rounding errors
    EXPECT_TRUE(world.contains({0, 0})) << "on a screen of width " << size.x;
    EXPECT_TRUE(world.contains(size)) << "on a screen of width " << size.x;
  }
}

TEST_F(CampaignMap, CanBeDraggedAfterResize) {
  dragToEnd();
  game.setSize(1680, 720);
  const double before = worldIn(game).x;

  dragToStart();

  EXPECT_GT(worldIn(game).x, before);
}

TEST_F(CampaignMap, SwipeDoesNotOpenZone) {
  dragToStart();
  const Point zone = game.aim("zone2/hitbox");

  drag(zone, {zone.x - 400, zone.y});

  EXPECT_FALSE(menu().zoneWindow());
}

TEST_F(CampaignMap, KeepsZoneWindowThatIsOpenedAgain) {
  openFirstZone();
  const Weak<RevampedZoneWindow> first = RevampedZoneWindow::current();

  openFirstZone();

  EXPECT_EQ(RevampedZoneWindow::current(), first.get());
}

TEST_F(CampaignMap, ReplacesZoneWindowIfDifficultyHasChanged) {
  openFirstZone();
  const Weak<RevampedZoneWindow> storyWindow = RevampedZoneWindow::current();

  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_HARD);
  openFirstZone();

  EXPECT_FALSE(storyWindow);
  game.expect("RevampedZoneWindow", "HARD MODE");
}

// The frame of the window covers the buttons for the difficulties.
TEST_F(CampaignMap, ZoneWindowBlocksCoveredButtonsWithoutGreyingThem) {
  openFirstZone();
  const DisplayObject& heroicButton = game.find("heroicBtn");

  EXPECT_FALSE(Sight::reach(heroicButton)) << "it can be clicked";

  const ColorTransform unchanged;
  EXPECT_EQ(heroicButton.color(), unchanged);
}

TEST_F(CampaignMap, ZoneWindowScrollsToNode) {
  openFirstZone();

  RevampedZoneWindow::scrollToNode(3);

  game.expect("node3");
  game.gone("node2");
}

TEST_F(CampaignMap, ZoneWindowCanBeOpenedAgainWhileItCloses) {
  openFirstZone();
  game.click("RevampedZoneWindow/closeBtn");

  openFirstZone();

  game.wait(1000);
  EXPECT_TRUE(game.has("RevampedZoneWindow"));
  EXPECT_FALSE(game.has("RevampedZoneWindow#2"));
}

TEST(DifficultySelection, RejectsUnknownDifficulty) {
  const BareStage stage;
  const auto buttons = make<DifficultySelect>();

  EXPECT_THROW(buttons->setSelect(3), std::invalid_argument);

  EXPECT_EQ(buttons->selected(), ZoneDifficultyRef::TYPE_STORY);
}

// The map after a log-in of its own.
class WorldMap : public MainScreen {
 protected:
  // Opens the map, which shows the first zone.
  void openMap() {
    setValue("veteran", CHARACTER_ZONE_ID, 1);
    game.login("veteran");
    game.click("storyBtn");
    game.until("zone1");
  }
};

// A map without a size of its own, on which some ids aren't in use.
class SparseWorldMap : public WorldMap {
 protected:
  SparseWorldMap() {
    game.server().data.put("ZoneBook.xml", R"(<x><world asset="world.jpg"/><zones>
      <zone id="1" xml="Zone1.xml" xPos="200" yPos="484" starter="true"/>
      <zone id="2" xml="Zone2.xml" xPos="500" yPos="446" requiredZones="1" locked="true"/>
      <zone id="4" xml="Zone3.xml" xPos="800" yPos="446" requiredZones="1"/>
      <zone id="6" xml="Zone2.xml" xPos="1100" yPos="446" requiredZones="1,4"/>
      </zones></x>)");
  }

  static constexpr double pictureWidth = 2440, pictureHeight = 800;  // of world.jpg
};

TEST_F(SparseWorldMap, HasSizeOfItsPicture) {
  constexpr double screenHeight = 480;

  openMap();

  EXPECT_NEAR(worldIn(game).height, screenHeight, 1);
  EXPECT_NEAR(worldIn(game).width, screenHeight * pictureWidth / pictureHeight, 1);
}

TEST_F(SparseWorldMap, ExplainsWhyZoneIsLocked) {
  openMap();

  game.click("zone2/hitbox");  // it never opens
  dismiss("Coming Soon!");

  // This zone requires zones 1 and 4, of which the player has completed only the first.
  game.click("zone6/hitbox");
  dismiss("Complete " + ZoneBook::lookup(4)->name() + " to unlock");
}

// Has a server of its own, because the test replaces a picture there.
class UnreadableWorldMap : public WorldMap {
 protected:
  ~UnreadableWorldMap() override { AssetLoader::clearCache(); }  // others need the original picture

  void setPicture(const std::string& data) {
    AssetLoader::clearCache();
    game.server().content().put("/zembo_assets/images/zones/world.jpg", data);
  }

  static std::string readablePicture() {
    const auto png = make<Pixels>(244, 80)->encodePng();
    return {png.begin(), png.end()};
  }
};

TEST_F(UnreadableWorldMap, IsLoadedAgainOnNextVisit) {
  setPicture("not a picture");
  openMap();
  EXPECT_TRUE(worldIn(game).empty());

  setPicture(readablePicture());
  game.click("backBtn");
  game.click("storyBtn");
  game.until("zone1");

  EXPECT_FALSE(worldIn(game).empty());
}

TEST_F(WorldMap, ZoneIsClickableAsSoonAsVisible) {
  game.login("veteran");
  game.click("storyBtn");

  game.click(game.find("zone1/hitbox").bounds(nullptr).center());

  game.expect("RevampedZoneWindow");
}

// Opens a zone that the player can reset in eight seconds.
class ZoneReset : public WorldMap {
 protected:
  ZoneReset() {
    openMap();
    heroic = player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC);
    heroic->setResetStamp(Util::dateToNumber() + 8000);
    game.click("heroicBtn");
    game.click("zone1/hitbox");
  }

  void waitUntilReady() { game.wait(9000); }

  void reset() {
    waitUntilReady();
    game.click("resetBtn");
    game.click("yesBtn");
    game.gone("resetBtn");
  }

  Ref<ZoneData> heroic;
};

TEST_F(ZoneReset, HasToWaitForTimer) {
  game.expectGreyed("resetBtn");
  EXPECT_THAT(text("zone1/timerTxt"), testing::StartsWith("0:0"));

  waitUntilReady();

  EXPECT_EQ(text("zone1/timerTxt"), "RESET READY");
  game.click("resetBtn");
  game.expect("yesBtn");
}

TEST_F(ZoneReset, ChangesNothingIfRejected) {
  constexpr int firstNode = 1;
  const int victories = heroic->getNodeCompleteCount(firstNode);
  ASSERT_GT(victories, 0);
  waitUntilReady();
  refuseNext(game.server(), CharacterDALC::RESET_ZONE, ErrorCode::LOGIN_ERROR);

  game.click("resetBtn");
  game.click("yesBtn");
  game.click("RevampedDialogWindow/closeBtn");

  EXPECT_EQ(heroic->getNodeCompleteCount(firstNode), victories);
}

TEST_F(ZoneReset, LocksNodesAgainButKeepsStars) {
  EXPECT_FALSE(game.has("lockedIcon"));

  reset();

  game.expect("node2/lockedIcon");
  game.expect("node1/star_left");
}

TEST_F(ZoneReset, IsPossibleAgainAfterEightHours) {
  constexpr double eightHours = 8 * 3600'000, tenSeconds = 10'000;

  reset();

  EXPECT_NEAR(heroic->resetStamp(), Util::dateToNumber() + eightHours, tenSeconds);
}

// A player who has unlocked only the story of the second zone.
class SecondZone : public WorldMap {
 protected:
  SecondZone() {
    for (Json& zone : game.account("veteran").state()[CHARACTER_ZONES])
      if (zone[ZONE_ID] == 2) zone.update({{ZONE_COMPLETES, 0}, {ZONE_NODE_COMPLETES, {0}}});
    openMap();
  }

  // Lets the map reveal the second zone, as after a victory over the boss of the first one.
  void reveal() {
    const Record<ZoneRef> secondZone = ZoneBook::lookup(2);
    Droskans::PROJECT()->dispatch(
        BattleEvent(BattleEvent::BATTLE_ZONE_COMPLETE, {.zone = secondZone}));
    game.wait(4500);
  }
};

TEST_F(SecondZone, OpensWhenItIsRevealed) {
  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_STORY);

  reveal();

  EXPECT_TRUE(game.has("RevampedZoneWindow"));
}

TEST_F(SecondZone, StaysClosedIfSelectedDifficultyIsLocked) {
  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_HARD);

  reveal();

  EXPECT_FALSE(game.has("RevampedZoneWindow"));
}

// Wins the boss battle of the first zone, which unlocks the second one. A conversation follows.
class BeatenBoss : public WorldMap {
 protected:
  BeatenBoss() {
    const Json nineVictories = {0, 1, 1, 1, 1, 1, 1, 1, 1, 1},
               threeStars = {0, 3, 3, 3, 3, 3, 3, 3, 3, 3};
    const Json firstZone = {{ZONE_ID, 1},          {ZONE_DIFFICULTY, ZoneDifficultyRef::TYPE_STORY},
                            {ZONE_COMPLETES, 0},   {ZONE_NODE_COMPLETES, nineVictories},
                            {ZONE_RESET_STAMP, 0}, {ZONE_STARS, threeStars}};
    skipTutorial("newcomer");
    tellServer("set newcomer cha12/0/pet1 60");  // a strong pet
    setValue("newcomer", CHARACTER_ZONES, Json::array({firstZone}));

    game.login("newcomer");
    game.click("storyBtn");
    game.click("zone1/hitbox");
    winAgainstBoss();
    game.click("nextBtn");
    game.until("DialogPopup");
  }

  void winAgainstBoss() {
    tellServer("fight newcomer 1 0 10");  // isle, difficulty, node
    game.clickUntil("DialogPopup", "autoPlayBtn");
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    game.wait(3000);  // until the window has counted the rewards
  }

  void readConversation() {
    while (game.has("DialogPopup")) {
      game.click("DialogPopup");
      game.wait(1000);
    }
  }

  static constexpr const char* LOCK_OF_NEW_ZONE = "zone2/lockedBanner";
};

// The player should see how the map reveals the zone.
TEST_F(BeatenBoss, UnlocksZoneAfterConversation) {
  game.wait(5000);
  EXPECT_TRUE(game.has(LOCK_OF_NEW_ZONE)) << "the conversation hid how the map revealed the zone";

  readConversation();

  game.untilGone(LOCK_OF_NEW_ZONE);
  game.expect("RevampedZoneWindow", "Ember");  // the name of the new zone
}

// The player may click the map just when the conversation appears.
TEST_F(BeatenBoss, ConversationIgnoresClicksOnMap) {
  game.wait(200);  // the conversation has just appeared
  const std::string firstSentence = text("DialogPopup/contentTxt");

  game.click(Point{240, 90});  // a place on the map, beside the dialog

  EXPECT_EQ(text("DialogPopup/contentTxt"), firstSentence);
}

// Normally, the map opens the window of the new zone after revealing it.
TEST_F(BeatenBoss, KeepsZoneWindowThatPlayerHasOpened) {
  readConversation();

  RevampedZoneWindow::open(ZoneBook::lookup(1));

  game.untilGone(LOCK_OF_NEW_ZONE);
  game.wait(2000);
  game.expect("RevampedZoneWindow", "Verdant");  // the name of the first zone
}

// The first node of the first zone.
class NodeBattle : public WorldMap {
 protected:
  NodeBattle() {
    openMap();
    game.click("zone1/hitbox");
    game.wait(600);
  }

  ZoneNodeTile& node() { return *RevampedZoneWindow::current()->currentPanel().tiles().front(); }
};

TEST_F(NodeBattle, CostsEnergyOnlyOnceAfterDoubleClick) {
  const int before = player().energy();
  const int cost = node().nodeRef()->energy();

  node().enterBattle();
  node().enterBattle();

  game.until("BattleScreen");
  EXPECT_EQ(player().energy(), before - cost);
}

// The server sends two messages: the answer to the request, and one that starts the battle.
TEST_F(NodeBattle, CannotBeEnteredAgainBetweenBothMessages) {
  tellServer("silence on");
  node().enterBattle();
  push(GameDALC::NODE_BATTLE);  // the answer
  tellServer("silence off");

  node().enterBattle();
  game.wait(2000);

  EXPECT_FALSE(game.has("BattleScreen")) << "the game has requested another battle";
}

TEST_F(NodeBattle, CanBeEnteredAgainAfterRejection) {
  refuseNext(game.server(), GameDALC::NODE_BATTLE, ErrorCode::LOGIN_ERROR);
  node().enterBattle();
  game.click("RevampedDialogWindow/closeBtn");

  node().enterBattle();

  game.until("BattleScreen");
}

TEST_F(NodeBattle, StartsEvenIfAnswerArrivesLater) {
  tellServer("silence on");
  node().enterBattle();

  startBattle();                // the server's second message
  push(GameDALC::NODE_BATTLE);  // the answer

  game.until("BattleScreen");
  EXPECT_FALSE(DialogManager::isLoading());
}

// Otherwise, a window could open over the battle.
TEST_F(WorldMap, ButtonsCannotBeClickedWhileBattleStarts) {
  game.login("veteran");
  const DisplayObject& rosterButton = game.find("Heroes");
  EXPECT_TRUE(Sight::reach(rosterButton));

  startBattle();
  game.wait(50);  // the battle has arrived, but isn't visible yet

  EXPECT_TRUE(game.has("Heroes"));
  EXPECT_FALSE(Sight::reach(rosterButton));
}

// The more stars players have, the higher the levels that their pets can reach. The game must
// update this limit after each victory, even if the player then goes home.
TEST_F(WorldMap, VictoryUpdatesLevelLimit) {
  game.login("veteran");
  const auto limit = player().starLevelData();
  player().setStarLevelData(StarLevelBook::lookupByStars(0));  // outdated

  startBattle();
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.click("homeBtn");
  game.untilGone("BattleScreen");
  game.wait(1000);

  EXPECT_EQ(player().starLevelData(), limit);
}

// A new player who has only completed one step of the tutorial, the first battle.
class FirstVictory : public WorldMap {
 protected:
  FirstVictory() {
    Json& tutorial = game.account("newcomer").state()[TUTORIAL_ALL_RAILS][0];
    const int firstBattle = TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_1_STEP_ID;
    tutorial[TUTORIAL_STEPS_COMPLETED][firstBattle] = true;
    game.login("newcomer");
  }
};

// After the tutorial, players choose their team before each battle.
TEST_F(FirstVictory, NextBattleStartsWithoutTeamSelection) {
  game.click("node1/battleBtn");

  game.until("BattleScreen");
  EXPECT_FALSE(game.has("RevampedPreBattleSelectWindow"));
}

// Shows conversations, and records the events that they dispatch. The veteran logs in once for all
// of these tests, on a phone, which has a back key.
class Conversation : public SharedGame {
 protected:
  static void SetUpTestSuite() {
    SharedGame::game = std::make_unique<Driver>();
    SharedGame::game->restart({{"platform", "1"}});
    SharedGame::game->login("veteran");
  }

  void show(const std::string& frames) {
    pugi::xml_document file;
    ASSERT_TRUE(file.load_string(("<dialog><frames>" + frames + "</frames></dialog>").c_str()));
    const auto popup = DialogPopup::play(std::make_shared<DialogRef>(file.document_element()));
    EXPECT_TRUE(popup->dialogRef()->shown());
    popup->on(event::clear, listener_, [this] { events.push_back("clear"); });
    popup->on(event::close, listener_, [this] { events.push_back("close"); });
    game.wait(1000);  // until the dialog has slid in
  }
  // Waits until the dialog has faded out. It announces its end first, and then that it has closed.
  void expectToEndOnce() {
    game.wait(600);
    EXPECT_THAT(events, ElementsAre("clear", "close"));
  }
  void clickAnywhere() { game.click(Point{20, 20}); }
  void pressBackKey() { game.key("F1"); }

  std::string text(const std::string& path) {
    return dynamic_cast<TextField&>(game.find(path)).text();
  }

  Driver& game = *SharedGame::game;
  std::vector<std::string> events;

 private:
  const Ref<Sprite> listener_ = make<Sprite>();
};

TEST_F(Conversation, ContinuesWithEachClick) {
  show("<frame>One</frame><frame>Two</frame>");
  EXPECT_EQ(text("center/contentTxt"), "One");

  clickAnywhere();
  EXPECT_EQ(text("center/contentTxt"), "Two");

  clickAnywhere();
  expectToEndOnce();
}

TEST_F(Conversation, EndsOnlyOnce) {
  show("<frame>The end</frame>");

  clickAnywhere();
  pressBackKey();  // while the dialog fades out

  expectToEndOnce();
}

TEST_F(Conversation, ShowsPlayerAsSpeaker) {
  // `portrait` means that the player is speaking.
  show(R"(<frame position="left" portrait="true" name="Maple">I'm %character_name%!</frame>)");

  EXPECT_EQ(text("left/contentTxt"), "I'm Rowan!");
  EXPECT_EQ(text("left/nameTxt"), "Rowan");
}

// The pictures of all speakers look to the right.
TEST_F(Conversation, MirrorsSpeakerOnTheRight) {
  show(R"(<frame position="right" image="bramblord.png">Go away!</frame>)");

  EXPECT_LT(game.find("right/holder/DisplayAsset").scaleX(), 0);
}

TEST_F(Conversation, LoadsPicturesOfLaterSpeakersInAdvance) {
  AssetLoader::clearCache();

  show(R"(<frame position="left" image="guide.png">Hello!</frame>
          <frame position="right" image="bramblord.png">Go away!</frame>)");

  EXPECT_TRUE(AssetLoader::urlIsCached("zembo_assets/images/dialog/bramblord.png"));
}

TEST_F(Conversation, EndsOnBackKey) {
  show("<frame>One</frame><frame>Two</frame>");

  pressBackKey();

  expectToEndOnce();
}

TEST_F(Conversation, EndsAtOnceWithoutFrames) {
  show("");

  expectToEndOnce();
  EXPECT_FALSE(DialogManager::hasPopup());
}

// The tutorial begins with a conversation that tells the story.
TEST_F(FirstVictory, EndOfConversationCompletesStoryStep) {
  const TutorialRail& tutorial = *player().railManager()->getActiveRail();
  const TutorialStep& story = *tutorial.getStepByStepID(TutorialRail::STORY_PANEL_STEP_ID);
  ASSERT_FALSE(story.isCompleted);

  const auto conversation = DialogPopup::play(DialogBook::lookup("tutorial_step_1_6_prebattle"));
  game.wait(1000);  // until it has appeared
  conversation->doBack();
  game.wait(600);

  EXPECT_TRUE(story.isCompleted);
}

}  // namespace
