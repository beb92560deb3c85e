#include "ui/guild/GuildWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"

void endWithGuild(GameSprite& window) {
  player().on(CharacterEvent::GUILD_CHANGE, &window, [&window] {
    if (!player().guildData()) window.remove();
  });
}

GuildWindow::GuildWindow(const char* symbol) {
  Art::fill(*this, symbol);
  player().on(CharacterEvent::GUILD_CHANGE, this, [this] {
    if (!player().guildData()) return window().remove();
    if (window().leaving) return;
    if (isAllowed()) return onGuildChange();
    window().close();
    DialogManager::whenUndisturbed(
        nullptr, [] { DialogManager::showErrorCode(ErrorCode::GUILD_PERMISSIONS); });
  });
}
