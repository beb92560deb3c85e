#include "ui/dialog/RevampedDialogWindow.h"

#include <algorithm>

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Panel.h"
#include "ui/utility/ScrolledText.h"

namespace {

// Shrinks a field to fit its text, with lines of similar length. Reduces the font size first if the
// text is too tall.
void fitBox(TextField& field, double minWidth) {
  constexpr double maxHeight = 310, smallestText = 14, step = 10;
  while (field.textHeight() > maxHeight && field.format().size > smallestText)
    field.setTextSize(field.format().size - 1);
  const double height = field.textHeight();
  field.setHeight(std::min(height, maxHeight));
  while (height <= maxHeight && field.width() - step >= minWidth) {
    field.setWidth(field.width() - step);
    if (field.textHeight() > height) return field.setWidth(field.width() + step);
  }
}

}  // namespace

RevampedDialogWindow::RevampedDialogWindow(Type type, const std::string& title,
                                           const std::string& body, RevampedDialogOptions options)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      type_(type),
      options_(std::move(options)) {
  const Ref<Sprite> parts = Art::create("DialogWindow");
  const auto buttons = make<Sprite>();
  const auto take = [&](const char* name, const char* caption, Name event, bool shown) {
    const Ref<StateButton> button = &parts->child<StateButton>(name);
    Util::setButtonText(*button, caption);
    Util::onClick(*button, this, [this, event] { answer(event); });
    if (shown) buttons->add(button);
    return button;
  };
  yes_ = take("yesBtn", "Yes", DialogEvent::DIALOG_YES, type == TYPE_YES_NO);
  no_ = take("noBtn", "No", DialogEvent::DIALOG_NO, type == TYPE_YES_NO);
  ok_ = take("closeBtn", "Close", DialogEvent::DIALOG_CLOSE, type == TYPE_OK);

  constexpr double margin = 20, titleMargin = 20;
  const Ref<TextField> text = &parts->child<TextField>("descTxt");
  text->setHtmlText(body);
  fitBox(*text, std::max(parts->child("narrowest").width(),
                         child<TextField>("titleTxt").textWidth() + titleMargin));
  const auto panel = make<Panel>(Panel::UNCLIPPED);
  panel->setSize(text->width() + 2 * margin, text->height() + 2 * margin);
  panel->addRevampedBackground();
  panel->add(text).setPosition(margin, margin);
  if (text->textHeight() > text->height()) ScrolledText::over(*text);

  BasicWindow::closeBtn().setVisible(false);
  // Prevent close() from dismissing a yes/no question, because the player must answer it.
  if (type == TYPE_YES_NO) BasicWindow::closeBtn().off(event::click, this);
  setBottomContent(buttons);
  setContent(panel);
}

void RevampedDialogWindow::showCloseButton() {
  BasicWindow::closeBtn().setVisible(true);
  Util::onClick(BasicWindow::closeBtn(), this, [this] { closeWindow(); });
}

void RevampedDialogWindow::answer(Name event) {
  KeepAlive keep;
  dispatch(event);
  if (options_.closeWindow && !isRemoved()) {
    dispatch(START_TWEEN);  // shows the hidden parent again
    remove();
  }
  if (options_.closeApp && event != DialogEvent::DIALOG_YES) Droskans::close();
}

// Called by the back key and the close button of the frame.
void RevampedDialogWindow::closeWindow() {
  answer(type_ == TYPE_OK ? DialogEvent::DIALOG_CLOSE : DialogEvent::DIALOG_NO);
}
