#include "ui/tutorial/Steps.h"

#include "model/character/Character.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/zone/ZoneBook.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/menu/MenuScreen.h"

namespace Steps {

MenuScreen& menu() { return *MenuScreen::current(); }

TutorialRailManager& rails() { return *Character::current()->railManager(); }

void report(int rail, int step) {
  if (Character::current() && !rails().isRailCompleted(rail))
    rails().getRail(rail)->sendTutorialStepCompleteMessage(step);
}

void loadPage(int page) {
  if (!menu().visible()) menu().wipeIn();
  menu().setPage(page);
}

void openStarterZone() {
  if (!menu().zoneWindow()) menu().openZoneWindow(ZoneBook::getStarterZone());
}

static const bool entered = [] {
  TutorialRail::services = {.showQuestPage = [] { loadPage(Page::PAGE_QUEST); },
                            .removeOracle = Oracle::removeOracle,
                            .trackEventOnce = GameAnalytics::trackOnce};
  TutorialRail::setAction(MAIN, TutorialRail::STORY_PANEL_STEP_ID,
                          TutorialAction::on<DialogPopup>(DialogPopup::loadTutorialDialogPopup,
                                                          DialogPopup::doStoryStep));
  TutorialAction name = TutorialAction::on<MenuScreen>(
      MenuScreen::createNamePopup, [](MenuScreen*) { MenuScreen::createNamePopup(); });
  name.find = MenuScreen::current;
  TutorialRail::setAction(MAIN, TutorialRail::NAME_PANEL_STEP_ID, name);
  return true;
}();

}  // namespace Steps
