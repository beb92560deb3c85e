#include <fstream>
#include <iostream>

#include "model/character/Character.h"
#include "model/equipment/EquipmentData.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetTeam.h"
#include "model/pet/PetUpgrades.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/storage/Files.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"

using namespace PetUpgrades;

namespace {

constexpr int STORY = ZoneDifficultyRef::TYPE_STORY, HARD = ZoneDifficultyRef::TYPE_HARD;
constexpr int STORY_GUILD_QUEST = 40;

// Plays like a casual new player, who keeps the first team, uses auto-play, and repeats battles
// only for tasks. The test reads the player's data directly, but never changes it.
class Journey : public PlayTest {
 protected:
  // The daily tasks depend on the date.
  void SetUp() override { tellServer("clock 2037-03-02 09:00:00"); }

  static auto team() { return player().getTeamList(PetTeam::TYPE_ATTACK); }

  bool press(const std::string& path) {
    const auto at = game.has(path) ? Sight::reach(game.find(path)) : std::nullopt;
    if (at) game.click(*at);
    return at.has_value();
  }

  // Closes dialogues and notices until one of these objects can be clicked and stays clickable.
  void closeNoticesUntil(std::initializer_list<const char*> goals) {
    static constexpr const char* notices[] = {"DialogPopup",
                                              "achievementNameText",
                                              "StarLevelUpPopup",
                                              "JobCompletePopup",
                                              "RevampedJobCompleteWindow/closeBtn",
                                              "RevampedItemListWindow/closeBtn",
                                              "RevampedPetSkillUnlockWindow/closeBtn",
                                              "RevampedStarterPackWindow/closeBtn",
                                              "BattleRevivePopup/cancelBtn",
                                              "continueBtn"};
    const auto reached = [&](const char* goal) {
      return game.has(goal) && Sight::reach(game.find(goal));
    };
    for (int looks = 0, calm = 0; calm < 3; ++looks, game.wait(800)) {
      if (looks > 600) return void(game.aim(*goals.begin()));  // fails, and names the obstacle
      const bool read = std::ranges::any_of(notices, [&](const char* each) { return press(each); });
      calm = !read && std::ranges::any_of(goals, reached) ? calm + 1 : 0;
    }
  }

  void click(const std::string& path) {
    closeNoticesUntil({path.c_str()});
    play({"click " + path});
  }

  void playTutorial() {
    const std::string reading = "wait 1000";  // an immediate click would count as a double click
    std::ifstream tour(Files::project("tests/tours/tutorial.tour"));
    for (std::string line; std::getline(tour, line);)
      if (!line.empty() && line[0] != '#') play({line.starts_with("shot") ? reading : line});
    game.click("claimBtn");
  }

  void collectQuests() {
    click("HomePageQuestButton/button");
    while (player().jobs()->canCollectQuest()) {
      for (int tile = 1; !game.has("lootButton"); ++tile)
        click("JobWindow/JobNPCTile#" + std::to_string(tile));
      click("lootButton");
    }
    click("RevampedQuestWindow/closeBtn");
  }

  void collectTasks() {
    click("HomePageQuestButton/button");
    click("\"Daily Tasks\"");
    while (player().jobs()->canCollectDailyTask()) click("claimBtn");
    click("RevampedQuestWindow/closeBtn");
  }

  // Opens the free bag, and buys a chest with the first diamonds.
  void goShopping() {
    click("shopBtn");
    game.click("summonsBtn");
    game.click("bundle1");
    game.click("oneSummon");
    game.click("crystal");
    click("RevampedGrabbagPopup/closeBtn");
    game.click("bundle3");
    game.click("oneSummon");
    game.click("yesBtn");
    click("RevampedGrabbagPopup/closeBtn");
    click("backBtn");
  }

