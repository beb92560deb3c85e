#pragma once

#include "es/ServerObject.h"
#include "runtime/core/Errors.h"

// Goes through a list of a message, if it is there. An entry that can't be read is reported and
// does not cost the others.
template <class Read>
void eachObject(const ServerObject& message, std::string_view key, Read read) {
  if (!message.has(key)) return;
  for (const ServerObject& entry : message.getObjects(key)) guarded([&] { read(entry); });
}
