#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class StateButton;
class ZoneNodeBattleRef;
class ZoneNodeRef;

// A node in the zone window's list: its stars, its cost, the enemies that wait, and the way in.
class ZoneNodeTile : public GameSprite {
 public:
  explicit ZoneNodeTile(Record<ZoneNodeRef> node);

  const Record<ZoneNodeRef>& nodeRef() const { return node_; }
  bool greyscaled() const { return greyscaled_; }  // it is locked
  StateButton& battleBtn() const;

  void update() override;
  void updateStars();
  void onClick();
  void enterBattle();  // with the team as it is saved

  // Entered by the tutorial, which decides what becomes of the team editor. False when it stays
  // unseen.
  static inline bool (*openInTutorial)(const ZoneNodeRef& node, GameSprite& editor);

 private:
  void showEnemies(const Record<ZoneNodeBattleRef>& battle);

  const Record<ZoneNodeRef> node_;
  Sprite& container_;  // all that is darkened while the node is locked
  Ref<GameSprite> enemies_, unseenWindow_;
  bool greyscaled_ = false;
};
