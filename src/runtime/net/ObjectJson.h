#pragma once

#include <nlohmann/json.hpp>

#include "runtime/net/ServerObject.h"

// All that it holds, secrets too: for comparing, never for a log.
nlohmann::json toJson(const ServerObject& object);
