// Checks quests, daily tasks, achievements and their rewards.

#include "localserver/game/Quests.h"

#include "dalcs/AchievementDALC.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "dalcs/JobDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::Pair, testing::SizeIs;

namespace {

// These functions return parts of data files.

std::string item(const std::string& type, int id, int count) {
  return "<item type='" + type + "' id='" + std::to_string(id) + "' qty='" + std::to_string(count) +
         "'/>";
}
std::string goldItem(int amount) { return item("currency", 1, amount); }
std::string rewards(const std::string& items) { return "<rewards>" + items + "</rewards>"; }

// A quest or daily task with these XML attributes, and the items of its reward.
std::string job(int id, const std::string& attributes, const std::string& items = "") {
  return "<job id='" + std::to_string(id) + "' " + attributes + ">" + rewards(items) + "</job>";
}
std::string jobIds(const std::vector<int>& ids) {
  std::string elements;
  for (const int id : ids) elements += "<job id='" + std::to_string(id) + "'/>";
  return elements;
}
std::string questline(int id, const std::vector<int>& quests, const std::string& items = "") {
  return "<questline id='" + std::to_string(id) + "'>" + jobIds(quests) + rewards(items) +
         "</questline>";
}
// Says which of the jobs are daily tasks.
std::string dailyJobs(const std::vector<int>& ids) {
  return "<dailyJobs>" + jobIds(ids) + "</dailyJobs>";
}

// A rank of an achievement, which pays these items as soon as the player has done enough.
std::string achievementRank(int id, int countNeeded, const std::string& items) {
  return "<rank id='" + std::to_string(id) + "' amtNeeded='" + std::to_string(countNeeded) + "'>" +
         rewards(items) + "</rank>";
}

struct Quests : WithServer {
  Quests() {
    tellServer("clock 2027-01-31 23:00:00");
    client->logIn("newcomer@local.test");
  }

  Player& player() { return account("newcomer"); }
  int gold() { return countOf(player(), CURRENCY, GOLD); }
  void receive(const Item& item) {
    server->change([&] { give(*server, player(), item); });
  }

  // Replaces all quests, daily tasks and questlines of the game.
  void uploadJobs(const std::string& jobs, const std::string& questlines = "") {
    server->data.put("JobBook.xml",
                     "<x><jobs>" + jobs + "</jobs><questlines>" + questlines + "</questlines></x>");
  }
  // Does the same, and then lets the player begin from the start.
  void startJobs(const std::string& jobs, const std::string& questlines = "") {
    uploadJobs(jobs, questlines);
    server->change([&] {
      for (std::string_view list :
           {CHARACTER_JOBS_ACTIVE, CHARACTER_JOBS_COMPLETE, QUESTLINE_QUESTLINES})
        player().state()[list] = Json::array();
      player().state()[CHARACTER_LAST_DAILY_JOB_UPDATE] = "";  // no daily tasks yet
      handOutJobs(*server, player());
    });
  }
  // Replaces all achievements by one for defeating pets.
  void uploadAchievement(const std::string& ranks) {
    server->data.put("AchievementBook.xml",
                     "<x><achievements><achievement id='4' objective='3' target='pet'><ranks>" +
                         ranks + "</ranks></achievement></achievements></x>");
  }

  // Returns the progress of all active quests and daily tasks, by id.
  std::map<int, int> activeJobs() {
    std::map<int, int> progress;
    for (const Json& job : player().state().at(CHARACTER_JOBS_ACTIVE))
      progress[job.at(JOB_ID)] = job.at(JOB_PROGRESS);
    return progress;
  }
  int progressOf(int job) { return activeJobs().at(job); }
  int progressOfAchievement(int id) {
    return findEntry(player().state().at(CHARACTER_ACHIEVEMENTS), ACHIEVEMENT_ID, id)
        ->at(ACHIEVEMENT_PROGRESS);
  }

