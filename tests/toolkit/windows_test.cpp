/*
 * Opens windows, tabbed windows and dialogs through DialogManager and checks their layout,
 * closing, focus, answers and lifetime. The open functions of Windows wait until a window has slid
 * in, so tests begin with it at rest and wait again after a change that takes time. Results are
 * read from bounds in the container's coordinates, from whether a window still has a stage, and
 * from events that the fixtures record. Several fixtures open their window in a member
 * initializer, so it is already on the screen when the constructor's body adds listeners.
 */
#include "Screen.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/utility/Panel.h"

namespace {

using testing::ElementsAre, testing::IsEmpty;

Ref<Panel> panel(double width, double height) {
  const auto panel = make<Panel>();
  panel->setSize(width, height);
  panel->addRevampedBackground();
  return panel;
}

// Returns a panel whose origin is in its centre.
Ref<Sprite> centered(double width, double height) {
  const auto holder = make<Sprite>();
  // A panel of 440 by 260 goes to (-220, -130), so the holder reaches equally far on both sides of
  // its origin.
  holder->add(panel(width, height)).setPosition(-width / 2, -height / 2);
  return holder;
}

bool holds(const Rect& outer, const Rect& inner) {
  // Allows for rounding: an edge may stick out by up to 0.01, and edges that coincide count as
  // inside.
  const Rect room = outer.grown(0.01);
  return inner.x >= room.x && inner.y >= room.y && inner.right() <= room.right() &&
         inner.bottom() <= room.bottom();
}

struct Windows : Screen {
  template <class T>
  Ref<T> open(const Ref<T>& window, DisplayObject* parent = nullptr) {
    // A parent is given when the window belongs to another one that is already open.
    DialogManager::showDialog(window, parent);
    wait(600);
    return window;
  }
  Ref<BasicWindow> open(BasicWindowOptions options = {}, DisplayObject* parent = nullptr) {
    // Replaces a title that the caller may have set, so that these windows all have one to
    // measure.
    options.title = "Pet roster";
    const auto window = make<BasicWindow>(options);
    // Set before the window is shown, so that it slides in with its final size. The content has
    // its origin in the upper left corner.
    window->setContent(panel(440, 260));
    return open(window, parent);
  }
  Rect box(const DisplayObject& object) { return object.bounds(container); }
};

struct Frames : Windows {
  // Opens a window with this type of frame and a button.
  Ref<BasicWindow> openWithFrame(const std::string& type) {
    return open(
        {.backgroundPanelType = type, .bottomContents = Art::create("StandardOrangeButton")});
  }
  // Types of frames with and without room for buttons below the content.
  const std::vector<std::string> withButtons = {
      BasicWindowConstants::panelBlue, BasicWindowConstants::panelEmerald,
      BasicWindowConstants::panelSlanted, BasicWindowConstants::panelPlain, ""};
  const std::string withoutButtons = BasicWindowConstants::panelSmall;
};

TEST_F(Frames, HoldTitleAboveContentAboveButtons) {
  for (const std::string& type : withButtons) {
    // Names the type of frame in a failure, as the checks below are the same in each turn.
    SCOPED_TRACE(type);
    const auto window = openWithFrame(type);
    const Rect title = box(window->child("titleTxt"));
    const Rect content = box(window->content());
    const Rect buttons = box(window->bottomContent());

    EXPECT_LT(title.bottom(), content.y);
    EXPECT_LT(content.bottom(), buttons.y);
    // The smallest rectangle around the three parts must lie within the frame, which covers all of
    // them with one check.
    EXPECT_TRUE(holds(box(window->background()), title.united(content).united(buttons)));

    // Clears the screen, so that the next type is not measured on top of this window.
    window->remove();
  }
}

TEST_F(Frames, HaveCloseButtonBesideContent) {
  const auto window = open();
  const Rect closeButton = box(window->closeBtn());

  // The button may stick out of the frame, so it is enough that they overlap. Covering the content
  // is not allowed.
  EXPECT_TRUE(closeButton.intersects(box(window->background())));
  EXPECT_FALSE(closeButton.intersects(box(window->content())));
}

TEST_F(Frames, HideButtonsIfTheyHaveNoRoomForThem) {
  const auto window = openWithFrame(withoutButtons);

  // The buttons are hidden but still exist, which is why they can be asked here.
  EXPECT_FALSE(window->bottomContent().visible());
  EXPECT_TRUE(holds(box(window->background()), box(window->content())));
}

TEST_F(Windows, ContentsAreCenteredWhateverTheirOrigin) {
  const auto window = open();
  const Rect before = box(window->content());

  // The new content has the same size but its origin in the centre. If the window placed it by its
  // origin, it would be off by (220, 130).
  window->setContent(centered(440, 260));

  EXPECT_EQ(box(window->content()), before);
}

TEST_F(Windows, FitTheirContent) {
  const auto window = open();
  window->setContent(panel(500, 200));
  const Rect wide = box(window->background());

  // The window must shrink as well as grow. The margins of the frame stay the same, so content
  // that is 100 narrower makes the frame exactly 100 narrower.
  window->setContent(panel(400, 200));

  const Rect narrow = box(window->background());
  EXPECT_EQ(narrow.width, wide.width - 100);
  EXPECT_TRUE(holds(narrow, box(window->content())));
}

struct ClosingWindows : Windows {
  ClosingWindows() {
    // This event marks the start of the slide and event::close its end, so the two counters tell
    // the phases apart.
    window->on(BasicWindow::START_TWEEN, nullptr, [this] { ++startedClosing; });
    window->on(event::close, nullptr, [this] { ++closedCompletely; });
  }

