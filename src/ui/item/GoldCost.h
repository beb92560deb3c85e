#pragma once

#include "ui/game/GameSprite.h"

class StateButton;

// Shows the price of a button's action in gold. The price and the button are red if the player
// can't afford it.
class GoldCost : public GameSprite {
 public:
  explicit GoldCost(StateButton& button);

  void setCost(int cost);
  // Returns true if the player can afford the price. Otherwise shows `refusal` in a message and
  // returns false.
  bool check(const std::string& refusal) const;

  void update() override;

 private:
  const Ref<StateButton> button_;
  int cost_ = 0;
};
