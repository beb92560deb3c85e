#pragma once

#include "model/character/Character.h"

// Returns the current player. Call this only while a player is logged in.
inline Character& player() { return *Character::current(); }
