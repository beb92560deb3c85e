#pragma once

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// The player's dust, and the shards of pets that can't be fused any further.
class ShardDustWindowContent : public GameSprite {
 public:
  ShardDustWindowContent();

  void update() override;
  void playGrinding();

 private:
  RowList* grid_;
};

// What grinding would give, and the buttons.
class ShardDustWindowBottomContent : public GameSprite {
 public:
  explicit ShardDustWindowBottomContent(int amount = 0);

  void setAmount(int amount);
};

// Grinds all spare shards into dust, which the alchemy store takes.
class ShardDustWindow : public BasicWindow {
 public:
  ShardDustWindow();

 private:
  void grind();
  void onGround();

  const Ref<ShardDustWindowContent> shards_;
  const Ref<ShardDustWindowBottomContent> buttons_;
  bool grinding_ = false;
};
