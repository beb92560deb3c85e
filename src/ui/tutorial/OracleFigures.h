#pragma once

#include "model/dialog/DialogBook.h"
#include "ui/game/GameSprite.h"

class TextField;

// Maple, who shows new players around. Her figures only speak: they take no input, and know nothing
// of the tutorial. Each shows its art's "bubble" with a "speechTxt" in it.
class OracleBase : public GameSprite {
 public:
  using Mappings = DialogFrameRef::Mappings;

  // Says the first frame of that dialogue, or the link itself where there is none.
  void setDialog(const std::string& link, const Mappings& mappings = {});
  const std::string& stuffToSay() const { return stuffToSay_; }

  virtual void tweenIn() = 0;
  void tweenOut() override;

 protected:
  explicit OracleBase(const char* symbol);
  Sprite& chatBubble() const { return child<Sprite>("bubble"); }
  TextField& chatBubbleText() const;
  virtual void fitBubble() = 0;  // to a new text

 private:
  void setChatBubbleText(const std::string& words);

  std::string stuffToSay_;
};

// She rises from the lower edge of the screen, where her origin is, with the bubble over her head.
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

  // Whether she belongs at the right edge, and looks to the left.
  static bool standsRight(Stance stance) { return stance >= ORACLE_POINT_LEFT; }
  void tweenIn() override;

  Rect bubbleAtRest() const { return bubbleAtRest_; }  // with her name, without the tail
  // The bubble goes this far above that place, on a long tail.
  void raiseBubble(double rise);

 private:
  void fitBubble() override;

  const Stance stance_;
  double restY_;
  Rect bubbleAtRest_;
};

// Her face beside a bubble of at most two lines.
class OracleSmall : public OracleBase {
 public:
  explicit OracleSmall(const std::string& link, const Mappings& mappings = {});

  void tweenIn() override;

 private:
  void fitBubble() override;
};

// Bobs over its origin, and points down at it.
class HelperArrow : public GameSprite {
 public:
  explicit HelperArrow(double tweenYDist = 20, double rest = -5);
};
