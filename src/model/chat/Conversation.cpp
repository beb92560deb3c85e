/*
 * Appends a line, drops the oldest beyond the limit and notifies listeners.
 */
#include "model/chat/Conversation.h"

#include "runtime/display/Events.h"

void Conversation::addText(const std::string& line) {
  lines_.push_back(line);
  if (lines_.size() > MAX_LINES) lines_.pop_front();
  dispatch(event::change);
}
