/*
 * Finds places on the screen where nothing is covered and puts uninvited notices there. A FreeRoom
 * is a snapshot: its constructor walks the layers and fills taken_, which decides what is free,
 * and needed_, which weighs the harm of covering something; the searches then just read both. In a
 * Visitor, seekRoom() starts the timer for check(), which gets a place from settle() and fades in,
 * while giveWay() reacts to layout events. stepAside() gives up place_ but leaves the timer
 * running, so that a later check() can bring the notice back.
 */
#include "ui/game/Visitor.h"

#include <cmath>

#include "Droskans.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/Shade.h"
#include "ui/utility/Effects.h"

namespace {

// check() adds one period for a tick in the way and returns to 0 after a free one. 600 is not yet
// more than patience, so the seventh such tick in a row, at 700, makes the notice step aside.
constexpr double period = 100, patience = 600;  // milliseconds
constexpr double step = 4;                      // in which room is looked for
constexpr double topBar = 50;                   // its height
// Around isles and buildings there is air in the box that takes their clicks.
constexpr double tall = 150, outline = 0.2;

bool isSeen(const DisplayObject& object) {
  return object.visible() && (object.alpha() > 0.1 || Tween::running(&object));
}

bool isPlace(const Sprite& button, const Rect& box) {
  return button.name == "hitbox" || (dynamic_cast<const Clip*>(&button) && box.height > tall);
}

// The part of the field's box that its text fills.
Rect written(const TextField& field) {
  // An editable field counts as a whole, even where it has no text. Otherwise a centred text 80
  // wide in a box 200 wide leaves 120 free and starts 60 from the left.
  const Rect box = field.bounds();
  if (field.editable()) return box;
  const double width = std::min(box.width, field.textWidth());
  const double free = box.width - width;
  const double left = field.format().align == TextAlign::center  ? free / 2
                      : field.format().align == TextAlign::right ? free
                                                                 : 0;
  return {box.x + left, box.y, width, std::min(box.height, field.textHeight())};
}

// Not that of a window which is about to go, or which only keeps clicks away.
const Shade* darkening(const DisplayObject& window) {
  const Shade* shade = Shade::of(&window);
  return shade && shade->strength() > 0 && !window.leaving ? shade : nullptr;
}

bool isPassing(int layer) {
  return layer == GameContainer::LAYER_LOADING || layer == GameContainer::LAYER_DEBUG;
}

bool holdsWindows(int layer) {
  return layer != GameContainer::LAYER_PROJECT && layer != GameContainer::LAYER_NOTIFICATION &&
         layer != GameContainer::LAYER_NEWS;
}

}  // namespace

// Adds the position but leaves out scale and rotation, so that an object which is still growing
// already counts at its final size.
Rect wholeOf(const DisplayObject& object) {
  const Rect own = object.bounds();
  return {object.x() + own.x, object.y() + own.y, own.width, own.height};
}

FreeRoom::FreeRoom(const DisplayObject& without)
    : without_(&without), screen_(Droskans::BOUNDS()), lit_(screen_.bottom()) {
  GameContainer& root = *Droskans::CONTAINER();
  if (!root.getLayer(GameContainer::LAYER_TRANSITION).empty()) taken_ = {screen_};
  const int ownLayer = root.layerOf(&without);
  // Goes from front to back, because need() must find in lit_ just the shades in front of an
  // object. For the same reason an object is examined before its own shade is counted.
  for (int layer = GameContainer::LAYER_NEWS; layer >= 0; --layer) {
    if (isPassing(layer)) continue;
    const Sprite& holder = root.getLayer(layer);
    for (int i = holder.count() - 1; i >= 0; --i) {
      const DisplayObject& object = *holder.at(i);
      holdsWindows(layer) ? lookAtWindow(object) : look(object, {}, screen_);
      const Shade* shade = darkening(object);
      if (!shade) continue;
      // A shade in the visitor's own layer or in front of it leaves nothing free, and makes harm()
      // infinite for a box on the screen.
      if (layer >= ownLayer) {
        taken_ = {screen_};
        needed_.push_back({screen_, INFINITY});
      }
      lit_ = std::min(lit_, shade->leavesTopClear() ? Shade::CLEAR_TOP : screen_.y);
    }
  }
}

