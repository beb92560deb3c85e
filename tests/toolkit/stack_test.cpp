#include "Screen.h"
#include "model/error/ErrorCode.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/utility/Captions.h"

namespace {

using testing::ElementsAre;

struct Stack : Screen {
  Ref<BasicWindow> open(DisplayObject* parent = nullptr, const DialogOptions& options = {}) {
    const auto window = make<BasicWindow>();
    window->setContent(rectangle({0, 0, 200, 100}));
    DialogManager::showDialog(window, parent, options);
    return window;
  }
};

TEST_F(Stack, ParentReappearsWhileChildCloses) {
  const auto parent = open();
  wait(600);
  const auto child = open(parent);
  EXPECT_FALSE(parent->visible());
  EXPECT_EQ(DialogManager::getParentByClass<BasicWindow>(), parent);
  EXPECT_EQ(DialogManager::getLastParent(), parent);
  wait(600);
  child->close();
  EXPECT_TRUE(parent->visible());
  EXPECT_EQ(parent->shift(), (Point{0, 20}));  // it slides up into its place
  EXPECT_EQ(DialogManager::getLastDialog(), parent);
  wait(600);
  EXPECT_EQ(parent->position(), (Point{400, 240}));
  EXPECT_EQ(parent->alpha(), 1);

  const auto silent = open(parent);
  silent->remove();  // doesn't show the parent, because another window may replace this one
  EXPECT_FALSE(parent->visible());
}

TEST_F(Stack, OnlyForcedWindowsShowWhileDisconnected) {
  Droskans::setDisconnected(true);
  EXPECT_FALSE(open()->stage());
  DialogManager::showLoading();
  EXPECT_FALSE(DialogManager::isLoading());
  const auto forced = open(nullptr, {.force = true, .layer = GameContainer::LAYER_WARNINGS});
  EXPECT_TRUE(forced->stage());
  EXPECT_EQ(container->layerOf(forced), GameContainer::LAYER_WARNINGS);
  Droskans::setDisconnected(false);
  DialogManager::showLoading();  // the earlier call must not prevent this one
  EXPECT_TRUE(DialogManager::isLoading());
}

TEST_F(Stack, ClosingLastWindowClearsFocus) {
  const auto window = open();
  const auto field = make<TextField>();
  field->setEditable(true);
  window->add(field);
  stage->setFocus(field);
  window->remove();
  EXPECT_FALSE(stage->focus());
}

TEST_F(Stack, MessageWaitsWhilePlayerTypes) {
  const auto window = open();
  const auto field = make<TextField>();
  field->setEditable(true);
  window->add(field);
  stage->setFocus(field);
  stage->composeText("はん", 2);  // the player is composing a word
  Ref<BasicWindow> message;
  DialogManager::whenUndisturbed(stage, [&] { message = open(); });
  wait(5000);
  EXPECT_FALSE(message);
  stage->composeText("", 0);
  stage->typeText("Half a ");
  wait(5000);
  EXPECT_FALSE(message);
  stage->typeText("line");
  EXPECT_EQ(field->text(), "Half a line");
  field->setText("");
  wait(1100);
  ASSERT_TRUE(message);
  EXPECT_FALSE(stage->focus());
  message->close();
  EXPECT_EQ(stage->focus(), field);
}

TEST_F(Stack, NewMessageIgnoresClicksAtFirst) {
  const auto mine = open();
  int clicks = 0;
  mine->on(event::click, stage, [&] { ++clicks; });
  wait(600);
  DialogManager::whenUndisturbed(stage, [&] { open(); });
  wait(100);
  click(*mine);
  EXPECT_EQ(clicks, 1);
  wait(500);
  click(*mine);
  EXPECT_EQ(clicks, 1);
}

TEST_F(Stack, NewMessageSurvivesClosingOfScreenBelow) {
  const auto mine = open();
  Ref<BasicWindow> message;
  DialogManager::whenUndisturbed(stage, [&] { message = open(); });
  wait(100);
  DialogManager::goBack();
  EXPECT_TRUE(mine->leaving);
  DialogManager::clearForPage();
  EXPECT_FALSE(mine->stage());
  EXPECT_TRUE(message->stage());
  wait(500);
  DialogManager::clearForPage();
  EXPECT_FALSE(message->stage());
}

TEST_F(Stack, OnlyFrontWindowTakesFocus) {
  const auto whisper = open(nullptr, {.layer = GameContainer::LAYER_CONVERSATION});
  const auto field = make<TextField>();
  field->setEditable(true);
  whisper->add(field);
  stage->setFocus(field);
  const auto result = open();
  EXPECT_EQ(stage->focus(), field);
  result->remove();
  EXPECT_EQ(stage->focus(), field);
  open(nullptr, {.layer = GameContainer::LAYER_WARNINGS});
  EXPECT_FALSE(stage->focus());
}

TEST_F(Stack, WindowAcceptsClicksOnceReadable) {
  const auto window = open();
  wait(100);
  click(window->closeBtn());  // the second click of a double click
  EXPECT_FALSE(window->leaving);
  wait(100);
  click(window->closeBtn());
  EXPECT_TRUE(window->leaving);
}

TEST_F(Stack, DisabledWindowStaysDisabledAfterOpening) {
  Ref<BasicWindow> message;
  DialogManager::whenUndisturbed(stage, [&] { message = open(); });
  int clicks = 0;
  message->on(event::click, stage, [&] { ++clicks; });
  message->disable();
  wait(600);
  click(*message);
  EXPECT_EQ(clicks, 0);
  message->enable();
  wait(600);  // otherwise, this would be a double click
  click(*message);
  EXPECT_EQ(clicks, 1);
}

TEST_F(Stack, WindowThatSlidesOutIsNoLongerOpen) {
  const auto first = open(), second = open();
  wait(600);
  goBack();
  EXPECT_EQ(DialogManager::getLastDialog(), first);
  EXPECT_EQ(DialogManager::getFrontDialog(), first);
  goBack();  // while the second window slides out
  EXPECT_TRUE(first->leaving);
  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_FALSE(DialogManager::getDialogByClass<BasicWindow>());
  EXPECT_TRUE(second->stage());
}

TEST_F(Stack, ClearingCanSpareSomeWindows) {
  const auto page = make<Sprite>();
  container->addToLayer(page, 0);
  const auto first = open(page);
  const auto kept = open(nullptr, {.layer = GameContainer::LAYER_CHAT});
  DialogManager::showLoading();
  DialogManager::clearDialogs(
      {.includeLoading = false, .keep = [&](DisplayObject* window) { return window == kept; }});
  EXPECT_FALSE(first->stage());
  EXPECT_TRUE(page->visible());
  EXPECT_TRUE(kept->stage());
  EXPECT_EQ(DialogManager::getDialogByClass<BasicWindow>(), kept);
  EXPECT_TRUE(DialogManager::isLoading());
  DialogManager::hideLoading();
  EXPECT_TRUE(container->getLayer(GameContainer::LAYER_LOADING).empty());
}

TEST_F(Stack, LoadingWindowStaysOnTopAndTimesOut) {
  int unreachable = 0;
  ServerPlugin::engine().on(event::unreachable, stage, [&] { ++unreachable; });
  DialogManager::showLoading();
  open();
  wait(40000);
  DialogManager::showLoading();  // restarts the time limit of one minute
  EXPECT_EQ(container->getLayer(GameContainer::LAYER_LOADING).count(), 1);
  wait(40000);
  EXPECT_EQ(unreachable, 0);
  shoot("loading");
  resize(1000, 480);
  auto* loading = DialogManager::getDialogByClass<LoadingWindow>();
  EXPECT_EQ(loading->position(), Droskans::CENTER());
  wait(21000);
  EXPECT_EQ(unreachable, 1);

  DialogManager::showLoading();
  DialogManager::fadeOutLoading();
  EXPECT_FALSE(DialogManager::isLoading());
  DialogManager::showLoading();  // while the first one fades out
  EXPECT_EQ(container->getLayer(GameContainer::LAYER_LOADING).count(), 2);
  wait(600);
  EXPECT_EQ(container->getLayer(GameContainer::LAYER_LOADING).count(), 1);
  wait(60000);
  // The first loading window must not cancel the timeout of the second when it disappears.
  EXPECT_EQ(unreachable, 2);
  DialogManager::showLoading();
  DialogManager::hideLoading();
  wait(70000);
  EXPECT_EQ(unreachable, 2);  // the loading window is already closed
}

TEST_F(Stack, ErrorsOfferSolution) {
  std::vector<int> tabs;
  DialogManager::openers().shop = [&](int tab) {
    tabs.push_back(tab);
    return Ref<BasicTabbedWindow>();
  };
  const auto yes = [&](int code) {
    const auto dialog = DialogManager::showErrorCode(code);
    wait(600);
    click(dialog->yesBtn());
  };
  yes(ErrorCode::INSUFFICIENT_FUNDS);
  yes(ErrorCode::NOT_ENOUGH_GOLD);
  EXPECT_THAT(tabs, ElementsAre(3, 2));
  DialogManager::openers() = {};

  EXPECT_FALSE(DialogManager::showErrorCode(ErrorCode::PET_LIMIT));
  DialogManager::showErrorCode(1)->close();
  EXPECT_EQ(closed, 0);
  DialogManager::showErrorCode(1, {.closeApp = true})->close();
  EXPECT_EQ(closed, 1);
  const auto version = DialogManager::showErrorCode(ErrorCode::VERSION);
  EXPECT_EQ(Util::getButtonText(version->closeBtn()), "UPDATE");
  version->close();
  EXPECT_EQ(closed, 2);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Stack, MessagesAreNotHiddenByChat) {
  DialogManager::showMessage("Title", "Text");
  EXPECT_EQ(container->layerOf(DialogManager::getLastDialog()), GameContainer::LAYER_DIALOG);
  for (int layer : {GameContainer::LAYER_CHAT, GameContainer::LAYER_CONVERSATION}) {
    open(nullptr, {.layer = layer});
    DialogManager::showError("Text");
    EXPECT_EQ(container->layerOf(DialogManager::getLastDialog()), layer);
  }
}

TEST_F(Stack, QuestionEndsWithItsOwner) {
  int done = 0;
  for (bool answered : {true, false}) {
    auto owner = make<Sprite>();
    const auto question = DialogManager::ask("Spend", "Really?", owner, [&] { ++done; });
    wait(600);
    if (!answered) owner = nullptr;
    click(question->yesBtn());
    EXPECT_FALSE(question->stage());
  }
  EXPECT_EQ(done, 1);
}

TEST_F(Stack, LayersStackByNumber) {
  const auto top = make<Sprite>(), below = make<Sprite>(), moved = make<Sprite>();
  container->addToLayer(top, 9);
  container->addToLayer(below, 3);
  Sprite& all = *container->getLayer(3).parent();
  EXPECT_LT(all.indexOf(&container->getLayer(3)), all.indexOf(&container->getLayer(9)));
  container->addToLayer(moved, 3);
  container->setChildIndexInLayer(below, 99, 3);
  EXPECT_EQ(container->getChildIndexInLayer(below, 3), 1);
  EXPECT_EQ(container->layerOf(moved), 3);
  EXPECT_EQ(container->layerOf(stage), -1);
}

}  // namespace
