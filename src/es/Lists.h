#pragma once

#include <type_traits>
#include <vector>

#include "es/ServerObject.h"
#include "runtime/core/Errors.h"

// Reads a list in a message by calling `read` for each entry. Skips entries for which it returns
// null.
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

// Calls `read` for each entry. If one of them can't be read, reports the error and continues.
template <class Read>
void eachObject(const std::vector<ServerObject>& list, Read read) {
  for (const ServerObject& entry : list) guarded([&] { read(entry); });
}
// Same as above, but the list may be missing if it is empty.
template <class Read>
void eachObject(const ServerObject& message, std::string_view key, Read read) {
  if (message.has(key)) eachObject(message.getObjects(key), read);
}
