#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "runtime/display/Sprite.h"

// What a player sees on the stage, and what the pointer reaches there.
namespace Sight {

// The visible objects that a path names, the topmost first. Each step of a path, such as
// `DroskansPopup/DroskTile"Fernfox"/nameTxt`, looks anywhere below the one before:
//   NAME        an object's name or its class
//   "TEXT"      a text field that says this
//   NAME"TEXT"  such an object that says this anywhere in it
//   …#2         the second of them, in the order of drawing
std::vector<DisplayObject*> search(Sprite& root, const std::string& path);

// Whether a visible text in the object has these whole words, in any letter case.
bool says(DisplayObject& object, const std::string& words);
// Its visible texts, for a message.
std::string textsOf(DisplayObject& object);

// The object and all that is visible below it, in the order of drawing.
void eachVisible(DisplayObject& object, const std::function<void(DisplayObject&)>& visit);

// The part of its box that neither the screen's edge nor a list around it cuts away.
Rect shownBox(const DisplayObject& object);
// Where a click gets to the object; nowhere while it is covered, greyed or scrolled away.
std::optional<Point> reach(const DisplayObject& object);
// Whether a click would get to it if only it took any. What is still coming, covered or scrolled
// away would get none.
bool greyed(DisplayObject& object);
// Lays a colour of its own over whatever takes a press, and green over fields to type in. What
// covers more than half of the screen is left out.
void markTouch(Stage& stage, Pixels& picture);

std::string className(const DisplayObject& object);
// A path that tells a reader which object is meant.
std::string pathOf(const DisplayObject& object);
// Class, name, box and text of the object and those below it, a line each.
std::string tree(const DisplayObject& object);

}  // namespace Sight
