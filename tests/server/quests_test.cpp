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
using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::IsSupersetOf,
    testing::SizeIs, testing::StartsWith, testing::UnorderedElementsAre;

namespace {

struct Quests : WithServer {
  Quests() {
    server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="1" objective="defeat" target="zonenode" zoneID="1" nodeID="2" count="2">
        <rewards><item type="currency" id="1" qty="500"/></rewards></job>
      <job id="2" objective="level" target="pet" petID="2" count="1" jobsReq="1"/>
      <job id="3" objective="feed" count="1"/>
      <job id="4" objective="level" target="pet" count="1" jobsReq=",1"/>
      <job id="101" objective="defeat" target="node" difficulty="-1" count="1"/>
      <job id="102" objective="spend" target="bundle" bundleID="4" count="1">
        <rewards><item type="currency" id="1" qty="30"/></rewards></job>
      <job id="103" objective="defeat" target="node" difficulty="1" count="1" jobsReq="2"/>
      <job id="1000" objective="defeat" target="job" count="2"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="103"/><job id="1000"/></dailyJobs></jobs>
      <questlines><questline id="1"><job id="1"/><job id="2"/>
        <rewards><item type="currency" id="2" qty="7"/></rewards></questline></questlines></x>)");
    tellServer("clock 2027-01-31 23:00:00");
    client->logIn("newcomer@local.test");
  }

  Player& player() { return account("newcomer"); }
  int gold() { return countOf(player(), CURRENCY, GOLD); }
  // Changes a value of the player.
  void set(std::string_view key, const Json& value) {
    server->change([&] { player().state()[key] = value; });
  }

  // Returns "id:progress" for each active job.
  std::vector<std::string> jobs() {
    std::vector<std::string> all;
    for (const Json& job : player().state().at(CHARACTER_JOBS_ACTIVE))
      all.push_back(job.at(JOB_ID).dump() + ":" + job.at(JOB_PROGRESS).dump());
    return all;
  }
  // Replaces all quests, and gives the player the new ones.
  void startQuests(const std::string& jobBook) {
    server->data.put("JobBook.xml", jobBook);
    set(CHARACTER_JOBS_ACTIVE, Json::array());
    handOut();
  }
  void handOut() {
    server->change([&] { handOutJobs(*server, player()); });
  }
  int progressOfAchievement(int id) {
    return findEntry(player().state().at(CHARACTER_ACHIEVEMENTS), ACHIEVEMENT_ID, id)
        ->at(ACHIEVEMENT_PROGRESS);
  }

  void did(const Deed& deed) {
    server->change([&] { reportDeed(player(), deed); });
    client->catchUp();
  }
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
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 3});
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2, .difficulty = 1});
  EXPECT_THAT(jobs(), Contains("1:0"));

  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  EXPECT_THAT(jobs(), Contains("1:1"));

  did({.kind = Deed::WIN_NODE, .count = 5, .zone = 1, .node = 2});
  EXPECT_THAT(jobs(), Contains("1:2")) << "the quest requires no more";
  EXPECT_TRUE(client->heard(JobDALC::JOB_SLIDEOUT, {{JOB_ID, 1}}));
  EXPECT_FALSE(client->heard(JobDALC::JOB_SLIDEOUT, {{JOB_ID, 1}})) << "it is announced once";
}

TEST_F(Quests, IncludeProgressMadeBeforeTheyStart) {
  startQuests(R"(<x><jobs>
    <job id="1" objective="level" target="pet" count="1"/>
    <job id="2" objective="defeat" target="zonenode" zoneID="1" nodeID="2" count="1" jobsReq="1"/>
    <job id="3" objective="defeat" target="node" difficulty="1" count="5" jobsReq="1"/>
    <job id="4" objective="fusion" target="pet" count="1" jobsReq="1"/>
    <job id="5" objective="equip" target="pet" count="1" jobsReq="1" anew="true"/>
    <job id="6" objective="fight" target="pvp" count="1" jobsReq="2"/></jobs></x>)");
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  did({.kind = Deed::WIN_NODE, .count = 3, .zone = 1, .node = 2, .difficulty = 1});
  did({.kind = Deed::FUSE_PET, .count = 2, .pet = 1});
  did({.kind = Deed::EQUIP_PET, .pet = 1});
  did({.kind = Deed::FIGHT_IN_EVENT});

  did({.kind = Deed::LEVEL_PET, .pet = 1});
  ASSERT_EQ(collect(1), 0);
  EXPECT_THAT(jobs(), UnorderedElementsAre("2:1", "3:3", "4:1", "5:0")) << "quest 5 starts anew";

  ASSERT_EQ(collect(2), 0);
  EXPECT_THAT(jobs(), UnorderedElementsAre("3:3", "4:1", "5:0", "6:1"));
}

