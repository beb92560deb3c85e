#pragma once

#include <string>

#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A tab with a label, bright while it is selected. Its artwork is "RevampedTab", the tabs of
// windows, or "BasicTabWithDropshadow" for tabs that stand on a panel of their own.
class RevampedTab : public GameSprite {
 public:
  explicit RevampedTab(const std::string& text = "", const char* artwork = "RevampedTab");

  void setDisplayText(const std::string& text);
  const std::string& displayText() const { return text_; }

  bool selected() const { return selected_; }
  void setSelected(bool selected);
  // A pulsing glow that calls for a look at the tab's content.
  void setGlow(bool on) { Util::setGlow(this, on); }
  // A mark that something waits there. It keeps off the next tab.
  void setBadge(bool on) { Util::setBadge(this, on, {}, 13); }

  TextField& label() const { return label_; }
  // The label keeps its shape.
  void setWidth(double width) override;

 private:
  std::string text_;
  bool selected_ = false;
  DisplayObject &on_, &off_;
  TextField& label_;
};
