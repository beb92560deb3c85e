#include "localserver/game/Tutorial.h"

#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Quests.h"
#include "model/error/ErrorCode.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int GIFT = 14;  // the pet that players summon in the tutorial
constexpr int GIFT_JOB = 4;
constexpr int GIFT_RAIL = 2, GIFT_STEP = 3;
// This quest is completed only when the player closes the pet's window. Otherwise, the message
// about the reward would cover the pet.
constexpr int LEVEL_STEP = 11, LEVEL_JOB = 2;

constexpr int FIRST_ZONE = 1;
constexpr int MOVE_STEPS[] = {3, 4};  // tutorial steps for using the first two skills
// Tutorial steps for winning the first three nodes. The last one completes the main part of the
// tutorial.
constexpr int VICTORY_STEPS[] = {5, 10, 15};

Json& railOf(Player& player, int id) {
  Json* rail = findEntry(player.state().at(TUTORIAL_ALL_RAILS), RAIL_ID, id);
  if (!rail) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return *rail;
}

bool isDone(Player& player, int step) {
  return railOf(player, MAIN_RAIL).at(TUTORIAL_STEPS_COMPLETED).at(step);
}

// Completes the first step for using a skill that isn't completed yet.
void confirmNextMove(Session& session) {
  for (int step : MOVE_STEPS) {
    if (isDone(*session.player, step)) continue;
    confirmStep(session, MAIN_RAIL, step);
    return;
  }
}

// Marks a step as done, and returns the message about it. confirmStep() also sends this message.
Json finishStep(Player& player, int rail, int step) {
  Json& finished = railOf(player, rail).at(TUTORIAL_STEPS_COMPLETED);
  if (step < 1 || step >= std::ssize(finished)) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  finished[step] = true;
  return {{RAIL_ID, rail}, {TUTORIAL_STEP, step}};
}

Json reportStep(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int rail = request.getInteger(RAIL_ID), step = request.getInteger(TUTORIAL_STEP);
  const bool isLevelStep = rail == MAIN_RAIL && step == LEVEL_STEP;
  if (!isLevelStep) return finishStep(player, rail, step);

  // Raising a pet's level once completes the quest, unless the data file asks for more.
  const bool isQuestDone = isDoneWith(session.server, player, LEVEL_JOB, {.kind = Deed::LEVEL_PET});
  if (isQuestDone) payJob(session.server, player, LEVEL_JOB);

  // The next step shows the next quest, which arrives with the payment. So confirm this step in a
  // push after it, because a reply would arrive earlier.
  confirmStep(session, rail, step);
  return nullptr;
}

Json reportRail(Session& session, const ServerObject& request) {
  const int id = request.getInteger(RAIL_ID);
  railOf(*session.player, id)[TUTORIAL_IS_COMPLETED] = true;
  return {{ACTION_TYPE, CharacterDALC::UPDATE_TUTORIAL_STATUS.code},
          {RAIL_ID, id},
          {TUTORIAL_IS_COMPLETED, true}};
}

// Returns the pet that the player summons in the tutorial, which is usually GIFT. If they already
// have it, or it isn't in the data files, returns another pet that they don't have. After the
// tutorial, only GIFT can still be summoned.
int giftFor(const Server& server, Player& player) {
  const auto isNew = [&](int id) {
    return findPet(server, id) && !findEntry(player.state().at(CHARACTER_PETS), PET_ID, id);
  };
  if (isNew(GIFT)) return GIFT;

  const bool hasFinished = railOf(player, GIFT_RAIL).at(TUTORIAL_IS_COMPLETED);
  if (hasFinished) throw Refusal{ErrorCode::PET_OWNED};
  for (const pugi::xml_node& pet : server.data.root("PetBook.xml").child("pets").children("pet")) {
    const int id = pet.attribute("id").as_int();
    if (XMLReader::flag(pet, "visible") && isNew(id)) return id;
  }
  throw Refusal{ErrorCode::PET_OWNED};
}

