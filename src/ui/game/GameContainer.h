#pragma once

#include <map>

#include "ui/game/GameSprite.h"

// A root container with numbered layers. Layers with higher numbers are drawn on top, regardless of
// the order in which they are created.
class GameContainer : public GameSprite {
 public:
  GameContainer();

  enum Layer {
    LAYER_PROJECT,
    LAYER_DIALOG,
    LAYER_CHAT,
    LAYER_QUEUE,
    LAYER_TRANSITION,
    LAYER_OVERLAY,
    LAYER_CONVERSATION,
    LAYER_LOADING,
    LAYER_NOTIFICATION,
    LAYER_DEBUG,
    LAYER_DRAG,
    LAYER_WARNINGS
  };

  void addToLayer(const Ref<DisplayObject>& object, int layer);
  Sprite& getLayer(int layer);
  // Returns the layer that contains the object at any depth, or -1.
  int layerOf(const DisplayObject* object) const;
  int getChildIndexInLayer(const DisplayObject* object, int layer);
  // An index beyond the last child moves the object to the top.
  void setChildIndexInLayer(DisplayObject* object, int index, int layer);

  void remove() override;

 private:
  void shade();

  Ref<Sprite> inner_;  // contains the layers
  std::map<int, Ref<Sprite>> layers_;
  double shadedAt_;
};
