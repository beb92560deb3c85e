#include "runtime/display/Window.h"

#include <SDL.h>
#include <cstring>
#include <random>
#include <sys/syscall.h>
#include <unistd.h>

#include "Scene.h"
#include "runtime/art/Picture.h"
#include "runtime/core/Background.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"
#include "runtime/display/TextField.h"

static int screenRate;

// Replaces SDL's function, which reports no refresh rate without a screen.
extern "C" int SDL_GetCurrentDisplayMode(int, SDL_DisplayMode* mode) {
  mode->refresh_rate = screenRate;
  return 0;
}

static time_t secondsAsleep;

// Replaces the system's function, so that tests can pretend that the computer has slept.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  const long result = syscall(SYS_clock_gettime, clock, time);
  const bool includesSleep = clock == CLOCK_BOOTTIME;
  if (includesSleep) time->tv_sec += secondsAsleep;
  return static_cast<int>(result);
}

namespace {

struct Counted : Sprite {
  void draw(Painter& painter) const override {
    ++drawn;
    Sprite::draw(painter);
  }
  mutable int drawn = 0;
};

struct WindowTest : testing::Test {
  WindowTest() { Painter::shared().setStageScale(1); }
  ~WindowTest() override { Painter::shared().setFrameBudget(INFINITY); }
  void runFor(double seconds) {
    Loop::later(seconds, window, [this] { window->close(); });
    window->run();
  }
  // Handles all pending events and shows the next frame.
  void runBriefly() { runFor(0.05); }

  const Ref<Stage> stage = make<Stage>(200, 100);
  const Ref<Window> window = make<Window>(stage, "test", Window::Mode::hidden);
};

// OpenGL counts the rows of a window from the bottom.
TEST_F(WindowTest, ShowsStageUpright) {
  stage->add(picture(50, 20, red));

  const auto shot = window->screenshot();

  EXPECT_THAT(shot->at(10, 5), LooksLike(red));
  EXPECT_THAT(shot->at(10, 95), LooksLike(black));
}

TEST_F(WindowTest, ShowsOnlyPartInsideClip) {
  Sprite& clipped = stage->add(make<Sprite>());
  clipped.setClip(Rect{120, 50, 30, 10});
  clipped.add(picture(200, 100, blue));

  const auto shot = window->screenshot();

  EXPECT_THAT(shot->at(125, 55), LooksLike(blue));
  EXPECT_THAT(shot->at(115, 55), LooksLike(black));
  EXPECT_THAT(shot->at(125, 65), LooksLike(black));
}

TEST_F(WindowTest, EnlargesStageWithWindow) {
  window->setSize(640, 400);
  stage->add(picture(10, 10, green, {630, 390}));

  const auto shot = window->screenshot();

  EXPECT_EQ(stage->stageWidth(), 640);
  ASSERT_EQ(shot->width(), 640);
  EXPECT_THAT(shot->at(635, 395), LooksLike(green));
}

// The game shows 30 frames a second, so each of them lasts 33 ms.
struct ScreenRefreshes : WindowTest {
  ScreenRefreshes() {
    // The tests themselves may run under Wayland.
    unsetenv("WAYLAND_DISPLAY");
    unsetenv("GAMESCOPE_WAYLAND_DISPLAY");
    refreshesAfter(0);
  }
  ~ScreenRefreshes() override {
    unsetenv("WAYLAND_DISPLAY");
    screenRate = 0;
  }

