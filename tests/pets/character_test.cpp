#include "model/character/Character.h"

#include <gmock/gmock.h>

#include "dalcs/AchievementDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/achievements/Achievements.h"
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
using testing::SizeIs;

namespace {

constexpr double cooldown = 120'000;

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

  static inline std::vector<ServerObject> sent;
  Ref<Character> player = make<Character>(7, "Rowan");
  std::string heard;
};

TEST_F(Player, GainsLevelsFromBattlePoints) {
  const std::pair<int, int> table[] = {{0, 0},    {1, 0},    {2, 1075},
                                       {3, 2225}, {6, 6375}, {100, 4391475}};
  for (const auto& [level, points] : table)
    EXPECT_EQ(Character::getLevelBPs(level), points) << level;
  EXPECT_EQ(eventsOf([&] { player->setBps(2225); }),
            "LEVEL_CHANGE LEVEL_CHANGE LEVEL_CHANGE BPS_CHANGE ");
  EXPECT_EQ(player->level(), 3);
  player->setBps(0);
  EXPECT_EQ(player->level(), 3);
  player->setBps(std::numeric_limits<int>::max());  // the next threshold doesn't fit into 32 bits
  EXPECT_EQ(player->level(), 800);
}

TEST_F(Player, RefillsEnergyInStepWithServer) {
  player->setEnergy(5);
  player->setEnergyMilliseconds(-65'500);
  EXPECT_EQ(player->energySeconds(), 64);
  Loop::step(1000);
  EXPECT_EQ(player->energySeconds(), 63);
  Loop::step(63'999);
  EXPECT_EQ(player->energy(), 5);
  Loop::step(1);
  EXPECT_EQ(player->energy(), 6);
  EXPECT_NEAR(player->energyMilliseconds(), -500 - cooldown, 1e-6);
  EXPECT_EQ(player->energySeconds(), 119);
}

TEST_F(Player, RefillsEnergyWhileComputerSleeps) {
  player->setEnergy(2);
  player->setEnergyMilliseconds(-65'500);
  Loop::skip(30'000);
  Loop::step(0);
  EXPECT_NEAR(player->energySeconds(), 35, 1);
  Loop::skip(600'000);
  Loop::step(0);
  EXPECT_EQ(player->energy(), 7);
  EXPECT_NEAR(player->energySeconds(), 35, 1);
}

TEST_F(Player, CatchesUpWithOverdueRefills) {
  const struct {
    int before;
    double clock;
    int after;
    double clockAfter;
  } cases[] = {{5, 2 * cooldown + 300, 8, 300 - cooldown},
               {7, 2 * cooldown + 300, 10, 300 - cooldown},
               {9, -800, 10, -800 - cooldown},
               {10, 5, 10, 5}};
  for (const auto& [before, clock, after, clockAfter] : cases) {
    player->setEnergy(before);
    player->setEnergyMilliseconds(clock);
    EXPECT_EQ(player->energy(), after) << clock;
    EXPECT_DOUBLE_EQ(player->energyMilliseconds(), clockAfter) << clock;
  }
  EXPECT_EQ(eventsOf([&] { Loop::step(cooldown * 2); }), "");  // no countdown at the maximum
  player->setEnergy(9);
  EXPECT_EQ(eventsOf([&] { player->setEnergyMilliseconds(0); }),
            "ENERGY_CHANGE ENERGY_MILLISECONDS_CHANGE ENERGY_MILLISECONDS_CHANGE ");
}

TEST_F(Player, DoesNotRefillEnergyBoughtAboveMaximum) {
  player->setEnergy(9);
  player->setEnergyMilliseconds(-65'500);
  player->setEnergy(14);
  EXPECT_EQ(eventsOf([&] { Loop::step(cooldown * 2); }).find("ENERGY_CHANGE"), std::string::npos);
  EXPECT_EQ(player->energy(), 14);
}

TEST_F(Player, RefillsBossTicketsLikeTickets) {
  EXPECT_EQ(eventsOf([&] { player->setBossTickets(0); }), "TICKET_CHANGE ");
  player->setBossTicketMilliseconds(-2000);
  Loop::step(3000);
  EXPECT_EQ(player->bossTickets(), 2);
  EXPECT_EQ(player->tickets(), 0);
}

TEST_F(Player, StoresItemsByKind) {
  player->setPetCollection(make<PetCollection>(
      PetCollection::BestValues{}, PetCollection::BestValues{}, PetCollection::BestValues{}));
  EXPECT_EQ(eventsOf([&] { player->addItem(currency(1, 3)); }), "change INVENTORY_CHANGE ");
  EXPECT_EQ(eventsOf([&] { player->addItem(pet(1, 5)); }), "PET_CHANGE INVENTORY_CHANGE ");
  EXPECT_EQ(player->petCollection()->getPetLevel(1), 1);
  const auto edge = make<EquipmentData>(EquipmentBook::lookup(1), 6, 1);
  EXPECT_EQ(eventsOf([&] { player->addItem(edge); }), "EQUIPMENT_CHANGE INVENTORY_CHANGE ");

  player->removeItem(*currency(10, 5));
  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(10)), 0);
  player->addItem(currency(10, 50));
  player->removeItem(*currency(10, 70));
  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(10)), -20);
  player->addItem(currency(5, 2));
  EXPECT_EQ(player->energy(), 2);
  EXPECT_EQ(eventsOf([&] { player->setItemQty(CurrencyBook::lookup(5), 9); }),
            "ENERGY_CHANGE INVENTORY_CHANGE ");
  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(5)), 9);
  EXPECT_EQ(player->getItemQty(nullptr), 0);

  // Pets can't be added as ordinary items, because they need data of their own.
  std::string report;
  catchErrors([&](const std::exception& error) { report = error.what(); });
  EXPECT_EQ(eventsOf([&] { player->addItem(make<ItemData>(PetBook::lookup(1))); }), "");
  EXPECT_EQ(eventsOf([&] { player->removeItem(*edge); }), "");
  catchErrors({});
  EXPECT_NE(report, "");
  EXPECT_THAT(player->pets(), SizeIs(1));
  player->removeEquipment(99);
  player->removeEquipment(6);
  EXPECT_THAT(player->equipment(), SizeIs(0));
}

