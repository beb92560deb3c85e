/*
 * Checks how elements, window shades and layers are laid out on screens of different sizes, and
 * how objects are searched for and counted in the display tree. A test sets the screen size with
 * resize() where it matters, builds or moves objects, and then compares positions, order or names.
 * A shade is aligned with the next frame, so its area is read after a short wait. The arithmetic
 * helpers at the end need no screen.
 */
#include "ui/utility/Layout.h"

#include "Screen.h"
#include "runtime/display/Clip.h"

namespace {

using testing::ElementsAre;

struct Layout : Screen {
  static constexpr int FRONT = 99;  // a layer that nothing else uses
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
};

// Elements are designed for a screen of 800 x 480 units. Larger screens are scaled, and show
// additional units at two of their sides.
struct Repositioned : Layout {
  using Positions = std::array<int, 3>;
  // Each of the nine positions is in one of LEFT, CENTER and RIGHT, which decide the shift along
  // x, and in one of TOP, MIDDLE and BOTTOM, which decide it along y.
  static constexpr Positions LEFT{Util::POSITION_TOP_LEFT, Util::POSITION_LEFT_CENTER,
                                  Util::POSITION_BOTTOM_LEFT};
  static constexpr Positions CENTER{Util::POSITION_TOP_CENTER, Util::POSITION_CENTER,
                                    Util::POSITION_BOTTOM_CENTER};
  static constexpr Positions RIGHT{Util::POSITION_TOP_RIGHT, Util::POSITION_CENTER_RIGHT,
                                   Util::POSITION_BOTTOM_RIGHT};
  static constexpr Positions TOP{Util::POSITION_TOP_LEFT, Util::POSITION_TOP_CENTER,
                                 Util::POSITION_TOP_RIGHT};
  static constexpr Positions MIDDLE{Util::POSITION_LEFT_CENTER, Util::POSITION_CENTER,
                                    Util::POSITION_CENTER_RIGHT};
  static constexpr Positions BOTTOM{Util::POSITION_BOTTOM_LEFT, Util::POSITION_BOTTOM_CENTER,
                                    Util::POSITION_BOTTOM_RIGHT};

