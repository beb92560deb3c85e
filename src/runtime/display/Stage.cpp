#include "runtime/display/Stage.h"

#include <algorithm>
#include <cmath>

#include "runtime/core/Loop.h"

namespace {

constexpr int tabKey = 9, enterKey = 13;

using Objects = std::vector<Weak<DisplayObject>>;

bool includes(const Objects& objects, const DisplayObject* wanted) {
  return std::find(objects.begin(), objects.end(), wanted) != objects.end();
}

// Returns the innermost of these objects that is or contains `object`, or null.
DisplayObject* innermostAround(DisplayObject* object, const Objects& objects) {
  while (object && !includes(objects, object)) object = object->parent();
  return object;
}

// Moves the focus when an object is pressed, perhaps by the click that activates the window.
void moveFocus(Stage& stage, DisplayObject* pressed, bool activatesWindow) {
  // Losing focus makes a field accept its composed text, so that a pressed button finds it there.
  const bool isComposing = stage.focus() && stage.focus()->composing();
  if (isComposing) stage.setFocus(nullptr);

  auto* field = dynamic_cast<TextField*>(pressed);
  if (field && field->takesFocus())
    stage.setFocus(field);
  else if (!activatesWindow)
    stage.setFocus(nullptr);
}

// Adds all text fields below `sprite` that the Tab key can reach.
void collectFields(const Sprite& sprite, std::vector<TextField*>& fields) {
  for (int i = 0; i < sprite.count(); ++i) {
    DisplayObject* child = sprite.at(i);
    if (!child->visible()) continue;
    if (auto* field = dynamic_cast<TextField*>(child)) {
      if (field->editable() && field->tabEnabled && field->mouseEnabled) fields.push_back(field);
    } else if (auto* below = dynamic_cast<Sprite*>(child)) {
      if (below->mouseChildren) collectFields(*below, fields);
    }
  }
}

}  // namespace

Stage::Stage(int width, int height) : width_(width), height_(height) {
  name = "stage";
  setStage(this);
  Loop::phases().on(event::layout, this, &Stage::update);
}

Stage::~Stage() { removeChildren(); }

void Stage::setSize(int width, int height) {
  if (width < 1 || height < 1 || (width == width_ && height == height_)) return;
  width_ = width;
  height_ = height;
  changed();
  dispatch(event::resize);
}

DisplayObject* Stage::pointerTarget(Point local) {
  DisplayObject* target = Sprite::pointerTarget(local);
  return target ? target : this;
}

DisplayObject& Stage::objectAt(Point at) { return *pointerTarget(at); }

// Returns an object and everything that contains it, from the innermost object outwards.
std::vector<Weak<DisplayObject>> Stage::chain(DisplayObject* from) const {
  std::vector<Weak<DisplayObject>> objects;
  for (DisplayObject* at = from; at; at = at->parent()) objects.emplace_back(at);
  return objects;
}

void Stage::send(Name type, double delta, double sideways) {
  MouseEvent event(type, pointer_);
  event.delta = delta;
  event.sideways = sideways;
  event.shift = modifiers_.shift;
  objectAt(pointer_).dispatch(event);
}

void Stage::setHovered(std::vector<Weak<DisplayObject>> objects) {
  constexpr bool bubbles = false;
  const Objects before = std::exchange(hovered_, objects);
  for (const auto& object : before) {
    const bool left = object && !includes(objects, object.get());
    if (left) object->dispatch(MouseEvent(event::out, pointer_, bubbles));
  }
  for (const auto& object : objects) {
    const bool entered = object && !includes(before, object.get());
    if (entered) object->dispatch(MouseEvent(event::over, pointer_, bubbles));
  }
}

// Also called in every frame, because an object can move under a resting pointer.
void Stage::update() {
  if (focus_ && focus_->stage() != this) setFocus(nullptr);
  tellKeyboard();  // a field may have been destroyed while it had focus
  if (inside_) setHovered(chain(&objectAt(pointer_)));
}

void Stage::movePointer(Point to) {
  KeepAlive keep;
  pointer_ = to;
  inside_ = true;
  update();
  send(event::move);
}

// True if the second press of a double click would hit another object than the first, for example
// because the first click has closed a window.
bool Stage::missesLastClick() {
  constexpr double doubleClickTime = 500;      // milliseconds
  const double sameSpotSize = height_ / 30.0;  // presses further apart aren't a double click
  const double distance = std::hypot(pointer_.x - clickedAt_.x, pointer_.y - clickedAt_.y);
  const bool isSoonAfter = Loop::now() - clickedWhen_ <= doubleClickTime;
  const bool isDoubleClick = isSoonAfter && distance <= sameSpotSize;
  if (!isDoubleClick) return false;

  const Objects underPointer = chain(&objectAt(pointer_));
  return !includes(underPointer, clicked_.get());
}

void Stage::pressPointer() {
  KeepAlive keep;
  update();
  if (pressed_ || missesLastClick()) return;

  pressed_ = true;
  DisplayObject* target = &objectAt(pointer_);
  pressedOn_ = chain(target);

  const bool activatesWindow = cameBack_;
  cameBack_ = false;
  moveFocus(*this, target, activatesWindow);

  send(event::press);
}