TEST_F(Player, CountsPetsAndSpareBadges) {
  player->addPet(pet(1, 5));
  EXPECT_TRUE(player->canAddItem(PetBook::lookup(1)));
  player->addPet(pet(1, 6));
  EXPECT_EQ(player->getItemQty(PetBook::lookup(1)), 2);
  EXPECT_FALSE(player->canAddItem(PetBook::lookup(1)));
  EXPECT_TRUE(player->canAddItem(PetBook::lookup(1), 0));
  EXPECT_EQ(player->getPetByID(1)->uid(), 5);
  EXPECT_FALSE(player->getPet(7));

  player->addItem(make<ItemData>(ShardBook::lookup(1), 4));
  EXPECT_EQ(player->futureShardDust(), 0);
  for (int uid : {7, 8}) player->addPet(pet(1, uid, 1));  // fully fused
  EXPECT_EQ(player->futureShardDust(), 12);
}

TEST_F(Player, CreatesTeamsOnDemand) {
  EXPECT_EQ(eventsOf([&] { EXPECT_THAT(player->getTeam(7)->petUIDs(), SizeIs(4)); }),
            "TEAM_MAX_CHANGE ");
  EXPECT_THAT(player->teams(), SizeIs(8));
  EXPECT_THAT(player->teams()[6]->petUIDs(), SizeIs(0));
  EXPECT_EQ(player->getTeamForBattleType(12), player->getTeam(PetTeam::TYPE_BOSS_PVP_ATTACK));
  EXPECT_EQ(player->getTeamForBattleType(10), player->getTeam(PetTeam::TYPE_ARENA_GUILD));
  EXPECT_EQ(player->getTeamForBattleType(13), player->getTeam(PetTeam::TYPE_ATTACK));
  EXPECT_EQ(player->getTeamForBattleType(99), player->getTeam(PetTeam::TYPE_ATTACK));

  EXPECT_EQ(PetTeam::createDefault(2147483647)->name(), "Team 2147483648");
  EXPECT_EQ(eventsOf([&] { player->addItem(nullptr); }),
            "");  // unknown items are read as null
  EXPECT_EQ(eventsOf([&] { player->checkAutoAssignPet({}); }), "");
  player->addPet(pet(1, 5));
  const ServerObject answer =
      ServerObject().setInteger(TEAM_ID, 2).setIntegers(TEAM_PET_UIDS, {0, 5});
  EXPECT_EQ(eventsOf([&] { player->checkAutoAssignPet(answer); }), "TEAM_CHANGE ");
  EXPECT_THAT(player->getTeamList(2), ElementsAre(player->pets()[0]));

  catchErrors([](const std::exception&) {});
  for (int id : {-1, 2'000'000'000}) EXPECT_TRUE(player->getTeam(id));
  catchErrors({});
  EXPECT_THAT(player->teams(), SizeIs(8));
}

TEST_F(Player, ListsEachFriendOnce) {
  const auto someone = FriendData::fromEsObject(ServerObject()
                                                    .setInteger(FRIEND_CHARID, 3)
                                                    .setString(FRIEND_NAME, "Fern")
                                                    .setString(CHARACTER_PLAYER_ID, "K3")
                                                    .setInteger(FRIEND_LEVEL, 2)
                                                    .setInteger(GUILD_ID, 0)
                                                    .setBoolean(FRIEND_ONLINE, false));
  sent.clear();
  EXPECT_EQ(eventsOf([&] { player->addFriendData(someone); }), "FRIEND_CHANGE ");
  EXPECT_EQ(eventsOf([&] { player->addFriendData(someone); }), "");
  EXPECT_THAT(sent, SizeIs(1));
  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(4, true); }), "");
  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(3, true); }), "FRIEND_CHANGE ");
  EXPECT_TRUE(someone->online());
  EXPECT_EQ(eventsOf([&] { player->removeFriendData(3); }), "FRIEND_CHANGE ");
  EXPECT_FALSE(player->getFriendData(3));

  player->addChatData({3, "Fern", ""});
  player->addChatData({3, "Fern again", ""});
  EXPECT_EQ(player->getChatData(3)->name, "Fern");
  EXPECT_THAT(player->chatIgnores(), SizeIs(1));
}

