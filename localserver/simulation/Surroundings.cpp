/*
 * Fills a device with simulated services, chosen by the platform in the launch parameters.
 * Device::define() registers equip(), which sets the modes of the services and then adds the
 * objects for a phone, a desktop or a web page. These objects note many of the game's calls in the
 * journal, and respondLater() settles when and in which mode a service answers. The web page and
 * the portal share payOnTheWeb(), which charges the player and then posts the signed receipt to
 * the game server.
 */
#include <algorithm>
#include <sstream>

#include "Droskans.h"
#include "localserver/simulation/Simulation.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"

// The simulated web page, portal, web view and libraries, and the platforms that use them.

namespace localserver::simulation {

namespace {

// The local server accepts this token for the user "wren".
constexpr const char* SOCIAL_TOKEN = "token-of-wren";

using PaymentDone = std::function<void(bool paid)>;

// Takes the money and reports the payment to the game server, as stores on the web do.
void chargeOnTheWeb(const std::string& productID, const Object* owner, PaymentDone done) {
  // On the standalone page, players log in with their account at the social network.
  const bool standalone = AppInfo::platform() == AppInfo::PLATFORM_STANDALONE;
  const int platform = standalone ? AppInfo::PLATFORM_FACEBOOK : AppInfo::platform();
  const Receipt receipt =
      charge({{"productId", productID}, {"platform", platform}, {"user", AppInfo::userID()}});
  WebRequest::post(AppInfo::getBraintreeURL(),
                   {{"receipt", receipt.text}, {"signature", receipt.signature}}, owner,
                   [done](const WebReply& reply) { done(reply.ok()); });
}

// Calls `done` with true once the game server has answered the receipt with success. In modes
// other than ok and silent, `done` gets false and nothing is charged. In mode ok, the charge comes
// before the post, so false can also follow a recorded payment.
void payOnTheWeb(const std::string& productID, const Object* owner, PaymentDone done) {
  // respondLater() never calls back for a silent service, so this case has to come first.
  // Otherwise the money wouldn't be taken.
  if (modeOf("store") == Mode::silent) {
    // The store takes the money, but never tells the game.
    chargeOnTheWeb(productID, owner, [](bool) {});
    return;
  }

  respondLater("store", owner, [=](Mode mode) {
    if (mode == Mode::ok)
      chargeOnTheWeb(productID, owner, done);
    else
      done(false);
  });
}

class Page : public HostPage {
 public:
  explicit Page(Device::Parameters parameters) : parameters_(std::move(parameters)) {}

  void call(const std::string& function, const Json& arguments) override {
    note(function, arguments);
    if (function == "showBraintree") pay(arguments.at(3), "onBraintreeResults");
    if (function == "showFBPayment") pay(arguments.at(1), "paymentCallback");
    if (function != "getSession") return;
    // An answer in a mode other than ok carries a null session. The game waits 20 seconds, so in
    // mode slow, the answer comes after refuseStart() has shown its error, and the game then
    // clears that dialog.
    respondLater("social", this, [this](Mode mode) {
      const Json session = {
          {"userID", "17"}, {"accessToken", SOCIAL_TOKEN}, {"userEmail", "wren@local.test"}};
      callBack("loginStandalone", mode == Mode::ok ? session : Json());
    });
  }

  void reload() override {
    note("reload", Json::array());
    // Wait until the caller has returned, because shutDown() closes the device that this page
    // belongs to. For the same reason, the function has its own copy of the parameters. The Ref
    // holds the stage while shutDown() replaces the root.
    Loop::later(0, this, [parameters = parameters_] {
      const Ref<Stage> stage = Droskans::STAGE();
      Droskans::shutDown();
      Droskans::init(stage, parameters);
    });
  }

 private:
  void pay(const std::string& productID, const char* callback) {
    payOnTheWeb(productID, this, [=, this](bool paid) {
      callBack(callback, {{"status", paid ? "completed" : "failed"}});
    });
  }

  const Device::Parameters parameters_;
};

class GamePortal : public Portal {
 public:
  void connect() override { note("portal connect", Json::array()); }
  std::string getUsername() const override { return "Rowan"; }
  void purchaseItems(const std::vector<std::string>& productIDs,
                     std::function<void(bool)> done) override {
    note("portal purchaseItems", productIDs);
    // This pays for the first product alone, and an empty list throws.
    payOnTheWeb(productIDs.at(0), this, std::move(done));
  }
};

class Browser : public WebView {
 public:
  void load(const std::string& address) override {
    Loop::later(0, this, [=, this] { go(address); });
    respondLater("social", this, [this](Mode mode) {
      const std::string page = AppInfo::FB_REDIRECT_URL();
      const std::string token = std::string("#expires_in=60&access_token=") + SOCIAL_TOKEN;
      // In mode ok, the token follows the redirect address after a #. In mode garbage, the same
      // text comes after another host, so the location contains the redirect address but doesn't
      // start with it.
      if (mode == Mode::ok)
        go(page + token);
      else if (mode == Mode::garbage)
        go("http://elsewhere.example/?" + page + token);
      else
        go(page + "?error=denied");
    });
  }
  void setViewPort(Rect) override {}
  std::string location() const override { return location_; }

 private:
  void go(const std::string& address) {
    // Set the location first, because the event doesn't carry the address and a listener has to
    // ask location() for it.
    location_ = address;
    dispatch(LOCATION_CHANGE);
  }

