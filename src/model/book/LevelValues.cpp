#include "model/book/LevelValues.h"

#include <algorithm>

LevelValues::LevelValues(const XMLReader::Elements& levels, const char* child,
                         const char* attribute) {
  for (const pugi::xml_node& level : levels)
    values_[XMLReader::integer(level, "level")] = XMLReader::integer(level.child(child), attribute);
}

int LevelValues::at(int level) const {
  const auto above = values_.upper_bound(level);
  return above == values_.begin() ? 0 : std::prev(above)->second;
}

int LevelValues::nonZeroAt(int level, int lowest) const {
  for (auto next = values_.upper_bound(level); next != values_.begin();)
    if ((--next)->second != 0 && next->first >= lowest) return next->second;
  return 0;
}

int LevelValues::highest() const {
  int highest = 0;
  for (const auto& [level, value] : values_) highest = std::max(highest, value);
  return highest;
}

int LevelValues::firstLevelAbove(int value) const {
  const auto found =
      std::ranges::find_if(values_, [=](const auto& entry) { return entry.second > value; });
  return found == values_.end() ? 0 : found->first;
}
