#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/battlefield/BattlefieldEventBook.h"
#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/event/EventInfoData.h"
#include "model/event/EventPlayerInfo.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetBook.h"
#include "model/variable/VariableBook.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

template <class Book>
auto loadEvent(const char* file, const std::string& event) {
  load<Book>(file, ("<x><events>" + event + "</events></x>").c_str());
  return Book::lookup(1);
}

// Returns all backgrounds that the event may choose at random.
std::set<std::string> backgrounds(const EventRef& event) {
  std::set<std::string> names;
  for (int i = 0; i < 200; ++i) {
    names.insert(event.battleBGAssetName());
    event.pickNewRandom();
  }
  return names;
}

TEST(Events, ChooseBackgroundFromTheirList) {
  load<VariableBook>(
      "VariableBook.xml",
      "<x><variables><arenaBackgroundPool>p.jpg,q.jpg</arenaBackgroundPool></variables></x>");
  const auto of = [](const std::string& attribute) {
    return backgrounds(
        *loadEvent<PvPEventBook>("PvPEventBook.xml", "<event id='1' " + attribute + "/>"));
  };
  EXPECT_THAT(of("battleBG='a.jpg'"), UnorderedElementsAre("a.jpg"));
  EXPECT_THAT(of("battleBG='a.jpg,b.jpg,c.svg'"), UnorderedElementsAre("a.jpg", "b.jpg", "c.svg"));
  EXPECT_THAT(of("battleBG=''"), UnorderedElementsAre("p.jpg", "q.jpg"));
}

std::string bounds(const std::optional<EventRewards>& rewards) {
  std::string text;
  if (!rewards) return "none";
  for (const EventRewardRef& tier : rewards->rewards())
    text += std::to_string(tier.min) + ".." + std::to_string(tier.max) + " ";
  return text;
}

TEST(Events, ReadRewardTiers) {
  const std::string event = R"(<event id="1" minRankPoints="50">
    <rewards><points><reward min="1" max="2"/></points></rewards>
    <rewards><points><reward min="100"/><reward max="7"/></points>
      <guildPoints><reward min="5"/></guildPoints></rewards></event>
    <event id="1" name="Second"><rewards><percents/></rewards></event>)";
  // In an arena, a missing minimum or maximum is read as 0.
  const auto arena = loadEvent<ArenaEventBook>("ArenaEventBook.xml", event);
  EXPECT_EQ(arena->type(), EventRef::EVENT_TYPE_ARENA);
  EXPECT_EQ(arena->name(), "???");
  EXPECT_EQ(arena->minRankPoints(), 50);
  EXPECT_EQ(bounds(arena->pointRewards()), "100..0 0..7 ");
  EXPECT_EQ(bounds(arena->rankRewards()), "");
  EXPECT_EQ(bounds(arena->percentRewards()), "none");
  EXPECT_EQ(bounds((*std::next(ArenaEventBook::records().begin()))->percentRewards()), "");

  const auto guildArena = loadEvent<ArenaGuildEventBook>("ArenaGuildEventBook.xml", event);
  EXPECT_EQ(guildArena->type(), EventRef::EVENT_TYPE_ARENA_GUILD);
  EXPECT_EQ(bounds(guildArena->pointRewards()), "100..2147483647 -2147483648..7 ");
  EXPECT_EQ(bounds(guildArena->guildPointRewards()), "5..2147483647 ");
  const auto gauntlet = loadEvent<PvPEventBook>("PvPEventBook.xml", event);
  EXPECT_EQ(bounds(gauntlet->pointRewards()), "100..2147483647 -2147483648..7 ");
}

TEST(EventRewards, FindTierAndNextGoalForPoints) {
  pugi::xml_document table;
  table.load_string(R"(<points><reward min="100" max="249"/><reward min="250" max="499"/>
    <reward min="200" max="900"/><reward min="500" max="900"/></points>)");
  const EventRewards rewards({table.document_element()});
  EXPECT_EQ(rewards.getRewardRef(99), nullptr);
  EXPECT_EQ(rewards.getRewardRef(901), nullptr);
  EXPECT_EQ(rewards.getRewardRef(249)->min, 100);
  EXPECT_EQ(rewards.getRewardRef(250)->min, 250);
  EXPECT_EQ(rewards.getRewardRef(600)->min, 200);
  EXPECT_EQ(rewards.getLowestTier()->min, 100);
  EXPECT_EQ(EventRewards().getLowestTier(), nullptr);
  for (const auto& [points, goal] :
       {std::pair(0, 100), {100, 250}, {250, 500}, {500, EventRewards::MAXED_OUT}})
    EXPECT_EQ(rewards.getNextTierGoal(points), goal) << points;
}

