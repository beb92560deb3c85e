#include "localserver/game/Tutorial.h"

#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "model/error/ErrorCode.h"
#include "plugins/ServerPlugin.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int CONFIRMATION = 27;
constexpr int GIFT = 14;  // the pet of the tutorial's summon

Json& railOf(Player& player, int id) {
  Json* rail = findEntry(player.state.at(TUTORIAL_ALL_RAILS), RAIL_ID, id);
  if (!rail) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return *rail;
}

Json finishStep(Player& player, int rail, int step) {
  Json& finished = railOf(player, rail).at(TUTORIAL_STEPS_COMPLETED);
  if (step < 1 || step >= std::ssize(finished)) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  finished[step] = true;
  return {{RAIL_ID, rail}, {TUTORIAL_STEP, step}};
}

Json reportStep(Session& session, const ServerObject& request) {
  return finishStep(*session.player, request.getInteger(RAIL_ID),
                    request.getInteger(TUTORIAL_STEP));
}

Json reportRail(Session& session, const ServerObject& request) {
  const int id = request.getInteger(RAIL_ID);
  railOf(*session.player, id)[TUTORIAL_IS_COMPLETED] = true;
  return {{ACTION_TYPE, CONFIRMATION}, {RAIL_ID, id}, {TUTORIAL_IS_COMPLETED, true}};
}

// Once for each player.
Json summonGift(Session& session, const ServerObject&) {
  Player& player = *session.player;
  if (player.state.value("_gift", false)) throw Refusal{ErrorCode::PET_OWNED};
  player.state["_gift"] = true;
  countProgress(session.server, player, {.kind = Deed::BUY_BUNDLE});
  return {{CHARACTER_INVENTORY_ITEMS, give(session.server, player, Item(PET, GIFT, 1))}};
}

Json takeSteps(Session&, const ServerObject&) { return nullptr; }  // they are in the record already

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, CONFIRMATION, reportStep},
    {ServerPlugin::CHARACTER_DALC, 28, reportRail},
    {ServerPlugin::CHARACTER_DALC, 29, takeSteps},
    {ServerPlugin::CHARACTER_DALC, 31, summonGift},
};

}  // namespace

bool inTutorial(Player& player) {
  return railOf(player, MAIN_RAIL).at(TUTORIAL_IS_COMPLETED) == false;
}

void confirmStep(Session& session, int rail, int step) {
  session.push(ServerPlugin::CHARACTER_DALC, CONFIRMATION, finishStep(*session.player, rail, step));
}

}  // namespace localserver
