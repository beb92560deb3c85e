#include "ui/utility/Layout.h"

#include "Screen.h"
#include "runtime/display/Clip.h"

namespace {

using testing::ElementsAre;

struct Layout : Screen {
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
};

TEST_F(Layout, ElementsKeepDistanceFromTheirEdge) {
  const struct {
    int position;
    double x, y;  // fraction of the extra width and height by which the object moves
  } rows[] = {{Util::POSITION_TOP_LEFT, 0, 0},     {Util::POSITION_TOP_CENTER, .5, 0},
              {Util::POSITION_TOP_RIGHT, 1, 0},    {Util::POSITION_CENTER_RIGHT, 1, .5},
              {Util::POSITION_BOTTOM_RIGHT, 1, 1}, {Util::POSITION_BOTTOM_CENTER, .5, 1},
              {Util::POSITION_BOTTOM_LEFT, 0, 1},  {Util::POSITION_LEFT_CENTER, 0, .5},
              {Util::POSITION_CENTER, .5, .5},     {-1, 0, 0},
              {Util::POSITION_CENTER + 1, 0, 0}};
  for (const Point size : {Point{800, 480}, {1200, 480}, {800, 700}, {2400, 1200}}) {
    resize(static_cast<int>(size.x), static_cast<int>(size.y));
    const double more = Droskans::BOUNDS().width - 800, higher = Droskans::BOUNDS().height - 480;
    for (const auto& [position, x, y] : rows) {
      const auto element = rectangle({0, 0, 10, 10});
      element->setPosition(20, 30);
      Util::reposition(element, position);
      EXPECT_EQ(element->position(), (Point{20 + x * more, 30 + y * higher}))
          << position << " at " << size.x << " x " << size.y;
    }
  }
}

// A shade must cover the whole screen, even if its window moves.
TEST_F(Layout, ShadesCoverEveryScreen) {
  const auto window = make<GameSprite>();
  window->addBG();
  layer.add(window);
  window->setPosition(120, 70);
  const auto onScreen = [&] {
    wait(40);
    return window->find("GameSpriteBG")->bounds(container);
  };
  for (const Point size : {Point{800, 480}, {1200, 480}, {800, 700}}) {
    resize(static_cast<int>(size.x), static_cast<int>(size.y));
    EXPECT_EQ(onScreen(), Droskans::BOUNDS().grown(40));
    window->setY(window->y() - 15);
  }
  window->addBG({.leftCut = 400});
  const Rect cut = onScreen();
  EXPECT_EQ(cut.x, 400 - 40);
  EXPECT_EQ(cut.right(), Droskans::BOUNDS().width + 40);
  EXPECT_EQ(window->count(), 1);
}

TEST_F(Layout, LayersStackByNumberAndEndWithContainer) {
  const auto battle = make<GameContainer>();
  layer.add(battle);
  auto high = make<GameSprite>(), low = make<GameSprite>();
  battle->addToLayer(high, 11);
  battle->addToLayer(low, 1);
  EXPECT_EQ(battle->layerOf(high), 11);
  Sprite& layers = *low->parent()->parent();
  EXPECT_LT(layers.indexOf(low->parent()), layers.indexOf(high->parent()));
  for (int i = 0; i < 2; ++i) battle->addToLayer(make<Sprite>(), 1);
  battle->setChildIndexInLayer(low, 99, 1);
  EXPECT_EQ(battle->getChildIndexInLayer(low, 1), 2);

  const Weak<GameSprite> shown = high;
  high = nullptr;
  battle->remove();
  EXPECT_FALSE(shown);
  EXPECT_EQ(battle->layerOf(low), -1);
  battle->addToLayer(low, 1);  // as a late answer would do
  EXPECT_FALSE(low->stage());
}

TEST_F(Layout, ObjectsAreFoundUnderPoint) {
  resize(1600, 960);
  const auto holder = make<Sprite>();
  layer.add(holder).setPosition(100, 100);
  for (const char* name : {"below", "hidden", "aside", "top"})
    holder->add(rectangle({0, 0, 50, 50})).name = name;
  holder->child("hidden").setVisible(false);
  holder->child("aside").setX(60);
  const auto names = [&](int limit) {
    std::vector<std::string> found;
    for (const DisplayObject* object : Util::getObjectsUnderPoint(
             layer, container->toGlobal({110, 110}),
             [](const DisplayObject& each) { return each.name != "below" || each.x() == 0; },
             limit))
      found.push_back(object == holder ? "holder" : object->name);
    return found;
  };
  EXPECT_THAT(names(0), ElementsAre("top", "below", "holder"));
  EXPECT_THAT(names(1), ElementsAre("top"));
  EXPECT_EQ(Util::getDrawCount(holder), 4);
  Util::bringToTop(&holder->child("below"));
  EXPECT_THAT(names(2), ElementsAre("below", "top"));
}

TEST_F(Layout, ClipsAreFoundAtEveryDepthButOnlyInClips) {
  const auto root = make<Clip>(), first = make<Clip>(), deep = make<Clip>(), later = make<Clip>();
  const auto sprite = make<Sprite>();
  deep->name = later->name = "wanted";
  sprite->add(make<Clip>()).name = "wanted";
  root->add(sprite);
  root->add(first);
  first->add(deep);
  root->add(later);
  EXPECT_EQ(GameDisplay::getChildMC(root, "wanted"), deep);
  EXPECT_FALSE(GameDisplay::getChildMC(later, "wanted"));
}

TEST(Arithmetic, HandlesPingPongRoundingAndAngles) {
  EXPECT_EQ(Util::pingPong(0, 10, 13), 7);
  EXPECT_EQ(Util::pingPong(0, 10, 25), 5);
  EXPECT_EQ(Util::pingPong(4, 4, 99), 4);
  EXPECT_EQ(Util::roundToNearest(5, 12.5), 15);
  EXPECT_TRUE(Util::isOdd(-3));
  EXPECT_DOUBLE_EQ(Util::getRotation(0, 5, 0, 0), 90);
}

}  // namespace
