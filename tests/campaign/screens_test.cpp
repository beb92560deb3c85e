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
#include "tests/menu/MainScreen.h"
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

class WorldMap : public MainScreen {
 protected:
  // Opens the map, which shows the first zone.
  void openMap() {
    setValue("veteran", CHARACTER_ZONE_ID, 1);
    play({"login veteran", "click storyBtn", "until zone1"});
  }
  // Returns the bounds of the map's picture on the screen.
  Rect world() {
    const DisplayObject& picture = game.find("ZonePage/DisplayAsset");
    return picture.bounds(picture.stage());
  }
};

TEST_F(WorldMap, FillsEveryScreen) {
  openMap();
  game.drag(Point{700, 90}, Point{100, 90});
  game.wait(2000);
  ASSERT_NEAR(world().right(), 800, 1) << "the map hasn't reached its end";

  // The map can still be dragged after a resize.
  game.setSize(1680, 720);
  game.drag(Point{1480, 90}, Point{1660, 90});
  EXPECT_GT(world().right(), 1680 + 100);

  for (const Point size : {Point{1024, 768}, {1680, 720}, {2400, 600}, {800, 480}}) {
    game.setSize(size.x, size.y);
    const Rect screen{0, 0, size.x, size.y};
    EXPECT_EQ(world().grown(1).intersection(screen), screen) << size.x;
  }
}

TEST_F(WorldMap, SwipeDoesNotOpenZone) {
  openMap();
  const Point zone = game.aim("zone2/hitbox");

  game.drag(zone, {zone.x - 400, zone.y});

  game.wait(2000);
  EXPECT_FALSE(menu().zoneWindow());
}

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

  const pugi::xml_node world_ = game.server().data.root("ZoneBook.xml").child("world");
  const double pictureWidth = world_.attribute("width").as_double();
  const double pictureHeight = world_.attribute("height").as_double();
};

TEST_F(SparseWorldMap, HasSizeOfItsPicture) {
  constexpr double screenHeight = 480;

  openMap();

  EXPECT_NEAR(world().height, screenHeight, 1);
  EXPECT_NEAR(world().width, screenHeight * pictureWidth / pictureHeight, 1);
}

TEST_F(SparseWorldMap, ExplainsWhyZoneIsLocked) {
  openMap();

  game.click("zone2/hitbox");
  dismiss("Coming Soon!");

  game.click("zone6/hitbox");
  dismiss("Complete " + ZoneBook::lookup(4)->name() + " to unlock");
}

TEST_F(WorldMap, LoadsMissingPictureOnNextVisit) {
  const auto setPicture = [this](const std::string& data) {
    AssetLoader::clearCache();
    game.server().content().put("/zembo_assets/images/zones/world.jpg", data);
  };
  setPicture("not a picture");
  openMap();
  EXPECT_TRUE(world().empty());

  const auto png = make<Pixels>(244, 80)->encodePng();
  setPicture({png.begin(), png.end()});
  play({"click backBtn", "click storyBtn", "until zone1"});
  EXPECT_GT(world().width, 800);

  AssetLoader::clearCache();  // other tests need the original picture
}

TEST_F(WorldMap, ZoneIsClickableAsSoonAsVisible) {
  play({"login veteran", "click storyBtn"});

  game.click(game.find("zone1/hitbox").bounds(nullptr).center());

  game.expect("RevampedZoneWindow");
}

// The window of the first zone.
class ZoneWindow : public WorldMap {
 protected:
  ZoneWindow() {
    openMap();
    game.click("zone1/hitbox");
    game.wait(600);
  }

  static void openFirstZone() { RevampedZoneWindow::open(ZoneBook::lookup(1)); }
  static ZoneDifficultyPanel& nodes() { return RevampedZoneWindow::current()->currentPanel(); }
};

TEST_F(ZoneWindow, IsReplacedOnlyForAnotherDifficulty) {
  const Weak<RevampedZoneWindow> first = RevampedZoneWindow::current();

  openFirstZone();
  EXPECT_EQ(RevampedZoneWindow::current(), first.get());

  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_HARD);
  EXPECT_EQ(RevampedZoneWindow::current(), first.get());

  openFirstZone();
  EXPECT_FALSE(first);
  game.expect("RevampedZoneWindow", "HARD MODE");
}

