/*
 * Checks text display and text entry: font widths, line breaks, alignment, scrolling, links, the
 * editing keys, input methods, passwords and the pixels that are finally drawn. Most tests build
 * on a fixture with a stage and a field, and derived fixtures add focus, a clipboard, a link or a
 * second field. Input goes through the stage, as pointer, wheel, key, typing and composing calls,
 * and the result is read from the field, the clipboard or the change counter. Tests of line breaks
 * and pictures use the layout directly, without a stage. The drawing tests at the end count or
 * compare exact pixel colours.
 */
#include <algorithm>
#include <gtest/gtest.h>

#include "runtime/core/Loop.h"
#include "runtime/display/Clipboard.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "runtime/display/TextPicture.h"
#include "runtime/storage/Files.h"
#include "tests/TestClipboard.h"
#include "tests/Times.h"

namespace {

// Key codes for Stage::pressKey(). Letter keys have no entry here; tests pass them as capital
// characters such as 'C'.
enum Key {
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

// Gives the field neither a box size nor word wrap, so the result is the width of the unbroken
// text.
double widthOf(const char* text, const TextFormat& format) {
  const auto field = make<TextField>();
  field->setFormat(format);
  field->setText(text);
  return field->textWidth();
}

TEST(Fonts, LettersHaveWidthFromFontFile) {
  EXPECT_NEAR(widthOf("H", {.font = "Lilita One", .size = 100}), 64.4, 0.3);
  EXPECT_NEAR(widthOf("H", {.font = "Nunito", .size = 100}), 76.7, 0.3);
  EXPECT_NEAR(widthOf("H", {.font = "Nunito", .size = 100, .bold = true}), 78, 0.3);
}

TEST(Fonts, UnknownFontIsReplacedByNunito) {
  // Compares two measured widths instead of a number, so the test holds for whatever default size
  // both formats share.
  EXPECT_EQ(widthOf("HH", {.font = "Arial"}), widthOf("HH", {.font = "Nunito"}));
}

// System fonts would make these texts wider on some machines than on others.
TEST(Fonts, AccentsAndCyrillicDontNeedSystemFonts) {
  // The formats below name no font, so this also checks that Nunito is the default.
  const char* letters = "ąěőğượЖ";
  constexpr double widthInNunito = 435.6, widthInBoldNunito = 453;
  const double bold = widthOf(letters, {.size = 100, .bold = true});

  EXPECT_NEAR(widthOf(letters, {.size = 100}), widthInNunito, 0.5);
  EXPECT_NEAR(bold, widthInBoldNunito, 0.5);
  // Lilita One lacks these letters, so they are taken from the bold font.
  EXPECT_EQ(widthOf(letters, {.font = "Lilita One", .size = 100}), bold);
}

TEST(Fonts, MissingFileThrows) {
  // Loading an existing file first shows that the exception below comes from the missing file, not
  // from a resource folder that can't be found at all.
  EXPECT_NO_THROW(Files::resource("art/fonts/LilitaOne-Regular.ttf"));
  EXPECT_THROW(Files::resource("art/fonts/Missing.ttf"), std::runtime_error);
}

// A field of 200 x 60 units in the top left corner of a stage.
struct FieldOnStage : testing::Test {
  // Each line is one unit higher than its font.
  static constexpr double fontSize = 15, lineHeight = fontSize + 1, gap = 2;

  // Must be declared before the field, because members are initialised in this order and the field
  // is added to the stage.
  Ref<Stage> stage = make<Stage>(400, 300);
  TextField& field = stage->add(make<TextField>(200, 60));

