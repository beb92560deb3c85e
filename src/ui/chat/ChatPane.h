#pragma once

#include <string>
#include <string_view>

#include "ui/game/GameSprite.h"

class ScrolledText;
class TextField;

// Base class of the chat window's tabs and of the whisper windows. Shows a log of messages above an
// input field. Clicking a name dispatches a LinkEvent that bubbles up to the window.
class ChatPane : public GameSprite {
 public:
  void addText(std::string markup);           // markup of a ChatLine
  void showError(std::string_view markup);    // shows the text in grey
  virtual void refuse(std::string_view why);  // shows the reason, and restores the message
  void clearChat();
  std::string text() const;  // the log, with "<br>" after each message
  void takeFocus();

 protected:
  // `symbol` is the artwork. It must contain contentTxt, inputTextBorder, inputTxt, hintTxt,
  // sendBtn, isles, and a ChatClosed called closedMC.
  ChatPane(std::string_view symbol, int maxLines);

  // Called when the player submits a message. Tags have already been removed.
  virtual void send(const std::string& text) = 0;

  // Disables the input and covers the pane with a notice, until open() is called.
  void close(const std::string& notice);
  void open();
  void setTyped(const std::string& text);
  ScrolledText& log() const { return log_; }
  TextField& input() const { return input_; }
  const std::string& sent() const { return sent_; }

 private:
  void keepFocusInInput();
  void submit();
  void setOpen(bool isOpen);
  void updateInput();

  ScrolledText& log_;
  TextField& input_;
  std::string sent_;  // the last message, as the player typed it
};
