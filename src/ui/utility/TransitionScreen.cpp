#include "ui/utility/TransitionScreen.h"

#include "Droskans.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Layout.h"

// Keeps the layer occupied for a moment, so that the listeners for `complete` run before anything
// that waits for an empty layer.
static void endTransitionSoon(GameContainer& root) {
  const auto filler = make<Sprite>();
  root.addToLayer(filler, GameContainer::LAYER_TRANSITION);
  Loop::later(0.1, &root, [&root, filler] {
    filler->detach();
    root.dispatch(event::transitionEnd);
  });
}

TransitionScreen::TransitionScreen(Ref<DisplayObject> hide, Ref<DisplayObject> show,
                                   Ref<Asset> waitFor)
    : hide_(std::move(hide)), show_(std::move(show)), asset_(std::move(waitFor)) {
  Art::fill(*this, "TransitionScreen");
  loadingTxt_ = &child<TextField>("loadingTxt");
  percTxt_ = &child<TextField>("percTxt");
  for (TextField* field : {loadingTxt_.get(), percTxt_.get()}) {
    field->setVisible(false);
    field->setAlpha(0);
  }

  Util::followScreen(this, [this] {
    setPosition(Droskans::CENTER());
    setScale(Droskans::SCREEN_SCALE());
  });
  goStop(1);
  once(event::toStage, this, &TransitionScreen::start);
}

void TransitionScreen::start() {
  constexpr double framesPerSecond = 30;
  // The timer keeps this object alive until the transition ends, even if it is removed earlier.
  timer_ = Timer::every(1000 / framesPerSecond, nullptr, [self = Ref(this)] { self->step(); });
}

void TransitionScreen::step() {
  if (waiting_) {
    const bool mayGoOn = asset_->loaded() || asset_->isRemoved();
    if (!mayGoOn) return;
    stopWaiting();
  }

  next();
  const bool coversScreen = label() == "toggle";
  if (coversScreen && !toggled_) swap();
  if (frame() >= frames()) finish();
}

void TransitionScreen::finish() {
  timer_->stop();
  timer_ = nullptr;
  remove();
  dispatch(event::complete);
  hide_ = show_ = nullptr;
  asset_ = nullptr;
}

void TransitionScreen::swap() {
  toggled_ = true;
  if (hide_) hide_->setVisible(false);
  if (show_) show_->setVisible(true);
  dispatch(event::toggle);
  if (asset_ && !asset_->loaded()) wait();
}

void TransitionScreen::showPerc() {
  percTxt_->setText(decimal(roundHalfUp(asset_->loadedPerc() * 100)) + "%");
}

// Covers the screen until step() finds that the art has loaded. If the progress stops for too long,
// the session ends.
void TransitionScreen::wait() {
  waiting_ = true;
  showPerc();
  stallTimer_ = Timer::once(ServerPlugin::TIMEOUT, this, ServerPlugin::timeOut);
  asset_->on(event::change, this, [this] {
    showPerc();
    stallTimer_->restart();
  });
  fadeTexts(1);
}

void TransitionScreen::stopWaiting() {
  waiting_ = false;
  stallTimer_->stop();
  fadeTexts(0);
}

void TransitionScreen::fadeTexts(double alpha) {
  for (TextField* field : {loadingTxt_.get(), percTxt_.get()}) {
    Tween::stop(field);
    field->setVisible(true);
    animate(field, 0.5, {.alpha = alpha});
  }
}

void TransitionScreen::remove() {
  if (GameContainer* root = Droskans::CONTAINER()) endTransitionSoon(*root);
  GameMovieClip::remove();
}
