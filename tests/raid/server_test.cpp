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
constexpr int FULL_HEALTH = 600;               // of the boss in the Court
constexpr int EASY = 0, MEDIUM = 1, HARD = 2;  // difficulties
constexpr int HARD_DAMAGE = 100;               // damage of a victory at HARD, and points for it
constexpr int HARD_COST = 3;                   // tokens
constexpr int TOKENS_AT_START = 5;
// Also sent if a well has no loot for the player yet.
constexpr int NO_LOOT = ErrorCode::GUILD_HOLDPOINT_DEAD;
constexpr int HOUR = 60 * 60, DAY = 24 * HOUR;

// The veteran leads a guild, and the newcomer is a recruit in it. Both have the same pets. Petra is
// a resident who is a member, too.
struct RaidServer : WithServer {
  RaidServer() {
    tellServer("copy veteran newcomer " + std::string(CHARACTER_PETS));
    tellServer("copy veteran newcomer " + std::string(CHARACTER_TEAMS));
    tellServer("set newcomer " + std::string(CHARACTER_TOKENS) + " " +
               std::to_string(TOKENS_AT_START));
    tellServer("guild newcomer Skywardens 4");
    leader = logIn("veteran");
    recruit = logIn("newcomer");
  }

  const Json& stateOf(const std::string& name) { return std::as_const(account(name)).state(); }
  int goldOf(const std::string& name) { return stateOf(name).at(CHARACTER_GOLD); }
  void advanceClock(int seconds) { tellServer("clock +" + std::to_string(seconds)); }
  // Damages a boss, as if this member had won battles against it.
  void hurt(const std::string& member, int damage, int raid = COURT) {
    tellServer("strike " + member + " " + std::to_string(raid) + " " + std::to_string(damage));
  }
  // Lets the server notice that raids have ended, and send the rewards.
  static void letServerCheckRaids() { Loop::step(2000); }

  static int errorForSummoning(Client& client, int zone = COURT) {
    client.catchUp();
    return client.errorFor(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, zone}});
  }
  // Summons a boss, or returns the state of a spirit well.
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
  // Summoning a running raid again means joining it.
  static ServerObject join(Client& client) { return summon(client); }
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

  // Returns the points in the raid's leaderboard, from top to bottom.
  std::vector<int> pointsOnLeaderboard() {
    leader->catchUp();
    const ServerObject board =
        leader->ask(GuildRaidDALC::GET_RAID_LEADERBOARD, {{GUILD_ZONE_RAID_ID, COURT}});

    std::vector<int> points;
    for (const ServerObject& entry : board.getObjects(GUILD_ZONE_RAID_LEADERBOARD))
      points.push_back(entry.getInteger(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED));
    return points;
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

  tellServer("guild newcomer none");
  EXPECT_EQ(errorForSummoning(*recruit), ErrorCode::NOT_IN_A_GUILD);
}

TEST_F(RaidServer, MembersWithoutPermissionCanJoin) {
  constexpr int notJoined = -1;
  const int raid = summon(*leader).getInteger(GUILD_ZONE_RAID_GUILDRAIDID);
  EXPECT_EQ(points(*recruit), notJoined);

  EXPECT_EQ(join(*recruit).getInteger(GUILD_ZONE_RAID_GUILDRAIDID), raid);

  EXPECT_EQ(points(*recruit), 0);
}

TEST_F(RaidServer, LockedAndUnknownZonesCannotBeSummoned) {
  constexpr int wellBehindCourt = 5, unknown = 99;
  for (int zone : {CHOIR, wellBehindCourt, unknown, -1})
    EXPECT_EQ(errorForSummoning(*leader, zone), ErrorCode::GUILD_RAID_INVALID_ID) << zone;
}

