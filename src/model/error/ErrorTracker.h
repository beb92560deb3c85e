#pragma once

#include <exception>
#include <string>
#include <vector>

#include "es/ServerObject.h"

// An error and the number of times it occurred.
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

// Reports errors to the game server, including all uncaught exceptions. Combines repeated errors,
// and limits the number of reports.
class ErrorTracker {
 public:
  // Starts tracking uncaught exceptions.
  void start();

  // Installs signal handlers that save the version and a stack trace when the program crashes.
  static void keepCrashes();
  // Sends the crash report saved by an earlier run, if any.
  static void reportCrash();

  void trackError(const std::exception& error);
  // If `withStack` is true, the report contains the stack trace of the caller.
  void trackErrorEvent(ErrorLog::Type type, const std::string& context, bool withStack = false);

  int totalBugCount() const { return total_; }

 private:
  void track(const ErrorLog& log);
  void addToBatch(const ErrorLog& log);
  void sendBatch();
  void announceEnd();  // tells the server that no more errors will be reported

  std::vector<ErrorLog> unsent_;
  int unsentTotal_ = 0, total_ = 0;
  std::size_t reports_ = 0;
};