  // Must be called right after the closing has begun, since it measures from there: after 400 ms
  // the window is still on the stage, and after 200 ms more it has gone.
  void expectWindowSlidesOutOnce() {
    EXPECT_EQ(startedClosing, 1);
    wait(400);
    click(window->closeBtn());  // ignored while the window slides out
    EXPECT_TRUE(window->stage());

    wait(200);
    EXPECT_FALSE(window->stage());
    // The click during the slide must not have started a second one.
    EXPECT_EQ(startedClosing, 1);
    EXPECT_EQ(closedCompletely, 1);
    EXPECT_FALSE(DialogManager::hasPopup());
  }

  int startedClosing = 0, closedCompletely = 0;
  // Opened before the constructor's body runs, so the listeners there are added once the window is
  // at rest.
  const Ref<BasicWindow> window = open();
};

TEST_F(ClosingWindows, SlideOutWhenButtonIsClicked) {
  click(window->closeBtn());

  expectWindowSlidesOutOnce();
  // One sound, although the button was clicked again during the slide: the ignored click must be
  // silent too.
  EXPECT_THAT(sounds, ElementsAre("click"));
}

TEST_F(ClosingWindows, SlideOutWhenClosedByCode) {
  window->close();

  expectWindowSlidesOutOnce();
  // Closing by code sounds like the button because it goes through the button's click.
  EXPECT_THAT(sounds, ElementsAre("click"));
}

TEST_F(ClosingWindows, SlideOutSilentlyWhenBackKeyIsPressed) {
  goBack();

  expectWindowSlidesOutOnce();
  EXPECT_THAT(sounds, IsEmpty());
}

struct CoveredPage : Windows {
  CoveredPage() {
    // Fills the screen on a layer of its own behind the windows, so it counts the clicks that a
    // window and its shade let through.
    const auto page = rectangle({0, 0, 800, 480});
    page->on(event::click, nullptr, [this] { ++clicks; });
    container->addToLayer(page, GameContainer::LAYER_PROJECT);
  }
  // In spite of its name, the option only makes the shade transparent.
  void openWithTransparentShade() { open({.canClickOutsideToClose = false}); }