TEST_F(Quests, CountFusionTrainingEquipmentAndPurchases) {
  constexpr int ENERGY_BUNDLE = 13, CHEST = 2;
  startQuests(R"(<x><jobs>
    <job id="1" objective="fusion" count="9"/><job id="2" objective="train" count="9"/>
    <job id="3" objective="equip" count="9"/><job id="4" objective="upgrade" count="9"/>
    <job id="5" objective="equiporupgrade" count="9"/>
    <job id="6" objective="spend" target="bundle" count="9"/>
    <job id="7" objective="spend" target="bundle" bundleID="13" count="9"/></jobs></x>)");
  Json piece, sacrifice;
  server->change([&] {
    for (const Item& price : {Item(CURRENCY, GOLD, 900'000), Item(CURRENCY, CREDITS, 9000),
                              Item(SHARD, 1, 500), Item(SHARD, 9, 500)})
      give(*server, player(), price);
    const pugi::xml_node pet = findRecord(*server, "PetBook.xml", "pets", 1);
    for (const pugi::xml_node& tier : pet.child("training")) giveRewards(*server, player(), tier);
    piece = give(*server, player(), Item(EQUIPMENT, 1, 1)).at(EQUIPMENT_UID);
    sacrifice = give(*server, player(), Item(EQUIPMENT, 1, 1)).at(EQUIPMENT_UID);
  });

  client->ask(PetDALC::SHARD_FUSE, {{PET_UID, 1}});
  client->ask(PetDALC::TRAIN, {{PET_UID, 1}});
  client->ask(PetDALC::SUMMON, {{PET_ID, 9}});
  client->ask(PetDALC::SET_EQUIPMENT_SLOT,
              {{PET_UID, 1}, {EQUIPMENT_SLOT, 0}, {EQUIPMENT_UID, piece}});
  client->ask(EquipmentDALC::UPGRADE_QUALITY,
              {{EQUIPMENT_UID, piece}, {EQUIPMENT_UIDS, Json::array({sacrifice})}});
  client->ask(BundleDALC::BUY_ITEM, {{BUNDLE_ID, ENERGY_BUNDLE}, {ITEM_QTY, 1}});
  client->ask(BundleDALC::BUY_ITEM, {{BUNDLE_ID, CHEST}, {ITEM_QTY, 1}});

  // The energy doesn't count for quest 6, which needs a bundle that can contain a pet.
  EXPECT_THAT(jobs(), ElementsAre("1:1", "2:1", "3:1", "4:1", "5:2", "6:1", "7:1"));
  constexpr int KINDS_OF_PETS = 2, PET_IMPROVEMENTS = 6, UPGRADES = 7;
  EXPECT_EQ(progressOfAchievement(KINDS_OF_PETS), player().state().at(CHARACTER_PETS).size());
  EXPECT_EQ(progressOfAchievement(PET_IMPROVEMENTS), 2);
  EXPECT_EQ(progressOfAchievement(UPGRADES), 1);
}

TEST_F(Quests, TutorialFinishesOnlyQuestsItFulfills) {
  constexpr int LEVEL_STEP = 11;  // ends with the quest to raise a pet's level
  const struct {
    std::string second, fourth;
    std::vector<std::string> left;
  } cases[] = {{"objective='defeat' target='node' count='100'",
                "objective='spend' target='bundle' count='3'",
                {"2:0", "4:1"}},
               {"objective='level' target='node' count='1'",
                "objective='spend' target='bundle' count='1'",
                {}}};
  for (const auto& [second, fourth, left] : cases) {
    set("_gift", false);
    startQuests("<x><jobs><job id='2' " + second + "/><job id='4' " + fourth + "/></jobs></x>");

    client->ask(CharacterDALC::UPDATE_TUTORIAL_STATUS, {{RAIL_ID, 1}, {TUTORIAL_STEP, LEVEL_STEP}});
    client->ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);  // counts as buying a bundle with a pet

    EXPECT_EQ(jobs(), left);
  }
}

// Questlines

