/*
 * Drives scroll bars, row lists and panels with simulated pointer and wheel input and checks where
 * they scroll and which clicks get through. ScrollBars sets up a bar that listens to a separate
 * area and records its events; Lists builds row lists whose tiles record clicks. Derived fixtures
 * bring these into a state such as a held arrow, a swipe or a list in motion. Time passes in
 * wait(), so targetPosition() can be checked right after an input, while scrollPosition() may need
 * a wait until the motion ends.
 */
#include "Screen.h"
#include "ui/utility/RowList.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;

struct ScrollBars : Screen {
  ScrollBars() {
    bar->setPosition(600, 100);
    // Of these 232, 200 are track: 10 scroll units of 20 each. The thumb covers 4 of them, which
    // is 80, and can travel the other 120 for the 6 units up to LAST_POSITION.
    bar->setHeight(232);
    container->addToLayer(bar, GameContainer::LAYER_DIALOG);
    container->addToLayer(area, GameContainer::LAYER_DIALOG);
    bar->listenForWheel(area);
    bar->listenForSwipe(area);
    bar->on(event::change, nullptr, [this] { ++changes; });
    // The type is captured by value, since the loop variable is gone when events arrive.
    for (Name type :
         {ScrollbarEvent::SWIPE_BEGIN, ScrollbarEvent::SWIPE_END, ScrollbarEvent::TRIGGERED})
      bar->on(type, nullptr, [this, type] { events.emplace_back(type.text()); });
    wait(40);
  }
  DisplayObject& thumb() { return bar->child("thumb"); }

  static constexpr double VISIBLE = 4, TOTAL = 10;  // scroll units
  static constexpr double LAST_POSITION = TOTAL - VISIBLE;
  static constexpr double UNIT = 20;  // distance by which the thumb moves for each scroll unit
  const Ref<ScrollBar> bar = make<ScrollBar>(VISIBLE, TOTAL);
  const Ref<Sprite> area = rectangle({100, 100, 400, 200});
  int changes = 0;
  std::vector<std::string> events;
};

TEST_F(ScrollBars, ThumbShowsPosition) {
  EXPECT_EQ(thumb().height(), VISIBLE * UNIT);

  bar->setScrollPosition(3);
  EXPECT_EQ(thumb().y(), ScrollBar::INSET_LENGTH + 3 * UNIT);
  // Positions set by code are not reported as changes.
  EXPECT_EQ(changes, 0);
}

TEST_F(ScrollBars, PositionEndsWithLastUnitInView) {
  bar->setScrollPosition(99);

  EXPECT_EQ(bar->scrollPosition(), LAST_POSITION);
}

TEST_F(ScrollBars, ThumbKeepsMinimumLengthInShortBar) {
  bar->setHeight(40);
  wait(40);

  EXPECT_EQ(thumb().height(), ScrollBar::MIN_THUMB_LENGTH);
}

TEST_F(ScrollBars, ThumbFollowsPointerUntilItIsReleased) {
  const Point grip = middle(thumb());
  press(grip);

  move({grip.x + 90, grip.y + 3 * UNIT});  // also works beside the bar
  EXPECT_EQ(bar->scrollPosition(), 3);

  release();
  move(grip);
  EXPECT_EQ(bar->scrollPosition(), 3);
}

TEST_F(ScrollBars, ThumbStopsAtEndOfTrack) {
  const Point grip = middle(thumb());

  press(grip);
  move({grip.x, grip.y + 500});

  EXPECT_EQ(bar->scrollPosition(), LAST_POSITION);
}

TEST_F(ScrollBars, ReportNoChangesWhileThumbRestsAtEnd) {
  const Point grip = middle(thumb());
  press(grip);
  move({grip.x, grip.y + 500});
  move({grip.x, grip.y + 510});  // reported as well, although the thumb is already at the end
  const int before = changes;

  move({grip.x, grip.y + 520});

  EXPECT_EQ(changes, before);
}

TEST_F(ScrollBars, ClickBelowThumbScrollsDown) {
  const Rect box = thumb().bounds(container);

  click(Point{box.center().x, box.bottom() + UNIT});
  wait(500);

  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 1);
}

TEST_F(ScrollBars, ClickAboveThumbScrollsUp) {
  bar->setScrollPosition(3);
  // The thumb has already moved by 3 * UNIT here, so its bounds must be read after the position is
  // set.
  const Rect box = thumb().bounds(container);

  click(Point{box.center().x, box.y - UNIT});
  wait(500);

  EXPECT_DOUBLE_EQ(bar->scrollPosition(), 3 - 1);
}

