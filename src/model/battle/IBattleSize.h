#pragma once

// A battle that fixes the size of the player's team itself.
class IBattleSize {
 public:
  virtual ~IBattleSize() = default;
  virtual int teamSize() const = 0;
};