  // Takes a character index, not a byte offset. Tests that get the index from std::string::find()
  // therefore use ASCII texts, where both are the same. The character must exist, since the result
  // is unwrapped without a check.
  Rect boxOf(int character) { return field.characterBounds(character).value(); }
  // Pressing and releasing take no position, so the pointer has to be moved first.
  void click(Point at) {
    stage->movePointer(at);
    stage->pressPointer();
    stage->releasePointer();
  }
};

TEST_F(FieldOnStage, EmptyFieldIsAsLargeAsItsBox) {
  EXPECT_EQ(field.bounds(), (Rect{0, 0, 200, 60}));
  EXPECT_EQ(field.textWidth(), 0);
  EXPECT_EQ(field.lineCount(), 1);
}

TEST_F(FieldOnStage, TextSizeDependsOnFontNotOnBox) {
  field.setText("WILD PETS");
  const double before = field.textWidth();

  // Without word wrap, a box of a quarter of the width must not change the measured text, hence
  // the exact comparison. Doubling the font size may round, so that one has a tolerance.
  field.setWidth(before / 4);
  EXPECT_EQ(field.textWidth(), before);

  field.setTextSize(2 * fontSize);
  EXPECT_NEAR(field.textWidth(), 2 * before, 0.1);
}

TEST_F(FieldOnStage, CharacterBoundsCoverWholeText) {
  field.setText("WILD PETS");

  // The widths add up to the text width only if neighbouring boxes neither overlap nor leave gaps.
  double sum = 0;
  for (int i = 0; i < field.length(); ++i) sum += boxOf(i).width;

  EXPECT_NEAR(sum, field.textWidth(), 0.1);
}

TEST_F(FieldOnStage, MissingCharactersHaveNoBounds) {
  field.setText("WILD PETS");

  EXPECT_FALSE(field.characterBounds(-1));
  // length() is a valid caret position behind the text, but the last character has the index
  // length() - 1.
  EXPECT_FALSE(field.characterBounds(field.length()));
}

TEST_F(FieldOnStage, LongLineWrapsOnlyWithWordWrap) {
  field.setText("one two three four five six seven eight");
  EXPECT_EQ(field.lineCount(), 1);

  field.setWordWrap(true);

  EXPECT_EQ(field.lineCount(), 2);
  EXPECT_EQ(boxOf(0).y, 0);
  // The second line starts at 16 + 2 = 18 units, one line height and one gap below the first.
  EXPECT_EQ(boxOf(field.length() - 1).y, lineHeight + gap);
}

TEST_F(FieldOnStage, TextNeverWrapsAtItsOwnWidth) {
  field.setText("one two three four five six seven eight");
  // Steps of 0.7 give fractional sizes, where measuring and wrapping could round differently and
  // push the last word into a second line.
  for (double size = 10; size < 30; size += 0.7) {
    // Wrapping must be off while the text is measured. Otherwise the width left from the previous
    // size could break the line, and textWidth() would no longer be that of the whole text.
    field.setWordWrap(false);
    field.setTextSize(size);
    field.setWidth(field.textWidth());

    field.setWordWrap(true);

    EXPECT_EQ(field.lineCount(), 1) << size;
  }
}

TEST(LineBreaks, TextsWithoutSpacesFillTheirLines) {
  for (const char* text : {"長い文章は、行の終わりまで続きます。", "ข้อความยาวไม่มีช่องว่างระหว่างคำ"}) {
    const TextLayout layout(parseMarkup(times(50, text), {}), {}, 300);

    const auto& lines = layout.lines();
    ASSERT_GT(lines.size(), 1u);
    // Leaves out the last line, which may be short. The others must fill more than 240 of 300
    // units, which fails if a break is only found at the few places with spaces or punctuation.
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) EXPECT_GT(lines[i].width, 240) << i;
  }
}

TEST(LineBreaks, NoLineStartsWithJapanesePunctuation) {
  const std::string text = times(50, "長い文章は、行の終わりまで続きます。");
  const TextLayout layout(parseMarkup(text, {}), {}, 300);
  ASSERT_GT(layout.lines().size(), 1u);

  for (const TextLayout::Line& line : layout.lines()) {
    // The start of a line is used as a byte offset into the source. That works because this markup
    // has no tags, so the markup and its text are the same.
    const std::string rest = text.substr(line.start);
    EXPECT_FALSE(rest.starts_with("、") || rest.starts_with("。")) << line.start;
  }
}

// A text that can't be broken between letters must still fit into its line. Its accents may extend
// beyond the line, but not beyond the next one.
void expectNearItsLine(const std::string& text) {
  constexpr double width = 200, lineHeight = 16;
  const TextLayout layout(parseMarkup(text, {}), {}, width);

  EXPECT_LE(layout.width(), width);
  // The same area serves for each line, so the ink is expected relative to its own line and not to
  // the whole text.
  const Rect allowed = Rect{0, 0, width, lineHeight}.grown(lineHeight);
  for (int i = 0; i < static_cast<int>(layout.lines().size()); ++i) {
    const Rect ink = layout.ink(i);
    // The intersection equals the ink only if no part of the ink lies outside the allowed area.
    EXPECT_EQ(ink.intersection(allowed), ink);
  }
}

TEST(UnbreakableText, OfJoinedEmojisStaysNearItsLine) {
  // U+200D, the zero width joiner, asks for its neighbours to be shown as one symbol, so the long
  // chain offers no ordinary place for a break.
  const std::string emoji = "🏻", joiner = "\u200D";

  expectNearItsLine(emoji + times(40, emoji + joiner) + emoji + emoji + joiner + "a");
}

TEST(UnbreakableText, OfStackedAccentsStaysNearItsLine) {
  // U+0301 is an accent that combines with the character before it, and U+200C has no width. 120
  // such pairs add hardly any width but could pile up ink far from the line.
  const std::string invisibleLetter = "\u200C", accent = "\u0301";

  expectNearItsLine("he" + times(120, invisibleLetter + accent));
}

TEST(UnbreakableText, OfStackedKhmerLettersStaysNearItsLine) {
  // U+17D2 turns the Khmer consonant after it into a form below the letter, so 120 repetitions
  // could grow downwards without end.
  const std::string letter = "\u1784", letterBelow = "\u17D2\u178E";

  expectNearItsLine(letter + times(120, letterBelow));
}

TEST_F(FieldOnStage, ParagraphsFollowTheirAlignment) {
  field.setHtmlText("<p>a</p><p align='center'>b</p><p align='right'>c</p>");

  // Paragraphs are joined by single line breaks, with none after the last one. This puts a, b and
  // c at the indexes 0, 2 and 4 used below.
  ASSERT_EQ(field.text(), "a\nb\nc");
  EXPECT_EQ(boxOf(0).x, 0);
  EXPECT_NEAR(boxOf(2).center().x, 200 / 2, 0.1);
  EXPECT_NEAR(boxOf(4).right(), 200, 0.1);
}

TEST_F(FieldOnStage, AutoSizeFitsBoxToText) {
  field.setAutoSize(TextField::AutoSize::left);

  // The empty text in the middle makes the box shrink completely and then grow again.
  for (const char* text : {"one line", "", "a longer text in\ntwo lines"}) {
    field.setText(text);
    EXPECT_EQ(field.width(), field.textWidth()) << text;
    EXPECT_EQ(field.height(), field.textHeight()) << text;
  }
}

TEST_F(FieldOnStage, AutoSizeCanKeepLeftEdge) {
  const double leftEdge = field.x();
  field.setAutoSize(TextField::AutoSize::left);

  for (const char* text : {"short", "a longer text"}) {
    field.setText(text);
    EXPECT_EQ(field.x(), leftEdge) << text;
  }
}

TEST_F(FieldOnStage, AutoSizeCanKeepRightEdge) {
  const double rightEdge = field.x() + field.width();
  field.setAutoSize(TextField::AutoSize::right);

  for (const char* text : {"short", "a longer text"}) {
    field.setText(text);
    // The left edge must move by the change in width, and this sum of two computed numbers can
    // differ from the old edge by a rounding error.
    EXPECT_NEAR(field.x() + field.width(), rightEdge, 1e-6) << text;
  }
}

TEST_F(FieldOnStage, AutoSizeCanKeepCenter) {
  const double center = field.x() + field.width() / 2;
  field.setAutoSize(TextField::AutoSize::center);

  for (const char* text : {"short", "a longer text"}) {
    field.setText(text);
    EXPECT_NEAR(field.x() + field.width() / 2, center, 1e-6) << text;
  }
}

TEST_F(FieldOnStage, AutoSizeKeepsWidthOfWrappedText) {
  // Wrapped text needs a given width to break at, so here auto size may only adapt the height.
  field.setWidth(80);
  field.setWordWrap(true);
  field.setAutoSize(TextField::AutoSize::center);

  field.setText("breaks its lines and keeps its width");

  EXPECT_EQ(field.width(), 80);
  EXPECT_GT(field.lineCount(), 1);
  // There is a gap between lines but not below the last one. Three lines, for example, need 3 * 18
  // - 2 = 52 units.
  EXPECT_EQ(field.height(), field.lineCount() * (lineHeight + gap) - gap);
}

// Compares whole pixels with alpha 255 in the top byte. The blended pixels at the edge of a letter
// don't count, so a picture needs some fully covered pixels for a match.
bool hasColor(const Pixels& picture, Color color) {
  const std::uint32_t* first = picture.data();
  const std::uint32_t* last = first + picture.width() * picture.height();
  return std::find(first, last, 0xFF000000 | color) != last;
}

TEST_F(FieldOnStage, NewFormatKeepsColorsFromMarkup) {
  constexpr Color red = 0xFF0000;
  field.setHtmlText("a <font color='#FF0000'>HHH</font>");

  // The new format names only a font. The red of the three letters comes from the markup and must
  // survive the change.
  field.setFormat({.font = "Lilita One"});

  constexpr double scale = 4;  // so large that some pixels are inside a letter
  EXPECT_TRUE(hasColor(*field.snapshot(scale), red));
}

TEST_F(FieldOnStage, AppendedMarkupFollowsText) {
  field.setHtmlText("a<b>b</b>");
  field.appendHtmlText("<br>c");

  EXPECT_EQ(field.text(), "ab\nc");
  EXPECT_EQ(field.lineCount(), 2);
}

struct FieldWithElevenLines : FieldOnStage {
  // Three lines fit into the field, because 60 / 18 is 3.3.
  static constexpr int lastPosition = 11 - 3 + 1;

