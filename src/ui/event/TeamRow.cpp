/*
 * Fills a placeholder with a team's portraits, choosing their size by its height and shrinking the
 * row if it is too wide.
 */
#include "ui/event/TeamRow.h"

#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

void showTeam(DisplayObject& placeholder, const PetList& pets,
              const std::function<void(PetPortrait&)>& clicked) {
  constexpr double gap = 6, heightForLargePortraits = 64;
  // A placeholder 64 high gets large portraits, one 63 high small ones.
  const bool small = placeholder.height() < heightForLargePortraits;
  const auto row = make<Sprite>();
  for (const Ref<PetData>& pet : pets) {
    const auto portrait = make<PetPortrait>(pet, PetPortraitOptions{.small = small});
    // Without a callback no portrait is clickable, so an empty function is never called.
    portrait->setClickable(clicked && pet->uid() != 0);
    if (portrait->clickable())
      Util::onClick(*portrait, portrait.get(),
                    [clicked, shown = portrait.get()] { clicked(*shown); });
    Util::addToRow(*row, portrait, gap);
  }
  Util::showIn(placeholder, row, Fit::shrink);
}
