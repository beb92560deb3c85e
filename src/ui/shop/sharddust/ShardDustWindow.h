#pragma once

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Shows the player's dust, and the shards that fully fused pets no longer need.
class ShardDustWindowContent : public GameSprite {
 public:
  ShardDustWindowContent();

  void update() override;
  void playGrinding();

 private:
  RowList* grid_;
};

// Shows how much dust the player would get by grinding, and the window's buttons.
class ShardDustWindowBottomContent : public GameSprite {
 public:
  explicit ShardDustWindowBottomContent(int amount = 0);

  void setAmount(int amount);
};

// Grinds all spare shards into dust, which can be spent in the alchemy store.
class ShardDustWindow : public BasicWindow {
 public:
  ShardDustWindow();

 private:
  void grind();

  const Ref<ShardDustWindowContent> shards_;
  const Ref<ShardDustWindowBottomContent> buttons_;
  bool grinding_ = false;
};
