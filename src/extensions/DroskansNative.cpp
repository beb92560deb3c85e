#include "extensions/DroskansNative.h"

#include <algorithm>
#include <cstdio>
#include <nlohmann/json.hpp>

#include "runtime/device/Device.h"
#include "runtime/display/Clipboard.h"
#include "utility/UntrustedJson.h"

using nlohmann::json;

namespace {

// Indexed by the action code that the device reports.
constexpr Name billingEvents[] = {
    PurchaseNativeEvent::SERVICE_READY,      PurchaseNativeEvent::SERVICE_UNAVAILABLE,
    PurchaseNativeEvent::PRODUCT_DETAILS,    PurchaseNativeEvent::PRODUCT_DETAILS_FAILED,
    PurchaseNativeEvent::INVENTORY_LOADED,   PurchaseNativeEvent::INVENTORY_LOADED_FAILED,
    PurchaseNativeEvent::PURCHASE_SUCCEEDED, PurchaseNativeEvent::PURCHASE_FAILED,
    PurchaseNativeEvent::CONSUME_SUCCEEDED,  PurchaseNativeEvent::CONSUME_FAILED};

// Events whose data is passed on without being parsed.
constexpr Name plainEvents[] = {DroskansNativeEvent::PUSHTOKEN, DroskansNativeEvent::GCLOGIN,
                                DroskansNativeEvent::ACHIEVEMENT_INFO,
                                DroskansNativeEvent::ADVERTISING, DroskansNativeEvent::SONICREWARD};

std::string onlyText(const json& answer) {
  return answer.is_string() ? answer.get<std::string>() : "";
}

bool isTrue(const json& answer) { return answer == true || UntrustedJson(answer).number() != 0; }

int typeOf(const json& value) {
  if (value.is_string()) return DroskansNative::TYPE_STRING;
  if (value.is_number()) return DroskansNative::TYPE_NUMBER;
  if (value.is_boolean()) return DroskansNative::TYPE_BOOLEAN;
  if (value.is_array()) return DroskansNative::TYPE_VECTOR;
  if (value.is_object()) return DroskansNative::TYPE_DICTIONARY;
  return DroskansNative::TYPE_NONE;
}

// Adds the type of the entries to the front of a list.
void addEntryType(json& list) {
  const int type = list.empty() ? DroskansNative::TYPE_NONE : typeOf(list.front());
  const auto hasSameType = [&](const json& entry) { return typeOf(entry) == type; };
  if (!std::ranges::all_of(list, hasSameType))
    throw std::invalid_argument("Saving arrays is unsupported, use a vector instead");
  list.insert(list.begin(), type);
}

// Adds the keys of a dictionary and the types of their values.
void addEntryTypes(json& dictionary) {
  json keys = json::array(), types = json::array();
  for (const auto& [key, entry] : dictionary.items()) {
    keys.push_back(key);
    types.push_back(typeOf(entry));
  }
  dictionary["__keys__"] = keys;
  dictionary["__types__"] = types;
}

// Reads a notification such as "alert=Energy:badge=3".
DroskansNativeEvent readNotification(std::string_view level) {
  DroskansNativeEvent event(DroskansNativeEvent::NOTIFICATION);
  std::size_t start = 0;
  while (start <= level.size()) {
    const std::string_view field = level.substr(start, level.find(':', start) - start);
    const std::string_view key = field.substr(0, field.find('='));
    const std::string_view rest = field.substr(std::min(key.size() + 1, field.size()));
    const std::string_view value = rest.substr(0, rest.find('='));  // ignore a second "="
    if (key == "alert")
      event.params = value;
    else
      event.vars[std::string(key)] = value;
    start += field.size() + 1;
  }
  return event;
}

// Returns nothing if the device reports an unknown action.
std::optional<PurchaseNativeEvent> readPurchase(const std::string& level) {
  const UntrustedJson status = UntrustedJson::parse(level);
  if (!status["action"].exists()) return std::nullopt;

  const int action = status["action"].integer();
  if (action < 0 || action >= std::ssize(billingEvents)) return std::nullopt;
  return PurchaseNativeEvent(billingEvents[action], status["payload"].text());
}

}  // namespace

DroskansNative& DroskansNative::instance() { return Device::service<DroskansNative>(); }

DroskansNative::DroskansNative() : layer_(Device::current().native) {
  if (!layer_) return;
  layer_->on(NativeLayer::Status::TYPE, this,
             [this](NativeLayer::Status& status) { onStatus(status.code, status.level); });
}

DroskansNative::~DroskansNative() = default;

bool DroskansNative::hasDevice() const { return layer_; }

template <class... A>
json DroskansNative::call(const char* function, const A&... arguments) {
  if (!layer_) return nullptr;
  return layer_->call(function, json::array({json(arguments)...}));
}

void DroskansNative::onStatus(const std::string& code, const std::string& level) {
  const auto is = [&](Name type) { return code == type.text(); };
  if (is(DroskansNativeEvent::PURCHASE)) {
    if (auto purchase = readPurchase(level)) dispatch(*purchase);
  } else if (is(DroskansNativeEvent::NOTIFICATION)) {
    dispatch(readNotification(level));
  } else if (is(DroskansNativeEvent::SONICCLOSED)) {
    dispatch(DroskansNativeEvent(DroskansNativeEvent::SONICCLOSED));
  } else {
    const Name* type = std::ranges::find_if(plainEvents, is);
    if (type != std::end(plainEvents)) dispatch(DroskansNativeEvent(*type, level));
  }
}

