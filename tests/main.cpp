#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <execinfo.h>
#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>
#include <iostream>
#include <link.h>
#include <unistd.h>

#include "runtime/core/Loop.h"
#include "runtime/display/Window.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"
#include "tools/Failure.h"
#include "tools/ScriptDate.h"

#if __has_feature(address_sanitizer)
#include <sanitizer/lsan_interface.h>
#endif

namespace {

// The call stack and the screen at the moment of a failure.
struct Scene {
  std::string error, traces;  // empty unless the driver failed
  std::vector<void*> calls = std::vector<void*>(200);
  Ref<Pixels> screen = Window::current()->screenshot();

  Scene() { calls.resize(backtrace(calls.data(), calls.size())); }

  // Prints the calls from files in tests/, innermost first.
  void printLines() const {
    std::ostringstream command;
    command << "addr2line -e /proc/" << getpid() << "/exe";
    for (void* call : calls) {
      Dl_info ignored;
      link_map* file = nullptr;
      dladdr1(call, &ignored, reinterpret_cast<void**>(&file), RTLD_DL_LINKMAP);
      if (file && !*file->l_name)  // the program itself, not a library
        command << " " << static_cast<void*>(static_cast<char*>(call) - file->l_addr - 1);
    }
    command << R"( | sed -n '/main\.cpp/d; s/ (.*//; s|.*/tests/|  at tests/|p')";
    std::cout << std::flush;
    (void)std::system(command.str().c_str());
  }
};

// Adds the call stack and a picture of the screen to each failure while a game is running.
class FailureReport : public testing::EmptyTestEventListener {
 public:
  // Called before the driver throws, while the game still exists. Doesn't report a failure yet,
  // because the test may expect the error.
  static void keepScene(const std::string& error) {
    testing::TestPartResultArray results;
    const testing::ScopedFakeTestPartResultReporter reporter(&results);
    SUCCEED();  // GoogleTest appends the traces to this message
    scene_.emplace();
    scene_->error = error;
    scene_->traces = results.GetTestPartResult(0).message();
    scene_->traces.erase(0, sizeof "Succeeded");
  }

 private:
  // Stores the name here, because GoogleTest holds a lock during OnTestPartResult.
  void OnTestStart(const testing::TestInfo& test) override {
    name_ = std::string(test.test_suite_name()) + "." + test.name();
    failures_ = 0;
  }

  void OnTestPartResult(const testing::TestPartResult& result) override {
    if (!result.failed() || failures_ == 10) return;  // a loop may fail a thousand times
    if (!scene_ || !std::strstr(result.message(), scene_->error.c_str())) {
      if (!Window::current()) return;
      scene_.emplace();
    }
    const auto file =
        Files::project("build/screens") / (name_ + "-" + std::to_string(++failures_) + ".png");
    const auto png = scene_->screen->encodePng();
    Files::write(file, {reinterpret_cast<const char*>(png.data()), png.size()});
    if (!scene_->traces.empty()) std::cout << scene_->traces << "\n";
    scene_->printLines();
    std::cout << "  picture: " << file.string() << "\n";
    scene_.reset();
  }

  void OnTestEnd(const testing::TestInfo&) override { scene_.reset(); }

  static inline std::optional<Scene> scene_;
  std::string name_;
  int failures_ = 0;
};

}  // namespace

int main(int count, char** arguments) {
  setenv("LC_ALL", "C.UTF-8", 1);       // keeps date formats the same everywhere
  setenv("TZ", "America/New_York", 0);  // reveals mix-ups with the server's UTC dates
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0);  // lets Ctrl+C stop the program
  // Tests change this variable while other threads read the environment, which is only safe if the
  // variable already exists.
  setenv("XDG_DATA_HOME", "", 0);
  // The leak check doesn't work with the threads of the software renderer.
  setenv("LP_NUM_THREADS", "0", 1);
  setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
  // Tests draw so little that optimising the shaders would take longer than it saves.
  setenv("GALLIVM_PERF", "nopt", 0);
  Loop::setWallClock(SCRIPT_DATE);
  testing::InitGoogleMock(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new FailureReport);
  onDriverFailure = FailureReport::keepScene;
  const int result = RUN_ALL_TESTS();
#if __has_feature(address_sanitizer)
  // Check for leaks here, because the automatic check runs while libraries are already shutting
  // down.
  __lsan_do_leak_check();
#endif
  return result;
}
