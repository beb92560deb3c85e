#pragma once

#include <map>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "extensions/events/DroskansNativeEvent.h"

class NativeLayer;

// Calls the device's own libraries, and dispatches their responses as events. Without such
// libraries, the functions do nothing or return a fixed value.
class DroskansNative : public Dispatcher {
 public:
  static constexpr const char* NO_UID = "defaultUID";
  // Types of values in the device's settings.
  enum { TYPE_NONE, TYPE_STRING, TYPE_NUMBER, TYPE_BOOLEAN, TYPE_VECTOR, TYPE_DICTIONARY };

  static DroskansNative& instance();
  bool hasDevice() const;

  void init(bool release);
  void activate();
  void deactivate();
  void exit();
  void logString(const std::string& text);

  std::string getUID();
  std::string getMacAddress();
  std::string getCurrencyType();
  std::string getGooglePlayStorePublicKey();
  bool isUIKitSupported() { return supports("uikit"); }
  bool isSettingsSupported() { return supports("settings"); }

  // The app store. It answers with a PurchaseNativeEvent.
  bool isPaymentSupported() const { return hasDevice(); }
  void paymentCreate();
  void paymentDetails(const std::vector<std::string>& productIDs);
  void restoreProducts();
  void buyProduct(const std::string& productID);
  void consumeProduct(const std::string& productID);
  void paymentStop();

  void registerPush();  // dispatches PUSHTOKEN immediately if there is no device
  std::string getPushToken();
  void checkNotifications();

  nlohmann::json getSetting(const std::string& name, int location);
  // Throws if the values in a list have different types.
  void saveSetting(const std::string& name, nlohmann::json value, int location);
  void deleteSetting(const std::string& name, int location);
  void deleteAllSettings() {}

  void copyText(const std::string& text);

  // The games service
  void gameCenterCreate();
  bool isGameCenterSupported();
  bool isPlayerAuthenticated();
  std::string getGameCenterPlayerID();
  std::string getGameCenterPlayerName();
  void gameCenterSignin();
  void gameCenterSignout();
  void achievementInfo();
  void showAchievements();
  void submitAchievement(const std::string& id, double amount);
  void resetAchievements() {}
  double achievementProgress(const std::string&) const { return 0; }

  void fabricStart();
  void fabricSetUserID(const std::string& userID);
  void fabricCrash();

  void setNotification(const std::string& title, const std::string& message, int seconds, int id);
  void removeNotification(const std::string& title, const std::string& message, int id);

  void advertisingInfo();
  void initSupersonic(const std::string& applicationKey, const std::string& userID);
  void showOfferWall();
  void showAd(const std::string& placement);

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  DroskansNative();
  ~DroskansNative() override;

  template <class... A>
  nlohmann::json call(const char* function, const A&... arguments);
  bool supports(const std::string& feature);
  void onStatus(const std::string& code, const std::string& message);

  Ref<NativeLayer> layer_;
  std::map<std::string, bool> supportedFeatures_;  // what the device has answered so far
};
