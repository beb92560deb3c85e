#include "runtime/display/Window.h"

#include <SDL.h>
#include <cstdlib>
#include <stdexcept>
#include <string_view>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Desktop.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Context.h"
#include "runtime/render/Painter.h"

namespace {

Window* currentWindow = nullptr;

constexpr double linesPerNotch = 3;  // lines scrolled per notch of the wheel

// Returns the stage's code for an SDL key, or 0 if there is none.
int keyCode(SDL_Keycode key) {
  struct Range {
    SDL_Keycode first, last;
    int code;
  };
  static constexpr Range ranges[] = {
      {SDLK_a, SDLK_z, 65},
      {SDLK_0, SDLK_9, 48},
      {SDLK_F1, SDLK_F12, 112},
      {SDLK_AC_BACK, SDLK_AC_BACK, 112},  // a phone's back key acts like F1
      {SDLK_F13, SDLK_F15, 124},
      {SDLK_KP_1, SDLK_KP_9, 97},
      {SDLK_KP_0, SDLK_KP_0, 96},
      {SDLK_KP_MULTIPLY, SDLK_KP_MULTIPLY, 106},
      {SDLK_KP_PLUS, SDLK_KP_PLUS, 107},
      {SDLK_KP_MINUS, SDLK_KP_MINUS, 109},
      {SDLK_KP_PERIOD, SDLK_KP_PERIOD, 110},
      {SDLK_KP_DIVIDE, SDLK_KP_DIVIDE, 111},
      {SDLK_KP_ENTER, SDLK_KP_ENTER, 13},
      {SDLK_BACKSPACE, SDLK_TAB, 8},
      {SDLK_RETURN, SDLK_RETURN, 13},
      {SDLK_LSHIFT, SDLK_LSHIFT, 16},
      {SDLK_RSHIFT, SDLK_RSHIFT, 16},
      {SDLK_LCTRL, SDLK_LCTRL, 17},
      {SDLK_RCTRL, SDLK_RCTRL, 17},
      {SDLK_PAUSE, SDLK_PAUSE, 19},
      {SDLK_CAPSLOCK, SDLK_CAPSLOCK, 20},
      {SDLK_ESCAPE, SDLK_ESCAPE, 27},
      {SDLK_SPACE, SDLK_SPACE, 32},
      {SDLK_PAGEUP, SDLK_PAGEUP, 33},
      {SDLK_PAGEDOWN, SDLK_PAGEDOWN, 34},
      {SDLK_END, SDLK_END, 35},
      {SDLK_HOME, SDLK_HOME, 36},
      {SDLK_LEFT, SDLK_LEFT, 37},
      {SDLK_UP, SDLK_UP, 38},
      {SDLK_RIGHT, SDLK_RIGHT, 39},
      {SDLK_DOWN, SDLK_DOWN, 40},
      {SDLK_INSERT, SDLK_INSERT, 45},
      {SDLK_DELETE, SDLK_DELETE, 46},
      {SDLK_NUMLOCKCLEAR, SDLK_NUMLOCKCLEAR, 144},
      {SDLK_SCROLLLOCK, SDLK_SCROLLLOCK, 145},
      {SDLK_SEMICOLON, SDLK_SEMICOLON, 186},
      {SDLK_EQUALS, SDLK_EQUALS, 187},
      {SDLK_COMMA, SDLK_SLASH, 188},  // , - . /
      {SDLK_BACKQUOTE, SDLK_BACKQUOTE, 192},
      {SDLK_LEFTBRACKET, SDLK_RIGHTBRACKET, 219},  // [ \ ]
      {SDLK_QUOTE, SDLK_QUOTE, 222},
  };
  for (const Range& range : ranges) {
    if (key >= range.first && key <= range.last) return range.code + key - range.first;
  }
  return 0;
}

// Uses each graphics feature once, because the first use can take long enough to interrupt the
// game.
void prepareDriver(int width, int height) {
  Painter& painter = Painter::shared();
  const auto draw = [&] {
    // The painter has one shader for white shapes and unchanged pictures, and another for tinted
    // ones.
    painter.rectangle({0, 0, 1, 1}, 0xFFFFFF, 1);
    painter.rectangle({0, 0, 1, 1}, 0x000000, 1);
  };

  painter.beginScreen(width, height);
  draw();
  painter.beginGroup();
  constexpr double halfTransparent = 0.5;
  painter.push({}, {}, halfTransparent);
  draw();
  painter.pop();
  painter.endGroup();
  painter.endScreen();

  painter.beginPicture(1, 1);
  draw();
  painter.endPicture();
}

void setHints(const std::string& title) {
  // Without this hint, composed text is cut off after 31 bytes.
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
  // Don't ignore the click that activates the window.
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  // Without this hint, newer versions of SDL open too small a window on high-resolution screens.
  // The hint needs the highest priority to take effect.
  SDL_SetHintWithPriority("SDL_VIDEO_WAYLAND_SCALE_TO_DISPLAY", "0", SDL_HINT_OVERRIDE);
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // keep KDE's desktop effects

  // Set the names that the desktop and its volume mixer show.
  SDL_setenv("SDL_VIDEO_X11_WMCLASS", title.c_str(), 0);
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());

