#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class StateButton;
class ZoneNodeBattleRef;
class ZoneNodeRef;

// A node in the list of a zone, with its stars, its energy cost, its enemies and a button for the
// battle.
class ZoneNodeTile : public GameSprite {
 public:
  explicit ZoneNodeTile(Record<ZoneNodeRef> node);

  const Record<ZoneNodeRef>& nodeRef() const { return node_; }
  bool greyscaled() const { return greyscaled_; }  // true if the node is locked
  StateButton& battleBtn() const;

  void update() override;
  void updateStars();
  void onClick();
  void enterBattle();  // uses the saved team

  // Opens the team editor during the tutorial. Returns false if it has started the battle instead.
  // Set by the tutorial.
  static inline bool (*openInTutorial)(const ZoneNodeRef& node, GameSprite& editor);

 private:
  void showDetails();
  void showEnemies(const Record<ZoneNodeBattleRef>& battle);
  void arrangeEnemies();

  const Record<ZoneNodeRef> node_;
  Sprite& container_;  // parts that are darkened if the node is locked
  Ref<GameSprite> enemies_;
  Ref<GameSprite> unseenEditor_;  // team editor that starts a battle of the tutorial unseen
  bool greyscaled_ = false;
};
