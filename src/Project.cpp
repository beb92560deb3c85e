#include "Project.h"

#include <pugixml.hpp>

#include "Droskans.h"
#include "dalcs/AchievementDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/XmlDALC.h"
#include "model/advertising/Advertising.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/book/BaseBook.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/character/PlayerSession.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/error/ErrorTracker.h"
#include "model/fabric/Fabric.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/notifications/Notifications.h"
#include "model/utility/Conversions.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "runtime/display/Motion.h"
#include "runtime/net/WebRequest.h"
#include "ui/assets/AssetLoader.h"
#include "ui/character/CharacterSelectWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/character/ServerWarningsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/landing/LandingScreen.h"
#include "ui/menu/MenuScreen.h"
#include "ui/payment/Purchase.h"
#include "ui/supersonic/Supersonic.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Memory.h"
#include "ui/utility/TransitionScreen.h"

// Whether the content host accepts this version of the game. The check fails if the file with the
// accepted versions can't be loaded or is malformed.
enum class VersionCheck { accepted, rejected, failed };

namespace {

// Checks whether the file lists this version for the current platform.
VersionCheck findThisVersion(const std::string& file) {
  pugi::xml_document document;
  constexpr unsigned options = pugi::parse_default | pugi::parse_wnorm_attribute;
  const bool isXml = document.load_buffer(file.data(), file.size(), options);
  const pugi::xml_node root = document.document_element();
  if (!isXml || !root.child("version")) return VersionCheck::failed;

  for (const auto& version : root.children("version")) {
    if (AppInfo::getVersion() != version.attribute("id").value()) continue;
    for (int platform : AppInfo::getPlatformTypes(version.attribute("platforms").value())) {
      if (platform == AppInfo::platform()) return VersionCheck::accepted;
    }
  }
  return VersionCheck::rejected;
}

// Checks whether the file names the build that the web page has launched.
VersionCheck compareWithLaunchedBuild(const std::string& file) {
  constexpr std::string_view blanks = " \r\n\t\uFEFF";  // whitespace and byte order mark
  const std::string_view version = trimmed(file, blanks);
  if (version.empty()) return VersionCheck::failed;

  const std::string_view launched = trimmed(AppInfo::swfVersion(), blanks);
  return sameIgnoringCase(version, launched) ? VersionCheck::accepted : VersionCheck::rejected;
}

// Shows that the server can't be reached. Call this only without a connection.
void reportUnreachable() {
  DialogManager::hideLoading();
  ServerPlugin::disconnect();  // dispatches event::unreachable, which shows the error
}

// Shows an error in front of the login background, because no screen is open yet.
Ref<RevampedDialogWindow> showLoginError(int code, const ErrorOptions& options = {}) {
  const auto dialog = DialogManager::showErrorCode(code, options);
  if (dialog) addLoginBackground(*dialog);
  return dialog;
}

// Saves which player was logged in last, and on which server.
void rememberLogin(const Character& player) {
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setServerID(AppInfo::serverID());
  saved.setLastCharID(player.id());
  saved.setLastPlayerID(player.playerID());
  saved.setLastPlayerName(player.name());
}

void trackLogin() {
  GameAnalytics::instance().trackEventDaily(GameAnalyticsCategory::DESIGN,
                                            GameAnalyticsEventIDs::DAILY_LOGIN);
  GameAnalytics::track(GameAnalyticsEventIDs::LOGIN);
}

// Returns how much the login window darkens the background, from 0 to 1. The window may still be
// fading in.
double darknessOf(const DisplayObject& loginWindow) {
  return loginWindow.alpha() * Backdrop().alpha;
}

// Starts the services that need to know the player.
void startServices(const Character& player) {
  if (!player.friends().empty()) FriendDALC::doFriendLogin();
  Purchase::instance().init();
  Fabric::setUserID(player.playerID());
}

// Shows staff members the problems in the game data and the warnings of the server, if any.
void showStaffWarnings(const Character& player) {
  const bool hasWarnings = !Project::WARNINGS.empty() || !player.serverWarnings().empty();
  if (player.admin() && hasWarnings)
    DialogManager::showOn(GameContainer::LAYER_WARNINGS, make<ServerWarningsWindow>());
}

}  // namespace