  FieldWithElevenLines() { field.setText(times(10, "line\n")); }

  void turnWheelOverField(double lines) {
    // The wheel acts on what is under the pointer, and (10, 10) lies inside the field.
    stage->movePointer({10, 10});
    stage->turnWheel(lines);
  }
};

TEST_F(FieldWithElevenLines, ScrollsUntilLastLineIsVisible) {
  constexpr int beyondLast = 100;

  field.setScrollLine(beyondLast);

  EXPECT_EQ(field.scrollLine(), lastPosition);
  EXPECT_EQ(field.maxScrollLine(), lastPosition);
}

TEST_F(FieldOnStage, ScrollingToLineMovesItToTop) {
  field.setText("1\n2\n3\n4\n5");
  const int three = static_cast<int>(field.text().find('3'));

  field.setScrollLine(3);

  EXPECT_EQ(boxOf(three).y, 0);
}

TEST_F(FieldWithElevenLines, ScrollsWithWheel) {
  field.setScrollLine(lastPosition);

  turnWheelOverField(3);

  // A positive number of lines scrolls towards the start of the text, here from 9 to 6.
  EXPECT_EQ(field.scrollLine(), lastPosition - 3);
}

TEST_F(FieldWithElevenLines, IgnoresWheelIfSwitchedOff) {
  field.setScrollLine(lastPosition);
  field.wheelScrolls = false;

  turnWheelOverField(3);

  EXPECT_EQ(field.scrollLine(), lastPosition);
}

TEST_F(FieldWithElevenLines, ShorterTextScrollsBack) {
  field.setScrollLine(lastPosition);
  field.setText("short");

  // One line fits into the field, so the old position 9 has to fall back to the first one.
  EXPECT_EQ(field.scrollLine(), 1);
}

struct FieldWithLink : FieldOnStage {
  FieldWithLink() {
    field.setHtmlText("Ask <a href='event:profile'>Ann</a> now");
    // Listens on the stage, though the link is in the field, so the event has to arrive there. Its
    // address comes without the "event:" of the markup.
    stage->on(event::link, stage.get(), [this](LinkEvent& event) { opened = event.address; });
    const int start = static_cast<int>(field.text().find("Ann"));
    // The area from "A" to the last "n" of the name, for clicks relative to the link.
    link = boxOf(start).united(boxOf(start + 2));
  }
  Rect link;
  std::string opened;
};

TEST_F(FieldWithLink, OpensClickedLink) {
  click(link.center());

  EXPECT_EQ(opened, "profile");
}

TEST_F(FieldWithLink, OpensLinkClickedSlightlyBeside) {
  // Together with the ignored click 12 units before the link, this sets limits for the tolerance:
  // 6 units beside the link must still hit it.
  click({link.x - 6, link.center().y});

  EXPECT_EQ(opened, "profile");
}

TEST_F(FieldWithLink, IgnoresClicksElsewhere) {
  const double middle = link.center().y;
  // These points still lie in the field of 200 x 60 units: one on "Ask", one to the right of the
  // text and one below its only line. They show that the field doesn't open its link from just
  // anywhere.
  const Point onWordBefore{link.x - 12, middle}, behindText{190, middle};
  const Point belowText{link.center().x, 40};

  for (const Point& point : {onWordBefore, behindText, belowText}) click(point);

  EXPECT_EQ(opened, "");
}

// An editable field that has focus. In the texts of these tests, "|" is the caret.
struct Typing : FieldOnStage {
  // Declared before the reference below, which is bound to its content.
  TestClipboard system;
  std::string& clipboard = system.content;
  int changes = 0;

  Typing() {
    // Comes before the focus, because a field that is neither editable nor selectable doesn't take
    // it.
    field.setEditable(true);
    stage->setFocus(&field);
    field.on(event::change, &field, [this] { ++changes; });
  }

  void press(std::initializer_list<int> keys, KeyModifiers modifiers = {}) {
    // The keys are pressed one after the other, and the modifiers apply to each of them.
    for (int key : keys) stage->pressKey(key, modifiers);
  }
  void pressCtrl(std::initializer_list<int> keys) { press(keys, {.ctrl = true}); }
  void pressShift(std::initializer_list<int> keys) { press(keys, {.shift = true}); }

