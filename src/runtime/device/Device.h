#pragma once

#include <functional>
#include <map>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "runtime/core/Dispatcher.h"
#include "runtime/core/Geometry.h"
#include "runtime/device/FileChooser.h"

// What the program finds around itself: the native side of a phone, a web page, a portal, the
// libraries of services. A desktop has none of them but a file dialog.

// The device's own code: named functions with positional arguments, which answer at once or later
// with a status.
class NativeLayer : public Dispatcher {
 public:
  struct Status : Event {
    static constexpr Name TYPE{"status"};
    Status(std::string code, std::string level)
        : Event(TYPE), code(std::move(code)), level(std::move(level)) {}
    std::string code, level;
  };

  // `arguments` is a list. Null is no answer.
  virtual nlohmann::json call(const std::string& function, const nlohmann::json& arguments) = 0;
};

// The script of the web page that shows the program.
class HostPage : public Object {
 public:
  using Callback = std::function<void(const nlohmann::json& argument)>;

  virtual void call(const std::string& function, const nlohmann::json& arguments) = 0;
  virtual void reload() = 0;
  // Lets the page call the program once under this name, for as long as the owner lives.
  void expect(const std::string& name, const Object* owner, Callback callback);

 protected:
  void callBack(const std::string& name, const nlohmann::json& argument);

 private:
  std::map<std::string, std::pair<Bond, Callback>> callbacks_;
};

// The interface of a game portal. It is part of the program: nothing is downloaded to be run.
class Portal : public Object {
 public:
  virtual void connect() = 0;
  virtual std::string getUsername() const = 0;
  virtual void purchaseItems(const std::vector<std::string>& productIDs,
                             std::function<void(bool success)> done) = 0;
};

// A browser that the system lays over the program. It is gone with this object.
class WebView : public Dispatcher {
 public:
  static constexpr Name LOCATION_CHANGE{"locationChange"};

  virtual void load(const std::string& address) = 0;
  virtual void setViewPort(Rect pixels) = 0;
  virtual std::string location() const = 0;
};

// The social network's library for devices.
class SharingLibrary : public Dispatcher {
 public:
  // How authenticate() ends.
  static constexpr Name LOGGED_IN{"loggedIn"}, LOGGED_OUT{"loggedOut"},
      LOGIN_CANCELLED{"loginCancelled"}, LOGIN_FAILED{"loginFailed"};

  virtual void init(const std::string& appID) = 0;
  virtual void authenticate(const std::string& permission) = 0;
  virtual std::string accessToken() const = 0;  // empty while nobody is logged in
  virtual void logOut() = 0;
  virtual void showShareDialog(const std::string& title, const std::string& description,
                               const std::string& link, const std::string& picture) = 0;
  virtual void showPage(const std::string& pageID) = 0;
  virtual void logPurchase(const std::string& currency, double value) = 0;
};

// The library that tells which advertisement brought a player.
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
  // Makes a device known under a name. `equip` may add the launch parameters that its page or
  // package would hand over.
  static bool define(const std::string& name, void (*equip)(Device&, Parameters&));
  // Begins a run on the device of this name; an empty name is this machine as it is. Throws for one
  // that is not known.
  static void open(const std::string& name, Parameters& parameters);
  static void close();

  // The one object of a class for this run, made when it is first asked for.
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
  std::string packageUrl;  // of the installed files; empty where they lie beside the program

  // Each is none where there is no such thing.
  Ref<NativeLayer> native;
  Ref<HostPage> page;
  Ref<Portal> portal;
  Ref<SharingLibrary> sharing;
  Ref<AttributionLibrary> attribution;
  Ref<FileChooser> files;
  std::function<Ref<WebView>()> openWebView;

  std::vector<Ref<Object>> services;

  static std::string systemOfThisMachine();
  // The hardware address of the first network interface that is up; empty without one.
  static std::string networkAddress();
};
