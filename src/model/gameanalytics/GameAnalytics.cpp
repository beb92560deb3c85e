/*
 * Queues game events as JSON text and sends them to the analytics service in signed batches.
 * init() registers with the service and starts the timer that calls flush(). The reply to the
 * registration sets enabled_, and until then nothing enters the queue, so init() must come first.
 * An event passes through createEventPayload() into queue_, then flush() wraps the queue in a JSON
 * list and hands it to post(), which also carries the registration. Saved settings remember which
 * events were tracked once and when daily events were last tracked.
 */
#include "model/gameanalytics/GameAnalytics.h"

#include <cctype>
#include <nlohmann/json.hpp>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/error/ErrorTracker.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/device/Device.h"
#include "runtime/net/Hash.h"
#include "runtime/net/WebRequest.h"
#include "utility/UntrustedJson.h"

using nlohmann::json;

namespace {

constexpr const char* SDK_VERSION = "rest api v2";
// In milliseconds: 24 * 60 * 60 * 1000.
constexpr double DAY = 86'400'000;

constexpr std::string_view knownPlatforms[] = {
    "ios",        "android",    "windows",     "windows_phone", "blackberry", "roku",
    "tizen",      "nacl",       "mac_osx",     "tvos",          "webplayer",  "ps4",
    "xboxone",    "uwp_mobile", "uwp_desktop", "uwp_console",   "uwp_iot",    "uwp_surfacehub",
    "webgl",      "xbox360",    "ps3",         "psm",           "vita",       "wiiu",
    "samsung_tv", "linux",      "watch_os"};

// Converts the name of an operating system to one of the platforms that the service accepts.
std::string platformName(const std::string& system) {
  if (AppInfo::isWeb()) return "webplayer";

  // For example, "Windows 10" becomes "windows", which is in the list.
  std::string name = lowerCase(system.substr(0, system.find(' ')));  // without the version
  std::erase_if(name, [](unsigned char c) { return std::isdigit(c); });
  // "Mac OS 10.13.6" has been cut to "mac", which isn't in the list, so it needs a case of its
  // own.
  if (name.find("mac") != name.npos) return "mac_osx";
  if (indexOfWord(knownPlatforms, name) >= 0) return name;

  // The service doesn't know this system, so only say what kind of device it is.
  switch (AppInfo::platform()) {
    case AppInfo::PLATFORM_IOS:
      return "ios";
    case AppInfo::PLATFORM_ANDROID:
      return "android";
    default:
      return "webplayer";
  }
}

// Returns "10.13" for "Mac OS 10.13.6".
std::string versionOf(std::string system) {
  if (AppInfo::isWeb()) return "1.0";
  std::erase_if(system, [](unsigned char c) { return !std::isdigit(c) && c != '.'; });
  const std::size_t period = system.find('.');
  // For "10.13.6", the second period is at position 5, which leaves "10.13". A version with one
  // period or none, such as "10", stays whole.
  return period == system.npos ? system : system.substr(0, system.find('.', period + 1));
}

std::string write(const json& value) {
  // By default, dump() throws an exception on invalid UTF-8. With this handler, it writes a
  // replacement character instead.
  return value.dump(-1, ' ', false, json::error_handler_t::replace);
}

// Returns the text without the first occurrence of `part`.
std::string without(std::string_view part, std::string text) {
  const std::size_t at = text.find(part);
  if (at != text.npos) text.erase(at, part.size());
  return text;
}

// Returns the error messages in a reply. For example, ["unknown key"] becomes "unknown key".
std::string describeFailure(const std::string& reply) {
  // Writing the reply as a JSON string replaces line breaks and invalid characters.
  std::string text = write(reply);
  // The reply ["unknown key"] has become "[\"unknown key\"]" and now turns into "["unknown key"]".
  std::erase(text, '\\');

  // If the reply is a list, the string now begins with "[ and ends with ]".
  text = without("\"[", text);
  return without("]\"", text);
}

}  // namespace

GameAnalytics& GameAnalytics::instance() { return Device::service<GameAnalytics>(); }

// The id stays the same as long as the object exists, so the events that trackEvent() builds share
// one session.
GameAnalytics::GameAnalytics() : sessionID_(randomUUID()) {}

void GameAnalytics::init() {
  if (AppInfo::address("analyticsUrl").empty()) return;
  const json greeting = {{"platform", AppInfo::getPlatformName(AppInfo::platform())},
                         {"os_version", Device::current().system},
                         {"sdk_version", SDK_VERSION}};
  post("init", write(greeting), [this](const std::string& reply) {
    enabled_ = UntrustedJson::parse(reply)["enabled"].boolean();
  });
  // The timer starts without waiting for the reply. Until events are accepted, flush() finds an
  // empty queue and returns.
  Timer::every(SEND_SECONDS_DELAY * 1000, this, [this] { flush(); });
}