  // Content of 440 centred on a screen of 800 begins near x = 180, so x = 10 is well clear of the
  // window. The two points differ in height: one is in the strip at the top, the other below it.
  static constexpr Point BESIDE_WINDOW{10, 100}, ON_RESOURCES{10, 10};
  int clicks = 0;
};

TEST_F(CoveredPage, GetsNoClicksBesideWindow) {
  const auto window = open();

  click(BESIDE_WINDOW);

  EXPECT_EQ(clicks, 0);
  // A click on the shade doesn't close the window either.
  EXPECT_TRUE(window->stage());
}

TEST_F(CoveredPage, GetsNoClicksThroughTransparentShade) {
  openWithTransparentShade();

  click(BESIDE_WINDOW);

  EXPECT_EQ(clicks, 0);
}

// Some windows leave the player's gold and gems at the top of the screen visible.
TEST_F(CoveredPage, GetsOnlyClicksOnVisibleResources) {
  open({.showResources = true});

  // Below the strip of resources the shade still has to catch clicks.
  click(BESIDE_WINDOW);
  EXPECT_EQ(clicks, 0);

  click(ON_RESOURCES);
  EXPECT_EQ(clicks, 1);
}

TEST_F(Windows, StayCenteredWhenScreenChanges) {
  const auto window = open();

  // Grows the screen and brings it back. CENTER is called after each change, so the window is
  // compared with the centre of the current screen.
  for (const Point size : {Point{1920, 1080}, {800, 480}}) {
    resize(static_cast<int>(size.x), static_cast<int>(size.y));
    EXPECT_EQ(window->position(), Droskans::CENTER());
  }
}

TEST_F(Windows, ReachNewCenterIfScreenChangesWhileTheySlide) {
  const auto parent = open();
  // Opening a child moves its parent aside.
  const auto child = open({}, parent);
  child->close();  // now, the parent slides back into its place
  wait(100);

  // Comes in the middle of the slide, whose goal was worked out for the old screen.
  resize(1920, 1080);
  wait(600);

  EXPECT_EQ(parent->position(), Droskans::CENTER());
  // The shift is kept apart from the position, so a remainder of it would leave the window beside
  // the centre even if the position were right.
  EXPECT_EQ(parent->shift(), Point{});
}

struct KeptWindow : Windows {
  struct Kept : BasicWindow {
    // Closing then takes the window off the stage without destroying it, so the same object can be
    // shown again.
    Kept() { removeOnClose = false; }
  };
  KeptWindow() { window->setContent(panel(300, 200)); }

