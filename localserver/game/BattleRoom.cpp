#include <algorithm>

#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Tutorial.h"
#include "model/battle/BattleKind.h"
#include "model/error/ErrorCode.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

// A running battle, which handles the messages of its players.
class Battle : public GameRoom {
 public:
  Battle(Server& server, BattleTerms terms, unsigned seed)
      : server_(server),
        terms_(std::move(terms)),
        combat_(combatRules(server), terms_.sides[0].pets, terms_.sides[1].pets, seed) {
    if (terms_.keys.is_null()) terms_.keys = Json::object();
    for (int side : {0, 1}) {
      Session*& session = terms_.sides[side].session;
      if (!session) continue;

      players_[side] = session->player;
      // A session created by actAs() has no client.
      const bool hasClient = session->player->session == session;
      if (!hasClient) session = nullptr;
    }
  }

  // True if the players have to finish this battle before they can start another one.
  bool mustBeFinished() const { return !ended_ && terms_.type != BattleType::TYPE_NODE; }

  void start() {
    Json entry = {{ROOM_ID, id},
                  {ROOM_ZONE_ID, zone},
                  {BATTLE_TYPE, terms_.type},
                  {BATTLE_PLAYERS, {describe(0), describe(1)}},
                  {BATTLE_CURRENT_PLAYER_INDEX, combat_.turn()}};
    entry.update(terms_.keys);
    for (const BattleSide& side : terms_.sides)
      if (side.session) enter(*side.session);
    for (Session* session : sessions)
      session->push(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE, entry);

    combat_.begin();
    proceed();
  }

  // Ends the battle without a winner, and refunds its cost.
  void callOff() {
    if (ended_) return;

    ended_ = true;
    stopClock();
    for (Player* player : players_)
      if (player && terms_.refund) terms_.refund(*player);
    refundRevival();
  }

  void arrive(Session& session) override { arrived_[sideOf(session)] = true; }

  void play(Session& session, const ServerObject& message) override {
    if (ended_) return;

    const int side = sideOf(session);
    arrived_[side] = true;
    if (side == 0) revivalSeen_ = true;

    const bool isOwnTurn = !combat_.winner() && combat_.turn() == side;
    switch (message.getInteger(ACTION_TYPE)) {
      case BattleAction::SKILL:
      case BattleAction::DEFEND:
      case BattleAction::SEND_CURRENT_PET:
        if (isOwnTurn)
          move(session, message);
        else
          sendPendingAction(session);  // the time limit may already have ended the turn
        break;
      case BattleAction::AUTO_PLAY:
        if (isOwnTurn) autoMove();  // otherwise, the client didn't know yet that the turn was over
        break;
      case BattleAction::CONCEDE:
        giveUp(side, BattleEnd::CONCEDED);
        break;
      case BattleAction::REVIVE:
        revive(session);
        break;
      case BattleAction::SKILL_TIMEOUT:  // the client got no answer to its last move
        sendPendingAction(session);
        break;
    }
  }

 private:
  void onLeft(Session& session) override {
    const int side = sideOf(session);
    terms_.sides[side].session = nullptr;
    if (ended_) return;

    if (side == 0 && !revivalSeen_) refundRevival();
    const bool hasEntered = arrived_[side];
    if (!hasEntered && terms_.refund)
      callOff();
    else
      giveUp(side, BattleEnd::LEFT);
  }

  int sideOf(const Session& session) const { return terms_.sides[1].session == &session; }

  // Clients recognise their own side by the user name.
  Json describe(int index) const {
    const BattleSide& side = terms_.sides[index];
    Json keys = combat_.describe(index);
    keys[CHARACTER_NAME] = side.name;
    keys[CHARACTER_PLAYER_ID] = side.playerID;
    keys[CHARACTER_USERNAME] = "";
    if (side.session) keys[CHARACTER_USERNAME] = players_[index]->state().at(CHARACTER_USERNAME);
    return keys;
  }

  // Handles a move of the player whose turn it is.
  void move(Session& session, const ServerObject& message) {
    const int type = message.getInteger(ACTION_TYPE);
    if (type == BattleAction::SKILL)
      useSkill(session, message);
    else if (type == BattleAction::DEFEND)
      defend(session);
    else
      handTurnTo(message, session);
  }

