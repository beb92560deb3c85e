// Implements the buttons of BattleScreen, and the offer to revive the team.

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorTracker.h"
#include "model/lang/LangBook.h"
#include "model/skill/SkillBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Numbers.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleRevivePopup.h"
#include "ui/battle/BattleScreen.h"
#include "ui/dialog/DialogManager.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuScreen.h"
#include "ui/options/RevampedOptionsWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

// Zones named in the messages for the locked buttons. Zone 1 actually unlocks both buttons.
constexpr int ZONE_AUTO_PLAY_UNLOCK = 1, ZONE_BATTLE_SPEED_UNLOCK = 2;

// Factors for all durations, so 0.5 is twice as fast.
constexpr double NO_COMPLETES_SPEEDS[] = {1};  // for battles in which the player can't choose
constexpr double PLAYER_SPEEDS[] = {1, 0.5, 0.33};
constexpr double ADMIN_SPEEDS[] = {1, 0.5, 0.33, 0.25, 0.2, 0.1, 0.05, 0.025};

bool hasEarnedAutoPlay() {
  return player().zones()->storyWins(ZONE_AUTO_PLAY_UNLOCK, VariableBook::autoPlayUnlock()) > 0;
}

// True during the first two rails of the tutorial, whose battles can't be quit.
bool isInOpeningTutorial() {
  const TutorialRail* rail = player().railManager()->getActiveRail();
  return rail && (rail->railID() == TutorialRailManager::TUTORIAL_RAIL ||
                  rail->railID() == TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL);
}

// Shows that a button is locked. `text` is the key of a message that names the zone.
void showLock(const char* text, int zoneID) {
  const auto zone = ZoneBook::lookup(zoneID);
  DialogManager::showError(LangBook::lookupString("error", text, zone ? zone->name() : ""));
}

}  // namespace

void BattleScreen::initControls() {
  Util::onClick(child("quitBtn"), this, &BattleScreen::doQuit);
  Util::onClick(child("battleSpeedBtn"), this, &BattleScreen::toggleBattleSpeed);
  Util::onClick(child("logBtn"), this, &BattleScreen::toggleLog);
  Util::onClick(child("autoPlayBtn"), this, &BattleScreen::toggleAutoPlay);
  Util::onClick(child("chatBtn"), this, &BattleScreen::openChat);
  listenForBack([this] { onBack(); });
  initAutoplay();
  updateChat();
}

void BattleScreen::initAutoplay() {
  Droskans::SAVE_STATE().setAutoPlay(false);

  // The second button only provides the look of the first one while auto-play is on.
  autoPlayOffLook_ = child<StateButton>("autoPlayBtn").state(StateButton::up);
  autoPlayOnLook_ = child<StateButton>("autoPlayOnBtn").state(StateButton::up);
  child("autoPlayOnBtn").detach();

  const bool offered = type_ != TYPE_NODE || hasEarnedAutoPlay();
  for (const char* piece : {"autoPlayBtn", "battleSpeedBtn", "containerUpperLeft"})
    child(piece).setVisible(offered);
  initBattleSpeeds(offered);
}

// Restores the player's speed, or the speed closest to it. If `offered` is false, the battle runs
// at normal speed.
void BattleScreen::initBattleSpeeds(bool offered) {
  if (!offered)
    speeds_ = NO_COMPLETES_SPEEDS;
  else if (player().admin())
    speeds_ = ADMIN_SPEEDS;
  else
    speeds_ = PLAYER_SPEEDS;

  const auto distance = [this](double speed) { return std::abs(speed - previousSpeed_); };
  speedIndex_ = std::ranges::min_element(speeds_, {}, distance) - speeds_.begin();
  updateBattleSpeed();
}

void BattleScreen::lockAutoplay() {
  Droskans::SAVE_STATE().setAutoPlay(false);
  checkAutoPlay();
  autoPlayLocked_ = true;
  Util::adjustColor(&child("autoPlayBtn"), 0.5);
  lockBattleSpeed();
}

void BattleScreen::lockBattleSpeed() {
  speeds_ = NO_COMPLETES_SPEEDS;
  speedIndex_ = 0;
  updateBattleSpeed();
  speedLocked_ = true;
  Util::adjustColor(&child("battleSpeedBtn"), 0.5);
}

void BattleScreen::toggleAutoPlay() {
  if (autoPlayLocked_) return showLock("auto_play", ZONE_AUTO_PLAY_UNLOCK);
  Droskans::SAVE_STATE().setAutoPlay(!Droskans::SAVE_STATE().autoPlay());
  checkAutoPlay();
}

// Updates the button, and lets the server play the player's turn if necessary.
void BattleScreen::checkAutoPlay() {
  auto& button = child<StateButton>("autoPlayBtn");
  const bool on = Droskans::SAVE_STATE().autoPlay() && button.visible();
  button.setState(StateButton::up, on ? autoPlayOnLook_ : autoPlayOffLook_);
  Util::setGlow(&button, on);

  // The server always plays the turn of a stunned pet.
  const BattlePet* pet = me_->currentPet();
  const bool stunned = pet && pet->getBuffWithEffectType(SkillEffectRef::TYPE_STUN);
  const bool canMove = canSelectPet() && plugin_->isIdle();
  if (canMove && (on || stunned)) plugin_->doAutoPlay();
}

