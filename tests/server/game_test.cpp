#include <limits>
#include <random>

#include "dalcs/CharacterDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/book/Catalogues.h"
#include "model/character/CharProfileData.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::SizeIs, testing::Test;

namespace {

constexpr int ACCOUNT = 2, PETS = 8, EQUIPMENTS = 17;  // values of DALC_ID

struct Game : WithServer {
  Game() {
    Catalogues::build(client->login);
    client->logIn("veteran@local.test");
  }

  Json& state() { return account("veteran").state(); }
  Json& pet(int uid) { return *findEntry(state().at(CHARACTER_PETS), PET_UID, uid); }
  int shards(int pet) { return countOf(account("veteran"), SHARD, pet); }

  Ref<Client> client = make<Client>(*server);
};

constexpr const char* grades = R"(<x><raritys><rarity link="1star" shards="10" trainingGold="500"/>
    <rarity link="2star" shards="20" fusionGold="1000"/>
    <rarity link="3star" shards="40" fusionGold="4000" unbindCostGold="500"/></raritys></x>)";

ServerObject of(std::string_view key, int value) { return ServerObject().setInteger(key, value); }
ServerObject of(std::string_view key, const std::string& text) {
  return ServerObject().setString(key, text);
}

}  // namespace

TEST_F(Game, FirstNameIsFreeAndLaterOnesCostDiamonds) {
  client->logIn("newcomer@local.test");
  Player& player = account("newcomer");
  player.state()[CHARACTER_CREDITS] = 60;
  server->accounts.save();
  server->data.put("ServiceBook.xml", R"(<x><services><service id="1" type="energy"/>
      <service id="2" type="name_change" costCredits="90"/>
      <service id="3" type="name_change" costCredits="50"/>
      <service id="0" type="name_change" costCredits="10"/></services></x>)");
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 5, of(CHARACTER_NAME, "a b"))),
            ErrorCode::INVALID_PLAYER_NAME);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 5, of(CHARACTER_NAME, "ROWAN"))), ErrorCode::NAME_IN_USE);
  EXPECT_EQ(client->ask(ACCOUNT, 5, of(CHARACTER_NAME, "Fern")).getString(CHARACTER_NAME), "Fern");
  ASSERT_THAT(client->messages, SizeIs(2));
  EXPECT_EQ(client->messages[1].dump(), R"({"act0":27,"dal0":2,"rail0":1,"tut0":2})");
  EXPECT_EQ(player.state()[TUTORIAL_ALL_RAILS][0][TUTORIAL_STEPS_COMPLETED][2], true);
  EXPECT_NE(errorOf(client->ask(ACCOUNT, 5, of(CHARACTER_NAME, "Moss"))), 0);

  const auto rename = [&](int service, const std::string& name) {
    return client->ask(
        3, 2, of(ITEM_ID, service).setInteger(CURRENCY_ID, 2).setString(SERVICE_DATA, name));
  };
  EXPECT_EQ(rename(3, "Moss").getInteger(CHARACTER_CREDITS), 10);
  EXPECT_NE(errorOf(rename(3, "Ivy")), 0);  // the cheaper service can be used only once
  EXPECT_EQ(errorOf(rename(2, "Ivy")), ErrorCode::INSUFFICIENT_FUNDS);
  EXPECT_EQ(player.state()[CHARACTER_NAME], "Moss");

  const ServerObject names = client->ask(ACCOUNT, 33, of(CHARACTER_ID, player.id));
  ASSERT_THAT(names.getObjects(PRIOR_NAMES), SizeIs(1));
  EXPECT_EQ(names.getObjects(PRIOR_NAMES)[0].getString(PREVIOUS_NAME), "Fern");
  EXPECT_NE(errorOf(client->ask(ACCOUNT, 33, of(CHARACTER_ID, account("veteran").id))), 0);

  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 12, of(CHARACTER_PLAYER_ID, "k100002"))),
            ErrorCode::PLAYER_ID_TAKEN);
  EXPECT_EQ(
      client->ask(ACCOUNT, 12, of(CHARACTER_PLAYER_ID, "moss-1")).getString(CHARACTER_PLAYER_ID),
      "moss-1");
}

