#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws if the element uses anything unusual, which could be very slow to draw. Removes attributes
// that don't affect shapes.
void checkUntrusted(pugi::xml_node element);

}  // namespace svg