TEST_F(Quests, PayOnceWhenComplete) {
  EXPECT_EQ(collect(1), ErrorCode::JOB_INCOMPLETE);
  EXPECT_EQ(collect(2), ErrorCode::JOB_INVALID) << "it comes after quest 1";
  did({.kind = Deed::WIN_NODE, .count = 2, .zone = 1, .node = 2});
  const int before = gold();

  EXPECT_EQ(collect(1), 0);
  EXPECT_EQ(collect(1), ErrorCode::JOB_LOOTED);

  EXPECT_EQ(gold(), before + 500);
}

TEST_F(Quests, QuestlinePaysOnceAfterItsLastQuest) {
  const auto raise = [&](int pet) {
    const Json food = {{PET_UID, pet}, {PET_EXP, 100}};
    client->ask(PetDALC::USE_EXP, {{CHARACTER_PETS, Json::array({food})}});
  };
  did({.kind = Deed::WIN_NODE, .count = 2, .zone = 1, .node = 2});
  ASSERT_EQ(collect(1), 0);
  raise(1);  // quest 2 is about pet 2
  EXPECT_EQ(collect(2), ErrorCode::JOB_INCOMPLETE);
  EXPECT_EQ(collectQuestline(1), ErrorCode::JOB_INCOMPLETE);
  raise(2);
  ASSERT_EQ(collect(2), 0);
  const int diamonds = countOf(player(), CURRENCY, CREDITS);

  EXPECT_EQ(collectQuestline(1), 0);
  EXPECT_EQ(collectQuestline(1), ErrorCode::QUESTLINE_LOOTED);
  EXPECT_EQ(collectQuestline(5), ErrorCode::QUESTLINE_INVALID);

  EXPECT_EQ(countOf(player(), CURRENCY, CREDITS), diamonds + 7);
}

TEST_F(Quests, StepsOfQuestlineOpenOneByOne) {
  // Social quests and the missing quest 99 don't block those that follow.
  server->data.put("JobBook.xml", R"(<x><jobs>
    <job id="1" objective="equip" count="1"/><job id="2" objective="facebook" target="fblike" count="1"/>
    <job id="3" objective="equip" count="1"/><job id="4" objective="equip" count="1"/>
    <job id="5" objective="equip" count="1" jobsReq="1"/>
    <job id="O" objective="facebook" target="fblike" count="1"/></jobs><questlines>
    <questline id="7"><job id="1"/></questline>
    <questline id="8"><job id="1"/><job id="1"/><job id="2"/><job id="99"/><job id="3"/><job id="4"/>
    <job id="5"/></questline></questlines></x>)");
  // Simulates a player who started playing before questlines existed.
  set(QUESTLINE_QUESTLINES, Json::array());
  did({.kind = Deed::EQUIP_PET});

  ASSERT_EQ(collect(1), 0);
  handOut();

  EXPECT_THAT(jobs(), UnorderedElementsAre("101:0", "102:0", "1000:0", "0:0", "2:0", "3:1", "5:1"));
  const Json& questlines = player().state().at(QUESTLINE_QUESTLINES);
  ASSERT_THAT(questlines, SizeIs(1)) << "questline 7 is already finished";
  EXPECT_EQ(questlines[0].at(QUESTLINE_ID), 8);

  ASSERT_EQ(collect(3), 0);
  EXPECT_THAT(jobs(), Contains("4:1"));
}

// Rewards

TEST_F(Quests, RewardsOpenBagsAndTurnDuplicatePetsIntoBadges) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="2" type="grabbag"><items>
      <item type="gem" id="5"/><item type="pet" id="999"/></items></bundle></x>)");
  pugi::xml_document rewards;
  rewards.load_string(R"(
      <item type="pet" id="1"/><item type="grabbag" id="2" qty="2"/>
      <item type="pet" id="999"/><item type="boost" id="1"/><item type="pet" id="3" qty="3"/>)");
  constexpr int PETS_RECEIVED = 3;
  const int before = progressOfAchievement(PETS_RECEIVED);

  Json given;
  server->change([&] { given = giveRewards(*server, player(), rewards); });

  // Pet 999 and the boost aren't in the data files.
  std::vector<int> types;
  for (const Json& item : given) types.push_back(item.at(ITEM_TYPE));
  ASSERT_THAT(types, ElementsAre(SHARD, GEM, GEM, PET, SHARD));
  const int badgesForOne = given[0].at(ITEM_QTY);
  EXPECT_EQ(given[4].at(ITEM_QTY), 2 * badgesForOne);
  EXPECT_EQ(countOf(player(), GRABBAG, 2), 0);
  EXPECT_EQ(progressOfAchievement(PETS_RECEIVED), before + 1 + 3) << "duplicates count, too";
}

