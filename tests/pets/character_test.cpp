#include "model/character/Character.h"

#include <gmock/gmock.h>

#include "dalcs/AchievementDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/achievements/Achievements.h"
#include "model/battle/BattleType.h"
#include "model/character/CharProfileData.h"
#include "model/chat/ChatData.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/ShardBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/rarity/RarityBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Errors.h"
#include "tests/Load.h"
#include "tests/pets/Answer.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr double COOLDOWN = 120'000;  // milliseconds until the next point of energy
constexpr int ENERGY_MAX = 10;
enum { GOLD = 1, ENERGY = 5, DUST = 10 };  // currencies
enum { FUSIBLE_PET = 1, OTHER_PET = 2 };

class Player : public testing::Test {
 protected:
  Player() {
    load<VariableBook>("VariableBook.xml", R"(<x><variables><energyMax>10</energyMax>
      <energyCooldown>120000</energyCooldown><ticketMax>1</ticketMax><ticketCooldown>1000</ticketCooldown>
      <bossTicketMax>2</bossTicketMax><petTeamSize>4</petTeamSize><petDuplicateMax>2</petDuplicateMax>
      </variables></x>)");
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='1star' fusionDust='3'/></raritys></x>");
    load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies><currency id="1" name="Gold"/>
      <currency id="5" name="Energy"/><currency id="10" name="Dust"/></currencies></x>)");
    load<EquipmentBook>("EquipmentBook.xml", "<x><items><item id='1' name='Edge'/></items></x>");
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" rarity="1star"><fusions>
      <fusion id="0"/><fusion id="1"/></fusions></pet><pet id="2" name="b"/></pets></x>)");
    load<TimedModifierBook>("TimedModifierBook.xml", R"(<x>
      <timedmodifier id="1" name="a"><modifiers><modifier type="goldMult"/></modifiers></timedmodifier>
      <timedmodifier id="2" name="b"><modifiers><modifier type="expMult"/><modifier type="goldMult"/></modifiers></timedmodifier></x>)");
    load<ElementalBoostBook>("ElementalBoostBook.xml",
                             "<x><boosts><boost id='1' name='a'/></boosts></x>");
    load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="1" maxPetLevel="20"/>
      <starLevel id="2" minStars="10" maxPetLevel="30"/></x>)");
    ShardBook::init();
    DataAccess::transport = [](const ServerObject& request) { sent.push_back(request); };
    player->on(event::change, nullptr, Handler([this] { heard += "change "; }));
    for (Name type :
         {CharacterEvent::LEVEL_CHANGE, CharacterEvent::BPS_CHANGE, CharacterEvent::ENERGY_CHANGE,
          CharacterEvent::ENERGY_MILLISECONDS_CHANGE, CharacterEvent::TICKET_CHANGE,
          CharacterEvent::PET_CHANGE, CharacterEvent::EQUIPMENT_CHANGE,
          CharacterEvent::INVENTORY_CHANGE, CharacterEvent::TEAM_CHANGE,
          CharacterEvent::TEAM_MAX_CHANGE, CharacterEvent::FRIEND_CHANGE})
      player->on(type, nullptr, Handler([=, this] { heard += type.text() + std::string(" "); }));
  }
  ~Player() override {
    DataAccess::transport = ServerPlugin::send;
    Character::setCurrent(nullptr);
  }

  // Returns the events that the player's record dispatches during a change.
  template <class F>
  std::string eventsOf(F change) {
    heard.clear();
    change();
    return heard;
  }
  static Ref<ItemData> currency(int id, int qty) {
    return make<ItemData>(CurrencyBook::lookup(id), qty);
  }
  static Ref<PetData> pet(int id, int uid, int fusion = 0) {
    return make<PetData>(PetBook::lookup(id), PetState{.uid = uid, .fusion = fusion});
  }
  static Ref<PetCollection> emptyCollection() {
    const PetCollection::BestValues none;
    return make<PetCollection>(none, none, none);
  }

  static inline std::vector<ServerObject> sent;  // requests
  Ref<Character> player = make<Character>(7, "Rowan");
  std::string heard;
};