  // Shows another frame after this time, and returns how many refreshes of the screen it lasts.
  int refreshesAfter(double milliseconds) {
    Loop::step(milliseconds);
    stage->add(picture(10, 10, red));
    window->refresh();
    return SDL_GL_GetSwapInterval();
  }
  int refreshesPerFrame() { return refreshesAfter(33); }
};

TEST_F(ScreenRefreshes, MatchLengthOfFrame) {
  const struct { int perSecond, perFrame; } screens[] = {{25, 1}, {60, 2}, {75, 2}, {120, 4}};

  for (const auto& [perSecond, perFrame] : screens) {
    screenRate = perSecond;
    EXPECT_EQ(refreshesPerFrame(), perFrame) << perSecond;
  }
}

TEST_F(ScreenRefreshes, AreNotAwaitedWithoutKnownRate) {
  screenRate = 0;

  EXPECT_EQ(refreshesPerFrame(), 1);
}

TEST_F(ScreenRefreshes, AreNotAwaitedByLateOrEarlyFrame) {
  screenRate = 120;

  EXPECT_EQ(refreshesAfter(1000), 1);
  EXPECT_EQ(refreshesAfter(15), 1);
}

// Waiting for more refreshes takes too long under Wayland, even if the screen is fast.
TEST_F(ScreenRefreshes, AreAtMostTwoUnderWayland) {
  setenv("WAYLAND_DISPLAY", "wayland-0", 1);
  screenRate = 120;

  EXPECT_EQ(refreshesPerFrame(), 2);
}

struct IdlePlayer : WindowTest {
  IdlePlayer() { runBriefly(); }  // opening the window counts as input
  void passMoreThanMinute() {
    Loop::skip(61'000);
    runBriefly();
  }
};

TEST_F(IdlePlayer, LetsScreenSleepAfterMinute) {
  EXPECT_FALSE(SDL_IsScreenSaverEnabled());

  passMoreThanMinute();

  EXPECT_TRUE(SDL_IsScreenSaverEnabled());
}

TEST_F(IdlePlayer, KeepsScreenAwakeDuringBattle) {
  stage->calm = false;  // set by battles

  passMoreThanMinute();

  EXPECT_FALSE(SDL_IsScreenSaverEnabled());
}

struct FrameTimes : WindowTest {
  // Returns the longest time between two frames by the clock of the loop. A slow machine doesn't
  // lengthen it, because the loop runs the frames that it has missed one after the other.
  double longest() {
    std::optional<double> last;
    double longest = 0;
    Loop::phases().on(event::frame, window, [&] {
      if (last) longest = std::max(longest, Loop::now() - *last);
      last = Loop::now();
    });
    runFor(0.3);
    return longest;
  }
};

// Many screens refresh 59.94 times a second. If the game were faster, frames would queue up.
TEST_F(FrameTimes, AreLongerThanTwoRefreshes) {
  constexpr double twoRefreshes = 2 * 1000 / 59.94;

  EXPECT_GT(longest(), twoRefreshes);
}

Ref<Pixels> noise(int width, int height) {
  const auto pixels = make<Pixels>(width, height);
  std::mt19937 random(1);
  for (int i = 0; i < width * height; ++i) pixels->data()[i] = 0xFF606060 + (random() & 0x3F3F3F);
  return pixels;
}

// The window draws untinted pictures in a faster way, which must not change their colours.
TEST_F(WindowTest, ScreenAndPictureLookTheSame) {
  window->setSize(1200, 300);
  stage->add(picture(1200, 300, blue));       // the background
  stage->add(make<Bitmap>(noise(1100, 90)));  // too large to share a texture
  stage->add(make<Bitmap>(noise(90, 80))).setPosition(10, 100);
  Bitmap& stretched = stage->add(make<Bitmap>(noise(90, 80)));
  stretched.setPosition(200, 100);
  stretched.setScale(1.7);
  constexpr std::uint32_t halfTransparentRed = 0x80800000;
  stage->add(picture(300, 100, halfTransparentRed, {50, 50}));

  const auto screen = window->screenshot();
  const auto drawn = stage->snapshot();

  expectSamePixels(*screen, *drawn);
}

// Each window has a graphics memory of its own.
TEST_F(WindowTest, TwoWindowsCanShowSamePicture) {
  const auto shared = filled(20, 20, red);
  stage->add(make<Bitmap>(shared));
  window->refresh();

  const auto otherStage = make<Stage>(50, 50);
  otherStage->add(make<Bitmap>(shared));
  const auto other = make<Window>(otherStage, "other", Window::Mode::hidden);

  EXPECT_THAT(other->screenshot()->at(5, 5), LooksLike(red));
}

TEST_F(WindowTest, PictureCanBeDrawnAfterItsWindowHasClosed) {
  const auto otherStage = make<Stage>(50, 50);
  Bitmap& bitmap = otherStage->add(make<Bitmap>(filled(20, 20, red)));
  Ref<Window> other = make<Window>(otherStage, "other", Window::Mode::hidden);
  other->refresh();

  other = nullptr;

  EXPECT_THAT(bitmap.snapshot()->at(5, 5), LooksLike(red));
}

// Some drivers lose pictures while the computer sleeps.
TEST_F(WindowTest, PicturesAreUploadedAgainAfterSleep) {
  stage->add(picture(20, 20, red));
  runBriefly();

  stage->add(picture(20, 20, blue, {100, 0}));
  const auto sleep = [] { secondsAsleep += 10; };
  Loop::later(0, window, sleep);  // while the window is running
  runFor(0.1);

  constexpr int newPicture = 1, oldPicture = 1;
  EXPECT_EQ(uploads(), newPicture + oldPicture);
}

TEST_F(WindowTest, UnchangedScreenIsNotDrawn) {
  const auto counted = make<Counted>();
  const auto pixels = filled(20, 20, red);
  counted->add(make<Bitmap>(pixels));
  stage->add(counted);

  runFor(0.2);
  EXPECT_EQ(counted->drawn, 1);

  pixels->changed();
  runFor(0.2);
  EXPECT_EQ(counted->drawn, 2);
}

// Returns a drawing of 1600 x 900 pixels. Its left half is red, and its right half is blue.
std::shared_ptr<const Drawing> redAndBlue() {
  return Drawing::single(R"(<svg xmlns='http://www.w3.org/2000/svg'>
      <path fill='red' d='M0 0h800v900H0z'/>
      <path fill='blue' d='M800 0h800v900h-800z'/></svg>)");
}

struct HugeDrawing : WindowTest {
  HugeDrawing() {
    window->setSize(1600, 900);
    stage->add(make<Picture>(redAndBlue(), Picture::Role::scenery));
  }
  // Lets the worker threads turn the drawing into pixels. This doesn't upload anything yet.
  void turnIntoPixels() {
    window->refresh();
    while (Background::running()) Loop::step(0);
  }
};

// Uploading the whole drawing at once would delay a frame.
TEST_F(HugeDrawing, ArrivesTileByTile) {
  constexpr double hardlyAnyTime = 1e-3;  // milliseconds; each frame still uploads one tile
  Painter::shared().setFrameBudget(hardlyAnyTime);
  turnIntoPixels();

  constexpr int columns = 4, rows = 2;
  for (int tile = 0; tile < columns * rows; ++tile) {
    window->refresh();
    EXPECT_EQ(uploads(), 1);
  }

  const auto shown = window->screenshot();
  EXPECT_THAT(shown->at(1600 / 2 - 1, 5), LooksLike(red));
  EXPECT_THAT(shown->at(1600 / 2, 5), LooksLike(blue));
}

// Changes the painter's state, and then fails.
struct Broken : Sprite {
  void draw(Painter& painter) const override {
    painter.push(Matrix::translation(50, 50), {}, 0.5);
    throw std::runtime_error("no such picture");
  }
};

struct FailedDrawing : WindowTest {
  FailedDrawing() {
    catchErrors([this](const std::exception&) { ++errors; });
    const auto broken = make<Broken>();
    stage->add(broken);
    runBriefly();
    broken->detach();
  }
  ~FailedDrawing() override { catchErrors({}); }
  int errors = 0;
};

TEST_F(FailedDrawing, DoesNotSpoilNextOne) {
  ASSERT_EQ(errors, 1);

  stage->add(picture(10, 10, red));

  EXPECT_THAT(window->screenshot()->at(5, 5), LooksLike(red));
}

struct InputTest : WindowTest {
  InputTest() {
    button->graphics().fill(0);
    button->graphics().rect(10, 10, 50, 50);
    button->handCursor = true;
    stage->add(button);
    field->setPosition(100, 0);
    field->setEditable(true);
    stage->add(field);
  }

