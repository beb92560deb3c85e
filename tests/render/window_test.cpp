#include "runtime/display/Window.h"

#include <SDL.h>
#include <cstring>
#include <random>
#include <thread>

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

namespace {

struct Counted : Sprite {
  void draw(Painter& painter) const override {
    ++drawn;
    Sprite::draw(painter);
  }
  mutable int drawn = 0;
};

// Returns how many pictures were uploaded to graphics memory for the last frame.
int uploads() { return Painter::shared().counters().uploads; }

struct WindowTest : testing::Test {
  WindowTest() { Painter::shared().setStageScale(1); }
  ~WindowTest() override { Painter::shared().setFrameBudget(INFINITY); }
  void runFor(double seconds) {
    Loop::later(seconds, window, [this] { window->close(); });
    window->run();
  }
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

TEST_F(WindowTest, ClipsObjectsAtTheRightPlace) {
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
  ScreenRefreshes() { refreshesAfter(0); }
  ~ScreenRefreshes() override { screenRate = 0; }

  // Shows another frame after this time, and returns how many refreshes of the screen it lasts.
  int refreshesAfter(double milliseconds) {
    Loop::step(milliseconds);
    stage->add(picture(10, 10, red));
    window->refresh();
    return SDL_GL_GetSwapInterval();
  }
};

TEST_F(ScreenRefreshes, MatchLengthOfFrame) {
  const struct { int perSecond, perFrame; } screens[] = {{25, 1}, {60, 2}, {75, 2}, {120, 4}};

  for (const auto& [perSecond, perFrame] : screens) {
    screenRate = perSecond;
    EXPECT_EQ(refreshesAfter(33), perFrame) << perSecond;
  }
}

TEST_F(ScreenRefreshes, AreNotAwaitedWithoutKnownRate) {
  screenRate = 0;

  EXPECT_EQ(refreshesAfter(33), 1);
}

TEST_F(ScreenRefreshes, AreNotAwaitedByLateOrEarlyFrame) {
  screenRate = 120;

  EXPECT_EQ(refreshesAfter(1000), 1);
  EXPECT_EQ(refreshesAfter(15), 1);
}

// Under Wayland, every refresh after the first counts as a sixtieth of a second, however fast the
// screen is. So waiting for all four refreshes of this screen would take too long.
TEST_F(ScreenRefreshes, AreAtMostTwoUnderWayland) {
  screenRate = 120;
  setenv("WAYLAND_DISPLAY", "wayland-0", 1);

  EXPECT_EQ(refreshesAfter(33), 2);

  unsetenv("WAYLAND_DISPLAY");
}

TEST_F(WindowTest, ScreenMaySleepWhenNobodyPlays) {
  runFor(0.05);

  EXPECT_FALSE(SDL_IsScreenSaverEnabled());

  stage->calm = false;
  Loop::skip(61'000);
  runFor(0.05);

  EXPECT_FALSE(SDL_IsScreenSaverEnabled());  // disabled during a battle

  stage->calm = true;
  runFor(0.05);

  EXPECT_TRUE(SDL_IsScreenSaverEnabled());
}

// Many screens refresh 59.94 times a second. A frame must last slightly longer than two refreshes.
// Otherwise, frames would queue up.
TEST_F(WindowTest, FramesLastLongerThanTwoRefreshes) {
  constexpr double twoRefreshes = 2 * 1000 / 59.94;
  std::vector<double> times;
  Loop::phases().on(event::frame, window, [&] { times.push_back(Loop::now()); });

  runFor(0.3);

  // Take the longest interval, because frames that a busy machine runs at once are closer together.
  ASSERT_GE(times.size(), 2u);
  double longest = 0;
  for (std::size_t i = 1; i < times.size(); ++i)
    longest = std::max(longest, times[i] - times[i - 1]);
  EXPECT_GT(longest, twoRefreshes);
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

// Each window has its own graphics memory, into which the picture and the shaders must be loaded.
// After the second window has closed, the painter draws without any window, in yet another memory.
TEST_F(WindowTest, SecondWindowShowsSamePictures) {
  const auto shared = make<Bitmap>(filled(20, 20, red));
  stage->add(shared);
  window->refresh();
  const auto otherStage = make<Stage>(50, 50);
  otherStage->add(make<Bitmap>(shared->pixels()));

  Ref<Window> other = make<Window>(otherStage, "other", Window::Mode::hidden);
  EXPECT_THAT(other->screenshot()->at(5, 5), LooksLike(red));

  other = nullptr;
  EXPECT_THAT(shared->snapshot()->at(5, 5), LooksLike(red));
}

// Some drivers lose textures while the computer sleeps. The window takes every pause of more than
// two seconds for sleep.
TEST_F(WindowTest, PicturesAreUploadedAgainAfterSleep) {
  stage->add(picture(20, 20, red));
  runFor(0.1);
  EXPECT_EQ(uploads(), 1);
  stage->add(picture(20, 20, blue, {100, 0}));
  const auto sleep = [] { std::this_thread::sleep_for(std::chrono::milliseconds(2100)); };
  Loop::later(0, window, sleep);

  runFor(0.1);

  EXPECT_EQ(uploads(), 2);  // the new picture, and again the old one
  EXPECT_THAT(window->screenshot()->at(5, 5), LooksLike(red));
}

TEST_F(WindowTest, UnchangedScreenIsNotDrawn) {
  const auto counted = make<Counted>();
  stage->add(counted);
  const auto pixels = filled(20, 20, red);
  counted->add(make<Bitmap>(pixels));
  runFor(0.2);

  EXPECT_EQ(counted->drawn, 1);

  pixels->changed();
  runFor(0.2);

  EXPECT_EQ(counted->drawn, 2);
}

// Uploading the whole drawing at once would delay a frame.
TEST_F(WindowTest, HugeDrawingArrivesTileByTile) {
  constexpr int tiles = 4 * 2;  // a tile has 510 x 510 pixels
  window->setSize(1600, 900);
  const auto drawing = Drawing::single(R"(<svg xmlns='http://www.w3.org/2000/svg'>
      <path fill='red' d='M0 0h800v900H0z'/>
      <path fill='blue' d='M800 0h800v900h-800z'/></svg>)");
  stage->add(make<Picture>(drawing, Picture::Role::scenery));
  Painter::shared().setFrameBudget(1e-3);  // time for a single tile
  window->refresh();
  while (Background::running()) Loop::step(0);

  for (int i = 0; i < tiles; ++i) {
    window->refresh();
    EXPECT_EQ(uploads(), 1);
  }

  const auto shot = window->screenshot();

  EXPECT_THAT(shot->at(799, 5), LooksLike(red));
  EXPECT_THAT(shot->at(800, 5), LooksLike(blue));
}

TEST_F(WindowTest, FailedDrawingDoesNotSpoilNextOne) {
  struct Broken : Sprite {
    void draw(Painter& painter) const override {
      painter.push(Matrix::translation(50, 50), {}, 0.5);
      throw std::runtime_error("no such picture");
    }
  };
  int errors = 0;
  catchErrors([&](const std::exception&) { ++errors; });
  const auto broken = make<Broken>();
  stage->add(broken);
  runFor(0.05);
  catchErrors({});
  EXPECT_EQ(errors, 1);

  broken->detach();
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
  static SDL_Event textEvent(const char* text, SDL_EventType type = SDL_TEXTINPUT) {
    SDL_Event event{type};
    std::strcpy(type == SDL_TEXTINPUT ? event.text.text : event.edit.text, text);
    return event;
  }
  void pushText(const char* text, SDL_EventType type = SDL_TEXTINPUT) {
    window->take({textEvent(text, type)});
  }
  static void pushMove(int x, int y) {
    SDL_Event event{SDL_MOUSEMOTION};
    event.motion.x = x;
    event.motion.y = y;
    SDL_PushEvent(&event);
  }
  static void pushButton(SDL_EventType type, int x, int y, int which = SDL_BUTTON_LEFT,
                         unsigned device = 0) {
    SDL_Event event{type};
    event.button.which = device;
    event.button.button = which;
    event.button.x = x;
    event.button.y = y;
    SDL_PushEvent(&event);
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

  const Ref<Sprite> button = make<Sprite>();
  const Ref<TextField> field = make<TextField>(80, 30);
  std::vector<std::string> heard;
};

TEST_F(InputTest, MouseEventsReachButton) {
  listen(*button, {event::over, event::out, event::press, event::click, event::rightClick});

  pushMove(20, 20);
  pushButton(SDL_MOUSEBUTTONDOWN, 20, 20);
  pushButton(SDL_MOUSEBUTTONUP, 20, 20);
  pushButton(SDL_MOUSEBUTTONDOWN, 20, 20, SDL_BUTTON_RIGHT);
  pushButton(SDL_MOUSEBUTTONUP, 20, 20, SDL_BUTTON_RIGHT);
  pushWindow(SDL_WINDOWEVENT_LEAVE);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("over", "press", "click", "rightClick", "out"));
}

TEST_F(InputTest, HandCursorAppearsOverButton) {
  pushMove(5, 5);
  runFor(0.05);
  EXPECT_FALSE(stage->handCursor());

  pushMove(20, 20);
  runFor(0.05);
  EXPECT_TRUE(stage->handCursor());
}

// Unlike the mouse, a finger no longer points at anything after it is lifted.
TEST_F(InputTest, LiftedFingerLeavesButton) {
  listen(*button, {event::over, event::out, event::click});

  pushButton(SDL_MOUSEBUTTONDOWN, 30, 30, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
  pushButton(SDL_MOUSEBUTTONUP, 30, 30, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("over", "click", "out"));
}

constexpr double linesPerNotch = 3;

// A touchpad sends many notches at once.
TEST_F(InputTest, WheelTurnsByAtMostOneNotchPerFrame) {
  int frames = 0;
  double lines = 0;
  Loop::phases().on(event::frame, stage, [&] { ++frames; });
  stage->on(event::wheel, stage, [&](MouseEvent& wheel) { lines += wheel.delta; });

  for (int i = 0; i < 32; ++i) pushWheel(0, 1);
  runFor(0.05);

  EXPECT_GE(lines, linesPerNotch);
  EXPECT_LE(lines, linesPerNotch * frames);
}

TEST_F(InputTest, SmallMovesOnTouchpadAddUp) {
  listen(*stage, {event::wheel});

  pushWheel(0, 0.25);
  pushWheel(0.5, 0.25);
  runFor(0.05);

  // Half a notch in both directions. A whole one is reported as three lines.
  EXPECT_THAT(heard, testing::ElementsAre("wheel 1.5 sideways 1.5"));
}

// If the player has reversed the direction in the desktop's settings, SDL has already done so.
TEST_F(InputTest, ReversedWheelIsNotReversedAgain) {
  listen(*stage, {event::wheel});

  pushWheel(0, 1, SDL_MOUSEWHEEL_FLIPPED);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("wheel 3"));  // three lines up, not down
}

// Newer systems report a touch both as a touch and as a mouse click.
TEST_F(InputTest, PressReportedTwiceCountsOnce) {
  listen(*button, {event::press, event::release, event::click});

  for (int tap = 0; tap < 2; ++tap) {
    for (const SDL_EventType type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
      pushButton(type, 30, 30, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
      pushButton(type, 30, 30);
    }
    runFor(0.05);
    EXPECT_THAT(std::exchange(heard, {}), testing::ElementsAre("press", "release", "click"));
  }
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
  const struct {
    const char* name;
    SDL_Keycode key;
    int modifiers;
    const char* reported;
  } cases[] = {
      {"F12", SDLK_F12, KMOD_NONE, "keyDown 123"},
      {"slash", SDLK_SLASH, KMOD_NONE, "keyDown 191"},
      {"Ctrl+A", SDLK_a, KMOD_LCTRL, "keyDown ctrl 65"},
      {"Shift+0 on the number pad", SDLK_KP_0, KMOD_RSHIFT, "keyDown shift 96"},
  };
  listen(*stage, {event::keyDown});

  for (const auto& [name, key, modifiers, reported] : cases) {
    heard.clear();
    pushKey(key, modifiers);
    EXPECT_THAT(heard, testing::ElementsAre(reported)) << name;
  }
}

TEST_F(InputTest, StageLearnsWhetherWindowIsActive) {
  listen(*stage, {event::activate, event::deactivate});

  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("deactivate", "activate"));
}

TEST_F(InputTest, TextGoesToClickedField) {
  runFor(0.05);

  EXPECT_FALSE(SDL_IsTextInputActive());

  pushButton(SDL_MOUSEBUTTONDOWN, 120, 10);
  pushButton(SDL_MOUSEBUTTONUP, 120, 10);
  runFor(0.05);

  EXPECT_TRUE(SDL_IsTextInputActive());

  pushKey(SDLK_h);
  pushText("hé");

  EXPECT_EQ(field->text(), "hé");
}

// An input method can compose and enter text without any key events.
TEST_F(InputTest, ComposedTextReplacesItsDraft) {
  stage->setFocus(field);

  pushText("に", SDL_TEXTEDITING);
  EXPECT_TRUE(field->composing());

  pushText("", SDL_TEXTEDITING);
  pushText("日本");
  EXPECT_FALSE(field->composing());
  EXPECT_EQ(field->text(), "日本");
}

// The input methods ibus and fcitx5 send the key that ends a word before the word itself.
TEST_F(InputTest, KeyWaitsForComposedWord) {
  stage->setFocus(field);
  runFor(0.05);
  pushText("녀", SDL_TEXTEDITING);

  const SDL_Event draft = textEvent("녕", SDL_TEXTEDITING);
  const SDL_Event spaceKey = keyEvent(SDL_KEYDOWN, SDLK_SPACE), space = textEvent(" ");
  const SDL_Event endOfDraft = textEvent("", SDL_TEXTEDITING), word = textEvent("녕");
  window->take({draft, spaceKey, space, endOfDraft, word});

  EXPECT_EQ(field->text(), "녕 ");
}

// The input method sends Enter before the word that it completes.
TEST_F(InputTest, EnterSendsComposedWordToo) {
  stage->setFocus(field);
  runFor(0.05);
  std::string sent;
  stage->on(event::keyUp, stage, [&] { sent = field->text(); });
  pushText("요", SDL_TEXTEDITING);

  window->take({keyEvent(SDL_KEYDOWN, SDLK_RETURN), keyEvent(SDL_KEYUP, SDLK_RETURN),
                textEvent("요"), textEvent("", SDL_TEXTEDITING)});

  EXPECT_EQ(sent, "요");
}

TEST_F(InputTest, TabLeavesComposedWordInItsField) {
  const Ref<TextField> next = make<TextField>(80, 30);
  next->setEditable(true);
  stage->add(next);
  stage->setFocus(field);
  runFor(0.05);
  pushText("test", SDL_TEXTEDITING);  // Vietnamese input composes each word

  // The input method sends the key before the word that it ends.
  const SDL_Event tabKey = keyEvent(SDL_KEYDOWN, SDLK_TAB);
  const SDL_Event endOfDraft = textEvent("", SDL_TEXTEDITING), word = textEvent("test");
  window->take({tabKey, endOfDraft, word});

  EXPECT_EQ(field->text(), "test");
  EXPECT_EQ(stage->focus(), next.get());
}

// The input method still sends the word in pieces after the field has accepted it.
TEST_F(InputTest, LongWordIsEnteredOnce) {
  stage->setFocus(field);
  stage->composeText("きょうはとてもいいてんきです", 14);
  stage->setFocus(nullptr);

  EXPECT_EQ(field->text(), "きょうはとてもいいてんきです");

  field->setText("");  // as after sending a message
  stage->setFocus(field);
  for (const char* piece : {"きょうはとてもいいて", "んきです", "!"}) pushText(piece);

  EXPECT_EQ(field->text(), "!");
}

TEST_F(InputTest, EnterIsReleasedBeforeNextLetter) {
  listen(*stage, {event::keyDown, event::keyUp});
  pushKey(SDLK_RETURN, KMOD_LCTRL);
  pushKey(SDLK_h);
  releaseKey(SDLK_RETURN);

  EXPECT_THAT(heard, testing::ElementsAre("keyDown ctrl 13", "keyUp ctrl 13", "keyDown 72"));
}

// Tapping "SEND" takes the focus away from the field and returns it immediately. Text input still
// has to stop for a moment, because that ends the composition.
TEST_F(InputTest, LosingFocusEndsComposition) {
  stage->setFocus(field);
  runFor(0.05);
  EXPECT_TRUE(SDL_IsTextInputActive());

  stage->setFocus(nullptr);
  stage->setFocus(field);
  EXPECT_FALSE(SDL_IsTextInputActive());

  runFor(0.05);
  EXPECT_TRUE(SDL_IsTextInputActive());
}

constexpr SDL_Keycode cyrillicEs = 0x441;  // on the C key

TEST_F(InputTest, ShortcutsWorkOnCyrillicKeyboard) {
  stage->setFocus(field);
  listen(*stage, {event::keyDown});

  pushKeyAt(SDL_SCANCODE_C, cyrillicEs, KMOD_LCTRL);
  pushText("с");  // some systems send the letter, too

  EXPECT_THAT(heard, testing::ElementsAre("keyDown ctrl 67"));  // Ctrl+C
  EXPECT_EQ(field->text(), "");
}

// AltGr is reported as Ctrl and Alt. Together with the C key, it must not be taken for Ctrl+C. On a
// Cyrillic keyboard, this key types a letter that only looks like a Latin c.
TEST_F(InputTest, LettersWithAltGrAreNoShortcuts) {
  stage->setFocus(field);

  pushKeyAt(SDL_SCANCODE_C, cyrillicEs, KMOD_LCTRL | KMOD_RALT);
  pushText("с");

  EXPECT_EQ(field->text(), "с");
}

// On a French keyboard, the key of the 5 types a parenthesis, which isn't a key of its own.
TEST_F(InputTest, KeyWithUnknownCharacterHasNoCode) {
  listen(*stage, {event::keyDown});

  pushKeyAt(SDL_SCANCODE_5, SDLK_LEFTPAREN);

  EXPECT_THAT(heard, testing::ElementsAre("keyDown 0"));
}

TEST_F(InputTest, PressEndsWithoutClickWhenWindowLosesFocus) {
  listen(*button, {event::press, event::release, event::click});
  pushButton(SDL_MOUSEBUTTONDOWN, 20, 20);
  runFor(0.05);
  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  runFor(0.05);

  EXPECT_FALSE(stage->pointerPressed());
  EXPECT_THAT(heard, testing::ElementsAre("press", "release"));
}

TEST(Presses, CountAgainAfterWindowHasEndedOne) {
  const auto stage = make<Stage>(200, 100);
  stage->movePointer({20, 20});
  stage->pressPointer();
  stage->endPress();  // called by the window when it loses focus

  stage->pressPointer();

  EXPECT_TRUE(stage->pointerPressed());
}

// Before the first click, the stage remembers a click at (0, 0), long before the start. A press
// near that place must not count as a double click. Only a new process is young enough to test
// this.
TEST(Presses, CountInTopLeftCornerRightAfterStart) {
  const auto press = [] {
    const auto stage = make<Stage>(200, 100);
    stage->movePointer({1, 1});
    stage->pressPointer();
    std::_Exit(stage->pointerPressed() ? EXIT_SUCCESS : EXIT_FAILURE);
  };

  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts a new process
  EXPECT_EXIT(press(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

TEST_F(InputTest, ClickThatActivatesWindowKeepsKeyboardFocus) {
  const auto clickOnButton = [this] {
    pushButton(SDL_MOUSEBUTTONDOWN, 20, 20);
    pushButton(SDL_MOUSEBUTTONUP, 20, 20);
    runFor(0.05);
  };
  stage->setFocus(field);
  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);

  clickOnButton();
  EXPECT_EQ(stage->focus(), field.get());

  clickOnButton();
  EXPECT_EQ(stage->focus(), nullptr);
}

TEST_F(InputTest, EditingKeysRepeatInField) {
  field->setText("abcd");
  stage->setFocus(field);
  field->select(4, 4);

  holdKeyUntilItRepeatsOnce(SDLK_BACKSPACE);
  EXPECT_EQ(field->text(), "ab");

  holdKeyUntilItRepeatsOnce(SDLK_LEFT);
  holdKeyUntilItRepeatsOnce(SDLK_DELETE);
  EXPECT_EQ(field->text(), "");
}

// In a field, a held backspace key deletes further letters, but isn't reported again either.
TEST_F(InputTest, HeldKeyIsReportedOnce) {
  stage->setFocus(field);
  listen(*stage, {event::keyDown, event::keyUp});

  holdKeyUntilItRepeatsOnce(SDLK_F1);  // has the code 112
  EXPECT_THAT(std::exchange(heard, {}), testing::ElementsAre("keyDown 112", "keyUp 112"));

  holdKeyUntilItRepeatsOnce(SDLK_BACKSPACE);  // has the code 8
  EXPECT_THAT(heard, testing::ElementsAre("keyDown 8", "keyUp 8"));
}

TEST_F(InputTest, ClosingWindowEndsLoop) {
  SDL_Event quit{SDL_QUIT};
  SDL_PushEvent(&quit);
  window->run();
}

}  // namespace
