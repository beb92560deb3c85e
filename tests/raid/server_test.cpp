// Tests the server's rules for raids and spirit wells.

#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "tests/server/SharedPlayground.h"

using namespace EsConstants;
using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty,
    testing::SizeIs, testing::UnorderedElementsAre;

namespace {

constexpr int COURT = 1, WELL = 2, CHOIR = 3, LAST_RAID = 4;  // zones
constexpr int FULL_HEALTH = 600;                              // of the boss in the Court
constexpr int EASY = 0, MEDIUM = 1, HARD = 2;                 // difficulties
constexpr int HARD_DAMAGE = 100;  // damage of a victory at HARD, and points for it
constexpr int HARD_COST = 3;      // tokens
constexpr int TOKENS_AT_START = 5;
// Also sent if a well has no loot for the player yet.
constexpr int NO_LOOT = ErrorCode::GUILD_HOLDPOINT_DEAD;
constexpr int HOUR = 60 * 60, DAY = 24 * HOUR;

std::string replaced(std::string text, const std::string& from, const std::string& to) {
  return text.replace(text.find(from), from.size(), to);
}

// The accounts of the guild's leader and of a recruit.
const std::string LEADER = "veteran", RECRUIT = "newcomer";

// A leader and a recruit of the same guild, who have the same pets. Petra is a resident who is a
// member, too.
struct RaidServer : WithSharedServer {
  RaidServer() {
    tellServer("copy veteran newcomer " + std::string(CHARACTER_PETS));
    tellServer("copy veteran newcomer " + std::string(CHARACTER_TEAMS));
    tellServer("set newcomer " + std::string(CHARACTER_TOKENS) + " " +
               std::to_string(TOKENS_AT_START));
    letRecruitJoinGuild();
    leader = logIn(LEADER);
    recruit = logIn(RECRUIT);
  }

  void letRecruitJoinGuild() {
    constexpr int LOWEST_RANK = 4;
    tellServer("guild newcomer Skywardens " + std::to_string(LOWEST_RANK));
  }
  void kickRecruit() { tellServer("guild newcomer none"); }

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
  // Wins a battle against a boss, which isn't enough to defeat the boss.
  static void winBattle(Client& client, int difficulty, int zone = COURT) {
    attack(client, difficulty, zone);
    ASSERT_TRUE(client.playOut());
  }

  // The client never learns that its battle would have started.
  void loseConnectionDuringAttack(Client& client) {
    dropNextReply(*server, GameDALC::RAID_BATTLE);
    errorForAttack(client, HARD);  // returns nothing useful
    EXPECT_TRUE(client.closed);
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

  // Ends the running raid, and lets the server send the rewards.
  void endRaid() {
    advanceClock(DAY);
    letServerCheckRaids();
  }
  // Matches a letter with the reward for this many points.
  static auto forPoints(int points) { return HasSubstr(std::to_string(points) + " points"); }
  // Returns the texts of the letters with rewards for the raid in the Court.
  static std::vector<std::string> rewardLetters(Client& client) {
    std::vector<std::string> texts;
    for (const ServerObject& letter : client.lettersFrom("The Sunken Court"))
      texts.push_back(letter.getString(MESSAGE_TEXT));
    return texts;
  }

  // Returns the numbers of spirit stones in these letters.
  static std::vector<int> rewardedStones(Client& client) {
    std::vector<int> stones;
    for (const ServerObject& letter : client.lettersFrom("The Sunken Court"))
      stones.push_back(letter.getObjects(ITEM_LIST).at(0).getInteger(ITEM_QTY));
    return stones;
  }

  // Replaces the data file of the Court. Returns true if the leader then has a reward.
  bool isLeaderPaidWith(const std::string& data) {
    server->data.put("GuildZone1.xml", data);
    letServerCheckRaids();
    return !rewardLetters(*leader).empty();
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

  kickRecruit();
  EXPECT_EQ(errorForSummoning(*recruit), ErrorCode::NOT_IN_A_GUILD);
}

// Recruits can't summon a boss.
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
  EXPECT_EQ(stateOf(LEADER).at(CHARACTER_TOKENS), TOKENS_AT_START - HARD_COST);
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

  loseConnectionDuringAttack(*recruit);

  EXPECT_EQ(stateOf(RECRUIT).at(CHARACTER_TOKENS), TOKENS_AT_START);
  EXPECT_EQ(health(), FULL_HEALTH);
}

// Rewards

// Both fighters win a battle against a boss with only 40 health left. Each victory earns 100
// points.
TEST_F(RaidServer, EachFighterIsPaidOnceAfterTheirLastBattle) {
  summon(*leader);
  hurt("Petra", FULL_HEALTH - 40);
  attack(*leader, HARD);
  attack(*recruit, HARD);

  leader->playOut();
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(forPoints(HARD_DAMAGE)));
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();
  letServerCheckRaids();
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(forPoints(HARD_DAMAGE))) << "only once";
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(HARD_DAMAGE)));
}

