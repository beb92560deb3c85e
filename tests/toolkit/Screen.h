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

// Simulates a player's input on an empty stage. Points are in design units.
class Screen : public testing::Test, public BareStage {
 public:
  static void wait(double milliseconds) { Loop::step(milliseconds); }

  // Returns the centre of the object's bounds.
  static Point middle(const DisplayObject& object);
  void move(Point to);
  void press(Point at);
  void release() { stage->releasePointer(); }
  void click(Point at);
  void click(const DisplayObject& object) { click(middle(object)); }
  // Presses at one point, moves to the other in steps, and releases.
  void drag(Point from, Point to, int steps = 10);
  void turnWheel(Point at, double delta);
  // Presses the back key.
  static void goBack();

  // Saves a picture of the screen at the end of each test, if the environment variable SHOTS names
  // a folder for them.
  void TearDown() override;
};
