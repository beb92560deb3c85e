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
    painter.rectangle({0, 0, 1, 1}, 0xFFFFFF, 1);
    painter.rectangle({0, 0, 1, 1}, 0x000000, 1);
  };
  painter.beginScreen(width, height);
  draw();
  painter.beginGroup();
  painter.push({}, {}, 0.5);
  draw();
  painter.pop();
  painter.endGroup();
  painter.endScreen();
  painter.beginPicture(1, 1);
  draw();
  painter.endPicture();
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

bool usesInvisibleDriver() {
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  return driver == "offscreen" || driver == "dummy";
}

}  // namespace

Window::Window(const Ref<Stage>& stage, const std::string& title, bool hidden)
    : stage_(stage),
      title_(title),
      hidden_(hidden),
      width_(stage->stageWidth()),
      height_(stage->stageHeight()) {
  if (hidden) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  // Without this hint, composed text is cut off after 31 bytes.
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");
  // Don't ignore the click that activates the window.
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  // Without this hint, newer versions of SDL open too small a window on high-resolution screens.
  // The hint needs the highest priority to take effect.
  SDL_SetHintWithPriority("SDL_VIDEO_WAYLAND_SCALE_TO_DISPLAY", "0", SDL_HINT_OVERRIDE);
  // Set the names that the desktop and its volume mixer show.
  SDL_setenv("SDL_VIDEO_X11_WMCLASS", title.c_str(), 0);
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // keep KDE's desktop effects
  SDL_setenv("__GL_YIELD", "USLEEP", 0);  // keep NVIDIA's driver from busy waiting
  Desktop::forgiveErrors();
  startVideo();
  if (SDL_GL_LoadLibrary(nullptr) != 0) {  // X11 without GLX, as on some remote desktops
    Desktop::stayConnected();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    startVideo();
  }
  // Without a screen, SDL silently uses a driver that shows nothing.
  if (!hidden && !std::getenv("SDL_VIDEODRIVER") && usesInvisibleDriver())
    throw std::runtime_error("There is no screen here to play on. Start the game from a desktop.");
  create();
  if (!hidden) fitDesktop();
  createContext();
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
  window_ = SDL_CreateWindow(title_.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width_,
                             height_,
                             SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI |
                                 (hidden_ ? 0 : SDL_WINDOW_HIDDEN));
  if (!window_) throw std::runtime_error(SDL_GetError());
  if (!hidden_) SDL_SetWindowMinimumSize(window_, 400, 240);
}

void Window::createContext() {
  Context::closed();
  SDL_GL_DeleteContext(context_);
  // Wait for the monitor, which may still be off when the machine wakes up.
  for (; SDL_GetNumVideoDisplays() < 1; SDL_Delay(100)) SDL_PumpEvents();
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
  constexpr double frame = 96;
  const double scale = Desktop::scale(window_);
  SDL_Rect free{};
  SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window_), &free);
  const double size =
      std::min({scale, double(free.w) / width_, (free.h - frame * scale) / height_});
  const int width = toInt(width_ * size), height = toInt(height_ * size);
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
    // Some drivers lose the contents of graphics memory while the machine is asleep.
    if (!time.catchUp()) createContext();
    updatePointerAndKeyboard();
    visible_ && !dozing() ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    if (!framesDue_) continue;
    turnWheel(std::exchange(framesDue_, 0));
    // Run slightly slower than a 59.94 Hz screen. Otherwise, more and more frames would queue up.
    Loop::delayFrames(0.05);
    // Draw only once, even if several frames are due, so that a slow machine skips some of them.
    if (++frames_ % 6 == 0 || !dozing()) guarded([this] { refresh(); });
  }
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
  const bool exposed = std::exchange(exposed_, false);
  if (!stage_->takeChanged() && !exposed) return;
  draw();
  // Detect a lost display server, because SDL_GL_SwapWindow() could wait for it forever.
  SDL_PumpEvents();
  SDL_GL_SetSwapInterval(swapInterval());
  SDL_GL_SwapWindow(window_);
}