  void useSkill(Session& session, const ServerObject& message) {
    std::optional<Combat::Place> target;
    if (message.has(BATTLE_TARGET_PET_INDEX))
      target = {message.getInteger(BATTLE_TARGET_PLAYER_INDEX, -1),
                message.getInteger(BATTLE_TARGET_PET_INDEX)};

    const bool isForActingPet =
        combat_.actingRecord().at(PET_ID) == message.getInteger(PET_NAME, 0);
    if (!isForActingPet || !combat_.useSkill(message.getInteger(BATTLE_SKILL_ID, 0), target)) {
      refuse(session);
      return;
    }
    voidBattleOnRollback();
    if (terms_.afterSkill) terms_.afterSkill(session);
    proceed();
  }

  void defend(Session& session) {
    if (combat_.defend())
      proceed();
    else
      refuse(session);
  }

  // In the tutorial, clients choose which pet acts next.
  void handTurnTo(const ServerObject& message, Session& session) {
    const bool mayChoose = terms_.type == BattleType::TYPE_NODE && inTutorial(*session.player);
    if (mayChoose && combat_.handTurnTo(message.getInteger(BATTLE_CURRENT_PET_INDEX, -1)))
      send(session, {{ACTION_TYPE, BattleAction::SEND_CURRENT_PET}});
    else
      sendPendingAction(session);
  }

  void autoMove() {
    combat_.autoMove();
    proceed();
  }

  // Returns the action for which the battle is waiting.
  Json pendingAction(int side) const {
    if (!combat_.winner() || side != 0) return combat_.turnAction();
    return {{ACTION_TYPE, BattleAction::REVIVE}, {BATTLE_REVIVE_ACTION, BattleAction::RES_CHECK}};
  }

  void sendPendingAction(Session& session) { send(session, pendingAction(sideOf(session))); }

  void refuse(Session& session) {
    Json again = pendingAction(sideOf(session));
    again[ACTION_ERROR] = "That move is not possible now.";
    send(session, again);
  }

  void revive(Session& session) {
    if (!combat_.winner() || sideOf(session) != 0) {
      refuse(session);
      return;
    }

    Player& player = *session.player;
    const Item price(CURRENCY, CREDITS, variable(server_, "battleReviveCost"));
    Json status = {{ACTION_TYPE, BattleAction::REVIVE},
                   {BATTLE_REVIVE_ACTION, BattleAction::RES_STATUS}};
    if (countOf(player, CURRENCY, CREDITS) < price.count) {
      status[ACTION_ERROR] = ErrorCode::INSUFFICIENT_FUNDS;
      send(session, status);
      return;
    }

    pay(player, price);
    revival_ = price;
    revivalSeen_ = false;
    terms_.mayRevive = false;
    status[CHARACTER_CREDITS] = countOf(player, CURRENCY, CREDITS);
    send(session, status);

    // If the player had several teams, revive all of them, because the client starts again with the
    // first team.
    if (BattleKind::of(terms_.type).has(BattleKind::TEAMS))
      combat_.reviveAllWaves();
    else
      combat_.reviveLastWave();
    proceed();
  }

  void refundRevival() {
    if (revival_) give(server_, *players_[0], *revival_);
  }

  void giveUp(int side, BattleEnd::How how) {
    how_ = how;
    terms_.mayRevive = false;
    combat_.concede(side);
    proceed();
  }

  // Ends the battle without a winner if the current change can't be saved, because moves can't be
  // undone.
  void voidBattleOnRollback() {
    server_.onRollback([this, kept = Ref(this)] {
      ended_ = true;
      stopClock();
      while (!sessions.empty()) sessions.back()->close();
    });
  }

  // Continues the battle until a player has to choose a move. The final actions and the results are
  // sent in one message, because clients leave the room after replaying the end.
  void proceed() {
    voidBattleOnRollback();
    while (!combat_.winner() && !awaitsMove()) combat_.autoMove();

    const Json actions = combat_.takeActions();
    const bool offersRevival = combat_.winner() == 1 && terms_.mayRevive && terms_.sides[0].session;
    ended_ = combat_.winner() && !offersRevival;
    restartClock();

    for (int side : {0, 1}) {
      if (!players_[side]) continue;

      Json messages = actions;
      addPoints(side, messages);
      if (ended_) end(side, messages);
      if (offersRevival) messages.push_back(pendingAction(side));
      if (Session* session = terms_.sides[side].session) send(*session, {{MESSAGE_LIST, messages}});
    }
  }

  // True if it is a player's turn and their pet can do something.
  bool awaitsMove() { return terms_.sides[combat_.turn()].session && combat_.hasChoice(); }