  SDL_setenv("__GL_YIELD", "USLEEP", 0);  // keep NVIDIA's driver from busy waiting
}

void startVideo() {
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) throw std::runtime_error(SDL_GetError());
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 0);
  SDL_GL_SetAttribute(SDL_GL_FRAMEBUFFER_SRGB_CAPABLE, 0);  // otherwise, SDL 3 shows paler colours
}

void startVideoWithOpenGL() {
  startVideo();
  const bool hasOpenGL = SDL_GL_LoadLibrary(nullptr) == 0;
  if (hasOpenGL) return;

  // X11 has no GLX here, as on some remote desktops, so start again with EGL. If that fails too,
  // creating the window will throw.
  Desktop::stayConnected();  // the X server may restart when SDL disconnects
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
  startVideo();
}

// Throws if the machine has no screen, because SDL then silently uses a driver that shows nothing.
void checkScreen() {
  const bool chosenByUser = std::getenv("SDL_VIDEODRIVER") != nullptr;
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  const bool invisible = driver == "offscreen" || driver == "dummy";
  if (invisible && !chosenByUser)
    throw std::runtime_error("There is no screen here to play on. Start the game from a desktop.");
}

// SDL expects icons without premultiplied alpha.
std::uint32_t withoutPremultipliedAlpha(std::uint32_t pixel) {
  const std::uint32_t alpha = std::max(pixel >> 24, 1u);
  const std::uint32_t red = (pixel >> 16 & 0xFF) * 255 / alpha;
  const std::uint32_t green = (pixel >> 8 & 0xFF) * 255 / alpha;
  const std::uint32_t blue = (pixel & 0xFF) * 255 / alpha;
  return (pixel & 0xFF000000) | red << 16 | green << 8 | blue;
}

bool isKey(const SDL_Event& event) { return event.type == SDL_KEYDOWN || event.type == SDL_KEYUP; }

// True if the event types a single ASCII character, such as a space.
bool typesAscii(const SDL_Event& event) {
  if (event.type != SDL_TEXTINPUT) return false;
  const std::string_view text = event.text.text;
  return text.size() == 1 && !(text[0] & 0x80);
}

// Keeps the loop slightly slower than the screen. Otherwise, more and more frames would queue up.
// Two refreshes of a 59.94 Hz screen take 0.03 ms longer than one frame of the loop.
void stayBehindScreen() {
  constexpr double milliseconds = 0.05;
  Loop::delayFrames(milliseconds);
}

// Returns how often the screen is refreshed during one frame of the loop, but at least 1.
int refreshesPerFrame(SDL_Window* window) {
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window), &mode);
  constexpr double roundingError = 0.1;  // SDL may report 59.94 Hz as 59 Hz
  return std::max(1, toInt(mode.refresh_rate / Loop::frameRate() + roundingError));
}

}  // namespace

Window::Window(const Ref<Stage>& stage, const std::string& title, Mode mode)
    : stage_(stage),
      title_(title),
      hidden_(mode == Mode::hidden),
      width_(stage->stageWidth()),
      height_(stage->stageHeight()) {
  // SDL reads some of these hints only when it starts.
  if (hidden_) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  setHints(title);

  Desktop::forgiveErrors();
  startVideoWithOpenGL();
  if (!hidden_) checkScreen();

  create();
  if (!hidden_) fitDesktop();
  renewContext();
  arrow_ = SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW);
  hand_ = SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_HAND);
  fitStage();
  currentWindow = this;

  Loop::phases().on(event::render, this, [this] { ++framesDue_; });
  // Stop text input immediately, even if the focus returns to the field before the next frame.
  stage->on(event::keyboardOff, this, [] { SDL_StopTextInput(); });
}