TEST_F(Game, OtherPlayersSeeOnlyPublicProfile) {
  client->logIn("newcomer@local.test");
  const int id = account("veteran").id;
  const ServerObject profile = client->ask(ACCOUNT, 17, of(CHARACTER_ID, id));
  const CharProfileData data = CharProfileData::fromEsObject(profile);
  EXPECT_EQ(data.name, "Rowan");
  EXPECT_GT(data.zoneStars, 100);
  ASSERT_THAT(data.topPets, SizeIs(4));
  EXPECT_EQ(data.topPets[0]->level(), 55);
  EXPECT_GT(data.topPets[0]->powerlevel(), 100);
  EXPECT_FALSE(data.topPets[0]->equipment().at(1));  // each piece keeps its slot
  EXPECT_TRUE(data.topPets[0]->equipment().at(2));
  for (std::string_view key : {CHARACTER_GOLD, CHARACTER_EMAIL, CHARACTER_INVENTORY_ITEMS})
    EXPECT_FALSE(profile.has(key)) << key;
  EXPECT_EQ(
      client->ask(ACCOUNT, 17, of(CHARACTER_PLAYER_ID, data.playerID)).getInteger(CHARACTER_ID),
      id);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 17, of(CHARACTER_ID, 99))),
            ErrorCode::PLAYER_DOESNT_EXIST);
}

TEST_F(Game, DailyRewardIsGrantedOncePerDay) {
  client->logIn("newcomer@local.test");
  const struct {
    double days;
    int day;
    bool week, granted;
  } cases[] = {
      {0, 1, true, true},    {0.5, 1, true, false}, {1, 2, true, true},
      {5, 3, true, true},    {6, 4, true, true},    {7, 5, true, true},
      {8, 6, true, true},    {9, 7, true, true},    {9.9, 7, true, false},
      {10, 30, false, true}, {12, 1, false, true},  {11, 31, false, true}};  // sets the clock back
  const double begin = 1'716'163'200'000;  // 20 May 2024, 00:00 UTC
  for (const auto& [days, day, week, granted] : cases) {
    Loop::setWallClock(begin + days * DAY);
    const ServerObject reply = client->ask(ACCOUNT, 14);
    EXPECT_EQ(reply.getInteger(CHARACTER_DAILY), day) << days;
    EXPECT_EQ(reply.getInteger(CHARACTER_DAILY_ONE_WEEK) == 0, week) << days;
    EXPECT_EQ(reply.getBoolean(DAILY_REWARD_CLAIMED, false), granted) << days;
    const auto items = ItemData::listFromEsObject(reply);
    EXPECT_EQ(items && !items->empty(), granted) << days;
  }

  server->data.put("DailyBook.xml", R"(<x><week><reward day="2"><items>
      <item type="gem" id="1"/></items></reward></week></x>)");
  Loop::setWallClock(begin + 13 * DAY);  // 2 June, in a month without rewards
  EXPECT_THAT(client->ask(ACCOUNT, 14).getObjects(ITEM_LIST), SizeIs(0));
}

TEST_F(Game, StarRewardsAreGrantedOnce) {
  server->data.put("StarLevelBook.xml", R"(<x><starLevel id="1"/>
      <starLevel id="2" minStars="5"><rewards><item type="currency" id="2" qty="7"/></rewards></starLevel>
      <starLevel id="3" minStars="9"><rewards><item type="currency" id="2" qty="8"/>
        <item type="equipment" id="1"/></rewards></starLevel>
      <starLevel id="4" minStars="9999"/></x>)");
  state()[STAR_LAST_LEVEL_CLAIMED] = 1;
  const int diamonds = state()[CHARACTER_CREDITS];
  const ServerObject reply = client->ask(ACCOUNT, 24);
  EXPECT_EQ(reply.getInteger(STAR_LAST_LEVEL_CLAIMED), 3);
  EXPECT_THAT(*ItemData::listFromEsObject(reply), SizeIs(3));
  EXPECT_EQ(state()[CHARACTER_CREDITS], diamonds + 15);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 24)), ErrorCode::ERROR_IN_CLAIMING_ITEM);

  // Levels without rewards can be claimed. Levels with unreadable rewards can't.
  server->data.put("StarLevelBook.xml", R"(<x><starLevel id="4"/><starLevel id="5"/></x>)");
  EXPECT_EQ(client->ask(ACCOUNT, 24).getInteger(STAR_LAST_LEVEL_CLAIMED), 5);
  for (const char* rewards : {"<rewards><item type='boost' id='1'/></rewards>",
                              "<reward><item type='currency' id='2'/></reward>"}) {  // a typo
    server->data.put("StarLevelBook.xml",
                     "<x><starLevel id='6'>" + std::string(rewards) + "</starLevel></x>");
    EXPECT_EQ(errorOf(client->ask(ACCOUNT, 24)), ErrorCode::ERROR_IN_CLAIMING_ITEM);
  }
  // A typo in a level's id must not pay out the rewards of lower levels.
  server->data.put("StarLevelBook.xml",
                   "<x><starLevel id='60' minStars='1'/><starLevel id='6' minStars='2'/></x>");
  EXPECT_EQ(client->ask(ACCOUNT, 24).getInteger(STAR_LAST_LEVEL_CLAIMED), 6);
}

