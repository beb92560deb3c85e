/*
 * Starts the game with various command lines and settings, and checks the platform, addresses and
 * asset locations that follow from them. The settings and launch values are static in AppInfo: the
 * fixture's constructor reads default settings, a test may replace them, and launch() then applies
 * the arguments on top. The asset tests launch first, because AssetURL::resolve takes the platform
 * from there and not from a parameter. The last tests check seasonal art and key codes, which need
 * no launch.
 */
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "model/seasonal/Seasonal.h"
#include "model/utility/SaveState.h"
#include "runtime/device/Device.h"
#include "runtime/storage/Files.h"
#include "utility/KeyCodes.h"

namespace {

// Arguments that choose the platform.
constexpr const char *WEB_PAGE = "platform=0", *PHONE = "platform=2", *DESKTOP = "platform=7";

class Launching : public ::testing::Test {
 protected:
  Launching() {
    // One address ends with a slash and the other doesn't. The tests expect both to work, because
    // a missing slash is added.
    AppInfo::readSettings(
        "<settings>"
        "<contentUrl>http://content</contentUrl>"
        "<phpUrl>http://web/</phpUrl>"
        "</settings>");
  }
  // Puts back empty launch values, so that the arguments of one test don't reach the next.
  ~Launching() override { AppInfo::init({}); }

  // Starts the game with these arguments on its command line.
  static void launch(std::vector<const char*> arguments) {
    // As in main, the first entry isn't read as a parameter. It has no "=", and a parameter
    // without one is rejected.
    arguments.insert(arguments.begin(), "droskans");  // the name of the program
    AppInfo::launch(AppInfo::readArguments(static_cast<int>(arguments.size()), arguments.data()));
  }
};

}  // namespace

TEST_F(Launching, UsesDefaultsWithoutParameters) {
  launch({});

  EXPECT_EQ(AppInfo::platform(), AppInfo::PLATFORM_LOCAL);
  EXPECT_TRUE(AppInfo::isWeb());
  EXPECT_EQ(AppInfo::userID(), "0");
  EXPECT_EQ(AppInfo::contentUrl(), "http://content/");
  EXPECT_EQ(AppInfo::getSupportURL(), "http://web/support/support.php");
  EXPECT_EQ(AppInfo::serverUrl(), "");
  EXPECT_EQ(AppInfo::swfVersion(), "");
  EXPECT_FALSE(AppInfo::live());
}

TEST_F(Launching, ReadsParameters) {
  // Only the first "=" separates name and value, so the address keeps its "a=b" and then gets a
  // slash. The case of "TRUE" doesn't matter.
  launch({"contentUrl=http://127.0.0.1:9/a=b", "userID=me", "live=TRUE", DESKTOP});

  EXPECT_EQ(AppInfo::contentUrl(), "http://127.0.0.1:9/a=b/");
  EXPECT_EQ(AppInfo::userID(), "me");
  EXPECT_TRUE(AppInfo::live());
  EXPECT_TRUE(AppInfo::isDesktop());
}

TEST_F(Launching, UsesSettingInsteadOfEmptyParameter) {
  AppInfo::readSettings("<settings><phpUrl>http://web/</phpUrl></settings>");

  // An empty value counts as if the parameter were absent. It doesn't erase the setting.
  launch({"phpUrl="});

  EXPECT_EQ(AppInfo::phpUrl(), "http://web/");
}

TEST_F(Launching, DesktopFindsServerAtContentHostOfSettings) {
  // The parameter changes where content is loaded from, but serverUrl still comes from the
  // settings. This way both can differ.
  launch({"contentUrl=http://127.0.0.1:9/", DESKTOP});

  EXPECT_EQ(AppInfo::serverUrl(), "http://content/");
}

TEST_F(Launching, RejectsParameterWithoutValue) {
  EXPECT_THROW(launch({"--platform"}), std::invalid_argument);
}

TEST_F(Launching, AddressInSettingsMayBeRelativeToContentHost) {
  AppInfo::readSettings(
      "<settings>"
      "<contentUrl>\n  http://content\n</contentUrl>"
      "<phpUrl>web</phpUrl>"
      "</settings>");

  launch({});

  EXPECT_EQ(AppInfo::getSupportURL(), "http://content/web/support/support.php");
}

