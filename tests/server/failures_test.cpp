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

std::string failing;  // name of the place where pass() throws once

void pass(const char* place) {
  if (failing != place) return;
  failing.clear();
  throw Refusal{ErrorCode::BAD_CLIENT_DATA};
}

const Hooks hooks{{.record = [](Server&, Player&, Json&) { pass("record"); },
                   .entered = [](Server&, Player&) { pass("entered"); },
                   .left = [](Server&, Player&) { pass("left"); }}};

// A battle between two players. At its end, the winner gets 10 gold and the loser 1.
struct Failures : WithServer {
  Failures() {
    server->change([&] { veteran.state()[CHARACTER_GOLD] = staff.state()[CHARACTER_GOLD] = 0; });
  }
  ~Failures() override { failing.clear(); }

  void start() {
    const auto sideOf = [&](Player& player) {
      return BattleSide::playedBy(*player.session,
                                  {fightersOf(*server, player, PetTeam::TYPE_ATTACK)});
    };
    const auto onEnd = [](const BattleEnd& end) {
      end.player.state()[CHARACTER_GOLD] = end.won ? 10 : 1;
      reportDeed(end.player, {.kind = Deed::DEFEAT_PETS});
      pass(end.won ? "victory" : "defeat");
      return Json();
    };
    server->change([&] {
      startBattle(*server, {.type = BattleType::TYPE_PVP_LIVE,
                            .keys = {},
                            .sides = {sideOf(veteran), sideOf(staff)},
                            .onEnd = onEnd,
                            .turnSeconds = 1});
      pass("start");
    });
    first->catchUp();
    second->catchUp();
  }
  static int goldOf(const Player& player) { return player.saved().at(CHARACTER_GOLD); }

  Player &veteran = *server->accounts.withId(2), &staff = *server->accounts.withId(3);
  Ref<Client> first = logIn("veteran"), second = logIn("staff");
};

TEST_F(Failures, LogInDuringBattleIncludesItsRewards) {
  start();
  const auto newer = make<Client>(*server);
  EXPECT_EQ(newer->logIn("veteran@local.test").getInteger(CHARACTER_GOLD), goldOf(veteran));
  EXPECT_THAT(newer->messages, SizeIs(1)) << "no reward may arrive after the record";
  EXPECT_GT(goldOf(veteran), 0);
  second->catchUp();
  EXPECT_TRUE(second->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::COMPLETE));
  EXPECT_EQ(goldOf(staff), 10);
}

TEST_F(Failures, RejectedLogInLeavesPlayerLoggedOut) {
  first->leave();
  const auto client = make<Client>(*server);
  failing = "entered";
  EXPECT_NE(errorOf(client->logIn("veteran@local.test")), 0);
  EXPECT_EQ(veteran.session, nullptr);
  EXPECT_EQ(errorOf(client->logIn("veteran@local.test")), 0);
}

TEST_F(Failures, InvalidMoveDoesNotCostOpponentTheVictory) {
  start();
  first->connection->sendToRoom(*first->connection->room(1, veteran.session->room->id),
                                "BattlePlugin", ServerObject().setString(ACTION_TYPE, "?"));
  first->move(BattleAction::CONCEDE);
  EXPECT_EQ(goldOf(staff), 10);
}

struct BrokenBattle : Failures, testing::WithParamInterface<std::pair<std::string, std::string>> {};

TEST_P(BrokenBattle, PaysNobodyAndDisconnectsBothPlayers) {
  const auto& [cause, place] = GetParam();
  failing = place;
  start();
  if (cause == "concession") first->move(BattleAction::CONCEDE);
  if (cause == "lost connection") first->leave();
  if (cause == "log-in") EXPECT_NE(errorOf(make<Client>(*server)->logIn("veteran@local.test")), 0);
  for (int turn = 0; cause == "clock" && turn < 500 && !failing.empty(); ++turn) Loop::step(1000);

  EXPECT_EQ(failing, "");
  EXPECT_TRUE(until([&] { return first->closed && second->closed; }));
  for (Player* player : {&veteran, &staff}) {
    EXPECT_EQ(goldOf(*player), 0);
    EXPECT_EQ(errorOf(make<Client>(*server)->logIn(*player)), 0);
  }
}

INSTANTIATE_TEST_SUITE_P(
    , BrokenBattle,
    testing::Values(std::pair("", "start"), std::pair("concession", "defeat"),
                    std::pair("concession", "victory"), std::pair("clock", "victory"),
                    std::pair("lost connection", "left"), std::pair("log-in", "defeat"),
                    std::pair("log-in", "record"), std::pair("log-in", "entered")));

}  // namespace
