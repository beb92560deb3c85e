#include "ui/landing/LandingScreen.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/lang/LangBook.h"
#include "model/server/ServerBook.h"
#include "model/utility/Conversions.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/options/RevampedOptionsWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

constexpr Point scenery{1240, 700};  // the size of the drawing, for screens of any proportions

void fadeIn(DisplayObject* object, double delay) {
  object->setAlpha(0);
  animate(object, 1, {.alpha = 1}, {.delay = delay});
}

DisplayObject& piece(LandingScreen& screen, const char* name) {
  if (screen.empty()) Art::fill(screen, "LandingScreen");
  return screen.child(name);
}

}  // namespace

LandingScreen::LandingScreen()
    : playBtn_(static_cast<StateButton&>(piece(*this, "playBtn"))),
      soundBtn_(child<StateButton>("soundBtn")) {
  // Signing in to other networks belongs to the platforms that have them.
  for (const char* name : {"optionsBtn", "facebookBtn", "googleplayBtn", "googleplayTxt"})
    child(name).detach();
  child<TextField>("versionTxt").setText("Ver " + AppInfo::getVersion());
  child("placeholderDropdown").setVisible(false);
  child("bg").setPosition(Droskans::DEFAULT_CENTER);
  for (const char* name : {"bg", "playBtn", "soundBtn", "loading"})
    Util::anchor(&child(name), Util::POSITION_CENTER);
  Util::anchor(&child("logo"), Util::POSITION_TOP_CENTER);
  Util::anchor(&child("versionTxt"), Util::POSITION_TOP_RIGHT);
  fitScenery();
  enter();
  on(event::press, this, [this] { onTop_ = DialogManager::getLastDialog() == this; });
  on(event::click, this, &LandingScreen::onClick);
  Droskans::STAGE()->on(event::resize, this, &LandingScreen::fitScenery);
  loadServers();
}

void LandingScreen::drawAhead() {
  const Stage& stage = *Droskans::STAGE();
  Painter& painter = Painter::shared();
  painter.beginScreen(stage.stageWidth(), stage.stageHeight());  // the next frame covers it
  painter.push(Matrix::scaling(Droskans::STAGE_SCALE(), Droskans::STAGE_SCALE()), {}, 1);
  Art::create("LandingScreen")->paint(painter);
  painter.pop();
  painter.endScreen();
}

// The scenery reaches beyond the design area, and grows only for screens that it can't fill.
void LandingScreen::fitScenery() {
  const Rect bounds = Droskans::BOUNDS();
  child("bg").setScale(std::max({1.0, bounds.width / scenery.x, bounds.height / scenery.y}));
}

void LandingScreen::enter() {
  DisplayObject& background = child("bg");
  const double scale = background.scaleX();
  background.setScale(scale * 1.25);
  Util::adjustColor(&background);  // out of the dark, so that nothing in it shines through
  animate(&background, 0.5, {.scaleX = scale, .scaleY = scale, .color = ColorTransform{}});

  DisplayObject& logo = child("logo");
  const double rest = logo.y();
  logo.setY(rest - logo.height() - 60);
  animate(&logo, 1, {.y = rest}, {.delay = 0.5, .ease = ease::backOut});

  fadeIn(&soundBtn_, 0.6);
  fadeIn(&child("versionTxt"), 0.8);
  playBtn_.setAlpha(0);
}

void LandingScreen::loadServers() {
  child("loading").setVisible(true);
  WebRequest::get(Util::cacheBreak(AppInfo::getServerListURL()), this,
                  [this](const WebReply& reply) { onServerList(reply); });
}

void LandingScreen::onServerList(const WebReply& reply) {
  pugi::xml_document list;
  if (!reply.ok() || !list.load_string(reply.body.c_str())) {
    child("loading").setVisible(false);
    // Without a server there is nothing else to do here than to ask again.
    const auto message = make<RevampedDialogWindow>(
        RevampedDialogWindow::TYPE_OK, LangBook::lookupString("general", "error"),
        LangBook::lookupString("utility", "error_server_msg"));
    Util::setButtonText(message->closeBtn(), "Try Again");
    message->once(DialogEvent::DIALOG_CLOSE, this, &LandingScreen::loadServers);
    DialogManager::showDialog(message);
    return;
  }
  ServerBook::init(list);
  const auto servers = ServerBook::all();
  const int saved = Droskans::SAVE_STATE().serverSelectFilter();
  if (saved >= 0 && saved < static_cast<int>(servers.size()))
    AppInfo::setServerID(servers[saved]->id());
  if (servers.size() > 1) {
    std::vector<DropdownObject> entries;
    for (const auto& server : servers) entries.push_back({server->name(), server->id()});
    servers_ = make<RevampedDropdown>("Server", std::move(entries));
    servers_->setIndex(saved);
    servers_->on(event::change, this, [this] {
      Droskans::SAVE_STATE().setServerSelectFilter(servers_->selectedIndex());
      AppInfo::setServerID(std::any_cast<int>(servers_->selectedObject()->data));
    });
    Util::usePlaceHolder(&child("placeholderDropdown"), servers_, false);
    fadeIn(servers_, 0.4);
  }
  allowStart();
}

void LandingScreen::allowStart() {
  child("loading").setVisible(false);
  fadeIn(&playBtn_, 0.4);
  canStart_ = true;
}

void LandingScreen::onClick(MouseEvent& event) {
  if (!canStart_ || !onTop_) return;
  const auto pressed = [&](const Sprite* part) {
    return part && part->contains(static_cast<DisplayObject*>(event.target));
  };
  if (pressed(servers_)) return;
  if (pressed(&soundBtn_)) {
    AudioManager::playClick();
    DialogManager::showDialog(make<RevampedOptionsWindow>(OptionsWindow::TYPE_LANDING));
    return;
  }
  AudioManager::playClick();
  Util::tweenOut(this);
}

bool LandingScreen::doBack() {
  Droskans::exitGame();
  return true;
}

void LandingScreen::remove() {
  ServerBook::clearData();
  Art::forget("LandingScreen");  // it comes once in a run, and is the largest of all
  GameMovieClip::remove();
}
