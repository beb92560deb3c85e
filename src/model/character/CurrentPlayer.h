#pragma once

#include "model/character/Character.h"

// For what runs only while somebody is logged in.
inline Character& player() { return *Character::current(); }
