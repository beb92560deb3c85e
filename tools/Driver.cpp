#include "tools/Driver.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "Droskans.h"
#include "Preloader.h"
#include "localserver/Switches.h"
#include "localserver/simulation/Simulation.h"
#include "model/app/AppInfo.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Background.h"
#include "runtime/core/Flaws.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "runtime/net/Network.h"
#include "runtime/net/WebRequest.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"
#include "tools/Failure.h"
#include "tools/ScriptDate.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "utility/KeyCodes.h"
#include "utility/Random.h"
#include "utility/UntrustedText.h"

namespace {

// Times in milliseconds
constexpr double frame = 1000.0 / 30, longPress = 1000;
constexpr double animationTimeout = 3000, actionTimeout = 15'000, battleTimeout = 600'000;

// Returns a temporary folder that is deleted when the program exits.
const std::filesystem::path& settingsFolder() {
  static const struct Folder {
    std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("drive-" + std::to_string(getpid()));
    ~Folder() {
      std::error_code ignored;
      std::filesystem::remove_all(path, ignored);
    }
  } folder;
  return folder.path;
}

void savePicture(const Pixels& picture, const std::string& file) {
  const auto png = picture.encodePng();
  Files::write(file, {reinterpret_cast<const char*>(png.data()), png.size()});
}

// True if at least 70 % of the object are visible.
bool isMostlyShown(const DisplayObject& object) {
  const Rect shown = Sight::shownBox(object);
  const Rect whole = object.bounds(nullptr);
  return shown.width * shown.height > 0.7 * whole.width * whole.height;
}

// Lets the game run without a screen, without sound, and without the user's own settings.
void prepareEnvironment() {
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0);  // lets Ctrl+C stop the program
  setenv("LP_NUM_THREADS", "0", 0);          // draws the few frames on this thread
  setenv("XDG_DATA_HOME", settingsFolder().c_str(), 1);
}

// Watches an object until it has stopped moving.
class Tracker {
 public:
  // Call this regularly with the point where the object can be clicked, if there is one.
  void update(std::optional<Point> position) {
    const bool hasMoved = position != position_;
    if (position && hasMoved) ++moves_;
    isAtRest_ = position && (!hasMoved || moves_ > MAX_MOVES);
    position_ = position;
  }

  bool isAtRest() const { return isAtRest_; }
  std::optional<Point> position() const { return position_; }

 private:
  static constexpr int MAX_MOVES = 8;  // after that, assume that the object never stops moving

  std::optional<Point> position_;
  int moves_ = 0;
  bool isAtRest_ = false;
};

// Deletes the temporary settings that an earlier Driver has left, and resets the clock.
void forgetEarlierGame() {
  std::filesystem::remove_all(settingsFolder());
  Loop::setWallClock(SCRIPT_DATE);
}

constexpr const char* loginForm = "CharacterLoginWindow";

// Opens the login form. On some platforms, the game logs in automatically instead.
void leaveTitleScreen(Driver& game) {
  Droskans::SAVE_STATE().setEmail("");  // otherwise the game logs in with the last account
  game.click("playBtn");
  game.waitFor(actionTimeout, [&] { return game.has(loginForm) || game.has("MenuScreen"); });
}

// True if the log-in is complete. New players first enter a name, and then play several battles.
bool isInGame(const Driver& game) {
  return game.has("MenuScreen") || game.has("RevampedCharacterCustomizeWindow") ||
         game.has("BattleScreen");
}

}  // namespace

Driver::Driver(int width, int height, const DriverOptions& options) {
  prepareEnvironment();
  if (!options.keepSettings) forgetEarlierGame();
  Util::seedRandom(1);  // the same "random" numbers in each run

  localserver::Simulation::reset();
  standInBrowser = [](const std::string& url) {
    localserver::Simulation::journal().push_back("browser " + url);
  };
  catchFlaws([this](const std::string& flaw) {
    if (!std::ranges::count(noted_, flaw)) noted_.push_back(flaw);
  });

  server_ = make<localserver::Server>(localserver::Settings::isolated());
  stage_ = make<Stage>(width, height);
  window_ = make<Window>(stage_, "drive", Window::Mode::hidden);
  AppInfo::loadSettings();
  start(options.launch);
}

Driver::~Driver() {
  Droskans::shutDown();
  ServerPlugin::engine().close();  // before the Line is destroyed
  // Wait for downloads. Otherwise, they would fail in the next game, because their server is gone.
  settle();
  catchFlaws(nullptr);
}

void Driver::start(Parameters launch) {
  if (const auto data = launch.extract("data")) {
    settle();  // downloads from the old server would fail
    others_.clear();
    server_ = make<localserver::Server>(localserver::Settings::isolated(":memory:", data.mapped()));
  }
  launch_ = launch;  // for a restart with the same parameters
  launch.emplace("contentUrl", contentAddress(*server_));
  launch.emplace("device", "simulated");
  launch.emplace("files", "simulated");
  stage_->add(make<Preloader>(*stage_));
  Droskans::init(stage_, launch);
}

void Driver::restart(const Parameters& launch) {
  release();
  Droskans::shutDown();
  start(launch);
}

