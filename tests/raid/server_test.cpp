#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr int COURT = 1, WELL = 2, CHOIR = 3, EASY = 0, HARD = 2;
constexpr int RAIDS = ServerPlugin::GUILDRAID_DALC;

// The veteran leads a guild, and the newcomer is a recruit in it. Both have the same pets.
struct RaidServer : WithServer {
  RaidServer() {
    tellServer("copy veteran newcomer cha12");
    tellServer("copy veteran newcomer cha31");
    tellServer("set newcomer cha26 5");
    tellServer("guild newcomer Skywardens 4");
    leader = logIn("veteran");
    recruit = logIn("newcomer");
  }

  const Json& stateOf(const std::string& name) { return std::as_const(account(name)).state(); }

  static ServerObject ask(Client& client, const DALCAction& action, int zone = COURT) {
    client.catchUp();
    return client.ask(RAIDS, action.code,
                      ServerObject()
                          .setInteger(GUILD_ZONE_RAID_ID, zone)
                          .setInteger(GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID, zone));
  }
  static ServerObject summon(Client& client, int zone = COURT) {
    return ask(client, GuildRaidDALC::RAID_SUMMON, zone);
  }
  static int attack(Client& client, int difficulty, int zone = COURT) {
    client.catchUp();
    client.unread.clear();
    return errorOf(client.ask(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE.code,
                              ServerObject()
                                  .setInteger(GUILD_ZONE_RAID_ID, zone)
                                  .setInteger(GUILD_RAID_BATTLE_NODEID, difficulty)));
  }
  ServerObject court(Client& client) {
    return ask(client, GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA).getObjects(GUILD_ZONE_RAIDS).at(0);
  }
  int health() { return court(*leader).getInteger(GUILD_ZONE_RAID_HEALTH); }
  int points(Client& client) {
    return court(client).getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED);
  }
  // Returns the text of each message from the Sunken Court.
  static std::vector<std::string> letters(Client& client) {
    std::vector<std::string> texts;
    for (const ServerObject& letter : client.lettersFrom("The Sunken Court"))
      texts.push_back(letter.getString(MESSAGE_TEXT));
    return texts;
  }

  // Replaces all tiers of the Sunken Court with this one.
  void putTier(const std::string& tier) {
    std::string text = Files::read(Files::project("localserver/data/GuildZone1.xml"));
    text.replace(text.find("<raid "), 0, "<upgrade tier=\"" + tier + "\">");
    server->data.put("GuildZone1.xml", text.replace(text.find("</raid>"), 7, "</raid></upgrade>"));
  }

  Ref<Client> leader, recruit;
};

