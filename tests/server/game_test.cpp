// Sends the requests of a player's account: names, daily rewards, the tutorial, pets, equipment and
// logins.

#include <limits>
#include <random>

#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/MerchantDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/book/Catalogues.h"
#include "model/character/CharProfileData.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

namespace {

struct Account : WithServer {
  explicit Account(const std::string& name) : player(account(name)) {
    client->logIn(name + "@local.test");
  }

  // Changes a value of the player. Saves it, because a rejected request undoes everything since the
  // last save.
  void set(std::string_view key, const Json& value) {
    player.state()[key] = value;
    server->accounts.save();
  }
  int amount(std::string_view key) { return player.state().at(key); }
  int count(int type, int id) { return countOf(player, type, id); }
  void receive(const Item& item) {
    server->change([&] { give(*server, player, item); });
    client->catchUp();
  }

  Ref<Client> client = make<Client>(*server);
  Player& player;
};

struct Newcomer : Account {
  Newcomer() : Account("newcomer") {}
};

// A player who has nearly everything.
struct Veteran : Account {
  Veteran() : Account("veteran") {}

  Json& pet(int uid) { return *findEntry(player.state().at(CHARACTER_PETS), PET_UID, uid); }
  bool owns(int piece) {
    return findEntry(player.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, piece);
  }
};

constexpr int BADGE = SHARD;  // messages and data files call badges shards

// Prices by grade. These are the prices that the tests below refer to.
constexpr int SUMMON_BADGES = 10, FUSION_BADGES = 20, FUSION_GOLD = 1000, TRAINING_GOLD = 500;
constexpr const char* grades = R"(<x><raritys>
    <rarity link="1star" shards="10" trainingGold="500"/>
    <rarity link="2star" shards="20" fusionGold="1000"/>
    <rarity link="3star" shards="40" fusionGold="4000" unbindCostGold="500"/>
    </raritys></x>)";

}  // namespace

// Names

struct NamelessPlayer : Newcomer {
  // Returns the error code, or 0.
  int choose(const char* name) {
    return client->errorFor(CharacterDALC::CUSTOMIZE, {{CHARACTER_NAME, name}});
  }
};

TEST_F(NamelessPlayer, CannotChooseInvalidOrTakenName) {
  EXPECT_EQ(choose("a b"), ErrorCode::INVALID_PLAYER_NAME);
  EXPECT_EQ(choose("ROWAN"), ErrorCode::NAME_IN_USE) << "the veteran's name";
}

// Later changes of the name have to be bought.
TEST_F(NamelessPlayer, ChoosesNameOnceAndGoesOnWithTutorial) {
  EXPECT_EQ(choose("Fern"), 0);
  EXPECT_TRUE(
      client->heard(CharacterDALC::UPDATE_TUTORIAL_STATUS, {{RAIL_ID, 1}, {TUTORIAL_STEP, 2}}));

  EXPECT_EQ(choose("Moss"), ErrorCode::INVALID_PLAYER_NAME);

  EXPECT_EQ(player.state().at(CHARACTER_NAME), "Fern");
}

// There is a price for the first change of the name and a higher one for all later changes.
struct RenamedPlayer : Newcomer {
  static constexpr int FIRST_CHANGE = 3, LATER_CHANGE = 2;  // ids of the services
  static constexpr int FIRST_PRICE = 50, LATER_PRICE = 90;

  RenamedPlayer() {
    set(CHARACTER_NAME, "Fern");
    set(CHARACTER_CREDITS, FIRST_PRICE + LATER_PRICE - 1);
    server->data.put("ServiceBook.xml", R"(<x><services>
        <service id="2" type="name_change" costCredits="90"/>
        <service id="3" type="name_change" costCredits="50"/>
        <service id="1" type="energy" costCredits="1"/>
        <service id="0" type="name_change" costCredits="10"/>
        </services></x>)");  // id 0 isn't for sale
    EXPECT_EQ(buyName(FIRST_CHANGE, "Moss"), 0);
  }
  int buyName(int service, const char* name) {
    return client->errorFor(MerchantDALC::BUY_SERVICE,
                            {{ITEM_ID, service}, {CURRENCY_ID, CREDITS}, {SERVICE_DATA, name}});
  }
};

TEST_F(RenamedPlayer, CannotBuyNextNameForFirstPrice) {
  EXPECT_EQ(player.state().at(CHARACTER_NAME), "Moss");
  EXPECT_EQ(amount(CHARACTER_CREDITS), LATER_PRICE - 1);

  EXPECT_EQ(buyName(FIRST_CHANGE, "Ivy"), ErrorCode::INVALID_ITEM);
  EXPECT_EQ(buyName(LATER_CHANGE, "Ivy"), ErrorCode::INSUFFICIENT_FUNDS);

  EXPECT_EQ(player.state().at(CHARACTER_NAME), "Moss");
}

