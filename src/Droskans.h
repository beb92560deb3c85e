#pragma once

#include <string>

#include "runtime/core/Geometry.h"

class ErrorTracker;
class GameContainer;
class Project;
class SaveState;
class Stage;

// The root of the program, and the way to what lasts for the whole run. The root container measures
// in design units: the design of 800 x 480 stretched along one side to the screen's proportions.
class Droskans {
 public:
  static constexpr Rect DEFAULT_BOUNDS{0, 0, 800, 480};
  static constexpr Point DEFAULT_CENTER{400, 240};

  static Stage* STAGE();
  static GameContainer* CONTAINER();
  static Project* PROJECT();  // none before the first session
  static SaveState& SAVE_STATE();
  static ErrorTracker& ERROR_HANDLER();

  static Rect BOUNDS();         // the visible design area
  static Point CENTER();        // its middle
  static double STAGE_SCALE();  // pixels for each design unit
  static double SCREEN_SCALE();  // how far the design area is stretched
  // Between a lost connection and the player's "Reconnect".
  static bool DISCONNECTED();

  static void exitGame();
  static void close();
  static void doConnectionClosed(
      const std::string& message = "You have been disconnected from the server.");
};
