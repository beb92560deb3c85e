#pragma once

#include "ui/game/GameSprite.h"

class StateButton;

// What a button costs. The number and the button are red while the player has less.
class GoldCost : public GameSprite {
 public:
  explicit GoldCost(StateButton& button);

  void setCost(int cost);
  // Whether the player can pay. If not, says so with the text.
  bool check(const std::string& refusal) const;

  void update() override;

 private:
  const Ref<StateButton> button_;
  int cost_ = 0;
};
