/*
 * Checks what the game and the native layer of a device send each other. Recorder takes the place
 * of that layer: it notes calls from the bridge, gives a prepared answer, and can send messages
 * back. Tests of outgoing calls compare the noted JSON exactly, while those of incoming messages
 * listen for the resulting events. The last tests check signatures and random IDs and need no
 * device.
 */
#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "extensions/DroskansNative.h"
#include "runtime/device/Device.h"
#include "runtime/net/Hash.h"

using nlohmann::json;
using namespace testing;

namespace {

// A device that notes each call, and always returns the same answer.
struct Recorder : NativeLayer {
  json call(const std::string& function, const json& arguments) override {
    // Stored as a pair, such as ["payment", ["itemDetails", ""]].
    calls.push_back({function, arguments});
    return answer;
  }
  // Sends a message to the game.
  void tell(const char* type, const char* message) {
    Status status(type, message);
    // Tests read their results right after tell(), so listeners must have run when this returns.
    dispatch(status);
  }

  std::vector<json> calls;
  // Null until a test sets it, which counts as no answer.
  json answer;
};

class Bridge : public Test {
 protected:
  Bridge() {
    // Closing comes first; afterwards it would discard the device that has just received the
    // recorder.
    Device::close();
    Device::current().native = device;
  }
  ~Bridge() override { Device::close(); }
  static DroskansNative& bridge() { return DroskansNative::instance(); }

  // Returns the call that saves the setting "name".
  static json callToSave(int type, const json& value) {
    return json::array({"settings", json::array({"save", "name", type, value, LOCATION})});
  }

  static constexpr int LOCATION = 1;  // where the device keeps the setting

  ::Ref<Recorder> device = make<Recorder>();
};

}  // namespace

TEST_F(Bridge, ProductIdsAreJoinedByColons) {
  bridge().paymentDetails({"gold", "gems", "bag"});
  bridge().paymentDetails({});

  EXPECT_THAT(device->calls, ElementsAre(json{"payment", {"itemDetails", "gold:gems:bag"}},
                                         json{"payment", {"itemDetails", ""}}));
}

// The device needs to know the types of all values.
TEST_F(Bridge, TextIsSavedWithItsType) {
  bridge().saveSetting("name", "Rex", LOCATION);

  EXPECT_EQ(device->calls.back(), callToSave(DroskansNative::TYPE_STRING, "Rex"));
}

TEST_F(Bridge, ListBeginsWithTypeOfItsElements) {
  bridge().saveSetting("name", {30, 40}, LOCATION);

  // One type in front covers all elements, which is why a mixed list can't be saved.
  const json saved = json::array({DroskansNative::TYPE_NUMBER, 30, 40});
  EXPECT_EQ(device->calls.back(), callToSave(DroskansNative::TYPE_VECTOR, saved));
}

TEST_F(Bridge, EmptyListHasNoTypeOfElements) {
  bridge().saveSetting("name", json::array(), LOCATION);

  const json saved = json::array({DroskansNative::TYPE_NONE});
  EXPECT_EQ(device->calls.back(), callToSave(DroskansNative::TYPE_VECTOR, saved));
}

TEST_F(Bridge, DictionaryIsSavedWithKeysAndTypesOfItsValues) {
  // nlohmann reads braces around pairs that begin with a string as an object, not as a list.
  bridge().saveSetting("name", {{"pet", "Rex"}}, LOCATION);

  const json saved = {{"pet", "Rex"},
                      {"__keys__", json::array({"pet"})},
                      {"__types__", json::array({DroskansNative::TYPE_STRING})}};
  EXPECT_EQ(device->calls.back(), callToSave(DroskansNative::TYPE_DICTIONARY, saved));
}

TEST_F(Bridge, ListWithDifferentTypesIsNotSaved) {
  EXPECT_THROW(bridge().saveSetting("name", {30, "Rex"}, LOCATION), std::invalid_argument);
  // The exception must come before the call, so that nothing reaches the device.
  EXPECT_THAT(device->calls, IsEmpty());
}

TEST_F(Bridge, CapabilityIsRequestedUntilDeviceAnswers) {
  device->answer = nullptr;  // no answer
  EXPECT_FALSE(bridge().isUIKitSupported());
  device->answer = true;
  EXPECT_TRUE(bridge().isUIKitSupported());

  device->answer = false;
  EXPECT_TRUE(bridge().isUIKitSupported()) << "the first answer counts";
  // The missing answer and the first true each cost a call. The third question is answered from
  // memory.
  EXPECT_THAT(device->calls, SizeIs(2));
}

TEST_F(Bridge, IdOfDeviceIsEmptyIfItIsNotText) {
  device->answer = true;

  EXPECT_EQ(bridge().getUID(), "");
}

// Phones send notifications as fields that are separated by colons. A second "=" ends the value.
TEST_F(Bridge, NotificationIsSplitIntoAlertAndValues) {
  std::string alert;
  std::map<std::string, std::string> values;
  bridge().on(DroskansNativeEvent::NOTIFICATION, device, [&](DroskansNativeEvent& event) {
    alert = event.params;
    values = event.vars;
  });

  // "alert" goes to the event's text and the rest to its values. "Rex=Max" is cut to "Rex", and
  // "silent" without "=" gets an empty value.
  device->tell("notification", "alert=Energy:badge=3:pet=Rex=Max:silent");

  EXPECT_EQ(alert, "Energy");
  EXPECT_THAT(values, ElementsAre(Pair("badge", "3"), Pair("pet", "Rex"), Pair("silent", "")));
}

// The store reports its results as numbers, from 0 (the store is ready) to 9.
TEST_F(Bridge, InvalidResultsOfStoreAreIgnored) {
  std::vector<std::string> received;
  bridge().on(PurchaseNativeEvent::SERVICE_READY, device,
              [&](PurchaseNativeEvent& event) { received.push_back(event.params); });

  // Just above and just below the range, no action, not an object, and not JSON.
  for (const char* invalid : {R"({"action": 10})", R"({"action": -1})", "{}", "[]", "{oops"})
    device->tell("purchase", invalid);
  // Shows that the listener works; without it, an empty list could also mean that nothing arrives.
  device->tell("purchase", R"({"action": 0, "payload": "valid"})");

  EXPECT_THAT(received, ElementsAre("valid"));
}

// Uses the second example of RFC 4231.
TEST(Signatures, MatchStandard) {
  // The key comes first, then the text. The result is HMAC-SHA-256 in Base64: 32 bytes as 44
  // characters.
  EXPECT_EQ(sign("Jefe", "what do ya want for nothing?"),
            "W9zBRr9gdU5qBCQmCJV1x1oAPwidJzmDnexYuWTsOEM=");
}

TEST(Signatures, RandomIdHasStandardFormat) {
  // The 4 marks a random UUID, and 8, 9, a or b its variant. Capital letters don't match.
  EXPECT_THAT(randomUUID(),
              MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
}
