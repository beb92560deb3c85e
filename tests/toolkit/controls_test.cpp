/*
 * Operates the controls of the user interface as a player would and checks their state, the events
 * they send and the sounds they cause. Controls puts each control on the dialog layer and collects
 * event names in `heard`, in the order of their arrival; the derived fixtures add one kind of
 * control each. Time passes only through wait() and sleep(), so delays, animations and countdowns
 * can be checked at exact moments.
 */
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
    // Callers often pass a temporary Ref and keep just the returned reference, so the control
    // lives only as long as the layer holds it.
    container->addToLayer(control, GameContainer::LAYER_DIALOG);
    control->setPosition(x, y);
    return *control;
  }
  // Adds the name of each event of these types to `heard`.
  void listen(Dispatcher& from, std::initializer_list<Name> types) {
    // The name is captured by value because the loop variable is gone when the event arrives.
    // Several controls may write to the same list, which doesn't tell them apart.
    for (Name type : types)
      from.on(type, nullptr, [this, type] { heard.emplace_back(type.text()); });
  }
  std::vector<std::string> heard;
};

struct Dropdowns : Controls {
  Dropdowns() { listen(dropdown, {event::change}); }

  static std::vector<DropdownObject> entries(int count) {
    std::vector<DropdownObject> all;
    // The data is an int equal to the index. Reading it with any_cast as another type would throw.
    for (int i = 0; i < count; ++i) all.push_back({"Entry " + std::to_string(i), i});
    return all;
  }