  void restartClock() {
    stopClock();
    if (terms_.turnSeconds <= 0 || combat_.winner()) return;

    clock_ = Timer::once(terms_.turnSeconds * 1000, this,
                         [this] { server_.change([this] { autoMove(); }); });
  }

  void stopClock() {
    if (clock_) clock_->stop();
  }

  // Adds an action with the side's score if it has changed.
  void addPoints(int side, Json& messages) {
    const int points = terms_.points ? terms_.points(combat_.tally(side)) : 0;
    if (points == points_[side]) return;

    points_[side] = points;
    messages.push_back({{ACTION_TYPE, BattleAction::POINT_CHANGE},
                        {BATTLE_PLAYER_INDEX, side},
                        {EsConstants::BATTLE_POINTS, points}});
  }

  // Rewards a player, and adds the end of the battle to their messages.
  void end(int side, Json& messages) {
    const BattleEnd end{.player = *players_[side],
                        .won = combat_.winner() == side,
                        .how = how_,
                        .own = combat_.tally(side),
                        .enemy = combat_.tally(1 - side)};
    messages.push_back(
        {{ACTION_TYPE, BattleAction::COMPLETE}, {BATTLE_PLAYER_INDEX, *combat_.winner()}});

    Json results = terms_.onEnd(end);
    const bool clientWaits = end.won || !results.is_null();  // the winner's client always does
    if (clientWaits) {
      results[ACTION_TYPE] = BattleAction::RESULTS;
      // Clients reject results without these fields.
      for (std::string_view key : {BATTLE_GOLD, BATTLE_EXP, BATTLE_BPS}) results.emplace(key, 0);
      messages.push_back(results);
    }
    reportDeeds(end);
  }

  void reportDeeds(const BattleEnd& end) const {
    reportDeed(end.player, {.kind = Deed::DEAL_DAMAGE, .count = end.own.damage});
    for (const int pet : end.enemy.fainted)
      reportDeed(end.player, {.kind = Deed::DEFEAT_PETS,
                              .zone = terms_.keys.value(ZONE_ID, 0),
                              .node = terms_.keys.value(ZONE_NODE_ID, 0),
                              .difficulty = terms_.keys.value(ZONE_DIFFICULTY, 0),
                              .pet = pet});
  }

  Server& server_;
  BattleTerms terms_;  // a side's session is null after the player has left the room
  Combat combat_;
  std::array<Player*, 2> players_{};  // null for a side that the computer plays
  std::array<bool, 2> arrived_{};     // true once the client has entered the battle
  std::array<int, 2> points_{};       // the score that was last sent
  std::optional<Item> revival_;       // the price that was paid to revive the pets
  // False after a revival until the client's next message. If the connection drops before then, the
  // price is refunded.
  bool revivalSeen_ = true;
  Ref<Timer> clock_;
  BattleEnd::How how_ = BattleEnd::FOUGHT_OUT;
  bool ended_ = false;
};

}  // namespace

BattleSide BattleSide::standingFor(const Player& owner, Waves pets) {
  return {std::move(pets), owner.state().at(CHARACTER_NAME), owner.state().at(CHARACTER_PLAYER_ID)};
}

BattleSide BattleSide::playedBy(Session& session, Waves pets) {
  BattleSide side = standingFor(*session.player, std::move(pets));
  side.session = &session;
  return side;
}

bool mustFinishBattle(const Player& player) {
  if (!player.session) return false;
  const auto* battle = dynamic_cast<const Battle*>(player.session->room.get());
  return battle && battle->mustBeFinished();
}

void callOffBattles(Server& server) {
  for (const Ref<Session>& session : std::vector(server.sessions)) {
    if (auto* battle = dynamic_cast<Battle*>(session->room.get())) battle->callOff();
    session->leaveRoom();
  }
}

void startBattle(Server& server, BattleTerms terms) {
  if (!server.battlesEnabled) throw Refusal{ErrorCode::BATTLES_DISABLED};

  std::vector<Session*> sessions;
  for (const BattleSide& side : terms.sides)
    if (side.session) sessions.push_back(side.session);
  for (const Session* session : sessions) {
    // The client shows: "This battle isn't open."
    if (mustFinishBattle(*session->player)) throw Refusal{ErrorCode::INVALID_BATTLEFIELD_BATTLE};
  }

  const auto battle = make<Battle>(server, std::move(terms), nextSeed(*sessions.at(0)->player));
  for (Session* session : sessions) session->leaveRoom();
  battle->start();
}

}  // namespace localserver
