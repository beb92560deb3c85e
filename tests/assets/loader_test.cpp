/*
 * Tests how AssetLoader fetches, caches and gives up on files. A test puts content into `files`,
 * requests an asset by its path, and calls settle() so that the download can finish. Then it
 * checks what the asset shows and, with asked(), how often the host received a request. A failed
 * file still ends as loaded, but without a bitmap or object, so that waiting code can go on. The
 * derived fixtures prepare large pictures, unreadable files, an outage of the host, and a phone
 * that stores its downloads.
 */
#include "model/assets/AssetURL.h"
#include "runtime/core/Flaws.h"
#include "runtime/display/Bitmap.h"
#include "runtime/storage/Files.h"
#include "tests/assets/Host.h"

namespace {

using testing::ElementsAre;

const std::string hero = "zembo_assets/images/pets/hero.png";

// An empty path yields no asset at all, whereas a rejected path yields an asset that is loaded but
// empty.
TEST_F(Host, PictureWithoutPathIsNull) { EXPECT_FALSE(AssetLoader::getDisplayAsset("")); }

TEST_F(Host, SharedPictureIsDownloadedOnce) {
  files[hero] = png(100, 60);
  const auto first = AssetLoader::getDisplayAsset(hero);
  // This request comes before settle(), so it has to join the pending download instead of starting
  // its own.
  const auto second = AssetLoader::getDisplayAsset(hero);
  EXPECT_FALSE(first->loaded());

  settle();

  EXPECT_EQ(asked(hero), 1);
  ASSERT_TRUE(first->bitmap() && second->bitmap());
  EXPECT_EQ(first->bitmap()->pixels(), second->bitmap()->pixels());
  // The bytes count once per file, not once per asset that shows it.
  EXPECT_EQ(ContentFile::allBytesLoaded, files[hero].size());
}

TEST_F(Host, PicturesCompleteInOrderOfTheirRequests) {
  files[hero] = png(100, 60);
  const auto first = AssetLoader::getDisplayAsset(hero);
  const auto second = AssetLoader::getDisplayAsset(hero);
  std::vector<int> completed;
  // The handlers are added in reverse order, so only the order of the requests can explain the
  // result 1, 2.
  second->on(event::complete, nullptr, [&] { completed.push_back(2); });
  first->on(event::complete, nullptr, [&] { completed.push_back(1); });

  settle();

  EXPECT_THAT(completed, ElementsAre(1, 2));
}

TEST_F(Host, PictureHasRequestedOrigin) {
  files[hero] = png(100, 60);
  const auto fromCorner = AssetLoader::getDisplayAsset(hero);
  const auto centered = AssetLoader::getDisplayAsset(hero, {.center = true});
  const auto standing = AssetLoader::getFigure({hero});

  settle();

  EXPECT_EQ(fromCorner->bounds(), (Rect{0, 0, 100, 60}));
  // The origin is the middle of the picture: -100 / 2 = -50 and -60 / 2 = -30. A figure has its
  // origin at the middle of its lower edge instead, which gives -50 and -60.
  EXPECT_EQ(centered->bounds(), (Rect{-50, -30, 100, 60}));
  EXPECT_EQ(standing->bounds(), (Rect{-50, -60, 100, 60}));
  EXPECT_EQ(AssetLoader::getFigure({hero})->bounds(), standing->bounds());  // already loaded
}

TEST_F(Host, CachedPictureIsLoadedAtOnce) {
  files[hero] = png(100, 60);
  AssetLoader::getDisplayAsset(hero);
  settle();
  EXPECT_TRUE(AssetLoader::urlIsCached(hero));

  const auto next = AssetLoader::getDisplayAsset(hero);

  EXPECT_TRUE(next->loaded());
  EXPECT_TRUE(next->bitmap());
}

TEST_F(Host, ClearedPictureStaysOnScreenButLoadsAgain) {
  files[hero] = png(100, 60);
  const auto shown = AssetLoader::getDisplayAsset(hero);
  settle();

  AssetLoader::clearCache();
  EXPECT_EQ(ContentFile::allBytesLoaded, 0);
  EXPECT_TRUE(shown->bitmap()->pixels());

  AssetLoader::getDisplayAsset(hero);
  settle();
  EXPECT_EQ(asked(hero), 2);
}

// In a URL, an unescaped # starts the fragment, which isn't sent to the host. The request would
// then ask for a shorter path.
TEST_F(Host, PathMayContainSpecialCharacters) {
  const std::string path = "zembo_assets/back ground #1.png";
  files[path] = png(8, 8);

  const auto shown = AssetLoader::getDisplayAsset(path);
  settle();

  EXPECT_TRUE(shown->bitmap());
}

// Each picture needs 16 MB of memory, and the cache has room for eight of them.
class LargePictures : public Host {
 protected:
  static std::string path(int number) { return "zembo_assets/" + std::to_string(number) + ".png"; }
  // The picture counts as shown while the caller holds the returned reference. Callers that ignore
  // the result leave it unused in the cache.
  Ref<Asset> load(int number) {
    files[path(number)] = large;
    const Ref<Asset> asset = AssetLoader::getDisplayAsset(path(number));
    settle();
    return asset;
  }
  const std::string large = png(2048, 2048);
};

TEST_F(LargePictures, MakeRoomForNewOnesUnlessTheyAreShown) {
  const Ref<Asset> shown = load(1);

  // Ten pictures are two more than the cache can hold. The first one is the oldest, but it is
  // still referenced, so the second has to go before it.
  for (int unused = 2; unused <= 10; ++unused) load(unused);

  EXPECT_TRUE(AssetLoader::urlIsCached(path(1))) << "this one is still shown";
  EXPECT_FALSE(AssetLoader::urlIsCached(path(2))) << "the oldest one that isn't shown";
  EXPECT_TRUE(AssetLoader::urlIsCached(path(10))) << "the newest one";
}

TEST_F(Host, HugePictureInSmallFileIsRejected) {
  // The division rounds down, so adding 1 gives the smallest height that exceeds the limit. With a
  // limit of 5000 pixels, for example, 5000 / 2048 + 1 = 3 rows, which are 6144 pixels.
  constexpr int width = 2048, tooHigh = Budget::pixelsToRead / width + 1;
  files[hero] = png(width, tooHigh);

  const auto shown = AssetLoader::getDisplayAsset(hero);
  settle();

  EXPECT_TRUE(shown->loaded()) << "nobody must wait for it any longer";
  EXPECT_FALSE(shown->bitmap());
}

// Files of each type that are missing, damaged or too large.
class UnreadableFiles : public Host {
 protected:
  UnreadableFiles() {
    files["zembo_assets/broken.png"] = "no picture";
    files["zembo_assets/broken.svg"] = "<svg><script/></svg>";
    files["zembo_assets/broken.dat"] = "no archive";
    // A PNG starts with 33 bytes of signature and header, so the size of this picture can still be
    // read.
    files["zembo_assets/cut.png"] = png(100, 100).substr(0, 90);
    // This is 9 MB, just above the limit of 8 MB.
    files["zembo_assets/large.png"] = std::string(9 << 20, ' ');
    // Collects the existing files first. The missing ones are added to `paths` only, so the host
    // has no content for them.
    for (const auto& [path, content] : files) paths.push_back(path);
    for (const char* type : {"png", "svg", "dat"})
      paths.push_back(std::string("zembo_assets/missing.") + type);
    catchFlaws([this](const std::string& flaw) { reasons.push_back(flaw); });
  }
  // The handler captures this fixture, so it must not outlive it.
  ~UnreadableFiles() override { catchFlaws(nullptr); }

