/*
 * Runs the log and the input field shared by the chat tabs and the whisper windows. Enter and the
 * send button both lead to submit(), which empties the input, strips the tags and hands the text
 * to the subclass through send(). The text as typed stays in sent_, so that a later refuse() can
 * put it back. Opening and closing both go through setOpen().
 */
#include "ui/chat/ChatPane.h"

#include "model/app/AppInfo.h"
#include "model/chat/ChatLine.h"
#include "runtime/art/Art.h"
#include "runtime/display/Markup.h"
#include "runtime/display/Stage.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Keys.h"
#include "ui/utility/ScrolledText.h"
#include "utility/Markup.h"

// Creates the parts of a pane, and returns the log of its messages.
static ScrolledText& fillPane(Sprite& pane, std::string_view symbol) {
  Art::fill(pane, symbol);
  const bool selectable = !AppInfo::isMobile();
  return ScrolledText::over(pane.child<TextField>("contentTxt"), selectable);
}

// log_ must stay declared before input_. Fields are initialized in that order, and fillPane() has
// to create the artwork before inputTxt can be looked up in it.
ChatPane::ChatPane(std::string_view symbol, int maxLines)
    : log_(fillPane(*this, symbol)), input_(child<TextField>("inputTxt")) {
  log_.maxLines = maxLines;
  log_.clearLines();
  log_.field().tabEnabled = false;

  input_.setText("");
  input_.setMaxLength(ChatLine::MAX_LENGTH);
  input_.on(event::change, this, &ChatPane::updateInput);
  Util::onEnter(input_, this, [this] { submit(); });
  child("hintTxt").mouseEnabled = false;
  Util::onClick(child("sendBtn"), this, &ChatPane::submit);

  keepFocusInInput();
  open();
}

// Returns the keyboard focus to the input after the player has clicked the log or a button.
void ChatPane::keepFocusInInput() {
  on(event::release, this, [this] {
    // Marked text in the log is left alone so that it can be copied. The copy handler below takes
    // the focus afterwards.
    const bool isSelecting = log_.field().marked();
    if (!isSelecting && !stage()->wantsText()) takeFocus();
  });
  log_.field().on(event::copy, this, [this] {
    takeFocus();
    input_.select(input_.length(), input_.length());
  });
}

void ChatPane::addText(std::string markup) { log_.addLine(std::move(markup)); }

void ChatPane::showError(std::string_view markup) {
  addText(colored(markup, ChatLine::TEXT_COLOR_ERROR));
}

void ChatPane::refuse(std::string_view why) {
  showError(why);
  // The refusal may arrive after the player has begun another message. If "wait" is already in the
  // input, it stays, and the refused text is not restored.
  if (input_.blank()) setTyped(sent_);
}

void ChatPane::clearChat() { log_.clearLines(); }

std::string ChatPane::text() const {
  std::string all;
  for (const std::string& line : log_.lines()) all += line + "<br>";
  return all;
}

void ChatPane::takeFocus() {
  if (AppInfo::isMobile()) return;  // the phone's keyboard would cover the log
  if (stage() && input_.editable()) stage()->setFocus(&input_);
}

void ChatPane::close(const std::string& notice) {
  child<Sprite>("closedMC").child<TextField>("noticeTxt").setText(notice);
  setOpen(false);

  const bool hasFocus = stage() && stage()->focus() == &input_;
  if (hasFocus) stage()->setFocus(nullptr);
}

void ChatPane::open() { setOpen(true); }

void ChatPane::setOpen(bool isOpen) {
  child("closedMC").setVisible(!isOpen);
  child("isles").setVisible(isOpen);
  input_.setEditable(isOpen);
  Util::adjustColor(&child("inputTextBorder"), isOpen ? 0 : 0.5);
  // Comes last because it reads the editable state set above.
  updateInput();
}

void ChatPane::setTyped(const std::string& text) {
  input_.setText(text);
  updateInput();
}

void ChatPane::submit() {
  // Enter doesn't depend on the state of the send button, so the input is checked here too. An
  // empty one ends silently, while a few spaces go on to the error below.
  if (input_.text().empty() || !input_.editable()) return;

  sent_ = input_.text();  // refuse() puts it back into the input
  setTyped("");
  log_.scrollToNextLine = true;

  const std::string text = Util::stripHTML(sent_);
  const bool isBlank = Util::removeExtraWhiteSpace(text).empty();
  if (isBlank)
    showError("You cannot send blank messages!");
  else
    send(text);
}

void ChatPane::updateInput() {
  const bool empty = input_.blank();
  child("hintTxt").setVisible(empty && input_.editable());
  Util::enableButton(&child("sendBtn"), !empty && input_.editable());
}
