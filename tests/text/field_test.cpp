#include <algorithm>
#include <gtest/gtest.h>

#include "runtime/core/Loop.h"
#include "runtime/display/Clipboard.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "runtime/display/TextPicture.h"
#include "runtime/storage/Files.h"

namespace {

enum {
  backspace = 8,
  tab = 9,
  enter = 13,
  end = 35,
  home = 36,
  left = 37,
  up = 38,
  right = 39,
  down = 40,
  del = 46
};

TEST(Fonts, AreFoundAndUsed) {
  EXPECT_TRUE(std::filesystem::exists(Files::resource("art/fonts/LilitaOne-Regular.ttf")));
  EXPECT_THROW(Files::resource("art/fonts/Missing.ttf"), std::runtime_error);
  const auto width = [](TextFormat format, const char* text = "HH") {
    const auto field = make<TextField>();
    format.size = 100;
    field->setFormat(format);
    field->setText(text);
    return field->textWidth();
  };
  // These are twice the width of an H in the font files.
  EXPECT_NEAR(width({.font = "Lilita One"}), 128.8, 0.5);
  EXPECT_NEAR(width({}), 153.4, 0.5);
  EXPECT_NEAR(width({.bold = true}), 156, 0.5);
  EXPECT_EQ(width({.font = "Arial"}), width({}));
  // These letters must have the same width on every machine, so they can't come from system fonts.
  EXPECT_NEAR(width({}, "ąěőğượЖ"), 435.6, 0.5);
  EXPECT_NEAR(width({.bold = true}, "ąěőğượЖ"), 453, 0.5);
  EXPECT_EQ(width({.font = "Lilita One"}, "ąěőğượЖ"), width({.bold = true}, "ąěőğượЖ"));
}

struct Fields : testing::Test {
  Ref<Stage> stage = make<Stage>(400, 300);
  TextField& field = stage->add(make<TextField>(200, 60));
  std::string clipboard;