// The data file says that the Choir requires zone 99, which doesn't exist.
TEST_F(RaidServer, ZoneThatRequiresUnknownZoneStaysLocked) {
  server->data.put("GuildZoneBook.xml", R"(<x><guildZones>
      <zone id="1" xml="GuildZone1.xml"/>
      <zone id="3" xml="GuildZone1.xml" requiredZones="99"/></guildZones></x>)");

  EXPECT_EQ(errorForSummoning(*leader, CHOIR), ErrorCode::GUILD_RAID_INVALID_ID);
  EXPECT_EQ(errorForSummoning(*leader, COURT), 0);
}

TEST_F(RaidServer, EachBattleCostsTokens) {
  summon(*leader);
  attack(*leader, HARD);
  EXPECT_EQ(stateOf("veteran").at(CHARACTER_TOKENS), TOKENS_AT_START - HARD_COST);
  leader->playOut();

  EXPECT_EQ(errorForAttack(*leader, HARD), ErrorCode::NOT_ENOUGH_TOKENS);
}

TEST_F(RaidServer, UnknownDifficultiesAndSecondBattlesAreRejected) {
  summon(*leader);
  for (int unknown : {-1, HARD + 1})
    EXPECT_EQ(errorForAttack(*leader, unknown), ErrorCode::BAD_CLIENT_DATA);

  attack(*leader, EASY);
  EXPECT_NE(errorForAttack(*leader, EASY), 0) << "the first battle isn't over";
}

TEST_F(RaidServer, BattleThatNeverStartedCostsNothing) {
  summon(*leader);
  dropNextReply(*server, GameDALC::RAID_BATTLE);

  errorForAttack(*recruit, HARD);  // returns nothing useful, because the connection drops

  EXPECT_TRUE(recruit->closed);
  EXPECT_EQ(stateOf("newcomer").at(CHARACTER_TOKENS), TOKENS_AT_START);
  EXPECT_EQ(health(), FULL_HEALTH);
}

// Rewards

// Two members are still fighting when the boss has only 40 health left.
TEST_F(RaidServer, EachFighterIsPaidOnceAfterTheirLastBattle) {
  summon(*leader);
  hurt("Petra", FULL_HEALTH - 40);
  attack(*leader, HARD);
  attack(*recruit, HARD);

  leader->playOut();
  EXPECT_EQ(health(), 0);
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();
  letServerCheckRaids();
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));
}

TEST_F(RaidServer, LeaderboardAlsoListsFightersOfPreviousRaid) {
  summon(*leader);
  hurt("newcomer", 50);
  hurt("Petra", FULL_HEALTH - 50);
  advanceClock(4 * HOUR);  // the boss rests
  summon(*leader);
  hurt("veteran", 70);

  constexpr int leaderInFirstRaid = 0;  // summoned the boss, but didn't fight
  EXPECT_THAT(pointsOnLeaderboard(), ElementsAre(FULL_HEALTH - 50, 70, 50, leaderInFirstRaid));
}

TEST_F(RaidServer, DefeatedBossRestsAndUnlocksNextZone) {
  summon(*leader);
  hurt("veteran", FULL_HEALTH);

  EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
  EXPECT_EQ(errorForSummoning(*leader, CHOIR), 0);

  advanceClock(4 * HOUR);
  EXPECT_EQ(summon(*leader).getInteger(GUILD_ZONE_RAID_HEALTH), FULL_HEALTH);
}

// The lowest reward needs no points, but the leader hasn't fought at all.
TEST_F(RaidServer, LowestRewardIsOnlyForFighters) {
  replaceInData("GuildZone1.xml", R"(min="10")", R"(min="0")");
  summon(*leader);
  hurt("newcomer", 5);

  advanceClock(DAY);  // the raid ends
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*leader), IsEmpty());
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("5 points")));
}

// When the raid starts, the data file has no tiers. Then somebody uploads a file with tier 1.
TEST_F(RaidServer, RunningRaidContinuesWithFirstTierAddedLater) {
  summon(*leader);
  hurt("veteran", 100);

  putTier("1");

  EXPECT_EQ(court(*leader).getInteger(GUILD_ZONE_RAID_TIER), 1);
  EXPECT_EQ(health(), FULL_HEALTH - 100);
  hurt("newcomer", FULL_HEALTH - 100);  // defeats the boss
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("100 points")));
}