  void did(const Deed& deed) {
    server->change([&] { reportDeed(player(), deed); });
    client->catchUp();
  }
  // Feeds this pet enough for one level.
  void raiseLevelOf(int pet) {
    const Json food = {{PET_UID, pet}, {PET_EXP, 100}};
    client->ask(PetDALC::USE_EXP, {{CHARACTER_PETS, Json::array({food})}});
  }
  // Gives the player what it costs to improve their first pet.
  void receiveCostsOfFusionAndTraining() {
    receive({CURRENCY, GOLD, 900'000});
    receive({SHARD, 1, 500});
    // The data file lists the costs of training like rewards.
    server->change([&] {
      for (const pugi::xml_node& tier : findPet(*server, 1).child("training"))
        giveRewards(*server, player(), tier);
    });
  }
  // Gives the player a new piece of equipment, and returns its id.
  int receivePiece() {
    receive({EQUIPMENT, 1, 1});
    return player().state().at(CHARACTER_EQUIPMENT).back().at(EQUIPMENT_UID);
  }
  void equipPet() {
    client->ask(PetDALC::SET_EQUIPMENT_SLOT,
                {{PET_UID, 1}, {EQUIPMENT_SLOT, 0}, {EQUIPMENT_UID, receivePiece()}});
  }
  void upgradeEquipment() {
    receive({CURRENCY, GOLD, 900'000});
    const int piece = receivePiece(), sacrifice = receivePiece();
    client->ask(EquipmentDALC::UPGRADE_QUALITY,
                {{EQUIPMENT_UID, piece}, {EQUIPMENT_UIDS, Json::array({sacrifice})}});
  }
  void buy(int bundle) {
    receive({CURRENCY, GOLD, 9000});
    receive({CURRENCY, CREDITS, 9000});
    client->ask(BundleDALC::BUY_ITEM, {{BUNDLE_ID, bundle}, {ITEM_QTY, 1}});
  }
  // Does what a quest asks for, and collects its reward.
  void complete(int job, Deed::Kind kind) {
    did({.kind = kind});
    EXPECT_EQ(collect(job), PAID);
  }
  // The server looks for new quests and questlines when a player logs in.
  void logInAgain() {
    client->leave();
    client = logIn("newcomer");
  }
  // These return PAID, or an error code if the player hasn't received the reward.
  int collect(int job) { return client->errorFor(JobDALC::GET_LOOT, {{JOB_ID, job}}); }
  int collectQuestline(int id) {
    return client->errorFor(JobDALC::GET_QUESTLINE_LOOT, {{QUESTLINE_ID, id}});
  }
  // Returns the messages of this kind that have arrived since the last request.
  std::vector<ServerObject> pushes(const DALCAction& kind) {
    client->catchUp();
    std::vector<ServerObject> found;
    for (const ServerObject& message : client->messages)
      if (message.getInteger(DALC_ID) == kind.dalc && message.getInteger(ACTION_TYPE) == kind.code)
        found.push_back(message);
    return found;
  }

  static constexpr int PAID = 0;

  Ref<Client> client = make<Client>(*server);
};

// Progress

TEST_F(Quests, CountOnlyMatchingDeeds) {
  constexpr int WIN_NODE = 1;
  startJobs(job(WIN_NODE, "objective='defeat' target='zonenode' zoneID='1' nodeID='2' count='9'"));

  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 3});
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2, .difficulty = 1});
  EXPECT_EQ(progressOf(WIN_NODE), 0) << "another node and another difficulty";

  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  EXPECT_EQ(progressOf(WIN_NODE), 1);
}

TEST_F(Quests, AreAnnouncedOnceWhenComplete) {
  constexpr int EQUIP_TWICE = 1;
  startJobs(job(EQUIP_TWICE, "objective='equip' count='2'"));

  did({.kind = Deed::EQUIP_PET, .count = 5});
  did({.kind = Deed::EQUIP_PET});

  EXPECT_EQ(progressOf(EQUIP_TWICE), 2) << "the quest requires no more";
  EXPECT_THAT(pushes(JobDALC::JOB_SLIDEOUT), SizeIs(1));
}

// Nobody should have to do the same thing twice, except for quests with the attribute "anew".
TEST_F(Quests, IncludeDeedsFromBeforeTheyStart) {
  constexpr int TRAIN = 1, EQUIP = 2, EQUIP_ANEW = 3;
  startJobs(job(TRAIN, "objective='train' count='1'") +
            job(EQUIP, "objective='equip' count='9' jobsReq='1'") +
            job(EQUIP_ANEW, "objective='equip' count='9' jobsReq='1' anew='true'"));
  did({.kind = Deed::EQUIP_PET, .count = 3});

  complete(TRAIN, Deed::TRAIN_PET);  // starts the other two

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(EQUIP, 3), Pair(EQUIP_ANEW, 0)));
}

