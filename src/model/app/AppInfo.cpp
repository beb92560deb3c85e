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
  const auto parameter = [&](const char* name) {
    const auto found = parameters.find(name);
    return found != parameters.end() && !found->second.empty() ? found->second : setting(name);
  };
  for (const char* name : {"platform", "contentUrl"}) parameters[name] = parameter(name);
  Device::open(parameter("device"), parameters);
  launch_ = {.serverUrl = parameter("serverUrl"),
             .contentUrl = withSlash(parameter("contentUrl")),
             .phpUrl = withSlash(parameters["phpUrl"]),
             .swfVersion = parameter("swfVersion"),
             .platform = toInt(parameter("platform")),
             .userID = parameter("userID"),
             .userToken = parameter("userToken"),
             .userEmail = parameter("userEmail"),
             .userName = parameter("userName"),
             .kongAPIURL = parameter("kongAPIPath"),
             .referID = parameter("refer"),
             .rereferID = parameter("rerefer"),
             .live = XMLReader::getBoolean(parameter("live"))};

  const std::string maker = Device::current().manufacturer;
  const bool android = maker.find("Android") != maker.npos;
  const bool iOS = maker.find("iOS") != maker.npos;
  if (platform() != PLATFORM_LOCAL) {
    if (serverUrl().empty()) launch_.serverUrl = WEB_URL();
  } else if (android || iOS) {
    launch_.platform = android ? PLATFORM_ANDROID : PLATFORM_IOS;
    launch_.serverUrl = WEB_URL();
    launch_.contentUrl = WEB_URL();
    launch_.userID = "";
    launch_.phpUrl = "";
    launch_.live = true;
  } else {
    launch_.userID = "0";
  }

  if (isMobile() && launch_.userID.empty()) launch_.userID = getMobileID();
  if (phpUrl().empty()) launch_.phpUrl = PHP_URL();
  if (kongAPIURL().empty()) launch_.kongAPIURL = KONG_TESTAPI_URL();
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
  std::string id = saveState.loadString("local_uid");
  if (!id.empty()) return id;
  // Use the last nine digits of the current time, without trailing zeros.
  id = Util::addLeadingZeroes(toInt(std::fmod(Loop::wallClock(), 1e9)), 9);
  id.erase(id.find_last_not_of('0') + 1);
  id += "-" + std::to_string(Util::randomInt(0, 999));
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