TEST_F(Player, LevelsRequireMoreAndMoreBattlePoints) {
  const std::pair<int, int> table[] = {{0, 0},    {1, 0},    {2, 1075},
                                       {3, 2225}, {6, 6375}, {100, 4391475}};

  for (const auto& [level, points] : table)
    EXPECT_EQ(Character::getLevelBPs(level), points) << level;
}

TEST_F(Player, BattlePointsRaiseEachLevel) {
  EXPECT_EQ(eventsOf([&] { player->setBps(Character::getLevelBPs(3)); }),
            "LEVEL_CHANGE LEVEL_CHANGE LEVEL_CHANGE BPS_CHANGE ");

  EXPECT_EQ(player->level(), 3);
}

TEST_F(Player, KeepsLevelIfBattlePointsFall) {
  player->setBps(Character::getLevelBPs(3));

  player->setBps(0);

  EXPECT_EQ(player->level(), 3);
}

TEST_F(Player, StopsAtLastLevelWhoseBattlePointsFitIntoInteger) {
  player->setBps(std::numeric_limits<int>::max());

  EXPECT_EQ(player->level(), 800);
}

// The time is negative until the next point of energy is available.
TEST_F(Player, RefillsEnergyWhenCountdownEnds) {
  player->setEnergy(5);
  player->setEnergyMilliseconds(-65'500);
  EXPECT_EQ(player->energySeconds(), 64);  // the first second counts at once

  Loop::step(64'999);
  EXPECT_EQ(player->energy(), 5);

  Loop::step(1);
  EXPECT_EQ(player->energy(), 6);
}

TEST_F(Player, StartsNextCountdownWithoutLosingTime) {
  player->setEnergy(5);
  player->setEnergyMilliseconds(-65'500);

  Loop::step(65'000);

  EXPECT_NEAR(player->energyMilliseconds(), -500 - COOLDOWN, 1e-6);
  EXPECT_EQ(player->energySeconds(), 119);
}

TEST_F(Player, RefillsEnergyWhileComputerSleeps) {
  player->setEnergy(2);
  player->setEnergyMilliseconds(-65'500);

  Loop::skip(30'000);
  Loop::step(0);
  EXPECT_NEAR(player->energySeconds(), 65 - 30, 1);

  Loop::skip(5 * COOLDOWN);
  Loop::step(0);
  EXPECT_EQ(player->energy(), 2 + 5);
  EXPECT_NEAR(player->energySeconds(), 65 - 30, 1);
}

TEST_F(Player, CatchesUpWithOverdueRefills) {
  const struct {
    int before;
    double clock;
    int after;
    double clockAfter;
  } cases[] = {{5, 2 * COOLDOWN + 300, 5 + 3, 300 - COOLDOWN},
               {7, 2 * COOLDOWN + 300, 7 + 3, 300 - COOLDOWN},
               {9, -800, 9 + 1, -800 - COOLDOWN},  // due within the next second
               {ENERGY_MAX, 5, ENERGY_MAX, 5}};

  for (const auto& [before, clock, after, clockAfter] : cases) {
    player->setEnergy(before);
    player->setEnergyMilliseconds(clock);
    EXPECT_EQ(player->energy(), after) << clock;
    EXPECT_DOUBLE_EQ(player->energyMilliseconds(), clockAfter) << clock;
  }
}

TEST_F(Player, HasNoCountdownWithFullEnergy) {
  player->setEnergy(ENERGY_MAX);
  player->setEnergyMilliseconds(5);

  EXPECT_EQ(eventsOf([&] { Loop::step(COOLDOWN * 2); }), "");
}

TEST_F(Player, ReportsRefillBeforeNewCountdown) {
  player->setEnergy(9);

  EXPECT_EQ(eventsOf([&] { player->setEnergyMilliseconds(0); }),
            "ENERGY_CHANGE ENERGY_MILLISECONDS_CHANGE ENERGY_MILLISECONDS_CHANGE ");
}

TEST_F(Player, DoesNotRefillEnergyBoughtAboveMaximum) {
  player->setEnergy(9);
  player->setEnergyMilliseconds(-65'500);
  player->setEnergy(14);

  const std::string events = eventsOf([&] { Loop::step(COOLDOWN * 2); });

  EXPECT_THAT(events, testing::Not(testing::HasSubstr("ENERGY_CHANGE")));
  EXPECT_EQ(player->energy(), 14);
}

TEST_F(Player, RefillsBossTicketsSeparatelyFromTickets) {
  EXPECT_EQ(eventsOf([&] { player->setBossTickets(0); }), "TICKET_CHANGE ");
  player->setBossTicketMilliseconds(-2000);

  Loop::step(3000);

  EXPECT_EQ(player->bossTickets(), 2);
  EXPECT_EQ(player->tickets(), 0);
}

TEST_F(Player, ReportsNewItemsByKind) {
  player->setPetCollection(emptyCollection());
  const auto edge = make<EquipmentData>(EquipmentBook::lookup(1), 6, 1);

  EXPECT_EQ(eventsOf([&] { player->addItem(currency(GOLD, 3)); }), "change INVENTORY_CHANGE ");
  EXPECT_EQ(eventsOf([&] { player->addItem(pet(FUSIBLE_PET, 5)); }),
            "PET_CHANGE INVENTORY_CHANGE ");
  EXPECT_EQ(eventsOf([&] { player->addItem(edge); }), "EQUIPMENT_CHANGE INVENTORY_CHANGE ");
}

TEST_F(Player, RecordsNewPetInCollection) {
  player->setPetCollection(emptyCollection());

  player->addItem(pet(FUSIBLE_PET, 5));

  EXPECT_EQ(player->petCollection()->getPetLevel(FUSIBLE_PET), 1);
}

TEST_F(Player, LosesNothingWithoutStackOfItem) {
  player->removeItem(*currency(DUST, 5));

  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(DUST)), 0);
}

TEST_F(Player, CanOweItems) {
  player->addItem(currency(DUST, 50));

  player->removeItem(*currency(DUST, 70));

  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(DUST)), 50 - 70);
}

TEST_F(Player, KeepsEnergyAsCurrency) {
  const Record<ItemRef> energy = CurrencyBook::lookup(ENERGY);

  player->addItem(currency(ENERGY, 2));
  EXPECT_EQ(player->energy(), 2);

  EXPECT_EQ(eventsOf([&] { player->setItemQty(energy, 9); }), "ENERGY_CHANGE INVENTORY_CHANGE ");
  EXPECT_EQ(player->getItemQty(energy), 9);
}

TEST_F(Player, IgnoresUnknownItems) {
  EXPECT_EQ(player->getItemQty(nullptr), 0);
  EXPECT_EQ(eventsOf([&] { player->addItem(nullptr); }), "");
}

// A pet needs data of its own, such as its level.
TEST_F(Player, ReportsErrorInsteadOfAddingPetAsOrdinaryItem) {
  std::string report;
  catchErrors([&](const std::exception& error) { report = error.what(); });

  const std::string events =
      eventsOf([&] { player->addItem(make<ItemData>(PetBook::lookup(FUSIBLE_PET))); });
  catchErrors({});

  EXPECT_NE(report, "");
  EXPECT_EQ(events, "");
  EXPECT_THAT(player->pets(), IsEmpty());
}

TEST_F(Player, RemovesEquipmentOnlyByUid) {
  const auto edge = make<EquipmentData>(EquipmentBook::lookup(1), 6, 1);
  player->addItem(edge);

  catchErrors([](const std::exception&) {});
  player->removeItem(*edge);
  catchErrors({});
  player->removeEquipment(99);
  EXPECT_THAT(player->equipment(), ElementsAre(edge));

  player->removeEquipment(edge->uid());
  EXPECT_THAT(player->equipment(), IsEmpty());
}

TEST_F(Player, CanOwnLimitedNumberOfSamePet) {
  const Record<PetRef> kind = PetBook::lookup(FUSIBLE_PET);
  player->addPet(pet(FUSIBLE_PET, 5));
  EXPECT_TRUE(player->canAddItem(kind));

  player->addPet(pet(FUSIBLE_PET, 6));

  EXPECT_EQ(player->getItemQty(kind), 2);
  EXPECT_FALSE(player->canAddItem(kind));
  EXPECT_TRUE(player->canAddItem(kind, 0));
}

TEST_F(Player, FindsFirstPetOfKind) {
  player->addPet(pet(FUSIBLE_PET, 5));
  player->addPet(pet(FUSIBLE_PET, 6));

  EXPECT_EQ(player->getPetByID(FUSIBLE_PET)->uid(), 5);
  EXPECT_FALSE(player->getPet(7));
}

TEST_F(Player, GetsDustForShardsOfFullyFusedPetOnce) {
  constexpr int shards = 4, dustPerShard = 3, lastFusion = 1;
  player->addItem(make<ItemData>(ShardBook::lookup(FUSIBLE_PET), shards));
  player->addPet(pet(FUSIBLE_PET, 5));
  EXPECT_EQ(player->futureShardDust(), 0);

  player->addPet(pet(FUSIBLE_PET, 7, lastFusion));
  player->addPet(pet(FUSIBLE_PET, 8, lastFusion));

  EXPECT_EQ(player->futureShardDust(), shards * dustPerShard);
}

TEST_F(Player, CreatesMissingTeams) {
  EXPECT_EQ(eventsOf([&] { player->getTeam(7); }), "TEAM_MAX_CHANGE ");

  EXPECT_THAT(player->teams(), SizeIs(8));
  EXPECT_THAT(player->getTeam(7)->petUIDs(), SizeIs(4));
  EXPECT_THAT(player->teams()[6]->petUIDs(), IsEmpty());
}

TEST_F(Player, DoesNotCreateAbsurdTeams) {
  player->getTeam(7);

  catchErrors([](const std::exception&) {});
  for (int id : {-1, 2'000'000'000}) EXPECT_TRUE(player->getTeam(id)) << id;
  catchErrors({});

  EXPECT_THAT(player->teams(), SizeIs(8));
}

TEST_F(Player, HasTeamForEachBattleType) {
  constexpr int unknownType = 99;
  const std::pair<int, int> teams[] = {{BattleType::TYPE_BOSS_PVP, PetTeam::TYPE_BOSS_PVP_ATTACK},
                                       {BattleType::TYPE_ARENA_GUILD, PetTeam::TYPE_ARENA_GUILD},
                                       {BattleType::TYPE_BATTLEFIELD, PetTeam::TYPE_ATTACK},
                                       {unknownType, PetTeam::TYPE_ATTACK}};

  for (const auto& [battle, team] : teams)
    EXPECT_EQ(player->getTeamForBattleType(battle), player->getTeam(team)) << battle;
}

TEST_F(Player, NumbersTeamsBeyondLargestInteger) {
  EXPECT_EQ(PetTeam::createDefault(2147483647)->name(), "Team 2147483648");
}

TEST_F(Player, NewPetJoinsTeamOnlyIfServerSaysSo) {
  constexpr int team = 2;
  const Ref<PetData> newPet = pet(FUSIBLE_PET, 5);
  player->addPet(newPet);
  player->getTeam(team);  // creates it
  EXPECT_EQ(eventsOf([&] { player->checkAutoAssignPet({}); }), "");

  const ServerObject answer =
      ServerObject().setInteger(TEAM_ID, team).setIntegers(TEAM_PET_UIDS, {0, newPet->uid()});
  EXPECT_EQ(eventsOf([&] { player->checkAutoAssignPet(answer); }), "TEAM_CHANGE ");

  EXPECT_THAT(player->getTeamList(team), ElementsAre(newPet));
}

class Friends : public Player {
 protected:
  static constexpr int FERN = 3;

  const Ref<FriendData> fern = FriendData::fromEsObject(ServerObject()
                                                            .setInteger(FRIEND_CHARID, FERN)
                                                            .setString(FRIEND_NAME, "Fern")
                                                            .setString(CHARACTER_PLAYER_ID, "K3")
                                                            .setInteger(FRIEND_LEVEL, 2)
                                                            .setInteger(GUILD_ID, 0)
                                                            .setBoolean(FRIEND_ONLINE, false));
};

TEST_F(Friends, AreListedOnce) {
  sent.clear();

  EXPECT_EQ(eventsOf([&] { player->addFriendData(fern); }), "FRIEND_CHANGE ");
  EXPECT_EQ(eventsOf([&] { player->addFriendData(fern); }), "");

  EXPECT_THAT(sent, SizeIs(1));
}

TEST_F(Friends, ReportWhenTheyComeOnline) {
  player->addFriendData(fern);
  constexpr int stranger = 4;

  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(stranger, true); }), "");
  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(FERN, true); }), "FRIEND_CHANGE ");

  EXPECT_TRUE(fern->online());
}

