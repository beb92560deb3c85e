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
#include "tests/server/SharedPlayground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

namespace {

struct Account : WithSharedServer {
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

// Prices that depend on the grade of a pet or piece of equipment.
constexpr int SUMMON_BADGES = 10, FUSION_BADGES = 20, FUSION_GOLD = 1000, TRAINING_GOLD = 500,
              REMOVAL_GOLD = 500;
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

// Players who already have a name must buy another one.
TEST_F(NamelessPlayer, CanChooseNameOnlyOnce) {
  EXPECT_EQ(choose("Fern"), 0);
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
  ASSERT_EQ(player.state().at(CHARACTER_NAME), "Moss");
  ASSERT_EQ(amount(CHARACTER_CREDITS), LATER_PRICE - 1);

  EXPECT_EQ(buyName(FIRST_CHANGE, "Ivy"), ErrorCode::INVALID_ITEM);
  EXPECT_EQ(buyName(LATER_CHANGE, "Ivy"), ErrorCode::INSUFFICIENT_FUNDS);

  EXPECT_EQ(player.state().at(CHARACTER_NAME), "Moss");
}

TEST_F(RenamedPlayer, KeepsNameAndDiamondsIfNewNameIsTaken) {
  set(CHARACTER_CREDITS, LATER_PRICE);

  EXPECT_EQ(buyName(LATER_CHANGE, "ROWAN"), ErrorCode::NAME_IN_USE) << "the veteran's name";

  EXPECT_EQ(player.state().at(CHARACTER_NAME), "Moss");
  EXPECT_EQ(amount(CHARACTER_CREDITS), LATER_PRICE);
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
  // Returns the error code, or 0.
  int findByPlayerId(const std::string& playerId) {
    return client->errorFor(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_PLAYER_ID, playerId}});
  }

  // Returns what the game shows.
  CharProfileData shown() {
    Catalogues::build(client->login);
    return CharProfileData::fromEsObject(profile);
  }

  int veteran = account("veteran").id;
  ServerObject profile = client->ask(CharacterDALC::GET_PUBLIC_PROFILE, {{CHARACTER_ID, veteran}});
};

TEST_F(ProfileOfOther, ShowsNameAndStars) {
  EXPECT_EQ(shown().name, "Rowan");
  EXPECT_GT(shown().zoneStars, 100);
}

TEST_F(ProfileOfOther, ShowsStrongestPetsFirst) {
  const std::vector<Ref<PetData>> pets = shown().topPets;

  ASSERT_THAT(pets, SizeIs(4));
  EXPECT_TRUE(std::ranges::is_sorted(pets, std::greater(), &PetData::powerlevel));
}

TEST_F(ProfileOfOther, ShowsEquipmentOfPets) {
  const Ref<PetData> pet = shown().topPets.at(0);

  EXPECT_FALSE(pet->equipment().at(1)) << "an empty slot stays empty";
  EXPECT_TRUE(pet->equipment().at(2));
}

TEST_F(ProfileOfOther, HidesPrivateData) {
  for (std::string_view key : {CHARACTER_GOLD, CHARACTER_EMAIL, CHARACTER_INVENTORY_ITEMS})
    EXPECT_FALSE(profile.has(key)) << key;
}

TEST_F(ProfileOfOther, CanBeFoundByPlayerId) {
  EXPECT_EQ(findByPlayerId(profile.getString(CHARACTER_PLAYER_ID)), 0);
  EXPECT_EQ(client->messages.at(0).getInteger(CHARACTER_ID), veteran);

  EXPECT_EQ(findByPlayerId("nobody"), ErrorCode::PLAYER_DOESNT_EXIST);
}

// Rewards

struct DailyReward : Newcomer {
  // Returns the day whose reward the player receives, such as "day 3 of first week" or
  // "day 21 of month". Returns "nothing" if nothing changes.
  std::string claimAt(const std::string& time) {
    tellServer("clock " + time);
    const Json before = player.state();
    const ServerObject reply = client->ask(CharacterDALC::DAILY_REWARD);
    if (player.state() == before) return "nothing";

    EXPECT_TRUE(reply.getBoolean(DAILY_REWARD_CLAIMED));
    EXPECT_THAT(reply.getObjects(ITEM_LIST), Not(IsEmpty()));
    const bool isFirstWeek = reply.getInteger(CHARACTER_DAILY_ONE_WEEK) == 0;
    return "day " + std::to_string(reply.getInteger(CHARACTER_DAILY)) +
           (isFirstWeek ? " of first week" : " of month");
  }
  void claimSixDays() {
    for (const char* day : {"10", "11", "12", "13", "14", "15"})
      claimAt("2024-05-" + std::string(day) + " 12:00:00");
  }
};