// The data file says "tier 11" when the raid starts, and is corrected before it ends.
TEST_F(RaidServer, FightersArePaidEvenIfTierWasMistyped) {
  putTier("11");
  summon(*leader);
  hurt("newcomer", 120);

  putTier("1");
  advanceClock(DAY);  // the raid ends
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("120 points")));
}

TEST_F(RaidServer, RewardWaitsUntilDataAreRepaired) {
  summon(*leader);
  hurt("veteran", 120);
  replaceInData("GuildZone1.xml", "type=\"currency\"", "type=\"curency\"");
  advanceClock(DAY);  // the raid ends
  letServerCheckRaids();
  EXPECT_THAT(rewardLetters(*leader), IsEmpty()) << "the reward's type is misspelt";

  server->data.put("GuildZone1.xml", "<x/>");
  letServerCheckRaids();
  EXPECT_THAT(rewardLetters(*leader), IsEmpty()) << "the raid is missing";

  server->data = StaticData(server->settings.data);
  letServerCheckRaids();

  EXPECT_THAT(rewardLetters(*leader), ElementsAre(HasSubstr("120 points")));
}

// The recruit's battle begins in the first raid, and ends when the next boss is already there. It
// still counts for the reward of the first raid.
TEST_F(RaidServer, BattleThatOutlastsRaidDoesNotHurtNextBoss) {
  summon(*leader);
  attack(*recruit, HARD);
  advanceClock(DAY);  // the raid ends
  summon(*leader);

  recruit->playOut();

  EXPECT_EQ(health(), FULL_HEALTH);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));
  EXPECT_THAT(rewardLetters(*leader), IsEmpty()) << "summoning alone earns no reward";
}

// 100 points earn 30 spirit stones, and 200 or more earn 50.
TEST_F(RaidServer, KickedPlayerIsPaidAtOnceAndGetsRestAfterReturning) {
  summon(*leader);
  hurt("newcomer", 100);
  tellServer("guild newcomer none");
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("the reward for your 100 points")));

  tellServer("guild newcomer Skywardens 4");
  hurt("newcomer", FULL_HEALTH - 100);  // defeats the boss, which had 600 health

  EXPECT_THAT(rewardLetters(*recruit),
              UnorderedElementsAre(HasSubstr("the reward for your 100 points"),
                                   HasSubstr("the rest of the reward for your 600 points")));
  const ServerObject stones =
      recruit->lettersFrom("The Sunken Court").at(0).getObjects(ITEM_LIST)[0];
  EXPECT_EQ(stones.getInteger(ITEM_QTY), 50 - 30);
}

TEST_F(RaidServer, KickedPlayerIsPaidAfterCurrentBattle) {
  summon(*leader);
  attack(*recruit, HARD);
  tellServer("guild newcomer none");
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();

  EXPECT_EQ(health(), FULL_HEALTH - HARD_DAMAGE);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("100 points")));
}

TEST_F(RaidServer, ConcedingAtOnceDoesNoDamage) {
  summon(*leader);
  attack(*leader, HARD);

  leader->move(BattleAction::CONCEDE);

  EXPECT_EQ(health(), FULL_HEALTH);
}

// The recruit, who plays as the newcomer, disconnects after a few turns of a battle.
TEST_F(RaidServer, DamageBeforeDisconnectCounts) {
  summon(*leader);
  attack(*recruit, HARD);
  for (int turn = 0; turn < 6; ++turn) recruit->move(BattleAction::AUTO_PLAY);

  recruit->leave();

  const int damage = FULL_HEALTH - health();
  EXPECT_GE(damage, 10) << "less wouldn't earn a reward";
  EXPECT_LT(damage, HARD_DAMAGE) << "only a victory does full damage";
  hurt("veteran", FULL_HEALTH);  // ends the raid, so that everybody is paid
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
  // Returns the state of the well, as this player sees it.
  static ServerObject wellFor(Client& client) { return summon(client, WELL); }
  int wellHealth() { return wellFor(*leader).getInteger(GUILD_ZONE_HOLDPOINT_HEALTH); }
  // Gives the well its full health of 1,000, as if Petra had won battles there.
  void healWell() { hurt("Petra", 1000, WELL); }
};

