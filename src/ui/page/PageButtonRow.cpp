#include "ui/page/PageButtonRow.h"

#include "Droskans.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/page/PageButton.h"
#include "ui/utility/Clicks.h"

namespace {

// A door that opens behind the buttons, fades out and removes itself.
struct OpeningDoor : GameSprite {
  OpeningDoor() {
    auto& door = static_cast<Clip&>(add(Art::create("OpenDoor")));
    door.onFrame(door.frames(), this, [&door] { door.stop(); });  // don't repeat the clip
    setScale(Droskans::SCREEN_SCALE());
    animate(this, 0.25, {.alpha = 0}, {.delay = 1.1, .done = [this] { remove(); }});
  }
};

void onPageButtonSelect(const PageButton& button) {
  if (button.disabled())
    DialogManager::showError(LangBook::lookupString("error", "page_disabled"));
  else
    MenuScreen::current()->setPage(button.page());
}

}  // namespace

PageButtonRow::PageButtonRow() {
  BundleChecker::internalDispatcher().on(event::change, this, &PageButtonRow::checkBadges);
  player().on(CharacterEvent::GUILD_CHANGE, this, &PageButtonRow::checkBadges);
}

PageButtonRow::~PageButtonRow() = default;

PageButton& PageButtonRow::createPageButton(int page) {
  PageButton& button = add(buttons_.emplace_back(make<PageButton>(page)));
  Util::onClick(button.hitbox(), &button, [&button] { onPageButtonSelect(button); });
  return button;
}

PageButton* PageButtonRow::getPageButton(int page) const {
  const auto found = std::ranges::find(buttons_, page, &PageButton::page);
  return found == buttons_.end() ? nullptr : found->get();
}

// Returns the x position of a button. Hidden buttons take up no space.
double PageButtonRow::placeOf(const PageButton& button) const {
  int index = 0, count = 0;  // of the visible buttons
  for (const Ref<PageButton>& each : buttons_) {
    if (each == &button) index = count;
    if (each->visible()) ++count;
  }

  const double middle = (count - 1) / 2.0;
  return (index - middle) * button.hitbox().width();
}

void PageButtonRow::repositionPageButtons() {
  for (const Ref<PageButton>& button : buttons_) button->setX(placeOf(*button));
}

void PageButtonRow::respawnPageButtons() {
  for (const Ref<PageButton>& button : buttons_) button->remove();
  buttons_.clear();
}

void PageButtonRow::checkBadges() {
  for (const Ref<PageButton>& button : buttons_) button->checkBadge();
}

// Moves the buttons off the screen or back, in front of an opening door.
void PageButtonRow::slide(Way way) {
  insert(make<OpeningDoor>(), 0);

  const double distance = way == Way::out ? Droskans::BOUNDS().width : 0;
  for (const Ref<PageButton>& button : buttons_) {
    // Buttons on the left move to the left, and the others to the right.
    const double place = placeOf(*button);
    const double target = place < 0 ? place - distance : place + distance;
    Tween::stop(button);
    animate(button, 1, {.x = target}, {.ease = ease::backInOut});
  }
}
