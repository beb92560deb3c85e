#include "Screen.h"
#include "ui/utility/RowList.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;

struct ScrollBars : Screen {
  ScrollBars() {
    bar->setPosition(600, 100);
    bar->setHeight(232);
    container->addToLayer(bar, GameContainer::LAYER_DIALOG);
    container->addToLayer(area, GameContainer::LAYER_DIALOG);
    bar->listenForWheel(area);
    bar->listenForSwipe(area);
    bar->on(event::change, nullptr, [this] { ++changes; });
    for (Name type :
         {ScrollbarEvent::SWIPE_BEGIN, ScrollbarEvent::SWIPE_END, ScrollbarEvent::TRIGGERED})
      bar->on(type, nullptr, [this, type] { events.emplace_back(type.text()); });
    wait(40);
  }
  DisplayObject& thumb() { return bar->child("thumb"); }

  const Ref<ScrollBar> bar = make<ScrollBar>(4, 10);  // the thumb moves by 20 for each unit
  const Ref<Sprite> area = rectangle({100, 100, 400, 200});
  int changes = 0;
  std::vector<std::string> events;
};

TEST_F(ScrollBars, ThumbShowsPosition) {
  EXPECT_EQ(thumb().height(), 4 * 20);

  bar->setScrollPosition(3);
  EXPECT_EQ(thumb().y(), ScrollBar::INSET_LENGTH + 3 * 20);
  EXPECT_EQ(changes, 0);
}

TEST_F(ScrollBars, PositionEndsWithLastUnitInView) {
  bar->setScrollPosition(99);

  EXPECT_EQ(bar->scrollPosition(), 10 - 4);
}

TEST_F(ScrollBars, ThumbKeepsMinimumLengthInShortBar) {
  bar->setHeight(40);
  wait(40);

  EXPECT_EQ(thumb().height(), ScrollBar::MIN_THUMB_LENGTH);
}

TEST_F(ScrollBars, ThumbFollowsPointerUntilItIsReleased) {
  const Point grip = middle(thumb());
  press(grip);
  move({grip.x + 90, grip.y + 3 * 20});
  EXPECT_EQ(bar->scrollPosition(), 3);
  move({grip.x, grip.y + 500});
  EXPECT_EQ(bar->scrollPosition(), 6);
  EXPECT_EQ(changes, 2);

  release();
  move(grip);
  EXPECT_EQ(bar->scrollPosition(), 6);
}

// Some lists then load more rows.
TEST_F(ScrollBars, DraggingThumbPastEndIsReportedOnce) {
  const Point grip = middle(thumb());
  press(grip);
  move({grip.x, grip.y + 500});
  EXPECT_EQ(changes, 1);

  move({grip.x, grip.y + 600});
  move({grip.x, grip.y + 700});
  EXPECT_EQ(changes, 2);
}

TEST_F(ScrollBars, TrackMovesThumbToPointer) {
  click(Point{608, 116 + 100});  // 20 below the thumb, so the bar scrolls by one unit
  wait(500);
  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 1);
  click(Point{608, 116 + 10});
  wait(500);
  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 0.5);
}

TEST_F(ScrollBars, HeldArrowScrollsFasterAndFaster) {
  bar->setTrackSize(100);
  wait(40);
  std::vector<double> targets;
  press(middle(bar->child("downBtn")));
  for (double at : {1.0, 199.0, 2.0, 158.0, 4.0, 126.0, 3.0, 200.0}) {
    targets.push_back(bar->targetPosition());
    wait(at);
  }
  EXPECT_THAT(targets, ElementsAre(1, 1, 2, 2, 3, 3, 4, 4));
  move({10, 10});
  release();  // must stop the scrolling even outside the button
  const double end = bar->targetPosition();
  wait(2000);
  EXPECT_EQ(bar->scrollPosition(), end);
  click(bar->child("upBtn"));
  EXPECT_EQ(bar->targetPosition(), end - 1);
}

TEST_F(ScrollBars, ArrowsReachEndBetweenSteps) {
  bar->setTrackSize(5.5);
  for (int i = 0; i < 3; ++i) click(bar->child("downBtn"));
  wait(500);
  EXPECT_EQ(bar->scrollPosition(), 1.5);
}

