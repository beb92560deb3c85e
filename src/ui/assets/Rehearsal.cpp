#include "ui/assets/Rehearsal.h"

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
    // frameBudget() is negative if the screen has already used up its time.
    const bool hasTime = painter.frameBudget() > -overtime;
    if (!hasTime) return false;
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

// Draws the assets one after the other, until the screen has no time left. Its next frame continues
// there. Assets that are done are hidden.
void Rehearsal::draw(Painter& painter) const {
  for (int i = 0; i < count(); ++i) {
    auto& asset = static_cast<Asset&>(*at(i));
    const bool isDone = !asset.visible();
    if (isDone || !asset.loaded()) continue;

    const bool hadTime = drawAsset(painter, asset);
    if (!hadTime) return;
  }
}

// Draws an asset. If this leaves work to background threads, draws it again once they have
// finished, to show their results. Returns false if the screen has no time left.
bool Rehearsal::drawAsset(Painter& painter, Asset& asset) const {
  Progress& progress = progress_[&asset];
  const bool beginsSecondPass = progress.secondPass && progress.frame == 1;
  if (beginsSecondPass && Background::running()) return true;  // wait for the results

  const bool allDrawn = drawFrames(painter, asset, progress.frame);
  if (!allDrawn) return false;

  const bool needsSecondPass = !progress.secondPass && Background::running();
  if (needsSecondPass)
    progress = {.frame = 1, .secondPass = true};
  else
    asset.setVisible(false);
  return true;
}
