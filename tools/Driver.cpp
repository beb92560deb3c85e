#include "tools/Driver.h"

#include <cstdio>
#include <cstdlib>
#include <cxxabi.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Background.h"
#include "runtime/core/Loop.h"
#include "runtime/display/TextField.h"
#include "runtime/net/Network.h"
#include "runtime/net/WebRequest.h"
#include "runtime/storage/Files.h"
#include "utility/KeyCodes.h"

namespace {

std::string className(const DisplayObject& object) {
  int status = 0;
  char* name = abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, &status);
  const std::string text = name ? name : "?";
  std::free(name);
  return text;
}

bool isCalled(const DisplayObject& object, const std::string& name) {
  return object.name == name || className(object) == name;
}

// Depth first from the top, so that what lies above others is found first.
DisplayObject* findBelow(const Sprite& parent, const std::vector<std::string>& path,
                         std::size_t at) {
  for (int i = parent.count() - 1; i >= 0; --i) {
    DisplayObject* child = parent.at(i);
    if (!child->visible()) continue;
    const bool fits = isCalled(*child, path[at]);
    if (fits && at + 1 == path.size()) return child;
    if (const auto* sprite = dynamic_cast<const Sprite*>(child)) {
      if (DisplayObject* found = findBelow(*sprite, path, fits ? at + 1 : at)) return found;
    }
  }
  return nullptr;
}

void describe(const DisplayObject& object, int depth, std::ostream& to) {
  const Rect box = object.bounds(nullptr);
  to << std::string(depth * 2, ' ') << className(object);
  if (!object.name.empty()) to << " \"" << object.name << "\"";
  to << " " << std::lround(box.x) << "," << std::lround(box.y) << " " << std::lround(box.width)
     << "x" << std::lround(box.height);
  if (const auto* field = dynamic_cast<const TextField*>(&object))
    to << " '" << field->text() << "'";
  if (!object.visible()) to << " hidden";
  to << "\n";
  const auto* sprite = dynamic_cast<const Sprite*>(&object);
  if (!sprite || !object.visible()) return;
  for (int i = 0; i < sprite->count(); ++i) describe(*sprite->at(i), depth + 1, to);
}

bool answersAreOnTheirWay() {
  return ServerPlugin::engine().busy() || WebRequest::running() > 0 || Background::running() > 0;
}

void settle() {
  for (int i = 0; i < 20'000 && answersAreOnTheirWay(); ++i) {
    Network::wait(1);
    Loop::step(0);
  }
}

std::string settingsFolder() {
  return (std::filesystem::temp_directory_path() / ("drive-" + std::to_string(getpid()))).string();
}

localserver::Settings serverSettings() {
  auto settings = localserver::Settings::read(Files::project("localserver"));
  settings.database = ":memory:";
  settings.gamePort = settings.contentPort = 0;
  return settings;
}

}  // namespace

Driver::Driver(int width, int height, bool keepSettings) {
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  if (!keepSettings) std::filesystem::remove_all(settingsFolder());
  setenv("XDG_DATA_HOME", settingsFolder().c_str(), 1);

  server_ = make<localserver::Server>(serverSettings());
  stage_ = make<Stage>(width, height);
  window_ = make<Window>(stage_, "drive", true);
  AppInfo::loadSettings();
  Droskans::init(
      stage_, {{"contentUrl", "http://127.0.0.1:" + std::to_string(server_->contentPort()) + "/"}});
}

Driver::~Driver() { Droskans::shutDown(); }

void Driver::wait(double milliseconds) {
  settle();
  for (double left = milliseconds; left > 0; left -= 1000.0 / 30) {
    Loop::step(std::min(left, 1000.0 / 30));
    settle();
  }
}

DisplayObject* Driver::search(const std::string& path) const {
  std::vector<std::string> names;
  std::istringstream parts(path);
  for (std::string name; std::getline(parts, name, '/');) names.push_back(name);
  return names.empty() ? stage_.get() : findBelow(*stage_, names, 0);
}

bool Driver::has(const std::string& path) const { return search(path) != nullptr; }

DisplayObject& Driver::find(const std::string& path) const {
  DisplayObject* found = search(path);
  if (!found) throw std::runtime_error("there is no " + path + " on the stage");
  return *found;
}

void Driver::click(const std::string& path) {
  const DisplayObject& object = find(path);
  const Rect box = object.bounds(nullptr);
  if (box.empty()) throw std::runtime_error(path + " has no size");
  click(box.center());
}

void Driver::click(Point at) {
  stage_->movePointer(at);
  stage_->pressPointer();
  Loop::step(50);
  stage_->releasePointer();
  wait(50);
}

void Driver::drag(Point from, Point to) {
  stage_->movePointer(from);
  stage_->pressPointer();
  for (int i = 1; i <= 10; ++i) {
    stage_->movePointer({from.x + (to.x - from.x) * i / 10, from.y + (to.y - from.y) * i / 10});
    Loop::step(17);
  }
  stage_->releasePointer();
  wait(50);
}

void Driver::wheel(Point at, double delta) {
  stage_->movePointer(at);
  stage_->turnWheel(delta);
  wait(50);
}

void Driver::type(const std::string& text) {
  stage_->typeText(text);
  wait(50);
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

std::string Driver::tree(const std::string& path) const {
  std::ostringstream text;
  describe(path.empty() ? *stage_ : find(path), 0, text);
  return text.str();
}

Ref<Pixels> Driver::screenshot() {
  window_->refresh();
  return window_->screenshot();
}

void Driver::shot(const std::string& file) {
  const auto bytes = screenshot()->encodePng();
  std::ofstream out(file, std::ios::binary);
  out.write(reinterpret_cast<const char*>(bytes.data()),
            static_cast<std::streamsize>(bytes.size()));
  if (!out) throw std::runtime_error("can't write " + file);
}