  // Puts an editable field into a window and gives it the focus, as if the player were typing
  // there. The window owns the field.
  TextField& typeIn(BasicWindow& owner) {
    TextField& field = owner.add(make<TextField>());
    field.setEditable(true);
    stage->setFocus(&field);
    return field;
  }
  // Not opened by the fixture, so that tests can add listeners first.
  const Ref<Kept> window = make<Kept>();
};

TEST_F(KeptWindow, CanBeOpenedAgain) {
  open(window);
  window->close();
  wait(600);
  EXPECT_FALSE(window->stage());

  open(window);

  EXPECT_TRUE(window->stage());
  // The window slid away when it closed, so it must find its way back to the centre.
  EXPECT_EQ(window->position(), Droskans::CENTER());
}

// Only windows that are destroyed afterwards report that they begin to close.
TEST_F(KeptWindow, DoesNotReportThatItCloses) {
  const Name beginsToClose = BasicWindow::START_TWEEN;
  int reports = 0;
  window->on(beginsToClose, nullptr, [&] { ++reports; });
  open(window);

  window->close();
  wait(600);

  EXPECT_EQ(reports, 0);
}

TEST_F(KeptWindow, ReturnsFocusToWindowBelowAsSoonAsItCloses) {
  // The reference returned by open ends here, but the window stays on the screen and keeps the
  // field alive.
  const TextField& below = typeIn(*open());
  open(window);
  typeIn(*window);

  goBack();

  // Checked without a wait: the focus must return while the upper window is still sliding out.
  EXPECT_EQ(stage->focus(), &below);
}

struct Tabs : Windows {
  struct Window : BasicTabbedWindow {
    using BasicTabbedWindow::BasicTabbedWindow;
    void onTabSelected() override { chosen.push_back(selectedTabIndex()); }
    // Indexes in the order in which tabs were selected. The default tab isn't among them.
    std::vector<int> chosen;
  };
  Tabs() {
    BasicTabbedWindowOptions options;
    options.title = "Quests";
    options.defaultTabToDisplay = 1;
    for (const auto& content : contents)
      options.allTabs.push_back({make<RevampedTab>("Achievements"), content});
    window = open(make<Window>(options));
  }
  // The second content is the largest, and its origin is in the centre, while the others have
  // theirs in the corner. It is also the default, as tabs count from 0.
  std::vector<Ref<Sprite>> contents = {panel(300, 200), centered(640, 320), panel(400, 100)};
  Ref<Window> window;
};

TEST_F(Tabs, SitOnUpperEdgeOfFrameBesideCloseButton) {
  const Rect frame = box(window->background());
  for (int i = 0; i < 3; ++i) {
    const Rect tab = box(*window->tab(i));
    EXPECT_GT(tab.y, 0);  // on the screen
    // Tabs sit on the frame, so their lower edge meets its upper edge, give or take 10.
    EXPECT_NEAR(tab.bottom(), frame.y, 10);
    EXPECT_FALSE(tab.intersects(box(window->closeBtn())));
  }
}

TEST_F(Tabs, SelectTheirContent) {
  EXPECT_EQ(&window->content(), contents[1]);  // the default

  // The sequence starts from tab 1 and changes the tab with each click, so three clicks make three
  // reports.
  for (int selected : {0, 2, 1}) {
    click(*window->tab(selected));

    EXPECT_EQ(&window->content(), contents[selected]);
    // Exactly one tab may look selected, so the others must have been reset.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(window->tab(i)->selected(), i == selected);
  }
  EXPECT_THAT(window->chosen, ElementsAre(0, 2, 1));
}

TEST_F(Tabs, KeepSizeOfFrame) {
  const Rect frame = box(window->background());

  // Goes from 640 by 320 to 400 by 100. The frame must keep its size, or it would jump with each
  // change of tabs, and the content must still be centred at 400, half the width of the screen.
  click(*window->tab(2));  // its content is smaller

  EXPECT_EQ(box(window->background()), frame);
  EXPECT_NEAR(box(window->content()).center().x, 400, 0.5);
}

TEST_F(Tabs, CanBeHighlightedWithoutTheirContent) {
  // Changes the look of the tabs without selecting one, so neither the content nor the reports
  // follow.
  window->highlightTab(0);

  EXPECT_TRUE(window->tab(0)->selected());
  EXPECT_EQ(&window->content(), contents[1]);
  EXPECT_THAT(window->chosen, IsEmpty());
}

TEST_F(Tabs, IgnoreUnknownIndex) {
  // There are three tabs, so valid indexes run from 0 to 2. Both calls must leave everything as it
  // was.
  constexpr int unknown = 7;

  window->highlightTab(unknown);
  window->selectTab(unknown);

  EXPECT_TRUE(window->tab(1)->selected());
  EXPECT_EQ(&window->content(), contents[1]);
  EXPECT_THAT(window->chosen, IsEmpty());
}

TEST_F(Tabs, HaveOnlyOneGlow) {
  RevampedTab& tab = *window->tab(2);
  // The tab has children of its own, so the glow is counted against this number rather than zero.
  const int countWithoutGlow = tab.count();

  tab.setGlow(true);
  tab.setGlow(true);

  EXPECT_EQ(tab.count(), countWithoutGlow + 1);
}

TEST_F(Tabs, KeepTheirGlowWhenClicked) {
  RevampedTab& tab = *window->tab(2);
  const int countWithoutGlow = tab.count();
  tab.setGlow(true);

  click(tab);
  EXPECT_EQ(tab.count(), countWithoutGlow + 1);

  // Must still find the glow after the click has selected the tab.
  tab.setGlow(false);
  EXPECT_EQ(tab.count(), countWithoutGlow);
}

struct Dialogs : Windows {
  Ref<RevampedDialogWindow> ask(RevampedDialogWindow::Type type,
                                RevampedDialogOptions options = {}) {
    // Stored as a std::string because any_cast below asks for exactly that type. A string literal
    // would be kept as a pointer, and the cast would throw.
    options.data = std::string("data");
    const auto dialog =
        make<RevampedDialogWindow>(type, "Spend", "Spend <b>250</b> gems?", options);
    // Adds a listener for each answer. It holds the dialog by a raw pointer, because a counted
    // reference inside the dialog's own listener would keep the dialog alive for good.
    for (Name answer : {DialogEvent::DIALOG_CLOSE, DialogEvent::DIALOG_YES, DialogEvent::DIALOG_NO})
      dialog->on(answer, nullptr, [this, answer, dialog = dialog.get()] {
        // Joins the answer and the data, as in "DIALOG_NO/data", so that one comparison covers
        // both.
        answers.push_back(std::string(answer.text()) + "/" +
                          std::any_cast<std::string>(dialog->data()));
      });
    return open(dialog);
  }
  std::vector<std::string> answers;
};

TEST_F(Dialogs, CloseAfterAnswer) {
  const auto question = ask(RevampedDialogWindow::TYPE_YES_NO);

  click(question->noBtn());

  // No wait is needed: unlike the windows above, a dialog leaves the stage as soon as it is
  // answered.
  EXPECT_FALSE(question->stage());
  EXPECT_THAT(sounds, ElementsAre("click"));
}

TEST_F(Dialogs, ReportAnswerWithTheirData) {
  // The temporary reference lasts until the end of the statement, so the dialog outlives the click
  // on its button.
  click(ask(RevampedDialogWindow::TYPE_OK)->closeBtn());
  click(ask(RevampedDialogWindow::TYPE_YES_NO)->yesBtn());
  click(ask(RevampedDialogWindow::TYPE_YES_NO)->noBtn());

  EXPECT_THAT(answers, ElementsAre("DIALOG_CLOSE/data", "DIALOG_YES/data", "DIALOG_NO/data"));
}

TEST_F(Dialogs, TakeBackKeyForNo) {
  ask(RevampedDialogWindow::TYPE_YES_NO);

  goBack();

  // The back key needs no wait either.
  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_THAT(answers, ElementsAre("DIALOG_NO/data"));
  EXPECT_THAT(sounds, IsEmpty());  // only buttons make a sound
}

TEST_F(Dialogs, CanBeClosedByCodeUnlessTheyAskQuestion) {
  const auto message = ask(RevampedDialogWindow::TYPE_OK);
  message->close();
  EXPECT_FALSE(message->stage());
  EXPECT_THAT(answers, ElementsAre("DIALOG_CLOSE/data"));

  const auto question = ask(RevampedDialogWindow::TYPE_YES_NO);
  // A question needs an answer, so this call has no effect, while the message above took it as
  // DIALOG_CLOSE.
  question->close();
  EXPECT_TRUE(question->stage());
}

// The game can't go on unless the player agrees.
struct RequiredConsent : Dialogs {
  const Ref<RevampedDialogWindow> question =
      ask(RevampedDialogWindow::TYPE_YES_NO, {.closeApp = true});
};

TEST_F(RequiredConsent, KeepsAppOpenIfPlayerAgrees) {
  click(question->yesBtn());

  // The option takes effect when the player declines. Agreeing just closes the dialog.
  EXPECT_EQ(closed, 0);
}

TEST_F(RequiredConsent, ClosesAppIfPlayerDeclines) {
  click(question->noBtn());

  EXPECT_EQ(closed, 1);
}

TEST_F(Dialogs, CanCloseAppAfterFatalMessage) {
  const auto message = ask(RevampedDialogWindow::TYPE_OK, {.closeApp = true});

  // A message has no choice to offer, so closing it is enough to close the app.
  click(message->closeBtn());

  EXPECT_EQ(closed, 1);
}

TEST_F(Dialogs, StayOpenIfRequested) {
  const auto dialog = ask(RevampedDialogWindow::TYPE_OK, {.closeWindow = false});

  click(dialog->closeBtn());
  // The second click must be reported as well, so the button has to stay usable after the first
  // answer.
  click(dialog->closeBtn());

  EXPECT_TRUE(dialog->stage());
  EXPECT_EQ(answers.size(), 2u);
}

TEST_F(Dialogs, GrowWithTheirText) {
  const auto small = ask(RevampedDialogWindow::TYPE_OK);
  std::string words;
  // Gives 660 characters, compared with one short line in the small dialog.
  for (int i = 0; i < 60; ++i) words += "many words ";

  const auto large =
      open(make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, "A long story", words));

