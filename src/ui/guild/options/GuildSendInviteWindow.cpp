/*
 * Sends a guild invitation to the player whose id was typed in. AccountForm is given the names of
 * the button and the input field, and submit() checks the trimmed id before asking the server.
 * After a success the field is cleared for the next invitation.
 */
#include "ui/guild/options/GuildSendInviteWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "utility/Markup.h"

namespace {

class GuildSendInviteWindowContent : public AccountForm {
 public:
  GuildSendInviteWindowContent()
      : AccountForm("GuildSendInviteWindowContent", "sendBtn", {"inputTxt"}) {}

 private:
  void submit() override {
    const std::string id = Util::trimSpacing(value("inputTxt"));
    if (id.empty()) return;
    // Catch the player's own id here, so that it isn't sent to the server.
    if (id == player().playerID()) {
      DialogManager::showErrorCode(ErrorCode::REFER_INVALID_CODE);
      return;
    }

    ask(GuildDALC::doInvitePlayer(id), this, [this] {
      DialogManager::showSuccess(LangBook::lookupString("general", "player_invite"));
      field("inputTxt").setText("");
    });
  }
};

}  // namespace

GuildSendInviteWindow::GuildSendInviteWindow()
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Invite"}) {
  setContent(make<GuildSendInviteWindowContent>());
  // The content isn't a GuildWindow, so it doesn't react by itself when the player's guild is
  // gone.
  closeWithoutGuild(*this);
}