TEST_F(RaidServer, ChecksRightsZonesAndTokens) {
  EXPECT_EQ(errorOf(summon(*recruit)), ErrorCode::GUILD_PERMISSIONS);
  EXPECT_EQ(attack(*recruit, EASY), ErrorCode::GUILD_ZONE_RAID_EXPIRED);
  for (int zone : {CHOIR, 5, 99, -1})
    EXPECT_EQ(errorOf(summon(*leader, zone)), ErrorCode::GUILD_RAID_INVALID_ID) << zone;
  EXPECT_EQ(errorOf(summon(*recruit, WELL)), 0);

  const int number = summon(*leader).getInteger(GUILD_ZONE_RAID_GUILDRAIDID);
  EXPECT_EQ(points(*recruit), -1);
  EXPECT_EQ(summon(*recruit).getInteger(GUILD_ZONE_RAID_GUILDRAIDID), number);
  EXPECT_EQ(points(*recruit), 0);

  for (int difficulty : {-1, 3}) EXPECT_EQ(attack(*leader, difficulty), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(attack(*leader, HARD), 0);
  EXPECT_NE(attack(*leader, EASY), 0);  // only one battle at a time
  EXPECT_EQ(stateOf("veteran").at(CHARACTER_TOKENS), 2);
  leader->playOut();
  EXPECT_EQ(attack(*leader, HARD), ErrorCode::NOT_ENOUGH_TOKENS);
  EXPECT_EQ(health(), 500);

  tellServer("guild newcomer none");
  EXPECT_EQ(errorOf(summon(*recruit)), ErrorCode::NOT_IN_A_GUILD);
}

TEST_F(RaidServer, MissingRequiredZoneKeepsRaidLocked) {
  server->data.put("GuildZoneBook.xml", R"(<x><guildZones>
      <zone id="1" xml="GuildZone1.xml" requiredZones="0"/>
      <zone id="3" xml="GuildZone1.xml" requiredZones="0,99"/></guildZones></x>)");
  EXPECT_EQ(errorOf(summon(*leader, COURT)), 0);
  EXPECT_EQ(errorOf(summon(*leader, CHOIR)), ErrorCode::GUILD_RAID_INVALID_ID);
  EXPECT_EQ(errorOf(ask(*leader, GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA)), 0);
}

TEST_F(RaidServer, PaysEachPlayerOnceAfterLastBlow) {
  summon(*leader);
  tellServer("strike Petra 1 560");
  ASSERT_EQ(attack(*leader, HARD), 0);
  ASSERT_EQ(attack(*recruit, HARD), 0);
  leader->playOut();
  EXPECT_EQ(health(), 0);
  EXPECT_THAT(letters(*leader), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(letters(*recruit), IsEmpty());

  recruit->playOut();
  EXPECT_EQ(health(), 0);
  EXPECT_EQ(errorOf(summon(*leader)), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
  EXPECT_EQ(errorOf(summon(*leader, CHOIR)), 0);
  tellServer("clock +14400");
  EXPECT_EQ(summon(*leader).getInteger(GUILD_ZONE_RAID_HEALTH), 600);
  for (Client* client : {leader.get(), recruit.get()})
    EXPECT_THAT(letters(*client), ElementsAre(HasSubstr("100 points")));

  std::vector<int> ranked;
  const ServerObject board = ask(*leader, GuildRaidDALC::GET_RAID_LEADERBOARD);
  for (const ServerObject& line : board.getObjects(GUILD_ZONE_RAID_LEADERBOARD))
    ranked.push_back(line.getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED));
  EXPECT_THAT(ranked, ElementsAre(560, 100, 100, 0));
}

TEST_F(RaidServer, PaysLowestTierOnlyToFighters) {
  replaceInData("GuildZone1.xml", R"(min="10")", R"(min="0")");
  summon(*leader);
  tellServer("strike newcomer 1 5");
  tellServer("clock +86400");
  Loop::step(2000);
  EXPECT_THAT(letters(*leader), IsEmpty());
  ASSERT_THAT(letters(*recruit), ElementsAre(HasSubstr("5 points")));
  EXPECT_EQ(recruit->lettersFrom("The Sunken Court")[0].getObjects(ITEM_LIST).size(), 2u);
}

TEST_F(RaidServer, UsesFirstTierEvenIfAddedLater) {
  summon(*leader);
  putTier("1");
  EXPECT_EQ(court(*leader).getInteger(GUILD_ZONE_RAID_TIER), 1);
  ASSERT_EQ(attack(*leader, HARD), 0);
  leader->playOut();
  tellServer("strike newcomer 1 500");
  EXPECT_THAT(letters(*leader), ElementsAre(HasSubstr("100 points")));
}

TEST_F(RaidServer, PaysFightersEvenIfTierWasMistyped) {
  putTier("11");
  summon(*leader);
  tellServer("strike newcomer 1 120");
  putTier("1");
  tellServer("clock +200000");
  Loop::step(2000);
  EXPECT_THAT(letters(*recruit), ElementsAre(HasSubstr("120 points")));
}

TEST_F(RaidServer, PaysWhenMissingRewardReturns) {
  summon(*leader);
  tellServer("strike veteran 1 120");
  replaceInData("GuildZone1.xml", "type=\"currency\"", "type=\"curency\"");
  tellServer("clock +200000");
  Loop::step(2000);
  server->data.put("GuildZone1.xml", "<x/>");
  Loop::step(2000);
  EXPECT_THAT(letters(*leader), IsEmpty());
  server->data = StaticData(server->settings.data);
  Loop::step(2000);
  EXPECT_THAT(letters(*leader), ElementsAre(HasSubstr("120 points")));
}

TEST_F(RaidServer, LateBlowDoesNotHurtNextBoss) {
  summon(*leader);
  ASSERT_EQ(attack(*recruit, HARD), 0);
  tellServer("clock +86400");
  EXPECT_FALSE(court(*leader).getBoolean(GUILD_ZONE_IS_ACTIVE));
  EXPECT_EQ(errorOf(summon(*leader)), 0);
  EXPECT_THAT(letters(*recruit), IsEmpty());
  recruit->playOut();
  EXPECT_EQ(health(), 600);
  tellServer("clock +86400");
  EXPECT_EQ(health(), 600);
  EXPECT_THAT(letters(*recruit), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(letters(*leader), IsEmpty());  // summoning alone earns no reward
}

TEST_F(RaidServer, PaysRemainingRewardWhenKickedPlayerReturns) {
  summon(*leader);
  ASSERT_EQ(attack(*recruit, HARD), 0);
  tellServer("guild newcomer none");
  EXPECT_THAT(letters(*recruit), IsEmpty());
  recruit->playOut();
  EXPECT_EQ(health(), 500);
  EXPECT_THAT(letters(*recruit), ElementsAre(HasSubstr("100 points")));
  tellServer("guild newcomer Skywardens 4");
  tellServer("strike newcomer 1 500");
  EXPECT_THAT(letters(*recruit),
              UnorderedElementsAre(HasSubstr("the reward for your 100 points"),
                                   HasSubstr("the rest of the reward for your 600 points")));
  const ServerObject rest = recruit->lettersFrom("The Sunken Court").at(0);
  EXPECT_EQ(rest.getObjects(ITEM_LIST)[0].getInteger(ITEM_QTY), 50 - 30);
}

TEST_F(RaidServer, CountsDamageBeforeConcessionOrDisconnect) {
  summon(*leader);
  ASSERT_EQ(attack(*leader, HARD), 0);
  leader->move(BattleAction::CONCEDE);
  EXPECT_EQ(health(), 600);

  ASSERT_EQ(attack(*recruit, HARD), 0);
  for (int i = 0; i < 6; ++i) recruit->move(BattleAction::AUTO_PLAY);
  recruit->leave();
  const int dealt = 600 - health();
  EXPECT_THAT(dealt, testing::AllOf(testing::Ge(10), testing::Lt(100)));
  tellServer("strike veteran 1 600");
  recruit = logIn("newcomer");
  EXPECT_EQ(points(*recruit), dealt);
  EXPECT_THAT(letters(*recruit), ElementsAre(HasSubstr(std::to_string(dealt) + " points")));
}

TEST_F(RaidServer, FightThatNeverStartedCostsNothing) {
  summon(*leader);
  dropNextReply(*server, GameDALC::RAID_BATTLE);  // drops the connection instead of answering
  attack(*recruit, HARD);
  EXPECT_TRUE(recruit->closed);
  EXPECT_EQ(stateOf("newcomer").at(CHARACTER_TOKENS), 5);
  EXPECT_EQ(health(), 600);
  tellServer("strike newcomer 1 600");
  recruit = logIn("newcomer");
  EXPECT_THAT(letters(*recruit), ElementsAre(HasSubstr("600 points")));
}

TEST_F(RaidServer, WellsFillAndDecayWithTime) {
  const auto well = [&] { return summon(*leader, WELL); };
  const auto loot = [&](Client& client) {
    return errorOf(ask(client, GuildRaidDALC::GIVE_HOLDPOINT_LOOT, WELL));
  };
  ASSERT_EQ(attack(*leader, EASY, WELL), 0);
  leader->playOut();
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), 405);
  tellServer("strike Petra 2 5000");
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), 1000);
  EXPECT_EQ(loot(*leader), ErrorCode::GUILD_HOLDPOINT_DEAD);

  // The spirit well pays less as its health drops: 1,000 gold for the first hour, 500 an hour for
  // the next four hours, 250 an hour for another four, and nothing after that.
  const int gold = stateOf("veteran").at(CHARACTER_GOLD);
  tellServer("clock +604800");
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), 0);
  EXPECT_TRUE(well().getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT));
  EXPECT_EQ(loot(*leader), 0);
  EXPECT_EQ(stateOf("veteran").at(CHARACTER_GOLD), gold + 1000 + 4 * 500 + 4 * 250);
  EXPECT_NE(errorOf(ask(*leader, GuildRaidDALC::GET_ALL_HOLDPOINT_LOOT)), 0);

  // New members can't collect loot from before they joined.
  EXPECT_TRUE(summon(*recruit, WELL).getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT));
  tellServer("guild newcomer none");
  tellServer("guild newcomer Skywardens 4");
  EXPECT_NE(loot(*recruit), 0);
}

