#pragma once

#include "tools/Driver.h"
#include "tools/Words.h"

// Runs a script command that starts with `as NAME`, and returns its output. The word `as` must
// already have been read.
std::string playAsAnother(Driver& game, Words& words);
