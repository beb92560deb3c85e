// Tests the server's rules for the arenas.

#include "dalcs/PetDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Duels.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "tests/events/EventServer.h"

using testing::Contains, testing::HasSubstr, testing::Not, testing::SizeIs;

namespace {

const std::vector<int> STRONG = {36, 37, 38, 39}, WEAK = {2, 4, 6, 8};  // teams of the veteran

struct ArenaServer : EventServer {
  // Enters with this team, and returns the ids of the opponents that the server offers.
  std::vector<int> enter(int type, const std::vector<int>& team) {
    ask(EventDALC::EVENT_ENTER, type);
    saveTeam(type, kindOf(type).teams[0], team);
    return opponentsIn(ask(EventDALC::EVENT_ENTER, type));
  }
  // Asks for other opponents, and returns their ids.
  std::vector<int> repick() { return opponentsIn(ask(EventDALC::EVENT_REPICK, ARENA)); }
  static std::vector<int> opponentsIn(const ServerObject& reply) {
    std::vector<int> ids;
    for (const ServerObject& opponent : reply.getObjects(EVENT_OPPONENTS))
      ids.push_back(opponent.getInteger(CHARACTER_ID));
    return ids;
  }
  // `opponent` is an index in the offer.
  void startBattle(int type, int opponent = 0) {
    ask(EventDALC::EVENT_BATTLE, type, {{EVENT_OPPONENTS, opponent}});
  }
  int errorForBattle(int type, int opponent = 0) {
    return errorFor(EventDALC::EVENT_BATTLE, type, {{EVENT_OPPONENTS, opponent}});
  }
  // Wins against the first opponent that the server offers. Returns the points for it.
  int winWith(const std::vector<int>& team, int type) {
    const int before = standing(type, EVENT_POINTS);
    enter(type, team);
    startBattle(type);
    EXPECT_TRUE(client->playOut());
    return standing(type, EVENT_POINTS) - before;
  }
  int errorForTeam(const std::vector<int>& uids) {
    return errorFor(EventDALC::EVENT_SAVE_TEAM, ARENA,
                    {{TEAM_ID, PetTeam::TYPE_ARENA}, {TEAM_PET_UIDS, uids}});
  }
  // Changes the team in a way that doesn't check whether its pets have to rest.
  void replaceTeam(const std::vector<int>& uids) {
    client->ask(PetDALC::SAVE_TEAM, {{TEAM_ID, PetTeam::TYPE_ARENA}, {TEAM_PET_UIDS, uids}});
  }
  void givePetsOfVeteranTo(const std::string& name) {
    for (std::string_view key : {CHARACTER_PETS, CHARACTER_EQUIPMENT, PET_COLLECTION})
      tellServer("copy veteran " + name + " " + std::string(key));
  }
  void setDiamonds(int count) {
    server->change([&] { me().state()[CHARACTER_CREDITS] = count; });
  }
  // Pays to end the rest of a pet.
  int errorForRecharge(int uid) {
    return errorFor(
        EventDALC::EVENT_CUSTOM_ACTION, ARENA,
        {{EVENT_CUSTOM_ACTION, EventCustomAction::CUSTOM_REMOVE_COOLDOWN}, {PET_UID, uid}});
  }
};

// The player has won the previous fight, and can choose one of three opponents.
struct ArenaDefeat : ArenaServer {
  ArenaDefeat() {
    setStanding(ARENA, EVENT_POINTS, 500);
    setStanding(ARENA, EVENT_STREAK, 1);
    opponents = enter(ARENA, WEAK);
  }
  void makeInvincible(int opponent) {
    server->change([&] {
      for (Json& pet : server->accounts.withId(opponent)->state().at(CHARACTER_PETS))
        pet[PET_LEVEL] = 30;
    });
  }
  void expectDefeat() {
    EXPECT_EQ(standing(ARENA, EVENT_LOSSES), 1);
    EXPECT_EQ(standing(ARENA, EVENT_STREAK), 0);
    EXPECT_EQ(standing(ARENA, EVENT_POINTS), 500) << "a defeat costs no points";
    EXPECT_EQ(errorForTeam(WEAK), ErrorCode::SERVICE_COOLDOWN) << "the team has to rest";
  }

