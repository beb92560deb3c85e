#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/tutorial/TutorialRailManager.h"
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

using testing::ElementsAre;

class WorldMap : public MainScreen {
 protected:
  void openMap() {
    tellServer("set veteran cha14 1");
    game.login("veteran");
    game.click("storyBtn");
    game.until("zone1");
  }
  Rect world() {
    const DisplayObject& picture = game.find("ZonePage/DisplayAsset");
    return picture.bounds(picture.stage());
  }
  // Wins the first boss battle, and leaves the victory window open.
  void beatFirstBoss() {
    tellServer("copy veteran newcomer rail1");
    tellServer("set newcomer cha12/0/pet1 60");
    tellServer(
        "set newcomer cha13 [{\"zon0\":1,\"zon1\":0,\"zon3\":[0,1,1,1,1,1,1,1,1,1],"
        "\"zon4\":0,\"zon6\":0,\"zon7\":[0,3,3,3,3,3,3,3,3,3]}]");
    game.login("newcomer");
    play({"click storyBtn", "click zone1/hitbox"});
    tellServer("fight newcomer 1 0 10");
    play({"repeat DialogPopup autoPlayBtn", "click autoPlayBtn", "until RevampedVictoryWindow"});
  }
  ZoneDifficultyPanel& nodes() { return RevampedZoneWindow::current()->currentPanel(); }
};

TEST_F(WorldMap, FillsEveryScreenAndSwipesDoNotOpenZones) {
  openMap();
  const Point start = game.aim("zone2/hitbox");
  game.drag(start, {start.x - 400, start.y});
  game.wait(2000);
  EXPECT_FALSE(menu().zoneWindow());
  EXPECT_NEAR(world().right(), 800, 1);
  game.setSize(1680, 720);
  game.drag(Point{1480, 90}, Point{1660, 90});
  EXPECT_GT(world().right(), 1780);
  for (const Point size : {Point{1024, 768}, {1680, 720}, {2400, 600}, {800, 480}}) {
    game.setSize(size.x, size.y);
    const Rect screen{0, 0, size.x, size.y};
    EXPECT_EQ(world().grown(1).intersection(screen), screen) << size.x;
  }
}

TEST_F(WorldMap, UsesPictureSizeAndExplainsLockedZones) {
  const int width =
      game.server().data.root("ZoneBook.xml").child("world").attribute("width").as_int();
  game.server().data.put("ZoneBook.xml", R"(<x><world asset="world.jpg"/><zones>
    <zone id="1" xml="Zone1.xml" xPos="200" yPos="484" starter="true"/>
    <zone id="2" xml="Zone2.xml" xPos="500" yPos="446" requiredZones="1" locked="true"/>
    <zone id="4" xml="Zone3.xml" xPos="800" yPos="446" requiredZones="1"/>
    <zone id="6" xml="Zone2.xml" xPos="1100" yPos="446" requiredZones="1,4"/>
    </zones></x>)");
  openMap();
  EXPECT_NEAR(world().height, 480, 1);
  EXPECT_NEAR(world().width, 480 * width / 800, 1);
  game.click("zone2/hitbox");
  dismiss("Coming Soon!");
  game.click("zone6/hitbox");
  dismiss("Complete " + ZoneBook::lookup(4)->name() + " to unlock");
}

TEST_F(WorldMap, MissingPictureLoadsNextTime) {
  const auto put = [this](const std::string& picture) {
    AssetLoader::clearCache();
    game.server().content().put("/zembo_assets/images/zones/world.jpg", picture);
  };
  put("no picture");
  openMap();
  EXPECT_TRUE(world().empty());
  const auto picture = make<Pixels>(244, 80)->encodePng();
  put({picture.begin(), picture.end()});
  game.click("backBtn");
  game.click("storyBtn");
  game.until("zone1");
  EXPECT_GT(world().width, 800);
  AssetLoader::clearCache();  // drops the replaced picture
}

TEST_F(WorldMap, IsleIsClickableAsSoonAsVisible) {
  game.login("veteran");
  game.click("storyBtn");
  game.click(game.find("zone1/hitbox").bounds(nullptr).center());
  game.expect("RevampedZoneWindow");
}