TEST_F(Quests, CountLevelsOfRequiredPet) {
  constexpr int QUEST = 1, OTHER_PET = 1, REQUIRED_PET = 2;
  startJobs(job(QUEST, "objective='level' target='pet' petID='2' count='9'"));

  raiseLevelOf(OTHER_PET);
  EXPECT_EQ(progressOf(QUEST), 0);

  raiseLevelOf(REQUIRED_PET);
  EXPECT_EQ(progressOf(QUEST), 1);
}

TEST_F(Quests, CountFusionAndTraining) {
  constexpr int FUSE = 1, TRAIN = 2;
  constexpr int FUSE_OR_TRAIN_ACHIEVEMENT = 6;  // in the game's data
  startJobs(job(FUSE, "objective='fusion' count='9'") + job(TRAIN, "objective='train' count='9'"));
  receiveCostsOfFusionAndTraining();

  client->ask(PetDALC::SHARD_FUSE, {{PET_UID, 1}});
  client->ask(PetDALC::TRAIN, {{PET_UID, 1}});

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(FUSE, 1), Pair(TRAIN, 1)));
  EXPECT_EQ(progressOfAchievement(FUSE_OR_TRAIN_ACHIEVEMENT), 2);
}

TEST_F(Quests, CountEquippingAndUpgrading) {
  constexpr int EQUIP = 1, UPGRADE = 2, EQUIP_OR_UPGRADE = 3;
  constexpr int UPGRADE_ACHIEVEMENT = 7;  // in the game's data
  startJobs(job(EQUIP, "objective='equip' count='9'") +
            job(UPGRADE, "objective='upgrade' count='9'") +
            job(EQUIP_OR_UPGRADE, "objective='equiporupgrade' count='9'"));

  equipPet();
  upgradeEquipment();

  EXPECT_THAT(activeJobs(),
              ElementsAre(Pair(EQUIP, 1), Pair(UPGRADE, 1), Pair(EQUIP_OR_UPGRADE, 2)));
  EXPECT_EQ(progressOfAchievement(UPGRADE_ACHIEVEMENT), 1);
}

// A quest about bundles is about summoning pets, unless it names another bundle.
TEST_F(Quests, DistinguishPurchasesOfPetsAndOfEnergy) {
  constexpr int SUMMON = 1, BUY_ENERGY = 2;  // quests
  constexpr int PET_CHEST = 2, ENERGY_BUNDLE = 13;
  startJobs(job(SUMMON, "objective='spend' target='bundle' count='9'") +
            job(BUY_ENERGY, "objective='spend' target='bundle' bundleID='13' count='9'"));

  buy(ENERGY_BUNDLE);
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(SUMMON, 0), Pair(BUY_ENERGY, 1)));

  buy(PET_CHEST);
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(SUMMON, 1), Pair(BUY_ENERGY, 1)));
}

// In the tutorial, the player raises a pet's level and then summons a pet. If the quests 2 and 4
// ask for just that, the tutorial completes them.
struct TutorialQuests : Quests {
  static constexpr int LEVEL_QUEST = 2, SUMMON_QUEST = 4;

  void playTutorial() {
    constexpr int LEVEL_STEP = 11;
    client->ask(CharacterDALC::UPDATE_TUTORIAL_STATUS, {{RAIL_ID, 1}, {TUTORIAL_STEP, LEVEL_STEP}});
    client->ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);
  }
};