  std::vector<int> opponents;  // their ids
};

TEST_F(ArenaDefeat, FollowsConceding) {
  startBattle(ARENA);
  client->move(BattleAction::CONCEDE);
  expectDefeat();
}

TEST_F(ArenaDefeat, FollowsLostConnection) {
  startBattle(ARENA);
  reconnect();
  expectDefeat();
}

TEST_F(ArenaDefeat, FollowsLostBattle) {
  constexpr int chosen = 2;
  makeInvincible(opponents[chosen]);

  startBattle(ARENA, chosen);
  ASSERT_FALSE(client->playOut());

  expectDefeat();
}

// Each test plays all types of events, which have different costs.
struct CanceledFight : ArenaServer, testing::WithParamInterface<int> {
  CanceledFight() {
    setStanding(type, EVENT_POINTS, 1);
    const bool needsTeam = kindOf(type).onTeamSaved != nullptr;
    if (needsTeam)
      enter(type, STRONG);
    else
      ask(EventDALC::EVENT_ENTER, type);
    before = holdings();
  }
  // Returns what the player could lose: the standing and the tickets.
  std::string holdings() {
    const ServerObject stats = ask(EventDALC::EVENT_STATS, type, {{EVENT_ID, run(type).id()}});
    return stats.dump() + " " + std::to_string(owned(CHARACTER_TICKETS)) + " " +
           std::to_string(owned(CHARACTER_BOSS_TICKETS));
  }
  void expectNothingLost() {
    EXPECT_EQ(holdings(), before);
    EXPECT_EQ(errorForBattle(type), 0) << "the same fight can start again";
  }

  const int type = GetParam();
  std::string before;
};

INSTANTIATE_TEST_SUITE_P(EveryType, CanceledFight,
                         testing::Values(EventServer::GAUNTLET, EventServer::TITANS,
                                         EventServer::ARENA, EventServer::GUILD_ARENA,
                                         EventServer::DUNGEON));

TEST_P(CanceledFight, CostsNothingIfConnectionDropsAtStart) {
  dropNextReply(*server, EventDALC::EVENT_BATTLE);
  errorForBattle(type);
  connect();
  expectNothingLost();
}

TEST_P(CanceledFight, CostsNothingIfStaffEndsIt) {
  startBattle(type);
  server->change([&] { callOffBattles(*server); });
  expectNothingLost();
}

TEST_F(ArenaServer, FeeIsPaidOnce) {
  constexpr int fee = 1000;
  const int gold = owned(CHARACTER_GOLD);

  ask(EventDALC::EVENT_ENTER, GUILD_ARENA);
  ask(EventDALC::EVENT_FLEE, GUILD_ARENA);
  ask(EventDALC::EVENT_ENTER, GUILD_ARENA);

  EXPECT_EQ(owned(CHARACTER_GOLD), gold - fee);
}

TEST_F(ArenaServer, GuildArenaOffersNoGuildmates) {
  for (int opponent : enter(GUILD_ARENA, STRONG))
    EXPECT_NE(guildIdOf(*server->accounts.withId(opponent)), guildIdOf(me()));
}

struct ArenaPoints : ArenaServer {
  ArenaPoints() { enter(ARENA, STRONG); }