std::vector<std::string>& Project::WARNINGS = staffWarnings();

Project::Project(bool showTitle) : startsWithTitle_(showTitle), container_(make<Sprite>()) {
  add(container_);
}

void Project::created() {
  // The background is no longer needed once the main screen has covered it.
  Droskans::CONTAINER()->on(event::transitionEnd, this, [this] {
    if (menuScreen_) Util::removeObject(std::exchange(loginBackground_, nullptr));
  });

  if (startsWithTitle_) {
    // Wait until the title screen has faded in over the splash.
    Loop::later(0.5, this, [this] { showLoginBackground(); });
    showTitle();
  } else {
    showLoginBackground();
    doCheckVersion();
  }
}

void Project::showTitle() {
  DialogManager::hideLoading();
  AudioManager::playMusic("menu");
  const auto title = make<LandingScreen>();
  title->once(event::close, this, [this, title = title.get()] {
    socialID_ = title->facebookID();
    socialToken_ = title->facebookToken();
    doCheckVersion();
  });
  DialogManager::showDialog(title);
}

void Project::doCheckVersion() {
  if (AppInfo::isMobile())
    checkVersionFile(AppInfo::getVersionURL(), findThisVersion, ErrorCode::VERSION);
  else if (AppInfo::isWeb() && AppInfo::platform() != AppInfo::PLATFORM_LOCAL)
    checkVersionFile(AppInfo::getSwfVersionURL(), compareWithLaunchedBuild, ErrorCode::SWF_VERSION);
  else
    doConnect();
}

void Project::checkVersionFile(const std::string& address,
                               VersionCheck (*check)(const std::string& file), int error) {
  DialogManager::showLoading();
  const auto onReply = [=, this](const WebReply& reply) {
    onVersionChecked(reply.ok() ? check(reply.body) : VersionCheck::failed, error);
  };
  WebRequest::get(Util::cacheBreak(address), this, onReply, {.service = true});
}

// `error` is shown if the version is rejected.
void Project::onVersionChecked(VersionCheck result, int error) {
  switch (result) {
    case VersionCheck::accepted:
      doConnect();
      break;
    case VersionCheck::rejected:
      DialogManager::hideLoading();
      showLoginError(error);
      break;
    case VersionCheck::failed:
      reportUnreachable();
      break;
  }
}

void Project::doConnect() {
  DialogManager::showLoading();
  ServerPlugin::engine().once(event::connectionResponse, this, &Project::onConnected);
  ServerPlugin::connect(Util::cacheBreak(AppInfo::getServerURL()));
}

void Project::onConnected(ConnectionResponseEvent& response) {
  if (response.successful)
    doLibraryLogin();
  else
    reportUnreachable();
}

void Project::doLibraryLogin() {
  DialogManager::showLoading();
  ServerPlugin::engine().once(event::loginResponse, this, &Project::onLibraryLogin);
  ServerPlugin::login("Login");
}

void Project::onLibraryLogin(LoginResponseEvent& response) {
  if (!response.successful || !response.esob.has(EsConstants::SERVER_TIME)) {
    failLogin(response.esob.getInteger(EsConstants::ACTION_ERROR, ErrorCode::LOGIN_ERROR));
    return;
  }

  // Report a crash of the previous run now, because the next steps may crash again.
  ErrorTracker::reportCrash();

  // Reading the data blocks the game. Until then, the loading window keeps moving.
  DialogManager::showLoading();
  constexpr double pause = 0.5;  // seconds
  Loop::later(pause, this, [this, answer = response.esob] { parseData(answer); });
}