  std::vector<std::string> paths, reasons;
};

TEST_F(UnreadableFiles, CompleteWithoutShowingAnything) {
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    const auto asset = AssetLoader::getAsset({path});
    int completed = 0;
    asset->on(event::complete, nullptr, [&] { ++completed; });

    settle();

    EXPECT_EQ(completed, 1);
    EXPECT_TRUE(asset->loaded());
    EXPECT_FALSE(asset->object());
  }
  EXPECT_EQ(ContentFile::allBytesLoaded, 0);
}

TEST_F(UnreadableFiles, AreRequestedOnce) {
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    AssetLoader::getAsset({path});
    settle();

    // The first request has failed by now. The failure must be remembered, or each use of a
    // missing file would ask the host again.
    const auto again = AssetLoader::getAsset({path});
    settle();

    EXPECT_TRUE(again->loaded());
    EXPECT_EQ(asked(path), 1);
  }
}

TEST_F(UnreadableFiles, AreReportedWithReason) {
  for (const std::string& path : paths) AssetLoader::getAsset({path});
  settle();

  EXPECT_THAT(reasons, testing::Contains(testing::HasSubstr("<script> isn't allowed")));
  EXPECT_THAT(reasons, testing::Contains("zembo_assets/large.png has more than 8 MB"));
}

class HostOutage : public Host {
 protected:
  HostOutage() {
    files[hero] = png(8, 8);
    unavailable = true;
  }
  // Counts each settle() as half a second, so 6 seconds are 12 calls.
  static void passSeconds(int count) {
    constexpr double perSettle = 0.5;
    for (double passed = 0; passed < count; passed += perSettle) settle();
  }
};

TEST_F(HostOutage, DelaysPicturesIfItIsShort) {
  const auto picture = AssetLoader::getDisplayAsset(hero);
  passSeconds(6);
  EXPECT_FALSE(picture->loaded());
  EXPECT_EQ(picture->loadedPerc(), 0);

  unavailable = false;  // the outage is over
  // Together with the 6 seconds before, this stays within the ten seconds in which the game keeps
  // trying.
  passSeconds(3);
  EXPECT_TRUE(picture->bitmap());
}

TEST_F(HostOutage, LeavesPictureEmptyIfItIsLong) {
  const auto lost = AssetLoader::getDisplayAsset(hero);
  passSeconds(20);  // the game keeps trying for ten seconds
  EXPECT_TRUE(lost->loaded());
  EXPECT_FALSE(lost->bitmap());

  const int requests = asked(hero);
  passSeconds(60);
  EXPECT_EQ(asked(hero), requests) << "the game has given up";
}

