#include "ui/assets/Rehearsal.h"

#include <utility>

#include "runtime/core/Background.h"
#include "runtime/render/Painter.h"
#include "ui/assets/AssetLoader.h"

// Milliseconds by which a rehearsal may exceed the painter's frame budget, so that it makes
// progress even on a busy screen.
constexpr double overtime = 5;

// Draws the frames of an asset from `frame` on. When the frame budget is used up, returns false and
// sets `frame` to the next one to draw.
static bool drawFrames(Painter& painter, const Asset& asset, int& frame) {
  auto* clip = dynamic_cast<Clip*>(asset.object());
  const int frames = clip ? clip->frames() : 1;
  // Skip frames of long clips, because they change little from one frame to the next.
  const int step = 1 + frames / 30;
  for (; frame <= frames; frame += step) {
    if (painter.frameBudget() <= -overtime) return false;
    if (clip) clip->goStop(frame);
    asset.paint(painter);
  }
  return true;
}

Rehearsal::Rehearsal() {
  setAlpha(1e-4);  // invisible, but not 0, because objects without any opacity aren't drawn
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

    Progress& progress = progress_[&asset];
    const bool waitsForResults =
        progress.secondPass && progress.frame == 1 && Background::running();
    if (waitsForResults) continue;

    const bool allDrawn = drawFrames(painter, asset, progress.frame);
    if (!allDrawn) return;
    progress.frame = 1;
    const bool isDone = progress.secondPass || !Background::running();
    progress.secondPass = true;
    if (isDone) asset.setVisible(false);
  }
}
