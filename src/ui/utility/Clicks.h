#pragma once

#include <string_view>

#include "ui/utility/Captions.h"

// Helpers for buttons and other clickable objects.
namespace Util {

// Plays the click sound and calls the handler whenever the button is clicked. To remove the handler
// before its owner is destroyed, call `button.off(event::click, owner)`.
void onClick(DisplayObject& button, const Object* owner, Handler handler);

template <class C, class B, class... E>
void onClick(DisplayObject& button, C* owner, void (B::*method)(E...)) {
  onClick(button, static_cast<const Object*>(owner), Handler(owner, method));
}

// Makes the whole tile act as one button.
void makeClickable(Sprite& tile, const PressFeedback& feedback = {});

// Creates a button from an artwork symbol such as "StandardGreenButton".
Ref<StateButton> standardButton(std::string_view symbol, const char* name,
                                std::string_view caption);

}  // namespace Util