  // The open list, or null.
  DisplayObject* list() { return DialogManager::getLastDialog(); }
  // Returns the position of an entry in the open list.
  Point entry(int index) {
    // Requires an open list that hasn't been scrolled. The first row is hit 28 units below the top
    // and each further one 43 units lower, so entry(2) is at box.y + 114.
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
  // One sound comes from opening the list, the other from selecting the entry.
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
  // Both points are calculated before the list moves. They are 3 * 43 = 129 units apart, so the
  // drag pulls later entries up to the place of the first.
  const Point top = entry(0), middle = entry(3);

  drag(middle, top);
  wait(1100);  // until the list has stopped
  EXPECT_EQ(dropdown.selectedIndex(), 0);

  click(top);  // a later entry has moved there
  EXPECT_GT(dropdown.selectedIndex(), 0);
}

struct DropdownsInWindow : Dropdowns {
  DropdownsInWindow() {
    const auto holder = rectangle({0, 0, 300, 200});
    holder->add(Ref<DisplayObject>(&dropdown)).setPosition(120, 30);
    window->setContent(holder);
    DialogManager::showDialog(window);
    wait(600);
    click(dropdown);
    // As list() returns the last dialog, it gives the window itself while no list is open. That is
    // why the tests below compare it with `window` instead of null. A constructor can't use
    // ASSERT_NE, which contains a return statement.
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
  // The back key reaches only the last dialog, so pressing it once closes the list and leaves the
  // window open.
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

TEST_F(Dropdowns, OpenTheirListBelowIfThereIsRoom) {
  dropdown.setY(250);

  click(dropdown);

  const Rect box = list()->bounds(container);
  EXPECT_GT(box.y, dropdown.y());
  EXPECT_LE(box.bottom(), Droskans::BOUNDS().bottom());
}

TEST_F(Dropdowns, OpenTheirListAboveIfThereIsNoRoomBelow) {
  // At 250 the list still fits below, and 50 units further down it no longer does. If the height
  // of the list changes, both tests may need other positions.
  dropdown.setY(300);

  click(dropdown);

  const Rect box = list()->bounds(container);
  EXPECT_LE(box.bottom(), dropdown.y());
  EXPECT_GE(box.y, Droskans::BOUNDS().y);
}

TEST_F(Dropdowns, DoNotScrollShortList) {
  click(put(make<RevampedDropdown>("Sort", entries(3)), 400, 300));

  const auto* frame = dynamic_cast<Sprite*>(dynamic_cast<Sprite&>(*list()).at(0));
  const auto& rows = *Util::getChildByClass<RowList>(frame);
  // Being at the start and at the end at once means that there is nothing to scroll.
  EXPECT_TRUE(rows.atStart() && rows.atEnd());
}

TEST_F(Dropdowns, ReportOnlyChangesOfSelection) {
  constexpr int entryCount = 10;
  dropdown.setIndex(3);
  EXPECT_THAT(heard, ElementsAre("change"));

  // The valid indexes are 0 to 9, so 3 is the current one, and -1 and 10 lie just outside the
  // range.
  for (int unchangedOrInvalid : {3, -1, entryCount}) dropdown.setIndex(unchangedOrInvalid);
  EXPECT_THAT(heard, ElementsAre("change"));
}

TEST_F(Dropdowns, StayClosedWhileDisabled) {
  dropdown.setEnabled(false);

  click(dropdown);
  // Opening by code has to be blocked as well as opening with the pointer.
  dropdown.click();

  EXPECT_FALSE(list());
}

TEST_F(Dropdowns, CanBeEmpty) {
  RevampedDropdown& empty = put(make<RevampedDropdown>("None", entries(0)), 400, 300);
  EXPECT_FALSE(empty.selectedObject());

  click(empty);
  // The test leaves open whether the first click shows anything. After a click elsewhere, no list
  // may remain.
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
  // The control itself is on the dialog layer like the others. The option `layer` concerns the
  // window it opens, so the two layers differ on purpose.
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

struct CheckBoxes : Controls {
  CheckBoxes() { listen(box, {event::change, event::select}); }

  static constexpr bool CHECKED = true;  // at first
  // The box is placed at (100, 100), so the mark is hit 11 units inside its corner and the label
  // 100 units to the right.
  const Point mark{111, 111}, label{200, 111};
  CheckBox& box = put(make<CheckBox>("Reduced animations", CHECKED), 100, 100);
};

TEST_F(CheckBoxes, ToggleWithClickOnMarkOrLabel) {
  ASSERT_TRUE(box.checked());

  click(mark);
  EXPECT_FALSE(box.checked());

  click(label);
  EXPECT_TRUE(box.checked());
}

// Each click is reported as `select`, and each change of the box as `change`.
TEST_F(CheckBoxes, ReportClickBeforeChange) {
  click(mark);

  EXPECT_THAT(heard, ElementsAre("select", "change"));
}

TEST_F(CheckBoxes, MakeSoundWhenClicked) {
  click(mark);

  EXPECT_THAT(sounds, ElementsAre("click"));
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
  constexpr bool changeable = false;
  CheckBox& fixed = put(make<CheckBox>("Fixed", CHECKED, changeable), 100, 200);
  // Both boxes now write to `heard`. If the click hit the changeable one by mistake, "change"
  // would appear there too.
  listen(fixed, {event::change, event::select});

  click(Point{mark.x, mark.y + 100});  // this box is 100 units below the other one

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
  // The value is the distance from the left end divided by STEP: x is 100 + 42 * 2 = 184, and (184
  // - 100) / 2 = 42. The height of the pointer doesn't matter while the slider is held.
  move({LEFT + 42 * STEP, TOP + 200});  // also works beside the slider
  EXPECT_EQ(slider.currentValue(), 42);

  release();
  move({LEFT + 25 * STEP, TOP});
  EXPECT_EQ(slider.currentValue(), 42);
}

TEST_F(Sliders, StopAtEndOfTheirTrack) {
  const double farBeyondEnd = LEFT + 900;

  press(middle(slider.child("slider")));
  move({farBeyondEnd, TOP});

  EXPECT_EQ(slider.currentValue(), 100);
}

TEST_F(Sliders, ReportChangeOnlyWhenTheyMove) {
  // Pressing the knob in its middle must not move it, so the value stays at 37 and nothing is
  // reported.
  press(middle(slider.child("slider")));
  EXPECT_THAT(heard, IsEmpty());

  move({LEFT + 42 * STEP, TOP});
  EXPECT_THAT(heard, ElementsAre("change"));
}

TEST_F(Sliders, JumpToClickNearTheirTrack) {
  click(Point{LEFT + 25 * STEP, TOP + 12});

  EXPECT_EQ(slider.currentValue(), 25);
}

TEST_F(Sliders, IgnoreClicksOnTheirTexts) {
  // Both texts are close to the track, where a click would otherwise make the slider jump.
  for (const char* text : {"nameTxt", "valueTxt"}) click(middle(slider.child(text)));

  EXPECT_EQ(slider.currentValue(), START);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(Sliders, CanRunFromHighToLow) {
  constexpr bool flip = true;
  Slider& flipped = put(make<Slider>(0, 100, "", START, flip), LEFT, 200);

  // A quarter of the track from the left is 25, which counts from the high end here and gives 75.
  click(Point{LEFT + 25 * STEP, 200});

  EXPECT_EQ(flipped.currentValue(), 100 - 25);
}

TEST_F(Sliders, KeepStartValueWithinTheirRange) {
  constexpr double tooHigh = 7;

  EXPECT_EQ(make<Slider>(0, 1, "", tooHigh)->currentValue(), 1);
}

TEST_F(Sliders, RoundTheirValueToTwoDecimals) {
  // EXPECT_EQ compares floating-point numbers exactly, so the slider has to return the very number
  // that 0.67 stands for, not just one close to 0.666.
  EXPECT_EQ(make<Slider>(0, 1, "", 2.0 / 3)->currentValue(), 0.67);
}

TEST_F(Sliders, CanBeVertical) {
  constexpr bool flip = false;
  Slider& upright = put(make<Slider>(0, 10, "", 5, flip, "y"), 500, 300);

  // Values grow upwards from the slider's position: 160 of 200 units are 8 on a scale from 0 to
  // 10.
  click(Point{500, 300 - 160});

  EXPECT_EQ(upright.currentValue(), 10 * 160 / 200);
}

TEST_F(Sliders, CanHaveSingleValue) {
  // The range has length 0, so a position calculated as (value - min) / (max - min) would be 0 /
  // 0, which is not a number.
  constexpr double min = 3, max = 3;

  EXPECT_EQ(make<Slider>(min, max)->currentValue(), 3);
}

struct Countdowns : Controls {
  Countdowns() {
    timer->on(event::complete, nullptr, [this] { ++completed; });
  }
  // Returns the text now and after each following second.
  std::vector<std::string> textsEachSecond(int count) {
    // The first text is read before any time passes, so `count` texts take count - 1 seconds.
    std::vector<std::string> texts{field->text()};
    while (std::ssize(texts) < count) {
      wait(1000);
      texts.push_back(field->text());
    }
    return texts;
  }
  // Lets the computer sleep. The game gets no frames during this time.
  static void sleep(double minutes) { Loop::skip(minutes * 60 * 1000); }

  static constexpr double HOUR = 3600;  // in seconds
  // Members are initialised in the order of their declaration, so the field has to come before the
  // timer that receives it.
  const Ref<TextField> field = make<TextField>();
  const Ref<CountDownTimer> timer = make<CountDownTimer>(field);
  int completed = 0;
};

TEST_F(Countdowns, ShowEachSecond) {
  timer->setCountDown(3);

  EXPECT_THAT(textsEachSecond(4), ElementsAre("0:03", "0:02", "0:01", "0:00"));
}

TEST_F(Countdowns, CompleteOnceAfterShowingZero) {
  timer->setCountDown(3);

  // Zero is on display when the three seconds are over, but completion follows later. The long
  // second wait would also reveal a repeated event.
  wait(3000);
  EXPECT_EQ(field->text(), "0:00");
  EXPECT_EQ(completed, 0);

  wait(5000);
  EXPECT_EQ(field->text(), "0:00");
  EXPECT_EQ(completed, 1);
}

TEST_F(Countdowns, ContinueWhileComputerSleeps) {
  timer->setCountDown(HOUR);

  // No frame runs during the 30 minutes, so a timer that only counted its ticks would show 59:59
  // afterwards. The right text is 60:00 - 30:00 - 0:01 = 29:59.
  sleep(30);
  wait(1000);

  EXPECT_EQ(field->text(), "29:59");
}

TEST_F(Countdowns, CanEndAtDateOfServer) {
  // Parts of a second are cut off: 3500, 2500 and 1500 milliseconds are shown as 3, 2 and 1
  // seconds.
  const double millisecondsLeft = 3500;

  timer->setCountDownTo(ServerPlugin::getDate() + millisecondsLeft);

  EXPECT_THAT(textsEachSecond(3), ElementsAre("0:03", "0:02", "0:01"));
}

TEST_F(Countdowns, ToDateContinueWhileComputerSleeps) {
  timer->setCountDownTo(ServerPlugin::getDate() + HOUR * 1000);

  sleep(30);
  wait(1000);

  EXPECT_EQ(field->text(), "29:59");
}

TEST_F(Countdowns, CanBeStopped) {
  timer->setCountDown(2);

  timer->stop();
  wait(5000);

  EXPECT_EQ(field->text(), "0:02");
  EXPECT_EQ(completed, 0);
}

TEST_F(Countdowns, CompleteAtOnceIfTimeIsUp) {
  // The date passed 90 seconds ago. The event is sent during the call itself, without a frame, and
  // the text stops at zero instead of becoming negative.
  timer->setCountDownTo(ServerPlugin::getDate() - 90'000);
  EXPECT_EQ(field->text(), "0:00");
  EXPECT_EQ(completed, 1);

  // Each start completes on its own, so the same timer reports a second time.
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
  constexpr double tick = 25, step = 300;  // falls by 300 every 25 milliseconds
  const auto gold = make<CountDownTimer>(field, Util::numberFormat, tick, step);
  gold->setCountDown(1000);

  wait(3 * tick);
  EXPECT_EQ(field->text(), "100");  // 1000 - 3 * 300

  // The next step would lead to 100 - 300 = -200, but the number stops at 0.
  wait(tick);
  EXPECT_EQ(field->text(), "0");
}

struct ToolTips : Controls {
  ToolTips() {
    Util::addToolTip(&tile, [this] { ++shown; });
  }
  static constexpr double DELAY = 300;  // milliseconds until a tooltip appears
  const Point onTile{120, 120}, elsewhere{10, 10};
  Sprite& tile = put(rectangle({0, 0, 50, 50}), 100, 100);
  int shown = 0;
};

TEST_F(ToolTips, AppearOnceForEachLongPress) {
  press(onTile);
  wait(DELAY + 1);
  EXPECT_EQ(shown, 1);

  release();
  // Waits for twice the delay, so that a tooltip that appeared again or too late would be counted.
  wait(2 * DELAY);
  EXPECT_EQ(shown, 1);
}

TEST_F(ToolTips, DoNotAppearAfterClick) {
  press(onTile);
  wait(DELAY / 2);
  release();
  wait(2 * DELAY);

  EXPECT_EQ(shown, 0);
}

TEST_F(ToolTips, DoNotAppearIfPointerLeaves) {
  press(onTile);
  wait(DELAY / 2);
  move(elsewhere);
  wait(2 * DELAY);

  EXPECT_EQ(shown, 0);
}

struct HealthBars : Controls {
  RevampedGuildRaidHealthBar& bar(double max, double value, const HealthBarOptions& options = {}) {
    return put(make<RevampedGuildRaidHealthBar>(max, value, 200, 20, options), 100, 100);
  }
  static std::string text(const RevampedGuildRaidHealthBar& bar) {
    // The text is the second child of the bar and the progress the first. If this order changes,
    // the cast to a reference throws std::bad_cast and the test fails.
    return dynamic_cast<TextField&>(*bar.at(1)).text();
  }
  static double fill(const RevampedGuildRaidHealthBar& bar) {
    return dynamic_cast<ProgressBar&>(*bar.at(0)).progress();
  }
};

TEST_F(HealthBars, HaveNoTextByDefault) {
  const auto& health = bar(1000, 850);

  EXPECT_EQ(text(health), "");
  EXPECT_DOUBLE_EQ(fill(health), 0.85);
}

TEST_F(HealthBars, CanShowValueAndMaximum) {
  EXPECT_EQ(text(bar(5000, 1234, {.showHealth = true})), "1,234/5,000 HEALTH");
  EXPECT_EQ(text(bar(5000, 1234, {.showHealth = true, .healthName = "XP"})), "1,234/5,000 XP");
}

TEST_F(HealthBars, CanShowWholePercentages) {
  // 33.9 percent is cut to 33 and not rounded to 34.
  EXPECT_EQ(text(bar(1000, 339, {.usePercent = true})), "33%");
  // As a floating-point number, 100 * 0.29 is slightly less than 29.
  EXPECT_EQ(text(bar(100, 29, {.usePercent = true})), "29%");
}

TEST_F(HealthBars, CanShowSpecialTextWhenFull) {
  const HealthBarOptions options{.usePercent = true, .maxHealthCustom = "DONE"};

  EXPECT_EQ(text(bar(100, 99, options)), "99%");
  EXPECT_EQ(text(bar(100, 100, options)), "DONE");
}

TEST_F(HealthBars, AreNeverMoreThanFullOrLessThanEmpty) {
  // The last two cases have a maximum of 0, where a plain division would give infinity or no
  // number. Any positive value then counts as full, and 0 as empty.
  const struct {
    double max, value;
    std::string text;
  } cases[] = {{1000, 5000, "100%"}, {1000, -5, "0%"}, {0, 3, "100%"}, {0, 0, "0%"}};
  for (const auto& [max, value, shownText] : cases)
    EXPECT_EQ(text(bar(max, value, {.usePercent = true})), shownText) << value << " of " << max;
}

TEST_F(HealthBars, MoveToNewValueAfterDelay) {
  auto& health = bar(100, 20, {.usePercent = true});
  // The delay is given in seconds, but wait() takes milliseconds. After 450 the bar hasn't started
  // yet, and after 1450 it has had 950 to arrive.
  constexpr double delay = 0.5;  // seconds
  health.tweenToValue(80, {}, delay);

  wait(450);
  EXPECT_EQ(text(health), "20%");

  wait(1000);
  EXPECT_EQ(text(health), "80%");
  EXPECT_DOUBLE_EQ(fill(health), 0.8);
}

TEST_F(HealthBars, MoveGradually) {
  auto& health = bar(100, 20);

  health.tweenToValue(80);
  wait(100);

  EXPECT_GT(fill(health), 0.2);
  EXPECT_LT(fill(health), 0.8);
}

TEST_F(HealthBars, ReportEndOfMovement) {
  int done = 0;
  bar(100, 20).tweenToValue(80, [&] { ++done; });
  // The function is called at the end of the movement and not by tweenToValue() itself, unlike in
  // the next test, where there is no way to go.
  EXPECT_EQ(done, 0);

  wait(1000);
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
  // If the movement to 100 continued in the background, it would overwrite the 0.1 during this
  // time.
  wait(500);

  EXPECT_DOUBLE_EQ(fill(shown), 0.1);
}

struct SkinnedButtons : Controls {
  SkinnedButtons() {
    button.setWidth(90);
    button.on(event::click, nullptr, [this] { ++clicks; });
  }
  // The skin and the position are declared before the button because its initialiser uses both.
  // The tests keep the skin in order to read the colour and size that the button gives it.
  const Ref<Sprite> skin = Art::create("StoneTile");
  const Point onButton{200, 200}, elsewhere{10, 10};
  RevampedSimpleButtonWithSkin& button =
      put(make<RevampedSimpleButtonWithSkin>(skin), onButton.x, onButton.y);
  int clicks = 0;
};

TEST_F(SkinnedButtons, ChangeTheirLookWithPointer) {
  move(onButton);
  EXPECT_EQ(skin->color().redOffset, 20);  // brighter

  press(onButton);
  EXPECT_EQ(skin->color().redOffset, -20);  // darker
  EXPECT_DOUBLE_EQ(skin->squeeze(), 0.95);  // slightly smaller

  // The pointer is still pressed here, but leaving the button is enough to restore its usual look.
  move(elsewhere);
  EXPECT_EQ(skin->color().redOffset, 0);
  EXPECT_EQ(skin->squeeze(), 1);
}

TEST_F(SkinnedButtons, AreNotClickedIfPointerIsReleasedElsewhere) {
  press(onButton);
  move(elsewhere);
  release();

  EXPECT_EQ(clicks, 0);
}

TEST_F(SkinnedButtons, IgnoreClicksWhileDisabled) {
  // The first click proves that the middle of the button can be hit. Otherwise, the unchanged
  // count after the second one would say nothing.
  click(button);
  EXPECT_EQ(clicks, 1);

  button.setEnabled(false);
  click(button);
  EXPECT_EQ(clicks, 1);
}

}  // namespace
