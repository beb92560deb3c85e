#include <filesystem>

#include "runtime/art/Figure.h"
#include "runtime/storage/Files.h"
#include "tests/assets/Host.h"
#include "tests/assets/Package.h"

namespace {

using Entries = std::map<std::string, std::string>;

// Returns the files of a figure. It is a square of 10 units, which
// - moves 100 units to the right in the second that its attack lasts
// - is 50 units further right during the first half second of "Crit".
Entries runner() {
  return {{"manifest", R"({"atlas": "parts", "json": "bones", "image": ["page.png"]})"},
          {"parts", R"({"page.png": {"square": [2, 2, 4, 4]}})"},
          {"bones", R"({"box": [0, 0, 10, 20],
            "bones": [{"name": "root", "x": 1000}, {"name": "body", "parent": "root", "x": -1000}],
            "slots": [{"bone": "body", "part": "square", "box": [0, 0, 10, 10]}],
            "animations": {
              "Idle": {"duration": 2, "bones": {}},
              "Attack": {"duration": 1, "bones": {"body": {"x": [[0, 0], [1, 100]]}}},
              "Crit": {"duration": 0.7, "bones": {"body": {"x": [[0, 50, "jump"], [0.5, 0]]}}}}})"},
          {"page.png", png(8, 8)}};
}

class Figures : public Host {
 protected:
  // Results of leftEdge().
  static constexpr int atRest = 0, duringCrit = 50, invisible = -100;

  Ref<SpineAsset> load(const std::string& package) {
    const std::string path = "zembo_assets/spine/pets/hero.dat";
    AssetLoader::clearCache();
    files[path] = package;
    const auto asset = AssetLoader::getSpineAsset(path);
    settle();
    EXPECT_TRUE(asset->loaded());
    return asset;
  }
  // Returns the left edge of the square, or `invisible`.
  static int leftEdge(const SpineAsset& asset) {
    for (int x = -50; x < 200; ++x)
      if (asset.hitShape({x + 0.5, 5})) return x;
    return invisible;
  }
};

TEST_F(Figures, AttackBlendsBackIntoIdle) {
  const auto asset = load(packed(runner()));
  int completed = 0;
  asset->playAnimation("Attack",
                       {.loop = false, .endLabel = "Idle", .onComplete = [&] { ++completed; }});

  Loop::step(500);  // half of the attack
  EXPECT_NEAR(leftEdge(*asset), 50, 4);
  EXPECT_EQ(completed, 0);

  Loop::step(535);  // just after its end, so the square has hardly begun to return
  EXPECT_EQ(completed, 1);
  EXPECT_GT(leftEdge(*asset), 75);

  Loop::step(100);  // half of the return, which lasts 200 ms
  EXPECT_NEAR(leftEdge(*asset), 50, 20);

  Loop::step(200);
  EXPECT_EQ(leftEdge(*asset), atRest);
}

TEST_F(Figures, StoppedAnimationReturnsToRestPose) {
  const auto asset = load(packed(runner()));
  asset->playAnimation("Crit");
  Loop::step(400);
  EXPECT_EQ(leftEdge(*asset), duringCrit);

  asset->stopAnimation();

  EXPECT_EQ(leftEdge(*asset), atRest);
}

TEST_F(Figures, UnknownAnimationDoesNotReplaceCurrentOne) {
  const auto asset = load(packed(runner()));
  asset->playAnimation("Crit");

  asset->playAnimation("dance");
  Loop::step(400);

  EXPECT_EQ(leftEdge(*asset), duringCrit);
}

TEST_F(Figures, KnowTheirAnimations) {
  const auto asset = load(packed(runner()));

  EXPECT_TRUE(asset->hasAnimation("Crit"));
  EXPECT_FALSE(asset->hasAnimation("Hit"));
  EXPECT_FALSE(asset->hasAnimation("crit"));  // names are case-sensitive
}

