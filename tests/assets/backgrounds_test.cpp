/*
 * Checks how the background of a dialog frame plays: in a loop, to a stop, fading to black or
 * followed by a second clip. Each test passes an XML element to play(), which builds the
 * background, lets its file load, restarts the clip at frame 1 and advances the clock. The file
 * has to load before clip() can reach the displayed object.
 */
#include "model/dialog/DialogBook.h"
#include "runtime/display/Clip.h"
#include "tests/assets/Host.h"
#include "ui/dialog/DialogBackground.h"

namespace {

// A background of 40 frames, and another of 10 that can follow it.
class DialogBackgrounds : public Host {
 protected:
  DialogBackgrounds() {
    const std::string folder = "zembo_assets/swfs/dialog/bg/";
    files[folder + "first.svg"] =
        "<svg viewBox='0 0 9 9' data-frames='40'><rect id='b' width='9'/></svg>";
    files[folder + "next.svg"] =
        "<svg viewBox='0 0 9 9' data-frames='10'><rect id='b' width='9'/></svg>";
  }
  // Plays the background of a conversation's frame for some frames of time.
  static Ref<Asset> play(const char* element, double frames) {
    pugi::xml_document document;
    document.load_string(element);
    const Ref<Asset> background =
        makeDialogBackground(DialogFrameRef(0, document.document_element()));
    settle();
    clip(background).goPlay(1);
    Loop::step(frames * 1000.0 / 30);
    return background;
  }
  static Clip& clip(const Ref<Asset>& asset) { return static_cast<Clip&>(*asset->object()); }
};

TEST_F(DialogBackgrounds, PlayInLoopByDefault) {
  // From frame 1, 45 steps would lead to frame 46, which a clip of 40 frames shows as frame 6.
  EXPECT_LT(clip(play("<frame bg='first.svg'/>", 45)).frame(), 10);
}

// The background of 40 frames darkens in its last tenth.
TEST_F(DialogBackgrounds, FadeToBlackAtTheirEndIfRequested) {
  const char* element = "<frame bg='first.svg' stop='true'/>";
  constexpr int onlyClip = 1, clipAndShade = 2;

  // The last tenth begins after frame 36, so 34 steps end before it and 38 within it.
  EXPECT_EQ(play(element, 34)->count(), onlyClip);
  EXPECT_EQ(play(element, 38)->count(), clipAndShade);
}

TEST_F(DialogBackgrounds, StopAtLastFrameIfRequested) {
  const Ref<Asset> stopped = play("<frame bg='first.svg' stop='true'/>", 50);

  EXPECT_EQ(clip(stopped).frame(), 40);
}

TEST_F(DialogBackgrounds, CanBeFollowedByLoop) {
  const Ref<Asset> first = play("<frame bg='first.svg' loop='next.svg' stop='true'/>", 50);

  EXPECT_FALSE(first->object()->visible());
  ASSERT_EQ(first->count(), 2);
  EXPECT_TRUE(dynamic_cast<SWFAsset*>(first->at(1))->clip()->playing());
}

}  // namespace