// Returns the number of screen refreshes for which a frame is shown.
int Window::swapInterval() {
  const double since = Loop::now() - std::exchange(shownAt_, Loop::now());
  // Show a frame immediately if it is early or late, for example because the desktop refreshes a
  // covered window only once a second.
  if (std::abs(since - 1000 / Loop::frameRate()) > 10) return 1;
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window_), &mode);
  const int swapInterval = std::max(1, toInt(mode.refresh_rate / Loop::frameRate() + 0.1));
  // Under Wayland, X11 programs are told that the screen runs at 60 Hz, so never wait for more than
  // two refreshes.
  const bool nested = std::getenv("WAYLAND_DISPLAY") || std::getenv("GAMESCOPE_WAYLAND_DISPLAY");
  return nested ? std::min(swapInterval, 2) : swapInterval;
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
  if (hidden_) {  // SDL doesn't resize the surface of a hidden window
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
  // SDL expects colours without premultiplied alpha.
  for (int i = 0; i < copy->width() * copy->height(); ++i) {
    std::uint32_t& pixel = copy->data()[i];
    const std::uint32_t alpha = std::max(pixel >> 24, 1u);
    const auto full = [&](int shift) { return (pixel >> shift & 0xFF) * 255 / alpha << shift; };
    pixel = (pixel & 0xFF000000) | full(16) | full(8) | full(0);
  }
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(
      copy->data(), copy->width(), copy->height(), 32, copy->width() * 4, SDL_PIXELFORMAT_ARGB8888);
  SDL_SetWindowIcon(window_, surface);
  SDL_FreeSurface(surface);
}

void Window::takeEvents(double wait) {
  std::vector<SDL_Event> events(1);
  if (!SDL_WaitEventTimeout(&events[0], static_cast<int>(std::ceil(wait)))) return;
  for (SDL_Event event; SDL_PollEvent(&event);) events.push_back(event);
  take(events);
}

void Window::take(const std::vector<SDL_Event>& events) {
  // When a key press completes a Korean word, SDL reports the key before the word. Handle the word
  // first.
  std::vector<SDL_Event> early;
  for (const SDL_Event& event : events) {
    const bool key = event.type == SDL_KEYDOWN || event.type == SDL_KEYUP;
    const char* text = event.text.text;
    const bool written = event.type == SDL_TEXTINPUT && !(*text & 0x80) && !text[1];
    const bool composing = typedInto_ && typedInto_->composing();
    if (early.empty() ? key && composing : key || written)
      early.push_back(event);
    else
      takeEvent(event);
  }
  for (const SDL_Event& event : early) takeEvent(event);
  finishMove();
}

// A fast mouse moves several times per frame, but only its last position matters.
void Window::finishMove() {
  if (const auto to = std::exchange(movedTo_, {})) stage_->movePointer(*to);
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
  const bool down = button.type == SDL_MOUSEBUTTONDOWN;
  if (button.button == SDL_BUTTON_LEFT) {
    if (down)
      stage_->pressPointer();
    else
      stage_->releasePointer();
  } else if (button.button == SDL_BUTTON_RIGHT && !down) {
    stage_->rightClickPointer();
  }
  // After a finger is lifted, there is no pointer.
  if (!down && button.which == SDL_TOUCH_MOUSEID) stage_->losePointer();
}

void Window::takeKey(const SDL_KeyboardEvent& key) {
  int code = keyCode(key.keysym.sym);
  // Keep shortcuts on the same keys if the keyboard layout has no Latin letters.
  const int letter = key.keysym.scancode - SDL_SCANCODE_A;
  if (!code && letter >= 0 && letter < 26) code = 'A' + letter;
  const bool ctrl = key.keysym.mod & KMOD_CTRL, shift = key.keysym.mod & KMOD_SHIFT;
  shortcut_ = ctrl && !(key.keysym.mod & KMOD_ALT);
  if (key.type == SDL_KEYUP)
    stage_->releaseKey(code, ctrl, shift);
  else
    stage_->pressKey(code, ctrl, shift, key.repeat);
}

// Places the candidate list of an input method next to the caret.
void Window::placeCandidateList(const Rect& caret) {
  if (caret == typedAt_) return;
  typedAt_ = caret;
  int width, height;
  SDL_GetWindowSize(window_, &width, &height);
  const double x = double(width) / stage_->stageWidth(), y = double(height) / stage_->stageHeight();
  const SDL_Rect area{toInt(caret.x * x), toInt(caret.y * y), toInt(caret.width * x),
                      toInt(caret.height * y)};
  SDL_SetTextInputRect(&area);
}

void Window::updatePointerAndKeyboard() {
  SDL_Cursor* cursor = stage_->handCursor() ? hand_ : arrow_;
  if (cursor != SDL_GetCursor()) SDL_SetCursor(cursor);
  TextField* field = stage_->wantsText() ? stage_->focus() : nullptr;
  if (field) placeCandidateList(field->globalMatrix().apply(field->caret()));
  if (field == typedInto_.get() && bool(field) == SDL_IsTextInputActive()) return;
  typedInto_ = field;
  SDL_StopTextInput();  // ends composing in the previous field
  if (field) SDL_StartTextInput();
}
