/*
 * Adds the click sound to handlers, turns tiles into single click targets, and creates captioned
 * buttons from artwork.
 */
#include "ui/utility/Clicks.h"

#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"

namespace Util {

void onClick(DisplayObject& button, const Object* owner, Handler handler) {
  button.on(event::click, owner, handler.after(AudioManager::playClick));
}

void makeClickable(Sprite& tile, const PressFeedback& feedback) {
  tile.mouseChildren = false;
  tile.handCursor = true;
  addPressFeedback(&tile, feedback);
}

Ref<StateButton> standardButton(std::string_view symbol, const char* name,
                                std::string_view caption) {
  // The symbol must be a StateButton, because the cast throws std::bad_cast for any other type.
  const Ref<StateButton> button = &dynamic_cast<StateButton&>(*Art::create(symbol));
  button->name = name;
  setButtonText(*button, caption);
  return button;
}

}  // namespace Util