void Driver::login(const std::string& account, const LoginOptions& options) {
  account_ = account;
  const std::optional<Garbler> garbler = line_->garbler;
  line_->garbler = std::nullopt;  // the log-in must succeed

  if (!has(loginForm)) leaveTitleScreen(*this);
  if (has(loginForm)) fillLoginForm(loginForm, account);
  const bool hasSucceeded = waitFor(actionTimeout, [this] { return isInGame(*this); });
  if (!hasSucceeded) fail("the log-in does not lead into the game");

  wait(1500 + 2 * line_->lag);  // lets the greetings open
  if (!options.keepWindows) closeGreetings();
  line_->garbler = garbler;
}

void Driver::fillLoginForm(const std::string& form, const std::string& account) {
  const bool isEmail = account.find('@') != account.npos;
  const std::string email = isEmail ? account : account + "@local.test";

  // The Tab key moves to the other field and selects its text, so that typing replaces it. A click
  // wouldn't select the text, so begin in the password field to reach the first one with Tab.
  click(form + "/passwordTxt");
  key("TAB");
  type(email);
  key("TAB");
  type("pets");
  click(form + "/loginBtn");
}

// Closing a window can open the next one.
void Driver::closeGreetings() {
  constexpr int mostWindows = 5;
  for (int i = 0; i < mostWindows && DialogManager::hasPopup(); ++i) {
    DialogManager::clearDialogs();
    wait(1000);
  }
}

localserver::Player& Driver::account(const std::string& name) {
  std::istringstream word(name);
  return localserver::readPlayer(*server_, word);
}

Client& Driver::as(const std::string& name) {
  localserver::Player& player = account(name);
  settle();

  Ref<Client>& other = others_[player.id];
  if (other) other->catchUp();  // notices if the connection has dropped
  const bool isLoggedIn = other && !other->closed;
  if (isLoggedIn) return *other;

  other = make<Client>(*server_);
  const int error = errorOf(other->logIn(player));
  if (error) fail(name + " can't log in: error " + std::to_string(error));
  return *other;
}

// Time

// Waits for the server, downloads and background work, without advancing the game's clock.
void Driver::settle() {
  constexpr int mostSteps = 20'000;  // then go on, because something is stuck
  const auto isLoading = [] { return WebRequest::running() > 0 || Background::running() > 0; };
  for (int i = 0; i < mostSteps; ++i) {
    // A live game only waits for the server, but goes on during downloads and background work.
    const bool mustWait = line_->busy() || (isLoading() && !live);
    if (!mustWait) break;
    Network::wait(1);
    Loop::step(0);
  }

  // Give the downloads of a live game as much real time as the next frame takes in the game.
  if (live && isLoading()) std::this_thread::sleep_for(std::chrono::milliseconds(toInt(frame)));
}

void Driver::comeToRest() { wait(700); }

void Driver::wait(double milliseconds) {
  settle();
  for (double left = milliseconds; left > 0; left -= frame) {
    Loop::step(std::min(left, frame));
    settle();
  }
}

