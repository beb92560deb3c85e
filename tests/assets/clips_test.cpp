/*
 * Checks how an asset plays the labelled animations of its clip: their order, speed, repetition,
 * end and lookup by name. The constructor registers one file of 60 frames and waits until it has
 * loaded, so every test starts with a usable clip. Tests then start an animation, advance the
 * clock by multiples of a frame's duration, and compare the frame shown by the clip with the label
 * that the asset reports as playing. After a stop, that label is empty although a frame is still
 * shown.
 */
#include "runtime/display/Clip.h"
#include "tests/assets/Host.h"

namespace {

constexpr double frame = 1000.0 / 30;

constexpr int attackStart = 21, attackEnd = 40;
constexpr double animationTime = 20 * frame;  // each animation has 20 frames

// A clip with three animations: "idle" in frames 1 to 20, "attack" in 21 to 40, "hit" in 41 to 60.
// Each of them lasts two thirds of a second.
class Clips : public Host {
 protected:
  Clips() {
    files[path] =
        "<svg viewBox='0 0 9 9' data-frames='60' data-labels='idle:1 attack:21 hit:41'>"
        "<rect id='body' width='9' height='9'/></svg>";
    asset = AssetLoader::getSWFAsset(path);
    settle();
    EXPECT_TRUE(asset->clip());
  }
  int shownFrame() const { return asset->clip()->frame(); }
  // Returns the animation to which the shown frame belongs, even if nothing is playing.
  std::string shownAnimation() const { return asset->getCurrentLabel(); }
  // Returns the animation that is playing, or an empty text.
  std::string playing() const { return asset->label(); }

