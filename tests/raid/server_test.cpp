// Tests the server's rules for raids and spirit wells.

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
using testing::UnorderedElementsAre;

namespace {

constexpr int COURT = 1, WELL = 2, CHOIR = 3;  // zones
constexpr int EASY = 0, MEDIUM = 1, HARD = 2;  // a victory at HARD takes 100 of the boss's health
constexpr int FULL_HEALTH = 600;               // of the boss in the Court
constexpr int HOUR = 60 * 60, DAY = 24 * HOUR;

// The veteran leads a guild, and the newcomer is a recruit in it. Both have the same pets.
struct RaidServer : WithServer {
  RaidServer() {
    tellServer("copy veteran newcomer " + std::string(CHARACTER_PETS));
    tellServer("copy veteran newcomer " + std::string(CHARACTER_TEAMS));
    tellServer("set newcomer " + std::string(CHARACTER_TOKENS) + " 5");
    tellServer("guild newcomer Skywardens 4");
    leader = logIn("veteran");
    recruit = logIn("newcomer");
  }

  const Json& stateOf(const std::string& name) { return std::as_const(account(name)).state(); }
  int goldOf(const std::string& name) { return stateOf(name).at(CHARACTER_GOLD); }
  void advanceClock(int seconds) { tellServer("clock +" + std::to_string(seconds)); }
  // Lets the server notice that raids have ended, and send the rewards.
  static void letServerCheckRaids() { Loop::step(2000); }

  static int errorForSummoning(Client& client, int zone = COURT) {
    client.catchUp();
    return client.errorFor(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, zone}});
  }
  // Summons the boss, or joins the raid if it is already running.
  static ServerObject summon(Client& client, int zone = COURT) {
    client.catchUp();
    return client.ask(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, zone}});
  }

  // Starts a battle. Returns 0 if the server allows it.
  static int errorForAttack(Client& client, int difficulty, int zone = COURT) {
    client.catchUp();
    client.unread.clear();
    return client.errorFor(GameDALC::RAID_BATTLE,
                           {{GUILD_ZONE_RAID_ID, zone}, {GUILD_RAID_BATTLE_NODEID, difficulty}});
  }
  static void attack(Client& client, int difficulty, int zone = COURT) {
    ASSERT_EQ(errorForAttack(client, difficulty, zone), 0);
  }
  static void win(Client& client, int difficulty, int zone = COURT) {
    attack(client, difficulty, zone);
    ASSERT_TRUE(client.playOut());
  }

  // Returns the state of the raid in the Court, as this player sees it.
  static ServerObject court(Client& client) {
    client.catchUp();
    return client.ask(GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA).getObjects(GUILD_ZONE_RAIDS).at(0);
  }
  int health() { return court(*leader).getInteger(GUILD_ZONE_RAID_HEALTH); }
  static int points(Client& client) {
    return court(client).getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED);
  }

  // Returns the texts of the letters with rewards for the raid in the Court.
  static std::vector<std::string> rewardLetters(Client& client) {
    std::vector<std::string> texts;
    for (const ServerObject& letter : client.lettersFrom("The Sunken Court"))
      texts.push_back(letter.getString(MESSAGE_TEXT));
    return texts;
  }

  // Replaces all tiers of the raid in the Court with this one.
  void putTier(const std::string& tier) {
    std::string text = Files::read(Files::project("localserver/data/GuildZone1.xml"));
    text.replace(text.find("<raid "), 0, "<upgrade tier=\"" + tier + "\">");
    const std::string end = "</raid>";
    text.replace(text.find(end), end.size(), end + "</upgrade>");
    server->data.put("GuildZone1.xml", text);
  }

  Ref<Client> leader, recruit;
};

// Summoning and attacking

TEST_F(RaidServer, OnlyMembersWithPermissionCanSummon) {
  EXPECT_EQ(errorForSummoning(*recruit), ErrorCode::GUILD_PERMISSIONS);
  EXPECT_EQ(errorForAttack(*recruit, EASY), ErrorCode::GUILD_ZONE_RAID_EXPIRED);
  EXPECT_EQ(errorForSummoning(*recruit, WELL), 0) << "wells need no permission";

  const int raid = summon(*leader).getInteger(GUILD_ZONE_RAID_GUILDRAIDID);
  EXPECT_EQ(points(*recruit), -1) << "not joined yet";
  EXPECT_EQ(summon(*recruit).getInteger(GUILD_ZONE_RAID_GUILDRAIDID), raid);
  EXPECT_EQ(points(*recruit), 0);

  tellServer("guild newcomer none");
  EXPECT_EQ(errorForSummoning(*recruit), ErrorCode::NOT_IN_A_GUILD);
}

