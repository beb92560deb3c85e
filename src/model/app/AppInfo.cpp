#include "model/app/AppInfo.h"

#include <pugixml.hpp>
#include <stdexcept>

#include "extensions/DroskansNative.h"
#include "model/gamecenter/GameCenter.h"
#include "model/utility/SaveState.h"
#include "model/xml/XMLReader.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/device/Device.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"
#include "utility/Format.h"
#include "utility/Random.h"

namespace {

AppInfo::Parameters settings;

struct Platform {
  const char *type, *name;
};
constexpr Platform platforms[] = {{"local", "Local"},
                                  {"android", "Android"},
                                  {"ios", "iOS"},
                                  {"standalone", "Standalone"},
                                  {"kongregate", "Kongregate"},
                                  {"facebook", "Facebook"},
                                  {"armorgames", "ArmorGames"},
                                  {"steam", "Steam"}};

// Makes sure that an address ends with a slash, so that a path can be appended. Addresses with a
// query stay unchanged.
std::string withSlash(const std::string& url) {
  const bool hasQuery = url.find('?') != url.npos;
  if (url.empty() || url.ends_with('/') || hasQuery) return url;
  return url + '/';
}

// Returns a launch parameter, or the setting with the same name if it is missing or empty.
std::string parameterOrSetting(const AppInfo::Parameters& parameters, const char* name) {
  const auto found = parameters.find(name);
  const bool isGiven = found != parameters.end() && !found->second.empty();
  return isGiven ? found->second : AppInfo::setting(name);
}

Launch readLaunch(const AppInfo::Parameters& parameters) {
  const auto read = [&](const char* name) { return parameterOrSetting(parameters, name); };
  // The setting may be relative to the content host, so launch() reads it when that is known.
  const auto phpUrl = parameters.find("phpUrl");
  return {.serverUrl = read("serverUrl"),
          .contentUrl = withSlash(read("contentUrl")),
          .phpUrl = phpUrl == parameters.end() ? "" : withSlash(phpUrl->second),
          .swfVersion = read("swfVersion"),
          .platform = toInt(read("platform")),
          .userID = read("userID"),
          .userToken = read("userToken"),
          .userEmail = read("userEmail"),
          .userName = read("userName"),
          .kongAPIURL = read("kongAPIPath"),
          .referID = read("refer"),
          .rereferID = read("rerefer"),
          .live = XMLReader::getBoolean(read("live"))};
}

// Returns the platform of a phone, or PLATFORM_LOCAL on other devices.
int platformOfPhone() {
  const std::string maker = Device::current().manufacturer;
  if (maker.find("Android") != maker.npos) return AppInfo::PLATFORM_ANDROID;
  if (maker.find("iOS") != maker.npos) return AppInfo::PLATFORM_IOS;
  return AppInfo::PLATFORM_LOCAL;
}

// Makes a phone that was launched without a platform play on the live servers of the settings,
// whatever its other parameters say.
void useLiveServers(Launch& launch) {
  launch.serverUrl = AppInfo::WEB_URL();
  launch.contentUrl = AppInfo::WEB_URL();
  launch.live = true;
  // Forget these parameters, so that fillGaps() takes them from the settings and the device.
  launch.phpUrl = "";
  launch.userID = "";
}

// Completes the parameters of a game that was launched without a platform.
void useDefaultsOfDevice(Launch& launch) {
  launch.platform = platformOfPhone();
  const bool isPhone = launch.platform != AppInfo::PLATFORM_LOCAL;
  if (isPhone)
    useLiveServers(launch);
  else
    launch.userID = "0";
}

// Takes missing parameters from the settings and the device.
void fillGaps(Launch& launch) {
  if (AppInfo::isMobile() && launch.userID.empty()) launch.userID = AppInfo::getMobileID();
  // This address may be relative to the content host, which is known by now.
  if (launch.phpUrl.empty()) launch.phpUrl = AppInfo::PHP_URL();
  if (launch.kongAPIURL.empty()) launch.kongAPIURL = AppInfo::KONG_TESTAPI_URL();
}

// Returns a new id for this device, such as "48213905-17". It consists of digits of the current
// time and a random number.
std::string createLocalID() {
  // Use the decimal places of the current time in billions of milliseconds. Like those of any
  // number, they don't end with zeros.
  constexpr int places = 9;
  std::string decimals = Util::addLeadingZeroes(toInt(std::fmod(Loop::wallClock(), 1e9)), places);
  decimals.erase(decimals.find_last_not_of('0') + 1);
  return decimals + "-" + std::to_string(Util::randomInt(0, 999));
}

}  // namespace

