#include "ui/assets/Rehearsal.h"

#include <utility>

#include "runtime/core/Background.h"
#include "runtime/render/Painter.h"
#include "ui/assets/AssetLoader.h"

// Milliseconds by which a rehearsal may exceed the painter's frame budget, so that it makes
// progress even on a busy screen.
constexpr double overtime = 5;

// Draws the frames of an asset from `frame` on, so that they are ready in graphics memory. When the
// screen has no time left for this, returns false and sets `frame` to the next one to draw.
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

// Draws each asset twice, unless the first pass has left no work to background threads. The second
// pass draws the results of that work. Assets that are done are hidden.
void Rehearsal::draw(Painter& painter) const {
  for (int i = 0; i < count(); ++i) {
    auto& asset = static_cast<Asset&>(*at(i));
    const bool isDone = !asset.visible();
    if (isDone || !asset.loaded()) continue;

    Progress& progress = progress_[&asset];
    const bool beginsSecondPass = progress.secondPass && progress.frame == 1;
    if (beginsSecondPass && Background::running()) continue;  // wait for the results

    const bool allDrawn = drawFrames(painter, asset, progress.frame);
    if (!allDrawn) return;  // the next frame of the screen continues here

    const bool needsSecondPass = !progress.secondPass && Background::running();
    progress = {.frame = 1, .secondPass = true};
    if (!needsSecondPass) asset.setVisible(false);
  }
}
