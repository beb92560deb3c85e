/*
 * Listens for changes to the player's guild and removes the window once there is no guild data;
 * content derived from the class is otherwise told to refresh.
 */
#include "ui/guild/GuildWindow.h"

#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"

void closeWithoutGuild(GameSprite& window) {
  player().on(CharacterEvent::GUILD_CHANGE, &window, [&window] {
    if (!player().guildData()) window.remove();
  });
}

GuildWindow::GuildWindow(const char* symbol) {
  Art::fill(*this, symbol);
  player().on(CharacterEvent::GUILD_CHANGE, this, [this] {
    if (player().guildData())
      onGuildChange();
    else
      window().remove();
  });
}
