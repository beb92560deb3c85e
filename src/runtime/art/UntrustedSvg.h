#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws unless the element, its attributes and their values are of a kind that our own content or
// common drawing programs use. Anything else might take a very long time to draw. Attributes that
// don't affect shapes are removed.
void checkUntrusted(pugi::xml_node element);

}  // namespace svg