TEST_F(Player, KeepsOnlyActiveBoosts) {
  const double now = ServerPlugin::getDate();
  const auto boost = [=](double seconds) {
    return ElementalBoostData(ElementalBoostBook::lookup(1), now + seconds * 1000);
  };
  player->setElementalBoosts({boost(10), boost(-5), boost(60)});
  ASSERT_THAT(player->elementalBoosts(), SizeIs(2));
  EXPECT_EQ(player->elementalBoosts()[0].expiration(), now + 60'000);

  const auto potion = [](int id) {
    return std::make_shared<const TimedModifierData>(TimedModifierBook::lookup(id), -1);
  };
  const auto gold = potion(1), both = potion(2);
  player->setTimedModifiers({gold, both});
  EXPECT_THAT(player->getTimedModifiersWithMatchingModifiers({{GameModifier::TYPE_GOLD_MULT, 0}}),
              ElementsAre(gold, both));
  EXPECT_THAT(player->getTimedModifiersWithMatchingModifiers({{GameModifier::TYPE_EXP_MULT, 0}}),
              ElementsAre(both));
}

class Login : public Player {
 protected:
  static ServerObject pet(int uid, int id) {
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
};

TEST_F(Login, ReadsCompletePlayerRecord) {
  const ServerObject guild = ServerObject()
                                 .setInteger(GUILD_ID, 4)
                                 .setInteger(GUILD_RANK, 1)
                                 .setNumber(GUILD_RESOURCES_DONATED, 0)
                                 .setNumber(GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE, 0)
                                 .setNumber(GUILD_TREASURY_LAST_COLLECT, 0);
  ServerObject answer = loginAnswer();
  answer.setInteger(CHARACTER_BPS, 1075).setInteger(CHARACTER_LEVEL, 7);
  answer.setInteger(CHARACTER_ENERGY, 5).setNumber(CHARACTER_ENERGY_MILLISECONDS, -65'500);
  answer.setInteger(CHARACTER_TEAMS_MAX, 6);
  const auto team = [](int id) {
    return ServerObject()
        .setInteger(TEAM_ID, id)
        .setString(TEAM_NAME, "")
        .setIntegers(TEAM_PET_UIDS, {id});
  };
  answer.setObjects(CHARACTER_TEAMS, {team(0), team(3)});
  answer.setObjects(CHARACTER_EQUIPMENT, {ServerObject()
                                              .setInteger(EQUIPMENT_ID, 1)
                                              .setInteger(EQUIPMENT_UID, 12)
                                              .setInteger(EQUIPMENT_QUALITY, 1)
                                              .setIntegers(EQUIPMENT_GEMS, {})});
  answer.setObjects(CHARACTER_PETS,
                    {pet(1, 1).setIntegers(PET_EQUIPMENT_UIDS, {12}), pet(2, 99), pet(3, 1)});
  answer.setObject(GUILD_PLAYER_OBJ, guild);
  answer.setStrings(SERVER_WARNINGS, {"low disk"});
  answer.setInteger(CHARACTER_VIP_EXPERIENCE, 500).setInteger(CHARACTER_VIP_LEVEL, 3);

  const Ref<Character> read = Character::fromEsObject(answer);
  EXPECT_EQ(read->id(), 7);
  EXPECT_EQ(read->level(), 7);
  EXPECT_EQ(read->battleSpeed(), 0.5);
  EXPECT_EQ(read->createTime(), Util::parseDate("2016-03-21 14:05:09 UTC"));
  EXPECT_EQ(read->energySeconds(), 64);
  EXPECT_EQ(read->bossTickets(), 1);  // missing from the answer, but a refill was due
  ASSERT_THAT(read->pets(), SizeIs(2));
  EXPECT_EQ(read->getEquippedPet(12), read->pets()[0]);
  EXPECT_THAT(read->maxFusionPets(), ElementsAre(1));
  EXPECT_FALSE(read->guildData());
  EXPECT_EQ(read->guildPlayerData()->guildID, 4);
  EXPECT_EQ(read->starLevelData()->maxPetLevel(), 20);
  EXPECT_EQ(read->vipLevel(), 3);
  EXPECT_FALSE(read->bundles());
  EXPECT_THAT(read->serverWarnings(), ElementsAre("low disk"));

  std::vector<std::size_t> slots;
  for (const Ref<PetTeam>& team : read->teams()) slots.push_back(team->petUIDs().size());
  EXPECT_THAT(slots, ElementsAre(1, 0, 0, 1, 4, 4));
  EXPECT_EQ(read->teams()[2]->name(), "Team 3");
}

// A failed login must leave nothing behind, such as a running countdown.
TEST_F(Login, RejectsIncompleteRecord) {
  const ServerObject whole = loginAnswer().setNumber(CHARACTER_ENERGY_MILLISECONDS, -9000);
  ASSERT_TRUE(Character::fromEsObject(whole));
  for (auto key : {CHARACTER_ID, CHARACTER_TEAMS_MAX, CHARACTER_PETS, STAR_LAST_LEVEL_CLAIMED,
                   PET_COLLECTION, CHARACTER_TICKET_MILLISECONDS, TUTORIAL_ALL_RAILS}) {
    ServerObject answer = whole;
    answer.remove(key);
    EXPECT_THROW(Character::fromEsObject(answer), std::exception) << key;
  }
  EXPECT_THROW(Character::fromEsObject(ServerObject(whole).setInteger(CHARACTER_VIP_EXPERIENCE, 1)),
               std::exception);
  const double frames = Loop::frameRate();
  Loop::step(1);
  Loop::setFrameRate(1);
  EXPECT_EQ(Loop::idle(), 1000);  // waits only for the next frame, not for a countdown
  Loop::setFrameRate(frames);
}

TEST_F(Login, AcceptsUnusualValues) {
  ServerObject answer = loginAnswer();
  answer.setInteger(CHARACTER_BATTLE_SPEED, 0).setInteger(CHARACTER_TEAMS_MAX, 2'000'000'000);
  answer.setString(CHARACTER_CREATE_TIME, "yesterday")
      .setNumber(CHARACTER_ENERGY_MILLISECONDS, NAN);
  catchErrors([](const std::exception&) {});
  const Ref<Character> read = Character::fromEsObject(answer);
  catchErrors({});
  EXPECT_EQ(read->battleSpeed(), 1);
  EXPECT_LT(read->teams().size(), 1000u);
  EXPECT_TRUE(std::isnan(read->createTime()));
  EXPECT_EQ(read->energy(), 10);
}

TEST_F(Login, AppliesPendingAchievements) {
  const auto achievement = [](int rank) {
    return ServerObject()
        .setInteger(ACHIEVEMENT_ID, 1)
        .setInteger(ACHIEVEMENT_PROGRESS, 5)
        .setInteger(ACHIEVEMENT_RANK, rank);
  };
  const auto push = [&](int rank) {
    AchievementDALC::parse(ServerObject()
                               .setInteger(ACTION_TYPE, 2)
                               .setObjects(ACHIEVEMENTS_UPDATED, {achievement(rank)}));
  };
  push(1);
  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setObjects(CHARACTER_ACHIEVEMENTS, {achievement(0)}));
  const auto rank = [&] { return read->achievements()->getAchievement(1)->rank(); };
  EXPECT_EQ(rank(), 0);
  AchievementDALC::checkPending();
  EXPECT_EQ(rank(), 1);
  push(2);
  EXPECT_EQ(rank(), 2);
}

TEST_F(Login, ReadsProfilesOfOthers) {
  EXPECT_FALSE(CharData::fromEsObject({}));
  ServerObject object;
  object.setInteger(CHARACTER_ID, 3).setString(CHARACTER_NAME, "Fern").setInteger(USER_PLATFORM, 2);
  EXPECT_EQ(CharData::fromEsObject(object)->platform, 2);
  object.setString(CHARACTER_PLAYER_ID, "K3").setInteger(GUILD_ID, 0);
  object.setString(CHARACTER_LAST_LOGIN, "2016-03-21 14:05:09").setInteger(ZONE_STARS, 12);
  object.setObjects(CHARACTER_PUBLIC_PETS, {pet(1, 1), pet(2, 99)});
  const CharProfileData profile = CharProfileData::fromEsObject(object);
  EXPECT_EQ(profile.guildName, "");
  EXPECT_THAT(profile.topPets, SizeIs(1));
  EXPECT_FALSE(profile.pvpEventInfo);
  EXPECT_EQ(profile.zoneStars, 12);
}

}  // namespace
