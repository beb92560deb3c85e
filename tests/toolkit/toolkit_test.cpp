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
  template <class T>
  T& show(const Ref<T>& object) {
    container->addToLayer(object, GameContainer::LAYER_DIALOG);
    return *object;
  }
  Rect box(const DisplayObject& object) const { return object.bounds(container); }
  static Ref<DisplayObject> tile(int) { return rectangle({0, 0, 30, 30}); }
  static Ref<Sprite> holding(const Ref<DisplayObject>& child) {
    const auto holder = rectangle({0, 0, 100, 30});
    holder->add(child);
    return holder;
  }
};

TEST_F(Toolkit, PlaceholderShowsOneObjectInItsBox) {
  Sprite& placeholder = show(rectangle({0, 0, 100, 60}));
  placeholder.setPosition(200, 100);
  const Rect largestSquare{220, 100, 60, 60};  // centred in the placeholder

  const Rect smallSquare{0, 0, 20, 20}, largeSquare{-200, -200, 400, 400};
  for (const Rect& own : {smallSquare, largeSquare}) {
    const auto square = rectangle(own);
    Util::showIn(placeholder, square);

    EXPECT_EQ(box(*square), largestSquare);
    EXPECT_EQ(placeholder.count(), 1);  // the second square has replaced the first
  }
}

TEST_F(Toolkit, PlaceholderMayHaveItsOriginInItsCenter) {
  Sprite& placeholder = show(rectangle({-50, -30, 100, 60}));
  placeholder.setPosition(250, 130);
  const auto square = rectangle({0, 0, 20, 20});

  Util::showIn(placeholder, square);

  EXPECT_EQ(box(*square).center(), (Point{250, 130}));
}

struct TwoColumns : Toolkit {
  static constexpr double ROW = 40;                              // height
  static constexpr double LEFT = 50, MIDDLE = 100, RIGHT = 150;  // centres of the columns and list
  RowList& list = show(make<RowList>(200, 200, RowList::Layout{.columns = 2, .scrollBar = false}));
};

TEST_F(TwoColumns, CenterTilesInTheirCells) {
  const std::vector<Ref<DisplayObject>> tiles{rectangle({0, 0, 30, 30}),
                                              rectangle({-15, -15, 30, 30}), tile(2)};
  // Tiles may be shown again, and must not move then.
  for (int time : {1, 2}) {
    SCOPED_TRACE(time);
    list.setRows(tiles);
    EXPECT_EQ(middle(*tiles[0]), (Point{LEFT, ROW / 2}));
    EXPECT_EQ(middle(*tiles[1]), (Point{RIGHT, ROW / 2}));
    EXPECT_EQ(middle(*tiles[2]), (Point{LEFT, ROW + ROW / 2}));
  }
}

TEST_F(TwoColumns, GiveHeadingsRowOfTheirOwn) {
  constexpr int heading = 3;  // after a row of two tiles and a row of one
  constexpr double headingHeight = 20;

  list.setRows(100, tile, [](int index) { return index == heading ? headingHeight : 0; });

  const double headingTop = 2 * ROW, nextRow = headingTop + headingHeight;
  EXPECT_EQ(middle(*list.row(heading)), (Point{MIDDLE, headingTop + headingHeight / 2}));
  EXPECT_EQ(middle(*list.row(heading + 1)), (Point{LEFT, nextRow + ROW / 2}));
}

TEST_F(TwoColumns, KeepScrollPositionWhenRefilled) {
  list.setRows(100, tile);
  const Point lastRow{50, 180};
  EXPECT_EQ(middle(*list.reveal(50)), lastRow);

  list.refill(100, tile);
  EXPECT_EQ(middle(*list.row(50)), lastRow);

  list.refill(2, tile);  // too few rows to scroll
  EXPECT_EQ(middle(*list.row(0)), (Point{50, 20}));
}