TEST_F(RenamedPlayer, SeesOnlyOwnEarlierNames) {
  const ServerObject names = client->ask(CharacterDALC::PRIOR_NAME, {{CHARACTER_ID, player.id}});

  ASSERT_THAT(names.getObjects(PRIOR_NAMES), SizeIs(1));
  EXPECT_EQ(names.getObjects(PRIOR_NAMES)[0].getString(PREVIOUS_NAME), "Fern");
  const int other = account("veteran").id;
  EXPECT_EQ(client->errorFor(CharacterDALC::PRIOR_NAME, {{CHARACTER_ID, other}}),
            ErrorCode::INVALID_PLAYER);
}

TEST_F(Newcomer, PlayerIdCanBeChangedUnlessTaken) {
  EXPECT_EQ(client->errorFor(CharacterDALC::CHANGE_PLAYER_ID, {{CHARACTER_PLAYER_ID, "k100002"}}),
            ErrorCode::PLAYER_ID_TAKEN);

  client->ask(CharacterDALC::CHANGE_PLAYER_ID, {{CHARACTER_PLAYER_ID, "moss-1"}});

  EXPECT_EQ(player.state().at(CHARACTER_PLAYER_ID), "moss-1");
}

// A newcomer looks at the veteran's profile.
struct ProfileOfOther : Newcomer {
  int veteran = account("veteran").id;
  ServerObject profile = client->ask(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, veteran}});
};

TEST_F(ProfileOfOther, ShowsStrongestPetsWithTheirEquipment) {
  Catalogues::build(client->login);

  const CharProfileData data = CharProfileData::fromEsObject(profile);

  EXPECT_EQ(data.name, "Rowan");
  EXPECT_GT(data.zoneStars, 100);
  ASSERT_THAT(data.topPets, SizeIs(4));
  const PetData& strongest = *data.topPets[0];
  EXPECT_EQ(strongest.level(), 55);
  EXPECT_GT(strongest.powerlevel(), 100);
  EXPECT_FALSE(strongest.equipment().at(1)) << "an empty slot stays empty";
  EXPECT_TRUE(strongest.equipment().at(2));
}

TEST_F(ProfileOfOther, HidesPrivateData) {
  for (std::string_view key : {CHARACTER_GOLD, CHARACTER_EMAIL, CHARACTER_INVENTORY_ITEMS})
    EXPECT_FALSE(profile.has(key)) << key;
}

TEST_F(ProfileOfOther, CanBeFoundByPlayerId) {
  const std::string playerId = profile.getString(CHARACTER_PLAYER_ID);
  ASSERT_NE(playerId, "");

  const ServerObject found =
      client->ask(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_PLAYER_ID, playerId}});

  EXPECT_EQ(found.getInteger(CHARACTER_ID), veteran);
  EXPECT_EQ(client->errorFor(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, 99}}),
            ErrorCode::PLAYER_DOESNT_EXIST)
      << "nobody has this id";
}

// Rewards

// During a player's first week, the days on which they play are counted. After that, the reward
// depends on the day of the month.
TEST_F(Newcomer, ReceivesOneDailyRewardPerDay) {
  const struct {
    const char* time;
    int day;
    bool isFirstWeek, granted;
  } cases[] = {{"2024-05-20 00:00:00", 1, true, true},
               {"2024-05-20 12:00:00", 1, true, false},
               {"2024-05-21 00:00:00", 2, true, true},
               {"2024-05-25 00:00:00", 3, true, true},  // missed days don't count
               {"2024-05-26 00:00:00", 4, true, true},
               {"2024-05-27 00:00:00", 5, true, true},
               {"2024-05-28 00:00:00", 6, true, true},
               {"2024-05-29 00:00:00", 7, true, true},
               {"2024-05-29 23:59:00", 7, true, false},
               {"2024-05-30 00:00:00", 30, false, true},  // from now on, the day of the month
               {"2024-06-01 00:00:00", 1, false, true},
               {"2024-05-31 00:00:00", 31, false, true}};  // the clock was set back
  for (const auto& each : cases) {
    tellServer(std::string("clock ") + each.time);

    const ServerObject reply = client->ask(CharacterDALC::DAILY_REWARD);

    EXPECT_EQ(reply.getInteger(CHARACTER_DAILY), each.day) << each.time;
    const bool hadFirstWeek = reply.getInteger(CHARACTER_DAILY_ONE_WEEK) != 0;
    EXPECT_EQ(hadFirstWeek, !each.isFirstWeek) << each.time;
    EXPECT_EQ(reply.getBoolean(DAILY_REWARD_CLAIMED, false), each.granted) << each.time;
    const bool hasItems = reply.has(ITEM_LIST) && !reply.getObjects(ITEM_LIST).empty();
    EXPECT_EQ(hasItems, each.granted) << each.time;
  }
}

