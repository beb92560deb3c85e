#include "dalcs/JobDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "model/job/JobRef.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/shop/ShopBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/social/SocialUtil.h"
#include "ui/starLevel/StarLevelWindow.h"
#include "ui/zone/RevampedZoneWindow.h"

// Opens the appropriate screen when the player clicks "GO NOW" on a job.
namespace {

using Job = const JobRef&;

MenuScreen& menu() { return *MenuScreen::current(); }

void showError(const char* key) { DialogManager::showError(LangBook::lookupString("error", key)); }

void goTo(int page) {
  DialogManager::clearForPage();
  menu().setPage(page);
}

template <int page>
void toPage(Job) {
  goTo(page);
}

bool isInGuild() {
  const auto& guild = player().guildData();
  return guild && guild->guildID > 0;
}

void toRaids(Job) {
  if (isInGuild())
    goTo(Page::PAGE_GUILD_ZONE);
  else
    showError("job_guild_task");
}

void toBuilding(Job job) {
  if (!isInGuild()) return showError("job_guild_member");

  goTo(Page::PAGE_GUILD);
  const bool isOpen = menu().pageID() == Page::PAGE_GUILD;  // the page may not be unlocked yet
  const auto& gotoBuilding = MenuOpeners::get().gotoBuilding;
  if (isOpen && gotoBuilding) gotoBuilding(job.buildingID());
}

void toMap(Job job) {
  // Set the difficulty before the map appears, because changing it makes the map flash.
  const int difficulty = std::clamp<int>(job.difficulty(), ZoneDifficultyRef::TYPE_STORY,
                                         ZoneDifficultyRef::TYPE_HEROIC);
  menu().zoneDifficultySelect().setSelect(difficulty);
  goTo(Page::PAGE_QUEST);
}

void toNode(Job job) {
  if (job.difficulty() != ZoneDifficultyRef::TYPE_ANY) {
    const auto difficulty = ZoneBook::lookupDifficulty(job.zoneID(), job.difficulty());
    if (!player().zones()->zoneIsUnlocked(difficulty)) return showError("job_zone_locked");
  }

  toMap(job);
  if (const Record<ZoneRef> zone = ZoneBook::lookup(job.zoneID())) {
    RevampedZoneWindow::open(zone);
    RevampedZoneWindow::scrollToNode(job.nodeID());
  }
}

void showRoster(Job) { DialogManager::showDialog(MenuOpeners::get().roster()); }

void toRoster(Job job) {
  goTo(Page::PAGE_HOME);
  showRoster(job);
}

template <int tab>
void toPet(Job job) {
  const Ref<PetData> pet = player().getPetByID(job.petID());
  if (!pet) return toRoster(job);

  goTo(Page::PAGE_HOME);
  DialogManager::showDialog(make<PetWindow>(pet, PetList(), tab));
}

void toShop() {
  goTo(Page::PAGE_SHOP);
  if (!player().railManager()->tutorialComplete()) MenuOpeners::get().firstSummon();
}

void toBundle(Job job) {
  const bool isAnyBundle = job.bundleID() <= 0;
  if (isAnyBundle) return toShop();

  DialogManager::clearForPage();
  const Record<ShopTabRef> tab = ShopBook::lookup(ShopBook::getBundleTab(job.bundleID()));
  DialogManager::openShopPage(tab ? tab->tabType() : ShopType::SPECIALS);
}

void toStars(Job) {
  goTo(Page::PAGE_QUEST);
  DialogManager::showDialog(make<StarLevelWindow>());
}

// Opens the social network. Reports the job as completed, because the server can't detect this.
void toSocialNetwork(Job job) {
  if (AppInfo::isWeb() || AppInfo::isDesktop()) return showError("job_invalid_platform");

  if (job.target() == JobRef::TARGET_FB_LOGIN) {
    goTo(Page::PAGE_HOME);
    SocialUtil::facebookLogin(&menu(), [](SocialEvent& logIn) {
      if (logIn.status >= SocialUtil::LOGIN_STATUS_OK)
        JobDALC::doCompleteJob(JobRef::TARGET_FB_LOGIN);
    });
  } else if (job.target() == JobRef::TARGET_FB_LIKE) {
    goTo(Page::PAGE_HOME);
    // This completes the job even if the player then doesn't like the page.
    JobDALC::doCompleteJob(JobRef::TARGET_FB_LIKE);
    SocialUtil::showLikePage();
  }
}

constexpr int ANY = -1;

struct Route {
  int objective, target;
  void (*go)(Job);

  bool leadsTo(int jobObjective, int jobTarget) const {
    return objective == jobObjective && (target == ANY || target == jobTarget);
  }
};

constexpr Route routes[] = {
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_PET, toPage<Page::PAGE_QUEST>},
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_RAID, toRaids},
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_RAID_OR_HOLDPOINT, toRaids},
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_PVP, toPage<Page::PAGE_EVENTS>},
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_NODE, toMap},
    {JobRef::OBJ_DEFEAT, JobRef::TARGET_NODE_IN_ZONE, toNode},
    {JobRef::OBJ_FIGHT, ANY, toPage<Page::PAGE_EVENTS>},
    {JobRef::OBJ_LEVEL, ANY, toRoster},
    {JobRef::OBJ_UPGRADE, ANY, toRoster},
    {JobRef::OBJ_EQUIP_OR_UPGRADE, ANY, showRoster},
    {JobRef::OBJ_EQUIP, ANY, toPet<PetWindow::TAB_EQUIPMENT>},
    {JobRef::OBJ_TRAIN, ANY, toPet<PetWindow::TAB_TRAINING>},
    {JobRef::OBJ_FUSION, ANY, toPet<PetWindow::TAB_FUSION>},
    {JobRef::OBJ_SPEND, JobRef::TARGET_BUNDLE, toBundle},
    {JobRef::OBJ_OBTAIN, JobRef::TARGET_BUILDING, toBuilding},
    {JobRef::OBJ_OBTAIN, JobRef::TARGET_TOTAL_STARS, toStars},
    {JobRef::OBJ_OBTAIN, JobRef::TARGET_STAR_REWARDS, toStars},
    {JobRef::OBJ_OBTAIN, JobRef::TARGET_GUILD, toPage<Page::PAGE_GUILD>},
    {JobRef::OBJ_OBTAIN, JobRef::TARGET_STORY_GUILD, toPage<Page::PAGE_GUILD>},
    {JobRef::OBJ_FACEBOOK, ANY, toSocialNetwork},
};

// Closes the isle, and opens the screen that belongs to the job, if any.
void navigate(const JobRef& job) {
  if (!MenuScreen::current()) return;
  // Keep the loot window open, because the player can only leave the battle through it.
  if (menu().battleScreen()) return showError("job_in_battle");
  // During the tutorial, changing the page would close the guide.
  if (!player().railManager()->homePageUnlocked()) return showError("job_in_tutorial");

  const KeepAlive keep;  // `job` may belong to a window that is closed here
  menu().clearZoneWindow();

  // Jobs to feed a pet lead to the same screens as jobs to obtain something.
  const int objective = job.objective() == JobRef::OBJ_FEED ? JobRef::OBJ_OBTAIN : job.objective();
  for (const Route& route : routes)
    if (route.leadsTo(objective, job.target())) return route.go(job);
}

const AtStartup registration([] { JobRef::navigator = navigate; });

}  // namespace
