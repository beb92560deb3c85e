#pragma once

#include "ui/game/Page.h"

// The first page after login. Each island on it opens another page.
class HomePage : public Page {
 public:
  HomePage();

  Sprite& eventsBtn() const { return place("eventsBtn"); }
  Sprite& storyBtn() const { return place("storyBtn"); }
  Sprite& guildBtn() const { return place("guildBtn"); }
  Sprite& shopBtn() const { return place("shopBtn"); }

  // Updates the indicators of the pet tiles on this page.
  void updateIndicators();
  // Shows the background of the current season. Hides the main screen until the picture has loaded,
  // and then closes the loading window.
  void updateBackgroundForSeasons();

 private:
  Sprite& place(const char* name) const;
  void openPageOnClick(Sprite& place, int page);
  void checkFreeBag();
};