  // Finds the caret position by setting the text before it and asking for its length, since the
  // field counts characters and find() counts bytes. For "Füß|e", find() returns 5 but the caret
  // belongs at 3. The text must contain a "|"; without it, npos + 1 is 0 and the text would be
  // entered twice.
  void setTextWithCaret(const std::string& text) {
    const std::size_t caret = text.find('|');
    const std::string before = text.substr(0, caret), after = text.substr(caret + 1);
    field.setText(before);
    const int position = field.length();
    field.setText(before + after);
    field.select(position, position);
  }
  // Types a "|" to show where the caret is.
  std::string textWithCaret() {
    // This really changes the text: the "|" replaces a selection, counts as a change and needs a
    // field that accepts it. So a test should call this last, or set a new text afterwards as
    // afterKey() does.
    stage->typeText("|");
    return field.text();
  }
  // Return what a key makes of a text.
  std::string afterKey(int key, const std::string& text) {
    setTextWithCaret(text);
    press({key});
    return textWithCaret();
  }
  std::string afterCtrl(int key, const std::string& text) {
    setTextWithCaret(text);
    pressCtrl({key});
    return textWithCaret();
  }
};

TEST_F(Typing, KeysDeleteLetterBesideCaret) {
  EXPECT_EQ(afterKey(backspace, "Füß|e"), "Fü|e");
  EXPECT_EQ(afterKey(del, "|Füße"), "|üße");
}

TEST_F(Typing, KeysDeleteNothingAtEndsOfText) {
  EXPECT_EQ(afterKey(backspace, "|Füße"), "|Füße");
  EXPECT_EQ(afterKey(del, "Füße|"), "Füße|");
}

TEST_F(Typing, OnlyPlayersChangesAreReported) {
  // Setting a text also leaves the caret behind it, which other tests rely on when they type or
  // select right away.
  field.setText("set by the program");
  EXPECT_EQ(changes, 0);

  stage->typeText("!");
  EXPECT_EQ(changes, 1);

  press({backspace});
  EXPECT_EQ(changes, 2);
}

TEST_F(Typing, DeletingNothingIsNotReported) {
  field.setText("text");

  // The caret is moved to the end before Delete and to the start before Backspace, so neither key
  // has a letter to remove.
  press({end, del});
  press({home, backspace});

  EXPECT_EQ(changes, 0);
}

TEST_F(Typing, EnterIsIgnoredInSingleLine) {
  field.setText("text");
  press({enter});

  EXPECT_EQ(field.text(), "text");
  EXPECT_EQ(changes, 0);
}

TEST_F(Typing, ShiftAndArrowsSelectText) {
  field.setText("wild pets");

  // Starting at the end, this selects "ts". Copying keeps the selection, so the "a" typed next
  // replaces it and "wild pets" becomes "wild pea".
  pressShift({left, left});
  pressCtrl({'C'});
  stage->typeText("a");

  EXPECT_EQ(clipboard, "ts");
  EXPECT_EQ(field.text(), "wild pea");
}

TEST_F(Typing, WholeTextCanBeCut) {
  field.setText("wild pets");
  pressCtrl({'A', 'X'});

  EXPECT_EQ(clipboard, "wild pets");
  EXPECT_EQ(field.text(), "");
  EXPECT_EQ(changes, 1);
}

TEST_F(Typing, PastedTextBecomesSingleLine) {
  // The two characters of the line break must become a single space, and the control character
  // must vanish.
  clipboard = "two\r\nlines\x01";
  pressCtrl({'V'});

  EXPECT_EQ(field.text(), "two lines");
}

TEST_F(Typing, TrailingLineBreakIsNotPasted) {
  clipboard = "pets\r\n";  // as copied from a list
  pressCtrl({'V'});

  EXPECT_EQ(field.text(), "pets");
}

TEST_F(Typing, DraggingSelectsTextUntilRelease) {
  field.setSelectable(true);
  field.setText("two lines");
  const Rect gap = boxOf(3);  // between the words
  // One unit into the space is nearer to its left edge, so the selection starts before the space.
  // The second point is outside the field but still on the stage.
  const Point behindTwo{gap.x + 1, gap.center().y}, outsideField{390, 290}, start{0, 0};

  stage->movePointer(behindTwo);
  stage->pressPointer();
  stage->movePointer(outsideField);
  stage->releasePointer();
  // Moves after the release must not matter. If the drag went on, the selection would run from the
  // start of the text and "two" would be copied.
  stage->movePointer(start);

  pressCtrl({'C'});
  EXPECT_EQ(clipboard, " lines");
}

struct RepeatedClicks : Typing {
  RepeatedClicks() { field.setSelectable(true); }

