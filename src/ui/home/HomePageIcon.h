#pragma once

#include "ui/basicwindow/Buttons.h"

// An icon at the side of the main screen that opens a window. It has a badge if the window contains
// something new.
class HomePageIcon : public GameSprite {
 public:
  static constexpr const char *chat = "Chat", *mail = "Mail", *more = "More", *drosks = "Heroes";

  explicit HomePageIcon(std::string kind);
  const std::string& description() const { return description_; }

  void makeIndicatorVisible(bool on);
  bool indicatorVisible() const { return indicator_; }
  void onClick();

 private:
  void watchRoster();

  const std::string description_;
  bool indicator_ = false;
};

class RevampedHomePageIcon : public RevampedSimpleButtonWithSkin {
 public:
  explicit RevampedHomePageIcon(const std::string& kind);
  HomePageIcon& homePageIcon() const { return static_cast<HomePageIcon&>(skin()); }
  const std::string& description() const { return homePageIcon().description(); }
};
