#include "Screen.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slider.h"
#include "ui/utility/ToolTip.h"

namespace {

using testing::ElementsAre, testing::IsEmpty;

struct Controls : Screen {
  template <class T>
  T& put(const Ref<T>& control, double x, double y) {
    container->addToLayer(control, GameContainer::LAYER_DIALOG);
    control->setPosition(x, y);
    return *control;
  }
  // Adds the name of each event of these types to `heard`.
  void listen(Dispatcher& from, std::initializer_list<Name> types) {
    for (Name type : types)
      from.on(type, nullptr, [this, type] { heard.emplace_back(type.text()); });
  }
  std::vector<std::string> heard;
};

struct Dropdowns : Controls {
  Dropdowns() { listen(dropdown, {event::change}); }

  static std::vector<DropdownObject> entries(int count) {
    std::vector<DropdownObject> all;
    for (int i = 0; i < count; ++i) all.push_back({"Entry " + std::to_string(i), i});
    return all;
  }

  // The open list, or null.
  DisplayObject* list() { return DialogManager::getLastDialog(); }
  // Returns the position of an entry in the open list.
  Point entry(int index) {
    const Rect box = list()->bounds(container);
    return {box.x + 40, box.y + 28 + 43.0 * index};
  }

  RevampedDropdown& dropdown = put(make<RevampedDropdown>("Sort", entries(10)), 400, 100);
};

TEST_F(Dropdowns, SelectFirstEntryByDefault) {
  EXPECT_EQ(std::any_cast<int>(dropdown.selectedObject()->data), 0);
}

TEST_F(Dropdowns, SelectClickedEntry) {
  click(dropdown);
  ASSERT_TRUE(list());

  click(entry(2));

  EXPECT_FALSE(list());
  EXPECT_EQ(dropdown.selectedIndex(), 2);
  EXPECT_THAT(heard, ElementsAre("change"));
  EXPECT_THAT(sounds, ElementsAre("click", "click"));
}

TEST_F(Dropdowns, IgnoreClickOnSelectedEntry) {
  click(dropdown);

  click(entry(0));

  EXPECT_TRUE(list());
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(Dropdowns, CloseTheirListWhenClickedAgain) {
  click(dropdown);
  EXPECT_TRUE(list());

  click(dropdown);
  EXPECT_FALSE(list());
}

TEST_F(Dropdowns, ScrollLongListWithoutSelectingEntry) {
  click(dropdown);
  const Point fourthPlace = entry(3), abovePlaces = entry(-3);

  drag(fourthPlace, abovePlaces);
  wait(1100);  // until the list has stopped
  ASSERT_TRUE(list());
  EXPECT_EQ(dropdown.selectedIndex(), 0);

  click(fourthPlace);  // a later entry has moved there
  EXPECT_GT(dropdown.selectedIndex(), 4);
}

struct DropdownsInWindow : Dropdowns {
  DropdownsInWindow() {
    const auto holder = rectangle({0, 0, 300, 200});
    holder->add(Ref<DisplayObject>(&dropdown)).setPosition(120, 30);
    window->setContent(holder);
    DialogManager::showDialog(window);
    wait(600);
    click(dropdown);
    EXPECT_NE(list(), window);
  }
  const Ref<BasicWindow> window = make<BasicWindow>();
};

TEST_F(DropdownsInWindow, CloseTheirListWhenPlayerClicksElsewhere) {
  click(Point{10, 470});

  EXPECT_EQ(list(), window);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(DropdownsInWindow, CloseTheirListWithBackKey) {
  goBack();

  EXPECT_EQ(list(), window);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(DropdownsInWindow, CloseTheirListWhenScreenChanges) {
  resize(810, 480);

  EXPECT_EQ(list(), window);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(DropdownsInWindow, CloseTheirListTogetherWithWindow) {
  window->close();

  EXPECT_FALSE(list());
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(Dropdowns, OpenTheirListWhereThereIsRoom) {
  const struct {
    double y;
    bool opensBelow;
  } cases[] = {{30, true}, {250, true}, {300, false}, {460, false}};
  for (const auto& [y, opensBelow] : cases) {
    dropdown.setY(y);
    click(dropdown);

    const Rect box = list()->bounds(container);
    EXPECT_EQ(box.y > y, opensBelow) << y;
    EXPECT_GE(box.y, 0);
    EXPECT_LE(box.bottom(), 480);

    click(Point{10, 10});  // closes the list
  }
}

TEST_F(Dropdowns, DoNotScrollShortList) {
  click(put(make<RevampedDropdown>("Sort", entries(3)), 400, 300));

  const auto* frame = dynamic_cast<Sprite*>(dynamic_cast<Sprite&>(*list()).at(0));
  const auto& rows = *Util::getChildByClass<RowList>(frame);
  EXPECT_TRUE(rows.atStart() && rows.atEnd());
}

TEST_F(Dropdowns, ReportOnlyChangesOfSelection) {
  constexpr int entryCount = 10;
  dropdown.setIndex(3);
  EXPECT_THAT(heard, ElementsAre("change"));

  for (int unchangedOrInvalid : {3, -1, entryCount}) dropdown.setIndex(unchangedOrInvalid);
  EXPECT_THAT(heard, ElementsAre("change"));
}

TEST_F(Dropdowns, StayClosedWhileDisabled) {
  dropdown.setEnabled(false);

  click(dropdown);
  dropdown.click();

  EXPECT_FALSE(list());
}

TEST_F(Dropdowns, CanBeEmpty) {
  RevampedDropdown& empty = put(make<RevampedDropdown>("None", entries(0)), 400, 300);
  EXPECT_FALSE(empty.selectedObject());

  click(empty);
  click(Point{10, 10});
  EXPECT_FALSE(list());
}

struct OldDropdowns : Dropdowns {
  OldDropdowns() {
    heard.clear();
    listen(old, {event::change});
    click(old);
    wait(600);
  }
  RevampedDropdown& old =
      put(make<RevampedDropdown>(
              "Language", entries(12),
              DropdownOptions{.isOldStyle = true, .layer = GameContainer::LAYER_CHAT}),
          400, 300);
};

TEST_F(OldDropdowns, OpenWindowOnRequestedLayer) {
  EXPECT_EQ(container->layerOf(list()), GameContainer::LAYER_CHAT);
}

TEST_F(OldDropdowns, SelectClickedEntry) {
  click(Point{400, 220});

  EXPECT_FALSE(list());
  EXPECT_THAT(heard, ElementsAre("change"));
}

TEST_F(OldDropdowns, KeepSelectionWhenWindowIsClosed) {
  dynamic_cast<BasicWindow&>(*list()).close();

  EXPECT_FALSE(list());
  EXPECT_THAT(heard, IsEmpty());
}

// The box is checked at first. Check boxes report each click as `select`, and then `change` if it
// has ticked or cleared them.
struct CheckBoxes : Controls {
  CheckBoxes() { listen(box, {event::change, event::select}); }

  const Point mark{111, 111}, label{200, 111};
  CheckBox& box = put(make<CheckBox>("Reduced animations", true), 100, 100);
};

TEST_F(CheckBoxes, ToggleWithClickOnMarkOrLabel) {
  click(mark);
  EXPECT_FALSE(box.checked());
  EXPECT_THAT(heard, ElementsAre("select", "change"));

  click(label);
  EXPECT_TRUE(box.checked());
  EXPECT_THAT(sounds, ElementsAre("click", "click"));
}

TEST_F(CheckBoxes, ReportChangesByCodeAsWell) {
  box.setChecked(false);

  EXPECT_THAT(heard, ElementsAre("change"));
}

TEST_F(CheckBoxes, IgnoreClicksWhileDisabled) {
  box.setEnabled(false);
  click(mark);
  EXPECT_TRUE(box.checked());
  EXPECT_THAT(heard, IsEmpty());

  box.setEnabled(true);
  click(mark);
  EXPECT_FALSE(box.checked());
}

TEST_F(CheckBoxes, OnlyReportClickIfTheyCannotBeChanged) {
  constexpr bool checked = true, changeable = false;
  CheckBox& fixed = put(make<CheckBox>("Fixed", checked, changeable), 100, 200);
  listen(fixed, {event::change, event::select});

  click(Point{111, 211});

  EXPECT_TRUE(fixed.checked());
  EXPECT_THAT(heard, ElementsAre("select"));
}

// Sliders for numbers from 0 to 100. Their track is 200 units long and starts at their position.
struct Sliders : Controls {
  Sliders() { listen(slider, {event::change}); }

  static constexpr double START = 37;             // the value at first
  static constexpr double LEFT = 100, TOP = 100;  // position of the slider
  static constexpr double STEP = 2;  // distance on the track from one number to the next
  Slider& slider = put(make<Slider>(0, 100, "MUSIC", START), LEFT, TOP);
};

TEST_F(Sliders, FollowPointerUntilItIsReleased) {
  press(middle(slider.child("slider")));
  EXPECT_EQ(slider.currentValue(), START);

  move({LEFT + 42 * STEP, TOP + 200});
  EXPECT_EQ(slider.currentValue(), 42);
  move({LEFT + 900, TOP});  // far beyond the end of the track
  EXPECT_EQ(slider.currentValue(), 100);

  release();
  move({LEFT + 25 * STEP, TOP});
  EXPECT_EQ(slider.currentValue(), 100);
  EXPECT_THAT(heard, ElementsAre("change", "change"));
}

TEST_F(Sliders, JumpToClickNearTheirTrack) {
  click(Point{LEFT + 25 * STEP, TOP + 12});

  EXPECT_EQ(slider.currentValue(), 25);
}

TEST_F(Sliders, IgnoreClicksOnTheirTexts) {
  for (const char* text : {"nameTxt", "valueTxt"}) click(middle(slider.child(text)));

  EXPECT_EQ(slider.currentValue(), START);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(Sliders, CanRunFromHighToLow) {
  constexpr bool flip = true;
  Slider& flipped = put(make<Slider>(0, 100, "", START, flip), LEFT, 200);

  click(Point{LEFT + 25 * STEP, 200});

  EXPECT_EQ(flipped.currentValue(), 100 - 25);
}

TEST_F(Sliders, KeepStartValueWithinTheirRange) {
  constexpr double tooHigh = 7;

  EXPECT_EQ(make<Slider>(0, 1, "", tooHigh)->currentValue(), 1);
}

TEST_F(Sliders, RoundTheirValueToTwoDecimals) {
  EXPECT_EQ(make<Slider>(0, 1, "", 2.0 / 3)->currentValue(), 0.67);
}

TEST_F(Sliders, CanBeVertical) {
  constexpr bool flip = false;
  Slider& upright = put(make<Slider>(0, 10, "", 5, flip, "y"), 500, 300);

  click(Point{500, 300 - 160});

  EXPECT_EQ(upright.currentValue(), 10 * 160 / 200);
}

TEST_F(Sliders, CanHaveSingleValue) { EXPECT_EQ(make<Slider>(3, 3)->currentValue(), 3); }

struct Countdowns : Controls {
  Countdowns() {
    timer->on(event::complete, nullptr, [this] { ++completed; });
  }
  // Returns the text now and after each of the next seconds.
  std::vector<std::string> textsFor(int seconds) {
    std::vector<std::string> texts{field->text()};
    for (int i = 0; i < seconds; ++i) {
      wait(1000);
      texts.push_back(field->text());
    }
    return texts;
  }
  // Lets the computer sleep. The game gets no frames during this time.
  static void sleep(double minutes) { Loop::skip(minutes * 60 * 1000); }

  const Ref<TextField> field = make<TextField>();
  const Ref<CountDownTimer> timer = make<CountDownTimer>(field);
  int completed = 0;
};

TEST_F(Countdowns, EndOneSecondAfterReachingZero) {
  timer->setCountDown(3);
  EXPECT_THAT(textsFor(3), ElementsAre("0:03", "0:02", "0:01", "0:00"));
  EXPECT_EQ(completed, 0);

  wait(1000);
  EXPECT_EQ(completed, 1);

  wait(2000);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(field->text(), "0:00");
}

TEST_F(Countdowns, ContinueWhileComputerSleeps) {
  timer->setCountDown(3600);

  sleep(30);

  EXPECT_THAT(textsFor(2), ElementsAre("1:00:00", "29:59", "29:58"));
}

TEST_F(Countdowns, CanEndAtDateOfServer) {
  timer->setCountDownTo(ServerPlugin::getDate() + 3500);

  EXPECT_THAT(textsFor(2), ElementsAre("0:03", "0:02", "0:01"));
}

TEST_F(Countdowns, ToDateContinueWhileComputerSleeps) {
  timer->setCountDownTo(ServerPlugin::getDate() + 3600'000);

  sleep(30);

  EXPECT_THAT(textsFor(2), ElementsAre("1:00:00", "29:59", "29:58"));
}

TEST_F(Countdowns, CanBeStopped) {
  timer->setCountDown(2);

  timer->stop();

  EXPECT_THAT(textsFor(4), testing::Each("0:02"));
  EXPECT_EQ(completed, 0);
}

TEST_F(Countdowns, CompleteAtOnceIfTimeIsUp) {
  timer->setCountDownTo(ServerPlugin::getDate() - 90'000);
  EXPECT_EQ(field->text(), "0:00");
  EXPECT_EQ(completed, 1);

  timer->setCountDown(0);
  EXPECT_EQ(completed, 2);
}

// Half a second is shown as 0, but the time isn't up yet.
TEST_F(Countdowns, NeverCompleteBeforeTheirDate) {
  timer->setCountDownTo(ServerPlugin::getDate() + 500);
  EXPECT_EQ(field->text(), "0:00");
  EXPECT_EQ(completed, 0);

  wait(1000);
  EXPECT_EQ(completed, 1);
}

TEST_F(Countdowns, CanShowNumbersThatFallQuickly) {
  constexpr double tick = 25, step = 300;
  const auto gold = make<CountDownTimer>(field, Util::numberFormat, tick, step);
  gold->setCountDown(1000);

  wait(3 * tick);
  EXPECT_EQ(field->text(), "100");  // 1000 - 3 * 300

  wait(tick);
  EXPECT_EQ(field->text(), "0");
}

struct ToolTips : Controls {
  ToolTips() {
    Util::addToolTip(&tile, [this] { ++shown; });
  }
  const Point onTile{120, 120}, elsewhere{10, 10};
  Sprite& tile = put(rectangle({0, 0, 50, 50}), 100, 100);
  int shown = 0;
};

TEST_F(ToolTips, AppearOnceDuringLongPress) {
  press(onTile);
  wait(301);
  EXPECT_EQ(shown, 1);

  release();
  wait(500);
  EXPECT_EQ(shown, 1);
}

TEST_F(ToolTips, DoNotAppearAfterClick) {
  press(onTile);
  wait(200);
  release();
  wait(500);

  EXPECT_EQ(shown, 0);
}

TEST_F(ToolTips, DoNotAppearIfPointerLeaves) {
  press(onTile);
  wait(200);
  move(elsewhere);
  wait(500);

  EXPECT_EQ(shown, 0);
}

struct HealthBars : Controls {
  RevampedGuildRaidHealthBar& bar(double max, double value, const HealthBarOptions& options = {}) {
    return put(make<RevampedGuildRaidHealthBar>(max, value, 200, 20, options), 100, 100);
  }
  static std::string text(const RevampedGuildRaidHealthBar& bar) {
    return dynamic_cast<TextField&>(*bar.at(1)).text();
  }
  static double fill(const RevampedGuildRaidHealthBar& bar) {
    return dynamic_cast<ProgressBar&>(*bar.at(0)).progress();
  }
};

TEST_F(HealthBars, ShowTextInChosenFormat) {
  const HealthBarOptions bare, health{.showHealth = true}, percent{.usePercent = true},
      named{.usePercent = true, .maxHealthCustom = "DONE"};
  const struct {
    double max, value;
    HealthBarOptions options;
    std::string text;
    double fill;
  } cases[] = {{1000, 850, bare, "", 0.85},
               {5000, 1234, health, "1,234/5,000 HEALTH", 0.2468},
               {1000, 333, percent, "33%", 0.333},
               {100, 29, percent, "29%", 0.29},
               {1000, 1000, named, "DONE", 1}};
  for (const auto& each : cases) {
    const auto& shown = bar(each.max, each.value, each.options);
    EXPECT_EQ(text(shown), each.text);
    EXPECT_DOUBLE_EQ(fill(shown), each.fill);
  }
}

TEST_F(HealthBars, AreNeverMoreThanFullOrLessThanEmpty) {
  const struct {
    double max, value;
    std::string text;
  } cases[] = {{1000, 5000, "100%"}, {1000, -5, "0%"}, {0, 3, "100%"}, {0, 0, "0%"}};
  for (const auto& [max, value, shownText] : cases)
    EXPECT_EQ(text(bar(max, value, {.usePercent = true})), shownText) << value << " of " << max;
}

TEST_F(HealthBars, MoveToNewValueAfterDelay) {
  auto& shown = bar(100, 20, {.showHealth = true, .healthName = "XP"});
  int done = 0;
  const auto onDone = [&] { ++done; };
  constexpr double delay = 0.5;

  shown.tweenToValue(80, onDone, delay);
  wait(450);
  EXPECT_EQ(text(shown), "20/100 XP");
  EXPECT_DOUBLE_EQ(fill(shown), 0.2);

  wait(150);
  EXPECT_EQ(text(shown), "80/100 XP");
  EXPECT_GT(fill(shown), 0.4);

  wait(400);
  EXPECT_DOUBLE_EQ(fill(shown), 0.8);
  EXPECT_EQ(done, 1);
}

TEST_F(HealthBars, AreDoneAtOnceIfValueIsUnchanged) {
  int done = 0;

  bar(100, 20).tweenToValue(20, [&] { ++done; });

  EXPECT_EQ(done, 1);
}

TEST_F(HealthBars, StopMovingWhenValueIsSet) {
  auto& shown = bar(100, 20);
  shown.tweenToValue(100);
  wait(100);

  shown.setHealth(10);
  wait(500);

  EXPECT_DOUBLE_EQ(fill(shown), 0.1);
}

struct SkinnedButtons : Controls {
  SkinnedButtons() {
    button.setWidth(90);
    button.on(event::click, nullptr, [this] { ++clicks; });
  }
  const Ref<Sprite> skin = Art::create("StoneTile");
  const Point onButton{200, 200}, elsewhere{10, 10};
  RevampedSimpleButtonWithSkin& button =
      put(make<RevampedSimpleButtonWithSkin>(skin), onButton.x, onButton.y);
  int clicks = 0;
};

TEST_F(SkinnedButtons, ChangeTheirLookWithPointer) {
  constexpr double normalSize = 1;
  move(onButton);
  EXPECT_EQ(skin->color().redOffset, 20);  // brighter

  press(onButton);
  EXPECT_EQ(skin->color().redOffset, -20);  // darker
  EXPECT_DOUBLE_EQ(skin->squeeze(), 0.95 * normalSize);

  move(elsewhere);
  EXPECT_EQ(skin->color().redOffset, 0);
  EXPECT_EQ(skin->squeeze(), normalSize);
}

TEST_F(SkinnedButtons, AreNotClickedIfPointerIsReleasedElsewhere) {
  press(onButton);
  move(elsewhere);
  release();

  EXPECT_EQ(clicks, 0);
}

TEST_F(SkinnedButtons, IgnoreClicksWhileDisabled) {
  click(button);
  EXPECT_EQ(clicks, 1);

  button.setEnabled(false);
  click(button);
  EXPECT_EQ(clicks, 1);
}

}  // namespace