  // Between the clicks, the pointer moves by `drift` units.
  void clickTimes(int count, Point at, double drift = 0) {
    Loop::step(1000);  // don't continue the last double click
    // No time passes between these clicks, so they count as one series.
    for (int i = 0; i < count; ++i) {
      stage->movePointer(at);
      stage->pressPointer();
      stage->movePointer({at.x + 2, at.y});  // too little to select text
      stage->releasePointer();
      at.x += drift;
    }
  }
  // A click near the left edge of a letter puts the caret before it, while one near the right edge
  // could put it behind.
  Point leftPartOf(int character) {
    const Rect box = boxOf(character);
    return {box.x + 1, box.center().y};
  }
  // Clicks this often on the start of `target`, and types an "x" over the selection.
  std::string typeOver(const std::string& text, const std::string& target, int clicks) {
    // Starts from a fresh text, so several calls in one test don't affect each other. The target
    // must occur in the text, and its first occurrence is clicked.
    field.setText(text);
    clickTimes(clicks, leftPartOf(static_cast<int>(text.find(target))));
    stage->typeText("x");
    return field.text();
  }
  static constexpr int ONCE = 1, TWICE = 2, THREE_TIMES = 3;
};

TEST_F(RepeatedClicks, SelectWordThenWholeText) {
  const std::string text = "brave new world";

  EXPECT_EQ(typeOver(text, "new", ONCE), "brave xnew world");
  EXPECT_EQ(typeOver(text, "new", TWICE), "brave x world");
  EXPECT_EQ(typeOver(text, "new", THREE_TIMES), "x");
}

TEST_F(RepeatedClicks, SelectWordBeforeGapOrPunctuation) {
  // Clicks on the first of the two spaces. The word before it is selected, and both spaces remain.
  EXPECT_EQ(typeOver("new  world", "  world", TWICE), "x  world");
  EXPECT_EQ(typeOver("new world!", "!", TWICE), "new x!");
}

TEST_F(RepeatedClicks, CountEvenIfPointerMovesSlightly) {
  field.setText("brave new world");
  const double letter = 8;
  // The second click is 8 units further right but still on "brave", so both must count as a double
  // click on this word.
  clickTimes(2, leftPartOf(1), letter);
  stage->typeText("x");

  EXPECT_EQ(field.text(), "x new world");
}

TEST_F(RepeatedClicks, SelectNothingInEmptyLine) {
  field.setMultiline(true);
  field.setText("world!\n\nend");
  // The second line begins at 18 units, so y = 26 is about its middle. If a line break were
  // selected here, the "x" would join two lines.
  clickTimes(2, {1, lineHeight + gap + 8});
  stage->typeText("x");

  EXPECT_EQ(field.text(), "world!\nx\nend");
}

TEST_F(RepeatedClicks, SelectNamesWithTheirSpecialCharacters) {
  for (const std::string name : {"Rowan_Oak", "don't", "_Odo_"})
    EXPECT_EQ(typeOver(name + " and", name, TWICE), "x and");
}

TEST_F(RepeatedClicks, OnBracketSelectWordInside) {
  // An opening bracket has no word before it, so the word after it is taken, unlike with the
  // punctuation above.
  EXPECT_EQ(typeOver("(hello) and", "(", TWICE), "(x) and");
}

// A log shows no new lines while text is selected.
TEST_F(RepeatedClicks, SelectNothingInReadOnlyText) {
  field.setText("brave new world");
  field.setEditable(false);
  // The fixture made the field selectable, so it is only the missing editability that keeps the
  // word from being selected.
  clickTimes(2, boxOf(1).center());

  EXPECT_FALSE(field.marked());
}

TEST_F(Typing, CtrlMovesByWholeWords) {
  EXPECT_EQ(afterCtrl(left, "one two th|ree"), "one two |three");
  EXPECT_EQ(afterCtrl(left, "one two t|hree"), "one two |three");
  // To the right, the caret stops at the end of the word and not at the start of the next one.
  EXPECT_EQ(afterCtrl(right, "one |two three"), "one two| three");
}

TEST_F(Typing, CtrlMovesToEndsOfText) {
  EXPECT_EQ(afterCtrl(home, "one two t|hree"), "|one two three");
  EXPECT_EQ(afterCtrl(end, "one |two three"), "one two three|");
}

TEST_F(Typing, CtrlDeletesWholeWords) {
  // Backspace stops at the start of the word and leaves the space before it. Delete, below,
  // removes the space together with the word behind it, so that one space remains between the
  // others.
  EXPECT_EQ(afterCtrl(backspace, "one two| three"), "one | three");
  EXPECT_EQ(afterCtrl(del, "one| two three"), "one| three");
  EXPECT_EQ(afterCtrl(backspace, "|one two three"), "|one two three");
}

TEST_F(Typing, EmojiOfSeveralCharactersCountsAsOneLetter) {
  // Three emojis held together by two joiners, five code points in total. Arrows and deletion must
  // treat them as one letter.
  const std::string family = "👨‍👩‍👧";

  EXPECT_EQ(afterKey(left, "a" + family + "|"), "a|" + family);
  EXPECT_EQ(afterKey(backspace, "a" + family + "|"), "a|");
  EXPECT_EQ(afterKey(del, "|" + family + "b"), "|b");
}

// As usual in Thai, Backspace deletes only the tone mark of a letter.
TEST_F(Typing, ToneMarkCanBeDeletedAlone) {
  const std::string letter = "ก", toneMark = "\u0E49";

  // The arrow passes the letter together with its mark, so the caret can't be placed between them
  // with it.
  EXPECT_EQ(afterKey(left, "a" + letter + toneMark + "|"), "a|" + letter + toneMark);
  EXPECT_EQ(afterKey(backspace, "a" + letter + toneMark + "|"), "a" + letter + "|");
}

struct RestrictedTyping : Typing {
  // Returns which of the typed characters the field accepts.
  std::string accepted(const std::string& allowed, const std::string& typed) {
    // The field is used for several calls, so the characters accepted before have to be removed.
    field.setText("");
    field.setAllowed(allowed);
    stage->typeText(typed);
    return field.text();
  }
};

TEST_F(RestrictedTyping, AcceptsOnlyAllowedCharacters) {
  EXPECT_EQ(accepted("0-9", "1a2b"), "12");
  EXPECT_EQ(accepted("", "abc"), "");
}

TEST_F(RestrictedTyping, AcceptsSpecialCharactersAfterBackslash) {
  // The backslash makes the hyphen a character of its own after the range a-z. The dot isn't
  // listed and is dropped. In the next line, a doubled backslash allows the backslash itself.
  EXPECT_EQ(accepted(R"(a-z\-_)", "a-b_c."), "a-b_c");
  EXPECT_EQ(accepted(R"(a\\)", R"(a\b)"), R"(a\)");
}

// A "-" stands for a range only between two characters.
TEST_F(RestrictedTyping, AcceptsLastHyphenAndCaretAsTheyAre) {
  EXPECT_EQ(accepted("a-", "a-b"), "a-");
  // A leading "^" doesn't exclude what follows; it is simply one more allowed character.
  EXPECT_EQ(accepted("^a", "^ab"), "^a");
}

TEST_F(Typing, TextIsCutAtMaximumLength) {
  field.setMaxLength(4);
  field.setText("äö");
  stage->typeText("üß!");

  // The limit counts characters, not bytes: these four letters take eight bytes in UTF-8. Of the
  // typed text, the part that fits is kept.
  EXPECT_EQ(field.text(), "äöüß");
}

TEST_F(Typing, ReplacedTextDoesntCountTowardsMaximumLength) {
  field.setMaxLength(4);
  field.setText("äöüß");
  // Selects the "ß". Typing removes it first, which leaves three characters and room for just one
  // of the three typed.
  pressShift({left});
  stage->typeText("xyz");

  EXPECT_EQ(field.text(), "äöüx");
}

// A stage with two editable fields, so that Tab in one of them leads to the other.
struct TabKey : Typing {
  TabKey() {
    note.setEditable(true);
    note.setMultiline(true);
  }
  TextField& note = stage->add(make<TextField>(80, 60));
};

TEST_F(TabKey, SelectsTextOfSingleLineField) {
  field.setText("written");
  stage->setFocus(&note);

  press({tab});
  stage->typeText("x");

  // Tab has selected the whole text, so the "x" replaces it. In the multiline field of the next
  // test, the caret goes to the end instead.
  EXPECT_EQ(field.text(), "x");
}

TEST_F(TabKey, KeepsTextOfMultilineField) {
  note.setText("written");
  stage->setFocus(&field);

  press({tab});
  stage->typeText("x");

  EXPECT_EQ(note.text(), "writtenx");
}

TEST_F(Typing, EnterStartsNewLineInMultilineField) {
  field.setMultiline(true);
  stage->typeText("first");
  press({enter});
  stage->typeText("second");

  EXPECT_EQ(field.text(), "first\nsecond");
}

TEST_F(Typing, UpAndDownMoveBetweenLines) {
  field.setMultiline(true);

  // The caret comes from behind the fifth letter, but the line above has only one, so it stops at
  // the end of that line.
  EXPECT_EQ(afterKey(up, "first\n2\nthird|"), "first\n2|\nthird");
  EXPECT_EQ(afterKey(down, "|first\n2\nthird"), "first\n|2\nthird");
}

TEST_F(Typing, UpAndDownMoveToEndsOfFirstAndLastLine) {
  field.setMultiline(true);

  EXPECT_EQ(afterKey(up, "fir|st\nlast"), "|first\nlast");
  EXPECT_EQ(afterKey(down, "first\nla|st"), "first\nlast|");
}

TEST_F(Typing, HomeAndEndStayInWrappedLine) {
  field.setMultiline(true);
  field.setWordWrap(true);
  field.setWidth(60);  // so that each word has a line of its own

  EXPECT_EQ(afterKey(home, "several wor|ds here"), "several |words here");
  // End stops before the space at which the line breaks, as a caret behind that space would belong
  // to the next line.
  EXPECT_EQ(afterKey(end, "several wor|ds here"), "several words| here");
}

TEST_F(Typing, LongLineScrollsSidewaysWithCaret) {
  for (int i = 0; i < 100; ++i) stage->typeText("x");
  // The bounds include the sideways scrolling. The last letter must be inside the field of 200
  // units, yet near its right edge, so the text may not scroll much further than needed.
  EXPECT_LE(boxOf(99).right(), 200);
  EXPECT_GT(boxOf(99).x, 150);

  press({home});
  EXPECT_EQ(boxOf(0).x, 0);
}

TEST_F(Typing, FieldScrollsDownToNewLine) {
  field.setMultiline(true);
  // Gives eleven lines while only three fit, so the field has to follow the caret.
  for (int i = 0; i < 10; ++i) press({enter});
  EXPECT_GT(field.scrollLine(), 1);
  EXPECT_EQ(field.scrollLine(), field.maxScrollLine());
}

TEST_F(Typing, CaretIsBehindLastLetterWithItsMarks) {
  // In most of these scripts, vowel signs or marks attach to a letter and may be drawn before,
  // above or below it. The caret must still end up at the full width of the word.
  for (const char* word : {"हिन्दी", "বাংলা", "தமிழ்", "తెలుగు", "မြန်မာ", "Füße"}) {
    field.setText(word);
    press({end});
    EXPECT_NEAR(field.caret().x, field.textWidth(), 0.5) << word;
  }
}

struct TypingHebrew : Typing {
  // True if the caret is drawn at this distance from the left edge.
  bool caretIsDrawnAt(double x) {
    // Reads the top row of the picture, one pixel per unit, and asks for full opacity, so that a
    // faint edge of a letter isn't taken for the caret.
    const std::uint32_t pixel = field.snapshot()->at(static_cast<int>(x), 0);
    return pixel >> 24 == 255;
  }
};

TEST_F(TypingHebrew, TextGrowsToTheLeft) {
  stage->typeText("שלום");
  // The first letter is the rightmost one, so the caret behind the last letter is at the left
  // edge.
  EXPECT_GT(boxOf(0).x, boxOf(3).x);
  EXPECT_TRUE(caretIsDrawnAt(0));
  EXPECT_FALSE(caretIsDrawnAt(field.textWidth()));
}

TEST_F(TypingHebrew, RightArrowMovesTowardsFirstLetter) {
  setTextWithCaret("שלום|");
  // The arrows follow the direction on screen. The end of a Hebrew text is on its left, so two
  // steps to the right lead from position 4 to position 2.
  press({right, right});

  EXPECT_EQ(textWithCaret(), "של|ום");
}

TEST_F(TypingHebrew, PunctuationAtEndIsOnTheLeft) {
  stage->typeText("שלום!");
  EXPECT_NEAR(boxOf(4).x, 0, 0.5);
  EXPECT_TRUE(caretIsDrawnAt(0));
}

TEST_F(TypingHebrew, LeftArrowCrossesEnglishWords) {
  setTextWithCaret("|שלום Ann 25 שלום");
  const int length = field.length();
  // The text has 16 characters, and as many presses must lead from its start to its end. In the
  // English word and the number, letters run from left to right, but the caret must not turn back
  // or get stuck there.
  for (int i = 0; i < length; ++i) press({left});
  EXPECT_EQ(textWithCaret(), "שלום Ann 25 שלום|");
}

// An input method shows a Japanese word while the player composes it.
TEST_F(Typing, ComposedTextIsShownButNotYetEntered) {
  stage->typeText("to ");
  const double before = field.textWidth();

  // The second argument is the caret position within the composed text, here behind both
  // characters.
  stage->composeText("日本", 2);

  EXPECT_GT(field.textWidth(), before + 10);
  EXPECT_EQ(field.text(), "to ");
}

TEST_F(Typing, ComposedTextDisappearsWhenCancelled) {
  stage->typeText("to ");
  const double before = field.textWidth();

  stage->composeText("日本", 2);
  stage->composeText("", 0);

  EXPECT_EQ(field.textWidth(), before);
}

TEST_F(Typing, KeysGoToInputMethodWhileComposing) {
  stage->typeText("to ");
  stage->composeText("にほ", 2);
  // These keys belong to the composed text. If the field handled them too, the space would be
  // deleted and the caret moved.
  press({backspace, left});
  stage->composeText("", 0);

  EXPECT_EQ(textWithCaret(), "to |");
}

TEST_F(Typing, ComposedTextReplacesSelection) {
  field.setText("日本");
  pressCtrl({'A'});
  stage->composeText("か", 1);

  EXPECT_EQ(field.text(), "");
}

TEST_F(Typing, ComposingInEmptyFieldIsReportedOnce) {
  EXPECT_TRUE(field.blank());
  stage->composeText("녀", 1);
  // An input method sends the whole syllable again with each step. The second call replaces the
  // first one and must not be reported as another change.
  stage->composeText("녕", 1);
  EXPECT_FALSE(field.blank());
  EXPECT_EQ(changes, 1) << "a hint must disappear";
}

TEST_F(Typing, LosingFocusEntersComposedText) {
  stage->composeText("녕", 1);
  stage->setFocus(nullptr);  // as a click on the send button does

  EXPECT_EQ(field.text(), "녕");
}

TEST_F(Typing, ClickIntoSameFieldEntersComposedText) {
  stage->composeText("하", 1);
  // The field keeps its focus here, so the click itself has to enter the text, not a loss of
  // focus.
  click({20, 10});

  EXPECT_EQ(field.text(), "하");
}

// A field that loses focus accepts the composed word. Some input methods then send the word again.
struct WordAcceptedOnBlur : Typing {
  static constexpr const char* word = "안녕";
  static constexpr int caretBehindWord = 2;

