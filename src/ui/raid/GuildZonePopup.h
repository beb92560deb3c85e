#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedDropdown;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// The window of a place on the guild's map: its scene, a difficulty and the way into its battle. It
// follows the records of its tile.
class GuildZonePopup : public BasicWindow {
 public:
  // That of a raid or of a spirit well.
  static Ref<GuildZonePopup> of(RevampedGuildZoneTile& tile);
  ~GuildZonePopup() override;

  // Chooses the difficulty and presses the button, unless the content is still on its way.
  void play(int difficulty);

 protected:
  GuildZonePopup(RevampedGuildZoneTile& tile, const char* panel);

  // Puts the content into the frame.
  void generateContent(const RevampedGuildRaidRef& raid);
  virtual void onClick() = 0;
  // Gives whether the choice of the team has opened.
  bool attack();
  StateButton& playBtn() const { return content().child<StateButton>("playBtn"); }

  const Ref<RevampedGuildZoneTile> tile_;

 private:
  RevampedDropdown* difficultyDrop_ = nullptr;
};

// The fill of a well's bar.
inline constexpr const char* CORRUPTION_BAR = "CorruptionBar";
