#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Droskans.h"

class Portal;

struct Launch {
  std::string serverUrl{}, contentUrl{}, phpUrl{};  // contentUrl and phpUrl end with "/"
  std::string swfVersion{};                         // build tag of the launched client
  int platform = 0;
  std::string userID{}, userToken{}, userEmail{}, userName{};  // account on the platform
  std::string kongAPIURL{};
  std::string referID{}, rereferID{};
  bool live = false;
};

// Provides the launch parameters and the settings of the deployment.
class AppInfo {
 public:
  enum {
    PLATFORM_LOCAL,
    PLATFORM_ANDROID,
    PLATFORM_IOS,
    PLATFORM_STANDALONE,
    PLATFORM_KONGREGATE,
    PLATFORM_FACEBOOK,
    PLATFORM_ARMOR_GAMES,
    PLATFORM_STEAM
  };

  using Parameters = std::map<std::string, std::string, std::less<>>;

  // Reads launch parameters of the form name=value from the command line, such as
  // contentUrl=http://127.0.0.1:9000/. Throws if an argument has another form.
  static Parameters readArguments(int count, const char* const* arguments);
  // Reads settings.xml, which is next to the program or in a folder above it. The file may also
  // contain launch parameters.
  static void loadSettings();
  static void readSettings(std::string_view xml);
  // Stores the launch parameters, and selects the device that they specify. Missing parameters are
  // read from the settings.
  static void launch(Parameters parameters);

  static void init(const Launch& launch) { launch_ = launch; }
  static const Launch& launch() { return launch_; }

  static const std::string& serverUrl() { return launch_.serverUrl; }
  static const std::string& contentUrl() { return launch_.contentUrl; }
  static const std::string& phpUrl() { return launch_.phpUrl; }
  static const std::string& swfVersion() { return launch_.swfVersion; }
  static int platform() { return launch_.platform; }
  static std::string userID();
  static const std::string& userToken() { return launch_.userToken; }
  static const std::string& userEmail() { return launch_.userEmail; }
  static const std::string& userName() { return launch_.userName; }
  static const std::string& kongAPIURL() { return launch_.kongAPIURL; }
  static const std::string& referID() { return launch_.referID; }
  static const std::string& rereferID() { return launch_.rereferID; }
  static bool live() { return launch_.live; }

  // The game server that the player chose on the title screen.
  static int serverID() { return serverID_; }
  static void setServerID(int id) { serverID_ = id; }

  static bool isMobile() { return platform() == PLATFORM_ANDROID || platform() == PLATFORM_IOS; }
  static bool isDesktop() { return platform() == PLATFORM_STEAM; }
  static bool isWeb() { return !isMobile() && !isDesktop(); }  // includes the local platform
  static bool canFacebookShare();

  static int getPlatformType(std::string_view type);  // ignores case; PLATFORM_LOCAL if unknown
  static std::vector<int> getPlatformTypes(std::string_view types);  // comma-separated, no spaces
  static std::string getPlatformName(int platform);                  // empty if unknown

  static std::string getVersion() { return "1.2.4"; }
  // Returns an id for this device. The first call creates and saves it.
  static std::string getLocalID(SaveState& saveState = Droskans::SAVE_STATE());
  static std::string getMobileID();  // empty if the platform has no such id

  // Returns the API of the web portal, or null on other platforms.
  static Portal* kongregate();

  static std::string getVersionURL() { return contentUrl() + "Version.xml"; }
  static std::string getSwfVersionURL() { return contentUrl() + "swf_version.txt"; }
  static std::string getServerURL() {
    return contentUrl() + (isWeb() ? "ServerWeb.xml" : "Server.xml");
  }
  static std::string getServerListURL() { return contentUrl() + "ServerList.xml"; }
  static std::string getSupportFAQURL() { return contentUrl() + "SupportFAQ.xml"; }
  static std::string getIconURL() { return contentUrl() + "Icon.png"; }
  static std::string getSupportURL() { return phpUrl() + "support/support.php"; }
  static std::string getBraintreeURL() { return phpUrl() + "braintree/purchase.php"; }

  // Returns a setting of the deployment, or an empty string if it doesn't exist.
  static std::string setting(std::string_view name);
  // Returns a setting that contains an address. Relative addresses are resolved against the content
  // host.
  static std::string address(std::string_view name);
  static std::string baseAddress(std::string_view name);  // address() with a slash at the end
  // Returns the setting whose name is `name` followed by "Android" or "Ios".
  static std::string deviceSetting(const std::string& name) {
    return setting(name + (platform() == PLATFORM_IOS ? "Ios" : "Android"));
  }
  static std::string PET_WORD(bool plural) { return setting(plural ? "petWordPlural" : "petWord"); }
  static std::string GAME_NAME() { return setting("gameName"); }
  static std::string WEB_URL();
  static std::string PHP_URL() { return baseAddress("phpUrl"); }
  static std::string LOCAL_URL();  // prefix for paths of installed files, may be empty
  static std::string FORUM_URL() { return address("forumUrl"); }
  static std::string TOS_URL() { return baseAddress("forumUrl") + "terms"; }
  static std::string SUPPORT_URL() { return baseAddress("forumUrl") + "contact-us"; }
  static std::string SUPPORT_EMAIL() { return setting("supportEmail"); }
  static std::string ANDROID_APP_URL() { return address("androidAppUrl"); }
  static std::string IOS_APP_URL() { return address("iosAppUrl"); }
  static std::string KONG_TESTAPI_URL() { return setting("kongTestApiUrl"); }
  // Returns the address used to check whether the device is online.
  static std::string PROBE_URL() {
    return setting("probeUrl").empty() ? contentUrl() : address("probeUrl");
  }
  static std::string FB_URL() { return address("fbUrl"); }
  static std::string FB_APP_ID() { return setting("fbAppId"); }
  static std::string FB_APP_PAGE_ID() { return setting("fbAppPageId"); }
  static std::string FB_FAN_PAGE_URL() { return address("fbFanPageUrl"); }
  static std::string FB_REDIRECT_URL();
  static std::string FB_LOGIN_URL();
  static std::string FB_LOGOUT_URL(const std::string& accessToken);
  static std::string FB_GRAPH_BUSINESS_URL();
  // Returns the salt for password hashes, which must be the same on the game server.
  static std::string SECRET_HEX() { return setting("hashSalt"); }

 private:
  static inline Launch launch_;
  static inline int serverID_ = 0;
};