TEST_F(RaidServer, EmptyWellPaysPromisedReward) {
  server->data.put("GuildZone2.xml", R"(<x><raid type="Spirit Holdpoint" health="9"><points>
      <reward max="5"><item type="currency" id="1" qty="7"/></reward></points></raid></x>)");
  summon(*leader, WELL);
  const int gold = stateOf("veteran").at(CHARACTER_GOLD);
  tellServer("clock +7200");
  EXPECT_EQ(errorOf(ask(*leader, GuildRaidDALC::GIVE_HOLDPOINT_LOOT, WELL)), 0);
  EXPECT_EQ(stateOf("veteran").at(CHARACTER_GOLD), gold + 2 * 7);
}

TEST_F(RaidServer, WellPaysPetsAndChestsOnceTheyExist) {
  const auto loot = [&] { return ask(*leader, GuildRaidDALC::GIVE_HOLDPOINT_LOOT, WELL); };
  server->data.put("GuildZone2.xml",
                   R"(<x><raid type="holdpoint" health="9" firstHealth="9"><points>
      <reward><item type="pet" id="999"/><item type="grabbag" id="3"/></reward></points></raid></x>)");
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><items>
      <item type="gem" id="5"/></items></bundle></x>)");
  summon(*leader, WELL);
  tellServer("clock +7200");
  EXPECT_EQ(errorOf(loot()), ErrorCode::ERROR_IN_CLAIMING_ITEM);
  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  std::vector<int> types;
  for (const ServerObject& item : loot().getObjects(ITEM_LIST))
    types.push_back(item.getInteger(ITEM_TYPE));
  EXPECT_THAT(types, ElementsAre(PET, SHARD, GEM, GEM));
}

