/*
 * Forwards the game's requests to the device's native layer and turns the layer's reports into
 * events. Requests go through call(), which packs the arguments into a JSON array and answers null
 * if there is no layer. Reports come the other way: the constructor subscribes to the layer's
 * status, and onStatus() picks the event by the code and reads the message. Direct answers are
 * JSON whose type isn't certain, so the getters for text and flags convert them first. The fixed
 * values for a missing device all depend on layer_, which the constructor sets.
 */
#include "extensions/DroskansNative.h"

#include <algorithm>
#include <cstdio>
#include <nlohmann/json.hpp>
#include <optional>

#include "runtime/device/Device.h"
#include "runtime/display/Clipboard.h"
#include "utility/UntrustedJson.h"

using nlohmann::json;

namespace {

// What the game learns about the player of the games service if there is no device.
constexpr const char* NO_PLAYER_ID = "youaredoingitwrong";
constexpr const char* NO_PLAYER_NAME = "notcoolbro";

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

// Gives empty text for null, numbers and other types, because get<std::string>() would throw for
// them.
std::string onlyText(const json& answer) {
  return answer.is_string() ? answer.get<std::string>() : "";
}

// Accepts the value true, and any number except 0, even as text.
bool isTrue(const json& answer) { return answer == true || UntrustedJson(answer).number() != 0; }

// Null gives TYPE_NONE, and whole and fractional numbers both give TYPE_NUMBER. These numbers are
// sent to the device, so the order of the enumeration must not change.
int typeOf(const json& value) {
  if (value.is_string()) return DroskansNative::TYPE_STRING;
  if (value.is_number()) return DroskansNative::TYPE_NUMBER;
  if (value.is_boolean()) return DroskansNative::TYPE_BOOLEAN;
  if (value.is_array()) return DroskansNative::TYPE_VECTOR;
  if (value.is_object()) return DroskansNative::TYPE_DICTIONARY;
  return DroskansNative::TYPE_NONE;
}

// The device expects a list to begin with the type of its entries, such as [2, 3, 4] for the
// numbers 3 and 4.
json listForDevice(json list) {
  // front() must not be called on an empty list, so such a list gets TYPE_NONE and is sent as [0].
  const int type = list.empty() ? DroskansNative::TYPE_NONE : typeOf(list.front());
  const auto hasSameType = [&](const json& entry) { return typeOf(entry) == type; };
  // The message calls a list a vector if all its entries have the same type, and otherwise an
  // array.
  const bool isVector = std::ranges::all_of(list, hasSameType);
  // An empty list passes, since all_of is true for it. [1, "a"] has the types 2 and 1 and throws.
  // Only the entries themselves are compared, not what is inside them.
  if (!isVector) throw std::invalid_argument("Saving arrays is unsupported, use a vector instead");

  // Must come after the check, which would otherwise treat the type number as an entry.
  list.insert(list.begin(), type);
  return list;
}

// The device expects a dictionary to contain its own keys, and the types of their values.
json dictionaryForDevice(json dictionary) {
  // Both lists are filled in the same order, so that each type has the position of its key. {"a":
  // 1, "b": "x"} gives the keys ["a", "b"] and the types [2, 1].
  json keys = json::array(), types = json::array();
  for (const auto& [key, entry] : dictionary.items()) {
    keys.push_back(key);
    types.push_back(typeOf(entry));
  }

  // Added only after the loop, so that the two lists don't describe themselves.
  dictionary["__keys__"] = keys;
  dictionary["__types__"] = types;
  return dictionary;
}

// Returns the parts of a text between the separators. An empty text consists of one empty part.
std::vector<std::string> split(std::string_view text, char separator) {
  // Starting with one empty part means that back() is valid from the first letter on. "a::b" gives
  // "a", "" and "b".
  std::vector<std::string> parts(1);
  for (const char letter : text) {
    if (letter == separator)
      parts.emplace_back();
    else
      parts.back() += letter;
  }
  return parts;
}

// Reads a notification such as "alert=Energy:badge=3".
DroskansNativeEvent readNotification(const std::string& message) {
  // The example above gives the params "Energy" and the variable badge with the value "3". If a
  // key is repeated, its last value wins.
  DroskansNativeEvent event(DroskansNativeEvent::NOTIFICATION);
  for (const std::string& field : split(message, ':')) {
    const std::vector<std::string> parts = split(field, '=');
    // split() returns at least one part, so the key exists even if the field is empty. A field
    // without "=" gets an empty value.
    const std::string& key = parts[0];
    const std::string value = parts.size() > 1 ? parts[1] : "";
    if (key == "alert")
      event.params = value;
    else
      event.vars[key] = value;
  }
  return event;
}

// Reads a message such as {"action": 6, "payload": "…"}. Returns nothing if the action is unknown.
std::optional<PurchaseNativeEvent> readPurchase(const std::string& message) {
  const UntrustedJson status = UntrustedJson::parse(message);
  // Code 0 stands for SERVICE_READY, so a missing action must not be mistaken for a number.
  if (!status["action"].exists()) return std::nullopt;

  const int action = status["action"].integer();
  // Valid codes are 0 to 9, and 6 gives PURCHASE_SUCCEEDED. ssize() is signed, which keeps the
  // comparison with an int free of conversions to unsigned.
  if (action < 0 || action >= std::ssize(billingEvents)) return std::nullopt;
  return PurchaseNativeEvent(billingEvents[action], status["payload"].text());
}

}  // namespace

