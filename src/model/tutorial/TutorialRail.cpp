#include "model/tutorial/TutorialRail.h"

#include <algorithm>
#include <map>

#include "dalcs/CharacterDALC.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/core/Text.h"

using namespace EsConstants;

namespace {

struct Plan {
  const char* name;
  bool inOrder;  // whether the steps have a fixed order
  std::vector<const char*> steps;
};

const std::map<int, Plan> plans{
    {TutorialRailManager::TUTORIAL_RAIL,
     {TutorialRailManager::TUTORIAL_RAIL_NAME,
      true,
      {"Story Panel 1", "Enter Name Screen", "Welcome Warrior", "Long Press Function", "Battle One",
       "Quest Profile", "First Pre Battle Select", "Strengths and Weaknesses", "Elemental Wheel",
       "Battle Two", "Drosks popup", "Goto Quest", "Click Battle 3", "Waves Battle 3",
       "Battle Three"}}},
    {TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL,
     {TutorialRailManager::TUTORIAL_BATTLE_THREE_TRIGGERED_NAME,
      true,
      {"Collect Battle 3", "Back Home", "Shop Click", "Campaign Click", "Pre Battle Select"}}},
    {TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL,
     {TutorialRailManager::TUTORIAL_STORY_GUILD_NAME,
      false,
      {"Welcome to Story Guild", "User Sees Notification", "Story Guild Expired",
       "Story Guild Hall", "Story Guild Trading Post", "Story Guild Treasury",
       "Story Training Grounds", "Story Guild Portal", "Story Guild Battlegrounds",
       "Story Guild Announcements", "Story Guild Mail Box"}}}};

const Plan& planOf(int rail) { return plans.at(rail); }

// Returns true for steps that start on their own while the player is doing something else.
bool startsAutomatically(int rail, int step) {
  return rail == TutorialRailManager::TUTORIAL_RAIL
             ? step == TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID
             : step == TutorialRail::CAMPAIGN_CLICK_STEP_ID;
}

// Returns the name of a step for analytics, such as "tutorial_story_panel_1".
std::string createDeltaDNAName(const std::string& rail, const std::string& identifier) {
  std::string name = lowerCase(rail + "_" + identifier);
  std::ranges::replace(name, ' ', '_');
  return name;
}

auto& actions() {
  static std::map<std::pair<int, int>, TutorialAction> actions;
  return actions;
}

// Waits until the server confirms a step, or the whole rail if `step` is 0. If the server rejects
// the report, offers to send it again.
void awaitConfirmation(const TutorialRail& rail, int step, Request report, bool loading,
                       std::function<void()> again) {
  if (!planOf(rail.railID()).inOrder) return;
  ask(report, &rail, [] {},
      {.loading = loading,
       .accepts =
           [id = rail.railID(), step](const ServerObject& message) {
             return message.getInteger(RAIL_ID, 0) == id &&
                    message.getInteger(TUTORIAL_STEP, 0) == step;
           },
       .showError = false,
       .failed =
           [&rail, step, again](DALCEvent& reply) {
             const auto isOpen = [&rail, step] {
               return !rail.isCompleted() && (!step || rail.lastStepCompletedID() < step);
             };
             if (!isOpen() || !TutorialRail::services.reportFailed) return;
             TutorialRail::services.reportFailed(reply.error(), &rail, [isOpen, again] {
               if (isOpen()) again();
             });
           }});
}

}  // namespace

ServerObject TutorialStep::toEsob() const {
  return ServerObject()
      .setInteger(TUTORIAL_BLOB_ID, stepID)
      .setInteger(TUTORIAL_STEP, stepID)
      .setString(TUTORIAL_STEP_IDENTIFIER, stepIdentifier);
}

void TutorialStep::sendGameAnalytics() const {
  if (TutorialRail::services.trackEventOnce) TutorialRail::services.trackEventOnce(deltaDNAString);
}

TutorialRail::TutorialRail(const ServerObject& state) : id_(state.getInteger(RAIL_ID)) {
  initializeSteps();
  const std::vector<bool> done = state.getBooleans(TUTORIAL_STEPS_COMPLETED);  // index 0 is unused
  for (TutorialStep& step : steps_)
    step.isCompleted = step.stepID < static_cast<int>(done.size()) && done[step.stepID];
  const bool atEnd = planOf(id_).inOrder && steps_.back().isCompleted;
  isCompleted_ = atEnd || state.getBoolean(TUTORIAL_IS_COMPLETED, false);
  if (isCompleted_) completeAll();
}