TEST_F(TwoColumns, StopSwipeWhenScrolledByCode) {
  list.setRows(100, tile);
  constexpr int steps = 2;  // so fast that the list keeps scrolling
  drag({50, 190}, {50, 10}, steps);

  list.scrollTo(0);
  wait(1200);

  EXPECT_TRUE(list.atStart());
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
  strip.setRows(6, tile);
  EXPECT_FALSE(back.mouseEnabled);
  EXPECT_TRUE(forth.mouseEnabled);
  const Point firstPlace = middle(*strip.row(0));

  click(forth);
  wait(500);

  EXPECT_EQ(middle(*strip.row(3)), firstPlace);
  EXPECT_TRUE(back.mouseEnabled);
  EXPECT_FALSE(forth.mouseEnabled);
}

TEST_F(StripWithArrows, HidesArrowsIfAllTilesFit) {
  strip.setRows(3, tile);

  EXPECT_FALSE(back.visible() || forth.visible());
}

TEST_F(StripWithArrows, HasNoScrollBar) { EXPECT_FALSE(strip.scrollBar().parent()); }

TEST_F(Toolkit, RemovingWindowRemovesItsContents) {
  const auto inList = make<GameSprite>(), inStrip = make<GameSprite>(), inTab = make<GameSprite>();
  const auto list = make<RowList>(200, 200, RowList::Layout{});
  list->setRows({inList});
  BasicTabbedWindowOptions options;
  options.bottomContents = holding(inStrip);
  options.allTabs = {{make<RevampedTab>("shown"), list},
                     {make<RevampedTab>("hidden"), holding(inTab)}};

  show(make<BasicTabbedWindow>(options)).remove();

  EXPECT_TRUE(inList->isRemoved());
  EXPECT_TRUE(inStrip->isRemoved());
  EXPECT_TRUE(inTab->isRemoved());
}

// A window may get its tabs again in another order. A tab that was there before must not keep its
// old listener.
TEST_F(Toolkit, TabThatIsSetTwiceSelectsOnce) {
  struct Window : BasicTabbedWindow {
    using BasicTabbedWindow::BasicTabbedWindow;
    void onTabSelected() override { chosen.push_back(selectedTabIndex()); }
    std::vector<int> chosen;
  };
  const TabContent pets{make<RevampedTab>("Pets"), holding(tile(0))};
  const TabContent items{make<RevampedTab>("Items"), holding(tile(1))};
  Window& window = show(make<Window>(BasicTabbedWindowOptions{}));
  window.setAllTabs({pets, items});
  window.setAllTabs({items, pets});

  Util::click(pets.tab);

  EXPECT_THAT(window.chosen, ElementsAre(1));
}

TEST_F(Toolkit, ClosingByCodeClicksCloseButton) {
  BasicWindow& window = show(make<BasicWindow>());
  int clicks = 0;
  window.closeBtn().on(event::click, nullptr, [&] { ++clicks; });

  window.close();

  EXPECT_EQ(clicks, 1);
}

TEST_F(Toolkit, ButtonCallsMethodOnceEvenIfAddedTwice) {
  struct Payer : Object {
    void pay() { ++paid; }
    int paid = 0;
  };
  const auto payer = make<Payer>();
  Sprite& button = show(rectangle({0, 0, 30, 30}));
  for (int i = 0; i < 2; ++i) Util::onClick(button, payer.get(), &Payer::pay);

  click(button);
  EXPECT_EQ(payer->paid, 1);

  button.off(event::click, payer.get(), &Payer::pay);
  click(button);
  EXPECT_EQ(payer->paid, 1);
}

TEST_F(Toolkit, TileKeepsMovingWhilePressed) {
  auto& tile = show(make<ClickableGameSprite>());
  tile.add(rectangle({0, 0, 300, 300}));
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
  const Ref<Sprite> object = rectangle({100, 100, 40, 40});
};

TEST_F(Ornaments, DoNotChangeSizeOfObject) {
  EXPECT_EQ(object->bounds(), (Rect{100, 100, 40, 40}));
}

TEST_F(Ornaments, ExtendShapeOfObjectOnlyByBadge) {
  const Point onGlow{95, 120}, onBadge{142, 104};

  EXPECT_FALSE(object->hitShape(onGlow));
  EXPECT_TRUE(object->hitShape(onBadge));
}

