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
  bool inOrder;  // each step follows the one before it
  std::vector<const char*> steps;
};

const std::map<int, Plan> plans{
    {TutorialRailManager::TUTORIAL_RAIL,
     {"tutorial",
      true,
      {"Story Panel 1", "Enter Name Screen", "Welcome Warrior", "Long Press Function", "Battle One",
       "Quest Profile", "First Pre Battle Select", "Strengths and Weaknesses", "Elemental Wheel",
       "Battle Two", "Drosks popup", "Goto Quest", "Click Battle 3", "Waves Battle 3",
       "Battle Three"}}},
    {TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL,
     {"battlethree",
      true,
      {"Collect Battle 3", "Back Home", "Shop Click", "Campaign Click", "Pre Battle Select"}}},
    {TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL,
     {"storyguild",
      false,
      {"Welcome to Story Guild", "User Sees Notification", "Story Guild Expired",
       "Story Guild Hall", "Story Guild Trading Post", "Story Guild Treasury",
       "Story Training Grounds", "Story Guild Portal", "Story Guild Battlegrounds",
       "Story Guild Announcements", "Story Guild Mail Box"}}}};

const Plan& planOf(int rail) { return plans.at(rail); }

// These begin by themselves, in the middle of what the player does.
bool beginsByItself(int rail, int step) {
  return rail == TutorialRailManager::TUTORIAL_RAIL
             ? step == TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID
             : step == TutorialRail::CAMPAIGN_CLICK_STEP_ID;
}

// The name under which the statistics count a step: "tutorial_story_panel_1".
std::string eventName(const std::string& rail, const std::string& identifier) {
  std::string name = lowerCase(rail + "_" + identifier);
  std::ranges::replace(name, ' ', '_');
  return name;
}

auto& actions() {
  static std::map<std::pair<int, int>, TutorialAction> actions;
  return actions;
}

}  // namespace

ServerObject TutorialStep::toEsob() const {
  return ServerObject()
      .setInteger(TUTORIAL_BLOB_ID, id)
      .setInteger(TUTORIAL_STEP, id)
      .setString(TUTORIAL_STEP_IDENTIFIER, identifier);
}

TutorialRail::TutorialRail(const ServerObject& state) : id_(state.getInteger(RAIL_ID)) {
  for (const char* identifier : planOf(id_).steps)
    steps_.push_back({static_cast<int>(steps_.size()) + 1, identifier});

  const std::vector<bool> done = state.getBooleans(TUTORIAL_STEPS_COMPLETED);  // 0 says nothing
  for (TutorialStep& step : steps_) {
    step.isCompleted = step.id < static_cast<int>(done.size()) && done[step.id];
    if (step.isCompleted) lastStepCompleted_ = step.id;
  }
  const bool atEnd = planOf(id_).inOrder && lastStepCompleted_ == static_cast<int>(steps_.size());
  isCompleted_ = atEnd || state.getBoolean(TUTORIAL_IS_COMPLETED, false);
  if (isCompleted_) completeAll();
}

void TutorialRail::completeAll() {
  for (TutorialStep& step : steps_) step.isCompleted = true;
  lastStepCompleted_ = static_cast<int>(steps_.size());
}

void TutorialRail::setAction(int rail, int step, TutorialAction action) {
  actions()[{rail, step}] = std::move(action);
}

const TutorialAction* TutorialRail::action(const TutorialStep& step) const {
  const auto action = actions().find({id_, step.id});
  return action == actions().end() ? nullptr : &action->second;
}

const TutorialStep* TutorialRail::getStepByStepID(int step) const {
  return step >= 1 && step <= static_cast<int>(steps_.size()) ? &steps_[step - 1] : nullptr;
}

const TutorialStep* TutorialRail::getNextStep() const {
  return planOf(id_).inOrder ? getStepByStepID(lastStepCompleted_ + 1) : nullptr;
}

bool TutorialRail::loadNextStep() {
  if (isCompleted_ || !planOf(id_).inOrder) return false;
  const TutorialStep* step = getNextStep();
  const TutorialAction* next = step ? action(*step) : nullptr;
  if (!next) return false;
  if (next->load) next->load();
  return true;
}

void TutorialRail::doNextStep(DisplayObject* screen) {
  const TutorialStep* step = getNextStep();
  const TutorialAction* next = step ? action(*step) : nullptr;
  if (!next || beginsByItself(id_, step->id)) return;
  if (next->find) {
    if (DisplayObject* open = next->find())
      doStep(step->id, open);
    else
      loadNextStep();
  } else if (screen && next->runsOn(screen)) {
    lastScreen_ = screen;
    doStep(step->id, screen);
  }
}

void TutorialRail::doStep(int step, DisplayObject* screen) {
  if (!getStepByStepID(step)) return;
  steps_[step - 1].screen = screen;
  const TutorialAction* begun = action(steps_[step - 1]);
  if (begun && begun->run) begun->run(screen);
}

bool TutorialRail::hasStepFor(DisplayObject* screen) const {
  return std::ranges::any_of(steps_, [&](const TutorialStep& step) {
    const TutorialAction* open = step.isCompleted ? nullptr : action(step);
    return open && open->runsOn && open->runsOn(screen);
  });
}

void TutorialRail::sendTutorialStepCompleteMessage(int step) const {
  if (getStepByStepID(step)) CharacterDALC::doUpdateTutorialStatus(id_, step, step);
}

void TutorialRail::onStepCompleted(int id) {
  if (!getStepByStepID(id)) return;
  TutorialStep& step = steps_[id - 1];
  step.isCompleted = true;
  lastStepCompleted_ = std::max(lastStepCompleted_, id);
  // Whoever has come to the end has no way back to a step that was passed over.
  if (planOf(id_).inOrder && lastStepCompleted_ == static_cast<int>(steps_.size())) completeAll();
  if (services.trackEventOnce)
    services.trackEventOnce(eventName(planOf(id_).name, step.identifier));

  const Weak<DisplayObject> screen = std::exchange(step.screen, {});
  const TutorialAction* done = action(step);
  if (done && done->cleanUp) done->cleanUp(screen.get());

  if (std::ranges::all_of(steps_, &TutorialStep::isCompleted))
    CharacterDALC::doUpdateTutorialCompleted(id_);
  else
    doNextStep(lastScreen_.get());
}

void TutorialRail::onCompleted() {
  isCompleted_ = true;
  if (services.removeOracle) services.removeOracle();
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
