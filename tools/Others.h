#pragma once

#include "tools/Driver.h"
#include "tools/Words.h"

// The command `as NAME …` of a script, from the name on. Gives what it has to tell.
std::string playAsAnother(Driver& game, Words& words);
