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

struct WindowTest : testing::Test {
  WindowTest() { Painter::shared().setStageScale(1); }
  void runFor(double seconds) {
    Loop::later(seconds, window, [this] { window->close(); });
    window->run();
  }
  const Ref<Stage> stage = make<Stage>(200, 100);
  const Ref<Window> window = make<Window>(stage, "test", Window::Mode::hidden);
};

TEST_F(WindowTest, ShowsStageUpright) {
  stage->add(picture(50, 20, red));
  const auto clipped = make<Sprite>();
  clipped->setPosition(100, 50);
  clipped->setClip(Rect{20, 0, 30, 10});
  clipped->add(picture(100, 100, blue));
  stage->add(clipped);
  auto shot = window->screenshot();

  EXPECT_THAT(shot->at(10, 5), LooksLike(red));
  EXPECT_THAT(shot->at(10, 95), LooksLike(black));
  EXPECT_THAT(shot->at(125, 55), LooksLike(blue));
  EXPECT_THAT(shot->at(115, 55), LooksLike(black));
  EXPECT_THAT(shot->at(125, 65), LooksLike(black));

  window->setSize(640, 400);

  EXPECT_EQ(stage->stageWidth(), 640);

  stage->add(picture(10, 10, green, {630, 390}));
  shot = window->screenshot();

  ASSERT_EQ(shot->width(), 640);
  EXPECT_THAT(shot->at(10, 5), LooksLike(red));
  EXPECT_THAT(shot->at(635, 395), LooksLike(green));
}

