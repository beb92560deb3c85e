#pragma once

#include <nlohmann/json.hpp>

#include "runtime/net/ServerObject.h"

namespace localserver {

// Players and replies are JSON objects with the same keys as messages, so that stored values can be
// sent unchanged.
using Json = nlohmann::json;

inline ServerObject toServerObject(Json object) { return ServerObject(std::move(object)); }

// Formats a time in UTC, such as "2024-05-31 18:00:00".
std::string dateText(double milliseconds);
// Parses a date in the format of dateText(). Returns NaN if the text is malformed.
double dateOf(const std::string& text);

}  // namespace localserver
