/*
 * Runs one tutorial rail: it builds the steps from a fixed plan, marks those that the server has
 * stored as completed, and starts, reports and finishes the others. doStep() begins a step and
 * remembers its screen. Reporting a step changes nothing here until the server's confirmation
 * reaches onStepCompleted(), which records analytics, cleans up, and then either tries the next
 * step or reports the whole rail. What a step does comes from a registry shared by all rails, so
 * setAction() must have run before the step is loaded or started.
 */
#include "model/tutorial/TutorialRail.h"

#include <algorithm>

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

// A name's position, counted from 1, becomes the step's id, so the first two lists must keep the
// order of the enums in TutorialRail.h. "Click Battle 3", for example, is the 13th entry and
// matches CLICK_NODE_3_STEP_ID. The names also form the analytics names, so renaming a step
// changes what is tracked.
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

// Throws std::out_of_range for an id without a plan, so a TutorialRail can't be constructed for
// such an id.
const Plan& planOf(int rail) { return plans.at(rail); }

// Returns true for steps that start on their own while the player is doing something else.
bool startsAutomatically(int rail, int step) {
  if (rail == TutorialRailManager::TUTORIAL_RAIL)
    return step == TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID;
  return step == TutorialRail::CAMPAIGN_CLICK_STEP_ID;
}

// Returns the name of a step for analytics, such as "tutorial_story_panel_1".
std::string createDeltaDNAName(const std::string& rail, const std::string& identifier) {
  std::string name = lowerCase(rail + "_" + identifier);
  std::ranges::replace(name, ' ', '_');
  return name;
}

// Stands for the whole rail where a step is expected.
constexpr int WHOLE_RAIL = 0;

// A message to the server that a step or the whole rail is completed.
struct Report {
  Request request;
  int step;
  bool showLoading;
  std::function<void()> sendAgain;
};

bool isConfirmed(const TutorialRail& rail, int step) {
  if (rail.isCompleted()) return true;
  // A later completed step counts as well: once step 5 is completed, a report for step 3 needn't
  // be repeated. A report for the whole rail is settled only by the rail's own flag.
  return step != WHOLE_RAIL && rail.lastStepCompletedID() >= step;
}

// Offers to send a rejected report again. Does nothing if the step has been confirmed in the
// meantime.
void offerToSendAgain(const TutorialRail& rail, const Report& report, int error) {
  if (isConfirmed(rail, report.step) || !TutorialRail::services.reportFailed) return;

  TutorialRail::services.reportFailed(error, &rail, [&rail, report] {
    // Checks again because the confirmation may arrive between the rejection and this call.
    if (!isConfirmed(rail, report.step)) report.sendAgain();
  });
}

// Waits until the server confirms a report, which has already been sent. Rails without a fixed
// order don't wait, because none of their steps depends on another.
void awaitConfirmation(const TutorialRail& rail, const Report& report) {
  if (!planOf(rail.railID()).inOrder) return;

  // Both ids must match, because steps of different rails share the same numbers. A message
  // without a step reads as 0, which equals WHOLE_RAIL, so it confirms a report for the whole rail
  // but not one for a step.
  const auto isConfirmation = [railID = rail.railID(),
                               step = report.step](const ServerObject& message) {
    return message.getInteger(RAIL_ID, 0) == railID && message.getInteger(TUTORIAL_STEP, 0) == step;
  };
  const auto onRejected = [&rail, report](DALCEvent& reply) {
    offerToSendAgain(rail, report, reply.error());
  };
  const auto onConfirmed = [] {};  // TutorialRailManager handles the message
  ask(report.request, &rail, onConfirmed,
      {.loading = report.showLoading,
       .accepts = isConfirmation,
       .showError = false,
       .failed = onRejected});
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

  const std::vector<bool> completed = state.getBooleans(TUTORIAL_STEPS_COMPLETED);
  const int count = std::ssize(completed);
  // The index is the id of the step, so index 0 is unused.
  for (TutorialStep& step : steps_)
    step.isCompleted = step.stepID < count && completed[step.stepID];

  // On an ordered rail the last step is enough, even if earlier ones are missing from the server's
  // list. completeAll() then fills these gaps, so that the steps agree with the flag.
  const bool hasReachedEnd = planOf(id_).inOrder && steps_.back().isCompleted;
  isCompleted_ = hasReachedEnd || state.getBoolean(TUTORIAL_IS_COMPLETED, false);
  if (isCompleted_) completeAll();
}

void TutorialRail::initializeSteps() {
  const Plan& plan = planOf(id_);
  int id = 1;
  for (const char* identifier : plan.steps) {
    steps_.push_back({id, identifier, createDeltaDNAName(plan.name, identifier)});
    ++id;
  }
}

void TutorialRail::completeAll() {
  for (TutorialStep& step : steps_) step.isCompleted = true;
}

std::map<int, std::map<int, TutorialAction>>& TutorialRail::actions() {
  // Created on the first call, so actions can be registered at any point of the program's start.
  static std::map<int, std::map<int, TutorialAction>> actions;
  return actions;
}

void TutorialRail::setAction(int rail, int step, TutorialAction action) {
  actions()[rail][step] = std::move(action);
}

const TutorialAction* TutorialRail::action(const TutorialStep& step) const {
  // Adds an empty entry for a rail without registered actions, in which the search then finds
  // nothing.
  const std::map<int, TutorialAction>& ofRail = actions()[id_];
  const auto action = ofRail.find(step.stepID);
  return action == ofRail.end() ? nullptr : &action->second;
}

