#include "model/filter/Filter.h"

#include <gtest/gtest.h>

#include "model/xml/XMLBook.h"

namespace {

class WordFilter : public testing::Test {
 protected:
  WordFilter() {
    XMLBook::addXML("FilterBook.xml",
                    "<data><word>rat</word><allow>Pirate</allow><word/><word>schl\u00e4ge</word>"
                    "<word>\n  \u0416aba\n</word><word> ox </word></data>");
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

TEST_F(WordFilter, MasksBlockedWords) {
  const struct {
    const char *text, *masked;
  } cases[] = {{"Rat!", "***!"},
               {"ratRAT", "******"},
               {"rat pirate rat", "*** pirate ***"},
               {"pirates", "pi***es"},
               {"a1rat", "a1***"},
               {"Schl\u00e4ge SCHL\u00c4GE", "******* *******"},
               {"\u0130 \u0436ABA \xff\u0416aba\xd0", "\u0130 **** \xff****\xd0"},
               {"an ox ox, oxen", "an****ox, oxen"}};
  for (const auto& [text, masked] : cases) {
    EXPECT_EQ(Filter::filter(text), masked);
    EXPECT_FALSE(Filter::allow(text)) << text;
  }
}

TEST_F(WordFilter, FindsBlockedWordInLongText) {
  const std::string letters(5000, 'a');

  EXPECT_EQ(Filter::filter(letters + "rat" + letters), letters + "***" + letters);
}

}  // namespace
