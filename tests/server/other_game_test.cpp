// Runs another studio's game. The server must read its files in the same way as clients do.

#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/RefreshStoreDALC.h"
#include "localserver/game/EventRun.h"
#include "localserver/game/Holdings.h"
#include "model/event/EventRef.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::SizeIs, testing::UnorderedElementsAre;

namespace {

struct OtherGame : WithServer {
  OtherGame() : WithServer(":memory:", "tests/othergame") {}

  // Starts the battle of the last isle. Returns the error code, or 0.
  int enterLastIsle() {
    return client->errorFor(GameDALC::NODE_BATTLE,
                            {{ZONE_ID, 8}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, 1}});
  }
  // The pet gets another id instead, so nothing is known about this one.
  void removeFromData(int pet) {
    const std::string element = "<pet id=\"" + std::to_string(pet);
    replaceInData("PetBook.xml", element + "\"", element + "000\"");
  }
  void setSlotsOfAlchemist(int count) {
    replaceInData("VariableBook.xml", "<fusionDustShopSlots>3",
                  "<fusionDustShopSlots>" + std::to_string(count));
  }
  // Returns the pets whose badges this store offers.
  std::vector<int> badgesOfferedBy(int store) {
    const ServerObject stock =
        client->ask(RefreshStoreDALC::GET_REFRESH_STORE, {{REFRESH_STORE_TYPE, store}});
    std::vector<int> pets;
    for (const ServerObject& shelf : stock.getObjects(REFRESH_STORE_ITEMS))
      pets.push_back(shelf.getObject(REFRESH_STORE_ITEM).getInteger(REFRESH_STORE_ITEM_ID));
    return pets;
  }
  // Replaces the payouts of all treasuries. They reach level 2 with 20 resources.
  void uploadTreasury(const std::string& payouts) {
    server->data.put("GuildTreasuryBook.xml",
                     "<x><treasury><upgrades>"
                     "<upgrade level='1' resources='0'/><upgrade level='2' resources='20'/>"
                     "</upgrades><payout>" +
                         payouts + "</payout></treasury></x>");
  }
  int amount(std::string_view key) { return account("veteran").state().at(key); }

  static constexpr int DRIZZLE = 3;  // a pet in the veteran's team

  Ref<Client> client = logIn("veteran");
};

// The functions of this fixture replace the data of the last isle.
struct LastIsle : OtherGame {
  void uploadIsles(const std::string& isles) {
    server->data.put("ZoneBook.xml", "<x><zones>" + isles + "</zones></x>");
  }
  // Replaces the isle's only battle.
  void uploadBattle(const std::string& battle, const std::string& attributesOfDifficulty = "") {
    server->data.put("Rock.xml", "<x><zone><difficulty type='Story' " + attributesOfDifficulty +
                                     "><nodes><node id='1'><battles><battle level='3'>" + battle +
                                     "</battle></battles></node></nodes></difficulty></zone></x>");
  }
  bool canWinBattle() { return enterLastIsle() == 0 && client->playOut(); }

  static constexpr const char* ENEMIES = "<pets><pet id='12' skillSlots='1'/></pets>";
};

TEST_F(LastIsle, IsLockedOnlyByValueTrue) {
  uploadIsles("<zone id='8' xml='Rock.xml' locked='1'/>");
  EXPECT_TRUE(canWinBattle());

  uploadIsles("<zone id='8' xml='Rock.xml' locked='true'/>");
  EXPECT_FALSE(canWinBattle());
}

TEST_F(LastIsle, LastOfDuplicateEntriesCounts) {
  uploadIsles("<zone id='8' xml='Rock.xml' locked='true'/><zone id='8' xml='Rock.xml'/>");

  EXPECT_TRUE(canWinBattle());
}

TEST_F(LastIsle, IsOpenIfListOfRequiredDifficultiesIsEmpty) {
  uploadBattle(ENEMIES, "requiredDifficulties=','");

  EXPECT_TRUE(canWinBattle());
}

TEST_F(LastIsle, EnemyCanHaveSkillSlotWithoutNumber) {
  uploadBattle("<pets><pet id='12' skillSlots='1,,2'/></pets>");

  EXPECT_TRUE(canWinBattle());
}

TEST_F(LastIsle, MissingEnemyIsLeftOut) {
  const std::string missing = "<pet id='77' skillSlots='1'/>",
                    enemy = "<pet id='12' skillSlots='1'/>";
  uploadBattle("<pets>" + missing + enemy + "</pets>");

  EXPECT_TRUE(canWinBattle());
}

