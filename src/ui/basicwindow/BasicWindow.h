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
  // Whether the shade behind the window is visible. Despite the name, a click outside never closes
  // the window.
  bool canClickOutsideToClose = true;
  bool showResources = false;  // leaves the resources at the top of the screen visible
  bool tweenOut = true;        // slides in and out
};

// A window with a stone frame, a title, a close button and an optional strip of buttons. It adapts
// its size to the content, which may be up to 740 x 360, or 740 x 390 without the strip. It is
// invisible until it has content.
class BasicWindow : public GameSprite {
 public:
  // Dispatched when the window starts to slide out.
  static constexpr Name START_TWEEN{"start_tween"};

  explicit BasicWindow(const BasicWindowOptions& options = {});

  StateButton& closeBtn() const { return *closeBtn_; }

  Sprite& content() const { return *content_; }
  // Centres the content in the frame, regardless of its origin.
  void setContent(const Ref<Sprite>& content);
  // The strip below the content. Its contents are scaled down if they are too large.
  Sprite& bottomContent() const { return *bottom_; }
  void setBottomContent(const Ref<Sprite>& bottom);
  void setTitle(const std::string& title);
  const std::string& title() const { return title_; }
  Sprite& background() const { return *background_; }

  // Fits the frame to the content. Call it after changing the size of the content.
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
  void addShade(const BasicWindowOptions& options);
  void placeTitle(double width, double height);
  void placeStrip(double width, double height);
  void slideIn();
  void slideOut();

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
