/*
 * Tests how DialogManager stacks windows: which of them are visible, which has the focus, and
 * which gets clicks and the back key. The fixtures open plain windows on a stage, let time pass
 * with `wait`, and then check the state of the windows and the manager. OpenWindows has the
 * helpers for this, and the other fixtures start from a certain situation, such as a sudden
 * message, a loading window or a question. Many tests depend on exact times, because windows
 * slide, ignore early clicks and wait for the player to finish typing.
 */
#include "Screen.h"
#include "model/error/ErrorCode.h"
#include "model/shop/ShopBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/utility/Captions.h"

namespace {

constexpr double TIME_TO_SLIDE = 600;  // milliseconds until a window has opened or closed

struct OpenWindows : Screen {
  // Returns the window even if the manager refuses to show it, for example while disconnected. Its
  // `stage()` tells whether it was shown.
  Ref<BasicWindow> open(DisplayObject* parent = nullptr, const DialogOptions& options = {}) {
    const auto window = make<BasicWindow>();
    window->setContent(rectangle({0, 0, 200, 100}));
    DialogManager::showDialog(window, parent, options);
    return window;
  }

  Ref<BasicWindow> openOn(int layer) {
    constexpr DisplayObject* noParent = nullptr;
    return open(noParent, {.layer = layer});
  }

  // Opens a window that the player didn't ask for.
  Ref<BasicWindow> openByItself() {
    Ref<BasicWindow> message;
    // The callback writes to a local variable, so it has to run before this method returns. No
    // unfinished text may be in a focused field at this time.
    DialogManager::whenUndisturbed(stage, [&] { message = open(); });
    return message;
  }

