#include "ui/guild/options/GuildSendInviteWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Keys.h"
#include "utility/Markup.h"

namespace {

class GuildSendInviteWindowContent : public GuildWindow {
 public:
  GuildSendInviteWindowContent() : GuildWindow("GuildSendInviteWindowContent") {
    Util::onClick(child("sendBtn"), this, [this] { send(); });
    Util::onEnter(input(), this, [this] { send(); });
  }

 private:
  TextField& input() { return child<TextField>("inputTxt"); }

  void send() {
    const std::string id = Util::trimSpacing(input().text());
    if (id.empty()) return;
    if (id == player().playerID())
      return void(DialogManager::showErrorCode(ErrorCode::REFER_INVALID_CODE));
    ask(GuildDALC::doInvitePlayer(id), this, [this] {
      DialogManager::showSuccess(LangBook::lookupString("general", "player_invite"));
      input().setText("");
    });
  }
};

}  // namespace

GuildSendInviteWindow::GuildSendInviteWindow()
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Invite"}) {
  setContent(make<GuildSendInviteWindowContent>());
}
