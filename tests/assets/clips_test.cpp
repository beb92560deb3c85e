#include "runtime/display/Clip.h"
#include "tests/assets/Host.h"

namespace {

using testing::ElementsAre;

constexpr double frame = 1000.0 / 30;

class Clips : public Host {
 protected:
  Ref<SWFAsset> load() {
    const std::string path = "zembo_assets/swfs/pets/hero.svg";
    files[path] =
        "<svg viewBox='0 0 9 9' data-frames='60' data-labels='idle:1 attack:21 hit:41'>"
        "<rect id='body' width='9' height='9'/></svg>";
    const auto asset = AssetLoader::getSWFAsset(path);
    settle();
    EXPECT_TRUE(asset->clip());
    return asset;
  }
};

TEST_F(Clips, CopiesLoadLaterAndPlayIndependently) {
  const auto first = load();
  const auto second = AssetLoader::getSWFAsset(first->url().substr(first->url().find("zembo")));
  EXPECT_FALSE(second->loaded());
  Loop::step(1);
  ASSERT_TRUE(second->loaded());
  first->clip()->goStop(5);
  second->clip()->goStop(9);
  EXPECT_EQ(first->clip()->frame(), 5);
}

TEST_F(Clips, FinishedAnimationSwitchesToEndLabel) {
  const auto asset = load();
  int completed = 0;
  asset->playAnimation("Attack",
                       {.loop = false, .endLabel = "idle", .onComplete = [&] { ++completed; }});
  EXPECT_EQ(asset->label(), "attack");
  asset->playAnimation("hit");  // ignored while another animation plays
  EXPECT_EQ(asset->label(), "attack");
  Loop::step(19 * frame);
  EXPECT_EQ(completed, 0);
  EXPECT_EQ(asset->getCurrentLabel(), "attack");
  Loop::step(2 * frame);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(asset->label(), "idle");
  Loop::step(1000);
  EXPECT_EQ(asset->getCurrentLabel(), "idle");
  EXPECT_EQ(completed, 1);
}

TEST_F(Clips, LastAnimationStopsAtItsEndOrLoops) {
  const auto asset = load();
  asset->playAnimation("hit", {.loop = false});
  Loop::step(1000);
  EXPECT_EQ(asset->clip()->frame(), 60);
  asset->playAnimation("hit");
  Loop::step(1000);
  EXPECT_EQ(asset->getCurrentLabel(), "hit");
  EXPECT_EQ(asset->label(), "hit");
  asset->forceStopAnimation();
  EXPECT_EQ(asset->clip()->frame(), 1);
}

TEST_F(Clips, CallbackAtChangedSpeedWaitsForNextAnimation) {
  const auto asset = load();
  int completed = 0;
  asset->playAnimation("attack", {.loop = false, .speed = 2, .onComplete = [&] { ++completed; }});
  Loop::step(5 * frame);
  EXPECT_NEAR(asset->clip()->frame(), 21 + 11, 1);
  Loop::step(10 * frame);
  EXPECT_EQ(asset->label(), "");
  EXPECT_EQ(asset->clip()->frame(), 40);
  EXPECT_EQ(completed, 0);
  asset->playAnimation("idle");
  EXPECT_EQ(completed, 1);
}

TEST_F(Clips, FixedFrameRateFollowsClock) {
  const auto asset = load();
  asset->playAnimationFPS("Attack", 10);
  EXPECT_EQ(asset->label(), "");  // only playAnimation() ignores case
  asset->playAnimationFPS("attack", 10);
  Loop::step(1040);
  EXPECT_EQ(asset->clip()->frame(), 31);
  Loop::step(2000);
  EXPECT_EQ(asset->clip()->frame(), 40);
  EXPECT_EQ(asset->label(), "");
  asset->playAnimationFPS("idle", 0);
  Loop::step(2100);
  EXPECT_EQ(asset->clip()->frame(), 3);
}

TEST_F(Clips, ReportLengthsAndStartAtRandomFrames) {
  const auto asset = load();
  std::vector<double> lengths;
  for (const char* label : {"idle", "attack", "hit", "Idle"})
    lengths.push_back(asset->getAnimationLength(label));
  EXPECT_THAT(lengths, ElementsAre(20, 20, 19, 0));
  EXPECT_NEAR(asset->getAnimationSeconds("Attack"), 0.667, 0.001);
  std::set<int> starts;
  for (int i = 0; i < 200; ++i) {
    asset->playAnimation("attack", {.randomFrame = true});
    starts.insert(asset->clip()->frame());
    asset->stopAnimation();
  }
  EXPECT_GE(*starts.begin(), 21);
  EXPECT_LE(*starts.rbegin(), 40);
  EXPECT_GT(starts.size(), 10);
}

}  // namespace
