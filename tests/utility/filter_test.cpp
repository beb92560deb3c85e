#include "model/filter/Filter.h"

#include <gtest/gtest.h>

#include "model/xml/XMLBook.h"

TEST(Filter, MasksBlockedWordsOutsideAllowedOnes) {
  XMLBook::addXML(
      "FilterBook.xml",
      "<data><word>rat</word><allow>Pirate</allow><word/><word>schl\u00e4ge</word></data>");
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
               {"Schl\u00e4ge", "*******"},
               {"", ""}};
  for (const auto& [text, shown] : cases) {
    EXPECT_EQ(Filter::filter(text), shown);
    EXPECT_EQ(Filter::allow(text), std::string(text) == shown) << text;
  }
  const std::string endless(5000, 'a');
  EXPECT_EQ(Filter::filter(endless + "rat" + endless), endless + "***" + endless);
  XMLBook::clear();
}
