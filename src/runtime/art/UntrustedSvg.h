#pragma once

#include <pugixml.hpp>

namespace svg {

// Throws unless the element, each of its attributes and the form of each value is one that our own
// content or a usual drawing program needs. What all the rest may cost the drawing library, nobody
// can count. Attributes by which no shape is drawn are taken out.
void checkUntrusted(pugi::xml_node element);

}  // namespace svg
