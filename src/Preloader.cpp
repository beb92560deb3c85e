#include "Preloader.h"

#include "Droskans.h"
#include "Project.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"

Preloader::Preloader(Stage& stage) {
  Art::fill(*this, "Preloader");
  const auto center = [this, &stage] {
    constexpr double size = 512;
    setPosition((stage.stageWidth() - size) / 2, (stage.stageHeight() - size) / 2);
  };
  center();
  stage.on(event::resize, this, center);
  Loop::turn().on(event::layout, this, [this] {
    const Project* game = Droskans::PROJECT();
    if (game && game->hasLoginBackground()) detach();
  });
}

void Preloader::show(Stage& stage, std::function<void()> load) {
  Preloader* splash = &stage.add(make<Preloader>(stage));
  // The first frame draws the splash, the second one loads.
  Loop::nextFrame(splash, [splash, load = std::move(load)] { Loop::nextFrame(splash, load); });
}