TEST_F(ZoneWindow, BlocksCoveredButtonsWithoutGreyingThem) {
  const DisplayObject& heroicButton = game.find("heroicBtn");

  game.click(heroicButton.toGlobal({}));  // covered by the window's frame

  EXPECT_EQ(menu().zoneDifficultySelect().selected(), ZoneDifficultyRef::TYPE_STORY);
  EXPECT_EQ(heroicButton.color(), ColorTransform());
}

TEST_F(PlayTest, DifficultySelectRejectsUnknownDifficulty) {
  const auto buttons = make<DifficultySelect>();

  EXPECT_THROW(buttons->setSelect(3), std::invalid_argument);

  EXPECT_EQ(buttons->selected(), ZoneDifficultyRef::TYPE_STORY);
}

TEST_F(ZoneWindow, ScrollsToNode) {
  RevampedZoneWindow::scrollToNode(3);

  game.expect("node3");
  game.gone("node2");
}

TEST_F(ZoneWindow, CanBeOpenedAgainWhileItCloses) {
  game.click("RevampedZoneWindow/closeBtn");

  openFirstZone();

  game.wait(1000);
  EXPECT_TRUE(game.has("RevampedZoneWindow"));
  EXPECT_FALSE(game.has("RevampedZoneWindow#2"));
}

// Opens a zone that the player can reset in eight seconds.
class ZoneReset : public WorldMap {
 protected:
  ZoneReset() {
    openMap();
    heroic = player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC);
    heroic->setResetStamp(Util::dateToNumber() + 8000);
    play({"click heroicBtn", "click zone1/hitbox"});
  }

  Ref<ZoneData> heroic;
};

TEST_F(ZoneReset, HasToWaitForTimer) {
  game.expectGreyed("resetBtn");
  EXPECT_THAT(text("zone1/timerTxt"), testing::StartsWith("0:0"));

  game.wait(9000);
  EXPECT_EQ(text("zone1/timerTxt"), "RESET READY");
  game.click("resetBtn");
  game.expect("yesBtn");
}

TEST_F(ZoneReset, ChangesNothingIfRejected) {
  game.wait(9000);
  refuseNext(game.server(), CharacterDALC::RESET_ZONE, ErrorCode::LOGIN_ERROR);

  play({"click resetBtn", "click yesBtn", "wait 700", "click RevampedDialogWindow/closeBtn"});

  EXPECT_EQ(heroic->getNodeCompleteCount(1), 1);
}

TEST_F(ZoneReset, LocksNodesButKeepsStars) {
  game.wait(9000);

  play({"click resetBtn", "click yesBtn", "gone resetBtn"});

  const ZoneDifficultyPanel& nodes = RevampedZoneWindow::current()->currentPanel();
  EXPECT_EQ(nodes.getLastNode(), nodes.getZoneNodeTileByID(0));
  EXPECT_TRUE(nodes.getZoneNodeTileByID(1)->greyscaled());
  game.expect("node1/star_left");

  game.gone("zone1/timerTxt");
  constexpr double eightHours = 8 * 3600'000;
  EXPECT_NEAR(heroic->resetStamp(), Util::dateToNumber() + eightHours, 10'000);
}

TEST_F(WorldMap, NewZoneOpensOnlyIfSelectedDifficultyIsUnlocked) {
  // The player hasn't finished the story of the second zone.
  const std::string secondZone = std::string(CHARACTER_ZONES) + "/3/";
  setValue("veteran", secondZone + std::string(ZONE_COMPLETES), 0);
  setValue("veteran", secondZone + std::string(ZONE_NODE_COMPLETES), Json::array({0}));
  openMap();
  const auto completeFirstZone = [] {
    const Record<ZoneRef> next = ZoneBook::lookup(2);
    Droskans::PROJECT()->dispatch(BattleEvent(BattleEvent::BATTLE_ZONE_COMPLETE, {.zone = next}));
  };

  completeFirstZone();
  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_HARD);
  game.wait(4500);
  EXPECT_FALSE(game.has("RevampedZoneWindow"));

  completeFirstZone();
  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_STORY);
  game.wait(4500);
  EXPECT_TRUE(game.has("RevampedZoneWindow"));
}

