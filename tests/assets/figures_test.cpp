#include <filesystem>

#include "runtime/art/Figure.h"
#include "runtime/storage/Files.h"
#include "tests/assets/Host.h"
#include "tests/assets/Package.h"

namespace {

using testing::HasSubstr;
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

void replaceIn(std::string& content, const std::string& text, const std::string& instead) {
  const std::size_t found = content.find(text);
  ASSERT_NE(found, content.npos) << text;
  content.replace(found, text.size(), instead);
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

TEST_F(Figures, MoveDuringAnimation) {
  const auto asset = load(packed(runner()));

  asset->playAnimation("Attack");  // moves the figure by 100 units in a second
  Loop::step(500);

  EXPECT_NEAR(leftEdge(*asset), 50, 4);
}

TEST_F(Figures, SlideBackAfterAttack) {
  const auto asset = load(packed(runner()));
  asset->playAnimation("Attack", {.loop = false, .endLabel = "Idle"});
  Loop::step(1000);  // the attack ends 100 units away from the idle pose

  Loop::step(100);
  EXPECT_GT(leftEdge(*asset), 10) << "the figure must not jump back";

  Loop::step(200);
  EXPECT_EQ(leftEdge(*asset), atRest);
}

TEST_F(Figures, ReportEndOfAnimation) {
  const auto asset = load(packed(runner()));
  bool completed = false;
  asset->playAnimation("Attack", {.loop = false, .onComplete = [&] { completed = true; }});

  Loop::step(500);
  EXPECT_FALSE(completed) << "an attack lasts a second";

  Loop::step(600);
  EXPECT_TRUE(completed);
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
  const double width = asset->width();

  asset->setScaleX(-0.5);

  EXPECT_EQ(asset->width(), -0.5 * width);
}

TEST_F(Figures, HaveSizeOfTheirBox) {
  Entries entries = runner();
  replaceIn(entries["bones"], R"("box": [0, 0, 10, 20])", R"("box": [0, 0, 30, 40])");

  const auto asset = load(packed(entries));

  EXPECT_EQ(asset->width(), 30);
  EXPECT_EQ(asset->height(), 40);
}

class DamagedFigure : public Figures {
 protected:
  // Replaces `text` in one file of the figure, and expects that the figure can't be shown.
  void expectNothingAfterChange(const char* entry, const char* text, const char* instead) {
    SCOPED_TRACE(instead);
    Entries entries = runner();
    replaceIn(entries[entry], text, instead);

    const auto asset = load(packed(entries));

    EXPECT_FALSE(asset->object());
    EXPECT_EQ(asset->width(), 0);
    asset->playAnimation("Idle");  // must not crash
  }
};

TEST_F(DamagedFigure, ShowsNothingIfFileIsMissing) {
  expectNothingAfterChange("manifest", R"("json": "bones")", R"("json": "missing")");
  expectNothingAfterChange("manifest", "page.png", "missing.png");
  expectNothingAfterChange("manifest", "{", "not JSON");
  expectNothingAfterChange("page.png", "PNG", "GIF");
}

TEST_F(DamagedFigure, ShowsNothingIfPartIsOutsidePicture) {
  expectNothingAfterChange("parts", R"("square": [2, 2, 4, 4])", R"("square": [-2, 2, 4, 4])");
  expectNothingAfterChange("parts", R"("square": [2, 2, 4, 4])", R"("square": [2, 2, 4, 40])");
}

TEST_F(DamagedFigure, ShowsNothingIfBoneIsInvalid) {
  expectNothingAfterChange("bones", R"("parent": "root")",
                           R"("parent": "body")");  // its own parent
  expectNothingAfterChange("bones", R"("parent": "root")", R"("parent": 7)");
  expectNothingAfterChange("bones", R"("x": 1000)", R"("x": 1e300)");
  expectNothingAfterChange("bones", R"("bone": "body")", R"("bone": "missing")");
}

TEST_F(DamagedFigure, ShowsNothingIfAnimationIsInvalid) {
  expectNothingAfterChange("bones", R"("duration": 2)", R"("duration": 0)");
  expectNothingAfterChange("bones", "[[0, 0], [1, 100]]",
                           "[[0, 0], [0, 100]]");  // twice at the same time
  expectNothingAfterChange("bones", "[[0, 0], [1, 100]]", "[[0, 0], [1]]");  // has no value
  expectNothingAfterChange("bones", R"("x": [[0, 0])", R"("unknown": [[0, 0])");
}

TEST_F(Figures, IncompletePackageShowsNothing) {
  const std::string whole = packed(runner());

  EXPECT_TRUE(load(whole)->object());
  EXPECT_FALSE(load(whole.substr(0, whole.size() / 2))->object());
}

// Returns the error with which a figure is rejected if one of its files has this content.
std::string errorWith(const char* file, const std::string& content) {
  Entries entries = runner();
  entries[file] = content;
  try {
    FigurePackage::read(packed(entries));
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "";
}

TEST(FigureFiles, AreRejectedIfTooLarge) {
  constexpr int width = 2048, tooHigh = Budget::figurePixels / width + 1;
  const std::string tooLong(Budget::figureText + 1, ' ');

  EXPECT_THAT(errorWith("page.png", png(width, tooHigh)), HasSubstr("size is out of range"));
  EXPECT_THAT(errorWith("manifest", tooLong), HasSubstr("too large"));
}

// In memory, each of these lists needs much more room than its bracket in the file.
TEST(FigureFiles, AreRejectedIfTheyContainTooManyLists) {
  const std::string nestedLists(Budget::figureText, '[');

  EXPECT_THAT(errorWith("manifest", nestedLists), HasSubstr("too many values"));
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
