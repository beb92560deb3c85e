/*
 * Turns simulated input into calls on the stage: points are converted from the container's
 * coordinates to global ones, and each press or wheel turn first moves the pointer there. After a
 * test, the stage can be painted into a PNG file.
 */
#include "Screen.h"

#include <cstdlib>
#include <fstream>

#include "runtime/render/Painter.h"
#include "ui/dialog/DialogManager.h"

Point Screen::middle(const DisplayObject& object) {
  return Droskans::CONTAINER()->toLocal(object.toGlobal(object.bounds().center()));
}

void Screen::move(Point to) { stage->movePointer(container->toGlobal(to)); }

void Screen::press(Point at) {
  move(at);
  stage->pressPointer();
}

void Screen::click(Point at) {
  press(at);
  release();
}

void Screen::drag(Point from, Point to, int steps) {
  press(from);
  // Starts at 1 because the pointer is already at the first point. The last step has part = 1 and
  // ends at `to`.
  for (int i = 1; i <= steps; ++i) {
    const double part = double(i) / steps;
    move({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
    wait(16);
  }
  release();
}

void Screen::turnWheel(Point at, double delta) {
  move(at);
  stage->turnWheel(delta);
}

void Screen::goBack() {
  // The cast gives null if there is no dialog or if it isn't a GameDisplay, and then nothing
  // happens.
  if (auto* window = dynamic_cast<GameDisplay*>(DialogManager::getLastDialog())) window->doBack();
}

void Screen::TearDown() {
  const char* folder = std::getenv("SHOTS");
  if (!folder) return;

  Painter& painter = Painter::shared();
  painter.beginPicture(stage->stageWidth(), stage->stageHeight());
  stage->paint(painter);
  const auto png = painter.endPicture()->encodePng();
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  const std::string name = std::string(test.test_suite_name()) + "." + test.name();
  std::ofstream(std::string(folder) + "/" + name + ".png", std::ios::binary)
      .write(reinterpret_cast<const char*>(png.data()), static_cast<std::streamsize>(png.size()));
}
