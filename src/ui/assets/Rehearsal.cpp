#include "ui/assets/Rehearsal.h"

#include "runtime/core/Background.h"
#include "runtime/render/Painter.h"
#include "ui/assets/AssetLoader.h"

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

void Rehearsal::draw(Painter& painter) const {
  for (int i = 0; i < count(); ++i) {
    auto& asset = static_cast<Asset&>(*at(i));
    if (!asset.loaded() || !asset.visible()) continue;
    // The first time sends what takes long to the workers, the second takes their results.
    if (begun_.contains(&asset) && Background::running()) continue;
    auto* clip = dynamic_cast<Clip*>(asset.object());
    // A long clip changes little from one frame to the next.
    const int frames = clip ? clip->frames() : 1, step = 1 + frames / 30;
    for (int frame = 1; frame <= frames; frame += step) {
      if (clip) clip->goStop(frame);
      asset.paint(painter);
    }
    if (!begun_.insert(&asset).second || !Background::running()) asset.setVisible(false);
    if (painter.patience() <= 0) return;  // the others have their turn in the next frames
  }
}