TEST_F(LastIsle, RestrictionToMissingPetTypeIsIgnored) {
  const std::string onlyFog = "<restriction type='pettypeforce' value='Fog'/>";
  uploadBattle("<restrictions>" + onlyFog + "</restrictions>" + ENEMIES);

  EXPECT_TRUE(canWinBattle());
}

TEST_F(LastIsle, PetTypeCanHaveOnlyName) {
  replaceInData("PetTypeBook.xml", "<types>", "<types><type name='Fog'/>");

  EXPECT_TRUE(canWinBattle());
}

TEST_F(OtherGame, PetMissingFromDataDoesNotJoinBattle) {
  removeFromData(DRIZZLE);

  ASSERT_EQ(enterLastIsle(), 0);

  const ServerObject side = client->messages.at(1).getObjects(BATTLE_PLAYERS).at(0);
  EXPECT_THAT(side.getObjects(BATTLE_PETS), SizeIs(2)) << "the team has three pets";
}

TEST_F(OtherGame, GauntletOpensEvenIfItsTitanIsMissing) {
  replaceInData("BossPvPEventBook.xml", R"(bossID="500")", R"(bossID="50")");

  const Json event = {{EVENT_TYPE, EventRef::EVENT_TYPE_BOSS_PVP}};
  EXPECT_EQ(client->errorFor(EventDALC::EVENT_ENTER, event), 0);
  EXPECT_EQ(client->errorFor(EventDALC::EVENT_BATTLE, event), 0);
}

TEST_F(OtherGame, FirstOfTwoEventsWithSameIdIsPlayed) {
  replaceInData("BossPvPEventBook.xml", "</events>", R"(<event id="5" name="Copy"/></events>)");

  const auto run = EventRun::current(*server, kindOf(EventRef::EVENT_TYPE_BOSS_PVP));

  EXPECT_STREQ(run.value().definition().attribute("name").value(), "Pike Race");
}

TEST_F(OtherGame, GrinderKeepsBadgesOfUnknownPets) {
  give(*server, account("veteran"), Item(SHARD, DRIZZLE, 9));
  removeFromData(DRIZZLE);

  client->ask(CharacterDALC::GRIND_MAX_FUSION_SHARDS);

  EXPECT_EQ(countOf(account("veteran"), SHARD, DRIZZLE), 9);
}

// Players can collect four of the game's pets. The fifth, with the id 500, is only an enemy.
TEST_F(OtherGame, AlchemistDoesNotOfferBadgesOfEnemies) {
  constexpr int ALCHEMIST = 1;
  setSlotsOfAlchemist(5);

  EXPECT_THAT(badgesOfferedBy(ALCHEMIST), UnorderedElementsAre(1, 3, 7, 12));
}

// Returns the rewards of a month, in which only the 27th pays this number of diamonds.
std::string decemberPaying(int diamonds) {
  return "<month month='December'><reward day='27'><items><item type='Currency' id='2' qty='" +
         std::to_string(diamonds) + "'/></items></reward></month>";
}

TEST_F(OtherGame, LastOfDuplicateMonthsPaysDailyReward) {
  server->data.put("DailyBook.xml", "<x>" + decemberPaying(1000) + decemberPaying(3) + "</x>");
  tellServer("clock 2026-12-27 12:00:00");
  const int before = amount(CHARACTER_CREDITS);

  client->ask(CharacterDALC::DAILY_REWARD);

  EXPECT_EQ(amount(CHARACTER_CREDITS), before + 3);
}

// A payout of 0 means that a level has no payout of its own.
TEST_F(OtherGame, TreasuryPaysAsMuchAsOnLowerLevel) {
  uploadTreasury(
      "<upgrade level='1'><payout gold='40'/></upgrade>"
      "<upgrade level='2'><payout gold='0'/></upgrade>");
  tellServer("guild veteran Rowers 2");  // the treasury of this guild has level 2
  const int before = amount(CHARACTER_GOLD);

  client->ask(GuildDALC::COLLECT_TREASURY_GOLD);

  EXPECT_EQ(amount(CHARACTER_GOLD), before + 40);
}

TEST_F(OtherGame, GuildOptionsCanBeChanged) {
  tellServer("guild veteran Rowers 2");

  EXPECT_EQ(client->errorFor(GuildDALC::GUILD_OPTIONS,
                             {{GUILD_OPTION, 2}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 0}}),
            0);
}

}  // namespace
