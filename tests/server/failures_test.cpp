// Tests failures that a database rollback alone can't undo.

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Progress.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::IsEmpty, testing::SizeIs;

namespace {

// The moment at which the server should fail next. Empty as soon as it has failed.
std::string nextFailure;

// Throws if this moment is the planned one. An empty nextFailure matches no moment, because the
// callers pass non-empty texts.
void failIfPlanned(const char* moment) {
  if (nextFailure != moment) return;
  // Must come before the throw. Otherwise the same moment would fail again, and a repeated log-in
  // could not succeed.
  nextFailure.clear();
  throw Refusal{ErrorCode::BAD_CLIENT_DATA};
}

// These hooks run while a player logs in or out.
const Hooks hooks{{.record = [](Server&, Player&, Json&) { failIfPlanned("record is sent"); },
                   .entered = [](Server&, Player&) { failIfPlanned("player is logged in"); },
                   .left = [](Server&, Player&) { failIfPlanned("player is logged out"); }}};

// A battle between the veteran and the staff. At its end, each player has as much gold as they
// receive.
struct Duel : WithServer {
  // A defeat pays 1 instead of 0, so that isPaid() can tell a paid loser from an unpaid one.
  static constexpr int FOR_VICTORY = 10, FOR_DEFEAT = 1;

  Duel() {
    server->change([&] {
      veteran.state()[CHARACTER_GOLD] = 0;
      staff.state()[CHARACTER_GOLD] = 0;
    });
  }
  // nextFailure outlives the test, so a failure that didn't happen would otherwise strike a later
  // one.
  ~Duel() override { nextFailure.clear(); }

  static void letServerFailOnceWhen(const std::string& moment) { nextFailure = moment; }
  // Also true if nothing was planned, so it needs a call of letServerFailOnceWhen() first.
  static bool serverHasFailed() { return nextFailure.empty(); }

  // Both players must be logged in, because sideOf() dereferences their sessions.
  void start() {
    const auto sideOf = [&](Player& player) {
      return BattleSide::playedBy(*player.session,
                                  {fightersOf(*server, player, PetTeam::TYPE_ATTACK)});
    };
    const auto onEnd = [](const BattleEnd& end) {
      // The gold is set before the planned failure, so a failure leaves a payment that must be
      // undone: a winner's 10 is already in state() when "winner is paid" throws.
      end.player.state()[CHARACTER_GOLD] = end.won ? FOR_VICTORY : FOR_DEFEAT;
      reportDeed(end.player, {.kind = Deed::DEFEAT_PETS});
      failIfPlanned(end.won ? "winner is paid" : "loser is paid");
      return Json();
    };
    server->change([&] {
      startBattle(*server, {.type = BattleType::TYPE_PVP_LIVE,
                            .keys = {},
                            .sides = {sideOf(veteran), sideOf(staff)},
                            .onEnd = onEnd,
                            .turnSeconds = 1});
      // Fails after startBattle() has returned, when the battle already exists.
      failIfPlanned("battle starts");
    });
    veteransGame->catchUp();
    staffsGame->catchUp();
  }
  // Sends a move that the server can't read.
  void sendInvalidMove() {
    // Needs a running battle, since the room is taken from the veteran's session.
    const GameRoom& battle = *veteran.session->room;
    const Room room = *veteransGame->connection->room(battle.zone, battle.id);
    const ServerObject move = ServerObject().setString(ACTION_TYPE, "not a number");
    veteransGame->connection->sendToRoom(room, "BattlePlugin", move);
  }
  static int savedGoldOf(const Player& player) { return player.saved().at(CHARACTER_GOLD); }

