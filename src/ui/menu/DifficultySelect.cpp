/*
 * Lets the player pick one of three difficulties by a click, or other code by setSelect(). Both
 * take the same path, which stores the choice, brightens its button, slides the marker there and
 * then notifies listeners.
 */
#include "ui/menu/DifficultySelect.h"

#include "model/zone/ZoneBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"

namespace {

// The names of the buttons, indexed by difficulty.
constexpr const char* buttons[] = {"storyBtn", "hardBtn", "heroicBtn"};

}  // namespace

DifficultySelect::DifficultySelect() {
  Art::fill(*this, "DifficultySelect");
  for (int type = 0; type < std::ssize(buttons); ++type) {
    Sprite& button = child<Sprite>(buttons[type]);
    Util::makeClickable(button, {.scale = 0.9});
    Util::onClick(button, this, [this, type] { setSelect(type); });
  }
  // No listener can be attached yet, so owners must read the first choice from selected().
  setSelect(ZoneDifficultyRef::TYPE_STORY);
}

void DifficultySelect::setSelect(int type) {
  if (type < 0 || type >= std::ssize(buttons))
    throw std::invalid_argument("Set a bad difficulty on DifficultySelect.");
  selected_ = type;

  // Brighten the selected button.
  constexpr Color white = 0xFFFFFF;
  for (int each = 0; each < std::ssize(buttons); ++each) {
    DisplayObject& plate = child<Sprite>(buttons[each]).child("plate");
    Util::adjustColor(&plate, each == selected_ ? 0.25 : 0, white);
  }

  DisplayObject& marker = child("marker");
  // Otherwise an unfinished slide could compete with the new one.
  Tween::stop(&marker);
  animate(&marker, 0.35, {.x = child(buttons[selected_]).x()});

  dispatch(event::change);
}
