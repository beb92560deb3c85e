#pragma once

// Interface for battles that define the size of the player's team.
class IBattleSize {
 public:
  virtual ~IBattleSize() = default;
  virtual int teamSize() const = 0;
};
