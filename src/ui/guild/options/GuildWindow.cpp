/*
 * Fills a guild window with its art and follows the player's guild: a change is passed to
 * onGuildChange(), or removes the window if there is no guild left.
 */
#include "ui/guild/options/GuildWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"

GuildWindow::GuildWindow(const char* symbol) {
  Art::fill(*this, symbol);
  // onGuildChange() is called here only while there is guild data, so overrides can use it without
  // a check.
  player().on(CharacterEvent::GUILD_CHANGE, this,
              [this] { player().guildData() ? onGuildChange() : window().remove(); });
}

void showGuildSuccess(const char* key) {
  DialogManager::showMessage(LangBook::lookupString("general", "success"),
                             LangBook::lookupString("guild", key));
}
