#pragma once

#include <string>

#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A tab with a label. The artwork is "RevampedTab" for the tabs of a window, or
// "BasicTabWithDropshadow" for tabs on a panel.
class RevampedTab : public GameSprite {
 public:
  explicit RevampedTab(const std::string& text = "", const char* artwork = "RevampedTab");

  void setDisplayText(const std::string& text);
  const std::string& displayText() const { return text_; }

  bool selected() const { return selected_; }
  void setSelected(bool selected);
  // Turns on or off a glow that draws attention to the tab.
  void setGlow(bool on) { Util::setGlow(this, on); }
  // Shows or hides a badge that draws attention to the tab.
  void setBadge(bool on) { Util::setBadge(this, on, {.fromRight = 13}); }

  TextField& label() const { return label_; }
  // Stretches the tab without distorting its label.
  void setWidth(double width) override;

 private:
  std::string text_;
  bool selected_ = false;
  DisplayObject &on_, &off_;
  TextField& label_;
};
