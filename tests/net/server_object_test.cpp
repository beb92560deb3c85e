#include <gmock/gmock.h>
#include <limits>
#include <nlohmann/json.hpp>
#include <random>

#include "runtime/net/ServerObject.h"

using namespace testing;

namespace {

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

std::vector<std::uint8_t> bytesOf(const ServerObject& object) {
  std::vector<std::uint8_t> bytes;
  object.write(bytes);
  return bytes;
}

}  // namespace

TEST(ServerObject, SurvivesBinaryRoundTrip) {
  const ServerObject object = ServerObject::read(bytesOf(everything()));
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

TEST(ServerObject, ConvertsNumbersWithoutLoss) {
  const auto object = ServerObject()
                          .setNumber("five", 5)
                          .setNumber("half", 0.5)
                          .setLong("large", 1ll << 40)
                          .setIntegers("none", {});
  EXPECT_EQ(object.getInteger("five"), 5);
  EXPECT_EQ(object.getNumber("large"), 1099511627776.0);
  EXPECT_ANY_THROW(object.getInteger("half"));
  EXPECT_ANY_THROW(object.getInteger("large"));
  EXPECT_TRUE(object.getObjects("none").empty());  // an empty list can be read as any type
}

TEST(ServerObject, PreservesTypesOfValues) {
  const ServerObject object = ServerObject::read(bytesOf(ServerObject(nlohmann::json::parse(R"({
        "whole": 1, "number": 1.0, "yes": true, "text": "1", "huge": 18446744073709551615,
        "nothing": null, "empty place": [null], "list": [1, 2.5], "mixed": [1, true]})"))));
  EXPECT_EQ(object.dump(),
            R"({"empty place":[null],"huge":18446744073709551615,"list":[1,2.5],"mixed":[1,true],)"
            R"("nothing":null,"number":1.0,"text":"1","whole":1,"yes":true})");
  for (const char* key : {"whole", "number", "text", "nothing"})
    EXPECT_ANY_THROW(object.getBoolean(key)) << key;
  for (const char* key : {"yes", "text", "huge", "nothing"})
    EXPECT_ANY_THROW(object.getLong(key)) << key;
  EXPECT_FALSE(object.has("nothing"));
  EXPECT_TRUE(object.getObjects("empty place").at(0).empty());
  EXPECT_ANY_THROW(object.getIntegers("list"));
  EXPECT_ANY_THROW(object.getIntegers("mixed"));
}

TEST(ServerObject, CopiesAreIndependent) {
  ServerObject part;
  {
    const ServerObject whole = ServerObject().setObject("a", ServerObject().setInteger("b", 1));
    ServerObject copy = whole;
    copy.setInteger("c", 1);
    part = whole.getObject("a");
    part.setInteger("b", 2);
    EXPECT_EQ(whole.dump(), R"({"a":{"b":1}})");
    part = whole.getObject("a");
  }
  EXPECT_EQ(part.getInteger("b"), 1);  // still valid when the outer object is gone
}

TEST(ServerObject, ThrowsForMissingKeysWithoutDefault) {
  ServerObject object;
  EXPECT_ANY_THROW(object.getInteger("a"));
  EXPECT_EQ(object.getInteger("a", 7), 7);
  object.setString("a", "text").setString("a", "newer");
  EXPECT_ANY_THROW(object.getInteger("a", 7));
  EXPECT_EQ(object.getString("a"), "newer");
  EXPECT_TRUE(object.isString("a"));
  object.remove("a");
  EXPECT_TRUE(object.empty());
}

TEST(ServerObject, DumpHidesSecretsAtEveryDepth) {
  auto account = ServerObject()
                     .setString("cha3", "mail@local.test")
                     .setString("cha2", "5f4dcc3b")
                     .setString("use4", "5f4dcc3b")
                     .setString("lin3", "5f4dcc3b")
                     .setString("adm0", "5f4dcc3b");
  const auto outer = ServerObject().setInteger("act0", 2).setObjects("list", {account});
  EXPECT_THAT(outer.dump(), AllOf(HasSubstr("mail@local.test"), Not(HasSubstr("5f4dcc3b"))));
}

TEST(ServerObject, RejectsMalformedInput) {
  const std::vector<std::uint8_t> good = bytesOf(everything());
  for (std::size_t size = 0; size < good.size(); ++size)
    EXPECT_ANY_THROW(ServerObject::read(std::span(good).first(size))) << size;

  std::vector<std::uint8_t> deep, many(1'100'000, 0xc0);
  for (int i = 0; i < 1'000'000; ++i) deep.insert(deep.end(), {0x81, 0xa1, 'a'});
  deep.push_back(0x80);
  const std::uint8_t list[] = {0x81, 0xa1, 'a', 0xdd, 0, 0x10, 0, 0};  // a list of 1,048,576 values
  std::ranges::copy(list, many.begin());
  const std::vector<std::uint8_t> noObject = {0x91, 0x80},
                                  endless = {0x81, 0xa1, 'a', 0xdd, 0xff, 0xff, 0xff, 0xff};
  for (const auto& bytes : {deep, many, noObject, endless})
    EXPECT_ANY_THROW(ServerObject::read(bytes));
}

TEST(ServerObject, SurvivesDamagedBytes) {
  const std::vector<std::uint8_t> good = bytesOf(everything());
  std::mt19937 random(1);
  for (int round = 0; round < 3'000; ++round) {
    std::vector<std::uint8_t> bytes = good;
    for (unsigned changes = 1 + random() % 4; changes; --changes)
      bytes[random() % bytes.size()] = static_cast<std::uint8_t>(random());
    try {
      const ServerObject read = ServerObject::read(bytes);
      EXPECT_EQ(bytesOf(ServerObject::read(bytesOf(read))), bytesOf(read));
      read.dump();
    } catch (const std::runtime_error&) {
    }
  }
}
