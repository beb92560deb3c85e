#include "localserver/game/Quests.h"

#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::UnorderedElementsAre;

namespace {

constexpr int PETS = 8, JOBS = 9, ACCOUNT = 2, ACHIEVEMENTS = 13, COLLECT = 2, COLLECT_LINE = 8;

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

  Player& player() { return *server->sessions.at(0)->player; }
  // Returns "id:progress" for each active job.
  std::vector<std::string> jobs() {
    std::vector<std::string> all;
    for (const Json& job : player().state().at(CHARACTER_JOBS_ACTIVE))
      all.push_back(job.at(JOB_ID).dump() + ":" + job.at(JOB_PROGRESS).dump());
    return all;
  }
  int achieved(int id) {
    return findEntry(player().state().at(CHARACTER_ACHIEVEMENTS), ACHIEVEMENT_ID, id)
        ->at(ACHIEVEMENT_PROGRESS);
  }
  void did(const Deed& deed) {
    server->change([&] { reportDeed(player(), deed); });
    client->catchUp();
  }
  int collect(int job) {
    return errorOf(client->ask(JOBS, COLLECT, ServerObject().setInteger(JOB_ID, job)));
  }
  int collectLine(int id) {
    return errorOf(client->ask(JOBS, COLLECT_LINE, ServerObject().setInteger(QUESTLINE_ID, id)));
  }
  // Returns the messages of this kind that have arrived since the last request.
  std::vector<ServerObject> pushes(int dalc, int action) {
    client->catchUp();
    std::vector<ServerObject> found;
    for (const ServerObject& message : client->messages)
      if (message.getInteger(DALC_ID) == dalc && message.getInteger(ACTION_TYPE) == action)
        found.push_back(message);
    return found;
  }

  Ref<Client> client = make<Client>(*server);
};

TEST_F(Quests, FollowQuestlineAndPayOnce) {
  const auto level = [&](int uid) {
    const ServerObject food = ServerObject().setInteger(PET_UID, uid).setInteger(PET_EXP, 100);
    return errorOf(client->ask(PETS, 7, ServerObject().setObjects(CHARACTER_PETS, {food})));
  };
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 3});
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2, .difficulty = 1});
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  EXPECT_THAT(jobs(), UnorderedElementsAre("1:1", "101:1", "102:0", "1000:1"));
  EXPECT_EQ(collect(1), ErrorCode::JOB_INCOMPLETE);
  EXPECT_EQ(collect(2), ErrorCode::JOB_INVALID);

  did({.kind = Deed::WIN_NODE, .count = 5, .zone = 1, .node = 2});
  EXPECT_EQ(pushes(JOBS, 9).size(), 1u);
  EXPECT_EQ(collect(1), 0);
  EXPECT_EQ(collect(1), ErrorCode::JOB_LOOTED);
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), 1500);
  EXPECT_EQ(collectLine(1), ErrorCode::JOB_INCOMPLETE);

  ASSERT_EQ(level(1), 0);  // the quest is about pet 2
  EXPECT_EQ(collect(2), ErrorCode::JOB_INCOMPLETE);
  ASSERT_EQ(level(2), 0);
  EXPECT_EQ(collect(2), 0);
  EXPECT_EQ(collectLine(5), ErrorCode::QUESTLINE_INVALID);
  EXPECT_EQ(collectLine(1), 0);
  EXPECT_EQ(collectLine(1), ErrorCode::QUESTLINE_LOOTED);
  EXPECT_EQ(player().state().at(CHARACTER_CREDITS), 57);
}