void BattleScreen::toggleBattleSpeed() {
  if (speedLocked_) {
    Droskans::SAVE_STATE().setAutoPlay(false);  // a click on the locked button also ends auto-play
    return showLock("battle_speed", ZONE_BATTLE_SPEED_UNLOCK);
  }

  speedIndex_ = (speedIndex_ + 1) % speeds_.size();
  player().setBattleSpeed(speeds_[speedIndex_]);
  updateBattleSpeed();
}

void BattleScreen::updateBattleSpeed() {
  const double factor = speeds_[speedIndex_];
  const double timesFaster = roundHalfUp(1 / factor);
  Util::setButtonText(child<StateButton>("battleSpeedBtn"), decimal(timesFaster) + "x");
  durationFactor_ = factor * VariableBook::battleSpeed();
}

void BattleScreen::setCurrentBattleSpeed(double durationFactor) {
  // The button returns to normal speed, too.
  speedIndex_ = 0;
  updateBattleSpeed();
  durationFactor_ = durationFactor;
}

void BattleScreen::openChat() {
  if (const MenuScreen* menu = MenuScreen::current()) Util::click(&menu->chatButton());
  updateChat();
}

void BattleScreen::updateChat() {
  const SaveState& settings = Droskans::SAVE_STATE();
  child("chatBtn").setVisible(VariableBook::chatEnabled() && settings.battleMessages() &&
                              !settings.tooYoungToChat());
}

void BattleScreen::toggleLog() {
  if (log_->parent())
    log_->detach();
  else
    insert(log_, count());
}

void BattleScreen::onBack() {
  if (log_->parent())
    log_->detach();
  else
    doQuit();
}

void BattleScreen::doQuit() {
  if (lacksVictoryWindow())
    recoverFromMissingVictoryWindow();
  else if (canSelectPet() && !plugin_->autoPlayPending())
    showPauseWindow();
}

// True if the player has won, but nothing on the screen leads out of the battle.
bool BattleScreen::lacksVictoryWindow() const {
  const BattleOutcome& outcome = plugin_->outcome();
  const bool won = outcome.battleComplete() && !outcome.defeated();
  const bool windowIsPending = !outcome.windowShouldBeCreated() || !plugin_->isIdle();
  return won && !windowIsPending && !DialogManager::hasPopup() && !completed_;
}

void BattleScreen::recoverFromMissingVictoryWindow() {
  Droskans::ERROR_HANDLER().trackErrorEvent(
      ErrorLog::BATTLE_ERROR, "Player has won the battle, but the victory screen never displayed.");
  const bool shown = plugin_->outcome().createVictoryScreen({.bossDelay = false});
  if (!shown) complete();
}

void BattleScreen::showPauseWindow() {
  const auto window = make<RevampedOptionsWindow>(OptionsWindow::TYPE_BATTLE);
  window->on(event::close, this, &BattleScreen::updateChat);
  addQuitButton(*window);
  DialogManager::showDialog(window);
}

// Lets the player quit the battle in the window with the settings. During a battle, its support
// button is a red button without a function of its own.
void BattleScreen::addQuitButton(RevampedOptionsWindow& window) {
  StateButton* quit = &window.optionsWindow().supportBtn();
  Util::setButtonText(*quit, "Quit");
  Util::enableButton(quit, !isInOpeningTutorial());
  quit->on(event::click, this, [this, &window] {
    askToQuit();
    window.remove();
  });
}

void BattleScreen::askToQuit() {
  const auto question = DialogManager::ask(LangBook::lookupString("battle", "quit_title"),
                                           LangBook::lookupString("battle", "quit_msg"), this,
                                           [this] { plugin_->doConcede(); });
  question->on(DialogEvent::DIALOG_NO, this, &BattleScreen::doQuit);
}

// Offers to revive the team. The offer lasts until reviveStatus() receives the server's answer, or
// until the player declines.
void BattleScreen::checkRevive() {
  if (offersRevive_) return;  // the server repeats the offer after a time-out
  offersRevive_ = true;

  const auto offer = make<BattleRevivePopup>();
  offer->once(event::select, this, [this] {
    DialogManager::showLoading();
    Droskans::SAVE_STATE().setAutoPlay(false);
    plugin_->doReviveBuy();
  });
  offer->once(BattleRevivePopup::CANCEL, this, [this] {
    offersRevive_ = false;
    plugin_->doConcede();
  });
  DialogManager::showDialog(offer);
  offer->letClicksThrough();  // the player may be clicking on an opponent
}

// Handles the server's answer after the player has asked to revive the team. `errorCode` is 0 if
// the team has been revived.
void BattleScreen::reviveStatus(int errorCode) {
  offersRevive_ = false;
  DialogManager::hideLoading();
  if (errorCode > 0) {
    checkRevive();  // lets the player try again
    DialogManager::showErrorCode(errorCode);
  } else if (playerWaves_) {
    playerWaves_->setCurrWave(0);  // becomes 1 when the first team returns
  }
}
