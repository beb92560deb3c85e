#include "model/error/ErrorTracker.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <fstream>
#include <iterator>
#include <optional>
#include <typeinfo>
#include <unistd.h>
#include <unwind.h>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Flaws.h"
#include "runtime/storage/Files.h"

namespace {

// The number of errors in each report. After the last report, errors are no longer sent.
constexpr int thresholds[] = {1, 2, 3, 5, 10, 25, 25, 50, 50};
constexpr int maxCharacters = 1950;

// Returns the first `maxCharacters` characters. Counts UTF-16 code units, as the server does.
std::string truncate(const std::string& text) {
  int units = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<unsigned char>(text[i]);
    const bool isInsideCharacter = (byte & 0xC0) == 0x80;
    if (isInsideCharacter) continue;

    const bool startsFourBytes = byte >= 0xF0;  // for example an emoji, which has two code units
    units += startsFourBytes ? 2 : 1;
    if (units > maxCharacters) return text.substr(0, i);
  }
  return text;
}

// The stack trace of the place where the object is created.
struct Stack {
  const void* error = nullptr;  // the exception thrown here, if any
  std::array<void*, 32> frames{};
  int count = 0;

  explicit Stack(const void* error = nullptr) : error(error) { _Unwind_Backtrace(addFrame, this); }

  // Called for each function on the stack, until it returns _URC_END_OF_STACK.
  static _Unwind_Reason_Code addFrame(_Unwind_Context* function, void* self) {
    Stack& stack = *static_cast<Stack*>(self);
    int isExact = 0;
    _Unwind_Ptr address = _Unwind_GetIPInfo(function, &isExact);
    const bool isFull = stack.count == std::ssize(stack.frames);
    if (address == 0 || isFull) return _URC_END_OF_STACK;

    // This is usually the instruction after a call, which often belongs to the next line. Go back
    // into the call.
    if (!isExact) --address;
    stack.frames[stack.count] = reinterpret_cast<void*>(address);
    ++stack.count;
    return _URC_NO_REASON;
  }

  // Returns the version and the stack trace. Use addr2line to find the source lines.
  std::string text() const {
    std::string text = "version " + AppInfo::getVersion() + "\n";
    char** names = backtrace_symbols(frames.data(), count);
    if (!names) return text;  // there is no memory left

    for (int i = 0; i < count; ++i) text += std::string(names[i]) + "\n";
    std::free(names);
    return text;
  }
};
thread_local std::optional<Stack> lastThrow;

// Allocated in advance because a crashing program can't allocate memory, and never destroyed
// because the program may crash while it exits.
std::string &crashFile = *new std::string, &version = *new std::string;
struct sigaction previousActions[NSIG];

// Writes the signal's name, the version and a stack trace to the crash file.
void writeCrashReport(int signal) {
  constexpr mode_t onlyForOwner = 0600;
  const int file = open(crashFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC, onlyForOwner);
  if (file < 0) return;

  const char* name = sigabbrev_np(signal);  // all signals of keepCrashes() have a name
  for (const char* text : {"signal ", name, "\nversion ", version.c_str(), "\n"}) {
    const bool written = write(file, text, std::strlen(text)) >= 0;
    if (!written) return;
  }
  const Stack stack;
  backtrace_symbols_fd(stack.frames.data(), stack.count, file);
}

// Called when the program crashes. Afterwards, the program ends as it would without this handler.
void keepCrash(int signal, siginfo_t* info, void*) {
  writeCrashReport(signal);

  sigaction(signal, &previousActions[signal], nullptr);
  // If a faulty instruction has caused the signal, it runs again now and causes the same signal. If
  // a process has sent the signal, raise it again.
  const bool wasSent = info->si_code <= 0;
  if (wasSent) raise(signal);
}

// Gives signal handlers a stack of their own. The normal stack may be full after endless recursion.
void reserveStackForSignals() {
  static char stack[1 << 16];
  const stack_t ownStack{.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
  sigaltstack(&ownStack, nullptr);
}

// Returns the content of a text file, or an empty string if it can't be read.
std::string contentOf(const std::string& file) {
  std::ifstream input(file);
  std::string content;
  std::getline(input, content, '\0');  // reads everything, because texts contain no null character
  return content;
}

// Returns the stack trace of the line that threw the error. If the error wasn't the last one thrown
// on this thread, returns the trace of the caller instead.
std::string traceOf(const std::exception& error) {
  // `error` may be only a part of the exception object. This cast returns the whole object, as seen
  // by __cxa_throw().
  const void* thrownObject = dynamic_cast<const void*>(&error);
  const bool wasThrownLast = lastThrow && lastThrow->error == thrownObject;
  return wasThrownLast ? lastThrow->text() : Stack().text();
}

}  // namespace

