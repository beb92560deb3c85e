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

  // Starts a battle in the last isle. Returns the error code, or 0.
  int enterLastIsle() {
    return client->errorFor(GameDALC::NODE_BATTLE,
                            {{ZONE_ID, 8}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, 1}});
  }
  int amount(std::string_view key) { return account("veteran").state().at(key); }

  Ref<Client> client = logIn("veteran");
};

TEST_F(OtherGame, BattleStartsDespiteUnusualOrMissingData) {
  const struct {
    const char *description, *file, *from, *to;
  } cases[] = {
      {"only the value true locks an isle", "ZoneBook.xml", R"(<zone id="8")",
       R"(<zone id="8" locked="1")"},
      {"the last of two isles with the same id counts", "ZoneBook.xml", "<zones>",
       R"(<zones><zone id="8" xml="Rock.xml" locked="true"/>)"},
      {"the list of required difficulties is empty", "Rock.xml", R"(type="Story")",
       R"(type="Story" requiredDifficulties=",")"},
      {"the enemy has a skill slot without a number", "Rock.xml", R"(wave="2" skillSlots="1,2")",
       R"(wave="2" skillSlots="1,,2")"},
      {"an enemy doesn't exist", "Rock.xml", R"(<pet id="12")",
       R"(<pet id="77" skillSlots="1"/><pet id="12")"},
      {"the battle has a restriction instead of enemies", "Rock.xml",
       R"(level="3" vigor="40" loot="Deep">)",
       R"(level="3"><restrictions><restriction type="pettypeforce" value="Fog"/></restrictions>)"},
      {"a pet type has only a name", "PetTypeBook.xml", "<types>", R"(<types><type name="Fog"/>)"}};
  for (const auto& [description, file, from, to] : cases) {
    replaceInData(file, from, to);

    ASSERT_EQ(enterLastIsle(), 0) << description;
    EXPECT_TRUE(client->playOut()) << description;

    server->data = StaticData(server->settings.data);
  }
}

TEST_F(OtherGame, PetMissingFromDataDoesNotJoinBattle) {
  replaceInData("PetBook.xml", R"(<pet id="3")", R"(<pet id="33")");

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
  give(*server, account("veteran"), Item(SHARD, 3, 9));
  replaceInData("PetBook.xml", R"(<pet id="3")", R"(<pet id="33")");

  client->ask(CharacterDALC::GRIND_MAX_FUSION_SHARDS);

  EXPECT_EQ(countOf(account("veteran"), SHARD, 3), 9);
}

// There are five pets, and the store has room for all of them. Pet 500 isn't marked as visible, so
// it is only an enemy.
TEST_F(OtherGame, AlchemistDoesNotOfferBadgesOfEnemies) {
  constexpr int ALCHEMIST = 1;
  replaceInData("VariableBook.xml", "<fusionDustShopSlots>3", "<fusionDustShopSlots>5");

  const ServerObject store =
      client->ask(RefreshStoreDALC::GET_REFRESH_STORE, {{REFRESH_STORE_TYPE, ALCHEMIST}});

  std::vector<int> pets;
  for (const ServerObject& shelf : store.getObjects(REFRESH_STORE_ITEMS))
    pets.push_back(shelf.getObject(REFRESH_STORE_ITEM).getInteger(REFRESH_STORE_ITEM_ID));
  EXPECT_THAT(pets, UnorderedElementsAre(1, 3, 7, 12));
}

TEST_F(OtherGame, LastOfDuplicateMonthsPaysDailyReward) {
  server->data.put("DailyBook.xml", R"(
      <data>
        <month month="December">
          <reward day="27"><items><item type="Currency" id="2" qty="1000"/></items></reward>
        </month>
        <month month="December">
          <reward day="27"><items><item type="Currency" id="2" qty="3"/></items></reward>
        </month>
      </data>)");
  tellServer("clock 2026-12-27 12:00:00");
  const int before = amount(CHARACTER_CREDITS);

  client->ask(CharacterDALC::DAILY_REWARD);

  EXPECT_EQ(amount(CHARACTER_CREDITS), before + 3);
}

TEST_F(OtherGame, TreasuryWithoutOwnPayoutPaysThatOfLowerLevel) {
  server->data.put("GuildTreasuryBook.xml", R"(
      <data>
        <treasury>
          <upgrades>
            <upgrade level="1" resources="0"/>
            <upgrade level="2" resources="20"/>
          </upgrades>
          <payout>
            <upgrade level="1"><payout gold="40"/></upgrade>
            <upgrade level="2"><payout gold="0"/></upgrade>
          </payout>
        </treasury>
      </data>)");
  tellServer("guild veteran Rowers 2");  // this guild has collected 20 resources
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
