#include "ui/landing/LandingScreen.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/gamecenter/GameCenter.h"
#include "model/lang/LangBook.h"
#include "model/server/ServerBook.h"
#include "model/utility/Conversions.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Lists.h"
#include "runtime/display/Motion.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/options/RevampedOptionsWindow.h"
#include "ui/social/GamesSignIn.h"
#include "ui/social/SocialUtil.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

constexpr double firstZoom = 1.25;  // initial scale of the background

// Paints the artwork enlarged around the centre of the screen.
void paintEnlarged(Painter& painter, Sprite& art, double zoom) {
  const Point center = Droskans::CENTER();
  const double scale = zoom * Droskans::STAGE_SCALE();
  const double shift = Droskans::STAGE_SCALE() - scale;  // keeps the centre in its place
  painter.push({scale, 0, 0, scale, center.x * shift, center.y * shift}, {}, 1);
  art.paint(painter);
  painter.pop();
}

// Shrinks the background from the first zoom to its normal size.
void zoomOut(DisplayObject& background) {
  const double scale = background.scaleX();
  background.setScale(scale * firstZoom);
  animate(&background, 0.5, {.scaleX = scale, .scaleY = scale});
}

// Lets the logo fall from above the screen to its place.
void dropIn(DisplayObject& logo) {
  const double place = logo.y();
  constexpr double aboveScreen = 60;
  logo.setY(place - logo.height() - aboveScreen);
  animate(&logo, 1, {.y = place}, {.delay = 0.5, .ease = ease::backOut});
}

const char* loginFailure(int status) {
  if (status == SocialUtil::LOGIN_STATUS_NOTSUPPORTED)
    return "Facebook login is currently unsupported.";
  return "Error logging into Facebook.";
}

}  // namespace

LandingScreen::LandingScreen()
    : playBtn_(Art::fill(*this, "LandingScreen").child<StateButton>("playBtn")),
      soundBtn_(child<StateButton>("soundBtn")) {
  offerPlatformButtons();
  child<TextField>("versionTxt").setText("Ver " + AppInfo::getVersion());
  child("placeholderDropdown").setVisible(false);
  arrange();
  enter();

  on(event::press, this, [this] { onTop_ = DialogManager::getLastDialog() == this; });
  on(event::click, this, &LandingScreen::onClick);
  SocialUtil::facebookLogout();
  if (AppInfo::isMobile())
    CharacterDALC::on(GamecenterEvent::LOGGED_IN, this, &LandingScreen::onGamesService);
  loadServers();
  Art::readAllInBackground();  // before an update replaces the files
}

// Keeps the parts in their places when the size of the screen changes.
void LandingScreen::arrange() {
  child("bg").setPosition(Droskans::DEFAULT_CENTER);
  for (const char* name : {"bg", "playBtn", "soundBtn", "loading"})
    Util::anchor(&child(name), Util::POSITION_CENTER);
  Util::anchor(&child("logo"), Util::POSITION_TOP_CENTER);
  Util::anchor(&child("versionTxt"), Util::POSITION_TOP_RIGHT);
  Util::coverScreen(&child("bg"), 1);
}

void LandingScreen::offerPlatformButtons() {
  // Desktops don't show the button for options, so the next button takes its place. Move it before
  // it is anchored below.
  if (AppInfo::isDesktop()) child("facebookBtn").setX(child("optionsBtn").x());

  const auto offer = [this](const char* name, bool offered, int corner) {
    DisplayObject& object = child(name);
    object.setVisible(offered);
    Util::anchor(&object, corner);
    Util::fadeIn(&object, 1, 0.6);
  };
  const bool isAndroid = AppInfo::platform() == AppInfo::PLATFORM_ANDROID;
  offer("optionsBtn", AppInfo::isMobile(), Util::POSITION_BOTTOM_LEFT);
  offer("facebookBtn", !AppInfo::isWeb(), Util::POSITION_BOTTOM_LEFT);
  offer("googleplayBtn", isAndroid, Util::POSITION_BOTTOM_RIGHT);
  offer("googleplayTxt", isAndroid, Util::POSITION_BOTTOM_RIGHT);

  soundBtn_.setVisible(!AppInfo::isMobile());
  showPlayerName();
}

// Paints the artwork once, so that its drawings are in the painter's cache when the screen opens.
// The next frame paints over it.
void LandingScreen::drawAhead(double frameBudget) {
  const Stage& stage = *Droskans::STAGE();
  const Ref<Sprite> art = Art::create("LandingScreen");

  Painter& painter = Painter::shared();
  painter.setFrameBudget(frameBudget);
  painter.beginScreen(stage.stageWidth(), stage.stageHeight());
  // The background shrinks from the first zoom to its normal size when the screen opens.
  paintEnlarged(painter, *art, 1);
  paintEnlarged(painter, *art, firstZoom);
  painter.endScreen();
  painter.setFrameBudget(Painter::PLAYER_FRAME_BUDGET);
}

// Plays the animation with which the screen opens.
void LandingScreen::enter() {
  zoomOut(child("bg"));
  addBG({.alpha = 0});  // makes the screen fade as a single picture
  Util::fadeIn(this, 0.5);

  dropIn(child("logo"));
  Util::fadeIn(&soundBtn_, 1, 0.6);
  Util::fadeIn(&child("versionTxt"), 1, 0.8);
  playBtn_.setAlpha(0);  // until allowStart()
}

void LandingScreen::loadServers() {
  child("loading").setVisible(true);
  WebRequest::forgetConnections();
  WebRequest::get(Util::cacheBreak(AppInfo::getServerListURL()), this,
                  [this](const WebReply& reply) { onServerList(reply); }, {.service = true});
}