// Skills call the animation "Crit" "attack2". Only getAnimationSeconds() knows both names.
TEST_F(Figures, KnowLengthsOfTheirAnimations) {
  const auto asset = load(packed(runner()));

  EXPECT_EQ(asset->getAnimationLength("attack2"), 0.7);
  EXPECT_EQ(asset->getAnimationSeconds("attack2"), 0.7);
  EXPECT_EQ(asset->getAnimationSeconds("Crit"), 0.7);
}

// Battles wait for the end of an animation, so a missing one needs a length, too.
TEST_F(Figures, AssumeHalfSecondForMissingAnimation) {
  const auto asset = load(packed(runner()));

  EXPECT_EQ(asset->getAnimationSeconds("Hit"), 0.5);
}

TEST_F(Figures, MirroredFigureHasNegativeWidth) {
  const auto asset = load(packed(runner()));

  asset->setScaleX(-0.5);
  asset->setScaleY(0.5);

  EXPECT_EQ(asset->width(), -0.5 * 10);
  EXPECT_EQ(asset->height(), 0.5 * 20);
}

// Damages one file of the figure at a time by replacing `text` with `instead`.
TEST_F(Figures, DamagedPackageShowsNothing) {
  const struct {
    const char *what, *entry, *text, *instead;
  } damages[] = {
      {"not a JSON object", "manifest", "{", "["},
      {"missing file of bones", "manifest", "bones", "missing"},
      {"missing picture", "manifest", "page.png", "missing.png"},
      {"part larger than its picture", "parts", "4, 4]", "4, 40]"},
      {"part outside its picture", "parts", "[2,", "[-2,"},
      {"bone that is its own parent", "bones", R"("parent": "root")", R"("parent": "body")"},
      {"parent that isn't a name", "bones", R"("parent": "root")", R"("parent": 7)"},
      {"bone too far away", "bones", "1000", "1e300"},
      {"two moments at the same time", "bones", "[1, 100]", "[0, 100]"},
      {"moment without a value", "bones", "[1, 100]", "[1]"},
      {"animation without a duration", "bones", R"("duration": 2)", R"("duration": 0)"},
      {"unknown kind of movement", "bones", R"("x": [[0, 0])", R"("size": [[0, 0])"},
      {"part of a missing bone", "bones", R"("bone": "body")", R"("bone": "tail")"},
      {"picture in another format", "page.png", "PNG", "GIF"},
  };
  for (const auto& [what, entry, text, instead] : damages) {
    SCOPED_TRACE(what);
    Entries entries = runner();
    std::string& content = entries[entry];
    ASSERT_NE(content.find(text), content.npos);
    content.replace(content.find(text), strlen(text), instead);

    const auto asset = load(packed(entries));

    EXPECT_FALSE(asset->object());
    EXPECT_EQ(asset->width(), 0);
    asset->playAnimation("Idle");  // must not crash
  }
}

TEST_F(Figures, IncompletePackageShowsNothing) {
  const std::string whole = packed(runner());

  EXPECT_TRUE(load(whole)->object());
  EXPECT_FALSE(load(whole.substr(0, whole.size() / 2))->object());
}

TEST(FigureFiles, AreRejectedIfTooLarge) {
  const struct {
    const char *entry, *reason;
    std::string content;
  } cases[] = {{"manifest", "too large", std::string(Budget::figureText + 1, '[')},
               {"manifest", "too many values", std::string(Budget::figureText, '[')},
               {"page.png", "size is out of range", png(2048, Budget::figurePixels / 2048 + 1)}};
  for (const auto& [entry, reason, content] : cases) {
    Entries entries = runner();
    entries[entry] = content;
    const std::string package = packed(entries);
    EXPECT_THAT([&] { FigurePackage::read(package); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(reason)));
  }
}

TEST(FigureFiles, ContainAllAnimations) {
  int count = 0;
  for (const auto& file : std::filesystem::directory_iterator(
           Files::project("localserver/content/zembo_assets/spine/pets"))) {
    SCOPED_TRACE(file.path());
    const auto package = FigurePackage::read(Files::read(file.path()));
    for (const char* name : {"Idle", "Attack", "Crit", "Hit"})
      EXPECT_TRUE(package.skeleton->find(name)) << name;
    ++count;
  }
  EXPECT_GE(count, 3);
}

}  // namespace
