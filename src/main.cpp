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

int main(int count, char** arguments) {
  Util::tuneMemory();
  Credentials::service = &Credentials::SYSTEM;
  ErrorTracker::keepCrashes();
  catchFlaws([](const std::string& flaw) { std::fprintf(stderr, "%s\n", flaw.c_str()); });
  try {
    AppInfo::loadSettings();
    const auto parameters = AppInfo::readArguments(count, arguments);
    const auto stage = make<Stage>(1200, 720);
    const auto window = make<Window>(stage, AppInfo::GAME_NAME());
    window->setIcon(*Art::create("Preloader")->snapshot(0.25));
    std::exception_ptr failure;
    Preloader::show(*stage, [&] {
      Painter::shared().setFrameBudget(Painter::PLAYER_FRAME_BUDGET);  // the splash itself is sharp
      try {
        Droskans::init(stage, parameters);
      } catch (...) {  // the loop would only report it, and the splash stay
        failure = std::current_exception();
        window->close();
      }
    });
    window->run();
    if (failure) std::rethrow_exception(failure);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    // For whoever has clicked on the game. Scripts name the driver, and would wait for ever.
    if (!isatty(STDERR_FILENO) && !std::getenv("SDL_VIDEODRIVER"))
      SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, AppInfo::GAME_NAME().c_str(), error.what(),
                               nullptr);
    return 1;
  }
}