TEST_F(TutorialQuests, EndWithTheirSteps) {
  startJobs(job(LEVEL_QUEST, "objective='level' target='pet' count='1'") +
            job(SUMMON_QUEST, "objective='spend' target='bundle' count='1'"));
  ASSERT_THAT(activeJobs(), SizeIs(2));

  playTutorial();

  EXPECT_THAT(activeJobs(), IsEmpty());
}

TEST_F(TutorialQuests, StayActiveIfTheyRequireMore) {
  startJobs(job(SUMMON_QUEST, "objective='spend' target='bundle' count='3'"));

  playTutorial();

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(SUMMON_QUEST, 1)));
}

TEST_F(TutorialQuests, StayActiveIfTheyRequireSomethingElse) {
  startJobs(job(LEVEL_QUEST, "objective='defeat' target='node' count='1'"));

  playTutorial();

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(LEVEL_QUEST, 0)));
}

// Questlines

TEST_F(Quests, StepsOfQuestlineOpenOneByOne) {
  constexpr int EQUIP = 1, TRAIN = 2;
  startJobs(job(EQUIP, "objective='equip' count='1'") + job(TRAIN, "objective='train' count='1'"),
            questline(7, {EQUIP, TRAIN}));
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(EQUIP, 0)));
  EXPECT_EQ(collect(TRAIN), ErrorCode::JOB_INVALID);

  complete(EQUIP, Deed::EQUIP_PET);

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(TRAIN, 0)));
}

// Only phones show quests of the social network, so most players can't complete them.
TEST_F(Quests, SocialAndMissingStepsDoNotBlockNextStep) {
  constexpr int SOCIAL = 1, EQUIP = 2, MISSING = 99;
  startJobs(job(SOCIAL, "objective='facebook' target='fblike' count='1'") +
                job(EQUIP, "objective='equip' count='1'"),
            questline(7, {SOCIAL, MISSING, EQUIP}));

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(SOCIAL, 0), Pair(EQUIP, 0)));
}

TEST_F(Quests, QuestlinePaysOnceAfterItsLastQuest) {
  constexpr int QUESTLINE = 7, EQUIP = 1, TRAIN = 2;
  startJobs(job(EQUIP, "objective='equip' count='1'") + job(TRAIN, "objective='train' count='1'"),
            questline(QUESTLINE, {EQUIP, TRAIN}, goldItem(500)));
  const int before = gold();

  complete(EQUIP, Deed::EQUIP_PET);
  EXPECT_EQ(collectQuestline(QUESTLINE), ErrorCode::JOB_INCOMPLETE);

  complete(TRAIN, Deed::TRAIN_PET);
  EXPECT_EQ(collectQuestline(QUESTLINE), PAID);
  EXPECT_EQ(collectQuestline(QUESTLINE), ErrorCode::QUESTLINE_LOOTED);
  EXPECT_EQ(gold(), before + 500);
}

TEST_F(Quests, FinishedQuestlineDoesNotPayAgainIfItsIdChanges) {
  constexpr int EQUIP = 1, OLD_ID = 7, NEW_ID = 8;
  const std::string equip = job(EQUIP, "objective='equip' count='1'");
  startJobs(equip, questline(OLD_ID, {EQUIP}));
  complete(EQUIP, Deed::EQUIP_PET);
  ASSERT_EQ(collectQuestline(OLD_ID), PAID);

  uploadJobs(equip, questline(NEW_ID, {EQUIP}));
  logInAgain();

  EXPECT_EQ(collectQuestline(NEW_ID), ErrorCode::QUESTLINE_INVALID);
}

// Rewards

TEST_F(Quests, PayOnceWhenComplete) {
  constexpr int EQUIP = 1;
  startJobs(job(EQUIP, "objective='equip' count='1'", goldItem(500)));
  const int before = gold();
  EXPECT_EQ(collect(EQUIP), ErrorCode::JOB_INCOMPLETE);

  did({.kind = Deed::EQUIP_PET});

  EXPECT_EQ(collect(EQUIP), PAID);
  EXPECT_EQ(collect(EQUIP), ErrorCode::JOB_LOOTED);
  EXPECT_EQ(gold(), before + 500);
}