// The data file contains rewards for a player's first week, but none for the months after it.
TEST_F(Newcomer, MonthWithoutDailyRewardsGivesNothing) {
  set(CHARACTER_DAILY_ONE_WEEK, 1);  // the first week is over
  server->data.put("DailyBook.xml", R"(<x>
      <week><reward day="2"><items><item type="gem" id="1"/></items></reward></week>
      </x>)");
  tellServer("clock 2024-06-02 12:00:00");

  const ServerObject reply = client->ask(CharacterDALC::DAILY_REWARD);

  EXPECT_THAT(reply.getObjects(ITEM_LIST), IsEmpty());
}

TEST_F(Veteran, ReachedStarLevelsPayOnce) {
  server->data.put("StarLevelBook.xml", R"(<x><starLevel id="1"/>
      <starLevel id="2" minStars="5"><rewards><item type="currency" id="2" qty="7"/></rewards></starLevel>
      <starLevel id="3" minStars="9"><rewards><item type="currency" id="2" qty="8"/>
        <item type="equipment" id="1"/></rewards></starLevel>
      <starLevel id="4" minStars="9999"/></x>)");
  set(STAR_LAST_LEVEL_CLAIMED, 1);
  const int diamonds = amount(CHARACTER_CREDITS);

  const ServerObject reply = client->ask(CharacterDALC::CLAIM_STAR_REWARDS);

  EXPECT_EQ(reply.getInteger(STAR_LAST_LEVEL_CLAIMED), 3);
  EXPECT_THAT(reply.getObjects(ITEM_LIST), SizeIs(3));
  EXPECT_EQ(amount(CHARACTER_CREDITS), diamonds + 7 + 8);
  EXPECT_EQ(client->errorFor(CharacterDALC::CLAIM_STAR_REWARDS), ErrorCode::ERROR_IN_CLAIMING_ITEM);
}

// Players can claim a level that has no rewards. If its rewards are misspelt, they have to wait.
TEST_F(Veteran, MisspeltStarRewardCannotBeClaimed) {
  set(STAR_LAST_LEVEL_CLAIMED, 5);

  const std::string wrongType = "<rewards><item type='boost' id='1'/></rewards>",
                    wrongElement = "<reward><item type='currency' id='2'/></reward>";
  for (const std::string& misspelt : {wrongType, wrongElement}) {
    server->data.put("StarLevelBook.xml", "<x><starLevel id='6'>" + misspelt + "</starLevel></x>");
    EXPECT_EQ(client->errorFor(CharacterDALC::CLAIM_STAR_REWARDS),
              ErrorCode::ERROR_IN_CLAIMING_ITEM)
        << misspelt;
  }

  server->data.put("StarLevelBook.xml", "<x><starLevel id='6'/></x>");
  EXPECT_EQ(client->errorFor(CharacterDALC::CLAIM_STAR_REWARDS), 0) << "a level without rewards";
}

TEST_F(Veteran, MistypedIdOfStarLevelPaysNoLowerLevels) {
  set(STAR_LAST_LEVEL_CLAIMED, 5);
  server->data.put("StarLevelBook.xml",
                   "<x><starLevel id='60' minStars='1'/><starLevel id='6' minStars='2'/></x>");

  EXPECT_EQ(client->ask(CharacterDALC::CLAIM_STAR_REWARDS).getInteger(STAR_LAST_LEVEL_CLAIMED), 6);
}

struct Potions : Veteran {
  static constexpr int EXPERIENCE_POTION = 1, GOLD_POTION = 2, POTION_FOR_BOTH = 3;

  // Returns the active potions in a reply.
  static std::vector<int> activeIn(const ServerObject& reply) {
    std::vector<int> ids;
    for (const ServerObject& boost : reply.getObjects(CHARACTER_TIMED_MODIFIERS))
      ids.push_back(boost.getInteger(ITEM_ID));
    return ids;
  }
  // Returns the potions that are active afterwards.
  std::vector<int> use(int potion) {
    return activeIn(client->ask(CharacterDALC::USE_TIMED_MODIFIER, {{ITEM_ID, potion}}));
  }
};

