/*
 * Reports each warning through noteFlaw() and keeps it in one program-wide list.
 */
#include "model/xml/StaffWarnings.h"

#include "runtime/core/Flaws.h"

std::vector<std::string>& staffWarnings() {
  static std::vector<std::string> warnings;
  return warnings;
}

void warnStaff(const std::string& text) {
  noteFlaw("staff warning: " + text);
  staffWarnings().push_back(text);
}
