#pragma once

#include <deque>
#include <string>

#include "runtime/core/Dispatcher.h"

// The private lines exchanged with one other player since the log-in. It raises event::change for
// each new line.
class Conversation : public Dispatcher {
 public:
  static constexpr int MAX_LINES = 100;  // anybody may whisper, and without end

  Conversation(int charID, std::string name) : charID_(charID), name_(std::move(name)) {}

  int charID() const { return charID_; }
  const std::string& name() const { return name_; }
  std::string draft;                                               // typed, and not sent yet
  const std::deque<std::string>& lines() const { return lines_; }  // marked up
  void addText(const std::string& line);

 private:
  int charID_;
  std::string name_;
  std::deque<std::string> lines_;
};
