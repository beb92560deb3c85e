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
using testing::ElementsAre, testing::IsEmpty, testing::Pair, testing::SizeIs,
    testing::UnorderedElementsAre;

namespace {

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

  // Replaces the contents of JobBook.xml, which are quests, daily tasks and questlines.
  void uploadJobs(const std::string& jobBook) {
    server->data.put("JobBook.xml", "<x>" + jobBook + "</x>");
  }
  // Does the same, and then lets the player begin from the start.
  void startJobs(const std::string& jobBook) {
    uploadJobs(jobBook);
    server->change([&] {
      for (std::string_view list :
           {CHARACTER_JOBS_ACTIVE, CHARACTER_JOBS_COMPLETE, QUESTLINE_QUESTLINES})
        player().state()[list] = Json::array();
      player().state()[CHARACTER_LAST_DAILY_JOB_UPDATE] = "";  // no daily tasks yet
    });
    handOut();
  }
  void handOut() {
    server->change([&] { handOutJobs(*server, player()); });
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
  // These return an error code, or 0 if the player has received the reward.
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

  Ref<Client> client = make<Client>(*server);
};

// Progress

TEST_F(Quests, CountOnlyMatchingDeeds) {
  constexpr int WIN_NODE_TWICE = 1;
  startJobs(R"(<jobs>
      <job id="1" objective="defeat" target="zonenode" zoneID="1" nodeID="2" count="2"/></jobs>)");

  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 3});
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2, .difficulty = 1});
  EXPECT_EQ(progressOf(WIN_NODE_TWICE), 0) << "another node and another difficulty";

  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  EXPECT_EQ(progressOf(WIN_NODE_TWICE), 1);
}

TEST_F(Quests, AreAnnouncedOnceWhenComplete) {
  constexpr int EQUIP_TWICE = 1;
  startJobs(R"(<jobs><job id="1" objective="equip" count="2"/></jobs>)");

  did({.kind = Deed::EQUIP_PET, .count = 5});
  did({.kind = Deed::EQUIP_PET});

  EXPECT_EQ(progressOf(EQUIP_TWICE), 2) << "the quest requires no more";
  EXPECT_THAT(pushes(JobDALC::JOB_SLIDEOUT), SizeIs(1));
}

// Nobody should have to do the same thing twice, except for quests with the attribute "anew".
TEST_F(Quests, IncludeDeedsFromBeforeTheyStart) {
  constexpr int FIRST = 1, WIN = 2, EQUIP_ANEW = 3;
  startJobs(R"(<jobs>
      <job id="1" objective="train" count="1"/>
      <job id="2" objective="defeat" target="node" count="9" jobsReq="1"/>
      <job id="3" objective="equip" count="9" jobsReq="1" anew="true"/></jobs>)");
  did({.kind = Deed::WIN_NODE, .count = 3});
  did({.kind = Deed::EQUIP_PET, .count = 3});

  did({.kind = Deed::TRAIN_PET});
  ASSERT_EQ(collect(FIRST), 0);

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(WIN, 3), Pair(EQUIP_ANEW, 0)));
}

TEST_F(Quests, CountLevelsOfRequiredPet) {
  constexpr int RAISE_PET_2 = 1;
  startJobs(R"(<jobs><job id="1" objective="level" target="pet" petID="2" count="9"/></jobs>)");
  const auto raise = [&](int pet) {
    const Json food = {{PET_UID, pet}, {PET_EXP, 100}};  // enough for one level
    client->ask(PetDALC::USE_EXP, {{CHARACTER_PETS, Json::array({food})}});
  };

  raise(1);
  EXPECT_EQ(progressOf(RAISE_PET_2), 0);

  raise(2);
  EXPECT_EQ(progressOf(RAISE_PET_2), 1);
}

TEST_F(Quests, CountFusionAndTraining) {
  constexpr int FUSE = 1, TRAIN = 2, FUSE_OR_TRAIN_ACHIEVEMENT = 6;
  startJobs(R"(<jobs>
      <job id="1" objective="fusion" count="9"/><job id="2" objective="train" count="9"/></jobs>)");
  // Give the player everything that improving their first pet costs. The data file lists these
  // items like rewards.
  receive({CURRENCY, GOLD, 900'000});
  receive({SHARD, 1, 500});
  server->change([&] {
    for (const pugi::xml_node& tier : findPet(*server, 1).child("training"))
      giveRewards(*server, player(), tier);
  });

  client->ask(PetDALC::SHARD_FUSE, {{PET_UID, 1}});
  client->ask(PetDALC::TRAIN, {{PET_UID, 1}});

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(FUSE, 1), Pair(TRAIN, 1)));
  EXPECT_EQ(progressOfAchievement(FUSE_OR_TRAIN_ACHIEVEMENT), 2);
}

