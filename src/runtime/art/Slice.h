#pragma once

#include <cmath>

#include "runtime/core/Geometry.h"

// One side of a stretched box: the strips at its ends keep their size, the middle gives way.
struct Side {
  double from, length;
  double low, high;  // the strips
  double stretch;    // how many times longer the whole is shown

  double shownFrom() const { return from * stretch; }
  double shownTo() const { return (from + length) * stretch; }
  // The size of the strips: below 1 when they have no room.
  double strips() const {
    return low + high > length * stretch ? length * stretch / (low + high) : 1;
  }

  // From where something is drawn to where it is shown, and back.
  double shown(double at) const {
    const double k = strips();
    if (at <= from + low) return shownFrom() + (at - from) * k;
    if (at >= from + length - high) return shownTo() - (from + length - at) * k;
    const double part = (at - from - low) / (length - low - high);
    return shownFrom() + low * k + part * (length * stretch - (low + high) * k);
  }
  double drawn(double at) const {
    const double k = strips();
    if (at <= shownFrom() + low * k) return from + (at - shownFrom()) / k;
    if (at >= shownTo() - high * k) return from + length - (shownTo() - at) / k;
    const double part = (at - shownFrom() - low * k) / (length * stretch - (low + high) * k);
    return from + low + part * (length - low - high);
  }
};

// What keeps its size when a drawing is stretched: the strips at the edges of a box.
struct Slice {
  Rect box;
  double left = 0, top = 0, right = 0, bottom = 0;
  // How many of the objects around a picture are stretched with it.
  int levels = 0;

  Side across(double stretch) const { return {box.x, box.width, left, right, stretch}; }
  Side down(double stretch) const { return {box.y, box.height, top, bottom, stretch}; }
};