// Mistakes in an uploaded data file must not cost players their rewards.
TEST_F(Quests, RewardWithUnknownItemCannotBeCollectedYet) {
  const auto uploadRewards = [&](const std::string& pet) {
    const std::string items = "<item type='currency' id='1' qty='5'/>" + pet;
    const std::string rewards = "<rewards>" + items + "</rewards>";
    server->data.put("JobBook.xml", "<x><jobs><job id='1' count='0'>" + rewards +
                                        "</job><dailyJobs/></jobs><questlines><questline id='1'>" +
                                        rewards + "</questline></questlines></x>");
    server->data.put("StarLevelBook.xml", "<x><starLevel id='1'/><starLevel id='2' minStars='0'>" +
                                              rewards + "</starLevel></x>");
    server->data.put("DailyBook.xml",
                     "<x><week><reward day='7'/></week><week><reward day='1'><items>" + items +
                         "</items></reward></week></x>");
  };
  const struct {
    DALCAction request;
    Json values = Json::object();
  } claims[] = {{JobDALC::GET_LOOT, {{JOB_ID, 1}}},
                {JobDALC::GET_QUESTLINE_LOOT, {{QUESTLINE_ID, 1}}},
                {CharacterDALC::CLAIM_STAR_REWARDS},
                {CharacterDALC::DAILY_REWARD}};
  const std::size_t pets = player().state().at(CHARACTER_PETS).size();
  const int before = gold();

  for (const char* mistake : {"<item type='pett' id='1'/>", "<item type='pet' id='999'/>"}) {
    uploadRewards(mistake);
    for (const auto& [request, values] : claims)
      EXPECT_EQ(client->errorFor(request, values), ErrorCode::ERROR_IN_CLAIMING_ITEM) << mistake;
  }
  EXPECT_EQ(gold(), before);

  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  for (const auto& [request, values] : claims)
    EXPECT_EQ(client->errorFor(request, values), 0) << request.dalc << "/" << request.code;
  EXPECT_THAT(player().state().at(CHARACTER_PETS), SizeIs(pets + 1)) << "copies become badges";
  EXPECT_EQ(gold(), before + 5 * std::ssize(claims));
}

TEST_F(Quests, MisspeltItemDelaysAutomaticRewards) {
  const std::string rewards =
      "<rewards><item type='pett' id='1'/><item type='currency' id='1' qty='5'/></rewards>";
  server->data.put("JobBook.xml",
                   "<x><jobs><job id='1' objective='equip' count='1' paidAtOnce='true'>" + rewards +
                       "</job></jobs></x>");
  server->data.put("AchievementBook.xml",
                   "<x><achievements><achievement id='4' objective='3'><ranks>"
                   "<rank id='1' amtNeeded='1'>" +
                       rewards + "</rank></ranks></achievement></achievements></x>");
  const int before = gold();

  did({.kind = Deed::EQUIP_PET});
  did({.kind = Deed::DEFEAT_PETS, .count = 2});

  EXPECT_THAT(jobs(), Contains("1:1"));
  EXPECT_EQ(progressOfAchievement(4), 2);
  EXPECT_THAT(pushes(AchievementDALC::GET_REWARD), IsEmpty());
  EXPECT_EQ(gold(), before);
}

TEST_F(Quests, DailyRewardOfMonthSkipsMisspeltItem) {
  set(CHARACTER_DAILY_ONE_WEEK, 1);
  const auto offer = [&](const std::string& items) {
    server->data.put("DailyBook.xml", "<x><month month='Jan'><reward day='31'><items>" + items +
                                          "</items></reward></month></x>");
  };
  const int before = gold();

  offer("<item type='pett' id='1'/>");
  EXPECT_EQ(client->errorFor(CharacterDALC::DAILY_REWARD), ErrorCode::ERROR_IN_CLAIMING_ITEM)
      << "there is nothing else to give";

  offer("<item type='pett' id='1'/><item type='currency' id='1' qty='5'/>");
  EXPECT_EQ(client->errorFor(CharacterDALC::DAILY_REWARD), 0);
  EXPECT_EQ(gold(), before + 5);
}

