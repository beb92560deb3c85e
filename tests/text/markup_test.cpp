#include <glib.h>
#include <gtest/gtest.h>
#include <random>

#include "runtime/display/TextLayout.h"

namespace {

// Returns the text with its formatting in brackets, such as "[b:bold]".
std::string describe(const StyledText& styled) {
  const TextFormat usual;
  std::string all;
  int at = 0;
  for (const StyledText::Run& run : styled.runs) {
    const TextFormat& format = run.format;
    std::string look;
    char number[32];
    if (format.bold) look += "b";
    if (format.italic) look += "i";
    if (format.underline) look += "u";
    if (format.font != usual.font) look += " " + format.font;
    if (format.color != usual.color) {
      std::snprintf(number, sizeof number, "#%06X", format.color);
      look += number;
    }
    if (format.size != usual.size) look += std::to_string(static_cast<int>(format.size));
    if (format.align != usual.align) look += "<|>="[static_cast<int>(format.align)];
    if (!run.link.empty()) look += "@" + run.link;
    const std::string part = styled.text.substr(at, run.end - at);
    all += look.empty() ? part : "[" + look + ":" + part + "]";
    at = run.end;
  }
  EXPECT_EQ(at, static_cast<int>(styled.text.size()));
  return all;
}

TEST(Markup, BecomesFormattedText) {
  const std::pair<const char*, const char*> cases[] = {
      {"plain", "plain"},
      {"", ""},
      {"a <b>b</b> <i>i</i><u>u</u>", "a [b:b] [i:i][u:u]"},
      {"<font color='#FF008C'>Ann</font>: hi", "[#FF008C:Ann]: hi"},
      {"<FONT COLOR=\"#ff008c\" size=20 face='Lilita One'>x</Font>", "[ Lilita One#FF008C20:x]"},
      {"<a href='event:charLink,5,Ann,7'><font color='#0077A3'>Ann</font></a>: <b>x",
       "[#0077A3@charLink,5,Ann,7:Ann]: [b:x]"},
      {"<a href=\"event:a&amp;b>c\">x</a>", "[@a&b>c:x]"},
      {"<a href='http://example.org'>x</a><img src='y.png'/><script>z</script>", "xz"},
      {"one<br>two<br/>three<BR />", "one\ntwo\nthree\n"},
      {"<p>a</p><p align='center'>b</p>c", "a\n[|:b]\nc"},
      {"a<p align=right>b<p>c", "a\n[>:b\nc]"},
      {"<p></p><p>a</p>", "\na"},
      {"&lt;b&gt; &amp;amp; &quot;&apos;&#8217;&#x41;&nbsp;", "<b> &amp; \"'’A\u00A0"},
      {"&unknown; &; &#; &#xyz; & &#0;&#xD800;&#9999999;",
       "&unknown; &; &#; &#xyz; & \uFFFD\uFFFD\uFFFD"},
      // With wrong nesting, each end tag closes the nearest start tag of its kind.
      {"<b>1<i>2</b>3</i>4</u>5", "[b:1][bi:2][i:3]45"},
      {"<font color='#0000FF'>1<font size='20'>2</font>3", "[#0000FF:1][#0000FF20:2][#0000FF:3]"},
      {"<font color='red' size='huge' =x color>1</font><font size='-5'>2</font>", "12"},
      {"<font size='99999'>1</font>", "[200:1]"},
      // These only look like tags.
      {"i <3 you, 1 < 2 > 0, <b", "i <3 you, 1 < 2 > 0, <b"},
      {"<font color='#FF0000>x</font> it's", "[#FF0000:x] it's"},
      {"a\r\nb\rc\x01\x7F\xC2\x85 \xFF\xE2\x82", "a\nb\nc \uFFFD\uFFFD\uFFFD"},
  };
  for (const auto& [markup, expected] : cases)
    EXPECT_EQ(describe(parseMarkup(markup, {})), expected) << markup;
}

TEST(Markup, RandomTextsAreParsedAndLaidOut) {
  const char* const pieces[] = {"<b>",       "</b>",     "<font color='#",
                                "'>",        "</font>",  "<a href='event:",
                                "<p align=", "</p>",     "<br>",
                                "<",         ">",        "&",
                                ";",         "'",        "\"",
                                "\xFF",      "\xE2\x82", "word",
                                " ",         "\n",       "日本",
                                "שלום",      "e\u0301",  "\u202E",
                                "\u2029",    "<i>",      "</i>",
                                "<u>",       "size=",    "9",
                                "\t"};
  std::mt19937 random(11);
  for (int round = 0; round < 1500; ++round) {
    std::string markup;
    for (int i = random() % 40; i > 0; --i) markup += pieces[random() % std::size(pieces)];
    const StyledText styled = parseMarkup(markup, {});
    ASSERT_TRUE(g_utf8_validate(styled.text.data(), styled.text.size(), nullptr)) << markup;
    ASSERT_EQ(styled.runs.empty() ? 0 : styled.runs.back().end, int(styled.text.size())) << markup;
    const TextLayout layout(styled, {},
                            random() % 2 ? std::optional(random() % 100) : std::nullopt);
    for (int line = 0; line < static_cast<int>(layout.lines().size()); ++line) {
      const auto& [start, end, y, height, pitch, baseline, width, align] = layout.lines()[line];
      ASSERT_LE(start, end) << markup;
      const int place = layout.placeAt(line, random() % 200);
      ASSERT_TRUE(place >= start && place <= end) << markup;
      layout.position(line, place);
      ASSERT_EQ(layout.lineAt(start), line) << markup;
    }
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
