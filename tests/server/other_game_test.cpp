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
using testing::SizeIs;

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
    const char *file, *from, *to;
  } cases[] = {
      {"ZoneBook.xml", R"(<zone id="8")", R"(<zone id="8" locked="1")"},
      {"ZoneBook.xml", "<zones>", R"(<zones><zone id="8" xml="Rock.xml" locked="true"/>)"},
      {"Rock.xml", R"(type="Story")", R"(type="Story" requiredDifficulties=",")"},
      {"Rock.xml", R"(wave="2" skillSlots="1,2")", R"(wave="2" skillSlots="1,,2")"},
      {"Rock.xml", R"(<pet id="12")", R"(<pet id="77" skillSlots="1"/><pet id="12")"},
      {"Rock.xml", R"(level="3" vigor="40" loot="Deep">)",
       R"(level="3"><restrictions><restriction type="pettypeforce" value="Fog"/></restrictions>)"},
      {"PetTypeBook.xml", "<types>", R"(<types><type name="Fog"/>)"}};
  for (const auto& [file, from, to] : cases) {
    replaceInData(file, from, to);

    ASSERT_EQ(enterLastIsle(), 0) << to;
    EXPECT_TRUE(client->playOut()) << to;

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

TEST_F(OtherGame, StoresNeverOfferBadgesOfEnemyOnlyPets) {
  constexpr int ENEMY_ONLY = 500;
  for (int day = 0; day < 5; ++day) {
    const ServerObject store =
        client->ask(RefreshStoreDALC::GET_REFRESH_STORE, {{REFRESH_STORE_TYPE, 1}});

    for (const ServerObject& shelf : store.getObjects(REFRESH_STORE_ITEMS)) {
      const ServerObject offer = shelf.getObject(REFRESH_STORE_ITEM);
      EXPECT_NE(offer.getInteger(REFRESH_STORE_ITEM_ID), ENEMY_ONLY);
    }
    tellServer("clock +86400");  // a day
  }
}

TEST_F(OtherGame, LastOfDuplicateMonthsPaysDailyReward) {
  replaceInData("DailyBook.xml", "<month",
                R"(<month month="December"><reward day="27"><items/></reward></month><month)");
  tellServer("clock +86400");  // 27 December
  const int before = amount(CHARACTER_CREDITS);

  client->ask(CharacterDALC::DAILY_REWARD);

  EXPECT_EQ(amount(CHARACTER_CREDITS), before + 3);
}

TEST_F(OtherGame, TreasuryWithoutOwnPayoutPaysThatOfLowerLevel) {
  tellServer("guild veteran Rowers 2");
  replaceInData("GuildTreasuryBook.xml", R"(gold="90")", R"(gold="0")");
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
