#include "ui/assets/Rehearsal.h"

#include <utility>

#include "runtime/core/Background.h"
#include "runtime/render/Painter.h"
#include "ui/assets/AssetLoader.h"

// Milliseconds by which a rehearsal may exceed the painter's frame budget, so that it makes
// progress even on a busy screen.
constexpr double overtime = 5;

Rehearsal::Rehearsal() {
  setAlpha(1e-4);
  mouseEnabled = mouseChildren = false;
  standAtCenter();
}

void Rehearsal::rehearse(const AssetPath& art, double scale) {
  if (!art || find(art.path)) return;
  Asset& asset = add(AssetLoader::getCenteredAsset(art));
  asset.name = art.path;
  asset.setScale(scale);
}

// The first pass hands slow work to background threads, and the second pass draws the results. Both
// continue in the next frame when the frame budget is used up.
void Rehearsal::draw(Painter& painter) const {
  for (int i = 0; i < count(); ++i) {
    auto& asset = static_cast<Asset&>(*at(i));
    if (!asset.loaded() || !asset.visible()) continue;
    auto& [frame, secondPass] = progress_[&asset];
    if (secondPass && frame == 1 && Background::running()) continue;
    auto* clip = dynamic_cast<Clip*>(asset.object());
    // Skip frames of long clips, because they change little from one frame to the next.
    const int frames = clip ? clip->frames() : 1, step = 1 + frames / 30;
    for (; frame <= frames; frame += step) {
      if (painter.frameBudget() <= -overtime) return;
      if (clip) clip->goStop(frame);
      asset.paint(painter);
    }
    frame = 1;
    if (std::exchange(secondPass, true) || !Background::running()) asset.setVisible(false);
  }
}