  EXPECT_GT(large->background().height(), small->background().height());
  EXPECT_GT(large->background().width(), small->background().width());
  // Growth has a limit: the frame must still fit on the screen.
  EXPECT_TRUE(holds(Droskans::BOUNDS(), box(large->background())));
}

TEST_F(Dialogs, AreLowIfTheirTextIsShort) {
  const auto dialog = ask(RevampedDialogWindow::TYPE_OK);
  const auto& panel = dynamic_cast<Panel&>(dialog->content());
  // The text is short enough for one line, so its height is the height of a line.
  const double lineHeight = panel.contents().child<TextField>("descTxt").textHeight();

  EXPECT_LT(panel.height(), 4 * lineHeight);
}

// Adds an object and everything in it to a list.
void collect(DisplayObject* object, std::vector<Weak<DisplayObject>>& all) {
  // Weak references watch the objects without keeping them alive, which would spoil the count in
  // the test below.
  all.emplace_back(object);
  if (auto* sprite = dynamic_cast<Sprite*>(object))
    for (int i = 0; i < sprite->count(); ++i) collect(sprite->at(i), all);
}

// This and the next two functions return the same type, so that the test can go through their
// windows in one list.
Ref<BasicWindow> plainWindow() {
  const auto window = make<BasicWindow>();
  window->setContent(panel(300, 200));
  return window;
}

