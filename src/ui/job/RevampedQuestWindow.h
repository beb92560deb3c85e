/*
 * Declares the tabbed quest window, which owns its three pages and can be opened on a chosen tab.
 */
#pragma once

#include "ui/basicwindow/BasicTabbedWindow.h"

class JobWindow;
class QuestWindowContent;

class RevampedQuestWindow : public BasicTabbedWindow {
 public:
  /* The values must stay consecutive from 0, since they index `pages_` and give the tabs their
     positions. */
  enum { TAB_JOBS, TAB_DAILY, TAB_ACHIEVEMENTS };

  explicit RevampedQuestWindow(int tab = TAB_JOBS);

  /* at() throws if `tab` is out of range. */
  QuestWindowContent& getPage(int tab) const { return *pages_.at(tab); }
  JobWindow& jobWindow() const;
  void setTab(int tab) { selectTab(tab); }

  void resize() override;
  void remove() override;

 private:
  void onTabSelected() override;
  void markTabs();
  void generateBottomContent();
  Ref<Sprite> createDailyStrip();
  Ref<Sprite> createGamesServiceStrip();
  void showAchievements();
  void signOut();

  std::vector<Ref<QuestWindowContent>> pages_;
};
