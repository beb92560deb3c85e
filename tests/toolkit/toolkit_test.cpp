/*
 * Exercises display helpers and widgets, from fitting and row lists to dragging, logs and
 * countdowns, by acting like a user and looking at the result. The fixtures build on Toolkit,
 * whose show puts an object on the dialog layer and whose box measures it in the container's
 * coordinates, so objects with different parents can be compared. Tests then click, drag or press,
 * let time pass with wait, and compare bounds, text or counters. Fixture members are initialized
 * in the order of their declaration and before the constructor's body, so the bodies can rely on
 * the whole scene.
 */
#include "Screen.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/DragAndDrop.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ScrolledText.h"
#include "ui/utility/Slot.h"

namespace {

using testing::ElementsAre;

struct Toolkit : Screen {
  // Returns a plain reference. When the object is created in the call, the layer has to keep it
  // alive, so the reference must not be used after the object has left the layer.
  template <class T>
  T& show(const Ref<T>& object) {
    container->addToLayer(object, GameContainer::LAYER_DIALOG);
    return *object;
  }
  Rect box(const DisplayObject& object) const { return object.bounds(container); }
  // The index is ignored. It is there so that the function itself can be passed to setRows and
  // refill, which call it with the index of a row.
  static Ref<DisplayObject> tile(int) { return rectangle({0, 0, 30, 30}); }
  // Puts the child one level deeper, so that tests of removal show whether it goes down through
  // the holder.
  static Ref<Sprite> holding(const Ref<DisplayObject>& child) {
    const auto holder = rectangle({0, 0, 100, 30});
    holder->add(child);
    return holder;
  }
};

struct FilledPlaceholder : Toolkit {
  // Gives the placeholder the area {200, 100, 100, 60}, whose centre is (250, 130).
  FilledPlaceholder() { placeholder.setPosition(200, 100); }
  Sprite& placeholder = show(rectangle({0, 0, 100, 60}));
};

TEST_F(FilledPlaceholder, FitsObjectsOfAnySize) {
  // Measured while the placeholder is still empty, so that the object shown in it can't influence
  // the expected value.
  const Rect area = box(placeholder);
  // Both have the placeholder's proportions of 5 to 3, so they can fill it exactly: the small one
  // must grow tenfold, the large one shrink to a tenth.
  const auto small = rectangle({0, 0, 10, 6}), large = rectangle({0, 0, 1000, 600});

  Util::showIn(placeholder, small);
  EXPECT_EQ(box(*small), area);

  Util::showIn(placeholder, large);
  EXPECT_EQ(box(*large), area);
}

TEST_F(FilledPlaceholder, KeepsProportionsOfObject) {
  const Rect area = box(placeholder);  // wider than high
  const auto square = rectangle({0, 0, 20, 20});

  Util::showIn(placeholder, square);

  // The height of 60 is the tighter limit, so the square becomes 60 by 60 and leaves 20 free on
  // its left and right.
  EXPECT_EQ(box(*square).width, area.height);
  EXPECT_EQ(box(*square).height, area.height);
  EXPECT_EQ(box(*square).center(), area.center());
}

TEST_F(FilledPlaceholder, ShowsOnlyLatestObject) {
  const auto first = rectangle({0, 0, 20, 20}), second = rectangle({0, 0, 20, 20});

  Util::showIn(placeholder, first);
  Util::showIn(placeholder, second);

  EXPECT_FALSE(first->parent());
  EXPECT_EQ(second->parent(), &placeholder);
}

TEST_F(Toolkit, PlaceholderMayHaveItsOriginInItsCenter) {
  // Here the position is also the centre. Code that took the origin for the upper left corner
  // would put the square around (300, 160) instead of (250, 130).
  Sprite& placeholder = show(rectangle({-50, -30, 100, 60}));
  placeholder.setPosition(250, 130);
  const auto square = rectangle({0, 0, 20, 20});

  Util::showIn(placeholder, square);

  EXPECT_EQ(box(*square).center(), (Point{250, 130}));
}

struct TwoColumns : Toolkit {
  // Tiles are 30 high, so a tile centred in the first row reaches from 5 to 35.
  static constexpr double ROW = 40;                              // height
  // Two columns share the width of 200, so each is 100 wide and their centres lie at 50 and 150.
  static constexpr double LEFT = 50, MIDDLE = 100, RIGHT = 150;  // centres of the columns and list
  RowList& list = show(make<RowList>(200, 200, RowList::Layout{.columns = 2, .scrollBar = false}));
};

TEST_F(TwoColumns, CenterTilesInTheirCells) {
  const auto left = tile(0), right = tile(1), nextRow = tile(2);

  // Cells are filled row by row, so the third tile starts the second row, with its centre at (50,
  // 60).
  list.setRows({left, right, nextRow});

  EXPECT_EQ(middle(*left), (Point{LEFT, ROW / 2}));
  EXPECT_EQ(middle(*right), (Point{RIGHT, ROW / 2}));
  EXPECT_EQ(middle(*nextRow), (Point{LEFT, ROW + ROW / 2}));
}

TEST_F(TwoColumns, CenterTilesWhateverTheirOrigin) {
  // The bounds must be centred, not the position: this tile belongs at (50, 20), while one with
  // its origin in the corner belongs at (35, 5).
  const auto originInCenter = rectangle({-15, -15, 30, 30});

  list.setRows({originInCenter});

  EXPECT_EQ(middle(*originInCenter), (Point{LEFT, ROW / 2}));
}

TEST_F(TwoColumns, CanShowSameTilesAgain) {
  const auto tile = rectangle({-15, -15, 30, 30});

  list.setRows({tile});
  // The tile now comes with the position from the first call. An offset added to that position
  // instead of replacing it would move the tile away from its cell.
  list.setRows({tile});

  EXPECT_EQ(middle(*tile), (Point{LEFT, ROW / 2}));
}

TEST_F(TwoColumns, GiveHeadingsRowOfTheirOwn) {
  constexpr int heading = 1;
  constexpr double headingHeight = 20;
  constexpr double usualHeight = 0;  // stands for the height of the list's other rows
  const auto heightOf = [](int index) { return index == heading ? headingHeight : usualHeight; };

  // The first row reaches from 0 to 40 though its right cell stays empty, the heading from 40 to
  // 60 and the last row from 60 to 100. The centres are thus 20, 50 and 80, with 30 between
  // neighbours.
  list.setRows(3, tile, heightOf);

  const Point above = middle(*list.row(0)), title = middle(*list.row(heading));
  const Point below = middle(*list.row(2));
  EXPECT_EQ(title.x, MIDDLE);
  EXPECT_EQ(title.y - above.y, ROW / 2 + headingHeight / 2);
  EXPECT_EQ(below.y - title.y, headingHeight / 2 + ROW / 2);
}

TEST_F(TwoColumns, KeepScrollPositionWhenRefilled) {
  list.setRows(100, tile);
  // Tile 50 is in row 25, which begins at 1000, far below the visible 200.
  const Point before = middle(*list.reveal(50));  // scrolls to this tile

  list.refill(100, tile);

  // The tile is looked up again because refill gets the factory and may have replaced the one seen
  // before.
  EXPECT_EQ(middle(*list.row(50)), before);
}

TEST_F(TwoColumns, ReturnToStartWhenRefilledWithFewTiles) {
  list.setRows(100, tile);
  list.reveal(50);

  // Two tiles fill a single row, so there is nothing left to scroll and the old offset would leave
  // the list looking empty.
  list.refill(2, tile);

  EXPECT_EQ(middle(*list.row(0)), (Point{LEFT, ROW / 2}));
}

TEST_F(TwoColumns, StopSwipeWhenScrolledByCode) {
  list.setRows(100, tile);
  const Point bottom{LEFT, 190}, top{LEFT, 10};
  constexpr int steps = 2;  // so fast that the list keeps scrolling
  drag(bottom, top, steps);

  list.scrollTo(0);
  // Leaves time for a swipe that is still running to move the list away from its start again.
  wait(1200);

  EXPECT_TRUE(list.atStart());
  // Checks the real offset of the contents too, not just what the list says about itself.
  EXPECT_EQ(list.panel().contents().y(), 0);
}

// A strip with room for three tiles, and an arrow at each end.
struct StripWithArrows : Toolkit {
  StripWithArrows() { strip.useArrows(back, forth); }
  RowList& strip = show(make<RowList>(120, 40, RowList::Layout{.horizontal = true}));
  Sprite& back = show(rectangle({0, 100, 40, 40}));
  Sprite& forth = show(rectangle({80, 100, 40, 40}));
};

TEST_F(StripWithArrows, TurnsPages) {
  // Six tiles make two pages of three, so the first page has nothing before it and one page after
  // it.
  strip.setRows(6, tile);
  EXPECT_FALSE(back.mouseEnabled);
  EXPECT_TRUE(forth.mouseEnabled);
  const Point firstPlace = middle(*strip.row(0));

  click(forth);
  wait(500);

  // A click moves the strip by a whole page: tile 3 takes the place of tile 0. As this is the last
  // page, the arrows swap their states.
  EXPECT_EQ(middle(*strip.row(3)), firstPlace);
  EXPECT_TRUE(back.mouseEnabled);
  EXPECT_FALSE(forth.mouseEnabled);
}

TEST_F(StripWithArrows, HidesArrowsIfAllTilesFit) {
  // Three tiles fill the strip exactly. With nothing to turn to, the arrows vanish instead of just
  // being disabled.
  strip.setRows(3, tile);

  EXPECT_FALSE(back.visible() || forth.visible());
}

TEST_F(StripWithArrows, HasNoScrollBar) {
  // The strip returns a bar in any case, so its missing parent is what tells that it isn't
  // displayed.
  const ScrollBar& bar = strip.scrollBar();

  EXPECT_FALSE(bar.parent());
}

TEST_F(Toolkit, RemovingWindowRemovesTilesOfItsList) {
  // The test keeps its own reference to the tile, so that it can still be asked after the window
  // has gone.
  const auto tile = make<GameSprite>();
  GameSprite& window = show(make<GameSprite>());
  window.add(make<RowList>(200, 200, RowList::Layout{})).setRows({tile});

  window.remove();

  EXPECT_TRUE(tile->isRemoved());
}

TEST_F(Toolkit, RemovingWindowRemovesContentsOfHiddenTab) {
  const auto inHiddenTab = make<GameSprite>();
  BasicTabbedWindowOptions options;
  options.allTabs = {{make<RevampedTab>("shown"), rectangle({0, 0, 100, 30})},
                     {make<RevampedTab>("hidden"), holding(inHiddenTab)}};

  // The temporary reference lasts until the end of the statement, so the window exists while it is
  // being removed.
  show(make<BasicTabbedWindow>(options)).remove();

  EXPECT_TRUE(inHiddenTab->isRemoved());
}

TEST_F(Toolkit, RemovingWindowRemovesItsButtons) {
  const auto button = make<GameSprite>();

  show(make<BasicWindow>(BasicWindowOptions{.bottomContents = holding(button)})).remove();

  EXPECT_TRUE(button->isRemoved());
}

struct CountingWindow : BasicTabbedWindow {
  CountingWindow() : BasicTabbedWindow({}) {}
  void onTabSelected() override { ++selections; }
  int selections = 0;
};

// A window may get its tabs again in another order. They must not keep their old listeners.
TEST_F(Toolkit, TabsCanChangePlaces) {
  const TabContent pets{make<RevampedTab>("Pets"), holding(tile(0))};
  const TabContent items{make<RevampedTab>("Items"), holding(tile(1))};
  CountingWindow& window = show(make<CountingWindow>());
  window.setAllTabs({pets, items});
  // Pets moves from place 0 to place 1. A listener left from the first call could select the tab
  // now at place 0, which is Items, or raise the count to 2.
  window.setAllTabs({items, pets});

  Util::click(pets.tab);

  EXPECT_EQ(&window.content(), pets.content);
  EXPECT_EQ(window.selections, 1);
}

TEST_F(Toolkit, ClosingByCodeClicksCloseButton) {
  BasicWindow& window = show(make<BasicWindow>());
  int clicks = 0;
  window.closeBtn().on(event::click, nullptr, [&] { ++clicks; });

  // Code that listens to the button thus hears of both ways to close the window.
  window.close();

  EXPECT_EQ(clicks, 1);
}

struct Payer : Object {
  void pay() { ++paid; }
  int paid = 0;
};

TEST_F(Toolkit, ButtonCallsMethodOnceEvenIfAddedTwice) {
  const auto payer = make<Payer>();
  Sprite& button = show(rectangle({0, 0, 30, 30}));
  Util::onClick(button, payer.get(), &Payer::pay);
  // A listener is known by its object and method together, so this second call must change
  // nothing.
  Util::onClick(button, payer.get(), &Payer::pay);

  click(button);

  EXPECT_EQ(payer->paid, 1);
}

TEST_F(Toolkit, ButtonForgetsRemovedMethod) {
  const auto payer = make<Payer>();
  Sprite& button = show(rectangle({0, 0, 30, 30}));
  Util::onClick(button, payer.get(), &Payer::pay);

  // Takes the same pair of object and method that onClick was given.
  button.off(event::click, payer.get(), &Payer::pay);
  click(button);

  EXPECT_EQ(payer->paid, 0);
}

TEST_F(Toolkit, TileKeepsMovingWhilePressed) {
  auto& tile = show(make<ClickableGameSprite>());
  tile.add(rectangle({0, 0, 300, 300}));
  // The animation takes 200 ms and the press lasts 300 ms, so it has to reach its end while the
  // tile is held down. Neither press nor release may undo its result.
  animate(&tile, 0.2, {.x = 50, .scaleX = 2});

  press({100, 100});
  wait(300);
  release();

  EXPECT_EQ(box(tile), (Rect{50, 0, 2 * 300, 300}));
}

TEST_F(Toolkit, TileIgnoresClicksWhileDisabled) {
  auto& tile = show(make<ClickableGameSprite>());
  tile.add(rectangle({0, 0, 300, 300}));
  int clicks = 0;
  tile.on(event::click, nullptr, [&] { ++clicks; });
  // Proves that a click at this point reaches the tile, so that the unchanged count below can be
  // put down to disableButton.
  click({100, 100});
  EXPECT_EQ(clicks, 1);

  Util::disableButton(&tile);
  click({100, 100});

  EXPECT_EQ(clicks, 1);
}

struct Ornaments : Toolkit {
  // Adds the ornaments before the object has a parent.
  Ornaments() {
    Util::setGlow(object, true);
    Util::setBadge(object, true, {.text = "12"});
    show(object);
    wait(400);
  }
  // Initialized before the constructor's body although it is declared below it. The rectangle is
  // drawn at (100, 100) and the object stays at its default position, so its own coordinates agree
  // with those of its parent.
  const Ref<Sprite> object = rectangle({100, 100, 40, 40});
};

TEST_F(Ornaments, DoNotChangeSizeOfObject) {
  EXPECT_EQ(object->bounds(), (Rect{100, 100, 40, 40}));
}

TEST_F(Ornaments, ExtendShapeOfObjectOnlyByBadge) {
  // Both points lie outside the square, which reaches from 100 to 140: one is 5 to its left, the
  // other 2 to its right. A hit can therefore come from an ornament alone.
  const Point onGlow{95, 120}, onBadge{142, 104};

  EXPECT_FALSE(object->hitShape(onGlow));
  EXPECT_TRUE(object->hitShape(onBadge));
}

TEST_F(Ornaments, IncludeGlowAroundWholeObject) {
  // Read from the default look, so the test still holds if that default changes. The glow adds
  // this width on both sides.
  constexpr double blur = Util::GlowLook{}.blur;

  EXPECT_EQ(Util::getChildByClass<Glow>(object)->at(0)->width(), 40 + 2 * blur);
}

TEST_F(Ornaments, CanBeRemoved) {
  Util::setGlow(object, false);
  Util::setBadge(object, false);

  // The rectangle has no other children, so zero means that both ornaments have gone.
  EXPECT_EQ(object->count(), 0);
}

TEST_F(Toolkit, AnchorFollowsItsEdge) {
  // The lower right corner of this square is at (800, 480), the size to which the loop below
  // returns.
  Sprite& corner = show(rectangle({760, 440, 40, 40}));
  Util::anchor(&corner, Util::POSITION_BOTTOM_RIGHT);
  // The first size differs from the last in width alone and the second in height alone. Coming
  // back to the last one shows that offsets don't add up.
  for (const Point size : {Point{1200, 480}, Point{800, 600}, Point{800, 480}}) {
    stage->setSize(size.x, size.y);
    EXPECT_EQ((Point{corner.bounds(stage).right(), corner.bounds(stage).bottom()}), size);
  }
}

// A strip of tiles that can be dragged into a slot below.
struct DraggableTiles : Toolkit {
  DraggableTiles() {
    strip.setRows(20, [this](int index) {
      const auto each = tile(index);
      each->on(event::click, nullptr, [this] { heard.emplace_back("click"); });
      // The pointer drags what copy returns, while the tile itself stays in the strip. The place
      // of the drop is passed to onDropped.
      Util::makeDraggable(
          each, {.copy = [] { return tile(0); }, .dropped = [this](Point at) { onDropped(at); }});
      return each;
    });
  }
  void onDropped(Point at) {
    heard.emplace_back(Util::liesOn(at, slot) ? "dropped in slot" : "dropped beside slot");
  }