TEST_F(RaidServer, LockedAndUnknownZonesCannotBeSummoned) {
  constexpr int wellBehindCourt = 5, unknown = 99;
  for (int zone : {CHOIR, wellBehindCourt, unknown, -1})
    EXPECT_EQ(errorForSummoning(*leader, zone), ErrorCode::GUILD_RAID_INVALID_ID) << zone;
}

TEST_F(RaidServer, ZoneThatRequiresUnknownZoneStaysLocked) {
  server->data.put("GuildZoneBook.xml", R"(<x><guildZones>
      <zone id="1" xml="GuildZone1.xml" requiredZones="0"/>
      <zone id="3" xml="GuildZone1.xml" requiredZones="0,99"/></guildZones></x>)");

  EXPECT_EQ(errorForSummoning(*leader, COURT), 0);
  EXPECT_EQ(errorForSummoning(*leader, CHOIR), ErrorCode::GUILD_RAID_INVALID_ID);
  EXPECT_EQ(leader->errorFor(GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA), 0);
}

TEST_F(RaidServer, EachBattleCostsTokens) {
  summon(*leader);
  for (int unknown : {-1, 3})
    EXPECT_EQ(errorForAttack(*leader, unknown), ErrorCode::BAD_CLIENT_DATA);

  attack(*leader, HARD);
  EXPECT_EQ(stateOf("veteran").at(CHARACTER_TOKENS), 5 - 3);
  EXPECT_NE(errorForAttack(*leader, EASY), 0) << "only one battle at a time";

  leader->playOut();
  EXPECT_EQ(errorForAttack(*leader, HARD), ErrorCode::NOT_ENOUGH_TOKENS);
  EXPECT_EQ(health(), FULL_HEALTH - 100);
}

TEST_F(RaidServer, BattleThatNeverStartedCostsNothing) {
  summon(*leader);
  dropNextReply(*server, GameDALC::RAID_BATTLE);

  errorForAttack(*recruit, HARD);

  EXPECT_TRUE(recruit->closed);
  EXPECT_EQ(stateOf("newcomer").at(CHARACTER_TOKENS), 5);
  EXPECT_EQ(health(), FULL_HEALTH);
}

// Rewards

TEST_F(RaidServer, EachFighterIsPaidOnceAfterTheirLastBattle) {
  summon(*leader);
  tellServer("strike Petra 1 560");
  attack(*leader, HARD);
  attack(*recruit, HARD);

  leader->playOut();
  EXPECT_EQ(health(), 0);
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();
  advanceClock(4 * HOUR);
  summon(*leader);
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));

  std::vector<int> ranking;
  const ServerObject board =
      leader->ask(GuildRaidDALC::GET_RAID_LEADERBOARD, {{GUILD_ZONE_RAID_ID, COURT}});
  for (const ServerObject& entry : board.getObjects(GUILD_ZONE_RAID_LEADERBOARD))
    ranking.push_back(entry.getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED));
  EXPECT_THAT(ranking, ElementsAre(560, 100, 100, 0))
      << "three for the first raid, one for the new";
}

TEST_F(RaidServer, DefeatedBossRestsAndUnlocksNextZone) {
  summon(*leader);
  tellServer("strike veteran 1 600");

  EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
  EXPECT_EQ(errorForSummoning(*leader, CHOIR), 0);

  advanceClock(4 * HOUR);
  EXPECT_EQ(summon(*leader).getInteger(GUILD_ZONE_RAID_HEALTH), FULL_HEALTH);
}

TEST_F(RaidServer, LowestRewardIsOnlyForFighters) {
  replaceInData("GuildZone1.xml", R"(min="10")", R"(min="0")");
  summon(*leader);
  tellServer("strike newcomer 1 5");

  advanceClock(DAY);
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*leader), IsEmpty());
  ASSERT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("5 points")));
  EXPECT_EQ(recruit->lettersFrom("The Sunken Court")[0].getObjects(ITEM_LIST).size(), 2u);
}

TEST_F(RaidServer, RunningRaidContinuesWithFirstTierAddedLater) {
  summon(*leader);

  putTier("1");

  EXPECT_EQ(court(*leader).getInteger(GUILD_ZONE_RAID_TIER), 1);
  win(*leader, HARD);
  tellServer("strike newcomer 1 500");
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
}

TEST_F(RaidServer, FightersArePaidEvenIfTierWasMistyped) {
  putTier("11");
  summon(*leader);
  tellServer("strike newcomer 1 120");

  putTier("1");
  advanceClock(3 * DAY);
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("120 points")));
}

TEST_F(RaidServer, RewardWaitsUntilDataAreRepaired) {
  summon(*leader);
  tellServer("strike veteran 1 120");
  replaceInData("GuildZone1.xml", "type=\"currency\"", "type=\"curency\"");
  advanceClock(3 * DAY);
  letServerCheckRaids();
  server->data.put("GuildZone1.xml", "<x/>");
  letServerCheckRaids();
  EXPECT_THAT(rewardLetters(*leader), IsEmpty());

  server->data = StaticData(server->settings.data);
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("120 points")));
}