  // Repeats what happens when a message is sent by a click: the word is entered on blur, the
  // program clears the field, and the field gets the focus back. From then on, it has to expect
  // the same word once more.
  WordAcceptedOnBlur() {
    stage->composeText(word, caretBehindWord);
    stage->setFocus(nullptr);
    field.setText("");  // the message was sent
    stage->setFocus(&field);
  }
};

TEST_F(WordAcceptedOnBlur, IsIgnoredWhenInputMethodRepeatsIt) {
  stage->typeText(word);

  EXPECT_EQ(field.text(), "");
}

TEST_F(WordAcceptedOnBlur, IsIgnoredWhenItIsRepeatedInPieces) {
  // The two syllables together are the accepted word, so both are dropped. The "!" isn't part of
  // it and must get through.
  for (const char* piece : {"안", "녕", "!"}) stage->typeText(piece);

  EXPECT_EQ(field.text(), "!");
}

TEST_F(WordAcceptedOnBlur, CanBeTypedAgainByPlayer) {
  stage->typeText(word);  // the repetition

  // Composing the word anew shows that the player wants it, so what is typed after this is no
  // longer taken for a repetition.
  stage->composeText(word, caretBehindWord);
  stage->typeText(word);

  EXPECT_EQ(field.text(), word);
}

TEST_F(Typing, PasswordCantBeCopiedOrCut) {
  field.setPassword(true);
  stage->typeText("secret");
  pressCtrl({'A', 'C', 'X'});

  EXPECT_EQ(clipboard, "");
  // Cutting must not delete the password either, since no copy of it exists to paste back.
  EXPECT_EQ(field.text(), "secret");
}

TEST_F(Typing, PasswordWidthShowsOnlyItsLength) {
  field.setPassword(true);
  field.setText("iiii");
  const double width = field.textWidth();
  field.setText("WWWW");

  // An "i" is much narrower than a "W" in the font, so equal widths show that the letters
  // themselves aren't measured.
  EXPECT_EQ(field.textWidth(), width);
}

TEST_F(Typing, PasswordCanBeEdited) {
  field.setPassword(true);
  setTextWithCaret("secre|t");
  press({backspace});

  EXPECT_EQ(textWithCaret(), "secr|t");
}

struct PastedPassword : Typing {
  // Pastes this text into a password field, and then into a visible one.
  void pasteTwice(const std::string& text) {
    clipboard = text;
    field.setPassword(true);
    pressCtrl({'V'});
    // Makes sure that the password field did accept the text; otherwise the second paste would
    // prove nothing.
    EXPECT_EQ(field.text(), text);

    field.setText("");
    field.setPassword(false);
    pressCtrl({'V'});
  }
};

TEST_F(PastedPassword, CannotBePastedIntoVisibleField) {
  pasteTwice("hunter2");

  EXPECT_EQ(field.text(), "");
}

// Players may paste their mail address into the wrong field first.
TEST_F(PastedPassword, CanBePastedAgainIfItIsAddress) {
  pasteTwice("me@isles");

  EXPECT_EQ(field.text(), "me@isles");
}

TEST_F(Typing, ReadOnlyTextCanOnlyBeCopied) {
  field.setText("notice");
  field.setEditable(false);
  EXPECT_FALSE(field.takesFocus());

  // The field still has the focus that the fixture gave it, so the keys reach it. Being
  // selectable, it may react to Ctrl+A and Ctrl+C but not to the keys that would change the text.
  field.setSelectable(true);
  pressCtrl({'A', 'C', 'X', 'V'});
  press({backspace, del, enter});
  stage->typeText("x");

  EXPECT_EQ(clipboard, "notice");
  EXPECT_EQ(field.text(), "notice");
  EXPECT_EQ(changes, 0);
}

const TextFormat captions{.font = "Lilita One", .size = 20};
constexpr int margin = 20;  // pixels around the text in drawn()

// Draws a text in captions, with a margin on all sides.
Ref<Pixels> drawn(std::string_view markup, std::optional<TextEffect> effect, double scale) {
  // No width is given, so the text isn't wrapped. Only the line with index 0 is drawn below, so
  // the markup should hold a single line.
  const TextLayout layout(parseMarkup(markup, captions), captions, {});
  TextPicture picture(layout, {{.index = 0, .corner = {}}}, captions, effect, scale);
  auto all = make<Pixels>(static_cast<int>(layout.width() * scale) + 2 * margin,
                          static_cast<int>(layout.height() * scale) + 2 * margin);
  for (TextPicture::Tile& tile : picture.tiles()) {
    const Pixels& pixels = picture.pixelsOf(tile);
    // The area of a tile is in units of the text and has to be scaled, while its part is already
    // in pixels. The margin is in pixels too and isn't scaled.
    const int left = std::lround(tile.area.x * scale) + margin;
    const int top = std::lround(tile.area.y * scale) + margin;
    for (int y = 0; y < tile.part.height; ++y) {
      for (int x = 0; x < tile.part.width; ++x) {
        const Rect inside(0, 0, all->width(), all->height());
        // A rim may reach beyond the text, so pixels outside the picture are skipped. The others
        // are copied and not blended, so a tile would overwrite another one that it overlaps.
        if (inside.contains(Point(left + x, top + y)))
          all->at(left + x, top + y) = pixels.at(tile.part.x + x, tile.part.y + y);
      }
    }
  }
  return all;
}

struct Rows {
  int first, last;
  bool operator==(const Rows&) const = default;
};

// Returns the rows that contain a colour, counted from the top of the text.
Rows rowsWith(Color color, const Pixels& picture) {
  // Without a match, the result stays at the picture's height and -1, so first is greater than
  // last. Rows above the text, as of a rim, are negative.
  Rows rows{picture.height(), -1};
  for (int y = 0; y < picture.height(); ++y) {
    const std::uint32_t* row = &picture.data()[y * picture.width()];
    const std::uint32_t* end = row + picture.width();
    if (std::find(row, end, 0xFF000000 | color) == end) continue;
    rows.first = std::min(rows.first, y - margin);
    rows.last = y - margin;
  }
  return rows;
}

constexpr Color yellow = 0xFFEE00, darkBlue = 0x102030;

TEST(TextPictures, CapitalLettersAreCentredInTheirLine) {
  const auto picture = drawn("<font color='#FFEE00'>I</font>", {}, 2);
  const auto [top, bottom] = rowsWith(yellow, *picture);
  const double lineHeight = 2 * captions.lineHeight();

  // The letter is expected to be 2 * 0.71 * 20 = 28.4 pixels high. The next line compares the free
  // rows above it with those below it.
  EXPECT_NEAR(bottom - top, 2 * 0.71 * 20, 2);
  EXPECT_NEAR(top, lineHeight - (bottom + 1), 2);
}

struct LetterWithRim : testing::Test {
  static constexpr double SCALE = 2;
  const char* letter = "<font color='#FFEE00'>I</font>";
  // Uses the letter above, which must therefore be declared first.
  const Ref<Pixels> picture = drawn(letter, TextEffect{.rim = 1, .color = darkBlue}, SCALE);
};

TEST_F(LetterWithRim, IsSurroundedByRim) {
  const Rows yellowRows = rowsWith(yellow, *picture), blueRows = rowsWith(darkBlue, *picture);

  EXPECT_LT(blueRows.first, yellowRows.first);
  EXPECT_GT(blueRows.last, yellowRows.last);
}

TEST_F(LetterWithRim, KeepsItsSize) {
  const Ref<Pixels> withoutRim = drawn(letter, {}, SCALE);

  // The rim must surround the letter without covering its first or last row or moving it.
  EXPECT_EQ(rowsWith(yellow, *picture), rowsWith(yellow, *withoutRim));
}

// Draws a text with a rim into a single picture of this size, with the same margin as drawn().
Ref<Pixels> drawnAtOnceWithRim(const std::string& text, double scale, int width, int height) {
  const TextLayout layout(parseMarkup(text, captions), captions, {});
  const auto letters = make<Pixels>(width, height);
  layout.draw(0, *letters, {margin, margin}, scale);
  // A shadow without blur, spread by the rim width of the font in pixels, is the same as a rim of
  // 1 in TextEffect.
  return letters->withShadow({.spread = captions.rim() * scale, .blur = 0});
}

// Large texts are drawn in tiles of 2048 pixels. They must look as if they were drawn at once.
TEST(TextPictures, TilesMeetWithoutSeam) {
  constexpr double scale = 1.5;
  const std::string text = times(60, "WILD ");

  const auto inTiles = drawn(text, TextEffect{.rim = 1}, scale);

  const int width = inTiles->width(), height = inTiles->height();
  // More than 4096 pixels can't be covered by two tiles, so at least two seams are checked.
  ASSERT_GT(width, 2 * 2048) << "the text must need several tiles";
  const auto atOnce = drawnAtOnceWithRim(text, scale, width, height);
  // Both pictures have the same size, so their pixels can be compared one by one, and a single
  // different pixel at a seam fails the test.
  EXPECT_TRUE(std::equal(atOnce->data(), atOnce->data() + width * height, inTiles->data()));
}

// Draws a field of 100 x 30 units at (20, 20) in a dark box of 140 x 70 units.
struct DrawnField : testing::Test {
  static constexpr int width = 140, height = 70, pixelsPerUnit = 2;
  // 280 * 140 = 39200 pixels, the count expected when nothing covers the box.
  static constexpr int allPixels = width * pixelsPerUnit * height * pixelsPerUnit;

