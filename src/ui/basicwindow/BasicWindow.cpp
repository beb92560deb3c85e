#include "ui/basicwindow/BasicWindow.h"

#include <algorithm>

#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {
constexpr double titleMiddle = 15.5, stripMiddle = 21;  // distances from the upper and lower edge
constexpr double corner = 50;  // space for the corner ornaments and the close button

Ref<Sprite> makeFrame(const char* artwork) {
  const Ref<Sprite> frame = Art::create(artwork);
  frame->mouseEnabled = false;
  frame->name = "frame";
  return frame;
}

// Moves an object so that its visible area is centred on a point of its parent.
void centerOn(DisplayObject& object, Point place) {
  const Point center = object.matrix().apply(object.bounds()).center();
  object.setPosition(object.x() - center.x + place.x, object.y() - center.y + place.y);
}

}  // namespace

struct BasicWindow::Frame {
  const char *type, *artwork;
  double sides, top, bottom;  // distances between the content and the frame
  double strip;               // part of `bottom` for the strip of buttons, 0 if there is no strip
};

const BasicWindow::Frame& BasicWindow::frame(const std::string& type) {
  using namespace BasicWindowConstants;
  // type, artwork, sides, top, bottom, strip
  static const Frame frames[] = {
      {panelPlain, "StonePanelPlain", 16, 49.5, 49.5, 26},
      {panelBlue, "StonePanelBlue", 20, 47.5, 47.5, 24},
      {panelEmerald, "StonePanelPlain", 10, 49.5, 49.5, 26},
      {panelSlanted, "StonePanelPlain", 10, 49.5, 49.5, 26},
      {panelSmall, "StonePanelSmall", 20, 50.5, 23.5, 0},
  };
  for (const Frame& each : frames) {
    if (each.type == type) return each;
  }
  return frames[0];  // unknown types look like the plain panel
}

BasicWindow::BasicWindow(const BasicWindowOptions& options)
    : frame_(frame(options.backgroundPanelType)),
      tweening_(options.tweenOut),
      background_(makeFrame(frame_.artwork)) {
  setVisible(false);  // until setContent()
  standAtCenter();

  Art::fill(*this, "BasicWindow");
  closeBtn_ = &child<StateButton>("closeBtn");
  titleTxt_ = &child<TextField>("titleTxt");
  content_ = &child<Sprite>("mainContentPlaceholder");
  bottom_ = &child<Sprite>("bottomContentsPlaceholder");
  replace(find("mainBackgroundPlaceholder"), background_);

  setBottomContent(options.bottomContents);
  setTitle(options.title);
  addShade(options);

  Util::onClick(*closeBtn_, this, [this] { closeWindow(); });
  listenForBack([this] { closeWindow(); });
  if (tweening_) once(event::toStage, this, [this] { slideIn(); });
}

void BasicWindow::addShade(const BasicWindowOptions& options) {
  if (!options.canClickOutsideToClose)
    addBGCantCloseByClickingOutside();
  else if (options.showResources)
    addBGAroundResources();
  else
    addBG();
}

void BasicWindow::slideIn() { Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET}); }

void BasicWindow::setContent(const Ref<Sprite>& content) {
  replace(content_, content);
  content_ = content;
  setVisible(true);
  resize();
}

void BasicWindow::setBottomContent(const Ref<Sprite>& bottom) {
  // placeStrip() scales the strip. The content may be a Panel, which can't be scaled itself.
  const auto strip = make<Sprite>();
  if (bottom) strip->add(bottom);
  replace(bottom_, strip);
  bottom_ = strip;

  // Once the strip has had any content, it keeps its space even if the content is removed.
  const bool frameAllowsStrip = frame_.strip > 0;
  if (bottom && frameAllowsStrip) hasStrip_ = true;
  resize();
}

void BasicWindow::setTitle(const std::string& title) {
  title_ = Util::upperCase(title);
  titleTxt_->setText(title_);
  resize();
}

void BasicWindow::resize() {
  // Heights of the areas above and below the content.
  const double above = frame_.top;
  const double below = hasStrip_ ? frame_.bottom : frame_.bottom - frame_.strip;

  const Rect content = content_->matrix().apply(content_->bounds());
  const double width = std::max(content.width, minWidth) + 2 * frame_.sides;
  const double height = std::max(content.height, minHeight) + above + below;
  Art::stretch(*background_, frame_.artwork, width, height);
  if (frame_.strip > 0) background_->child("shelf").setVisible(hasStrip_);

  // The window's origin is the centre of the frame.
  centerOn(*content_, {0, (above - below) / 2});
  constexpr double closeInset = 5;  // distance between the button's centre and the frame's corner
  closeBtn_->setPosition(width / 2 - closeInset, closeInset - height / 2);
  placeTitle(width, height);
  placeStrip(width, height);
}

void BasicWindow::placeTitle(double width, double height) {
  titleTxt_->setWidth(width - 2 * corner);
  Util::resizeText(*titleTxt_, 0);
  titleTxt_->setPosition(-titleTxt_->width() / 2,
                         titleMiddle - height / 2 - titleTxt_->textHeight() / 2);
}

void BasicWindow::placeStrip(double width, double height) {
  const Rect strip = bottom_->bounds();
  bottom_->setVisible(hasStrip_);
  if (strip.empty()) return;

  constexpr double stripHeight = 34;
  const double scale =
      std::min({1.0, stripHeight / strip.height, (width - 2 * corner) / strip.width});
  bottom_->setScale(scale);
  bottom_->setPosition(-strip.center().x * scale,
                       height / 2 - stripMiddle - strip.center().y * scale);
}

// Unlike closeWindow(), this also tells others who listen to the button.
void BasicWindow::close() { Util::click(closeBtn_); }

void BasicWindow::closeWindow() {
  if (tweening_)
    slideOut();
  else if (removeOnClose)
    remove();
  else
    detach();
}

void BasicWindow::slideOut() {
  if (!parent() || disabled()) return;
  Util::tweenOut(this, {.dy = Util::TWEEN_POSITION_OFFSET, .destroy = removeOnClose});
  if (removeOnClose)
    dispatch(START_TWEEN);
  else
    DialogManager::onClosing(this);
}
