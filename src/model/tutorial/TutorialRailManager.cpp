/*
 * Owns the player's rails and decides which of them continues. The constructor builds them from
 * the login answer, sends their steps back to the server and then subscribes to status updates.
 * Screens call continueTutorialRail() when they are shown, and confirmations from the server are
 * passed to the rail they name, which moves on by itself.
 */
#include "model/tutorial/TutorialRailManager.h"

#include "dalcs/CharacterDALC.h"
#include "model/zone/Zones.h"

using namespace EsConstants;

// The second rail can only start after this victory.
static bool mustWinBattleThree(const TutorialRail& rail, const Zones& progress) {
  if (rail.railID() != TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL) return false;
  return progress.storyWins(TutorialRail::ZONE_ONE, TutorialRail::BATTLE_THREE) <= 0;
}

// One slot more than the highest id lets a rail's id serve as its index. Slot 0 stays null, as
// does the slot of a rail that the answer leaves out.
TutorialRailManager::TutorialRailManager(const ServerObject& answer)
    : tutorialRails_(TUTORIAL_STORY_GUILD_RAIL + 1) {
  for (const ServerObject& state : answer.getObjects(TUTORIAL_ALL_RAILS)) {
    if (state.empty()) continue;
    const int rail = state.getInteger(RAIL_ID);
    if (rail >= TUTORIAL_RAIL && rail <= TUTORIAL_STORY_GUILD_RAIL)
      tutorialRails_[rail] = make<TutorialRail>(state);
  }
  sendStepsToServer();
  CharacterDALC::on(CharacterDALCEvent::UPDATE_TUTORIAL_STATUS, this,
                    &TutorialRailManager::onTutorialStepCompleted);
}

void TutorialRailManager::sendStepsToServer() const {
  std::vector<ServerObject> info;
  for (const auto& rail : tutorialRails_)
    if (rail) info.push_back(rail->toEsob());
  CharacterDALC::doSendRailInfo(ServerObject().setObjects(TUTORIAL_ALL_RAILS, std::move(info)));
}

bool TutorialRailManager::homePageUnlocked() const {
  if (tutorialComplete()) return true;
  const TutorialRail* rail = getRail(BATTLE_THREE_TRIGGERED_RAIL);
  // `rail` can't be null here, because tutorialComplete() is true for a rail that doesn't exist.
  return rail->getStepByStepID(TutorialRail::BACK_HOME_STEP_ID)->isCompleted;
}

bool TutorialRailManager::isRailCompleted(int rail) const {
  return !getRail(rail) || getRail(rail)->isCompleted();
}

TutorialRail* TutorialRailManager::getRail(int rail) const {
  const bool isValid = rail >= 0 && rail < std::ssize(tutorialRails_);
  return isValid ? tutorialRails_[rail].get() : nullptr;
}

TutorialRail* TutorialRailManager::getActiveRail() const {
  // Goes by ascending id, so an unfinished opening rail comes before the later ones.
  for (const auto& rail : tutorialRails_)
    if (rail && !rail->isCompleted()) return rail.get();
  return nullptr;
}

bool TutorialRailManager::loadNextStep(const Zones& progress) {
  TutorialRail* rail = getActiveRail();
  if (!rail) return false;
  if (!mustWinBattleThree(*rail, progress)) return rail->loadNextStep();

  // The player finds the battle on the map.
  if (!TutorialRail::services.doLoadZonePageInTutorial) return false;
  TutorialRail::services.doLoadZonePageInTutorial();
  return true;
}

void TutorialRailManager::continueTutorialRail(DisplayObject* screen) {
  TutorialRail* rail = getActiveRail();
  // Passes the screen on only if some remaining step belongs to it; doNextStep() then checks
  // whether that is the next step.
  if (rail && !rail->hasCompletedGivenTutorialForScreen(screen)) rail->doNextStep(screen);
}

void TutorialRailManager::onTutorialStepCompleted(DALCEvent& message) {
  const ServerObject& esob = message.esob;
  if (!esob.has(RAIL_ID)) return;
  TutorialRail* rail = getRail(esob.getInteger(RAIL_ID));
  if (!rail) return;

  // A message with a step confirms just that step, even if it also has the completion field. For
  // that field only its presence counts, not its value.
  if (esob.has(TUTORIAL_STEP))
    rail->onStepCompleted(esob.getInteger(TUTORIAL_STEP));
  else if (esob.has(TUTORIAL_IS_COMPLETED))
    rail->onCompleted();
}
