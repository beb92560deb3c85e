#pragma once

#include "model/tutorial/TutorialRailManager.h"
#include "ui/tutorial/OracleOverlay.h"

class MenuScreen;

// Shared functions of the opening tutorial's scripts in BattleSteps.cpp, CampaignSteps.cpp and
// HomeSteps.cpp.
namespace Steps {

constexpr int MAIN_RAIL = TutorialRailManager::TUTORIAL_RAIL,
              SECOND_RAIL = TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL;
constexpr int SUMMON_JOB = 4;  // the quest that the free summon completes

MenuScreen& menu();
TutorialRailManager& rails();
// Reports a completed step to the server.
void report(int rail, int step);
// Reports a step, and shows the loading window until the server has confirmed it.
void reportAndWait(int rail, int step);

// Opens a page. Right after login, this also reveals the main screen.
void loadPage(int page);
// Opens the window of the first zone, unless a zone's window is already open.
void openStarterZone();
// Points an arrow at the next battle on the map.
void pointAtNextBattle();

}  // namespace Steps
