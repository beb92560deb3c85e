#pragma once

#include "tools/Driver.h"
#include "tools/Words.h"

// Runs the command `as NAME …` of a script, without its first word, and returns its output.
std::string playAsAnother(Driver& game, Words& words);