  // Adds a text field to a window, and gives it the keyboard focus.
  TextField& typeIn(BasicWindow& window) {
    // The field belongs to the window, so the reference must not be used after the window is gone.
    TextField& field = window.add(make<TextField>());
    field.setEditable(true);
    stage->setFocus(&field);
    return field;
  }
};

TEST_F(OpenWindows, HideTheirParentUntilTheyClose) {
  const auto parent = open();
  const auto child = open(parent);
  EXPECT_FALSE(parent->visible());

  wait(TIME_TO_SLIDE);
  child->close();

  // There is no wait after `close`: the parent appears while its child is still sliding out.
  EXPECT_TRUE(parent->visible());
}

TEST_F(OpenWindows, SlideBackIntoPlaceWhenTheirChildCloses) {
  const auto parent = open();
  const auto child = open(parent);
  wait(TIME_TO_SLIDE);

  child->close();
  wait(TIME_TO_SLIDE);

  // The parent was moved and faded when its child opened. Both changes must be undone completely.
  EXPECT_EQ(parent->shift(), Point{}) << "distance from its place";
  EXPECT_EQ(parent->alpha(), 1);
}

TEST_F(OpenWindows, KnowTheirParent) {
  const auto parent = open();

  open(parent);

  EXPECT_EQ(DialogManager::getParentByClass<BasicWindow>(), parent);
  EXPECT_EQ(DialogManager::getLastParent(), parent);
}

// Another window may replace the one that is removed.
TEST_F(OpenWindows, LeaveTheirParentHiddenWhenRemovedWithoutClosing) {
  const auto parent = open();

  // Unlike `close`, `remove` doesn't bring the parent back.
  open(parent)->remove();

  EXPECT_FALSE(parent->visible());
}

TEST_F(OpenWindows, AppearWhileDisconnectedOnlyIfForced) {
  Droskans::setDisconnected(true);

  // `open` still returns a window here, but it never reached the stage.
  EXPECT_FALSE(open()->stage());
  const auto forced = open(nullptr, {.force = true, .layer = GameContainer::LAYER_WARNINGS});
  EXPECT_TRUE(forced->stage());
  EXPECT_EQ(container->layerOf(forced), GameContainer::LAYER_WARNINGS);
}

TEST_F(OpenWindows, TakeFocusFromTheirFieldsWhenRemoved) {
  const auto window = open();
  typeIn(*window);

  window->remove();

  EXPECT_FALSE(stage->focus());
}

// An empty field means that the player has sent or deleted the text.
TEST_F(OpenWindows, WaitUntilFieldIsEmptyAgain) {
  TextField& field = typeIn(*open());
  stage->typeText("Half a line");
  bool isOpen = false;
  DialogManager::whenUndisturbed(stage, [&] { isOpen = true; });
  // Time alone doesn't end the wait: the text is still there after five seconds, so nothing may
  // open.
  wait(5000);
  EXPECT_FALSE(isOpen);

  field.setText("");
  // The manager may take about a second to notice that the field is empty.
  wait(1100);

  EXPECT_TRUE(isOpen);
}

// Letters that are still being composed aren't in the field yet.
TEST_F(OpenWindows, WaitWhilePlayerComposesWord) {
  typeIn(*open());
  constexpr int cursor = 2;
  stage->composeText("はん", cursor);

  bool isOpen = false;
  DialogManager::whenUndisturbed(stage, [&] { isOpen = true; });
  wait(5000);

  EXPECT_FALSE(isOpen);
}

TEST_F(OpenWindows, ReturnFocusToPreviousFieldWhenClosed) {
  TextField& field = typeIn(*open());

  // The new window takes the focus, but the manager must remember the field to give the focus back
  // later.
  const auto message = open();
  EXPECT_FALSE(stage->focus());

  message->close();
  EXPECT_EQ(stage->focus(), &field);
}

// A message that the player didn't ask for has just opened. For half a second, clicks and keys
// still belong to the player's own window.
struct SuddenMessage : OpenWindows {
  // `ownWindow` is opened by its initializer, before this body runs. When a test starts, the
  // message has been open for 100 ms, well within its first half second.
  SuddenMessage() {
    ownWindow->on(event::click, stage, [this] { ++clicksOnOwnWindow; });
    wait(TIME_TO_SLIDE);
    message = openByItself();
    wait(100);
  }
  const Ref<BasicWindow> ownWindow = open();
  Ref<BasicWindow> message;
  int clicksOnOwnWindow = 0;
};

TEST_F(SuddenMessage, LetsClicksThroughAtFirst) {
  click(*ownWindow);

  EXPECT_EQ(clicksOnOwnWindow, 1);
}

TEST_F(SuddenMessage, KeepsClicksAfterHalfSecond) {
  // The message is now 600 ms old (100 + 500), so it keeps the clicks for itself.
  wait(500);

  click(*ownWindow);

  EXPECT_EQ(clicksOnOwnWindow, 0);
}

TEST_F(SuddenMessage, LeavesBackKeyToOwnWindowAtFirst) {
  // `leaving` is set as soon as a window starts to close, so no wait is needed.
  DialogManager::goBack();

  EXPECT_TRUE(ownWindow->leaving);
  EXPECT_FALSE(message->leaving);
}

TEST_F(SuddenMessage, SurvivesChangeOfPageAtFirst) {
  // The player's own window goes with the old page, but the message stays because the player may
  // not have read it yet.
  DialogManager::clearForPage();

  EXPECT_FALSE(ownWindow->stage());
  EXPECT_TRUE(message->stage());
}

TEST_F(SuddenMessage, DisappearsWithPageAfterHalfSecond) {
  wait(500);

  DialogManager::clearForPage();

  EXPECT_FALSE(message->stage());
}

// Conversations appear in front of ordinary windows.
TEST_F(OpenWindows, LeaveFocusToFieldInFrontOfThem) {
  const TextField& field = typeIn(*openOn(GameContainer::LAYER_CONVERSATION));

  const auto behind = openOn(GameContainer::LAYER_DIALOG);
  EXPECT_EQ(stage->focus(), &field);

  // Closing a window must not touch the focus either, if the field isn't in that window.
  behind->remove();
  EXPECT_EQ(stage->focus(), &field);
}

// Warnings appear in front of conversations.
TEST_F(OpenWindows, TakeFocusFromFieldBehindThem) {
  typeIn(*openOn(GameContainer::LAYER_CONVERSATION));

  openOn(GameContainer::LAYER_WARNINGS);

  EXPECT_FALSE(stage->focus());
}

// After a double click, the second click could press a button that the player hasn't seen yet.
TEST_F(OpenWindows, IgnoreClicksWhileTheyFadeIn) {
  const auto window = open();

  // The first click comes after 100 ms and is ignored. The second comes after 200 ms and counts,
  // so the lock must end between the two.
  wait(100);
  click(window->closeBtn());
  EXPECT_FALSE(window->leaving);

  wait(100);
  click(window->closeBtn());
  EXPECT_TRUE(window->leaving);
}

// A window that was disabled while it slid in.
struct DisabledWindow : OpenWindows {
  DisabledWindow() {
    window->on(event::click, stage, [this] { ++clicks; });
    // The window is disabled before it has slid in. The end of this movement must not enable it
    // again, which is why the fixture waits for it.
    window->disable();
    wait(TIME_TO_SLIDE);
  }
  const Ref<BasicWindow> window = open();
  int clicks = 0;
};

TEST_F(DisabledWindow, IgnoresClicks) {
  click(*window);

  EXPECT_EQ(clicks, 0);
}

TEST_F(DisabledWindow, CanBeClickedOnceItIsEnabledAgain) {
  window->enable();

  click(*window);

  EXPECT_EQ(clicks, 1);
}

TEST_F(OpenWindows, NoLongerCountWhileSlidingOut) {
  const auto window = open();
  wait(TIME_TO_SLIDE);

  window->close();

  // The window is still drawn while it slides out, but the manager's searches must already skip
  // it.
  EXPECT_TRUE(window->stage());
  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_FALSE(DialogManager::getDialogByClass<BasicWindow>());
}

TEST_F(OpenWindows, AreInFrontAsSoonAsNextOneCloses) {
  const auto first = open(), second = open();
  wait(TIME_TO_SLIDE);

  second->close();

  EXPECT_EQ(DialogManager::getLastDialog(), first);
  EXPECT_EQ(DialogManager::getFrontDialog(), first);
}

TEST_F(OpenWindows, CanBeSparedWhenAllOthersAreCleared) {
  const auto kept = open(), cleared = open();

  // `keep` is asked about the windows, and those for which it returns true stay open.
  DialogManager::clearDialogs({.keep = [&](DisplayObject* window) { return window == kept; }});

  EXPECT_TRUE(kept->stage());
  EXPECT_FALSE(cleared->stage());
}

TEST_F(OpenWindows, ShowTheirPageAgainWhenCleared) {
  const auto page = make<Sprite>();
  container->addToLayer(page, GameContainer::LAYER_PROJECT);
  open(page);
  EXPECT_FALSE(page->visible());

  // Nothing is left to cover the page, so clearing must show it again. Otherwise the player would
  // see an empty screen.
  DialogManager::clearDialogs();

  EXPECT_TRUE(page->visible());
}

struct Loading : OpenWindows {
  Loading() {
    ServerPlugin::engine().on(event::unreachable, stage, [this] { ++timeouts; });
  }
  // Counts the windows on the loading layer, including one that is still fading out.
  int windows() { return container->getLayer(GameContainer::LAYER_LOADING).count(); }