TEST_F(Potions, ReplaceOthersWithSameEffect) {
  EXPECT_THAT(use(EXPERIENCE_POTION), ElementsAre(EXPERIENCE_POTION));
  EXPECT_THAT(use(GOLD_POTION), ElementsAre(EXPERIENCE_POTION, GOLD_POTION));
  EXPECT_THAT(use(POTION_FOR_BOTH), ElementsAre(POTION_FOR_BOTH));
  EXPECT_THAT(use(EXPERIENCE_POTION), ElementsAre(EXPERIENCE_POTION));
}

TEST_F(Potions, RaiseGoldAndExperienceOfVictories) {
  server->data.put("LootBook.xml", R"(<x><table link="chest"><loot>
      <item type="currency" id="1" qty="200"/>
      </loot></table></x>)");
  const auto win = [&] {
    return giveSpoils(*server, player, {.tables = "chest", .experience = 100});
  };
  const int goldBefore = win().at(BATTLE_GOLD);  // includes the bonus of the VIP level

  use(POTION_FOR_BOTH);  // 25% more of both

  const Json spoils = win();
  EXPECT_EQ(spoils.at(BATTLE_GOLD), goldBefore + 200 * 25 / 100);
  EXPECT_EQ(spoils.at(BATTLE_EXP), 100 + 100 * 25 / 100);
}

TEST_F(Potions, AreUsedUp) {
  const int owned = count(TIMED_MODIFIER, GOLD_POTION);
  ASSERT_GT(owned, 0);
  for (int i = 0; i < owned; ++i) use(GOLD_POTION);

  EXPECT_EQ(client->errorFor(CharacterDALC::USE_TIMED_MODIFIER, {{ITEM_ID, GOLD_POTION}}),
            ErrorCode::DONT_OWN_ITEM);
}

TEST_F(Potions, LastAnHour) {
  use(GOLD_POTION);

  tellServer("clock +3500");
  EXPECT_THAT(activeIn(client->logIn("veteran@local.test")), ElementsAre(GOLD_POTION));
  tellServer("clock +200");
  EXPECT_THAT(activeIn(client->logIn("veteran@local.test")), IsEmpty());
}

// Tutorial

struct TutorialProgress : Newcomer {
  // Returns the error code, or 0.
  int finish(int rail, int step) {
    return client->errorFor(CharacterDALC::UPDATE_TUTORIAL_STATUS,
                            {{RAIL_ID, rail}, {TUTORIAL_STEP, step}, {TUTORIAL_BLOB_ID, step}});
  }
};

TEST_F(TutorialProgress, IsBackAfterNextLogIn) {
  constexpr int RAIL = 2, STEP = 5;

  EXPECT_EQ(finish(RAIL, STEP), 0);
  client->ask(CharacterDALC::UPDATE_TUTORIAL_COMPLETE, {{RAIL_ID, RAIL}});

  const ServerObject record = client->logIn("newcomer@local.test");
  const ServerObject rail = record.getObjects(TUTORIAL_ALL_RAILS).at(RAIL - 1);
  EXPECT_TRUE(rail.getBooleans(TUTORIAL_STEPS_COMPLETED).at(STEP));
  EXPECT_TRUE(rail.getBoolean(TUTORIAL_IS_COMPLETED));
}

TEST_F(TutorialProgress, UnknownStepsAreRejected) {
  const struct { int rail, step; } unknown[] = {{2, 6}, {2, 0}, {2, -1}, {4, 1}, {0, 1}};
  for (const auto& [rail, step] : unknown)
    EXPECT_EQ(finish(rail, step), ErrorCode::BAD_CLIENT_DATA) << rail << " " << step;
}

TEST_F(Newcomer, ReceivesOnePetInTutorial) {
  const ServerObject reply = client->ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);

  constexpr int GIFT = 14;
  EXPECT_EQ(reply.getObject(CHARACTER_INVENTORY_ITEMS).getInteger(PET_ID), GIFT);
  EXPECT_TRUE(findEntry(player.state().at(CHARACTER_PETS), PET_ID, GIFT));
  EXPECT_EQ(client->errorFor(CharacterDALC::TUTORIAL_GET_RAVADAZO), ErrorCode::PET_OWNED);
}

TEST_F(Newcomer, ReceivesAnotherPetIfTheyHaveTheGift) {
  receive(Item(PET, 14, 1));

  const ServerObject reply = client->ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);

  EXPECT_EQ(reply.getObject(CHARACTER_INVENTORY_ITEMS).getInteger(PET_ID), 3)
      << "the first pet that they don't have";
}

