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

// The application. Starts the game and provides the objects that exist for its whole run. The root
// container uses design units: it measures 800 x 480, with one side extended to match the aspect
// ratio of the screen.
class Droskans {
 public:
  static constexpr Rect DEFAULT_BOUNDS{0, 0, 800, 480};
  static constexpr Point DEFAULT_CENTER{400, 240};

  static Stage* STAGE();
  static GameContainer* CONTAINER();
  static Project* PROJECT();  // null before the first session
  static SaveState& SAVE_STATE();
  static ErrorTracker& ERROR_HANDLER();

  static Rect BOUNDS();          // visible area in design units
  static Point CENTER();         // centre of BOUNDS()
  static double STAGE_SCALE();   // pixels per design unit
  static double SCREEN_SCALE();  // factor by which BOUNDS() is wider or taller than 800 x 480
  static bool ACTIVE();          // true if the game's window has focus
  // True from the time the connection is lost until the player presses "Reconnect".
  static bool DISCONNECTED();
  static void setDisconnected(bool disconnected);

  // Adds an empty root container to the stage and resizes it with the stage.
  static void enterStage(const Ref<Stage>& stage);
  // Adds the game to the stage and starts it with the launch parameters.
  static void init(const Ref<Stage>& stage,
                   const std::map<std::string, std::string, std::less<>>& parameters);
  // Destroys the game, so that tests can start it again.
  static void shutDown();

  // Asks whether to exit the game. Closes the dialog if it is already open.
  static void exitGame();
  // Dispatches `close` on the stage and exits. In a web page, reloads the page instead.
  static void close();
  static void doConnectionClosed(
      const std::string& message = "You have been disconnected from the server.");

  static void toggleFullscreen(bool on);
  // Sets the drawing quality to "low", "medium" or "best", ignoring case.
  static void setGraphics(const std::string& quality);
  static Ref<Pixels> getScreenshot();
  // Saves a screenshot in the user's pictures folder and shows its path.
  static void takeScreenshot();
  static void toggleFPS();
  // Shows debug text in the upper left corner.
  static void debug(const std::string& text);

 private:
  static void updateBounds();
  static void askPageForSession();
  static void fetchAccount();
  static void refuseStart();
  static void create();
  static void listenToStage();
  static void listenToServer();
  static void initNative();
  static void onWindowSettled();
  static void checkNetwork();
  static void startSession(bool showTitle = true);
  static void endRelog();
  // Shows a message with a single button, and calls `go` when the player presses it.
  static void showBlockingMessage(const std::string& title, const std::string& message,
                                  const char* caption, void (*go)());
  static void reconnect();
  static void onDataUpdate();
  static void onKeyUp(int code);
  static void onBack();
};