// Replaces the C++ library's function, to save the stack trace before the exception is caught.
void __cxxabiv1::__cxa_throw(void* error, std::type_info* type, void (*destroy)(void*)) {
  lastThrow.emplace(error);
  static const auto next =
      reinterpret_cast<decltype(&__cxa_throw)>(dlsym(RTLD_NEXT, "__cxa_throw"));
  next(error, type, destroy);
  std::abort();
}

ErrorLog::ErrorLog(Type type, const std::string& error, const std::string& context)
    : type_(type), error_(truncate(error)), context_(truncate(context)) {}

bool ErrorLog::matches(const ErrorLog& other) const {
  return type_ == other.type_ && error_ == other.error_ && context_ == other.context_;
}

ServerObject ErrorLog::toEsObject() const {
  ServerObject object;
  object.setInteger(EsConstants::ERR_LOG_TYPE, type_);
  if (!error_.empty()) object.setString(EsConstants::ERR_LOG_STACK_TRACE, error_);
  if (!context_.empty()) object.setString(EsConstants::ERR_LOG_CONTEXT, context_);
  object.setInteger(EsConstants::ERR_LOG_COUNT, count_);
  return object;
}

void ErrorTracker::start() {
  catchErrors([this](const std::exception& error) { trackError(error); });
}

void ErrorTracker::keepCrashes() {
  reserveStackForSignals();

  crashFile = Files::storage("crash");
  version = AppInfo::getVersion();
  std::error_code error;  // a failure only prevents crash reports
  std::filesystem::create_directories(Files::storage(""), error);

  struct sigaction action {};
  action.sa_sigaction = keepCrash;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  for (const int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT})
    sigaction(signal, &action, &previousActions[signal]);
}

void ErrorTracker::reportCrash() {
  const std::string file = Files::storage("crash");
  const std::string report = contentOf(file);

  // Don't send a report that can't be deleted. Otherwise, it would be sent after each start.
  const bool deleted = std::remove(file.c_str()) == 0;
  if (deleted && !report.empty())
    CharacterDALC::doSendErrorReport({ErrorLog(ErrorLog::STACK_TRACE, report, "").toEsObject()});
}

void ErrorTracker::trackError(const std::exception& error) {
  noteFlaw(std::string("error report: ") + error.what());

  const std::string description = std::string(typeid(error).name()) + ": " + error.what();
  const std::string noContext;
  track({ErrorLog::STACK_TRACE, description + "\n" + traceOf(error), noContext});
}

void ErrorTracker::trackErrorEvent(ErrorLog::Type type, const std::string& context,
                                   bool withStack) {
  noteFlaw("error report: " + context);
  track({type, withStack ? Stack().text() : "", context});
}

void ErrorTracker::track(const ErrorLog& log) {
  const bool mayReport = reports_ < std::size(thresholds);
  if (!mayReport) return;

  addToBatch(log);
  // While disconnected, keep adding errors to the batch.
  const bool batchIsFull = unsentTotal_ >= thresholds[reports_];
  if (!batchIsFull || Droskans::DISCONNECTED()) return;

  sendBatch();
  ++reports_;
  const bool wasLastReport = reports_ == std::size(thresholds);
  if (wasLastReport) announceEnd();
}

void ErrorTracker::addToBatch(const ErrorLog& log) {
  ++total_;
  ++unsentTotal_;
  const auto same =
      std::ranges::find_if(unsent_, [&](const ErrorLog& unsent) { return unsent.matches(log); });
  if (same == unsent_.end())
    unsent_.push_back(log);
  else
    same->addCount();
}

void ErrorTracker::announceEnd() {
  const std::string errorCount = std::to_string(total_);
  unsent_.emplace_back(
      ErrorLog::CLIENT_ERROR_OVERFLOW, "",
      "The client has hit the max limit of bug reports per session. Reports = " + errorCount);
  sendBatch();
}

void ErrorTracker::sendBatch() {
  std::vector<ServerObject> report;
  for (const ErrorLog& each : unsent_) report.push_back(each.toEsObject());
  unsent_.clear();
  unsentTotal_ = 0;
  CharacterDALC::doSendErrorReport(std::move(report));
}
