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
      if (session->player->session != session) session = nullptr;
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
    if (std::exchange(ended_, true)) return;
    if (clock_) clock_->stop();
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
    const bool due = !combat_.winner() && combat_.turn() == side;
    switch (message.getInteger(ACTION_TYPE)) {
      case BattleAction::SKILL:
        if (!due) break;  // the time limit may already have ended the turn
        if (!useSkill(message)) return refuse(session);
        voidBattleOnRollback();
        if (terms_.afterSkill) terms_.afterSkill(session);
        return proceed();
      case BattleAction::DEFEND:
        if (!due) break;
        return combat_.defend() ? proceed() : refuse(session);
      case BattleAction::AUTO_PLAY:
        if (!due) return;  // the client didn't know yet that the turn was over
        combat_.autoMove();
        return proceed();
      case BattleAction::CONCEDE:
        return giveUp(side, BattleEnd::CONCEDED);
      case BattleAction::REVIVE:
        return combat_.winner() && side == 0 ? revive(session) : refuse(session);
      case BattleAction::SEND_CURRENT_PET:
        if (!due || terms_.type != BattleType::TYPE_NODE || !inTutorial(*session.player) ||
            !combat_.handTurnTo(message.getInteger(BATTLE_CURRENT_PET_INDEX, -1)))
          break;
        return send(session, {{ACTION_TYPE, BattleAction::SEND_CURRENT_PET}});
      case BattleAction::SKILL_TIMEOUT:  // the client got no answer to its last move
        break;
      default:
        return;
    }
    send(session, pendingAction(side));
  }

 private:
  void onLeft(Session& session) override {
    const int side = sideOf(session);
    terms_.sides[side].session = nullptr;
    if (ended_) return;
    if (side == 0 && !revivalSeen_) refundRevival();
    if (arrived_[side] || !terms_.refund)
      giveUp(side, BattleEnd::LEFT);
    else
      callOff();
  }

  int sideOf(const Session& session) const { return terms_.sides[1].session == &session; }

  // Clients recognise their own side by the user name.
  Json describe(int index) const {
    const BattleSide& side = terms_.sides[index];
    Json keys = combat_.describe(index);
    keys[CHARACTER_NAME] = side.name;
    keys[CHARACTER_PLAYER_ID] = side.playerID;
    keys[CHARACTER_USERNAME] =
        side.session ? players_[index]->state().at(CHARACTER_USERNAME) : Json("");
    return keys;
  }

  bool useSkill(const ServerObject& move) {
    std::optional<Combat::Place> target;
    if (move.has(BATTLE_TARGET_PET_INDEX))
      target = {move.getInteger(BATTLE_TARGET_PLAYER_INDEX, -1),
                move.getInteger(BATTLE_TARGET_PET_INDEX)};
    return combat_.actingRecord().at(PET_ID) == move.getInteger(PET_NAME, 0) &&
           combat_.useSkill(move.getInteger(BATTLE_SKILL_ID, 0), target);
  }

  // Returns the action for which the battle is waiting.
  Json pendingAction(int side) const {
    if (!combat_.winner() || side != 0) return combat_.turnAction();
    return {{ACTION_TYPE, BattleAction::REVIVE}, {BATTLE_REVIVE_ACTION, BattleAction::RES_CHECK}};
  }

  void refuse(Session& session) {
    Json again = pendingAction(sideOf(session));
    again[ACTION_ERROR] = "That move is not possible now.";
    send(session, again);
  }

  void revive(Session& session) {
    Player& player = *session.player;
    const Item price(CURRENCY, CREDITS, variable(server_, "battleReviveCost"));
    Json status = {{ACTION_TYPE, BattleAction::REVIVE},
                   {BATTLE_REVIVE_ACTION, BattleAction::RES_STATUS}};
    if (countOf(player, CURRENCY, CREDITS) < price.count) {
      status[ACTION_ERROR] = ErrorCode::INSUFFICIENT_FUNDS;
      return send(session, status);
    }
    pay(player, price);
    revival_ = price;
    revivalSeen_ = false;
    status[CHARACTER_CREDITS] = countOf(player, CURRENCY, CREDITS);
    send(session, status);
    terms_.mayRevive = false;
    // If the player had several teams, revive all of them, because the client starts again with the
    // first team.
    combat_.revive(BattleKind::of(terms_.type).has(BattleKind::TEAMS));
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
      if (clock_) clock_->stop();
      while (!sessions.empty()) sessions.back()->close();
    });
  }

  // Continues the battle until a player has to choose a move. The final actions and the results are
  // sent in one message, because clients leave the room after replaying the end.
  void proceed() {
    voidBattleOnRollback();
    while (!combat_.winner() && !(terms_.sides[combat_.turn()].session && combat_.hasChoice()))
      combat_.autoMove();
    const Json actions = combat_.takeActions();
    const bool offersRevive = combat_.winner() == 1 && terms_.mayRevive && terms_.sides[0].session;
    ended_ = combat_.winner() && !offersRevive;
    restartClock();
    for (int side : {0, 1}) {
      if (!players_[side]) continue;
      Json messages = actions;
      addPoints(side, messages);
      if (ended_) end(side, messages);
      if (offersRevive) messages.push_back(pendingAction(side));
      if (Session* session = terms_.sides[side].session) send(*session, {{MESSAGE_LIST, messages}});
    }
  }

  void restartClock() {
    if (clock_) clock_->stop();
    if (terms_.turnSeconds <= 0 || combat_.winner()) return;
    clock_ = Timer::once(terms_.turnSeconds * 1000, this, [this] {
      server_.change([this] {
        combat_.autoMove();
        proceed();
      });
    });
  }

  void addPoints(int side, Json& messages) {
    const int points = terms_.points ? terms_.points(combat_.tally(side)) : 0;
    if (std::exchange(points_[side], points) != points)
      messages.push_back({{ACTION_TYPE, BattleAction::POINT_CHANGE},
                          {BATTLE_PLAYER_INDEX, side},
                          {EsConstants::BATTLE_POINTS, points}});
  }

  void end(int side, Json& messages) {
    const BattleEnd end{*players_[side], combat_.winner() == side, how_, combat_.tally(side),
                        combat_.tally(1 - side)};
    messages.push_back(
        {{ACTION_TYPE, BattleAction::COMPLETE}, {BATTLE_PLAYER_INDEX, *combat_.winner()}});
    Json results = terms_.onEnd(end);
    if (end.won || !results.is_null()) {  // the winner's client waits for the results
      results[ACTION_TYPE] = BattleAction::RESULTS;
      for (std::string_view key : {BATTLE_GOLD, BATTLE_EXP, BATTLE_BPS}) results.emplace(key, 0);
      messages.push_back(results);
    }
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
  std::array<Player*, 2> players_{};
  std::array<bool, 2> arrived_{};
  std::array<int, 2> points_{};
  std::optional<Item> revival_;  // the price that was paid to revive the pets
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
  const auto* battle =
      player.session ? dynamic_cast<const Battle*>(player.session->room.get()) : nullptr;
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
  if (std::ranges::any_of(sessions,
                          [](const Session* each) { return mustFinishBattle(*each->player); }))
    // The client shows: "This battle isn't open."
    throw Refusal{ErrorCode::INVALID_BATTLEFIELD_BATTLE};

  const auto battle = make<Battle>(server, std::move(terms), nextSeed(*sessions.at(0)->player));
  for (Session* session : sessions) session->leaveRoom();
  battle->start();
}

}  // namespace localserver
