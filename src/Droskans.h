#pragma once

#include <map>
#include <string>

#include "runtime/core/Geometry.h"
#include "runtime/core/Object.h"

class ErrorTracker;
class GameContainer;
class Pixels;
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

  static Rect BOUNDS();          // the visible design area
  static Point CENTER();         // its middle
  static double STAGE_SCALE();   // pixels for each design unit
  static double SCREEN_SCALE();  // how far the design area is stretched
  static bool ACTIVE();          // the player is here, and not in another window
  // Between a lost connection and the player's "Reconnect".
  static bool DISCONNECTED();
  static void setDisconnected(bool disconnected);

  // Puts the empty root container on the stage and keeps it fitted to its size.
  static void enterStage(const Ref<Stage>& stage);
  // Puts the game on the stage and starts it with the launch parameters.
  static void init(const Ref<Stage>& stage,
                   const std::map<std::string, std::string, std::less<>>& parameters);
  // Takes everything down again; tests start the game more than once.
  static void shutDown();

  // Asks whether to leave the game, or takes the question back.
  static void exitGame();
  // Ends the application, and the stage raises `close`. A web page around it is reloaded instead.
  static void close();
  static void doConnectionClosed(
      const std::string& message = "You have been disconnected from the server.");

  static void toggleFullscreen(bool on);
  // "low", "medium" or "best", in any letter case
  static void setGraphics(const std::string& quality);
  static Ref<Pixels> getScreenshot();
  // Saves a picture of the screen as the next free Screenshot….png in the user's pictures, and says
  // where it lies.
  static void takeScreenshot();
  static void toggleFPS();
  // Shows a text at the upper left, until the next one.
  static void debug(const std::string& text);

 private:
  static void updateBounds();
  static void askPageForSession();
  static void fetchAccount();
  static void refuseStart();
  static void create();
  static void initNative();
  static void checkNetwork();
  static void startSession(bool showTitle);
  static void endRelog();
  // A message whose button is the only way on, also while disconnected.
  static void showWayOn(const std::string& title, const std::string& message, const char* caption,
                        void (*go)());
  static void reconnect();
  static void onDataUpdate();
  static void onKeyUp(int code);
  static void onBack();
};
