#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/event/EventInfoBook.h"
#include "ui/game/GameSprite.h"

// An opponent's card: the team, how hard it is and what beating it brings. A click raises `change`.
class OpponentSelectTeamPanel : public GameSprite {
 public:
  OpponentSelectTeamPanel(int teamPower, const ArenaOpponentInfo& opponent, double multiplier = 1);

  void setDifficulty(ArenaOpponentInfo::Difficulty difficulty);
  void addGlow() { child("glow").setVisible(true); }
  void removeGlow() { child("glow").setVisible(false); }
};

// The saved team of an arena faces up to three opponents, of which the player fights one.
class OpponentSelectWindow : public GameSprite {
 public:
  // Re-picks change the state in place.
  OpponentSelectWindow(Record<EventInfoRef> occurrence, std::shared_ptr<ArenaPlayerInfo> arena);

 private:
  void showGround();
  void showOffer();
  void select(int index);
  void confirmRepick();
  void onRepicked(const ServerObject& reply);
  void play();
  void fleeAndClose();

  const Record<EventInfoRef> occurrence_;
  const Record<EventRef> event_;
  const std::shared_ptr<ArenaPlayerInfo> arena_;
  int teamPower_, selected_ = 0;
  std::vector<OpponentSelectTeamPanel*> cards_;
};