TEST_F(Ornaments, IncludeGlowAroundWholeObject) {
  constexpr double blur = Util::GlowLook{}.blur;

  EXPECT_EQ(Util::getChildByClass<Glow>(object)->at(0)->width(), 40 + 2 * blur);
}

TEST_F(Ornaments, CanBeRemoved) {
  Util::setGlow(object, false);
  Util::setBadge(object, false);

  EXPECT_EQ(object->count(), 0);
}

TEST_F(Toolkit, AnchorFollowsItsEdge) {
  Sprite& corner = show(rectangle({760, 440, 40, 40}));
  Util::anchor(&corner, Util::POSITION_BOTTOM_RIGHT);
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
      Util::makeDraggable(
          each, {.copy = [] { return tile(0); }, .dropped = [this](Point at) { onDropped(at); }});
      return each;
    });
  }
  void onDropped(Point at) {
    heard.emplace_back(Util::liesOn(at, slot) ? "dropped in slot" : "dropped elsewhere");
  }

  RowList& strip = show(make<RowList>(200, 40, RowList::Layout{.horizontal = true}));
  Sprite& slot = show(rectangle({0, 200, 100, 100}));
  std::vector<std::string> heard;  // what has happened to the tiles
};

TEST_F(DraggableTiles, CanBeDroppedIntoSlot) {
  drag({100, 20}, {40, 250});

  EXPECT_THAT(heard, ElementsAre("dropped in slot"));
  EXPECT_TRUE(strip.atStart());
}

TEST_F(DraggableTiles, AreNotClickedWhenDroppedOnThemselves) {
  const Point onTile{100, 20}, belowTile{100, 60};

  press(onTile);
  move(belowTile);
  move(onTile);
  release();

  EXPECT_THAT(heard, ElementsAre("dropped elsewhere"));  // and no "click"
  EXPECT_EQ(strip.row(2)->alpha(), 1);                   // no longer dimmed
}

TEST_F(DraggableTiles, CanBeClicked) {
  click({100, 20});

  EXPECT_THAT(heard, ElementsAre("click"));
}

TEST_F(DraggableTiles, ScrollStripWhenDraggedAlongIt) {
  drag({180, 20}, {20, 20});

  EXPECT_FALSE(strip.atStart());
  EXPECT_FALSE(Util::liesOn({-20, 20}, *strip.row(3)));  // scrolled out of view
  EXPECT_THAT(heard, ElementsAre());
}

TEST_F(DraggableTiles, CanDisappearWhileTheyAreDragged) {
  press({100, 20});
  move({50, 250});

  strip.setRows({});
  release();

  EXPECT_THAT(heard, ElementsAre());
  EXPECT_TRUE(container->getLayer(GameContainer::LAYER_DRAG).empty());
}

TEST_F(Toolkit, ScrolledTextReportsClicksOnLinks) {
  ScrolledText& text = show(make<ScrolledText>(make<TextField>(200, 100)));
  std::string link;
  text.on(event::link, nullptr, [&](const LinkEvent& event) { link = event.address; });
  text.setHtmlText("<a href='event:help'>first line</a>");

  click({10, 6});

  EXPECT_EQ(link, "help");
}

struct Log : Toolkit {
  // Adds numbered lines, starting with 0. Each third line has a second row.
  void add(int lines) {
    for (int i = 0; i < lines; ++i, ++count) {
      std::string line = "line " + std::to_string(count);
      if (count % 3 == 0) line += "<br>rest of " + std::to_string(count);
      log.addLine(line);
    }
    wait(100);
  }
  bool showsEnd() const { return log.field().scrollLine() == log.field().maxScrollLine(); }
  // Returns the first visible row.
  std::string top() const {
    std::istringstream rows(log.field().text());
    std::string row;
    for (int i = 0; i < log.field().scrollLine(); ++i) std::getline(rows, row);
    return row;
  }

