/*
 * Checks how an object stores values under keys, returns them by type, and turns into bytes and
 * back. Many tests pass an object through writing and reading, as if it had been sent, and then
 * ask for its values. Reading a value is strict: a number is converted only if the other type can
 * represent it, and a default replaces a missing value but not one of the wrong type. The last
 * tests give the reader broken, huge or deeply nested bytes, which it has to reject with an
 * exception.
 */
#include <gmock/gmock.h>
#include <limits>
#include <nlohmann/json.hpp>
#include <random>

#include "es/EsConstants.h"
#include "runtime/net/ServerObject.h"

using namespace testing;

namespace {

using Bytes = ServerObject::Bytes;

// Returns an object with a value of each type.
ServerObject everything() {
  // The tests that cut or damage a message start from this object. The more types it contains, the
  // more kinds of bytes they hit, including empty texts and objects.
  return ServerObject()
      .setInteger("int", std::numeric_limits<int>::min())
      .setLong("long", std::numeric_limits<std::int64_t>::max())
      .setLong("negative", std::numeric_limits<std::int64_t>::min())
      .setNumber("number", 0.1)
      .setBoolean("yes", true)
      .setString("text", "Größe")
      .setBytes("bytes", {0, 255, 7})
      .setIntegers("ints", {1, -1, 0x7fffffff})
      .setBooleans("flags", {true, false, true})
      .setStrings("texts", {"", "a"})
      .setObject("object", ServerObject().setInteger("a", 1))
      .setObjects("objects", {ServerObject(), ServerObject().setString("b", "c")});
}

// Returns an object in the format in which it is sent.
Bytes written(const ServerObject& object) {
  Bytes bytes;
  object.write(bytes);
  return bytes;
}

// Returns the object that the other side receives.
ServerObject sent(const ServerObject& object) { return ServerObject::read(written(object)); }

}  // namespace

TEST(ServerObject, ArrivesWithItsNumbers) {
  constexpr std::int64_t largest = std::numeric_limits<std::int64_t>::max();
  constexpr std::int64_t smallest = std::numeric_limits<std::int64_t>::min();

  const ServerObject object = sent(ServerObject()
                                       .setInteger("integer", -7)
                                       .setLong("largest", largest)
                                       .setLong("smallest", smallest)
                                       .setNumber("fraction", 0.1));

  EXPECT_EQ(object.getInteger("integer"), -7);
  EXPECT_EQ(object.getLong("largest"), largest);
  EXPECT_EQ(object.getLong("smallest"), smallest);
  // The comparison is exact, so the fraction has to travel as a double. Rounded to a float, 0.1
  // would come back as a slightly different number.
  EXPECT_EQ(object.getNumber("fraction"), 0.1);
}

TEST(ServerObject, ArrivesWithItsTextsAndBytes) {
  const ServerObject object = sent(ServerObject()
                                       .setBoolean("yes", true)
                                       .setString("text", "Größe")
                                       .setBytes("bytes", {0, 255}));

  EXPECT_TRUE(object.getBoolean("yes"));
  EXPECT_EQ(object.getString("text"), "Größe");
  EXPECT_THAT(object.getBytes("bytes"), ElementsAre(0, 255));
}

TEST(ServerObject, ArrivesWithItsLists) {
  const ServerObject object = sent(ServerObject()
                                       .setIntegers("numbers", {1, -1})
                                       .setBooleans("flags", {true, false, true})
                                       .setStrings("texts", {"", "a"}));

  EXPECT_THAT(object.getIntegers("numbers"), ElementsAre(1, -1));
  EXPECT_THAT(object.getBooleans("flags"), ElementsAre(true, false, true));
  EXPECT_THAT(object.getStrings("texts"), ElementsAre("", "a"));
}

TEST(ServerObject, ArrivesWithObjectsInside) {
  const auto seven = ServerObject().setInteger("value", 7);

  const ServerObject object =
      sent(ServerObject().setObject("object", seven).setObjects("list", {ServerObject(), seven}));

  EXPECT_EQ(object.getObject("object").getInteger("value"), 7);
  EXPECT_TRUE(object.getObjects("list").at(0).empty());
  EXPECT_EQ(object.getObjects("list").at(1).getInteger("value"), 7);
}

// The text must list its keys in alphabetical order and without spaces, as the dump does, because
// the two are compared as strings. 1.0 must not turn into 1, nor the text "1" into a number, and
// 18446744073709551615 is too large for a signed 64-bit integer.
TEST(ServerObject, ArrivesWithTypesOfItsValues) {
  const std::string text =
      R"({"huge":18446744073709551615,"list":[1,2.5],"mixed":[1,true],"nothing":null,)"
      R"("number":1.0,"text":"1","whole":1,"yes":true})";

  EXPECT_EQ(sent(ServerObject(nlohmann::json::parse(text))).dump(), text);
}

