#pragma once

#include <exception>
#include <string>
#include <vector>

#include "es/ServerObject.h"

// One kind of error, and how often it came.
class ErrorLog {
 public:
  enum Type { STACK_TRACE = 1, BATTLE_ERROR = 2, ANALYTICS_ERROR = 3, CLIENT_ERROR_OVERFLOW = 100 };

  ErrorLog(Type type, const std::string& error, const std::string& context);

  bool matches(const ErrorLog& other) const;
  void addCount(int more = 1) { count_ += more; }
  int count() const { return count_; }
  ServerObject toEsObject() const;

 private:
  Type type_;
  std::string error_, context_;
  int count_ = 1;
};

// Tells the game server what went wrong here: every error that nothing else caught, and what the
// features report. Repeats are counted, and the reports grow rarer until the last one.
class ErrorTracker {
 public:
  // From now on hears of every uncaught error.
  void start();

  // From now on a crash of the program leaves its version and its stack in the player's storage,
  // and then takes its usual way.
  static void keepCrashes();
  // Sends what an earlier run has left there. It counts towards no report of this one.
  static void reportCrash();

  void trackError(const std::exception& error);
  // May tell from where it was called.
  void trackErrorEvent(ErrorLog::Type type, const std::string& context, bool withStack = false);

  int totalBugCount() const { return total_; }

 private:
  void track(const ErrorLog& log);
  void sendBatch();

  std::vector<ErrorLog> unsent_;
  int unsentTotal_ = 0, total_ = 0;
  std::size_t reports_ = 0;
};
