// Tests the server's rules for gauntlets and dungeons.

#include "dalcs/LeaderboardDALC.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "tests/events/EventServer.h"

using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

// Plays events against a local server through a client and checks the rules for gauntlets, arenas
// and dungeons. Entering an event brings an offer, EVENT_BATTLE turns it into a battle, and
// conceding, fleeing, reconnecting or playing out settles it, so the order of requests matters.
// The fixtures build on EventServer and bring the player to one of these stages. The tests then
// read standings, tickets, gold or error codes, often comparing them with the points named in the
// offer.
constexpr int MAX_TICKETS = 5;

// Keeps duplicates, so that a type that the server lists twice is noticed.
std::vector<int> typesOfCurrentEvents(Client& client) {
  std::vector<int> types;
  for (const ServerObject& event : client.ask(EventDALC::EVENT_ALL_STATS).getObjects(EVENT_OBJ))
    types.push_back(event.getInteger(EVENT_TYPE));
  return types;
}

TEST_F(EventServer, HasEventOfEveryTypeOnAnyDate) {
  // Each literal becomes a std::string, which the concatenation with "clock " needs. The first two
  // dates lie two seconds apart, on both sides of midnight, and the third is a leap day.
  for (const std::string date :
       {"2026-12-26 23:59:59", "2026-12-27 00:00:01", "2028-02-29 05:00:00"}) {
    tellServer("clock " + date);
    EXPECT_THAT(typesOfCurrentEvents(*client),
                UnorderedElementsAre(GAUNTLET, TITANS, ARENA, GUILD_ARENA, DUNGEON))
        << date;
  }
}

// Returns the points of everybody on the leaderboard, from top to bottom.
std::vector<int> pointsOnLeaderboard(Client& client, const EventRun& run) {
  const ServerObject board = client.ask(LeaderboardDALC::GET_LEADERBOARD,
                                        {{EVENT_TYPE, run.kind().type}, {EVENT_ID, run.id()}});
  std::vector<int> points;
  for (const ServerObject& row : board.getObjects(LEADERBOARD_LIST))
    points.push_back(row.getInteger(LEADERBOARD_VALUE));
  return points;
}

// Residents win points even if no player has entered the event.
TEST_F(EventServer, RanksResidentsFromTheStart) {
  for (int type : {GAUNTLET, TITANS, ARENA, GUILD_ARENA}) {
    const std::vector<int> points = pointsOnLeaderboard(*client, run(type));

    // An empty list or a single row would count as sorted, so the next check means something only
    // with two rows or more. It accepts ties, such as 90, 90, 40.
    EXPECT_GE(points.size(), 2) << type;
    EXPECT_TRUE(std::ranges::is_sorted(points, std::greater())) << type;
  }
}

// The residents in the veteran's guild have won points for it, but the veteran hasn't.
TEST_F(EventServer, MemberWithoutPointsDoesNotShareRankOfGuild) {
  const Json arena = {{EVENT_TYPE, GUILD_ARENA}, {EVENT_ID, run(GUILD_ARENA).id()}};

  const ServerObject ofGuild = client->ask(LeaderboardDALC::GET_LEADERBOARD, arena);
  const ServerObject ofPlayer = client->ask(EventDALC::EVENT_STATS, arena);

  // Shows that the guild does have a rank, so the missing rank of the player below isn't due to an
  // empty leaderboard.
  EXPECT_GT(ofGuild.getInteger(EVENT_RANK), 0);
  EXPECT_EQ(ofPlayer.getInteger(EVENT_RANK), EventBoard::UNRANKED);
  EXPECT_EQ(ofPlayer.getInteger(EVENT_GUILD_POINTS), 0);
}

// The veteran has met an opponent in the gauntlet, and has points to lose.
struct GauntletFight : EventServer {
  static constexpr int POINTS_BEFORE = 100;

