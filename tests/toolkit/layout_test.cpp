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

TEST_F(Layout, LayersStackByNumberInAnyOrderOfCreation) {
  const auto high = make<GameSprite>(), low = make<GameSprite>();
  container->addToLayer(high, 99);
  container->addToLayer(low, 98);

  const Sprite& layers = *low->parent()->parent();
  EXPECT_LT(layers.indexOf(low->parent()), layers.indexOf(high->parent()));
  EXPECT_EQ(container->layerOf(high), 99);
  EXPECT_EQ(container->layerOf(stage), -1);
}

TEST_F(Layout, ObjectsCanMoveToTopOfTheirLayer) {
  const auto first = make<Sprite>();
  container->addToLayer(first, 99);
  for (int i = 0; i < 2; ++i) container->addToLayer(make<Sprite>(), 99);

  constexpr int beyondLast = 50;
  container->setChildIndexInLayer(first, beyondLast, 99);

  EXPECT_EQ(container->getChildIndexInLayer(first, 99), 2);
}

TEST_F(Layout, LayersAreReleasedWithTheirContainer) {
  const auto battle = make<GameContainer>();
  layer.add(battle);
  auto shown = make<GameSprite>();
  battle->addToLayer(shown, 1);

  const Weak<GameSprite> released = shown;
  shown = nullptr;
  battle->remove();
  EXPECT_FALSE(released);

  const auto late = make<GameSprite>();
  battle->addToLayer(late, 1);  // as a late answer would do
  EXPECT_FALSE(late->stage());
}

struct ObjectsUnderPoint : Layout {
  ObjectsUnderPoint() {
    resize(1600, 960);
    layer.add(holder).setPosition(100, 100);
    for (const char* name : {"below", "hidden", "aside", "unwanted", "top"})
      holder->add(rectangle({0, 0, 50, 50})).name = name;
    holder->child("hidden").setVisible(false);
    holder->child("aside").setX(60);
  }

  std::vector<std::string> find(int limit) {
    const auto isWanted = [](const DisplayObject& each) { return each.name != "unwanted"; };
    std::vector<std::string> names;
    for (const DisplayObject* object :
         Util::getObjectsUnderPoint(layer, container->toGlobal({110, 110}), isWanted, limit))
      names.push_back(object == holder ? "holder" : object->name);
    return names;
  }
  const Ref<Sprite> holder = make<Sprite>();
};

TEST_F(ObjectsUnderPoint, AreFoundFromTopToBottom) {
  constexpr int noLimit = 0;
  EXPECT_THAT(find(noLimit), ElementsAre("top", "below", "holder"));

  Util::bringToTop(&holder->child("below"));
  EXPECT_THAT(find(noLimit), ElementsAre("below", "top", "holder"));
}

TEST_F(ObjectsUnderPoint, AreFoundUpToLimit) {
  EXPECT_THAT(find(1), ElementsAre("top"));
  EXPECT_THAT(find(2), ElementsAre("top", "below"));
}

TEST_F(Layout, AllDescendantsAreCounted) {
  const auto outer = make<Sprite>();
  outer->add(make<Sprite>()).add(make<Sprite>());
  outer->add(make<Sprite>());

  EXPECT_EQ(Util::getDrawCount(outer), 3);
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

TEST(Arithmetic, PingPongMovesBackAndForth) {
  EXPECT_EQ(Util::pingPong(0, 10, 3), 3);
  EXPECT_EQ(Util::pingPong(0, 10, 13), 10 - 3);
  EXPECT_EQ(Util::pingPong(0, 10, 25), 5);
  EXPECT_EQ(Util::pingPong(4, 4, 99), 4);
}

TEST(Arithmetic, RoundsHalvesUpToNearestStep) { EXPECT_EQ(Util::roundToNearest(5, 12.5), 15); }

TEST(Arithmetic, NegativeNumbersCanBeOdd) { EXPECT_TRUE(Util::isOdd(-3)); }

TEST(Arithmetic, PointBelowAnotherIsAtNinetyDegrees) {
  EXPECT_DOUBLE_EQ(Util::getRotation(0, 5, 0, 0), 90);
}

}  // namespace
