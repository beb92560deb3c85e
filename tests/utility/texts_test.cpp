/*
 * Tests how texts are looked up and filled in, whether the game's own texts are complete, and how
 * a chat line with Hebrew is laid out. Some tests feed small XML strings to LangBook::read(),
 * while others load the real texts with LangBook::init() or read their file directly. LangBook,
 * VariableBook and CurrencyBook are used through static calls, so a test first loads what it is
 * going to look up.
 */
#include <filesystem>
#include <gtest/gtest.h>
#include <regex>
#include <set>

#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "model/xml/XMLBook.h"
#include "runtime/display/TextField.h"
#include "runtime/storage/Files.h"
#include "utility/UntrustedText.h"

namespace {

// Calls `found` for each match of the pattern in the source files.
template <class F>
void searchSources(const char* pattern, F&& found) {
  const std::regex regex(pattern);
  for (const auto& entry : std::filesystem::recursive_directory_iterator(Files::project("src"))) {
    if (!entry.is_regular_file()) continue;
    // The match iterators point into this string, so it has to stay a named variable that outlives
    // the loop below.
    const std::string source = Files::read(entry.path());
    for (std::sregex_iterator match(source.begin(), source.end(), regex), end; match != end;
         ++match)
      found(*match, entry.path().string());
  }
}

}  // namespace

// Returns a text of the game with these values instead of its placeholders.
template <class... V>
static std::string filledIn(const std::string& text, const V&... values) {
  // The text goes into the XML unescaped and between single quotes, so it must not contain an
  // apostrophe, an ampersand or a less-than sign.
  LangBook::read("<data><langs><a><lang name='only' text='" + text + "'/></a></langs></data>");
  return LangBook::lookupString("a", "only", values...);
}

TEST(LangBook, ReplacesPlaceholdersByNumber) {
  EXPECT_EQ(filledIn("No values", 1), "No values");
  EXPECT_EQ(filledIn("{1} before {0}", "one", 2), "one before 2");
  EXPECT_EQ(filledIn("{0} {0} {1}", "a", "b", "c"), "a a c");
  // Braces stay as they are unless they enclose exactly one digit: two digits, a letter, nothing,
  // or a missing closing brace don't count.
  EXPECT_EQ(filledIn("{12} {x} {} {3", "x"), "{12} {x} {} {3");
  EXPECT_EQ(filledIn("{1} before {0}", "{0}{0}"), " before ");
}

static void readTexts(const std::string& categories) {
  LangBook::read("<data><langs>" + categories + "</langs></data>");
}

TEST(LangBook, UsesLastTextOfSameName) {
  readTexts("<chat> <lang name='hello' text='first'/> <lang name='hello' text='last'/> </chat>");

  EXPECT_EQ(LangBook::lookupString("chat", "hello"), "last");
}

TEST(LangBook, UsesOnlyLastCategoryOfSameName) {
  readTexts(
      "<shop> <lang name='old' text='x'/> </shop>"
      "<shop> <lang name='new' text='y'/> </shop>");

  // The second category replaces the first as a whole. The two aren't merged, so a name that only
  // the first one has gives an empty text.
  EXPECT_EQ(LangBook::lookupString("shop", "old"), "");
  EXPECT_EQ(LangBook::lookupString("shop", "new"), "y");
}

TEST(LangBook, IsEmptyForUnknownCategory) {
  readTexts("<shop> <lang name='buy' text='Buy'/> </shop>");

  EXPECT_EQ(LangBook::lookupString("missing", "buy"), "");
}

TEST(LangBook, ReportsLineOfSyntaxError) {
  EXPECT_THAT([] { LangBook::read("<data>\n<lang text='a 'quoted' word'/>\n</data>"); },
              testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("in line 2")));
}

TEST(Texts, ExistForAllLookupsInCode) {
  LangBook::init();
  int lookups = 0;
  // Finds only calls whose category and name are both written as literals. Lookups with computed
  // names aren't checked. The \s* also allows a line break between the arguments.
  searchSources(R"re(lookupString\(\s*"(\w+)",\s*"(\w+)")re",
                [&lookups](const std::smatch& call, const std::string& file) {
                  // A lookup that fails returns an empty string, so a text that exists but is
                  // empty is reported as well.
                  EXPECT_NE(LangBook::lookupString(call.str(1), call.str(2)), "")
                      << call.str(1) << " / " << call.str(2) << " of " << file;
                  ++lookups;
                });

  // Without this, the test would pass if the pattern no longer matched any call, for example after
  // a renaming.
  EXPECT_GT(lookups, 0);
}

// Callers pass the values in the order of the placeholders.
TEST(Texts, PlaceholdersAreNumberedInOrder) {
  // Parses the file directly, because the test needs the raw texts together with their
  // category-independent placeholders.
  const std::string file = Files::read(Files::resource("art/texts/lang.xml"));
  pugi::xml_document document;
  ASSERT_TRUE(document.load_string(file.c_str()));
  const pugi::xpath_node_set texts = document.select_nodes("//lang");
  ASSERT_FALSE(texts.empty());

  for (const pugi::xpath_node& node : texts) {
    const std::string text = node.node().attribute("text").value();
    int next = 0;
    // Every opening brace must start the next number: "{0} of {1}" passes, but "{1} of {0}" and
    // "{0} {0}" fail. Only three characters are compared, so a text can have at most ten
    // placeholders.
    for (std::size_t at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
      EXPECT_EQ(text.substr(at, 3), "{" + std::to_string(next) + "}") << text;
      ++next;
    }
  }
}

