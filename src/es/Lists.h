#pragma once

#include <type_traits>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Errors.h"

// The entries of a list of a message, read one by one. Those that read as null name what no
// catalogue has any more, and are left out.
template <class Read>
auto readList(const ServerObject& message, std::string_view key, Read read) {
  std::vector<std::invoke_result_t<Read&, const ServerObject&>> list;
  for (const ServerObject& object : message.getObjects(key)) {
    auto entry = read(object);
    if constexpr (requires { entry == nullptr; })
      if (entry == nullptr) continue;
    list.push_back(std::move(entry));
  }
  return list;
}

// Goes through a list of a message. An entry that can't be read is reported and does not cost the
// others.
template <class Read>
void eachObject(const std::vector<ServerObject>& list, Read read) {
  for (const ServerObject& entry : list) guarded([&] { read(entry); });
}
// The same for a list that the server may leave out when it is empty.
template <class Read>
void eachObject(const ServerObject& message, std::string_view key, Read read) {
  if (message.has(key)) eachObject(message.getObjects(key), read);
}
