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

// The hub of the game, one for each log-in: a page at a time under the HUD (MenuHud). It runs the
// checks that follow the entry (MenuChecks.cpp). The families of screens hang on it by MenuOpeners
// and MenuPushes. It closes after the log-out.
class MenuScreen : public GameSprite {
 public:
  // Raised on the main screen, for the pieces of its HUD.
  static constexpr Name PAGE_CHANGE{"PAGE_CHANGE"};    // before they are shown or hidden for it
  static constexpr Name JOB_DISPLAYS{"JOB_DISPLAYS"};  // the player's jobs have changed
  static constexpr Name NEW_JOB_FLAG{"NEW_JOB_FLAG"};  // a reward may be waiting
  static constexpr Name DAILY_RESET{"DAILY_RESET"};    // a DALCEvent, also with an error in it
  // Raised on it by others: time for the notices of new level caps and finished jobs.
  static constexpr Name SHOW_POPUPS{"SHOW_POPUPS"};
  // Raised on the banner of a starter pack: time to open its offer.
  static constexpr Name SHOW_OFFER{"SHOW_OFFER"};

  static constexpr int NO_PAGE = -1;

  MenuScreen();
  ~MenuScreen() override;
  static MenuScreen* current();  // none while nobody plays
  void remove() override;

  // Pages
  void setPage(int id = NO_PAGE);
  // Goes home from a page that has lost its sense, through no deed of the player's: the windows
  // stay, but for those that end with it by themselves.
  void giveUpPage();
  int pageID() const { return pageID_; }
  Page* getPage(int id) const;  // none for one that is not built
  Page* currentPage() const { return getPage(pageID_); }
  void clearPage(int id);
  void onBack();           // the back button
  bool doBack() override;  // the back key
  void doClose();

  // The zone window lies over the HUD and is no dialog.
  void showZoneWindow(const Ref<GameSprite>& window);  // in place of the one before
  void clearZoneWindow();
  GameSprite* zoneWindow() const { return zoneWindow_.get(); }

  // From the start of a battle until the wipe after it has ended; else none.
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
  void checkStarterPack();   // offers a pack that is new
  void updateStarterPack();  // after a purchase

  // The entry. The tutorial chooses its own page, and then calls for the wipe.
  void loadScreen();
  void wipeIn();
  void onTransitionComplete();
  void onDailyReward(DALCEvent& reply);
  void checkIfRatedGame();

  // What the player does from other screens
  void doLogout();
  void doRelog();
  void doGetCurrentElementalBoosts();
  static void createNamePopup();

 private:
  void created() override;
  void hide();
  void show();
  void turnTo(int id, bool closeWindows);
  void leavePage();
  void putUp(const Ref<Page>& page);
  void showSeasonalOverlay();
  void reportBackHome();

  void checkIdleTimer();
  void checkDailyRewards();
  void checkPendingPurchases();
  void checkIfRatedGameOnDate();
  void leave();

  int pageID_ = NO_PAGE;
  std::map<int, Ref<Page>> pages_;
  Ref<Page> shownPage_;          // stays under the ids that have no page of their own
  Ref<DisplayObject> snapshot_;  // stands in for the screen behind a windowed page
  Ref<MenuHud> hud_;
  Weak<GameSprite> zoneWindow_;
  Weak<DisplayObject> seasonalOverlay_;
  Ref<GameSprite> battleScreen_;
};
