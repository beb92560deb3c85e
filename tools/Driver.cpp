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

}  // namespace

Driver::Driver(int width, int height, bool keepSettings, const Parameters& launch) {
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0);  // lets Ctrl+C stop the program
  setenv("LP_NUM_THREADS", "0", 0);          // draws the few frames on this thread
  if (!keepSettings) std::filesystem::remove_all(settingsFolder());
  setenv("XDG_DATA_HOME", settingsFolder().c_str(), 1);
  Util::seedRandom(1);
  if (!keepSettings) Loop::setWallClock(SCRIPT_DATE);
  localserver::Simulation::reset();
  standInBrowser = [](const std::string& url) {
    localserver::Simulation::journal().push_back("browser " + url);
  };
  catchFlaws([this](const std::string& flaw) {
    if (!std::ranges::count(noted_, flaw)) noted_.push_back(flaw);
  });

  server_ = make<localserver::Server>(localserver::Settings::isolated());
  stage_ = make<Stage>(width, height);
  window_ = make<Window>(stage_, "drive", true);
  AppInfo::loadSettings();
  start(launch);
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
  launch_ = launch;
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

void Driver::login(const std::string& account, bool keepWindows) {
  const std::string form = "CharacterLoginWindow", nameWindow = "RevampedCharacterCustomizeWindow";
  account_ = account;
  const auto garbler = std::exchange(line_->garbler, {});  // the log-in must succeed
  if (!has(form)) {
    Droskans::SAVE_STATE().setEmail("");  // prevents an automatic log-in
    click("playBtn");
    waitFor(actionTimeout, [&] { return has(form) || has("MenuScreen"); });
  }
  if (has(form)) {  // other platforms log in automatically
    click(form + "/passwordTxt");
    key("TAB");  // moves to the e-mail field and selects its text
    type(account.find('@') == account.npos ? account + "@local.test" : account);
    key("TAB");
    type("pets");
    click(form + "/loginBtn");
  }
  // New players first enter a name, and then play several battles.
  if (!waitFor(actionTimeout,
               [&] { return has("MenuScreen") || has(nameWindow) || has("BattleScreen"); }))
    fail("the log-in does not lead into the game");
  wait(1500 + 2 * line_->lag);
  for (int i = 0; i < 5 && !keepWindows && DialogManager::hasPopup(); ++i) {
    DialogManager::clearDialogs();
    wait(1000);
  }
  line_->garbler = garbler;
}

localserver::Player& Driver::account(const std::string& name) {
  std::istringstream word(name);
  return localserver::readPlayer(*server_, word);
}

Client& Driver::as(const std::string& name) {
  localserver::Player& player = account(name);
  settle();
  Ref<Client>& other = others_[player.id];
  if (other) other->catchUp();
  if (!other || other->closed) {
    other = make<Client>(*server_);
    if (const int error = errorOf(other->enter(player)))
      fail(name + " can't log in: error " + std::to_string(error));
  }
  return *other;
}

// Time

void Driver::settle() {
  const auto busy = [&] { return WebRequest::running() > 0 || Background::running() > 0; };
  for (int i = 0; i < 20'000 && (line_->busy() || (busy() && !live)); ++i) {
    Network::wait(1);
    Loop::step(0);
  }
  if (live && busy()) std::this_thread::sleep_for(std::chrono::milliseconds(toInt(frame)));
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
  for (const double end = Loop::now() + milliseconds; !done(); wait(3 * frame))
    if (Loop::now() >= end) return false;
  return true;
}

void Driver::await(double milliseconds, const std::string& path, const std::string& text) {
  const auto fits = [&](DisplayObject* each) { return text.empty() || Sight::says(*each, text); };
  if (waitFor(milliseconds,
              [&] { return std::ranges::any_of(Sight::search(*stage_, path), fits); }))
    return;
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
  if (!waitFor(animationTimeout, [&] { return Sight::greyed(find(path)); }))
    fail(path + (Sight::reach(find(path)) ? " takes clicks"
                                          : " could not be clicked even if it were enabled"));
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
  constexpr int maxLooks = 8;  // after that, assume that the object never stops moving
  int looks = 0;
  std::optional<Point> at;
  waitFor(actionTimeout, [&] {
    const DisplayObject* object = withinReach(path);
    const auto before = std::exchange(at, object ? Sight::reach(*object) : std::nullopt);
    return at && (at == before || ++looks > maxLooks);
  });
  if (at) return *at;
  const Rect box = Sight::shownBox(find(path));
  fail(path + (box.empty() ? " is not visible"
                           : " can't be clicked, because clicks go to " +
                                 Sight::pathOf(stage_->objectAt(box.center()))));
}

// Input

void Driver::press(Point at) {
  release();
  stage_->movePointer(at);
  stage_->pressPointer();
  pressed_ = true;
}

void Driver::release() {
  if (!std::exchange(pressed_, false)) return;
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
  for (const double end = Loop::now() + battleTimeout; !has(goal); wait(600)) {
    if (Loop::now() >= end) fail(goal + " does not appear after clicks on " + path);
    if (const DisplayObject* object = withinReach(path)) click(*Sight::reach(*object));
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
    stage_->movePointer(
        {from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps});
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

void Driver::scroll(const std::string& list, const std::string& path) {
  constexpr int turns = 200;
  const Point over = aim(list);
  const auto mostlyShown = [&] {
    const DisplayObject* object = withinReach(path);
    if (!object) return false;
    const Rect shown = Sight::shownBox(*object), whole = object->bounds(nullptr);
    return shown.width * shown.height > 0.7 * whole.width * whole.height;
  };
  for (int i = 0; i < 2 * turns; ++i) {
    if (mostlyShown()) return;
    wheel(over, i < turns ? -1 : 1);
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
  stage_->pressKey('A', true);  // selects all text
  stage_->releaseKey('A', true);
  text.empty() ? key("DEL") : type(text);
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
  const auto picture = screenshot();
  const auto keep = [&](const std::string& name) {
    const auto bytes = picture->encodePng();
    Files::write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  };
  keep(file);
  if (!mapsTouch) return;
  Sight::markTouch(*stage_, *picture);
  keep(file.substr(0, file.rfind('.')) + "-touch.png");
}
