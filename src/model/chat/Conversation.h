#pragma once

#include <string>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"

// The private lines exchanged with one other player since the log-in. It raises event::change for
// each new line.
class Conversation : public Dispatcher {
 public:
  Conversation(Point point, int charID, std::string name, std::string text = "")
      : point_(point), charID_(charID), name_(std::move(name)), text_(std::move(text)) {}

  Point point() const { return point_; }  // where its window opens
  int charID() const { return charID_; }
  const std::string& name() const { return name_; }
  const std::string& text() const { return text_; }  // marked up
  void addText(const std::string& line);

 private:
  Point point_;
  int charID_;
  std::string name_, text_;
};
