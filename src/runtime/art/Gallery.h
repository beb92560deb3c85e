#pragma once

#include <string>
#include <vector>

#include "runtime/render/Pixels.h"

// Built-in symbols side by side with their names, to be looked at: those named, or all.
Ref<Pixels> drawGallery(double scale, const std::vector<std::string>& names = {});
