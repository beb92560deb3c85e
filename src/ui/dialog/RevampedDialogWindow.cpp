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

// Puts buttons into a sprite. They keep their positions.
Ref<Sprite> group(std::initializer_list<Ref<StateButton>> buttons) {
  const auto strip = make<Sprite>();
  for (const Ref<StateButton>& button : buttons) strip->add(button);
  return strip;
}

// Returns the dialog's text on a panel that is at least as wide as the title.
Ref<Panel> makeMessage(const Sprite& artwork, const std::string& body, const TextField& title) {
  const Ref<TextField> text = &artwork.child<TextField>("descTxt");
  text->setHtmlText(body);

  constexpr double titleMargin = 20;
  const double titleWidth = title.textWidth() + titleMargin;
  return makeTextPanel(text, std::max(artwork.child("narrowest").width(), titleWidth));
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
  const bool isQuestion = type == TYPE_YES_NO;
  const Ref<Sprite> buttons = isQuestion ? group({yes_, no_}) : group({ok_});
  const Ref<Panel> message = makeMessage(*parts, body, child<TextField>("titleTxt"));

  BasicWindow::closeBtn().setVisible(false);
  // close() clicks this button even though it is hidden. Ignore such clicks on a question, because
  // the player has to answer it.
  if (isQuestion) BasicWindow::closeBtn().off(event::click, this);

  setBottomContent(buttons);
  setContent(message);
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
    // Announce that the dialog is closing, so that DialogManager shows its hidden parent again.
    dispatch(START_TWEEN);
    remove();
  }

  const bool isDismissed = event != DialogEvent::DIALOG_YES;
  if (options_.closeApp && isDismissed) Droskans::close();
}

// Called by the back key and the close button of the frame.
void RevampedDialogWindow::closeWindow() {
  answer(type_ == TYPE_OK ? DialogEvent::DIALOG_CLOSE : DialogEvent::DIALOG_NO);
}
