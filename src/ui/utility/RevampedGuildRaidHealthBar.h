#pragma once

#include <functional>
#include <string>

#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/ProgressBar.h"

struct HealthBarOptions {
  bool showHealth = false;  // reads 1,234/5,000 HEALTH, on red
  std::string healthName = "HEALTH";
  Ref<DisplayObject> innerImage = {};  // uncovered by the fill
  bool usePercent = false;             // reads 24%
  std::string maxHealthCustom = "";    // read when the value has reached the maximum
};

// A value out of a maximum as a bar: health, experience, collected pieces, points. The fill goes
// from green over yellow to red as the value falls. The origin is the upper left corner.
class RevampedGuildRaidHealthBar : public GameSprite {
 public:
  RevampedGuildRaidHealthBar(double max, double current, double width, double height,
                             const HealthBarOptions& options = {});
  // One that fills a placeholder.
  static RevampedGuildRaidHealthBar& in(DisplayObject& placeholder, double max, double current,
                                        const HealthBarOptions& options = {});

  void setHealth(double value);
  void setMaxValue(double max);
  double max() const { return max_; }
  bool isFull() const { return current_ >= max_; }
  // In place of the colours that go with the value.
  void setCustomColors(Color light, Color dark);
  void setText(const std::string& text);

  // Lets the bar grow or shrink to the value. `done` is called also when another value cuts that
  // short.
  void tweenToValue(double value, std::function<void()> done = {}, double delay = 0);

 private:
  double ratio() const;
  void showFill(double ratio);
  std::string caption() const;

  double max_, current_ = 0;
  HealthBarOptions options_;
  bool customColors_ = false;
  ProgressBar& bar_;
  TextField& text_;
};
