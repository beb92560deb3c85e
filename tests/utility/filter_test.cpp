#include "model/filter/Filter.h"

#include <gtest/gtest.h>

#include "model/xml/XMLBook.h"

TEST(Filter, MasksBlockedWordsExceptInAllowedOnes) {
  XMLBook::addXML("FilterBook.xml",
                  "<data><word>rat</word><allow>Pirate</allow><word/><word>schl\u00e4ge</word>"
                  "<word>\n  \u0416aba\n</word><word> ox </word></data>");
  FilterBook::init();
  const struct {
    const char *text, *shown;
  } cases[] = {{"a pirate ship", "a pirate ship"},
               {"'pirate'", "'pirate'"},
               {"Rat!", "***!"},
               {"ratRAT", "******"},
               {"rat pirate rat", "*** pirate ***"},
               {"pirates", "pi***es"},
               {"a1rat", "a1***"},
               {"Schl\u00e4ge SCHL\u00c4GE", "******* *******"},
               {"\u0130 \u0436ABA \xff\u0416aba\xd0", "\u0130 **** \xff****\xd0"},
               {"an ox ox, oxen", "an****ox, oxen"},
               {"", ""}};
  for (const auto& [text, shown] : cases) {
    EXPECT_EQ(Filter::filter(text), shown);
    EXPECT_EQ(Filter::allow(text), std::string(text) == shown) << text;
  }
  const std::string endless(5000, 'a');
  EXPECT_EQ(Filter::filter(endless + "rat" + endless), endless + "***" + endless);
  XMLBook::clear();
}
