#pragma once

#include "ui/game/Page.h"

// The isles that the player sees after the log-in; each leads to a page.
class HomePage : public Page {
 public:
  HomePage();

  Sprite& eventsBtn() const { return place("eventsBtn"); }
  Sprite& storyBtn() const { return place("storyBtn"); }
  Sprite& guildBtn() const { return place("guildBtn"); }
  Sprite& shopBtn() const { return place("shopBtn"); }

  // Of the pet tiles that stand in the scene; it has none at present.
  void updateIndicators();
  // Puts the season's backdrop behind the isles. The main screen can't be seen while that loads.
  void updateBackgroundForSeasons();

 private:
  Sprite& place(const char* name) const;
  void lead(Sprite& place, int page);
  void checkFreeBag();
};
