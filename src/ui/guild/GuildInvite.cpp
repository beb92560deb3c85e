#include "dalcs/GuildDALC.h"
#include "model/lang/LangBook.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/Invitation.h"
#include "ui/menu/MenuOpeners.h"

namespace {

void sendGuildInvite(const std::string& playerID) {
  awaitInvitation(GuildDALC::doInvitePlayer(playerID),
                  LangBook::lookupString("general", "player_invite"), GameContainer::LAYER_DIALOG);
}

const bool entered = (MenuOpeners::get().sendGuildInvite = sendGuildInvite, true);

}  // namespace