  int powerOfBothTeams() {
    constexpr int teamSize = 4;
    const int own = lineupOf(*server, me(), PetTeam::TYPE_ARENA, teamSize).power;
    const ServerObject offer = ask(EventDALC::EVENT_ENTER, ARENA);
    return own + offer.getObjects(EVENT_OPPONENTS).at(0).getInteger(PET_POWER_LEVEL);
  }
  void winBattle() {
    startBattle(ARENA);
    ASSERT_TRUE(client->playOut());
  }
};

TEST_F(ArenaPoints, EqualPowerOfBothTeams) {
  const int power = powerOfBothTeams();

  winBattle();

  EXPECT_EQ(standing(ARENA, EVENT_POINTS), power);
}

TEST_F(ArenaPoints, IncreaseByTenPercentForSecondVictoryInRow) {
  const int power = powerOfBothTeams();
  setStanding(ARENA, EVENT_STREAK, 1);

  winBattle();

  EXPECT_EQ(standing(ARENA, EVENT_POINTS), std::lround(power * 1.1));
}

TEST_F(ArenaServer, VictoryInGuildArenaCountsForGuild) {
  const auto guildPoints = [&] { return EventBoard(run(GUILD_ARENA)).pointsOf(guildIdOf(me())); };
  const int before = guildPoints();

  const int points = winWith(STRONG, GUILD_ARENA);

  EXPECT_EQ(guildPoints(), before + points);
}

TEST_F(ArenaServer, OpponentsStaySameWhenPlayerReturns) {
  const std::vector<int> opponents = enter(ARENA, WEAK);

  reconnect();
  EXPECT_EQ(opponentsIn(ask(EventDALC::EVENT_ENTER, ARENA)), opponents);

  ask(EventDALC::EVENT_FLEE, ARENA);
  EXPECT_EQ(enter(ARENA, WEAK), opponents);
}

TEST_F(ArenaServer, BattleNeedsOfferedOpponent) {
  enter(ARENA, WEAK);
  for (int index : {-1, 3}) EXPECT_EQ(errorForBattle(ARENA, index), ErrorCode::NO_OPPONENT_FOUND);

  ask(EventDALC::EVENT_FLEE, ARENA);
  EXPECT_EQ(errorForBattle(ARENA), ErrorCode::NO_OPPONENT_FOUND);
}

TEST_F(ArenaServer, RepickOffersOtherOpponents) {
  const std::vector<int> before = enter(ARENA, WEAK);

  const std::vector<int> after = repick();

  EXPECT_FALSE(after.empty());
  for (int opponent : after) EXPECT_THAT(before, Not(Contains(opponent)));
}

TEST_F(ArenaServer, RepickGetsMoreExpensiveEachTime) {
  enter(ARENA, WEAK);
  setDiamonds(100);

  repick();
  EXPECT_EQ(owned(CHARACTER_CREDITS), 100) << "the first time is free";
  repick();
  EXPECT_EQ(owned(CHARACTER_CREDITS), 100 - 5);
  repick();
  EXPECT_EQ(owned(CHARACTER_CREDITS), 100 - 5 - 10);
}

TEST_F(ArenaServer, RepickedOpponentsStaySameWhenPlayerReturns) {
  enter(ARENA, WEAK);
  const std::vector<int> repicked = repick();

  ask(EventDALC::EVENT_FLEE, ARENA);

  EXPECT_EQ(enter(ARENA, WEAK), repicked);
}

TEST_F(ArenaServer, RepickNeedsDiamonds) {
  enter(ARENA, WEAK);
  setDiamonds(4);

  repick();  // the first one is free, and the second costs 5 diamonds
  EXPECT_EQ(errorFor(EventDALC::EVENT_REPICK, ARENA), ErrorCode::INSUFFICIENT_FUNDS);
}

// The strong team has to rest after a fight.
struct RestingTeam : ArenaServer {
  RestingTeam() {
    enter(ARENA, STRONG);
    startBattle(ARENA);
    client->move(BattleAction::CONCEDE);
  }
};

TEST_F(RestingTeam, CanBeRechargedForDiamonds) {
  constexpr int price = 5;  // for each pet
  const int diamonds = owned(CHARACTER_CREDITS);

  for (int uid : STRONG) EXPECT_EQ(errorForRecharge(uid), 0);

  EXPECT_EQ(owned(CHARACTER_CREDITS), diamonds - price * std::ssize(STRONG));
  EXPECT_EQ(errorForTeam(STRONG), 0) << "the team can fight again";
}

TEST_F(RestingTeam, PaysOnlyOnceForEachPet) {
  EXPECT_EQ(errorForRecharge(STRONG[0]), 0);
  EXPECT_EQ(errorForRecharge(STRONG[0]), ErrorCode::NO_COOLDOWN);
}

TEST_F(RestingTeam, StaysAtRestWithoutDiamonds) {
  setDiamonds(4);  // recharging a pet costs 5
  EXPECT_EQ(errorForRecharge(STRONG[0]), ErrorCode::INSUFFICIENT_FUNDS);
  EXPECT_EQ(errorForTeam(STRONG), ErrorCode::SERVICE_COOLDOWN);
}

TEST_F(RestingTeam, CannotReplaceTeamAfterOffer) {
  enter(ARENA, WEAK);

  replaceTeam(STRONG);

  EXPECT_EQ(errorForBattle(ARENA), ErrorCode::SERVICE_COOLDOWN);
}

// Players must not get weak opponents for a weak team, and then fight with a strong one.
TEST_F(ArenaServer, ChangeOfTeamRequiresNewOffer) {
  enter(ARENA, WEAK);
  replaceTeam(STRONG);
  EXPECT_EQ(errorForBattle(ARENA), ErrorCode::NO_OPPONENT_FOUND);

  enter(ARENA, STRONG);
  EXPECT_EQ(errorForBattle(ARENA), 0);
}

// The newcomer has three pets.
TEST_F(ArenaServer, NeedsFullTeam) {
  playAs("newcomer");
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, ARENA), ErrorCode::TEAM_ISNT_FULL);
}

