#include "Droskans.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>
#include <nlohmann/json.hpp>

#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "model/adjust/AdjustController.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/character/Character.h"
#include "model/error/ErrorTracker.h"
#include "model/fabric/Fabric.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gamecenter/GameCenter.h"
#include "model/lang/LangBook.h"
#include "model/notifications/Notifications.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "runtime/device/Device.h"
#include "runtime/display/Window.h"
#include "runtime/net/WebRequest.h"
#include "runtime/render/Painter.h"
#include "runtime/storage/Files.h"
#include "ui/assets/AssetLoader.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/game/GameContainer.h"
#include "ui/game/SoftKeyboard.h"
#include "ui/landing/LandingScreen.h"
#include "ui/menu/MenuScreen.h"
#include "ui/social/SocialUtil.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/FPSCounter.h"
#include "ui/utility/Memory.h"
#include "utility/KeyCodes.h"
#include "utility/UntrustedJson.h"
#include "utility/UntrustedText.h"

namespace {

constexpr double settleDelay = 1000;      // milliseconds without a resize before the game starts
constexpr double pageTimeLimit = 20'000;  // milliseconds to wait for the web page's answer

struct Root : Object {
  std::unique_ptr<SaveState> saveState;
  Ref<Stage> stage;
  Ref<GameContainer> container;
  Ref<Project> project;
  Ref<FPSCounter> fpsCounter;
  Ref<TextField> debugger;
  Ref<Timer> settleTimer, pageTimeout;
  Weak<RevampedDialogWindow> exitQuestion;
  Rect bounds = Droskans::DEFAULT_BOUNDS;
  double stageScale = 1, screenScale = 1;
  bool disconnected = false;
};

Ref<Root>& root() {
  static auto* root = new Ref<Root>(make<Root>());
  return *root;
}

// Draws the title screen before it is shown.
void drawTitleAhead(double frameBudget) {
  if (Window::current() && !Window::current()->hidden()) LandingScreen::drawAhead(frameBudget);
}

// Shows the loading window later than usual, because the splash is still visible at first.
void showLoadingAfterSplash() {
  constexpr double duration = 0.5, delay = 1.5;  // seconds
  DialogManager::showLoading();
  Util::stopTween(LoadingWindow::shared());  // replace the fade that the window has started itself
  Util::fadeIn(LoadingWindow::shared(), duration, delay);
}

// Takes over the player's account in the social network, as reported by the web page.
void useSession(const UntrustedJson& session) {
  Launch launch = AppInfo::launch();
  launch.userID = session["userID"].text();
  launch.userToken = session["accessToken"].text();
  launch.userEmail = session["userEmail"].text();
  AppInfo::init(launch);
}

void showLoading(bool shown) {
  if (shown)
    DialogManager::showLoading();
  else
    DialogManager::hideLoading();
}

// Shows the error of a request. If the player wasn't waiting for the answer, the message waits
// until it doesn't interrupt them.
void showRequestError(int code, bool awaited) {
  if (awaited)
    DialogManager::showErrorCode(code);
  else
    DialogManager::whenUndisturbed(nullptr, [code] { DialogManager::showErrorCode(code); });
}

// Returns null if nobody is logged in.
const Character* loggedInPlayer() {
  const Project* project = Droskans::PROJECT();
  return project ? project->character() : nullptr;
}

// True if the player may log out with a key.
bool mayLogOut(const Character& player) {
  const bool isLocal = AppInfo::platform() == AppInfo::PLATFORM_LOCAL;
  return AppInfo::isWeb() && (isLocal || player.admin());
}

void openStaffWindow(int key, const Character& player) {
  const DialogManager::Openers& open = DialogManager::openers();
  if (key == KeyCodes::getKeyCode("F11"))
    DialogManager::showDialog(open.adminTools(player.adminLoggedIn()));
  if (key == KeyCodes::getKeyCode("F12")) DialogManager::showDialog(open.petViewer());
}

// True until the player has finished the opening tutorial.
bool isInTutorial(const Character& player) { return !player.railManager()->tutorialComplete(); }

// Called when the game goes to the background.
void onDeactivated() {
  AudioManager::pauseMusic();
  DroskansNative::instance().deactivate();
  Notifications::sendLocal();
}

void onActivated() {
  AudioManager::unpauseMusic();
  DroskansNative::instance().activate();
  Notifications::removeLocal();
}

// Calls a function each time this key is pressed.
void onKeyDown(std::string_view key, void (*act)()) {
  const int code = KeyCodes::getKeyCode(key);
  Droskans::STAGE()->on(event::keyDown, root(), [code, act](KeyEvent& event) {
    if (event.code == code) act();
  });
}

// Returns the size of the stage in the orientation in which the game is shown.
Point screenSize() {
  const double width = Droskans::STAGE()->stageWidth();
  const double height = Droskans::STAGE()->stageHeight();
  const double shorter = std::min(width, height);
  // On phones, the game is always in landscape. On desktops, it is never taller than wide.
  if (AppInfo::isMobile()) return {std::max(width, height), shorter};
  return {width, shorter};
}

// Returns the path of a new file for a screenshot.
std::filesystem::path newScreenshot(const std::filesystem::path& folder) {
  std::error_code error;  // ignored, because writing the file reports any error
  for (int number = 1;; ++number) {
    const auto file = folder / ("Screenshot" + std::to_string(number) + ".png");
    if (!std::filesystem::exists(file, error)) return file;
  }
}

}  // namespace

