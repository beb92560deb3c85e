/*
 * Runs the bar on the main screen that shows the progress of the daily tasks and the time until
 * midnight. It stays inactive until the second zone is unlocked: until then it neither follows the
 * timer or job changes nor reacts to clicks. Once enabled, the timer refreshes the time, job
 * changes refresh the progress and glow, and a click opens the quest window on its daily tab. A
 * daily reset is handled whether or not the bar is enabled.
 */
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

namespace {

// The current menu screen is dereferenced when the bar is made, so one must exist by then.
const AtStartup registration([] {
  MenuOpeners::get().taskBar = [] { return make<HomePageTaskBar>(*MenuScreen::current()); };
});

// Returns the progress of today's tasks, such as "3/7".
std::string progressText(const Jobs& jobs) {
  const std::string all = std::to_string(HomePageTaskBar::NUM_DAILYS);
  const bool completedAll =
      std::ranges::count(jobs.completeJobs(), HomePageTaskBar::COMPLETE_ALL_ID) > 0;
  // This case comes first, so the finished task for completing all others gives full progress
  // whatever dailyProgress() returns. With 7 tasks the text is "7/7".
  if (completedAll) return all + "/" + all;

  const std::string progress = jobs.dailyProgress();
  // No recorded progress is shown as zero, such as "0/7".
  return progress.empty() ? "0/" + all : progress;
}

}  // namespace

HomePageTaskBar::HomePageTaskBar(MenuScreen& menu) {
  Art::fill(*this, "HomePageTaskBar");
  mouseChildren = false;
  setVisible(false);
  // The zone may be unlocked while the menu exists, so the check is repeated on each page change.
  // The call at the end covers players who have unlocked it already.
  menu.on(MenuScreen::PAGE_CHANGE, this, &HomePageTaskBar::completeSetUp);
  menu.on(MenuScreen::DAILY_RESET, this, &HomePageTaskBar::onDailyReset);
  completeSetUp();
}

HomePageTaskBar* HomePageTaskBar::current() {
  const MenuScreen* menu = MenuScreen::current();
  return menu ? dynamic_cast<HomePageTaskBar*>(menu->taskProgress()) : nullptr;
}

bool HomePageTaskBar::checkJobStatus() { return player().jobs()->canCollectDailyTask(); }

// Enables the button once the second zone is unlocked.
void HomePageTaskBar::completeSetUp() {
  constexpr int secondZone = 2;
  const auto story = ZoneBook::lookupDifficulty(secondZone, ZoneDifficultyRef::TYPE_STORY);
  // Checking enabled_ makes repeated calls harmless. Without it, each page change would add the
  // listeners again, and one click would open several windows.
  if (enabled_ || !player().zones()->zoneIsUnlocked(story)) return;

  enabled_ = true;
  ServerPlugin::globalTimer().on(event::timer, this, &HomePageTaskBar::showTimeLeft);
  player().on(CharacterEvent::JOB_CHANGE, this, &HomePageTaskBar::updateJobProgress);
  on(event::click, this,
     [] { DialogManager::showDialog(make<RevampedQuestWindow>(RevampedQuestWindow::TAB_DAILY)); });
  // Fill in both texts now, instead of leaving them as they are until the next timer event or job
  // change.
  showTimeLeft();
  updateJobProgress();
}

void HomePageTaskBar::updateJobProgress() {
  child<TextField>("progressTxt").setText(progressText(*player().jobs()));
  // The glow and the badge are set on each call, so they also disappear once nothing is left to
  // collect.
  Util::setGlow(this, checkJobStatus());
  Util::setBadge(this, checkJobStatus());
}

void HomePageTaskBar::showTimeLeft() {
  child<TextField>("timeTxt").setText(Util::prettyTimeFormat(Util::secondsToMidnight()));
  // Lets listeners of the bar follow each update of the time, including the one after a daily
  // reset.
  dispatch(event::change);
}

// Announces the new tasks if the quest window is open.
void HomePageTaskBar::onDailyReset(DALCEvent& message) {
  showTimeLeft();
  const auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>();
  // The time is refreshed even if the message carries an error, but the new tasks are only
  // announced without one.
  if (!window || message.error()) return;

  DialogManager::whenUndisturbed(window, [] {
    DialogManager::showMessage(LangBook::lookupString("general", "daily_tasks"),
                               LangBook::lookupString("dailytasks", "reset"));
  });
}
