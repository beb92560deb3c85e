/*
 * Checks the functions that turn text into markup or values and those that clean what players
 * type. Descriptions may contain marks for highlighting, which become font tags, whereas input
 * from players must lose its tags. The remaining tests read prices, integer lists and hitboxes
 * from text, mainly to fix what happens with missing or malformed parts.
 */
#include "utility/Markup.h"

#include <gtest/gtest.h>

#include "model/lang/Descriptions.h"
#include "model/utility/Conversions.h"

using namespace Util;

static std::string green(const std::string& text) {
  return "<font color='#008D00'>" + text + "</font>";
}

// Expands a description without a pet, in the colors for light ground that green expects.
static std::string expanded(const std::string& description) {
  return parseString(description, nullptr, Ground::light);
}

TEST(Descriptions, HighlightWordsBetweenCarets) {
  EXPECT_EQ(expanded("^two^ and ^more^"), green("two") + " and " + green("more"));
}

// The marks contain a percentage of the pet's attack or magic. Without a pet, it is shown itself.
TEST(Descriptions, HighlightValuesOfSkills) {
  EXPECT_EQ(expanded("Deals *attack*150*attack* or *magic*20*magic*"),
            "Deals " + green("150") + " or " + green("20"));
}

TEST(Descriptions, LoseBracketsAroundUnknownPetTypes) {
  EXPECT_EQ(expanded("no [such type]"), "no such type");
  // Brackets and carets may be nested; both kinds of marks are handled in the same text.
  EXPECT_EQ(expanded("[^a^]"), green("a"));
}

// A single caret or a mark in capitals is a mistake. No mark is replaced after it.
TEST(Descriptions, StayUnchangedAfterMistake) {
  for (const char* text : {"a ^ alone *attack*1*attack*", "*ATTACK*1*ATTACK* [x]"})
    EXPECT_EQ(expanded(text), text);
}

TEST(Descriptions, AreBrighterOnDarkGround) {
  // Without further arguments, the text is meant for dark ground.
  EXPECT_EQ(parseString("^a^"), "<font color='#8DF07A'>a</font>");
}

TEST(Descriptions, StayShortEvenIfFullOfMarks) {
  // The carets form 2,500 pairs. A font tag around nothing takes 29 characters, so even replacing
  // each pair gives 72,500, which is within the limit.
  EXPECT_LT(parseString(std::string(5000, '^')).size(), 100'000u);
}

// Tags are removed, other brackets become entities, and apostrophes become typographic ones.
TEST(PlayerInput, NeverBecomesMarkup) {
  // The last case needs brackets to be escaped after tags are removed: taking out the inner tag
  // joins the rest into a new one, which must not survive.
  const std::pair<const char*, const char*> cases[] = {
      {"<b>it's</b> 'me'", "it&#8217;s &#8217;me&#8217;"},
      {"a < b", "a &lt; b"},
      {"<3 you >.<", "&lt;3 you &gt;.&lt;"},
      {"a > b <i", "a &gt; b &lt;i"},
      {"<<b>img>", "&lt;img&gt;"}};
  for (const auto& [text, clean] : cases) EXPECT_EQ(stripHTML(text), clean);
}

TEST(PlayerInput, LosesExtraSpaces) {
  // Runs of spaces shrink to one, but the tab between words stays. At the end, only the final
  // space goes, while the line break and the space before it remain.
  EXPECT_EQ(removeExtraWhiteSpace(" \t a   b\tc \n "), "a b\tc \n");
  EXPECT_EQ(removeExtraWhiteSpace("   "), "");
}

TEST(PlayerInput, LosesAllSpacesWhereNoneAreAllowed) {
  EXPECT_EQ(trimSpacing(" a b "), "ab");
  EXPECT_EQ(trimSpacing("   "), "");
}

TEST(EmailAddress, IsValidWithNameAndDomain) {
  for (const char* good : {"a.b+c@x-y.Example.COM", "1_%@a.io", "name@familie.hamburg"})
    EXPECT_TRUE(emailIsValid(good)) << good;
}

TEST(EmailAddress, IsInvalidIfIncompleteOrTooLong) {
  for (const std::string bad : {"", "a@b", "a b@c.de", "a@b.c", "a@.de", "x@a.de\n", "@a.de"})
    EXPECT_FALSE(emailIsValid(bad)) << bad;
  // This address is well formed, so only its length makes it invalid.
  EXPECT_FALSE(emailIsValid(std::string(100000, 'a') + "@a.de"));
}

TEST(Price, IsFirstNumberInText) {
  // A comma ends the number, so 1,299.00 is read as 1. Text without a number costs 0.
  const std::pair<const char*, double> cases[] = {
      {"$4.99", 4.99}, {"1,299.00", 1}, {"EUR .5", 0.5}, {"about 12.", 12}, {"free", 0}, {"", 0}};
  for (const auto& [text, price] : cases) EXPECT_EQ(getPrice(text), price) << text;
}

TEST(IntegerList, ReadsOddEntriesAsZero) {
  // An unreadable entry still takes its place in the list, so later entries keep their positions.
  // Fractions are cut off: 6.9 becomes 6.
  EXPECT_EQ(getIntVectorFromString("4,,6.9,x"), (std::vector{4, 0, 6, 0}));
  EXPECT_TRUE(getIntVectorFromString("").empty());
}

static Rect hitboxOf(const char* xml) {
  pugi::xml_document document;
  document.load_string(xml);
  return getHitboxFromXML(document.document_element());
}

TEST(Hitbox, UsesDefaultsForMissingNumbers) {
  const Rect standard = hitboxOf("<pet/>");
  // The standard box is centered on x = 0 and ends at y = 0, as -50 + 100 = 50 and -140 + 140 = 0.
  EXPECT_EQ(standard, (Rect{-50, -140, 100, 140}));

  EXPECT_EQ(hitboxOf("<pet hitbox='10,20'/>"), (Rect{10, 20, standard.width, standard.height}));
}

TEST(Hitbox, IgnoresFurtherNumbers) {
  EXPECT_EQ(hitboxOf("<pet hitbox='1,2,3,4,5'/>"), (Rect{1, 2, 3, 4}));
}
