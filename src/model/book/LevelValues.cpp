/*
 * Keeps one value for each listed level in a map sorted by level, an order on which the searches
 * depend.
 */
#include "model/book/LevelValues.h"

#include <algorithm>

LevelValues::LevelValues(const XMLReader::Elements& levels, const char* child,
                         const char* attribute) {
  // If a level is listed twice, the later element wins.
  for (const pugi::xml_node& level : levels)
    values_[XMLReader::integer(level, "level")] = XMLReader::integer(level.child(child), attribute);
}

int LevelValues::at(int level) const {
  // With the values 10 from level 1 and 20 from level 5, at(4) finds level 5 here and steps back
  // to 10. For at(0), there is nothing to step back to.
  const auto above = values_.upper_bound(level);
  return above == values_.begin() ? 0 : std::prev(above)->second;
}

int LevelValues::nonZeroAt(int level, int lowest) const {
  int latest = 0;
  for (const auto& [each, value] : values_) {  // sorted by level
    const bool inRange = lowest <= each && each <= level;
    // With 10 at level 1 and 0 at level 3, nonZeroAt(4) gives 10, where at(4) gives 0.
    if (inRange && value != 0) latest = value;
  }
  return latest;
}

int LevelValues::highest() const {
  // Starting from 0 means that the result is 0 if the map is empty or all values are negative.
  int highest = 0;
  for (const auto& [level, value] : values_) highest = std::max(highest, value);
  return highest;
}

int LevelValues::firstLevelAbove(int value) const {
  // Searches in order of level, so it finds the lowest matching level even if the values don't
  // rise steadily.
  const auto found =
      std::ranges::find_if(values_, [=](const auto& entry) { return entry.second > value; });
  return found == values_.end() ? 0 : found->first;
}
