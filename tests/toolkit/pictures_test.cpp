#include "ui/utility/Pictures.h"

#include "Screen.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Captions.h"

namespace {

using testing::ElementsAreArray;

// Returns a picture with one pixel for each character, in shades of blue.
Ref<Pixels> picture(int width, const std::string& bytes) {
  auto made = make<Pixels>(width, static_cast<int>(bytes.size()) / width);
  for (std::size_t i = 0; i < bytes.size(); ++i)
    made->data()[i] = bytes[i] == ' ' ? 0xFF000000 : 0xFF000000 | bytes[i];
  return made;
}

std::string bytes(const Pixels& picture) {
  std::string all;
  for (int i = 0; i < picture.width() * picture.height(); ++i)
    all += picture.data()[i] & 255 ? static_cast<char>(picture.data()[i]) : ' ';
  return all;
}

TEST(Pictures, WrapAroundWhenScrolled) {
  const struct {
    int dx, dy;
    const char* result;
  } cases[] = {{0, 0, "abcdef"},  {1, 0, "cabfde"},  {0, 1, "defabc"},
               {-1, 1, "efdbca"}, {3, -2, "abcdef"}, {-7, 5, "efdbca"}};
  for (const auto& [dx, dy, result] : cases) {
    const auto scrolled = picture(3, "abcdef");
    Util::scrollBitmap(*scrolled, dx, dy);
    EXPECT_EQ(bytes(*scrolled), result) << dx << ", " << dy;
  }
}

TEST(Pictures, BlackMarginsAreCropped) {
  const auto cropped = Util::cropBitmap(*picture(4, "      a  b      "));
  EXPECT_EQ(cropped->width(), 2);
  EXPECT_EQ(bytes(*cropped), " ab ");
  EXPECT_FALSE(Util::cropBitmap(*picture(2, "    ")));
}

struct Shown : Screen {
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
};

TEST_F(Shown, ShadowBecomesPartOfPicture) {
  const auto sprite = make<Sprite>();
  constexpr Color red = 0xFF0000, black = 0;
  sprite->add(rectangle({10, 10, 20, 20}, red));

  Util::addDropshadowToSprite(*sprite);

  ASSERT_EQ(sprite->count(), 1);
  EXPECT_EQ(sprite->bounds().center(), (Point{20, 20}));
  const Pixels& drawn = *dynamic_cast<Bitmap&>(*sprite->at(0)).pixels();
  const std::uint32_t middle = drawn.at(drawn.width() / 2, drawn.height() / 2);
  const std::uint32_t edge = drawn.at(0, drawn.height() / 2);
  EXPECT_EQ(middle, 0xFF000000 | red);
  EXPECT_EQ(edge & 0xFFFFFF, black);
  const std::uint32_t edgeAlpha = edge >> 24;
  EXPECT_GT(edgeAlpha, 100u);  // clearly visible
}

TEST_F(Shown, LettersDropIntoPlace) {
  const auto field = Util::standardText("Go on");
  layer.add(field).setPosition(50, 60);
  const Rect placeOfN = *field->characterBounds(4);

  Util::animateText(field);  // replaces the field with a picture of each letter
  EXPECT_FALSE(field->parent());
  const DisplayObject& firstLetter = *layer.at(0);
  EXPECT_EQ(firstLetter.alpha(), 0);

  wait(1000);
  const DisplayObject& lastLetter = *layer.at(layer.count() - 1);
  EXPECT_EQ(lastLetter.alpha(), 1);
  EXPECT_NEAR(lastLetter.bounds(&layer).x, 50 + placeOfN.x, 1);
  EXPECT_NEAR(lastLetter.bounds(&layer).y, 60 + placeOfN.y, 1);
}

}  // namespace
