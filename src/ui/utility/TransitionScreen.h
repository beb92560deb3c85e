#pragma once

#include "ui/assets/Asset.h"
#include "ui/game/GameMovieClip.h"

class TextField;
class Timer;

namespace event {
// Dispatched when a TransitionScreen has covered the screen and swapped the views.
inline constexpr Name toggle{"toggle"};
// Dispatched by the root container shortly after a transition ends. Popups wait for this event.
inline constexpr Name transitionEnd{"transitionEnd"};
}  // namespace event

// A wipe across the screen that swaps two views while they are covered. Either view may be null.
// The screen stays covered until `waitFor` has loaded. Dispatches `complete` at the end.
class TransitionScreen : public GameMovieClip {
 public:
  explicit TransitionScreen(Ref<DisplayObject> hide = {}, Ref<DisplayObject> show = {},
                            Ref<Asset> waitFor = {});

  void remove() override;

 private:
  void start();
  void step();
  void swap();
  void finish();
  void wait();
  void stopWaiting();
  void fadeTexts(double alpha);
  void showPerc();

  Ref<DisplayObject> hide_, show_;
  Ref<Asset> asset_;
  Ref<TextField> loadingTxt_, percTxt_;
  Ref<Timer> timer_, stallTimer_;
  bool toggled_ = false, waiting_ = false;
};