TEST_F(Friends, CanBeRemoved) {
  player->addFriendData(fern);

  EXPECT_EQ(eventsOf([&] { player->removeFriendData(FERN); }), "FRIEND_CHANGE ");

  EXPECT_FALSE(player->getFriendData(FERN));
}

TEST_F(Player, IgnoresEachChatterOnce) {
  player->addChatData({3, "Fern", ""});
  player->addChatData({3, "Fern again", ""});

  EXPECT_THAT(player->chatIgnores(), SizeIs(1));
  EXPECT_EQ(player->getChatData(3)->name, "Fern");
}

TEST_F(Player, KeepsOnlyActiveElementalBoosts) {
  const double now = ServerPlugin::getDate();
  const auto endingIn = [=](double seconds) {
    return ElementalBoostData(ElementalBoostBook::lookup(1), now + seconds * 1000);
  };

  player->setElementalBoosts({endingIn(10), endingIn(-5), endingIn(60)});

  ASSERT_THAT(player->elementalBoosts(), SizeIs(2));
  EXPECT_EQ(player->elementalBoosts()[0].expiration(), now + 60'000);
  EXPECT_EQ(player->elementalBoosts()[1].expiration(), now + 10'000);
}

TEST_F(Player, FindsPotionsByTheirEffect) {
  const auto potion = [](int id) {
    constexpr double milliseconds = -1;
    return std::make_shared<const TimedModifierData>(TimedModifierBook::lookup(id), milliseconds);
  };
  const auto forGold = potion(1), forGoldAndExp = potion(2);
  player->setTimedModifiers({forGold, forGoldAndExp});
  const auto potionsFor = [&](int effect) {
    return player->getTimedModifiersWithMatchingModifiers({{effect, 0}});
  };

  EXPECT_THAT(potionsFor(GameModifier::TYPE_GOLD_MULT), ElementsAre(forGold, forGoldAndExp));
  EXPECT_THAT(potionsFor(GameModifier::TYPE_EXP_MULT), ElementsAre(forGoldAndExp));
}

// Reads the answer to a login.
class Login : public Player {
 protected:
  static ServerObject serverPet(int uid, int id) {
    ServerObject object;
    for (auto key :
         {PET_RANK, PET_FUSION, PET_TRAINING, PET_LEVEL, PET_EXP, PET_SKIN, PET_ATTACK_BONUS,
          PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
      object.setInteger(key, 1);
    return object.setInteger(PET_UID, uid)
        .setInteger(PET_ID, id)
        .setString(PET_NAME, "")
        .setIntegers(PET_SKILL_SLOTS, {});
  }
  static ServerObject serverEquipment(int uid) {
    return ServerObject()
        .setInteger(EQUIPMENT_ID, 1)
        .setInteger(EQUIPMENT_UID, uid)
        .setInteger(EQUIPMENT_QUALITY, 1)
        .setIntegers(EQUIPMENT_GEMS, {});
  }
  static ServerObject serverTeam(int id) {
    return ServerObject()
        .setInteger(TEAM_ID, id)
        .setString(TEAM_NAME, "")
        .setIntegers(TEAM_PET_UIDS, {id});
  }
  static ServerObject achievement(int rank) {
    return ServerObject()
        .setInteger(ACHIEVEMENT_ID, 1)
        .setInteger(ACHIEVEMENT_PROGRESS, 5)
        .setInteger(ACHIEVEMENT_RANK, rank);
  }
  static void pushAchievement(int rank) {
    AchievementDALC::parse(ServerObject()
                               .setInteger(ACTION_TYPE, AchievementDALC::UPDATE_ACHIEVEMENT.code)
                               .setObjects(ACHIEVEMENTS_UPDATED, {achievement(rank)}));
  }
};

TEST_F(Login, ReadsSimpleValues) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_LEVEL, 7)
                                  .setInteger(CHARACTER_VIP_EXPERIENCE, 500)
                                  .setInteger(CHARACTER_VIP_LEVEL, 3)
                                  .setStrings(SERVER_WARNINGS, {"low disk"});

  const Ref<Character> read = Character::fromEsObject(answer);

  EXPECT_EQ(read->id(), 7);
  EXPECT_EQ(read->level(), 7);
  EXPECT_EQ(read->vipLevel(), 3);
  EXPECT_EQ(read->battleSpeed(), 1 / 2.0);
  EXPECT_EQ(read->createTime(), Util::parseDate("2016-03-21 14:05:09 UTC"));
  EXPECT_EQ(read->starLevelData()->maxPetLevel(), 20);
  EXPECT_THAT(read->serverWarnings(), ElementsAre("low disk"));
}

TEST_F(Login, KeepsLevelFromServerEvenIfBattlePointsAreTooLow) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_BPS, Character::getLevelBPs(2))
                                  .setInteger(CHARACTER_LEVEL, 7);

  EXPECT_EQ(Character::fromEsObject(answer)->level(), 7);
}

