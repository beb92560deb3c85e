#pragma once

#include <string_view>

#include "ui/utility/Captions.h"

// Buttons, and what is made to act as one.
namespace Util {

// A click on the button plays the click sound and calls. It ends with the owner, or with
// `button.off(event::click, owner)`.
void onClick(DisplayObject& button, const Object* owner, Handler handler);

template <class C, class B, class... E>
void onClick(DisplayObject& button, C* owner, void (B::*method)(E...)) {
  onClick(button, static_cast<const Object*>(owner), Handler(owner, method));
}

// The tile takes the pointer as a whole, and answers it as a button does.
void makeClickable(Sprite& tile, const PressFeedback& feedback = {});

// A button of the artwork, such as "StandardGreenButton", for a place that no symbol draws.
Ref<StateButton> standardButton(std::string_view symbol, const char* name,
                                std::string_view caption);

}  // namespace Util