TEST_F(RaidServer, ReopensAfterClockWasWrong) {
  const auto loot = [&] { return errorOf(ask(*leader, GuildRaidDALC::GIVE_HOLDPOINT_LOOT, WELL)); };
  for (const char* date : {"2040-01-01 12:30:00", "2026-12-27 12:30:00", "2025-06-01 12:30:00"}) {
    tellServer(std::string("clock ") + date);
    EXPECT_EQ(errorOf(summon(*leader)), 0) << date;
    tellServer("strike veteran 1 10");
    tellServer("residents raid");
    EXPECT_LT(health(), 590) << date;
    tellServer("strike veteran 1 600");
    EXPECT_EQ(errorOf(summon(*leader)), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);

    tellServer("strike Petra 2 5000");
    EXPECT_NE(loot(), 0);
    tellServer("clock +3600");
    EXPECT_EQ(loot(), 0) << date;
    EXPECT_NE(loot(), 0);
  }
  EXPECT_THAT(letters(*leader), testing::SizeIs(3));
}

TEST_F(RaidServer, CountsVictoriesForQuests) {
  replaceInData("JobBook.xml", "target=\"raid\"",
                "target=\"raid\" zoneID=\"1\"");  // changes quest 16
  tellServer(
      R"(set veteran cha37 [{"job0": 16, "job1": 0, "job2": false, "job4": "2024-01-01 08:00:00"}, {"job0": 17, "job1": 0, "job2": false, "job4": "2024-01-01 08:00:00"}])");
  const auto progressAfter = [&](int zone) {
    attack(*leader, EASY, zone);
    leader->playOut();
    leader->leave();  // quests advance when the player leaves the battle
    leader = logIn("veteran");
    Json jobs = stateOf("veteran").at(CHARACTER_JOBS_ACTIVE);
    return std::pair<int, int>(findEntry(jobs, JOB_ID, 16)->at(JOB_PROGRESS),
                               findEntry(jobs, JOB_ID, 17)->at(JOB_PROGRESS));
  };
  summon(*leader);
  EXPECT_EQ(progressAfter(WELL), std::pair(0, 1));
  EXPECT_EQ(progressAfter(COURT), std::pair(1, 2));
  Json achievements = stateOf("veteran").at(CHARACTER_ACHIEVEMENTS);
  EXPECT_EQ(findEntry(achievements, ACHIEVEMENT_ID, 10)->at(ACHIEVEMENT_PROGRESS), 24 + 1);
}

TEST_F(RaidServer, ResidentsFinishRaidThatPlayerStarted) {
  const auto letThemHelp = [&] {
    for (int turn = 0; turn < 40; ++turn) {
      tellServer("residents raid");
      tellServer("clock +5");
    }
  };
  summon(*leader);
  letThemHelp();
  EXPECT_EQ(health(), 600);
  for (int zone : {COURT, CHOIR, 4}) {
    tellServer("residents summon");  // lets a resident summon, because the recruit isn't allowed to
    for (int difficulty : {HARD, 1}) {
      ASSERT_EQ(attack(*leader, difficulty, zone), 0) << zone;
      leader->playOut();
    }
    letThemHelp();
    EXPECT_EQ(errorOf(summon(*leader, zone)), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN) << zone;
    tellServer("clock +3600");  // restores everybody's tokens
  }
  EXPECT_THAT(letters(*leader),
              testing::UnorderedElementsAre(HasSubstr("160 points"), HasSubstr("240 points"),
                                            HasSubstr("320 points")));
}

}  // namespace