TEST_F(ScrollBars, WheelMovesOneUnitPerNotch) {
  for (const auto& [delta, target] :
       {std::pair{-3.0, 1.0}, {-0.75, 1.25}, {-6.0, 3.25}, {3.0, 2.25}}) {
    turnWheel({200, 150}, delta);
    EXPECT_EQ(bar->targetPosition(), target) << delta;
  }
  EXPECT_EQ(events, std::vector<std::string>(4, "TRIGGERED"));
}

TEST_F(ScrollBars, SwipeStartsAfterTwelveUnits) {
  press({200, 250});
  move({200, 250 - 12});
  EXPECT_EQ(bar->scrollPosition(), 0);

  release();
  EXPECT_THAT(events, ElementsAre("SWIPE_END"));
}

// A distance of 50 scrolls the bar by one unit.
struct Swipes : ScrollBars {
  // Moves the pointer up by 60 in three frames.
  Swipes() {
    press({200, 280});
    for (double distance : {20, 40, 60}) {
      move({200, 280 - distance});
      wait(1000 / 30.0);
    }
    move({200, 280 - 60});  // the system repeats the last position before the release
  }
};

TEST_F(Swipes, KeepScrollingAfterRelease) {
  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 60 / 50.0);

  release();
  EXPECT_DOUBLE_EQ(bar->targetPosition(), 1.2 + 2);
  wait(1100);
  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 1.2 + 2);
}

TEST_F(Swipes, StopWherePointerRestedBeforeRelease) {
  wait(200);
  release();

  EXPECT_DOUBLE_EQ(bar->targetPosition(), 1.2);
}

TEST_F(Swipes, CanBeStoppedByCode) {
  bar->stopSwipe();
  release();

  EXPECT_DOUBLE_EQ(bar->targetPosition(), 1.2);
}

TEST_F(ScrollBars, DoesNotMoveWithoutContentToScroll) {
  bar->setThumbSize(10);
  wait(40);
  EXPECT_DOUBLE_EQ(bar->alpha(), 0.2);
  click(bar->child("downBtn"));
  turnWheel({200, 150}, -10);
  drag({200, 250}, {200, 120});
  drag(middle(thumb()), {608, 300});
  wait(1100);
  EXPECT_EQ(bar->scrollPosition(), 0);
}

struct Lists : Screen {
  Ref<RowList> list(const RowList::Layout& layout, int count) {
    const auto list = make<RowList>(316, 200, layout);
    container->addToLayer(list, GameContainer::LAYER_DIALOG);
    list->setRows(count, [this](int index) {
      ++made;
      const auto tile = rectangle({0, 0, 90, 36});
      tile->on(event::click, tile, [this, index] { clicked.push_back(index); });
      return tile;
    });
    wait(40);
    return list;
  }
  int made = 0;
  std::vector<int> clicked;
};

TEST_F(Lists, CreateRowsWhenTheyBecomeVisible) {
  const auto rows = list({.pitch = 40}, 1000);
  EXPECT_EQ(made, 200 / 40);

  rows->scrollTo(995);
  EXPECT_EQ(made, 2 * 200 / 40);
  EXPECT_FALSE(rows->row(500));
  EXPECT_FALSE(rows->row(0)->visible());
  EXPECT_TRUE(rows->row(999)->visible());
}

TEST_F(Lists, CanBeEmptied) {
  const auto rows = list({.pitch = 40}, 10);

  rows->setRows({});

  EXPECT_EQ(rows->count(), 0);
}

TEST_F(Lists, ScrollWithoutClickingWhenDragged) {
  list({.pitch = 40}, 1000);

  drag({20, 190}, {20, 90});
  wait(1200);
  EXPECT_THAT(clicked, ElementsAre());

  click({150, 110});  // row 2 before the drag
  EXPECT_THAT(clicked, ElementsAre(testing::Gt(2)));
}

TEST_F(Lists, FollowPointerAtAnyScale) {
  const auto rows = list({.pitch = 40}, 100);
  rows->setScale(1.2);
  const auto top = [&] { return rows->row(4)->toGlobal({}).y; };
  const double before = top();

  press({150, 200});
  move({150, 140});

  EXPECT_DOUBLE_EQ(top(), before - 60);
}

