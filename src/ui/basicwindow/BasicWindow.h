#pragma once

#include <string>

#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"

// Types of window frames.
namespace BasicWindowConstants {
inline constexpr const char *panelBlue = "StonePanelBlue", *panelEmerald = "StonePanelEmerald",
                            *panelSlanted = "StonePanelSlant", *panelSmall = "StonePanelSm",
                            *panelPlain = "StonePanelPlain";
}

struct BasicWindowOptions {
  std::string backgroundPanelType = BasicWindowConstants::panelPlain;
  std::string title = "";
  Ref<Sprite> bottomContents = {};
  // If false, the shade behind the window is invisible. A click outside never closes a window.
  bool canClickOutsideToClose = true;
  bool showResources = false;  // leaves the resources at the top of the screen visible
  bool tweenOut = true;        // slides in and out
};

// A window with a stone frame, a title, a close button, the content, and a strip of buttons below
// it. It is centred on the screen and as large as its content requires. Content of up to 740 x 360
// fits the screen, or 740 x 390 without the strip. Without content, the window is invisible.
class BasicWindow : public GameSprite {
 public:
  // Dispatched when the window starts to slide out.
  static constexpr Name START_TWEEN{"start_tween"};

  explicit BasicWindow(const BasicWindowOptions& options = {});

  StateButton& closeBtn() const { return *closeBtn_; }

  Sprite& content() const { return *content_; }
  // Centres the content in the frame, regardless of its origin.
  void setContent(const Ref<Sprite>& content);
  // The strip below the content. Anything too large for the strip is scaled down.
  Sprite& bottomContent() const { return *bottom_; }
  void setBottomContent(const Ref<Sprite>& bottom);
  void setTitle(const std::string& title);
  const std::string& title() const { return title_; }
  Sprite& background() const { return *background_; }

  // Fits the frame to the content. Call it when the content has changed its size.
  virtual void resize();

  // Simulates a click on the close button, so that all its listeners run.
  void close();

 protected:
  // Called by the close button and the back key.
  virtual void closeWindow();

  bool removeOnClose = true;           // whether closing destroys the window or only detaches it
  double minWidth = 0, minHeight = 0;  // minimum size of the content area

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

// A BasicWindow that is created with its content.
class BasicContentWrapperWindow : public BasicWindow {
 public:
  BasicContentWrapperWindow(const BasicWindowOptions& options, const Ref<Sprite>& content)
      : BasicWindow(options) {
    setContent(content);
  }
};
