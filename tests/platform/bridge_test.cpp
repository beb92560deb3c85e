#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "extensions/DroskansNative.h"
#include "runtime/device/Device.h"
#include "runtime/net/Hash.h"

using nlohmann::json;
using namespace testing;

namespace {

struct Recorder : NativeLayer {
  json call(const std::string& function, const json& arguments) override {
    calls.push_back(function + " " + arguments.dump());
    return answer;
  }
  void tell(const char* code, const char* level) {
    Status status(code, level);
    dispatch(status);
  }

  std::vector<std::string> calls;
  json answer;
};

class Bridge : public Test {
 protected:
  Bridge() {
    Device::close();
    Device::current().native = device;
  }
  ~Bridge() override { Device::close(); }
  static DroskansNative& bridge() { return DroskansNative::instance(); }

  ::Ref<Recorder> device = make<Recorder>();
};

}  // namespace

TEST_F(Bridge, ListsAndDictionariesAreEncodedForDevice) {
  bridge().paymentDetails({});
  bridge().paymentDetails({"a", "b", "c"});
  bridge().saveSetting("n", {3, 4}, 1);
  bridge().saveSetting("n", json::array(), 1);
  bridge().saveSetting("n", {{"k", "v"}}, 1);
  EXPECT_THROW(bridge().saveSetting("n", {3, "mixed"}, 1), std::invalid_argument);
  EXPECT_THAT(
      device->calls,
      ElementsAre(R"(payment ["itemDetails",""])", R"(payment ["itemDetails","a:b:c"])",
                  R"(settings ["save","n",4,[2,3,4],1])", R"(settings ["save","n",4,[0],1])",
                  R"(settings ["save","n",5,{"__keys__":["k"],"__types__":[1],"k":"v"},1])"));
}

TEST_F(Bridge, CapabilityIsRequestedUntilDeviceAnswers) {
  EXPECT_FALSE(bridge().isUIKitSupported());
  device->answer = false;
  EXPECT_FALSE(bridge().isUIKitSupported());
  device->answer = true;
  EXPECT_FALSE(bridge().isUIKitSupported());
  EXPECT_EQ(device->calls.size(), 2u);
  EXPECT_EQ(bridge().getUID(), "");  // empty, because the answer isn't a string
}

TEST_F(Bridge, NotificationIsSplitIntoAlertAndValues) {
  using Vars = std::map<std::string, std::string>;
  std::pair<std::string, Vars> got;
  bridge().on(DroskansNativeEvent::NOTIFICATION, device, [&](DroskansNativeEvent& event) {
    got = {event.params, event.vars};
  });
  const std::tuple<const char*, const char*, Vars> cases[] = {
      {"alert=Energy:badge=3", "Energy", {{"badge", "3"}}},
      {"a=b=c:flag", "", {{"a", "b"}, {"flag", ""}}},
      {"", "", {{"", ""}}}};
  for (const auto& [level, alert, vars] : cases) {
    device->tell("notification", level);
    EXPECT_EQ(got, std::pair(std::string(alert), vars)) << level;
  }
}

TEST_F(Bridge, OnlyKnownBillingActionsDispatchEvents) {
  std::vector<std::string> got;
  for (Name type : {PurchaseNativeEvent::SERVICE_READY, PurchaseNativeEvent::PRODUCT_DETAILS})
    bridge().on(type, device, [&](PurchaseNativeEvent& event) { got.push_back(event.params); });
  for (const char* level : {R"({"action":10})", R"({"action":-1})", "[]", "{oops", "{}",
                            R"({"action":2,"payload":"details"})"})
    device->tell("purchase", level);
  EXPECT_THAT(got, ElementsAre("details"));
}

// Uses the second example of RFC 4231.
TEST(Signatures, MatchStandard) {
  EXPECT_EQ(sign("Jefe", "what do ya want for nothing?"),
            "W9zBRr9gdU5qBCQmCJV1x1oAPwidJzmDnexYuWTsOEM=");
  EXPECT_THAT(randomUUID(),
              MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
}