struct HeldArrow : ScrollBars {
  HeldArrow() {
    // A long track keeps the arrow from reaching the end while its speed is measured.
    bar->setTrackSize(100);
    wait(40);
    press(middle(bar->child("downBtn")));  // scrolls by the first unit
  }
  // Returns the milliseconds until the bar scrolls by another unit.
  double timeToNextUnit() {
    // The target jumps by a whole unit, while the scroll position glides towards it and changes in
    // between. The limit ends the loop if the bar does not scroll at all.
    const double before = bar->targetPosition();
    double time = 0;
    while (bar->targetPosition() == before && time < 1000) {
      wait(1);
      ++time;
    }
    return time;
  }
};

TEST_F(HeldArrow, ScrollsFasterAndFaster) {
  const double first = timeToNextUnit(), second = timeToNextUnit(), third = timeToNextUnit();

  // Excludes the case that the loop ran into its limit.
  EXPECT_LT(first, 1000);
  EXPECT_LT(second, first);
  EXPECT_LT(third, second);
}

TEST_F(HeldArrow, StopsWhenPointerIsReleasedElsewhere) {
  move({10, 10});
  release();

  wait(2000);

  EXPECT_EQ(bar->scrollPosition(), 1);
}

TEST_F(ScrollBars, UpperArrowScrollsBack) {
  bar->setScrollPosition(3);

  click(bar->child("upBtn"));

  EXPECT_EQ(bar->targetPosition(), 3 - 1);
}

TEST_F(ScrollBars, ArrowsReachEndBetweenSteps) {
  bar->setTrackSize(5.5);
  // The end is at 5.5 - 4 = 1.5, so the second click moves by just half a unit and the third has
  // no effect.
  for (int i = 0; i < 3; ++i) click(bar->child("downBtn"));
  wait(500);
  EXPECT_EQ(bar->scrollPosition(), 1.5);
}

TEST_F(ScrollBars, WheelMovesOneUnitPerNotch) {
  constexpr double notch = 3;  // the wheel reports three lines
  const Point onList = middle(*area);

  turnWheel(onList, -2 * notch);
  // Turns add up in the target, even though the bar has had no time to follow.
  EXPECT_EQ(bar->targetPosition(), 2);

  turnWheel(onList, notch);
  EXPECT_EQ(bar->targetPosition(), 2 - 1);

  turnWheel(onList, -notch / 4);  // as on a touchpad
  EXPECT_EQ(bar->targetPosition(), 1 + 0.25);
}

TEST_F(ScrollBars, ReportThatPlayerHasTurnedWheel) {
  turnWheel(middle(*area), -3);

  EXPECT_THAT(events, ElementsAre("TRIGGERED"));
}