Window::~Window() {
  currentWindow = nullptr;
  Context::closed();
  SDL_FreeCursor(arrow_);
  SDL_FreeCursor(hand_);
  SDL_GL_DeleteContext(context_);
  SDL_DestroyWindow(window_);
  SDL_GL_UnloadLibrary();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

Window* Window::current() { return currentWindow; }

void Window::create() {
  Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
  // fitDesktop() shows the window after resizing it. Without a screen, there is nothing to hide.
  const bool hasScreen = !hidden_;
  if (hasScreen) flags |= SDL_WINDOW_HIDDEN;
  window_ = SDL_CreateWindow(title_.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width_,
                             height_, flags);
  if (!window_) throw std::runtime_error(SDL_GetError());
  if (hasScreen) SDL_SetWindowMinimumSize(window_, 400, 240);
}

// Waits until the machine has a monitor. It may still be off when the machine wakes up.
static void awaitMonitor() {
  while (SDL_GetNumVideoDisplays() < 1) {
    SDL_PumpEvents();
    SDL_Delay(100);
  }
}

// Creates the OpenGL context, and replaces the previous one if there is one.
void Window::renewContext() {
  Context::closed();
  SDL_GL_DeleteContext(context_);
  awaitMonitor();
  context_ = SDL_GL_CreateContext(window_);
  if (!context_) throw std::runtime_error(SDL_GetError());
  prepareDriver(width_, height_);
  exposed_ = true;
}

void Window::center() {
  const int centered = SDL_WINDOWPOS_CENTERED_DISPLAY(SDL_GetWindowDisplayIndex(window_));
  SDL_SetWindowPosition(window_, centered, centered);
}

// Gives the window its intended size, or less if it doesn't fit on the desktop together with its
// frame.
void Window::fitDesktop() {
  // Space for the frame and panels. With less space, GNOME maximises the window at 1366 x 768.
  constexpr double frameHeight = 96;
  const double desktopScale = Desktop::scale(window_);
  SDL_Rect free{};
  SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window_), &free);

  const double heightWithoutFrame = free.h - frameHeight * desktopScale;
  const double scaleToFitWidth = double(free.w) / width_;
  const double scaleToFitHeight = heightWithoutFrame / height_;
  const double scale = std::min({desktopScale, scaleToFitWidth, scaleToFitHeight});
  const int width = toInt(width_ * scale), height = toInt(height_ * scale);

  SDL_SetWindowSize(window_, width, height);
  SDL_SetWindowPosition(window_, free.x + (free.w - width) / 2, free.y + (free.h - height) / 2);
  // Show the window only after resizing it, because GNOME remembers its first size.
  SDL_ShowWindow(window_);
}

void Window::run() {
  open_ = true;
  RealTime time;
  while (open_) {
    takeEvents(time.idle());
    const bool wasAsleep = !time.catchUp();
    // Some drivers lose the contents of graphics memory while the machine is asleep.
    if (wasAsleep) renewContext();
    updateCursor();
    updateTextInput();
    updateScreenSaver();
    if (framesDue_ > 0) finishFrames();
  }
}

void Window::updateScreenSaver() {
  const bool isWatched = visible_ && !dozing();
  if (isWatched)
    SDL_DisableScreenSaver();
  else
    SDL_EnableScreenSaver();
}

// Shows the result of the frames that the loop has run since the last call.
void Window::finishFrames() {
  const int frames = std::exchange(framesDue_, 0);
  turnWheel(frames);
  stayBehindScreen();

  // Draw only once, even if several frames are due, so that a slow machine skips some of them.
  // While nobody plays, draw only every sixth frame.
  ++frames_;
  const bool skipped = dozing() && frames_ % 6 != 0;
  if (!skipped) guarded([this] { refresh(); });
}

// Scrolls by at most one notch per frame, because a touchpad sends a notch for every millimetre.
void Window::turnWheel(double frames) {
  const Point notches = std::exchange(notches_, {});
  const double largest = std::max(std::fabs(notches.x), std::fabs(notches.y));
  if (largest == 0) return;
  const double lines = linesPerNotch * std::min(1.0, frames / largest);
  stage_->turnWheel(notches.y * lines, notches.x * lines);
}

bool Window::dozing() const {
  constexpr double aMinute = 60'000;
  return stage_->calm && Loop::now() - touchedAt_ > aMinute;
}

void Window::refresh() {
  if (!visible_) return;
  const bool changed = stage_->takeChanged();
  if (!changed && !exposed_) return;

  exposed_ = false;
  draw();
  // If the X server is gone, this call ends the program. SDL_GL_SwapWindow() could wait forever.
  SDL_PumpEvents();
  SDL_GL_SetSwapInterval(swapInterval());
  shownAt_ = Loop::now();
  SDL_GL_SwapWindow(window_);
}