TEST_F(Login, StartsRefills) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_ENERGY, 5)
                                  .setNumber(CHARACTER_ENERGY_MILLISECONDS, -65'500);

  const Ref<Character> read = Character::fromEsObject(answer);

  EXPECT_EQ(read->energySeconds(), 64);
  EXPECT_EQ(read->bossTickets(), 1);  // missing from the answer, but a refill was due
}

TEST_F(Login, ReadsPetsWithTheirEquipment) {
  constexpr int unknownKind = 99, sword = 12;
  const ServerObject answer =
      loginAnswer()
          .setObjects(CHARACTER_EQUIPMENT, {serverEquipment(sword)})
          .setObjects(CHARACTER_PETS,
                      {serverPet(1, FUSIBLE_PET).setIntegers(PET_EQUIPMENT_UIDS, {sword}),
                       serverPet(2, unknownKind), serverPet(3, FUSIBLE_PET)});

  const Ref<Character> read = Character::fromEsObject(answer);

  ASSERT_THAT(read->pets(), SizeIs(2));
  EXPECT_EQ(read->getEquippedPet(sword), read->pets()[0]);
  EXPECT_THAT(read->maxFusionPets(), ElementsAre(FUSIBLE_PET));
}

TEST_F(Login, FillsGapsBetweenTeams) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_TEAMS_MAX, 6)
                                  .setObjects(CHARACTER_TEAMS, {serverTeam(0), serverTeam(3)});

  const Ref<Character> read = Character::fromEsObject(answer);

  std::vector<std::size_t> slots;
  for (const Ref<PetTeam>& team : read->teams()) slots.push_back(team->petUIDs().size());
  EXPECT_THAT(slots, ElementsAre(1, 0, 0, 1, 4, 4));
  EXPECT_EQ(read->teams()[2]->name(), "Team 3");
}

