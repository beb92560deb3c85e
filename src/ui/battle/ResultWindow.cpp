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
  for (const bool home : {false, true})
    child(home ? "homeBtn" : "nextBtn").on(event::click, this, [this, home] {
      if (!canComplete_) return;
      AudioManager::playClick();
      close();
      if (home) Droskans::PROJECT()->dispatch(BattleEvent(BattleEvent::BATTLE_GO_HOME));
    });
  if (player().railManager()->tutorialComplete()) return;
  hideHome();
  Util::setGlow(&child("nextBtn"), true);
}

void ResultWindow::close() {
  canComplete_ = false;
  tweenOut();
  disable();
  onClosing();
}
