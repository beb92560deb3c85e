/*
 * Points the two global clipboard functions at a string that tests can set and inspect.
 */
#pragma once

#include <string>
#include <utility>

#include "runtime/display/Clipboard.h"

// Replaces the system's clipboard until the end of a test.
class TestClipboard {
 public:
  explicit TestClipboard(std::string content = "") : content(std::move(content)) {
    // Both functions keep this object's address, so it must not move while they are installed.
    Clipboard::read = [this] { return this->content; };
    Clipboard::write = [this](const std::string& text) { this->content = text; };
  }
  ~TestClipboard() {
    Clipboard::read = systemRead_;
    Clipboard::write = systemWrite_;
  }

  std::string content;

 private:
  // Initialized before the constructor's body runs, so it still gets the earlier function.
  const decltype(Clipboard::read) systemRead_ = Clipboard::read;
  const decltype(Clipboard::write) systemWrite_ = Clipboard::write;
};
