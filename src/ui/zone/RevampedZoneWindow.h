#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class Timer;
class ZoneData;
class ZoneDifficultyPanel;
class ZoneDifficultyRef;
class ZoneRef;

// The window at the side of the world map with the nodes of a zone in one of its difficulties. It
// raises CharacterEvent::RESET_ZONE when the player has begun that anew.
class RevampedZoneWindow : public BasicWindow {
 public:
  RevampedZoneWindow(Record<ZoneRef> zone, int difficulty);
  ~RevampedZoneWindow() override;

  // The one on the main screen, in the difficulty that is chosen there.
  static void open(const Record<ZoneRef>& zone);
  static RevampedZoneWindow* current();  // or none
  static void scrollToNode(int nodeID);

  const Record<ZoneRef>& zoneRef() const { return zone_; }
  ZoneDifficultyPanel& currentPanel() const { return *panel_; }
  void slideIn();
  void update() override;

 protected:
  void closeWindow() override;

 private:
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
