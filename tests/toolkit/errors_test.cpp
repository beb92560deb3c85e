#include <map>
#include <unistd.h>

#include "Screen.h"
#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "model/error/ErrorTracker.h"

namespace {

using namespace EsConstants;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

struct Errors : Screen {
  using Report = std::vector<ServerObject>;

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
  // Returns the first error of the latest report.
  static const ServerObject& latestError() { return reports.back().at(0); }
  // Returns how often each error of a report has occurred.
  static std::vector<int> countsIn(const Report& report) {
    std::vector<int> counts;
    for (const ServerObject& error : report) counts.push_back(error.getInteger(ERR_LOG_COUNT));
    return counts;
  }

  // Stack traces name the program of each function.
  static constexpr const char* THIS_PROGRAM = "test_toolkit";
  static inline std::vector<Report> reports;
  ErrorTracker tracker;
};

TEST_F(Errors, AreReportedInGrowingBatches) {
  fail("a", 500);

  std::vector<int> batches;
  for (const Report& report : reports) batches.push_back(countsIn(report)[0]);
  constexpr int lastNote = 1;  // says that there will be no more reports
  EXPECT_THAT(batches, ElementsAre(1, 2, 3, 5, 10, 25, 25, 50, 50, lastNote));
}

TEST_F(Errors, EndWithNoteThatTellsTheirNumber) {
  fail("a", 500);

  const ServerObject& note = latestError();
  const std::string reported = std::to_string(tracker.totalBugCount());
  EXPECT_EQ(note.getInteger(ERR_LOG_TYPE), ErrorLog::CLIENT_ERROR_OVERFLOW);
  EXPECT_THAT(note.getString(ERR_LOG_CONTEXT), testing::EndsWith("Reports = " + reported));
}

// The first error is reported at once. The next two share a report.
struct NextTwoErrors : Errors {
  NextTwoErrors() { fail("first"); }
};

TEST_F(NextTwoErrors, AreListedIfTheyDiffer) {
  fail("a");
  fail("b");

  EXPECT_THAT(countsIn(reports.back()), ElementsAre(1, 1));
}

TEST_F(NextTwoErrors, AreCountedIfTheyAreEqual) {
  constexpr int times = 2;

  fail("a", times);

  EXPECT_THAT(countsIn(reports.back()), ElementsAre(times));
}

// Long texts are cut. Errors that differ only in the lost part are counted as the same.
TEST_F(NextTwoErrors, AreEqualIfTheirLongTextsBeginAlike) {
  const std::string longText(3000, 'x');

  fail(longText + "1");
  fail(longText + "2");

  constexpr int times = 2;
  EXPECT_THAT(countsIn(reports.back()), ElementsAre(times));
}

TEST_F(Errors, WaitForConnection) {
  constexpr int times = 4;
  Droskans::setDisconnected(true);
  fail("a", times);
  EXPECT_TRUE(reports.empty());

  Droskans::setDisconnected(false);
  fail("b");
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_THAT(countsIn(reports[0]), ElementsAre(times, 1));
}

// The standard library throws this error in a function of its own, where the trace must begin.
TEST_F(Errors, ContainStackTraceOfLineThatThrew) {
  try {
    std::map<int, int>().at(1);
  } catch (const std::exception& error) {
    tracker.trackError(error);
  }

  const std::string trace = reports.at(0)[0].getString(ERR_LOG_STACK_TRACE);
  EXPECT_THAT(trace, HasSubstr("__throw_out_of_range"));
}

TEST_F(Errors, ContainTypeMessageAndVersion) {
  tracker.trackError(std::out_of_range("no such pet"));

  const std::string trace = reports.at(0)[0].getString(ERR_LOG_STACK_TRACE);
  EXPECT_THAT(trace, HasSubstr("out_of_range: no such pet\nversion 1."));
}

// A crash is written to the player's folder, and the next run of the game reports it.
struct Crashes : Errors {
  Crashes() { setenv("XDG_DATA_HOME", folder.c_str(), 1); }
  ~Crashes() override {
    std::filesystem::remove_all(folder);
    unsetenv("XDG_DATA_HOME");
  }
  // Runs the game in a process of its own until it crashes.
  static void runUntil(const std::function<void()>& crash) {
    const auto run = [&] {
      ErrorTracker::keepCrashes();
      crash();
    };
    EXPECT_DEATH(run(), "");
  }
  // Returns what the next run of the game reports.
  static std::string reportAfter(const std::function<void()>& crash) {
    reports.clear();
    runUntil(crash);
    ErrorTracker::reportCrash();
    return latestError().getString(ERR_LOG_STACK_TRACE);
  }
  const std::string folder = testing::TempDir() + "crashed" + std::to_string(getpid());
};

// Calls itself until the stack is full. The compiler can't remove the volatile array.
int overflowStack(int depth) {
  volatile char frame[1000] = {};
  return depth < 0 ? 0 : overflowStack(depth + 1) + frame[0];
}

TEST_F(Crashes, AreReportedOnce) {
  runUntil([] { std::abort(); });

  ErrorTracker::reportCrash();
  ErrorTracker::reportCrash();

  EXPECT_EQ(reports.size(), 1u);
}

TEST_F(Crashes, AreReportedWithSignalAndStackTrace) {
  const std::string report = reportAfter([] { raise(SIGFPE); });

  EXPECT_THAT(report, StartsWith("signal FPE\nversion 1."));
  EXPECT_THAT(report, HasSubstr(THIS_PROGRAM));
}

TEST_F(Crashes, AreReportedAfterInvalidAccess) {
  volatile int* nowhere = nullptr;

  EXPECT_THAT(reportAfter([&] { *nowhere = 1; }), StartsWith("signal SEGV"));
}

TEST_F(Crashes, AreReportedAfterEndlessRecursion) {
  EXPECT_THAT(reportAfter([] { overflowStack(0); }), StartsWith("signal SEGV"));
}

TEST_F(Errors, ContainTypeAndContext) {
  tracker.trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");

  const ServerObject& log = reports.at(0)[0];
  EXPECT_EQ(log.getInteger(ERR_LOG_TYPE), ErrorLog::BATTLE_ERROR);
  EXPECT_EQ(log.getString(ERR_LOG_CONTEXT), "No victory");
}

// Each tracker reports its first error at once.
TEST_F(Errors, ContainStackTraceOfEventOnlyOnRequest) {
  ErrorTracker().trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");
  EXPECT_FALSE(latestError().has(ERR_LOG_STACK_TRACE));

  constexpr bool withTrace = true;
  ErrorTracker().trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory", withTrace);
  EXPECT_THAT(latestError().getString(ERR_LOG_STACK_TRACE), HasSubstr(THIS_PROGRAM));
}

TEST_F(Errors, OmitEmptyContext) {
  tracker.trackErrorEvent(ErrorLog::ANALYTICS_ERROR, "");

  EXPECT_FALSE(reports.at(0)[0].has(ERR_LOG_CONTEXT));
}

}  // namespace
