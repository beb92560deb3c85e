#pragma once

#include <memory>

#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "es/EsConstants.h"
#include "localserver/Wire.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventInfoBook.h"
#include "model/skill/SkillBook.h"
#include "runtime/display/TextField.h"
#include "tests/PlayTest.h"
#include "ui/assets/Asset.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;
using Json = localserver::Json;

// A battle room in which nobody plays. It stores the moves of the game.
struct ScriptedRoom : localserver::GameRoom {
  explicit ScriptedRoom(std::vector<ServerObject>& moves) : moves(moves) {}

  void send(const Json& message) {
    for (localserver::Session* session : sessions) GameRoom::send(*session, message);
  }
  void play(localserver::Session&, const ServerObject& move) override { moves.push_back(move); }
  void onLeft(localserver::Session&) override {}

  std::vector<ServerObject>& moves;
};

struct HealthChange {
  int change = -10, left = 90;
  bool critical = false;
  int modifier = 0, attackerType = 0;
};

// Puts the player into a battle in which the test sends the server's messages. All tests of a class
// share one game, because a log-in takes longer than most battles.
struct Stadium : PlayTest {
  enum Side : int { OWN, ENEMY };                   // an int, because some tests send invalid sides
  enum { MOSSBACK = 1, VINE_WHIP = 1, GUARD = 2 };  // the player's first pet and its skills
  enum { FIRST, SECOND, THIRD };                    // the pets of a side

  Stadium() : PlayTest(loggedInGame()) {}
  static void TearDownTestSuite() {
    shared.reset();
    changeData = nullptr;
  }

  // Returns to the main screen for the next test, or quits the game if it can't be used any more.
  void TearDown() override {
    const bool disconnected = !game.account("veteran").session;
    if (HasFailure() || disconnected || needsNewGame) return shared.reset();

    session().leaveRoom();
    if (MenuScreen::current()->battleScreen()) {
      screen().complete();
      game.untilGone("BattleScreen");
      game.comeToRest();  // a story may follow the battle
    }
    DialogManager::clearDialogs();
    player().setBattleSpeed(1);
    game.setSize(800, 480);
    game.unseenFlaws();  // forgets them
  }

  localserver::Session& session() { return *game.account("veteran").session; }
  BattleScreen& screen() {
    return dynamic_cast<BattleScreen&>(*MenuScreen::current()->battleScreen());
  }
  BattlePet& ownPet(int index) { return *screen().getBattlePlayer(OWN)->getBattlePet(index); }
  BattlePet& enemyPet(int index) { return *screen().getBattlePlayer(ENEMY)->getBattlePet(index); }
  // Returns a path such as "foe1/hitbox", which is the second enemy.
  static std::string figure(Side side, int pet) {
    return (side == OWN ? "own" : "foe") + std::to_string(pet) + "/hitbox";
  }
  // Returns the names of a skill's targets, such as "own0" for the player's first pet.
  std::vector<std::string> targetsOf(const TargetQuery& query) {
    std::vector<std::string> names;
    for (const auto& pet : screen().plugin().getTargets(query)) names.push_back(pet->name);
    return names;
  }
  // Sends these actions to the game, and returns the times at which the pet's figure turns white.
  std::vector<double> flashesDuring(const std::vector<Json>& actions, const BattlePet& pet) {
    room->send({{MESSAGE_LIST, actions}});
    game.wait(1);  // the game receives the actions

    std::vector<double> times;
    bool wasWhite = false;
    while (!screen().plugin().isIdle()) {
      const bool isWhite = pet.asset()->parent()->color().redOffset > 0;
      if (isWhite && !wasWhite) times.push_back(Loop::now());
      wasWhite = isWhite;
      game.wait(5);
    }
    return times;
  }
  // Returns the battle's log without its markup.
  std::string battleLog() {
    std::string all;
    for (const std::string& line : screen().battleLog().lines()) all += line + "\n";
    const auto plain = make<TextField>();
    plain->setHtmlText(all);
    return plain->text();
  }

  // Starting a battle