TEST_F(SpiritWells, GainHealthFromVictories) {
  const int before = wellHealth();

  win(*leader, EASY, WELL);

  EXPECT_EQ(wellHealth(), before + 25);
}

TEST_F(SpiritWells, HaveMaximumHealth) {
  healWell();
  hurt("Petra", 50, WELL);

  EXPECT_EQ(wellHealth(), 1000);
}

// Each hour, the well pays by its current health, and then loses 25 of it. It pays 1,000 gold at
// 1,000 health, 500 from 900 on, 250 from 800 on, and nothing below that.
TEST_F(SpiritWells, PayLessPerHourAsTheirHealthDrops) {
  healWell();
  const int gold = goldOf("veteran");

  advanceClock(7 * DAY);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(goldOf("veteran"), gold + 1000 + 4 * 500 + 4 * 250);
  EXPECT_EQ(wellHealth(), 0);
}

TEST_F(SpiritWells, PayOnceForEachFullHour) {
  healWell();
  EXPECT_EQ(errorForLooting(*leader), NO_LOOT);

  advanceClock(HOUR);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(errorForLooting(*leader), NO_LOOT);
  EXPECT_EQ(leader->errorFor(GuildRaidDALC::GET_ALL_HOLDPOINT_LOOT), NO_LOOT);
}

// The recruit leaves the guild and joins it again.
TEST_F(SpiritWells, PayNothingForTimeBeforeJoiningGuild) {
  healWell();
  advanceClock(HOUR);
  ASSERT_TRUE(wellFor(*recruit).getBoolean(GUILD_ZONE_HOLDPOINT_CAN_LOOT));

  tellServer("guild newcomer none");
  tellServer("guild newcomer Skywardens 4");

  EXPECT_EQ(errorForLooting(*recruit), NO_LOOT);
}

// This well starts without health, and pays 7 gold an hour as long as its health is at most 5.
TEST_F(SpiritWells, PayRewardForLowHealthEvenIfEmpty) {
  server->data.put("GuildZone2.xml", R"(<x>
      <raid type="Spirit Holdpoint" health="9" firstHealth="0"><points>
        <reward max="5"><item type="currency" id="1" qty="7"/></reward></points></raid></x>)");
  ASSERT_EQ(wellHealth(), 0);
  const int gold = goldOf("veteran");

  advanceClock(2 * HOUR);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(goldOf("veteran"), gold + 2 * 7);
}

// The well pays a pet and a chest with a gem, but the pet is still missing in the data files.
TEST_F(SpiritWells, KeepLootUntilItsItemsExist) {
  server->data.put("GuildZone2.xml", R"(<x>
      <raid type="holdpoint" health="9" firstHealth="9"><points>
        <reward><item type="pet" id="999"/><item type="grabbag" id="3"/></reward>
      </points></raid></x>)");
  server->data.put("BundleBook.xml", R"(<x>
      <bundle id="3" type="grabbag"><items><item type="gem" id="5"/></items></bundle></x>)");
  wellFor(*leader);  // creates the well
  advanceClock(HOUR);
  EXPECT_EQ(errorForLooting(*leader), ErrorCode::ERROR_IN_CLAIMING_ITEM);

  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  const ServerObject loot = leader->ask(GuildRaidDALC::GIVE_HOLDPOINT_LOOT,
                                        {{GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID, WELL}});

  std::vector<int> types;
  for (const ServerObject& item : loot.getObjects(ITEM_LIST))
    types.push_back(item.getInteger(ITEM_TYPE));
  EXPECT_THAT(types, ElementsAre(PET, GEM));
}