TEST_F(Quests, CountEquippingAndUpgrading) {
  constexpr int EQUIP = 1, UPGRADE = 2, EQUIP_OR_UPGRADE = 3, UPGRADE_ACHIEVEMENT = 7;
  startJobs(R"(<jobs>
      <job id="1" objective="equip" count="9"/><job id="2" objective="upgrade" count="9"/>
      <job id="3" objective="equiporupgrade" count="9"/></jobs>)");
  receive({CURRENCY, GOLD, 900'000});
  receive({EQUIPMENT, 1, 1});
  receive({EQUIPMENT, 1, 1});
  const Json& equipment = player().state().at(CHARACTER_EQUIPMENT);
  const int piece = equipment.at(0).at(EQUIPMENT_UID),
            sacrifice = equipment.at(1).at(EQUIPMENT_UID);

  client->ask(PetDALC::SET_EQUIPMENT_SLOT,
              {{PET_UID, 1}, {EQUIPMENT_SLOT, 0}, {EQUIPMENT_UID, piece}});
  client->ask(EquipmentDALC::UPGRADE_QUALITY,
              {{EQUIPMENT_UID, piece}, {EQUIPMENT_UIDS, Json::array({sacrifice})}});

  EXPECT_THAT(activeJobs(),
              ElementsAre(Pair(EQUIP, 1), Pair(UPGRADE, 1), Pair(EQUIP_OR_UPGRADE, 2)));
  EXPECT_EQ(progressOfAchievement(UPGRADE_ACHIEVEMENT), 1);
}

// A quest without a bundle id is about summoning pets.
TEST_F(Quests, CountPurchasesOfRequiredBundleOrOfAnyWithPets) {
  constexpr int PET_QUEST = 1, ENERGY_QUEST = 2;
  constexpr int PET_CHEST = 2, ENERGY_BUNDLE = 13;
  startJobs(R"(<jobs>
      <job id="1" objective="spend" target="bundle" count="9"/>
      <job id="2" objective="spend" target="bundle" bundleID="13" count="9"/></jobs>)");
  receive({CURRENCY, GOLD, 9000});
  receive({CURRENCY, CREDITS, 9000});
  const auto buy = [&](int bundle) {
    client->ask(BundleDALC::BUY_ITEM, {{BUNDLE_ID, bundle}, {ITEM_QTY, 1}});
  };

  buy(ENERGY_BUNDLE);
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(PET_QUEST, 0), Pair(ENERGY_QUEST, 1)));

  buy(PET_CHEST);
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(PET_QUEST, 1), Pair(ENERGY_QUEST, 1)));
}

// Two steps of the tutorial complete quests. In the first, the player raises a pet's level. In the
// second, they summon a pet, which counts as buying a bundle.
struct TutorialQuests : Quests {
  static constexpr int LEVEL_QUEST = 2, SUMMON_QUEST = 4;

  void finishSteps() {
    constexpr int LEVEL_STEP = 11;
    client->ask(CharacterDALC::UPDATE_TUTORIAL_STATUS, {{RAIL_ID, 1}, {TUTORIAL_STEP, LEVEL_STEP}});
    client->ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);
  }
};

TEST_F(TutorialQuests, EndWithTheirSteps) {
  startJobs(R"(<jobs>
      <job id="2" objective="level" target="pet" count="1"/>
      <job id="4" objective="spend" target="bundle" count="1"/></jobs>)");

  finishSteps();

  EXPECT_THAT(activeJobs(), IsEmpty());
}

TEST_F(TutorialQuests, StayActiveIfTheyRequireMoreOrSomethingElse) {
  startJobs(R"(<jobs>
      <job id="2" objective="defeat" target="node" count="1"/>
      <job id="4" objective="spend" target="bundle" count="3"/></jobs>)");

  finishSteps();

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(LEVEL_QUEST, 0), Pair(SUMMON_QUEST, 1)));
}

// Questlines

TEST_F(Quests, StepsOfQuestlineOpenOneByOne) {
  startJobs(R"(
      <jobs><job id="1" objective="equip" count="1"/><job id="2" objective="train" count="1"/></jobs>
      <questlines><questline id="7"><job id="1"/><job id="2"/></questline></questlines>)");
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(1, 0)));

  did({.kind = Deed::EQUIP_PET});
  ASSERT_EQ(collect(1), 0);

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(2, 0)));
}

