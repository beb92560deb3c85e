/*
 * Checks how blocked words are masked with stars and how allowed words are spared. The fixture
 * adds a word list to the XML book and then calls FilterBook::init to read it, so the order of
 * these two calls matters. A test that needs other words calls block again before it filters.
 */
#include "model/filter/Filter.h"

#include <gtest/gtest.h>

#include "model/xml/XMLBook.h"

namespace {

class WordFilter : public testing::Test {
 protected:
  WordFilter() { block("<word>rat</word> <allow>Pirate</allow>"); }

  static void block(const std::string& words) {
    XMLBook::addXML("FilterBook.xml", "<data>" + words + "</data>");
    FilterBook::init();
  }
  ~WordFilter() override { XMLBook::clear(); }
};

TEST_F(WordFilter, AllowsTextsWithoutBlockedWords) {
  // "pirate" is allowed although it contains "rat".
  for (const std::string text : {"", "a pirate ship", "'pirate'"}) {
    EXPECT_EQ(Filter::filter(text), text);
    EXPECT_TRUE(Filter::allow(text)) << text;
  }
}

TEST_F(WordFilter, MasksBlockedWordWhereverItIs) {
  EXPECT_EQ(Filter::filter("Rat!"), "***!");
  EXPECT_EQ(Filter::filter("ratRAT"), "******");
  EXPECT_EQ(Filter::filter("1rat"), "1***");
}

TEST_F(WordFilter, DoesNotAllowTextsWithBlockedWord) {
  for (const char* text : {"Rat!", "ratRAT", "1rat"}) EXPECT_FALSE(Filter::allow(text)) << text;
}

TEST_F(WordFilter, KeepsOnlyExactlyAllowedWord) {
  block("<word>rat</word> <allow>pirate</allow>");

  EXPECT_EQ(Filter::filter("rat pirate rat"), "*** pirate ***");
  // An allowed word spares only itself, not longer words that contain it, so the "rat" inside is
  // masked.
  EXPECT_EQ(Filter::filter("pirates"), "pi***es");
}

TEST_F(WordFilter, WritesOneStarForEachLetterInAnyLanguage) {
  block("<word>schl\u00e4ge</word> <word>\u0436aba</word>");

  // The umlaut takes two bytes in UTF-8, so counting bytes would give eight stars instead of
  // seven.
  EXPECT_EQ(Filter::filter("Schl\u00e4ge SCHL\u00c4GE"), "******* *******");
  EXPECT_EQ(Filter::filter("\u0416aba"), "****");
}

TEST_F(WordFilter, KeepsInvalidCharactersAroundBlockedWord) {
  EXPECT_EQ(Filter::filter("\xffrat\xd0"), "\xff***\xd0");
}

// A word with spaces around it isn't blocked as part of another word.
TEST_F(WordFilter, TakesSpacesAroundWordAsPartOfIt) {
  block("<word> ox </word>");

  // The match is four characters long with its spaces, so both spaces become stars too.
  EXPECT_EQ(Filter::filter("an ox sleeps"), "an****sleeps");
  EXPECT_EQ(Filter::filter("oxen sleep"), "oxen sleep");
}

TEST_F(WordFilter, IgnoresEmptyWordsAndLineBreaksInItsFile) {
  // The indentation must go along with the line breaks, or the word would only match after two
  // spaces.
  block("<word/> <word>\n  rat\n</word>");

  EXPECT_EQ(Filter::filter("a rat"), "a ***");
}

TEST_F(WordFilter, FindsBlockedWordInLongText) {
  const std::string letters(5000, 'a');

  EXPECT_EQ(Filter::filter(letters + "rat" + letters), letters + "***" + letters);
}

}  // namespace