void LandingScreen::onServerList(const WebReply& reply) {
  pugi::xml_document list;
  const bool loaded = reply.ok() && list.load_buffer(reply.body.data(), reply.body.size());
  if (!loaded) return offerRetry();

  ServerBook::init(list);
  const auto servers = ServerBook::all();
  const int saved = Droskans::SAVE_STATE().serverSelectFilter();
  // Use the first server if the saved one no longer exists.
  if (!servers.empty()) AppInfo::setServerID(valueAt(servers, saved, servers.front())->id());
  if (servers.size() > 1) addServerDropdown(saved);
  serversLoaded_ = true;
  allowStart();
}

// Without a list of servers, the player can only try again or leave the game.
void LandingScreen::offerRetry() {
  child("loading").setVisible(false);
  const auto message = DialogManager::tell(LangBook::lookupString("general", "error"),
                                           LangBook::lookupString("utility", "error_server_msg"),
                                           this, [this] { loadServers(); });
  Util::setButtonText(message->closeBtn(), "Try Again");
  message->clearBackListener();
  message->listenForBack(&Droskans::exitGame);
}

// The setting `serverSelectFilter` is the index of the selected server in the list, not its id.
void LandingScreen::addServerDropdown(int selected) {
  std::vector<DropdownObject> entries;
  for (const auto& server : ServerBook::all()) entries.push_back({server->name(), server->id()});
  servers_ = make<RevampedDropdown>("Server", std::move(entries));
  servers_->setIndex(selected);
  servers_->on(event::change, this, [this] {
    Droskans::SAVE_STATE().setServerSelectFilter(servers_->selectedIndex());
    AppInfo::setServerID(std::any_cast<int>(servers_->selectedObject()->data));
  });
  Util::usePlaceHolderPosition(&child("placeholderDropdown"), servers_);
  Util::fadeIn(servers_, 1, 0.4);
}

// Shows the play button as soon as everything is ready.
void LandingScreen::allowStart() {
  // On phones, the sign-in to the games service must have finished, even if it failed.
  const bool signingIn = AppInfo::isMobile() && !GameCenter::connected();
  if (canStart_ || !serversLoaded_ || signingIn) return;

  child("loading").setVisible(false);
  Util::fadeIn(&playBtn_, 1, 0.4);
  canStart_ = true;
}

// A click on the server list or on a button uses it. A click anywhere else starts the game.
void LandingScreen::onClick(MouseEvent& event) {
  // The target is the screen itself if the mouse button was pressed on one part of it and released
  // on another.
  const bool movedToOtherPart = event.target == this;
  if (!canStart_ || !onTop_ || movedToOtherPart) return;

  const auto clicked = [&](const Sprite* part) {
    return part && part->contains(static_cast<DisplayObject*>(event.target));
  };
  if (clicked(servers_)) return;

  AudioManager::playClick();
  if (clicked(&soundBtn_) || clicked(&child<Sprite>("optionsBtn")))
    DialogManager::showDialog(make<RevampedOptionsWindow>(OptionsWindow::TYPE_LANDING));
  else if (clicked(&child<Sprite>("facebookBtn")))
    signInToFacebook();
  else if (clicked(&child<Sprite>("googleplayBtn")))
    toggleGamesService();
  else
    Util::tweenOut(this);  // the game starts as soon as this screen closes
}

// Shows the loading window without a timeout, because it may take the player a while to log in.
void LandingScreen::signInToFacebook() {
  DialogManager::showLoadingWithoutTimeout();
  SocialUtil::facebookLogin(this, [this](SocialEvent& login) {
    // "Already logged in" also counts as a success, because an earlier attempt may have finished
    // late.
    if (login.status >= SocialUtil::LOGIN_STATUS_OK) return fetchFacebookID();
    DialogManager::hideLoading();
    DialogManager::showError(loginFailure(login.status));
  });
}

void LandingScreen::fetchFacebookID() {
  const std::string token = SocialUtil::facebookAccessToken();
  DialogManager::showLoadingWithoutTimeout();
  SocialUtil::fetchBusinessToken(token, this, [this, token](const std::string& id) {
    DialogManager::hideLoading();
    if (id.empty()) {
      // Log out, so that the next attempt starts with a new login.
      SocialUtil::facebookLogout();
      return DialogManager::showError(LangBook::lookupString("error", "fb_error"));
    }
    facebookID_ = id;
    facebookToken_ = token;
    Util::tweenOut(this);
  });
}

void LandingScreen::toggleGamesService() {
  if (!GameCenter::isLoggedIn()) {
    const auto ignoreResult = [](bool) {};  // onGamesService() handles it
    return signInToGames(this, ignoreResult);
  }

  const auto signOut = [this] {
    GameCenter::signOut();
    showPlayerName();
  };
  DialogManager::ask(LangBook::lookupString("general", "google_play"),
                     LangBook::lookupString("google", "signout"), this, signOut);
}

void LandingScreen::onGamesService() {
  showPlayerName();
  allowStart();
}

void LandingScreen::showPlayerName() {
  child<TextField>("googleplayTxt")
      .setText(GameCenter::isLoggedIn() ? GameCenter::playerName() : "");
}

bool LandingScreen::doBack() {
  Droskans::exitGame();
  return true;
}

void LandingScreen::remove() {
  ServerBook::clearData();
  // Free the memory of the largest artwork, because the title screen is only shown once.
  Art::forget("LandingScreen");
  GameMovieClip::remove();
}
