#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class PageButton;

// The page buttons of the main screen, in a row that is centred on the origin. Currently empty,
// because the home page has buttons of its own.
class PageButtonRow : public GameSprite {
 public:
  PageButtonRow();
  ~PageButtonRow() override;

  PageButton& createPageButton(int page);
  PageButton* getPageButton(int page) const;
  void repositionPageButtons();
  void respawnPageButtons();  // currently only removes the buttons
  void checkBadges();

  // Slides the buttons off to the sides or back in, while a door opens between them.
  void animateLeaveHome() { slide(Way::out); }
  void animateEnterHome() { slide(Way::in); }

 private:
  enum class Way { out, in };
  void slide(Way way);
  double placeOf(const PageButton& button) const;

  std::vector<Ref<PageButton>> buttons_;
};