  const Ref<Sprite> box = make<Sprite>();
  TextField& field = box->add(make<TextField>(100, 30));  // with yellow letters

  DrawnField() {
    box->graphics().fill(darkBlue);
    box->graphics().rect(0, 0, width, height);
    // Leaves 20 units of the box free on all four sides of the field, where a rim can be seen.
    field.setPosition(20, 20);
    field.setFormat({.font = "Lilita One", .size = 29, .color = yellow});
  }

  // Counts the pixels of a colour in the first `columns` units of the box.
  int count(Color color, int columns = width) {
    const auto picture = box->snapshot(pixelsPerUnit);
    int found = 0;
    for (int y = 0; y < height * pixelsPerUnit; ++y) {
      const std::uint32_t* row = &picture->data()[y * picture->width()];
      // Columns are units, so 20 of them are the first 40 pixels of a row. Blended pixels at the
      // edges of letters don't match and aren't counted.
      found += std::count(row, row + columns * pixelsPerUnit, 0xFF000000 | color);
    }
    return found;
  }
  std::vector<std::uint32_t> pixelsWith(const char* text) {
    field.setText(text);
    const auto picture = box->snapshot();
    // Copies the pixels, so that two texts can be compared although both are drawn by the same
    // field.
    return {picture->data(), picture->data() + picture->width() * picture->height()};
  }
  int countLeftOfField(Color color) { return count(color, static_cast<int>(field.x())); }
};

TEST_F(DrawnField, RimMayExtendBeyondField) {
  constexpr Color pink = 0xFF00FF;
  field.setEffect(TextEffect{.rim = 1, .color = pink});

  field.setText("HHH");

  EXPECT_GT(countLeftOfField(pink), 0);
  EXPECT_EQ(countLeftOfField(yellow), 0) << "the letters themselves are inside";
}

TEST_F(DrawnField, EmptyFieldShowsNothing) {
  field.setEffect(TextEffect{.rim = 1});
  EXPECT_EQ(count(darkBlue), allPixels);
}

// The field keeps a picture of its text, which must not outlive a change.
TEST_F(DrawnField, LosesOldColorAndEffect) {
  constexpr Color pink = 0xFF00FF, green = 0x00FF00;
  field.setText("HHH");
  field.setTextColor(yellow);
  field.setEffect(TextEffect{.rim = 1, .color = pink});
  // Counting takes a snapshot, so the field has drawn its text in the old look before the colour
  // and the effect change below.
  const int sizeOfLetters = count(yellow);
  ASSERT_GT(sizeOfLetters, 0);
  ASSERT_GT(count(pink), 0);

  field.setTextColor(green);
  field.setEffect({});

  // The same number of pixels in the new colour shows that the letters were redrawn in the same
  // shape.
  EXPECT_EQ(count(green), sizeOfLetters);
  EXPECT_EQ(count(yellow), 0);
  EXPECT_EQ(count(pink), 0);
}

TEST_F(DrawnField, InvisibleFieldShowsNothing) {
  field.setText("HHH");
  field.setVisible(false);

  EXPECT_EQ(count(darkBlue), allPixels);
}

TEST_F(DrawnField, PasswordsOfSameLengthLookTheSame) {
  // Without this check, the test could pass for two words that look the same anyway.
  ASSERT_NE(pixelsWith("secret"), pixelsWith("public"));

  field.setPassword(true);

  EXPECT_EQ(pixelsWith("secret"), pixelsWith("public"));
}

}  // namespace
