#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "runtime/art/MeasureFile.h"
#include "runtime/art/Measures.h"
#include "runtime/art/Rasters.h"

// A vector drawing that several pictures can share. It is measured on first use, and rendered once
// for each scale at which it is shown.
class Drawing : public std::enable_shared_from_this<Drawing> {
 public:
  // Returns the drawing of an SVG document. Identical documents share one drawing.
  static std::shared_ptr<const Drawing> shared(std::string svg);
  // Creates a drawing that isn't shared. It can be created and measured on any thread.
  static std::shared_ptr<const Drawing> single(std::string svg);

  // Creates an empty drawing with this bounding box.
  explicit Drawing(const Rect& box) : measures_({box, box, {}}) {}
  Drawing(const Drawing&) = delete;

  const Rect& box() const { return measures().box; }
  const Rect& area() const { return measures().area; }
  // Returns the size of the drawing and its sketch in bytes.
  std::size_t memory() const { return svg_.size() + 4 * measures().sketch.data.size(); }
  // True if the drawing covers this point. The result is accurate to about 1% of the drawing's
  // size.
  bool covers(Point point) const;

  // Returns the drawing as pixels, or null if nothing is drawn. If rendering would take more than
  // `frameBudget` milliseconds, it is done in the background, and a raster with another scale is
  // returned in the meantime.
  const Raster* raster(double scale, double frameBudget = INFINITY) const;
  // Returns the raster to show while another one, which was made for `scale`, waits to be uploaded.
  const Raster* standInFor(const Raster& waiting, double scale) const;

 private:
  explicit Drawing(std::string svg) : svg_(std::move(svg)) {}
  const Measures& measures() const;
  void measure() const;
  RawPicture sketch() const { return known_ ? known_->sketch() : measures().sketch; }
  double possibleScale(double wanted) const;
  struct Plan;
  Plan planFor(double wantedScale, double scale) const;
  const Raster* render(const Plan& plan, double frameBudget) const;
  double expectedTime(const Plan& plan) const;
  bool wasAttempted(double wantedScale) const;
  const Raster* drawNow(const Plan& plan) const;
  void drawInBackground(const Plan& plan) const;
  void onDrawnInBackground(const Raster& raster, RawPicture picture) const;
  const Raster* addFinished(Raster raster, RawPicture picture) const;
  void shrinkSketch() const;
  const Raster* addSketch() const;
  const Raster* nearest(double scale) const;

  std::string svg_;
  mutable std::optional<Measures> measures_;
  mutable const MeasureFile::Entry* known_ = nullptr;  // measurements from the build, or null
  mutable Coverage coverage_;
  mutable Rasters rasters_;
  // Scales without a raster, because they are being rendered in the background or have failed.
  mutable std::vector<double> attemptedScales_;
};
