#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "runtime/display/Sprite.h"

// Finds out what a player sees on the stage, and what can be clicked there.
namespace Sight {

// Returns the visible objects that match a path, topmost first. Each part of a path, such as
// `DroskansPopup/DroskTile"Fernfox"/nameTxt`, is looked up anywhere below the previous part:
//   NAME        an object with this name or class
//   "TEXT"      a text field that contains this text
//   NAME"TEXT"  an object with this name or class that contains this text
//   …#2         the second of several objects, in drawing order
std::vector<DisplayObject*> search(Sprite& root, const std::string& path);

// True if a visible text in the object contains these whole words. Ignores case.
bool says(DisplayObject& object, const std::string& words);
// Returns the visible texts of the object, for an error message.
std::string textsOf(DisplayObject& object);

// Calls `visit` for the object and all its visible descendants, in drawing order.
void eachVisible(DisplayObject& object, const std::function<void(DisplayObject&)>& visit);

// Returns the part of the object's box that is neither off the screen nor cut off by a list.
Rect shownBox(const DisplayObject& object);
// Returns a point where a click reaches the object, or nothing if it is covered, disabled or
// scrolled out of view.
std::optional<Point> reach(const DisplayObject& object);
// True if the object is visible, but disabled.
bool greyed(DisplayObject& object);
// Marks clickable objects in different colours, and text fields in green. Ignores objects that
// cover more than half of the screen.
void markTouch(Stage& stage, Pixels& picture);

std::string className(const DisplayObject& object);
// Returns a readable path that identifies the object.
std::string pathOf(const DisplayObject& object);
// Returns the class, name, box and text of the object and its descendants, one per line.
std::string tree(const DisplayObject& object);

}  // namespace Sight