TEST_F(WindowTest, FramesLastWholeScreenRefreshes) {
  const auto beatsAfter = [this](double milliseconds) {
    Loop::step(milliseconds);
    stage->add(picture(10, 10, red));
    window->refresh();
    return SDL_GL_GetSwapInterval();
  };
  beatsAfter(0);

  for (const auto& [rate, beats] : {std::pair{0, 1}, {25, 1}, {60, 2}, {75, 2}, {120, 4}}) {
    screenRate = rate;
    EXPECT_EQ(beatsAfter(33), beats) << rate;
  }
  for (const double outOfStep : {1000, 15}) EXPECT_EQ(beatsAfter(outOfStep), 1);

  setenv("WAYLAND_DISPLAY", "wayland-0", 1);

  EXPECT_EQ(beatsAfter(33), 2);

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

// A frame must last slightly longer than two refreshes of a 59.94 Hz screen. Otherwise, frames
// would queue up.
TEST_F(WindowTest, FramesNeverWaitForPreviousOne) {
  double before = NAN, longest = 0;
  Loop::phases().on(event::frame, window, [&] {
    longest = std::fmax(longest, Loop::now() - before);
    before = Loop::now();
  });
  runFor(0.2);

  EXPECT_GT(longest, 2000 / 59.94);
}

// The window draws untinted pictures in a faster way, which must not change their colours.
TEST_F(WindowTest, ScreenAndPictureLookTheSame) {
  window->setSize(1000, 900);
  const auto noise = make<Pixels>(700, 600);  // too large to share a texture
  std::mt19937 random(1);
  for (int i = 0; i < 700 * 600; ++i) noise->data()[i] = 0xFF606060 + (random() & 0x3F3F3F);
  stage->add(picture(1000, 900, blue));
  const auto root = make<Sprite>();
  stage->add(root);
  root->add(make<Bitmap>(noise)).setPosition(10, 20);
  root->add(make<Bitmap>(noise->cut(0, 0, 90, 80))).setPosition(800, 20);
  Bitmap& stretched = root->add(make<Bitmap>(noise->cut(0, 0, 90, 80)));
  stretched.setPosition(800, 200);
  stretched.setScale(1.7);
  root->add(picture(300, 100, 0x80800000, {100, 700}));
  const auto shot = window->screenshot();
  Painter::shared().beginPicture(1000, 900);
  stage->paint(Painter::shared());
  const auto drawn = Painter::shared().endPicture();

  for (int i = 0; i < 1000 * 900; ++i)
    ASSERT_THAT(shot->data()[i], LooksLike(drawn->data()[i])) << i % 1000 << ' ' << i / 1000;
  EXPECT_THAT(shot->at(500, 400), LooksLike(noise->at(490, 380)));
}

// Pictures and shaders are in the graphics memory of the first window.
TEST_F(WindowTest, SecondWindowShowsSamePictures) {
  const auto shared = make<Bitmap>(filled(20, 20, red));
  stage->add(shared);
  window->screenshot();
  const auto other = make<Stage>(50, 50);
  other->add(make<Bitmap>(shared->pixels()));
  EXPECT_THAT(make<Window>(other, "other", Window::Mode::hidden)->screenshot()->at(5, 5),
              LooksLike(red));
  EXPECT_THAT(shared->snapshot()->at(5, 5), LooksLike(red));  // drawn without any window
}

// Some drivers lose textures while the computer sleeps.
TEST_F(WindowTest, PicturesAreUploadedAgainAfterSleep) {
  const Painter& painter = Painter::shared();
  Bitmap& shown = stage->add(picture(20, 20, red));
  window->refresh();
  shown.setX(1);
  window->refresh();

  EXPECT_EQ(painter.counters().uploads, 0);

  Loop::later(0, window, [] { std::this_thread::sleep_for(std::chrono::milliseconds(2100)); });
  runFor(0.1);

  EXPECT_EQ(painter.counters().uploads, 1);
  EXPECT_THAT(window->screenshot()->at(5, 5), LooksLike(red));
}

TEST_F(WindowTest, UnchangedScreenIsNotDrawn) {
  const auto counted = make<Counted>();
  stage->add(counted);
  const auto pixels = filled(20, 20, red);
  counted->add(make<Bitmap>(pixels));
  runFor(0.2);

  EXPECT_EQ(counted->drawn, 1);

  Loop::phases().once(event::frame, stage, [&] { pixels->changed(); });
  runFor(0.2);

  EXPECT_EQ(counted->drawn, 2);
}

// Uploading the whole drawing at once would delay a frame. Its sketch is shown until all tiles have
// arrived.
TEST_F(WindowTest, HugeDrawingArrivesTileByTile) {
  window->setSize(1600, 900);
  Painter& painter = Painter::shared();
  painter.setFrameBudget(1e-3);
  stage->add(make<Picture>(Drawing::single("<svg xmlns='http://www.w3.org/2000/svg'>"
                                           "<path fill='red' d='M0 0h800v900H0z'/>"
                                           "<path fill='blue' d='M800 0h800v900h-800z'/></svg>"),
                           Picture::Role::scenery));
  window->refresh();
  while (Background::running()) Loop::step(0);
  constexpr int tiles = 8;

  for (int i = 0; i < tiles; ++i) {
    window->refresh();
    EXPECT_EQ(painter.counters().uploads, 1);
  }

  painter.setFrameBudget(INFINITY);
  const auto shot = window->screenshot();

  EXPECT_THAT(shot->at(799, 5), LooksLike(red));
  EXPECT_THAT(shot->at(800, 5), LooksLike(blue));
}

TEST_F(WindowTest, FailedDrawingDoesNotSpoilNextOne) {
  struct Broken : Sprite {
    void draw(Painter& painter) const override {
      painter.push(Matrix::translation(50, 50), {}, 0.5);
      if (broken) throw std::runtime_error("no such picture");
      painter.pop();
    }
    bool broken = true;
  };
  int errors = 0;
  catchErrors([&](const std::exception&) { ++errors; });
  const auto broken = make<Broken>();
  stage->add(broken);
  stage->add(picture(10, 10, red));
  runFor(0.05);
  catchErrors({});

  EXPECT_EQ(errors, 1);

  broken->broken = false;
  broken->setX(1);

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

TEST_F(InputTest, PointerEventsReachButton) {
  listen(*button,
         {event::over, event::out, event::press, event::click, event::rightClick, event::wheel});
  pushMove(5, 5);
  pushMove(20, 20);
  pushButton(SDL_MOUSEBUTTONDOWN, 20, 20);
  pushButton(SDL_MOUSEBUTTONUP, 21, 20);
  pushButton(SDL_MOUSEBUTTONDOWN, 21, 20, SDL_BUTTON_RIGHT);
  pushButton(SDL_MOUSEBUTTONUP, 21, 20, SDL_BUTTON_RIGHT);
  pushWheel(0, -1);
  runFor(0.05);

  EXPECT_TRUE(stage->handCursor());

  pushWindow(SDL_WINDOWEVENT_LEAVE);
  // Unlike the mouse, a finger no longer points at anything after it is lifted.
  pushButton(SDL_MOUSEBUTTONDOWN, 30, 30, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
  pushButton(SDL_MOUSEBUTTONUP, 30, 30, SDL_BUTTON_LEFT, SDL_TOUCH_MOUSEID);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("over", "press", "click", "rightClick", "wheel -3", "out",
                                          "over", "press", "click", "out"));
}

TEST_F(InputTest, TouchpadScrollsAtLimitedSpeed) {
  int frames = 0;
  double lines = 0;
  Loop::phases().on(event::frame, stage, [&] { ++frames; });
  stage->once(event::wheel, stage, [&](MouseEvent& wheel) {
    lines = wheel.sideways;
    EXPECT_DOUBLE_EQ(wheel.delta, lines / 2);  // the fingers also move up a little
  });
  for (int i = 0; i < 32; ++i) pushWheel(2, 1);  // a power of two avoids rounding errors
  runFor(0.05);

  EXPECT_GE(lines, 3);
  EXPECT_LE(lines, 3 * frames);

  listen(*stage, {event::wheel});
  pushWheel(0, 0.25, SDL_MOUSEWHEEL_FLIPPED);  // SDL has already flipped the value
  pushWheel(0.5, 0.25, SDL_MOUSEWHEEL_FLIPPED);
  runFor(0.05);

  EXPECT_THAT(heard, testing::ElementsAre("wheel 1.5 sideways 1.5"));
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

TEST_F(InputTest, QuickClicksDoNotHitUncoveredButton) {
  listen(*button, {event::click});
  const auto clicksAfter = [this](double x) {
    stage->movePointer({x, 20});
    stage->pressPointer();
    stage->releasePointer();
    return std::exchange(heard, {}).size();
  };
  stage->setSize(200, 600);  // at this size, a finger is 20 pixels wide
  const auto cover = make<Sprite>();
  cover->graphics().fill(0, 1);
  cover->graphics().rect(0, 0, 100, 100);
  cover->on(event::click, cover, [cover = cover.get()] { cover->detach(); });

  for (const int moved : {15, 30}) {
    stage->add(cover);
    EXPECT_EQ(clicksAfter(20), 0u);
    EXPECT_EQ(clicksAfter(20 + moved), moved == 30 ? 1u : 0u);
    if (moved == 15) EXPECT_EQ(clicksAfter(20), 0u);
    Loop::step(600);
    EXPECT_EQ(clicksAfter(20), 1u);
    EXPECT_EQ(clicksAfter(20), 1u);
    Loop::step(600);
  }
}

TEST_F(InputTest, KeysAreReportedWithModifiers) {
  listen(*stage, {event::keyDown, event::keyUp, event::activate, event::deactivate});
  pushKey(SDLK_F8);
  repeatKey(SDLK_F8);
  releaseKey(SDLK_F8);
  pushKey(SDLK_a, KMOD_LCTRL);
  pushKey(SDLK_KP_0, KMOD_RSHIFT);
  pushKey(SDLK_SLASH);
  pushKey(SDLK_F12);
  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);
  runFor(0.05);

  EXPECT_THAT(
      heard, testing::ElementsAre("keyDown 119", "keyUp 119", "keyDown ctrl 65", "keyDown shift 96",
                                  "keyDown 191", "keyDown 123", "deactivate", "activate"));
}

TEST_F(InputTest, TextGoesToClickedField) {
  runFor(0.05);

  EXPECT_FALSE(SDL_IsTextInputActive());

  pushButton(SDL_MOUSEBUTTONDOWN, 120, 10);
  pushButton(SDL_MOUSEBUTTONUP, 120, 10);
  runFor(0.05);

  EXPECT_TRUE(SDL_IsTextInputActive());

  pushKey(SDLK_h);
  pushText("h\u00e9");

  EXPECT_EQ(field->text(), "h\u00e9");

  // An input method can compose and enter text without any key events.
  releaseKey(SDLK_x);
  pushText("\u306b", SDL_TEXTEDITING);

  EXPECT_TRUE(field->composing());

  pushText("", SDL_TEXTEDITING);
  pushText("\u65e5\u672c");

  EXPECT_EQ(field->text(), "h\u00e9\u65e5\u672c");
}

// The input methods ibus and fcitx5 send the key that ends a word before the word itself.
TEST_F(InputTest, KeyWaitsForComposedWord) {
  stage->setFocus(field);
  runFor(0.05);
  const SDL_Event blank = keyEvent(SDL_KEYDOWN, SDLK_SPACE);
  pushText("녀", SDL_TEXTEDITING);
  window->take({textEvent("녕", SDL_TEXTEDITING), blank, textEvent(" "),
                textEvent("", SDL_TEXTEDITING), textEvent("녕")});

  EXPECT_EQ(field->text(), "녕 ");
}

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
  window->take(
      {keyEvent(SDL_KEYDOWN, SDLK_TAB), textEvent("", SDL_TEXTEDITING), textEvent("test")});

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

// Tapping "SEND" takes the focus away from the field and returns it immediately.
TEST_F(InputTest, LosingFocusEndsComposition) {
  stage->setFocus(field);
  runFor(0.05);
  stage->setFocus(nullptr);
  stage->setFocus(field);

  EXPECT_FALSE(SDL_IsTextInputActive());

  runFor(0.05);

  EXPECT_TRUE(SDL_IsTextInputActive());
}

TEST_F(InputTest, ShortcutsUseKeyPositionOnOtherLayouts) {
  constexpr SDL_Keycode es = 0x441;  // a Cyrillic letter on the C key
  field->setText("abcd");
  stage->setFocus(field);
  field->select(0, 4);
  listen(*stage, {event::keyDown});
  pushKeyAt(SDL_SCANCODE_C, es, KMOD_LCTRL);
  pushText("с");
  pushKeyAt(SDL_SCANCODE_5, '(');  // a French keyboard

  EXPECT_THAT(heard, testing::ElementsAre("keyDown ctrl 67", "keyDown 0"));
  EXPECT_EQ(field->text(), "abcd");

  pushKeyAt(SDL_SCANCODE_C, es, KMOD_LCTRL | KMOD_RALT);  // AltGr
  pushText("с");

  EXPECT_EQ(field->text(), "с");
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

TEST_F(InputTest, NextPressCountsAfterWindowLostFocusDuringPress) {
  stage->movePointer({20, 20});
  stage->pressPointer();
  stage->endPress();

  stage->pressPointer();

  EXPECT_TRUE(stage->pointerPressed());
}

TEST_F(InputTest, PressInTopLeftCornerCountsRightAfterStart) {
  GTEST_FLAG_SET(death_test_style,
                 "threadsafe");  // runs the press in a process that has just started
  const auto press = [this] {
    stage->movePointer({1, 1});
    stage->pressPointer();
    std::_Exit(stage->pointerPressed() ? EXIT_SUCCESS : EXIT_FAILURE);
  };

  EXPECT_EXIT(press(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

TEST_F(InputTest, ClickThatActivatesWindowKeepsKeyboardFocus) {
  stage->setFocus(field);
  pushWindow(SDL_WINDOWEVENT_FOCUS_LOST);
  pushWindow(SDL_WINDOWEVENT_FOCUS_GAINED);

  for (TextField* focus : {field.get(), static_cast<TextField*>(nullptr)}) {
    pushButton(SDL_MOUSEBUTTONDOWN, 20, 20);
    pushButton(SDL_MOUSEBUTTONUP, 20, 20);
    runFor(0.05);
    EXPECT_EQ(stage->focus(), focus);
  }
}

TEST_F(InputTest, OnlyEditingKeysRepeat) {
  listen(*stage, {event::keyDown});
  field->setText("abcd");
  stage->setFocus(field);
  field->select(4, 4);
  for (const SDL_Keycode key : {SDLK_F1, SDLK_BACKSPACE, SDLK_LEFT, SDLK_DELETE}) {
    pushKey(key);
    repeatKey(key);
    releaseKey(key);
  }

  EXPECT_EQ(field->text(), "");
  EXPECT_THAT(heard, testing::ElementsAre("keyDown 112", "keyDown 8", "keyDown 37", "keyDown 46"));
}

TEST_F(InputTest, ClosingWindowEndsLoop) {
  SDL_Event quit{SDL_QUIT};
  SDL_PushEvent(&quit);
  window->run();
}

}  // namespace
