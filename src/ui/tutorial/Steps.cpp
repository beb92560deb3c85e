#include "ui/tutorial/Steps.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/job/Jobs.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/zone/RevampedZoneWindow.h"

namespace Steps {

MenuScreen& menu() { return *MenuScreen::current(); }

TutorialRailManager& rails() { return *player().railManager(); }

// Postpones celebrations until after the free summon, so that they don't interrupt the guide.
static const bool holdsNews = holdNewsWhile(
    [] { return !rails().tutorialComplete() && !player().jobs()->isJobComplete(SUMMON_JOB); });

void report(int rail, int step, bool waitFor) {
  if (Character::current() && !rails().isRailCompleted(rail))
    rails().getRail(rail)->sendTutorialStepCompleteMessage(step, waitFor);
}

void loadPage(int page) {
  if (!menu().visible()) menu().wipeIn();
  menu().setPage(page);
}

void openStarterZone() {
  menu().setPage(Page::PAGE_QUEST);
  if (!menu().zoneWindow()) RevampedZoneWindow::open(ZoneBook::getStarterZone());
}

namespace {

// Shows why a tutorial step couldn't be reported, and tries again when the player closes the
// message.
void onReportFailed(int error, const Object* owner, std::function<void()> again) {
  if (Droskans::DISCONNECTED()) return;
  if (const Ref<RevampedDialogWindow> message = DialogManager::showErrorCode(error))
    message->once(event::close, owner, [=] { Loop::nextFrame(owner, again); });
}

// Starts the second part of the tutorial when the server confirms the end of the first one, unless
// a battle is still open.
void awaitSecondRail(MenuScreen& screen) {
  CharacterDALC::on(
      CharacterDALCEvent::UPDATE_TUTORIAL_STATUS, &screen, [&screen](DALCEvent& message) {
        if (message.esob.has(EsConstants::TUTORIAL_IS_COMPLETED) &&
            message.esob.getInteger(EsConstants::RAIL_ID, 0) == MAIN && !screen.battleScreen())
          rails().continueTutorialRail(screen.getPage(Page::PAGE_QUEST));
      });
}

// Shows the sign-in reward when the player first returns to the home page after the tutorial.
void awaitTutorialEnd(MenuScreen& screen) {
  const auto greet = [&screen, greeted = std::make_shared<bool>(false)] {
    if (screen.pageID() == Page::PAGE_HOME && !screen.battleScreen() && Character::current() &&
        rails().tutorialComplete() && !std::exchange(*greeted, true))
      screen.onTransitionComplete();
  };
  for (Name moment : {MenuScreen::PAGE_CHANGE, BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE})
    screen.on(moment, &screen, [&screen, greet] { Loop::nextFrame(&screen, greet); });
}

const AtStartup registration([] {
  TutorialRail::services = {.doLoadZonePageInTutorial = [] { loadPage(Page::PAGE_QUEST); },
                            .removeOracle = Oracle::removeOracle,
                            .trackEventOnce = GameAnalytics::trackOnce,
                            .reportFailed = onReportFailed};
  MenuOpeners::get().onCreate.push_back([](MenuScreen& screen) {
    if (rails().tutorialComplete()) return;
    awaitSecondRail(screen);
    awaitTutorialEnd(screen);
  });
  TutorialRail::setAction(MAIN, TutorialRail::STORY_PANEL_STEP_ID,
                          TutorialAction::on<DialogPopup>(DialogPopup::loadTutorialDialogPopup,
                                                          DialogPopup::doStoryStep));
  TutorialAction name = TutorialAction::on<MenuScreen>(
      MenuScreen::createNamePopup, [](MenuScreen*) { MenuScreen::createNamePopup(); });
  name.find = MenuScreen::current;
  TutorialRail::setAction(MAIN, TutorialRail::NAME_PANEL_STEP_ID, name);
});

}  // namespace

}  // namespace Steps