// Functions in capitals return objects and measurements that exist only once in the whole game.
Stage* Droskans::STAGE() { return root()->stage; }
GameContainer* Droskans::CONTAINER() { return root()->container; }
Project* Droskans::PROJECT() { return root()->project; }
Rect Droskans::BOUNDS() { return root()->bounds; }
Point Droskans::CENTER() { return root()->bounds.center(); }
double Droskans::STAGE_SCALE() { return root()->stageScale; }
double Droskans::SCREEN_SCALE() { return root()->screenScale; }
bool Droskans::DISCONNECTED() { return root()->disconnected; }
void Droskans::setDisconnected(bool disconnected) { root()->disconnected = disconnected; }

bool Droskans::ACTIVE() {
  if (!STAGE()) return true;  // the game hasn't started yet
  return STAGE()->active();
}

SaveState& Droskans::SAVE_STATE() {
  if (!root()->saveState) root()->saveState = std::make_unique<SaveState>();
  return *root()->saveState;
}

ErrorTracker& Droskans::ERROR_HANDLER() {
  static auto* tracker = new ErrorTracker;
  return *tracker;
}

void Droskans::enterStage(const Ref<Stage>& stage) {
  root() = make<Root>();
  root()->stage = stage;
  root()->container = make<GameContainer>();
  stage->add(root()->container);
  Loop::setFrameRate(30);
  updateBounds();

  // Register this listener first, so that all other listeners see the new bounds.
  stage->on(event::resize, root(), [] {
    if (root()->settleTimer) root()->settleTimer->restart();
    updateBounds();
  });
}

void Droskans::init(const Ref<Stage>& stage, const AppInfo::Parameters& parameters) {
  // Read the launch parameters first, because the settings depend on the content host.
  AppInfo::launch(parameters);
  enterStage(stage);
  ERROR_HANDLER().start();
  LangBook::init();
  setGraphics(SAVE_STATE().graphics());
  SAVE_STATE().setFullscreen(false);  // the game always starts in a window

  switch (AppInfo::platform()) {
    case AppInfo::PLATFORM_STANDALONE:
      // Only the web page around the game knows the player's account.
      return askPageForSession();
    case AppInfo::PLATFORM_FACEBOOK:
      // The launch parameters already contain the player's account.
      return fetchAccount();
    default:
      create();
  }
}

// Asks the surrounding web page for the player's account in the social network.
void Droskans::askPageForSession() {
  HostPage* page = Device::current().page;
  if (!page) return refuseStart();

  DialogManager::showLoadingWithoutTimeout();
  root()->pageTimeout = Timer::once(pageTimeLimit, root(), refuseStart);
  page->expect("loginStandalone", root(), [](const nlohmann::json& argument) {
    root()->pageTimeout->stop();
    DialogManager::clearDialogs();  // the timeout may have shown an error
    useSession(UntrustedJson(argument));
    fetchAccount();
  });
  page->call("getSession", nlohmann::json::array());
}

