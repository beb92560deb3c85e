#pragma once

#include "ui/assets/Asset.h"
#include "ui/game/GameMovieClip.h"

class TextField;
class Timer;

namespace event {
// On a TransitionScreen, once: it covers the screen, and the views have changed places.
inline constexpr Name toggle{"toggle"};
// On the root container, a moment after any of them has gone: the time for what waits to pop up.
inline constexpr Name transitionEnd{"transitionEnd"};
}  // namespace event

// Wipes over the whole screen and swaps two views while nothing can be seen, each of which may be
// none. There it waits for the art of the new view, if it has to; when that does not come, the
// session ends. At its end it removes itself and raises `complete`, also when it was taken off the
// display before.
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
  Ref<Timer> timer_, silence_;
  bool toggled_ = false, waiting_ = false;
};