TEST_F(Quests, IncludeProgressMadeBeforeTheyStart) {
  server->data.put("JobBook.xml", R"(<x><jobs>
    <job id="1" objective="level" target="pet" count="1"/>
    <job id="2" objective="defeat" target="zonenode" zoneID="1" nodeID="2" count="1" jobsReq="1"/>
    <job id="3" objective="defeat" target="node" difficulty="1" count="5" jobsReq="1"/>
    <job id="4" objective="fusion" target="pet" count="1" jobsReq="1"/>
    <job id="5" objective="equip" target="pet" count="1" jobsReq="1" anew="true"/>
    <job id="6" objective="fight" target="pvp" count="1" jobsReq="2"/></jobs></x>)");
  server->change([&] { player().state()[CHARACTER_JOBS_ACTIVE] = Json::array(); });
  did({.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
  did({.kind = Deed::WIN_NODE, .count = 3, .zone = 1, .node = 2, .difficulty = 1});
  did({.kind = Deed::FUSE_PET, .count = 2, .pet = 1});
  did({.kind = Deed::EQUIP_PET, .pet = 1});
  did({.kind = Deed::FIGHT_IN_EVENT});
  server->change([&] { handOutJobs(*server, player()); });
  did({.kind = Deed::LEVEL_PET, .pet = 1});
  ASSERT_EQ(collect(1), 0);
  EXPECT_THAT(jobs(), UnorderedElementsAre("2:1", "3:3", "4:1", "5:0"));
  ASSERT_EQ(collect(2), 0);
  EXPECT_THAT(jobs(), UnorderedElementsAre("3:3", "4:1", "5:0", "6:1"));
}

TEST_F(Quests, CountFusionTrainingEquipmentAndPurchases) {
  server->data.put("JobBook.xml", R"(<x><jobs>
    <job id="1" objective="fusion" count="9"/><job id="2" objective="train" count="9"/>
    <job id="3" objective="equip" count="9"/><job id="4" objective="upgrade" count="9"/>
    <job id="5" objective="equiporupgrade" count="9"/>
    <job id="6" objective="spend" target="bundle" count="9"/>
    <job id="7" objective="spend" target="bundle" bundleID="13" count="9"/></jobs></x>)");
  std::vector<int> pieces;
  server->change([&] {
    player().state()[CHARACTER_JOBS_ACTIVE] = Json::array();
    handOutJobs(*server, player());
    for (const Item& item : {Item(CURRENCY, GOLD, 900'000),
                             {CURRENCY, CREDITS, 9000},
                             {SHARD, 1, 500},
                             {SHARD, 9, 500}})
      give(*server, player(), item);
    for (const pugi::xml_node& tier :
         findRecord(*server, "PetBook.xml", "pets", 1).child("training"))
      giveRewards(*server, player(), tier);
    for (int i = 0; i < 2; ++i)
      pieces.push_back(give(*server, player(), Item(EQUIPMENT, 1, 1)).at(EQUIPMENT_UID));
  });
  const auto pet = [] { return ServerObject().setInteger(PET_UID, 1); };
  const auto bundle = [](int id) {
    return ServerObject().setInteger(BUNDLE_ID, id).setInteger(ITEM_QTY, 1);
  };
  const struct {
    int dalc, action;
    ServerObject request;
  } requests[] = {
      {PETS, 13, pet()},
      {PETS, 14, pet()},
      {PETS, 12, ServerObject().setInteger(PET_ID, 9)},
      {PETS, 11, pet().setInteger(EQUIPMENT_SLOT, 0).setInteger(EQUIPMENT_UID, pieces[0])},
      {17, 2,
       ServerObject()
           .setInteger(EQUIPMENT_UID, pieces[0])
           .setIntegers(EQUIPMENT_UIDS, {pieces[1]})},
      {19, 5, bundle(13)},  // buys energy, which doesn't count as a summon
      {19, 5, bundle(2)},
  };
  for (const auto& [dalc, action, request] : requests)
    ASSERT_EQ(errorOf(client->ask(dalc, action, request)), 0) << dalc << "/" << action;
  EXPECT_THAT(jobs(), ElementsAre("1:1", "2:1", "3:1", "4:1", "5:2", "6:1", "7:1"));
  EXPECT_EQ(achieved(2), player().state().at(CHARACTER_PETS).size());
  EXPECT_EQ(achieved(6), 2);
  EXPECT_EQ(achieved(7), 1);
}

TEST_F(Quests, RewardsOpenBagsAndTurnDuplicatePetsIntoBadges) {
  server->data.put("BundleBook.xml", R"(<x><bundle id="2" type="grabbag"><items>
      <item type="gem" id="5"/><item type="pet" id="999"/></items></bundle></x>)");
  pugi::xml_document rewards;
  rewards.load_string(
      "<item type='pet' id='1'/><item type='grabbag' id='2' qty='2'/>"
      "<item type='pet' id='999'/>"  // not in the data files
      "<item type='boost' id='1'/><item type='pet' id='3' qty='3'/>");
  const int pets = achieved(3);
  Json given;
  server->change([&] { given = giveRewards(*server, player(), rewards); });
  ASSERT_EQ(given.size(), 5u);
  EXPECT_EQ(given[0].at(ITEM_TYPE), SHARD);
  EXPECT_EQ(given[2].at(ITEM_TYPE), GEM);  // the contents of grab bag 2
  EXPECT_EQ(countOf(player(), GRABBAG, 2), 0);
  EXPECT_EQ(given[3].at(ITEM_TYPE), PET);
  EXPECT_EQ(given[4].at(ITEM_QTY), 2 * given[0].at(ITEM_QTY).get<int>());
  EXPECT_EQ(achieved(3), pets + 4);
}

// Mistakes in an uploaded data file must not cost players their rewards.
TEST_F(Quests, RewardWithUnknownItemCannotBeCollectedYet) {
  const auto pay = [&](const std::string& pet) {
    const std::string items = "<item type='currency' id='1' qty='5'/>" + pet,
                      rewards = "<rewards>" + items + "</rewards>";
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
    int dalc, action;
    ServerObject request;
  } ways[] = {{JOBS, COLLECT, ServerObject().setInteger(JOB_ID, 1)},
              {JOBS, COLLECT_LINE, ServerObject().setInteger(QUESTLINE_ID, 1)},
              {ACCOUNT, 24, {}},
              {ACCOUNT, 14, {}}};
  const auto pets = [&] { return player().state().at(CHARACTER_PETS).size(); };
  const std::size_t before = pets();
  const int gold = player().state().at(CHARACTER_GOLD);
  for (const char* slip : {"<item type='pett' id='1'/>", "<item type='pet' id='999'/>"}) {
    pay(slip);
    for (const auto& [dalc, action, request] : ways)
      EXPECT_EQ(errorOf(client->ask(dalc, action, request)), ErrorCode::ERROR_IN_CLAIMING_ITEM);
  }
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold);

  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  for (const auto& [dalc, action, request] : ways)
    EXPECT_EQ(errorOf(client->ask(dalc, action, request)), 0) << dalc << "/" << action;
  EXPECT_EQ(pets(), before + 1);  // further copies of the pet become badges
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold + 5 * std::ssize(ways));
}

TEST_F(Quests, MisspelledItemDelaysAutomaticButNotDailyRewards) {
  const std::string items = "<item type='pett' id='1'/><item type='currency' id='1' qty='5'/>",
                    rewards = "<rewards>" + items + "</rewards>";
  server->data.put("JobBook.xml",
                   "<x><jobs><job id='1' objective='equip' count='1' paidAtOnce='true'>" + rewards +
                       "</job></jobs></x>");
  server->data.put("AchievementBook.xml",
                   "<x><achievements><achievement id='4' objective='3'><ranks>"
                   "<rank id='1' amtNeeded='1'>" +
                       rewards + "</rank></ranks></achievement></achievements></x>");
  const auto offer = [&](const std::string& items) {
    server->data.put("DailyBook.xml", "<x><month month='Jan'><reward day='31'><items>" + items +
                                          "</items></reward></month></x>");
  };
  const int gold = player().state().at(CHARACTER_GOLD);
  did({.kind = Deed::EQUIP_PET});
  did({.kind = Deed::DEFEAT_PETS, .count = 2});
  EXPECT_THAT(jobs(), testing::Contains("1:1"));
  EXPECT_EQ(achieved(4), 2);
  EXPECT_THAT(pushes(ACHIEVEMENTS, 1), IsEmpty());
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold);

  server->change([&] { player().state()[CHARACTER_DAILY_ONE_WEEK] = 1; });
  offer("<item type='pett' id='1'/>");  // an invalid reward stays unclaimed
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 14)), ErrorCode::ERROR_IN_CLAIMING_ITEM);
  offer(items);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 14)), 0);
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold + 5);
}