// The veteran has the pet that the tutorial gives away. During the tutorial, they would receive the
// missing one instead.
TEST_F(Veteran, ReceivesNoPetAfterTutorial) {
  constexpr int MISSING_PET = 20;
  Json pets = player.state().at(CHARACTER_PETS);
  std::erase_if(pets.get_ref<Json::array_t&>(),
                [](const Json& pet) { return pet[PET_ID] == MISSING_PET; });
  set(CHARACTER_PETS, pets);

  EXPECT_EQ(client->errorFor(CharacterDALC::TUTORIAL_GET_RAVADAZO), ErrorCode::PET_OWNED);

  EXPECT_FALSE(findEntry(player.state().at(CHARACTER_PETS), PET_ID, MISSING_PET));
}

// Pets

TEST_F(Veteran, LastDefinitionOfPetIdCounts) {
  server->data.put("PetBook.xml", R"(<x><pets><pet id="2" type="fire"/></pets>
      <pets><pet id="02" type="water"/><pet id="2O" type="earth"/></pets></x>)");

  EXPECT_STREQ(findPet(*server, 2).attribute("type").value(), "water");
}

TEST_F(Veteran, PetsAcceptExperienceUpToTheirHighestLevel) {
  const auto feed = [&](int uid, int experience) {
    const Json pet = {{PET_UID, uid}, {PET_EXP, experience}};
    return client->errorFor(PetDALC::USE_EXP, {{CHARACTER_PETS, {pet}}});
  };
  // The experience that these levels require. The pet's fusion allows no more than level 10.
  constexpr int LEVEL_8 = 986, LEVEL_9 = 1308, LEVEL_10 = 1700;
  pet(4)[PET_LEVEL] = 8;
  pet(4)[PET_EXP] = LEVEL_8;
  set(CHARACTER_EXP, 5000);

  EXPECT_EQ(feed(4, LEVEL_9 - LEVEL_8), 0);
  EXPECT_EQ(pet(4).at(PET_EXP), LEVEL_9);
  EXPECT_EQ(pet(4).at(PET_LEVEL), 9);
  EXPECT_EQ(amount(CHARACTER_EXP), 5000 - (LEVEL_9 - LEVEL_8));

  EXPECT_EQ(feed(4, 4000), 0);
  EXPECT_EQ(pet(4).at(PET_EXP), LEVEL_10);
  EXPECT_EQ(pet(4).at(PET_LEVEL), 10);
  EXPECT_EQ(amount(CHARACTER_EXP), 5000 - (LEVEL_10 - LEVEL_8)) << "the player keeps the rest";
  EXPECT_EQ(player.state()[PET_COLLECTION][PET_LEVELS][4], 10);
}

TEST_F(Veteran, InvalidExperienceIsRejected) {
  constexpr int PET = 5, OWNED = 5;
  pet(PET)[PET_EXP] = 0;
  set(CHARACTER_EXP, OWNED);
  const auto feed = [&](const std::vector<Json>& pets) {
    return client->errorFor(PetDALC::USE_EXP, {{CHARACTER_PETS, pets}});
  };
  const auto portion = [](int uid, int experience) {
    return Json{{PET_UID, uid}, {PET_EXP, experience}};
  };

  EXPECT_EQ(feed({portion(PET, -1)}), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(feed({portion(99, 1)}), ErrorCode::INVALID_PET);
  EXPECT_EQ(feed({portion(PET, OWNED + 1)}), ErrorCode::INSUFFICIENT_FUNDS);
  const std::vector<Json> longList(100, portion(PET, 0));  // would take seconds to process
  EXPECT_EQ(feed(longList), ErrorCode::BAD_CLIENT_DATA);
}

TEST_F(Veteran, FusionCostsBadgesAndGoldOfNextGrade) {
  server->data.put("RarityBook.xml", grades);
  constexpr int PET = 2;
  ASSERT_EQ(pet(PET)[PET_FUSION], 0);
  const int badges = count(BADGE, PET), gold = amount(CHARACTER_GOLD);

  const ServerObject reply = client->ask(PetDALC::SHARD_FUSE, {{PET_UID, PET}});

  EXPECT_EQ(reply.getInteger(PET_FUSION), 1);
  EXPECT_EQ(reply.getObject(SHARD_OBJ).getInteger(ITEM_QTY), FUSION_BADGES);
  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), gold - FUSION_GOLD);
  EXPECT_EQ(count(BADGE, PET), badges - FUSION_BADGES);
}

TEST_F(Veteran, RejectedFusionCostsNoBadges) {
  server->data.put("RarityBook.xml", grades);
  constexpr int PET = 2;
  const int badges = count(BADGE, PET);
  set(CHARACTER_GOLD, 10);

  EXPECT_EQ(client->errorFor(PetDALC::SHARD_FUSE, {{PET_UID, PET}}), ErrorCode::NOT_ENOUGH_GOLD);

  EXPECT_EQ(count(BADGE, PET), badges);
}