TEST_F(Launching, AddressParameterNeedsNoSlashAtItsEnd) {
  launch({"phpUrl=http://web"});

  EXPECT_EQ(AppInfo::getSupportURL(), "http://web/support/support.php");
}

TEST_F(Launching, AddressMayEndWithQuery) {
  AppInfo::readSettings("<settings><forumUrl>http://forum/?page=</forumUrl></settings>");

  EXPECT_EQ(AppInfo::TOS_URL(), "http://forum/?page=terms");
}

TEST_F(Launching, AddressIsEmptyIfSettingIsMissing) {
  // A missing address must stay empty and not become a lone slash.
  AppInfo::readSettings("<settings/>");

  EXPECT_EQ(AppInfo::baseAddress("analyticsUrl"), "");
}

TEST_F(Launching, PhonesIgnoreAddressParameters) {
  // Defines a device that the argument "device=phone" selects by its name.
  Device::define("phone", [](Device& device, auto&) { device.manufacturer = "Some Android"; });

  launch({"device=phone", "contentUrl=http://elsewhere/"});

  EXPECT_EQ(AppInfo::contentUrl(), "http://content/");
}

TEST_F(Launching, PhonesKnowTheirPlatform) {
  Device::define("phone", [](Device& device, auto&) { device.manufacturer = "Some Android"; });

  launch({"device=phone"});

  // No platform is passed here, so it must follow from the manufacturer of the device.
  EXPECT_EQ(AppInfo::platform(), AppInfo::PLATFORM_ANDROID);
  EXPECT_EQ(AppInfo::getServerURL(), "http://content/Server.xml");
  EXPECT_TRUE(AppInfo::live()) << "phones always play on the live servers";
}

TEST_F(Launching, ReadsListOfPlatforms) {
  EXPECT_EQ(AppInfo::getPlatformTypes("android,ios"),
            (std::vector<int>{AppInfo::PLATFORM_ANDROID, AppInfo::PLATFORM_IOS}));
}

TEST_F(Launching, UnknownPlatformCountsAsLocal) {
  // An unknown name gives a usable platform and not an exception. Names aren't trimmed, so " ios"
  // is unknown, too.
  EXPECT_EQ(AppInfo::getPlatformType("toaster"), AppInfo::PLATFORM_LOCAL);
  EXPECT_EQ(AppInfo::getPlatformType(" ios"), AppInfo::PLATFORM_LOCAL) << "spaces count";
}

TEST_F(Launching, ConvertsPlatformNames) {
  EXPECT_EQ(AppInfo::getPlatformType("STEAM"), AppInfo::PLATFORM_STEAM);
  EXPECT_EQ(AppInfo::getPlatformName(AppInfo::PLATFORM_ARMOR_GAMES), "ArmorGames");
  EXPECT_EQ(AppInfo::getPlatformName(9), "");  // there is no such platform
}

// Whether phones install an asset with the game.
constexpr bool INSTALLED = true, NOT_INSTALLED = false;

constexpr const char* PICTURE = "zembo_assets/images/pets/a.png";

TEST_F(Launching, WebPageLoadsPicturesFromContentHost) {
  launch({WEB_PAGE});

  // The web page ignores the flag: even an installed picture comes from the content host, and the
  // game doesn't save it.
  const AssetURL::Address found = AssetURL::resolve(PICTURE, INSTALLED);

  EXPECT_EQ(found.address, std::string("http://content/") + PICTURE);
  EXPECT_FALSE(found.local);
  EXPECT_FALSE(found.save);
}

TEST_F(Launching, AllPicturesAreInstalledOnDesktop) {
  launch({DESKTOP});

  // This is the opposite case: on a desktop the picture is local although the flag says that
  // phones don't install it.
  const AssetURL::Address found = AssetURL::resolve(PICTURE, NOT_INSTALLED);

  EXPECT_EQ(found.address, PICTURE);
  EXPECT_TRUE(found.local);
}