// Only phones show quests of the social network, so most players can't complete quest 1. Quest 99
// isn't in the data file at all.
TEST_F(Quests, SocialAndMissingStepsDoNotBlockNextStep) {
  startJobs(R"(
      <jobs><job id="1" objective="facebook" target="fblike" count="1"/>
        <job id="2" objective="equip" count="1"/></jobs>
      <questlines><questline id="7"><job id="1"/><job id="99"/><job id="2"/></questline></questlines>)");

  EXPECT_THAT(activeJobs(), ElementsAre(Pair(1, 0), Pair(2, 0)));
}

TEST_F(Quests, QuestlinePaysOnceAfterItsLastQuest) {
  startJobs(R"(
      <jobs><job id="1" objective="equip" count="1"/><job id="2" objective="train" count="1"/></jobs>
      <questlines><questline id="7"><job id="1"/><job id="2"/>
        <rewards><item type="currency" id="1" qty="500"/></rewards></questline></questlines>)");
  const int before = gold();
  did({.kind = Deed::EQUIP_PET});
  ASSERT_EQ(collect(1), 0);
  EXPECT_EQ(collectQuestline(7), ErrorCode::JOB_INCOMPLETE);

  did({.kind = Deed::TRAIN_PET});
  ASSERT_EQ(collect(2), 0);

  EXPECT_EQ(collectQuestline(7), 0);
  EXPECT_EQ(collectQuestline(7), ErrorCode::QUESTLINE_LOOTED);
  EXPECT_EQ(gold(), before + 500);
}

TEST_F(Quests, FinishedQuestlineDoesNotPayAgainIfItsIdChanges) {
  const std::string jobs = R"(<jobs><job id="1" objective="equip" count="1"/></jobs>)";
  startJobs(jobs + R"(<questlines><questline id="7"><job id="1"/></questline></questlines>)");
  did({.kind = Deed::EQUIP_PET});
  ASSERT_EQ(collect(1), 0);
  ASSERT_EQ(collectQuestline(7), 0);

  uploadJobs(jobs + R"(<questlines><questline id="8"><job id="1"/></questline></questlines>)");
  handOut();

  EXPECT_EQ(collectQuestline(8), ErrorCode::QUESTLINE_INVALID);
}

// Rewards

TEST_F(Quests, PayOnceWhenComplete) {
  startJobs(R"(<jobs>
      <job id="1" objective="equip" count="1">
        <rewards><item type="currency" id="1" qty="500"/></rewards></job>
      <job id="2" objective="equip" count="1" jobsReq="1"/></jobs>)");
  const int before = gold();
  EXPECT_EQ(collect(1), ErrorCode::JOB_INCOMPLETE);
  EXPECT_EQ(collect(2), ErrorCode::JOB_INVALID) << "it comes after quest 1";

  did({.kind = Deed::EQUIP_PET});

  EXPECT_EQ(collect(1), 0);
  EXPECT_EQ(collect(1), ErrorCode::JOB_LOOTED);
  EXPECT_EQ(gold(), before + 500);
}