void Project::parseData(const ServerObject& answer) {
  ServerPlugin::setDate(answer.getNumber(EsConstants::SERVER_TIME),
                        answer.getString(EsConstants::SERVER_VERSION, "1.0"));
  if (answer.has(EsConstants::XMLS)) return build(answer);

  // The server sends the game data separately.
  const auto onData = [this](DALCEvent& reply) {
    if (reply.esob.has(EsConstants::XMLS))
      build(reply.esob);
    else
      failLogin(ErrorCode::LOGIN_ERROR);
  };
  const auto onFailed = [this](DALCEvent& reply) { failLogin(reply.error()); };
  ask(XmlDALC::doGetXMLs(), this, onData,
      {.keepLoading = true, .showError = false, .failed = onFailed});
}

void Project::build(const ServerObject& data) {
  try {
    const std::string oldTag = VariableBook::loadingTag();
    Catalogues::build(data);
    const bool hasNewContent = VariableBook::loadingTag() != oldTag;
    if (hasNewContent)
      AssetLoader::clearCache();
    else
      Util::runGarbageCollection();
  } catch (const std::exception& error) {
    // Don't start with incomplete data, because players would think that they have lost their pets.
    Droskans::ERROR_HANDLER().trackError(error);
    failLogin(ErrorCode::LOGIN_ERROR);
    return;
  }

  if (socialID_.empty())
    doLogin();
  else
    doLinkPlatform();
}

void Project::doLinkPlatform() {
  // Link the account only once, because the next login may be for another player.
  const std::string id = std::exchange(socialID_, {});
  const auto request = CharacterDALC::doLinkPlatform(id, socialToken_, AppInfo::PLATFORM_FACEBOOK);

  const auto onLinked = [this, id](DALCEvent& reply) { onPlatformLinked(reply.esob, id); };
  const auto onFailed = [this](DALCEvent& reply) { onLinkFailed(reply.error()); };
  ask(request, this, onLinked, {.keepLoading = true, .showError = false, .failed = onFailed});
}

// Logs in. If both accounts have a character, the player chooses between them first.
void Project::onPlatformLinked(const ServerObject& answer, const std::string& linkID) {
  const auto logIn = [this] { doLoginPlatform(); };
  const bool playerChooses =
      CharacterSelectWindow::offer(answer, linkID, socialToken_, this, logIn);
  if (!playerChooses) logIn();
}

// Logs in without the link, once the player has closed the error message.
void Project::onLinkFailed(int error) {
  const auto dialog = showLoginError(error);
  if (dialog)
    dialog->once(DialogEvent::DIALOG_CLOSE, this, &Project::doLogin);
  else
    doLogin();
}

void Project::failLogin(int code) {
  DialogManager::hideLoading();
  showLoginError(code, {.closeApp = true});
}

void Project::doLogin() {
  if (AppInfo::platform() == AppInfo::PLATFORM_LOCAL)
    showEmailLogin();
  else
    doLoginPlatform();
}

void Project::showEmailLogin() {
  DialogManager::hideLoading();
  container_->add(make<RevampedCharacterLoginWindow>());
}

void Project::doLoginPlatform() {
  if (!AppInfo::isMobile()) return sendLoginPlatform();

  // Send the phone's advertising id with the login. If the phone doesn't answer, the event arrives
  // after a few seconds with an empty id.
  DialogManager::showLoading();
  advertising_ = make<Advertising>();
  advertising_->once(CharacterEvent::ADVERTISING, this, [this](CharacterEvent& device) {
    Supersonic::init(AppInfo::userID());  // the offer wall rewards this player
    sendLoginPlatform(device.id, device.optout);
  });
  advertising_->getID();

  Notifications::removeLocal();  // reminders are only for players who are away
}

void Project::sendLoginPlatform(const std::string& advertisingID, bool optout) {
  const auto loggedIn = [this](DALCEvent& reply) {
    DialogManager::fadeOutLoading();
    loginPlayerFromEsObject(reply.esob);
  };
  const auto failed = [this](DALCEvent& reply) {
    const bool mayRetry = reply.error() == ErrorCode::SERVER_MAINTENANCE;
    const auto dialog = showLoginError(reply.error(), {.closeApp = !mayRetry});
    if (mayRetry) dialog->once(DialogEvent::DIALOG_CLOSE, this, &Project::doLogin);
  };
  ask(CharacterDALC::doLoginPlatform(advertisingID, optout), this, loggedIn,
      {.keepLoading = true, .showError = false, .failed = failed});
}