void TutorialRail::initializeSteps() {
  const Plan& plan = planOf(id_);
  for (const char* identifier : plan.steps)
    steps_.push_back({static_cast<int>(steps_.size()) + 1, identifier,
                      createDeltaDNAName(plan.name, identifier)});
}

void TutorialRail::completeAll() {
  for (TutorialStep& step : steps_) step.isCompleted = true;
}

void TutorialRail::setAction(int rail, int step, TutorialAction action) {
  actions()[{rail, step}] = std::move(action);
}

const TutorialAction* TutorialRail::action(const TutorialStep& step) const {
  const auto action = actions().find({id_, step.stepID});
  return action == actions().end() ? nullptr : &action->second;
}

int TutorialRail::lastStepCompletedID() const {
  const auto last =
      std::ranges::find(steps_.rbegin(), steps_.rend(), true, &TutorialStep::isCompleted);
  return static_cast<int>(steps_.rend() - last);
}

const TutorialStep* TutorialRail::getStepByStepID(int step) const {
  return step >= 1 && step <= static_cast<int>(steps_.size()) ? &steps_[step - 1] : nullptr;
}

const TutorialStep* TutorialRail::getNextStep() const {
  return planOf(id_).inOrder ? getStepByStepID(lastStepCompletedID() + 1) : nullptr;
}

bool TutorialRail::loadNextStep() {
  const TutorialStep* step = isCompleted_ ? nullptr : getNextStep();
  const TutorialAction* next = step ? action(*step) : nullptr;
  if (!next) return false;
  next->loadingFunction();
  return true;
}

void TutorialRail::doNextStep(DisplayObject* screen) {
  const TutorialStep* step = getNextStep();
  const TutorialAction* next = step ? action(*step) : nullptr;
  if (!next || startsAutomatically(id_, step->stepID)) return;
  if (next->find) {
    if (DisplayObject* open = next->find())
      doStep(step->stepID, open);
    else
      loadNextStep();
  } else if (screen && next->classWhichTriggers(screen)) {
    lastScreen_ = screen;
    doStep(step->stepID, screen);
  }
}

void TutorialRail::doStep(int step, DisplayObject* screen) {
  if (!getStepByStepID(step)) return;
  steps_[step - 1].screenReference = screen;
  const TutorialAction* begun = action(steps_[step - 1]);
  if (begun && begun->stepFunction) begun->stepFunction(screen);
}

bool TutorialRail::hasCompletedGivenTutorialForScreen(DisplayObject* screen) const {
  return std::ranges::none_of(steps_, [&](const TutorialStep& step) {
    const TutorialAction* open = step.isCompleted ? nullptr : action(step);
    return open && open->classWhichTriggers(screen);
  });
}

void TutorialRail::sendTutorialStepCompleteMessage(int step, bool waitFor) const {
  if (!getStepByStepID(step)) return;
  awaitConfirmation(*this, step, CharacterDALC::doUpdateTutorialStatus(id_, step, step), waitFor,
                    [this, step, waitFor] { sendTutorialStepCompleteMessage(step, waitFor); });
}

void TutorialRail::sendTutorialCompleteMessage() const {
  awaitConfirmation(*this, 0, CharacterDALC::doUpdateTutorialCompleted(id_), false,
                    [this] { sendTutorialCompleteMessage(); });
}

void TutorialRail::doCleanup(TutorialStep& step) {
  const Weak<DisplayObject> screen = std::exchange(step.screenReference, {});
  const TutorialAction* done = action(step);
  if (done && done->cleanupFunction) done->cleanupFunction(screen.get());
}

void TutorialRail::onStepCompleted(int id) {
  if (!getStepByStepID(id)) return;
  TutorialStep& step = steps_[id - 1];
  step.isCompleted = true;
  // Completing the last step also completes all skipped steps.
  if (planOf(id_).inOrder && steps_.back().isCompleted) completeAll();
  step.sendGameAnalytics();
  doCleanup(step);

  if (std::ranges::all_of(steps_, &TutorialStep::isCompleted))
    sendTutorialCompleteMessage();
  else
    doNextStep(lastScreen_.get());
}

void TutorialRail::onCompleted() {
  isCompleted_ = true;
  // Leave the guide open on rails without a fixed order, because the player may still be reading.
  if (planOf(id_).inOrder && services.removeOracle) services.removeOracle();
  lastHighlightedObject = nullptr;
  lastScreen_ = nullptr;
}

ServerObject TutorialRail::toEsob() const {
  std::vector<ServerObject> steps;
  for (const TutorialStep& step : steps_) steps.push_back(step.toEsob());
  return ServerObject()
      .setInteger(RAIL_ID, id_)
      .setObjects(TUTORIAL_STEP_INFORMATION, std::move(steps));
}
