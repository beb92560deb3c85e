#pragma once

#include <gmock/gmock.h>

#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "localserver/Wire.h"
#include "runtime/display/TextField.h"
#include "tests/PlayTest.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/menu/MenuScreen.h"

using Json = localserver::Json;
using A = BattleAction;

struct ScriptedRoom : localserver::GameRoom {
  explicit ScriptedRoom(std::vector<ServerObject>& heard) : heard(heard) {}

  void send(const Json& message) {
    for (localserver::Session* session : sessions) GameRoom::send(*session, message);
  }
  void play(localserver::Session&, const ServerObject& move) override { heard.push_back(move); }
  void onLeft(localserver::Session&) override {}

  std::vector<ServerObject>& heard;
};

// Puts the player into a battle in which the test sends the server's messages.
struct Stadium : PlayTest {
  enum { MOSSBACK = 1, VINE_WHIP = 1, GUARD = 2 };

  void SetUp() override { game.login("veteran"); }

  localserver::Session& session() { return *game.account("veteran").session; }
  BattleScreen& screen() {
    return dynamic_cast<BattleScreen&>(*MenuScreen::current()->battleScreen());
  }
  BattlePet& ownPet(int index) { return *screen().getBattlePlayer(0)->getBattlePet(index); }
  BattlePet& enemyPet(int index) { return *screen().getBattlePlayer(1)->getBattlePet(index); }
  std::string battleLog() {
    std::string all;
    for (const std::string& line : screen().battleLog().lines()) all += line + "\n";
    const auto plain = make<TextField>();
    plain->setHtmlText(all);
    return plain->text();
  }

  // Returns the battle data of one of the player's pets. `kind` is the pet's position in the
  // player's list, counting from 1.
  Json pet(int index, int kind = MOSSBACK) {
    Json pet = session().player->state()["cha12"][kind - 1];
    pet.update({{"bat3", index},
                {"bat4", 100},
                {"bat5", 100},
                {"bat6", 0},
                {"bat7", 0},
                {"bat34", false},
                {"bat22", Json::array()},
                {"bat31", Json::array()}});
    return pet;
  }

  // Returns the message that starts a battle of this type. Each side has two pets.
  Json battleMessage(int type, const Json& keys) {
    const Json& me = session().player->state();
    const auto side = [&](int index, const Json& user) {
      return Json{{"bat1", index}, {"cha35", ""}, {"cha11", user},
                  {"cha1", user},  {"bat9", 0},   {"bat2", {pet(0), pet(1, 2)}}};
    };
    room = make<ScriptedRoom>(heard);
    Json message = {{"roo1", room->id},
                    {"roo3", room->zone},
                    {"bat30", type},
                    {"bat8", 0},
                    {"bat0", {side(0, me["cha11"]), side(1, "")}}};
    message.update(keys);
    return message;
  }

  void startBattle(const Json& message) {
    room->enter(session());
    session().push(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE, message);
    game.wait(4000);
  }
  void startBattle(int type, const Json& keys) { startBattle(battleMessage(type, keys)); }
  // Returns the fields that identify a node on the first isle.
  static Json node(int id = 3) { return {{"zon0", 1}, {"zon4", 0}, {"zon2", id}, {"zon5", 0}}; }
  void startNodeBattle(int id = 3) { startBattle(BattleType::TYPE_NODE, node(id)); }

  // Sends these actions to the game, and gives it time to show them.
  void serverSends(const std::vector<Json>& actions, double milliseconds = 3000) {
    room->send({{"mes0", actions}});
    game.wait(milliseconds);
  }
  static Json action(int code, int side, int pet, Json keys = Json::object()) {
    keys.update({{"act0", code}, {"bat1", side}, {"bat3", pet}});
    return keys;
  }
  static Json health(int side, int pet, int left, int change) {
    return action(
        A::HEALTH_CHANGE, side, pet,
        {{"bat5", left}, {"bat10", change}, {"bat17", 0}, {"bat26", false}, {"bat18", 0}});
  }
  // The next move belongs to this side (0 is the player).
  static Json turnOf(int side, int pet = 0) {
    return {{"act0", A::CURRENT_PLAYER}, {"bat8", side}, {"bat9", pet}};
  }
  static Json battleWonBy(int winner) { return {{"act0", A::COMPLETE}, {"bat1", winner}}; }
  static Json results(Json keys = Json::object()) {
    keys.update({{"act0", A::RESULTS}, {"bat19", 50}, {"bat28", 0}, {"bat20", 0}});
    return keys;
  }
  // Returns the codes of all actions that the game has sent to the server.
  std::vector<int> actionsFromGame() const {
    std::vector<int> codes;
    for (const ServerObject& message : heard) codes.push_back(message.getInteger("act0"));
    return codes;
  }

  Ref<ScriptedRoom> room;
  std::vector<ServerObject> heard;
};