  // The points are set first, so the server makes its offer to a player who already has them.
  GauntletFight() {
    setStanding(GAUNTLET, EVENT_POINTS, POINTS_BEFORE);
    offer = ask(EventDALC::EVENT_ENTER, GAUNTLET);
  }
  void startBattle() { ask(EventDALC::EVENT_BATTLE, GAUNTLET); }
  // Checks every place where a defeat leaves a trace. If the offer puts 10 points at stake, the
  // veteran must end with 90 points, 4 tickets, one loss and one entry in the history. A defeat
  // that is counted twice would give 80 points and two losses.
  void expectOneDefeat() {
    EXPECT_EQ(owned(CHARACTER_TICKETS), MAX_TICKETS - 1);
    EXPECT_EQ(standing(GAUNTLET, EVENT_LOSSES), 1);
    EXPECT_EQ(standing(GAUNTLET, EVENT_POINTS),
              POINTS_BEFORE - offer.getInteger(PVP_PLAYER_LOSE_POINTS));
    EXPECT_THAT(run(GAUNTLET).standingOf(me()).at(EVENT_HISTORY), SizeIs(1));
  }

  ServerObject offer;
};

TEST_F(GauntletFight, KeepsOpponentAfterReconnect) {
  reconnect();
  // The offer still holds the answer from before the reconnect, so equal ids show that the server
  // remembered the opponent.
  EXPECT_EQ(ask(EventDALC::EVENT_ENTER, GAUNTLET).getInteger(PVP_PLAYER_ID),
            offer.getInteger(PVP_PLAYER_ID));
}

// No battle starts here. Turning down the opponent costs as much as losing to them.
TEST_F(GauntletFight, FleeingCountsAsOneDefeat) {
  ask(EventDALC::EVENT_FLEE, GAUNTLET);
  ask(EventDALC::EVENT_FLEE, GAUNTLET);  // has no effect
  expectOneDefeat();
}

TEST_F(GauntletFight, ConcedingCountsAsOneDefeat) {
  startBattle();
  client->move(BattleAction::CONCEDE);
  ask(EventDALC::EVENT_FLEE, GAUNTLET);  // has no effect
  expectOneDefeat();
}

// The client never ends this battle. The server has to settle it by the time the new connection
// stands, because the checks follow at once.
TEST_F(GauntletFight, LostConnectionCountsAsDefeat) {
  startBattle();
  reconnect();
  expectOneDefeat();
}

TEST_F(GauntletFight, LostBattleCountsAsDefeat) {
  const std::vector<int> weakPets = {2, 4, 6, 8};
  saveTeam(GAUNTLET, PetTeam::TYPE_PVP, weakPets);
  startBattle();
  // playOut() returns true for a victory. After one, the checks for a defeat would make no sense,
  // so the test stops here.
  ASSERT_FALSE(client->playOut());
  expectOneDefeat();
}

TEST_F(GauntletFight, CannotStartTwice) {
  startBattle();
  EXPECT_NE(errorFor(EventDALC::EVENT_BATTLE, GAUNTLET), 0);
}

// While battles are disabled, fleeing is the only way out of the window.
TEST_F(GauntletFight, FleeingIsFreeWhileBattlesAreDisabled) {
  // The constructor has already got an offer, so the player faces an opponent when the battle is
  // refused.
  server->battlesEnabled = false;
  EXPECT_EQ(errorFor(EventDALC::EVENT_BATTLE, GAUNTLET), ErrorCode::BATTLES_DISABLED);

  ask(EventDALC::EVENT_FLEE, GAUNTLET);

  EXPECT_EQ(owned(CHARACTER_TICKETS), MAX_TICKETS);
  EXPECT_EQ(standing(GAUNTLET, EVENT_POINTS), POINTS_BEFORE);
}

TEST_F(EventServer, GauntletNeedsTicket) {
  // Each pass has to flee, which settles the encounter at the cost of a ticket. Passes 0 to 4 use
  // up all five, so the sixth entry is refused.
  for (int ticket = 0; ticket < MAX_TICKETS; ++ticket) {
    ask(EventDALC::EVENT_ENTER, GAUNTLET);
    ask(EventDALC::EVENT_FLEE, GAUNTLET);
  }
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), ErrorCode::NOT_ENOUGH_TICKETS);
}