// Daily tasks

struct DailyTasks : Quests {
  static constexpr int COUNTER = 1000;  // the task that counts the other tasks
};

TEST_F(DailyTasks, CounterRequiresOtherTasks) {
  did({.kind = Deed::WIN_NODE});
  EXPECT_EQ(collect(101), 0);
  did({.kind = Deed::BUY_BUNDLE, .bundle = 5});
  EXPECT_EQ(collect(COUNTER), ErrorCode::JOB_INCOMPLETE) << "task 102 needs bundle 4";

  did({.kind = Deed::BUY_BUNDLE, .bundle = 4});

  EXPECT_EQ(collect(COUNTER), 0);
}

TEST_F(DailyTasks, CounterFinishesWhenNoTasksAreLeft) {
  server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="1" objective="defeat" target="job" count="9"/>
      <job id="101" objective="equip" count="1"/><job id="102" objective="train" count="1"/>
      <job id="1000" objective="defeat" target="job" count="7"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="1000"/></dailyJobs></jobs></x>)");
  tellServer("clock 2027-02-01 12:00:00");
  handOut();
  did({.kind = Deed::EQUIP_PET});
  EXPECT_THAT(jobs(), IsSupersetOf({"101:1", "102:0", "1000:1"}));

  did({.kind = Deed::TRAIN_PET});

  EXPECT_THAT(jobs(), Contains("1000:7"));
  EXPECT_EQ(collect(1), ErrorCode::JOB_INCOMPLETE) << "only the daily counter is complete";

  replaceInData("VariableBook.xml", "<completeAllTasksJobID>1000</completeAllTasksJobID>", "");
  tellServer("clock 2027-02-02 12:00:00");
  handOut();
  EXPECT_THAT(jobs(), UnorderedElementsAre(StartsWith("1:"), "101:0", "102:0"))
      << "there is no counter any more";
}

TEST_F(DailyTasks, RestartAtMidnightAndPayUncollectedRewards) {
  did({.kind = Deed::BUY_BUNDLE, .bundle = 4});
  const int before = gold();

  tellServer("clock 2027-01-31 23:59:55");
  Loop::step(4000);
  EXPECT_THAT(pushes(JobDALC::DAILY_JOB_RESET), IsEmpty());
  Loop::step(9000);

  ASSERT_THAT(pushes(JobDALC::DAILY_JOB_RESET), SizeIs(1));
  EXPECT_THAT(pushes(JobDALC::DAILY_JOB_RESET)[0].getIntegers(CHARACTER_JOBS_COMPLETE), IsEmpty());
  EXPECT_THAT(jobs(), UnorderedElementsAre("1:0", "101:0", "102:0", "1000:0"));
  EXPECT_EQ(gold(), before + 30);
}

TEST_F(DailyTasks, UnpayableTaskDoesNotBlockLogIn) {
  server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="101" objective="defeat" target="node" count="1"><rewards><item type="moon"/></rewards></job>
      <job id="102" objective="defeat" target="node" count="1"><rewards>
        <item type="equipment" id="999"/><item type="currency" id="1" qty="30"/></rewards></job>
      <job id="1000" objective="defeat" target="job" count="2"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="1000"/></dailyJobs></jobs></x>)");
  did({.kind = Deed::WIN_NODE});
  const int before = gold();
  client = nullptr;

  tellServer("clock +7200");  // the next day
  client = logIn("newcomer");

  EXPECT_THAT(jobs(), UnorderedElementsAre("1:0", "101:0", "102:0", "1000:0"));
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
  const int before = gold();

  did({.kind = Deed::DEFEAT_PETS, .count = 300, .difficulty = 1});
  did({.kind = Deed::DEFEAT_PETS, .count = 1});

  std::vector<int> ranks;
  for (const ServerObject& push : pushes(AchievementDALC::GET_REWARD))
    ranks.push_back(push.getInteger(ACHIEVEMENT_RANK));
  EXPECT_THAT(ranks, ElementsAre(1, 2));
  EXPECT_EQ(gold(), before + 1000);
  EXPECT_EQ(countOf(player(), MATERIAL, 21), 3);
  constexpr int ITEMS_RECEIVED = 5;
  EXPECT_EQ(progressOfAchievement(ITEMS_RECEIVED), 3) << "the rewards count, too";
}

}  // namespace
