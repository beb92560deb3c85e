#pragma once

#include "ui/game/GameSprite.h"

class RowList;

// Base class for the tabs of the quest window. Shows a scrolling list of tiles, which are created
// when the tab is first shown.
class QuestWindowContent : public GameSprite {
 public:
  static constexpr double TILE_SPACING = 5;

  void show();

 protected:
  enum class ScrollBar { SHOWN, HIDDEN };

  // The artwork `symbol` must contain a placeholderPanel.
  QuestWindowContent(const char* symbol, double tileHeight, ScrollBar scrollBar = ScrollBar::SHOWN);
  virtual void setup() {}
  virtual void createTiles() = 0;
  RowList& list() const { return *list_; }
  // Returns fixed bounds, because the rotating lights would otherwise change them.
  Rect contentBounds() const override { return box_; }

 private:
  Rect box_;
  RowList* list_;
  bool built_ = false;
};