  static bool canFuse(const PetData& pet) {
    return nextFusion(pet) && lackForFusion(player(), pet) == Lack::nothing;
  }
  static bool canTrain(const PetData& pet) {
    return nextTraining(pet) && lackForTraining(player(), pet) == Lack::nothing;
  }
  // True if the pet can gain a level and no teammate lags behind.
  static bool canLevel(const PetData& pet) {
    const int cap = levelCap(player(), pet);
    const auto behind = [&](const Ref<PetData>& other) {
      return other->level() < std::min(pet.level(), levelCap(player(), *other));
    };
    return pet.level() < cap && expProgress(pet, cap).needed() <= player().exp() &&
           std::ranges::none_of(team(), behind);
  }
  static bool needsCare(const Ref<PetData>& pet) {
    return canFuse(*pet) || canTrain(*pet) || canLevel(*pet) || mayEquip(player(), *pet);
  }

  static Record<PetRef> summonable() {
    for (const Record<PetRef>& pet : PetBook::records())
      if (pet && canSummon(player(), *pet)) return pet;
    return nullptr;
  }

  void clickInRoster(const PetRef& pet) {
    const std::string tile = "DroskTile\"" + pet.name() + "\"";
    closeNoticesUntil({"DroskansPopup/closeBtn"});
    play({"scroll DroskansPopupPanel " + tile, "click " + tile});
  }

  void careFor(const PetData& pet) {
    clickInRoster(*pet.petRef());
    const auto repeat = [&](const char* tab, const char* button, auto can) {
      if (can(pet)) click(tab);
      while (can(pet)) click(button);
    };
    repeat("fusionTab", "fuseBtn", canFuse);
    repeat("trainingTab", "trainBtn", canTrain);
    repeat("infoTab", "expBtn", canLevel);
    while (const auto piece = pet.getFirstEquippableItem(player().equipment())) {
      click("equipmentTab");
      click("PetWindow/" + EquipmentRef::getTypeName(piece->equipmentRef()->equipmentType()));
      game.click("ItemBrowser/ItemTile#1");
      game.click("equipBtn");
      game.click("yesBtn");
    }
    click("PetWindow/closeBtn");
  }

  void visitPets() {
    click("Heroes");
    while (const Record<PetRef> pet = summonable()) clickInRoster(*pet);
    for (const Ref<PetData>& pet : team())
      if (needsCare(pet)) careFor(*pet);
    click("DroskansPopup/closeBtn");
  }

  void doChores() {
    for (;; closeNoticesUntil({"storyBtn"})) {
      if (player().jobs()->canCollectQuest())
        collectQuests();
      else if (player().jobs()->canCollectDailyTask())
        collectTasks();
      else if (summonable() || std::ranges::any_of(team(), needsCare))
        visitPets();
      else
        return;
    }
  }

  void goToZone(int zone, int difficulty) {
    click("storyBtn");
    while (player().lastStarLevelClaimed() < player().starLevelData()->id()) {
      click("MenuStarLevelTile");
      click("claimBtn");
      click("StarLevelWindow/closeBtn");
    }
    click(difficulty == HARD ? "DifficultySelect/hardBtn" : "DifficultySelect/storyBtn");
    click("zone" + std::to_string(zone) + "/hitbox");
  }

  // Fights a battle on the open isle, then goes home. Returns true after a victory.
  bool fight(int zone, int difficulty, int node) {
    const int cost = ZoneBook::lookupDifficulty(zone, difficulty)->getNode(node)->energy();
    if (player().energy() < cost) throw std::runtime_error("no energy");
    const std::string button = "node" + std::to_string(node) + "/battleBtn";
    closeNoticesUntil({"RevampedZoneWindow"});
    play({"scroll RevampedZoneWindow " + button, "click " + button});
    return playOut();
  }

  // Starts the battle from the team selection, then goes home. Returns true after a victory.
  bool playOut() {
    game.click("fightIcon");
    click("autoPlayBtn");
    while (!Sight::says(game.find("battleSpeedBtn"), "3X")) play({"click battleSpeedBtn"});
    closeNoticesUntil({"homeBtn"});
    const bool won = game.has("RevampedVictoryWindow");
    game.click("homeBtn");
    closeNoticesUntil({"storyBtn"});
    return won;
  }

