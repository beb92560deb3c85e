#include "ui/game/GameDisplay.h"

#include <algorithm>

#include "Droskans.h"
#include "runtime/core/Loop.h"
#include "ui/utility/Layout.h"

namespace {

class Shade : public Sprite {
 public:
  Shade() { Loop::turn().on(event::layout, this, &Shade::follow); }

  void show(const Backdrop& backdrop) {
    backdrop_ = backdrop;
    cover();
  }

 private:
  // After a change of the screen's size or of the place of what it lies behind.
  void follow() {
    if (parent() && (bounds_ != Droskans::BOUNDS() || place_ != parent()->position())) cover();
  }

  void cover() {
    constexpr double margin = 40;  // around the visible area, for windows that slide
    const Point center = Droskans::CENTER();
    const Rect bounds = bounds_ = Droskans::BOUNDS();
    place_ = parent()->position();
    const Rect area{backdrop_.leftCut - center.x - margin, -center.y - margin,
                    bounds.width + 2 * margin - backdrop_.leftCut, bounds.height + 2 * margin};
    graphics().clear();
    fill(area);
    setPosition(center.x - place_.x, center.y - place_.y);
    if (!backdrop_.hole) return graphics().rect(area.x, area.y, area.width, area.height);
    const Rect hole = backdrop_.hole->bounds(this).intersection(area);
    graphics().rect(area.x, area.y, hole.x - area.x, area.height);
    graphics().rect(hole.right(), area.y, area.right() - hole.right(), area.height);
    graphics().rect(hole.x, area.y, hole.width, hole.y - area.y);
    graphics().rect(hole.x, hole.bottom(), hole.width, area.bottom() - hole.bottom());
  }

  void fill(const Rect& area) {
    const double a = backdrop_.alpha;
    graphics().detail = 0.25;  // a gradient over the whole screen is soft
    if (!backdrop_.gradient)
      graphics().fill(0, a);
    else if (backdrop_.margin == Backdrop::left)
      graphics().linearGradient({{0, a, 0}, {0, 0.4 * a, 0.635}, {0, 0, 1}}, {area.x, 0},
                                {area.right(), 0});
    else if (backdrop_.margin == Backdrop::right)
      graphics().linearGradient({{0, 0, 0}, {0, 0.4 * a, 0.325}, {0, a, 1}}, {area.x, 0},
                                {area.right(), 0});
    else
      graphics().linearGradient({{0, 0, 0}, {0, a, 0.635}, {0, a, 1}}, {0, area.y},
                                {0, area.bottom()});
  }

  Backdrop backdrop_;
  Rect bounds_;
  Point place_;
};

}  // namespace

void GameDisplay::listenForBack(std::function<void()> handler) {
  if (!back_) back_ = std::move(handler);
}

bool GameDisplay::doBack() {
  if (!back_) return false;
  const auto handler = back_;  // it may clear itself
  handler();
  return true;
}

Sprite& GameDisplay::addBG(const Backdrop& backdrop) {
  constexpr const char* name = "GameSpriteBG";
  auto* shade = dynamic_cast<Shade*>(sprite().find(name));
  if (!shade) {
    shade = &sprite().add(make<Shade>());
    shade->name = name;
  }
  sprite().setIndex(shade, 0);
  shade->show(backdrop);
  return *shade;
}

Clip* GameDisplay::getChildMC(const Clip* clip, std::string_view name) {
  for (int i = 0; clip && i < clip->count(); ++i) {
    auto* child = dynamic_cast<Clip*>(clip->at(i));
    if (!child) continue;
    if (child->name == name) return child;
    if (Clip* found = getChildMC(child, name)) return found;
  }
  return nullptr;
}

void GameDisplay::remove() {
  KeepAlive keep;
  const Ref<Sprite> self(&sprite());  // its own listeners hear `close` too
  sprite().detach();
  // A child's teardown may take others along.
  for (int i = sprite().count() - 1; i >= 0; i = std::min(i, sprite().count()) - 1)
    Util::destroyObjects(sprite().at(i));
  isRemoved_ = true;
  sprite().dispatch(event::close);
  sprite().endBonds();
}

void GameDisplay::disable() { Util::setInput(&sprite(), false); }
void GameDisplay::enable() { Util::setInput(&sprite(), true); }
