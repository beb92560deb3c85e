#pragma once

#include "model/tutorial/TutorialRail.h"

class DALCEvent;
class Zones;

// Raised on the player's record by the screens of the tutorial.
struct TutorialEvent {
  static constexpr Name TUTORIAL_GO_TO_HOME{"TUTORIAL_GO_TO_HOME"},
      TUTORIAL_BATTLE_3_STARTED{"TUTORIAL_BATTLE_3_STARTED"};
};

// Leads new players through the game, along rails of steps that the server remembers. It hears the
// server's confirmations itself, for as long as the player's record lasts.
class TutorialRailManager : public Object {
 public:
  enum { TUTORIAL_RAIL = 1, BATTLE_THREE_TRIGGERED_RAIL, TUTORIAL_STORY_GUILD_RAIL };
  static constexpr const char *TUTORIAL_RAIL_NAME = "tutorial",
                              *TUTORIAL_BATTLE_THREE_TRIGGERED_NAME = "battlethree",
                              *TUTORIAL_STORY_GUILD_NAME = "storyguild";

  // From the answer to a log-in; tells the server the steps of every rail at once.
  explicit TutorialRailManager(const ServerObject& answer);

  // Whether the opening tutorial is over.
  bool tutorialComplete() const { return isRailCompleted(BATTLE_THREE_TRIGGERED_RAIL); }
  bool homePageUnlocked() const;
  // A rail that the server does not know counts as complete: no step of it could be confirmed.
  bool isRailCompleted(int rail) const;

  TutorialRail* getRail(int rail) const;  // or none
  TutorialRail* getActiveRail() const;    // the first that is not complete, or none

  // Shows the page on which the tutorial goes on; false when it leads nowhere.
  bool loadNextStep(const Zones& progress);
  // Goes on with the tutorial on a screen that has just been shown.
  void continueTutorialRail(DisplayObject* screen);

 private:
  void sendStepsToServer() const;
  void onTutorialStepCompleted(DALCEvent& message);

  std::vector<Ref<TutorialRail>> tutorialRails_;  // by their ids
};
