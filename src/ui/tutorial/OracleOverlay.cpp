#include "ui/tutorial/OracleOverlay.h"

#include <span>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"
#include "ui/dialog/Celebration.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"

namespace {

constexpr double ARROW_REACH = 66;  // space that an arrow needs above its target
constexpr double EDGE_MARGIN = 8;
constexpr double DOUBLE_CLICK = 400;  // maximum milliseconds between the clicks of a double click

// Returns the window that contains an object. Returns null if the object is on the main screen or
// isn't displayed.
const DisplayObject* windowOf(const DisplayObject* object) {
  GameContainer& root = *Droskans::CONTAINER();
  const int layer = root.layerOf(object);
  if (layer <= GameContainer::LAYER_PROJECT) return nullptr;
  while (object && object->parent() != &root.getLayer(layer)) object = object->parent();
  return object;
}

// Draws an object above the cover without moving the object itself.
class Lifted : public GameSprite {
 public:
  Lifted(DisplayObject& object, bool repaint) : object_(&object), repaint_(repaint) {}

  // Returns the child indices that lead to the object. Sorting objects by this list restores their
  // drawing order.
  std::vector<int> order() const {
    std::vector<int> path;
    for (const DisplayObject* at = object_.get(); at && at->parent(); at = at->parent())
      path.insert(path.begin(), at->parent()->indexOf(at));
    return path;
  }

  void follow() {
    setVisible(Util::isShown(object_.get()));
    if (!visible()) return;
    const Matrix place = object_->globalMatrix().then(parent()->globalMatrix().inverse());
    setPosition(place.tx, place.ty);
    setScaleX(place.a);
    setScaleY(place.d);
  }

 private:
  void draw(Painter& painter) const override {
    if (repaint_ && object_) {
      painter.push(object_->matrix().inverse(), {}, 1);
      object_->paint(painter);
      painter.pop();
    }
    GameSprite::draw(painter);
  }
  Rect contentBounds() const override { return object_ ? object_->bounds() : Rect{}; }
  bool covers(Point local) const override { return contentBounds().contains(local); }

  const Weak<DisplayObject> object_;
  const bool repaint_;
};

class OracleHolder : public GameSprite {
 public:
  OracleHolder(Lesson lesson, const Ref<OracleBase>& figure);

  // Removes the lesson and lets the guide fade out.
  void finish();

 private:
  void addCover();
  Lifted& lift(DisplayObject& object);
  Lifted& offer(DisplayObject& object);
  void stackLifted();
  void addPrompt();
  void follow();
  bool isInTheWay();
  void raiseBubble(OracleLarge& guide);
  void onClick(Event& click);
  DisplayObject* pointerTarget(Point local) override;