TEST(ServerObject, ReadsNumberAsAnyTypeThatCanRepresentIt) {
  // 2^40 needs more than 32 bits, so it can't be read as an integer, but a double represents it
  // exactly.
  constexpr std::int64_t large = 1ll << 40;
  const auto object =
      ServerObject().setNumber("five", 5).setNumber("half", 0.5).setLong("large", large);

  EXPECT_EQ(object.getInteger("five"), 5);
  EXPECT_EQ(object.getNumber("large"), static_cast<double>(large));
  EXPECT_ANY_THROW(object.getInteger("half"));
  EXPECT_ANY_THROW(object.getInteger("large"));
}

// Without elements, nothing in the list contradicts the requested type.
TEST(ServerObject, ReadsEmptyListAsListOfAnyType) {
  const auto object = ServerObject().setIntegers("empty", {});

  EXPECT_TRUE(object.getObjects("empty").empty());
}

TEST(ServerObject, ReadsNullInListAsEmptyObject) {
  const ServerObject object(nlohmann::json::parse(R"({"list": [null]})"));

  EXPECT_TRUE(object.getObjects("list").at(0).empty());
}

// Nothing is converted between these types: 1 isn't true, true isn't 1, and the text "1" isn't a
// number.
TEST(ServerObject, ThrowsIfValueHasOtherType) {
  const auto object =
      ServerObject().setInteger("number", 1).setString("text", "1").setBoolean("yes", true);

  EXPECT_ANY_THROW(object.getBoolean("number"));
  EXPECT_ANY_THROW(object.getBoolean("text"));
  EXPECT_ANY_THROW(object.getLong("text"));
  EXPECT_ANY_THROW(object.getLong("yes"));
}

TEST(ServerObject, ThrowsIfNumberDoesNotFit) {
  const ServerObject object(nlohmann::json::parse(R"({"huge": 18446744073709551615})"));

  // The value is 2^64 - 1, but a signed 64-bit integer ends at 2^63 - 1. A plain cast would return
  // -1 instead of failing.
  EXPECT_ANY_THROW(object.getLong("huge"));
}

// Both lists begin with a valid integer, so checking just the first element wouldn't be enough.
TEST(ServerObject, ThrowsIfListContainsOtherTypes) {
  const ServerObject object(
      nlohmann::json::parse(R"({"fractions": [1, 2.5], "mixed": [1, true]})"));

  EXPECT_ANY_THROW(object.getIntegers("fractions"));
  EXPECT_ANY_THROW(object.getIntegers("mixed"));
}

TEST(ServerObject, TreatsNullAsMissing) {
  const ServerObject object(nlohmann::json::parse(R"({"nothing": null})"));

  EXPECT_FALSE(object.has("nothing"));
  EXPECT_ANY_THROW(object.getBoolean("nothing"));
  EXPECT_ANY_THROW(object.getLong("nothing"));
}

TEST(ServerObject, UsesDefaultOnlyForMissingValue) {
  const auto object = ServerObject().setString("text", "seven");

  EXPECT_EQ(object.getInteger("missing", 7), 7);
  EXPECT_ANY_THROW(object.getInteger("missing"));
  // The default doesn't hide a value of the wrong type.
  EXPECT_ANY_THROW(object.getInteger("text", 7));
}

TEST(ServerObject, KeepsLastValueOfKeyUntilItIsRemoved) {
  auto object = ServerObject().setString("key", "old").setString("key", "new");
  EXPECT_EQ(object.getString("key"), "new");
  EXPECT_TRUE(object.isString("key"));

  object.remove("key");

  EXPECT_TRUE(object.empty());
}

// Neither a copy nor a part that was taken out may write through to the object they came from,
// even if they share memory with it at first.
TEST(ServerObject, StaysUnchangedWhenItsCopyOrPartChanges) {
  const auto object = ServerObject().setObject("part", ServerObject().setInteger("value", 1));

  ServerObject copy = object;
  copy.setInteger("added", 1);
  ServerObject part = object.getObject("part");
  part.setInteger("value", 2);

  EXPECT_EQ(object.dump(), R"({"part":{"value":1}})");
}

// The object is destroyed at the end of the inner block, so the part must not merely refer to it.
TEST(ServerObject, PartOutlivesIt) {
  ServerObject part;
  {
    const auto object = ServerObject().setObject("part", ServerObject().setInteger("value", 1));
    part = object.getObject("part");
  }

  EXPECT_EQ(part.getInteger("value"), 1);
}