DroskansNative& DroskansNative::instance() { return Device::service<DroskansNative>(); }

DroskansNative::DroskansNative() : layer_(Device::current().native) {
  // Without a layer there is nothing to listen to, and onStatus() is then called only by
  // registerPush().
  if (!layer_) return;
  layer_->on(NativeLayer::Status::TYPE, this,
             [this](NativeLayer::Status& status) { onStatus(status.code, status.level); });
}

// Defined here because the header only declares NativeLayer, and releasing the reference to it may
// need the complete type.
DroskansNative::~DroskansNative() = default;

bool DroskansNative::hasDevice() const { return layer_; }

template <class... A>
json DroskansNative::call(const char* function, const A&... arguments) {
  // Callers can't tell a missing layer from a layer that answers null.
  if (!layer_) return nullptr;
  // buyProduct("gold1") calls "payment" with ["buy", "gold1"]. json::array makes the result an
  // array even for a single argument.
  return layer_->call(function, json::array({json(arguments)...}));
}

// Dispatches what the device reports. The code is the type of the event.
void DroskansNative::onStatus(const std::string& code, const std::string& message) {
  const auto is = [&](Name type) { return code == type.text(); };
  if (is(DroskansNativeEvent::PURCHASE)) {
    // The device uses one code for all store reports, and the action inside the message decides
    // the event's type. A report that readPurchase() rejects causes no event.
    if (auto purchase = readPurchase(message)) dispatch(*purchase);
  } else if (is(DroskansNativeEvent::NOTIFICATION)) {
    dispatch(readNotification(message));
  } else if (is(DroskansNativeEvent::SONICCLOSED)) {
    dispatch(DroskansNativeEvent(DroskansNativeEvent::SONICCLOSED));  // has no data
  } else {
    // The message is handed on as it came. Codes that aren't in the table are ignored.
    const Name* type = std::ranges::find_if(plainEvents, is);
    if (type != std::end(plainEvents)) dispatch(DroskansNativeEvent(*type, message));
  }
}

void DroskansNative::init(bool release) { call("init", release); }
// One native function serves all three calls and tells them apart by its first argument. The
// payment, push and games service calls below work the same way.
void DroskansNative::activate() { call("active", "activate"); }
void DroskansNative::deactivate() { call("active", "deactivate"); }
void DroskansNative::exit() { call("active", "exit"); }

void DroskansNative::logString(const std::string& text) {
  if (layer_)
    call("log", text);
  else
    std::fprintf(stderr, "LOGGING: %s\n", text.c_str());
}

// NO_UID is used only without a layer. If a device answers with something other than text, the
// result is empty.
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
bool DroskansNative::supports(const std::string& feature) {
  const auto known = supportedFeatures_.find(feature);
  if (known != supportedFeatures_.end()) return known->second;

  const json answer = call("supported", feature);
  // Null isn't remembered, so the next call asks again. An answer of false is remembered like
  // true.
  if (answer.is_null()) return false;
  const bool isSupported = isTrue(answer);
  supportedFeatures_[feature] = isSupported;
  return isSupported;
}

