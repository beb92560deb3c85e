#include "runtime/render/Graphics.h"

#include <algorithm>
#include <cairo.h>
#include <memory>

#include "runtime/render/Painter.h"

namespace {

constexpr double farthest = 1e5;   // beyond the edges of any screen
constexpr double maxPixels = 1e7;  // more than the largest screens have

double limited(double value) {
  return std::isfinite(value) ? std::clamp(value, -farthest, farthest) : 0;
}
Point limited(Point p) { return {limited(p.x), limited(p.y)}; }

Rect boxAround(Point a, Point b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::fabs(a.x - b.x), std::fabs(a.y - b.y)};
}

// Like Rect::united(), but includes boxes without an area, such as that of a vertical line.
Rect joined(const Rect& a, const Rect& b) {
  const double left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.right(), b.right()) - left, std::max(a.bottom(), b.bottom()) - top};
}

// Returns how far a quadratic curve extends on one axis.
double extreme(double from, double control, double to) {
  // The curve turns round where its derivative is 0. A straight line has no such point.
  const double bend = from - 2 * control + to;
  const double t = bend == 0 ? 0 : std::clamp((from - control) / bend, 0.0, 1.0);
  return (1 - t) * (1 - t) * from + 2 * t * (1 - t) * control + t * t * to;
}

// Returns a control point of the cubic curve that looks the same as a quadratic one, because Cairo
// knows only cubic curves. `end` is the nearer end of the curve.
Point cubicControl(Point end, Point control) {
  return {end.x + (control.x - end.x) * 2 / 3, end.y + (control.y - end.y) * 2 / 3};
}

double channel(Color color, int shift) { return ((color >> shift) & 0xFF) / 255.0; }

void setColor(cairo_t* context, Color color, double alpha) {
  cairo_set_source_rgba(context, channel(color, 16), channel(color, 8), channel(color, 0), alpha);
}

using Context = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;

Context contextFor(cairo_surface_t* surface) {
  Context context(cairo_create(surface), cairo_destroy);
  cairo_surface_destroy(surface);
  cairo_set_fill_rule(context.get(), CAIRO_FILL_RULE_EVEN_ODD);
  cairo_set_line_cap(context.get(), CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(context.get(), CAIRO_LINE_JOIN_ROUND);
  return context;
}

// Returns a context that draws on these pixels.
Context contextFor(Pixels& pixels) {
  auto* data = reinterpret_cast<unsigned char*>(pixels.data());
  const int bytesPerRow = pixels.width() * 4;
  return contextFor(cairo_image_surface_create_for_data(data, CAIRO_FORMAT_ARGB32, pixels.width(),
                                                        pixels.height(), bytesPerRow));
}

// Reduces the scale if a picture of this area would be too large otherwise.
double possibleScale(double wanted, const Rect& area) {
  constexpr int margins = 4;  // pixels that Graphics::draw() adds to the width and the height
  const double scaleForSize = (Pixels::maxSize - margins) / std::max(area.width, area.height);
  const double scaleForMemory = std::sqrt(maxPixels / (area.width * area.height));
  return std::min({wanted, scaleForSize, scaleForMemory});
}

// Returns a context for asking Cairo questions about a path. Nothing is drawn on it.
cairo_t* contextForQuestions() {
  static const auto* context =
      new Context(contextFor(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1)));
  return context->get();
}

}  // namespace

void Graphics::clear() { *this = {}; }

void Graphics::fill(Color color, double alpha) {
  fill_ = {Style::solid, {{color, alpha, 0}}, {}, {}, 0};
  pathOpen_ = false;
}

void Graphics::linearGradient(std::initializer_list<GradientStop> stops, Point from, Point to) {
  fill_ = {Style::linear, stops, limited(from), limited(to), 0};
  pathOpen_ = false;
}

void Graphics::radialGradient(std::initializer_list<GradientStop> stops, Point center,
                              double radius) {
  fill_ = {Style::radial, stops, limited(center), {}, std::fabs(limited(radius))};
  pathOpen_ = false;
}

void Graphics::line(double thickness, Color color, double alpha) {
  line_ = {std::max(0.0, limited(thickness)), color, alpha};
  pathOpen_ = false;
}

