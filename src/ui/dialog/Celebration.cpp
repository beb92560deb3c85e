/*
 * Builds a centred announcement from a named piece of art and a prompt, over a dimmed background,
 * and removes it on a click or the back key.
 */
#include "ui/dialog/Celebration.h"

#include "model/app/AppInfo.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"

Celebration::Celebration(std::string_view symbol) {
  Art::fill(*this, symbol);
  Sprite& prompt = add(Art::create("ContinuePrompt"));
  if (AppInfo::isMobile())
    prompt.child<TextField>("promptTxt").setText("(Tap anywhere to continue)");
  standAtCenter();
  addBG({.alpha = 0.6});
  on(event::click, this, [this] { remove(); });
  listenForBack([this] { remove(); });
}

void Celebration::fadeIn(bool autoClose) {
  constexpr double delay = 0.5, seconds = 0.5;
  constexpr double timeToNotice = 0.4;  // before a click closes the announcement
  Util::fadeIn(this, seconds, delay);
  // Clicks pass through for 0.5 + 0.4 = 0.9 seconds, so that one meant for something underneath
  // doesn't close the announcement unread.
  letClicksThrough(delay + timeToNotice);
  if (autoClose) animate(this, 0.7, {.alpha = 0}, {.delay = 2, .done = [this] { remove(); }});
}
