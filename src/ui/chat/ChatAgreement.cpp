/*
 * Decides whether the player may chat and, if not, leads them through the outstanding steps: first
 * the age question, then the terms. Answers are kept in the saved state, which mayChat and
 * checkChat both read, so a completed step isn't asked again. An empty text from the server
 * switches off the step it belongs to.
 */
#include "ui/chat/ChatAgreement.h"

#include "Droskans.h"
#include "model/lang/Descriptions.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/ScrolledText.h"

namespace {

class RevampedChatAgreementWindow : public BasicWindow {
 public:
  static constexpr Name AGREED{"AGREED"};

  RevampedChatAgreementWindow() : BasicWindow({.title = "Terms of Service"}) {
    setContent(Art::create("ChatAgreementWindow"));
    ScrolledText::over(content().child<TextField>("termsTxt"))
        .setHtmlText(Util::parseString(VariableBook::chatTermsOfService()));
    Util::onClick(content().child("noBtn"), this, [this] { closeWindow(); });
    Util::onClick(content().child("yesBtn"), this, [this] {
      // Saved before the event is dispatched, so that mayChat() already returns true when the
      // listener opens the chat.
      Droskans::SAVE_STATE().setChatTosVerified(true);
      dispatch(AGREED);
      closeWindow();
    });
  }
};

Ref<RevampedDialogWindow> confirm(const std::string& text, const Object* owner,
                                  std::function<void()> yes) {
  return DialogManager::ask(LangBook::lookupString("general", "confirm"), text, owner,
                            std::move(yes));
}

// Hides the chat's buttons for good.
void hideChatButtons() {
  Droskans::SAVE_STATE().setTooYoungToChat(true);
  MenuScreen& menu = *MenuScreen::current();
  menu.chatButton().setVisible(false);
  // The battle screen may not exist, in which case there is no second button to hide.
  if (menu.battleScreen()) menu.battleScreen()->child("chatBtn").setVisible(false);
}

// Asks players who haven't confirmed their age whether they really are too young.
void askIfTooYoung(const Object* owner) {
  // With an empty question, the player's "no" has no lasting effect and the age question returns
  // at the next attempt.
  const std::string question = VariableBook::chatAgeDoubleConfirm();
  if (!question.empty()) confirm(question, owner, hideChatButtons);
}

// The server disables the age confirmation by sending an empty string.
bool mustConfirmAge() {
  return !Droskans::SAVE_STATE().ageVerified() && !VariableBook::chatAgeConfirm().empty();
}
bool mustAcceptTerms() {
  return !Droskans::SAVE_STATE().chatTosVerified() && !VariableBook::chatTermsOfService().empty();
}

}  // namespace

bool mayChat() { return !mustConfirmAge() && !mustAcceptTerms(); }

// Handles one outstanding step at a time. If none is left, `passed` runs before this function
// returns; otherwise it runs later, from a dialog, which is why the callbacks keep copies of it.
void checkChat(const Object* owner, const std::function<void()>& passed) {
  if (mustConfirmAge()) {
    const auto question = confirm(VariableBook::chatAgeConfirm(), owner, [owner, passed] {
      // The flag must be set before the recursive call, which would otherwise ask for the age
      // again. The second pass continues with the terms or calls `passed`.
      Droskans::SAVE_STATE().setAgeVerified(true);
      checkChat(owner, passed);
    });
    // Declining never leads to `passed`. It opens a second question, and agreeing to that one
    // hides the chat buttons.
    question->on(DialogEvent::DIALOG_NO, owner, [owner] { askIfTooYoung(owner); });
  } else if (mustAcceptTerms()) {
    const auto terms = make<RevampedChatAgreementWindow>();
    terms->once(RevampedChatAgreementWindow::AGREED, owner, passed);
    DialogManager::showOn(GameContainer::LAYER_CHAT, terms);
  } else {
    passed();
  }
}
