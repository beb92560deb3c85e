#include "ui/tutorial/OracleOverlay.h"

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
constexpr double TIME_TO_NOTICE = 400;  // milliseconds until the player has seen a new lesson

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

// Shows one lesson: the cover, the objects above it, their arrows and the guide.
class OracleHolder : public GameSprite {
 public:
  OracleHolder(Lesson lesson, const Ref<OracleBase>& figure);

  // Removes the lesson and lets the guide fade out.
  void finish();

 private:
  struct Pointer {
    Lifted* target;
    HelperArrow* arrow;
  };

  void addCover();
  void addObjects();
  Lifted& addLifted(DisplayObject& object);
  Lifted& addClickable(DisplayObject& object);
  void restoreDrawingOrder();
  void addPrompt();

  void follow();
  bool mustHide();
  bool isBehindWindow();
  const DisplayObject& objectBehindLesson(Point global);
  void placeArrow(const Pointer& pointer);
  void raiseBubble(OracleLarge& guide);
  void showGuide();

  void onClick(Event& click);
  void finishWith(std::function<void()> next);
  DisplayObject* pointerTarget(Point local) override;

  const Lesson lesson_;  // its objects may have been deleted
  const Weak<DisplayObject> subject_;
  const Ref<OracleBase> oracle_;    // null if the guide doesn't appear
  std::vector<Lifted*> lifted_;     // all objects above the cover
  std::vector<Lifted*> explained_;  // those that the guide's bubble must not hide
  std::vector<Pointer> pointers_;
  bool letsInputThrough_ = false;  // makes objectAt() find what is behind the lesson
  double shownAt_ = 0;             // time when the lesson appeared
};

Weak<OracleHolder>& lastOracleHolder() {
  static auto* holder = new Weak<OracleHolder>;
  return *holder;
}

OracleHolder::OracleHolder(Lesson lesson, const Ref<OracleBase>& figure)
    : lesson_(std::move(lesson)),
      subject_(lesson_.subject ? lesson_.subject : lesson_.targets.at(0)),
      oracle_(figure) {
  addCover();
  addObjects();
  if (oracle_) add(oracle_);
  if (lesson_.saysClickAnywhere) addPrompt();

  canDoBack = false;  // the back key must not skip a lesson
  on(event::click, this, &OracleHolder::onClick);

  // Stay hidden until follow() finds that nothing is in the lesson's way.
  setVisible(false);
  on(event::toStage, this, &OracleHolder::follow);
  Loop::phases().on(event::layout, this, &OracleHolder::follow);
}

void OracleHolder::addCover() {
  switch (lesson_.cover) {
    case Lesson::OPEN:
      break;
    case Lesson::CLEAR:
      addBGCantCloseByClickingOutside();
      break;
    case Lesson::SIDE: {
      const bool right = OracleLarge::standsRight(lesson_.stance);
      addBG({.gradient = true, .margin = right ? Backdrop::right : Backdrop::left});
      break;
    }
    case Lesson::DARK:
      addBG({.alpha = 0.7});
      break;
  }
}

// Shows all objects of the lesson above the cover, and arrows at its targets.
void OracleHolder::addObjects() {
  for (DisplayObject* object : lesson_.alsoHighlighted) addClickable(*object);

  for (DisplayObject* object : lesson_.keepVisible) {
    Lifted& lifted = addLifted(*object);
    Util::disableInput(&lifted);
    explained_.push_back(&lifted);
  }

  std::vector<Lifted*> targets;
  for (DisplayObject* object : lesson_.targets) {
    Lifted& target = addClickable(*object);
    target.name = "target";
    explained_.push_back(&target);
    targets.push_back(&target);
  }

  // Add the arrows last, so that they are in front of all objects.
  restoreDrawingOrder();
  for (Lifted* target : targets) pointers_.push_back({target, &add(make<HelperArrow>())});
}

