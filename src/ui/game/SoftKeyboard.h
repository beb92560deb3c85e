#pragma once

class Sprite;

// A phone's keyboard covers the lower half of the screen.
namespace SoftKeyboard {

// From now on the root container slides up while the player types, so that the field stays in
// sight.
void makeRoomIn(Sprite& container);

}  // namespace SoftKeyboard