TEST_F(Quests, StepsOfQuestlineOpenOneByOne) {
  server->data.put("JobBook.xml", R"(<x><jobs>
    <job id="1" objective="equip" count="1"/><job id="2" objective="facebook" target="fblike" count="1"/>
    <job id="3" objective="equip" count="1"/><job id="4" objective="equip" count="1"/>
    <job id="5" objective="equip" count="1" jobsReq="1"/>
    <job id="O" objective="facebook" target="fblike" count="1"/></jobs><questlines>
    <questline id="7"><job id="1"/></questline>
    <questline id="8"><job id="1"/><job id="1"/><job id="2"/><job id="99"/><job id="3"/><job id="4"/>
    <job id="5"/></questline></questlines></x>)");
  const auto begun = [&] {
    server->change([&] { handOutJobs(*server, player()); });
    std::vector<int> lines;
    for (const Json& line : player().state().at(QUESTLINE_QUESTLINES))
      lines.push_back(line.at(QUESTLINE_ID));
    return lines;
  };
  // Simulates a player who started playing before questlines existed.
  server->change([&] { player().state()[QUESTLINE_QUESTLINES] = Json::array(); });
  did({.kind = Deed::EQUIP_PET});
  ASSERT_EQ(collect(1), 0);
  EXPECT_THAT(begun(), ElementsAre(8));  // questline 7 is already finished
  EXPECT_THAT(jobs(), UnorderedElementsAre("101:0", "102:0", "1000:0", "0:0", "2:0", "3:1", "5:1"));
  ASSERT_EQ(collect(3), 0);
  EXPECT_THAT(jobs(), testing::Contains("4:1"));
}

