#pragma once

#include "ui/assets/Asset.h"
#include "ui/game/GameMovieClip.h"

class TextField;
class Timer;

namespace event {
// Dispatched once by a TransitionScreen, when it covers the screen and has swapped the views.
inline constexpr Name toggle{"toggle"};
// Dispatched by the root container shortly after a transition ends. Popups wait for it.
inline constexpr Name transitionEnd{"transitionEnd"};
}  // namespace event

// Wipes over the screen and swaps two views while they are covered. Either view may be null. If the
// new view's art isn't loaded yet, the transition waits for it, and ends the session if loading
// stalls. Removes itself at the end and dispatches `complete`, even if it has been removed earlier.
class TransitionScreen : public GameMovieClip {
 public:
  explicit TransitionScreen(Ref<DisplayObject> hide = {}, Ref<DisplayObject> show = {},
                            Ref<Asset> waitFor = {});

  void remove() override;

 private:
  void step();
  void swap();
  void showWaiting(bool waiting);
  void showPerc();

  Ref<DisplayObject> hide_, show_;
  Ref<Asset> asset_;
  const Ref<TextField> loadingTxt_, percTxt_;
  Ref<Timer> timer_, stallTimer_;
  bool toggled_ = false, waiting_ = false;
};