  ScrolledText& log = show(make<ScrolledText>(make<TextField>(200, 100)));
  int count = 0;
};

TEST_F(Log, KeepsOnlyLatestLines) {
  log.maxLines = 30;
  log.autoscroll = true;

  add(40);

  EXPECT_EQ(log.lines().size(), 30u);
  EXPECT_THAT(log.field().text(), testing::StartsWith("line 10\n"));  // 0 to 9 are gone
  EXPECT_THAT(log.field().text(), testing::EndsWith("rest of 39"));
}

TEST_F(Log, ReturnsToEndWithNewLines) {
  log.autoscroll = true;
  add(40);
  turnWheel({50, 50}, 9);
  wait(500);
  EXPECT_FALSE(showsEnd());

  add(1);

  EXPECT_TRUE(showsEnd());
}

TEST_F(Log, StaysInPlaceWithoutAutoscroll) {
  log.autoscroll = true;
  add(40);
  log.autoscroll = false;
  const std::string before = top();

  add(3);

  EXPECT_EQ(top(), before);
}

TEST_F(Toolkit, LongMessageKeepsButtonOnScreen) {
  std::string text;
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
  make<CountDownTimer>(&field)->setCountDown(50);
  wait(500);

  make<CountDownTimer>(&field)->setCountDown(10);
  wait(2700);  // two whole seconds have passed

  EXPECT_EQ(field.text(), "0:08");
}

TEST_F(Toolkit, CountdownLivesAsLongAsItsField) {
  TextField& field = show(make<TextField>());
  const Weak<CountDownTimer> timer = make<CountDownTimer>(&field);
  EXPECT_TRUE(timer);

  field.detach();

  EXPECT_FALSE(timer);
}

TEST_F(Toolkit, FieldThatGrowsWithItsTextDoesNotShrinkIt) {
  TextField& field = show(Util::standardText("Some words"));
  field.setAutoSize(TextField::AutoSize::left);

  Util::resizeText(field);

  EXPECT_EQ(field.shrunkBy, 0);
}

TEST_F(Toolkit, DropdownIsStretchedWithoutItsArrow) {
  auto& dropdown = show(make<RevampedDropdown>("", std::vector<DropdownObject>{{"A"}, {"B"}}));
  const auto& skin = dynamic_cast<Sprite&>(dropdown.skin());
  const DisplayObject& arrow = skin.child("nameBG");  // the artwork calls it so
  const double arrowWidth = box(arrow).width;

  dropdown.setWidth(130);

  EXPECT_NEAR(dropdown.width(), 130, 1);
  EXPECT_NEAR(box(arrow).width, arrowWidth, 0.01);
}

TEST_F(Toolkit, DropdownFindsEntryByItsLabel) {
  auto& dropdown = show(make<RevampedDropdown>("", std::vector<DropdownObject>{{"A"}, {"B"}}));

  dropdown.setSelectedObject({"B"});

  EXPECT_EQ(dropdown.selectedIndex(), 1);
}

TEST_F(Toolkit, CaptionsAreCapitalizedInEveryLanguage) {
  for (const auto& [text, capitals] :
       {std::pair("a pet's été", "A PET'S ÉTÉ"), {"щука", "ЩУКА"}, {"cut\xC3", "CUT\uFFFD"}})
    EXPECT_EQ(Util::upperCase(text), capitals);
}

TEST_F(Toolkit, BackdropLetsClicksThroughItsHole) {
  Sprite& below = show(rectangle({100, 100, 200, 50}));
  int clicks = 0;
  below.on(event::click, nullptr, [&] { ++clicks; });
  Sprite& hole = show(rectangle({150, 100, 50, 50}));
  hole.mouseEnabled = false;
  show(make<GameSprite>()).addBGAroundDropdownParent(&hole);

  const Point leftOfHole{120, 120}, inHole{170, 120}, rightOfHole{250, 120};
  click(leftOfHole);
  click(rightOfHole);
  EXPECT_EQ(clicks, 0);

  click(inHole);
  EXPECT_EQ(clicks, 1);
}

}  // namespace
