#include "ui/dialog/DialogBackground.h"

#include "model/dialog/DialogBook.h"
#include "runtime/display/Clip.h"
#include "ui/assets/AssetLoader.h"
#include "ui/utility/Effects.h"

// Plays a background once and then replaces it with `next`. If `next` is null, the background fades
// to black and stops.
static void playOnce(SWFAsset& background, const Ref<Asset>& next) {
  Clip* clip = background.clip();
  if (!clip) return;
  if (!next)
    clip->onFrame(clip->frames() * 9 / 10 + 1, &background,
                  [&background] { Util::fadeScreenToColor(&background, {.centered = true}); });
  clip->onFrame(clip->frames(), &background, [&background, clip, next] {
    clip->stopAll();
    if (!next) return;
    clip->setVisible(false);
    background.add(next);
  });
}

Ref<Asset> makeDialogBackground(const DialogFrameRef& frame) {
  const Ref<Asset> background = AssetLoader::getCenteredAsset(frame.getBGAsset());
  const Ref<Asset> next = AssetLoader::getCenteredAsset(frame.getLoopAsset());
  if (auto* clip = dynamic_cast<SWFAsset*>(background.get()); clip && (frame.stop || next))
    clip->once(event::complete, clip, [clip, next] { playOnce(*clip, next); });
  return background;
}
