#pragma once

#include <functional>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/display/DisplayObject.h"

// A step of a tutorial rail. The server remembers which ones are done.
struct TutorialStep {
  int stepID;  // its place on the rail, from 1
  std::string stepIdentifier;
  std::string deltaDNAString;  // under which the statistics count it
  bool isCompleted = false;
  Weak<DisplayObject> screenReference = {};  // on which it runs

  ServerObject toEsob() const;
  void sendGameAnalytics() const;
};

// What a step does on the screens. They register it with the rail when the program starts.
struct TutorialAction {
  using Screen = DisplayObject*;

  std::function<void()> loadingFunction;           // brings the player to the step's screen
  std::function<void(Screen)> stepFunction;        // prepares that screen
  std::function<void(Screen)> cleanupFunction;     // once the step is done; the screen may be gone
  std::function<bool(Screen)> classWhichTriggers;  // whether a screen is of the step's kind
  // The open screen or none, for steps that do not wait until it is shown.
  std::function<Screen()> find;

  // For a step on screens of the class T. The functions take a T*.
  template <class T>
  static TutorialAction on(std::function<void()> load, std::function<void(T*)> run,
                           std::function<void(T*)> cleanUp = {}) {
    const auto withClass = [](std::function<void(T*)> call) -> std::function<void(Screen)> {
      if (!call) return {};
      return [call](Screen screen) { call(dynamic_cast<T*>(screen)); };
    };
    return {std::move(load),
            withClass(std::move(run)),
            withClass(std::move(cleanUp)),
            [](Screen screen) { return dynamic_cast<T*>(screen) != nullptr; },
            {}};
  }
};

// A line of steps that lead a player through a part of the game.
class TutorialRail : public Object {
 public:
  enum TutorialSteps {
    STORY_PANEL_STEP_ID = 1,
    NAME_PANEL_STEP_ID,
    WELCOME_WARRIOR_STEP_ID,
    WELCOME_WARRIOR_LONG_PRESS_FUNCTION_STEP_ID,
    WELCOME_WARRIOR_FINISH_BATTLE_1_STEP_ID,
    QUEST_PROFILE_CLICK_STEP_ID,
    FIRST_PRE_BATTLE_SELECT_STEP_ID,
    WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID,
    WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID,
    WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID,
    DROSKAN_XP_STEP_ID,
    ZUVUDA_GET_NEXT_QUEST_STEP_ID,
    CLICK_NODE_3_STEP_ID,
    BATTLE_3_WAVES_STEP_ID,
    WELCOME_WARRIOR_FINISH_BATTLE_3_STEP_ID
  };
  enum BattleThreeSteps {
    COLLECT_BATTLE_3_QUEST_STEP_ID = 1,
    BACK_HOME_STEP_ID,
    SHOP_CLICK_STEP_ID,
    CAMPAIGN_CLICK_STEP_ID,
    BATTLE_FOUR_PRE_BATTLE_SELECT_STEP_ID
  };
  // Where the opening battles are fought: a zone and two of its nodes.
  static constexpr int ZONE_ONE = 1, BATTLE_THREE = 3, BATTLE_FOUR = 4;

  // From an entry of the answer to a log-in.
  explicit TutorialRail(const ServerObject& state);

  static void setAction(int rail, int step, TutorialAction action);
  // What the rails ask of other features, which set it when the program starts.
  struct Services {
    std::function<void()> doLoadZonePageInTutorial;                // through a transition
    std::function<void()> removeOracle;                            // the guide, if there is one
    std::function<void(const std::string& event)> trackEventOnce;  // for the statistics
    // The server has refused a report. `again` repeats it.
    std::function<void(int error, const Object* owner, std::function<void()> again)> reportFailed;
  };
  static inline Services services;

  int railID() const { return id_; }
  const std::vector<TutorialStep>& steps() const { return steps_; }
  bool isCompleted() const { return isCompleted_; }
  int lastStepCompletedID() const;                      // the furthest; 0 for none
  const TutorialStep* getStepByStepID(int step) const;  // or none
  // None past the end, and on a rail whose steps do not follow each other.
  const TutorialStep* getNextStep() const;
  bool isNextStep(int step) const { return getNextStep() && getNextStep()->stepID == step; }

  // Brings the player to the next step; false when there is nothing to lead to.
  bool loadNextStep();
  // Starts the next step if this screen is the one for it, or if it does not need one.
  void doNextStep(DisplayObject* screen);
  // Runs an open step on a screen, in its turn or not.
  void doStep(int step, DisplayObject* screen);
  // Whether no step that is still open runs on screens of this kind.
  bool hasCompletedGivenTutorialForScreen(DisplayObject* screen) const;
  // Tells the server that a step is done. It counts once the server confirms it.
  // With `waitFor` the loading window shows meanwhile.
  void sendTutorialStepCompleteMessage(int step, bool waitFor = false) const;

  // The server has confirmed a step, or the whole rail.
  void onStepCompleted(int step);
  void onCompleted();

  // Where the next step is tried after a confirmation.
  void setLastScreen(DisplayObject* screen) { lastScreen_ = screen; }
  Weak<DisplayObject> lastHighlightedObject;  // that a step made glow

  ServerObject toEsob() const;

 private:
  const TutorialAction* action(const TutorialStep& step) const;
  void initializeSteps();
  void doCleanup(TutorialStep& step);
  void completeAll();
  void sendTutorialCompleteMessage() const;

  int id_;
  std::vector<TutorialStep> steps_;
  bool isCompleted_ = false;
  Weak<DisplayObject> lastScreen_;
};
