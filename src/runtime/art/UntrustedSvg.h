#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws if the element contains anything that our own content and common drawing programs don't
// use, because it might take very long to draw. Removes attributes that don't affect shapes.
void checkUntrusted(pugi::xml_node element);

}  // namespace svg