void DroskansNative::init(bool release) { call("init", release); }
void DroskansNative::activate() { call("active", "activate"); }
void DroskansNative::deactivate() { call("active", "deactivate"); }
void DroskansNative::exit() { call("active", "exit"); }

void DroskansNative::logString(const std::string& text) {
  if (layer_)
    call("log", text);
  else
    std::fprintf(stderr, "LOGGING: %s\n", text.c_str());
}

std::string DroskansNative::getUID() { return layer_ ? onlyText(call("getUID", "uid")) : NO_UID; }

std::string DroskansNative::getMacAddress() {
  if (!layer_) return Device::hardwareAddress();
  return onlyText(call("getUID", "mac", false));
}

std::string DroskansNative::getCurrencyType() {
  return layer_ ? onlyText(call("getCurrencyType")) : "USD";
}

std::string DroskansNative::getGooglePlayStorePublicKey() {
  return onlyText(call("getGooglePlayStorePublicKey"));
}

// Asks the device only until it has answered once.
bool DroskansNative::supports(std::optional<bool>& known, const char* feature) {
  if (known) return *known;

  const json answer = call("supported", feature);
  if (answer.is_null()) return false;
  known = isTrue(answer);
  return *known;
}

void DroskansNative::paymentCreate() { call("payment", "init"); }
void DroskansNative::restoreProducts() { call("payment", "loadInventory"); }
void DroskansNative::buyProduct(const std::string& id) { call("payment", "buy", id); }
void DroskansNative::consumeProduct(const std::string& id) { call("payment", "consume", id); }
void DroskansNative::paymentStop() { call("payment", "stop"); }

void DroskansNative::paymentDetails(const std::vector<std::string>& productIDs) {
  std::string joined;  // such as "gold1:gold2"
  for (const std::string& id : productIDs) {
    const bool isFirst = &id == productIDs.data();
    if (!isFirst) joined += ':';
    joined += id;
  }
  call("payment", "itemDetails", joined);
}

void DroskansNative::registerPush() {
  if (layer_)
    call("gcm", "register");
  else
    onStatus(DroskansNativeEvent::PUSHTOKEN.text(), "");
}

std::string DroskansNative::getPushToken() {
  return layer_ ? onlyText(call("gcm", "getPushToken")) : "defaultPushToken";
}

void DroskansNative::checkNotifications() { call("gcm", "check"); }

json DroskansNative::getSetting(const std::string& name, int location) {
  return layer_ ? call("settings", "get", name, location) : json("noSoupForYou");
}

void DroskansNative::saveSetting(const std::string& name, json value, int location) {
  if (!layer_) return;

  // The device also needs the types of the values in a list or dictionary.
  const int type = typeOf(value);
  if (value.is_array()) addEntryType(value);
  if (value.is_object()) addEntryTypes(value);
  call("settings", "save", name, type, value, location);
}

void DroskansNative::deleteSetting(const std::string& name, int location) {
  call("settings", "delete", name, location);
}

void DroskansNative::copyText(const std::string& text) {
  if (layer_)
    call("copyText", text);
  else
    Clipboard::write(text);
}

void DroskansNative::gameCenterCreate() { call("googleplay", "create"); }
bool DroskansNative::isGameCenterSupported() { return isTrue(call("googleplay", "issupported")); }
bool DroskansNative::isPlayerAuthenticated() { return isTrue(call("googleplay", "signedin")); }
void DroskansNative::gameCenterSignin() { call("googleplay", "signin"); }
void DroskansNative::gameCenterSignout() { call("googleplay", "signout"); }
void DroskansNative::achievementInfo() { call("googleplay", "loadAchievements"); }
void DroskansNative::showAchievements() { call("googleplay", "showAchievements"); }

std::string DroskansNative::getGameCenterPlayerID() {
  return layer_ ? UntrustedJson(call("googleplay", "playerid")).text() : "youaredoingitwrong";
}

std::string DroskansNative::getGameCenterPlayerName() {
  return layer_ ? UntrustedJson(call("googleplay", "playername")).text() : "notcoolbro";
}

void DroskansNative::submitAchievement(const std::string& id, double amount) {
  call("googleplay", "submitAchievement", id, amount);
}

void DroskansNative::fabricStart() { call("fabric", "start"); }
void DroskansNative::fabricSetUserID(const std::string& id) { call("fabric", "setUserID", id); }
void DroskansNative::fabricCrash() { call("fabric", "crash"); }

void DroskansNative::setNotification(const std::string& title, const std::string& message,
                                     int seconds, int id) {
  call("notification", "set", title, message, seconds, id);
}

void DroskansNative::removeNotification(const std::string& title, const std::string& message,
                                        int id) {
  call("notification", "remove", title, message, id);
}

void DroskansNative::advertisingInfo() { call("advertising", "id"); }
void DroskansNative::showOfferWall() { call("supersonic", "offerwall"); }
void DroskansNative::showAd(const std::string& placement) {
  call("supersonic", "showAd", placement);
}

void DroskansNative::initSupersonic(const std::string& applicationKey, const std::string& userID) {
  call("supersonic", "init", applicationKey, userID);
}
