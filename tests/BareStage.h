#pragma once

#include <string>
#include <vector>

#include "Droskans.h"
#include "model/audio/AudioManager.h"
#include "runtime/display/Stage.h"
#include "ui/game/GameContainer.h"

// Puts the game's root on a stage without starting a session, to test single controls.
class BareStage {
 public:
  BareStage() {
    Droskans::enterStage(stage);
    container = Droskans::CONTAINER();
    AudioManager::onSound = [this](std::string_view link) { sounds.emplace_back(link); };
    stage->on(event::close, container, [this] { ++closed; });
    const auto evening = make<Sprite>();
    evening->graphics().linearGradient({{0x24306E, 1, 0}, {0x6B4699, 1, 0.6}, {0xC08A78, 1, 1}},
                                       {0, 0}, {0, 480});
    evening->graphics().rect(0, 0, 1200, 700);
    container->addToLayer(evening, GameContainer::LAYER_PROJECT);
  }
  ~BareStage() {
    Droskans::shutDown();
    AudioManager::onSound = nullptr;
  }

  void resize(int width, int height) { stage->setSize(width, height); }

  const Ref<Stage> stage = make<Stage>(800, 480);
  Ref<GameContainer> container;

  std::vector<std::string> sounds;  // names of the sounds played so far
  int closed = 0;                   // number of requests to close the game
};