  void listen(Dispatcher& object, std::initializer_list<Name> types) {
    for (Name type : types) {
      object.on(type, stage, [this, type](Event& event) {
        std::ostringstream text;
        text << type.text();
        if (const auto* mouse = dynamic_cast<MouseEvent*>(&event); mouse && mouse->delta)
          text << ' ' << mouse->delta;
        if (const auto* mouse = dynamic_cast<MouseEvent*>(&event); mouse && mouse->sideways)
          text << " sideways " << mouse->sideways;
        if (const auto* key = dynamic_cast<KeyEvent*>(&event))
          text << (key->ctrl ? " ctrl " : key->shift ? " shift " : " ") << key->code;
        heard.push_back(text.str());
      });
    }
  }

  // Bypasses SDL's event queue. In newer versions, it crashes on text events sent by the program,
  // and loses the exact distance of wheel events.
  void pushKey(SDL_Keycode code, int modifiers = 0) {
    window->take({keyEvent(SDL_KEYDOWN, code, modifiers)});
  }
  void pushKeyAt(SDL_Scancode place, SDL_Keycode code, int modifiers = 0) {
    SDL_Event event = keyEvent(SDL_KEYDOWN, code, modifiers);
    event.key.keysym.scancode = place;
    window->take({event});
  }
  // Reports a key again, because it is being held.
  void repeatKey(SDL_Keycode code) {
    SDL_Event event = keyEvent(SDL_KEYDOWN, code);
    event.key.repeat = 1;
    window->take({event});
  }
  void releaseKey(SDL_Keycode code) { window->take({keyEvent(SDL_KEYUP, code)}); }
  void holdKeyUntilItRepeatsOnce(SDL_Keycode code) {
    pushKey(code);
    repeatKey(code);
    releaseKey(code);
  }
  static SDL_Event keyEvent(SDL_EventType type, SDL_Keycode code, int modifiers = 0) {
    SDL_Event event{type};
    event.key.keysym.sym = code;
    event.key.keysym.mod = modifiers;
    return event;
  }
  static SDL_Event textEvent(const char* text) {
    SDL_Event event{SDL_TEXTINPUT};
    std::strcpy(event.text.text, text);
    return event;
  }
  // An input method shows a draft while the player composes a word, for example in Korean. Before
  // it enters the word, it empties the draft.
  static SDL_Event draftEvent(const char* text) {
    SDL_Event event{SDL_TEXTEDITING};
    std::strcpy(event.edit.text, text);
    return event;
  }
  void pushText(const char* text) { window->take({textEvent(text)}); }
  void pushDraft(const char* text) { window->take({draftEvent(text)}); }

