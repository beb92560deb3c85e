#pragma once

#include <cmath>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "runtime/art/MeasureFile.h"
#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// A drawn piece of artwork that all its pictures share. It is measured when somebody first asks,
// and rasterised for each scale at which it is shown.
class Drawing : public std::enable_shared_from_this<Drawing> {
 public:
  // Draws a whole SVG document. The same text gives the same drawing.
  static std::shared_ptr<const Drawing> shared(std::string svg);
  // A drawing that nobody else has, so that any thread may make and measure it.
  static std::shared_ptr<const Drawing> single(std::string svg);

  // A box in which nothing is drawn.
  explicit Drawing(const Rect& box) : box_(box), area_(box), measured_(true) {}
  Drawing(const Drawing&) = delete;
  ~Drawing();

  // Around the shape, without what filters add, such as shadows.
  const Rect& box() const;
  const Rect& area() const;  // with them
  // What it keeps in memory before it is shown.
  std::size_t memory() const { return svg_.size() + 4 * sketch_.data.size(); }
  // Whether the shape is drawn there, to about a hundredth of its size.
  bool covers(Point point) const;

  struct Raster {
    const Drawing* owner;
    double wantedScale;
    Ref<Pixels> pixels;
    Rect area;     // what the pixels show
    double scale;  // pixels for each unit: less than wanted when it would grow too large
    double used;   // when it was last asked for
    mutable bool isNew = false;  // drawn beside the loop, and not shown yet
  };
  // None when nothing is drawn. What would take more milliseconds than the caller's patience is
  // drawn beside the loop, and a raster of another scale stands in until then.
  const Raster* raster(double scale, double patience = INFINITY) const;
  // The nearest there is, if possible another than this one.
  const Raster* standIn(double scale, const Raster* other = nullptr) const;

 private:
  // Where the shape is drawn, on a small picture of its box.
  struct Map {
    int width = 0, height = 0;
    std::vector<bool> drawn;

    Map() = default;
    explicit Map(const RawPicture& sketch);
    bool covers(double right, double down) const;  // as shares of the width and height
  };

  explicit Drawing(std::string svg) : svg_(std::move(svg)) {}
  void measure() const;
  RawPicture sketch() const;
  const Raster* keep(Raster raster, RawPicture picture) const;

  std::string svg_;
  mutable Rect box_, area_;  // the area has room for shadows
  mutable bool measured_ = false;
  mutable const MeasureFile::Entry* known_ = nullptr;  // what the build has measured
  mutable RawPicture sketch_;                          // of the box, else left from measuring
  mutable double sketchTime_ = 0;                      // in milliseconds
  mutable Map map_;
  mutable std::vector<std::list<Raster>::iterator> rasters_;
  mutable std::vector<double> scalesUnderWay_;
};