AppInfo::Parameters AppInfo::readArguments(int count, const char* const* arguments) {
  Parameters parameters;
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    const std::size_t equals = argument.find('=');
    if (equals == 0 || equals == argument.npos)
      throw std::invalid_argument("Launch parameters must have the form name=value: " + argument);
    parameters[argument.substr(0, equals)] = argument.substr(equals + 1);
  }
  return parameters;
}

void AppInfo::loadSettings() { readSettings(Files::read(Files::resource("settings.xml"))); }

void AppInfo::readSettings(std::string_view xml) {
  pugi::xml_document document;
  if (!document.load_buffer(xml.data(), xml.size(), pugi::parse_default | pugi::parse_trim_pcdata))
    throw std::runtime_error("settings.xml isn't valid XML");
  settings.clear();
  for (const pugi::xml_node& setting : document.document_element())
    settings[setting.name()] = setting.child_value();
}

std::string AppInfo::setting(std::string_view name) {
  const auto found = settings.find(name);
  return found == settings.end() ? "" : found->second;
}

std::string AppInfo::WEB_URL() { return withSlash(setting("contentUrl")); }

std::string AppInfo::address(std::string_view name) {
  const std::string value = setting(name);
  const bool isComplete = value.find("://") != value.npos;
  if (value.empty() || isComplete) return value;
  return contentUrl() + value;
}

std::string AppInfo::baseAddress(std::string_view name) { return withSlash(address(name)); }

void AppInfo::launch(Parameters parameters) {
  // The device reads these two, and may add other parameters.
  for (const char* name : {"platform", "contentUrl"})
    parameters[name] = parameterOrSetting(parameters, name);
  Device::open(parameterOrSetting(parameters, "device"), parameters);

  launch_ = readLaunch(parameters);
  if (platform() == PLATFORM_LOCAL)
    useDefaultsOfDevice(launch_);
  else if (serverUrl().empty())
    launch_.serverUrl = WEB_URL();
  fillGaps(launch_);
  WebRequest::agent = "droskans/" + getVersion();
}

std::string AppInfo::userID() {
  const bool signedIn = !isWeb() && GameCenter::isSupported() && GameCenter::isLoggedIn();
  return signedIn ? GameCenter::playerID() : launch_.userID;
}

std::string AppInfo::getMobileID() {
  const std::string id = DroskansNative::instance().getUID();
  return id == DroskansNative::NO_UID ? "" : id;
}

Portal* AppInfo::kongregate() {
  return platform() == PLATFORM_KONGREGATE ? Device::current().portal.get() : nullptr;
}

std::string AppInfo::LOCAL_URL() { return Device::current().packageUrl; }

bool AppInfo::canFacebookShare() {
  return Device::current().sharing || platform() == PLATFORM_STANDALONE ||
         platform() == PLATFORM_FACEBOOK;
}

int AppInfo::getPlatformType(std::string_view type) {
  for (const Platform& platform : platforms)
    if (sameIgnoringCase(type, platform.type)) return static_cast<int>(&platform - platforms);
  return PLATFORM_LOCAL;
}

std::vector<int> AppInfo::getPlatformTypes(std::string_view types) {
  std::vector<int> codes;
  for (const std::string& type : XMLReader::split(types)) codes.push_back(getPlatformType(type));
  return codes;
}

std::string AppInfo::getPlatformName(int platform) {
  const bool known = platform >= 0 && platform < static_cast<int>(std::size(platforms));
  return known ? platforms[platform].name : "";
}

std::string AppInfo::getLocalID(SaveState& saveState) {
  const std::string savedID = saveState.loadString("local_uid");
  if (!savedID.empty()) return savedID;

  const std::string id = createLocalID();
  saveState.save("local_uid", id);
  return id;
}

std::string AppInfo::FB_REDIRECT_URL() {
  return baseAddress("fbWebUrl") + "connect/login_success.html";
}

std::string AppInfo::FB_LOGIN_URL() {
  return baseAddress("fbWebUrl") + "v2.9/dialog/oauth?client_id=" + FB_APP_ID() +
         "&redirect_uri=" + escapeAddress(FB_REDIRECT_URL()) + "&response_type=token";
}

std::string AppInfo::FB_LOGOUT_URL(const std::string& accessToken) {
  return baseAddress("fbWebUrl") + "logout.php?access_token=" + escapeAddress(accessToken) +
         "&confirm=1&next=" + escapeAddress(address("fbWebUrl"));
}

std::string AppInfo::FB_GRAPH_BUSINESS_URL() {
  return baseAddress("fbGraphUrl") + "v2.9/me?fields=token_for_business&access_token=";
}
