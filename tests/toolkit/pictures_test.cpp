/*
 * Checks operations on pictures: scrolling, cropping, shadows and letters that drop into place.
 * For the first two, draw() turns rows of text into pixels and rowsOf() turns the result back, so
 * that expected pictures can be written as text and no screen is needed. The others work on
 * display objects and read single pixels or bounds.
 */
#include "ui/utility/Pictures.h"

#include "Screen.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Captions.h"

namespace {

using testing::ElementsAre;

using Rows = std::vector<std::string>;

// Returns a picture with one pixel for each character, in shades of blue. Spaces are black.
Ref<Pixels> draw(const Rows& rows) {
  // There must be at least one row, and all must be as long as the first, which sets the width;
  // the pixels are filled in one run without gaps.
  const int width = static_cast<int>(rows[0].size()), height = static_cast<int>(rows.size());
  auto picture = make<Pixels>(width, height);
  std::uint32_t* pixel = picture->data();
  // The character code becomes the lowest byte: 'a' gives 0xFF000061. This needs plain ASCII, as a
  // negative char would also change the other bytes.
  for (const std::string& row : rows)
    for (char each : row) *pixel++ = 0xFF000000 | (each == ' ' ? 0 : each);
  return picture;
}

// Returns the characters that draw() has turned into this picture.
Rows rowsOf(const Pixels& picture) {
  Rows rows(picture.height());
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) {
      const char blue = static_cast<char>(picture.at(x, y) & 0xFF);
      rows[y] += blue ? blue : ' ';
    }
  return rows;
}

Rows scrolled(const Rows& rows, int right, int down) {
  const auto picture = draw(rows);
  Util::scrollBitmap(*picture, right, down);
  return rowsOf(*picture);
}

TEST(Pictures, WrapAroundWhenScrolled) {
  const Rows picture{"abc",  //
                     "def"};

  EXPECT_THAT(scrolled(picture, 1, 0), ElementsAre("cab", "fde"));
  EXPECT_THAT(scrolled(picture, 0, 1), ElementsAre("def", "abc"));
}

TEST(Pictures, CanBeScrolledByMoreThanTheirSize) {
  const Rows picture{"abc",  //
                     "def"};

  // Whole rounds drop out: -7 in a width of 3 is one to the left, and 5 in a height of 2 is one
  // down.
  EXPECT_THAT(scrolled(picture, -7, 5), ElementsAre("efd", "bca"));
}

TEST(Pictures, LoseBlackMarginsWhenCropped) {
  const auto picture = draw({"    ",  //
                             "  a ",  //
                             " b  ",  //
                             "    "});

  // What remains is the smallest rectangle around the letters, columns and rows 1 to 2; black
  // pixels within it are kept.
  EXPECT_THAT(rowsOf(*Util::cropBitmap(*picture)), ElementsAre(" a", "b "));
}

TEST(Pictures, AreNullWhenCroppedIfAllBlack) {
  const auto black = draw({"  "});

  EXPECT_FALSE(Util::cropBitmap(*black));
}

struct Shown : Screen {
  static Color colorAt(const Pixels& picture, int x, int y) { return picture.at(x, y) & 0xFFFFFF; }
  static double opacityAt(const Pixels& picture, int x, int y) {
    return (picture.at(x, y) >> 24) / 255.0;
  }
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
};

TEST_F(Shown, ShadowBecomesPartOfPicture) {
  constexpr Color red = 0xFF0000, black = 0;
  const auto sprite = make<Sprite>();
  sprite->add(rectangle({0, 0, 20, 20}, red));

  Util::addDropshadowToSprite(*sprite);

  const Pixels& picture = *Util::getChildByClass<Bitmap>(sprite)->pixels();
  const int leftEdge = 0, middle = picture.width() / 2;
  EXPECT_EQ(colorAt(picture, middle, middle), red);
  EXPECT_EQ(colorAt(picture, leftEdge, middle), black);
  // A fully transparent pixel can read as black too, so the color alone would not prove a shadow.
  constexpr double clearlyVisible = 0.4;
  EXPECT_GT(opacityAt(picture, leftEdge, middle), clearlyVisible);
}

TEST_F(Shown, SpriteStaysInPlaceWhenItGetsShadow) {
  const auto sprite = make<Sprite>();
  sprite->add(rectangle({10, 10, 20, 20}));
  const Point before = sprite->bounds().center();

  Util::addDropshadowToSprite(*sprite);

  EXPECT_EQ(sprite->bounds().center(), before);
}

TEST_F(Shown, LettersDropIntoPlace) {
  const auto field = Util::standardText("Go");
  layer.add(field);
  // Measured first, because animateText() replaces the field. The index 1 is the second letter, as
  // it is for layer.at() below.
  const Rect placeOfO = *field->characterBounds(1);

  Util::animateText(field);  // replaces the field with a picture of each letter
  const DisplayObject& pictureOfO = *layer.at(1);
  EXPECT_LT(pictureOfO.bounds(&layer).y, placeOfO.y);

  wait(1000);
  EXPECT_NEAR(pictureOfO.bounds(&layer).x, placeOfO.x, 1);
  EXPECT_NEAR(pictureOfO.bounds(&layer).y, placeOfO.y, 1);
}

TEST_F(Shown, DroppingLettersFadeIn) {
  const auto field = Util::standardText("Go");
  layer.add(field);

  Util::animateText(field);  // replaces the field with a picture of each letter
  const DisplayObject& firstLetter = *layer.at(0);
  EXPECT_EQ(firstLetter.alpha(), 0);

  wait(1000);
  EXPECT_EQ(firstLetter.alpha(), 1);
}

}  // namespace