  std::string location_;
};

class Sharing : public SharingLibrary {
 public:
  void init(const std::string&) override {}
  void authenticate(const std::string& permission) override {
    note("social authenticate", Json::array({permission}));
    respondLater("social", this, [this](Mode mode) { finishLogin(mode); });
  }
  std::string accessToken() const override { return token_; }
  void logOut() override { token_.clear(); }
  void showShareDialog(const std::string& title, const std::string& description,
                       const std::string& link, const std::string& picture) override {
    note("social share", {title, description, link, picture});
  }
  void showPage(const std::string& pageID) override { note("social page", Json::array({pageID})); }
  void logPurchase(const std::string& currency, double value) override {
    note("social purchase", Json::array({currency, value}));
  }

 private:
  // The token decides the event, so garbage also counts as logged in, but with a token other than
  // SOCIAL_TOKEN. Clearing it first keeps an earlier login from turning a failed one into a
  // success.
  void finishLogin(Mode mode) {
    token_.clear();
    if (mode == Mode::ok) token_ = SOCIAL_TOKEN;
    if (mode == Mode::garbage) token_ = "garbage";

    if (!token_.empty())
      dispatch(LOGGED_IN);
    else if (mode == Mode::cancel)
      dispatch(LOGIN_CANCELLED);
    else
      dispatch(LOGIN_FAILED);
  }

  std::string token_;
};

class Attribution : public AttributionLibrary {
 public:
  void start(const std::string&, const std::string& environment,
             const std::string& logLevel) override {
    note("attribution start", Json::array({environment, logLevel}));
  }
  void trackEvent(const std::string& token) override {
    note("attribution event", Json::array({token}));
  }
  void trackRevenue(const std::string&, double amount, const std::string& currency) override {
    note("attribution revenue", Json::array({amount, currency}));
  }
};

class Chooser : public FileChooser {
  void choose(const std::string& pattern, const Object* owner, Chosen chosen) override {
    note("choose file", Json::array({pattern}));
    // Emptying pickedFile() makes a pick count for one dialog. Without a pick, `chosen` is never
    // called, which is how a dialog is cancelled.
    const std::string path = std::exchange(pickedFile(), {});
    if (!path.empty()) Loop::later(0.3, owner, [=] { chosen(Files::project(path)); });
  }
};

// Sets the modes in a list such as "store:cancel,video:silent".
void setSwitches(std::string list) {
  // For example, store:cancel,video:silent becomes the commands "store cancel" and "video silent".
  // An empty list gives no commands.
  std::ranges::replace(list, ':', ' ');
  std::istringstream switches(list);
  for (std::string line; std::getline(switches, line, ',');) {
    const std::string answer = Simulation::control(line);
    if (answer != "ok") throw std::invalid_argument(answer);
  }
}

void equipPhone(Device& device, Device::Parameters& parameters, int platform) {
  device.manufacturer = "Simulated " + AppInfo::getPlatformName(platform);
  device.packageUrl = parameters["contentUrl"];
  device.native = makePhone();
  device.attribution = make<Attribution>();
  if (modeOf("social") != Mode::absent) device.sharing = make<Sharing>();
}

void equipDesktop(Device& device, Device::Parameters& parameters) {
  device.packageUrl = parameters["contentUrl"];
  if (modeOf("social") != Mode::absent) device.openWebView = [] { return make<Browser>(); };
}

void equipWebPage(Device& device, Device::Parameters& parameters, int platform) {
  // The page copies the parameters before the version and the user are added, and reload() starts
  // the game with that copy.
  device.page = make<Page>(parameters);
  if (platform == AppInfo::PLATFORM_KONGREGATE) device.portal = make<GamePortal>();
  parameters.emplace("swfVersion",
                     Files::read(Files::resource("localserver/content/swf_version.txt")));
}

// Passes on the user who is logged in at the platform, as its launcher or web page does.
void addUser(Device::Parameters& parameters, int platform) {
  const bool isSocialNetwork = platform == AppInfo::PLATFORM_FACEBOOK;
  // emplace() keeps a value that the launch parameters already contain. On Facebook,
  // fetchAccount() later replaces this id with the one it gets for the token.
  parameters.emplace("userID", "rowan");
  parameters.emplace("userToken", isSocialNetwork ? SOCIAL_TOKEN : "simulated");
}

void equip(Device& device, Device::Parameters& parameters) {
  // Set the modes first, because equipPhone() and equipDesktop() check whether social is absent.
  setSwitches(parameters["switches"]);
  if (parameters["files"] == "simulated") device.files = make<Chooser>();
  if (parameters["files"] == "none") device.files = nullptr;

  const int platform = toInt(parameters["platform"]);
  switch (platform) {
    case AppInfo::PLATFORM_LOCAL:
      break;
    case AppInfo::PLATFORM_ANDROID:
    case AppInfo::PLATFORM_IOS:
      equipPhone(device, parameters, platform);
      break;
    case AppInfo::PLATFORM_STEAM:
      equipDesktop(device, parameters);
      addUser(parameters, platform);
      break;
    default:
      equipWebPage(device, parameters, platform);
      addUser(parameters, platform);
  }
}

[[maybe_unused]] const bool defined = Device::define("simulated", equip);

}  // namespace

}  // namespace localserver::simulation