void Stage::releasePointer() {
  KeepAlive keep;
  if (!pressed_) return;
  pressed_ = false;

  // Click the innermost object that was under the pointer both when it was pressed and when it was
  // released.
  const Objects pressedOn = std::exchange(pressedOn_, {});
  const Ref<DisplayObject> clicked = innermostAround(&objectAt(pointer_), pressedOn);
  if (clicked) {
    // Remember the click for missesLastClick().
    clicked_ = clicked;
    clickedAt_ = pointer_;
    clickedWhen_ = Loop::now();
  }

  send(event::release);
  // A listener may have removed the object from the stage.
  const bool isStillShown = clicked && clicked->stage();
  if (!isStillShown) return;

  MouseEvent click(event::click, pointer_);
  click.shift = modifiers_.shift;
  clicked->dispatch(click);
}

void Stage::endPress() {
  pressedOn_.clear();  // so that nothing is clicked
  releasePointer();
}

void Stage::rightClickPointer() {
  KeepAlive keep;
  update();
  send(event::rightClick);
}

void Stage::turnWheel(double delta, double sideways) {
  KeepAlive keep;
  send(event::wheel, delta, sideways);
}

void Stage::losePointer() {
  KeepAlive keep;
  inside_ = false;
  setHovered({});
}

bool Stage::handCursor() const {
  return std::any_of(hovered_.begin(), hovered_.end(), [](const auto& object) {
    const auto* sprite = dynamic_cast<Sprite*>(object.get());
    return sprite && sprite->handCursor;
  });
}

void Stage::sendKey(Name type, int code, KeyModifiers modifiers) {
  modifiers_ = modifiers;
  KeyEvent event(type, code);
  event.ctrl = modifiers.ctrl;
  event.shift = modifiers.shift;
  DisplayObject* target = this;
  if (focus_) target = focus_.get();
  target->dispatch(event);
}

void Stage::pressKey(int code, KeyModifiers modifiers, bool held) {
  KeepAlive keep;
  typedAt_ = Loop::now();

  // If the player presses the next key before releasing Enter, release Enter first. Otherwise, the
  // next letter would be part of the message that Enter sends when it is released.
  const bool enterIsStillDown = enterDown_ && code != enterKey;
  if (enterIsStillDown) releaseKey(enterKey, modifiers_);
  if (code == enterKey) enterDown_ = true;

  if (focus_ && focus_->composing()) return;  // the input method handles the key

  if (!held) sendKey(event::keyDown, code, modifiers);
  if (code == tabKey) {
    const bool backwards = modifiers.shift;
    focusNextField(backwards);
  } else if (focus_) {
    focus_->key(code, modifiers.ctrl, modifiers.shift);
  }
}

void Stage::releaseKey(int code, KeyModifiers modifiers) {
  KeepAlive keep;
  if (code == enterKey) {
    if (!enterDown_) return;  // pressKey() has already released it
    enterDown_ = false;
  }
  sendKey(event::keyUp, code, modifiers);
}

void Stage::typeText(const std::string& text) {
  KeepAlive keep;
  typedAt_ = Loop::now();

  // When a field loses focus, it accepts the composed text at once. The input method then delivers
  // this text again, possibly in several parts.
  const bool isAlreadyAccepted = committedText_.starts_with(text);
  if (isAlreadyAccepted) {
    committedText_.erase(0, text.size());
    return;
  }

  committedText_.clear();
  if (focus_) focus_->type(text);
}

void Stage::composeText(const std::string& text, int caret) {
  KeepAlive keep;
  typedAt_ = Loop::now();
  if (!text.empty()) committedText_.clear();
  if (focus_) focus_->compose(text, caret);
}

void Stage::setFocus(TextField* field) {
  if (field && field->stage() != this) return;
  const Weak<TextField> before = focus_;
  if (before == field) return;

  focus_ = field;
  if (before) {
    committedText_ = before->composed();  // see typeText()
    before->setFocused(false);
    before->dispatch(event::focusOut);
  }

  // A listener may have given the focus to another field.
  const bool movedByListener = focus_.get() != field;
  if (field && !movedByListener) {
    field->setFocused(true);
    field->dispatch(event::focusIn);
  }
  tellKeyboard();
}

// Shows or hides an on-screen keyboard.
void Stage::tellKeyboard() {
  const bool wanted = wantsText();
  if (wanted == keyboardShown_) return;
  keyboardShown_ = wanted;
  dispatch(wanted ? event::keyboardOn : event::keyboardOff);
}

bool Stage::wantsText() const { return focus_ && focus_->editable(); }

bool Stage::typing() const {
  constexpr double pause = 1000;  // milliseconds since the last key
  if (!wantsText()) return false;
  return focus_->length() > 0 || focus_->composing() || Loop::now() - typedAt_ < pause;
}

// Moves the focus to the next or previous text field.
void Stage::focusNextField(bool backwards) {
  const TextField* current = focus();
  if (!current || !current->parent()) return;

  // Include only the fields in the same window, not those in the windows behind it.
  std::vector<TextField*> fields;
  collectFields(*current->parent(), fields);
  if (backwards) std::reverse(fields.begin(), fields.end());
  const auto found = std::find(fields.begin(), fields.end(), current);
  if (fields.size() < 2 || found == fields.end()) return;

  const auto following = found + 1;
  TextField* next = following == fields.end() ? fields.front() : *following;
  setFocus(next);
  // Don't select the text of a large field, because the next key would delete it.
  if (!next->multiline()) next->select(0, next->length());
}

bool Stage::takeChanged() {
  const bool pixelsChanged = pixelsChanged_ != Pixels::changes();
  const bool anyChange = changed_ || pixelsChanged;
  pixelsChanged_ = Pixels::changes();
  changed_ = false;
  return anyChange;
}

void Stage::setActive(bool active) {
  if (active == active_) return;
  active_ = active;
  cameBack_ = active;
  dispatch(active ? event::activate : event::deactivate);
}
