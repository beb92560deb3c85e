#include "model/chat/Conversation.h"

#include "runtime/display/Events.h"

void Conversation::addText(const std::string& line) {
  if (!text_.empty()) text_ += "<br>";
  text_ += line;
  dispatch(event::change);
}