TEST_F(Game, LastDefinitionOfPetIdWins) {
  server->data.put("PetBook.xml", R"(<x><pets><pet id="2" type="fire"/></pets>
      <pets><pet id="02" type="water"/><pet id="2O" type="earth"/></pets></x>)");
  EXPECT_STREQ(findPet(*server, 2).attribute("type").value(), "water");
}

TEST_F(Game, TutorialProgressIsSaved) {
  client->logIn("newcomer@local.test");
  const auto step = [&](int rail, int step) {
    return client->ask(
        ACCOUNT, 27,
        of(RAIL_ID, rail).setInteger(TUTORIAL_STEP, step).setInteger(TUTORIAL_BLOB_ID, step));
  };
  EXPECT_EQ(step(2, 5).dump(), R"({"act0":27,"dal0":2,"rail0":2,"tut0":5})");
  for (const auto& [rail, number] : {std::pair(2, 6), {2, 0}, {2, -1}, {4, 1}, {0, 1}})
    EXPECT_NE(errorOf(step(rail, number)), 0) << rail << " " << number;
  EXPECT_EQ(client->ask(ACCOUNT, 28, of(RAIL_ID, 2)).dump(),
            R"({"act0":27,"dal0":2,"rail0":2,"tut1":true})");

  const auto gift =
      PetData::fromEsObject(client->ask(ACCOUNT, 31).getObject(CHARACTER_INVENTORY_ITEMS));
  EXPECT_EQ(gift->petID(), 14);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 31)), ErrorCode::PET_OWNED);
  const ServerObject record = client->logIn("newcomer@local.test");
  EXPECT_TRUE(record.getObjects(TUTORIAL_ALL_RAILS)[1].getBooleans(TUTORIAL_STEPS_COMPLETED)[5]);
  EXPECT_THAT(record.getObjects(CHARACTER_PETS), SizeIs(4));
}

TEST_F(Game, TutorialGiftIsNeverAnOwnedPet) {
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 31)), ErrorCode::PET_OWNED);
  std::erase_if(state()[CHARACTER_PETS].get_ref<Json::array_t&>(),
                [](const Json& pet) { return pet[PET_ID] == 20; });
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 31)), ErrorCode::PET_OWNED);

  client->logIn("newcomer@local.test");
  give(*server, account("newcomer"), Item(PET, 14, 1));
  const ServerObject reply = client->ask(ACCOUNT, 31);
  EXPECT_EQ(reply.getObject(CHARACTER_INVENTORY_ITEMS).getInteger(PET_ID), 3);
}