TEST_F(RaidServer, LeaderboardAlsoListsFightersOfPreviousRaid) {
  summon(*leader);
  hurt(LEADER, FULL_HEALTH);  // defeats the boss
  advanceClock(4 * HOUR);     // the boss rests

  summon(*leader);
  hurt(LEADER, 300);

  EXPECT_THAT(pointsOnLeaderboard(), ElementsAre(FULL_HEALTH, 300)) << "one entry for each raid";
}

TEST_F(RaidServer, DefeatedBossRestsForFourHours) {
  summon(*leader);
  hurt(LEADER, FULL_HEALTH);
  EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);

  advanceClock(4 * HOUR);

  EXPECT_EQ(summon(*leader).getInteger(GUILD_ZONE_RAID_HEALTH), FULL_HEALTH);
}

TEST_F(RaidServer, DefeatOfBossUnlocksNextZone) {
  summon(*leader);
  EXPECT_EQ(errorForSummoning(*leader, CHOIR), ErrorCode::GUILD_RAID_INVALID_ID);

  hurt(LEADER, FULL_HEALTH);

  EXPECT_EQ(errorForSummoning(*leader, CHOIR), 0);
}

// The lowest reward needs no points, but the leader hasn't fought at all.
TEST_F(RaidServer, LowestRewardIsOnlyForFighters) {
  replaceInData("GuildZone1.xml", R"(min="10")", R"(min="0")");
  summon(*leader);
  hurt(RECRUIT, 5);

  endRaid();

  EXPECT_THAT(rewardLetters(*leader), IsEmpty());
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(5)));
}

// When the raid starts, the data file has no tiers. Then somebody uploads a file with tier 1.
TEST_F(RaidServer, RunningRaidContinuesWithFirstTierAddedLater) {
  summon(*leader);
  hurt(LEADER, 100);

  putTier("1");

  EXPECT_EQ(court(*leader).getInteger(GUILD_ZONE_RAID_TIER), 1);
  EXPECT_EQ(health(), FULL_HEALTH - 100);
  hurt(RECRUIT, FULL_HEALTH - 100);  // defeats the boss
  EXPECT_THAT(rewardLetters(*leader), ElementsAre(forPoints(100)));
}

// The data file lists the rewards by tier. Somebody corrects the tier while the raid is running.
TEST_F(RaidServer, FightersArePaidEvenIfTierWasMistyped) {
  putTier("11");
  summon(*leader);
  hurt(RECRUIT, 120);

  putTier("1");
  endRaid();

  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(120)));
}

TEST_F(RaidServer, RewardWaitsUntilDataAreRepaired) {
  const std::string good = Files::read(Files::project("localserver/data/GuildZone1.xml"));
  const std::string misspelt = replaced(good, "type=\"currency\"", "type=\"curency\"");
  summon(*leader);
  hurt(LEADER, 120);
  advanceClock(DAY);  // the raid ends

  EXPECT_FALSE(isLeaderPaidWith(misspelt));
  EXPECT_FALSE(isLeaderPaidWith("<x/>"));
  EXPECT_TRUE(isLeaderPaidWith(good));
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
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(HARD_DAMAGE)));
  EXPECT_THAT(rewardLetters(*leader), IsEmpty()) << "summoning alone earns no reward";
}

TEST_F(RaidServer, KickedPlayerIsPaidAtOnce) {
  summon(*leader);
  hurt(RECRUIT, 100);

  kickRecruit();

  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(HasSubstr("the reward for your 100 points")));
}

// 100 points earn 30 spirit stones, and 200 or more earn 50.
TEST_F(RaidServer, KickedPlayerGetsRestOfRewardAfterReturning) {
  summon(*leader);
  hurt(RECRUIT, 100);
  kickRecruit();
  EXPECT_THAT(rewardedStones(*recruit), ElementsAre(30));

  letRecruitJoinGuild();
  hurt(RECRUIT, FULL_HEALTH - 100);  // defeats the boss

  EXPECT_THAT(rewardedStones(*recruit), UnorderedElementsAre(30, 50 - 30));
  EXPECT_THAT(rewardLetters(*recruit), Contains(HasSubstr("the rest of the reward")));
}