// Wins the boss battle of the first zone, which unlocks the second one.
class BeatenBoss : public WorldMap {
 protected:
  BeatenBoss() {
    const Json nineVictories = {0, 1, 1, 1, 1, 1, 1, 1, 1, 1},
               threeStars = {0, 3, 3, 3, 3, 3, 3, 3, 3, 3};
    const Json firstZone = {{ZONE_ID, 1},          {ZONE_DIFFICULTY, ZoneDifficultyRef::TYPE_STORY},
                            {ZONE_COMPLETES, 0},   {ZONE_NODE_COMPLETES, nineVictories},
                            {ZONE_RESET_STAMP, 0}, {ZONE_STARS, threeStars}};
    tellServer("copy veteran newcomer rail1");   // skips the tutorial
    tellServer("set newcomer cha12/0/pet1 60");  // a strong pet
    setValue("newcomer", CHARACTER_ZONES, Json::array({firstZone}));

    play(
        {"login newcomer", "click storyBtn", "click zone1/hitbox", "server fight newcomer 1 0 10"});
    play({"repeat DialogPopup autoPlayBtn", "click autoPlayBtn", "until RevampedVictoryWindow"});
  }

  void readConversation() {
    while (game.has("DialogPopup")) play({"click DialogPopup", "wait 1000"});
  }
};

TEST_F(BeatenBoss, UnlocksZoneWhilePlayerWatches) {
  play({"wait 3000", "click nextBtn", "until DialogPopup", "wait 5000"});
  game.expect("zone2/lockedBanner");  // the zone waits until the conversation has ended

  readConversation();

  game.expect("zone2/lockedBanner");
  game.untilGone("zone2/lockedBanner");
  game.expect("RevampedZoneWindow", "Ember");
}

TEST_F(BeatenBoss, ConversationIgnoresClicksOnMap) {
  play({"wait 3000", "click nextBtn", "until DialogPopup", "wait 200"});
  const std::string firstSentence = text("DialogPopup/contentTxt");

  game.click(Point{240, 90});  // a place on the map, beside the dialog

  EXPECT_EQ(text("DialogPopup/contentTxt"), firstSentence);
}

TEST_F(BeatenBoss, KeepsZoneWindowThatPlayerHasOpened) {
  play({"repeat homeBtn DialogPopup"});
  readConversation();

  menu().setPage(Page::PAGE_QUEST);  // as a click on a task does
  RevampedZoneWindow::open(ZoneBook::lookup(1));

  game.untilGone("zone2/lockedBanner");
  game.wait(2000);
  game.expect("RevampedZoneWindow", "Verdant");
}

// Starts the battle of the first node.
class NodeBattle : public ZoneWindow {
 protected:
  ZoneNodeTile& node = *nodes().getZoneNodeTileByID(0);
};

TEST_F(NodeBattle, CostsEnergyOnceHoweverOftenItIsEntered) {
  // Enters again when the first answer arrives, before the battle starts. Doing so after every
  // answer would never end if each of these calls sent another request.
  GameDALC::once(GameDALCEvent::NODE_BATTLE, &node, [&] { node.enterBattle(); });

  node.enterBattle();
  node.enterBattle();

  game.until("BattleScreen");
  EXPECT_EQ(player().energy(), VariableBook::energyMax() - node.nodeRef()->energy());
}

TEST_F(NodeBattle, CanBeEnteredAgainAfterRejection) {
  refuseNext(game.server(), GameDALC::NODE_BATTLE, ErrorCode::LOGIN_ERROR);
  node.enterBattle();
  game.click("RevampedDialogWindow/closeBtn");

  node.enterBattle();

  game.until("BattleScreen");
}