// Shows an object above the cover.
Lifted& OracleHolder::addLifted(DisplayObject& object) {
  // The other covers are transparent, so the object itself remains visible.
  const bool repaint = lesson_.cover == Lesson::SIDE || lesson_.cover == Lesson::DARK;
  Lifted& lifted = add(make<Lifted>(object, repaint));
  lifted_.push_back(&lifted);
  return lifted;
}

// Shows an object above the cover, with a glow, and lets the player click it.
Lifted& OracleHolder::addClickable(DisplayObject& object) {
  Lifted& lifted = addLifted(object);
  Util::makeClickable(lifted);
  lifted.add(Util::makeGlow(&object));
  return lifted;
}

// Draws the objects in the same order as on their own screen, because they may overlap.
void OracleHolder::restoreDrawingOrder() {
  std::vector<Lifted*> ordered = lifted_;
  std::ranges::stable_sort(ordered, {}, &Lifted::order);
  for (Lifted* lifted : ordered) Util::bringToTop(lifted);
}

void OracleHolder::addPrompt() {
  const std::string action = AppInfo::isMobile() ? "Tap" : "Click";
  Sprite& prompt = add(Art::create("OraclePrompt"));
  prompt.child<TextField>("promptTxt").setText("(" + action + " anywhere to continue)");
  Util::anchor(&prompt, Util::POSITION_CENTER);
}

// Moves the lesson with the objects that it is about. Called in every frame.
void OracleHolder::follow() {
  if (!subject_ || !parent()) return remove();

  const bool wasVisible = visible();
  setVisible(!mustHide());
  if (!visible()) return;

  for (Lifted* lifted : lifted_) lifted->follow();
  for (const Pointer& pointer : pointers_) placeArrow(pointer);
  if (auto* large = dynamic_cast<OracleLarge*>(oracle_.get())) raiseBubble(*large);

  if (!wasVisible) {
    shownAt_ = Loop::now();
    showGuide();
  }
}

// Returns true while the subject is invisible or something else needs the player's attention.
bool OracleHolder::mustHide() {
  if (!Util::isShown(subject_.get())) return true;

  const bool inTransition =
      !Droskans::CONTAINER()->getLayer(GameContainer::LAYER_TRANSITION).empty();
  const bool popupIsOpen = DialogManager::getDialogByClass<Celebration>() ||
                           DialogManager::getDialogByClass<DialogPopup>();
  return inTransition || popupIsOpen || isBehindWindow();
}

// Returns true if another window is in front of the subject.
bool OracleHolder::isBehindWindow() {
  // Look at the lower left corner, because some windows don't reach the top of the screen.
  const Point corner{1, Droskans::BOUNDS().bottom() - 1};
  const DisplayObject& front = objectBehindLesson(Droskans::CONTAINER()->toGlobal(corner));
  const DisplayObject* frontWindow = windowOf(&front);
  return frontWindow && frontWindow != windowOf(subject_.get());
}

// Returns the object that would be at this point without the lesson.
const DisplayObject& OracleHolder::objectBehindLesson(Point global) {
  letsInputThrough_ = true;
  const DisplayObject& object = stage()->objectAt(global);
  letsInputThrough_ = false;
  return object;
}

void OracleHolder::placeArrow(const Pointer& pointer) {
  const Rect target = pointer.target->bounds(this);
  HelperArrow& arrow = *pointer.arrow;
  arrow.setVisible(pointer.target->visible());

  const bool fitsAbove = target.y >= ARROW_REACH;
  if (lesson_.fromLeft) {
    arrow.setRotation(-90);
    arrow.setPosition(target.x, target.center().y);
  } else if (fitsAbove) {
    arrow.setScaleY(1);
    arrow.setPosition(target.center().x, target.y);
  } else {
    arrow.setScaleY(-1);  // points up from below
    arrow.setPosition(target.center().x, target.bottom());
  }
}

