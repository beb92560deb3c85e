#include "ui/assets/Rehearsal.h"

#include <utility>

#include "runtime/core/Background.h"
#include "runtime/render/Painter.h"
#include "ui/assets/AssetLoader.h"

// Milliseconds beyond the painter's patience, so that it gets on when the screen has used that up.
constexpr double overtime = 5;

Rehearsal::Rehearsal() {
  setAlpha(1e-4);
  mouseEnabled = mouseChildren = false;
  standAtCenter();
}

void Rehearsal::rehearse(const AssetPath& art, double scale) {
  if (!art || find(art.path)) return;
  Asset& asset = add(AssetLoader::getAsset(art, true));
  asset.name = art.path;
  asset.setScale(scale);
}

// The first pass sends what takes long to the workers, the second takes their results. Both go on
// in the next frame when the painter's patience is over.
void Rehearsal::draw(Painter& painter) const {
  for (int i = 0; i < count(); ++i) {
    auto& asset = static_cast<Asset&>(*at(i));
    if (!asset.loaded() || !asset.visible()) continue;
    auto& [frame, again] = progress_[&asset];
    if (again && frame == 1 && Background::running()) continue;
    auto* clip = dynamic_cast<Clip*>(asset.object());
    // A long clip changes little from one frame to the next.
    const int frames = clip ? clip->frames() : 1, step = 1 + frames / 30;
    for (; frame <= frames; frame += step) {
      if (painter.frameBudget() <= -overtime) return;
      if (clip) clip->goStop(frame);
      asset.paint(painter);
    }
    frame = 1;
    if (std::exchange(again, true) || !Background::running()) asset.setVisible(false);
  }
}
