#pragma once

#include "ui/tutorial/OracleFigures.h"

// A message from the guide, or an action that she asks the player to take.
struct Lesson {
  using Objects = std::vector<DisplayObject*>;
  // The cover over the screen. All covers except OPEN block clicks.
  enum Cover { OPEN, CLEAR, SIDE, DARK };

  std::string text{};  // link of a dialogue, or empty to hide the guide
  OracleBase::Mappings mappings{};
  OracleLarge::Stance stance = OracleLarge::ORACLE_STAND;
  Cover cover = SIDE;

  Objects targets{};          // shown above the cover with a glow and an arrow
  Objects alsoHighlighted{};  // shown above the cover with a glow
  Objects keepVisible{};      // shown above the cover, and above the large bubble if there is room
  DisplayObject* subject = nullptr;  // what the lesson is about, by default the first target

  // `onClickTarget` is called when the player clicks a glowing object, and `onClickAnywhere` when
  // they click anything else. Both clicks end the lesson. Without `onClickTarget`, clicks on
  // glowing objects call `onClickAnywhere` too. Without `onClickAnywhere`, all other clicks are
  // ignored.
  std::function<void()> onClickTarget{}, onClickAnywhere{};
  bool saysClickAnywhere = false;  // shows "Click anywhere to continue"
  bool targetsTakeClicks = false;  // the targets handle input themselves
  bool fromLeft = false;           // arrows point from the left instead of from above
};

// Shows the guide above all other windows, with one lesson at a time. A lesson is hidden while its
// subject is invisible or another window is in front of it, and ends when its subject is removed.
namespace Oracle {

void showOracle(Lesson lesson);
// Shows a lesson with the small bubble at the top of the screen.
void showSmallOracle(Lesson lesson);
// Shows a lesson with a figure whose text and position are already set.
void showFigure(Lesson lesson, const Ref<OracleBase>& figure);
// Shows only an arrow at the target, without blocking the rest of the screen.
inline void pointAt(DisplayObject& target) {
  showOracle({.cover = Lesson::OPEN, .targets = {&target}});
}
// Ends the current lesson. Returns false if there is none.
bool removeOracle();

}  // namespace Oracle