// Meets an opponent, the rival, in one of the two gauntlets.
struct BothGauntlets : EventServer, testing::WithParamInterface<int> {
  BothGauntlets() {
    offer = ask(EventDALC::EVENT_ENTER, type);
    rival = server->accounts.withId(offer.getInteger(PVP_PLAYER_ID));
  }

  int ownPoints() { return standing(type, EVENT_POINTS); }
  // Reads the standing anew on each call, so results from before and after a battle can be
  // compared.
  int rivalsPoints() { return run(type).standingOf(*rival).at(EVENT_POINTS); }
  void winBattle() {
    ask(EventDALC::EVENT_BATTLE, type);
    // ASSERT_TRUE leaves only this helper, not the test that calls it.
    ASSERT_TRUE(client->playOut());
  }

  // Members are initialized before the body of the constructor runs, so the constructor can
  // already enter the event of this type.
  const int type = GetParam();
  ServerObject offer;  // says how many points are at stake
  const Player* rival;
};

INSTANTIATE_TEST_SUITE_P(PlainAndTitans, BothGauntlets,
                         testing::Values(EventServer::GAUNTLET, EventServer::TITANS));

TEST_P(BothGauntlets, VictoryBringsOfferedPoints) {
  const int before = ownPoints();

  winBattle();

  EXPECT_EQ(ownPoints(), before + offer.getInteger(PVP_PLAYER_WIN_POINTS));
  EXPECT_EQ(standing(type, EVENT_STREAK), 1);
}

TEST_P(BothGauntlets, VictoryCostsRivalOfferedPoints) {
  const int before = rivalsPoints();

  winBattle();

  // The rival's loss is a field of its own in the offer, and needn't equal what the winner gains.
  EXPECT_EQ(rivalsPoints(), before - offer.getInteger(PVP_ENEMY_LOSE_POINTS));
}

// The server counts victories when the player leaves the battle.
struct GauntletVictory : EventServer {
  void winAndLeave() {
    ask(EventDALC::EVENT_ENTER, GAUNTLET);
    ask(EventDALC::EVENT_BATTLE, GAUNTLET);
    ASSERT_TRUE(client->playOut());
    // Without this, the quests and achievements would still show their old progress.
    reconnect();
  }

  void startQuests(const std::vector<int>& ids) {
    Json quests = Json::array();
    for (int id : ids) quests.push_back({{JOB_ID, id}, {JOB_PROGRESS, 0}});
    // Replaces all active quests, so each one in the list starts from a known progress of 0.
    server->change([&] { me().state()[CHARACTER_JOBS_ACTIVE] = quests; });
  }
  int questProgress(int id) {
    // The quest must be in the active list, because the pointer from findEntry() is used without a
    // check. startQuests() puts it there.
    return findEntry(me().state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, id)->at(JOB_PROGRESS);
  }
};

TEST_F(GauntletVictory, CountsForDailyQuests) {
  constexpr int fightInEvent = 107, beatPlayers = 108;
  startQuests({fightInEvent, beatPlayers});

  winAndLeave();

  EXPECT_EQ(questProgress(fightInEvent), 1);
  EXPECT_EQ(questProgress(beatPlayers), 1);
}

// Accounts from older databases don't have all achievements.
TEST_F(GauntletVictory, CountsForAchievementThatAccountDidNotHave) {
  constexpr int beatPlayers = 8;  // id of the achievement
  server->change([&] { me().state()[CHARACTER_ACHIEVEMENTS] = Json::array(); });
  reconnect();

  winAndLeave();

  const Json& achievements = me().state().at(CHARACTER_ACHIEVEMENTS);
  // The victory has to add the entry itself, since the list was emptied. The pointer is null if it
  // didn't.
  const Json* achievement = findEntry(achievements, ACHIEVEMENT_ID, beatPlayers);
  ASSERT_TRUE(achievement);
  EXPECT_EQ(achievement->at(ACHIEVEMENT_PROGRESS), 1);
}