TEST_F(ScrollBars, SwipeStartsAfterTwelveUnits) {
  press({200, 250});
  move({200, 250 - 12});
  // A distance of exactly 12 is not yet a swipe, so nothing scrolls and SWIPE_BEGIN is missing
  // below; the release is reported anyway.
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
  // The last speed, 20 per frame, carries the bar 2 units further. If the repeated position
  // counted as standing still, the target would stay at 1.2.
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

struct UselessScrollBar : ScrollBars {
  UselessScrollBar() {
    bar->setThumbSize(bar->trackSize());  // everything is visible
    wait(40);
  }
};

TEST_F(UselessScrollBar, IsDimmed) {
  const double alpha = bar->alpha();

  EXPECT_LT(alpha, 1);
}

TEST_F(UselessScrollBar, IgnoresArrowAndWheel) {
  click(bar->child("downBtn"));
  turnWheel(middle(*area), -10);
  wait(1000);

  EXPECT_EQ(bar->scrollPosition(), 0);
}

TEST_F(UselessScrollBar, CannotBeDragged) {
  const Point grip = middle(thumb());

  drag(grip, {grip.x, grip.y + 100});

  EXPECT_EQ(bar->scrollPosition(), 0);
}

TEST_F(UselessScrollBar, IgnoresSwipeOverList) {
  const Point bottom{200, 250}, top{200, 120};

  drag(bottom, top);
  wait(1100);

  EXPECT_EQ(bar->scrollPosition(), 0);
}

struct Lists : Screen {
  static constexpr double HEIGHT = 200;
  static constexpr int VISIBLE_ROWS = 5;  // with a height of 40

  Ref<RowList> list(const RowList::Layout& layout, int count) {
    const auto list = make<RowList>(316, HEIGHT, layout);
    container->addToLayer(list, GameContainer::LAYER_DIALOG);
    // The list calls this function when it first needs a row, so the counter shows how many rows
    // have been created so far.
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
  EXPECT_EQ(made, VISIBLE_ROWS);

  // Shows rows 995 to 999. Five new rows are made for them, the ones between are not created, and
  // row 0 still exists but is hidden.
  rows->scrollTo(1000 - VISIBLE_ROWS);

  EXPECT_EQ(made, 2 * VISIBLE_ROWS);
  EXPECT_FALSE(rows->row(500));  // skipped
  EXPECT_FALSE(rows->row(0)->visible());
  EXPECT_TRUE(rows->row(999)->visible());
}

TEST_F(Lists, CanBeEmptied) {
  const auto rows = list({.pitch = 40}, 10);

  rows->setRows({});

  EXPECT_EQ(rows->count(), 0);
}

TEST_F(Lists, ScrollWithoutClickWhenDragged) {
  const auto rows = list({.pitch = 40}, 100);
  const Point top{150, 50}, bottom{150, 190};

  drag(bottom, top);

  EXPECT_GT(rows->scrollBar().scrollPosition(), 0);
  EXPECT_THAT(clicked, ElementsAre());
}

TEST_F(Lists, FollowPointerAtAnyScale) {
  const auto rows = list({.pitch = 40}, 100);
  rows->setScale(1.2);
  const auto top = [&] { return rows->row(4)->toGlobal({}).y; };
  const double before = top();

  press({150, 200});
  move({150, 140});

  // At a scale of 1.2, 60 on the screen are 50 in the list's own units. Without the conversion,
  // the row would move by 72.
  EXPECT_DOUBLE_EQ(top(), before - 60);
}

// A list keeps moving for a moment after the player has dragged it.
struct MovingList : Lists {
  MovingList() {
    drag({150, 190}, {150, 50});
    wait(100);
  }
  const Point onRow{150, 100};
  const Ref<RowList> rows = list({.pitch = 40}, 100);
};

TEST_F(MovingList, StopsWithoutClickWhenTouched) {
  const double position = rows->scrollBar().scrollPosition();

  click(onRow);
  wait(1000);

  EXPECT_EQ(rows->scrollBar().scrollPosition(), position);
  EXPECT_THAT(clicked, ElementsAre());
}

TEST_F(MovingList, CanBeClickedOnceItHasStopped) {
  click(onRow);  // stops the list
  wait(1000);

  click(onRow);

  EXPECT_THAT(clicked, testing::SizeIs(1));
}

TEST_F(Lists, ScrollWhenWheelTurnsOverTheirBar) {
  const auto rows = list({.pitch = 40}, 100);

  turnWheel(middle(rows->scrollBar()), -3);

  EXPECT_EQ(rows->scrollBar().targetPosition(), 1);
}

TEST_F(Lists, CanHaveColumns) {
  list({.pitch = 40, .columns = 3, .columnPitch = 100}, 16);
  // 210 / 100 is column 2 and 50 / 40 is row 1, both counted from 0: 1 * 3 + 2 = 5.
  const Point thirdColumnOfSecondRow{210, 50};

  click(thirdColumnOfSecondRow);

  EXPECT_THAT(clicked, ElementsAre(5));
}

TEST_F(Lists, HavePaddingAtBothEnds) {
  const auto rows = list({.pitch = 40, .padding = 5}, 16);
  constexpr double tileHeight = 36;  // the tile is centred in its row, which is 40 high
  EXPECT_EQ(rows->row(0)->bounds(rows).y, 5 + (40 - tileHeight) / 2);

  rows->scrollTo(15);

  const double contentHeight = 16 * 40 + 2 * 5;
  // 650 units of content in a height of 200 end at -450. The position 15 is limited to this, so
  // that the lower padding is in view.
  EXPECT_EQ(rows->panel().contents().y(), HEIGHT - contentHeight);
}

struct HorizontalLists : Lists {
  // Distances by which the wheel turns. On a touchpad, it can turn in two directions at once.
  struct Turn {
    double up = 0, down = 0, left = 0, right = 0;
  };
  // Returns by how many tiles the list scrolls.
  double scrollWithWheel(const Turn& turn) {
    // Starts away from both ends, so that the list has room for a tile in either direction.
    strip->scrollTo(4);
    const double before = strip->scrollBar().targetPosition();
    move(middle(*strip));
    stage->turnWheel(turn.up - turn.down, turn.right - turn.left);
    return strip->scrollBar().targetPosition() - before;
  }
  static constexpr double NOTCH = 3;  // scrolls one tile
  const Ref<RowList> strip = list({.pitch = 100, .horizontal = true, .scrollBar = false}, 9);
};

TEST_F(HorizontalLists, ScrollSideways) {
  drag({300, 20}, {120, 20}, 2);
  // Ends the glide after the drag, which would move the contents on and use up the click below to
  // stop the list.
  strip->scrollBar().stopTween();
  EXPECT_THAT(strip->panel().contents().x(), DoubleNear(120 - 300, 0.01));

  click({100, 100});
  // The contents are 180 to the left, so x = 100 hits 280, in the tile that starts at 200.
  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(HorizontalLists, ScrollWithWheelInAnyDirection) {
  EXPECT_DOUBLE_EQ(scrollWithWheel({.up = NOTCH}), -1);
  EXPECT_DOUBLE_EQ(scrollWithWheel({.right = NOTCH}), 1);
}

TEST_F(HorizontalLists, FollowStrongerDirectionOfWheel) {
  // Adding both directions would give 1/3 - 1, which is not a whole tile.
  EXPECT_DOUBLE_EQ(scrollWithWheel({.down = 1, .left = NOTCH}), -1);
}

// These lists are filled again whenever the server sends new data. Clicks are ignored for a moment
// if they could hit another player than intended.
struct PlayerLists : Lists {
  struct Player {
    // Not explicit, so that show() can be called with plain numbers.
    Player(int id) : charID(id) {}
    int charID;
  };
  void show(const std::vector<Player>& players) {
    // The list makes rows later too, when they come into view, so the function keeps its own copy
    // of the players.
    rows->renew(players, [this, players](int index) {
      const auto tile = rectangle({0, 0, 90, 36});
      tile->on(event::click, tile, [this, id = players[index].charID] { clicked.push_back(id); });
      return tile;
    });
  }
  static constexpr double PAUSE = 500;  // long enough for clicks to count again
  const Point firstVisibleRow{150, 10}, secondVisibleRow{150, 50};
  const Ref<RowList> rows = list({.pitch = 40}, 0);
};

TEST_F(PlayerLists, IgnoreClicksRightAfterPlayersMoved) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  wait(PAUSE);

  // Player 2 takes the place of player 1, so a click now could be meant for either.
  show({2, 3, 4, 5, 6, 7, 8, 9});
  click(firstVisibleRow);
  EXPECT_THAT(clicked, ElementsAre());

  wait(PAUSE);
  click(firstVisibleRow);
  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(PlayerLists, AcceptClicksIfPlayersAreTheSameAsBefore) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  wait(PAUSE);

  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  click(secondVisibleRow);

  EXPECT_THAT(clicked, ElementsAre(2));
}

TEST_F(PlayerLists, KeepScrollPositionWhenPlayersChange) {
  show({1, 2, 3, 4, 5, 6, 7, 8, 9});
  rows->scrollTo(2);  // to player 3

  show({1, 2, 4, 5, 6, 7, 8, 9});  // player 3 has left, so player 4 moves up
  wait(PAUSE);
  // The position is kept by index, not by player.
  click(firstVisibleRow);

  EXPECT_THAT(clicked, ElementsAre(4));
}

// A tile of the same size as the panel that contains it.
struct Panels : Screen {
  Panels() {
    container->addToLayer(panel, GameContainer::LAYER_DIALOG);
    panel->setSize(100, HEIGHT);
    panel->add(tile);
    wait(40);
  }
  static constexpr double HEIGHT = 50;  // of the panel and the tile
  const Ref<Panel> panel = make<Panel>();
  const Ref<Sprite> tile = rectangle({0, 0, 100, HEIGHT});
};

TEST_F(Panels, KnowWhetherPartOfObjectIsInside) {
  // At 49 and -49, one unit of the tile still overlaps the panel; at 50 and -50 the edges only
  // touch, which does not count.
  for (double y : {0.0, HEIGHT - 1, 1 - HEIGHT}) {
    tile->setY(y);
    EXPECT_TRUE(panel->withinBounds(tile)) << y;
  }
  for (double y : {HEIGHT, -HEIGHT}) {
    tile->setY(y);
    EXPECT_FALSE(panel->withinBounds(tile)) << y;
  }
}

TEST_F(Panels, HidePartsOutsideFromClicks) {
  int clicks = 0;
  tile->on(event::click, nullptr, [&] { ++clicks; });
  tile->setY(HEIGHT / 2);  // so that its lower half is outside

  // y = 60 is on the tile, which reaches from 25 to 75, but below the panel's end at 50.
  click({50, HEIGHT + 10});
  EXPECT_EQ(clicks, 0);

  click({50, HEIGHT - 10});
  EXPECT_EQ(clicks, 1);
}

TEST_F(Panels, DoNotGrowWithTheirContents) {
  tile->setY(30);

  // The tile now ends at 80, yet the layer measures just the panel's 50.
  EXPECT_EQ(panel->parent()->height(), HEIGHT);
}

}  // namespace
