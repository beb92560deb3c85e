#pragma once

class RevampedPreBattleSelectWindow;

// The last lesson of the opening tutorial, over the team editor of the fourth battle. The editor
// reports the step itself.
void onClickPBSTutorial(RevampedPreBattleSelectWindow& window);
