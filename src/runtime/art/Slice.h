#pragma once

#include <cmath>

#include "runtime/core/Geometry.h"

// One dimension of a stretched box. The strips at both ends keep their size, and the middle is
// stretched.
struct Side {
  double from, length;
  double low, high;  // lengths of the strips
  double stretch;    // ratio of the new length to the original one

  double shownFrom() const { return from * stretch; }
  double shownTo() const { return (from + length) * stretch; }
  // Returns the scale of the strips, which is less than 1 if there isn't enough room for them.
  double strips() const {
    return low + high > length * stretch ? length * stretch / (low + high) : 1;
  }

  // Converts a position in the original box to one in the stretched box. drawn() does the reverse.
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

// Divides a box into strips along its edges, which keep their size, and a middle that is stretched.
struct Slice {
  Rect box;
  double left = 0, top = 0, right = 0, bottom = 0;
  // Number of ancestors that are resized together with the picture: 0 if it is resized itself, 1 in
  // a stretchable drawing, and 2 in a state of a stretchable button.
  int levels = 0;

  Side across(double stretch) const { return {box.x, box.width, left, right, stretch}; }
  Side down(double stretch) const { return {box.y, box.height, top, bottom, stretch}; }
};