  // Elements at these positions must move this far from their place in the design.
  static void expectShift(const Positions& positions, Point expected) {
    for (int position : positions) EXPECT_EQ(shiftOf(position), expected) << position;
  }
  // Takes a new element for each call, so that shifts cannot add up. On a screen 400 units wider,
  // an element at a right position goes from x = 20 to 420, which gives {400, 0}.
  static Point shiftOf(int position) {
    constexpr Point place{20, 30};
    const auto element = make<Sprite>();
    element->setPosition(place.x, place.y);
    Util::reposition(element, position);
    return {element->x() - place.x, element->y() - place.y};
  }
};

TEST_F(Repositioned, ElementsKeepDistanceFromTheirEdgeOnWideScreen) {
  constexpr int extraWidth = 400;
  // The height is still that of the design, so nothing is scaled and all 400 extra units show up
  // at the sides.
  resize(800 + extraWidth, 480);

  expectShift(LEFT, {0, 0});
  expectShift(CENTER, {extraWidth / 2, 0});
  expectShift(RIGHT, {extraWidth, 0});
}

TEST_F(Repositioned, ElementsKeepDistanceFromTheirEdgeOnTallScreen) {
  constexpr int extraHeight = 220;
  resize(800, 480 + extraHeight);

  expectShift(TOP, {0, 0});
  expectShift(MIDDLE, {0, extraHeight / 2});
  expectShift(BOTTOM, {0, extraHeight});
}

TEST_F(Repositioned, ElementsStayInPlaceOnLargerScreenOfSameShape) {
  constexpr int scale = 2;

  resize(scale * 800, scale * 480);

  expectShift(RIGHT, {0, 0});
}

TEST_F(Repositioned, ElementsStayInPlaceForUnknownPosition) {
  // On this screen, POSITION_CENTER itself would shift an element by 200, so a shift of zero shows
  // that the value was ignored.
  resize(1200, 480);

  for (int unknown : {-1, Util::POSITION_CENTER + 1}) EXPECT_EQ(shiftOf(unknown), Point{});
}

// A window's shade is part of the window, but must cover the whole screen.
struct WindowShade : Layout {
  WindowShade() {
    window->addBG();
    // The window is away from the origin, so its shade has to be offset against it to reach the
    // screen's corner.
    layer.add(window).setPosition(120, 70);
  }
  // Returns the area that the shade covers on the screen.
  Rect area() {
    wait(40);  // until the next frame
    return window->find("GameSpriteBG")->bounds(container);
  }
  static constexpr double MARGIN = 40;  // by which the shade is larger than the screen
  const Ref<GameSprite> window = make<GameSprite>();
};

TEST_F(WindowShade, CoversScreenOfAnySize) {
  for (const Point size : {Point{800, 480}, {1200, 480}, {800, 700}}) {
    resize(static_cast<int>(size.x), static_cast<int>(size.y));
    EXPECT_EQ(area(), Droskans::BOUNDS().grown(MARGIN));
  }
}

TEST_F(WindowShade, CoversScreenWhenWindowMoves) {
  // As a child, the shade moves up by 15 too and has to be moved back; area() allows a frame for
  // that.
  window->setY(window->y() - 15);

  EXPECT_EQ(area(), Droskans::BOUNDS().grown(MARGIN));
}

TEST_F(WindowShade, CanLeaveOutLeftPartOfScreen) {
  window->addBG({.leftCut = 400});

  EXPECT_EQ(area().x, 400 - MARGIN);
  EXPECT_EQ(area().right(), Droskans::BOUNDS().width + MARGIN);
  EXPECT_EQ(window->count(), 1);  // the new shade has replaced the first one
}

TEST_F(Layout, LayersStackByNumberInAnyOrderOfCreation) {
  const Sprite& second = container->getLayer(98);
  const Sprite& third = container->getLayer(99);
  // The lowest number comes last and must still be placed below the other two.
  const Sprite& first = container->getLayer(97);

  const Sprite& layers = *first.parent();
  EXPECT_LT(layers.indexOf(&first), layers.indexOf(&second));
  EXPECT_LT(layers.indexOf(&second), layers.indexOf(&third));
}

TEST_F(Layout, LayerOfObjectIsKnown) {
  const auto object = make<Sprite>();
  container->addToLayer(object, FRONT);

  EXPECT_EQ(container->layerOf(object), FRONT);
  EXPECT_EQ(container->layerOf(stage), -1);
}

TEST_F(Layout, ObjectCanMoveToTopOfItsLayer) {
  const auto object = make<Sprite>(), other = make<Sprite>();
  container->addToLayer(object, FRONT);
  container->addToLayer(other, FRONT);

  constexpr int beyondLast = 50;
  // With two objects in the layer, an index of 50 is limited to 1, and the other object drops to
  // 0.
  container->setChildIndexInLayer(object, beyondLast, FRONT);

  EXPECT_EQ(container->getChildIndexInLayer(other, FRONT), 0);
  EXPECT_EQ(container->getChildIndexInLayer(object, FRONT), 1);
}

TEST_F(Layout, RemovingContainerDestroysContentsOfItsLayers) {
  const auto battle = make<GameContainer>();
  layer.add(battle);
  auto pet = make<GameSprite>();
  battle->addToLayer(pet, 1);
  const Weak<GameSprite> remainingPet = pet;
  pet = nullptr;  // now only the battle's layer holds it

  // The test still holds the battle, so it is the removal and not the battle's destruction that
  // has to release the pet.
  battle->remove();

  EXPECT_FALSE(remainingPet);
}

// A late answer of the server may still add something to a battle that has ended.
TEST_F(Layout, RemovedContainerShowsNothingNew) {
  const auto battle = make<GameContainer>();
  layer.add(battle);
  battle->remove();

  const auto late = make<GameSprite>();
  battle->addToLayer(late, 1);

  EXPECT_FALSE(late->stage());
}

struct ObjectsUnderPoint : Layout {
  ObjectsUnderPoint() {
    // At double scale, global coordinates differ from the container's units, so a mix-up of the
    // two would miss the rectangles.
    resize(1600, 960);
    layer.add(holder).setPosition(100, 100);
    for (const char* name : {"below", "hidden", "aside", "unwanted", "top"})
      holder->add(rectangle({0, 0, 50, 50})).name = name;
    // Just "below" and "top" remain to be found: "hidden" is invisible, "aside" starts at x = 160
    // and misses the point at 110, and the filter rejects "unwanted".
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
  // Rejected objects do not use up the limit: "unwanted" lies between these two.
  EXPECT_THAT(find(2), ElementsAre("top", "below"));
}

TEST_F(Layout, AllDescendantsAreCounted) {
  const auto outer = make<Sprite>();
  // add() returns the added object, so the second sprite is a grandchild. The outer sprite itself
  // is not counted.
  outer->add(make<Sprite>()).add(make<Sprite>());
  outer->add(make<Sprite>());

  EXPECT_EQ(Util::getDrawCount(outer), 3);
}

TEST_F(Layout, ClipsAreFoundAtAnyDepth) {
  const auto root = make<Clip>(), middle = make<Clip>(), wanted = make<Clip>();
  wanted->name = "wanted";
  root->add(make<Clip>());
  root->add(middle);
  middle->add(wanted);

  EXPECT_EQ(GameDisplay::getChildMC(root, "wanted"), wanted);
  EXPECT_FALSE(GameDisplay::getChildMC(middle, "missing"));
}

TEST_F(Layout, ClipsAreNotFoundInsideSprites) {
  const auto root = make<Clip>();
  const auto sprite = make<Sprite>();
  // The search goes down through clips alone, so a sprite hides what it contains.
  root->add(sprite);
  sprite->add(make<Clip>()).name = "wanted";

  EXPECT_FALSE(GameDisplay::getChildMC(root, "wanted"));
}

TEST(Arithmetic, PingPongMovesBackAndForth) {
  EXPECT_EQ(Util::pingPong(0, 10, 3), 3);
  // The way there and back is 20 long: 13 is 3 past the turn and gives 7, while 25 has finished
  // one round and is 5 into the next. A range without length gives its only value.
  EXPECT_EQ(Util::pingPong(0, 10, 13), 10 - 3);
  EXPECT_EQ(Util::pingPong(0, 10, 25), 5);
  EXPECT_EQ(Util::pingPong(4, 4, 99), 4);
}

TEST(Arithmetic, RoundsToNearestStep) {
  constexpr double step = 5;

  EXPECT_EQ(Util::roundToNearest(step, 12.4), 10);
  EXPECT_EQ(Util::roundToNearest(step, 12.5), 15);
}

TEST(Arithmetic, NegativeNumbersCanBeOdd) {
  // In C++, -3 % 2 is -1, so comparing the remainder with 1 would fail here.
  EXPECT_TRUE(Util::isOdd(-3));
  EXPECT_FALSE(Util::isOdd(-2));
}

TEST(Arithmetic, PointBelowAnotherIsAtNinetyDegrees) {
  EXPECT_DOUBLE_EQ(Util::getRotation(0, 5, 0, 0), 90);
}

}  // namespace