// Raises the bubble above the objects that it must not hide, as far as the screen allows.
void OracleHolder::raiseBubble(OracleLarge& guide) {
  Rect bubble = guide.bubbleAtRest();
  bubble.x += guide.x();
  bubble.y += guide.y();

  double rise = 0;
  for (const Lifted* object : explained_) {
    const Rect box = object->bounds(this);
    const bool isHidden = object->visible() && box.intersects(bubble);
    if (isHidden) rise = std::max(rise, bubble.bottom() - box.y);
  }

  const double spaceAbove = bubble.y - EDGE_MARGIN;
  guide.raiseBubble(std::min(rise, spaceAbove));
}

void OracleHolder::showGuide() {
  if (!oracle_) return;

  // The guide of the previous lesson may just have started to leave. If she stands in the same
  // place, replace her without an animation.
  auto* previous = Util::getChildByClass<OracleLarge>(parent());
  const bool isInSamePlace =
      previous && previous->alpha() == 1 && previous->position() == oracle_->position();
  if (isInSamePlace)
    previous->remove();
  else
    oracle_->tweenIn();
}

// Returns null to let the objects behind the lesson receive the input.
DisplayObject* OracleHolder::pointerTarget(Point local) {
  if (letsInputThrough_ || lesson_.cover == Lesson::OPEN) return nullptr;

  DisplayObject* target = GameSprite::pointerTarget(local);
  const bool isLifted = dynamic_cast<Lifted*>(target) != nullptr;
  return isLifted && lesson_.targetsTakeClicks ? nullptr : target;
}

void OracleHolder::onClick(Event& click) {
  if (!Util::isShown(subject_.get())) return;

  const bool hitsObject = dynamic_cast<Lifted*>(click.target) != nullptr;
  if (hitsObject && lesson_.onClickTarget) return finishWith(lesson_.onClickTarget);

  // Ignore a click that was meant for what the lesson now covers, such as the second half of a
  // double click. Otherwise, the player would miss the lesson.
  const bool isNoticed = Loop::now() - shownAt_ >= TIME_TO_NOTICE;
  if (lesson_.onClickAnywhere && isNoticed) finishWith(lesson_.onClickAnywhere);
}

// Takes a copy of the function, because finish() may delete the lesson.
void OracleHolder::finishWith(std::function<void()> next) {
  finish();
  next();
}

void OracleHolder::finish() {
  if (oracle_ && visible()) {
    parent()->add(oracle_);  // keeps the guide on the screen until she has faded out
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

// Creates the large guide at the bottom of the screen, on the side that her stance requires.
static Ref<OracleLarge> makeLargeGuide(const Lesson& lesson) {
  constexpr double inset = 100;
  const Rect screen = Droskans::DEFAULT_BOUNDS;
  const auto guide = make<OracleLarge>(lesson.stance, lesson.text, lesson.mappings);
  if (OracleLarge::standsRight(lesson.stance)) {
    guide->setPosition(screen.right() - inset, screen.bottom());
    Util::anchor(guide, Util::POSITION_BOTTOM_RIGHT);
  } else {
    guide->setPosition(inset, screen.bottom());
    Util::anchor(guide, Util::POSITION_BOTTOM_LEFT);
  }
  return guide;
}

void Oracle::showOracle(Lesson lesson) {
  Ref<OracleLarge> guide;
  if (!lesson.text.empty()) guide = makeLargeGuide(lesson);
  showFigure(std::move(lesson), guide);
}

void Oracle::showSmallOracle(Lesson lesson) {
  const auto guide = make<OracleSmall>(lesson.text, lesson.mappings);
  const Rect own = guide->bounds();
  guide->setPosition(Droskans::DEFAULT_BOUNDS.center().x - own.center().x, EDGE_MARGIN - own.y);
  Util::anchor(guide, Util::POSITION_TOP_CENTER);
  showFigure(std::move(lesson), guide);
}

bool Oracle::removeOracle() {
  // Keep the lesson alive until it has finished.
  const Ref<OracleHolder> holder = lastOracleHolder().get();
  lastOracleHolder() = nullptr;
  if (!holder || !holder->parent()) return false;

  holder->finish();
  return true;
}