struct Rewards : Quests {
  static constexpr int COLLECT_DIFFERENT_PETS = 2, COLLECT_PETS = 3;  // ids of achievements

  int differentPets() { return player().state().at(CHARACTER_PETS).size(); }
  // Returns the number of badges that a player gets instead of a pet that they already have.
  int badgesFor(int pet) {
    return gradeOf(*server, findPet(*server, pet)).attribute("shards").as_int();
  }
  // Gives the player these <item> elements, and returns what they have received.
  Json reward(const std::string& items) {
    pugi::xml_document rewards;
    rewards.load_string(items.c_str());
    Json given;
    server->change([&] { given = giveRewards(*server, player(), rewards); });
    return given;
  }
};

TEST_F(Rewards, OpenGrabBags) {
  server->data.put("GrabBagBook.xml", R"(<x>
      <grabbag id="2"><items><item type="gem" id="5"/></items></grabbag></x>)");

  const Json given = reward(R"(<item type="grabbag" id="2" qty="2"/>)");

  const Json gem = Item(GEM, 5, 1).toJson();
  EXPECT_THAT(given, ElementsAre(gem, gem));
}

// Badges are called shards in the code.
TEST_F(Rewards, TurnDuplicatePetsIntoBadges) {
  constexpr int NEW_PET = 3, count = 5, duplicates = count - 1;

  const Json given = reward(item("pet", NEW_PET, count));

  ASSERT_THAT(given, SizeIs(2)) << "the pet and the badges";
  EXPECT_EQ(given[0].at(PET_ID), NEW_PET);
  EXPECT_EQ(given[1], Item(SHARD, NEW_PET, duplicates * badgesFor(NEW_PET)).toJson());
}

// One achievement is about the number of pets, and another one about different pets.
TEST_F(Rewards, CountDuplicatePetsOnlyForNumberOfPets) {
  constexpr int NEW_PET = 3, count = 5;
  const int before = progressOfAchievement(COLLECT_PETS);

  reward(item("pet", NEW_PET, count));

  EXPECT_EQ(progressOfAchievement(COLLECT_PETS), before + count);
  EXPECT_EQ(progressOfAchievement(COLLECT_DIFFERENT_PETS), differentPets());
}

