/*
 * Runs a result window from its opening sound to its closing. Both buttons lead through close(),
 * which derived classes extend with onClosing(). The home button also dispatches an event on the
 * project.
 */
#include "ui/battle/ResultWindow.h"

#include "Droskans.h"
#include "Project.h"
#include "events/battle/BattleEvent.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "ui/utility/Effects.h"

ResultWindow::ResultWindow(const char* symbol, const char* sound) {
  Art::fill(*this, symbol);
  standAtCenter();
  addBG();
  AudioManager::playSound(sound);
  child("nextBtn").on(event::click, this, &ResultWindow::onNextClick);
  child("homeBtn").on(event::click, this, &ResultWindow::onHomeClick);

  // After a battle, the tutorial continues on the campaign page, so don't offer the home page.
  if (!player().railManager()->tutorialComplete()) {
    hideHome();
    Util::setGlow(&child("nextBtn"), true);
  }
}

void ResultWindow::onNextClick() {
  if (!canComplete_) return;
  AudioManager::playClick();
  close();
}

void ResultWindow::onHomeClick() {
  if (!canComplete_) return;
  AudioManager::playClick();
  close();
  // Comes after close(), so onClosing() has already run when listeners hear of it.
  Droskans::PROJECT()->dispatch(BattleEvent(BattleEvent::BATTLE_GO_HOME));
}

void ResultWindow::close() {
  // Cleared first, so a second click on either button returns early and can't close the window
  // twice.
  canComplete_ = false;
  tweenOut();
  disable();
  onClosing();
}