  const Lesson lesson_;  // its objects may have been deleted
  const Weak<DisplayObject> subject_;
  const Ref<OracleBase> oracle_;  // null if the guide doesn't appear
  std::vector<Lifted*> lifted_;
  std::vector<std::pair<Lifted*, HelperArrow*>> arrows_;
  bool probing_ = false;
  // Time when the lesson appeared. Clicks right after that are ignored, except on a target.
  double shownAt_ = 0;
};

Weak<OracleHolder>& lastOracleHolder() {
  static auto* holder = new Weak<OracleHolder>;
  return *holder;
}

OracleHolder::OracleHolder(Lesson lesson, const Ref<OracleBase>& figure)
    : lesson_(std::move(lesson)),
      subject_(lesson_.over ? lesson_.over : lesson_.targets.at(0)),
      oracle_(figure) {
  addCover();
  for (DisplayObject* other : lesson_.alsoOffered) offer(*other);
  for (DisplayObject* other : lesson_.spokenOf) Util::disableInput(&lift(*other));
  std::vector<Lifted*> targets;
  for (DisplayObject* target : lesson_.targets) {
    targets.push_back(&offer(*target));
    targets.back()->name = "target";
  }
  stackLifted();
  for (Lifted* target : targets) arrows_.emplace_back(target, &add(make<HelperArrow>()));
  if (oracle_) add(oracle_);
  if (lesson_.saysAnywhere) addPrompt();
  canDoBack = false;
  setVisible(false);
  on(event::click, this, &OracleHolder::onClick);
  on(event::toStage, this, &OracleHolder::follow);
  Loop::phases().on(event::layout, this, &OracleHolder::follow);
}

void OracleHolder::addCover() {
  if (lesson_.cover == Lesson::CLEAR) addBGCantCloseByClickingOutside();
  if (lesson_.cover == Lesson::DARK) addBG({.alpha = 0.7});
  if (lesson_.cover == Lesson::SIDE)
    addBG({.gradient = true,
           .margin = OracleLarge::standsRight(lesson_.stance) ? Backdrop::right : Backdrop::left});
}

Lifted& OracleHolder::lift(DisplayObject& object) {
  return *lifted_.emplace_back(&add(make<Lifted>(object, lesson_.cover >= Lesson::SIDE)));
}

Lifted& OracleHolder::offer(DisplayObject& object) {
  Lifted& lifted = lift(object);
  Util::makeClickable(lifted);
  lifted.add(Util::makeGlow(&object));
  return lifted;
}

// Keeps the objects in their original drawing order, because they may overlap.
void OracleHolder::stackLifted() {
  std::vector<Lifted*> all = lifted_;
  std::ranges::stable_sort(all, {}, &Lifted::order);
  for (Lifted* lifted : all) Util::bringToTop(lifted);
}

void OracleHolder::addPrompt() {
  Sprite& prompt = add(Art::create("OraclePrompt"));
  prompt.child<TextField>("promptTxt")
      .setText(std::string("(") + (AppInfo::isMobile() ? "Tap" : "Click") +
               " anywhere to continue)");
  Util::anchor(&prompt, Util::POSITION_CENTER);
}

void OracleHolder::follow() {
  if (!subject_ || !parent()) return remove();
  const bool wasShown = visible();
  setVisible(!isInTheWay());
  if (!visible()) return;
  for (Lifted* lifted : lifted_) lifted->follow();
  for (const auto& [lifted, arrow] : arrows_) {
    const Rect box = lifted->bounds(this);
    const bool below = box.y < ARROW_REACH;
    arrow->setVisible(lifted->visible());
    if (lesson_.fromLeft) {
      arrow->setRotation(-90);
      arrow->setPosition(box.x, box.center().y);
    } else {
      arrow->setScaleY(below ? -1 : 1);
      arrow->setPosition(box.center().x, below ? box.bottom() : box.y);
    }
  }
  if (auto* large = dynamic_cast<OracleLarge*>(oracle_.get())) raiseBubble(*large);
  if (wasShown) return;
  shownAt_ = Loop::now();
  // If the previous guide stands in the same place, replace her without an animation.
  auto* before = Util::getChildByClass<OracleLarge>(parent());
  if (before && oracle_ && before->alpha() == 1 && before->position() == oracle_->position())
    before->remove();
  else if (oracle_)
    oracle_->tweenIn();
}

// Returns true if another window is in front of the subject. Only looks for windows at the bottom
// of the screen, because some of them don't reach the top.
bool OracleHolder::isInTheWay() {
  if (!Util::isShown(subject_.get()) ||
      !Droskans::CONTAINER()->getLayer(GameContainer::LAYER_TRANSITION).empty() ||
      DialogManager::getDialogByClass<Celebration>() ||
      DialogManager::getDialogByClass<DialogPopup>())
    return true;
  probing_ = true;
  const Point corner = Droskans::CONTAINER()->toGlobal({1, Droskans::BOUNDS().bottom() - 1});
  const DisplayObject* front = windowOf(&stage()->objectAt(corner));
  probing_ = false;
  return front && front != windowOf(subject_.get());
}

// Raises the bubble above the objects that the guide is talking about.
void OracleHolder::raiseBubble(OracleLarge& guide) {
  Rect bubble = guide.bubbleAtRest();
  bubble.x += guide.x();
  bubble.y += guide.y();
  double rise = 0;
  for (const Lifted* lifted : std::span(lifted_).subspan(lesson_.alsoOffered.size()))
    if (const Rect box = lifted->bounds(this); lifted->visible() && box.intersects(bubble))
      rise = std::max(rise, bubble.bottom() - box.y);
  guide.raiseBubble(std::min(rise, bubble.y - EDGE_MARGIN));
}

DisplayObject* OracleHolder::pointerTarget(Point local) {
  if (probing_ || lesson_.cover == Lesson::OPEN) return nullptr;
  DisplayObject* target = GameSprite::pointerTarget(local);
  return dynamic_cast<Lifted*>(target) && lesson_.targetsWork ? nullptr : target;
}

void OracleHolder::onClick(Event& click) {
  const bool hit = dynamic_cast<Lifted*>(click.target) && lesson_.onTarget;
  const std::function<void()> next = hit ? lesson_.onTarget : lesson_.onAnywhere;
  const bool seen = Loop::now() - shownAt_ >= DOUBLE_CLICK;
  if (!next || !(hit || seen) || !Util::isShown(subject_.get())) return;
  finish();
  next();
}

void OracleHolder::finish() {
  if (oracle_ && visible()) {
    parent()->add(oracle_);
    oracle_->tweenOut();
  }
  remove();
}

}  // namespace

void Oracle::showFigure(Lesson lesson, const Ref<OracleBase>& figure) {
  if (lastOracleHolder()) lastOracleHolder()->remove();
  const auto holder = make<OracleHolder>(std::move(lesson), figure);
  lastOracleHolder() = holder;
  DialogManager::showOn(GameContainer::LAYER_NOTIFICATION, holder);
}

void Oracle::showOracle(Lesson lesson) {
  Ref<OracleLarge> figure;
  if (!lesson.text.empty()) {
    constexpr double inset = 100;
    const Rect design = Droskans::DEFAULT_BOUNDS;
    const bool right = OracleLarge::standsRight(lesson.stance);
    figure = make<OracleLarge>(lesson.stance, lesson.text, lesson.mappings);
    figure->setPosition(right ? design.right() - inset : inset, design.bottom());
    Util::anchor(figure, right ? Util::POSITION_BOTTOM_RIGHT : Util::POSITION_BOTTOM_LEFT);
  }
  showFigure(std::move(lesson), figure);
}

void Oracle::showSmallOracle(Lesson lesson) {
  const auto figure = make<OracleSmall>(lesson.text, lesson.mappings);
  const Rect own = figure->bounds();
  figure->setPosition(Droskans::DEFAULT_BOUNDS.center().x - own.center().x, EDGE_MARGIN - own.y);
  Util::anchor(figure, Util::POSITION_TOP_CENTER);
  showFigure(std::move(lesson), figure);
}

bool Oracle::removeOracle() {
  const Ref<OracleHolder> holder = std::exchange(lastOracleHolder(), {}).get();
  if (!holder || !holder->parent()) return false;
  holder->finish();
  return true;
}
