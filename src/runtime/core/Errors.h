#pragma once

#include <exception>
#include <functional>
#include <stdexcept>
#include <string>

#include "runtime/core/Object.h"

// Where errors go that no handler caught. Without a catcher they are written to standard error.
void catchErrors(std::function<void(const std::exception&)> catcher);
void reportError(const std::exception& error) noexcept;
inline void reportError(const std::string& text) noexcept { reportError(std::runtime_error(text)); }

// Runs one handler: an exception is reported and ends only this handler, and objects that it
// removes live until it returns.
template <class F>
void guarded(F&& handler) noexcept {
  KeepAlive keep;
  try {
    handler();
  } catch (const std::exception& error) {
    reportError(error);
  } catch (...) {
    reportError("unknown error");
  }
}