  static void pushMove(Point to) {
    SDL_Event event{SDL_MOUSEMOTION};
    event.motion.x = static_cast<int>(to.x);
    event.motion.y = static_cast<int>(to.y);
    SDL_PushEvent(&event);
  }
  static void pushButton(SDL_EventType type, Point at, int which = SDL_BUTTON_LEFT,
                         unsigned device = 0) {
    SDL_Event event{type};
    event.button.which = device;
    event.button.button = which;
    event.button.x = static_cast<int>(at.x);
    event.button.y = static_cast<int>(at.y);
    SDL_PushEvent(&event);
  }
  static void pushClick(Point at, int which = SDL_BUTTON_LEFT, unsigned device = 0) {
    pushButton(SDL_MOUSEBUTTONDOWN, at, which, device);
    pushButton(SDL_MOUSEBUTTONUP, at, which, device);
  }
  void pushWheel(float x, float y, SDL_MouseWheelDirection way = SDL_MOUSEWHEEL_NORMAL) {
    SDL_Event event{SDL_MOUSEWHEEL};
    event.wheel.preciseX = x;
    event.wheel.preciseY = y;
    event.wheel.direction = way;
    window->take({event});
  }
  static void pushWindow(int kind) {
    SDL_Event event{SDL_WINDOWEVENT};
    event.window.event = kind;
    SDL_PushEvent(&event);
  }

