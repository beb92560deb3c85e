#include "utility/Markup.h"

#include <gtest/gtest.h>

#include "model/lang/Descriptions.h"
#include "model/utility/Conversions.h"

using namespace Util;

TEST(Markup, DescriptionsAreExpanded) {
  const auto green = [](const std::string& text) {
    return "<font color='#008D00'>" + text + "</font>";
  };
  const std::pair<std::string, std::string> cases[] = {
      {"plain", "plain"},
      {"^two^ and ^more^", green("two") + " and " + green("more")},
      {"Deals *attack*150*attack* or *magic*20*magic*",
       "Deals " + green("150") + " or " + green("20")},
      {"a ^ alone *attack*1*attack*", "a ^ alone *attack*1*attack*"},
      {"*ATTACK*1*ATTACK* [x]", "*ATTACK*1*ATTACK* [x]"},
      {"no [such type]", "no such type"},
      {"[^a^]", green("a")}};
  for (const auto& [text, expanded] : cases)
    EXPECT_EQ(parseString(text, nullptr, Ground::light), expanded);
  EXPECT_EQ(parseString("^a^"), "<font color='#8DF07A'>a</font>");
  EXPECT_LT(parseString(std::string(5000, '^')).size(), 100000u);
}

TEST(Markup, PlayerInputNeverBecomesMarkup) {
  const std::pair<const char*, const char*> cases[] = {
      {"<b>it's</b> 'me'", "it&#8217;s &#8217;me&#8217;"},
      {"a < b", "a &lt; b"},
      {"<3 you >.<", "&lt;3 you &gt;.&lt;"},
      {"a > b <i", "a &gt; b &lt;i"},
      {"<<b>img>", "&lt;img&gt;"}};
  for (const auto& [text, clean] : cases) EXPECT_EQ(stripHTML(text), clean);
}

TEST(Markup, ExtraSpacesAreRemoved) {
  EXPECT_EQ(removeExtraWhiteSpace(" \t a   b\tc \n "), "a b\tc \n");
  EXPECT_EQ(removeExtraWhiteSpace("   "), "");
  EXPECT_EQ(trimSpacing(" a b "), "ab");
}

TEST(Markup, EmailAddressesAreValidated) {
  for (const char* good : {"a.b+c@x-y.Example.COM", "1_%@a.io", "name@familie.hamburg"})
    EXPECT_TRUE(emailIsValid(good)) << good;
  for (const std::string bad : {"", "a@b", "a b@c.de", "a@b.c", "a@.de", "x@a.de\n", "@a.de"})
    EXPECT_FALSE(emailIsValid(bad)) << bad;
  EXPECT_FALSE(emailIsValid(std::string(100000, 'a') + "@a.de"));
}

TEST(Markup, PricesAreFoundInText) {
  const std::pair<const char*, double> cases[] = {
      {"$4.99", 4.99}, {"1,299.00", 1}, {"EUR .5", 0.5}, {"about 12.", 12}, {"free", 0}, {"", 0}};
  for (const auto& [text, price] : cases) EXPECT_EQ(getPrice(text), price) << text;
}

TEST(Conversions, ListsAndHitboxesAreParsed) {
  EXPECT_EQ(getIntVectorFromString("4,,6.9,x"), (std::vector{4, 0, 6, 0}));
  EXPECT_TRUE(getIntVectorFromString("").empty());
  pugi::xml_document document;
  document.load_string("<a><b hitbox='10,20'/><b/><b hitbox='1,2,3,4,5'/></a>");
  pugi::xml_node element = document.first_child().first_child();
  EXPECT_EQ(getHitboxFromXML(element), (Rect{10, 20, 100, 140}));
  element = element.next_sibling();
  EXPECT_EQ(getHitboxFromXML(element), (Rect{-50, -140, 100, 140}));
  EXPECT_EQ(getHitboxFromXML(element.next_sibling()), (Rect{1, 2, 3, 4}));
}