TEST(ServerObject, DumpHidesSecretsAtEveryDepth) {
  const auto secrets = ServerObject()
                           .setString(EsConstants::CHARACTER_EMAIL, "mail@local.test")
                           .setString(EsConstants::CHARACTER_PASSWORD, "secret")
                           .setString(EsConstants::USER_TOKEN, "secret")
                           .setString(EsConstants::LINK_TOKEN, "secret")
                           .setString(EsConstants::ADMIN_PASSWORD, "secret");

  const auto inList = ServerObject().setObjects("accounts", {secrets});
  const auto inListInObject = ServerObject().setObject("answer", inList);

  // The secrets lie directly in the first object, in a list in the second, and in a list within an
  // object in the third. The address has to stay visible, which shows that the dump doesn't simply
  // drop everything.
  for (const ServerObject& object : {secrets, inList, inListInObject})
    EXPECT_THAT(object.dump(), AllOf(HasSubstr("mail@local.test"), Not(HasSubstr("secret"))));
}

TEST(ServerObject, RejectsTruncatedBytes) {
  const Bytes whole = written(everything());

  // Starts with no bytes at all and stops one byte before the whole message, which would be valid.
  for (std::size_t size = 0; size < whole.size(); ++size)
    EXPECT_ANY_THROW(ServerObject::read(std::span(whole).first(size))) << size;
}

TEST(ServerObject, RejectsListInsteadOfObject) {
  // The bytes are well-formed, so the outermost type is the only reason to reject them.
  const Bytes list{0x91, 0x80};  // contains an empty object

  EXPECT_ANY_THROW(ServerObject::read(list));
}

// Returns the beginning of a message that contains a list of this length.
Bytes listOf(std::uint32_t length) {
  Bytes bytes{0x81, 0xa1, 'a', 0xdd};  // {"a": […]}
  // The length takes four bytes, the highest first: 1,000,000 becomes 00 0f 42 40. The elements
  // themselves aren't added.
  for (int shift : {24, 16, 8, 0}) bytes.push_back(static_cast<std::uint8_t>(length >> shift));
  return bytes;
}

TEST(ServerObject, RejectsListThatIsLongerThanMessage) {
  // The message ends right after the length. Reserving memory for the announced elements before
  // looking for them would take gigabytes.
  EXPECT_ANY_THROW(ServerObject::read(listOf(4'000'000'000)));
}

// Each value takes one byte of the message, but many more in memory.
TEST(ServerObject, RejectsListThatNeedsTooMuchMemory) {
  constexpr std::uint8_t null = 0xc0;
  Bytes millionNulls = listOf(1'000'000);
  // The announced nulls are really there, so the message is complete with its 1,000,008 bytes, and
  // a check of the length against the remaining bytes wouldn't stop it.
  millionNulls.resize(millionNulls.size() + 1'000'000, null);

  EXPECT_ANY_THROW(ServerObject::read(millionNulls));
}

TEST(ServerObject, RejectsObjectsNestedTooDeeply) {
  Bytes nested;
  // Each round opens an object whose value is the next one. A reader that calls itself for each
  // level without a limit would run out of stack.
  for (int i = 0; i < 1'000'000; ++i) nested.insert(nested.end(), {0x81, 0xa1, 'a'});  // {"a": …}
  nested.push_back(0x80);                                                              // {}

  EXPECT_ANY_THROW(ServerObject::read(nested));
}

// Returns the bytes with up to four random changes.
Bytes damaged(Bytes bytes, std::mt19937& random) {
  // The remainder is 0 to 3, which gives 1 to 4 changes. They may hit the same byte twice or leave
  // its value as it was. The bytes must not be empty, because their number is a divisor below.
  const unsigned changes = 1 + random() % 4;
  for (unsigned i = 0; i < changes; ++i)
    bytes[random() % bytes.size()] = static_cast<std::uint8_t>(random());
  return bytes;
}

// Returns nothing if the message is rejected. Exceptions that aren't runtime errors pass through
// and fail the test, so the reader has to reject damage with a runtime error.
std::optional<ServerObject> readIfPossible(const Bytes& bytes) {
  try {
    return ServerObject::read(bytes);
  } catch (const std::runtime_error&) {
    return std::nullopt;
  }
}

// Most damaged messages are rejected. The others must contain a valid object.
TEST(ServerObject, ReadFromDamagedBytesCanBeSentAgain) {
  const Bytes message = written(everything());
  // The fixed seed repeats the same damage in each run, so a round that fails will fail again.
  std::mt19937 random(1);
  int readable = 0;
  for (int round = 0; round < 3'000; ++round) {
    const auto object = readIfPossible(damaged(message, random));
    if (!object) continue;

    ++readable;
    const ServerObject received = sent(*object);
    // Compares what is written before and after another trip, not the damaged bytes, which may
    // encode the same object differently.
    EXPECT_EQ(written(received), written(*object)) << round;
    // A changed byte in "Größe" can make the text invalid UTF-8, which the JSON library by default
    // refuses to dump.
    EXPECT_NO_THROW(object->dump()) << round;
  }
  EXPECT_GT(readable, 100) << "otherwise, this test checks too little";
}