// The ids of an opponent's pets may be the same as those of the player's pets.
TEST(Arena, ReplacesIdsOfOpponentsPets) {
  load<PetBook>("PetBook.xml", "<x><pets><pet id='3' name='Rex'/></pets></x>");
  ServerObject pet;
  for (auto key :
       {PET_RANK, PET_FUSION, PET_TRAINING, PET_LEVEL, PET_EXP, PET_SKIN, PET_ATTACK_BONUS,
        PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
    pet.setInteger(key, 0);
  pet.setInteger(PET_UID, 77)
      .setInteger(PET_ID, 3)
      .setString(PET_NAME, "Rexy")
      .setIntegers(PET_SKILL_SLOTS, {});
  const auto arena = ArenaPlayerInfo::fromEsob(
      ServerObject()
          .setInteger(EVENT_POINTS, 9)
          .setInteger(EVENT_STREAK, 1)
          .setInteger(EVENT_REPICK, 2)
          .setNumber(EVENT_MULTIPLIER, 1.5)
          .setObjects(EVENT_OPPONENTS, {ServerObject()
                                            .setInteger(CHARACTER_ID, 8)
                                            .setString(CHARACTER_NAME, "Fern")
                                            .setInteger(PET_POWER_LEVEL, 600)
                                            .setObjects(CHARACTER_PUBLIC_PETS, {pet})}));
  ASSERT_TRUE(arena->hasOpponents());
  EXPECT_EQ(arena->opponents[0].pets.at(0)->uid(), 1);
  EXPECT_FALSE(ArenaPlayerInfo::fromEsob({}));
}

TEST(Arena, VictoryDataContainsOldAndNewStanding) {
  load<CurrencyBook>("CurrencyBook.xml",
                     "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  const auto arena = loadEvent<ArenaEventBook>("ArenaEventBook.xml", R"(<event id="1">
    <rewards><points><reward min="100" max="199"/><reward min="200" max="299">
      <item type="currency" id="1" qty="9"/></reward></points></rewards></event>)");
  const auto before = std::make_shared<ArenaPlayerInfo>();
  before->points = 90;
  before->streak = 2;
  ArenaVictoryData victory(before, arena);
  EXPECT_EQ(victory.getCurrentNextPoints(), 100);
  victory.updateNextValuesFromEsObject(ServerObject()
                                           .setInteger(EVENT_RANK, -5)
                                           .setInteger(EVENT_POINTS, 150)
                                           .setNumber(EVENT_MULTIPLIER, 1.5));
  EXPECT_EQ(victory.getCurrentPoints(), 90);
  EXPECT_EQ(victory.getNewRank(), -5);
  EXPECT_EQ(victory.getNewWinStreak(), 3);
  EXPECT_EQ(victory.getNewMultiplier(), 1.5);
  EXPECT_EQ(victory.getNewNextPoints(), 200);
  ASSERT_TRUE(victory.getNewEventRewardRef());
  EXPECT_EQ(victory.getNewEventRewardRef()->items.at(0)->qty(), 9);

  victory.updateNextValuesFromEsObject(ServerObject()
                                           .setInteger(EVENT_RANK, 1)
                                           .setInteger(EVENT_POINTS, 300)
                                           .setNumber(EVENT_MULTIPLIER, 1));
  EXPECT_EQ(victory.getNewNextPoints(), EventRewards::MAXED_OUT);
  EXPECT_EQ(victory.getNewEventRewardRef(), nullptr);
  EXPECT_EQ(ArenaVictoryData(before, nullptr).getCurrentNextPoints(), EventRewards::MAXED_OUT);
}

TEST(TitanGauntlet, BossLevelFollowsTeam) {
  load<PetBook>("PetBook.xml", "<x><pets><pet id='3' name='Colossus'/></pets></x>");
  const auto gauntlet = loadEvent<BossPvPEventBook>("BossPvPEventBook.xml", R"(
    <event id="1" bossID="3" skillSlots="1,3" bossLevelMult="1.5" bossScale="0.5"/>
    <event id="2" bossID="4"/>)");
  EXPECT_EQ(gauntlet->type(), EventRef::EVENT_TYPE_BOSS_PVP);
  EXPECT_EQ(gauntlet->bossScaleAmount(), 0.5);

  PetList team;
  for (int level : {10, 20, 31})
    team.push_back(
        make<PetData>(PetBook::lookup(3), PetState{.uid = level, .rank = 1, .level = level}));
  team[0]->setFusion(2);
  const Ref<PetData> boss = gauntlet->createBoss(team);
  ASSERT_TRUE(boss);
  EXPECT_EQ(boss->name(), "Colossus");
  EXPECT_EQ(boss->uid(), 0);
  EXPECT_EQ(boss->level(), 30);
  EXPECT_EQ(boss->rank(), 1);
  EXPECT_EQ(boss->fusion(), 0);
  EXPECT_THAT(boss->skillSlots(), ElementsAre(1, 3));
  EXPECT_EQ(gauntlet->createBoss({})->level(), 0);

  const auto without = BossPvPEventBook::lookup(2);
  EXPECT_THAT(without->skillSlots(), IsEmpty());
  EXPECT_FALSE(without->createBoss(team));
  EXPECT_EQ(without->bossScaleAmount(), 1);
}

TEST(Battlefield, DistinguishesUnitsFromOtherPets) {
  load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="Rex"/><pet id="2" name="Ann"/>
    <pet id="3" name="Tim"/></pets></x>)");
  Project::WARNINGS.clear();
  load<BattlefieldUnitBook>("BattlefieldUnitBook.xml", R"(<x><units>
    <unit id="1" exp="50" type="troop"/><unit id="1" type="hero"/><unit id="9" type="titan"/>
    <unit id="2" type="hero"/><unit id="3" type="Titan"/></units></x>)");
  EXPECT_THAT(Project::WARNINGS, ElementsAre(HasSubstr("9")));
  EXPECT_EQ(BattlefieldUnitBook::records().size(), 4);
  const Record<BattlefieldUnitRef> unit = BattlefieldUnitBook::lookup(1);
  EXPECT_EQ(unit->itemType(), ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT);
  EXPECT_EQ(unit->exp(), 50);
  EXPECT_EQ(unit->desc(),
            "Battlefield Unit Rex: Ready to fight for you against your Guild's enemies! Use this "
            "Troop in the active Battlefield Event!");
  for (const auto& [id, isUnit] : {std::pair(1, true), {2, false}, {3, true}, {9, false}})
    EXPECT_EQ(BattlefieldUnitBook::isBattlefieldUnit(id), isUnit) << id;

  const auto copy = BattlefieldUnitRef::createUnitRefFromItemRef(*PetBook::lookup(1));
  EXPECT_EQ(copy->unitType(), BattlefieldUnitRef::UNIT_TROOP);
  EXPECT_EQ(copy->exp(), 0);
}

TEST(Battlefield, ReadsNodesAreasAndRewards) {
  load<PetBook>("PetBook.xml", "<x><pets><pet id='1' name='Rex'/></pets></x>");
  load<BattlefieldAreaBook>("BattlefieldAreaBook.xml", R"(<x><areas>
    <area id="7" name="Gate" battleBG="g.jpg" unitType="troop,titan">
      <difficulty id="2" name="Hard" points="25"><pets><pet id="1"/><pet id="1" wave="2"/></pets>
      </difficulty><difficulty id="3"/></area><area id="8"/></areas></x>)");
  const Record<BattlefieldAreaRef> area = BattlefieldAreaBook::lookup(7);
  EXPECT_THAT(area->unitTypes(), ElementsAre(1, 2));
  EXPECT_THAT(BattlefieldAreaBook::lookup(8)->unitTypes(), ElementsAre(0));
  EXPECT_EQ(area->getDifficultyRefByID(2)->maxWaveNumber(), 2);
  EXPECT_EQ(area->getDifficultyRefByID(2)->points(), 25);
  EXPECT_EQ(area->getDifficultyRefByID(3)->maxWaveNumber(), 1);
  EXPECT_FALSE(area->getDifficultyRefByID(4));

  load<BattlefieldEventBook>("BattlefieldEventBook.xml", R"(<x><events>
      <event id="1" name="ignored" mapAsset="m.jpg">
        <nodes><node id="4" name="Keep" xPos="3"><area id="5"/><area id="7"/></node></nodes>
        <rewards><points><reward min="1" max="9"/></points>
          <points><reward min="10" max="19"/></points>
          <personal><reward min="5"/></personal></rewards></event></events>
    <bags><bag id="2" battlefieldTokenCost="10"/><bag id="2" battlefieldTokenCost="20"/></bags>
    </x>)");
  const Record<BattlefieldEventRef> event = BattlefieldEventBook::lookup(1);
  EXPECT_EQ(event->name(), "Battlefield");
  EXPECT_EQ(event->mapAsset(), "zembo_assets/images/battlefield/maps/m.jpg");
  EXPECT_THAT(event->lookupNode(4)->areas(), ElementsAre(nullptr, area));
  EXPECT_EQ(bounds(event->points()), "1..9 10..19 ");
  EXPECT_EQ(bounds(event->personal()), "5..0 ");
  EXPECT_EQ(bounds(event->pointRewards()), "none");
  EXPECT_EQ(
      BattlefieldEventBook::lookupBattlefieldBundleCost(BattlefieldBundleRef::TROOP)->tokenCost,
      20);
  EXPECT_EQ(BattlefieldEventBook::lookupBattlefieldBundleCost(BattlefieldBundleRef::TITAN),
            nullptr);
}

TEST(EventStanding, NegativeRankIsPercentile) {
  const auto standing = [](int rank) {
    return EventPlayerInfo::fromEsObject(ServerObject()
                                             .setInteger(EVENT_RANK, rank)
                                             .setInteger(EVENT_POINTS, 1)
                                             .setInteger(EVENT_STREAK, 2)
                                             .setInteger(EVENT_WINS, 3)
                                             .setInteger(EVENT_LOSSES, 4));
  };
  EXPECT_EQ(standing(-5)->rank, 5);
  EXPECT_TRUE(standing(-5)->isPercent);
  EXPECT_FALSE(standing(0)->isPercent);
  EXPECT_EQ(standing(0)->guildPoints, -1);
  EXPECT_FALSE(EventPlayerInfo::fromEsObject({}));
}

TEST(EventStanding, UpdatesFromLaterAnswersForSameRun) {
  const auto standing = [](int id) {
    return ServerObject().setInteger(EVENT_TYPE, 8).setInteger(EVENT_ID, id);
  };
  EXPECT_THAT(EventInfoData::fromEsObjectList({}), IsEmpty());
  auto list = EventInfoData::fromEsObjectList(ServerObject().setObjects(
      EVENT_OBJ, {standing(1), ServerObject(),
                  standing(2).setInteger(EVENT_STREAK, 0).setNumber(EVENT_MULTIPLIER, 1.5)}));
  ASSERT_EQ(list.size(), 2u);  // skips only the unreadable entry
  EXPECT_FALSE(list[0].dataReceived);
  EXPECT_EQ(list[0].multiplier, 1);
  EXPECT_TRUE(list[1].dataReceived);

  list[0].updateFromEsObject(standing(2).setInteger(EVENT_POINTS, 5));
  EXPECT_EQ(list[0].points, 0);
  list[0].updateFromEsObject(standing(1).setInteger(EVENT_POINTS, 5).setInteger(EVENT_RANK, -7));
  EXPECT_EQ(list[0].points, 5);
  EXPECT_EQ(list[0].rank, -7);
  list[0].updateFromEsObject(ServerObject().setInteger(EVENT_POINTS, 6));
  EXPECT_EQ(list[0].points, 6);
  EXPECT_EQ(list[0].rank, 0);
}

}  // namespace
