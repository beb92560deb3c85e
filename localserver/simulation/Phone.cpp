/*
 * Plays the part of a phone's native services for the game. Calls arrive by function name; a few
 * are answered at once, while the others return null and send their result later as a status event
 * through tell(). For most of these, respondLater() picks the delay and the mode, and the handler
 * turns that mode into success, failure or an unreadable reply. Purchases and achievement steps
 * are kept in the stored memory, so they outlive this object, but the sign-in doesn't.
 */
#include <pugixml.hpp>
#include <sstream>

#include "localserver/simulation/Simulation.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"

namespace localserver::simulation {

namespace {

// This isn't valid JSON, so a receiver that parses it gets an error.
constexpr const char* NONSENSE = "<html>{\"oops";

// Returns the real-money price of a product, or an empty string if the product isn't in the data
// files.
std::string priceOf(const std::string& productID) {
  for (const char* name :
       {"localserver/data/BundleBook.xml", "localserver/data/StarterPackBook.xml"}) {
    pugi::xml_document file;
    file.load_file(Files::resource(name).c_str());
    // Searches the whole tree, whatever the elements are called. The test for the attribute
    // matters because a missing one reads as "", so an empty product ID would otherwise match the
    // first node without it.
    const pugi::xml_node cost = file.find_node([&](const pugi::xml_node& node) {
      return node.attribute("productID") && productID == node.attribute("productID").value();
    });
    // The suffix makes the result non-empty even if the price is missing, so callers can take an
    // empty string to mean an unknown product.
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
    // If the first argument is missing or isn't a string, this is empty and matches none of the
    // names below.
    const std::string what = !arguments.empty() && arguments[0].is_string() ? arguments[0] : "";
    // These two questions aren't recorded.
    if (function == "googleplay" && what == "issupported") return hasGames_;
    if (function == "googleplay" && what == "signedin") return signedIn_;
    note(function, arguments);

    if (function == "getUID") return what == "uid" ? "phone-of-rowan" : "02:00:00:00:00:01";
    if (function == "getCurrencyType") return "USD";
    if (function == "googleplay") return games(what, arguments);
    if (function == "payment") store(what, arguments.size() > 1 ? arguments[1] : "");
    if (function == "supersonic" && what == "showAd") showVideo();
    if (function == "supersonic" && what == "offerwall") showOfferWall();
    if (function == "advertising") tellAdvertisingID();
    if (function == "gcm" && what == "register")
      Loop::later(0, this, [this] { tell("pushtoken", "simulated"); });
    return nullptr;
  }

 private:
  // These numbers are sent to the game as they are. Each failure must directly follow its success,
  // because list() adds 1 to get it: DETAILS is 2, so DETAILS_FAILED is 3.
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
  // Sent to the game as "errorID" when a purchase is rejected.
  enum StoreError { CANCELLED = 1, NO_SUCH_ITEM = 4, BROKEN = 6, ALREADY_OWNED = 7 };

  void tell(const char* code, const std::string& level) {
    Status status(code, level);
    dispatch(status);
  }

  // The store

  void bill(int action, const std::string& payload = "") {
    // The payload is a string within the JSON, even if it contains JSON itself, so the receiver
    // has to parse twice.
    tell("purchase", Json{{"action", action}, {"payload", payload}}.dump());
  }

  // Reports `success`, or the failure that follows it in the enum.
  void list(Action success, std::function<Json()> payload) {
    // The payload is built only when the reply is due, so an inventory also includes what was
    // bought during the wait. Modes other than ok and garbage count as failures; slow arrives here
    // as ok.
    respondLater("billing", this, [=, this](Mode mode) {
      if (mode == Mode::ok)
        bill(success, payload().dump());
      else if (mode == Mode::garbage)
        bill(success, NONSENSE);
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

  // Returns the details of products, whose ids are separated by colons.
  static Json describe(const std::string& productIDs) {
    // Each list exists only if it has an entry. For "a:b", where only "a" is in the data files,
    // "validProducts" holds "a" and "invalidProducts" holds "b". Without any IDs, the result is an
    // empty object.
    Json details = Json::object();
    std::istringstream ids(productIDs);
    for (std::string id; std::getline(ids, id, ':');) {
      const std::string price = priceOf(id);
      if (price.empty())
        details["invalidProducts"].push_back(id);
      else
        details["validProducts"].push_back(
            {{"productId", id}, {"title", id}, {"price", price}, {"price_currency_code", "USD"}});
    }
    return details;
  }

  // Counts the payment and then adds the product to those owned, where it stays until consume()
  // removes it. "purchaseData" must remain the exact text of the receipt, because the signature
  // was made for it.
  static Json pay(const std::string& productID) {
    const Receipt receipt = charge({{"productId", productID}});
    const Json record = {{"productId", productID},       {"orderId", receipt.orderID},
                         {"purchaseData", receipt.text}, {"signature", receipt.signature},
                         {"purchaseState", 0},           {"purchaseTime", Loop::wallClock()}};
    remember([&](Json& memory) { memory["owned"].push_back(record); });
    return record;
  }

  void buy(const std::string& productID) {
    // A store that doesn't respond still takes the money.
    if (modeOf("store") == Mode::silent) pay(productID);
    // In silent mode this sends nothing, so the game finds the paid product only when it loads the
    // inventory. Buying it again then fails with ALREADY_OWNED.
    respondLater("store", this, [=, this](Mode mode) { finishPurchase(productID, mode); });
  }

  // The checks run when the reply is due. If the same product is bought twice in quick succession,
  // the first reply pays and the second finds it owned. Ownership is tested before the mode, so an
  // owned product gives ALREADY_OWNED even in cancel mode.
  void finishPurchase(const std::string& productID, Mode mode) {
    for (const Json& record : owned())
      if (record.at("productId") == productID) return reject(productID, ALREADY_OWNED);
    if (priceOf(productID).empty()) return reject(productID, NO_SUCH_ITEM);
    if (mode == Mode::cancel) return reject(productID, CANCELLED);
    if (mode != Mode::ok && mode != Mode::garbage) return reject(productID, BROKEN);

    // Garbage mode also takes the money and stores the record; only the message to the game is
    // unreadable.
    const Json record = pay(productID);
    bill(PURCHASED, mode == Mode::ok ? record.dump() : NONSENSE);
  }

  void reject(const std::string& productID, StoreError error) {
    const Json reason = {{"productId", productID}, {"errorID", error}, {"error", "Declined"}};
    bill(PURCHASE_FAILED, reason.dump());
  }

  // Uses up a product, so that it can be bought again. `id` is that of the product or the order.
  void consume(const std::string& id) {
    const Json before = owned();
    Json left = Json::array();
    for (const Json& record : before) {
      const bool isMeant = record.at("productId") == id || record.at("orderId") == id;
      if (!isMeant) left.push_back(record);
    }
    remember([&](Json& memory) { memory["owned"] = left; });

    // If nothing was removed, the lists are equal and the game hears of a failure, as it does when
    // nothing is owned. The reply doesn't depend on the mode of any service.
    const Action outcome = left == before ? CONSUME_FAILED : CONSUMED;
    Loop::later(0, this, [=, this] { bill(outcome); });
  }

  // The games service

  Json games(const std::string& what, const Json& arguments) {
    if (what == "playerid") return signedIn_ ? "rowan" : "";
    if (what == "playername") return signedIn_ ? "Rowan" : "";
    if (what == "signout") signedIn_ = false;
    if (what == "signin") signIn();
    if (what == "submitAchievement") addSteps(arguments.at(1), arguments.at(2));
    if (what == "loadAchievements")
      respondLater("games", this, [this](Mode mode) { listSteps(mode); });
    return nullptr;
  }

  void signIn() {
    respondLater("games", this, [this](Mode mode) {
      // Each reply sets the state anew, so a failed attempt also signs out a player who was signed
      // in. In silent mode no reply comes, and the state stays as it was.
      signedIn_ = mode == Mode::ok;
      tell("gclogin", mode == Mode::garbage ? NONSENSE : Json{{"Success", signedIn_}}.dump());
    });
  }

  static void addSteps(const std::string& achievementID, int count) {
    remember([&](Json& memory) {
      // Counts add up across calls: 3 steps and then 2 give 5. A new achievement starts as null,
      // which has to be read as 0.
      Json& steps = memory["steps"][achievementID];
      const int before = steps.is_null() ? 0 : steps.get<int>();
      steps = before + count;
    });
  }

  // Lists just the achievements that have received steps, with their totals. Every mode but ok
  // gives an unreadable reply, because this message has no form for a failure.
  void listSteps(Mode mode) {
    const Json counted = memory().value("steps", Json::object());
    Json list = Json::array();
    for (const auto& [id, steps] : counted.items())
      list.push_back({{"achievementID", id}, {"currentSteps", steps}, {"type", 1}, {"state", 1}});
    tell("achievement_info", mode == Mode::ok ? Json{{"Achievements", list}}.dump() : NONSENSE);
  }

  // Advertising

  void showVideo() {
    // The video closes in every mode that replies, and before any reward. After cancel or fail,
    // closing is all that the game hears.
    respondLater("video", this, [this](Mode mode) {
      tell("sonicclosed", "");
      if (mode == Mode::ok) tell("sonicreward", R"({"item":"reward","qty":1})");
      if (mode == Mode::garbage) tell("sonicreward", NONSENSE);
    });
  }

  void showOfferWall() {
    // Shares the switch of the videos, but never gives a reward.
    respondLater("video", this, [this](Mode) { tell("sonicclosed", ""); });
  }

  void tellAdvertisingID() {
    respondLater("advertising", this, [this](Mode mode) {
      tell("advertising", mode == Mode::ok ? R"({"id":"simulated","optout":true})" : NONSENSE);
    });
  }

  // Read once, when the phone is made, so a later switch to or from absent doesn't change this
  // answer. The other modes are read at each request.
  const bool hasGames_ = modeOf("games") != Mode::absent;
  bool signedIn_ = false;
};

}  // namespace

Ref<NativeLayer> makePhone() { return make<Phone>(); }

}  // namespace localserver::simulation
