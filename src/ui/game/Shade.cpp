#include "ui/game/Shade.h"

#include <algorithm>

#include "Droskans.h"
#include "runtime/core/Loop.h"
#include "runtime/render/Painter.h"

Shade::Shade() { Loop::phases().on(event::layout, this, &Shade::follow); }

Shade* Shade::of(const DisplayObject* window) {
  const auto* holder = dynamic_cast<const Sprite*>(window);
  if (!holder || !holder->visible()) return nullptr;
  return dynamic_cast<Shade*>(holder->at(0));  // addBG() keeps the shade behind everything else
}

void Shade::show(const Backdrop& backdrop) {
  backdrop_ = backdrop;
  cover();
}

void Shade::draw(Painter& painter) const {
  if (!drawnByLayer) Sprite::draw(painter);
}

DisplayObject* Shade::pointerTarget(Point local) {
  const double fromTop = local.y + Droskans::CENTER().y;
  if (leavesTopClear() && fromTop < CLEAR_TOP) return nullptr;
  return Sprite::pointerTarget(local);
}

void Shade::darken(Painter& painter, double alpha) const {
  const Point center = Droskans::CENTER();
  painter.push({1, 0, 0, 1, center.x, center.y}, {}, alpha / strength());
  Sprite::draw(painter);
  painter.pop();
}

// Redraws the shade if the screen size or the position of its parent has changed.
void Shade::follow() {
  if (!parent()) return;
  const bool screenHasChanged = bounds_ != Droskans::BOUNDS();
  const bool parentHasMoved = place_ != parent()->position();
  if (screenHasChanged || parentHasMoved) cover();
}

// Moves the origin to the centre of the screen, and draws the shade.
void Shade::cover() {
  bounds_ = Droskans::BOUNDS();
  place_ = parent()->position();
  const Point center = Droskans::CENTER();
  setPosition(center.x - place_.x, center.y - place_.y);

  const Rect area = areaToShade();
  graphics().clear();
  fill(area);
  if (backdrop_.hole)
    drawAround(backdrop_.hole->bounds(this).intersection(area), area);
  else
    graphics().rect(area.x, area.y, area.width, area.height);
}

// Returns the area of the screen without the strip that is cut off, relative to the screen's
// centre.
Rect Shade::areaToShade() const {
  constexpr double margin = 40;  // extra area around the screen, for windows that slide
  const Point center = Droskans::CENTER();
  const double left = backdrop_.leftCut - center.x - margin;
  const double top = -center.y - margin;
  const double width = bounds_.width + 2 * margin - backdrop_.leftCut;
  const double height = bounds_.height + 2 * margin;
  return {left, top, width, height};
}

// Draws four rectangles around a hole.
void Shade::drawAround(const Rect& hole, const Rect& area) {
  graphics().rect(area.x, area.y, hole.x - area.x, area.height);
  graphics().rect(hole.right(), area.y, area.right() - hole.right(), area.height);
  graphics().rect(hole.x, area.y, hole.width, hole.y - area.y);
  graphics().rect(hole.x, hole.bottom(), hole.width, area.bottom() - hole.bottom());
}

// Sets the colour or gradient for drawing the shade.
void Shade::fill(const Rect& area) {
  constexpr Color black = 0;
  const double dark = backdrop_.alpha, faint = 0.4 * backdrop_.alpha, clear = 0;
  graphics().detail = 0.25;  // low resolution is enough for a soft gradient
  if (!backdrop_.gradient) return graphics().fill(black, dark);

  const Point left{area.x, 0}, right{area.right(), 0};
  const Point top{0, area.y}, bottom{0, area.bottom()};
  // Each point of a gradient has a colour, an opacity and a position from 0 to 1.
  switch (backdrop_.margin) {
    case Backdrop::left:
      return graphics().linearGradient({{black, dark, 0}, {black, faint, 0.635}, {black, clear, 1}},
                                       left, right);
    case Backdrop::right:
      return graphics().linearGradient({{black, clear, 0}, {black, faint, 0.325}, {black, dark, 1}},
                                       left, right);
    case Backdrop::bottom:
      return graphics().linearGradient({{black, clear, 0}, {black, dark, 0.635}, {black, dark, 1}},
                                       top, bottom);
  }
}

// Updates the list of shades with the windows that are open now.
void LayerShades::matchWindows(const Sprite& layer) {
  for (Veil& veil : veils_) {
    veil.open = false;  // until its window is found
    // The shade of a closed window keeps its place, unless there are fewer windows now.
    veil.index = std::min(veil.index, layer.count());
  }

  for (int i = 0; i < layer.count(); ++i) {
    Shade* shade = Shade::of(layer.at(i));
    const bool isVisible = shade && shade->strength() > 0;
    if (isVisible) followWindow(veilOf(*shade), layer, i);
  }

  // If a closed window and an open one have the same index, draw the shade of the closed window
  // first.
  std::ranges::stable_sort(veils_, {},
                           [](const Veil& veil) { return std::pair(veil.index, veil.open); });
}