  // Tiles take 40 each along the strip, so x = 100 falls on tile 2, which reaches from 80 to 120.
  // BELOW_TILE is under the strip, which ends at 40, but above the slot, which begins at 200.
  static constexpr Point ON_TILE{100, 20}, BELOW_TILE{100, 60}, ON_SLOT{40, 250};
  RowList& strip = show(make<RowList>(200, 40, RowList::Layout{.horizontal = true}));
  Sprite& slot = show(rectangle({0, 200, 100, 100}));
  std::vector<std::string> heard;  // what has happened to the tiles
};

TEST_F(DraggableTiles, CanBeDroppedIntoSlot) {
  // Leads mostly downwards, out of the strip, so it must move the tile and neither scroll the
  // strip nor count as a click.
  drag(ON_TILE, ON_SLOT);

  EXPECT_THAT(heard, ElementsAre("dropped in slot"));
  EXPECT_TRUE(strip.atStart());
}

TEST_F(DraggableTiles, AreNotClickedWhenPlayerBringsThemBack) {
  press(ON_TILE);
  move(BELOW_TILE);
  // Press and release now happen on the same tile, which would make a click if the pointer had not
  // dragged it in between.
  move(ON_TILE);
  release();

  EXPECT_THAT(heard, ElementsAre("dropped beside slot"));
}

TEST_F(DraggableTiles, AreDimmedWhileTheyAreDragged) {
  // This is the tile under ON_TILE, not the copy that follows the pointer.
  const DisplayObject& tile = *strip.row(2);

  press(ON_TILE);
  move(BELOW_TILE);
  EXPECT_LT(tile.alpha(), 1);

  release();
  EXPECT_EQ(tile.alpha(), 1);
}

TEST_F(DraggableTiles, CanBeClicked) {
  click(ON_TILE);

  EXPECT_THAT(heard, ElementsAre("click"));
}

TEST_F(DraggableTiles, ScrollStripWhenDraggedAlongIt) {
  const Point lastVisibleTile{180, 20}, firstTile{20, 20};

  // The same gesture along the strip belongs to the strip: it scrolls, and the tiles hear neither
  // a click nor a drop.
  drag(lastVisibleTile, firstTile);

  EXPECT_FALSE(strip.atStart());
  EXPECT_THAT(heard, ElementsAre());
}

TEST_F(DraggableTiles, CannotBeHitWhileScrolledOutOfView) {
  strip.scrollTo(5);
  wait(100);

  // With tile 5 at the start, tile 3 lies to the left of the visible part. It still has a place
  // there, so a hit test by bounds alone would find it.
  const DisplayObject& hidden = *strip.row(3);

  EXPECT_FALSE(Util::liesOn(middle(hidden), hidden));
}

TEST_F(DraggableTiles, CanDisappearWhileTheyAreDragged) {
  press(ON_TILE);
  move(ON_SLOT);

  // The tile goes while its copy is in the drag layer. The release must then report no drop, and
  // the copy must not stay behind.
  strip.setRows({});
  release();

  EXPECT_THAT(heard, ElementsAre());
  EXPECT_TRUE(container->getLayer(GameContainer::LAYER_DRAG).empty());
}

TEST_F(Toolkit, ScrolledTextReportsClicksOnLinks) {
  ScrolledText& text = show(make<ScrolledText>(make<TextField>(200, 100)));
  std::string link;
  text.on(event::link, nullptr, [&](const LinkEvent& event) { link = event.address; });
  // The prefix "event:" marks a link for the program, and the listener gets what follows it.
  text.setHtmlText("<a href='event:help'>first line</a>");

  click({10, 6});

  EXPECT_EQ(link, "help");
}

struct Log : Toolkit {
  // Adds lines until the field is full and scrolls.
  void fill() { add(40); }
  void add(int lines) {
    // Numbers run on through the whole test, so no two lines are the same and top can tell whether
    // the text has moved.
    for (int i = 0; i < lines; ++i) log.addLine("line " + std::to_string(++count));
    wait(100);
  }
  bool showsEnd() const { return log.field().scrollLine() == log.field().maxScrollLine(); }
  // Returns the first visible line.
  std::string top() const {
    std::istringstream lines(log.field().text());
    std::string line;
    // Scroll lines count from 1: with scrollLine at 3, the third read leaves the third line. This
    // works as long as no line is wrapped.
    for (int i = 0; i < log.field().scrollLine(); ++i) std::getline(lines, line);
    return line;
  }