  const std::string path = "zembo_assets/swfs/pets/hero.svg";
  Ref<SWFAsset> asset;
  int completed = 0;
};

TEST_F(Clips, CompleteLaterEvenIfTheirFileIsLoaded) {
  const auto second = AssetLoader::getSWFAsset(path);
  // The file is already in memory, but a new copy becomes ready only in the next step of the loop.
  // Callers can't use its clip straight away.
  EXPECT_FALSE(second->loaded());

  Loop::step(1);
  EXPECT_TRUE(second->loaded());
}

TEST_F(Clips, PlayIndependentlyOfOtherCopies) {
  const auto second = AssetLoader::getSWFAsset(path);
  Loop::step(1);  // until it is ready

  asset->clip()->goStop(5);
  second->clip()->goStop(9);

  EXPECT_EQ(asset->clip()->frame(), 5);
  EXPECT_EQ(second->clip()->frame(), 9);
}

TEST_F(Clips, PlayNextAnimationAfterTheFirst) {
  asset->playAnimation("attack", {.loop = false, .endLabel = "idle"});
  // After 19 of 20 frames the attack is still playing. Two more frames lead past its end, whatever
  // the rounding at the border.
  Loop::step(animationTime - frame);
  EXPECT_EQ(playing(), "attack");

  Loop::step(2 * frame);
  EXPECT_EQ(playing(), "idle");
}

TEST_F(Clips, ReportEndOfAnimationOnce) {
  asset->playAnimation("attack",
                       {.loop = false, .endLabel = "idle", .onComplete = [&] { ++completed; }});
  Loop::step(animationTime - frame);
  EXPECT_EQ(completed, 0);

  Loop::step(2 * frame);
  EXPECT_EQ(completed, 1);

  Loop::step(2 * animationTime);  // "idle" repeats
  EXPECT_EQ(completed, 1);
}

TEST_F(Clips, FindAnimationsInUpperAndLowerCase) {
  asset->playAnimation("Attack");

  EXPECT_EQ(playing(), "attack");
}

TEST_F(Clips, IgnoreAnotherAnimationWhilePlaying) {
  asset->playAnimation("attack");

  asset->playAnimation("hit");

  EXPECT_EQ(playing(), "attack");
}

TEST_F(Clips, StopAtEndOfLastAnimation) {
  asset->playAnimation("hit", {.loop = false});
  // A second is 30 frames, ten more than the animation needs, so the clip must hold its last frame
  // rather than start again.
  Loop::step(1000);

  EXPECT_EQ(shownFrame(), 60);
}

TEST_F(Clips, RepeatTheirAnimation) {
  asset->playAnimation("attack");

  Loop::step(1.5 * animationTime);

  EXPECT_EQ(playing(), "attack");
  // One and a half rounds are 30 frames: a full round back to frame 21, then ten more to 31. The
  // expected middle is 61 / 2 = 30 in whole numbers, and the tolerance covers the difference.
  EXPECT_NEAR(shownFrame(), (attackStart + attackEnd) / 2, 2);
}

TEST_F(Clips, ReturnToFirstFrameWhenStopped) {
  asset->playAnimation("attack");

  asset->forceStopAnimation();

  EXPECT_EQ(playing(), "");
  EXPECT_EQ(shownFrame(), 1);
}

TEST_F(Clips, CanPlayFaster) {
  asset->playAnimation("attack", {.speed = 2});
  Loop::step(5 * frame);

  EXPECT_NEAR(shownFrame(), attackStart + 2 * 5, 2);
}

// Only animations at normal speed report their end at once.
TEST_F(Clips, AtOtherSpeedReportTheirEndWhenNextAnimationStarts) {
  asset->playAnimation("attack", {.loop = false, .speed = 2, .onComplete = [&] { ++completed; }});
  // At double speed, 20 frames pass in half this time. The animation has therefore ended well
  // before the check, and yet nothing has been reported.
  Loop::step(animationTime);
  EXPECT_EQ(completed, 0);

  asset->playAnimation("idle");
  EXPECT_EQ(completed, 1);
}

TEST_F(Clips, AtOtherSpeedStopAtTheirLastFrame) {
  asset->playAnimation("attack", {.loop = false, .speed = 2});
  Loop::step(animationTime);

  EXPECT_EQ(playing(), "");
  EXPECT_EQ(shownFrame(), attackEnd);
}

TEST_F(Clips, FollowClockAtFixedFrameRate) {
  constexpr double framesPerSecond = 10;
  asset->playAnimationFPS("attack", framesPerSecond);

  Loop::step(1040);  // a second, and a bit for rounding
  // Ten frames per second give 10 steps in 1040 ms, from frame 21 to 31. After 3040 ms it would be
  // 30 steps, but the animation has only 20 frames and stays at 40.
  EXPECT_EQ(shownFrame(), attackStart + 10);

  Loop::step(2000);
  EXPECT_EQ(shownFrame(), attackEnd);
}

TEST_F(Clips, ShowOneFramePerSecondIfRateIsZero) {
  asset->playAnimationFPS("idle", 0);
  Loop::step(2100);

  // A rate of zero counts as one frame per second, so 2100 ms move the clip two frames on.
  EXPECT_EQ(shownFrame(), 1 + 2);
}

TEST_F(Clips, MustKnowExactLabelForFixedFrameRate) {
  asset->playAnimationFPS("Attack", 10);

  EXPECT_EQ(playing(), "");
}

TEST_F(Clips, KnowLengthsOfTheirAnimations) {
  EXPECT_EQ(asset->getAnimationLength("idle"), 20);
  EXPECT_EQ(asset->getAnimationLength("attack"), 20);
  EXPECT_EQ(asset->getAnimationLength("hit"), 19);  // without the last frame of the clip
  // The length in frames needs the exact label and is 0 for others, whereas the length in seconds
  // ignores case.
  EXPECT_EQ(asset->getAnimationLength("Idle"), 0);
  EXPECT_NEAR(asset->getAnimationSeconds("Attack"), 20 / 30.0, 0.001);
}

TEST_F(Clips, CanStartAtRandomFrames) {
  std::set<int> starts;
  for (int i = 0; i < 200; ++i) {
    asset->playAnimation("attack", {.randomFrame = true});
    starts.insert(shownFrame());
    // A clip that is still playing ignores requests for other animations, so each round ends the
    // current one before the next draw.
    asset->stopAnimation();
  }

  EXPECT_GE(*starts.begin(), attackStart);
  EXPECT_LE(*starts.rbegin(), attackEnd);
  EXPECT_GT(starts.size(), 10);
}

}  // namespace
