#pragma once

#include <string>

#include "ui/game/GameSprite.h"

struct FloatingText {
  double x = 0, y = 0;  // centre of the text
  double scale = 0.5, rise = -30;
  double duration = 3, delay = 0;  // seconds
  double spread = 0;               // size of the area for random placement
  std::string icon = {};           // content path
  bool iconPlus = false;           // enlarges the icon, to mark an advantage
};

// A number or word that pops up, rises, fades and then removes itself.
class BattleDisplayText : public GameSprite {
 public:
  static constexpr const char *COLOR_WHITE = "FFFFFF", *COLOR_BLACK = "000000",
                              *COLOR_GREY = "808080", *COLOR_RED = "FF0000",
                              *COLOR_ORANGE = "FE9F31", *COLOR_BLUE = "7979FF",
                              *COLOR_GREEN = "00FF00", *COLOR_YELLOW = "FFFF00",
                              *COLOR_PURPLE = "FF77FF", *COLOR_CYAN = "CCFFFF";

  BattleDisplayText(const std::string& text, const std::string& color, FloatingText look = {});

  // Moves the text up to make room for a newer one. Removes the text if it gets too high.
  void makeRoom(double height);

 private:
  void display();
  void moveAtRandom();
  void startWhite();
  void popUp();
  void riseAndFade();
  void resize(double size);

  const FloatingText look_;
  const Color color_;
  double room_ = 0;  // height that newer texts have needed so far
};
