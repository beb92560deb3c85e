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

// Where the server should fail next, such as "entered". Empty as soon as it has failed.
std::string nextFailure;

void failIfPlanned(const char* place) {
  if (nextFailure != place) return;
  nextFailure.clear();
  throw Refusal{ErrorCode::BAD_CLIENT_DATA};
}

// These hooks run while a player logs in or out.
const Hooks hooks{{.record = [](Server&, Player&, Json&) { failIfPlanned("record"); },
                   .entered = [](Server&, Player&) { failIfPlanned("entered"); },
                   .left = [](Server&, Player&) { failIfPlanned("left"); }}};

// A battle between the veteran and the staff. At its end, each player has as much gold as they
// receive.
struct Duel : WithServer {
  static constexpr int FOR_VICTORY = 10, FOR_DEFEAT = 1;

  Duel() {
    server->change([&] {
      veteran.state()[CHARACTER_GOLD] = 0;
      staff.state()[CHARACTER_GOLD] = 0;
    });
  }
  ~Duel() override { nextFailure.clear(); }

  void start() {
    const auto sideOf = [&](Player& player) {
      return BattleSide::playedBy(*player.session,
                                  {fightersOf(*server, player, PetTeam::TYPE_ATTACK)});
    };
    const auto onEnd = [](const BattleEnd& end) {
      end.player.state()[CHARACTER_GOLD] = end.won ? FOR_VICTORY : FOR_DEFEAT;
      reportDeed(end.player, {.kind = Deed::DEFEAT_PETS});
      failIfPlanned(end.won ? "victory" : "defeat");
      return Json();
    };
    server->change([&] {
      startBattle(*server, {.type = BattleType::TYPE_PVP_LIVE,
                            .keys = {},
                            .sides = {sideOf(veteran), sideOf(staff)},
                            .onEnd = onEnd,
                            .turnSeconds = 1});
      failIfPlanned("start");
    });
    veteransGame->catchUp();
    staffsGame->catchUp();
  }
  // Sends a move that the server can't read.
  void sendInvalidMove() {
    const GameRoom& battle = *veteran.session->room;
    const Room room = *veteransGame->connection->room(battle.zone, battle.id);
    const ServerObject move = ServerObject().setString(ACTION_TYPE, "not a number");
    veteransGame->connection->sendToRoom(room, "BattlePlugin", move);
  }
  static int savedGoldOf(const Player& player) { return player.saved().at(CHARACTER_GOLD); }

  Player &veteran = account("veteran"), &staff = account("staff");
  Ref<Client> veteransGame = logIn("veteran"), staffsGame = logIn("staff");
};

// The veteran logs in on a second machine. This ends the session on the first one, so the veteran
// loses the battle.
TEST_F(Duel, LogInDuringBattleIncludesItsRewards) {
  start();

  const auto secondMachine = make<Client>(*server);
  const ServerObject record = secondMachine->logIn("veteran@local.test");

  EXPECT_EQ(savedGoldOf(veteran), FOR_DEFEAT);
  EXPECT_EQ(record.getInteger(CHARACTER_GOLD), FOR_DEFEAT);
  EXPECT_THAT(secondMachine->messages, SizeIs(1)) << "no reward may arrive after the record";
  staffsGame->catchUp();
  EXPECT_TRUE(staffsGame->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::COMPLETE));
  EXPECT_EQ(savedGoldOf(staff), FOR_VICTORY);
}

TEST_F(Duel, FailedLogInCanBeRepeated) {
  veteransGame->leave();
  const auto client = make<Client>(*server);
  nextFailure = "entered";  // a hook that runs once the player is logged in

  EXPECT_NE(errorOf(client->logIn("veteran@local.test")), 0);

  EXPECT_EQ(veteran.session, nullptr) << "the failed log-in must be undone";
  EXPECT_EQ(errorOf(client->logIn("veteran@local.test")), 0);
}

TEST_F(Duel, InvalidMoveDoesNotCostOpponentTheVictory) {
  start();

  sendInvalidMove();
  veteransGame->move(BattleAction::CONCEDE);

  EXPECT_EQ(savedGoldOf(staff), FOR_VICTORY);
}

// An event during a battle, and the place where the server fails because of it.
struct Failure {
  std::string event, place;
};
struct BrokenDuel : Duel, testing::WithParamInterface<Failure> {
  void cause(const std::string& event) {
    if (event == "concession") veteransGame->move(BattleAction::CONCEDE);
    if (event == "lost connection") veteransGame->leave();
    if (event == "log-in") {
      EXPECT_NE(errorOf(make<Client>(*server)->logIn("veteran@local.test")), 0);
    }
    if (event == "clock") playWithoutPlayers();
  }
  // Waits until the server fails. It makes the moves for players who do nothing.
  static void playWithoutPlayers() {
    constexpr int MAX_SECONDS = 500;
    for (int second = 0; second < MAX_SECONDS && !nextFailure.empty(); ++second) Loop::step(1000);
  }
};

TEST_P(BrokenDuel, PaysNobodyAndDisconnectsBothPlayers) {
  nextFailure = GetParam().place;

  start();
  cause(GetParam().event);

  ASSERT_EQ(nextFailure, "") << "the server hasn't failed";
  EXPECT_TRUE(until([&] { return veteransGame->closed && staffsGame->closed; }));
  for (Player* player : {&veteran, &staff}) {
    EXPECT_EQ(savedGoldOf(*player), 0);
    EXPECT_EQ(errorOf(make<Client>(*server)->logIn(*player)), 0);
  }
}

INSTANTIATE_TEST_SUITE_P(
    , BrokenDuel,
    testing::Values(Failure{"nothing", "start"}, Failure{"concession", "defeat"},
                    Failure{"concession", "victory"}, Failure{"clock", "victory"},
                    Failure{"lost connection", "left"}, Failure{"log-in", "defeat"},
                    Failure{"log-in", "record"}, Failure{"log-in", "entered"}));

}  // namespace
