/*
 * Implements a tab that shows one of two backgrounds, "tabOn" or "tabOff", behind a label in upper
 * case. At startup, it registers a factory for each artwork with Art.
 */
#include "ui/basicwindow/Tabs.h"

#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"

namespace {

// The factories keep only the pointer `artwork`, which stays valid because it refers to a string
// literal.
const AtStartup registration([] {
  for (const char* artwork : {"RevampedTab", "BasicTabWithDropshadow"})
    Art::define(artwork, [artwork] { return Ref<Sprite>(make<RevampedTab>("", artwork)); });
});

}  // namespace

// Art::fill() creates the parts of the tab, so the first member must be initialized with it.
RevampedTab::RevampedTab(const std::string& text, const char* artwork)
    : on_(Art::fill(*this, artwork).child("tabOn")),
      off_(child("tabOff")),
      label_(child<TextField>("tabTxt")) {
  Util::makeClickable(*this, {.over = 20, .down = -15, .scale = 0.97});
  setDisplayText(text);
  setSelected(false);
}

void RevampedTab::setDisplayText(const std::string& text) {
  text_ = Util::upperCase(text);
  label_.setText(text_);
  Util::resizeText(label_, 8);
}

void RevampedTab::setSelected(bool selected) {
  selected_ = selected;
  on_.setVisible(selected);
  off_.setVisible(!selected);
}

void RevampedTab::setWidth(double width) {
  on_.setWidth(width);
  off_.setWidth(width);
  // Leaves 5 free on both sides. A tab of width 128 gets a label of width 118 at x = -59, which
  // centres it on the tab's origin.
  label_.setWidth(width - 10);
  label_.setX(-label_.width() / 2);
  Util::resizeText(label_, 8);
}