// It counts as a whole, but for what only shades the screen. Without the frame of a BasicWindow,
// all that it draws belongs to it: the scene of a reveal fills the screen.
void FreeRoom::lookAtWindow(const DisplayObject& window) {
  // look() appends to both lists. Its needed_ entries stay, so that harm() knows the window's
  // texts and buttons, but its taken_ entries are merged into one box and cut off again.
  const std::size_t before = taken_.size();
  look(window, {}, screen_);
  Rect all;
  for (std::size_t i = before; i < taken_.size(); ++i) all = all.united(taken_[i]);
  taken_.resize(before);
  if (dynamic_cast<const Celebration*>(&window)) all = screen_;
  const auto* parts = Shade::of(&window) ? dynamic_cast<const Sprite*>(&window) : nullptr;
  for (int i = 1; parts && !parts->find("frame") && i < parts->count(); ++i)
    if (const DisplayObject& part = *parts->at(i); part.visible())
      all = all.united(window.matrix().apply(part.matrix().apply(part.bounds())));
  take(all, screen_);
}

void FreeRoom::look(const DisplayObject& object, const Matrix& above, Rect shown) {
  if (&object == without_) return;
  // Comes before the visibility test, so that the place stays reserved while its keeper is hidden
  // or fading.
  if (const auto* keeper = dynamic_cast<const KeepsRoom*>(&object))
    return need(above.apply(keeper->keptRoom()), shown, {.lit = 10, .shaded = 0});
  const auto* sprite = dynamic_cast<const Sprite*>(&object);
  const bool button = sprite && sprite->handCursor;
  if (!object.visible() || !(button || isSeen(object))) return;
  const Matrix place = object.matrix().then(above);
  if (object.clip()) shown = shown.intersection(place.apply(*object.clip()));
  if (shown.empty()) return;
  if (const auto* field = dynamic_cast<const TextField*>(&object)) {
    if (field->text().empty() && !field->editable()) return;
    take(place.apply(field->bounds()), shown);
    return need(place.apply(written(*field)), shown, {});
  }
  if (!sprite) return;
  if (button) {
    const Rect box = place.apply(sprite->bounds());
    // A large click area loses an outline of a fifth of its height, 40 for a box 200 high, and
    // stays out of needed_. Unless it is a StateButton, its parts are examined below.
    isPlace(*sprite, box) ? take(box.grown(-outline * box.height), shown) : need(box, shown, {});
    if (dynamic_cast<const StateButton*>(sprite)) return;
  }
  if (sprite->name == "frame") take(above.apply(wholeOf(*sprite)), shown);
  for (int i = 0; i < sprite->count(); ++i) look(*sprite->at(i), place, shown);
}

void FreeRoom::take(const Rect& box, const Rect& shown) {
  const Rect seen = box.intersection(shown);
  if (!seen.empty()) taken_.push_back(seen);
}

void FreeRoom::need(const Rect& box, const Rect& shown, Weight weight) {
  take(box, shown);
  const Rect seen = box.intersection(shown);
  // The upper edge decides: by default, what begins above lit_ weighs 1 and the rest 0.25. Empty
  // boxes are left out, so harm() can divide by the area.
  if (!seen.empty()) needed_.push_back({seen, seen.y < lit_ ? weight.lit : weight.shaded});
}

bool FreeRoom::has(const Rect& box) const {
  return box.x >= screen_.x && box.y >= screen_.y && box.right() <= screen_.right() &&
         box.bottom() <= screen_.bottom() && !standingAt(box);
}

const Rect* FreeRoom::standingAt(const Rect& box) const {
  const auto found =
      std::ranges::find_if(taken_, [&](const Rect& each) { return each.intersects(box); });
  return found == taken_.end() ? nullptr : &*found;
}

// Height goes before distance: from 52 towards 100 it tries 52, 56 and so on up to 100, and
// prefers a place far aside at 52 to one straight below at 56.
std::optional<Rect> FreeRoom::find(const Rect& box, double towards, bool aside) const {
  const double way = towards < box.y ? -step : step;
  for (double gone = 0; gone <= std::fabs(towards - box.y); gone += step) {
    const Rect here{box.x, box.y + std::copysign(gone, way), box.width, box.height};
    if (has(here)) return here;
    if (!aside) continue;
    const Rect left = pastAll(here, false), right = pastAll(here, true);
    const bool isLeftNearer = here.x - left.x <= right.x - here.x;
    for (const Rect& place : {isLeftNearer ? left : right, isLeftNearer ? right : left})
      if (has(place)) return place;
  }
  return {};
}

// Beside what stands there, perhaps outside the screen.
Rect FreeRoom::pastAll(Rect box, bool right) const {
  constexpr double gap = 1;
  // The box moves in one direction, so the loop ends. Past an obstacle from 40 to 90, a box 100
  // wide goes to 91 on the right or to -61 on the left; has() later refuses what is off the
  // screen.
  while (const Rect* other = standingAt(box))
    box.x = right ? other->right() + gap : other->x - box.width - gap;
  return box;
}

