#pragma once

#include <map>

#include "ui/game/GameSprite.h"

// A root with numbered layers: higher numbers lie on top, in whatever order they are made.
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
  // Where an object stands, at whatever depth; -1 on no layer.
  int layerOf(const DisplayObject* object) const;
  int getChildIndexInLayer(const DisplayObject* object, int layer);
  // An index past the last child means the top.
  void setChildIndexInLayer(DisplayObject* object, int index, int layer);

  void remove() override;

 private:
  void shade();

  Ref<Sprite> inner_;  // holds the layers
  std::map<int, Ref<Sprite>> layers_;
  double shadedAt_;
};
