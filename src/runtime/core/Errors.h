#pragma once

#include <exception>
#include <functional>
#include <stdexcept>
#include <string>

#include "runtime/core/Object.h"

// Sets the handler for uncaught exceptions. By default, they are written to standard error.
void catchErrors(std::function<void(const std::exception&)> catcher);
void reportError(const std::exception& error) noexcept;
inline void reportError(const std::string& text) noexcept { reportError(std::runtime_error(text)); }

// Runs a handler and reports any exception that it throws. Objects that the handler removes stay
// alive until it returns.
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
