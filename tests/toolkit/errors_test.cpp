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

  static inline std::vector<std::vector<ServerObject>> reports;
  ErrorTracker tracker;
};

TEST_F(Errors, AreReportedInGrowingBatchesWithCounts) {
  const std::string long1 = std::string(3000, 'x') + "1", long2 = std::string(3000, 'x') + "2";

  fail("a");     // reported at once
  fail("b", 2);  // reported together
  fail("a");
  fail(long1);
  fail(long2);  // counts as the same error, because long texts are cut

  EXPECT_THAT(counts(), ElementsAre(ElementsAre(1), ElementsAre(2), ElementsAre(1, 2)));
}

TEST_F(Errors, AreNoLongerReportedAfterNineTimes) {
  fail("a", 500);
  ASSERT_EQ(reports.size(), 10u);
  ASSERT_EQ(reports.back().size(), 1u);
  const ServerObject& last = reports.back()[0];
  EXPECT_EQ(last.getInteger(ERR_LOG_TYPE), ErrorLog::CLIENT_ERROR_OVERFLOW);
  EXPECT_THAT(last.getString(ERR_LOG_CONTEXT), testing::EndsWith("Reports = 171"));
}

TEST_F(Errors, WaitForConnection) {
  Droskans::setDisconnected(true);
  fail("a", 4);
  EXPECT_TRUE(reports.empty());

  Droskans::setDisconnected(false);
  fail("b");
  EXPECT_THAT(counts(), ElementsAre(ElementsAre(4, 1)));
}

TEST_F(Errors, ContainStackTrace) {
  try {
    std::map<int, int>().at(1);
  } catch (const std::exception& error) {
    tracker.trackError(error);
  }
  EXPECT_THAT(
      reports.at(0)[0].getString(ERR_LOG_STACK_TRACE),
      AllOf(HasSubstr("out_of_range: map::at\nversion 1."), HasSubstr("__throw_out_of_range")));
}

TEST_F(Errors, OfCrashAreReportedOnceByNextRun) {
  const std::string folder = testing::TempDir() + "crashed";  // created at the first start
  setenv("XDG_DATA_HOME", folder.c_str(), 1);
  volatile int* nowhere = nullptr;
  static int (*const recur)(int) = [](int depth) { return depth < 0 ? 0 : recur(depth + 1) + 1; };
  const std::pair<const char*, std::function<void()>> crashes[] = {
      {"SEGV", [&] { *nowhere = 1; }},
      {"SEGV", [] { recur(0); }},
      {"ABRT", [] { std::abort(); }},
      {"FPE", [] { raise(SIGFPE); }},
  };
  for (const auto& [signal, crash] : crashes) {
    EXPECT_DEATH((ErrorTracker::keepCrashes(), crash()), "");
    reports.clear();
    for (int run = 0; run < 2; ++run) ErrorTracker::reportCrash();
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_THAT(reports[0][0].getString(ERR_LOG_STACK_TRACE),
                AllOf(testing::StartsWith(std::string("signal ") + signal + "\nversion 1."),
                      HasSubstr("test_toolkit")));
  }
  std::filesystem::remove_all(folder);
  unsetenv("XDG_DATA_HOME");
}

TEST_F(Errors, ContainTypeAndContext) {
  tracker.trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");

  const ServerObject& log = reports.at(0)[0];
  EXPECT_EQ(log.getInteger(ERR_LOG_TYPE), ErrorLog::BATTLE_ERROR);
  EXPECT_EQ(log.getString(ERR_LOG_CONTEXT), "No victory");
}

TEST_F(Errors, ContainStackTraceOfEventOnlyOnRequest) {
  constexpr bool withTrace = true;
  tracker.trackErrorEvent(ErrorLog::BATTLE_ERROR, "No victory");
  tracker.trackErrorEvent(ErrorLog::ANALYTICS_ERROR, "", withTrace);
  tracker.trackErrorEvent(ErrorLog::ANALYTICS_ERROR, "");

  const ServerObject &battle = reports.at(0)[0], &traced = reports.at(1)[0];
  const ServerObject& bare = reports.at(1)[1];
  EXPECT_FALSE(battle.has(ERR_LOG_STACK_TRACE));
  EXPECT_THAT(traced.getString(ERR_LOG_STACK_TRACE), HasSubstr("test_toolkit"));
  EXPECT_FALSE(bare.has(ERR_LOG_STACK_TRACE));
  EXPECT_FALSE(bare.has(ERR_LOG_CONTEXT));
}

}  // namespace
