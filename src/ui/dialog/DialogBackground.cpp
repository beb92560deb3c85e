/*
 * Creates the background of a conversation frame. If the frame has a follow-up asset or is marked
 * to stop, the background plays once, and then gives way to that asset or fades to black. This is
 * set up on `complete`, because playOnce() does nothing without a clip.
 */
#include "ui/dialog/DialogBackground.h"

#include "model/dialog/DialogBook.h"
#include "runtime/display/Clip.h"
#include "ui/assets/AssetLoader.h"
#include "ui/utility/Effects.h"

static void fadeToBlack(SWFAsset& background) {
  Util::fadeScreenToColor(&background, {.centered = true});
}

static void replaceClip(SWFAsset& background, const Ref<Asset>& next) {
  background.clip()->setVisible(false);
  background.add(next);
}

// Plays a background once and then replaces it with `next`. If `next` is null, the background fades
// to black and stops.
static void playOnce(SWFAsset& background, const Ref<Asset>& next) {
  Clip* clip = background.clip();
  if (!clip) return;

  if (!next) {
    // For 50 frames this is frame 46, which leaves the last frames for the fade. Adding 1 gives
    // frame 1, not 0, for a clip with a single frame.
    const int nearEnd = clip->frames() * 9 / 10 + 1;
    clip->onFrame(nearEnd, &background, [&background] { fadeToBlack(background); });
  }
  clip->onFrame(clip->frames(), &background, [&background, clip, next] {
    clip->stopAll();
    if (next) replaceClip(background, next);
  });
}

Ref<Asset> makeDialogBackground(const DialogFrameRef& frame) {
  const Ref<Asset> background = AssetLoader::getCenteredAsset(frame.getBGAsset());
  const Ref<Asset> next = AssetLoader::getCenteredAsset(frame.getLoopAsset());
  auto* clip = dynamic_cast<SWFAsset*>(background.get());
  const bool playsOnce = frame.stop || next;
  if (clip && playsOnce) clip->once(event::complete, clip, [clip, next] { playOnce(*clip, next); });
  return background;
}
