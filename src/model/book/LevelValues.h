#pragma once

#include <limits>
#include <map>

#include "model/xml/XMLReader.h"

// Numbers that come with a level, such as what a building yields. A level without one of its own
// has that of the level below.
class LevelValues {
 public:
  LevelValues() = default;
  // From elements with a "level", each with its number in an attribute of a child.
  LevelValues(const XMLReader::Elements& levels, const char* child, const char* attribute);

  bool empty() const { return values_.empty(); }
  int at(int level) const;  // 0 below the first
  // The same where 0 counts as no number, and no level below `lowest` counts.
  int nonZeroAt(int level, int lowest = std::numeric_limits<int>::min()) const;
  int highest() const;                   // the largest number
  int firstLevelAbove(int value) const;  // with a number above this one; 0 when none has

 private:
  std::map<int, int> values_;
};