TEST_F(NodeBattle, StartsEvenIfItsAnswerArrivesLater) {
  tellServer("silence on");
  node.enterBattle();

  tellServer("fight veteran 1 0 1");
  push(GameDALC::NODE_BATTLE);

  game.until("BattleScreen");
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(WorldMap, NothingOpensOverStartingBattle) {
  game.login("veteran");
  const Point roster = game.aim("Heroes");
  tellServer("fight veteran 1 0 3");
  game.wait(70);
  ASSERT_TRUE(menu().battleScreen());

  game.click(roster);

  game.until("BattleScreen");
  EXPECT_FALSE(game.has("DroskansPopup"));
}

// The zone window isn't open after the last battle of a zone, or when the player goes home.
TEST_F(WorldMap, LevelCapFollowsStarsWithoutZoneWindow) {
  game.login("veteran");
  const auto reachedLevel = player().starLevelData();
  player().setStarLevelData(StarLevelBook::lookupByStars(0));

  play({"server fight veteran 1 0 3", "click autoPlayBtn", "until RevampedVictoryWindow"});
  play({"click homeBtn", "until gone BattleScreen", "wait 1000"});

  EXPECT_EQ(player().starLevelData(), reachedLevel);
}

TEST_F(WorldMap, FirstBattleSkipsTeamSelection) {
  tellServer("set newcomer rail1/0/tut2/5 true");  // the first battle of the tutorial
  game.login("newcomer");                          // closes the tutorial's guide

  game.click("node1/battleBtn");

  EXPECT_FALSE(game.has("RevampedPreBattleSelectWindow"));
  game.until("BattleScreen");
}

// Shows conversations, and records the events that they dispatch.
class Conversation : public MainScreen {
 protected:
  void show(const std::string& frames) {
    pugi::xml_document file;
    ASSERT_TRUE(file.load_string(("<dialog><frames>" + frames + "</frames></dialog>").c_str()));
    const auto popup = DialogPopup::play(std::make_shared<DialogRef>(file.document_element()));
    EXPECT_TRUE(popup->dialogRef()->shown());
    popup->on(event::clear, listener_, [this] { events.push_back("clear"); });
    popup->on(event::close, listener_, [this] { events.push_back("close"); });
  }
  void clickAnywhere() { game.click(Point{20, 20}); }

  std::vector<std::string> events;

 private:
  const Ref<Sprite> listener_ = make<Sprite>();
};

TEST_F(Conversation, ContinuesWithEachClickAndEndsOnce) {
  loginOnPhone();
  show("<frame>One</frame><frame>Two</frame>");
  game.wait(1000);  // until the dialog has slid in
  EXPECT_EQ(text("center/contentTxt"), "One");

  clickAnywhere();
  EXPECT_EQ(text("center/contentTxt"), "Two");
  EXPECT_THAT(events, IsEmpty());

  clickAnywhere();
  pressBackKey();  // while the dialog fades out
  EXPECT_THAT(events, ElementsAre("clear"));

  game.wait(600);
  EXPECT_THAT(events, ElementsAre("clear", "close"));
}

TEST_F(Conversation, ShowsSpeakersWhoLookAtEachOther) {
  game.login("veteran");
  AssetLoader::clearCache();
  // `portrait` means that the player is speaking.
  show(
      R"(<frame position="left" portrait="true" name="Maple" image="guide.png">%character_name%, %character_name%!</frame>
          <frame position="right" name="Bramblord" image="bramblord.png">Go away!</frame>)");
  game.wait(1000);
  EXPECT_EQ(text("left/contentTxt"), "Rowan, Rowan!");
  EXPECT_EQ(text("left/nameTxt"), "Rowan");
  EXPECT_TRUE(AssetLoader::urlIsCached("zembo_assets/images/dialog/bramblord.png"));  // preloaded

  clickAnywhere();
  game.wait(600);
  EXPECT_LT(game.find("right/holder/DisplayAsset").scaleX(), 0);  // mirrored
}

TEST_F(Conversation, EndsOnBackKeyOrWhenEmpty) {
  loginOnPhone();

  show("<frame>One</frame><frame>Two</frame>");
  pressBackKey();
  game.wait(600);
  EXPECT_THAT(events, ElementsAre("clear", "close"));

  events.clear();
  show("");
  game.wait(700);
  EXPECT_THAT(events, ElementsAre("clear", "close"));
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Conversation, CompletesFirstTutorialStep) {
  game.login("newcomer");
  show("<frame>One</frame>");

  clickAnywhere();

  game.wait(600);
  const TutorialRail& rail = *player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
  EXPECT_TRUE(rail.getStepByStepID(TutorialRail::STORY_PANEL_STEP_ID)->isCompleted);
}

}  // namespace