// Summons the pet of the tutorial. Players can do this only once.
Json summonGift(Session& session, const ServerObject&) {
  Player& player = *session.player;
  if (player.state().value("_gift", false)) throw Refusal{ErrorCode::PET_OWNED};
  const int gift = giftFor(session.server, player);

  player.state()["_gift"] = true;
  finishStep(player, GIFT_RAIL, GIFT_STEP);  // the client also reports it, unless the reply is lost

  // The client itself announces that the quest is finished. So pay the quest first, because
  // otherwise the deed would finish it and announce it again.
  const Deed summoned{.kind = Deed::BUY_BUNDLE, .summon = true};
  const bool isQuestDone = isDoneWith(session.server, player, GIFT_JOB, summoned);
  if (isQuestDone) payJob(session.server, player, GIFT_JOB, JobNotice::none);
  reportDeed(player, summoned);
  return {{CHARACTER_INVENTORY_ITEMS, give(session.server, player, Item(PET, gift, 1))}};
}

// Ignores the client's list of tutorial steps, because the player's record already contains them.
Json takeSteps(Session&, const ServerObject&) { return nullptr; }

// True if the player hasn't completed this part of the tutorial, and their record lacks some of its
// steps. `model` is the part in the record of a new player.
bool lacksSteps(const Player& player, const Json& model) {
  const Json* rail = findEntry(player.state().at(TUTORIAL_ALL_RAILS), RAIL_ID, model.at(RAIL_ID));
  if (!rail || rail->at(TUTORIAL_IS_COMPLETED)) return false;
  return rail->at(TUTORIAL_STEPS_COMPLETED).size() < model.at(TUTORIAL_STEPS_COMPLETED).size();
}

// Adds steps that are new in this version to the records of players who are still in the tutorial.
void addNewSteps(Server& server) {
  const Json newcomer = server.readAccountFile("newcomer.json").at("state");
  for (auto& [id, player] : server.accounts.players) {
    for (const Json& model : newcomer.at(TUTORIAL_ALL_RAILS)) {
      if (!lacksSteps(player, model)) continue;
      Json& steps = railOf(player, model.at(RAIL_ID)).at(TUTORIAL_STEPS_COMPLETED);
      while (steps.size() < model.at(TUTORIAL_STEPS_COMPLETED).size()) steps.push_back(false);
    }
  }
}

const Hooks hooks{{.start = addNewSteps}};
const Answers answers{
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::UPDATE_TUTORIAL_STATUS, reportStep},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::UPDATE_TUTORIAL_COMPLETE, reportRail},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::SEND_RAIL_INFO, takeSteps},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::TUTORIAL_GET_RAVADAZO, summonGift},
};

}  // namespace

bool inTutorial(Player& player) {
  const bool hasFinished = railOf(player, MAIN_RAIL).at(TUTORIAL_IS_COMPLETED);
  const int lastStep = *std::rbegin(VICTORY_STEPS);
  return !hasFinished && !isDone(player, lastStep);
}

void adaptToTutorial(BattleTerms& terms, Player& player, int zone, int node) {
  const bool belongsToTutorial =
      zone == FIRST_ZONE && node >= 1 && node <= std::ssize(VICTORY_STEPS);
  if (!belongsToTutorial || !inTutorial(player)) return;
  const int step = VICTORY_STEPS[node - 1];
  if (isDone(player, step)) return;

  terms.mayRevive = false;
  if (node == 1) terms.afterSkill = confirmNextMove;

  // A victory also completes a step of the tutorial.
  const auto giveReward = terms.onEnd;
  terms.onEnd = [step, giveReward](const BattleEnd& end) {
    if (end.won && end.player.session) confirmStep(*end.player.session, MAIN_RAIL, step);
    return giveReward(end);
  };
}

void confirmStep(Session& session, int rail, int step) {
  session.push(ServerPlugin::CHARACTER_DALC, CharacterDALC::UPDATE_TUTORIAL_STATUS,
               finishStep(*session.player, rail, step));
}

}  // namespace localserver
