#include <SDL_messagebox.h>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <unistd.h>

#include "Droskans.h"
#include "Preloader.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorTracker.h"
#include "runtime/art/Art.h"
#include "runtime/core/Flaws.h"
#include "runtime/device/Credentials.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Window.h"
#include "ui/utility/Memory.h"

namespace {

// Starts the game behind the splash. Returns the exception if that fails, because the main loop
// would only log it and leave the splash on the screen.
std::exception_ptr startGame(const Ref<Stage>& stage, const AppInfo::Parameters& parameters) {
  try {
    Droskans::init(stage, parameters);
    return nullptr;
  } catch (...) {
    return std::current_exception();
  }
}

// Opens the game's window and runs until it closes. Throws if the game can't start.
void play(const AppInfo::Parameters& parameters) {
  const auto stage = make<Stage>(1200, 720);
  const auto window = make<Window>(stage, AppInfo::GAME_NAME());
  window->setIcon(*Art::create("Preloader")->snapshot(0.25));

  std::exception_ptr failure;
  Preloader::show(*stage, [&] {
    // Limit the drawing time per frame only now, so that the splash is sharp from its first frame.
    Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
    failure = startGame(stage, parameters);
    if (failure) window->close();
  });
  window->run();
  if (failure) std::rethrow_exception(failure);
}

void showFailure(const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());

  // Also show the error in a message box, because players who started the game from the desktop
  // can't see the terminal. Scripts set SDL_VIDEODRIVER, and nobody would close the box for them.
  const bool hasTerminal = isatty(STDERR_FILENO);
  const bool isScript = std::getenv("SDL_VIDEODRIVER");
  if (hasTerminal || isScript) return;
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, AppInfo::GAME_NAME().c_str(), error.what(),
                           nullptr);
}

}  // namespace

int main(int count, char** arguments) {
  Util::tuneMemory();
  Credentials::service = &Credentials::SYSTEM;
  ErrorTracker::keepCrashes();
  catchFlaws([](const std::string& flaw) { std::fprintf(stderr, "%s\n", flaw.c_str()); });

  try {
    AppInfo::loadSettings();
    play(AppInfo::readArguments(count, arguments));
    return 0;
  } catch (const std::exception& error) {
    showFailure(error);
    return 1;
  }
}
