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
  if (parent() && (bounds_ != Droskans::BOUNDS() || place_ != parent()->position())) cover();
}

void Shade::cover() {
  constexpr double margin = 40;  // extra area around the screen, for windows that slide
  const Point center = Droskans::CENTER();
  const Rect screen = Droskans::BOUNDS();
  bounds_ = screen;
  place_ = parent()->position();
  setPosition(center.x - place_.x, center.y - place_.y);

  // The origin is the centre of the screen.
  const double left = backdrop_.leftCut - center.x - margin;
  const double top = -center.y - margin;
  const double width = screen.width + 2 * margin - backdrop_.leftCut;
  const double height = screen.height + 2 * margin;
  const Rect area{left, top, width, height};

  graphics().clear();
  fill(area);
  if (backdrop_.hole)
    drawAround(backdrop_.hole->bounds(this).intersection(area), area);
  else
    graphics().rect(area.x, area.y, area.width, area.height);
}

// Draws four rectangles around a hole.
void Shade::drawAround(const Rect& hole, const Rect& area) {
  graphics().rect(area.x, area.y, hole.x - area.x, area.height);
  graphics().rect(hole.right(), area.y, area.right() - hole.right(), area.height);
  graphics().rect(hole.x, area.y, hole.width, hole.y - area.y);
  graphics().rect(hole.x, hole.bottom(), hole.width, area.bottom() - hole.bottom());
}

void Shade::fill(const Rect& area) {
  const double alpha = backdrop_.alpha;
  graphics().detail = 0.25;  // low resolution is enough for a soft gradient
  if (!backdrop_.gradient) return graphics().fill(0, alpha);

  const Point left{area.x, 0}, right{area.right(), 0};
  const Point top{0, area.y}, bottom{0, area.bottom()};
  // Each point of a gradient has a colour, an opacity and a position. The gradient at the right
  // reaches a little further than the one at the left.
  switch (backdrop_.margin) {
    case Backdrop::left:
      return graphics().linearGradient({{0, alpha, 0}, {0, 0.4 * alpha, 0.635}, {0, 0, 1}}, left,
                                       right);
    case Backdrop::right:
      return graphics().linearGradient({{0, 0, 0}, {0, 0.4 * alpha, 0.325}, {0, alpha, 1}}, left,
                                       right);
    case Backdrop::bottom:
      return graphics().linearGradient({{0, 0, 0}, {0, alpha, 0.635}, {0, alpha, 1}}, top, bottom);
  }
}

// Updates the list of shades with the windows that are open now.
void LayerShades::matchWindows(const Sprite& layer) {
  for (Veil& veil : veils_) {
    veil.open = false;
    veil.index = std::min(veil.index, layer.count());
  }

  for (int i = 0; i < layer.count(); ++i) {
    Shade* shade = Shade::of(layer.at(i));
    if (!shade || shade->strength() <= 0) continue;

    auto veil = std::ranges::find(veils_, Ref<Shade>(shade), &Veil::shade);
    if (veil == veils_.end()) veil = veils_.insert(veil, {shade});
    veil->index = i;
    veil->open = true;
    followWindow(*veil, *layer.at(i));
  }

  // If a closed window and an open one have the same index, draw the shade of the closed window
  // first.
  std::ranges::stable_sort(veils_, {},
                           [](const Veil& veil) { return std::pair(veil.index, veil.open); });
}

void LayerShades::followWindow(Veil& veil, const DisplayObject& window) {
  veil.windowFadesOut = window.alpha() < veil.windowAlpha;
  veil.windowAlpha = window.alpha();
}

bool LayerShades::update(const Sprite& layer, Front& front) {
  matchWindows(layer);

  bool changed = false;
  // From front to back, because each shade depends on those in front of it.
  for (auto veil = veils_.rbegin(); veil != veils_.rend(); ++veil) {
    const double before = veil->opacity;
    fade(*veil, front);
    addToFront(*veil, front);
    if (veil->opacity != before) changed = true;
  }

  std::erase_if(veils_, [](const Veil& veil) { return !veil.open && veil.darkness <= 0; });
  return changed;
}

// Changes the darkness of a shade by one step.
void LayerShades::fade(Veil& veil, Front& front) {
  const bool getsDark = veil.open && !veil.windowFadesOut;
  if (getsDark) {
    // Start as dark as the shades in front, so that nothing flickers when they fade out.
    const double full = veil.shade->strength();
    veil.darkness = std::max(veil.darkness, std::min(full, front.screenDarkness));
    if (veil.darkness < full) front.isGettingDark = true;
  }

  const double missing = goalOf(veil, front) - veil.darkness;
  veil.darkness += std::clamp(missing, -front.maxChange, front.maxChange);
}

// Returns how dark a shade should become.
double LayerShades::goalOf(const Veil& veil, const Front& front) {
  // The shade of a closed window stays until that of the next window is complete.
  if (!veil.open) return front.isGettingDark ? veil.darkness : 0;

  const double full = veil.shade->strength();
  if (veil.windowFadesOut) return std::min(veil.darkness, full * veil.windowAlpha);

  const bool isStillInvisible = veil.windowAlpha <= 0;
  return isStillInvisible ? veil.darkness : full;
}

// Sets the opacity of a shade, and adds the shade to those in front of the next one.
void LayerShades::addToFront(Veil& veil, Front& front) {
  // Draw only the darkness that the shades in front lack. Each shade dims the light that the others
  // let through, so (1 - opacity) * (1 - inFront) must be 1 - darkness.
  const double inFront = veil.open ? front.screenDarkness : front.darkestPlace;
  veil.opacity = 0;
  if (veil.darkness > inFront) veil.opacity = 1 - (1 - veil.darkness) / (1 - inFront);

  front.darkestPlace = std::max(front.darkestPlace, veil.darkness);
  if (veil.shade->coversAll()) front.screenDarkness = std::max(front.screenDarkness, veil.darkness);
}

double LayerShades::opacityWhileReplaced(const Sprite& layer, int index) const {
  const DisplayObject* window = layer.at(index);
  const DisplayObject* next = index + 1 < layer.count() ? layer.at(index + 1) : nullptr;
  const bool isReplaced = !window->visible() && next && next->visible();
  if (!isReplaced) return 0;

  const auto belongsToWindow = [&](const Veil& veil) { return veil.shade->parent() == window; };
  if (std::ranges::none_of(veils_, belongsToWindow)) return 0;

  // The square makes the window fade slowly at first, while the next one is hardly visible.
  const double coveredByNext = next->alpha() * next->alpha();
  return window->alpha() * (1 - coveredByNext);
}

void LayerShades::paint(Painter& painter, int index) const {
  for (const Veil& veil : veils_) {
    if (veil.index == index && veil.opacity > 0) veil.shade->darken(painter, veil.opacity);
  }
}