// Mistakes in an uploaded data file must not cost players their rewards.
struct FaultyRewards : Quests {
  // An amount of gold, and a pet that doesn't exist until addMissingPet() is called.
  static constexpr const char* ITEMS_WITH_MISTAKE =
      "<item type='currency' id='1' qty='5'/><item type='pet' id='999'/>";
  void addMissingPet() { server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>"); }

  static constexpr const char* COMPLETE = "objective='equip' count='0'";  // from the start
  static constexpr const char* MISSPELT_GOLD = "<item type='curency' id='1' qty='5'/>";

  // Replaces the reward for today, which is January 31. After their first week, players get the
  // rewards of the month.
  void uploadRewardOfToday(const std::string& items) {
    server->change([&] { player().state()[CHARACTER_DAILY_ONE_WEEK] = 1; });
    server->data.put("DailyBook.xml", "<x><month month='Jan'><reward day='31'><items>" + items +
                                          "</items></reward></month></x>");
  }

  // Checks that the player can't collect the reward until the missing pet exists.
  void expectPaidOnlyAfterCorrection(const DALCAction& claim, const Json& values = Json::object()) {
    const int before = gold();
    EXPECT_EQ(client->errorFor(claim, values), ErrorCode::ERROR_IN_CLAIMING_ITEM);
    EXPECT_EQ(gold(), before);

    addMissingPet();

    EXPECT_EQ(client->errorFor(claim, values), 0);
    EXPECT_EQ(gold(), before + 5);
  }
};

TEST_F(FaultyRewards, OfQuestsCanBeCollectedLater) {
  startJobs(job(1, COMPLETE, ITEMS_WITH_MISTAKE));

  expectPaidOnlyAfterCorrection(JobDALC::GET_LOOT, {{JOB_ID, 1}});
}

TEST_F(FaultyRewards, OfQuestlinesCanBeCollectedLater) {
  startJobs(job(1, COMPLETE), questline(7, {1}, ITEMS_WITH_MISTAKE));
  ASSERT_EQ(collect(1), PAID);

  expectPaidOnlyAfterCorrection(JobDALC::GET_QUESTLINE_LOOT, {{QUESTLINE_ID, 7}});
}

TEST_F(FaultyRewards, OfStarLevelsCanBeCollectedLater) {
  server->data.put("StarLevelBook.xml", "<x><starLevel id='1'/><starLevel id='2' minStars='0'>" +
                                            rewards(ITEMS_WITH_MISTAKE) + "</starLevel></x>");

  expectPaidOnlyAfterCorrection(CharacterDALC::CLAIM_STAR_REWARDS);
}

TEST_F(FaultyRewards, OfFirstWeekCanBeCollectedLater) {
  server->data.put("DailyBook.xml", std::string("<x><week><reward day='1'><items>") +
                                        ITEMS_WITH_MISTAKE + "</items></reward></week></x>");

  expectPaidOnlyAfterCorrection(CharacterDALC::DAILY_REWARD);
}

// Rewards for a day of the month expire at midnight, so players get what the server can read.
TEST_F(FaultyRewards, OfTodayIncludeEverythingReadable) {
  const std::string misspelt = "<item type='pett' id='1'/>";
  uploadRewardOfToday(misspelt + goldItem(5));
  const int before = gold();

  EXPECT_EQ(client->errorFor(CharacterDALC::DAILY_REWARD), 0);

  EXPECT_EQ(gold(), before + 5);
}

// A quest with the attribute "paidAtOnce" usually pays as soon as it is complete.
TEST_F(FaultyRewards, OfAutomaticQuestCanBeCollectedLater) {
  constexpr const char* attributes = "objective='equip' count='1' paidAtOnce='true'";
  const int before = gold();
  startJobs(job(1, attributes, MISSPELT_GOLD));
  did({.kind = Deed::EQUIP_PET});
  EXPECT_EQ(progressOf(1), 1) << "the quest must stay active";

  uploadJobs(job(1, attributes, goldItem(5)));  // corrects the mistake

  EXPECT_EQ(collect(1), PAID);
  EXPECT_EQ(gold(), before + 5);
}

TEST_F(FaultyRewards, OfAchievementsArePaidAfterCorrection) {
  const int before = gold();
  uploadAchievement(achievementRank(1, 1, MISSPELT_GOLD));
  did({.kind = Deed::DEFEAT_PETS});
  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), IsEmpty());

  uploadAchievement(achievementRank(1, 1, goldItem(5)));
  did({.kind = Deed::DEFEAT_PETS});

  EXPECT_EQ(gold(), before + 5);
}

// Daily tasks

struct DailyTasks : Quests {
  static constexpr int EQUIP = 101, TRAIN = 102, AFTER_QUEST = 103, COMPLETE_ALL = 1000;
  static constexpr int EQUIP_REWARD = 30;  // in gold
  static constexpr double SECOND = 1000;   // in milliseconds

  // There are two tasks, and one for completing both. AFTER_QUEST isn't available, because it
  // requires a quest that the player hasn't completed.
  DailyTasks() { startTasksRequiring(2); }

  // The last task requires that this number of the others is complete.
  void startTasksRequiring(int count) {
    startJobs(
        job(EQUIP, "objective='equip' count='1'", goldItem(EQUIP_REWARD)) +
        job(TRAIN, "objective='train' count='1'") +
        job(AFTER_QUEST, "objective='equip' count='1' jobsReq='1'") +
        job(COMPLETE_ALL, "objective='defeat' target='job' count='" + std::to_string(count) + "'") +
        dailyJobs({EQUIP, TRAIN, AFTER_QUEST, COMPLETE_ALL}));
  }
  // The tests begin one hour before midnight.
  void waitUntilFiveSecondsBeforeMidnight() { tellServer("clock 2027-01-31 23:59:55"); }
};

