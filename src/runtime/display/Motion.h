#pragma once

#include <optional>

#include "runtime/core/Tween.h"
#include "runtime/display/DisplayObject.h"

// The final values of an animation. Properties without a value don't change.
struct Target {
  std::optional<double> x = {}, y = {}, scaleX = {}, scaleY = {}, width = {}, height = {},
                        rotation = {}, alpha = {};
  std::optional<ColorTransform> color = {};
};

// Animates an object until it reaches the target. The animation stops if the object is destroyed or
// Tween::stop(object) is called.
void animate(DisplayObject* object, double seconds, const Target& target,
             TweenOptions options = {});
