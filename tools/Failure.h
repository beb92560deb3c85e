#pragma once

#include <string>

// Called before the Driver throws this error, while the game and the test's stack still exist.
inline void (*onDriverFailure)(const std::string& error) = nullptr;