// The machine's clock is years fast at first. Then it is set back twice.
const char* const WRONG_DATES[] = {"2040-01-01 12:30:00", "2026-12-27 12:30:00",
                                   "2025-06-01 12:30:00"};

TEST_F(SpiritWells, PayAgainAfterClockWasWrong) {
  for (const std::string date : WRONG_DATES) {
    SCOPED_TRACE(date);
    tellServer("clock " + date);
    healWell();
    EXPECT_EQ(errorForLooting(*leader), NO_LOOT);

    advanceClock(HOUR);

    EXPECT_EQ(errorForLooting(*leader), 0);
    EXPECT_EQ(errorForLooting(*leader), NO_LOOT);
  }
}

TEST_F(RaidServer, RaidsAndResidentsContinueAfterClockWasWrong) {
  for (const std::string date : WRONG_DATES) {
    SCOPED_TRACE(date);
    tellServer("clock " + date);
    EXPECT_EQ(errorForSummoning(*leader), 0);

    hurt("veteran", 10);
    tellServer("residents raid");
    EXPECT_LT(health(), FULL_HEALTH - 10) << "a resident should have joined";

    hurt("veteran", FULL_HEALTH);
    EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
  }
}

// Quests and residents

// The first quest wants a victory in a raid, and the second wants some in raids or spirit wells.
TEST_F(RaidServer, VictoriesCountForQuests) {
  constexpr int winInRaid = 16, winAnywhere = 17;
  const auto newQuest = [](int id) {
    return Json{{JOB_ID, id},
                {JOB_PROGRESS, 0},
                {JOB_ISLOOTED, false},
                {JOB_CREATE_DATE, "2024-01-01 08:00:00"}};
  };
  const Json quests = {newQuest(winInRaid), newQuest(winAnywhere)};
  tellServer("set veteran " + std::string(CHARACTER_JOBS_ACTIVE) + " " + quests.dump());
  const auto progress = [this](int id) -> int {
    Json quests = stateOf("veteran").at(CHARACTER_JOBS_ACTIVE);
    return findEntry(quests, JOB_ID, id)->at(JOB_PROGRESS);
  };
  const auto winAndLeave = [this](int zone) {
    win(*leader, EASY, zone);
    leader->leave();  // quests advance when the player leaves the battle
    leader = logIn("veteran");
  };
  summon(*leader);

  winAndLeave(WELL);
  EXPECT_EQ(progress(winInRaid), 0);
  EXPECT_EQ(progress(winAnywhere), 1);

  winAndLeave(COURT);
  EXPECT_EQ(progress(winInRaid), 1);
  EXPECT_EQ(progress(winAnywhere), 2);
}

struct RaidResidents : RaidServer {
  // Gives residents time for forty battles, which is more than they may fight.
  void letResidentsFight() {
    for (int battle = 0; battle < 40; ++battle) {
      tellServer("residents raid");
      advanceClock(5);
    }
  }
};

TEST_F(RaidResidents, DoNotFightBeforePlayers) {
  summon(*leader);

  letResidentsFight();

  EXPECT_EQ(health(), FULL_HEALTH);
}

// The player has enough tokens for two battles against each boss, and the residents must do the
// rest. Only a defeated boss has to rest before it can be summoned again.
TEST_F(RaidResidents, HelpPlayerToDefeatEachBoss) {
  constexpr int lastRaid = 4;
  for (int zone : {COURT, CHOIR, lastRaid}) {
    SCOPED_TRACE(zone);
    tellServer("residents summon");  // a resident summons the boss for the recruit
    win(*leader, HARD, zone);
    win(*leader, MEDIUM, zone);

    letResidentsFight();

    EXPECT_EQ(errorForSummoning(*leader, zone), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN)
        << "the boss is still fighting";
    advanceClock(HOUR);  // restores everybody's tokens
  }
}

}  // namespace
