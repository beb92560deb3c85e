#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/display/DisplayObject.h"

// A step on a tutorial rail. The server stores which steps are completed.
struct TutorialStep {
  int stepID;  // number of the step, starting at 1
  std::string stepIdentifier;
  std::string deltaDNAString;  // name for analytics
  bool isCompleted = false;
  Weak<DisplayObject> screenReference = {};  // screen on which the step runs

  ServerObject toEsob() const;
  void sendGameAnalytics() const;
};

// Defines what a step does. All actions are registered with the rail when the program starts.
struct TutorialAction {
  using Screen = DisplayObject*;

  std::function<void()> loadingFunction;           // takes the player to the step's screen
  std::function<void(Screen)> stepFunction;        // starts the step on its screen
  std::function<void(Screen)> cleanupFunction;     // called after the step; the screen may be null
  std::function<bool(Screen)> classWhichTriggers;  // whether the step belongs to this screen
  // Returns the step's screen, or null if it isn't open. Empty for steps that wait for their
  // screen.
  std::function<Screen()> find;

  // Creates an action for screens of the class T. The functions receive a T*.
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

// A series of steps that guide the player through a part of the game.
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
  // The first zone, and the ids of two of its nodes.
  static constexpr int ZONE_ONE = 1, BATTLE_THREE = 3, BATTLE_FOUR = 4;

  // `state` is an entry in the answer to a login request.
  explicit TutorialRail(const ServerObject& state);

  static void setAction(int rail, int step, TutorialAction action);
  // Returns the actions of all rails, by the ids of the rail and the step.
  static std::map<int, std::map<int, TutorialAction>>& actions();
  // Functions of other features that the tutorial uses. They are set when the program starts.
  struct Services {
    std::function<void()> doLoadZonePageInTutorial;  // shows the campaign
    std::function<void()> removeOracle;              // hides the guide
    std::function<void(const std::string& event)> trackEventOnce;
    // Called if the server has rejected a report. `again` sends the report again.
    std::function<void(int error, const Object* owner, std::function<void()> again)> reportFailed;
  };
  static inline Services services;

  int railID() const { return id_; }
  const std::vector<TutorialStep>& steps() const { return steps_; }
  bool isCompleted() const { return isCompleted_; }
  int lastStepCompletedID() const;                      // last completed step, or 0
  const TutorialStep* getStepByStepID(int step) const;  // null if it doesn't exist
  // Returns null after the last step, and on rails without a fixed order.
  const TutorialStep* getNextStep() const;
  bool isNextStep(int step) const { return getNextStep() && getNextStep()->stepID == step; }

  // Takes the player to the next step. Returns false if there is none.
  bool loadNextStep();
  // Starts the next step if it belongs to this screen. Steps with a find() function look for their
  // screen themselves.
  void doNextStep(DisplayObject* screen);
  // Starts a step on a screen, regardless of the order.
  void doStep(int step, DisplayObject* screen);
  // Returns true if none of the remaining steps belongs to this kind of screen.
  bool hasCompletedGivenTutorialForScreen(DisplayObject* screen) const;
  // Tells the server that a step is completed. If `waitFor` is true, shows the loading window until
  // the server confirms the step.
  void sendTutorialStepCompleteMessage(int step, bool waitFor = false) const;

  // Called when the server has confirmed a step or the whole rail.
  void onStepCompleted(int step);
  void onCompleted();

  // Sets the screen on which the next step will start.
  void setLastScreen(DisplayObject* screen) { lastScreen_ = screen; }
  Weak<DisplayObject> lastHighlightedObject;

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
