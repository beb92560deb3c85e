#include "runtime/display/Stage.h"

#include <algorithm>
#include <cmath>

#include "runtime/core/Loop.h"

namespace {
constexpr int tabKey = 9, enterKey = 13;
}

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

std::vector<Weak<DisplayObject>> Stage::chain(DisplayObject* from) const {
  std::vector<Weak<DisplayObject>> objects;
  for (; from; from = from->parent()) objects.emplace_back(from);
  return objects;
}

void Stage::send(Name type, double delta, double sideways) {
  DisplayObject* target = &objectAt(pointer_);
  MouseEvent event(type, pointer_);
  event.delta = delta;
  event.sideways = sideways;
  event.shift = shift_;
  target->dispatch(event);
}

void Stage::setHovered(std::vector<Weak<DisplayObject>> objects) {
  const auto has = [](const auto& list, DisplayObject* object) {
    return std::find(list.begin(), list.end(), object) != list.end();
  };
  const auto before = std::exchange(hovered_, objects);
  const auto tell = [&](Name type, DisplayObject* object) {
    object->dispatch(MouseEvent(type, pointer_, false));
  };
  for (const auto& object : before) {
    if (object && !has(objects, object.get())) tell(event::out, object.get());
  }
  for (const auto& object : objects) {
    if (object && !has(before, object.get())) tell(event::over, object.get());
  }
}

// Also called in every frame, because an object can move under a resting pointer.
void Stage::update() {
  if (focus_ && focus_->stage() != this) setFocus(nullptr);
  tellKeyboard();  // a field may have been destroyed while it had focus
  if (!inside_) return;
  setHovered(chain(&objectAt(pointer_)));
}

void Stage::movePointer(Point to) {
  KeepAlive keep;
  pointer_ = to;
  inside_ = true;
  update();
  send(event::move);
}

bool Stage::missesLastClick() {
  const double jitter = height_ / 30.0;  // taps further apart are meant for different objects
  constexpr double doubleClickTime = 500;
  if (Loop::now() - clickedWhen_ > doubleClickTime) return false;
  if (std::hypot(pointer_.x - clickedAt_.x, pointer_.y - clickedAt_.y) > jitter) return false;
  for (DisplayObject* object = &objectAt(pointer_); object; object = object->parent())
    if (object == clicked_.get()) return false;
  return true;
}

void Stage::pressPointer() {
  KeepAlive keep;
  update();
  if (pressed_ || missesLastClick()) return;
  pressed_ = true;
  DisplayObject* target = &objectAt(pointer_);
  pressedOn_ = chain(target);
  if (focus_ && focus_->composing()) setFocus(nullptr);  // accepts the composed text
  auto* field = dynamic_cast<TextField*>(target);
  if (field && !field->takesFocus()) field = nullptr;
  // A click that activates the window changes the focus only if it hits a text field.
  if (!std::exchange(cameBack_, false) || field) setFocus(field);
  send(event::press);
}

void Stage::releasePointer() {
  KeepAlive keep;
  if (!std::exchange(pressed_, false)) return;
  const auto pressedOn = std::exchange(pressedOn_, {});
  // Click the innermost object that was under the pointer both when it was pressed and when it was
  // released.
  DisplayObject* target = &objectAt(pointer_);
  while (target && std::find(pressedOn.begin(), pressedOn.end(), target) == pressedOn.end())
    target = target->parent();
  const Ref<DisplayObject> clicked = target;
  if (clicked) {
    clicked_ = clicked;
    clickedAt_ = pointer_;
    clickedWhen_ = Loop::now();
  }
  send(event::release);
  if (!clicked || !clicked->stage()) return;
  MouseEvent click(event::click, pointer_);
  click.shift = shift_;
  clicked->dispatch(click);
}

void Stage::endPress() {
  pressedOn_.clear();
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

void Stage::sendKey(Name type, int code, bool ctrl, bool shift) {
  ctrl_ = ctrl;
  shift_ = shift;
  KeyEvent event(type, code);
  event.ctrl = ctrl;
  event.shift = shift;
  DisplayObject* target = focus();
  (target ? target : this)->dispatch(event);
}

void Stage::pressKey(int code, bool ctrl, bool shift, bool held) {
  KeepAlive keep;
  typedAt_ = Loop::now();
  // Release Enter before the next key is pressed, because a message is sent only when Enter is
  // released.
  if (code != enterKey) releaseKey(enterKey, ctrl_, shift_);
  enterDown_ = code == enterKey;
  if (focus_ && focus_->composing()) return;  // the input method handles the key
  if (!held) sendKey(event::keyDown, code, ctrl, shift);
  if (code == tabKey)
    focusNextField(shift);
  else if (focus_)
    focus_->key(code, ctrl, shift);
}

void Stage::releaseKey(int code, bool ctrl, bool shift) {
  KeepAlive keep;
  if (code == enterKey && !std::exchange(enterDown_, false)) return;
  sendKey(event::keyUp, code, ctrl, shift);
}

void Stage::typeText(const std::string& text) {
  KeepAlive keep;
  typedAt_ = Loop::now();
  if (committedText_.starts_with(text)) return void(committedText_.erase(0, text.size()));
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
    committedText_ = before->composed();
    before->setFocused(false);
    before->dispatch(event::focusOut);
  }
  if (focus_.get() != field) return;  // a listener has moved the focus again
  if (focus_) {
    focus_->setFocused(true);
    focus_->dispatch(event::focusIn);
  }
  tellKeyboard();
}

void Stage::tellKeyboard() {
  const bool wanted = wantsText();
  if (std::exchange(keyboardShown_, wanted) != wanted)
    dispatch(wanted ? event::keyboardOn : event::keyboardOff);
}

bool Stage::wantsText() const { return focus_ && focus_->editable(); }

bool Stage::typing() const {
  constexpr double pause = 1000;  // milliseconds since the last key
  if (!wantsText()) return false;
  return focus_->length() > 0 || focus_->composing() || Loop::now() - typedAt_ < pause;
}

void Stage::focusNextField(bool backwards) {
  std::vector<TextField*> fields;
  const auto collect = [&](const auto& self, const Sprite& sprite) -> void {
    for (int i = 0; i < sprite.count(); ++i) {
      DisplayObject* child = sprite.at(i);
      if (!child->visible()) continue;
      if (auto* field = dynamic_cast<TextField*>(child)) {
        if (field->editable() && field->tabEnabled && field->mouseEnabled) fields.push_back(field);
      } else if (auto* below = dynamic_cast<Sprite*>(child); below && below->mouseChildren) {
        self(self, *below);
      }
    }
  };
  // Include only the fields in the same window, not those in the windows behind it.
  const TextField* current = focus();
  if (!current || !current->parent()) return;
  collect(collect, *current->parent());
  const auto at = std::find(fields.begin(), fields.end(), current);
  if (fields.size() < 2 || at == fields.end()) return;
  const std::size_t index = at - fields.begin();
  TextField* next = fields[(index + (backwards ? fields.size() - 1 : 1)) % fields.size()];
  setFocus(next);
  // Don't select the text of a large field, because the next key would delete it.
  if (!next->multiline()) next->select(0, next->length());
}

bool Stage::takeChanged() {
  const unsigned pixelsBefore = std::exchange(pixelsChanged_, Pixels::changes());
  return std::exchange(changed_, false) || pixelsBefore != pixelsChanged_;
}

void Stage::setActive(bool active) {
  if (active == active_) return;
  active_ = cameBack_ = active;
  dispatch(active ? event::activate : event::deactivate);
}
