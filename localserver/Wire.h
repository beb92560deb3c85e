#pragma once

#include <nlohmann/json.hpp>

#include "runtime/net/ServerObject.h"

namespace localserver {

// Players and replies are JSON objects with the keys of the wire, so that a stored value goes into
// a message as it is.
using Json = nlohmann::json;

inline ServerObject toServerObject(Json object) { return ServerObject(std::move(object)); }

// The form of dates in messages: UTC, such as "2024-05-31 18:00:00".
std::string dateText(double milliseconds);
// Back from that form; not-a-number for any other text.
double dateOf(const std::string& text);

}  // namespace localserver
