#include <filesystem>

#include "runtime/art/Figure.h"
#include "runtime/storage/Files.h"
#include "tests/assets/Host.h"
#include "tests/assets/Package.h"

namespace {

using Entries = std::map<std::string, std::string>;

// Returns the files of a figure: a 10-unit square that moves 100 units to the right in its attack.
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
  Ref<SpineAsset> load(const std::string& package) {
    const std::string path = "zembo_assets/spine/pets/hero.dat";
    AssetLoader::clearCache();
    files[path] = package;
    const auto asset = AssetLoader::getSpineAsset(path);
    settle();
    EXPECT_TRUE(asset->loaded());
    return asset;
  }
  // Returns the left edge of the square, or -100 if it isn't visible.
  static int place(const SpineAsset& asset) {
    for (int x = -50; x < 200; ++x)
      if (asset.hitShape({x + 0.5, 5})) return x;
    return -100;
  }
};

TEST_F(Figures, AttackBlendsBackIntoIdle) {
  const auto asset = load(packed(runner()));
  int completed = 0;
  asset->playAnimation("Attack",
                       {.loop = false, .endLabel = "Idle", .onComplete = [&] { ++completed; }});

  Loop::step(500);  // half of the attack
  EXPECT_NEAR(place(*asset), 50, 4);
  EXPECT_EQ(completed, 0);

  Loop::step(535);  // just after its end
  EXPECT_EQ(completed, 1);
  EXPECT_GT(place(*asset), 75);

  Loop::step(100);  // half of the transition
  EXPECT_NEAR(place(*asset), 50, 20);
  Loop::step(200);
  EXPECT_EQ(place(*asset), 0);
}

TEST_F(Figures, StoppedAnimationReturnsToRestPose) {
  const auto asset = load(packed(runner()));
  asset->playAnimation("Crit");
  Loop::step(400);
  EXPECT_EQ(place(*asset), 50);

  asset->stopAnimation();

  EXPECT_EQ(place(*asset), 0);
}

TEST_F(Figures, UnknownAnimationIsIgnored) {
  const auto asset = load(packed(runner()));
  asset->playAnimation("Crit");

  asset->playAnimation("idle");  // names are case-sensitive
  Loop::step(400);

  EXPECT_EQ(place(*asset), 50);
}

TEST_F(Figures, KnowLengthsOfTheirAnimations) {
  const auto asset = load(packed(runner()));
  constexpr double unknown = 0.5;

  EXPECT_EQ(asset->getAnimationLength("Attack"), 1);
  EXPECT_EQ(asset->getAnimationLength("attack2"), 0.7);  // what skills call "Crit"
  EXPECT_EQ(asset->getAnimationLength("Hit"), unknown);
  EXPECT_EQ(asset->getAnimationSeconds("attack2"), 0.7);
  EXPECT_EQ(asset->getAnimationSeconds("Crit"), 0.7);
  EXPECT_TRUE(asset->hasAnimation("Crit"));
  EXPECT_FALSE(asset->hasAnimation("Hit"));
}

TEST_F(Figures, MirroredFigureHasNegativeWidth) {
  const auto asset = load(packed(runner()));

  asset->setScaleX(-0.5);
  asset->setScaleY(0.5);

  EXPECT_EQ(asset->width(), -0.5 * 10);
  EXPECT_EQ(asset->height(), 0.5 * 20);
}

// Damages one entry at a time by replacing `text` with `instead`.
TEST_F(Figures, DamagedPackageShowsNothing) {
  const struct {
    const char *entry, *text, *instead;
  } damages[] = {
      {"manifest", "{", "["},
      {"manifest", "bones", "missing"},
      {"manifest", "page.png", "missing.png"},
      {"parts", "4, 4]", "4, 40]"},
      {"parts", "[2,", "[-2,"},
      {"bones", R"("parent": "root")", R"("parent": "body")"},
      {"bones", R"("parent": "root")", R"("parent": 7)"},
      {"bones", "1000", "1e300"},
      {"bones", "[1, 100]", "[0, 100]"},
      {"bones", "[1, 100]", "[1]"},
      {"bones", R"("duration": 2)", R"("duration": 0)"},
      {"bones", R"("x": [[0, 0])", R"("size": [[0, 0])"},
      {"bones", R"("bone": "body")", R"("bone": "tail")"},
      {"page.png", "PNG", "GIF"},
  };
  for (const auto& [entry, text, instead] : damages) {
    SCOPED_TRACE(std::string(text) + " -> " + instead);
    Entries entries = runner();
    std::string& content = entries[entry];
    ASSERT_NE(content.find(text), content.npos);
    content.replace(content.find(text), strlen(text), instead);
    const auto asset = load(packed(entries));
    EXPECT_FALSE(asset->object());
    EXPECT_EQ(asset->width(), 0);
    asset->playAnimation("Idle");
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
  } cases[] = {{"manifest", "too large", std::string(15 << 20, '[')},
               {"manifest", "too many values", std::string(3 << 20, '[')},
               {"page.png", "size is out of range", png(4096, 2048)}};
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
