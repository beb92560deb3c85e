/*
 * Keeps an invisible child on a button that remembers the last price and counts how long a changed
 * one has been in view. notePrice() creates the child on first use and passes each price to it,
 * while hasUnreadPrice() finds it by name. A button without such a child has no unread price.
 */
#include "ui/utility/PriceChange.h"

#include "runtime/core/Loop.h"

namespace Util {

namespace {

constexpr const char* NOTE = "priceNote";

// Goes with the button, and shows nothing itself.
class PriceNote : public Sprite {
 public:
  PriceNote() {
    name = NOTE;
    mouseEnabled = mouseChildren = false;
  }

  void update(const std::string& price) {
    const std::string before = std::exchange(price_, price);
    // The first price isn't a change, so looks_ keeps its full count and the price counts as read.
    if (before.empty() || before == price) return;
    looks_ = 0;
    if (timer_) return timer_->restart();
    timer_ = Timer::every(LOOK_MILLISECONDS, this, [this] {
      // Ticks out of sight don't count but don't reset the count either. Seven ticks of 100 ms in
      // sight make about 0.7 seconds.
      if (isInSight() && ++looks_ == ENOUGH_LOOKS) timer_->stop();
    });
  }
  bool isUnread() const { return looks_ < ENOUGH_LOOKS; }

 private:
  static constexpr double LOOK_MILLISECONDS = 100;
  static constexpr int ENOUGH_LOOKS = 7;
  static constexpr double READABLE = 0.5;

  bool isInSight() const {
    if (!stage()) return false;
    for (const DisplayObject* object = this; object; object = object->parent())
      if (!object->visible() || object->alpha() < READABLE) return false;
    return true;
  }

  std::string price_;
  int looks_ = ENOUGH_LOOKS;
  Ref<Timer> timer_;
};

}  // namespace

void notePrice(StateButton& button, const std::string& price) {
  auto* note = dynamic_cast<PriceNote*>(button.find(NOTE));
  if (!note) note = &button.add(make<PriceNote>());
  note->update(price);
}

bool hasUnreadPrice(const DisplayObject& button) {
  const auto* holder = dynamic_cast<const Sprite*>(&button);
  const auto* note = holder ? dynamic_cast<const PriceNote*>(holder->find(NOTE)) : nullptr;
  return note && note->isUnread();
}

}  // namespace Util