// Returns the shape that lineTo() and curveTo() continue. Changing the style closes the path, so
// that the next one starts a new shape at the pen's position.
Graphics::Shape& Graphics::open() {
  if (!pathOpen_) {
    const Step start{Step::move, pen_, {}, {}};
    const Rect penOnly{pen_.x, pen_.y, 0, 0};
    shapes_.push_back({.fill = fill_, .line = line_, .steps = {start}, .box = penOnly});
    pathOpen_ = true;
  }
  return shapes_.back();
}

void Graphics::add(Shape& shape, const Step& step, const Rect& box) {
  shape.steps.push_back(step);
  shape.box = joined(shape.box, box);
  if (shape.fill.kind != Style::none || shape.line.thickness > 0)
    bounds_ = bounds_.united(shape.box.grown(shape.line.thickness / 2));
  pen_ = step.to;
  drawn_ = {};
}

void Graphics::moveTo(double x, double y) {
  pen_ = limited(Point{x, y});
  if (pathOpen_) shapes_.back().steps.push_back({Step::move, pen_, {}, {}});
}

void Graphics::lineTo(double x, double y) {
  Shape& shape = open();
  const Point to = limited(Point{x, y});
  add(shape, {Step::line, to, {}, {}}, boxAround(pen_, to));
}

void Graphics::curveTo(double controlX, double controlY, double x, double y) {
  Shape& shape = open();
  const Point from = pen_, control = limited(Point{controlX, controlY}), to = limited(Point{x, y});
  const Point farthest{extreme(from.x, control.x, to.x), extreme(from.y, control.y, to.y)};
  const Rect box = joined(boxAround(from, to), {farthest.x, farthest.y, 0, 0});
  add(shape, {Step::curve, to, cubicControl(from, control), cubicControl(to, control)}, box);
}

// Adds a new shape with a closed outline, and ends the current path.
void Graphics::addFigure(const std::vector<Step>& steps, const Rect& box) {
  shapes_.push_back({fill_, line_, {}, box});
  for (const Step& step : steps) add(shapes_.back(), step, box);
  pathOpen_ = false;
}

void Graphics::rect(double x, double y, double width, double height) {
  const Rect r = boxAround(limited(Point{x, y}), limited(Point{x + width, y + height}));
  addFigure({{Step::move, {r.x, r.y}, {}, {}},
             {Step::line, {r.right(), r.y}, {}, {}},
             {Step::line, {r.right(), r.bottom()}, {}, {}},
             {Step::line, {r.x, r.bottom()}, {}, {}},
             {Step::close, {r.x, r.y}, {}, {}}},
            r);
  Shape& rectangle = shapes_.back();  // addFigure() always creates a new shape
  rectangle.plain = fill_.kind == Style::solid && line_.thickness == 0;
}

void Graphics::roundRect(double x, double y, double width, double height, double radius) {
  const Rect r = boxAround(limited(Point{x, y}), limited(Point{x + width, y + height}));
  const double reach = std::clamp(limited(radius), 0.0, std::min(r.width, r.height) / 2);
  // The distance from a corner to the control points of its curve. This value makes the curve look
  // like a quarter circle.
  const double bend = reach * (1 - 0.5522847498);

  const auto edge = [](Point to) { return Step{Step::line, to, {}, {}}; };
  const auto corner = [](Point control1, Point control2, Point to) {
    return Step{Step::curve, to, control1, control2};
  };

  // Begin at the left end of the top edge, and go round clockwise.
  const double left = r.x, top = r.y, right = r.right(), bottom = r.bottom();
  const Point start{left + reach, top};
  addFigure({{Step::move, start, {}, {}},
             edge({right - reach, top}),
             corner({right - bend, top}, {right, top + bend}, {right, top + reach}),
             edge({right, bottom - reach}),
             corner({right, bottom - bend}, {right - bend, bottom}, {right - reach, bottom}),
             edge({left + reach, bottom}),
             corner({left + bend, bottom}, {left, bottom - bend}, {left, bottom - reach}),
             edge({left, top + reach}),
             corner({left, top + bend}, {left + bend, top}, start),
             {Step::close, start, {}, {}}},
            r);
}

void Graphics::circle(double x, double y, double radius) {
  roundRect(x - radius, y - radius, 2 * radius, 2 * radius, radius);
}