  // Fights in the gauntlet with the strongest pets until two battles are won.
  void runTheGauntlet() {
    for (int wins = 0; wins < 2; doChores()) {
      click("eventsBtn");
      const std::string enter = "EventTile\"Trade Wind Gauntlet\"/enterBtn";
      play({"scroll strip " + enter, "click " + enter, "click playBtn",
            "click PvPPlayerWindow/playBtn"});
      if (player().getTeamList(PetTeam::TYPE_PVP).empty())
        for (const char* slot : {"slot1", "slot2", "slot3", "slot4"})
          game.drag("roster/PetPortraitSmall#1", slot);
      wins += playOut();
    }
  }

  void listenToGuide() {
    game.expect("OracleHolder");
    for (int texts = 0; texts < 5 && game.has("OracleHolder"); ++texts)
      play({"wait 1000", "click 400 100", "wait 200"});
  }

  void visitTheStoryGuild() {
    click("guildBtn");
    listenToGuide();
    click("treasury");
    listenToGuide();
    game.click("goldBtn");
    game.until("availableTxt");
    game.click("GuildTreasuryWindow/closeBtn");
    click("backBtn");
    doChores();
  }

  // Players may stay in the story guild for less than three days.
  void leaveStoryGuild() {
    constexpr double DAY = 24 * 3600'000;
    game.skip(3 * DAY);
  }

  void joinAGuildAndDonate() {
    click("guildBtn");
    game.expect("OracleLarge", "Time's up!");
    listenToGuide();
    click("RevampedGuildJoinTile\"MossyPaws\"/\"JOIN\"");
    click("backBtn");
    doChores();
    click("guildBtn");
    click("hall");
    listenToGuide();
    game.click("upgradeBtn");
    play({"drag Slider/slider 300 0"});
    game.click("contributeBtn");
    game.expect("RevampedAchievementCompletePopup", "Give 50 Spirit Stones");
  }

  // Consecutive battles on an isle
  struct Route {
    int zone, firstNode, lastNode;
    int difficulty = STORY;
  };

  // Wins these battles one after the other. Each may be lost once.
  void travel(const Route& route) {
    for (int node = route.firstNode; node <= route.lastNode; ++node) {
      std::cout << "zone " << route.zone << ", node " << node << std::endl;
      const auto attempt = [&] {
        goToZone(route.zone, route.difficulty);
        const bool won = fight(route.zone, route.difficulty, node);
        doChores();
        return won;
      };
      if (!attempt() && !attempt()) throw std::runtime_error("lost twice in a row");
      game.check();
    }
  }

  // Wins the battles that the tasks of the first day ask for.
  void doDailyTasks() {
    travel({.zone = 2, .firstNode = 2, .lastNode = 2});  // again
    travel({.zone = 1, .firstNode = 1, .lastNode = 2, .difficulty = HARD});
    runTheGauntlet();
  }

  static bool isDone(int quest) { return player().jobs()->isJobComplete(quest); }
  static void expectQuestsDoneUpToZone(int lastZone) {
    for (int quest : JobBook::getQuestLineByID(1)->jobs())
      if (JobBook::lookup(quest)->zoneID() <= lastZone) EXPECT_TRUE(isDone(quest)) << quest;
  }
};

// Plays from the first screen to the end of the third isle. Each part needs the pets and rewards of
// the one before. A player who gets stuck or runs out of energy fails.
TEST_F(Journey, LeadsNewPlayerThroughThreeIsles) {
  playTutorial();  // contains the first four battles
  goShopping();
  doChores();
  travel({.zone = 1, .firstNode = 5, .lastNode = 10});

  visitTheStoryGuild();
  EXPECT_TRUE(isDone(STORY_GUILD_QUEST));

  travel({.zone = 2, .firstNode = 1, .lastNode = 2});
  doDailyTasks();
  EXPECT_TRUE(isDone(JobRef::getCompleteAllTasksJobID()));

  travel({.zone = 2, .firstNode = 3, .lastNode = 12});
  travel({.zone = 3, .firstNode = 1, .lastNode = 12});
  expectQuestsDoneUpToZone(3);

  leaveStoryGuild();
  joinAGuildAndDonate();
}

}  // namespace
