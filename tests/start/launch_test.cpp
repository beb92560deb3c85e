#include <filesystem>
#include <gtest/gtest.h>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "model/seasonal/Seasonal.h"
#include "model/utility/SaveState.h"
#include "runtime/device/Device.h"
#include "utility/KeyCodes.h"

namespace {

class Launching : public ::testing::Test {
 protected:
  Launching() {
    AppInfo::readSettings(
        "<settings><contentUrl>http://content</contentUrl><phpUrl>http://web/</phpUrl></"
        "settings>");
  }
  ~Launching() override { AppInfo::init({}); }
  static void launch(std::vector<const char*> arguments) {
    arguments.insert(arguments.begin(), "droskans");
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
  EXPECT_EQ(AppInfo::serverUrl() + AppInfo::swfVersion(), "");
  EXPECT_FALSE(AppInfo::live());
}

TEST_F(Launching, ParametersOverrideSettings) {
  launch({"contentUrl=http://127.0.0.1:9/a=b", "platform=7", "userID=me", "live=TRUE", "phpUrl="});
  EXPECT_EQ(AppInfo::contentUrl(), "http://127.0.0.1:9/a=b/");
  EXPECT_EQ(AppInfo::phpUrl(), "http://web/");
  EXPECT_EQ(AppInfo::serverUrl(), "http://content/");
  EXPECT_EQ(AppInfo::userID(), "me");
  EXPECT_TRUE(AppInfo::isDesktop() && AppInfo::live());
  EXPECT_THROW(launch({"--platform"}), std::invalid_argument);
}

TEST_F(Launching, AddressesAreCompletedForPaths) {
  AppInfo::readSettings(
      "<settings><contentUrl>\n  http://content\n</contentUrl><phpUrl>web</phpUrl>"
      "<forumUrl>http://forum/?page=</forumUrl></settings>");
  launch({});
  EXPECT_EQ(AppInfo::getSupportURL(), "http://content/web/support/support.php");
  EXPECT_EQ(AppInfo::TOS_URL(), "http://forum/?page=terms");
  EXPECT_EQ(AppInfo::baseAddress("analyticsUrl"), "");
  launch({"phpUrl=http://web"});
  EXPECT_EQ(AppInfo::getSupportURL(), "http://web/support/support.php");
}

TEST_F(Launching, PhonesIgnoreAddressParameters) {
  Device::define("phone", [](Device& device, auto&) { device.manufacturer = "Some Android"; });
  launch({"contentUrl=http://elsewhere/", "platform=abc", "device=phone"});
  EXPECT_EQ(AppInfo::platform(), AppInfo::PLATFORM_ANDROID);
  EXPECT_EQ(AppInfo::contentUrl(), "http://content/");
  EXPECT_TRUE(AppInfo::live());
  EXPECT_EQ(AppInfo::getServerURL(), "http://content/Server.xml");
}

TEST_F(Launching, ConvertsPlatformNames) {
  EXPECT_EQ(AppInfo::getPlatformTypes("android,ios"), (std::vector{1, 2}));
  EXPECT_EQ(AppInfo::getPlatformTypes("android, ios"), (std::vector{1, 0}));
  EXPECT_EQ(AppInfo::getPlatformType("STEAM"), AppInfo::PLATFORM_STEAM);
  EXPECT_EQ(AppInfo::getPlatformName(6), "ArmorGames");
  EXPECT_EQ(AppInfo::getPlatformName(9), "");
}

TEST_F(Launching, AssetAddressDependsOnPlatform) {
  const auto where = [](const AssetURL::Address& found) {
    return found.address + (found.local ? " local" : "") + (found.save ? " save" : "");
  };
  const char* path = "zembo_assets/images/pets/a.png";
  launch({});
  EXPECT_EQ(where(AssetURL::resolve(path, true)), "http://content/" + std::string(path));
  launch({"platform=7"});
  EXPECT_EQ(where(AssetURL::resolve(path, false)), std::string(path) + " local");

  const std::string folder = ::testing::TempDir() + "cache";
  setenv("XDG_DATA_HOME", folder.c_str(), 1);
  launch({"platform=2"});
  EXPECT_EQ(where(AssetURL::resolve(path, true)), std::string(path) + " local");
  EXPECT_EQ(where(AssetURL::resolve(path, false)), "http://content/" + std::string(path) + " save");
  std::filesystem::create_directories(AssetURL::getFullPath(path));
  EXPECT_EQ(where(AssetURL::resolve(path, false)), AssetURL::getFullPath(path));
  std::filesystem::remove_all(folder);
  unsetenv("XDG_DATA_HOME");
}

TEST_F(Launching, RejectsPathsOutsideContentFolder) {
  using namespace std::string_view_literals;
  for (const auto path :
       {"../secret"sv, "a/../../b"sv, "/etc/passwd"sv, "a\\..\\b"sv, "a\0b"sv, "a/.."sv})
    EXPECT_EQ(AssetURL::resolve(path, true).address, "") << path;
  EXPECT_NE(AssetURL::resolve("a/b..c/...png", true).address, "");
}

TEST_F(Launching, OnlyRemoteAddressesContainVersion) {
  launch({"swfVersion=57"});
  EXPECT_EQ(AssetURL::withVersion("http://content/a.png"),
            "http://content/a.png?v=57" + AppInfo::getVersion());
  EXPECT_EQ(AssetURL::withVersion("a.png"), "a.png");
}

TEST(Seasonal, UsesNormalArtWithoutSeasonalOne) {
  const std::string folder = AssetURL::SEASONAL_ASSETS;
  EXPECT_EQ(Seasonal::getAssetURL("winter", "homepage"), folder + "winter/homepage.svg");
  EXPECT_EQ(Seasonal::getAssetURL("spring", "guild"), folder + "normal/guild.png");
  EXPECT_EQ(Seasonal::getAssetURL("winter", "chat"), "");
}

TEST(KeyCodes, ConvertsBetweenNamesAndCodes) {
  const std::pair<const char*, int> cases[] = {{"F1", 112},  {"F9", 120}, {"F10", 0}, {"F11", 122},
                                               {"F15", 126}, {"z", 90},   {"N0", 48}, {"NP9", 105},
                                               {"ESC", 27},  {"~", 192}};
  for (const auto& [name, code] : cases) EXPECT_EQ(KeyCodes::getKeyCode(name), code) << name;
  EXPECT_EQ(KeyCodes::getKeyName(-2), "RIGHT_MOUSE");
  EXPECT_EQ(KeyCodes::getKeyName(121), "");
}