TEST_F(Quests, TutorialFinishesOnlyQuestsItFulfills) {
  const std::string level = "objective='level' count='1'", wins = "objective='defeat' count='100'",
                    summon = "objective='spend' target='bundle' count=";
  const struct {
    std::string second, fourth;
    std::vector<std::string> left;
  } cases[] = {{wins, summon + "'3'", {"2:0", "4:1"}}, {level, summon + "'1'", {}}};
  for (const auto& [second, fourth, left] : cases) {
    server->data.put("JobBook.xml", "<x><jobs><job id='2' target='node' " + second +
                                        "/><job id='4' " + fourth + "/></jobs></x>");
    server->change([&] {
      player().state().erase("_gift");
      player().state()[CHARACTER_JOBS_ACTIVE] = Json::array();
      handOutJobs(*server, player());
    });
    const auto closedProfile = ServerObject().setInteger(RAIL_ID, 1).setInteger(TUTORIAL_STEP, 11);
    client->ask(ACCOUNT, 27, closedProfile);
    EXPECT_EQ(errorOf(client->ask(ACCOUNT, 31)), 0);
    EXPECT_EQ(jobs(), left);
  }
}

TEST_F(Quests, DailyCounterFinishesWhenNoTasksAreLeft) {
  const auto begin = [&](const std::string& day) {
    server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="1" objective="defeat" target="job" count="9"/>
      <job id="101" objective="equip" count="1"/><job id="102" objective="train" count="1"/>
      <job id="1000" objective="defeat" target="job" count="7"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="1000"/></dailyJobs></jobs></x>)");
    tellServer("clock " + day);
    server->change([&] { handOutJobs(*server, player()); });
  };
  begin("2027-02-01 12:00:00");
  did({.kind = Deed::EQUIP_PET});
  EXPECT_THAT(jobs(), testing::IsSupersetOf({"101:1", "102:0", "1000:1"}));
  did({.kind = Deed::TRAIN_PET});
  EXPECT_THAT(jobs(), testing::Contains("1000:7"));
  EXPECT_EQ(collect(1), ErrorCode::JOB_INCOMPLETE);  // only the daily counter is complete

  replaceInData("VariableBook.xml", "<completeAllTasksJobID>1000</completeAllTasksJobID>", "");
  begin("2027-02-02 12:00:00");
  EXPECT_THAT(jobs(), UnorderedElementsAre(testing::StartsWith("1:"), "101:0", "102:0"));
}