struct Rewards : Quests {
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

TEST_F(Rewards, TurnDuplicatePetsIntoBadges) {
  constexpr int NEW_PET = 3, PETS_ACHIEVEMENT = 3;
  const int badges = gradeOf(*server, findPet(*server, NEW_PET)).attribute("shards").as_int();
  const int before = progressOfAchievement(PETS_ACHIEVEMENT);

  const Json given = reward(R"(<item type="pet" id="3" qty="5"/>)");

  ASSERT_THAT(given, SizeIs(2));
  EXPECT_EQ(given[0].at(PET_ID), NEW_PET);
  EXPECT_EQ(given[1], Item(SHARD, NEW_PET, 4 * badges).toJson());
  EXPECT_EQ(progressOfAchievement(PETS_ACHIEVEMENT), before + 5) << "duplicates count, too";
}

// Mistakes in an uploaded data file must not cost players their rewards.
struct FaultyRewards : Quests {
  // The second item doesn't exist until addMissingPet() is called.
  static constexpr const char* ITEMS =
      R"(<item type="currency" id="1" qty="5"/><item type="pet" id="999"/>)";
  void addMissingPet() { server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>"); }

  // Checks that the player can't collect the reward until the missing pet exists.
  void expectDelay(const DALCAction& claim, const Json& values = Json::object()) {
    const int before = gold();
    EXPECT_EQ(client->errorFor(claim, values), ErrorCode::ERROR_IN_CLAIMING_ITEM);
    EXPECT_EQ(gold(), before);

    addMissingPet();

    EXPECT_EQ(client->errorFor(claim, values), 0);
    EXPECT_EQ(gold(), before + 5);
  }
};

TEST_F(FaultyRewards, OfQuestsCanBeCollectedLater) {
  startJobs(std::string("<jobs><job id='1' objective='equip' count='0'><rewards>") + ITEMS +
            "</rewards></job></jobs>");

  expectDelay(JobDALC::GET_LOOT, {{JOB_ID, 1}});
}

TEST_F(FaultyRewards, OfQuestlinesCanBeCollectedLater) {
  startJobs(std::string("<jobs><job id='1' objective='equip' count='0'/></jobs>"
                        "<questlines><questline id='7'><job id='1'/><rewards>") +
            ITEMS + "</rewards></questline></questlines>");
  ASSERT_EQ(collect(1), 0);

  expectDelay(JobDALC::GET_QUESTLINE_LOOT, {{QUESTLINE_ID, 7}});
}

TEST_F(FaultyRewards, OfStarLevelsCanBeCollectedLater) {
  server->data.put("StarLevelBook.xml",
                   std::string("<x><starLevel id='1'/><starLevel id='2' minStars='0'><rewards>") +
                       ITEMS + "</rewards></starLevel></x>");

  expectDelay(CharacterDALC::CLAIM_STAR_REWARDS);
}

TEST_F(FaultyRewards, OfFirstWeekCanBeCollectedLater) {
  server->data.put("DailyBook.xml", std::string("<x><week><reward day='1'><items>") + ITEMS +
                                        "</items></reward></week></x>");

  expectDelay(CharacterDALC::DAILY_REWARD);
}

// It is January 31. The reward for a day of the month expires at midnight, so players get what the
// server can read.
TEST_F(FaultyRewards, OfDayInMonthAreGivenWithoutMisspeltItem) {
  server->change([&] { player().state()[CHARACTER_DAILY_ONE_WEEK] = 1; });  // after the first week
  server->data.put("DailyBook.xml", R"(<x><month month="Jan"><reward day="31"><items>
      <item type="pett" id="1"/><item type="currency" id="1" qty="5"/></items></reward></month></x>)");
  const int before = gold();

  EXPECT_EQ(client->errorFor(CharacterDALC::DAILY_REWARD), 0);

  EXPECT_EQ(gold(), before + 5);
}

// This quest usually pays by itself as soon as it is complete. If it can't, the player has to
// collect the reward.
TEST_F(FaultyRewards, OfAutomaticQuestWaitUntilMisspeltItemIsCorrected) {
  const auto questWith = [](const std::string& type) {
    return "<jobs><job id='1' objective='equip' count='1' paidAtOnce='true'><rewards><item type='" +
           type + "' id='1' qty='5'/></rewards></job></jobs>";
  };
  startJobs(questWith("curency"));
  const int before = gold();

  did({.kind = Deed::EQUIP_PET});
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(1, 1))) << "it must stay active";

  uploadJobs(questWith("currency"));
  EXPECT_EQ(collect(1), 0);
  EXPECT_EQ(gold(), before + 5);
}

TEST_F(FaultyRewards, OfAchievementWaitUntilMisspeltItemIsCorrected) {
  const auto uploadAchievement = [&](const std::string& type) {
    const std::string rewards = "<rewards><item type='" + type + "' id='1' qty='5'/></rewards>",
                      ranks = "<ranks><rank id='1' amtNeeded='1'>" + rewards + "</rank></ranks>";
    server->data.put("AchievementBook.xml", "<x><achievements><achievement id='4' objective='3'>" +
                                                ranks + "</achievement></achievements></x>");
  };
  const int before = gold();

  uploadAchievement("curency");
  did({.kind = Deed::DEFEAT_PETS});
  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), IsEmpty());

  uploadAchievement("currency");
  did({.kind = Deed::DEFEAT_PETS});
  EXPECT_EQ(gold(), before + 5);
}

// Daily tasks

// Contains the tasks to equip and to train a pet, and one for completing both. Another task isn't
// available, because it requires a quest that the player hasn't completed.
struct DailyTasks : Quests {
  DailyTasks() {
    startJobs(R"(<jobs>
        <job id="101" objective="equip" count="1">
          <rewards><item type="currency" id="1" qty="30"/></rewards></job>
        <job id="102" objective="train" count="1"/>
        <job id="103" objective="equip" count="1" jobsReq="1"/>
        <job id="1000" objective="defeat" target="job" count="2"/>
        <dailyJobs><job id="101"/><job id="102"/><job id="103"/><job id="1000"/></dailyJobs></jobs>)");
  }