  Fields() {
    Clipboard::read = [this] { return clipboard; };
    Clipboard::write = [this](const std::string& text) { clipboard = text; };
  }
  Rect box(int character) { return field.characterBounds(character).value(); }
  void click(Point at) {
    stage->movePointer(at);
    stage->pressPointer();
    stage->releasePointer();
  }
};

TEST_F(Fields, TextSizeDependsOnFontNotOnBox) {
  EXPECT_EQ(field.textWidth(), 0);
  EXPECT_EQ(field.lineCount(), 1);
  EXPECT_EQ(field.bounds(), (Rect{0, 0, 200, 60}));  // an empty field is as large as its box
  field.setText("WILD PETS");
  const double width = field.textWidth();
  EXPECT_EQ(field.textHeight(), 16);
  field.setTextSize(30);
  EXPECT_NEAR(field.textWidth(), 2 * width, 0.1);
  EXPECT_EQ(field.textHeight(), 31);
  field.setWidth(20);
  EXPECT_NEAR(field.textWidth(), 2 * width, 0.1);
  double sum = 0;
  for (int i = 0; i < field.length(); ++i) sum += box(i).width;
  EXPECT_NEAR(sum, field.textWidth(), 0.1);
  EXPECT_FALSE(field.characterBounds(-1));
  EXPECT_FALSE(field.characterBounds(field.length()));
}

TEST_F(Fields, TextNeverWrapsAtItsOwnWidth) {
  field.setText("one two three four five six seven eight");
  EXPECT_EQ(field.lineCount(), 1);
  field.setWordWrap(true);
  EXPECT_EQ(field.lineCount(), 2);
  EXPECT_EQ(box(0).y, 0);
  EXPECT_EQ(box(field.length() - 1).y, 18);  // a line height of 16 plus a gap of 2
  for (double size = 10; size < 30; size += 0.7) {
    field.setTextSize(size);
    field.setWordWrap(false);
    field.setWidth(field.textWidth());
    field.setWordWrap(true);
    EXPECT_EQ(field.lineCount(), 1) << size;
  }
}

std::string times(int count, std::string_view piece) {
  std::string all;
  while (count--) all += piece;
  return all;
}

TEST_F(Fields, LongTextsWithoutSpacesFillTheirLines) {
  for (const char* text : {"長い文章は、行の終わりまで続きます。", "ข้อความยาวไม่มีช่องว่างระหว่างคำ"}) {
    const std::string all = times(50, text);
    const TextLayout layout(parseMarkup(all, {}), {}, 300);
    for (const TextLayout::Line& line :
         std::span(layout.lines()).first(layout.lines().size() - 1)) {
      EXPECT_GT(line.width, 240) << line.start;
      EXPECT_FALSE(all.substr(line.start).starts_with("、") ||
                   all.substr(line.start).starts_with("。"));
    }
  }
}

TEST_F(Fields, UnbreakableTextStaysNearItsField) {
  const std::string tones =
      "🏻" + times(40, "🏻\u200D") + "🏻🏻\u200Da";  // this text used to crash the game
  for (const std::string& text :
       {tones, "he" + times(120, "\u200C\u0301"), "\u1784" + times(120, "\u17D2\u178E")}) {
    const TextLayout layout(parseMarkup(text, {}), {}, 200);
    EXPECT_LE(layout.width(), 200);
    for (int i = 0; i < static_cast<int>(layout.lines().size()); ++i) {
      const Rect ink = layout.ink(i);
      EXPECT_EQ(ink.intersection({-16, -16, 232, 48}), ink);
    }
  }
}

TEST_F(Fields, ParagraphsFollowTheirAlignment) {
  field.setHtmlText("<p>a</p><p align='center'>b</p><p align='right'>c</p>");
  EXPECT_EQ(field.lineCount(), 3);
  EXPECT_EQ(box(0).x, 0);
  EXPECT_NEAR(box(2).center().x, 100, 0.1);
  EXPECT_NEAR(box(4).right(), 200, 0.1);
}

TEST_F(Fields, AutoSizeKeepsAlignedEdge) {
  using enum TextField::AutoSize;
  const std::pair<TextField::AutoSize, double> cases[] = {{left, 0}, {center, 0.5}, {right, 1}};
  for (const auto& [mode, part] : cases) {
    field.setAutoSize(none);
    field.setText("");
    field.setSize(200, 60);
    field.setPosition(50, 10);
    field.setAutoSize(mode);
    for (const char* text : {"SOME CAPTION", "X", "", "a longer caption in\ntwo lines"}) {
      field.setText(text);
      EXPECT_NEAR(field.x() + part * field.width(), 50 + part * 200, 1e-6) << text;
      EXPECT_EQ(field.width(), field.textWidth());
      EXPECT_EQ(field.height(), field.textHeight());
      EXPECT_EQ(field.y(), 10);
    }
  }
  field.setAutoSize(none);
  field.setWidth(80);
  field.setWordWrap(true);
  field.setAutoSize(center);
  field.setText("breaks its lines and keeps its width");
  EXPECT_EQ(field.width(), 80);
  EXPECT_EQ(field.height(), field.lineCount() * 18 - 2);
}

TEST_F(Fields, NewFormatKeepsMarkup) {
  field.setHtmlText("a<font color='#FF0000'>b</font>");
  const double width = field.textWidth();
  TextFormat format = field.format();
  format.bold = true;
  field.setFormat(format);
  EXPECT_GT(field.textWidth(), width);
  field.appendHtmlText("<br>c");
  EXPECT_EQ(field.text(), "ab\nc");
  EXPECT_EQ(field.lineCount(), 2);
}

TEST_F(Fields, ScrollsByWholeLines) {
  std::string text;
  for (int i = 0; i < 10; ++i) text += "line\n";
  field.setText(text);
  EXPECT_EQ(field.lineCount(), 11);
  // The field shows three lines, because 60 / 18 is 3.3.
  EXPECT_EQ(field.maxScrollLine(), 9);
  field.setScrollLine(100);
  EXPECT_EQ(field.scrollLine(), 9);
  EXPECT_EQ(box(5 * 8).y, 0);
  stage->movePointer({10, 10});
  stage->turnWheel(3);
  EXPECT_EQ(field.scrollLine(), 6);
  field.wheelScrolls = false;
  stage->turnWheel(3);
  EXPECT_EQ(field.scrollLine(), 6);
  field.setText("short");
  EXPECT_EQ(field.scrollLine(), 1);
}

TEST_F(Fields, ClickOnLinkReportsItsTarget) {
  std::string heard;
  stage->on(event::link, stage.get(), [&](LinkEvent& event) { heard += event.address + ";"; });
  field.setHtmlText("12:00 <a href='event:charLink,5,Ann,7'>Ann</a>: hi");
  click(box(0).center());
  click(box(7).center());
  click({190, 8});
  click({box(7).center().x, 40});
  EXPECT_EQ(heard, "charLink,5,Ann,7;");
  click({box(6).x - 6, 8});
  click({box(6).x - 12, 8});
  EXPECT_EQ(heard, "charLink,5,Ann,7;charLink,5,Ann,7;")
      << "a click slightly beside the link must count";
}

struct Typing : Fields {
  int changes = 0;
  Typing() {
    field.setEditable(true);
    stage->setFocus(&field);
    field.on(event::change, &field, [this] { ++changes; });
  }
  void keys(std::initializer_list<int> codes, bool ctrl = false, bool shift = false) {
    for (int code : codes) stage->pressKey(code, ctrl, shift);
  }
};

TEST_F(Typing, EditsTextAndReportsChanges) {
  field.setText("Füße");
  EXPECT_EQ(changes, 0);
  stage->typeText("!");
  keys({left, left, backspace});
  EXPECT_EQ(field.text(), "Füe!");
  keys({home, del});
  stage->typeText("sü");
  EXPECT_EQ(field.text(), "süüe!");
  EXPECT_EQ(changes, 4);
  keys({home, backspace, end, del, enter});  // nothing to delete, and no second line
  EXPECT_EQ(changes, 4);
  EXPECT_EQ(field.text(), "süüe!");
}

TEST_F(Typing, SelectsAndUsesClipboard) {
  field.setText("wild pets");
  keys({left, left}, false, true);
  keys({'C'}, true);
  EXPECT_EQ(clipboard, "ts");
  stage->typeText("a");
  EXPECT_EQ(field.text(), "wild pea");
  keys({'A', 'X'}, true);
  EXPECT_EQ(clipboard, "wild pea");
  EXPECT_EQ(field.text(), "");
  clipboard = "two\r\nlines\x01";
  keys({'V'}, true);
  EXPECT_EQ(field.text(), "two lines");
  // Drag the pointer from the gap after "two" to beyond the end.
  field.setSelectable(true);
  stage->movePointer({box(3).x + 1, 8});
  stage->pressPointer();
  stage->movePointer({390, 290});
  stage->releasePointer();
  stage->movePointer({0, 0});
  keys({'C'}, true);
  EXPECT_EQ(clipboard, " lines");
  EXPECT_EQ(changes, 3);
}

TEST_F(Typing, RepeatedClicksSelectWordOrAll) {
  field.setSelectable(true);
  field.setMultiline(true);
  const std::string text = "  brave new  world!\n\nend";
  constexpr double letter = 8;
  const struct {
    int character, presses;
    double trembles;
    const char* left;
  } cases[] = {
      {4, 1, 0, "  brxave new  world!\n\nend"},  {4, 2, 0, "  x new  world!\n\nend"},
      {4, 2, letter, "  x new  world!\n\nend"},  {4, 3, 0, "x"},
      {12, 2, 0, "  brave x  world!\n\nend"},    {19, 2, 0, "  brave new  x!\n\nend"},
      {20, 2, 0, "  brave new  world!\nx\nend"},
  };
  for (const auto& [character, presses, trembles, left] : cases) {
    field.setText(text);
    const Rect at = character == 20 ? Rect{0, box(21).y - 10, 2, 2} : box(character);
    Loop::step(1000);
    for (int i = 0; i < presses; ++i) {
      stage->movePointer({at.x + 1 + i * trembles, at.center().y});
      stage->pressPointer();
      stage->movePointer({at.x + 3 + i * trembles, at.center().y});
      stage->releasePointer();
    }
    stage->typeText("x");
    EXPECT_EQ(field.text(), left) << character << ", " << presses;
  }
  for (const char* whole : {"Rowan_Oak", "don't", "(hello)", "_Odo_"}) {
    field.setText(std::string(whole) + " and");
    Loop::step(1000);
    click(box(0).center());
    click(box(0).center());
    stage->typeText("x");
    EXPECT_EQ(field.text(), whole[0] == '(' ? "(x) and" : "x and");
  }
  // A double click in a read-only log selects nothing, because a selection holds back new lines.
  field.setEditable(false);
  click({20, 8});
  click({20, 8});
  EXPECT_FALSE(field.marked());
}

TEST_F(Typing, CtrlMovesByWholeWords) {
  const struct {
    int from, key;
    const char* left;
  } cases[] = {
      {10, left, "one two |three"}, {9, left, "one two |three"},      {4, right, "one two| three"},
      {9, home, "|one two three"},  {4, end, "one two three|"},       {7, backspace, "one | three"},
      {3, del, "one| three"},       {0, backspace, "|one two three"},
  };
  for (const auto& [from, key, left] : cases) {
    field.setText("one two three");
    field.select(from, from);
    keys({key}, true);
    stage->typeText("|");
    EXPECT_EQ(field.text(), left) << from << ", " << key;
  }
}

TEST_F(Typing, CombinedCharactersCountAsOne) {
  const std::string family = "👨‍👩‍👧", marked = "ก\u0E49";
  const struct {
    std::string text;
    int key;
    std::string left;
  } cases[] = {
      {"a" + family, left, "a|" + family},
      {"a" + family, backspace, "a|"},
      {"a" + marked, left, "a|" + marked},
      {"a" + marked, backspace, "aก|"},  // deletes only the tone mark
  };
  for (const auto& [text, key, left] : cases) {
    field.setText(text);
    keys({end, key});
    stage->typeText("|");
    EXPECT_EQ(field.text(), left);
  }
  field.setText(family + "b");
  keys({home, del});
  EXPECT_EQ(field.text(), "b");
}

TEST_F(Typing, AcceptsOnlyAllowedCharacters) {
  struct {
    const char* allowed;
    const char* typed;
    const char* taken;
  } const cases[] = {
      {"a-zA-Z0-9\\-_", "Ab 9-_.é^\\", "Ab9-_"},
      {"0-9", "1a2b", "12"},
      {"^\\\\a-", "^\\a-b]", "^\\a-"},
      {"", "abc", ""},
  };
  for (const auto& [allowed, typed, taken] : cases) {
    field.setText("");
    field.setAllowed(allowed);
    stage->typeText(typed);
    EXPECT_EQ(field.text(), taken) << allowed;
  }
  field.setAllowed({});
  field.setMaxLength(4);
  field.setText("äö");
  stage->typeText("üß!");
  EXPECT_EQ(field.text(), "äöüß");
  keys({left}, false, true);
  stage->typeText("xyz");  // only one of these letters fits
  EXPECT_EQ(field.text(), "äöüx");
  field.setMaxLength(0);
  field.setText("");
  stage->typeText("pets\r\n");  // as copied from a list
  EXPECT_EQ(field.text(), "pets");
}

TEST_F(Typing, TabSelectsOnlySingleLineText) {
  const auto other = make<TextField>(80, 60);
  other->setEditable(true);
  other->setMultiline(true);
  stage->add(other);
  for (TextField* each : {&field, other.get()}) each->setText("written");
  for (TextField* each : {other.get(), &field}) {
    keys({tab});
    EXPECT_EQ(stage->focus(), each);
    stage->typeText("x");
  }
  EXPECT_EQ(other->text(), "writtenx");
  EXPECT_EQ(field.text(), "x");
}

TEST_F(Typing, MovesBetweenLines) {
  field.setMultiline(true);
  stage->typeText("first");
  keys({enter});
  stage->typeText("2");
  keys({enter});
  stage->typeText("third");
  EXPECT_EQ(field.text(), "first\n2\nthird");
  keys({up});
  stage->typeText("b");
  keys({up, up});
  stage->typeText("a");
  keys({down, down, down, down});
  stage->typeText("c");
  EXPECT_EQ(field.text(), "afirst\n2b\nthirdc");
  field.setWordWrap(true);
  field.setWidth(60);
  field.setText("several words here");
  ASSERT_EQ(field.lineCount(), 3);
  field.select(0, 0);
  keys({end});
  stage->typeText(",");
  keys({down, home});
  stage->typeText("-");
  EXPECT_EQ(field.text(), "several, -words here");
}

TEST_F(Typing, KeepsCaretInView) {
  for (int i = 0; i < 100; ++i) stage->typeText("x");
  EXPECT_LE(box(99).right(), 200);
  EXPECT_GT(box(99).x, 150);
  keys({home});
  EXPECT_EQ(box(0).x, 0);
  field.setMultiline(true);
  for (int i = 0; i < 10; ++i) keys({enter});
  EXPECT_EQ(field.scrollLine(), field.maxScrollLine());
}

TEST_F(Typing, CaretFollowsLastLetterWithItsMarks) {
  for (const char* word : {"हिन्दी", "বাংলা", "தமிழ்", "తెలుగు", "မြန်မာ", "Füße"}) {
    field.setText(word);
    keys({end});
    EXPECT_NEAR(field.caret().x, field.textWidth(), 0.5) << word;
  }
}

TEST_F(Typing, CaretFollowsTextDirection) {
  const auto caretAt = [&](double x) {
    const auto picture = field.snapshot();
    return (picture->at(static_cast<int>(x), 0) >> 24) == 255;
  };
  stage->typeText("שלום");
  EXPECT_GT(box(0).x, box(3).x);
  EXPECT_TRUE(caretAt(0));
  EXPECT_FALSE(caretAt(field.textWidth()));
  keys({right, right});  // moves towards the first letter
  stage->typeText("א");
  EXPECT_EQ(field.text(), "שלאום");
  keys({left, left, left});
  stage->typeText("!");
  EXPECT_EQ(field.text(), "שלאום!");
  EXPECT_NEAR(box(5).x, 0, 0.5);
  EXPECT_TRUE(caretAt(0));

  // The arrow keys also cross words that run in the other direction.
  field.setText("שלום Ann 25 שלום");
  keys({home});
  for (int i = 0; i < field.length(); ++i) keys({left});
  stage->typeText("!");
  EXPECT_TRUE(field.text().ends_with("!"));
}

TEST_F(Typing, ShowsCompositionAndKeepsOnlyEnteredText) {
  stage->typeText("to ");
  const double before = field.textWidth();
  stage->composeText("にほ", 2);
  EXPECT_GT(field.textWidth(), before + 10);
  EXPECT_EQ(field.text(), "to ");
  keys({backspace, left});  // the input method handles these keys
  stage->composeText("日本", 2);
  const double composed = field.textWidth();
  stage->composeText("", 0);
  EXPECT_EQ(field.textWidth(), before);
  stage->typeText("日本");
  EXPECT_EQ(field.text(), "to 日本");
  EXPECT_NEAR(field.textWidth(), composed, 0.5);

  keys({'A'}, true);
  stage->composeText("か", 1);
  EXPECT_EQ(field.text(), "");  // the composed text replaces the selection
  stage->composeText("", 0);
  EXPECT_EQ(field.textWidth(), 0);

  int changes = 0;
  field.on(event::change, &field, [&] { ++changes; });
  EXPECT_TRUE(field.blank());
  stage->composeText("녀", 1);
  stage->composeText("녕", 1);
  EXPECT_FALSE(field.blank());
  EXPECT_EQ(changes, 1) << "must hide the hint";
  stage->setFocus(nullptr);  // as a click on the send button does
  EXPECT_EQ(field.text(), "녕");

  // Some input methods send the word again after the field has lost focus.
  field.setText("");
  stage->setFocus(&field);
  stage->composeText("", 0);
  stage->typeText("녕");
  EXPECT_EQ(field.text(), "");
  stage->composeText("녕", 1);
  stage->typeText("녕");
  EXPECT_EQ(field.text(), "녕");

  // A click into the same field also ends the word.
  stage->composeText("하", 1);
  stage->movePointer(field.toGlobal({1, 5}));
  stage->pressPointer();
  stage->typeText("하");
  EXPECT_EQ(field.text(), "녕하");
}

TEST_F(Typing, PasswordIsNeverShownOrCopied) {
  field.setPassword(true);
  stage->typeText("iiii");
  const double narrow = field.textWidth();
  keys({'A', 'C', 'X'}, true);
  EXPECT_EQ(clipboard, "");
  EXPECT_EQ(field.text(), "iiii");
  stage->typeText("WWWW");
  EXPECT_EQ(field.text(), "WWWW");
  EXPECT_EQ(field.textWidth(), narrow);
  keys({left, backspace});
  EXPECT_EQ(field.text(), "WWW");

  // A password that was pasted here can't be pasted into an ordinary field by mistake.
  const std::tuple<const char*, const char*> rows[] = {{"hunter2", ""}, {"me@isles", "me@isles"}};
  for (const auto& [copied, elsewhere] : rows) {
    clipboard = copied;
    for (const bool password : {true, false}) {
      field.setPassword(password);
      field.setText("");
      keys({'V'}, true);
      EXPECT_EQ(field.text(), password ? copied : elsewhere);
    }
  }
}

TEST_F(Typing, ReadOnlyTextCanStillBeCopied) {
  field.setEditable(false);
  field.setText("notice");
  EXPECT_FALSE(field.takesFocus());
  field.setSelectable(true);
  keys({'A', 'C', 'X', 'V'}, true);
  keys({backspace, del, enter});
  stage->typeText("x");
  EXPECT_EQ(clipboard, "notice");
  EXPECT_EQ(field.text(), "notice");
  EXPECT_EQ(changes, 0);
}

// Draws the text with a margin of 20 pixels on all sides.
Ref<Pixels> drawn(std::string_view markup, std::optional<TextEffect> effect, double scale) {
  const TextFormat format{.font = "Lilita One", .size = 20};
  const TextLayout layout(parseMarkup(markup, format), format, {});
  std::vector<TextPicture::Line> lines;
  for (int i = 0; i < static_cast<int>(layout.lines().size()); ++i)
    lines.push_back({i, {0, layout.lines()[i].y}});
  TextPicture picture(layout, lines, format, effect, scale);
  auto all = make<Pixels>(static_cast<int>(layout.width() * scale) + 40,
                          static_cast<int>(layout.height() * scale) + 40);
  for (TextPicture::Tile& tile : picture.tiles()) {
    const Pixels& pixels = picture.draw(tile);
    const int x = std::lround(tile.area.x * scale) + 20, y = std::lround(tile.area.y * scale) + 20;
    for (int row = 0; row < tile.part.height; ++row) {
      for (int column = 0; column < tile.part.width; ++column) {
        const auto pixel = pixels.at(tile.part.x + column, tile.part.y + row);
        if (x + column >= 0 && x + column < all->width() && y + row >= 0 && y + row < all->height())
          all->at(x + column, y + row) = pixel;
      }
    }
  }
  return all;
}

TEST(TextPictures, ShowLettersAndRim) {
  const auto plain = drawn("<font color='#FFEE00'>I</font>", {}, 2);
  const auto rimmed =
      drawn("<font color='#FFEE00'>I</font>", TextEffect{.rim = 1, .color = 0x102030}, 2);
  // A capital letter is vertically centred in its line and 0.71 x 20 units high.
  const auto column = [](const Pixels& picture, std::uint32_t color) {
    int first = picture.height(), last = -1;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        if (picture.at(x, y) != (0xFF000000 | color)) continue;
        first = std::min(first, y);
        last = y;
      }
    }
    return std::pair(first - 20, last - 20);
  };
  const auto [top, bottom] = column(*plain, 0xFFEE00);
  EXPECT_NEAR(top + bottom + 1, 42, 2);
  EXPECT_NEAR(bottom - top, 28, 2);
  EXPECT_EQ(column(*rimmed, 0xFFEE00), std::pair(top, bottom));
  // The rim is 1 + 0.055 x 20 units wide, which is 4.2 pixels. It isn't cut off at the edge of the
  // line.
  const auto [rimTop, rimBottom] = column(*rimmed, 0x102030);
  EXPECT_NEAR(top - rimTop, 4.2, 1.3);
  EXPECT_NEAR(rimBottom - bottom, 4.2, 1.3);
}

