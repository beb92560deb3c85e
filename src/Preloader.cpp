#include "Preloader.h"

#include <algorithm>

#include "Droskans.h"
#include "Project.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"

Preloader::Preloader(Stage& stage) {
  Art::fill(*this, "Preloader");
  centerOn(stage);
  stage.on(event::resize, this, [this, &stage] { centerOn(stage); });

  // Remove the splash once the game covers it.
  Loop::phases().on(event::layout, this, [this] {
    const Project* game = Droskans::PROJECT();
    if (game && game->hasLoginBackground()) detach();
  });
}

void Preloader::centerOn(const Stage& stage) {
  // If the window is taller than wide, the game only fills a square at the top.
  const double width = stage.stageWidth();
  const double height = std::min<double>(width, stage.stageHeight());

  constexpr double drawnSize = 512;  // in the artwork
  const double size = std::min(drawnSize, height);
  setScale(size / drawnSize);
  setPosition((width - size) / 2, (height - size) / 2);
}

void Preloader::show(Stage& stage, std::function<void()> load) {
  Preloader* splash = &stage.add(make<Preloader>(stage));
  // Draw the splash in the first frame and load the game in the second.
  Loop::nextFrame(splash, [splash, load = std::move(load)] { Loop::nextFrame(splash, load); });
}
