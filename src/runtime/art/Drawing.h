#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "runtime/art/MeasureFile.h"
#include "runtime/art/Measures.h"
#include "runtime/art/Rasters.h"

// A drawn piece of artwork that all its pictures share. It is measured when somebody first asks,
// and rasterised for each scale at which it is shown.
class Drawing : public std::enable_shared_from_this<Drawing> {
 public:
  // Draws a whole SVG document. The same text gives the same drawing.
  static std::shared_ptr<const Drawing> shared(std::string svg);
  // A drawing that nobody else has, so that any thread may make and measure it.
  static std::shared_ptr<const Drawing> single(std::string svg);

  // A box in which nothing is drawn.
  explicit Drawing(const Rect& box) : measures_({box, box, {}}) {}
  Drawing(const Drawing&) = delete;

  const Rect& box() const { return measures().box; }
  const Rect& area() const { return measures().area; }
  // What it keeps in memory before it is shown.
  std::size_t memory() const { return svg_.size() + 4 * measures().sketch.data.size(); }
  // Whether the shape is drawn there, to about a hundredth of its size.
  bool covers(Point point) const;

  // None when nothing is drawn. What would take more milliseconds than the caller's frameBudget is
  // drawn beside the loop, and a raster of another scale stands in until then.
  const Raster* raster(double scale, double frameBudget = INFINITY) const;
  // The nearest there is, if possible another than this one.
  const Raster* standIn(double scale, const Raster* other = nullptr) const;

 private:
  explicit Drawing(std::string svg) : svg_(std::move(svg)) {}
  const Measures& measures() const;
  RawPicture sketch() const { return known_ ? known_->sketch() : measures().sketch; }
  double possibleScale(double wanted) const;
  void drawBeside(Raster raster, int width, int height) const;
  const Raster* keep(Raster raster, RawPicture picture) const;

  std::string svg_;
  mutable std::optional<Measures> measures_;
  mutable const MeasureFile::Entry* known_ = nullptr;  // what the build has measured
  mutable Coverage coverage_;
  mutable Rasters rasters_;
  mutable std::vector<double> scalesUnderWay_;
};
