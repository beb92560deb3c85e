/*
 * Combines the pages for quests, daily tasks and achievements in one window with a strip below
 * them. Selecting a tab first shows its page, which builds the page's tiles the first time, then
 * replaces the strip and updates the badges. The last two steps also run whenever the player's
 * jobs change, whichever tab is open. Signing in to or out of the games service rebuilds the strip
 * as well, because its buttons depend on the login. The tab constants serve as indices for both
 * the tabs and the pages, so the two lists must keep the same order.
 */
#include "ui/job/RevampedQuestWindow.h"

#include "model/app/AppInfo.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/gamecenter/GameCenter.h"
#include "model/job/Jobs.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/achievement/AchievementWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/job/DailyTasksWindow.h"
#include "ui/job/HomePageTaskBar.h"
#include "ui/job/JobWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/social/GamesSignIn.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"

namespace {

constexpr double iconSize = 26, tabWidth = 164;

Ref<RevampedTab> createTab(const char* title, const char* symbol) {
  const auto tab = make<RevampedTab>(LangBook::lookupString("title", title));
  Sprite& icon = tab->add(Art::create(symbol));
  icon.name = "icon";
  // Scales the icon to a height of 26 units whatever its drawn size: one that is 52 units high
  // gets the scale 0.5.
  icon.setScale(iconSize / icon.height());
  return tab;
}

// Widens a tab to make room for its icon.
void widenTab(RevampedTab& tab) {
  constexpr double margin = 8;
  tab.setWidth(tabWidth);
  // The tab's origin is in its middle, so its left edge is at -82 and the centre of the icon at
  // -82 + 8 + 13 = -61.
  const double leftEdge = -tabWidth / 2;
  tab.child("icon").setX(leftEdge + margin + iconSize / 2);

  // setWidth() has reset the label, so this doesn't add up.
  TextField& label = tab.label();
  // The label loses 26 units of width and moves right by the same amount, so its right edge stays
  // where it was and the icon fits on the left.
  label.setWidth(label.width() - iconSize);
  label.setX(label.x() + iconSize);
  Util::resizeText(label, margin);
}

bool isAndroid() { return AppInfo::platform() == AppInfo::PLATFORM_ANDROID; }

class TaskBarProgress : public GameSprite {
 public:
  explicit TaskBarProgress(const std::string& progress) {
    Art::fill(*this, "TaskBarProgress");
    child<TextField>("progressTxt").setText("PROGRESS: " + progress);
  }
};

}  // namespace

RevampedQuestWindow::RevampedQuestWindow(int tab)
    : BasicTabbedWindow({{.backgroundPanelType = BasicWindowConstants::panelBlue,
                          .title = LangBook::lookupString("title", "quests")}}),
      pages_{make<JobWindow>(), make<DailyTasksWindow>(), make<AchievementWindow>()} {
  // The order must match the enum, because the selected index is compared with its constants.
  setAllTabs({{createTab("quests", "QuestIcon"), pages_[TAB_JOBS]},
              {createTab("daily_tasks", "TaskIcon"), pages_[TAB_DAILY]},
              {createTab("achievements", "AchieveIcon"), pages_[TAB_ACHIEVEMENTS]}});
  setTab(tab);
  player().on(CharacterEvent::JOB_CHANGE, this, &RevampedQuestWindow::generateBottomContent);
  player().on(CharacterEvent::JOB_CHANGE, this, &RevampedQuestWindow::markTabs);
}

JobWindow& RevampedQuestWindow::jobWindow() const {
  // The cast is valid because the constructor always puts a JobWindow at this index.
  return static_cast<JobWindow&>(getPage(TAB_JOBS));
}

void RevampedQuestWindow::resize() {
  BasicTabbedWindow::resize();
  constexpr double gap = 2;
  constexpr double pitch = tabWidth + gap;
  for (const int index : {TAB_JOBS, TAB_DAILY, TAB_ACHIEVEMENTS}) {
    RevampedTab& each = *tab(index);
    widenTab(each);
    // With a pitch of 166, the tabs are at -166, 0 and 166.
    each.setX((index - TAB_DAILY) * pitch);  // the middle tab is centred
  }
}

void RevampedQuestWindow::onTabSelected() {
  getPage(selectedTabIndex()).show();
  generateBottomContent();
  markTabs();
}

