#pragma once

#include <string>
#include <vector>

// Errors found in the static data. Players with staff rights see them after logging in.
std::vector<std::string>& staffWarnings();
void warnStaff(const std::string& text);
