#pragma once

#include "ui/game/GameSprite.h"

class RowList;

// A page of the quest window: a scrolling column of tiles, made when the page is first shown.
class QuestWindowContent : public GameSprite {
 public:
  static constexpr double TILE_SPACING = 5;

  void show();

 protected:
  // The symbol has a placeholderPanel.
  QuestWindowContent(const char* symbol, double tileHeight, bool scrollBar = true);
  virtual void setup() {}
  virtual void createTiles() = 0;
  RowList& list() const { return *list_; }
  // As it was drawn, however the lights in it turn.
  Rect contentBounds() const override { return box_; }

 private:
  Rect box_;
  RowList* list_;
  bool built_ = false;
};
