#pragma once

#include <functional>
#include <string>

#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/ProgressBar.h"

struct HealthBarOptions {
  bool showHealth = false;  // shows "1,234/5,000 HEALTH" on a red fill
  std::string healthName = "HEALTH";
  Ref<DisplayObject> innerImage = {};  // picture instead of a coloured fill
  bool usePercent = false;             // shows a percentage such as "24%"
  std::string maxHealthCustom = "";    // text while the bar is full
};

// A bar that shows a value relative to its maximum, such as health or experience. Its colour
// changes from green to yellow to red as the value falls. The origin is the upper left corner.
class RevampedGuildRaidHealthBar : public GameSprite {
 public:
  RevampedGuildRaidHealthBar(double max, double current, double width, double height,
                             const HealthBarOptions& options = {});
  // Creates a health bar that fills a placeholder.
  static RevampedGuildRaidHealthBar& in(DisplayObject& placeholder, double max, double current,
                                        const HealthBarOptions& options = {});

  void setHealth(double value);
  void setMaxValue(double max);
  double max() const { return max_; }
  bool isFull() const { return current_ >= max_; }
  // Sets fixed colours that don't depend on the value.
  void setCustomColors(Color light, Color dark);
  void setText(const std::string& text);

  // Animates the bar to a new value. `done` is also called if another value interrupts the
  // animation.
  void tweenToValue(double value, std::function<void()> done = {}, double delay = 0);

 private:
  double ratio() const;
  void animateFill(std::function<void()> done, double delay);
  void showFill(double ratio);
  void showColors(double ratio);
  std::string caption() const;

  double max_, current_ = 0;
  HealthBarOptions options_;
  bool customColors_ = false;
  ProgressBar& bar_;
  TextField& text_;
};