// The newcomer has three pets.
TEST_F(EventServer, GauntletNeedsFullTeam) {
  playAs("newcomer");
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GAUNTLET), ErrorCode::TEAM_ISNT_FULL);
  // A refused entry must not cost a ticket.
  EXPECT_EQ(owned(CHARACTER_TICKETS), MAX_TICKETS);
}

void giveUnknownPets(Player& player) {
  constexpr int unknown = 999;
  // Changes only the ids, so each resident keeps the same number of pets.
  for (Json& pet : player.state().at(CHARACTER_PETS)) pet[PET_ID] = unknown;
}

TEST_F(EventServer, GauntletSkipsOpponentsWithUnknownPets) {
  const std::vector<Player*> everybody = residents(*server);
  // With a single playable resident left, the expected opponent is certain, however the server
  // chooses.
  const Player* playable = everybody.back();
  server->change([&] {
    for (Player* resident : everybody)
      if (resident != playable) giveUnknownPets(*resident);
  });

  const ServerObject offer = ask(EventDALC::EVENT_ENTER, GAUNTLET);

  EXPECT_EQ(offer.getInteger(PVP_PLAYER_ID), playable->id);
}

// The dungeon of Saturdays, the current day, allows three attempts.
struct DungeonServer : EventServer {
  // Uses up one attempt. Conceding is enough, because attempts count whatever the result.
  void fight() {
    ask(EventDALC::EVENT_ENTER, DUNGEON);
    ask(EventDALC::EVENT_BATTLE, DUNGEON);
    client->move(BattleAction::CONCEDE);
  }
  // Lets the dungeon cost 50 gold.
  void demandFee() {
    // Replaces the whole schedule, so this dungeon is the only event left in it.
    server->data.put("EventInfoBook.xml", R"(<x><events><type id="dailydungeon">
        <event id="7" eventID="7" dayOfWeek="saturday">
          <entry type="currency" id="1" qty="50"/>
        </event></type></events></x>)");
  }
  // Sends "clock +604800", which is seven days in seconds. A whole week keeps the weekday, so the
  // same dungeon is open.
  void skipWeek() { tellServer("clock +" + std::to_string(7 * 24 * 3600)); }
};

TEST_F(DungeonServer, AllowsThreeBattlesADay) {
  for (int battle = 0; battle < 3; ++battle) fight();
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, DUNGEON), ErrorCode::EVENT_ERROR);
}

TEST_F(DungeonServer, AllowsNewAttemptsAWeekLater) {
  fight();
  skipWeek();
  // Nobody has entered again since the skip, so the old attempt must not show up in the new run.
  EXPECT_EQ(standing(DUNGEON, EVENT_POINTS), 0) << "the points are the number of attempts";
}

TEST_F(DungeonServer, BattleNeedsNewEntry) {
  EXPECT_NE(errorFor(EventDALC::EVENT_BATTLE, DUNGEON), 0);
  fight();
  // Two of the three attempts are left, but the entry was used up by the fight.
  EXPECT_NE(errorFor(EventDALC::EVENT_BATTLE, DUNGEON), 0);
}

TEST_F(DungeonServer, ChargesFeeOncePerDay) {
  constexpr int fee = 50;
  demandFee();
  // Read before the first fight. Starting with 1000 gold, two fights on one day leave 950, and
  // another one a week later leaves 900.
  const int gold = owned(CHARACTER_GOLD);

  fight();
  fight();
  EXPECT_EQ(owned(CHARACTER_GOLD), gold - fee);

  skipWeek();  // to the next Saturday, when this dungeon is open again
  fight();
  EXPECT_EQ(owned(CHARACTER_GOLD), gold - 2 * fee);
}

TEST_F(DungeonServer, HarderChallengeNeedsStars) {
  const Json harder = {{DAILY_DUNGEON_CHALLENGE_ID, 2}};
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, DUNGEON, harder), 0);

  playAs("newcomer");
  // The exact code matters, since the newcomer's team of three pets could be a reason for refusal
  // too.
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, DUNGEON, harder),
            ErrorCode::DAILYDUNGEON_NOT_ENOUGH_STARS);
}

}  // namespace
