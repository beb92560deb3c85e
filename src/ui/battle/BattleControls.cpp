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

constexpr double NO_COMPLETES_SPEEDS[] = {1}, PLAYER_SPEEDS[] = {1, 0.5, 0.33},
                 ADMIN_SPEEDS[] = {1, 0.5, 0.33, 0.25, 0.2, 0.1, 0.05, 0.025};

bool hasEarnedAutoPlay() {
  return player().zones()->storyWins(ZONE_AUTO_PLAY_UNLOCK, VariableBook::autoPlayUnlock()) > 0;
}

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
  autoPlayLooks_[0] = child<StateButton>("autoPlayBtn").state(StateButton::up);
  autoPlayLooks_[1] = child<StateButton>("autoPlayOnBtn").state(StateButton::up);
  child("autoPlayOnBtn").detach();

  const bool offered = type_ != TYPE_NODE || hasEarnedAutoPlay();
  for (const char* piece : {"autoPlayBtn", "battleSpeedBtn", "containerUpperLeft"})
    child(piece).setVisible(offered);
  speeds_ = NO_COMPLETES_SPEEDS;
  if (offered) speeds_ = PLAYER_SPEEDS;
  if (offered && player().admin()) speeds_ = ADMIN_SPEEDS;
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

void BattleScreen::checkAutoPlay() {
  auto& button = child<StateButton>("autoPlayBtn");
  const bool on = Droskans::SAVE_STATE().autoPlay() && button.visible();
  button.setState(StateButton::up, autoPlayLooks_[on]);
  Util::setGlow(&button, on);

  // The server always plays the turn of a stunned pet.
  const BattlePet* pet = me_->currentPet();
  const bool stunned = pet && pet->getBuffWithEffectType(SkillEffectRef::TYPE_STUN);
  if ((on || stunned) && canSelectPet() && plugin_->isIdle()) plugin_->doAutoPlay();
}

void BattleScreen::toggleBattleSpeed() {
  if (speedLocked_) {
    Droskans::SAVE_STATE().setAutoPlay(false);
    return showLock("battle_speed", ZONE_BATTLE_SPEED_UNLOCK);
  }
  speedIndex_ = (speedIndex_ + 1) % speeds_.size();
  player().setBattleSpeed(speeds_[speedIndex_]);
  updateBattleSpeed();
}

void BattleScreen::updateBattleSpeed() {
  const double speed = speeds_[speedIndex_];
  Util::setButtonText(child<StateButton>("battleSpeedBtn"), decimal(roundHalfUp(1 / speed)) + "x");
  speed_ = speed * VariableBook::battleSpeed();
}

void BattleScreen::setCurrentBattleSpeed(double speed) {
  speedIndex_ = 0;
  updateBattleSpeed();
  speed_ = speed;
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

void BattleScreen::toggleLog() { log_->parent() ? log_->detach() : insert(log_, count()); }

void BattleScreen::onBack() { log_->parent() ? log_->detach() : doQuit(); }

void BattleScreen::doQuit() {
  BattleOutcome& outcome = plugin_->outcome();
  // Open the victory window if the player has won but the window never appeared.
  if (outcome.battleComplete() && !outcome.defeated() && outcome.windowShouldBeCreated() &&
      plugin_->isIdle() && !DialogManager::hasPopup() && !completed_) {
    Droskans::ERROR_HANDLER().trackErrorEvent(
        ErrorLog::BATTLE_ERROR,
        "Player has won the battle, but the victory screen never displayed.");
    if (!outcome.createVictoryScreen(false)) complete();
    return;
  }
  if (!canSelectPet() || plugin_->autoPlayPending()) return;

  const auto window = make<RevampedOptionsWindow>(OptionsWindow::TYPE_BATTLE);
  StateButton* quit = &window->optionsWindow().supportBtn();
  Util::setButtonText(*quit, "Quit");
  const TutorialRail* rail = player().railManager()->getActiveRail();
  Util::enableButton(quit,
                     !rail || rail->railID() > TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL);
  quit->on(event::click, this, [this, window = window.get()] {
    askToQuit();
    window->remove();
  });
  window->on(event::close, this, &BattleScreen::updateChat);
  DialogManager::showDialog(window);
}

void BattleScreen::askToQuit() {
  const auto question = DialogManager::ask(LangBook::lookupString("battle", "quit_title"),
                                           LangBook::lookupString("battle", "quit_msg"), this,
                                           [this] { plugin_->doConcede(); });
  question->on(DialogEvent::DIALOG_NO, this, &BattleScreen::doQuit);
}

void BattleScreen::checkRevive() {
  if (std::exchange(offersRevive_, true)) return;  // the server repeats the offer after a reconnect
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

void BattleScreen::reviveStatus(int errorCode) {
  offersRevive_ = false;
  DialogManager::hideLoading();
  if (errorCode > 0) {
    checkRevive();
    DialogManager::showErrorCode(errorCode);
  } else if (playerWaves_) {
    playerWaves_->setCurrWave(0);  // the first team fights next
  }
}