TEST_F(RaidServer, KickedPlayerIsPaidAfterCurrentBattle) {
  summon(*leader);
  attack(*recruit, HARD);
  kickRecruit();
  EXPECT_THAT(rewardLetters(*recruit), IsEmpty()) << "still fighting";

  recruit->playOut();

  EXPECT_EQ(health(), FULL_HEALTH - HARD_DAMAGE);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(HARD_DAMAGE)));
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
  // After six turns, some enemies are hurt, but not all are defeated.
  for (int turn = 0; turn < 6; ++turn) recruit->move(BattleAction::AUTO_PLAY);

  recruit->leave();

  const int damage = FULL_HEALTH - health();
  EXPECT_GT(damage, 0);
  EXPECT_LT(damage, HARD_DAMAGE) << "only a victory does full damage";
  EXPECT_THAT(pointsOnLeaderboard(), Contains(damage));
}

TEST_F(RaidServer, FighterWhoDisconnectsIsPaidWhenBossIsDefeated) {
  summon(*leader);
  hurt(RECRUIT, 120);
  attack(*recruit, HARD);

  recruit->leave();
  hurt(LEADER, FULL_HEALTH);

  recruit = logIn(RECRUIT);
  EXPECT_THAT(rewardLetters(*recruit), ElementsAre(forPoints(120)));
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
  // Replaces the well by one that pays this every hour, and lets an hour pass.
  void letWellPay(const std::string& items) {
    server->data.put("GuildZone2.xml", R"(<x>
        <raid type="holdpoint" health="9" firstHealth="9"><points>
          <reward>)" + items + R"(</reward></points></raid></x>)");
    wellFor(*leader);  // creates the well
    advanceClock(HOUR);
  }
  // Returns the type of the only item that the leader has just received.
  int typeOfLoot() {
    const std::vector<ServerObject> items = leader->messages.at(0).getObjects(ITEM_LIST);
    EXPECT_THAT(items, SizeIs(1));
    return items.at(0).getInteger(ITEM_TYPE);
  }
  // Gives the well its full health of 1,000, as if Petra had won battles there.
  void healWell() { hurt("Petra", 1000, WELL); }
};

TEST_F(SpiritWells, GainHealthFromVictories) {
  const int before = wellHealth();

  winBattle(*leader, EASY, WELL);

  EXPECT_EQ(wellHealth(), before + 25);
}

TEST_F(SpiritWells, HaveMaximumHealth) {
  healWell();
  hurt("Petra", 50, WELL);

  EXPECT_EQ(wellHealth(), 1000);
}

// A well loses 25 health every hour. So it pays once with 1,000 health, then four times with at
// least 900, and four times with at least 800.
TEST_F(SpiritWells, PayLessPerHourAsTheirHealthDrops) {
  healWell();
  const int gold = goldOf(LEADER);

  advanceClock(7 * DAY);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(goldOf(LEADER), gold + 1000 + 4 * 500 + 4 * 250);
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

  kickRecruit();
  letRecruitJoinGuild();

  EXPECT_EQ(errorForLooting(*recruit), NO_LOOT);
}

// This well starts without health, and pays 7 gold an hour as long as its health is at most 5.
TEST_F(SpiritWells, PayRewardForLowHealthEvenIfEmpty) {
  server->data.put("GuildZone2.xml", R"(<x>
      <raid type="Spirit Holdpoint" health="9" firstHealth="0"><points>
        <reward max="5"><item type="currency" id="1" qty="7"/></reward></points></raid></x>)");
  ASSERT_EQ(wellHealth(), 0);
  const int gold = goldOf(LEADER);

  advanceClock(2 * HOUR);

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(goldOf(LEADER), gold + 2 * 7);
}

TEST_F(SpiritWells, KeepLootUntilItsItemsExist) {
  letWellPay("<item type='pet' id='999'/>");
  EXPECT_EQ(errorForLooting(*leader), ErrorCode::ERROR_IN_CLAIMING_ITEM);

  server->data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");

  EXPECT_EQ(errorForLooting(*leader), 0);
  EXPECT_EQ(typeOfLoot(), PET);
}