TEST_F(WorldMap, ZoneCanBeResetAfterItsTimer) {
  openMap();
  const Ref<ZoneData> heroic = player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC);
  heroic->setResetStamp(Util::dateToNumber() + 8000);
  game.click("heroicBtn");
  game.click("zone1/hitbox");
  EXPECT_EQ(game.find("heroicBtn").color(), ColorTransform()) << "the button looks disabled";
  game.expectGreyed("resetBtn");
  EXPECT_THAT(text("zone1/timerTxt"), testing::StartsWith("0:0"));
  game.wait(9000);
  EXPECT_EQ(text("zone1/timerTxt"), "RESET READY");

  refuseNext(game.server(), CharacterDALC::RESET_ZONE, ErrorCode::LOGIN_ERROR);
  game.click("resetBtn");
  game.click("yesBtn");
  game.wait(700);
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_EQ(heroic->getNodeCompleteCount(1), 1);

  game.click("resetBtn");
  game.click("yesBtn");
  game.gone("resetBtn");
  EXPECT_EQ(nodes().getLastNode(), nodes().getZoneNodeTileByID(0));
  EXPECT_TRUE(nodes().getZoneNodeTileByID(1)->greyscaled());
  game.expect("node1/star_left");
  game.gone("zone1/timerTxt");
  EXPECT_NEAR(heroic->resetStamp(), Util::dateToNumber() + 8 * 3600'000, 10'000);
}

TEST_F(WorldMap, WindowFollowsZoneAndDifficulty) {
  openMap();
  game.click("zone1/hitbox");
  const Weak<RevampedZoneWindow> first = RevampedZoneWindow::current();
  RevampedZoneWindow::open(ZoneBook::lookup(1));
  EXPECT_EQ(menu().zoneWindow(), first.get());
  game.click(game.find("heroicBtn").toGlobal({}));  // covered by the window's frame
  EXPECT_EQ(menu().zoneDifficultySelect().selected(), ZoneDifficultyRef::TYPE_STORY);
  RevampedZoneWindow::scrollToNode(3);
  game.expect("node3");
  game.gone("node2");

  menu().zoneDifficultySelect().setSelect(ZoneDifficultyRef::TYPE_HARD);
  EXPECT_EQ(menu().zoneWindow(), first.get());
  RevampedZoneWindow::open(ZoneBook::lookup(1));
  game.expect("RevampedZoneWindow", "HARD MODE");
  game.click("RevampedZoneWindow/closeBtn");
  RevampedZoneWindow::open(ZoneBook::lookup(1));  // while the old window slides out
  game.wait(1000);
  EXPECT_TRUE(game.has("RevampedZoneWindow"));
  EXPECT_FALSE(game.has("RevampedZoneWindow#2"));
  EXPECT_THROW(menu().zoneDifficultySelect().setSelect(3), std::invalid_argument);
}

TEST_F(WorldMap, NewZoneDoesNotOpenOnLockedDifficulty) {
  tellServer("set veteran cha13/3/zon1 0");  // the second zone's story isn't finished
  tellServer("set veteran cha13/3/zon3 [0]");
  openMap();
  for (const auto& [difficulty, opens] :
       {std::pair(ZoneDifficultyRef::TYPE_HARD, false), {ZoneDifficultyRef::TYPE_STORY, true}}) {
    BattleEvent message(BattleEvent::BATTLE_ZONE_COMPLETE, {.zone = ZoneBook::lookup(2)});
    Droskans::PROJECT()->dispatch(message);
    menu().zoneDifficultySelect().setSelect(difficulty);
    game.wait(4500);
    EXPECT_EQ(game.has("RevampedZoneWindow"), opens) << difficulty;
  }
}

TEST_F(WorldMap, NewIsleUnlocksWhilePlayerWatches) {
  beatFirstBoss();
  play({"wait 3000", "click nextBtn", "until DialogPopup", "wait 200"});
  const std::string story = text("DialogPopup/contentTxt");
  game.click(Point{240, 90});  // a place on the map, beside the dialog
  EXPECT_EQ(text("DialogPopup/contentTxt"), story);
  play({"wait 5000", "expect zone2/lockedBanner"});
  while (game.has("DialogPopup")) play({"click DialogPopup", "wait 1000"});
  play({"expect zone2/lockedBanner", "until gone zone2/lockedBanner",
        "expect RevampedZoneWindow Ember"});
}

TEST_F(WorldMap, UnlockingIsleKeepsOpenZoneWindow) {
  beatFirstBoss();
  play({"repeat homeBtn DialogPopup"});
  while (game.has("DialogPopup")) play({"click DialogPopup", "wait 1000"});
  menu().setPage(Page::PAGE_QUEST);  // as a click on a task does
  RevampedZoneWindow::open(ZoneBook::lookup(1));
  play({"until gone zone2/lockedBanner", "wait 2000", "expect RevampedZoneWindow Verdant"});
}