// Waits for delayed messages first, so that they don't arrive after the skipped time.
void Driver::skip(double milliseconds) {
  waitFor(60'000, [&] { return !line_->carriesSomething(); });
  Loop::skip(milliseconds);
  wait(50);
}

bool Driver::waitFor(double milliseconds, const std::function<bool()>& done) {
  settle();
  const double end = Loop::now() + milliseconds;
  while (!done()) {
    if (Loop::now() >= end) return false;
    wait(3 * frame);
  }
  return true;
}

void Driver::await(double milliseconds, const std::string& path, const std::string& text) {
  const auto fits = [&](DisplayObject* each) { return text.empty() || Sight::says(*each, text); };
  const auto isShown = [&] { return std::ranges::any_of(Sight::search(*stage_, path), fits); };
  if (!waitFor(milliseconds, isShown))
    fail(path + " does not say '" + text + "' but" + Sight::textsOf(find(path)));
}

void Driver::awaitGone(double milliseconds, const std::string& path) {
  if (!waitFor(milliseconds, [&] { return !has(path); })) fail(path + " is still there");
}

void Driver::until(const std::string& path, const std::string& text) {
  await(battleTimeout, path, text);
}
void Driver::untilGone(const std::string& path) { awaitGone(battleTimeout, path); }
void Driver::expect(const std::string& path, const std::string& text) {
  await(animationTimeout, path, text);
}
void Driver::gone(const std::string& path) { awaitGone(animationTimeout, path); }

void Driver::expectGreyed(const std::string& path) {
  expect(path);
  if (waitFor(animationTimeout, [&] { return Sight::greyed(find(path)); })) return;
  if (Sight::reach(find(path))) fail(path + " takes clicks");
  fail(path + " could not be clicked even if it were enabled");
}

// Finding

// Adds the front window and the unseen errors to the message, because they often show the cause.
void Driver::fail(const std::string& what) const {
  std::string text = what;
  if (DisplayObject* window = DialogManager::getLastDialog())
    text += "\n  on top is " + Sight::className(*window) + Sight::textsOf(*window).substr(0, 300);
  for (const std::string& flaw : noted_) text += "\n  " + flaw;
  if (onDriverFailure) onDriverFailure(text);
  throw std::runtime_error(text);
}

bool Driver::has(const std::string& path) const { return !Sight::search(*stage_, path).empty(); }

DisplayObject& Driver::find(const std::string& path) const {
  const auto found = Sight::search(*stage_, path);
  if (found.empty()) fail("there is no " + path + " on the stage");
  return *found.front();
}

DisplayObject* Driver::withinReach(const std::string& path) const {
  for (DisplayObject* object : Sight::search(*stage_, path))
    if (Sight::reach(*object)) return object;
  return nullptr;
}

Point Driver::aim(const std::string& path) {
  Tracker tracker;
  waitFor(actionTimeout, [&] {
    const DisplayObject* object = withinReach(path);
    tracker.update(object ? Sight::reach(*object) : std::nullopt);
    return tracker.isAtRest();
  });
  if (tracker.position()) return *tracker.position();

  const Rect box = Sight::shownBox(find(path));
  if (box.empty()) fail(path + " is not visible");
  fail(path + " can't be clicked, because clicks go to " +
       Sight::pathOf(stage_->objectAt(box.center())));
}

// Input

void Driver::press(Point at) {
  release();
  stage_->movePointer(at);
  stage_->pressPointer();
  pressed_ = true;
}

void Driver::release() {
  if (!pressed_) return;
  pressed_ = false;
  stage_->releasePointer();
  wait(50);
}

Point Driver::aimAtWords(const std::string& path, const std::string& words) {
  expect(path, words);
  aim(path);
  const auto& field = dynamic_cast<TextField&>(find(path));
  const std::string before = field.text().substr(0, field.text().rfind(words));
  return field.toGlobal(field.characterBounds(Util::countCharacters(before)).value().center());
}

void Driver::click(Point at) {
  press(at);
  Loop::step(50);
  release();
}

void Driver::clickUntil(const std::string& path, const std::string& goal) {
  const double end = Loop::now() + battleTimeout;
  while (!has(goal)) {
    if (Loop::now() >= end) fail(goal + " does not appear after clicks on " + path);
    if (const DisplayObject* object = withinReach(path)) click(*Sight::reach(*object));
    wait(600);
  }
}

void Driver::hold(Point at) {
  press(at);
  wait(longPress);
}

// The object needn't be clickable, because something that is being dragged may cover it.
void Driver::move(const std::string& path) {
  expect(path);
  const DisplayObject* free = withinReach(path);
  move(free ? *Sight::reach(*free) : Sight::shownBox(find(path)).center());
}

void Driver::move(Point to) {
  constexpr int steps = 10;
  const Point from = stage_->pointer();
  for (int i = 1; i <= steps; ++i) {
    const double x = from.x + (to.x - from.x) * i / steps;
    const double y = from.y + (to.y - from.y) * i / steps;
    stage_->movePointer({x, y});
    Loop::step(17);
  }
}

void Driver::drag(const std::string& from, const std::string& to) {
  press(aim(from));
  move(to);
  release();
}

void Driver::drag(Point from, Point to) {
  press(from);
  move(to);
  release();
}

void Driver::wheel(Point at, double delta) {
  stage_->movePointer(at);
  stage_->turnWheel(delta);
  wait(50);
}

// Scrolls to the end of the list first, and then back to its beginning.
void Driver::scroll(const std::string& list, const std::string& path) {
  constexpr int turnsToEnd = 200;  // enough for the longest list
  constexpr double down = -1, up = 1;
  const Point over = aim(list);
  for (int turn = 0; turn < 2 * turnsToEnd; ++turn) {
    const DisplayObject* object = withinReach(path);
    if (object && isMostlyShown(*object)) return;
    wheel(over, turn < turnsToEnd ? down : up);
    wait(200);
  }
  fail(path + " can't be scrolled into view in " + list);
}

void Driver::type(const std::string& text) {
  stage_->typeText(text);
  wait(50);
}

void Driver::fill(Point at, const std::string& text) {
  click(at);
  stage_->pressKey('A', {.ctrl = true});  // selects all text
  stage_->releaseKey('A', {.ctrl = true});
  if (text.empty())
    key("DEL");
  else
    type(text);
}

void Driver::key(const std::string& name) {
  const int code = KeyCodes::getKeyCode(name);
  if (!code) throw std::runtime_error("there is no key " + name);
  stage_->pressKey(code);
  stage_->releaseKey(code);
  wait(50);
}

void Driver::setSize(int width, int height) {
  window_->setSize(width, height);
  stage_->setSize(width, height);
  wait(50);
}

// Pictures

std::string Driver::tree(const std::string& path) const { return Sight::tree(find(path)); }

Ref<Pixels> Driver::screenshot() { return window_->screenshot(); }

void Driver::shot(const std::string& file) {
  const Ref<Pixels> picture = screenshot();
  savePicture(*picture, file);
  if (!mapsTouch) return;

  Sight::markTouch(*stage_, *picture);
  savePicture(*picture, file.substr(0, file.rfind('.')) + "-touch.png");
}
