#include "ui/raid/RaidActions.h"

#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/character/Reward.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildData.h"
#include "runtime/core/Lists.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/guild/GuildWindow.h"
#include "ui/raid/RevampedGuildZonePage.h"
#include "ui/raid/RevampedGuildZoneTile.h"

using namespace EsConstants;

namespace {

// Requests the battle, and shows the popup again if the request fails.
void fight(DisplayObject* popup, const Record<RevampedGuildRaidRef>& raid, int difficulty) {
  const auto askForBattle = [=] {
    ask(GameDALC::doRaidBattle(*raid, difficulty), popup, [] {},
        {.keepLoading = true,
         .apply = [](DALCEvent& reply) { creditRefills(reply.esob); },
         .failed = [popup] { popup->setVisible(true); }});
  };
  const Record<DialogRef> lore = DialogBook::lookup(raid->loreLink());
  if (lore && !lore->shown())
    DialogPopup::play(lore)->once(event::clear, popup, askForBattle);
  else
    askForBattle();
}

}  // namespace

RevampedDropdown& showDifficulties(
    DisplayObject& placeholder, RevampedGuildZoneTile& tile, const RevampedGuildRaidRef& raid,
    const std::function<void(const RevampedGuildRaidBattleRef&)>& chosen) {
  std::vector<DropdownObject> entries;
  for (const auto& battle : raid.battles()) entries.push_back({battle->name(), battle});
  RevampedDropdown* list = &RevampedDropdown::in(placeholder, "Difficulty", std::move(entries));
  list->name = "difficultyDrop";
  list->setIndex(tile.lastSelectedDifficulty());

  const auto show = [chosen, list] {
    if (const DropdownObject* entry = list->selectedObject())
      chosen(*std::any_cast<Record<RevampedGuildRaidBattleRef>>(entry->data));
  };
  list->on(event::change, &tile, [show, &tile, list] {
    tile.setLastSelectedDifficulty(list->selectedIndex());
    show();
  });
  show();
  return *list;
}

void summonRaid(RevampedGuildZoneTile& tile) {
  if (playerMay(GuildRankData::PERMISSION_RAID_SUMMON))
    joinRaid(tile, &tile, [] {});
  else
    DialogManager::showErrorCode(ErrorCode::GUILD_PERMISSIONS);
}

void joinRaid(RevampedGuildZoneTile& tile, const Object* owner,
              const std::function<void()>& joined) {
  ask(GuildRaidDALC::doSummonRaid(tile.raidRef()->id()), owner, joined,
      {.apply = [tile = Ref(&tile)](DALCEvent& reply) {
        // The reply doesn't always contain the raid's id.
        ServerObject raid = reply.esob;
        if (!raid.has(GUILD_ZONE_RAID_ID))
          raid.setInteger(GUILD_ZONE_RAID_ID, tile->raidRef()->id());
        tile->reloadRaidData(raid);
      }});
}

bool attackRaid(DisplayObject& popup, RevampedGuildZoneTile& tile, int difficulty) {
  using Window = RevampedPreBattleSelectWindow;
  const auto battle = valueAt(tile.liveRaidRef()->battles(), difficulty);
  if (!battle || !tile.zonePage()) return false;
  tile.zonePage()->battleRef = battle;
  const auto window = make<Window>(Window::GUILD_ZONE_TILE, nullptr, battle);
  window->pbsContent().once(RevampedPreBattleSelectContent::TEAM_SAVED, &popup,
                            [=, popup = &popup, raid = tile.raidRef(), window = window.get()] {
                              window->remove();
                              fight(popup, raid, difficulty);
                            });
  closeWithoutGuild(*window);
  DialogManager::showDialog(window, &popup);
  return true;
}
