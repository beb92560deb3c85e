#pragma once

#include <string>

// Called before the Driver throws this error, while the game and the test's stack are still there.
inline void (*onDriverFailure)(const std::string& error) = nullptr;