TEST_F(DailyReward, CanBeClaimedOncePerDay) {
  EXPECT_EQ(claimAt("2024-05-20 00:00:00"), "day 1 of first week");
  EXPECT_EQ(claimAt("2024-05-20 23:59:59"), "nothing");
  EXPECT_EQ(claimAt("2024-05-21 00:00:00"), "day 2 of first week");
  EXPECT_EQ(claimAt("2024-05-25 00:00:00"), "day 3 of first week") << "missed days don't count";
}

TEST_F(DailyReward, FollowsCalendarAfterFirstWeek) {
  claimSixDays();
  EXPECT_EQ(claimAt("2024-05-16 12:00:00"), "day 7 of first week");

  EXPECT_EQ(claimAt("2024-05-17 12:00:00"), "day 17 of month");
  EXPECT_EQ(claimAt("2024-06-01 12:00:00"), "day 1 of month");
  EXPECT_EQ(claimAt("2024-05-31 12:00:00"), "day 31 of month") << "the clock was set back";
}

// This data file contains only a reward for day 2 of the first week, and none for June 2.
TEST_F(DailyReward, OfFirstWeekIsNotRepeatedInMonths) {
  server->data.put("DailyBook.xml", R"(<x>
      <week><reward day="2"><items><item type="gem" id="1"/></items></reward></week></x>)");
  set(CHARACTER_DAILY_ONE_WEEK, 1);  // the first week is over
  tellServer("clock 2024-06-02 12:00:00");

  const ServerObject reply = client->ask(CharacterDALC::DAILY_REWARD);

  EXPECT_THAT(reply.getObjects(ITEM_LIST), IsEmpty());
}

// The veteran has more than 100 stars, but fewer than 1000.
struct StarLevels : Veteran {
  static std::string diamonds(int count) {
    return "<rewards><item type='currency' id='2' qty='" + std::to_string(count) + "'/></rewards>";
  }
  static std::string level(int id, int stars, const std::string& rewards) {
    return "<starLevel id='" + std::to_string(id) + "' minStars='" + std::to_string(stars) + "'>" +
           rewards + "</starLevel>";
  }
  void upload(const std::string& levels) {
    server->data.put("StarLevelBook.xml", "<x>" + levels + "</x>");
  }
  // Returns the error code, or 0.
  int claim() { return client->errorFor(CharacterDALC::CLAIM_STAR_REWARDS); }
};

TEST_F(StarLevels, PayTheirRewardsOnce) {
  set(STAR_LAST_LEVEL_CLAIMED, 1);
  upload(level(2, 50, diamonds(10)) + level(3, 100, diamonds(20)) + level(4, 1000, diamonds(30)));
  const int before = amount(CHARACTER_CREDITS);

  EXPECT_EQ(claim(), 0);
  EXPECT_EQ(claim(), ErrorCode::ERROR_IN_CLAIMING_ITEM) << "already claimed";

  EXPECT_EQ(amount(CHARACTER_CREDITS), before + 10 + 20) << "level 4 needs more stars";
}

// Each level can be claimed only once, so players have to wait until the data file is corrected.
TEST_F(StarLevels, CannotBeClaimedWhileRewardsAreMisspelt) {
  set(STAR_LAST_LEVEL_CLAIMED, 5);

  upload(level(6, 50, "<rewards><item type='diamond' id='2'/></rewards>"));
  EXPECT_EQ(claim(), ErrorCode::ERROR_IN_CLAIMING_ITEM) << "there is no type \"diamond\"";
  upload(level(6, 50, "<prizes><item type='currency' id='2'/></prizes>"));
  EXPECT_EQ(claim(), ErrorCode::ERROR_IN_CLAIMING_ITEM) << "it should be called \"rewards\"";

  upload(level(6, 50, ""));
  EXPECT_EQ(claim(), 0) << "this level has no rewards";
}