TEST_F(RaidServer, BattleThatOutlastsRaidDoesNotHurtNextBoss) {
  summon(*leader);
  attack(*recruit, HARD);
  advanceClock(DAY);
  EXPECT_FALSE(court(*leader).getBoolean(GUILD_ZONE_IS_ACTIVE));
  summon(*leader);
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();
  EXPECT_EQ(health(), FULL_HEALTH);

  advanceClock(DAY);
  EXPECT_EQ(health(), FULL_HEALTH);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*leader), IsEmpty()) << "summoning alone earns no reward";
}

TEST_F(RaidServer, KickedPlayerIsPaidAtOnceAndGetsRestAfterReturning) {
  summon(*leader);
  attack(*recruit, HARD);
  tellServer("guild newcomer none");
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";
  recruit->playOut();
  EXPECT_EQ(health(), FULL_HEALTH - 100);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));

  tellServer("guild newcomer Skywardens 4");
  tellServer("strike newcomer 1 500");

  EXPECT_THAT(rewardLetters(*recruit),
              UnorderedElementsAre(HasSubstr("the reward for your 100 points"),
                                   HasSubstr("the rest of the reward for your 600 points")));
  const ServerObject rest = recruit->lettersFrom("The Sunken Court").at(0);
  EXPECT_EQ(rest.getObjects(ITEM_LIST)[0].getInteger(ITEM_QTY), 50 - 30);
}

TEST_F(RaidServer, ConcedingAtOnceDoesNoDamage) {
  summon(*leader);
  attack(*leader, HARD);

  leader->move(BattleAction::CONCEDE);

  EXPECT_EQ(health(), FULL_HEALTH);
}

TEST_F(RaidServer, DamageBeforeDisconnectCounts) {
  summon(*leader);
  attack(*recruit, HARD);
  for (int turn = 0; turn < 6; ++turn) recruit->move(BattleAction::AUTO_PLAY);

  recruit->leave();

  const int damage = FULL_HEALTH - health();
  EXPECT_THAT(damage, testing::AllOf(testing::Ge(10), testing::Lt(100)));
  tellServer("strike veteran 1 600");
  recruit = logIn("newcomer");
  EXPECT_EQ(points(*recruit), damage);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr(std::to_string(damage) + " points")));
}

// Spirit wells

struct SpiritWells : RaidServer {
  static int errorForLooting(Client& client) {
    client.catchUp();
    return client.errorFor(GuildRaidDALC::GIVE_HOLDPOINT_LOOT,
                           {{GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID, WELL}});
  }
  ServerObject well() { return summon(*leader, WELL); }
};

TEST_F(SpiritWells, GainHealthFromVictories) {
  const int before = well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH);
  win(*leader, EASY, WELL);
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), before + 25);

  tellServer("strike Petra 2 5000");
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), 1000) << "the maximum";
}

TEST_F(SpiritWells, PayLessPerHourAsTheirHealthDrops) {
  tellServer("strike Petra 2 5000");
  EXPECT_EQ(errorForLooting(*leader), ErrorCode::GUILD_HOLDPOINT_DEAD)
      << "nothing for this hour yet";
  const int gold = goldOf("veteran");

  advanceClock(7 * DAY);
  EXPECT_EQ(well().getInteger(GUILD_ZONE_HOLDPOINT_HEALTH), 0);
  EXPECT_TRUE(well().getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT));
  EXPECT_EQ(errorForLooting(*leader), 0);

  // 1,000 gold for the first hour, 500 an hour for the next four, and 250 for another four.
  EXPECT_EQ(goldOf("veteran"), gold + 1000 + 4 * 500 + 4 * 250);
  EXPECT_NE(leader->errorFor(GuildRaidDALC::GET_ALL_HOLDPOINT_LOOT), 0) << "only once";
}

TEST_F(SpiritWells, PayNothingForTimeBeforeJoiningGuild) {
  tellServer("strike Petra 2 5000");
  advanceClock(DAY);
  ASSERT_TRUE(summon(*recruit, WELL).getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT));

  tellServer("guild newcomer none");
  tellServer("guild newcomer Skywardens 4");

  EXPECT_NE(errorForLooting(*recruit), 0);
}

TEST_F(SpiritWells, PayRewardForLowHealthEvenIfEmpty) {
  server->data.put("GuildZone2.xml", R"(<x><raid type="Spirit Holdpoint" health="9"><points>
      <reward max="5"><item type="currency" id="1" qty="7"/></reward></points></raid></x>)");
  well();
  const int gold = goldOf("veteran");

  advanceClock(2 * HOUR);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(goldOf("veteran"), gold + 2 * 7);
}