TEST_F(Quests, DailyTasksRestartAtMidnight) {
  did({.kind = Deed::WIN_NODE});
  EXPECT_EQ(collect(101), 0);
  did({.kind = Deed::BUY_BUNDLE, .bundle = 5});
  EXPECT_EQ(collect(1000), ErrorCode::JOB_INCOMPLETE);
  did({.kind = Deed::BUY_BUNDLE, .bundle = 4});
  EXPECT_EQ(collect(1000), 0);

  const int gold = player().state().at(CHARACTER_GOLD);
  tellServer("clock 2027-01-31 23:59:55");
  Loop::step(4000);
  EXPECT_THAT(pushes(JOBS, 5), IsEmpty());
  Loop::step(9000);
  ASSERT_EQ(pushes(JOBS, 5).size(), 1u);
  EXPECT_THAT(pushes(JOBS, 5)[0].getIntegers(CHARACTER_JOBS_COMPLETE), IsEmpty());
  EXPECT_THAT(jobs(), UnorderedElementsAre("1:0", "101:0", "102:0", "1000:0"));
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold + 30);  // includes the uncollected reward
}

TEST_F(Quests, UnpayableTaskDoesNotBlockLogIn) {
  server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="101" objective="defeat" target="node" count="1"><rewards><item type="moon"/></rewards></job>
      <job id="102" objective="defeat" target="node" count="1"><rewards>
        <item type="equipment" id="999"/><item type="currency" id="1" qty="30"/></rewards></job>
      <job id="1000" objective="defeat" target="job" count="2"/>
      <dailyJobs><job id="101"/><job id="102"/><job id="1000"/></dailyJobs></jobs></x>)");
  did({.kind = Deed::WIN_NODE});
  const int gold = player().state().at(CHARACTER_GOLD);
  client = nullptr;
  tellServer("clock +7200");
  client = logIn("newcomer");
  EXPECT_THAT(jobs(), UnorderedElementsAre("1:0", "101:0", "102:0", "1000:0"));
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), gold + 30);
}

TEST_F(Quests, AchievementRanksPayOnceAndIgnoreRejectedDeeds) {
  server->change([&] {
    reportDeed(player(), {.kind = Deed::DEFEAT_PETS, .count = 300});
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  });
  EXPECT_THAT(pushes(ACHIEVEMENTS, 1), IsEmpty());
  did({.kind = Deed::DEFEAT_PETS, .count = 300, .difficulty = 1});
  did({.kind = Deed::DEFEAT_PETS, .count = 1});
  std::vector<int> ranks;
  for (const ServerObject& push : pushes(ACHIEVEMENTS, 1))
    ranks.push_back(push.getInteger(ACHIEVEMENT_RANK));
  EXPECT_THAT(ranks, ElementsAre(1, 2));
  EXPECT_EQ(player().state().at(CHARACTER_GOLD), 2000);
  EXPECT_EQ(countOf(player(), MATERIAL, 21), 3);
  // Rewards for a rank count towards the achievement for collecting items.
  const Json* items = findEntry(player().state().at(CHARACTER_ACHIEVEMENTS), ACHIEVEMENT_ID, 5);
  EXPECT_EQ(items->at(ACHIEVEMENT_PROGRESS), 3);
}

}  // namespace
