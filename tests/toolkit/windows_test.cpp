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
  window->setContent(panel(300, 200));
  EXPECT_EQ(box(window->content()).width, 300);
  EXPECT_TRUE(holds(box(window->background()), box(window->content())));
  EXPECT_LT(box(window->background()).width, 300 + 60);
}

TEST_F(Windows, CloseByButtonBackKeyOrCode) {
  const auto ways = {+[](Screen& s, BasicWindow& w) { s.click(w.closeBtn()); },
                     +[](Screen&, BasicWindow& w) { w.close(); },
                     +[](Screen& s, BasicWindow&) { s.goBack(); }};
  for (const auto& close : ways) {
    const auto window = open();
    int closing = 0, ended = 0;
    window->on(BasicWindow::START_TWEEN, nullptr, [&] { ++closing; });
    window->on(event::close, nullptr, [&] { ++ended; });
    close(*this, *window);
    EXPECT_EQ(closing, 1);
    wait(400);
    click(window->closeBtn());  // ignored while the window slides out
    EXPECT_TRUE(window->stage());
    wait(200);
    EXPECT_FALSE(window->stage());
    EXPECT_EQ(closing, 1);
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(DialogManager::hasPopup());
  }
  EXPECT_THAT(sounds, ElementsAre("click", "click"));  // the back key is silent
}

TEST_F(Windows, StopClicksFromReachingBackground) {
  int clicks = 0;
  const auto below = rectangle({0, 0, 800, 480});
  below->on(event::click, nullptr, [&] { ++clicks; });
  container->addToLayer(below, GameContainer::LAYER_PROJECT);
  for (const BasicWindowOptions& options :
       {BasicWindowOptions{}, BasicWindowOptions{.canClickOutsideToClose = false},
        BasicWindowOptions{.showResources = true}}) {
    const auto window = open(options);
    click({10, 100});
    click({400, 240});
    EXPECT_TRUE(window->stage());
    window->remove();
  }
  EXPECT_EQ(clicks, 0);
  open({.showResources = true});
  click({10, 10});
  EXPECT_EQ(clicks, 1) << "the resources must stay clickable";
}

TEST_F(Windows, StayCenteredWhenScreenChanges) {
  const auto window = open();
  const auto late = open();  // slides out during the resize
  late->close();
  wait(100);
  resize(1920, 1080);
  EXPECT_NEAR(box(window->content()).center().x, Droskans::CENTER().x, 0.5);
  EXPECT_TRUE(holds(box(window->child("GameSpriteBG")), Droskans::BOUNDS()));
  shoot("window-resized");
  resize(800, 480);
  wait(600);
  EXPECT_EQ(window->position(), (Point{400, 240}));
}

TEST_F(Windows, KeptWindowCanBeOpenedAgain) {
  struct Kept : BasicWindow {
    Kept() { removeOnClose = false; }
  };
  const auto window = make<Kept>();
  window->setContent(panel(300, 200));
  int closing = 0;
  window->on(BasicWindow::START_TWEEN, nullptr, [&] { ++closing; });
  for (int i = 0; i < 2; ++i) {
    open(window);
    window->setAlpha(1);
    click(window->closeBtn());
    wait(600);
    EXPECT_FALSE(window->stage());
    EXPECT_FALSE(window->isRemoved());
    EXPECT_EQ(window->position(), (Point{400, 240}));
  }
  EXPECT_EQ(closing, 0);

  // Closing a window immediately returns the keyboard focus to the window below.
  const auto input = [this](BasicWindow& owner) {
    TextField& field = owner.add(make<TextField>());
    field.setEditable(true);
    stage->setFocus(&field);
    return &field;
  };
  const TextField* below = input(*open());
  open(window);
  input(*window);
  goBack();
  EXPECT_EQ(stage->focus(), below);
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
  window->highlightTab(7);
  window->selectTab(7);
  EXPECT_TRUE(window->tab(0)->selected());
  EXPECT_EQ(&window->content(), contents[1]);
  EXPECT_THAT(window->chosen, ElementsAre());
}

TEST_F(Tabs, GlowUntilDisabled) {
  RevampedTab& tab = *window->tab(2);
  const int before = tab.count();
  tab.setGlow(true);
  tab.setGlow(true);
  click(tab);
  EXPECT_EQ(tab.count(), before + 1);
  tab.setGlow(false);
  EXPECT_EQ(tab.count(), before);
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

TEST_F(Dialogs, AnswerAndClose) {
  const auto ok = RevampedDialogWindow::TYPE_OK, question = RevampedDialogWindow::TYPE_YES_NO;
  auto dialog = ask(ok, {.closeApp = true});
  shoot("dialog-ok");
  click(dialog->closeBtn());
  EXPECT_FALSE(dialog->stage());
  EXPECT_EQ(closed, 1);
  dialog = ask(question, {.closeApp = true});
  shoot("dialog-question");
  dialog->close();  // a question can't be closed without an answer
  EXPECT_TRUE(dialog->stage());
  click(dialog->yesBtn());
  EXPECT_EQ(closed, 1);
  dialog = ask(question, {.closeApp = true});
  click(dialog->noBtn());
  EXPECT_EQ(closed, 2);
  EXPECT_THAT(sounds, ElementsAre("click", "click", "click"));
  ask(question);
  goBack();
  EXPECT_FALSE(DialogManager::hasPopup());
  ask(ok)->close();
  EXPECT_THAT(answers, ElementsAre("DIALOG_CLOSE/data", "DIALOG_YES/data", "DIALOG_NO/data",
                                   "DIALOG_NO/data", "DIALOG_CLOSE/data"));
  EXPECT_EQ(sounds.size(), 4u);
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
