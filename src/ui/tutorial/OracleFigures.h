#pragma once

#include "model/dialog/DialogBook.h"
#include "ui/game/GameSprite.h"

class TextField;

// Base class for the figures of Maple, who guides new players through the game. The artwork must
// contain a "bubble" with a "speechTxt" in it.
class OracleBase : public GameSprite {
 public:
  using Mappings = DialogFrameRef::Mappings;

  // Shows the first frame of a dialogue, or the link itself if there is no such dialogue.
  void setDialog(const std::string& link, const Mappings& mappings = {});
  const std::string& stuffToSay() const { return stuffToSay_; }

  virtual void tweenIn() = 0;
  void tweenOut() override;

 protected:
  explicit OracleBase(const char* symbol);
  Sprite& chatBubble() const { return child<Sprite>("bubble"); }
  TextField& chatBubbleText() const;
  virtual void fitBubble() = 0;  // called when the text has changed

 private:
  void setChatBubbleText(const std::string& words);

  std::string stuffToSay_;
};

// The guide standing at the bottom edge of the screen, with the bubble above her head. Her origin
// is on that edge.
class OracleLarge : public OracleBase {
 public:
  enum Stance {
    ORACLE_FLOAT,
    ORACLE_STAND,
    ORACLE_POINT_RIGHT,
    ORACLE_POINT_LEFT,
    ORACLE_STAND_MIRRORED
  };

  OracleLarge(Stance stance, const std::string& link, const Mappings& mappings = {});

  // True if the guide stands at the right edge of the screen and faces left.
  static bool standsRight(Stance stance) { return stance >= ORACLE_POINT_LEFT; }
  void tweenIn() override;

  Rect bubbleAtRest() const { return bubbleAtRest_; }  // includes the name, but not the tail
  // Moves the bubble up from its normal position, and connects it to the guide with a long tail.
  void raiseBubble(double rise);

 private:
  void fitBubble() override;

  const Stance stance_;
  double restY_;
  Rect bubbleAtRest_;
};

// The guide's face beside a bubble of at most two lines.
class OracleSmall : public OracleBase {
 public:
  explicit OracleSmall(const std::string& link, const Mappings& mappings = {});

  void tweenIn() override;

 private:
  void fitBubble() override;
};

// An arrow that bobs above its origin and points down at it.
class HelperArrow : public GameSprite {
 public:
  explicit HelperArrow(double tweenYDist = 20, double lowestY = -5);
};
