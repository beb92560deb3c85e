#include "ui/dialog/RevampedDialogWindow.h"

#include <algorithm>

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Panel.h"
#include "ui/utility/ScrolledText.h"

namespace {

constexpr double MAX_TEXT_HEIGHT = 310;

void shrinkTallText(TextField& field) {
  constexpr double smallestText = 14;
  while (field.textHeight() > MAX_TEXT_HEIGHT && field.format().size > smallestText)
    field.setTextSize(field.format().size - 1);
}

// Makes the field narrower as long as its text doesn't need another line. This gives the lines a
// similar length.
void balanceLines(TextField& field, double minWidth) {
  constexpr double step = 10;
  const double height = field.textHeight();
  while (field.width() - step >= minWidth) {
    field.setWidth(field.width() - step);
    if (field.textHeight() > height) {
      field.setWidth(field.width() + step);
      return;
    }
  }
}

// Returns a panel with the text. The text scrolls if it is too long.
Ref<Panel> makeTextPanel(const Ref<TextField>& text, double minWidth) {
  shrinkTallText(*text);
  const bool scrolls = text->textHeight() > MAX_TEXT_HEIGHT;
  text->setHeight(std::min(text->textHeight(), MAX_TEXT_HEIGHT));
  if (!scrolls) balanceLines(*text, minWidth);

  constexpr double margin = 20;
  const auto panel = make<Panel>(Panel::UNCLIPPED);
  panel->setSize(text->width() + 2 * margin, text->height() + 2 * margin);
  panel->addRevampedBackground();
  panel->add(text).setPosition(margin, margin);
  if (scrolls) ScrolledText::over(*text);
  return panel;
}

}  // namespace

RevampedDialogWindow::RevampedDialogWindow(Type type, const std::string& title,
                                           const std::string& body, RevampedDialogOptions options)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      type_(type),
      options_(std::move(options)) {
  const Ref<Sprite> parts = Art::create("DialogWindow");
  yes_ = makeButton(*parts, "yesBtn", "Yes", DialogEvent::DIALOG_YES);
  no_ = makeButton(*parts, "noBtn", "No", DialogEvent::DIALOG_NO);
  ok_ = makeButton(*parts, "closeBtn", "Close", DialogEvent::DIALOG_CLOSE);
  const auto buttons = make<Sprite>();
  if (type == TYPE_YES_NO) {
    buttons->add(yes_);
    buttons->add(no_);
  } else {
    buttons->add(ok_);
  }

  const Ref<TextField> text = &parts->child<TextField>("descTxt");
  text->setHtmlText(body);
  constexpr double titleMargin = 20;
  const double titleWidth = child<TextField>("titleTxt").textWidth() + titleMargin;
  const double minWidth = std::max(parts->child("narrowest").width(), titleWidth);
  const Ref<Panel> panel = makeTextPanel(text, minWidth);

  BasicWindow::closeBtn().setVisible(false);
  // Prevent close() from dismissing a yes/no question, because the player must answer it.
  if (type == TYPE_YES_NO) BasicWindow::closeBtn().off(event::click, this);
  setBottomContent(buttons);
  setContent(panel);
}

// Takes a button from the artwork, and makes it give an answer.
Ref<StateButton> RevampedDialogWindow::makeButton(Sprite& artwork, const char* name,
                                                  const char* caption, Name event) {
  const Ref<StateButton> button = &artwork.child<StateButton>(name);
  Util::setButtonText(*button, caption);
  Util::onClick(*button, this, [this, event] { answer(event); });
  return button;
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
