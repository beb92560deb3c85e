/*
 * Runs the quest button of the main screen, with its glow and its row of tiles for new quests. The
 * glow and the tiles are refreshed separately: a job change or a new job flag only updates the
 * glow and badge, while the menu's JOB_DISPLAYS event rebuilds the tiles. Clicks on the button or
 * on a tile both end in openQuests(), which opens the quest window if needed and can select a job
 * in it.
 */
#include "ui/job/HomePageQuestButton.h"

#include <algorithm>

#include "model/character/CurrentPlayer.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/job/JobNPCTile.h"
#include "ui/job/JobWindow.h"
#include "ui/job/RevampedQuestWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"

namespace {

// Registers a function that makes the button. It dereferences the current menu screen, so it may
// only be called while there is one.
const AtStartup registration([] {
  MenuOpeners::get().questButton = [] { return make<HomePageQuestButton>(*MenuScreen::current()); };
});

bool canCollectQuestline() {
  // Questlines that were already looted stay complete, so they must be skipped or the button would
  // keep glowing for them.
  for (const auto& questline : player().questlines())
    if (!questline->isLooted && questline->isComplete(*player().jobs())) return true;
  return false;
}

// Returns true for unfinished quests that the player hasn't looked at.
bool isNewQuest(const JobData& job) {
  if (!job.jobRef() || JobBook::isDaily(job.id)) return false;
  return !job.isComplete() && !job.beenSeen;
}

}  // namespace

HomePageQuestButton::HomePageQuestButton(MenuScreen& menu) {
  Art::fill(*this, "HomePageQuestButton");
  Sprite& button = child<Sprite>("button");
  Util::setButtonText(button.child<StateButton>("plate"),
                      LangBook::lookupString("title", "quests"));
  Util::makeClickable(button);
  // The placeholder only marks where the row of tiles starts; addTile() still reads its position.
  child("placeholderNPC").setVisible(false);
  Util::onClick(button, this, [] { openQuests(); });
  menu.on(MenuScreen::JOB_DISPLAYS, this, &HomePageQuestButton::createTiles);
  menu.on(MenuScreen::NEW_JOB_FLAG, this, &HomePageQuestButton::update);
  player().on(CharacterEvent::JOB_CHANGE, this, &HomePageQuestButton::update);
  // Add the tiles after the button has been positioned, because they change its size.
  once(event::toStage, this, [this] {
    createTiles();
    update();
  });
}

HomePageQuestButton* HomePageQuestButton::current() {
  const MenuScreen* menu = MenuScreen::current();
  // The result is also null if the menu's quest button is missing or of another class.
  return menu ? dynamic_cast<HomePageQuestButton*>(menu->questButton()) : nullptr;
}

bool HomePageQuestButton::checkJobStatus() {
  return player().jobs()->canCollectQuest() || canCollectQuestline();
}

void HomePageQuestButton::openQuests(int jobID) {
  if (!DialogManager::getDialogByClass<RevampedQuestWindow>())
    DialogManager::showDialog(make<RevampedQuestWindow>());

  // Looked up again, because the window may have been opened only just above. It can still be
  // null, so it is checked before use.
  const auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>();
  if (window && jobID > 0) window->jobWindow().setTile(jobID);
}

void HomePageQuestButton::createTiles() {
  // The old tiles must leave the display before the references to them are dropped.
  for (const Ref<JobNPCTile>& old : tiles_) old->remove();
  tiles_.clear();

  for (const auto& job : player().jobs()->activeJobs()) {
    // Only new quests count towards the limit, so seen or daily jobs don't use up a place.
    if (std::ssize(tiles_) == MAX_TILES) break;
    if (isNewQuest(*job)) addTile(job->jobRef());
  }
}

// Adds a tile to the right of the others.
void HomePageQuestButton::addTile(const Record<JobRef>& job) {
  JobNPCTile& tile = add(make<JobNPCTile>(job));
  const Point start = child("placeholderNPC").position();
  // The number of existing tiles gives the place: the first is half a tile to the right of the
  // start, the second one and a half. The tile must therefore be added to tiles_ only after this.
  tile.setPosition(start.x + (tiles_.size() + 0.5) * JobNPCTile::SIZE,
                   start.y + JobNPCTile::SIZE / 2);
  // The tile dispatches this event when it is clicked.
  tile.on(event::change, this, [id = job->id()] { openQuests(id); });
  Util::setBadge(&tile, true);
  tiles_.push_back(&tile);
}

void HomePageQuestButton::removeTileForJob(int jobID) {
  const auto isForJob = [jobID](const auto& tile) { return tile->jobRef()->id() == jobID; };
  // The new tiles don't include this job, because the player has seen it.
  if (std::ranges::any_of(tiles_, isForJob)) createTiles();
}

JobNPCTile* HomePageQuestButton::getTile(int index) const {
  // The signed size lets the index be compared without converting a negative one to a large
  // number.
  return index >= 0 && index < std::ssize(tiles_) ? tiles_[index].get() : nullptr;
}

void HomePageQuestButton::makeIndicatorVisible(bool show) {
  Util::setGlow(&child("button"), show);
  // The glow alone is hard to see against the clouds.
  Util::setBadge(&child<Sprite>("button"), show);
}
