#pragma once

#include <pugixml.hpp>

namespace svg {

// Removes attributes that don't affect shapes. Throws if the element uses unusual features, because
// some of them are very slow to draw.
void cleanUntrusted(pugi::xml_node element);

}  // namespace svg
