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

TEST(ServerObject, ArrivesWithAllItsValues) {
  const ServerObject object = sent(everything());

  EXPECT_EQ(object.getInteger("int"), std::numeric_limits<int>::min());
  EXPECT_EQ(object.getLong("long"), std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(object.getLong("negative"), std::numeric_limits<std::int64_t>::min());
  EXPECT_EQ(object.getNumber("number"), 0.1);
  EXPECT_TRUE(object.getBoolean("yes"));
  EXPECT_EQ(object.getString("text"), "Größe");
  EXPECT_THAT(object.getBytes("bytes"), ElementsAre(0, 255, 7));
  EXPECT_THAT(object.getIntegers("ints"), ElementsAre(1, -1, 0x7fffffff));
  EXPECT_THAT(object.getBooleans("flags"), ElementsAre(true, false, true));
  EXPECT_THAT(object.getStrings("texts"), ElementsAre("", "a"));
  EXPECT_EQ(object.getObject("object").getInteger("a"), 1);
  EXPECT_EQ(object.getObjects("objects").at(1).getString("b"), "c");
}

TEST(ServerObject, ArrivesWithTypesOfItsValues) {
  const std::string text =
      R"({"huge":18446744073709551615,"list":[1,2.5],"mixed":[1,true],"nothing":null,)"
      R"("number":1.0,"text":"1","whole":1,"yes":true})";

  EXPECT_EQ(sent(ServerObject(nlohmann::json::parse(text))).dump(), text);
}

TEST(ServerObject, ReadsNumberAsAnyTypeThatCanRepresentIt) {
  constexpr std::int64_t large = 1ll << 40;
  const auto object =
      ServerObject().setNumber("five", 5).setNumber("half", 0.5).setLong("large", large);

  EXPECT_EQ(object.getInteger("five"), 5);
  EXPECT_EQ(object.getNumber("large"), static_cast<double>(large));
  EXPECT_ANY_THROW(object.getInteger("half"));
  EXPECT_ANY_THROW(object.getInteger("large"));
}

TEST(ServerObject, ReadsEmptyListAsListOfAnyType) {
  const auto object = ServerObject().setIntegers("empty", {});

  EXPECT_TRUE(object.getObjects("empty").empty());
}

TEST(ServerObject, ReadsNullInListAsEmptyObject) {
  const ServerObject object(nlohmann::json::parse(R"({"list": [null]})"));

  EXPECT_TRUE(object.getObjects("list").at(0).empty());
}

TEST(ServerObject, ThrowsIfValueHasOtherType) {
  const ServerObject object(nlohmann::json::parse(R"({
      "whole": 1, "number": 1.0, "yes": true, "text": "1", "huge": 18446744073709551615,
      "fractions": [1, 2.5], "mixed": [1, true]})"));

  for (const char* key : {"whole", "number", "text"})
    EXPECT_ANY_THROW(object.getBoolean(key)) << key;
  for (const char* key : {"yes", "text", "huge"})  // "huge" needs 64 bits without a sign
    EXPECT_ANY_THROW(object.getLong(key)) << key;
  for (const char* key : {"fractions", "mixed"}) EXPECT_ANY_THROW(object.getIntegers(key)) << key;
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
  EXPECT_ANY_THROW(object.getInteger("text", 7));
}

TEST(ServerObject, KeepsLastValueOfKeyUntilItIsRemoved) {
  auto object = ServerObject().setString("key", "old").setString("key", "new");
  EXPECT_EQ(object.getString("key"), "new");
  EXPECT_TRUE(object.isString("key"));

  object.remove("key");

  EXPECT_TRUE(object.empty());
}

TEST(ServerObject, StaysUnchangedWhenItsCopyOrPartChanges) {
  const auto object = ServerObject().setObject("part", ServerObject().setInteger("value", 1));

  ServerObject copy = object;
  copy.setInteger("added", 1);
  ServerObject part = object.getObject("part");
  part.setInteger("value", 2);

  EXPECT_EQ(object.dump(), R"({"part":{"value":1}})");
}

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

  for (const ServerObject& object : {secrets, inList, inListInObject})
    EXPECT_THAT(object.dump(), AllOf(HasSubstr("mail@local.test"), Not(HasSubstr("secret"))));
}

TEST(ServerObject, RejectsTruncatedBytes) {
  const Bytes whole = written(everything());

  for (std::size_t size = 0; size < whole.size(); ++size)
    EXPECT_ANY_THROW(ServerObject::read(std::span(whole).first(size))) << size;
}

TEST(ServerObject, RejectsListInsteadOfObject) {
  const Bytes list{0x91, 0x80};  // contains an empty object

  EXPECT_ANY_THROW(ServerObject::read(list));
}

TEST(ServerObject, RejectsListsThatNeedTooMuchMemory) {
  // {"a": […]}, followed by the length of the list
  const Bytes longerThanMessage{0x81, 0xa1, 'a', 0xdd, 0xff, 0xff, 0xff, 0xff};
  Bytes millionNulls{0x81, 0xa1, 'a', 0xdd, 0, 0x10, 0, 0};  // 0x100000 = 1,048,576 values
  millionNulls.resize(millionNulls.size() + 0x100000, 0xc0);

  EXPECT_ANY_THROW(ServerObject::read(longerThanMessage));
  EXPECT_ANY_THROW(ServerObject::read(millionNulls));
}

TEST(ServerObject, RejectsObjectsNestedTooDeeply) {
  Bytes nested;
  for (int i = 0; i < 1'000'000; ++i) nested.insert(nested.end(), {0x81, 0xa1, 'a'});  // {"a": …}
  nested.push_back(0x80);                                                              // {}

  EXPECT_ANY_THROW(ServerObject::read(nested));
}

// Returns the bytes with up to four random changes.
Bytes damaged(Bytes bytes, std::mt19937& random) {
  const unsigned changes = 1 + random() % 4;
  for (unsigned i = 0; i < changes; ++i)
    bytes[random() % bytes.size()] = static_cast<std::uint8_t>(random());
  return bytes;
}

TEST(ServerObject, FromDamagedBytesCanBeSentAgainIfItIsReadable) {
  const Bytes whole = written(everything());
  std::mt19937 random(1);
  int readable = 0;
  for (int round = 0; round < 3'000; ++round) {
    SCOPED_TRACE(round);
    ServerObject object;
    try {
      object = ServerObject::read(damaged(whole, random));
    } catch (const std::runtime_error&) {
      continue;  // rejected, as most damaged bytes are
    }
    ++readable;

    const ServerObject received = sent(object);

    EXPECT_EQ(written(received), written(object));
    EXPECT_NO_THROW(object.dump());
  }
  EXPECT_GT(readable, 100) << "otherwise, this test checks too little";
}