TEST_F(WorldMap, BattleCostsEnergyOnce) {
  openMap();
  game.click("zone1/hitbox");
  ZoneNodeTile& node = *nodes().getZoneNodeTileByID(0);
  refuseNext(game.server(), GameDALC::NODE_BATTLE, ErrorCode::LOGIN_ERROR);
  node.enterBattle();
  game.click("RevampedDialogWindow/closeBtn");

  // Entering again before the battle starts must not cost more energy.
  GameDALC::on(GameDALCEvent::NODE_BATTLE, &node, [&] { node.enterBattle(); });
  node.enterBattle();
  node.enterBattle();
  game.until("BattleScreen");
  EXPECT_EQ(player().energy(), 60 - node.nodeRef()->energy());
}

TEST_F(WorldMap, BattlePushedBeforeAnswerStartsAtOnce) {
  openMap();
  game.click("zone1/hitbox");
  tellServer("silence on");
  nodes().getZoneNodeTileByID(0)->enterBattle();
  tellServer("fight veteran 1 0 1");
  tellServer("push 1 1");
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
  const auto reached = player().starLevelData();
  player().setStarLevelData(StarLevelBook::lookupByStars(0));
  tellServer("fight veteran 1 0 3");
  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.click("homeBtn");
  game.untilGone("BattleScreen");
  game.wait(1000);
  EXPECT_EQ(player().starLevelData(), reached);
}

TEST_F(WorldMap, FirstBattleSkipsTeamSelection) {
  tellServer("set newcomer rail1/0/tut2/5 true");
  game.login("newcomer");  // closes the tutorial's guide
  game.click("node1/battleBtn");
  EXPECT_FALSE(game.has("RevampedPreBattleSelectWindow"));
  game.until("BattleScreen");
}

class Talk : public MainScreen {
 protected:
  void play(const char* frames) {
    pugi::xml_document file;
    ASSERT_TRUE(file.load_string(
        (std::string("<dialog><frames>") + frames + "</frames></dialog>").c_str()));
    const auto popup = DialogPopup::play(std::make_shared<DialogRef>(file.document_element()));
    EXPECT_TRUE(popup->dialogRef()->shown());
    popup->on(event::clear, listener_, [this] { heard.push_back("clear"); });
    popup->on(event::close, listener_, [this] { heard.push_back("close"); });
  }
  void tap() { game.click(Point{20, 20}); }
  std::vector<std::string> heard;

 private:
  const Ref<Sprite> listener_ = make<Sprite>();
};

TEST_F(Talk, ContinuesWithEachClickAndEndsOnce) {
  loginOnPhone();
  AssetLoader::clearCache();
  play(R"(<frame>Once upon a time</frame>
          <frame position="left" portrait="true" name="Maple" image="guide.png">%character_name%, %character_name%!</frame>
          <frame position="right" name="Bramblord" image="bramblord.png">Go away!</frame>)");
  EXPECT_EQ(text("center/contentTxt"), "Once upon a time");
  game.wait(1000);  // until the dialog has slid in
  tap();
  EXPECT_EQ(text("left/contentTxt"), "Rowan, Rowan!");
  EXPECT_EQ(text("left/nameTxt"), "Rowan");
  EXPECT_TRUE(AssetLoader::urlIsCached("zembo_assets/images/dialog/bramblord.png"));
  tap();
  game.wait(600);
  EXPECT_LT(game.find("right/holder/DisplayAsset").scaleX(), 0);
  EXPECT_TRUE(heard.empty());
  tap();
  game.key("F1");
  EXPECT_THAT(heard, ElementsAre("clear"));
  game.wait(600);
  EXPECT_THAT(heard, ElementsAre("clear", "close"));
}

TEST_F(Talk, EndsOnBackKeyOrWhenEmpty) {
  loginOnPhone();
  play("<frame>One</frame><frame>Two</frame>");
  game.key("F1");
  game.wait(600);
  play("");
  game.wait(700);
  EXPECT_THAT(heard, ElementsAre("clear", "close", "clear", "close"));
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Talk, CompletesFirstTutorialStep) {
  game.login("newcomer");
  play("<frame>One</frame>");
  tap();
  game.wait(600);
  const TutorialRail& rail = *player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
  EXPECT_TRUE(rail.getStepByStepID(TutorialRail::STORY_PANEL_STEP_ID)->isCompleted);
}

}  // namespace