// Loads the real texts, but replaces variables and currencies by minimal XML, so that expected
// messages don't depend on the game's balancing. Each XML is added before init() of its book.
class ErrorMessages : public testing::Test {
 protected:
  ErrorMessages() {
    LangBook::init();
    XMLBook::addXML("VariableBook.xml", "<a><variables><teamsMax>5</teamsMax></variables></a>");
    VariableBook::init();
    XMLBook::addXML("CurrencyBook.xml",
                    "<a><currencies><currency id='1' name='Gold'/></currencies></a>");
    CurrencyBook::init();
  }
};

// All error codes of the game.
#define NUMBER(name, number) number,
// ERROR_CODES applies NUMBER to each pair of name and number. Only the number and a comma remain,
// so a new code is tested without a change here.
static constexpr int ALL_ERRORS[] = {ERROR_CODES(NUMBER)};
#undef NUMBER

TEST_F(ErrorMessages, ExistForAllErrorsThatPlayersSee) {
  // These codes must have no message. The comparison below works both ways, so it also fails if
  // one of them gets a message.
  const std::set<int> silent = {ErrorCode::NONE, ErrorCode::ERROR_CLAIMING_DAILY_REWARD,
                                ErrorCode::NO_CURRENT_BOSS_PVP_EVENT, ErrorCode::NO_GUILD_BOOST};
  for (const int code : ALL_ERRORS)
    EXPECT_EQ(ErrorCode::getErrorMessage(code).empty(), silent.contains(code)) << code;
}

// A value that is missing would leave a placeholder such as {0}, or two spaces in a row.
TEST_F(ErrorMessages, ContainAllTheirValues) {
  for (const int code : ALL_ERRORS) {
    const bool isCompletedByStore = code == ErrorCode::INSUFFICIENT_REFRESH_SHOP;
    if (isCompletedByStore) continue;

    // Silent codes give an empty message, which passes both checks.
    const std::string message = ErrorCode::getErrorMessage(code);
    EXPECT_EQ(message.find('{'), message.npos) << message;
    EXPECT_EQ(message.find("  "), message.npos) << message;
  }
}

TEST_F(ErrorMessages, AreEmptyForUnknownCodes) {
  // This number must not belong to any error code. Choose another one if it is ever assigned.
  constexpr int unused = 27;
  for (const int code : {-1, int(ErrorCode::NONE), unused})
    EXPECT_EQ(ErrorCode::getErrorMessage(code), "") << code;
}

// The fixture allows 5 teams.
TEST_F(ErrorMessages, ContainLimitsOfGame) {
  EXPECT_EQ(ErrorCode::getErrorMessage(ErrorCode::TEAMS_MAX), "You cannot have more than 5 teams.");
}

TEST_F(ErrorMessages, ContainNamesOfItemsAndCurrencies) {
  EXPECT_EQ(ErrorCode::getErrorMessage(ErrorCode::DOESNT_NEED_CONSUMABLE),
            "This Pet doesn't need this Consumable.");
  EXPECT_EQ(ErrorCode::getErrorMessage(ErrorCode::NOT_ENOUGH_TOKENS),
            "You don't have enough Honor. Buy more?");
}

// A chat line with a Hebrew message.
struct HebrewMessage : testing::Test {
  void showFrom(const std::string& sender) {
    field->setText(Util::isolateDirection(sender) + ": " + Util::isolateDirection("שלום!"));
  }
  // Returns the horizontal position of a letter, or of the first letter of a word.
  double positionOf(const std::string& word) const {
    // The word must occur in the text. Its byte offset is converted to a number of characters,
    // because a Hebrew letter takes two bytes in UTF-8.
    const std::string before = field->text().substr(0, field->text().find(word));
    return field->characterBounds(Util::countCharacters(before))->center().x;
  }
  const Ref<TextField> field = make<TextField>();
};

TEST_F(HebrewMessage, FollowsNameOfSender) {
  // The line as a whole runs from left to right even if the sender's name is Hebrew too: name,
  // colon, message.
  for (const std::string sender : {"Ann", "דנה"}) {
    showFrom(sender);

    EXPECT_LT(positionOf(sender), positionOf(":"));
    EXPECT_LT(positionOf(":"), positionOf("שלום"));
  }
}

// Hebrew is written from right to left, so the end of the message is on the left.
TEST_F(HebrewMessage, EndsWithPunctuationOnTheLeft) {
  const std::string firstLetter = "ש", lastLetter = "ם";

  showFrom("Ann");

  EXPECT_LT(positionOf("!"), positionOf(lastLetter));
  EXPECT_LT(positionOf(lastLetter), positionOf(firstLetter));
}