TEST_F(Login, ReadsGuildMembershipBeforeGuild) {
  const ServerObject membership = ServerObject()
                                      .setInteger(GUILD_ID, 4)
                                      .setInteger(GUILD_RANK, 1)
                                      .setNumber(GUILD_RESOURCES_DONATED, 0)
                                      .setNumber(GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE, 0)
                                      .setNumber(GUILD_TREASURY_LAST_COLLECT, 0);

  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setObject(GUILD_PLAYER_OBJ, membership));

  EXPECT_EQ(read->guildPlayerData()->guildID, 4);
  EXPECT_FALSE(read->guildData());
}

TEST_F(Login, RejectsIncompleteRecord) {
  ASSERT_TRUE(Character::fromEsObject(loginAnswer()));

  for (auto key : {CHARACTER_ID, CHARACTER_TEAMS_MAX, CHARACTER_PETS, STAR_LAST_LEVEL_CLAIMED,
                   PET_COLLECTION, CHARACTER_TICKET_MILLISECONDS, TUTORIAL_ALL_RAILS}) {
    ServerObject answer = loginAnswer();
    answer.remove(key);
    EXPECT_THROW(Character::fromEsObject(answer), std::exception) << key;
  }
}

TEST_F(Login, RejectsVipExperienceWithoutLevel) {
  EXPECT_THROW(Character::fromEsObject(loginAnswer().setInteger(CHARACTER_VIP_EXPERIENCE, 1)),
               std::exception);
}