  static constexpr Point ON_BUTTON{20, 20}, BESIDE_BUTTON{5, 5}, ON_FIELD{120, 10};
  const Ref<Sprite> button = make<Sprite>();
  const Ref<TextField> field = make<TextField>(80, 30);
  std::vector<std::string> heard;
};

TEST_F(InputTest, MouseEventsReachButton) {
  listen(*button, {event::over, event::out, event::press, event::click, event::rightClick});

  pushMove(ON_BUTTON);
  pushClick(ON_BUTTON);
  pushClick(ON_BUTTON, SDL_BUTTON_RIGHT);
  pushWindow(SDL_WINDOWEVENT_LEAVE);
  runBriefly();

  EXPECT_THAT(heard, testing::ElementsAre("over", "press", "click", "rightClick", "out"));
}

TEST_F(InputTest, HandCursorAppearsOverButton) {
  pushMove(BESIDE_BUTTON);
  runBriefly();
  EXPECT_FALSE(stage->handCursor());

  pushMove(ON_BUTTON);
  runBriefly();
  EXPECT_TRUE(stage->handCursor());
}

// Unlike the mouse, a finger no longer points at anything after it is lifted.
TEST_F(InputTest, LiftedFingerLeavesButton) {
  listen(*button, {event::over, event::out, event::click});

  pushClick(ON_BUTTON, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
  runBriefly();

  EXPECT_THAT(heard, testing::ElementsAre("over", "click", "out"));
}

constexpr double linesPerNotch = 3;

// A touchpad sends many notches at once.
TEST_F(InputTest, WheelTurnsByAtMostOneNotchPerFrame) {
  int frames = 0;
  double notches = 0;
  Loop::phases().on(event::frame, stage, [&] { ++frames; });
  stage->on(event::wheel, stage,
            [&](MouseEvent& wheel) { notches += wheel.delta / linesPerNotch; });

  for (int i = 0; i < 32; ++i) pushWheel(0, 1);
  runBriefly();

  EXPECT_GE(notches, 1);
  EXPECT_LE(notches, frames);
}

TEST_F(InputTest, SmallMovesOnTouchpadAddUp) {
  listen(*stage, {event::wheel});

  pushWheel(0, 0.25);
  pushWheel(0.5, 0.25);
  runBriefly();

  // Half a notch in both directions. A whole one is reported as three lines.
  EXPECT_THAT(heard, testing::ElementsAre("wheel 1.5 sideways 1.5"));
}

// If the player has reversed the direction in the desktop's settings, SDL has already done so.
TEST_F(InputTest, ReversedWheelIsNotReversedAgain) {
  listen(*stage, {event::wheel});

  pushWheel(0, 1, SDL_MOUSEWHEEL_FLIPPED);
  runBriefly();

  EXPECT_THAT(heard, testing::ElementsAre("wheel 3"));  // three lines up, not down
}

// Newer systems report a touch both as a touch and as a mouse click.
TEST_F(InputTest, TapsReportedTwiceCountOnce) {
  listen(*button, {event::click});
  const auto tap = [this] {
    pushButton(SDL_MOUSEBUTTONDOWN, ON_BUTTON, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
    pushButton(SDL_MOUSEBUTTONDOWN, ON_BUTTON);
    pushButton(SDL_MOUSEBUTTONUP, ON_BUTTON, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
    pushButton(SDL_MOUSEBUTTONUP, ON_BUTTON);
    runBriefly();
  };

  tap();
  tap();

  EXPECT_THAT(heard, testing::ElementsAre("click", "click"));
}

// A window covers a button, and closes when it is clicked.
struct CoveredButton : testing::Test {
  CoveredButton() {
    button->graphics().fill(0);
    button->graphics().rect(0, 0, 100, 100);
    button->on(event::click, button, [this] { ++clicks; });
    stage->add(button);
    cover->graphics().fill(0);
    cover->graphics().rect(0, 0, 100, 100);
    cover->on(event::click, cover, [this] { cover->detach(); });
    stage->add(cover);
  }
  void clickAt(double x) {
    stage->movePointer({x, 20});
    stage->pressPointer();
    stage->releasePointer();
  }

  // On a screen of this height, clicks count as a double click if they are up to 20 pixels apart.
  const Ref<Stage> stage = make<Stage>(200, 600);
  const Ref<Sprite> button = make<Sprite>(), cover = make<Sprite>();
  int clicks = 0;  // on the button
};

TEST_F(CoveredButton, IsNotHitByDoubleClickOnItsCover) {
  clickAt(20);
  EXPECT_FALSE(cover->parent());

  clickAt(20 + 15);
  EXPECT_EQ(clicks, 0);
}

TEST_F(CoveredButton, CanBeClickedAfterMoment) {
  clickAt(20);
  Loop::step(600);

  clickAt(20);

  EXPECT_EQ(clicks, 1);
}

TEST_F(CoveredButton, CanBeClickedAtOnceInAnotherPlace) {
  clickAt(20);

  clickAt(20 + 30);

  EXPECT_EQ(clicks, 1);
}

TEST_F(CoveredButton, CountsBothClicksOfDoubleClick) {
  cover->detach();

  clickAt(20);
  clickAt(20);

  EXPECT_EQ(clicks, 2);
}

// Keys have the same codes as in a web browser.
TEST_F(InputTest, KeysAreReportedWithModifiers) {
  listen(*stage, {event::keyDown});

  pushKey(SDLK_F12);
  pushKey(SDLK_a, KMOD_LCTRL);
  pushKey(SDLK_KP_0, KMOD_RSHIFT);  // on the number pad

  EXPECT_THAT(heard, testing::ElementsAre("keyDown 123", "keyDown ctrl 65", "keyDown shift 96"));
}

TEST_F(InputTest, PunctuationKeysAreReported) {
  constexpr const char* slash = "keyDown 191";
  listen(*stage, {event::keyDown});

  pushKey(SDLK_SLASH);

  EXPECT_THAT(heard, testing::ElementsAre(slash));
}

TEST_F(InputTest, StageLearnsWhetherWindowIsActive) {
  listen(*stage, {event::activate, event::deactivate});

  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
  runBriefly();

  EXPECT_THAT(heard, testing::ElementsAre("deactivate", "activate"));
}

TEST_F(InputTest, TextGoesToClickedField) {
  pushClick(ON_FIELD);
  runBriefly();

  pushKey(SDLK_h);
  pushText("hé");

  EXPECT_EQ(field->text(), "hé");
}

TEST_F(InputTest, TextInputStartsWithClickOnField) {
  runBriefly();
  EXPECT_FALSE(SDL_IsTextInputActive());

  pushClick(ON_FIELD);
  runBriefly();
  EXPECT_TRUE(SDL_IsTextInputActive());
}

TEST_F(InputTest, ComposedWordNeedsNoKeyEvents) {
  stage->setFocus(field);
  pushDraft("に");
  EXPECT_TRUE(field->composing());

  pushDraft("");
  pushText("日本");

  EXPECT_FALSE(field->composing());
  EXPECT_EQ(field->text(), "日本");
}

// Some input methods send the key that ends a word before the word itself.
struct KeyThatEndsWord : InputTest {
  KeyThatEndsWord() {
    stage->setFocus(field);
    runBriefly();
    pushDraft(WORD);
  }
  static constexpr const char* WORD = "hello";
  // The input method sends these events after the key, in any order.
  const SDL_Event endOfDraft = draftEvent(""), wordEvent = textEvent(WORD);
};

TEST_F(KeyThatEndsWord, EntersItsSpaceAfterWord) {
  const SDL_Event spaceKey = keyEvent(SDL_KEYDOWN, SDLK_SPACE), space = textEvent(" ");

  window->take({spaceKey, space, endOfDraft, wordEvent});

  EXPECT_EQ(field->text(), std::string(WORD) + " ");
}

TEST_F(KeyThatEndsWord, IsReportedWhenWordIsComplete) {
  std::string textAtEnter;
  stage->on(event::keyUp, stage, [&] { textAtEnter = field->text(); });
  const SDL_Event press = keyEvent(SDL_KEYDOWN, SDLK_RETURN);
  const SDL_Event release = keyEvent(SDL_KEYUP, SDLK_RETURN);

  window->take({press, release, wordEvent, endOfDraft});

  EXPECT_EQ(textAtEnter, WORD);
}

TEST_F(KeyThatEndsWord, LeavesWordInItsField) {
  TextField& next = stage->add(make<TextField>(80, 30));
  next.setEditable(true);
  const SDL_Event tabKey = keyEvent(SDL_KEYDOWN, SDLK_TAB);

  window->take({tabKey, endOfDraft, wordEvent});

  EXPECT_EQ(field->text(), WORD);
  EXPECT_EQ(stage->focus(), &next);
}

TEST_F(InputTest, EnterIsReleasedBeforeNextLetter) {
  listen(*stage, {event::keyDown, event::keyUp});
  pushKey(SDLK_RETURN, KMOD_LCTRL);
  pushKey(SDLK_h);
  releaseKey(SDLK_RETURN);

  EXPECT_THAT(heard, testing::ElementsAre("keyDown ctrl 13", "keyUp ctrl 13", "keyDown 72"));
}

// A button such as "SEND" takes the focus away from the field and returns it immediately. The pause
// in the text input makes the input method end the word that it is composing.
TEST_F(InputTest, TextInputPausesWhenFieldLosesFocus) {
  stage->setFocus(field);
  runBriefly();
  EXPECT_TRUE(SDL_IsTextInputActive());

  stage->setFocus(nullptr);
  stage->setFocus(field);
  EXPECT_FALSE(SDL_IsTextInputActive());

  runBriefly();
  EXPECT_TRUE(SDL_IsTextInputActive());
}

constexpr SDL_Keycode cyrillicEs = 0x441;  // on the C key

constexpr const char* cyrillicLetter = "\u0441";  // looks like a Latin c

TEST_F(InputTest, ShortcutsWorkOnCyrillicKeyboard) {
  stage->setFocus(field);
  listen(*stage, {event::keyDown});

  pushKeyAt(SDL_SCANCODE_C, cyrillicEs, KMOD_LCTRL);
  pushText(cyrillicLetter);  // some systems send the letter, too

  EXPECT_THAT(heard, testing::ElementsAre("keyDown ctrl 67"));  // Ctrl+C
  EXPECT_EQ(field->text(), "");
}

// AltGr is reported as Ctrl and Alt. Together with the C key, it must not be taken for Ctrl+C.
TEST_F(InputTest, LettersWithAltGrAreNoShortcuts) {
  stage->setFocus(field);

  pushKeyAt(SDL_SCANCODE_C, cyrillicEs, KMOD_LCTRL | KMOD_RALT);
  pushText(cyrillicLetter);

  EXPECT_EQ(field->text(), cyrillicLetter);
}

// On a French keyboard, the key of the 5 types a parenthesis, which isn't a key of its own.
TEST_F(InputTest, KeyWithUnknownCharacterHasNoCode) {
  listen(*stage, {event::keyDown});

  pushKeyAt(SDL_SCANCODE_5, SDLK_LEFTPAREN);

  EXPECT_THAT(heard, testing::ElementsAre("keyDown 0"));
}

TEST_F(InputTest, PressEndsWithoutClickWhenWindowLosesFocus) {
  listen(*button, {event::press, event::release, event::click});
  pushButton(SDL_MOUSEBUTTONDOWN, ON_BUTTON);
  runBriefly();

  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  runBriefly();

  EXPECT_FALSE(stage->pointerPressed());
  EXPECT_THAT(heard, testing::ElementsAre("press", "release"));
}

TEST(Presses, CountAfterWindowHasLostFocusDuringPress) {
  const auto stage = make<Stage>(200, 100);
  stage->movePointer({20, 20});
  stage->pressPointer();
  stage->endPress();  // called by the window when it loses focus

  stage->pressPointer();

  EXPECT_TRUE(stage->pointerPressed());
}

// Exits successfully if a press in the top left corner counts.
void pressInCorner() {
  const auto stage = make<Stage>(200, 100);
  stage->movePointer({1, 1});
  stage->pressPointer();
  std::_Exit(stage->pointerPressed() ? EXIT_SUCCESS : EXIT_FAILURE);
}

// The second press of a double click doesn't count. The first press after the start must not be
// taken for one.
TEST(Presses, CountInTopLeftCornerRightAfterStart) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts a new process

  EXPECT_EXIT(pressInCorner(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

TEST_F(InputTest, ClickThatActivatesWindowKeepsKeyboardFocus) {
  stage->setFocus(field);
  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);

  pushClick(ON_BUTTON);
  runBriefly();
  EXPECT_EQ(stage->focus(), field.get());

  pushClick(ON_BUTTON);
  runBriefly();
  EXPECT_EQ(stage->focus(), nullptr);
}

TEST_F(InputTest, EditingKeysRepeatInField) {
  stage->setFocus(field);
  field->setText("abcd");
  field->select(4, 4);  // the caret is at the end

  holdKeyUntilItRepeatsOnce(SDLK_BACKSPACE);
  EXPECT_EQ(field->text(), "ab");

  holdKeyUntilItRepeatsOnce(SDLK_LEFT);
  holdKeyUntilItRepeatsOnce(SDLK_DELETE);
  EXPECT_EQ(field->text(), "");
}

TEST_F(InputTest, HeldKeyIsReportedOnce) {
  constexpr const char* pressed = "keyDown 112";
  constexpr const char* released = "keyUp 112";
  listen(*stage, {event::keyDown, event::keyUp});

  holdKeyUntilItRepeatsOnce(SDLK_F1);

  EXPECT_THAT(heard, testing::ElementsAre(pressed, released));
}

TEST_F(InputTest, HeldBackspaceIsReportedOnceWhileItDeletesText) {
  constexpr const char* pressed = "keyDown 8";
  constexpr const char* released = "keyUp 8";
  field->setText("abcd");
  stage->setFocus(field);
  listen(*stage, {event::keyDown, event::keyUp});

  holdKeyUntilItRepeatsOnce(SDLK_BACKSPACE);

  EXPECT_THAT(heard, testing::ElementsAre(pressed, released));
}

TEST_F(InputTest, ClosingWindowEndsLoop) {
  SDL_Event quit{SDL_QUIT};
  SDL_PushEvent(&quit);
  window->run();
}

}  // namespace
