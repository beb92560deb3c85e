#pragma once

#include "model/event/EventPlayerInfo.h"
#include "model/event/EventRef.h"
#include "ui/basicwindow/BasicWindow.h"

// Shows a gauntlet's rewards for ranks and points, and highlights the player's current tier.
class EventRewardsWindow : public BasicWindow {
 public:
  enum { TAB_RANK, TAB_POINTS };

  EventRewardsWindow(Record<EventRef> event, const EventPlayerInfo& standing);

 private:
  void addTabButtons();
  void setTab(int tab);

  const Record<EventRef> event_;
  const EventPlayerInfo standing_;
  Ref<Sprite> panels_[2];              // created when they are first shown
  std::vector<StateButton*> buttons_;  // indexed by the tab, or empty if there is only one
};