void DroskansNative::paymentCreate() { call("payment", "init"); }
void DroskansNative::restoreProducts() { call("payment", "loadInventory"); }
void DroskansNative::buyProduct(const std::string& id) { call("payment", "buy", id); }
void DroskansNative::consumeProduct(const std::string& id) { call("payment", "consume", id); }
void DroskansNative::paymentStop() { call("payment", "stop"); }

void DroskansNative::paymentDetails(const std::vector<std::string>& productIDs) {
  std::string joined;  // such as "gold1:gold2"
  for (const std::string& id : productIDs) joined += id + ":";
  // pop_back() is undefined for empty text, so an empty list of products is sent as "".
  if (!joined.empty()) joined.pop_back();  // the last colon
  call("payment", "itemDetails", joined);
}

// Without a layer, the empty token takes the same path as a real report. Listeners must be added
// before this call, or they miss it.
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

// The answer is returned unconverted, so callers must check its type. Without a layer it is text,
// whichever setting was asked for.
json DroskansNative::getSetting(const std::string& name, int location) {
  return layer_ ? call("settings", "get", name, location) : json("noSoupForYou");
}

void DroskansNative::saveSetting(const std::string& name, json value, int location) {
  // Returns before the list is checked, so a mixed list throws only if there is a layer.
  if (!layer_) return;

  // The conversions below keep a list a list and a dictionary a dictionary, so this type still
  // fits the value that is sent. Saving {"a": true} sends type 5 with the keys ["a"] and the types
  // [3] added.
  const int type = typeOf(value);
  if (type == TYPE_VECTOR) value = listForDevice(value);
  if (type == TYPE_DICTIONARY) value = dictionaryForDevice(value);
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

// Devices call every games service "googleplay".

void DroskansNative::gameCenterCreate() { call("googleplay", "create"); }
bool DroskansNative::isGameCenterSupported() { return isTrue(call("googleplay", "issupported")); }
bool DroskansNative::isPlayerAuthenticated() { return isTrue(call("googleplay", "signedin")); }
void DroskansNative::gameCenterSignin() { call("googleplay", "signin"); }
void DroskansNative::gameCenterSignout() { call("googleplay", "signout"); }
void DroskansNative::achievementInfo() { call("googleplay", "loadAchievements"); }
void DroskansNative::showAchievements() { call("googleplay", "showAchievements"); }

std::string DroskansNative::getGameCenterPlayerID() {
  return layer_ ? UntrustedJson(call("googleplay", "playerid")).text() : NO_PLAYER_ID;
}

std::string DroskansNative::getGameCenterPlayerName() {
  return layer_ ? UntrustedJson(call("googleplay", "playername")).text() : NO_PLAYER_NAME;
}

void DroskansNative::submitAchievement(const std::string& id, double amount) {
  call("googleplay", "submitAchievement", id, amount);
}

void DroskansNative::fabricStart() { call("fabric", "start"); }
void DroskansNative::fabricSetUserID(const std::string& id) { call("fabric", "setUserID", id); }
void DroskansNative::fabricCrash() { call("fabric", "crash"); }

// The arguments are sent by position, so their order is part of the agreement with the device.
void DroskansNative::setNotification(const std::string& title, const std::string& message,
                                     int seconds, int id) {
  call("notification", "set", title, message, seconds, id);
}

void DroskansNative::removeNotification(const std::string& title, const std::string& message,
                                        int id) {
  call("notification", "remove", title, message, id);
}

// The direct answer is ignored here and in the calls below, so results can reach the game only
// through onStatus().
void DroskansNative::advertisingInfo() { call("advertising", "id"); }
void DroskansNative::showOfferWall() { call("supersonic", "offerwall"); }
void DroskansNative::showAd(const std::string& placement) {
  call("supersonic", "showAd", placement);
}

void DroskansNative::initSupersonic(const std::string& applicationKey, const std::string& userID) {
  call("supersonic", "init", applicationKey, userID);
}