std::optional<Rect> FreeRoom::findForSign(double width, double height, bool anywhere) const {
  constexpr double edge = 2;
  const double top = screen_.y + topBar + edge, lowest = screen_.bottom() - edge - height;
  const Rect wish{screen_.center().x - width / 2, 0, width, height};
  const auto from = [&](double y, double towards, bool aside = true) {
    return find({wish.x, y, width, height}, towards, aside);
  };
  if (anywhere) return from(top, lowest);
  // Leaves room below another sign of the same height: with the screen's top at 0 and a height of
  // 40, y runs from 52 to 100, first in the middle, then also aside. The top bar's strip and the
  // lowest 50 units come last.
  const double belowAnother = top + height + 2 * step;
  auto place = from(top, belowAnother, false);
  if (!place) place = from(top, belowAnother);
  if (!place) place = from(screen_.y + edge, top);
  if (!place) place = from(lowest, lowest - topBar);
  return place;
}

Rect FreeRoom::findOnEdge(double width, double height) const {
  constexpr double perUnit = 0.001;  // rather in the middle, and on the upper edge
  const double middle = screen_.center().x - width / 2;
  Rect best;
  double least = INFINITY;
  for (double y : {screen_.y, screen_.bottom() - height}) {
    for (double aside = 0; aside <= std::max(0.0, middle - screen_.x); aside += 2 * step) {
      for (double x : {middle - aside, middle + aside}) {
        const Rect box{x, y, width, height};
        // The distance decides between places of similar harm: 8 units aside cost 0.008 and the
        // lower edge 0.1, while a lit text that is half covered costs 1.
        const double cost = harm(box) + perUnit * (aside + (y > screen_.y ? 100 : 0));
        if (cost < least) best = box;
        least = std::min(least, cost);
      }
    }
  }
  return best;
}

double FreeRoom::harm(const Rect& box) const {
  double harm = 0;
  for (const Part& part : needed_) {
    const Rect hidden = part.box.intersection(box);
    // Of a text that has lost its lower half, nothing can be read.
    harm += part.need *
            std::min(1.0, 2 * hidden.width * hidden.height / (part.box.width * part.box.height));
  }
  return harm;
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

// Unlike stepAside(), this stops the timer, so the notice stays away until the next seekRoom().
void Visitor::rest() {
  place_.reset();
  leave();
  Tween::stop(this);
  animate(this, 0.5, {.alpha = 0}, {.done = [this] { setVisible(false); }});
}

void Visitor::enter() { Util::fadeIn(this, 0.3); }

// A request shades the screen for no more than a moment.
bool Visitor::mustWait() const { return DialogManager::isLoading() && !isUrgent(); }

void Visitor::check() {
  if (mustWait()) return;
  if (place_) {
    // Counted just while insists_ is set; the other notices are left to giveWay().
    inTheWay_ = insists_ && isInTheWay() ? inTheWay_ + period : 0;
    return inTheWay_ > patience ? stepAside() : stay(period);
  }
  if (visible() && Tween::running(this)) return;  // on its way out
  screen_ = Droskans::BOUNDS();
  const FreeRoom room(*this);
  place_ = settle(room);
  if (!place_) return;
  // Tells giveWay() to leave an urgent notice, or one that took an occupied place, where it is
  // until the screen changes.
  insists_ = isUrgent() || !room.has(*place_);
  Tween::stop(this);
  setVisible(true);
  enter();
}

bool Visitor::isInTheWay() const {
  if (!Droskans::CONTAINER()->getLayer(GameContainer::LAYER_TRANSITION).empty()) return false;
  const FreeRoom room(*this);
  if (room.has(*place_)) return false;
  // Away from both edges an overlap is enough. On an edge, an urgent notice moves just for a free
  // place or for less than 0.6 of the harm, so that it doesn't hop between equally bad places.
  if (place_->y > screen_.y && place_->bottom() < screen_.bottom()) return true;
  const double harm = room.harm(*place_), width = place_->width, height = place_->height;
  if (harm <= FreeRoom::HARMLESS || !isUrgent()) return harm > FreeRoom::HARMLESS;
  constexpr double muchLess = 0.6;
  return room.findForSign(width, height, true) ||
         room.harm(room.findOnEdge(width, height)) < muchLess * harm;
}

// Before the first picture in which it would be in the way. What stands there all the same does not
// follow the windows while they move.
void Visitor::giveWay() {
  if (!watch_ || !place_ || mustWait()) return;
  const bool sameScreen = screen_ == Droskans::BOUNDS();
  if (sameScreen && (insists_ || FreeRoom(*this).has(*place_))) return;
  stepAside();
  // The old place means nothing on a changed screen. Hiding at once also lets the next check()
  // settle without waiting for the fade.
  if (!sameScreen) setVisible(false);
}

void Visitor::stepAside(double seconds) {
  place_.reset();
  inTheWay_ = 0;
  Tween::stop(this);
  animate(this, seconds, {.alpha = 0}, {.done = [this] { setVisible(false); }});
}