TEST_F(Launching, SomePicturesAreInstalledOnPhone) {
  launch({PHONE});

  // Only on phones does the flag decide between a local file and a download.
  EXPECT_TRUE(AssetURL::resolve(PICTURE, INSTALLED).local);
  EXPECT_FALSE(AssetURL::resolve(PICTURE, NOT_INSTALLED).local);
}

// Uses another folder for the files that the game saves, until the end of a test.
class EmptyStorage {
 public:
  // The process id in the folder's name keeps test programs that run at the same time apart.
  EmptyStorage() { setenv("XDG_DATA_HOME", folder_.c_str(), 1); }
  ~EmptyStorage() {
    std::filesystem::remove_all(folder_);
    unsetenv("XDG_DATA_HOME");
  }

 private:
  const std::string folder_ = ::testing::TempDir() + "cache" + std::to_string(getpid());
};

TEST_F(Launching, PhoneDownloadsPictureOnce) {
  // Must exist before the first resolve, or a picture saved earlier could be found and the test
  // would leave its own file behind.
  const EmptyStorage storage;
  launch({PHONE});
  const AssetURL::Address first = AssetURL::resolve(PICTURE, NOT_INSTALLED);
  EXPECT_EQ(first.address, std::string("http://content/") + PICTURE);
  EXPECT_TRUE(first.save);

  const std::string savedFile = AssetURL::getFullPath(PICTURE);
  // Takes the place of a finished download. From now on the saved file is preferred to the content
  // host.
  Files::write(savedFile, "a picture");

  EXPECT_EQ(AssetURL::resolve(PICTURE, NOT_INSTALLED).address, savedFile);
}

TEST_F(Launching, RejectsPathsOutsideContentFolder) {
  using namespace std::string_view_literals;
  // The sv literals keep the length of "a\0b", which would end after "a" as a C string. "a/.."
  // doesn't leave the folder but is rejected as well, and backslashes count as separators.
  for (const auto path :
       {"../secret"sv, "a/../../b"sv, "/etc/passwd"sv, "a\\..\\b"sv, "a\0b"sv, "a/.."sv})
    EXPECT_EQ(AssetURL::resolve(path, INSTALLED).address, "") << path;

  // Dots within a name are harmless.
  EXPECT_NE(AssetURL::resolve("a/b..c/...png", INSTALLED).address, "");
}

TEST_F(Launching, OnlyRemoteAddressesContainVersion) {
  launch({"swfVersion=57"});
  // The number from the launch and the game's version are joined without a separator. A local path
  // stays unchanged, since a query would become part of the file name.
  EXPECT_EQ(AssetURL::withVersion("http://content/a.png"),
            "http://content/a.png?v=57" + AppInfo::getVersion());
  EXPECT_EQ(AssetURL::withVersion("a.png"), "a.png");
}

TEST(Seasonal, UsesNormalArtWithoutSeasonalOne) {
  const std::string folder = AssetURL::SEASONAL_ASSETS;
  // The search goes from the season's own art to the normal art and then to an empty address. The
  // ending belongs to the art that was found, so it can be svg or png.
  EXPECT_EQ(Seasonal::getAssetURL("winter", "homepage"), folder + "winter/homepage.svg");
  EXPECT_EQ(Seasonal::getAssetURL("spring", "guild"), folder + "normal/guild.png");
  EXPECT_EQ(Seasonal::getAssetURL("winter", "chat"), "");
}

TEST(KeyCodes, ConvertsBetweenNamesAndCodes) {
  // F10 has no code and gives 0. Its place between F9 (120) and F11 (122) is a gap, so code 121
  // has no name either. Mouse buttons have negative codes.
  const std::pair<const char*, int> cases[] = {{"F1", 112},  {"F9", 120}, {"F10", 0}, {"F11", 122},
                                               {"F15", 126}, {"z", 90},   {"N0", 48}, {"NP9", 105},
                                               {"ESC", 27},  {"~", 192}};
  for (const auto& [name, code] : cases) EXPECT_EQ(KeyCodes::getKeyCode(name), code) << name;
  EXPECT_EQ(KeyCodes::getKeyName(-2), "RIGHT_MOUSE");
  EXPECT_EQ(KeyCodes::getKeyName(121), "");
}
