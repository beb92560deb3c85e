#pragma once

#include <map>

#include "model/book/BaseBook.h"
#include "runtime/net/ServerObject.h"
#include "ui/game/Page.h"

class DALCEvent;
class DifficultySelect;
class MenuHud;
class MenuStarLevelTile;
class PageButtonRow;
class RevampedHomePageIcon;

// The main screen, which exists from login to logout. Shows one page at a time behind the HUD
// (MenuHud), and runs the checks after login (MenuChecks.cpp). Other screens extend it through
// MenuOpeners and MenuPushes.
class MenuScreen : public GameSprite {
 public:
  // Events of the main screen, mostly for the HUD.
  static constexpr Name PAGE_CHANGE{"PAGE_CHANGE"};    // dispatched before the HUD changes
  static constexpr Name JOB_DISPLAYS{"JOB_DISPLAYS"};  // the player's jobs have changed
  static constexpr Name NEW_JOB_FLAG{"NEW_JOB_FLAG"};  // a reward may be available
  static constexpr Name DAILY_RESET{"DAILY_RESET"};    // a DALCEvent, which may contain an error
  // Dispatched by other classes to show notices about new level caps and finished quests.
  static constexpr Name SHOW_POPUPS{"SHOW_POPUPS"};
  // Dispatched on the banner of a starter pack to open its offer.
  static constexpr Name SHOW_OFFER{"SHOW_OFFER"};

  static constexpr int NO_PAGE = -1;

  MenuScreen();
  ~MenuScreen() override;
  static MenuScreen* current();  // null if nobody is logged in
  void remove() override;

  // Pages
  void setPage(int id = NO_PAGE);
  // Returns to the home page because the current page is no longer available. Unlike setPage(),
  // this leaves windows open.
  void giveUpPage();
  int pageID() const { return pageID_; }
  Page* getPage(int id) const;  // null if it hasn't been created
  Page* currentPage() const { return getPage(pageID_); }
  void clearPage(int id);
  void onBack();           // called by the back button
  bool doBack() override;  // called by the back key
  void doClose();

  // The zone window covers the HUD. It isn't managed by DialogManager.
  void showZoneWindow(const Ref<GameSprite>& window);  // replaces the previous one
  void clearZoneWindow();
  GameSprite* zoneWindow() const { return zoneWindow_.get(); }

  // The current battle, or null. Remains set until the transition after the battle has finished.
  GameSprite* battleScreen() const { return battleScreen_; }
  void setBattleScreen(const Ref<GameSprite>& screen) { battleScreen_ = screen; }

  // HUD
  DisplayObject& backBtn() const;
  PageButtonRow& pageButtons() const;
  DifficultySelect& zoneDifficultySelect() const;
  MenuStarLevelTile& menuStarLevelTile() const;
  RevampedHomePageIcon& chatButton() const;
  RevampedHomePageIcon& drosksButton() const;
  RevampedHomePageIcon& mailBtn() const;
  GameSprite* questButton() const;
  GameSprite* taskProgress() const;
  void updateJobDisplays() { dispatch(JOB_DISPLAYS); }
  void displayNewJobFlag() { dispatch(NEW_JOB_FLAG); }
  void checkStarterPack();
  void updateStarterPack();  // called after a purchase

  // Opens the home page after login, or continues the tutorial. The tutorial calls wipeIn() itself.
  void loadScreen();
  void wipeIn();
  void onTransitionComplete();
  void onDailyReward(DALCEvent& reply);
  void checkIfRatedGame();

  // Actions started from other screens
  void doLogout();
  void doRelog();
  void doGetCurrentElementalBoosts();
  static void createNamePopup();

 private:
  enum class Windows { CLOSE, KEEP };

  void created() override;
  void removeBattle();

  void turnTo(int id, Windows windows);
  void leavePage();
  void openPage(int id);
  void createPage(int id);
  void showInMenu(const Ref<Page>& page);
  void showOverMenu(const Ref<Page>& page);
  void closeWindowedPage(Page& page);
  void replaceSnapshot();
  void showSeasonalOverlay();
  void reportBackHome();

  void checkIdleTimer();
  void checkDailyRewards();
  void checkPendingPurchases();
  void checkIfRatedGameOnDate();
  void leave();

  int pageID_ = NO_PAGE;
  std::map<int, Ref<Page>> pages_;
  Ref<Page> shownPage_;          // the page on display, which may differ from currentPage()
  Ref<DisplayObject> snapshot_;  // shown instead of the main screen while a windowed page is open
  Ref<MenuHud> hud_;
  Weak<GameSprite> zoneWindow_;
  Weak<DisplayObject> seasonalOverlay_;
  Ref<GameSprite> battleScreen_;
};