// Replaces the player's id with the one that the social network uses for all our games.
void Droskans::fetchAccount() {
  DialogManager::showLoading();
  SocialUtil::fetchBusinessToken(AppInfo::userToken(), root(), [](const std::string& id) {
    if (id.empty()) return refuseStart();
    Launch launch = AppInfo::launch();
    launch.userID = id;
    AppInfo::init(launch);
    create();
  });
}

// Reports that the player couldn't be identified, and offers to reload the page or exit the game.
void Droskans::refuseStart() {
  DialogManager::hideLoading();
  const char* caption = Device::current().page ? "Try Again" : "Close";
  showBlockingMessage(LangBook::lookupString("general", "error"),
                      LangBook::lookupString("error", "fb_error"), caption, close);
}

void Droskans::shutDown() {
  root()->endBonds();  // stop listening, so that the closed connection isn't reported
  if (PROJECT()) PROJECT()->remove();
  DialogManager::clearDialogs();
  CONTAINER()->remove();
  ServerPlugin::engine().close();
  Character::setCurrent(nullptr);
  Device::close();
  root() = make<Root>();
}

void Droskans::updateBounds() {
  // Each side of the screen allows another scale. At the smaller one, the default bounds fit.
  const Point screen = screenSize();
  const double scaleX = screen.x / DEFAULT_BOUNDS.width;
  const double scaleY = screen.y / DEFAULT_BOUNDS.height;
  root()->stageScale = std::min(scaleX, scaleY);

  // The side with the larger scale has room left, so extend the bounds there.
  const double extensionX = std::max(scaleX / scaleY, 1.0);
  const double extensionY = std::max(scaleY / scaleX, 1.0);
  root()->screenScale = std::max(extensionX, extensionY);
  root()->bounds = {0, 0, DEFAULT_BOUNDS.width * extensionX, DEFAULT_BOUNDS.height * extensionY};

  CONTAINER()->setScale(STAGE_SCALE());
  CONTAINER()->setClip(BOUNDS());  // backgrounds are larger than the screen
  Painter::shared().setStageScale(STAGE_SCALE());
}

// Creates everything that the game needs, and opens the title screen once the window has settled.
void Droskans::create() {
  listenToStage();
  GameAnalytics::instance().init();
  ServerPlugin::init(AppInfo::platform(), AppInfo::SECRET_HEX());
  listenToServer();
  askHooks() = {.loading = showLoading, .showErrorCode = showRequestError};

  SAVE_STATE().setLogins(SAVE_STATE().logins() + 1);
  GameCenter::create();
  if (AppInfo::isMobile()) initNative();
  AudioManager::init();

  showLoadingAfterSplash();
  root()->settleTimer = Timer::once(settleDelay, root(), onWindowSettled);
  drawTitleAhead(Painter::PLAYER_FRAME_BUDGET);
}

void Droskans::listenToStage() {
  Root* owner = root();
  STAGE()->on(event::deactivate, owner, onDeactivated);
  STAGE()->on(event::activate, owner, onActivated);

  STAGE()->on(event::keyUp, owner, [](KeyEvent& event) { onKeyUp(event.code); });
  if (AppInfo::isMobile()) SoftKeyboard::makeRoomIn(*CONTAINER());
  if (AppInfo::isDesktop()) onKeyDown("ESC", exitGame);

  // On desktops, F1 is the back key. Android's own back key has the same code.
  const bool hasBackKey = AppInfo::isDesktop() || AppInfo::platform() == AppInfo::PLATFORM_ANDROID;
  if (hasBackKey) onKeyDown("F1", onBack);
}

