#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class PageButton;

// The main screen's page buttons, side by side around the origin. It has none at present: the isles
// of the home page do their work.
class PageButtonRow : public GameSprite {
 public:
  PageButtonRow();
  ~PageButtonRow() override;

  PageButton& createPageButton(int page);
  PageButton* getPageButton(int page) const;
  void repositionPageButtons();
  void respawnPageButtons();  // starts anew without any
  void checkBadges();

  // The buttons slide out to the sides, or back, while a door opens between them.
  void animateLeaveHome() { slide(Way::out); }
  void animateEnterHome() { slide(Way::in); }

 private:
  enum class Way { out, in };
  void slide(Way way);
  double placeOf(const PageButton& button) const;

  std::vector<Ref<PageButton>> buttons_;
};