TEST_F(Login, LeavesNoCountdownBehindIfItFails) {
  ServerObject answer = loginAnswer().setNumber(CHARACTER_ENERGY_MILLISECONDS, -9000);
  answer.remove(TUTORIAL_ALL_RAILS);

  EXPECT_THROW(Character::fromEsObject(answer), std::exception);

  const double frames = Loop::frameRate();
  Loop::step(1);
  Loop::setFrameRate(1);
  EXPECT_EQ(Loop::idle(), 1000);  // waits only for the next frame
  Loop::setFrameRate(frames);
}

TEST_F(Login, AcceptsUnusualValues) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_BATTLE_SPEED, 0)
                                  .setInteger(CHARACTER_TEAMS_MAX, 2'000'000'000)
                                  .setString(CHARACTER_CREATE_TIME, "yesterday")
                                  .setNumber(CHARACTER_ENERGY_MILLISECONDS, NAN);

  catchErrors([](const std::exception&) {});
  const Ref<Character> read = Character::fromEsObject(answer);
  catchErrors({});

  EXPECT_EQ(read->battleSpeed(), 1);
  EXPECT_LT(read->teams().size(), 1000u);
  EXPECT_TRUE(std::isnan(read->createTime()));
  EXPECT_EQ(read->energy(), ENERGY_MAX);
}

