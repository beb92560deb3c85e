#include "ui/tutorial/OracleOverlay.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"

namespace {

constexpr double ARROW_REACH = 66;  // from its target to the end of its bob

bool isShown(const DisplayObject* object) {
  if (!object || !object->stage()) return false;
  for (; object; object = object->parent())
    if (!object->visible()) return false;
  return true;
}

// What holds the object and stands directly on a layer; none for an object on no layer.
const DisplayObject* windowOf(const DisplayObject* object) {
  GameContainer& root = *Droskans::CONTAINER();
  const int layer = root.layerOf(object);
  if (layer <= GameContainer::LAYER_PROJECT) return nullptr;
  while (object && object->parent() != &root.getLayer(layer)) object = object->parent();
  return object;
}

// Stands for an object above the cover. The object itself stays where it is, so its screen goes on
// laying it out, and nothing has to be put back.
class Lifted : public GameSprite {
 public:
  Lifted(DisplayObject& object, bool repaint) : object_(&object), repaint_(repaint) {
    Util::makeClickable(*this);
  }

  void follow() {
    setVisible(isShown(object_.get()));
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

  // The guide fades away by herself.
  void finish();

 private:
  void addCover();
  void lift(DisplayObject& object, bool pointedAt);
  void addPrompt();
  void follow();
  bool isInTheWay();
  void placeSmallGuide();
  void onClick(Event& click);
  DisplayObject* pointerTarget(Point local, bool& solid) override;

  const Lesson lesson_;  // its objects may be gone
  const Weak<DisplayObject> subject_;
  const Ref<OracleBase> oracle_;  // or none
  std::vector<std::pair<Lifted*, HelperArrow*>> lifted_;
  bool probing_ = false;
};

Weak<OracleHolder>& lastOracleHolder() {
  static auto* holder = new Weak<OracleHolder>;
  return *holder;
}

OracleHolder::OracleHolder(Lesson lesson, const Ref<OracleBase>& figure)
    : lesson_(std::move(lesson)),
      subject_(lesson_.targets.empty() ? lesson_.over : lesson_.targets.front()),
      oracle_(figure) {
  addCover();
  for (DisplayObject* target : lesson_.targets) lift(*target, true);
  for (DisplayObject* other : lesson_.alsoLifted) lift(*other, false);
  if (oracle_) add(oracle_);
  if (lesson_.saysAnywhere) addPrompt();
  canDoBack = false;
  setVisible(false);
  on(event::click, this, &OracleHolder::onClick);
  on(event::toStage, this, &OracleHolder::follow);
  Loop::turn().on(event::layout, this, &OracleHolder::follow);
}

void OracleHolder::addCover() {
  if (lesson_.cover == Lesson::CLEAR) addBGCantCloseByClickingOutside();
  if (lesson_.cover == Lesson::DARK) addBG({.alpha = 0.7});
  if (lesson_.cover == Lesson::SIDE)
    addBG({.gradient = true,
           .margin = OracleLarge::standsRight(lesson_.stance) ? Backdrop::right : Backdrop::left});
}

void OracleHolder::lift(DisplayObject& object, bool pointedAt) {
  Lifted& lifted = add(make<Lifted>(object, lesson_.cover >= Lesson::SIDE));
  if (pointedAt) {
    lifted.name = "target";
    lifted.add(Util::makeGlow(&object));
  }
  lifted_.emplace_back(&lifted, pointedAt ? &add(make<HelperArrow>()) : nullptr);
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
  for (const auto& [lifted, arrow] : lifted_) {
    lifted->follow();
    if (!arrow) continue;
    const Rect box = lifted->bounds(this);
    const bool below = box.y < ARROW_REACH;
    arrow->setVisible(lifted->visible());
    arrow->setScaleY(below ? -1 : 1);
    arrow->setPosition(box.center().x, below ? box.bottom() : box.y);
  }
  if (dynamic_cast<OracleSmall*>(oracle_.get())) placeSmallGuide();
  if (oracle_ && !wasShown) oracle_->tweenIn();
}

// A window that waits for an answer shades the whole screen, so it is found in any corner.
bool OracleHolder::isInTheWay() {
  if (!isShown(subject_.get()) ||
      !Droskans::CONTAINER()->getLayer(GameContainer::LAYER_TRANSITION).empty())
    return true;
  probing_ = true;
  const DisplayObject* front = windowOf(&stage()->objectAt({1, 1}));
  probing_ = false;
  return front && front != windowOf(subject_.get());
}

// Under its target, or else over the arrow; without one, at the top. Never off the screen.
void OracleHolder::placeSmallGuide() {
  constexpr double margin = 8;
  const Rect screen = Droskans::BOUNDS().grown(-margin), own = oracle_->bounds();
  Point middle{screen.center().x, screen.y + own.height / 2};
  if (!lifted_.empty()) {
    const Rect box = lifted_.front().first->bounds(this);
    const double under = box.bottom() + (box.y < ARROW_REACH ? ARROW_REACH : margin);
    const bool fits = under + own.height <= screen.bottom();
    middle = {box.center().x, fits ? under + own.height / 2 : box.y - ARROW_REACH - own.height / 2};
  }
  const double left = std::min(middle.x - own.width / 2, screen.right() - own.width);
  oracle_->setPosition(std::max(left, screen.x) - own.x, middle.y - own.center().y);
}

DisplayObject* OracleHolder::pointerTarget(Point local, bool& solid) {
  if (probing_ || lesson_.cover == Lesson::OPEN) return nullptr;
  DisplayObject* target = GameSprite::pointerTarget(local, solid);
  return dynamic_cast<Lifted*>(target) && lesson_.targetsWork ? nullptr : target;
}

void OracleHolder::onClick(Event& click) {
  const bool hit = dynamic_cast<Lifted*>(click.target) && lesson_.onTarget;
  const std::function<void()> next = hit ? lesson_.onTarget : lesson_.onAnywhere;
  if (!next || !isShown(subject_.get())) return;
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

void show(Lesson lesson, const Ref<OracleBase>& figure) {
  if (lastOracleHolder()) lastOracleHolder()->remove();
  const auto holder = make<OracleHolder>(std::move(lesson), figure);
  lastOracleHolder() = holder;
  DialogManager::showDialog(holder, nullptr, false, GameContainer::LAYER_NOTIFICATION);
}

}  // namespace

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
  show(std::move(lesson), figure);
}

void Oracle::showSmallOracle(Lesson lesson) {
  const auto figure = make<OracleSmall>(lesson.text, lesson.mappings);
  show(std::move(lesson), figure);
}

bool Oracle::removeOracle() {
  const Ref<OracleHolder> holder = std::exchange(lastOracleHolder(), {}).get();
  if (!holder || !holder->parent()) return false;
  holder->finish();
  return true;
}