void GameAnalytics::trackEvent(std::string_view category, std::string_view id, const Data& data) {
  if (enabled_) trackEventWithPayload(createEventPayload(sessionID_, category, id, data));
}

void GameAnalytics::trackEventOnce(std::string_view category, std::string_view id,
                                   const Data& data) {
  // Only the id counts here, so the same id in two categories is tracked once.
  if (eventTriggered(id)) return;
  trackEvent(category, id, data);
  Droskans::SAVE_STATE().save(SAVE_PREFIX + std::string(id), true);
}

void GameAnalytics::track(std::string_view id, const Data& data) {
  instance().trackEvent(GameAnalyticsCategory::DESIGN, id, data);
}

void GameAnalytics::trackOnce(std::string_view id) {
  if (!id.empty()) instance().trackEventOnce(GameAnalyticsCategory::DESIGN, id);
}

void GameAnalytics::trackEventDaily(std::string_view category, std::string_view id,
                                    const Data& data) {
  const std::string key = SAVE_TIME_PREFIX + std::string(id);
  const double lastTime = toReal(Droskans::SAVE_STATE().loadString(key));
  const double now = Loop::wallClock();
  // An event last tracked at 1,000,000 is tracked again from 87,400,000 on. A saved time of 0
  // counts as never tracked.
  const bool isTooSoon = lastTime != 0 && now < lastTime + DAY;
  if (isTooSoon) return;

  trackEvent(category, id, data);
  Droskans::SAVE_STATE().save(key, std::to_string(toInt64(now)));
}

bool GameAnalytics::eventTriggered(std::string_view id) const {
  return Droskans::SAVE_STATE().load(SAVE_PREFIX + std::string(id), false);
}

void GameAnalytics::trackEventWithPayload(const std::string& payload) {
  // Callers can get here without trackEvent(), so enabled_ is checked again. The comma goes in
  // front of each payload except the first in a batch, so flush() only has to add the brackets.
  if (enabled_) queue_ += (queue_.empty() ? "" : ",") + payload;
}

std::string GameAnalytics::createEventPayload(const std::string& sessionID,
                                              std::string_view category, std::string_view id,
                                              const Data& data) {
  const Device& device = Device::current();
  const Character* player = Character::current();
  const std::string platform = platformName(device.system);
  json payload = {{"v", 2},
                  {"user_id", player ? std::to_string(player->id()) : "unknown"},
                  {"client_ts", toInt64(ServerPlugin::getDate())},
                  {"sdk_version", SDK_VERSION},
                  {"os_version", platform + " " + versionOf(device.system)},
                  {"manufacturer", device.manufacturer},
                  {"device", "unknown"},  // the game doesn't know the model
                  {"platform", platform},
                  {"session_id", sessionID},
                  {"session_num", 1},  // the game doesn't count its sessions
                  {"category", category},
                  {"event_id", id}};

  // The first field creates the "data" object, so an event without fields has none. If a key
  // appears twice, the last value wins.
  for (const Field& field : data) {
    json& entry = payload["data"][field.key];
    // The variant is unpacked so that numbers and booleans keep their type in the JSON instead of
    // becoming text.
    std::visit([&entry](const auto& value) { entry = value; }, field.value);
  }
  return write(payload);
}

void GameAnalytics::flush() {
  if (queue_.empty()) return;

  const std::string events = "[" + queue_ + "]";
  // `events` holds its own copy, so the queue can already collect the next batch while this one is
  // on its way.
  queue_.clear();
  post("events", events);
}

void GameAnalytics::post(const char* request, const std::string& body,
                         std::function<void(const std::string& reply)> done) {
  const std::string address = AppInfo::baseAddress("analyticsUrl") + "v2/" +
                              AppInfo::setting("analyticsGameKey") + "/" + request;
  // The signature is made from the exact bytes of the body, so the body must not change between
  // here and the request.
  const std::string signature = sign(AppInfo::setting("analyticsSecretKey"), body);
  const auto onReply = [done = std::move(done)](const WebReply& reply) {
    // A failed request is logged and never reaches `done`, so a failed registration leaves
    // enabled_ as it was.
    if (!reply.ok())
      Droskans::ERROR_HANDLER().trackErrorEvent(ErrorLog::ANALYTICS_ERROR,
                                                describeFailure(reply.body));
    else if (done)
      done(reply.body);
  };
  WebRequest::postJson(address, body, this, onReply,
                       {.headers = {{"Authorization", signature}},
                        .maxSize = 64 * 1024,
                        .secure = true,
                        .service = true});
}
