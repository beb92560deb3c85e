#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedDropdown;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// Base class of the windows for raids and spirit wells. Shows the scene, a choice of difficulty and
// a button to start the battle, and updates when the data of its tile changes.
class GuildZonePopup : public BasicWindow {
 public:
  // Creates the window for a raid or a spirit well.
  static Ref<GuildZonePopup> of(RevampedGuildZoneTile& tile);
  ~GuildZonePopup() override;

  // Starts a battle with this difficulty. Does nothing if the content hasn't loaded yet.
  void play(int difficulty);

 protected:
  GuildZonePopup(RevampedGuildZoneTile& tile, const char* panel);

  void generateContent(const RevampedGuildRaidRef& raid);
  virtual void onClick() = 0;
  // Opens the team selection. Returns false if that isn't possible.
  bool attack();
  StateButton& playBtn() const { return content().child<StateButton>("playBtn"); }

  const Ref<RevampedGuildZoneTile> tile_;

 private:
  RevampedDropdown* difficultyDrop_ = nullptr;
};

// Artwork of the bar that shows a spirit well's corruption.
inline constexpr const char* CORRUPTION_BAR = "CorruptionBar";
