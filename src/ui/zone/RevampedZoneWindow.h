#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class Timer;
class ZoneData;
class ZoneDifficultyPanel;
class ZoneDifficultyRef;
class ZoneRef;

// A window beside the world map that lists the nodes of a zone in one difficulty. Dispatches
// CharacterEvent::RESET_ZONE after the player has reset the zone.
class RevampedZoneWindow : public BasicWindow {
 public:
  RevampedZoneWindow(Record<ZoneRef> zone, int difficulty);
  ~RevampedZoneWindow() override;

  // Opens the window for the difficulty that is selected on the main screen.
  static void open(const Record<ZoneRef>& zone);
  static RevampedZoneWindow* current();  // null if no window is open
  static void scrollToNode(int nodeID);

  const Record<ZoneRef>& zoneRef() const { return zone_; }
  ZoneDifficultyPanel& currentPanel() const { return *panel_; }
  void slideIn();
  void update() override;

 protected:
  void closeWindow() override;

 private:
  void letMapTakeClicks();
  void fillView();
  void showDrops();
  void updateReset();
  void askReset();
  void reset();

  const Record<ZoneRef> zone_;
  const Record<ZoneDifficultyRef> difficulty_;
  Ref<ZoneData> progress_;
  Ref<Sprite> view_, shade_;
  Ref<ZoneDifficultyPanel> panel_;
  Ref<Timer> resetTimer_;
};
