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

// Tells the raid's story if the player hasn't seen it, and then requests the battle. Shows the
// popup again if the request fails.
void fight(DisplayObject* popup, const Record<RevampedGuildRaidRef>& raid, int difficulty) {
  const auto requestBattle = [=] {
    ask(GameDALC::doRaidBattle(*raid, difficulty), popup, [] {},
        {.keepLoading = true,
         .apply = [](DALCEvent& reply) { creditRefills(reply.esob); },
         .failed = [popup] { popup->setVisible(true); }});
  };

  const Record<DialogRef> story = DialogBook::lookup(raid->loreLink());
  if (story && !story->shown())
    DialogPopup::play(story)->once(event::clear, popup, requestBattle);
  else
    requestBattle();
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
  const auto battle = valueAt(tile.liveRaidRef()->battles(), difficulty);
  if (!battle || !tile.zonePage()) return false;
  tile.zonePage()->battleRef = battle;

  using Window = RevampedPreBattleSelectWindow;
  const auto teamWindow = make<Window>(Window::GUILD_ZONE_TILE, nullptr, battle);
  const auto start = [=, popup = &popup, raid = tile.raidRef(), teamWindow = teamWindow.get()] {
    teamWindow->remove();
    fight(popup, raid, difficulty);
  };
  teamWindow->pbsContent().once(RevampedPreBattleSelectContent::TEAM_SAVED, &popup, start);
  closeWithoutGuild(*teamWindow);
  DialogManager::showDialog(teamWindow, &popup);
  return true;
}
