#pragma once

#include <gmock/gmock.h>

#include "runtime/core/Loop.h"
#include "tests/BareStage.h"

inline Ref<Sprite> rectangle(const Rect& box, Color color = 0x8080FF) {
  auto sprite = make<Sprite>();
  sprite->graphics().fill(color);
  sprite->graphics().rect(box.x, box.y, box.width, box.height);
  return sprite;
}

// A player's hands on the stage. Points are in design units.
class Screen : public testing::Test, public BareStage {
 public:
  static void wait(double milliseconds) { Loop::step(milliseconds); }

  // The middle of what an object shows.
  static Point middle(const DisplayObject& object);
  void move(Point to);
  void press(Point at);
  void release() { stage->releasePointer(); }
  void click(Point at);
  void click(const DisplayObject& object) { click(middle(object)); }
  // Down at one point, over to the other in steps, and up.
  void drag(Point from, Point to, int steps = 10);
  void turnWheel(Point at, double delta);
  // The back key.
  static void goBack();

  // With SHOTS in the environment, saves what is on show in that folder.
  void shoot(const std::string& name) const;
};