// Steps are stored by ascending id, so this is the highest completed id, whatever gaps lie before
// it: steps 1, 2 and 5 give 5.
int TutorialRail::lastStepCompletedID() const {
  int last = 0;
  for (const TutorialStep& step : steps_)
    if (step.isCompleted) last = step.stepID;
  return last;
}

const TutorialStep* TutorialRail::getStepByStepID(int step) const {
  const bool exists = step >= 1 && step <= std::ssize(steps_);
  return exists ? &steps_[step - 1] : nullptr;
}

const TutorialStep* TutorialRail::getNextStep() const {
  if (!planOf(id_).inOrder) return nullptr;
  // Continues after the highest completed step and doesn't return to gaps: with steps 1 and 3
  // completed, the next one is 4. After the last step the id is out of range, which gives null.
  return getStepByStepID(lastStepCompletedID() + 1);
}

bool TutorialRail::loadNextStep() {
  if (isCompleted_) return false;
  const TutorialStep* step = getNextStep();
  if (!step) return false;
  const TutorialAction* next = action(*step);
  if (!next) return false;

  // Every action that can be reached here needs a `loadingFunction`, since calling an empty
  // std::function throws.
  next->loadingFunction();
  return true;
}

void TutorialRail::doNextStep(DisplayObject* screen) {
  const TutorialStep* step = getNextStep();
  // Steps that start on their own are left to a direct call of doStep().
  if (!step || startsAutomatically(id_, step->stepID)) return;
  const TutorialAction* next = action(*step);
  if (!next) return;

  // Such a step ignores `screen` and leaves `lastScreen_` as it is.
  const bool findsItsScreen = next->find != nullptr;
  if (findsItsScreen) {
    if (DisplayObject* openScreen = next->find())
      doStep(step->stepID, openScreen);
    else
      loadNextStep();  // leads to the screen, which then starts the step
    return;
  }

  // Most steps wait until the player opens their screen.
  const bool isOpen = screen && next->classWhichTriggers(screen);
  if (!isOpen) return;
  // Remembered so that onStepCompleted() can try the following step on the same screen.
  lastScreen_ = screen;
  doStep(step->stepID, screen);
}

void TutorialRail::doStep(int id, DisplayObject* screen) {
  const auto step = std::ranges::find(steps_, id, &TutorialStep::stepID);
  if (step == steps_.end()) return;

  // Stored before the step function runs, so that doCleanup() has the screen even if the step ends
  // within that call.
  step->screenReference = screen;
  const TutorialAction* begun = action(*step);
  if (begun && begun->stepFunction) begun->stepFunction(screen);
}

// Looks at all remaining steps, not just the next one. Steps without an action can't claim a
// screen, so they don't count.
bool TutorialRail::hasCompletedGivenTutorialForScreen(DisplayObject* screen) const {
  for (const TutorialStep& step : steps_) {
    if (step.isCompleted) continue;
    const TutorialAction* remaining = action(step);
    if (remaining && remaining->classWhichTriggers(screen)) return false;
  }
  return true;
}

void TutorialRail::sendTutorialStepCompleteMessage(int step, bool waitFor) const {
  if (!getStepByStepID(step)) return;

  const Request request = CharacterDALC::doUpdateTutorialStatus(id_, step, step);
  // A repeated report goes through this method again, so another rejection can offer yet another
  // attempt.
  const auto sendAgain = [this, step, waitFor] { sendTutorialStepCompleteMessage(step, waitFor); };
  awaitConfirmation(
      *this, {.request = request, .step = step, .showLoading = waitFor, .sendAgain = sendAgain});
}

void TutorialRail::sendTutorialCompleteMessage() const {
  const Request request = CharacterDALC::doUpdateTutorialCompleted(id_);
  const auto sendAgain = [this] { sendTutorialCompleteMessage(); };
  awaitConfirmation(
      *this,
      {.request = request, .step = WHOLE_RAIL, .showLoading = false, .sendAgain = sendAgain});
}

void TutorialRail::doCleanup(TutorialStep& step) {
  // Clears the step's reference before the cleanup runs, and keeps only a weak copy, so the
  // cleanup function must accept null if the screen is gone or was never set.
  const Weak<DisplayObject> screen = step.screenReference;
  step.screenReference = nullptr;
  const TutorialAction* done = action(step);
  if (done && done->cleanupFunction) done->cleanupFunction(screen.get());
}

void TutorialRail::onStepCompleted(int id) {
  const auto step = std::ranges::find(steps_, id, &TutorialStep::stepID);
  if (step == steps_.end()) return;

  step->isCompleted = true;
  // Completing the last step also completes all skipped steps.
  if (planOf(id_).inOrder && steps_.back().isCompleted) completeAll();
  // Only the confirmed step is tracked and cleaned up, not the skipped steps that were completed
  // along with it.
  step->sendGameAnalytics();
  doCleanup(*step);

  // `isCompleted_` stays false here; it is set in onCompleted(), when the server has confirmed the
  // whole rail.
  const bool allCompleted = std::ranges::all_of(steps_, &TutorialStep::isCompleted);
  if (allCompleted)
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

// Describes the steps by id and name only, without their completion.
ServerObject TutorialRail::toEsob() const {
  std::vector<ServerObject> steps;
  for (const TutorialStep& step : steps_) steps.push_back(step.toEsob());
  return ServerObject()
      .setInteger(RAIL_ID, id_)
      .setObjects(TUTORIAL_STEP_INFORMATION, std::move(steps));
}
