#pragma once

#include "model/tutorial/TutorialRail.h"

class DALCEvent;
class Zones;

// Events that the screens of the tutorial dispatch on the player's Character.
struct TutorialEvent {
  static constexpr Name TUTORIAL_GO_TO_HOME{"TUTORIAL_GO_TO_HOME"},
      TUTORIAL_BATTLE_3_STARTED{"TUTORIAL_BATTLE_3_STARTED"};
};

// Guides new players through the game. The tutorial consists of rails, each with a series of steps,
// and the server stores the player's progress.
class TutorialRailManager : public Object {
 public:
  enum { TUTORIAL_RAIL = 1, BATTLE_THREE_TRIGGERED_RAIL, TUTORIAL_STORY_GUILD_RAIL };
  static constexpr const char *TUTORIAL_RAIL_NAME = "tutorial",
                              *TUTORIAL_BATTLE_THREE_TRIGGERED_NAME = "battlethree",
                              *TUTORIAL_STORY_GUILD_NAME = "storyguild";

  // Reads the answer to a login request, and sends the steps of all rails to the server.
  explicit TutorialRailManager(const ServerObject& answer);

  // Returns true if the player has completed the opening tutorial.
  bool tutorialComplete() const { return isRailCompleted(BATTLE_THREE_TRIGGERED_RAIL); }
  bool homePageUnlocked() const;
  // Returns true if the rail is completed, or if the server doesn't know it.
  bool isRailCompleted(int rail) const;

  TutorialRail* getRail(int rail) const;  // may be null
  TutorialRail* getActiveRail() const;    // first rail that isn't completed, or null

  // Shows the page on which the tutorial continues. Returns false if there is none.
  bool loadNextStep(const Zones& progress);
  // Continues the tutorial on a screen that has just been shown.
  void continueTutorialRail(DisplayObject* screen);

 private:
  void sendStepsToServer() const;
  void onTutorialStepCompleted(DALCEvent& message);

  std::vector<Ref<TutorialRail>> tutorialRails_;  // indexed by id
};
