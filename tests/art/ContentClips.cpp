/*
 * Loads the SVG clips found below two asset folders through the same reader and checks as
 * downloaded artwork. One test requires that each can be read and is a clip. The other compares
 * the bounds of pet clips at the borders of their labelled parts with those of the pose they start
 * in, so that changing parts shows no jump.
 */
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

#include "runtime/art/Symbol.h"
#include "runtime/display/Clip.h"
#include "runtime/storage/Files.h"

namespace fs = std::filesystem;

static Ref<Sprite> read(const fs::path& file) {
  std::ostringstream text;
  // The temporary stream lives until the end of this statement, so its buffer is still valid while
  // it is copied.
  text << std::ifstream(file, std::ios::binary).rdbuf();
  return Symbol::read(text.view(), Svg::Source::untrusted)->group.create();
}

// The font library keeps its settings until the end.
extern "C" __attribute__((weak)) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

// Those that are committed, and those that scripts draw.
static std::vector<fs::path> clips(const std::string& below) {
  std::vector<fs::path> found;
  for (const char* folder : {"localserver/content", "build/drawings"})
    for (const auto& entry :
         fs::recursive_directory_iterator(Files::project(folder) / "zembo_assets/swfs" / below))
      if (entry.path().extension() == ".svg") found.push_back(entry.path());
  return found;
}

TEST(ContentClips, AllCanBeRead) {
  const std::vector<fs::path> files = clips("");
  // Without a minimum, the loop below would pass on an empty list.
  EXPECT_GT(files.size(), 40U);
  for (const fs::path& file : files) {
    SCOPED_TRACE(file);
    Ref<Sprite> sprite;
    ASSERT_NO_THROW(sprite = read(file));
    EXPECT_TRUE(dynamic_cast<Clip*>(sprite.get()));
  }
}

// The program plays these parts of a pet by name, and goes from each to each.
TEST(ContentClips, PetsRestBetweenTheirMoves) {
  for (const fs::path& file : clips("pets")) {
    const std::string name = file.stem();
    // The search is recursive, so this drops clips in subfolders of "pets".
    if (file.parent_path().filename() != "pets" || name.starts_with("death_")) continue;
    SCOPED_TRACE(name);
    const Ref<Sprite> sprite = read(file);
    auto& clip = dynamic_cast<Clip&>(*sprite);
    clip.stop();
    const Rect resting = clip.bounds();
    EXPECT_GT(resting.height, 180);
    EXPECT_LT(resting.height, 420);
    EXPECT_NEAR(resting.bottom(), 8, 14);

    // With 30 frames and labels at 1 and 12, this collects 30, 1, 12 and 11. A label at frame 1
    // has no frame before it.
    std::vector<int> ends{clip.frames()};
    for (const char* label : {"idle", "attack", "crit", "hit"}) {
      const int begin = clip.frameOf(label);
      ASSERT_GT(begin, 0) << label;
      ends.push_back(begin);
      if (begin > 1) ends.push_back(begin - 1);
    }
    for (const int frame : ends) {
      clip.goStop(frame);
      EXPECT_NEAR(clip.bounds().x, resting.x, 1) << frame;
      EXPECT_NEAR(clip.bounds().width, resting.width, 1) << frame;
      EXPECT_NEAR(clip.bounds().height, resting.height, 1) << frame;
    }
  }
}
