#pragma once

#include "model/tutorial/TutorialRailManager.h"
#include "ui/tutorial/OracleOverlay.h"

class MenuScreen;

// What the scripts of the opening tutorial share. They are in BattleSteps.cpp, CampaignSteps.cpp
// and HomeSteps.cpp, and enter themselves with the rails when the program starts.
namespace Steps {

constexpr int MAIN = TutorialRailManager::TUTORIAL_RAIL,
              BATTLE_THREE = TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL;
constexpr int SUMMON_JOB = 4;  // the quest that the free summon finishes

MenuScreen& menu();
TutorialRailManager& rails();
// With `waitFor` the player can't wander off before the next step begins.
void report(int rail, int step, bool waitFor = false);

// Turns to a page. Right after the log-in, a wipe brings the main screen in.
void loadPage(int page);
// The window of the first zone on the map, unless that of a zone is open.
void openStarterZone();
// Leads over the map to the battle that comes next, by an arrow alone.
void pointAtNextBattle();

}  // namespace Steps
