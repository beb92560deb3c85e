/*
 * Hands the menu, at startup, a function that invites a player and, on success, runs the caller's
 * callback before the success message.
 */
#include "dalcs/GuildDALC.h"
#include "model/character/PlayerSession.h"
#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"

namespace {

// `sent` must not be empty, because calling it would throw.
void sendGuildInvite(const std::string& playerID, std::function<void()> sent) {
  ask(GuildDALC::doInvitePlayer(playerID), PlayerSession::owner(), [sent = std::move(sent)] {
    sent();
    DialogManager::showSuccess(LangBook::lookupString("general", "player_invite"));
  });
}

const bool entered = (MenuOpeners::get().sendGuildInvite = sendGuildInvite, true);

}  // namespace