// Returns the entry of a shade, and adds one if necessary.
LayerShades::Veil& LayerShades::veilOf(Shade& shade) {
  for (Veil& veil : veils_) {
    if (veil.shade == &shade) return veil;
  }
  return veils_.emplace_back(Veil{.shade = &shade});
}

// Adopts the state of an open window.
void LayerShades::followWindow(Veil& veil, const Sprite& layer, int index) {
  const double alpha = layer.at(index)->alpha();
  veil.index = index;
  veil.open = true;
  veil.windowFadesOut = alpha < veil.windowAlpha;
  veil.windowAlpha = alpha;
}

bool LayerShades::update(const Sprite& layer, Front& front) {
  matchWindows(layer);

  bool changed = false;
  // From front to back, because each shade depends on those in front of it.
  for (auto veil = veils_.rbegin(); veil != veils_.rend(); ++veil) {
    const double opacityBefore = veil->opacity;
    fade(*veil, front);
    veil->opacity = opacityBehind(front, *veil);
    if (veil->opacity != opacityBefore) changed = true;
    addToFront(*veil, front);
  }

  std::erase_if(veils_, [](const Veil& veil) { return !veil.open && veil.darkness <= 0; });
  return changed;
}

// Changes the darkness of a shade by one step.
void LayerShades::fade(Veil& veil, const Front& front) {
  const double full = veil.shade->strength();
  const bool needsShade = veil.open && !veil.windowFadesOut;
  // Start as dark as the shades in front, so that nothing flickers when they fade out.
  if (needsShade) veil.darkness = std::max(veil.darkness, std::min(full, front.screenDarkness));
  veil.isGettingDark = needsShade && veil.darkness < full;

  const double missing = goalOf(veil, front) - veil.darkness;
  veil.darkness += std::clamp(missing, -front.maxChange, front.maxChange);
}

// Returns how dark a shade should become.
double LayerShades::goalOf(const Veil& veil, const Front& front) {
  if (!veil.open) {
    // The shade of a closed window stays until that of the next window is complete.
    return front.isGettingDark ? veil.darkness : 0;
  }

  const double full = veil.shade->strength();
  if (veil.windowFadesOut) return std::min(veil.darkness, full * veil.windowAlpha);
  const bool isStillInvisible = veil.windowAlpha <= 0;
  return isStillInvisible ? veil.darkness : full;
}

// Returns the opacity with which a shade adds the darkness that the shades in front of it lack.
double LayerShades::opacityBehind(const Front& front, const Veil& veil) {
  // An open window needs its darkness everywhere. The shade of a closed one must not make any place
  // darker than it was.
  const double darknessInFront = veil.open ? front.screenDarkness : front.darkestPlace;
  if (veil.darkness <= darknessInFront) return 0;

  // Each shade only lets part of the light through.
  const double light = 1 - veil.darkness;
  const double lightInFront = 1 - darknessInFront;
  return 1 - light / lightInFront;
}

// Adds a shade to those in front of the next one.
void LayerShades::addToFront(const Veil& veil, Front& front) {
  if (veil.isGettingDark) front.isGettingDark = true;
  front.darkestPlace = std::max(front.darkestPlace, veil.darkness);
  if (veil.shade->coversAll()) front.screenDarkness = std::max(front.screenDarkness, veil.darkness);
}

double LayerShades::opacityWhileReplaced(const Sprite& layer, int index) const {
  const DisplayObject* window = layer.at(index);
  const DisplayObject* next = index + 1 < layer.count() ? layer.at(index + 1) : nullptr;
  const bool isReplaced = !window->visible() && next && next->visible();
  if (!isReplaced || !hasShade(*window)) return 0;

  // The square makes the window fade slowly at first, while the next one is hardly visible.
  const double coveredByNext = next->alpha() * next->alpha();
  return window->alpha() * (1 - coveredByNext);
}

bool LayerShades::hasShade(const DisplayObject& window) const {
  return std::ranges::any_of(
      veils_, [&window](const Veil& veil) { return veil.shade->parent() == &window; });
}

void LayerShades::paint(Painter& painter, int index) const {
  for (const Veil& veil : veils_) {
    if (veil.index == index && veil.opacity > 0) veil.shade->darken(painter, veil.opacity);
  }
}