bool Project::loginPlayerFromEsObject(const ServerObject& answer) {
  if (character_) PlayerSession::end();  // clears the data about the previous player

  try {
    const Ref<Character> character = Character::fromEsObject(answer);
    std::vector<int> missedMessages;
    if (answer.has(EsConstants::CHARACTER_HAS_MISSED_MESSAGES))
      missedMessages = answer.getIntegers(EsConstants::CHARACTER_HAS_MISSED_MESSAGES);
    ChatNotificationManager::missedMessages = missedMessages;

    setCharacter(character);
    return true;
  } catch (const std::exception& error) {
    Droskans::ERROR_HANDLER().trackError(error);
    failLogin(ErrorCode::LOGIN_ERROR);
    return false;
  }
}

// Opens the main screen for a player who has just logged in.
void Project::setCharacter(const Ref<Character>& character) {
  DialogBook::clearShownDialogs();
  character_ = character;
  Character::setCurrent(character);
  AchievementDALC::checkPending();

  rememberLogin(*character);
  character->on(CharacterEvent::NAME_CHANGE, this,
                [this] { Droskans::SAVE_STATE().setLastPlayerName(character_->name()); });
  trackLogin();

  openMenu();
  startServices(*character);
  showStaffWarnings(*character);
  AudioManager::unpauseMusic();
}

// Replaces the login windows with the main screen.
void Project::openMenu() {
  // Without a main screen, the container can only contain login windows.
  const bool hasLoginWindow = !menuScreen_ && !container_->empty();
  const double darkness = hasLoginWindow ? darknessOf(*container_->at(0)) : 0;
  clear();
  showLoginBackground(1 - darkness);  // keeps its brightness when the login window disappears

  menuScreen_ = make<MenuScreen>();
  menuScreen_->once(event::close, this, &Project::onMenuClosed);
  container_->add(menuScreen_);
  notification_ = make<GameNotification>();
  Droskans::CONTAINER()->addToLayer(notification_, GameContainer::LAYER_NOTIFICATION);
}

// Closes the main screen and all login windows without logging out.
void Project::clear() {
  const Ref<MenuScreen> menu = std::exchange(menuScreen_, nullptr);
  if (menu) {
    menu->off(event::close, this);  // this isn't a log-out, so don't call onMenuClosed()
    menu->remove();
  }
  Util::removeObject(std::exchange(notification_, nullptr));
  while (!container_->empty()) Util::removeObject(container_->at(0));
}

// Shows a background behind the title screen and the login windows, so that the screen doesn't fade
// to black.
void Project::showLoginBackground(double alpha) {
  if (!loginBackground_) {
    loginBackground_ = make<GameSprite>();
    loginBackground_->standAtCenter();
    addLoginBackground(*loginBackground_);
    insert(loginBackground_, 0);
  }
  loginBackground_->setAlpha(alpha);
  animate(loginBackground_, 0.5, {.alpha = 1});
}

void Project::onMenuClosed() {
  menuScreen_ = nullptr;
  clear();
  showLoginBackground();
  PlayerSession::end();
  Character::setCurrent(nullptr);
  character_ = nullptr;

  if (relog)
    logInAgain();
  else
    showEmailLogin();
}

void Project::logInAgain() {
  if (ServerPlugin::engine().connected())
    doLogin();
  else
    doConnect();
  relog = false;  // from now on, a lost connection is reported again
}

void Project::hide() { container_->detach(); }
void Project::show() { add(container_); }

void Project::hideMenu() {
  if (!menuScreen_) return;
  menuScreen_->detach();
  menuScreen_->setVisible(false);
}

void Project::showMenu() {
  if (!menuScreen_) return;
  container_->add(menuScreen_);
  menuScreen_->setVisible(true);
}

void Project::remove() {
  clear();
  PlayerSession::end();
  GameSprite::remove();
}