  static constexpr int EQUIP = 101, TRAIN = 102, COMPLETE_ALL = 1000;
  static constexpr int EQUIP_REWARD = 30;  // in gold
};

TEST_F(DailyTasks, CompletingAllCountsCollectedAndUncollectedTasks) {
  did({.kind = Deed::EQUIP_PET});
  ASSERT_EQ(collect(EQUIP), 0);
  EXPECT_EQ(collect(COMPLETE_ALL), ErrorCode::JOB_INCOMPLETE);

  did({.kind = Deed::TRAIN_PET});

  EXPECT_EQ(collect(COMPLETE_ALL), 0);
}

// On this day there are only two tasks, but the task for completing all of them requires seven.
TEST_F(DailyTasks, CompletingAllIsPossibleOnDaysWithFewTasks) {
  startJobs(R"(<jobs>
      <job id="101" objective="equip" count="1"/><job id="102" objective="train" count="1"/>
      <job id="1000" objective="defeat" target="job" count="7"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="1000"/></dailyJobs></jobs>)");
  did({.kind = Deed::EQUIP_PET});
  EXPECT_EQ(progressOf(COMPLETE_ALL), 1);

  did({.kind = Deed::TRAIN_PET});

  EXPECT_EQ(collect(COMPLETE_ALL), 0);
}

TEST_F(DailyTasks, RestartAtMidnightAndPayUncollectedRewards) {
  did({.kind = Deed::EQUIP_PET});
  const int before = gold();

  tellServer("clock 2027-01-31 23:59:55");
  Loop::step(4000);
  EXPECT_THAT(pushes(JobDALC::DAILY_JOB_RESET), IsEmpty()) << "it isn't midnight yet";
  Loop::step(9000);

  EXPECT_THAT(pushes(JobDALC::DAILY_JOB_RESET), SizeIs(1));
  EXPECT_THAT(activeJobs(), ElementsAre(Pair(EQUIP, 0), Pair(TRAIN, 0), Pair(COMPLETE_ALL, 0)));
  EXPECT_EQ(gold(), before + EQUIP_REWARD);
}

// The rewards of finished tasks are paid when the player returns on the next day. Here the data
// file contains mistakes: there is no item "moon" and no equipment 999.
TEST_F(DailyTasks, MistakesInTheirRewardsDoNotBlockLogIn) {
  startJobs(R"(<jobs>
      <job id="101" objective="equip" count="1"><rewards><item type="moon"/></rewards></job>
      <job id="102" objective="equip" count="1"><rewards>
        <item type="equipment" id="999"/><item type="currency" id="1" qty="30"/></rewards></job>
      <dailyJobs><job id="101"/><job id="102"/></dailyJobs></jobs>)");
  did({.kind = Deed::EQUIP_PET});
  const int before = gold();
  client->leave();

  tellServer("clock 2027-02-01 12:00:00");
  client = logIn("newcomer");

  EXPECT_THAT(activeJobs(), UnorderedElementsAre(Pair(101, 0), Pair(102, 0)));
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
  server->data.put("AchievementBook.xml", R"(<x><achievements>
      <achievement id="4" objective="3" target="pet"><ranks>
        <rank id="1" amtNeeded="25"><rewards><item type="currency" id="1" qty="100"/></rewards></rank>
        <rank id="2" amtNeeded="250"><rewards><item type="currency" id="1" qty="200"/></rewards></rank>
      </ranks></achievement></achievements></x>)");
  const int before = gold();

  did({.kind = Deed::DEFEAT_PETS, .count = 300, .difficulty = 1});  // reaches both ranks at once
  did({.kind = Deed::DEFEAT_PETS});

  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), SizeIs(2));
  EXPECT_EQ(gold(), before + 100 + 200);
}

TEST_F(Quests, AchievementsCountPetsByKindAndItemsByNumber) {
  constexpr int PET_ACHIEVEMENT = 2, ITEM_ACHIEVEMENT = 5;
  constexpr int NEW_PET = 9, SCROLL = 21;

  receive({PET, NEW_PET, 1});
  receive({MATERIAL, SCROLL, 3});

  EXPECT_EQ(progressOfAchievement(PET_ACHIEVEMENT), player().state().at(CHARACTER_PETS).size());
  EXPECT_EQ(progressOfAchievement(ITEM_ACHIEVEMENT), 3);
}

}  // namespace