// Marks a tab if it contains a reward to collect, unless the tab is already open.
void RevampedQuestWindow::markTabs() {
  const auto& jobs = player().jobs();
  const int open = selectedTabIndex();
  // The badge is computed anew each time, so it disappears when the tab is opened or its last
  // reward is collected, and returns if another tab is opened while a reward is still waiting.
  tab(TAB_JOBS)->setBadge(open != TAB_JOBS && jobs->canCollectQuest());
  tab(TAB_DAILY)->setBadge(open != TAB_DAILY && jobs->canCollectDailyTask());
}

void RevampedQuestWindow::generateBottomContent() {
  Ref<Sprite> strip;
  if (selectedTabIndex() == TAB_DAILY) strip = createDailyStrip();
  if (selectedTabIndex() == TAB_ACHIEVEMENTS) strip = createGamesServiceStrip();
  // An empty sprite replaces the strip of the previous tab if this one has none, as on the quests
  // tab or when a create function returns null.
  setBottomContent(strip ? strip : make<Sprite>());
}

// Returns a strip with the progress of the daily tasks and the time until new ones arrive, or null
// if the daily tasks aren't unlocked yet.
Ref<Sprite> RevampedQuestWindow::createDailyStrip() {
  HomePageTaskBar* bar = HomePageTaskBar::current();
  if (!bar || !bar->enabled()) return nullptr;

  const auto strip = make<GameSprite>();
  const std::string progress = player().jobs()->dailyProgress();
  if (!progress.empty()) strip->add(make<TaskBarProgress>(progress));
  const Ref<Sprite> reset = Art::create("DailyResetText");
  Util::addToRow(*strip, reset);

  // Show the same time as the button on the main screen.
  const auto copyTime = [bar, reset] {
    reset->child<TextField>("resetText").setText(bar->child<TextField>("timeTxt").text());
  };
  bar->on(event::change, strip, copyTime);
  // Fills in the time right away instead of waiting for the bar's next change.
  copyTime();
  return strip;
}

Ref<Sprite> RevampedQuestWindow::createGamesServiceStrip() {
  // Desktops pass both checks and get the strip. Phones get it only if the games service is
  // supported, and the web version never does.
  const bool isUnsupportedPhone = AppInfo::isMobile() && !GameCenter::isSupported();
  if (AppInfo::isWeb() || isUnsupportedPhone) return nullptr;

  const Ref<Sprite> strip = Art::create("GamesServiceStrip");
  DisplayObject& achievementsBtn = strip->child("ach");
  DisplayObject& achievementsIcon = strip->child("achIcon");
  Util::onClick(achievementsBtn, this, &RevampedQuestWindow::showAchievements);
  achievementsIcon.setVisible(isAndroid());
  // The icon is a separate object from the button, so it must not take the clicks meant for the
  // button.
  Util::disableInput(&achievementsIcon);

  DisplayObject& signOutBtn = strip->child("log");
  DisplayObject& signOutIcon = strip->child("logIcon");
  // Without a login to end, the button and its icon are removed from the strip. They come back
  // when the strip is rebuilt after a sign-in.
  const bool canSignOut = isAndroid() && GameCenter::isLoggedIn();
  if (canSignOut) {
    Util::onClick(signOutBtn, this, &RevampedQuestWindow::signOut);
    Util::disableInput(&signOutIcon);
  } else {
    signOutBtn.detach();
    signOutIcon.detach();
  }
  return strip;
}

void RevampedQuestWindow::showAchievements() {
  // Only mobile platforms need the sign-in step here. Elsewhere the request goes straight to the
  // games service.
  if (!AppInfo::isMobile() || GameCenter::isLoggedIn()) return GameCenter::showAchievements();

  // This click only signs in. The next one shows the achievements.
  signInToGames(this, [this](bool success) {
    if (!success) return;
    GameCenter::loadAchievements();
    // On Android, this adds the button for signing out.
    generateBottomContent();
  });
}

void RevampedQuestWindow::signOut() {
  GameCenter::signOut();
  generateBottomContent();
  DialogManager::showMessage(LangBook::lookupString("general", "google_play"),
                             LangBook::lookupString("home", "google_play_logout"));
}

void RevampedQuestWindow::remove() {
  // A repeated call stops here, so the menu's flag and the analytics are handled once per window.
  if (isRemoved()) return;

  BasicTabbedWindow::remove();
  if (MenuScreen* menu = MenuScreen::current()) menu->displayNewJobFlag();
  // Closing the window counts as this tutorial step only if the loot step was triggered before.
  if (GameAnalytics::instance().eventTriggered(GameAnalyticsEventIDs::TUTORIAL_CLOSE_QUEST_LOOT))
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_CLOSE_QUESTS);
}
