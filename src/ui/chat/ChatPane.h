#pragma once

#include <string>
#include <string_view>

#include "ui/game/GameSprite.h"

class ScrolledText;
class TextField;

// A log of chat lines with the input below it: what the tabs of the chat window and the whisper
// windows have in common. A click on a name rises to the window as a LinkEvent.
class ChatPane : public GameSprite {
 public:
  void addText(std::string markup);           // that of a ChatLine
  void showError(std::string_view markup);    // a grey line
  virtual void refuse(std::string_view why);  // what was sent stands in the input again
  void clearChat();
  std::string text() const;  // the log, each line ended by "<br>"
  void takeKeyboard();

 protected:
  // The artwork has contentTxt, inputTextBorder, inputTxt, hintTxt, sendBtn, isles and the
  // ChatClosed closedMC.
  // "ChatPane" fills a tab of the chat window.
  ChatPane(std::string_view symbol, int maxLines);

  // What the player has typed, without tags. The input is empty again.
  virtual void send(const std::string& text) = 0;

  // Darkens the pane, closes its input and says why; an empty notice opens it again.
  void setClosed(const std::string& notice);
  void setTyped(const std::string& text);
  ScrolledText& log() const { return log_; }
  TextField& input() const { return input_; }
  const std::string& sent() const { return sent_; }

 private:
  void submit();
  void updateInput();

  ScrolledText& log_;
  TextField& input_;
  std::string sent_;  // last, as it was typed
};