TEST_F(DailyTasks, CompletingAllCountsCollectedAndUncollectedTasks) {
  complete(EQUIP, Deed::EQUIP_PET);
  EXPECT_EQ(collect(COMPLETE_ALL), ErrorCode::JOB_INCOMPLETE);

  did({.kind = Deed::TRAIN_PET});  // completes the second of two tasks

  EXPECT_EQ(collect(COMPLETE_ALL), PAID);
}

TEST_F(DailyTasks, CompletingAllIsPossibleOnDaysWithFewTasks) {
  startTasksRequiring(7);  // but there are only two on this day
  did({.kind = Deed::EQUIP_PET});
  EXPECT_EQ(progressOf(COMPLETE_ALL), 1);

  did({.kind = Deed::TRAIN_PET});

  EXPECT_EQ(collect(COMPLETE_ALL), PAID);
}

TEST_F(DailyTasks, RestartAtMidnight) {
  did({.kind = Deed::EQUIP_PET});

  waitUntilFiveSecondsBeforeMidnight();
  Loop::step(4 * SECOND);
  EXPECT_EQ(progressOf(EQUIP), 1) << "it isn't midnight yet";

  Loop::step(9 * SECOND);
  EXPECT_THAT(pushes(JobDALC::DAILY_JOB_RESET), SizeIs(1));
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(EQUIP, 0), Pair(TRAIN, 0), Pair(COMPLETE_ALL, 0)));
}

TEST_F(DailyTasks, PayUncollectedRewardsAtMidnight) {
  did({.kind = Deed::EQUIP_PET});
  const int before = gold();

  waitUntilFiveSecondsBeforeMidnight();
  EXPECT_EQ(gold(), before);

  Loop::step(10 * SECOND);
  EXPECT_EQ(gold(), before + EQUIP_REWARD);
}

// The rewards of finished tasks are paid when the player returns on the next day.
TEST_F(DailyTasks, MistakesInTheirRewardsDoNotBlockLogIn) {
  const std::string unknownType = "<item type='moon'/>", unknownId = "<item type='gem' id='999'/>";
  startJobs(job(EQUIP, "objective='equip' count='1'", unknownType) +
            job(TRAIN, "objective='train' count='1'", unknownId + goldItem(30)) +
            dailyJobs({EQUIP, TRAIN}));
  did({.kind = Deed::EQUIP_PET});
  did({.kind = Deed::TRAIN_PET});
  const int before = gold();

  tellServer("clock 2027-02-01 12:00:00");
  logInAgain();

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(EQUIP, 0), Pair(TRAIN, 0))) << "a new day has begun";
  EXPECT_EQ(gold(), before + 30);
}

// Achievements

TEST_F(Quests, RejectedRequestDoesNotCountForAchievements) {
  server->change([&] {
    reportDeed(player(), {.kind = Deed::DEFEAT_PETS, .count = 300});
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  });

  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), IsEmpty());
}

TEST_F(Quests, EachRankOfAchievementPaysOnce) {
  uploadAchievement(achievementRank(1, 25, goldItem(100)) + achievementRank(2, 250, goldItem(200)));
  const int before = gold();

  did({.kind = Deed::DEFEAT_PETS, .count = 300});  // reaches both ranks at once
  did({.kind = Deed::DEFEAT_PETS});

  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), SizeIs(2));
  EXPECT_EQ(gold(), before + 100 + 200);
}

TEST_F(Quests, AchievementCountsDeedsOnAnyDifficulty) {
  constexpr int DEFEAT_PETS = 4;

  did({.kind = Deed::DEFEAT_PETS, .count = 5, .difficulty = 1});

  EXPECT_EQ(progressOfAchievement(DEFEAT_PETS), 5);
}

TEST_F(Quests, AchievementCountsEachItemOfStack) {
  constexpr int COLLECT_ITEMS = 5, SCROLL = 21;

  receive({MATERIAL, SCROLL, 3});

  EXPECT_EQ(progressOfAchievement(COLLECT_ITEMS), 3);
}

}  // namespace
