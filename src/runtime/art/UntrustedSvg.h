#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws if the element uses unusual features, because some of them are very slow to draw. Removes
// attributes that don't affect shapes.
void checkUntrusted(pugi::xml_node element);

}  // namespace svg