TEST_F(SpiritWells, OpenChestsInTheirLoot) {
  server->data.put("BundleBook.xml", R"(<x>
      <bundle id="3" type="grabbag"><items><item type="gem" id="5"/></items></bundle></x>)");
  letWellPay("<item type='grabbag' id='3'/>");

  EXPECT_EQ(errorForLooting(*leader), 0);

  EXPECT_EQ(typeOfLoot(), GEM);
}

// The machine's clock was years fast when the player last collected loot.
TEST_F(SpiritWells, PayAgainAfterFastClockWasCorrected) {
  tellServer("clock 2040-01-01 12:30:00");
  healWell();
  advanceClock(HOUR);
  EXPECT_EQ(errorForLooting(*leader), 0);

  tellServer("clock 2025-06-01 12:30:00");
  healWell();
  advanceClock(HOUR);

  EXPECT_EQ(errorForLooting(*leader), 0);
}

// The machine's clock was years fast while the boss was defeated. So its rest would end in 2040.
TEST_F(RaidServer, BossCanBeSummonedAfterFastClockWasCorrected) {
  tellServer("clock 2040-01-01 12:30:00");
  summon(*leader);
  hurt(LEADER, FULL_HEALTH);
  EXPECT_EQ(errorForSummoning(*leader), ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);

  tellServer("clock 2025-06-01 12:30:00");

  EXPECT_EQ(errorForSummoning(*leader), 0);
}

// Quests and residents

struct RaidQuests : RaidServer {
  // Quests that the leader has begun. The first one counts only victories in raids, and the second
  // one also those at spirit wells.
  static constexpr int RAIDS_ONLY = 16, RAIDS_AND_WELLS = 17;

  RaidQuests() {
    const Json quests = {newQuest(RAIDS_ONLY), newQuest(RAIDS_AND_WELLS)};
    tellServer("set veteran " + std::string(CHARACTER_JOBS_ACTIVE) + " " + quests.dump());
    summon(*leader);
  }
  static Json newQuest(int id) {
    return {{JOB_ID, id},
            {JOB_PROGRESS, 0},
            {JOB_ISLOOTED, false},
            {JOB_CREATE_DATE, "2024-01-01 08:00:00"}};
  }
  int progressOf(int quest) {
    return findEntry(stateOf(LEADER).at(CHARACTER_JOBS_ACTIVE), JOB_ID, quest)->at(JOB_PROGRESS);
  }
  void winAndLeave(int zone) {
    winBattle(*leader, EASY, zone);
    leader->leave();  // quests advance when the player leaves the battle
    leader = logIn(LEADER);
  }
};

TEST_F(RaidQuests, CountVictories) {
  winAndLeave(WELL);
  EXPECT_EQ(progressOf(RAIDS_ONLY), 0);
  EXPECT_EQ(progressOf(RAIDS_AND_WELLS), 1);

  winAndLeave(COURT);
  EXPECT_EQ(progressOf(RAIDS_ONLY), 1);
  EXPECT_EQ(progressOf(RAIDS_AND_WELLS), 2);
}

struct RaidResidents : RaidServer {
  // Summons a boss, and fights first. Returns true if residents then fight, too.
  bool joinNextRaid() {
    summon(*leader);
    hurt(LEADER, 10);
    letResidentsFight();
    return health() < FULL_HEALTH - 10;
  }
  // Wins two battles, which cost all tokens.
  void spendTokensOn(int zone) {
    winBattle(*leader, HARD, zone);
    winBattle(*leader, MEDIUM, zone);
  }
  // Only a defeated boss rests.
  bool isResting(int zone) {
    return errorForSummoning(*leader, zone) == ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN;
  }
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

TEST_F(RaidResidents, JoinRaidAfterFastClockWasCorrected) {
  tellServer("clock 2040-01-01 12:30:00");
  ASSERT_TRUE(joinNextRaid());

  tellServer("clock 2025-06-01 12:30:00");

  EXPECT_TRUE(joinNextRaid());
}

// A player doesn't have enough tokens to defeat a boss alone.
TEST_F(RaidResidents, HelpPlayerToDefeatEachBoss) {
  for (int boss : {COURT, CHOIR, LAST_RAID}) {
    tellServer("residents summon");  // a resident summons the next boss
    spendTokensOn(boss);

    letResidentsFight();

    EXPECT_TRUE(isResting(boss)) << boss;
    advanceClock(HOUR);  // restores everybody's tokens
  }
}

}  // namespace