TEST_F(StarLevels, MistypedIdDoesNotCountAsHigherLevel) {
  set(STAR_LAST_LEVEL_CLAIMED, 5);
  upload(level(50, 10, "") + level(6, 20, ""));  // 50 should be 5

  EXPECT_EQ(claim(), 0);

  EXPECT_EQ(amount(STAR_LAST_LEVEL_CLAIMED), 6);
}

struct Potions : Veteran {
  static constexpr int EXPERIENCE_POTION = 1, GOLD_POTION = 2, POTION_FOR_BOTH = 3;
  static constexpr int GOLD_PRIZE = 200, EXPERIENCE_PRIZE = 100;

  // Returns the active potions in a reply.
  static std::vector<int> activeIn(const ServerObject& reply) {
    std::vector<int> ids;
    for (const ServerObject& boost : reply.getObjects(CHARACTER_TIMED_MODIFIERS))
      ids.push_back(boost.getInteger(ITEM_ID));
    return ids;
  }
  // Wins a battle for GOLD_PRIZE and EXPERIENCE_PRIZE. Returns what the player receives.
  Json win() {
    server->data.put("LootBook.xml", R"(<x><table link="chest"><loot>
        <item type="currency" id="1" qty="200"/>
        </loot></table></x>)");
    return giveSpoils(*server, player, {.tables = "chest", .experience = EXPERIENCE_PRIZE});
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
  const Json before = win();

  use(POTION_FOR_BOTH);  // 25% more of both

  const Json after = win();
  EXPECT_EQ(after.at(BATTLE_GOLD), before.at(BATTLE_GOLD).get<int>() + GOLD_PRIZE / 4);
  EXPECT_EQ(after.at(BATTLE_EXP), before.at(BATTLE_EXP).get<int>() + EXPERIENCE_PRIZE / 4);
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

// The tutorial consists of parts, which messages call rails. Each has its own steps.
struct TutorialProgress : Newcomer {
  // Returns the error code, or 0.
  int finish(int rail, int step) {
    return client->errorFor(CharacterDALC::UPDATE_TUTORIAL_STATUS,
                            {{RAIL_ID, rail}, {TUTORIAL_STEP, step}, {TUTORIAL_BLOB_ID, step}});
  }
  // Logs in again, and returns what the server then knows about this part.
  ServerObject afterNextLogIn(int rail) {
    const ServerObject record = client->logIn("newcomer@local.test");
    for (const ServerObject& each : record.getObjects(TUTORIAL_ALL_RAILS))
      if (each.getInteger(RAIL_ID) == rail) return each;
    throw std::out_of_range("no such part");
  }
};

TEST_F(TutorialProgress, IsBackAfterNextLogIn) {
  constexpr int RAIL = 2, STEP = 5;
  ASSERT_EQ(finish(RAIL, STEP), 0);
  client->ask(CharacterDALC::UPDATE_TUTORIAL_COMPLETE, {{RAIL_ID, RAIL}});

  const ServerObject progress = afterNextLogIn(RAIL);

  EXPECT_TRUE(progress.getBooleans(TUTORIAL_STEPS_COMPLETED).at(STEP));
  EXPECT_TRUE(progress.getBoolean(TUTORIAL_IS_COMPLETED));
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

// The veteran already has the pet that the tutorial gives away. Only players who are still in the
// tutorial receive another one instead.
TEST_F(Veteran, ReceivesNoOtherGiftAfterTutorial) {
  constexpr int MISSING_PET = 21;
  ASSERT_FALSE(findEntry(player.state().at(CHARACTER_PETS), PET_ID, MISSING_PET));

  EXPECT_EQ(client->errorFor(CharacterDALC::TUTORIAL_GET_RAVADAZO), ErrorCode::PET_OWNED);
}

// Pets

using PetBookFile = WithServer;

TEST_F(PetBookFile, LastDefinitionOfPetIdCounts) {
  server->data.put("PetBook.xml", R"(<x><pets><pet id="2" type="fire"/></pets>
      <pets><pet id="02" type="water"/><pet id="2O" type="earth"/></pets></x>)");

  EXPECT_STREQ(findPet(*server, 2).attribute("type").value(), "water");
}

// Players give their own experience to their pets. This pet can't rise above level 10 before its
// next fusion.
struct GrowingPet : Veteran {
  static constexpr int PET = 4;                                  // its uid
  static constexpr int FOR_LEVEL_9 = 1308, FOR_LEVEL_10 = 1700;  // experience

  GrowingPet() {
    pet(PET)[PET_LEVEL] = 8;
    pet(PET)[PET_EXP] = 1000;
    set(CHARACTER_EXP, 5000);
  }
  static Json portion(int uid, int experience) { return {{PET_UID, uid}, {PET_EXP, experience}}; }
  // Returns the error code, or 0.
  int feed(const std::vector<Json>& portions) {
    return client->errorFor(PetDALC::USE_EXP, {{CHARACTER_PETS, portions}});
  }
};

TEST_F(GrowingPet, RisesToNextLevel) {
  EXPECT_EQ(feed({portion(PET, FOR_LEVEL_9 - 1000)}), 0);

  EXPECT_EQ(pet(PET).at(PET_LEVEL), 9);
  EXPECT_EQ(player.state()[PET_COLLECTION][PET_LEVELS][PET], 9) << "the highest level so far";
  EXPECT_EQ(amount(CHARACTER_EXP), 5000 - (FOR_LEVEL_9 - 1000));
}

TEST_F(GrowingPet, TakesOnlyExperienceThatItCanUse) {
  EXPECT_EQ(feed({portion(PET, 5000)}), 0);

  EXPECT_EQ(pet(PET).at(PET_LEVEL), 10);
  EXPECT_EQ(pet(PET).at(PET_EXP), FOR_LEVEL_10);
  EXPECT_EQ(amount(CHARACTER_EXP), 5000 - (FOR_LEVEL_10 - 1000)) << "the player keeps the rest";
}

TEST_F(GrowingPet, RejectsInvalidPortions) {
  constexpr int UNKNOWN_PET = 99;
  set(CHARACTER_EXP, 100);

  EXPECT_EQ(feed({portion(PET, -1)}), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(feed({portion(UNKNOWN_PET, 1)}), ErrorCode::INVALID_PET);
  EXPECT_EQ(feed({portion(PET, 101)}), ErrorCode::INSUFFICIENT_FUNDS);
  const std::vector<Json> longList(100, portion(PET, 0));  // would take seconds to process
  EXPECT_EQ(feed(longList), ErrorCode::BAD_CLIENT_DATA);
}

// The veteran fuses and trains a pet of the lowest grade.
struct PetUpgrades : Veteran {
  static constexpr int PET = 2;      // its uid, and also its id in the catalogue
  static constexpr int SCROLL = 22;  // the material that its training costs

  PetUpgrades() { server->data.put("RarityBook.xml", grades); }

  // Each returns the error code, or 0.
  int fuse() { return client->errorFor(PetDALC::SHARD_FUSE, {{PET_UID, PET}}); }
  int train() { return client->errorFor(PetDALC::TRAIN, {{PET_UID, PET}}); }

  int badges() { return count(BADGE, PET); }
  static int badgesSpent(const ServerObject& reply) {
    return reply.getObject(SHARD_OBJ).getInteger(ITEM_QTY);
  }

  int scrolls() { return count(MATERIAL, SCROLL); }
  int gold() { return amount(CHARACTER_GOLD); }
};

TEST_F(PetUpgrades, FusionCostsBadgesAndGold) {
  const int badgesBefore = badges(), goldBefore = gold();

  const ServerObject reply = client->ask(PetDALC::SHARD_FUSE, {{PET_UID, PET}});

  EXPECT_EQ(reply.getInteger(PET_FUSION), 1);
  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), goldBefore - FUSION_GOLD);
  EXPECT_EQ(badgesSpent(reply), FUSION_BADGES);
  EXPECT_EQ(badges(), badgesBefore - FUSION_BADGES);
}

TEST_F(PetUpgrades, FusionWithoutEnoughGoldCostsNoBadges) {
  const int badgesBefore = badges();
  set(CHARACTER_GOLD, FUSION_GOLD - 1);

  EXPECT_EQ(fuse(), ErrorCode::NOT_ENOUGH_GOLD);

  EXPECT_EQ(badges(), badgesBefore);
}

TEST_F(PetUpgrades, LastTrainingCostsTwoScrollsAndGold) {
  const int scrollsBefore = scrolls(), goldBefore = gold();

  const ServerObject reply = client->ask(PetDALC::TRAIN, {{PET_UID, PET}});

  EXPECT_EQ(reply.getInteger(CHARACTER_GOLD), goldBefore - TRAINING_GOLD);
  EXPECT_EQ(scrolls(), scrollsBefore - 2);
  EXPECT_EQ(train(), ErrorCode::INVALID_PET) << "the pet is fully trained";
}

// This data file says that the training costs scrolls, but not how many.
TEST_F(PetUpgrades, TrainingIsFreeWithoutQuantity) {
  server->data.put("PetBook.xml", R"(<x><pets><pet id="2"><training>
      <rank id="3"><item type="material" id="22"/></rank>
      </training></pet></pets></x>)");
  const int scrollsBefore = scrolls();

  EXPECT_EQ(train(), 0);

  EXPECT_EQ(scrolls(), scrollsBefore);
}

struct Summoning : Newcomer {
  static constexpr int NEW_PET = 3, OWNED_PET = 1;

  Summoning() { server->data.put("RarityBook.xml", grades); }

  // Returns the error code, or 0.
  int summon(int pet) { return client->errorFor(PetDALC::SUMMON, {{PET_ID, pet}}); }
};

TEST_F(Summoning, CostsBadges) {
  receive(Item(BADGE, NEW_PET, SUMMON_BADGES + 2));

  EXPECT_EQ(summon(NEW_PET), 0);

  EXPECT_TRUE(findEntry(player.state().at(CHARACTER_PETS), PET_ID, NEW_PET));
  EXPECT_EQ(count(BADGE, NEW_PET), 2);
}

TEST_F(Summoning, RequiresNewPetAndEnoughBadges) {
  constexpr int UNKNOWN_PET = 99;

  EXPECT_EQ(summon(NEW_PET), ErrorCode::INSUFFICIENT_SHARDS);
  EXPECT_EQ(summon(OWNED_PET), ErrorCode::PET_OWNED);
  EXPECT_EQ(summon(UNKNOWN_PET), ErrorCode::INVALID_PET);
}

struct PetTeams : Veteran {
  // Returns the error code, or 0.
  int save(int team, const std::vector<int>& pets) {
    return client->errorFor(CharacterDALC::SET_TEAM_PETS, {{TEAM_ID, team}, {TEAM_PET_UIDS, pets}});
  }
  Json petsIn(int team) {
    return findEntry(player.state().at(CHARACTER_TEAMS), TEAM_ID, team)->at(TEAM_PET_UIDS);
  }
};

TEST_F(PetTeams, HaveFourPlaces) {
  EXPECT_EQ(save(0, {1, 2}), 0);
  EXPECT_EQ(petsIn(0), Json({1, 2, 0, 0})) << "two places are empty";

  EXPECT_EQ(save(0, {1, 2, 3, 4, 5, 6}), 0);
  EXPECT_EQ(petsIn(0), Json({1, 2, 3, 4}));
}

TEST_F(PetTeams, AreRejectedIfInvalid) {
  EXPECT_EQ(save(0, {1, 1}), ErrorCode::INVALID_TEAM) << "the same pet twice";
  EXPECT_EQ(save(0, {99}), ErrorCode::INVALID_PET) << "no such pet";
  EXPECT_EQ(save(8, {1}), ErrorCode::INVALID_TEAM) << "players have teams 0 to 7";
  EXPECT_EQ(save(-1, {1}), ErrorCode::INVALID_TEAM);
}

// Equipment

// The veteran's first pet wears no equipment yet.
struct Wardrobe : Veteran {
  enum Slot { WEAPON, HELMET, ARMOR };

  static constexpr int PET = 1;
  // Pieces of equipment. All are swords, but the pet can wear only one.
  static constexpr int SWORD = 125, RARE_SWORD = 126, OTHER_SWORD = 127;
  static constexpr int WORN_BY_OTHER_PET = 101;
  static constexpr int NOTHING = -1;

  Wardrobe() { server->data.put("RarityBook.xml", grades); }

  struct Place {
    int pet = PET, slot = WEAPON;
  };
  // Puts a piece of equipment there. Returns the error code, or 0.
  int wear(int piece, const Place& place) {
    return client->errorFor(
        PetDALC::SET_EQUIPMENT_SLOT,
        {{PET_UID, place.pet}, {EQUIPMENT_SLOT, place.slot}, {EQUIPMENT_UID, piece}});
  }
  int wear(int piece) { return wear(piece, {}); }
  // Gives the player another sword, and returns its uid.
  int receiveSword() {
    constexpr int SWORD_ID = 3;
    receive(Item(EQUIPMENT, SWORD_ID, 1));
    return player.state().at(CHARACTER_EQUIPMENT).back().at(EQUIPMENT_UID);
  }
  int qualityOf(int piece) { return pieceOf(player, piece).at(EQUIPMENT_QUALITY); }
};

TEST_F(Wardrobe, ReplacedEquipmentIsDestroyed) {
  ASSERT_EQ(wear(SWORD), 0);

  EXPECT_EQ(wear(OTHER_SWORD), 0);

  EXPECT_FALSE(owns(SWORD));
}

TEST_F(Wardrobe, EquipmentIsRemovedIntactForGold) {
  ASSERT_EQ(wear(RARE_SWORD), 0);
  const int goldBefore = amount(CHARACTER_GOLD);

  EXPECT_EQ(wear(NOTHING), 0);

  EXPECT_TRUE(owns(RARE_SWORD));
  EXPECT_EQ(amount(CHARACTER_GOLD), goldBefore - REMOVAL_GOLD);
}

// Players can't see equipment that is missing from the data file, so they don't know that they are
// replacing it.
TEST_F(Wardrobe, ReplacedEquipmentIsKeptIfItWasInvisible) {
  ASSERT_EQ(wear(SWORD), 0);
  server->data.put("EquipmentBook.xml", "<x><items><item id='3'/></items></x>");  // OTHER_SWORD

  EXPECT_EQ(wear(OTHER_SWORD), 0);

  EXPECT_TRUE(owns(SWORD));
}

TEST_F(Wardrobe, UnsuitableEquipmentIsRejected) {
  constexpr int UNKNOWN = 99;

  EXPECT_EQ(wear(WORN_BY_OTHER_PET), ErrorCode::ALREADY_EQUIPPED);
  EXPECT_EQ(wear(SWORD, {.slot = ARMOR}), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(SWORD, {.slot = UNKNOWN}), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(NOTHING, {.slot = -1}), ErrorCode::INVALID_EQUIP_SLOT);
  EXPECT_EQ(wear(SWORD, {.pet = UNKNOWN}), ErrorCode::INVALID_PET);
  EXPECT_EQ(wear(UNKNOWN), ErrorCode::INVALID_EQUIPMENT);
}

TEST_F(Wardrobe, UpgradeUsesUpOtherEquipment) {
  const int sword = receiveSword(), usedUp = receiveSword();
  const int qualityBefore = qualityOf(sword);

  client->ask(EquipmentDALC::UPGRADE_QUALITY, {{EQUIPMENT_UID, sword}, {EQUIPMENT_UIDS, {usedUp}}});

  EXPECT_GT(qualityOf(sword), qualityBefore);
  EXPECT_FALSE(owns(usedUp));
}

// Logins

// Somebody who plays on the phone and on the website, and links their two log-ins.
struct PlatformUsers : WithServer {
  struct User {
    int platform;
    const char *id, *token;  // the token is the password
  };
  static constexpr User PHONE{1, "phone", "phone-token"}, WEBSITE{5, "web", "web-token"};
  static constexpr User GUESSER{WEBSITE.platform, WEBSITE.id, "guessed token"};

  int errorOfLogIn(const User& user) {
    return client->errorFor(
        CharacterDALC::LOGIN_PLATFORM,
        {{USER_PLATFORM, user.platform}, {USER_ID, user.id}, {USER_TOKEN, user.token}});
  }
  // Returns the id of the player who logs in. New users get a new player.
  int logIn(const User& user) {
    EXPECT_EQ(errorOfLogIn(user), 0);
    return client->messages.at(0).getInteger(CHARACTER_ID);
  }
  // Links the phone to another log-in. Returns the error code, or 0. The request contains both
  // tokens, so it doesn't matter who is logged in.
  int linkPhoneTo(const User& other) {
    return client->errorFor(CharacterDALC::LINK_PLATFORM, linkTo(other));
  }
  // Returns the two players between whom the user has to choose after linkPhoneTo().
  std::vector<int> choice() {
    const ServerObject& reply = client->messages.at(0);
    if (!reply.has(LINK_DATA)) return {};
    return {reply.getObject(USER_DATA).getInteger(CHARACTER_ID),
            reply.getObject(LINK_DATA).getInteger(CHARACTER_ID)};
  }
  // Chooses the player for both log-ins. Returns the error code, or 0.
  int choose(int player) {
    Json request = linkTo(WEBSITE);
    request[CHARACTER_ID] = player;
    return client->errorFor(CharacterDALC::SELECT_PLATFORM, request);
  }
  static Json linkTo(const User& other) {
    return {{USER_PLATFORM, PHONE.platform}, {USER_ID, PHONE.id}, {USER_TOKEN, PHONE.token},
            {LINK_PLATFORM, other.platform}, {LINK_ID, other.id}, {LINK_TOKEN, other.token}};
  }

  Ref<Client> client = make<Client>(*server);
};

TEST_F(PlatformUsers, LinkedUsersShareOnePlayer) {
  const int player = logIn(PHONE);

  EXPECT_EQ(linkPhoneTo(WEBSITE), 0);

  EXPECT_THAT(choice(), IsEmpty()) << "the website has no player yet";
  EXPECT_EQ(logIn(WEBSITE), player);
}

TEST_F(PlatformUsers, UserWithTwoPlayersChoosesOne) {
  const int phonePlayer = logIn(PHONE), webPlayer = logIn(WEBSITE);

  EXPECT_EQ(linkPhoneTo(WEBSITE), 0);
  EXPECT_THAT(choice(), ElementsAre(phonePlayer, webPlayer));
  EXPECT_EQ(choose(webPlayer), 0);

  EXPECT_EQ(logIn(PHONE), webPlayer);
  EXPECT_EQ(logIn(WEBSITE), webPlayer);
}

TEST_F(PlatformUsers, CannotChoosePlayerOfOthers) {
  logIn(PHONE);
  logIn(WEBSITE);

  EXPECT_EQ(choose(account("veteran").id), ErrorCode::INVALID_PLAYER);
}

TEST_F(PlatformUsers, CannotLinkToOthersWithoutTheirToken) {
  logIn(WEBSITE);

  EXPECT_EQ(linkPhoneTo(GUESSER), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
}

TEST_F(PlatformUsers, LogInNeedsSameTokenAgain) {
  const int player = logIn(WEBSITE);
  EXPECT_EQ(logIn(WEBSITE), player);

  EXPECT_EQ(errorOfLogIn(GUESSER), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
}

TEST_F(PlatformUsers, NeedAnId) {
  const std::size_t players = server->accounts.players.size();

  EXPECT_EQ(errorOfLogIn({1, "", "token"}), ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);

  EXPECT_THAT(server->accounts.players, SizeIs(players)) << "no player was created";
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

  void expectNoNegativeAmounts() {
    for (std::string_view key : {CHARACTER_GOLD, CHARACTER_CREDITS, CHARACTER_EXP})
      EXPECT_GE(amount(key), 0) << key;
    for (const Json& stack : player.state()[CHARACTER_INVENTORY_ITEMS])
      EXPECT_GE(stack[ITEM_QTY], 0) << stack;
  }
  void expectOnlyOwnPetsInTeams() {
    Catalogues::build(client->login);  // needed to read the player's record
    const auto character = Character::fromEsObject(client->logIn("veteran@local.test"));
    for (const auto& team : character->teams())
      for (int uid : team->petUIDs()) EXPECT_TRUE(uid == 0 || character->getPet(uid)) << uid;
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
  const Json before = player.state();

  bombardQuietly(*client);

  EXPECT_NE(player.state(), before) << "some of the requests are valid";
  expectNoNegativeAmounts();
  expectOnlyOwnPetsInTeams();
}
