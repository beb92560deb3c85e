#include "Screen.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/utility/Panel.h"

namespace {

using testing::ElementsAre;

Ref<Panel> panel(double width, double height) {
  const auto panel = make<Panel>();
  panel->setSize(width, height);
  panel->addRevampedBackground();
  return panel;
}

// Returns a panel whose origin is in its centre.
Ref<Sprite> centered(double width, double height) {
  const auto holder = make<Sprite>();
  holder->add(panel(width, height)).setPosition(-width / 2, -height / 2);
  return holder;
}

bool holds(const Rect& outer, const Rect& inner) {
  const Rect room = outer.grown(0.01);
  return inner.x >= room.x && inner.y >= room.y && inner.right() <= room.right() &&
         inner.bottom() <= room.bottom();
}

struct Windows : Screen {
  template <class T>
  Ref<T> open(const Ref<T>& window, DisplayObject* parent = nullptr) {
    DialogManager::showDialog(window, parent);
    wait(600);
    return window;
  }
  Ref<BasicWindow> open(BasicWindowOptions options = {}, DisplayObject* parent = nullptr) {
    options.title = "Pet roster";
    const auto window = make<BasicWindow>(options);
    window->setContent(panel(440, 260));
    return open(window, parent);
  }
  Rect box(const DisplayObject& object) { return object.bounds(container); }
};

TEST_F(Windows, PartsDoNotOverlapInAnyFrame) {
  for (const char* type : {BasicWindowConstants::panelBlue, BasicWindowConstants::panelEmerald,
                           BasicWindowConstants::panelSlanted, BasicWindowConstants::panelSmall,
                           BasicWindowConstants::panelPlain, ""}) {
    SCOPED_TRACE(type);
    const auto button = Art::create("StandardOrangeButton");
    const auto window = open({.backgroundPanelType = type, .bottomContents = button});
    shoot(std::string("window-") + type);
    const Rect frame = box(window->background()), content = box(window->content());
    const Rect title = box(window->child("titleTxt"));
    EXPECT_TRUE(holds(frame, content));
    EXPECT_TRUE(holds(frame, title));
    EXPECT_NEAR(content.center().x, 400, 0.5);
    EXPECT_LT(title.bottom(), content.y);
    EXPECT_TRUE(frame.intersects(box(window->closeBtn())));
    EXPECT_FALSE(content.intersects(box(window->closeBtn())));
    if (type == std::string(BasicWindowConstants::panelSmall)) {
      EXPECT_FALSE(window->bottomContent().visible());
    } else {
      EXPECT_TRUE(holds(frame, box(*button)));
      EXPECT_GT(box(*button).y, content.bottom());
    }
    window->remove();
  }
}

TEST_F(Windows, ContentsAreCenteredWhateverTheirOrigin) {
  const auto window = open();
  const Rect before = box(window->content());

  window->setContent(centered(440, 260));

  EXPECT_EQ(box(window->content()), before);
}

TEST_F(Windows, ShrinkToSmallerContent) {
  const auto window = open();

  window->setContent(panel(300, 200));

  EXPECT_EQ(box(window->content()).width, 300);
  EXPECT_TRUE(holds(box(window->background()), box(window->content())));
  EXPECT_LT(box(window->background()).width, 300 + 60);
}

struct ClosingWindows : Windows {
  ClosingWindows() {
    window->on(BasicWindow::START_TWEEN, nullptr, [this] { ++startedClosing; });
    window->on(event::close, nullptr, [this] { ++closedCompletely; });
  }

  void expectWindowSlidesOutOnce() {
    EXPECT_EQ(startedClosing, 1);
    wait(400);
    click(window->closeBtn());  // ignored while the window slides out
    EXPECT_TRUE(window->stage());

    wait(200);
    EXPECT_FALSE(window->stage());
    EXPECT_EQ(startedClosing, 1);
    EXPECT_EQ(closedCompletely, 1);
    EXPECT_FALSE(DialogManager::hasPopup());
  }