TEST(TextPictures, TilesMeetWithoutSeam) {
  std::string text;
  for (int i = 0; i < 60; ++i) text += "WILD ";
  const TextFormat format{.font = "Lilita One", .size = 20};
  const TextLayout layout(parseMarkup(text, format), format, {});
  const auto tiles = drawn(text, TextEffect{.rim = 1}, 1.5);
  ASSERT_GT(tiles->width(), 2 * 2048);
  auto whole = make<Pixels>(tiles->width(), tiles->height());
  layout.draw(0, *whole, {20, 20}, 1.5);
  whole = whole->withShadow({.spread = format.rim() * 1.5, .blur = 0});
  EXPECT_TRUE(
      std::equal(whole->data(), whole->data() + whole->width() * whole->height(), tiles->data()));
}

// Draws a field at (20, 20) in a dark box of 140 x 70 units, with two pixels per unit.
Ref<Pixels> shown(const Ref<TextField>& field) {
  const auto around = make<Sprite>();
  around->graphics().fill(0x102030);
  around->graphics().rect(0, 0, 140, 70);
  around->add(field);
  field->setPosition(20, 20);
  return around->snapshot(2);
}

TEST(DrawnFields, ShowTextAndEffectOutsideTheirBox) {
  const auto field = make<TextField>(100, 30);
  field->setFormat({.font = "Lilita One", .size = 29, .color = 0xFFEE00});
  field->setEffect(TextEffect{.rim = 1, .color = 0xFF00FF});
  const auto count = [&](std::uint32_t color, Rect area) {
    const auto picture = shown(field);
    int found = 0;
    for (int y = 2 * area.y; y < 2 * area.bottom(); ++y)
      found += std::count(&picture->at(2 * area.x, y),
                          &picture->at(2 * area.x, y) + int(2 * area.width), 0xFF000000 | color);
    return found;
  };
  const Rect all{0, 0, 140, 70}, before{0, 0, 20, 70};
  EXPECT_EQ(count(0x102030, all), 140 * 70 * 4);  // only the background
  field->setText("HHH");
  EXPECT_GT(count(0xFFEE00, all), 1000);
  EXPECT_GT(count(0xFF00FF, before), 30);
  field->setTextColor(0x00FF00);
  field->setEffect({});
  EXPECT_EQ(count(0xFFEE00, all) + count(0xFF00FF, all), 0);
  EXPECT_GT(count(0x00FF00, all), 1000);
  field->setVisible(false);
  EXPECT_EQ(count(0x102030, all), 140 * 70 * 4);
}

TEST(DrawnFields, HidePasswords) {
  const auto draw = [](const char* text, bool hidden) {
    const auto field = make<TextField>(100, 30);
    field->setPassword(hidden);
    field->setText(text);
    return shown(field);
  };
  const auto same = [](const Pixels& a, const Pixels& b) {
    return std::equal(a.data(), a.data() + a.width() * a.height(), b.data());
  };
  EXPECT_FALSE(same(*draw("secret", false), *draw("public", false)));
  EXPECT_TRUE(same(*draw("secret", true), *draw("public", true)));
}

}  // namespace