TEST_F(Lists, StopWithoutClickingWhenTouchedWhileMoving) {
  const auto rows = list({.pitch = 40}, 100);
  drag({150, 190}, {150, 50});
  wait(100);
  const double position = rows->scrollBar().scrollPosition();

  click({150, 100});
  wait(1000);
  EXPECT_EQ(rows->scrollBar().scrollPosition(), position);
  EXPECT_THAT(clicked, ElementsAre());

  click({150, 100});
  EXPECT_THAT(clicked, testing::SizeIs(1));
}

TEST_F(Lists, ScrollWhenWheelTurnsOverTheirBar) {
  const auto rows = list({.pitch = 40}, 100);

  turnWheel(middle(rows->scrollBar()), -3);

  EXPECT_EQ(rows->scrollBar().targetPosition(), 1);
}

TEST_F(Lists, CanHaveColumns) {
  const auto grid = list({.pitch = 40, .columns = 3, .columnPitch = 100, .padding = 5}, 16);

  click({210, 50});  // third column, second row
  EXPECT_THAT(clicked, ElementsAre(5));

  grid->scrollTo(15);
  const double contentHeight = 6 * 40 + 2 * 5;
  EXPECT_EQ(grid->panel().contents().y(), 200 - contentHeight);
}

struct HorizontalLists : Lists {
  const Ref<RowList> strip = list({.pitch = 100, .horizontal = true, .scrollBar = false}, 9);
};

TEST_F(HorizontalLists, ScrollSideways) {
  drag({300, 20}, {120, 20}, 2);
  strip->scrollBar().stopTween();
  EXPECT_THAT(strip->panel().contents().x(), DoubleNear(120 - 300, 0.01));

  click({100, 100});
  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(HorizontalLists, FollowStrongerDirectionOfWheel) {
  strip->scrollTo(4);
  move({100, 100});
  const double before = strip->scrollBar().targetPosition();

  const struct {
    double away, right, position;
  } turns[] = {{3, 0, before - 1}, {-1, -3, before - 2}, {0, 3, before - 1}};
  for (const auto& turn : turns) {
    stage->turnWheel(turn.away, turn.right);
    EXPECT_DOUBLE_EQ(strip->scrollBar().targetPosition(), turn.position);
  }
}

struct PlayerLists : Lists {
  struct Player {
    Player(int id) : charID(id) {}
    int charID;
  };
  void show(const std::vector<Player>& players) {
    rows->renew(players, [this, players](int index) {
      const auto tile = rectangle({0, 0, 90, 36});
      tile->on(event::click, tile, [this, id = players[index].charID] { clicked.push_back(id); });
      return tile;
    });
  }
  const Ref<RowList> rows = list({.pitch = 40}, 0);
};

TEST_F(PlayerLists, IgnoreClicksRightAfterPlayersMoved) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  wait(500);

  show({2, 3, 4, 5, 6, 7, 8, 9});
  click({150, 10});
  EXPECT_THAT(clicked, ElementsAre());

  wait(600);
  click({150, 10});
  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(PlayerLists, AcceptClicksIfOnlyTilesAreNew) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  wait(500);

  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  click({150, 50});

  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(PlayerLists, KeepScrollPositionWhenPlayersChange) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  rows->scrollTo(2);

  show({1, 2, 4, 5, 6, 7, 8, 9});
  wait(600);
  click({150, 10});

  EXPECT_THAT(clicked, ElementsAre(4));
}

TEST_F(Lists, PanelIsLimitedToItsArea) {
  const auto panel = make<Panel>();
  container->addToLayer(panel, GameContainer::LAYER_DIALOG);
  panel->setSize(100, 50);
  const auto tile = rectangle({0, 0, 100, 50});
  int clicks = 0;
  tile->on(event::click, nullptr, [&] { ++clicks; });
  panel->add(tile);
  wait(40);
  for (const auto& [y, inside] :
       {std::pair{0.0, true}, {49.0, true}, {50.0, false}, {-49.0, true}, {-50.0, false}}) {
    tile->setY(y);
    EXPECT_EQ(panel->withinBounds(tile), inside) << y;
  }
  tile->setY(30);
  click({50, 40});
  click({50, 60});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(panel->parent()->height(), 50);
}

}  // namespace