  int startedClosing = 0, closedCompletely = 0;
  const Ref<BasicWindow> window = open();
};

TEST_F(ClosingWindows, SlideOutWhenButtonIsClicked) {
  click(window->closeBtn());

  expectWindowSlidesOutOnce();
  EXPECT_THAT(sounds, ElementsAre("click"));
}

TEST_F(ClosingWindows, SlideOutWhenClosedByCode) {
  window->close();

  expectWindowSlidesOutOnce();
  EXPECT_THAT(sounds, ElementsAre("click"));
}

TEST_F(ClosingWindows, SlideOutSilentlyWhenBackKeyIsPressed) {
  goBack();

  expectWindowSlidesOutOnce();
  EXPECT_THAT(sounds, ElementsAre());
}

struct CoveredPage : Windows {
  CoveredPage() {
    const auto page = rectangle({0, 0, 800, 480});
    page->on(event::click, nullptr, [this] { ++clicks; });
    container->addToLayer(page, GameContainer::LAYER_PROJECT);
  }
  int clicks = 0;
};

TEST_F(CoveredPage, GetsNoClicksFromBesideWindow) {
  const BasicWindowOptions usual, unshaded{.canClickOutsideToClose = false},
      withResources{.showResources = true};
  for (const BasicWindowOptions& options : {usual, unshaded, withResources}) {
    const auto window = open(options);
    click({10, 100});
    click({400, 240});
    EXPECT_TRUE(window->stage());
    window->remove();
  }
  EXPECT_EQ(clicks, 0);
}

TEST_F(CoveredPage, GetsClicksOnVisibleResources) {
  open({.showResources = true});

  click({10, 10});

  EXPECT_EQ(clicks, 1);
}

TEST_F(Windows, StayCenteredWhenScreenChanges) {
  const auto window = open();

  resize(1920, 1080);
  EXPECT_NEAR(box(window->content()).center().x, Droskans::CENTER().x, 0.5);
  EXPECT_TRUE(holds(box(window->child("GameSpriteBG")), Droskans::BOUNDS()));
  shoot("window-resized");

  resize(800, 480);
  EXPECT_EQ(window->position(), (Point{400, 240}));
}

TEST_F(Windows, ReturnToCenterWhenScreenChangesWhileWindowAboveCloses) {
  const auto window = open();
  open()->close();

  wait(100);
  resize(1920, 1080);
  resize(800, 480);
  wait(600);

  EXPECT_EQ(window->position(), (Point{400, 240}));
}

struct KeptWindow : Windows {
  struct Kept : BasicWindow {
    Kept() { removeOnClose = false; }
  };
  KeptWindow() { window->setContent(panel(300, 200)); }

