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
  Objects alsoOffered{};          // the same without an arrow
  Objects spokenOf{};             // are only lifted; the large guide's bubble keeps clear of them
  DisplayObject* over = nullptr;  // what the lesson is about, unless that is its first target

  // A click on something that glows, and any other. One that has a function ends the lesson.
  std::function<void()> onTarget{}, onAnywhere{};
  bool saysAnywhere = false;  // tells the player that any click will do
  bool targetsWork = false;   // they take the pointer themselves, through the cover
  bool fromLeft = false;      // the arrows come from there, for something stands above the targets
};

// The guide over the screen, with one lesson at a time: each ends the one before. It is a window
// like any other, but never shuts the player in: it steps aside while its subject can't be seen or
// another window waits for an answer, and it ends with its subject.
namespace Oracle {

void showOracle(Lesson lesson);
// The same with the small bubble, which stands at the top.
void showSmallOracle(Lesson lesson);
// The same with a figure that has its words and its place already.
void showFigure(Lesson lesson, const Ref<OracleBase>& figure);
// Nothing but an arrow at the way on; the player is free to go elsewhere.
inline void pointAt(DisplayObject& target) {
  showOracle({.cover = Lesson::OPEN, .targets = {&target}});
}
// Gives whether a lesson was shown.
bool removeOracle();

}  // namespace Oracle