  int timeouts = 0;
};

TEST_F(Loading, EndsSessionAfterMinuteWithoutAnswer) {
  DialogManager::showLoading();

  // The limit lies between the two checks: nothing after 59 seconds, one timeout after 61.
  wait(59'000);
  EXPECT_EQ(timeouts, 0);

  wait(2000);
  EXPECT_EQ(timeouts, 1);
}

TEST_F(Loading, RestartsTimeLimitWithEachRequest) {
  constexpr double mostOfMinute = 40'000;
  DialogManager::showLoading();
  wait(mostOfMinute);

  DialogManager::showLoading();
  // 80 seconds have passed in total, but only 40 since the last request. The second call must
  // restart the limit and keep the same window.
  wait(mostOfMinute);

  EXPECT_EQ(timeouts, 0);
  EXPECT_EQ(windows(), 1);
}

TEST_F(Loading, CanContinueWhenOtherWindowsAreCleared) {
  const auto window = open();
  DialogManager::showLoading();

  DialogManager::clearDialogs({.includeLoading = false});
  EXPECT_FALSE(window->stage());
  EXPECT_TRUE(DialogManager::isLoading());

  DialogManager::hideLoading();
  // `hideLoading` removes the window at once, while `fadeOutLoading` leaves it for a moment.
  EXPECT_EQ(windows(), 0);
}

TEST_F(Loading, StaysCenteredWhenScreenChanges) {
  DialogManager::showLoading();

  resize(1000, 480);

  EXPECT_EQ(DialogManager::getDialogByClass<LoadingWindow>()->position(), Droskans::CENTER());
}

struct LoadingAgain : Loading {
  // Starts again while the previous window fades out.
  LoadingAgain() {
    DialogManager::showLoading();
    wait(1000);  // until the window is visible
    DialogManager::fadeOutLoading();
    DialogManager::showLoading();
  }
};

TEST_F(LoadingAgain, ReplacesPreviousWindow) {
  // One window is fading out and the other has just started.
  EXPECT_EQ(windows(), 2);

  wait(TIME_TO_SLIDE);
  EXPECT_EQ(windows(), 1);
}

TEST_F(LoadingAgain, KeepsTimeLimitWhenPreviousWindowDisappears) {
  wait(TIME_TO_SLIDE);

  // The new window has been loading for 60.6 seconds. Exactly one timeout means that its limit
  // survived the end of the previous window, and that the previous limit didn't fire as well.
  wait(60'000);

  EXPECT_EQ(timeouts, 1);
}

TEST_F(Loading, HasNoTimeLimitOnceHidden) {
  DialogManager::showLoading();
  DialogManager::hideLoading();

  wait(70'000);

  EXPECT_EQ(timeouts, 0);
}

TEST_F(Loading, CanStartAfterAnAttemptWhileDisconnected) {
  Droskans::setDisconnected(true);
  // This attempt shows nothing, and it must not leave anything behind that blocks the next one.
  DialogManager::showLoading();
  EXPECT_FALSE(DialogManager::isLoading());

  Droskans::setDisconnected(false);
  DialogManager::showLoading();
  EXPECT_TRUE(DialogManager::isLoading());
}

struct Messages : OpenWindows {};

// Notes which tab of the shop opens.
struct OffersToBuy : Messages {
  OffersToBuy() {
    // The empty result means that no shop is shown. The function captures the fixture, so the
    // destructor has to remove it.
    DialogManager::openers().shop = [&](int tab) {
      openTab = tab;
      return Ref<BasicTabbedWindow>();
    };
  }
  ~OffersToBuy() override { DialogManager::openers() = {}; }

  void accept(const Ref<RevampedDialogWindow>& offer) {
    // The button ignores clicks until the offer has faded in.
    wait(TIME_TO_SLIDE);
    click(offer->yesBtn());
  }
  // -1 is no tab, so a test fails if the shop was never opened.
  int openTab = -1;
};

TEST_F(OffersToBuy, LeadToResourcesIfGoldIsMissing) {
  accept(DialogManager::showErrorCode(ErrorCode::NOT_ENOUGH_GOLD));

  EXPECT_EQ(openTab, ShopType::RESOURCES);
}

TEST_F(OffersToBuy, LeadToCreditsIfTheyAreMissing) {
  accept(DialogManager::showErrorCode(ErrorCode::INSUFFICIENT_FUNDS));

  EXPECT_EQ(openTab, ShopType::RUBIES);
}

TEST_F(Messages, CloseAppAfterFatalErrorsOnly) {
  constexpr int unknownError = 1;

  DialogManager::showErrorCode(unknownError)->close();
  EXPECT_EQ(closed, 0);

  DialogManager::showErrorCode(unknownError, {.closeApp = true})->close();
  // The app closes when the message does, and only if the option asks for it.
  EXPECT_EQ(closed, 1);
}

TEST_F(Messages, OfferUpdateOfOldVersion) {
  const auto message = DialogManager::showErrorCode(ErrorCode::VERSION);
  EXPECT_EQ(Util::getButtonText(message->closeBtn()), "UPDATE");

  message->close();

  // This error closes the app without the `closeApp` option.
  EXPECT_EQ(closed, 1);
}

TEST_F(Messages, DoNotReportFullRoster) {
  // The result is null for this code, so callers must check it before they use the window.
  EXPECT_FALSE(DialogManager::showErrorCode(ErrorCode::PET_LIMIT));
  EXPECT_FALSE(DialogManager::hasPopup());
}

// The chat has a higher layer than other windows. It would cover a message on their layer.
TEST_F(Messages, AppearOnLayerOfOpenChat) {
  // The chat from the first round is still open in the second. The message must then follow the
  // conversation.
  for (int layer : {GameContainer::LAYER_CHAT, GameContainer::LAYER_CONVERSATION}) {
    openOn(layer);

    DialogManager::showError("Text");

    EXPECT_EQ(container->layerOf(DialogManager::getLastDialog()), layer);
  }
}

TEST_F(Messages, AppearOnLayerOfWindowsByDefault) {
  DialogManager::showMessage("Title", "Text");

  EXPECT_EQ(container->layerOf(DialogManager::getLastDialog()), GameContainer::LAYER_DIALOG);
}

struct Questions : OpenWindows {
  // `owner` and `agreed` must stay above `question`, because members are initialized in this order
  // and the question uses them.
  Ref<Sprite> owner = make<Sprite>();
  int agreed = 0;
  Ref<RevampedDialogWindow> question =
      DialogManager::ask("Spend", "Really?", owner, [this] { ++agreed; });
};

TEST_F(Questions, CallOwnerWhenPlayerAgrees) {
  wait(TIME_TO_SLIDE);

  click(question->yesBtn());

  EXPECT_EQ(agreed, 1);
  EXPECT_FALSE(question->stage());
}

TEST_F(Questions, DoNothingOnceTheirOwnerIsGone) {
  wait(TIME_TO_SLIDE);

  // This drops the fixture's reference. The question must not keep its owner alive, and a click
  // must then close it without calling the function.
  owner = nullptr;
  click(question->yesBtn());

  EXPECT_EQ(agreed, 0);
  EXPECT_FALSE(question->stage());
}

}  // namespace