TEST_F(HostOutage, LetsPictureLoadWhenItIsNeededAgain) {
  const auto lost = AssetLoader::getDisplayAsset(hero);
  passSeconds(20);  // the game keeps trying for ten seconds
  ASSERT_TRUE(lost->loaded());

  unavailable = false;  // the outage is over
  // Unlike a missing or damaged file, a picture lost in an outage must not be remembered as
  // failed.
  const auto next = AssetLoader::getDisplayAsset(hero);
  passSeconds(1);

  EXPECT_TRUE(next->bitmap());
}

// With this status, a host asks its clients to come back later.
TEST_F(HostOutage, IncludesTooManyRequests) {
  rejectionStatus = 429;
  const auto picture = AssetLoader::getDisplayAsset(hero);
  passSeconds(6);
  EXPECT_FALSE(picture->loaded());

  unavailable = false;  // the outage is over
  passSeconds(3);
  EXPECT_TRUE(picture->bitmap());
}

// Without a timeout, a battle would wait for its pictures until the session ends.
TEST_F(Host, UnansweredRequestTimesOut) {
  const auto held = holdAnswers();
  const auto lost = AssetLoader::getDisplayAsset(hero);
  Loop::step(1);
  Loop::step(30'000);
  EXPECT_TRUE(lost->loaded());
}

TEST_F(Host, PathsOutsideContentFolderAreRejected) {
  // The second path begins with the content folder, so checking the beginning of a path isn't
  // enough. The last one uses the separator of Windows.
  for (const std::string path : {"../secret.png", "zembo_assets/../../secret.png", "/etc/x.png",
                                 "zembo_assets\\secret.png"}) {
    SCOPED_TRACE(path);
    const auto asset = AssetLoader::getDisplayAsset(path);
    settle();

    EXPECT_EQ(asked(path), 0);
    EXPECT_FALSE(asset->object());
    EXPECT_TRUE(asset->loaded()) << "nobody must wait for it";
  }
}

// Simulates a phone, which keeps downloaded files.
class DeviceCache : public Host {
 protected:
  DeviceCache() { playOn(AppInfo::PLATFORM_ANDROID); }
  bool show(const std::string& path) {
    // With the memory cache empty, the picture can come only from the disk or the host.
    AssetLoader::clearCache();  // as after a restart
    const auto asset = AssetLoader::getDisplayAsset(path);
    settle();
    settle();
    return asset->object();
  }
};

TEST_F(DeviceCache, KeepsDownloads) {
  files[hero] = png(8, 8);
  EXPECT_TRUE(show(hero));
  EXPECT_EQ(Files::read(AssetURL::getFullPath(hero)), files[hero]);

  EXPECT_TRUE(show(hero));
  EXPECT_EQ(asked(hero), 1);
}

TEST_F(DeviceCache, ReplacesDamagedFiles) {
  files[hero] = png(8, 8);
  EXPECT_TRUE(show(hero));

  const auto kept = AssetURL::getFullPath(hero);
  // Cuts the stored file, so that the next show() finds it damaged and has to download it again.
  Files::write(kept, files[hero].substr(0, 40));
  EXPECT_TRUE(show(hero));

  EXPECT_EQ(asked(hero), 2);
  EXPECT_EQ(Files::read(kept), files[hero]);
}

TEST_F(DeviceCache, DropsDamagedFileThatHostNoLongerHas) {
  const auto kept = AssetURL::getFullPath(hero);
  std::filesystem::create_directories(std::filesystem::path(kept).parent_path());
  Files::write(kept, "damaged");

  // `files` is empty here, so the host can't replace the damaged file. It has to be deleted all
  // the same.
  EXPECT_FALSE(show(hero));

  EXPECT_EQ(asked(hero), 1);
  EXPECT_FALSE(std::filesystem::exists(kept));
}

TEST_F(DeviceCache, IsClearedByNewVersion) {
  const auto startVersion = [this](const char* version) {
    playOn(AppInfo::PLATFORM_ANDROID, version);
    // Has to follow playOn(), which sets the version, and precede show(), which would otherwise
    // find the files of the previous version.
    AssetURL::renewDiskCache();
    EXPECT_TRUE(show(hero));
  };
  files[hero] = png(8, 8);
  startVersion("old");
  startVersion("old");
  EXPECT_EQ(asked(hero), 1);

  startVersion("new");

  EXPECT_EQ(asked(hero), 2);
}

TEST_F(DeviceCache, SkipsBundledFiles) {
  const std::string own = "docs/home.jpg";
  const auto asset = AssetLoader::getDisplayAsset(own, {.loadLocal = true});
  settle();
  EXPECT_TRUE(asset->object());
  EXPECT_FALSE(std::filesystem::exists(AssetURL::getFullPath(own)));
}

TEST_F(DeviceCache, IsNotUsedOnComputers) {
  // Replaces the platform that the constructor has set.
  playOn(AppInfo::PLATFORM_LOCAL);
  files[hero] = png(8, 8);
  EXPECT_TRUE(show(hero));
  EXPECT_FALSE(std::filesystem::exists(AssetURL::getFullPath(hero)));
}

}  // namespace