  ScrolledText& log = show(make<ScrolledText>(make<TextField>(200, 100)));
  int count = 0;
};

TEST_F(Log, KeepsOnlyLatestLines) {
  log.autoscroll = true;
  log.maxLines = 2;

  for (const char* line : {"one", "two", "three"}) log.addLine(line);
  wait(100);

  EXPECT_EQ(log.field().text(), "two\nthree");
}

TEST_F(Log, RemovesOldLineWithAllItsRows) {
  log.autoscroll = true;
  // The limit counts calls of addLine, not rows. The first text fills two rows, and both must go
  // when the next one arrives.
  log.maxLines = 1;

  for (const char* line : {"first row<br>second row", "new"}) log.addLine(line);
  wait(100);

  EXPECT_EQ(log.field().text(), "new");
}

TEST_F(Log, ReturnsToEndWithNewLines) {
  log.autoscroll = true;
  fill();
  turnWheel(middle(log), 9);  // scrolls back
  wait(500);
  EXPECT_FALSE(showsEnd());

  // Autoscroll is still on, so a new line brings the reader back to the end even after scrolling
  // away.
  log.addLine("new");
  wait(100);

  EXPECT_TRUE(showsEnd());
}

TEST_F(Log, StaysInPlaceWithoutAutoscroll) {
  log.autoscroll = true;
  fill();
  const std::string before = top();

  // Switched off after the field was filled, so the text stands at its end. Three more lines then
  // move the end but not the view.
  log.autoscroll = false;
  add(3);

  EXPECT_EQ(top(), before);
}

TEST_F(Toolkit, LongMessageKeepsButtonOnScreen) {
  std::string text;
  // Sixty rows are far more than the 480 of the screen can hold at a readable size.
  for (int i = 0; i < 60; ++i) text += "line<br>";

  DialogManager::showMessage("News", text);
  wait(600);

  const auto& message = *DialogManager::getDialogByClass<RevampedDialogWindow>();
  EXPECT_LT(box(message.closeBtn()).bottom(), 480);
}

// Callers go on when the animation is done, so they must hear of its end in any case.
TEST_F(Toolkit, ValueBarCompletesInterruptedAnimation) {
  auto& bar = show(make<RevampedGuildRaidHealthBar>(100, 0, 200, 20));
  bool isDone = false;
  bar.tweenToValue(50, [&] { isDone = true; });

  bar.setHealth(10);
  wait(50);  // the animation itself would take 400 ms

  EXPECT_TRUE(isDone);
}

TEST_F(Toolkit, FieldShowsOnlyLatestCountdown) {
  TextField& field = show(make<TextField>());
  // Nobody here keeps the timer, so the field has to.
  make<CountDownTimer>(&field)->setCountDown(50);
  wait(500);

  make<CountDownTimer>(&field)->setCountDown(10);
  // By now 1200 ms have passed for the first countdown but just 700 for the second, which must
  // still show its first value. A first timer still at work would have written over it.
  wait(700);  // the first countdown would have reached 49 now

  EXPECT_EQ(field.text(), "0:10");
}

TEST_F(Toolkit, CountdownLivesAsLongAsItsField) {
  TextField& field = show(make<TextField>());
  // The strong reference ends with this statement, so the timer survives it through its field
  // alone.
  const Weak<CountDownTimer> timer = make<CountDownTimer>(&field);
  EXPECT_TRUE(timer);

  // Drops the layer's hold on the field. The field goes and takes its timer with it, so the
  // reference must not be used below.
  field.detach();

  EXPECT_FALSE(timer);
}

TEST_F(Toolkit, FieldThatGrowsWithItsTextDoesNotShrinkIt) {
  TextField& field = show(Util::standardText("Some words"));
  field.setAutoSize(TextField::AutoSize::left);

  Util::resizeText(field);

  EXPECT_EQ(field.shrunkBy, 0);
}

struct TwoEntryDropdown : Toolkit {
  double arrowWidth() const {
    const auto& skin = dynamic_cast<Sprite&>(dropdown.skin());
    // Measured in the container, so that a stretch of the skin around the arrow would show up here
    // as well.
    return box(skin.child("nameBG")).width;  // the arrow's name in the artwork
  }
  RevampedDropdown& dropdown =
      show(make<RevampedDropdown>("", std::vector<DropdownObject>{{"A"}, {"B"}}));
};

TEST_F(TwoEntryDropdown, IsStretchedWithoutItsArrow) {
  const double before = arrowWidth();

  dropdown.setWidth(130);

  EXPECT_NEAR(dropdown.width(), 130, 1);
  EXPECT_NEAR(arrowWidth(), before, 0.01);
}

TEST_F(TwoEntryDropdown, FindsEntryByItsLabel) {
  // A new object with the same label is passed, so the entry must be found by comparison and not
  // by identity.
  dropdown.setSelectedObject({"B"});

  EXPECT_EQ(dropdown.selectedIndex(), 1);
}

TEST_F(Toolkit, CaptionsAreCapitalizedInEveryLanguage) {
  // Covers a letter after an apostrophe, letters of two bytes in UTF-8, and a text that ends
  // inside such a letter. The lone first byte must become the replacement character.
  for (const auto& [text, capitals] :
       {std::pair("a pet's été", "A PET'S ÉTÉ"), {"щука", "ЩУКА"}, {"cut\xC3", "CUT\uFFFD"}})
    EXPECT_EQ(Util::upperCase(text), capitals);
}

TEST_F(Toolkit, BackdropLetsClicksThroughOnlyItsHole) {
  Sprite& page = show(rectangle({0, 0, 800, 480}));
  int clicks = 0;
  page.on(event::click, nullptr, [&] { ++clicks; });
  Sprite& hole = page.add(rectangle({100, 100, 50, 50}));
  show(make<GameSprite>()).addBGAroundDropdownParent(&hole);  // covers the rest of the page

  // One point on each side of the hole, so a gap in any part of the cover would be noticed.
  const Point left{50, 125}, right{200, 125}, above{125, 50}, below{125, 200};
  for (const Point& beside : {left, right, above, below}) click(beside);
  EXPECT_EQ(clicks, 0);

  // The hole has no listener of its own. Its click passes the cover and rises to the page, its
  // parent.
  click(hole);
  EXPECT_EQ(clicks, 1);
}

}  // namespace
