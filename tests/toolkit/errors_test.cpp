#include "Screen.h"
#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "model/error/ErrorTracker.h"

namespace {

using namespace EsConstants;
using testing::ElementsAre, testing::HasSubstr;

struct Errors : Screen {
  Errors() {
    reports.clear();
    DataAccess::transport = [](const ServerObject& request) {
      reports.push_back(request.getObjects(ERR_LOG_LIST));
    };
  }
  ~Errors() override { DataAccess::transport = ServerPlugin::send; }

  void fail(const std::string& what, int times = 1) {
    for (int i = 0; i < times; ++i) tracker.trackError(std::runtime_error(what));
  }
  // Returns the error counts in each report.
  static std::vector<std::vector<int>> counts() {
    std::vector<std::vector<int>> all;
    for (const auto& report : reports) {
      all.emplace_back();
      for (const ServerObject& log : report) all.back().push_back(log.getInteger(ERR_LOG_COUNT));
    }
    return all;
  }

  // Stack traces name the program of each function.
  static constexpr const char* THIS_PROGRAM = "test_toolkit";
  static inline std::vector<std::vector<ServerObject>> reports;
  ErrorTracker tracker;
};

// The first report contains one error, the second two and the third three.
TEST_F(Errors, AreReportedInGrowingBatches) {
  for (const char* error : {"a", "b", "c", "d", "e", "f"}) fail(error);

  EXPECT_THAT(counts(), ElementsAre(ElementsAre(1), ElementsAre(1, 1), ElementsAre(1, 1, 1)));
}

TEST_F(Errors, AreCountedInsteadOfRepeated) {
  fail("a");  // reported at once
  fail("b", 2);

  EXPECT_THAT(counts(), ElementsAre(ElementsAre(1), ElementsAre(2)));
}

// Long texts are cut, so errors that differ only at the end look the same.
TEST_F(Errors, CountAsEqualIfTheirLongTextsBeginAlike) {
  const std::string beginning(3000, 'x');
  fail("a");  // reported at once

  fail(beginning + "1");
  fail(beginning + "2");

  EXPECT_THAT(counts().back(), ElementsAre(2));
}

TEST_F(Errors, AreNoLongerReportedAfterNineTimes) {
  fail("a", 500);

  ASSERT_EQ(reports.size(), 9u + 1);
  ASSERT_EQ(reports.back().size(), 1u);
  const ServerObject& last = reports.back()[0];
  EXPECT_EQ(last.getInteger(ERR_LOG_TYPE), ErrorLog::CLIENT_ERROR_OVERFLOW);
  // The nine batches contain 1 + 2 + 3 + 5 + 10 + 25 + 25 + 50 + 50 errors.
  EXPECT_THAT(last.getString(ERR_LOG_CONTEXT), testing::EndsWith("Reports = 171"));
}

TEST_F(Errors, WaitForConnection) {
  Droskans::setDisconnected(true);
  fail("a", 4);
  EXPECT_TRUE(reports.empty());

  Droskans::setDisconnected(false);
  fail("b");
  const auto fourOfAAndOneOfB = ElementsAre(4, 1);
  EXPECT_THAT(counts(), ElementsAre(fourOfAAndOneOfB));  // in a single report
}

// The standard library throws this error in a function of its own, so the trace must begin there
// and not in the test.
TEST_F(Errors, ContainStackTraceOfLineThatThrew) {
  try {
    std::map<int, int>().at(1);
  } catch (const std::exception& error) {
    tracker.trackError(error);
  }

  const std::string trace = reports.at(0)[0].getString(ERR_LOG_STACK_TRACE);
  EXPECT_THAT(trace, HasSubstr("out_of_range: map::at\nversion 1."));
  EXPECT_THAT(trace, HasSubstr("__throw_out_of_range"));
}

// A crash is written to the player's folder, and the next run of the game reports it.
struct Crashes : Errors {
  Crashes() { setenv("XDG_DATA_HOME", folder.c_str(), 1); }
  ~Crashes() override {
    std::filesystem::remove_all(folder);
    unsetenv("XDG_DATA_HOME");
  }
  const std::string folder = testing::TempDir() + "crashed";
};

// Calls itself until the stack is full. The compiler can't remove the volatile array.
int overflowStack(int depth) {
  volatile char frame[1000] = {};
  return depth < 0 ? 0 : overflowStack(depth + 1) + frame[0];
}

TEST_F(Crashes, AreReportedOnceByNextRun) {
  volatile int* nowhere = nullptr;
  const struct {
    std::string signal;
    std::function<void()> crash;
  } cases[] = {{"SEGV", [&] { *nowhere = 1; }},
               {"SEGV", [] { overflowStack(0); }},
               {"ABRT", [] { std::abort(); }},
               {"FPE", [] { raise(SIGFPE); }}};
  for (const auto& [signal, crash] : cases) {
    const auto runUntilCrash = [&crash] {
      ErrorTracker::keepCrashes();
      crash();
    };
    EXPECT_DEATH(runUntilCrash(), "");  // in a process of its own

    reports.clear();
    ErrorTracker::reportCrash();
    ErrorTracker::reportCrash();  // nothing is left for the run after the next

    ASSERT_EQ(reports.size(), 1u);
    const std::string trace = reports[0][0].getString(ERR_LOG_STACK_TRACE);
    EXPECT_THAT(trace, testing::StartsWith("signal " + signal + "\nversion 1."));
    EXPECT_THAT(trace, HasSubstr(THIS_PROGRAM));
  }
}

TEST_F(Errors, ContainTypeAndContext) {
  tracker.trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");

  const ServerObject& log = reports.at(0)[0];
  EXPECT_EQ(log.getInteger(ERR_LOG_TYPE), ErrorLog::BATTLE_ERROR);
  EXPECT_EQ(log.getString(ERR_LOG_CONTEXT), "No victory");
}

// Each tracker reports its first error at once.
TEST_F(Errors, ContainStackTraceOfEventOnlyOnRequest) {
  constexpr bool withTrace = true;

  ErrorTracker().trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");
  ErrorTracker().trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory", withTrace);

  const ServerObject &bare = reports.at(0)[0], &traced = reports.at(1)[0];
  EXPECT_FALSE(bare.has(ERR_LOG_STACK_TRACE));
  EXPECT_THAT(traced.getString(ERR_LOG_STACK_TRACE), HasSubstr(THIS_PROGRAM));
}

TEST_F(Errors, OmitEmptyContext) {
  tracker.trackErrorEvent(ErrorLog::ANALYTICS_ERROR, "");

  EXPECT_FALSE(reports.at(0)[0].has(ERR_LOG_CONTEXT));
}

}  // namespace