// The pet has reached the second of three steps. The last one costs two scrolls.
TEST_F(Veteran, TrainingCostsScrollsAndGold) {
  server->data.put("RarityBook.xml", grades);
  constexpr int PET = 2, SCROLL = 22;
  const int scrolls = count(MATERIAL, SCROLL), gold = amount(CHARACTER_GOLD);

  const ServerObject reply = client->ask(PetDALC::TRAIN, {{PET_UID, PET}});

  EXPECT_EQ(reply.getInteger(PET_TRAINING), 3);
  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), gold - TRAINING_GOLD);
  EXPECT_EQ(count(MATERIAL, SCROLL), scrolls - 2);
  EXPECT_EQ(client->errorFor(PetDALC::TRAIN, {{PET_UID, PET}}), ErrorCode::INVALID_PET)
      << "it is fully trained";
}

TEST_F(Veteran, TrainingItemWithoutQuantityCostsNothing) {
  constexpr int PET = 2, SCROLL = 22;
  const int scrolls = count(MATERIAL, SCROLL);
  server->data.put("PetBook.xml", R"(<x><pets><pet id="2"><training>
      <rank id="3"><item type="material" id="22"/></rank>
      </training></pet></pets></x>)");

  EXPECT_EQ(client->errorFor(PetDALC::TRAIN, {{PET_UID, PET}}), 0);

  EXPECT_EQ(count(MATERIAL, SCROLL), scrolls);
}

TEST_F(Newcomer, BadgesSummonOnlyNewPets) {
  server->data.put("RarityBook.xml", grades);
  constexpr int NEW_PET = 3, UNKNOWN_PET = 99;
  const auto summon = [&](int pet) { return client->errorFor(PetDALC::SUMMON, {{PET_ID, pet}}); };
  EXPECT_EQ(summon(NEW_PET), ErrorCode::INSUFFICIENT_SHARDS);
  EXPECT_EQ(summon(UNKNOWN_PET), ErrorCode::INVALID_PET);
  receive(Item(BADGE, NEW_PET, SUMMON_BADGES + 2));

  EXPECT_EQ(summon(NEW_PET), 0);

  EXPECT_TRUE(findEntry(player.state().at(CHARACTER_PETS), PET_ID, NEW_PET));
  EXPECT_EQ(count(BADGE, NEW_PET), 2);
  EXPECT_EQ(summon(NEW_PET), ErrorCode::PET_OWNED);
}

TEST_F(Veteran, TeamsHaveFourPlacesForDifferentOwnPets) {
  const auto save = [&](int team, const std::vector<int>& pets) {
    return client->errorFor(CharacterDALC::SET_TEAM_PETS, {{TEAM_ID, team}, {TEAM_PET_UIDS, pets}});
  };
  const auto teamWithId = [&](int id) {
    return findEntry(player.state().at(CHARACTER_TEAMS), TEAM_ID, id)->at(TEAM_PET_UIDS);
  };

  EXPECT_EQ(save(0, {1, 0, 2}), 0);
  EXPECT_EQ(teamWithId(0), Json({1, 0, 2, 0}));
  EXPECT_EQ(save(1, {1, 2, 3, 4, 5, 6}), 0);
  EXPECT_EQ(teamWithId(1), Json({1, 2, 3, 4})) << "the size of a team";

  EXPECT_EQ(save(0, {1, 1}), ErrorCode::INVALID_TEAM);
  EXPECT_EQ(save(0, {99}), ErrorCode::INVALID_PET);
  EXPECT_EQ(save(8, {1}), ErrorCode::INVALID_TEAM);
  EXPECT_EQ(save(-1, {1}), ErrorCode::INVALID_TEAM);
}

// Equipment

struct Wardrobe : Veteran {
  static constexpr int REMOVE = -1;
  static constexpr int REMOVAL_GOLD = 500;  // the "unbindCostGold" of this equipment's grade

  Wardrobe() { server->data.put("RarityBook.xml", grades); }

  int wear(int pet, int slot, int piece) {
    return client->errorFor(PetDALC::SET_EQUIPMENT_SLOT,
                            {{PET_UID, pet}, {EQUIPMENT_SLOT, slot}, {EQUIPMENT_UID, piece}});
  }
};

TEST_F(Wardrobe, ReplacedEquipmentIsDestroyed) {
  ASSERT_EQ(wear(1, 0, 125), 0);

  EXPECT_EQ(wear(1, 0, 126), 0);

  EXPECT_FALSE(owns(125));
  EXPECT_EQ(wear(1, 0, 125), ErrorCode::INVALID_EQUIPMENT);
}