Ref<BasicWindow> tabbedWindow() {
  BasicTabbedWindowOptions options;
  for (int tab = 0; tab < 3; ++tab)
    options.allTabs.push_back({make<RevampedTab>("Tab"), panel(300, 200)});
  return make<BasicTabbedWindow>(options);
}

Ref<BasicWindow> message() {
  return make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, "Title", "Text");
}

TEST_F(Windows, LeaveNothingInMemory) {
  std::vector<Weak<DisplayObject>> parts;
  for (int i = 0; i < 100; ++i) {
    for (const auto& window : {plainWindow(), tabbedWindow(), message()}) {
      DialogManager::showDialog(window);
      // Collected after the window is shown, so that parts added on that occasion are included.
      collect(window, parts);
      // Closes the window before it has finished sliding in, so interrupted slides are covered
      // too.
      window->close();
    }
  }
  // Makes sure that there was something to lose: 300 windows must have more than ten parts each on
  // average.
  EXPECT_GT(parts.size(), 3000u);

  wait(600);  // until all have slid out

  // A weak reference is true as long as its object exists. A cycle of references or a forgotten
  // listener would show up here.
  const auto remaining = std::ranges::count_if(parts, [](const auto& part) { return bool(part); });
  EXPECT_EQ(remaining, 0);
  EXPECT_FALSE(DialogManager::hasPopup());
}

}  // namespace