void Droskans::listenToServer() {
  Root* owner = root();
  ServerPlugin::engine().on(event::connectionClosed, owner, [] { doConnectionClosed(); });
  ServerPlugin::engine().on(event::unreachable, owner,
                            [] { doConnectionClosed("Unable to connect to server"); });
  // `silence` is dispatched before the game disconnects from a server that has stopped responding.
  // End a relog first, because doConnectionClosed() wouldn't show an error during a relog.
  ServerPlugin::engine().on(event::silence, owner, endRelog);
  GameDALC::on(GameDALCEvent::XML_UPDATE, owner, onDataUpdate);
}

// Called once after the start, when the window hasn't been resized for a second.
void Droskans::onWindowSettled() {
  root()->settleTimer = nullptr;

  // Finish drawing the title screen now, so that it is sharp from its first frame.
  drawTitleAhead(INFINITY);
  if (Portal* portal = AppInfo::kongregate()) portal->connect();
  if (AppInfo::isMobile())
    checkNetwork();
  else
    startSession();
}

void Droskans::initNative() {
  DroskansNative::instance().init(AppInfo::live());
  DroskansNative::instance().registerPush();
  AdjustController::init();
  Fabric::init();
  Notifications::init();
  if (SharingLibrary* sharing = Device::current().sharing) sharing->init(AppInfo::FB_APP_ID());
  GameCenter::signIn(false);
}

void Droskans::checkNetwork() {
  DialogManager::showLoading();
  WebRequest::forgetConnections();
  probeAddress(AppInfo::PROBE_URL(), root(), [](bool reachable) {
    if (reachable) return startSession();

    DialogManager::hideLoading();
    showBlockingMessage(LangBook::lookupString("droskans", "connection_error_title"),
                        LangBook::lookupString("droskans", "connection_error_msg"), "Try Again",
                        checkNetwork);
  });
}

void Droskans::startSession(bool showTitle) {
  const auto project = make<Project>(showTitle);
  root()->project = project;
  CONTAINER()->addToLayer(project, GameContainer::LAYER_PROJECT);
}

void Droskans::endRelog() {
  if (PROJECT()) PROJECT()->relog = false;
}

void Droskans::doConnectionClosed(const std::string& message) {
  const bool logsInAgain = PROJECT() && PROJECT()->relog;
  if (DISCONNECTED() || logsInAgain) return;

  KeepAlive keep;  // the caller may belong to the session that ends here
  if (PROJECT()) PROJECT()->remove();
  setDisconnected(true);
  forgetRequests();
  DialogManager::clearDialogs();
  showBlockingMessage(LangBook::lookupString("general", "error"), message, "Reconnect", reconnect);
  Util::runGarbageCollection();

  // A phone game in the background exits instead of waiting for the player.
  const bool isInBackground = AppInfo::isMobile() && !ACTIVE();
  if (isInBackground) close();
}

void Droskans::showBlockingMessage(const std::string& title, const std::string& message,
                                   const char* caption, void (*go)()) {
  const auto dialog = make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, title, message);
  Util::setButtonText(dialog->closeBtn(), caption);
  addLoginBackground(*dialog);
  dialog->once(DialogEvent::DIALOG_CLOSE, root().get(), go);
  DialogManager::showDialog(dialog, nullptr,
                            {.force = true, .layer = GameContainer::LAYER_WARNINGS});
}

void Droskans::reconnect() {
  setDisconnected(false);
  WebRequest::forgetConnections();
  AssetLoader::clearFailures();
  constexpr bool showTitle = false;
  startSession(showTitle);
}

void Droskans::onDataUpdate() {
  endRelog();
  // The player's purchase counters belong to bundles of the old game data.
  if (Character* player = Character::current()) player->setBundles(nullptr);

  ServerPlugin::disconnect();
  DialogManager::clearDialogs();
  showBlockingMessage(LangBook::lookupString("droskans", "game_updated_title"),
                      LangBook::lookupString("droskans", "game_updated_msg"), "Reconnect",
                      reconnect);
}