TEST_F(ArenaServer, ResidentsWithSmallTeamsCanBeOpponents) {
  replaceInData("VariableBook.xml", "<petTeamSize>4", "<petTeamSize>5");
  EXPECT_THAT(enter(ARENA, {36, 37, 38, 39, 2}), SizeIs(3));
  EXPECT_EQ(errorForBattle(ARENA), 0);
}

TEST_F(ArenaServer, OffersPlayersOfSameStrength) {
  const int veteran = me().id;
  enter(ARENA, STRONG);  // from now on, others can meet the veteran

  givePetsOfVeteranTo("newcomer");
  playAs("newcomer");

  EXPECT_THAT(enter(ARENA, STRONG), Contains(veteran));
}

constexpr int SKYWARDENS = 1, MOSSY_PAWS = 2;  // guilds; the veteran is in the first

TEST_F(ArenaServer, GuildArenaIsClosedToFormerMembers) {
  enter(GUILD_ARENA, STRONG);

  tellServer("guild veteran none");

  EXPECT_EQ(errorForBattle(GUILD_ARENA), ErrorCode::NOT_IN_A_GUILD);
  EXPECT_EQ(errorFor(EventDALC::EVENT_ENTER, GUILD_ARENA), ErrorCode::NOT_IN_A_GUILD);
}

struct GuildArenaPoints : ArenaServer {
  // Returns the points that the player has won for this guild.
  int wonFor(int guild) { return sharesOf(run(GUILD_ARENA).standingOf(me()))[guild]; }

  // Gives a player points, which count for their current guild.
  void score(const std::string& name, int points) {
    playAs(name);
    setStanding(GUILD_ARENA, EVENT_POINTS, points);
  }
  // Returns the text of the letter about the end of the event.
  std::string resultFor(const std::string& name) {
    playAs(name);
    return mail().at(0).getString(MESSAGE_TEXT);
  }
};

TEST_F(GuildArenaPoints, StayWithGuildTheyWereWonFor) {
  const int first = winWith(STRONG, GUILD_ARENA);

  tellServer("guild veteran MossyPaws");
  const int second = winWith(WEAK, GUILD_ARENA);  // the strong team has to rest

  EXPECT_EQ(wonFor(SKYWARDENS), first);
  EXPECT_EQ(wonFor(MOSSY_PAWS), second);
}

// The veteran's guild, the Skywardens, wins.
TEST_F(GuildArenaPoints, BringNoRewardToPlayerWhoScoredForAnotherGuild) {
  score("veteran", 9'000'000);
  tellServer("guild staff MossyPaws");
  score("staff", 1000);

  tellServer("guild staff Skywardens");

  skipEightDays();
  letServerPay();

  EXPECT_THAT(resultFor("veteran"), HasSubstr("your guild finished #1."));
  EXPECT_THAT(resultFor("staff"), Not(HasSubstr("your guild finished")));
}

}  // namespace
