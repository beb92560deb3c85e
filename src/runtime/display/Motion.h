#pragma once

#include <optional>

#include "runtime/core/Tween.h"
#include "runtime/display/DisplayObject.h"

// Where a movement ends; what is not given stays as it is.
struct Target {
  std::optional<double> x = {}, y = {}, scaleX = {}, scaleY = {}, width = {}, height = {},
                        rotation = {}, alpha = {};
  std::optional<ColorTransform> color = {};
};

// Moves an object to the target over some seconds. It ends with the object, or with
// Tween::stop(object).
void animate(DisplayObject* object, double seconds, const Target& target,
             TweenOptions options = {});
