#pragma once

#include <deque>
#include <string>

#include "runtime/core/Dispatcher.h"

// The private messages exchanged with another player since logging in. Dispatches event::change for
// each new message.
class Conversation : public Dispatcher {
 public:
  static constexpr int MAX_LINES = 100;  // limits how much memory other players can fill

  Conversation(int charID, std::string name) : charID_(charID), name_(std::move(name)) {}

  int charID() const { return charID_; }
  const std::string& name() const { return name_; }
  std::string draft;                                               // typed, but not sent yet
  const std::deque<std::string>& lines() const { return lines_; }  // with markup
  void addText(const std::string& line);

 private:
  int charID_;
  std::string name_;
  std::deque<std::string> lines_;
};
