#pragma once

#include <string>
#include <vector>

// What was found wrong in the static data; staff players see it after the log-in.
std::vector<std::string>& staffWarnings();
void warnStaff(const std::string& text);
