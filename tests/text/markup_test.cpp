#include <glib.h>
#include <gtest/gtest.h>
#include <random>

#include "runtime/display/TextLayout.h"

namespace {

// Describes how a format differs from the usual one, such as "b#FF0000" for bold and red.
std::string describe(const TextFormat& format) {
  const TextFormat usual;
  std::string look;
  if (format.bold) look += "b";
  if (format.italic) look += "i";
  if (format.underline) look += "u";
  if (format.font != usual.font) look += " " + format.font;
  if (format.color != usual.color) {
    char color[32];
    std::snprintf(color, sizeof color, "#%06X", format.color);
    look += color;
  }
  if (format.size != usual.size) look += std::to_string(static_cast<int>(format.size));
  if (format.align != usual.align) look += "<|>="[static_cast<int>(format.align)];
  return look;
}

// Returns the text with its formatting in brackets, such as "[b:bold]". Links follow an @.
std::string describe(const StyledText& styled) {
  std::string all;
  int start = 0;
  for (const StyledText::Run& run : styled.runs) {
    const std::string part = styled.text.substr(start, run.end - start);
    std::string look = describe(run.format);
    if (!run.link.empty()) look += "@" + run.link;

    all += look.empty() ? part : "[" + look + ":" + part + "]";
    start = run.end;
  }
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
      {"a <b>b</b> <i>i</i><u>u</u>", "a [b:b] [i:i][u:u]"},
      {"<font color='#FF008C'>Ann</font>: hi", "[#FF008C:Ann]: hi"},
      {"<FONT COLOR=\"#ff008c\" size=20 face='Lilita One'>x</Font>", "[ Lilita One#FF008C20:x]"},
  });
}

TEST(Markup, OnlyEventsBecomeLinks) {
  expectParsed({
      {"<a href='event:charLink,5,Ann,7'><font color='#0077A3'>Ann</font></a>: <b>x",
       "[#0077A3@charLink,5,Ann,7:Ann]: [b:x]"},
      {"<a href=\"event:a&amp;b>c\">x</a>", "[@a&b>c:x]"},
      {"<a href='http://example.org'>x</a>", "x"},
  });
}

TEST(Markup, UnknownTagsAreLeftOut) {
  expectParsed({{"<img src='y.png'/><script>z</script>", "z"}});
}

TEST(Markup, BreaksAndParagraphsStartNewLines) {
  expectParsed({
      {"one<br>two<br/>three<BR />", "one\ntwo\nthree\n"},
      {"<p>a</p><p align='center'>b</p>c", "a\n[|:b]\nc"},
      {"a<p align=right>b<p>c", "a\n[>:b\nc]"},
      {"<p></p><p>a</p>", "\na"},
  });
}

TEST(Markup, EntitiesBecomeCharacters) {
  expectParsed({
      {"&lt;b&gt; &amp;amp; &quot;&apos;&#8217;&#x41;&nbsp;", "<b> &amp; \"'’A\u00A0"},
      {"&unknown; &; &#; &#xyz; & &#0;&#xD800;&#9999999;",
       "&unknown; &; &#; &#xyz; & \uFFFD\uFFFD\uFFFD"},
  });
}

TEST(Markup, EndTagClosesNearestStartTagOfItsKind) {
  expectParsed({
      {"<b>1<i>2</b>3</i>4</u>5", "[b:1][bi:2][i:3]45"},
      {"<font color='#0000FF'>1<font size='20'>2</font>3", "[#0000FF:1][#0000FF20:2][#0000FF:3]"},
  });
}

TEST(Markup, InvalidColorsAndSizesAreIgnoredAndHugeSizesLimited) {
  expectParsed({
      {"<font color='red' size='huge' =x color>1</font><font size='-5'>2</font>", "12"},
      {"<font size='99999'>1</font>", "[200:1]"},
  });
}

TEST(Markup, TextThatOnlyLooksLikeTagIsKept) {
  expectParsed({{"i <3 you, 1 < 2 > 0, <b", "i <3 you, 1 < 2 > 0, <b"}});
}

TEST(Markup, MissingQuoteEndsWithTag) {
  expectParsed({{"<font color='#FF0000>x</font> it's", "[#FF0000:x] it's"}});
}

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

TEST(Markup, RandomTextsAreParsedAndLaidOut) {
  std::mt19937 random(11);
  for (int round = 0; round < 1500; ++round) {
    const std::string markup = randomMarkup(random);
    SCOPED_TRACE(markup);

    const StyledText styled = parseMarkup(markup, {});
    ASSERT_TRUE(g_utf8_validate(styled.text.data(), styled.text.size(), nullptr));
    const int formatted = styled.runs.empty() ? 0 : styled.runs.back().end;
    ASSERT_EQ(formatted, static_cast<int>(styled.text.size()));

    std::optional<double> wrapWidth;
    if (random() % 2) wrapWidth = random() % 100;
    expectConsistentLines(TextLayout(styled, {}, wrapWidth), random);
    if (HasFatalFailure()) return;
  }
}

TEST(Markup, LongTextsAreFast) {
  for (const char* piece : {"<b>", "<", "<a '", "&", "x", "<b>x</b>", "x<br>", "word "}) {
    std::string markup;
    while (markup.size() < 1000000) markup += piece;
    const StyledText styled = parseMarkup(markup, {});
    EXPECT_LE(styled.text.size(), 100000u);
    const TextLayout layout(styled, {}, 200);
    EXPECT_GE(layout.height(), 16);
  }
}

}  // namespace