// Returns the number of screen refreshes for which the next frame is shown.
int Window::swapInterval() const {
  // Show a frame immediately if it is early or late, for example because the desktop refreshes a
  // covered window only once a second.
  constexpr double tolerance = 10;  // milliseconds
  const double sinceLastFrame = Loop::now() - shownAt_;
  const bool onTime = std::abs(sinceLastFrame - 1000 / Loop::frameRate()) <= tolerance;
  if (!onTime) return 1;

  const int refreshes = refreshesPerFrame(window_);
  // Under Wayland, X11 counts every refresh after the first as a sixtieth of a second, however fast
  // the screen is. So never wait for more than two.
  const bool nested = std::getenv("WAYLAND_DISPLAY") || std::getenv("GAMESCOPE_WAYLAND_DISPLAY");
  return nested ? std::min(refreshes, 2) : refreshes;
}

void Window::draw() {
  Painter& painter = Painter::shared();
  painter.beginScreen(stage_->stageWidth(), stage_->stageHeight());
  stage_->paint(painter);
  painter.endScreen();
}

Ref<Pixels> Window::screenshot() {
  // A visible window doesn't keep its image, so draw the stage again.
  if (!hidden_) return stage_->snapshot();
  refresh();
  return Painter::shared().screen();
}

void Window::setSize(int width, int height) {
  width_ = width;
  height_ = height;
  if (hidden_) {
    // Create a new window, because SDL doesn't resize the surface of a hidden one.
    SDL_Window* before = window_;
    create();
    SDL_GL_MakeCurrent(window_, context_);
    SDL_DestroyWindow(before);
  } else {
    SDL_SetWindowSize(window_, width, height);
  }
  fitStage();
}

void Window::fitStage() {
  int width, height;
  SDL_GL_GetDrawableSize(window_, &width, &height);
  stage_->setSize(width, height);
}

void Window::setFullscreen(bool fullscreen) {
  if (hidden_) return;
  SDL_SetWindowFullscreen(window_, fullscreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  if (!fullscreen) center();
  fitStage();
}

void Window::setIcon(const Pixels& icon) {
  const Ref<Pixels> copy = icon.copy();
  const int width = copy->width(), height = copy->height();
  std::transform(copy->data(), copy->data() + width * height, copy->data(),
                 withoutPremultipliedAlpha);

  constexpr int bitsPerPixel = 32, bytesPerPixel = 4;
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(
      copy->data(), width, height, bitsPerPixel, width * bytesPerPixel, SDL_PIXELFORMAT_ARGB8888);
  SDL_SetWindowIcon(window_, surface);
  SDL_FreeSurface(surface);
}

// Waits for input, but at most this many milliseconds.
void Window::takeEvents(double wait) {
  std::vector<SDL_Event> events(1);
  if (!SDL_WaitEventTimeout(&events[0], static_cast<int>(std::ceil(wait)))) return;
  for (SDL_Event event; SDL_PollEvent(&event);) events.push_back(event);
  take(events);
}

void Window::take(const std::vector<SDL_Event>& events) {
  // When a key press completes a Korean word, SDL reports the key, and the character that it types,
  // before the word. Handle the word first.
  std::vector<SDL_Event> afterWord;
  for (const SDL_Event& event : events) {
    const bool composing = typedInto_ && typedInto_->composing();
    const bool endsWord = isKey(event) && composing;
    const bool followsThatKey = !afterWord.empty() && (isKey(event) || typesAscii(event));
    if (endsWord || followsThatKey)
      afterWord.push_back(event);
    else
      takeEvent(event);
  }
  for (const SDL_Event& event : afterWord) takeEvent(event);
  finishMove();
}

// A fast mouse moves several times per frame, but only its last position matters.
void Window::finishMove() {
  if (!movedTo_) return;
  const Point to = *movedTo_;
  movedTo_.reset();
  stage_->movePointer(to);
}

Point Window::toStage(int x, int y) const {
  int width, height;
  SDL_GetWindowSize(window_, &width, &height);
  return {double(x) * stage_->stageWidth() / width, double(y) * stage_->stageHeight() / height};
}

void Window::takeEvent(const SDL_Event& event) {
  touchedAt_ = Loop::now();
  if (event.type == SDL_MOUSEMOTION) {
    movedTo_ = toStage(event.motion.x, event.motion.y);
    return;
  }

  finishMove();
  switch (event.type) {
    case SDL_QUIT:
      open_ = false;
      break;
    case SDL_WINDOWEVENT:
      takeWindowEvent(event.window.event);
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      takeButton(event.button);
      break;
    case SDL_MOUSEWHEEL:
      notches_.x += event.wheel.preciseX;
      notches_.y += event.wheel.preciseY;
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      takeKey(event.key);
      break;
    case SDL_TEXTINPUT:
      if (!shortcut_) stage_->typeText(event.text.text);
      break;
    case SDL_TEXTEDITING:
      stage_->composeText(event.edit.text, event.edit.start);
      break;
    case SDL_TEXTEDITING_EXT:
      stage_->composeText(event.editExt.text, event.editExt.start);
      SDL_free(event.editExt.text);
      break;
  }
}

void Window::takeWindowEvent(int kind) {
  visible_ = !(SDL_GetWindowFlags(window_) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED));
  switch (kind) {
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      fitStage();
      break;
    case SDL_WINDOWEVENT_EXPOSED:
      exposed_ = true;  // the next frame redraws the window
      break;
    case SDL_WINDOWEVENT_LEAVE:
      stage_->losePointer();
      break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      stage_->setActive(true);
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
      stage_->endPress();  // the window isn't told when the button is released elsewhere
      stage_->setActive(false);
      break;
  }
}

