#pragma once

#include <string>
#include <vector>

#include "Droskans.h"
#include "runtime/display/Stage.h"
#include "ui/game/GameContainer.h"

// Stands in for the program around the controls: a stage with the root container.
class StandIn {
 public:
  StandIn();
  ~StandIn();

  void resize(int width, int height) { stage->setSize(width, height); }

  const Ref<Stage> stage = make<Stage>(800, 480);
  const Ref<GameContainer> container = make<GameContainer>();
  bool disconnected = false;

  // What the program was asked for.
  std::vector<std::string> sounds;
  int closed = 0;

  static StandIn* current;
};
