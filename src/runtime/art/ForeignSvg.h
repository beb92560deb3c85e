#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws unless the element, each of its attributes and the form of each value is one that our own
// content uses. What all the rest may cost the drawing library, nobody can count.
void checkForeign(const pugi::xml_node& element);

}  // namespace svg