  // Returns the battle data of one of the player's pets, with 100 health and no mana. `kind` is the
  // pet's position in the player's list, counting from 1.
  Json pet(int index, int kind = MOSSBACK) {
    Json pet = session().player->state()[CHARACTER_PETS][kind - 1];
    pet.update({{BATTLE_PET_INDEX, index},
                {BATTLE_PET_TOTAL_HEALTH, 100},
                {BATTLE_PET_CURRENT_HEALTH, 100},
                {BATTLE_PET_TOTAL_MANA, 0},
                {BATTLE_PET_CURRENT_MANA, 0},
                {BATTLE_PET_DEFENDING, false},
                {BATTLE_PET_BUFFS, Json::array()},
                {BATTLE_PET_COOLDOWNS, Json::array()}});
    return pet;
  }
  static Json& petsIn(Json& battle, Side side) { return battle[BATTLE_PLAYERS][side][BATTLE_PETS]; }

  // Returns the message that starts a battle of this type. Each side has two pets.
  Json battleMessage(int type, const Json& keys = Json::object()) {
    const Json& me = session().player->state();
    const auto side = [&](int index, const Json& user) {
      return Json{{BATTLE_PLAYER_INDEX, index},  {CHARACTER_PLAYER_ID, ""},
                  {CHARACTER_USERNAME, user},    {CHARACTER_NAME, user},
                  {BATTLE_CURRENT_PET_INDEX, 0}, {BATTLE_PETS, {pet(0), pet(1, 2)}}};
    };
    room = make<ScriptedRoom>(moves);
    Json message = {{ROOM_ID, room->id},
                    {ROOM_ZONE_ID, room->zone},
                    {BATTLE_TYPE, type},
                    {BATTLE_CURRENT_PLAYER_INDEX, OWN},
                    {BATTLE_PLAYERS, {side(OWN, me[CHARACTER_USERNAME]), side(ENEMY, "")}}};
    message.update(keys);
    return message;
  }
  // Returns the message that starts a battle at a node on the first isle.
  Json nodeBattle(int node = 3) {
    return battleMessage(
        BattleType::TYPE_NODE,
        {{ZONE_ID, 1}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, node}, {ZONE_NODE_BATTLE_INDEX, 0}});
  }

  // Returns the keys that identify the event of this type in the local data.
  static Json eventOf(int eventType) {
    const auto& events = EventInfoBook::records();
    const auto found = std::ranges::find(events, eventType, &EventInfoRef::type);
    const int id = found == events.end() ? 1 : (*found)->id();
    return {{EVENT_ID, id}, {DAILY_DUNGEON_CHALLENGE_ID, 1}};
  }

  // Returns the message that starts a battle, for each type that the server offers.
  std::vector<Json> allBattles() {
    return {nodeBattle(),
            battleMessage(BattleType::TYPE_PVP_LIVE),
            raidBattle(),
            eventBattle(BattleType::TYPE_PVP_EVENT, EventRef::EVENT_TYPE_PVP),
            eventBattle(BattleType::TYPE_ARENA, EventRef::EVENT_TYPE_ARENA),
            eventBattle(BattleType::TYPE_ARENA_GUILD, EventRef::EVENT_TYPE_ARENA_GUILD),
            eventBattle(BattleType::TYPE_DAILY_DUNGEON, EventRef::EVENT_TYPE_DAILY_DUNGEON),
            eventBattle(BattleType::TYPE_BOSS_PVP, EventRef::EVENT_TYPE_BOSS_PVP)};
  }
  // Does the same for further types, which the game knows but the server doesn't offer yet.
  std::vector<Json> battlesWithoutVictoryWindow() {
    const Json place{{BATTLEFIELD_BATTLE_AREA_ID, 1}, {BATTLEFIELD_BATTLE_DIFFICULTY_ID, 1}};
    return {battleMessage(BattleType::TYPE_BATTLEFIELD, place),
            eventBattle(BattleType::TYPE_PVE_EVENT, EventRef::EVENT_TYPE_PVE),
            eventBattle(BattleType::TYPE_FVF_EVENT, EventRef::EVENT_TYPE_FVF),
            eventBattle(BattleType::TYPE_GVE_EVENT, EventRef::EVENT_TYPE_GVE)};
  }

  Json raidBattle() {
    return battleMessage(BattleType::TYPE_GUILD_RAID,
                         {{GUILD_ZONE_RAID_ID, 1}, {GUILD_RAID_BATTLE_NODEID, 0}});
  }
  Json eventBattle(int type, int eventType) { return battleMessage(type, eventOf(eventType)); }

  void announceBattle(const Json& message) {
    room->enter(session());
    session().push(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE, message);
  }
  // Starts a battle, and waits until the player can act.
  void startBattle(const Json& message) {
    announceBattle(message);
    game.wait(4000);
  }
  void startNodeBattle(int node = 3) { startBattle(nodeBattle(node)); }
  void startLiveBattle() { startBattle(battleMessage(BattleType::TYPE_PVP_LIVE)); }

  // Messages of the server

  // Sends these actions to the game, and gives it time to show them.
  void serverSends(const std::vector<Json>& actions, double milliseconds = 3000) {
    room->send({{MESSAGE_LIST, actions}});
    game.wait(milliseconds);
  }
  // Sends these actions to the game, and returns while it is still showing the first one.
  void startShowing(const std::vector<Json>& actions) { serverSends(actions, 50); }

  static Json action(int code, Json values = Json::object()) {
    values[ACTION_TYPE] = code;
    return values;
  }
  static Json petAction(int code, Side side, int pet, Json values = Json::object()) {
    values.update({{BATTLE_PLAYER_INDEX, side}, {BATTLE_PET_INDEX, pet}});
    return action(code, std::move(values));
  }

  static Json healthChange(Side side, int pet, const HealthChange& health) {
    return petAction(BattleAction::HEALTH_CHANGE, side, pet,
                     {{BATTLE_HEALTH_CHANGE, health.change},
                      {BATTLE_PET_CURRENT_HEALTH, health.left},
                      {BATTLE_EFFECT_CRIT, health.critical},
                      {BATTLE_EFFECT_MODIFIER, health.modifier},
                      {BATTLE_EFFECT_TYPE, health.attackerType}});
  }
  // By default, the pet loses 10 of its 100 health.
  static Json hit(Side side, int pet, const HealthChange& damage = {}) {
    return healthChange(side, pet, damage);
  }
  static Json faint(Side side, int pet) { return hit(side, pet, {.change = -100, .left = 0}); }
  static Json shield(Side side, int pet, int points) {
    return petAction(BattleAction::SHIELD, side, pet, {{BATTLE_SHIELD, points}});
  }
  static Json revive(Side side, int pet) {
    return healthChange(side, pet, {.change = 40, .left = 40});
  }
  // Shows the first animation of the catalogue on a pet.
  static Json effect(Side side, int pet) {
    return petAction(BattleAction::FX, side, pet, {{BATTLE_FX, 0}});
  }
  // `index` identifies the buff on this pet.
  static Json addBuff(Side side, int pet, int index, std::string_view link) {
    int id = 0;
    while (SkillBook::lookupBuff(id)->link() != link) ++id;
    return petAction(
        BattleAction::BUFF_ADD, side, pet,
        {{BATTLE_PET_BUFF_INDEX, index}, {BATTLE_PET_BUFF_ID, id}, {BATTLE_PET_BUFF_DURATION, 2}});
  }
  static Json removeBuff(Side side, int pet, int index) {
    return petAction(BattleAction::BUFF_REMOVE, side, pet, {{BATTLE_PET_BUFF_INDEX, index}});
  }
  static Json addPet(Side side, Json pet) {
    pet[BATTLE_PLAYER_INDEX] = side;
    return action(BattleAction::PET_ADD, std::move(pet));
  }

  // Returns actions that refer to unknown sides, pets, skills, buffs and effects.
  std::vector<Json> actionsWithUnknownIds() {
    constexpr int unknown = 9999;
    Json unknownPet = pet(THIRD);
    unknownPet[PET_ID] = unknown;
    const Json unknownBuff{
        {BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_ID, unknown}, {BATTLE_PET_BUFF_DURATION, 1}};
    return {addPet(ENEMY, unknownPet),
            hit(Side(unknown), FIRST),
            hit(ENEMY, unknown),
            petAction(BattleAction::FX, OWN, FIRST, {{BATTLE_FX, unknown}}),
            petAction(BattleAction::SKILL, OWN, FIRST, {{BATTLE_SKILL_ID, unknown}}),
            petAction(BattleAction::BUFF_ADD, OWN, FIRST, unknownBuff),
            removeBuff(OWN, FIRST, unknown),
            turnOf(unknown)};
  }

  static Json turnOf(int side, int pet = 0) {
    return action(BattleAction::CURRENT_PLAYER,
                  {{BATTLE_CURRENT_PLAYER_INDEX, side}, {BATTLE_CURRENT_PET_INDEX, pet}});
  }
  static Json nextWave() { return action(BattleAction::ADVANCE_WAVE); }
  // The player's team has lost, but can be revived for diamonds.
  static Json reviveOffer() {
    return action(BattleAction::REVIVE, {{BATTLE_REVIVE_ACTION, BattleAction::RES_CHECK}});
  }
  // The server rejects a revival, because the player has only this many diamonds.
  static Json tooFewDiamonds(int diamonds) {
    return action(BattleAction::REVIVE, {{BATTLE_REVIVE_ACTION, BattleAction::RES_STATUS},
                                         {ACTION_ERROR, ErrorCode::INSUFFICIENT_FUNDS},
                                         {CHARACTER_CREDITS, diamonds}});
  }
  static Json battleWonBy(Side winner) {
    return action(BattleAction::COMPLETE, {{BATTLE_PLAYER_INDEX, winner}});
  }
  static constexpr int BATTLE_REWARD = 50;  // gold in results()
  // Returns the reward of the battle. `values` are added to the usual ones, or replace them.
  static Json results(const Json& values = Json::object()) {
    Json all{{BATTLE_GOLD, BATTLE_REWARD}, {BATTLE_BPS, 0}, {BATTLE_EXP, 0}};
    all.update(values);
    return action(BattleAction::RESULTS, std::move(all));
  }
  // Lets the player win the battle, and waits until the victory window is open.
  void win(const Json& reward = results()) { serverSends({battleWonBy(OWN), reward}, 4000); }
  // Lets the player win the battle, and returns as soon as the victory window appears.
  void winAndSeeWindowAppear() {
    room->send({{MESSAGE_LIST, {battleWonBy(OWN), results()}}});
    constexpr int mostFrames = 300;
    for (int i = 0; i < mostFrames && !game.has("RevampedVictoryWindow"); ++i) game.wait(33);
    ASSERT_TRUE(game.has("RevampedVictoryWindow"));
  }

  // Returns as soon as the offer to revive the team appears. It is still transparent then.
  void seeReviveOfferAppear() {
    room->send({{MESSAGE_LIST, {reviveOffer()}}});
    game.until("BattleRevivePopup");
  }

  // Moves of the player

  // Returns the codes of all actions that the game has sent to the server.
  std::vector<int> sentActions() const {
    std::vector<int> codes;
    for (const ServerObject& move : moves) codes.push_back(move.getInteger(ACTION_TYPE));
    return codes;
  }
  // Pauses the battle and chooses to quit, which the game asks to confirm. In the options of a
  // battle, the support button quits.
  void chooseToQuit() {
    game.click("quitBtn");
    game.click("supportBtn");
  }
  // During a battle, F9 does the same as the back key, which exists only on some platforms.
  void pressBackKey() { game.key("F9"); }
  void openProfileOf(const std::string& name) {
    const Json& state = game.account(name).state();
    DialogManager::showPublicProfileByPlayerID(state.at(CHARACTER_PLAYER_ID));
  }
  // Clicks where the object is, even if it is covered, greyed out or still moving.
  void clickAnyway(const std::string& path) { game.click(game.find(path).toGlobal({})); }

  static inline std::shared_ptr<Driver> shared;
  // Changes the server's data before the log-in. To be set in SetUpTestSuite().
  static inline void (*changeData)(localserver::Server& server) = nullptr;
  bool needsNewGame = false;  // set by tests that change more than a battle

  Ref<ScriptedRoom> room;
  std::vector<ServerObject> moves;  // sent by the game

 private:
  static std::shared_ptr<Driver> loggedInGame() {
    if (shared) return shared;

    const auto game = std::make_shared<Driver>();
    if (changeData) {
      changeData(game->server());
      game->restart();
    }
    game->login("veteran");
    shared = game;
    return game;
  }
};
