#pragma once

#include "ui/tutorial/OracleFigures.h"

// One thing that the guide tells, or asks the player to do.
struct Lesson {
  using Objects = std::vector<DisplayObject*>;
  // What lies over the screen. All but the first swallow clicks.
  enum Cover { OPEN, CLEAR, SIDE, DARK };

  std::string text{};  // link of a dialogue; without one the guide does not appear
  OracleBase::Mappings mappings{};
  OracleLarge::Stance stance = OracleLarge::ORACLE_STAND;
  Cover cover = SIDE;

  Objects targets{};              // are lifted above the cover, glow, and have an arrow each
  Objects alsoLifted{};           // without glow and arrow
  DisplayObject* over = nullptr;  // what a lesson without targets is about

  // A click on something lifted, and any other. One that has a function ends the lesson.
  std::function<void()> onTarget{}, onAnywhere{};
  bool saysAnywhere = false;  // tells the player that any click will do
  bool targetsWork = false;   // they take the pointer themselves, through the cover
};

// The guide over the screen, with one lesson at a time: each ends the one before. It is a window
// like any other, but never shuts the player in: it steps aside while its subject can't be seen or
// another window waits for an answer, and it ends with its subject.
namespace Oracle {

void showOracle(Lesson lesson);
// The same with the small bubble, next to the first target.
void showSmallOracle(Lesson lesson);
// Nothing but an arrow at the way on; the player is free to go elsewhere.
inline void pointAt(DisplayObject& target) {
  showOracle({.cover = Lesson::OPEN, .targets = {&target}});
}
// Gives whether a lesson was shown.
bool removeOracle();

}  // namespace Oracle
