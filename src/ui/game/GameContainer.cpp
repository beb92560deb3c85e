#include "ui/game/GameContainer.h"

#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"
#include "runtime/render/Painter.h"
#include "ui/game/Shade.h"

namespace {

class LayerHolder : public Sprite {
 public:
  void shade(LayerShades::Front& front) {
    if (shades_.update(*this, front)) changed();
  }

 private:
  // Draws each window on top of its shade. A fading window is drawn as a group, so that overlapping
  // parts don't show through.
  void draw(Painter& painter) const override {
    for (int i = 0; i < count(); ++i) {
      const DisplayObject& window = *at(i);
      Shade* shade = Shade::of(&window);
      if (shade) shade->drawnByLayer = true;
      const bool fades = window.alpha() > 0 && window.alpha() < 1 && shade;
      shades_.paint(painter, i);
      paintHidden(painter, i);
      if (fades) painter.beginGroup();
      window.paint(painter);
      if (fades) painter.endGroup();
    }
    shades_.paint(painter, count());
  }

  // Keeps drawing a hidden window until the window that replaced it has faded in. Otherwise the
  // page behind them would be visible for a moment.
  void paintHidden(Painter& painter, int index) const {
    const double alpha = shades_.remainingOpacity(*this, index);
    if (alpha <= 0) return;
    const auto& window = dynamic_cast<const Sprite&>(*at(index));
    painter.beginGroup();
    painter.push(window.matrix(), window.color(), alpha);
    for (int i = 0; i < window.count(); ++i) window.at(i)->paint(painter);
    painter.pop();
    painter.endGroup();
  }

  // Blocks clicks on a window that is still fading in, and on everything behind it. Otherwise the
  // second half of a double click could press a button that the player hasn't seen yet.
  DisplayObject* pointerTarget(Point local) override {
    constexpr double seen = 0.9;  // minimum alpha at which a window looks fully visible
    DisplayObject *target = Sprite::pointerTarget(local), *window = target;
    while (window && window->parent() != this) window = window->parent();
    return window && window->alpha() < seen && Tween::running(window) ? this : target;
  }

  LayerShades shades_;
};

// Creates a sprite that only reacts to clicks on its children.
template <class T>
Ref<Sprite> makeHolder() {
  auto holder = make<T>();
  holder->mouseEnabled = false;
  return holder;
}

}  // namespace

GameContainer::GameContainer() : shadedAt_(Loop::now()) {
  Loop::phases().on(event::layout, this, &GameContainer::shade);
}

void GameContainer::shade() {
  constexpr double perMillisecond = 0.003;
  const double now = Loop::now();
  LayerShades::Front front{(now - std::exchange(shadedAt_, now)) * perMillisecond};
  for (auto layer = layers_.rbegin(); layer != layers_.rend(); ++layer)
    static_cast<LayerHolder&>(*layer->second).shade(front);
}

void GameContainer::addToLayer(const Ref<DisplayObject>& object, int layer) {
  getLayer(layer).add(object);
}

Sprite& GameContainer::getLayer(int layer) {
  const auto above = layers_.lower_bound(layer);
  if (above != layers_.end() && above->first == layer) return *above->second;
  if (!inner_) add(inner_ = makeHolder<Sprite>());
  const Ref<Sprite> container = layers_[layer] = makeHolder<LayerHolder>();
  inner_->insert(container,
                 above == layers_.end() ? inner_->count() : inner_->indexOf(above->second));
  return *container;
}

// Also releases the layers, so that no more windows can be displayed.
void GameContainer::remove() {
  KeepAlive keep;
  GameSprite::remove();
  layers_.clear();
  inner_ = nullptr;
}

int GameContainer::layerOf(const DisplayObject* object) const {
  for (const auto& [number, layer] : layers_) {
    if (layer->contains(object)) return number;
  }
  return -1;
}

int GameContainer::getChildIndexInLayer(const DisplayObject* object, int layer) {
  return getLayer(layer).indexOf(object);
}

void GameContainer::setChildIndexInLayer(DisplayObject* object, int index, int layer) {
  getLayer(layer).setIndex(object, index);
}
