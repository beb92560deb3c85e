#pragma once

#include <limits>
#include <map>

#include "model/xml/XMLReader.h"

// Values that depend on a level, such as the output of a building. A level without a value has the
// value of the next lower level.
class LevelValues {
 public:
  LevelValues() = default;
  // Reads the "level" of each element, and its value from an attribute of the given child.
  LevelValues(const XMLReader::Elements& levels, const char* child, const char* attribute);

  bool empty() const { return values_.empty(); }
  int at(int level) const;  // 0 below the first level
  // Same as at(), but ignores zeros and levels below `lowest`.
  int nonZeroAt(int level, int lowest = std::numeric_limits<int>::min()) const;
  int highest() const;                   // the largest value
  int firstLevelAbove(int value) const;  // the first level with a larger value, or 0

 private:
  std::map<int, int> values_;
};
