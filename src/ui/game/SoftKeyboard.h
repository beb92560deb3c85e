#pragma once

class Sprite;

// Support for phones, whose on-screen keyboard covers the lower half of the screen.
namespace SoftKeyboard {

// Makes the root container slide up while the player types, so that the text field stays visible.
void makeRoomIn(Sprite& container);

}  // namespace SoftKeyboard
