#pragma once

#include <functional>
#include <map>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"
#include "runtime/device/FileChooser.h"

// Interfaces to the program's environment, such as the native code of a phone, a web page or a game
// portal. A desktop has only a file dialog.

// Native functions of the device. They are called by name with positional arguments, and either
// return a result or dispatch a Status later.
class NativeLayer : public Dispatcher {
 public:
  struct Status : Event {
    static constexpr Name TYPE{"status"};
    Status(std::string code, std::string level)
        : Event(TYPE), code(std::move(code)), level(std::move(level)) {}
    std::string code, level;
  };

  // `arguments` is a list. Returns null if the function has no result.
  virtual nlohmann::json call(const std::string& function, const nlohmann::json& arguments) = 0;
};

// The web page in which the program runs. The program and the page's script can call each other.
class HostPage : public Object {
 public:
  using Callback = std::function<void(const nlohmann::json& argument)>;

  virtual void call(const std::string& function, const nlohmann::json& arguments) = 0;
  virtual void reload() = 0;
  // Registers a callback that the page can call once by this name.
  void expect(const std::string& name, const Object* owner, Callback callback);

 protected:
  void callBack(const std::string& name, const nlohmann::json& argument);

 private:
  std::map<std::string, std::pair<Bond, Callback>> callbacks_;
};

// The interface of a game portal. It must be built into the program, because downloaded code is
// never run.
class Portal : public Object {
 public:
  virtual void connect() = 0;
  virtual std::string getUsername() const = 0;
  virtual void purchaseItems(const std::vector<std::string>& productIDs,
                             std::function<void(bool success)> done) = 0;
};

// A web browser that the system shows in front of the program. It closes when this object is
// destroyed.
class WebView : public Dispatcher {
 public:
  static constexpr Name LOCATION_CHANGE{"locationChange"};

  virtual void load(const std::string& address) = 0;
  virtual void setViewPort(Rect pixels) = 0;
  virtual std::string location() const = 0;
};

// The library of the social network.
class SharingLibrary : public Dispatcher {
 public:
  // Possible results of authenticate().
  static constexpr Name LOGGED_IN{"loggedIn"}, LOGGED_OUT{"loggedOut"},
      LOGIN_CANCELLED{"loginCancelled"}, LOGIN_FAILED{"loginFailed"};

  virtual void init(const std::string& appID) = 0;
  virtual void authenticate(const std::string& permission) = 0;
  virtual std::string accessToken() const = 0;  // empty if nobody is logged in
  virtual void logOut() = 0;
  virtual void showShareDialog(const std::string& title, const std::string& description,
                               const std::string& link, const std::string& picture) = 0;
  virtual void showPage(const std::string& pageID) = 0;
  virtual void logPurchase(const std::string& currency, double value) = 0;
};

// A library that reports which advertisement brought a player to the game.
class AttributionLibrary : public Object {
 public:
  virtual void start(const std::string& appToken, const std::string& environment,
                     const std::string& logLevel) = 0;
  virtual void trackEvent(const std::string& token) = 0;
  virtual void trackRevenue(const std::string& token, double amount,
                            const std::string& currency) = 0;
};

struct Device {
  using Parameters = std::map<std::string, std::string, std::less<>>;

  static Device& current();
  // Registers a device under a name. `equip` sets up the device and can add launch parameters.
  static bool define(const std::string& name, void (*equip)(Device&, Parameters&));
  // Selects a device by its name, or the machine itself if the name is empty. Throws if the device
  // doesn't exist.
  static void open(const std::string& name, Parameters& parameters);
  static void close();

  // Returns the device's instance of a class, creating it if necessary.
  template <class T>
  static T& service() {
    static Weak<T> known;
    if (!known) {
      const Ref<T> made = make<T>();
      known = made;
      current().services.push_back(made);
    }
    return *known.get();
  }

  std::string manufacturer = "unknown";
  std::string system = systemOfThisMachine();  // such as "Linux 6.1.0"
  // Address of the installed files, or empty if they are next to the program.
  std::string packageUrl;

  // Interfaces of the device. Each is null if the device doesn't have it.
  Ref<NativeLayer> native;
  Ref<HostPage> page;
  Ref<Portal> portal;
  Ref<SharingLibrary> sharing;
  Ref<AttributionLibrary> attribution;
  Ref<FileChooser> files;
  std::function<Ref<WebView>()> openWebView;

  std::vector<Ref<Object>> services;

  static std::string systemOfThisMachine();
  // Returns the hardware address of the first active network interface, or an empty string.
  static std::string hardwareAddress();
};