TEST_F(Game, PetsAcceptExperienceUpToLevelCap) {
  const auto give = [&](int uid, int amount) {
    return client->ask(
        PETS, 7,
        ServerObject().setObjects(CHARACTER_PETS, {of(PET_UID, uid).setInteger(PET_EXP, amount)}));
  };
  pet(4)[PET_LEVEL] = 8;  // its fusion rank allows no more than level 10
  pet(4)[PET_EXP] = 986;
  state()[CHARACTER_EXP] = 5000;
  EXPECT_EQ(give(4, 322).dump(),
            R"({"act0":7,"cha12":[{"pet1":9,"pet2":1308,"pet3":4}],"cha40":4678,"dal0":8})");
  EXPECT_EQ(give(4, 4000).dump(),
            R"({"act0":7,"cha12":[{"pet1":10,"pet2":1700,"pet3":4}],"cha40":4286,"dal0":8})");
  EXPECT_EQ(give(4, 0).getInteger(CHARACTER_EXP), 4286);
  EXPECT_EQ(state()[PET_COLLECTION][PET_LEVELS][4], 10);
  EXPECT_NE(errorOf(give(4, -1)), 0);
  EXPECT_NE(errorOf(give(99, 1)), 0);
  // Long lists are rejected, because processing them would take seconds.
  const std::vector<ServerObject> often(100, of(PET_UID, 4).setInteger(PET_EXP, 0));
  EXPECT_NE(errorOf(client->ask(PETS, 7, ServerObject().setObjects(CHARACTER_PETS, often))), 0);
  EXPECT_EQ(errorOf(give(36, 100'000)), 0);
  state()[CHARACTER_EXP] = 5;
  pet(5)[PET_EXP] = 0;
  EXPECT_EQ(errorOf(give(5, 6)), ErrorCode::INSUFFICIENT_FUNDS);
}

TEST_F(Game, FusionAndTrainingChargeTheirPrice) {
  server->data.put("RarityBook.xml", grades);
  ASSERT_EQ(pet(2)[PET_FUSION], 0);
  const int before = shards(2), gold = state()[CHARACTER_GOLD];
  const ServerObject fused = client->ask(PETS, 13, of(PET_UID, 2));
  EXPECT_EQ(fused.getInteger(PET_FUSION), 1);
  EXPECT_EQ(fused.getObject(SHARD_OBJ).getInteger(ITEM_QTY), 20);
  EXPECT_EQ(fused.getInteger(CHARACTER_GOLD), gold - 1000);
  EXPECT_EQ(shards(2), before - 20);

  const int scrolls = countOf(account("veteran"), MATERIAL, 22);
  const ServerObject trained = client->ask(PETS, 14, of(PET_UID, 2));
  EXPECT_EQ(trained.getInteger(PET_TRAINING), 3);
  EXPECT_EQ(trained.getObjects(CHARACTER_INVENTORY_ITEMS)[1].getInteger(ITEM_QTY), scrolls - 2);
  EXPECT_EQ(trained.getInteger(CHARACTER_GOLD), gold - 1500);
  EXPECT_NE(errorOf(client->ask(PETS, 14, of(PET_UID, 2))), 0);  // the pet is fully trained

  state()[CHARACTER_GOLD] = 10;
  EXPECT_EQ(errorOf(client->ask(PETS, 13, of(PET_UID, 2))), ErrorCode::NOT_ENOUGH_GOLD);
  EXPECT_EQ(shards(2), before - 20);  // the failed fusion cost nothing

  server->data.put("PetBook.xml", R"(<x><pets><pet id="2"><training><rank id="4">
      <item type="material" id="22"/></rank></training></pet></pets></x>)");
  EXPECT_EQ(errorOf(client->ask(PETS, 14, of(PET_UID, 2))), 0);
  EXPECT_EQ(countOf(account("veteran"), MATERIAL, 22), scrolls - 2)
      << "an item without a quantity costs nothing";
}

TEST_F(Game, BadgesSummonOnlyPetsNotOwned) {
  EXPECT_EQ(errorOf(client->ask(PETS, 12, of(PET_ID, 3))), ErrorCode::PET_OWNED);
  client->logIn("newcomer@local.test");
  Player& player = account("newcomer");
  EXPECT_EQ(errorOf(client->ask(PETS, 12, of(PET_ID, 3))), ErrorCode::INSUFFICIENT_SHARDS);
  give(*server, player, Item(SHARD, 3, 12));
  server->data.put("RarityBook.xml", grades);
  const ServerObject reply = client->ask(PETS, 12, of(PET_ID, 3));
  const auto pet = ItemData::fromEsObject(reply);
  ASSERT_TRUE(pet);
  EXPECT_EQ(pet->itemID(), 3);
  EXPECT_EQ(reply.getObject(SHARD_OBJ).getInteger(ITEM_QTY), 10);
  EXPECT_EQ(countOf(player, SHARD, 3), 2);
  EXPECT_EQ(errorOf(client->ask(PETS, 12, of(PET_ID, 99))), ErrorCode::INVALID_PET);
}

TEST_F(Game, EquipmentIsDestroyedUnlessUnboundForGold) {
  const auto wear = [&](int pet, int slot, int piece) {
    return errorOf(client->ask(
        PETS, 11,
        of(PET_UID, pet).setInteger(EQUIPMENT_SLOT, slot).setInteger(EQUIPMENT_UID, piece)));
  };
  const auto owns = [&](int uid) {
    return findEntry(state()[CHARACTER_EQUIPMENT], EQUIPMENT_UID, uid) != nullptr;
  };
  server->data.put("RarityBook.xml", grades);
  EXPECT_EQ(wear(1, 0, 125), 0);
  EXPECT_EQ(wear(1, 0, 126), 0);
  EXPECT_FALSE(owns(125));
  const int gold = state()[CHARACTER_GOLD];
  EXPECT_EQ(wear(1, 0, -1), 0);
  EXPECT_TRUE(owns(126));
  EXPECT_EQ(state()[CHARACTER_GOLD], gold - 500);

  EXPECT_EQ(wear(1, 0, 101), ErrorCode::ALREADY_EQUIPPED);
  EXPECT_EQ(wear(1, 2, 126), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(1, 7, 126), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(1, -1, -1), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(1, 0, 125), ErrorCode::INVALID_EQUIPMENT);
  EXPECT_EQ(wear(99, 0, 126), ErrorCode::INVALID_PET);

  // Equipment that is missing from the data files looks like an empty slot.
  EXPECT_EQ(wear(1, 0, 126), 0);
  server->data.put("EquipmentBook.xml", "<x><items><item id='3'/></items></x>");
  EXPECT_EQ(wear(1, 0, 127), 0);
  EXPECT_TRUE(owns(126));

  const auto piece = [&] { return give(*server, account("veteran"), Item(EQUIPMENT, 3, 1)); };
  const Json target = piece(), sacrifice = piece();
  EXPECT_EQ(target.at(EQUIPMENT_QUALITY), 80);
  EXPECT_EQ(errorOf(client->ask(EQUIPMENTS, 2,
                                of(EQUIPMENT_UID, target.at(EQUIPMENT_UID).get<int>())
                                    .setIntegers(EQUIPMENT_UIDS, {sacrifice.at(EQUIPMENT_UID)}))),
            0);
}

TEST_F(Game, TeamsAcceptOnlyPlayersOwnPets) {
  const auto save = [&](int team, std::vector<int> pets) {
    return client->ask(ACCOUNT, 22, of(TEAM_ID, team).setIntegers(TEAM_PET_UIDS, pets));
  };
  EXPECT_EQ(save(0, {1, 0, 2}).dump(),
            R"({"act0":22,"dal0":2,"tea0":0,"tea1":"","tea2":[1,0,2,0]})");
  EXPECT_THAT(save(1, {1, 2, 3, 4, 5, 6}).getIntegers(TEAM_PET_UIDS), ElementsAre(1, 2, 3, 4));
  EXPECT_EQ(errorOf(save(0, {1, 1})), ErrorCode::INVALID_TEAM);
  EXPECT_EQ(errorOf(save(0, {99})), ErrorCode::INVALID_PET);
  EXPECT_EQ(errorOf(save(8, {1})), ErrorCode::INVALID_TEAM);
  EXPECT_EQ(errorOf(save(-1, {1})), ErrorCode::INVALID_TEAM);
}

TEST_F(Game, PotionReplacesOthersWithSameEffect) {
  const auto use = [&](int id) { return client->ask(ACCOUNT, 18, of(ITEM_ID, id)); };
  const auto running = [](const ServerObject& reply) {
    std::vector<int> ids;
    for (const auto& boost : TimedModifierData::listFromEsObject(reply))
      ids.push_back(boost->timedModifierRef()->id());
    return ids;
  };
  EXPECT_THAT(running(use(1)), ElementsAre(1));
  EXPECT_EQ(giveSpoils(*server, account("veteran"), {.experience = 100})[BATTLE_EXP], 150);
  EXPECT_THAT(running(use(2)), ElementsAre(1, 2));
  EXPECT_THAT(running(use(3)), ElementsAre(3));
  EXPECT_EQ(ItemData::fromEsObject(use(1))->qty(), 1);
  EXPECT_EQ(errorOf(use(1)), ErrorCode::DONT_OWN_ITEM);
  Loop::setWallClock(Loop::wallClock() + 3'500'000);
  EXPECT_THAT(running(client->logIn("veteran@local.test")), ElementsAre(1));
  Loop::setWallClock(Loop::wallClock() + 200'000);
  EXPECT_THAT(running(client->logIn("veteran@local.test")), ElementsAre());
}

TEST_F(Game, PlatformLogInsCanBeLinkedToOnePlayer) {
  const auto user = [](int platform, const std::string& id, const std::string& token) {
    return of(USER_PLATFORM, platform).setString(USER_ID, id).setString(USER_TOKEN, token);
  };
  const auto withLink = [&](const std::string& id, const std::string& token) {
    return user(1, "phone", "a")
        .setInteger(LINK_PLATFORM, 5)
        .setString(LINK_ID, id)
        .setString(LINK_TOKEN, token);
  };
  const auto enter = [&](const ServerObject& who) {
    return client->ask(ACCOUNT, 1, who).getInteger(CHARACTER_ID);
  };
  const int player = enter(user(1, "phone", "a"));
  EXPECT_FALSE(client->ask(ACCOUNT, 15, withLink("new", "b")).has(LINK_DATA));
  EXPECT_EQ(enter(user(5, "new", "b")), player);

  const int other = enter(user(5, "old", "c"));
  ASSERT_NE(other, player);
  EXPECT_NE(errorOf(client->ask(ACCOUNT, 15, withLink("old", "guess"))), 0);
  const ServerObject choice = client->ask(ACCOUNT, 15, withLink("old", "c"));
  EXPECT_EQ(choice.getObject(USER_DATA).getInteger(CHARACTER_ID), player);
  EXPECT_EQ(choice.getObject(LINK_DATA).getInteger(CHARACTER_ID), other);
  EXPECT_NE(errorOf(client->ask(ACCOUNT, 16, withLink("old", "c").setInteger(CHARACTER_ID, 1))), 0);
  EXPECT_EQ(errorOf(client->ask(ACCOUNT, 16, withLink("old", "c").setInteger(CHARACTER_ID, other))),
            0);
  EXPECT_EQ(enter(user(1, "phone", "a")), other);
}

// Sends thousands of random requests, first without logging in and then as a player.
TEST_F(Game, RandomRequestsDoNotCorruptAccounts) {
  std::mt19937 random(3);
  const auto number = [&] {
    constexpr int odd[] = {
        -1, 0, 99, 1000, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
    return random() % 4 ? static_cast<int>(random() % 45) : odd[random() % std::size(odd)];
  };
  const auto request = [&] {
    ServerObject request;
    for (std::string_view key : {ITEM_ID, ITEM_QTY, CURRENCY_ID, CHARACTER_ID, PET_UID, PET_ID,
                                 PET_SKIN, EQUIPMENT_UID, EQUIPMENT_SLOT, TEAM_ID, RAIL_ID,
                                 TUTORIAL_STEP, CHARACTER_CHAT_CHANNEL, CHARACTER_BATTLE_SPEED})
      if (random() % 20) request.setInteger(key, number());
    const std::vector<ServerObject> pets(random() % 3,
                                         of(PET_UID, number()).setInteger(PET_EXP, number()));
    return request.setString(CHARACTER_NAME, "<b>")
        .setString(CHARACTER_PLAYER_ID, "x")
        .setString(PET_NAME, std::string(random() % 100, 'x'))
        .setObjects(CHARACTER_PETS, pets)
        .setIntegers(PET_SKILL_SLOTS, {number(), number()})
        .setIntegers(TEAM_PET_UIDS, {number(), number(), number()})
        .setBoolean(CHARACTER_GLOBAL_CHAT_ENABLED, true)
        .setBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED, true);
  };
  const auto bombard = [&](Client& from) {
    for (int i = 0; i < 2000; ++i) {
      const int dalc = random() % 2 ? PETS : 1 + static_cast<int>(random() % 27);
      const int action = static_cast<int>(random() % 41);
      if ((dalc == 1 && action == 5) || (dalc == ACCOUNT && action == 4)) continue;  // log-outs
      from.connection->sendToPlugin(
          "ServerPlugin", request().setInteger(DALC_ID, dalc).setInteger(ACTION_TYPE, action));
    }
    EXPECT_TRUE(until([&] { return !from.connection->busy(); }));
    EXPECT_TRUE(from.connection->connected());
  };

  testing::internal::CaptureStderr();  // the server reports each request that it can't answer
  const Json before = state();
  const std::size_t players = server->accounts.players.size();
  const auto stranger = make<Client>(*server);
  bombard(*stranger);
  EXPECT_EQ(state(), before);
  EXPECT_THAT(server->accounts.players, SizeIs(players));

  bombard(*client);
  testing::internal::GetCapturedStderr();
  EXPECT_NE(state(), before);
  for (std::string_view key : {CHARACTER_GOLD, CHARACTER_CREDITS, CHARACTER_EXP})
    EXPECT_GE(state()[key], 0) << key;
  for (const Json& stack : state()[CHARACTER_INVENTORY_ITEMS])
    EXPECT_GE(stack[ITEM_QTY], 0) << stack;
  const auto player = Character::fromEsObject(client->logIn("veteran@local.test"));
  for (const auto& team : player->teams())
    for (int uid : team->petUIDs()) EXPECT_TRUE(uid == 0 || player->getPet(uid)) << uid;
}