TEST_F(Wardrobe, EquipmentIsRemovedIntactForGold) {
  ASSERT_EQ(wear(1, 0, 126), 0);
  const int gold = amount(CHARACTER_GOLD);

  EXPECT_EQ(wear(1, 0, REMOVE), 0);

  EXPECT_TRUE(owns(126));
  EXPECT_EQ(amount(CHARACTER_GOLD), gold - REMOVAL_GOLD);
}

TEST_F(Wardrobe, EquipmentMissingFromDataIsNotDestroyed) {
  ASSERT_EQ(wear(1, 0, 126), 0);
  server->data.put("EquipmentBook.xml", "<x><items><item id='3'/></items></x>");

  EXPECT_EQ(wear(1, 0, 127), 0);

  EXPECT_TRUE(owns(126));
}

TEST_F(Wardrobe, UnsuitableEquipmentIsRejected) {
  EXPECT_EQ(wear(1, 0, 101), ErrorCode::ALREADY_EQUIPPED);
  EXPECT_EQ(wear(1, 2, 126), ErrorCode::INVALID_EQUIP_SLOT) << "it belongs into slot 0";
  EXPECT_EQ(wear(1, 7, 126), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(1, -1, REMOVE), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(99, 0, 126), ErrorCode::INVALID_PET);
}

TEST_F(Wardrobe, NewEquipmentCanBeUpgraded) {
  const Json target = give(*server, player, Item(EQUIPMENT, 3, 1));
  const Json sacrifice = give(*server, player, Item(EQUIPMENT, 3, 1));
  server->accounts.save();
  const int before = target.at(EQUIPMENT_QUALITY);

  const ServerObject reply = client->ask(
      EquipmentDALC::UPGRADE_QUALITY,
      {{EQUIPMENT_UID, target.at(EQUIPMENT_UID)}, {EQUIPMENT_UIDS, {sacrifice.at(EQUIPMENT_UID)}}});

  EXPECT_GT(reply.getInteger(EQUIPMENT_QUALITY), before);
  EXPECT_FALSE(owns(sacrifice.at(EQUIPMENT_UID)));
}

// Logins

// Somebody who plays on the phone and on the website. Requests to link both name them completely,
// so it doesn't matter who is logged in.
struct PlatformUsers : WithServer {
  struct User {
    int platform;
    const char *id, *token;  // the token is the password
  };
  static constexpr User PHONE{1, "phone", "phone-token"}, WEBSITE{5, "web", "web-token"};

  // Returns the id of the player who logs in. New users get a new player.
  int logIn(const User& user) {
    return client
        ->ask(CharacterDALC::LOGIN_PLATFORM,
              {{USER_PLATFORM, user.platform}, {USER_ID, user.id}, {USER_TOKEN, user.token}})
        .getInteger(CHARACTER_ID);
  }
  // Returns the fields of a request that links the phone's user to another one.
  static Json linkTo(const User& other) {
    return {{USER_PLATFORM, PHONE.platform}, {USER_ID, PHONE.id}, {USER_TOKEN, PHONE.token},
            {LINK_PLATFORM, other.platform}, {LINK_ID, other.id}, {LINK_TOKEN, other.token}};
  }

  Ref<Client> client = make<Client>(*server);
};

TEST_F(PlatformUsers, LinkedUsersShareOnePlayer) {
  const int player = logIn(PHONE);

  const ServerObject reply = client->ask(CharacterDALC::LINK_PLATFORM, linkTo(WEBSITE));

  EXPECT_FALSE(reply.has(LINK_DATA)) << "there is nothing to choose";
  EXPECT_EQ(logIn(WEBSITE), player);
}

TEST_F(PlatformUsers, UserWithTwoPlayersChoosesOne) {
  const int phonePlayer = logIn(PHONE), webPlayer = logIn(WEBSITE);
  ASSERT_NE(phonePlayer, webPlayer);

  const ServerObject choice = client->ask(CharacterDALC::LINK_PLATFORM, linkTo(WEBSITE));
  EXPECT_EQ(choice.getObject(USER_DATA).getInteger(CHARACTER_ID), phonePlayer);
  EXPECT_EQ(choice.getObject(LINK_DATA).getInteger(CHARACTER_ID), webPlayer);
  Json chosen = linkTo(WEBSITE);
  chosen[CHARACTER_ID] = webPlayer;
  client->ask(CharacterDALC::SELECT_PLATFORM, chosen);

  EXPECT_EQ(logIn(PHONE), webPlayer);
  EXPECT_EQ(logIn(WEBSITE), webPlayer);
}

