#pragma once

// A battle that defines the size of the player's team.
class IBattleSize {
 public:
  virtual ~IBattleSize() = default;
  virtual int teamSize() const = 0;
};