void Window::takeButton(const SDL_MouseButtonEvent& button) {
  stage_->movePointer(toStage(button.x, button.y));
  const bool pressed = button.type == SDL_MOUSEBUTTONDOWN;
  if (button.button == SDL_BUTTON_LEFT) {
    if (pressed)
      stage_->pressPointer();
    else
      stage_->releasePointer();
  } else if (button.button == SDL_BUTTON_RIGHT && !pressed) {
    stage_->rightClickPointer();
  }

  const bool fingerLifted = !pressed && button.which == SDL_TOUCH_MOUSEID;
  if (fingerLifted) stage_->losePointer();
}

// Returns the stage's code for a pressed key. If the keyboard layout has no Latin letters,
// shortcuts such as Ctrl+C stay on the same keys.
static int keyCode(const SDL_Keysym& key) {
  const int code = keyCode(key.sym);
  const int letter = key.scancode - SDL_SCANCODE_A;
  const bool isLetterKey = letter >= 0 && letter < 26;
  return code == 0 && isLetterKey ? 'A' + letter : code;
}

void Window::takeKey(const SDL_KeyboardEvent& key) {
  const int code = keyCode(key.keysym);
  const KeyModifiers modifiers{.ctrl = (key.keysym.mod & KMOD_CTRL) != 0,
                               .shift = (key.keysym.mod & KMOD_SHIFT) != 0};
  // A key pressed with Ctrl types no text. But Ctrl+Alt can also mean AltGr, which types special
  // characters.
  const bool alt = key.keysym.mod & KMOD_ALT;
  shortcut_ = modifiers.ctrl && !alt;
  if (key.type == SDL_KEYUP)
    stage_->releaseKey(code, modifiers);
  else
    stage_->pressKey(code, modifiers, key.repeat);
}

void Window::updateCursor() {
  SDL_Cursor* cursor = stage_->handCursor() ? hand_ : arrow_;
  if (cursor != SDL_GetCursor()) SDL_SetCursor(cursor);
}

// Lets the player type into the field that has focus.
void Window::updateTextInput() {
  TextField* field = stage_->wantsText() ? stage_->focus() : nullptr;
  if (field) placeCandidateList(field->globalMatrix().apply(field->caret()));

  const bool isActive = SDL_IsTextInputActive();
  const bool shouldBeActive = field != nullptr;
  if (field == typedInto_.get() && isActive == shouldBeActive) return;

  typedInto_ = field;
  SDL_StopTextInput();  // ends composing in the previous field
  if (field) SDL_StartTextInput();
}

// Places the candidate list of an input method next to the caret.
void Window::placeCandidateList(const Rect& caret) {
  if (caret == typedAt_) return;
  typedAt_ = caret;

  // Convert pixels of the stage to the window's own units.
  int width, height;
  SDL_GetWindowSize(window_, &width, &height);
  const double scaleX = double(width) / stage_->stageWidth();
  const double scaleY = double(height) / stage_->stageHeight();
  const SDL_Rect area{toInt(caret.x * scaleX), toInt(caret.y * scaleY), toInt(caret.width * scaleX),
                      toInt(caret.height * scaleY)};
  SDL_SetTextInputRect(&area);
}