void Droskans::onKeyUp(int code) {
  if (code == KeyCodes::getKeyCode("F8")) takeScreenshot();

  const Character* player = loggedInPlayer();
  if (!player) return;
  if (player->admin()) openStaffWindow(code, *player);

  MenuScreen* menu = PROJECT()->menuScreen();
  const bool isLogOutKey = code == KeyCodes::getKeyCode("F9");
  if (!isLogOutKey || !menu || !mayLogOut(*player)) return;

  // Logging out during a battle would lose it, so F9 only acts as the back key there. The opening
  // tutorial ignores the back key, so F9 always logs out there.
  const bool couldLoseBattle = menu->battleScreen() && !isInTutorial(*player);
  if (couldLoseBattle)
    onBack();
  else
    menu->doLogout();
}

// Closes the topmost window. If there is none, leaves the page or asks whether to exit the game.
// Does nothing during a transition or the opening tutorial.
void Droskans::onBack() {
  const bool inTransition = !CONTAINER()->getLayer(GameContainer::LAYER_TRANSITION).empty();
  const Character* player = loggedInPlayer();
  const bool inTutorial = player && isInTutorial(*player);
  if (inTransition || inTutorial) return;

  const bool closedWindow = DialogManager::goBack();
  if (closedWindow) return;
  if (PROJECT() && PROJECT()->menuScreen()) PROJECT()->menuScreen()->doBack();
}

// Asks whether to exit the game. If the question is already open, closes it instead, unless another
// window covers it.
void Droskans::exitGame() {
  RevampedDialogWindow* openQuestion = root()->exitQuestion.get();
  if (openQuestion && openQuestion->stage()) {
    const bool isCovered = DialogManager::getLastDialog() != openQuestion;
    if (!isCovered) openQuestion->remove();
    return;
  }

  const auto question = make<RevampedDialogWindow>(
      RevampedDialogWindow::TYPE_YES_NO, LangBook::lookupString("droskans", "exit_game_title"),
      LangBook::lookupString("droskans", "exit_game_msg", AppInfo::GAME_NAME()));
  question->on(DialogEvent::DIALOG_YES, root().get(), [] { close(); });
  root()->exitQuestion = question;
  DialogManager::showOn(GameContainer::LAYER_WARNINGS, question);
}

void Droskans::close() {
  if (HostPage* page = Device::current().page) return page->reload();
  DroskansNative::instance().exit();
  STAGE()->dispatch(event::close);
  if (Window::current()) Window::current()->close();
}

void Droskans::toggleFullscreen(bool on) {
  if (Window::current()) Window::current()->setFullscreen(on);
}

void Droskans::setGraphics(const std::string& quality) {
  const bool isLow = sameIgnoringCase(quality, "low");
  const bool isMedium = sameIgnoringCase(quality, "medium");
  Painter::shared().setSmoothEdges(!isLow && !isMedium);
}

Ref<Pixels> Droskans::getScreenshot() { return Window::current()->screenshot(); }

void Droskans::takeScreenshot() {
  const Ref<Pixels> picture = getScreenshot();
  if (!picture) return;

  const std::filesystem::path folder = Files::userPictures();
  const std::filesystem::path file = newScreenshot(folder);
  const auto bytes = picture->encodePng();
  try {
    Files::write(file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  } catch (const std::exception&) {
    return DialogManager::showError(
        LangBook::lookupString("droskans", "screenshot_error", Util::escapeHTML(folder.string())));
  }
  DialogManager::showSuccess(
      LangBook::lookupString("droskans", "screenshot", Util::escapeHTML(file.string())));
}

void Droskans::toggleFPS() {
  Ref<FPSCounter>& counter = root()->fpsCounter;
  if (counter) {
    counter->setVisible(!counter->visible());
    return;
  }

  counter = make<FPSCounter>();
  counter->setScale(STAGE_SCALE());
  STAGE()->add(counter);
}

void Droskans::debug(const std::string& text) {
  Ref<TextField>& field = root()->debugger;
  if (!field) {
    field = make<TextField>();
    field->setFormat({.size = 20, .leading = 8});
    field->setBackground(0x000000);
    field->setAutoSize(TextField::AutoSize::left);
    CONTAINER()->addToLayer(field, GameContainer::LAYER_DEBUG);
  }
  field->setHtmlText(text);
}
