#pragma once

#include "ui/basicwindow/Buttons.h"

class ServerObject;

// One of the icons at the side of the main screen: it opens its window, and carries a badge while
// something waits there.
class HomePageIcon : public GameSprite {
 public:
  static constexpr const char *chat = "Chat", *mail = "Mail", *more = "More", *drosks = "Heroes";

  explicit HomePageIcon(std::string kind);
  const std::string& description() const { return description_; }

  void makeIndicatorVisible(bool on);
  bool indicatorVisible() const { return indicator_; }
  void onClick();

  // Only the chat's window is kept, from its first opening on.
  static constexpr Name WINDOW_MADE{"WINDOW_MADE"};
  GameSprite* windowToDisplay() const { return window_; }
  bool iconWindowAlreadyOnScreen() const { return window_ && window_->parent(); }
  // Raises a message of the server on that window, if there is one.
  void tellWindow(Name type, const ServerObject& message) const;

  void remove() override;

 private:
  void watchRoster();
  void checkChat();
  void askAge();
  void showChat();

  const std::string description_;
  Ref<GameSprite> window_;
  bool indicator_ = false;
};

class RevampedHomePageIcon : public RevampedSimpleButtonWithSkin {
 public:
  explicit RevampedHomePageIcon(const std::string& kind);
  HomePageIcon& homePageIcon() const { return static_cast<HomePageIcon&>(skin()); }
  const std::string& description() const { return homePageIcon().description(); }
};
