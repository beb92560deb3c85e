#include "ui/game/Visitor.h"

#include <cmath>

#include "Droskans.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/DrawnWindow.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/Shade.h"
#include "ui/utility/Effects.h"

namespace {

constexpr double period = 100;   // milliseconds
constexpr double step = 4;       // in which room is looked for
constexpr double topBar = 50;    // its height
constexpr double halfLit = 100;  // what can be read behind a shade that leaves the top clear
// Around isles and buildings there is air in the box that takes their clicks.
constexpr double tall = 150, outline = 0.2;

bool isSeen(const DisplayObject& object) {
  return object.visible() && (object.alpha() > 0.1 || Tween::running(&object));
}

bool isPlace(const Sprite& button, const Rect& box) {
  return button.name == "hitbox" || (dynamic_cast<const Clip*>(&button) && box.height > tall);
}

// Not that of a window which is about to go, or which only keeps clicks away.
const Shade* darkening(const DisplayObject& window) {
  const Shade* shade = Shade::of(&window);
  return shade && shade->strength() > 0 && !window.leaving ? shade : nullptr;
}

bool isPassing(int layer) {
  return layer == GameContainer::LAYER_LOADING || layer == GameContainer::LAYER_DEBUG;
}

}  // namespace

Rect wholeOf(const DisplayObject& object) {
  const Rect own = object.bounds();
  return {object.x() + own.x, object.y() + own.y, own.width, own.height};
}

FreeRoom::FreeRoom(const DisplayObject& without) : without_(&without), screen_(Droskans::BOUNDS()) {
  GameContainer& root = *Droskans::CONTAINER();
  if (!root.getLayer(GameContainer::LAYER_TRANSITION).empty()) taken_ = {screen_};
  const int ownLayer = root.layerOf(&without);
  Rect lit = screen_;
  for (int layer = GameContainer::LAYER_WARNINGS; layer >= 0; --layer) {
    if (isPassing(layer)) continue;
    const Sprite& holder = root.getLayer(layer);
    for (int i = holder.count() - 1; i >= 0; --i) {
      const DisplayObject& object = *holder.at(i);
      const bool window =
          layer > GameContainer::LAYER_PROJECT && layer != GameContainer::LAYER_NOTIFICATION;
      window ? lookAtWindow(object, lit) : look(object, {}, lit);
      const Shade* shade = darkening(object);
      if (!shade) continue;
      if (layer >= ownLayer) taken_ = {screen_};
      if (!shade->leavesTopClear()) return;
      take({0, 0, screen_.width, Shade::CLEAR_TOP}, lit);
      lit.height = halfLit;
    }
  }
}

// It counts as a whole, but for what only shades the screen.
void FreeRoom::lookAtWindow(const DisplayObject& window, const Rect& lit) {
  if (dynamic_cast<const Celebration*>(&window)) return take(screen_, screen_);
  const std::size_t before = taken_.size();
  look(window, {}, lit);
  Rect all;
  for (std::size_t i = before; i < taken_.size(); ++i) all = all.united(taken_[i]);
  taken_.resize(before);
  if (const auto* drawn = dynamic_cast<const DrawnWindow*>(&window))
    for (int i = 0; i < drawn->count(); ++i)
      if (const DisplayObject& part = *drawn->at(i); part.visible() && part.name != "GameSpriteBG")
        all = all.united(drawn->matrix().apply(part.matrix().apply(part.bounds())));
  take(all, lit);
}