TEST_F(Login, AppliesAchievementsThatArrivedEarlier) {
  pushAchievement(1);

  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setObjects(CHARACTER_ACHIEVEMENTS, {achievement(0)}));
  AchievementDALC::checkPending();

  EXPECT_EQ(read->achievements()->getAchievement(1)->rank(), 1);
}

TEST_F(Login, AppliesLaterAchievementsAtOnce) {
  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setObjects(CHARACTER_ACHIEVEMENTS, {achievement(0)}));

  pushAchievement(2);

  EXPECT_EQ(read->achievements()->getAchievement(1)->rank(), 2);
}

class Profiles : public Login {
 protected:
  static ServerObject shortProfile() {
    return ServerObject()
        .setInteger(CHARACTER_ID, 3)
        .setString(CHARACTER_NAME, "Fern")
        .setInteger(USER_PLATFORM, 2);
  }
};

TEST_F(Profiles, OfOthersMayBeShort) {
  EXPECT_EQ(CharData::fromEsObject(shortProfile())->platform, 2);
  EXPECT_FALSE(CharData::fromEsObject({}));
}

TEST_F(Profiles, OfOthersListKnownPets) {
  constexpr int unknownKind = 99;
  const ServerObject object = shortProfile()
                                  .setString(CHARACTER_PLAYER_ID, "K3")
                                  .setInteger(GUILD_ID, 0)
                                  .setString(CHARACTER_LAST_LOGIN, "2016-03-21 14:05:09")
                                  .setInteger(ZONE_STARS, 12)
                                  .setObjects(CHARACTER_PUBLIC_PETS, {serverPet(1, FUSIBLE_PET),
                                                                      serverPet(2, unknownKind)});

  const CharProfileData profile = CharProfileData::fromEsObject(object);

  EXPECT_THAT(profile.topPets, SizeIs(1));
  EXPECT_EQ(profile.zoneStars, 12);
  EXPECT_EQ(profile.guildName, "");
  EXPECT_FALSE(profile.pvpEventInfo);
}

}  // namespace