TEST_F(PlatformUsers, CannotTakeOverOtherPlayers) {
  logIn(PHONE);
  logIn(WEBSITE);

  const User thief{WEBSITE.platform, WEBSITE.id, "guessed token"};
  EXPECT_EQ(client->errorFor(CharacterDALC::LINK_PLATFORM, linkTo(thief)),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);

  Json chosen = linkTo(WEBSITE);
  chosen[CHARACTER_ID] = account("veteran").id;
  EXPECT_EQ(client->errorFor(CharacterDALC::SELECT_PLATFORM, chosen), ErrorCode::INVALID_PLAYER);
}

TEST_F(PlatformUsers, NeedAnId) {
  const std::size_t players = server->accounts.players.size();

  EXPECT_EQ(client->errorFor(CharacterDALC::LOGIN_PLATFORM,
                             {{USER_PLATFORM, 1}, {USER_ID, ""}, {USER_TOKEN, "token"}}),
            ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);

  EXPECT_THAT(server->accounts.players, SizeIs(players));
}

// Random requests

struct RandomRequests : Veteran {
  int number() {
    constexpr int odd[] = {
        -1, 0, 99, 1000, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
    const bool isOdd = random() % 4 == 0;
    return isOdd ? odd[random() % std::size(odd)] : static_cast<int>(random() % 45);
  }

  ServerObject request() {
    ServerObject request;
    for (std::string_view key : {ITEM_ID, ITEM_QTY, CURRENCY_ID, CHARACTER_ID, PET_UID, PET_ID,
                                 PET_SKIN, EQUIPMENT_UID, EQUIPMENT_SLOT, TEAM_ID, RAIL_ID,
                                 TUTORIAL_STEP, CHARACTER_CHAT_CHANNEL, CHARACTER_BATTLE_SPEED}) {
      const bool isMissing = random() % 20 == 0;
      if (!isMissing) request.setInteger(key, number());
    }
    const ServerObject pet =
        ServerObject().setInteger(PET_UID, number()).setInteger(PET_EXP, number());
    return request.setString(CHARACTER_NAME, "<b>")
        .setString(CHARACTER_PLAYER_ID, "x")
        .setString(PET_NAME, std::string(random() % 100, 'x'))
        .setObjects(CHARACTER_PETS, std::vector(random() % 3, pet))
        .setIntegers(PET_SKILL_SLOTS, {number(), number()})
        .setIntegers(TEAM_PET_UIDS, {number(), number(), number()})
        .setBoolean(CHARACTER_GLOBAL_CHAT_ENABLED, true)
        .setBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED, true);
  }

  // Sends thousands of requests, except those that end the session.
  void bombard(Client& from) {
    for (int i = 0; i < 2000; ++i) {
      const int dalc = random() % 2 ? PetDALC::CLASS_ID : 1 + static_cast<int>(random() % 27);
      const int action = static_cast<int>(random() % 41);
      const bool endsSession =
          (dalc == GameDALC::CLASS_ID && action == GameDALC::DISCONNECT.code) ||
          (dalc == CharacterDALC::CLASS_ID && action == CharacterDALC::LOGOUT.code);
      if (endsSession) continue;
      from.connection->sendToPlugin(
          "ServerPlugin", request().setInteger(DALC_ID, dalc).setInteger(ACTION_TYPE, action));
    }
    EXPECT_TRUE(until([&] { return !from.connection->busy(); }));
    EXPECT_TRUE(from.connection->connected());
  }
  // Does the same without the server's reports about each request that it can't answer.
  void bombardQuietly(Client& from) {
    testing::internal::CaptureStderr();
    bombard(from);
    testing::internal::GetCapturedStderr();
  }

  std::mt19937 random{3};  // always sends the same requests
};

TEST_F(RandomRequests, ChangeNothingWithoutLogIn) {
  const Json before = player.state();
  const std::size_t players = server->accounts.players.size();
  const auto stranger = make<Client>(*server);

  bombardQuietly(*stranger);

  EXPECT_EQ(player.state(), before);
  EXPECT_THAT(server->accounts.players, SizeIs(players));
}

TEST_F(RandomRequests, DoNotCorruptAccount) {
  Catalogues::build(client->login);
  const Json before = player.state();

  bombardQuietly(*client);

  EXPECT_NE(player.state(), before) << "some of the requests are valid";
  for (std::string_view key : {CHARACTER_GOLD, CHARACTER_CREDITS, CHARACTER_EXP})
    EXPECT_GE(amount(key), 0) << key;
  for (const Json& stack : player.state()[CHARACTER_INVENTORY_ITEMS])
    EXPECT_GE(stack[ITEM_QTY], 0) << stack;
  const auto character = Character::fromEsObject(client->logIn("veteran@local.test"));
  for (const auto& team : character->teams())
    for (int uid : team->petUIDs()) EXPECT_TRUE(uid == 0 || character->getPet(uid)) << uid;
}