TEST_F(SpiritWells, PayPetsAndChestsOnceTheyExist) {
  server->data.put("GuildZone2.xml",
                   R"(<x><raid type="holdpoint" health="9" firstHealth="9"><points><reward>
      <item type="pet" id="999"/><item type="grabbag" id="3"/></reward></points></raid></x>)");
  server->data.put("BundleBook.xml", R"(<x><bundle id="3" type="grabbag"><items>
      <item type="gem" id="5"/></items></bundle></x>)");
  well();
  advanceClock(2 * HOUR);
  EXPECT_EQ(errorForLooting(*leader), ErrorCode::ERROR_IN_CLAIMING_ITEM);

  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");

  std::vector<int> types;
  const ServerObject loot = leader->ask(GuildRaidDALC::GIVE_HOLDPOINT_LOOT,
                                        {{GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID, WELL}});
  for (const ServerObject& item : loot.getObjects(ITEM_LIST))
    types.push_back(item.getInteger(ITEM_TYPE));
  EXPECT_THAT(types, ElementsAre(PET, SHARD, GEM, GEM)) << "the second pet is paid as badges";
}

TEST_F(SpiritWells, AndRaidsWorkAgainAfterClockWasWrong) {
  for (const char* date : {"2040-01-01 12:30:00", "2026-12-27 12:30:00", "2025-06-01 12:30:00"}) {
    SCOPED_TRACE(date);
    tellServer("clock " + std::string(date));
    EXPECT_EQ(errorForSummoning(*leader), 0);
    tellServer("strike veteran 1 10");
    tellServer("residents raid");
    EXPECT_LT(health(), FULL_HEALTH - 10) << "a resident should have joined";
    tellServer("strike veteran 1 600");
    EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);

    tellServer("strike Petra 2 5000");
    EXPECT_NE(errorForLooting(*leader), 0);
    advanceClock(HOUR);
    EXPECT_EQ(errorForLooting(*leader), 0);
    EXPECT_NE(errorForLooting(*leader), 0);
  }
  EXPECT_THAT(rewardLetters(*leader), testing::SizeIs(3));
}

// Quests and residents

TEST_F(RaidServer, VictoriesCountForQuests) {
  constexpr int winInCourt = 16, winAnywhere = 17, winRaids = 10;
  replaceInData("JobBook.xml", "target=\"raid\"", "target=\"raid\" zoneID=\"1\"");
  const auto quest = [](int id) {
    return Json{{JOB_ID, id},
                {JOB_PROGRESS, 0},
                {JOB_ISLOOTED, false},
                {JOB_CREATE_DATE, "2024-01-01 08:00:00"}};
  };
  tellServer("set veteran " + std::string(CHARACTER_JOBS_ACTIVE) + " " +
             Json{quest(winInCourt), quest(winAnywhere)}.dump());
  const auto progress = [this](int id) -> int {
    Json quests = stateOf("veteran").at(CHARACTER_JOBS_ACTIVE);
    return findEntry(quests, JOB_ID, id)->at(JOB_PROGRESS);
  };
  const auto winIn = [this](int zone) {
    win(*leader, EASY, zone);
    leader->leave();  // quests advance when the player leaves the battle
    leader = logIn("veteran");
  };
  summon(*leader);

  winIn(WELL);
  EXPECT_EQ(progress(winInCourt), 0);
  EXPECT_EQ(progress(winAnywhere), 1);

  winIn(COURT);
  EXPECT_EQ(progress(winInCourt), 1);
  EXPECT_EQ(progress(winAnywhere), 2);

  Json achievements = stateOf("veteran").at(CHARACTER_ACHIEVEMENTS);
  EXPECT_EQ(findEntry(achievements, ACHIEVEMENT_ID, winRaids)->at(ACHIEVEMENT_PROGRESS), 24 + 1);
}

TEST_F(RaidServer, ResidentsHelpOnlyAfterPlayerHasFought) {
  const auto letResidentsFight = [this] {
    for (int turn = 0; turn < 40; ++turn) {
      tellServer("residents raid");
      advanceClock(5);
    }
  };
  summon(*leader);
  letResidentsFight();
  EXPECT_EQ(health(), FULL_HEALTH);

  constexpr int lastRaid = 4;
  for (int zone : {COURT, CHOIR, lastRaid}) {
    SCOPED_TRACE(zone);
    tellServer("residents summon");
    win(*leader, HARD, zone);
    win(*leader, MEDIUM, zone);
    letResidentsFight();
    EXPECT_EQ(errorForSummoning(*leader, zone), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
    advanceClock(HOUR);  // restores everybody's tokens
  }
  EXPECT_THAT(rewardLetters(*leader),
              UnorderedElementsAre(HasSubstr("160 points"), HasSubstr("240 points"),
                                   HasSubstr("320 points")));
}

}  // namespace
