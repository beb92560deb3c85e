#pragma once

#include <string>

#include "runtime/display/StateButton.h"

// A price that has changed, such as that of a free bag once it is taken, is not paid by a click
// that came too soon to be meant for it.
namespace Util {

// To be told of each price that a button shows.
void notePrice(StateButton& button, const std::string& price);
// Whether the price has changed and could not be read yet.
bool hasUnreadPrice(const DisplayObject& button);

}  // namespace Util
