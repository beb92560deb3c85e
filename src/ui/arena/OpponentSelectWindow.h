#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/event/EventInfoBook.h"
#include "ui/game/GameSprite.h"

// A card with an opponent's team, its difficulty and the points for defeating it. Dispatches
// `change` when it is clicked.
class OpponentSelectTeamPanel : public GameSprite {
 public:
  OpponentSelectTeamPanel(int teamPower, const ArenaOpponentInfo& opponent, double multiplier = 1);

  void setDifficulty(ArenaOpponentInfo::Difficulty difficulty);
  void addGlow() { child("glow").setVisible(true); }
  void removeGlow() { child("glow").setVisible(false); }
};

// Lets the player choose one of up to three arena opponents.
class OpponentSelectWindow : public GameSprite {
 public:
  // Updates `arena` when the player asks for new opponents.
  OpponentSelectWindow(Record<EventInfoRef> occurrence, std::shared_ptr<ArenaPlayerInfo> arena);

 private:
  void showGround();
  void showOwnTeam();
  void showStanding();
  void showOffer();
  void showCards();
  void select(int index);
  void confirmRepick();
  void repick();
  void onRepicked(const ServerObject& reply);
  void play();
  void fleeAndClose();

  const Record<EventInfoRef> occurrence_;
  const Record<EventRef> event_;
  const std::shared_ptr<ArenaPlayerInfo> arena_;
  int teamPower_;
  int selected_ = 0;  // index in `cards_`
  std::vector<OpponentSelectTeamPanel*> cards_;
};
