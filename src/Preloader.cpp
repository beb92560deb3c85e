#include "Preloader.h"

#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"

Preloader::Preloader(const Stage& stage) {
  Art::fill(*this, "Preloader");
  constexpr double size = 512;
  setPosition((stage.stageWidth() - size) / 2, (stage.stageHeight() - size) / 2);
}

void Preloader::show(Stage& stage, std::function<void()> load) {
  Preloader* splash = &stage.add(make<Preloader>(stage));
  // The first frame draws the splash, the second one loads.
  Loop::nextFrame(splash, [splash, load = std::move(load)] {
    Loop::nextFrame(splash, [splash, load] {
      load();
      splash->detach();
    });
  });
}
