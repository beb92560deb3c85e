#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

struct PageOptions {
  bool persistant = false;  // keeps the page when the player leaves it
  bool windowed = true;     // covers the main screen, instead of being part of it
};

// A full-screen page of the main screen.
class Page : public GameSprite {
 public:
  enum {
    PAGE_HOME = 0,
    PAGE_EVENTS = 1,
    PAGE_QUEST = 2,
    PAGE_GUILD = 3,
    PAGE_SHOP = 4,
    PAGE_GUILD_ZONE = 6,
    PAGE_BATTLEFIELD = 7,
    PAGE_BATTLEFIELD_MAP = 8
  };

  explicit Page(int page, const PageOptions& options = {});

  // Return null if the page has no name or label.
  static const char* getPageName(int page);
  static const char* getPageLabel(int page);
  // Returns the page for a link in the game's text, or -1 if there is none.
  static int getPageIDFromLink(std::string_view link);

  void dispatchClear() { dispatch(event::clear); }
  virtual void hide();
  virtual void show();
  virtual void destroy() { remove(); }

  int page() const { return page_; }
  bool persistant() const { return persistant_; }
  bool windowed() const { return windowed_; }

 protected:
  bool persistant_;

 private:
  int page_;
  bool windowed_;
};
