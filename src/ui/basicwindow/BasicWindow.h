#pragma once

#include <string>

#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"

// The frames that windows come in.
namespace BasicWindowConstants {
inline constexpr const char *panelBlue = "StonePanelBlue", *panelEmerald = "StonePanelEmerald",
                            *panelSlanted = "StonePanelSlant", *panelSmall = "StonePanelSm",
                            *panelPlain = "StonePanelPlain";
}

struct BasicWindowOptions {
  std::string backgroundPanelType = BasicWindowConstants::panelPlain;
  std::string title = "";
  Ref<Sprite> bottomContents = {};
  // Only how the shade behind the window looks: no click outside closes a window.
  bool canClickOutsideToClose = true;
  bool showResources = false;  // leaves the top of the screen clear
  bool tweenOut = true;        // slides in and out
};

// A framed window: a stone panel with a title, a close button, the content and a strip of buttons
// below it. It stands at the middle of the screen, as large as its content asks for: one of up to
// 740 x 360 fits the screen, 740 x 390 without the strip. Without content it can't be seen.
class BasicWindow : public GameSprite {
 public:
  // The window has begun to slide out.
  static constexpr Name START_TWEEN{"start_tween"};

  explicit BasicWindow(const BasicWindowOptions& options = {});

  StateButton& closeBtn() const { return *closeBtn_; }

  Sprite& content() const { return *content_; }
  // Centres the content in the frame, wherever its own origin is.
  void setContent(const Ref<Sprite>& content);
  // The strip's contents are made smaller when they are too large for it.
  Sprite& bottomContent() const { return *bottom_; }
  void setBottomContent(const Ref<Sprite>& bottom);
  void setTitle(const std::string& title);
  const std::string& title() const { return title_; }
  Sprite& background() const { return *background_; }

  // Lays the frame out around the content; to be called when the content has changed its size.
  virtual void resize();

  // Presses the close button, for all who listen to it.
  void close();

 protected:
  // What the close button and the back key do.
  virtual void closeWindow();

  bool removeOnClose = true;           // else a closed window is kept, off the display
  double minWidth = 0, minHeight = 0;  // room for the content that is kept in any case

 private:
  struct Frame;
  static const Frame& frame(const std::string& type);

  const Frame& frame_;
  std::string title_;
  bool tweening_, hasStrip_ = false;
  StateButton* closeBtn_;
  TextField* titleTxt_;
  Ref<Sprite> background_, content_, bottom_;
};

// Frames a ready-made object.
class BasicContentWrapperWindow : public BasicWindow {
 public:
  BasicContentWrapperWindow(const BasicWindowOptions& options, const Ref<Sprite>& content)
      : BasicWindow(options) {
    setContent(content);
  }
};