void Graphics::trace(cairo_t* context, const Shape& shape) {
  cairo_new_path(context);
  for (const Step& step : shape.steps) {
    const auto& [kind, to, c1, c2] = step;
    if (kind == Step::move) cairo_move_to(context, to.x, to.y);
    if (kind == Step::line) cairo_line_to(context, to.x, to.y);
    if (kind == Step::curve) cairo_curve_to(context, c1.x, c1.y, c2.x, c2.y, to.x, to.y);
    if (kind == Step::close) cairo_close_path(context);
  }
}

bool Graphics::contains(Point point) const {
  if (!bounds_.contains(point)) return false;
  return std::any_of(shapes_.begin(), shapes_.end(),
                     [&](const Shape& shape) { return covers(shape, point); });
}

bool Graphics::covers(const Shape& shape, Point point) {
  if (!shape.box.grown(shape.line.thickness / 2).contains(point)) return false;
  if (shape.plain) return true;  // a rectangle fills its whole box

  cairo_t* context = contextForQuestions();
  trace(context, shape);
  cairo_set_line_width(context, shape.line.thickness);
  const bool isFilled = shape.fill.kind != Style::none;
  const bool hasLine = shape.line.thickness > 0;
  return (isFilled && cairo_in_fill(context, point.x, point.y)) ||
         (hasLine && cairo_in_stroke(context, point.x, point.y));
}

void Graphics::paint(Painter& painter) const {
  if (bounds_.empty() || !painter.visible(bounds_)) return;

  const bool onlyRectangles = std::ranges::all_of(shapes_, &Shape::plain);
  if (onlyRectangles) {
    // The painter can draw these directly, without a picture.
    for (const Shape& shape : shapes_) {
      const GradientStop& fill = shape.fill.stops[0];
      painter.rectangle(shape.box, fill.color, fill.alpha);
    }
    return;
  }

  const double scale = detail > 0 ? detail : painter.drawingScale();
  if (!drawn_ || drawnScale_ != scale) draw(scale);
  painter.picture(*drawn_, drawnTo_);
}

// Renders the shapes into a picture. The scale is in pixels per unit.
void Graphics::draw(double wantedScale) const {
  drawnScale_ = wantedScale;  // paint() compares this one, even if the picture has to be smaller
  const double scale = possibleScale(wantedScale, bounds_);

  // Use whole pixels for the edges, so that the picture is aligned with the screen. Leave a margin
  // of one pixel on each side.
  constexpr int margin = 1;
  const Rect pixels = pixelsAround(bounds_, scale, margin);
  const int width = static_cast<int>(pixels.width), height = static_cast<int>(pixels.height);
  drawn_ = make<Pixels>(width, height);
  drawnTo_ = {pixels.x / scale, pixels.y / scale, width / scale, height / scale};

  const Context context = contextFor(*drawn_);
  cairo_translate(context.get(), -pixels.x, -pixels.y);
  cairo_scale(context.get(), scale, scale);
  for (const Shape& shape : shapes_) draw(context.get(), shape);
}

void Graphics::draw(cairo_t* context, const Shape& shape) {
  trace(context, shape);  // replaces the path of the previous shape
  if (shape.fill.kind != Style::none) {
    setFill(context, shape.fill);
    cairo_fill_preserve(context);  // keeps the path for the line
  }
  if (shape.line.thickness > 0) {
    setColor(context, shape.line.color, shape.line.alpha);
    cairo_set_line_width(context, shape.line.thickness);
    cairo_stroke(context);
  }
}

void Graphics::setFill(cairo_t* context, const Style& style) {
  if (style.kind == Style::solid) {
    setColor(context, style.stops[0].color, style.stops[0].alpha);
    return;
  }

  const Point &from = style.from, &to = style.to;
  cairo_pattern_t* pattern;
  if (style.kind == Style::linear)
    pattern = cairo_pattern_create_linear(from.x, from.y, to.x, to.y);
  else
    pattern = cairo_pattern_create_radial(from.x, from.y, 0, from.x, from.y, style.radius);
  for (const GradientStop& stop : style.stops)
    cairo_pattern_add_color_stop_rgba(pattern, stop.ratio, channel(stop.color, 16),
                                      channel(stop.color, 8), channel(stop.color, 0), stop.alpha);
  cairo_set_source(context, pattern);
  cairo_pattern_destroy(pattern);
}
