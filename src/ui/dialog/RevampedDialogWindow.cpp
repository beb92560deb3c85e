#include "ui/dialog/RevampedDialogWindow.h"

#include <algorithm>

#include "Droskans.h"
#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Panel.h"
#include "ui/utility/ScrolledText.h"

RevampedDialogWindow::RevampedDialogWindow(Type type, const std::string& title,
                                           const std::string& body, std::any data, bool closeApp,
                                           bool closeWindow)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      type_(type),
      data_(std::move(data)),
      closeApp_(closeApp),
      closeWindow_(closeWindow) {
  const Ref<Sprite> parts = Art::create("DialogWindow");
  const auto buttons = make<Sprite>();
  const auto take = [&](const char* name, const char* caption, Name event, bool shown) {
    const Ref<StateButton> button = &parts->child<StateButton>(name);
    Util::setButtonText(*button, caption);
    button->on(event::click, this, [this, event] {
      AudioManager::playClick();
      answer(event);
    });
    if (shown) buttons->add(button);
    return button;
  };
  yes_ = take("yesBtn", "Yes", DialogEvent::DIALOG_YES, type == TYPE_YES_NO);
  no_ = take("noBtn", "No", DialogEvent::DIALOG_NO, type == TYPE_YES_NO);
  ok_ = take("closeBtn", "Close", DialogEvent::DIALOG_CLOSE, type == TYPE_OK);

  constexpr double margin = 18, maxHeight = 310, smallestText = 14;
  const Ref<TextField> text = &parts->child<TextField>("descTxt");
  const double height = text->height();
  text->setHtmlText(body);
  while (text->textHeight() > maxHeight && text->format().size > smallestText)
    text->setTextSize(text->format().size - 1);
  text->setHeight(std::min(text->textHeight(), maxHeight));
  const auto panel = make<Panel>(false);
  panel->setSize(text->width() + 2 * margin, std::max(text->height(), height) + 2 * margin);
  panel->addRevampedBackground();
  panel->add(text).setPosition(margin, (panel->height() - text->height()) / 2);
  if (text->textHeight() > maxHeight) ScrolledText::over(*text);

  BasicWindow::closeBtn().setVisible(false);
  // close() dismisses a message; a question waits for its answer.
  if (type == TYPE_YES_NO) BasicWindow::closeBtn().off(event::click, this);
  setBottomContent(buttons);
  setContent(panel);
}

void RevampedDialogWindow::answer(Name event) {
  KeepAlive keep;
  dispatch(event);
  if (closeWindow_ && !isRemoved()) {
    dispatch(START_TWEEN);  // a parent that was hidden for it comes back
    remove();
  }
  if (closeApp_ && event != DialogEvent::DIALOG_YES) Droskans::close();
}

// What the back key does.
void RevampedDialogWindow::closeWindow() {
  answer(type_ == TYPE_OK ? DialogEvent::DIALOG_CLOSE : DialogEvent::DIALOG_NO);
}
