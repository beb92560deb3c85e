/*
 * Compares what parseMarkup makes of short pieces of markup with a readable description, and
 * checks layouts of random and very long texts. The table tests go through expectParsed, which
 * turns the parsed text back into a string with the overloads of describe. The random test draws
 * markup, parses it, checks the result and lays it out with and without a width limit, with one
 * generator for all draws.
 */
#include <glib.h>
#include <gtest/gtest.h>
#include <random>

#include "runtime/display/TextLayout.h"

namespace {

std::string describe(TextAlign align) {
  switch (align) {
    case TextAlign::left:
      return "left";
    case TextAlign::center:
      return "centred";
    case TextAlign::right:
      return "right";
    case TextAlign::justify:
      return "justified";
  }
  return "";
}

// Describes how a piece of text differs from the usual one, such as "bold, #FF0000".
std::string describe(const StyledText::Run& run) {
  // A default TextFormat is also what expectParsed passes to the parser, so only what the markup
  // changed is described.
  const TextFormat usual, &format = run.format;
  std::string look;
  const auto add = [&look](const std::string& property) {
    if (!look.empty()) look += ", ";
    look += property;
  };

  // The expected strings depend on the order of these checks: font, colour and size appear in this
  // order, whatever their order in the tag.
  if (format.bold) add("bold");
  if (format.italic) add("italic");
  if (format.underline) add("underlined");
  if (format.font != usual.font) add(format.font);
  if (format.color != usual.color) {
    char color[32];
    std::snprintf(color, sizeof color, "#%06X", format.color);
    add(color);
  }
  if (format.size != usual.size) add("size " + std::to_string(static_cast<int>(format.size)));
  if (format.align != usual.align) add(describe(format.align));
  if (!run.link.empty()) add("link " + run.link);
  return look;
}

// Returns the text with its formatting in brackets, such as "[bold: word]".
std::string describe(const StyledText& styled) {
  std::string all;
  int start = 0;
  for (const StyledText::Run& run : styled.runs) {
    const std::string part = styled.text.substr(start, run.end - start);
    const std::string look = describe(run);
    // A run begins where the one before it ended. Bold text split into two equal runs would show
    // up as "[bold: b][bold: c]", while split plain text leaves no trace.
    all += look.empty() ? part : "[" + look + ": " + part + "]";
    start = run.end;
  }
  // Text behind the last run would be missing from the result, so the runs have to reach the end.
  EXPECT_EQ(start, static_cast<int>(styled.text.size()));
  return all;
}

struct MarkupCase {
  const char *markup, *expected;
};

void expectParsed(std::initializer_list<MarkupCase> cases) {
  for (const auto& [markup, expected] : cases)
    EXPECT_EQ(describe(parseMarkup(markup, {})), expected) << markup;
}

TEST(Markup, TagsFormatText) {
  expectParsed({
      {"plain", "plain"},
      {"", ""},
      {"a <b>b</b> <i>i</i><u>u</u>", "a [bold: b] [italic: i][underlined: u]"},
      {"<font color='#FF008C'>Ann</font>: hi", "[#FF008C: Ann]: hi"},
      {"<FONT COLOR=\"#ff008c\" size=20 face='Lilita One'>x</Font>",
       "[Lilita One, #FF008C, size 20: x]"},
  });
}

TEST(Markup, OnlyEventsBecomeLinks) {
  expectParsed({
      {"<a href='event:charLink,5,Ann,7'><font color='#0077A3'>Ann</font></a>: <b>x",
       "[#0077A3, link charLink,5,Ann,7: Ann]: [bold: x]"},
      {"<a href=\"event:a&amp;b>c\">x</a>", "[link a&b>c: x]"},
      {"<a href='http://example.org'>x</a>", "x"},
  });
}

TEST(Markup, UnknownTagsAreLeftOut) {
  expectParsed({{"<img src='y.png'/><script>z</script>", "z"}});
}

// The end of a paragraph adds a line break only when something follows, so none is left at the end
// of the text. In the third case, the inner paragraph inherits the alignment of the unclosed one
// around it.
TEST(Markup, BreaksAndParagraphsStartNewLines) {
  expectParsed({
      {"one<br>two<br/>three<BR />", "one\ntwo\nthree\n"},
      {"<p>a</p><p align='center'>b</p>c", "a\n[centred: b]\nc"},
      {"a<p align=right>b<p>c", "a\n[right: b\nc]"},
      {"<p></p><p>a</p>", "\na"},
  });
}

// Entities are decoded once, so "&amp;amp;" becomes "&amp;". Unknown ones stay as they are, but
// numbers that are no valid character (0, a surrogate, or above 0x10FFFF) become U+FFFD.
TEST(Markup, EntitiesBecomeCharacters) {
  expectParsed({
      {"&lt;b&gt; &amp;amp; &quot;&apos;&#8217;&#x41;&nbsp;", "<b> &amp; \"'’A\u00A0"},
      {"&unknown; &; &#; &#xyz; & &#0;&#xD800;&#9999999;",
       "&unknown; &; &#; &#xyz; & \uFFFD\uFFFD\uFFFD"},
  });
}

TEST(Markup, EndTagClosesNearestStartTagOfItsKind) {
  expectParsed({
      {"<b>1<i>2</b>3</i>4</u>5", "[bold: 1][bold, italic: 2][italic: 3]45"},
      {"<font color='#0000FF'>1<font size='20'>2</font>3",
       "[#0000FF: 1][#0000FF, size 20: 2][#0000FF: 3]"},
  });
}

TEST(Markup, InvalidColorsAndSizesAreIgnoredAndHugeSizesLimited) {
  expectParsed({
      {"<font color='red' size='huge' =x color>1</font><font size='-5'>2</font>", "12"},
      {"<font size='99999'>1</font>", "[size 200: 1]"},
  });
}

TEST(Markup, TextThatOnlyLooksLikeTagIsKept) {
  expectParsed({{"i <3 you, 1 < 2 > 0, <b", "i <3 you, 1 < 2 > 0, <b"}});
}

// The apostrophe in "it's" must not count as the closing quote, or the value would swallow the x
// and the end tag.
TEST(Markup, MissingQuoteEndsWithTag) {
  expectParsed({{"<font color='#FF0000>x</font> it's", "[#FF0000: x] it's"}});
}

// The pair \r\n makes one line break, control characters vanish, and each of the three invalid
// bytes becomes a U+FFFD of its own.
TEST(Markup, LineBreaksAndInvalidCharactersAreCleaned) {
  expectParsed({{"a\r\nb\rc\x01\x7F\xC2\x85 \xFF\xE2\x82", "a\nb\nc \uFFFD\uFFFD\uFFFD"}});
}

// Returns up to 39 pieces of markup and text in random order.
std::string randomMarkup(std::mt19937& random) {
  const char* const pieces[] = {
      "<b>",       "</b>",
      "<i>",       "</i>",
      "<u>",       "<font color='#",
      "</font>",   "<a href='event:",
      "<p align=", "</p>",
      "<br>",      "size=",
      "9",         "'>",
      "<",         ">",
      "&",         ";",
      "'",         "\"",
      "word",      " ",
      "\n",        "\t",
      "日本",      "שלום",
      "e\u0301",   "\u202E",
      "\u2029",    "\xFF",
      "\xE2\x82",  // invalid UTF-8
  };
  std::string markup;
  // Draws 0 to 39 pieces, so the markup can be empty. Remainders of the engine's output are the
  // same with every standard library, which the distributions of <random> don't promise.
  for (int count = random() % 40; count > 0; --count)
    markup += pieces[random() % std::size(pieces)];
  return markup;
}

// Checks that positions in the text and on the screen belong to the same lines.
void expectConsistentLines(const TextLayout& layout, std::mt19937& random) {
  for (int number = 0; number < static_cast<int>(layout.lines().size()); ++number) {
    const TextLayout::Line& line = layout.lines()[number];
    ASSERT_LE(line.start, line.end);
    ASSERT_EQ(layout.lineAt(line.start), number);

    const int place = layout.byteNear(number, random() % 200);
    ASSERT_GE(place, line.start);
    ASSERT_LE(place, line.end);
    layout.position(number, place);  // must not crash
  }
}

// The text must be valid UTF-8, and all of it must have a format.
void expectValidText(const StyledText& styled) {
  ASSERT_TRUE(g_utf8_validate(styled.text.data(), styled.text.size(), nullptr));
  // Calling back() on an empty vector is undefined, so a text without runs counts as 0 formatted
  // bytes and passes only if it is empty.
  const int formatted = styled.runs.empty() ? 0 : styled.runs.back().end;
  ASSERT_EQ(formatted, static_cast<int>(styled.text.size()));
}

// The texts are the same in each run.
TEST(Markup, RandomTextsAreParsedAndLaidOut) {
  const TextFormat plain;
  constexpr std::nullopt_t unlimited = std::nullopt;
  std::mt19937 random(11);
  for (int round = 0; round < 1000; ++round) {
    const std::string markup = randomMarkup(random);
    SCOPED_TRACE(markup);

    const StyledText styled = parseMarkup(markup, plain);
    expectValidText(styled);

    const double width = random() % 100;
    expectConsistentLines(TextLayout(styled, plain, width), random);
    expectConsistentLines(TextLayout(styled, plain, unlimited), random);
    // A failed ASSERT only leaves the helper function it is in, so the loop has to be ended here.
    if (HasFatalFailure()) return;
  }
}

// Without a limit, somebody could make the game stand still by sending a very long text.
TEST(Markup, IsCutAfterHundredThousandBytes) {
  constexpr std::size_t limit = 100'000;
  for (const std::string piece : {"<b>", "<", "<a '", "&", "x", "<b>x</b>", "x<br>", "word "}) {
    std::string markup;
    while (markup.size() < 10 * limit) markup += piece;

    EXPECT_LE(parseMarkup(markup, {}).text.size(), limit) << piece;
  }
}

// Pango would need minutes to break a word of 100,000 letters. So the layout divides long words
// itself, even if there is no line width.
TEST(LongWord, IsDividedIntoSeveralLines) {
  const StyledText word = parseMarkup(std::string(10'000, 'x'), {});

  // Without a width, more than one line can only come from the division of the word. Ten lines
  // mean at most 1,000 letters per line on average.
  const TextLayout layout(word, {}, std::nullopt);

  EXPECT_GE(layout.lines().size(), 10u);
}

}  // namespace