  Player &veteran = account("veteran"), &staff = account("staff");
  Ref<Client> veteransGame = logIn("veteran"), staffsGame = logIn("staff");
};

TEST_F(Duel, LogInDuringBattleIncludesItsRewards) {
  start();

  // This ends the session on the first machine, so the veteran loses the battle.
  const auto secondMachine = make<Client>(*server);
  const ServerObject record = secondMachine->logIn("veteran@local.test");

  // The gold was 0 before the battle, so 1 shows that the defeat was paid before the record was
  // put together.
  EXPECT_EQ(record.getInteger(CHARACTER_GOLD), FOR_DEFEAT);
  EXPECT_THAT(secondMachine->messages, SizeIs(1)) << "no reward may arrive after the record";
}

TEST_F(Duel, LogInDuringBattleGivesOpponentTheVictory) {
  start();

  const auto secondMachine = logIn("veteran");

  staffsGame->catchUp();
  EXPECT_TRUE(staffsGame->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::COMPLETE));
  EXPECT_EQ(savedGoldOf(staff), FOR_VICTORY);
}

TEST_F(Duel, FailedLogInCanBeRepeated) {
  // Without a battle or an old session, the log-in below has nothing else to end.
  veteransGame->leave();
  const auto client = make<Client>(*server);
  letServerFailOnceWhen("player is logged in");

  EXPECT_NE(errorOf(client->logIn("veteran@local.test")), 0);
  EXPECT_EQ(veteran.session, nullptr) << "the failed log-in must be undone";

  EXPECT_EQ(errorOf(client->logIn("veteran@local.test")), 0);
}

TEST_F(Duel, InvalidMoveDoesNotCostOpponentTheVictory) {
  start();

  // The battle must go on after this move, so that the concession can still end it and pay the
  // staff 10.
  sendInvalidMove();
  veteransGame->move(BattleAction::CONCEDE);

  EXPECT_EQ(savedGoldOf(staff), FOR_VICTORY);
}

// What happens during a battle, and when the server fails because of it.
struct Failure {
  // The event must match a branch of cause(), and the moment a text passed to failIfPlanned().
  // "nothing" matches no branch, because start() alone triggers that failure.
  std::string event, moment;
};
struct BrokenDuel : Duel, testing::WithParamInterface<Failure> {
  void cause(const std::string& event) {
    if (event == "concession") veteransGame->move(BattleAction::CONCEDE);
    if (event == "lost connection") veteransGame->leave();
    // The failure happens while this request is handled, so the second machine must receive an
    // error.
    if (event == "log-in") EXPECT_FALSE(canLogIn(veteran));
    if (event == "clock") playWithoutPlayers();
  }
  // Waits until the server fails. It makes the moves for players who do nothing.
  static void playWithoutPlayers() {
    // Keeps the test from hanging if the failure doesn't come. A turn lasts one second, as does
    // each step.
    constexpr int MAX_SECONDS = 500;
    for (int second = 0; second < MAX_SECONDS && !serverHasFailed(); ++second) Loop::step(1000);
  }
  bool canLogIn(Player& player) { return errorOf(make<Client>(*server)->logIn(player)) == 0; }
  static bool isPaid(const Player& player) { return savedGoldOf(player) > 0; }
};

TEST_P(BrokenDuel, PaysNobodyAndDisconnectsBothPlayers) {
  // Planned before start(), because "battle starts" already fails in there.
  letServerFailOnceWhen(GetParam().moment);

  start();
  cause(GetParam().event);

  ASSERT_TRUE(serverHasFailed());
  // The clients notice the closing later than the server, so the test has to wait.
  EXPECT_TRUE(until([&] { return veteransGame->closed && staffsGame->closed; }));
  for (Player* player : {&veteran, &staff}) {
    EXPECT_FALSE(isPaid(*player));
    // The failure is used up by now, so an error here would mean that remains of the old session
    // or battle block the player.
    EXPECT_TRUE(canLogIn(*player));
  }
}

INSTANTIATE_TEST_SUITE_P(
    , BrokenDuel,
    testing::Values(Failure{"nothing", "battle starts"}, Failure{"concession", "loser is paid"},
                    Failure{"concession", "winner is paid"}, Failure{"clock", "winner is paid"},
                    Failure{"lost connection", "player is logged out"},
                    Failure{"log-in", "loser is paid"}, Failure{"log-in", "record is sent"},
                    Failure{"log-in", "player is logged in"}));

}  // namespace