void FreeRoom::look(const DisplayObject& object, const Matrix& above, Rect shown) {
  if (&object == without_) return;
  if (const auto* keeper = dynamic_cast<const KeepsRoom*>(&object))
    return take(above.apply(keeper->keptRoom()), shown);
  const auto* sprite = dynamic_cast<const Sprite*>(&object);
  const bool button = sprite && sprite->handCursor;
  if (!object.visible() || !(button || isSeen(object))) return;
  const Matrix place = object.matrix().then(above);
  if (object.clip()) shown = shown.intersection(place.apply(*object.clip()));
  if (shown.empty()) return;
  if (const auto* field = dynamic_cast<const TextField*>(&object)) {
    if (!field->text().empty() || field->editable()) take(place.apply(field->bounds()), shown);
    return;
  }
  if (!sprite) return;
  if (button) {
    const Rect box = place.apply(sprite->bounds());
    take(isPlace(*sprite, box) ? box.grown(-outline * box.height) : box, shown);
    if (dynamic_cast<const StateButton*>(sprite)) return;
  }
  if (sprite->name == "frame") take(above.apply(wholeOf(*sprite)), shown);
  for (int i = 0; i < sprite->count(); ++i) look(*sprite->at(i), place, shown);
}

void FreeRoom::take(const Rect& box, const Rect& shown) {
  const Rect seen = box.intersection(shown);
  if (!seen.empty()) taken_.push_back(seen);
}

bool FreeRoom::has(const Rect& box) const {
  return box.x >= screen_.x && box.y >= screen_.y && box.right() <= screen_.right() &&
         box.bottom() <= screen_.bottom() &&
         std::ranges::none_of(taken_, [&](const Rect& each) { return each.intersects(box); });
}

std::optional<Rect> FreeRoom::find(Rect box, double towards, bool aside) const {
  const double x = box.x, way = towards < box.y ? -step : step;
  for (int steps = std::fabs(towards - box.y) / step; steps >= 0; --steps, box.y += way) {
    for (double far = 0; far <= (aside ? screen_.width : 0); far += 2 * step) {
      for (double side : {-far, far}) {
        box.x = x + side;
        if (has(box)) return box;
      }
    }
  }
  return {};
}

std::optional<Rect> FreeRoom::findForSign(double width, double height, bool anywhere) const {
  constexpr double edge = 2;
  const double top = screen_.y + topBar + edge, lowest = screen_.bottom() - edge - height;
  const Rect wish{screen_.center().x - width / 2, 0, width, height};
  const auto from = [&](double y, double towards, bool aside = true) {
    return find({wish.x, y, width, height}, towards, aside);
  };
  if (anywhere) return from(top, lowest);
  const double belowAnother = top + height + 2 * step;
  auto place = from(top, belowAnother, false);
  if (!place) place = from(top, belowAnother);
  if (!place) place = from(screen_.y + edge, top);
  if (!place) place = from(lowest, lowest - topBar);
  return place;
}

void Visitor::seekRoom() {
  place_.reset();
  if (!watch_) watch_ = Timer::every(period, this, [this] { check(); });
  Loop::turn().on(event::layout, this, &Visitor::giveWay);
  check();
}

void Visitor::leave() {
  if (watch_) std::exchange(watch_, nullptr)->stop();
}

void Visitor::rest() {
  place_.reset();
  leave();
  Tween::stop(this);
  animate(this, 0.5, {.alpha = 0}, {.done = [this] { setVisible(false); }});
}

void Visitor::enter() { Util::fadeIn(this, 0.3); }

// A request shades the screen for no more than a moment.
void Visitor::check() {
  if (DialogManager::isLoading()) return;
  if (place_) return stay(period);
  screen_ = Droskans::BOUNDS();
  place_ = settle(FreeRoom(*this));
  if (!place_) return;
  Tween::stop(this);
  setVisible(true);
  enter();
}

// Before the first picture in which it would be in the way.
void Visitor::giveWay() {
  if (!watch_ || !place_ || DialogManager::isLoading()) return;
  const bool sameScreen = screen_ == Droskans::BOUNDS();
  if (sameScreen && FreeRoom(*this).has(*place_)) return;
  place_.reset();
  Tween::stop(this);
  if (!sameScreen) return setVisible(false);
  animate(this, 0.1, {.alpha = 0}, {.done = [this] { setVisible(false); }});
}
