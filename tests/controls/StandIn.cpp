/*
 * Answers what the controls ask of the program around them, from the single StandIn that registers
 * itself in current. The constructor scales the container to the stage, now and after each resize.
 * STAGE() and CONTAINER() return null without a StandIn; the other functions need one alive,
 * because they dereference it.
 */
#include "StandIn.h"

#include "model/audio/AudioManager.h"
#include "runtime/core/Loop.h"
#include "runtime/render/Painter.h"
#include "ui/dialog/DialogManager.h"

StandIn* StandIn::current = nullptr;

StandIn::StandIn() {
  current = this;
  Loop::setFrameRate(30);
  stage->add(container);
  const auto fit = [this] {
    container->setScale(Droskans::STAGE_SCALE());
    Painter::shared().setStageScale(Droskans::STAGE_SCALE());
  };
  fit();
  stage->on(event::resize, stage, fit);
  const auto evening = make<Sprite>();
  evening->graphics().linearGradient({{0x24306E, 1, 0}, {0x6B4699, 1, 0.6}, {0xC08A78, 1, 1}},
                                     {0, 0}, {0, 480});
  evening->graphics().rect(0, 0, 1200, 700);
  container->addToLayer(evening, GameContainer::LAYER_PROJECT);
}

StandIn::~StandIn() {
  DialogManager::clearDialogs();
  container->remove();
  // Cleared last, so that the functions below still find the stage while dialogs and container are
  // removed.
  current = nullptr;
}

Stage* Droskans::STAGE() { return StandIn::current ? StandIn::current->stage.get() : nullptr; }
GameContainer* Droskans::CONTAINER() {
  return StandIn::current ? StandIn::current->container.get() : nullptr;
}
bool Droskans::DISCONNECTED() { return StandIn::current->disconnected; }
void Droskans::close() { ++StandIn::current->closed; }

Rect Droskans::BOUNDS() {
  // Dividing by the scale turns stage units into container units: at scale 2, a width of 1600
  // becomes 800.
  return {0, 0, STAGE()->stageWidth() / STAGE_SCALE(), STAGE()->stageHeight() / STAGE_SCALE()};
}
Point Droskans::CENTER() { return BOUNDS().center(); }
double Droskans::STAGE_SCALE() {
  return std::min(STAGE()->stageWidth() / DEFAULT_BOUNDS.width,
                  STAGE()->stageHeight() / DEFAULT_BOUNDS.height);
}

void AudioManager::playSound(std::string_view link) { StandIn::current->sounds.emplace_back(link); }