  TextField& typeIn(BasicWindow& owner) {
    TextField& field = owner.add(make<TextField>());
    field.setEditable(true);
    stage->setFocus(&field);
    return field;
  }
  const Ref<Kept> window = make<Kept>();
};

TEST_F(KeptWindow, CanBeOpenedAgain) {
  int startedClosing = 0;
  window->on(BasicWindow::START_TWEEN, nullptr, [&] { ++startedClosing; });

  for (int time : {1, 2}) {
    SCOPED_TRACE(time);
    open(window);
    window->setAlpha(1);
    click(window->closeBtn());
    wait(600);

    EXPECT_FALSE(window->stage());
    EXPECT_FALSE(window->isRemoved());
    EXPECT_EQ(window->position(), (Point{400, 240}));
  }
  EXPECT_EQ(startedClosing, 0);
}

TEST_F(KeptWindow, ReturnsFocusToWindowBelowAsSoonAsItCloses) {
  const TextField& below = typeIn(*open());
  open(window);
  typeIn(*window);

  goBack();

  EXPECT_EQ(stage->focus(), &below);
}

struct Tabs : Windows {
  struct Window : BasicTabbedWindow {
    using BasicTabbedWindow::BasicTabbedWindow;
    void onTabSelected() override { chosen.push_back(selectedTabIndex()); }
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
  std::vector<Ref<Sprite>> contents = {panel(300, 200), centered(640, 320), panel(400, 100)};
  Ref<Window> window;
};

TEST_F(Tabs, SitOnFrameAndSelectContent) {
  shoot("tabs");
  const Rect frame = box(window->background());
  EXPECT_EQ(&window->content(), contents[1]);
  for (int i : {0, 2, 2, 1}) {
    const Rect tab = box(*window->tab(i));
    EXPECT_LT(tab.y, frame.y);
    EXPECT_GT(tab.y, 0);
    EXPECT_NEAR(tab.bottom(), frame.y, 10);
    EXPECT_FALSE(tab.intersects(box(window->closeBtn())));
    click(*window->tab(i));
    EXPECT_EQ(&window->content(), contents[i]);
    EXPECT_EQ(box(window->background()), frame);  // the frame keeps its size
    EXPECT_NEAR(box(window->content()).center().x, 400, 0.5);
    for (int j = 0; j < 3; ++j) EXPECT_EQ(window->tab(j)->selected(), i == j);
  }
  EXPECT_THAT(window->chosen, ElementsAre(0, 2, 2, 1));
}

TEST_F(Tabs, CanBeHighlightedWithoutTheirContent) {
  window->highlightTab(0);

  EXPECT_TRUE(window->tab(0)->selected());
  EXPECT_EQ(&window->content(), contents[1]);
  EXPECT_THAT(window->chosen, ElementsAre());
}

TEST_F(Tabs, IgnoreUnknownIndex) {
  constexpr int unknown = 7;

  window->highlightTab(unknown);
  window->selectTab(unknown);

  EXPECT_TRUE(window->tab(1)->selected());
  EXPECT_EQ(&window->content(), contents[1]);
  EXPECT_THAT(window->chosen, ElementsAre());
}

TEST_F(Tabs, KeepSingleGlowUntilItIsTurnedOff) {
  RevampedTab& tab = *window->tab(2);
  const int countWithoutGlow = tab.count();

  tab.setGlow(true);
  tab.setGlow(true);
  click(tab);
  EXPECT_EQ(tab.count(), countWithoutGlow + 1);

  tab.setGlow(false);
  EXPECT_EQ(tab.count(), countWithoutGlow);
}

struct Dialogs : Windows {
  Ref<RevampedDialogWindow> ask(RevampedDialogWindow::Type type,
                                RevampedDialogOptions options = {}) {
    options.data = std::string("data");
    const auto dialog =
        make<RevampedDialogWindow>(type, "Spend", "Spend <b>250</b> gems?", options);
    for (Name answer : {DialogEvent::DIALOG_CLOSE, DialogEvent::DIALOG_YES, DialogEvent::DIALOG_NO})
      dialog->on(answer, nullptr, [this, answer, dialog = dialog.get()] {
        answers.push_back(std::string(answer.text()) + "/" +
                          std::any_cast<std::string>(dialog->data()));
      });
    return open(dialog);
  }
  std::vector<std::string> answers;
};

TEST_F(Dialogs, CloseAfterAnswer) {
  const auto message = ask(RevampedDialogWindow::TYPE_OK);
  shoot("dialog-ok");
  click(message->closeBtn());
  EXPECT_FALSE(message->stage());

  for (bool agrees : {true, false}) {
    const auto question = ask(RevampedDialogWindow::TYPE_YES_NO);
    shoot("dialog-question");
    click(agrees ? question->yesBtn() : question->noBtn());
    EXPECT_FALSE(question->stage());
  }

  EXPECT_THAT(answers, ElementsAre("DIALOG_CLOSE/data", "DIALOG_YES/data", "DIALOG_NO/data"));
  EXPECT_THAT(sounds, ElementsAre("click", "click", "click"));
}

TEST_F(Dialogs, TakeBackKeyForNo) {
  ask(RevampedDialogWindow::TYPE_YES_NO);

  goBack();

  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_THAT(answers, ElementsAre("DIALOG_NO/data"));
  EXPECT_THAT(sounds, ElementsAre());
}

TEST_F(Dialogs, CanBeClosedByCodeUnlessTheyAskQuestion) {
  const auto message = ask(RevampedDialogWindow::TYPE_OK);
  message->close();
  EXPECT_FALSE(message->stage());
  EXPECT_THAT(answers, ElementsAre("DIALOG_CLOSE/data"));

  const auto question = ask(RevampedDialogWindow::TYPE_YES_NO);
  question->close();
  EXPECT_TRUE(question->stage());
}

TEST_F(Dialogs, CloseAppUnlessPlayerAgrees) {
  const auto fatalDialog = [this](RevampedDialogWindow::Type type) {
    return ask(type, {.closeApp = true});
  };

  click(fatalDialog(RevampedDialogWindow::TYPE_YES_NO)->yesBtn());
  EXPECT_EQ(closed, 0);
  click(fatalDialog(RevampedDialogWindow::TYPE_YES_NO)->noBtn());
  EXPECT_EQ(closed, 1);
  click(fatalDialog(RevampedDialogWindow::TYPE_OK)->closeBtn());
  EXPECT_EQ(closed, 2);
}

TEST_F(Dialogs, StayOpenIfRequested) {
  const auto dialog = ask(RevampedDialogWindow::TYPE_OK, {.closeWindow = false});

  click(dialog->closeBtn());
  click(dialog->closeBtn());

  EXPECT_TRUE(dialog->stage());
  EXPECT_EQ(answers.size(), 2u);
}

TEST_F(Dialogs, GrowWithTheirText) {
  const auto small = ask(RevampedDialogWindow::TYPE_OK);
  std::string words;
  for (int i = 0; i < 60; ++i) words += "many words ";
  const auto large =
      open(make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, "A long story", words));
  shoot("dialog-long");
  EXPECT_GT(large->background().height(), small->background().height() + 50);
  EXPECT_GT(large->background().width(), small->background().width() + 50);
  const auto& line = dynamic_cast<Panel&>(small->content()).contents().child<TextField>("descTxt");
  EXPECT_LT(small->content().height(), 4 * line.textHeight());
  EXPECT_TRUE(holds(Droskans::BOUNDS(), box(large->background())));
}

void collect(DisplayObject* object, std::vector<Weak<DisplayObject>>& all) {
  all.emplace_back(object);
  if (auto* sprite = dynamic_cast<Sprite*>(object))
    for (int i = 0; i < sprite->count(); ++i) collect(sprite->at(i), all);
}

TEST_F(Windows, ThousandWindowsLeaveNothingInMemory) {
  std::vector<Weak<DisplayObject>> all;
  for (int i = 0; i < 1000; ++i) {
    Ref<BasicWindow> window;
    if (i % 3 == 0) {
      window = make<BasicWindow>();
      window->setContent(panel(300, 200));
    } else if (i % 3 == 1) {
      window = make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, "Title", "Text");
    } else {
      BasicTabbedWindowOptions options;
      for (int tab = 0; tab < 3; ++tab)
        options.allTabs.push_back({make<RevampedTab>("Tab"), panel(300, 200)});
      window = make<BasicTabbedWindow>(options);
    }
    DialogManager::showDialog(window);
    collect(window, all);
    window->close();
    if (i % 100 == 99) wait(600);
  }
  EXPECT_GT(all.size(), 10000u);
  EXPECT_EQ(std::count_if(all.begin(), all.end(), [](const auto& object) { return bool(object); }),
            0);
  EXPECT_FALSE(DialogManager::hasPopup());
}

}  // namespace
