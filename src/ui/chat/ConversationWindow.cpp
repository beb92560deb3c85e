/*
 * Shows the whispers with one player in a window of their own, and registers that window with
 * DialogManager at startup. The lines and the unsent draft belong to the Conversation, so a
 * reopened window continues where the last one ended. send() only passes the text to the server;
 * the log grows when the conversation reports a change.
 */
#include "dalcs/ChatDALC.h"
#include "model/chat/Conversation.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/chat/ChatPane.h"
#include "ui/dialog/DialogManager.h"

namespace {

class ConversationWindow : public ChatPane {
 public:
  explicit ConversationWindow(const Ref<Conversation>& conversation)
      : ChatPane("ConversationWindow", Conversation::MAX_LINES), conversation_(conversation) {
    for (const std::string& line : conversation->lines()) addText(line);
    // Appends just the newest line, so each change event has to stand for a single added line. The
    // older ones were copied by the loop above.
    conversation->on(event::change, this, [this] { addText(conversation_->lines().back()); });

    child("inputTxt").once(event::toStage, this, &ConversationWindow::takeFocus);
    // Take focus again if the player has clicked something else while the window was appearing.
    Loop::later(0.5, this, [this] {
      if (stage() && !stage()->wantsText()) takeFocus();
    });

    // Keep unsent text, no matter how the window closes.
    setTyped(conversation->draft);
    input().on(event::change, this, [this] { conversation_->draft = input().text(); });
  }

 private:
  void send(const std::string& text) override {
    conversation_->draft.clear();
    ChatDALC::doPrivateMessage(text, conversation_->charID());
  }

  const Ref<Conversation> conversation_;
};

class RevampedConversationWindow : public BasicWindow {
 public:
  explicit RevampedConversationWindow(const Ref<Conversation>& conversation)
      : BasicWindow({.title = conversation->name()}) {
    setContent(make<ConversationWindow>(conversation));
  }
};

const AtStartup registration([] {
  DialogManager::openers().conversation =
      make<RevampedConversationWindow, const Ref<Conversation>&>;
});

}  // namespace
