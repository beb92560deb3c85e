#pragma once

#include <string>

#include "ui/game/GameSprite.h"

struct FloatingText {
  double x = 0, y = 0;  // of its middle
  double scale = 0.5, rise = -30;
  double duration = 3, delay = 0;  // seconds
  double spread = 0;               // the side of the square in which it may land
  std::string icon = {};           // a content path
  bool iconPlus = false;           // the icon tells of an advantage, and is larger
};

// A number or a word that pops up, rises and fades. Whoever adds it may forget it.
class BattleDisplayText : public GameSprite {
 public:
  static constexpr const char *COLOR_WHITE = "FFFFFF", *COLOR_BLACK = "000000",
                              *COLOR_GREY = "808080", *COLOR_RED = "FF0000",
                              *COLOR_ORANGE = "FE9F31", *COLOR_BLUE = "7979FF",
                              *COLOR_GREEN = "00FF00", *COLOR_YELLOW = "FFFF00",
                              *COLOR_PURPLE = "FF77FF", *COLOR_CYAN = "CCFFFF";

  BattleDisplayText(const std::string& text, const std::string& color, FloatingText look = {});

  // Moves up by so much more, out of the way of a newer text, and is done popping up. It goes when
  // it is too far from where it belongs.
  void makeRoom(double height);

 private:
  void display();

  const FloatingText look_;
  const Color color_;
  double room_ = 0;
};
