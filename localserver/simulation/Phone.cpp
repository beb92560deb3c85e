#include <pugixml.hpp>
#include <sstream>

#include "localserver/simulation/Simulation.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"

namespace localserver::simulation {

namespace {

constexpr const char* NONSENSE = "<html>{\"oops";

// Returns the real-money price of a product, or an empty string if the product isn't in the data
// files.
std::string priceOf(const std::string& productID) {
  for (const char* name :
       {"localserver/data/BundleBook.xml", "localserver/data/StarterPackBook.xml"}) {
    pugi::xml_document file;
    file.load_file(Files::resource(name).c_str());
    const pugi::xml_node cost = file.find_node([&](const pugi::xml_node& node) {
      return node.attribute("productID") && productID == node.attribute("productID").value();
    });
    if (cost)
      // Deliberately not the format in which the game itself shows prices.
      return cost.attribute("price").value() + std::string(" USD");
  }
  return "";
}

// The native side of a phone. Calls such as notifications and crash reports are only recorded.
class Phone : public NativeLayer {
 public:
  Json call(const std::string& function, const Json& arguments) override {
    const std::string what = !arguments.empty() && arguments[0].is_string() ? arguments[0] : "";
    if (function == "googleplay" && (what == "issupported" || what == "signedin"))
      return what == "signedin" ? signedIn_ : hasGames_;
    note(function, arguments);
    if (function == "getUID") return what == "uid" ? "phone-of-rowan" : "02:00:00:00:00:01";
    if (function == "getCurrencyType") return "USD";
    if (function == "googleplay") return games(what, arguments);
    if (function == "payment") store(what, arguments.size() > 1 ? arguments[1] : "");
    if (function == "supersonic" && what != "init") showVideo(what == "showAd");
    if (function == "advertising") tellAdvertisingID();
    if (function == "gcm" && what == "register")
      Loop::later(0, this, [this] { tell("pushtoken", "simulated"); });
    return nullptr;
  }

 private:
  enum Action {
    READY,
    UNAVAILABLE,
    DETAILS,
    DETAILS_FAILED,
    INVENTORY,
    INVENTORY_FAILED,
    PURCHASED,
    PURCHASE_FAILED,
    CONSUMED,
    CONSUME_FAILED
  };
  enum StoreError { CANCELLED = 1, NO_SUCH_ITEM = 4, BROKEN = 6, ALREADY_OWNED = 7 };

  void tell(const char* code, const std::string& level) {
    Status status(code, level);
    dispatch(status);
  }

  // The store

  void bill(int action, const std::string& payload = "") {
    tell("purchase", Json{{"action", action}, {"payload", payload}}.dump());
  }

  // Reports `success`, or the failure that follows it in the enum.
  void list(Action success, std::function<Json()> payload) {
    whenDue("billing", this, [=, this](Mode mode) {
      if (mode == Mode::ok || mode == Mode::garbage)
        bill(success, mode == Mode::ok ? payload().dump() : NONSENSE);
      else
        bill(success + 1, "The store is out of order.");
    });
  }

  void store(const std::string& what, const std::string& argument) {
    if (what == "init") list(READY, [] { return Json(); });
    if (what == "itemDetails") list(DETAILS, [argument] { return describe(argument); });
    if (what == "loadInventory") list(INVENTORY, owned);
    if (what == "buy") buy(argument);
    if (what == "consume") consume(argument);
  }

  static Json owned() { return memory().value("owned", Json::array()); }

  static Json describe(const std::string& productIDs) {
    Json details = Json::object();
    std::istringstream ids(productIDs);
    for (std::string id; std::getline(ids, id, ':');) {
      if (const std::string price = priceOf(id); price.empty())
        details["invalidProducts"].push_back(id);
      else
        details["validProducts"].push_back(
            {{"productId", id}, {"title", id}, {"price", price}, {"price_currency_code", "USD"}});
    }
    return details;
  }

  static Json pay(const std::string& productID) {
    const Receipt receipt = charge({{"productId", productID}});
    const Json record = {{"productId", productID},       {"orderId", receipt.orderID},
                         {"purchaseData", receipt.text}, {"signature", receipt.signature},
                         {"purchaseState", 0},           {"purchaseTime", Loop::wallClock()}};
    remember([&](Json& memory) { memory["owned"].push_back(record); });
    return record;
  }

  void buy(const std::string& productID) {
    if (modeOf("store") == Mode::silent) pay(productID);
    whenDue("store", this, [=, this](Mode mode) {
      const auto fail = [&](StoreError error) {
        bill(PURCHASE_FAILED,
             Json{{"productId", productID}, {"errorID", error}, {"error", "Declined"}}.dump());
      };
      for (const Json& record : owned())
        if (record.at("productId") == productID) return fail(ALREADY_OWNED);
      if (priceOf(productID).empty()) return fail(NO_SUCH_ITEM);
      if (mode != Mode::ok && mode != Mode::garbage)
        return fail(mode == Mode::cancel ? CANCELLED : BROKEN);
      const Json record = pay(productID);
      bill(PURCHASED, mode == Mode::ok ? record.dump() : NONSENSE);
    });
  }

  void consume(const std::string& id) {
    Json left = Json::array();
    for (const Json& record : owned())
      if (record.at("productId") != id && record.at("orderId") != id) left.push_back(record);
    const Action outcome = left == owned() ? CONSUME_FAILED : CONSUMED;
    remember([&](Json& memory) { memory["owned"] = left; });
    Loop::later(0, this, [=, this] { bill(outcome); });
  }

  // The games service

  Json games(const std::string& what, const Json& arguments) {
    if (what == "playerid") return signedIn_ ? "rowan" : "";
    if (what == "playername") return signedIn_ ? "Rowan" : "";
    if (what == "signout") signedIn_ = false;
    if (what == "signin") {
      whenDue("games", this, [this](Mode mode) {
        signedIn_ = mode == Mode::ok;
        tell("gclogin", mode == Mode::garbage ? NONSENSE : Json{{"Success", signedIn_}}.dump());
      });
    }
    if (what == "submitAchievement") {
      remember([&](Json& memory) {
        Json& steps = memory["steps"][arguments.at(1).get<std::string>()];
        steps = (steps.is_null() ? 0 : steps.get<int>()) + arguments.at(2).get<int>();
      });
    }
    if (what == "loadAchievements") whenDue("games", this, [this](Mode mode) { listSteps(mode); });
    return nullptr;
  }

  void listSteps(Mode mode) {
    const Json counted = memory().value("steps", Json::object());
    Json list = Json::array();
    for (const auto& [id, steps] : counted.items())
      list.push_back({{"achievementID", id}, {"currentSteps", steps}, {"type", 1}, {"state", 1}});
    tell("achievement_info", mode == Mode::ok ? Json{{"Achievements", list}}.dump() : NONSENSE);
  }

  // Advertising

  void showVideo(bool rewarding) {
    whenDue("video", this, [=, this](Mode mode) {
      tell("sonicclosed", "");
      if (rewarding && mode == Mode::ok) tell("sonicreward", R"({"item":"reward","qty":1})");
      if (rewarding && mode == Mode::garbage) tell("sonicreward", NONSENSE);
    });
  }

  void tellAdvertisingID() {
    whenDue("advertising", this, [this](Mode mode) {
      tell("advertising", mode == Mode::ok ? R"({"id":"simulated","optout":true})" : NONSENSE);
    });
  }

  const bool hasGames_ = modeOf("games") != Mode::absent;
  bool signedIn_ = false;
};

}  // namespace

Ref<NativeLayer> makePhone() { return make<Phone>(); }

}  // namespace localserver::simulation
