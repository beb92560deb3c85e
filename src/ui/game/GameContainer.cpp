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

      shades_.paint(painter, i);
      paintHidden(painter, i);
      const bool isFading = shade && window.alpha() > 0 && window.alpha() < 1;
      if (isFading) painter.beginGroup();
      window.paint(painter);
      if (isFading) painter.endGroup();
    }
    shades_.paint(painter, count());
  }

  // Keeps drawing a hidden window until the window that replaced it has faded in. Otherwise the
  // page behind them would be visible for a moment.
  void paintHidden(Painter& painter, int index) const {
    const double alpha = shades_.opacityWhileReplaced(*this, index);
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
    DisplayObject* target = Sprite::pointerTarget(local);
    const DisplayObject* window = target;
    while (window && window->parent() != this) window = window->parent();

    constexpr double looksVisible = 0.9;  // minimum alpha
    const bool isFadingIn = window && window->alpha() < looksVisible && Tween::running(window);
    return isFadingIn ? this : target;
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
  constexpr double changePerMillisecond = 0.003;
  const double elapsed = Loop::now() - shadedAt_;
  shadedAt_ = Loop::now();

  // From front to back, because each layer adds its shades to `front` for the layers behind it.
  LayerShades::Front front{.maxChange = elapsed * changePerMillisecond};
  for (auto layer = layers_.rbegin(); layer != layers_.rend(); ++layer) {
    auto& holder = static_cast<LayerHolder&>(*layer->second);  // as created by getLayer()
    holder.shade(front);
  }
}

void GameContainer::addToLayer(const Ref<DisplayObject>& object, int layer) {
  getLayer(layer).add(object);
}

Sprite& GameContainer::getLayer(int layer) {
  const auto existing = layers_.find(layer);
  if (existing != layers_.end()) return *existing->second;

  if (!inner_) {
    inner_ = makeHolder<Sprite>();
    add(inner_);
  }
  const auto above = layers_.upper_bound(layer);
  const int index = above == layers_.end() ? inner_->count() : inner_->indexOf(above->second);
  const Ref<Sprite> holder = makeHolder<LayerHolder>();
  layers_[layer] = holder;
  inner_->insert(holder, index);
  return *holder;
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
