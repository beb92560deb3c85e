#include "ui/job/HomePageTaskBar.h"

#include <algorithm>

#include "dalcs/DataAccess.h"
#include "model/character/CurrentPlayer.h"
#include "model/job/Jobs.h"
#include "model/lang/LangBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/job/RevampedQuestWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Effects.h"
#include "utility/Dates.h"
#include "utility/Format.h"

const AtStartup registration([] {
  MenuOpeners::get().taskBar = [] { return make<HomePageTaskBar>(*MenuScreen::current()); };
});

HomePageTaskBar::HomePageTaskBar(MenuScreen& menu) {
  Art::fill(*this, "HomePageTaskBar");
  mouseChildren = false;
  setVisible(false);
  menu.on(MenuScreen::PAGE_CHANGE, this, &HomePageTaskBar::completeSetUp);
  menu.on(MenuScreen::DAILY_RESET, this, &HomePageTaskBar::onDailyReset);
  completeSetUp();
}

HomePageTaskBar* HomePageTaskBar::current() {
  const MenuScreen* menu = MenuScreen::current();
  return menu ? dynamic_cast<HomePageTaskBar*>(menu->taskProgress()) : nullptr;
}

bool HomePageTaskBar::checkJobStatus() { return player().jobs()->canCollectDailyTask(); }

void HomePageTaskBar::completeSetUp() {
  constexpr int secondZone = 2;
  if (enabled_ || !player().zones()->zoneIsUnlocked(
                      ZoneBook::lookupDifficulty(secondZone, ZoneDifficultyRef::TYPE_STORY)))
    return;
  enabled_ = true;
  ServerPlugin::globalTimer().on(event::timer, this, &HomePageTaskBar::showTimeLeft);
  player().on(CharacterEvent::JOB_CHANGE, this, &HomePageTaskBar::updateJobProgress);
  on(event::click, this,
     [] { DialogManager::showDialog(make<RevampedQuestWindow>(RevampedQuestWindow::TAB_DAILY)); });
  showTimeLeft();
  updateJobProgress();
}

void HomePageTaskBar::updateJobProgress() {
  const Jobs& jobs = *player().jobs();
  const std::string all = std::to_string(NUM_DAILYS), progress = jobs.dailyProgress();
  child<TextField>("progressTxt")
      .setText(std::ranges::count(jobs.completeJobs(), COMPLETE_ALL_ID) ? all + "/" + all
               : progress.empty()                                       ? "0/" + all
                                                                        : progress);
  Util::setGlow(this, checkJobStatus());
  Util::setBadge(this, checkJobStatus());
}

void HomePageTaskBar::showTimeLeft() {
  child<TextField>("timeTxt").setText(Util::prettyTimeFormat(Util::secondsToMidnight()));
  dispatch(event::change);
}

// Announces the new tasks if the quest window is open.
void HomePageTaskBar::onDailyReset(DALCEvent& message) {
  showTimeLeft();
  const auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>();
  if (!window || message.error()) return;
  DialogManager::whenUndisturbed(window, [] {
    DialogManager::showMessage(LangBook::lookupString("general", "daily_tasks"),
                               LangBook::lookupString("dailytasks", "reset"));
  });
}
