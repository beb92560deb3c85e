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

// Requests the battle. The popup has been hidden since the player chose a team, so this shows it
// again if the server rejects the battle.
void requestBattle(DisplayObject* popup, const RevampedGuildRaidRef& raid, int difficulty) {
  // The battle screen appears when the server's first message about the battle arrives.
  const auto waitForBattle = [] {};
  ask(GameDALC::doRaidBattle(raid, difficulty), popup, waitForBattle,
      {.keepLoading = true,
       .apply = [](DALCEvent& reply) { creditRefills(reply.esob); },
       .failed = [popup] { popup->setVisible(true); }});
}

// Tells the raid's story if the player hasn't seen it, and then starts the battle.
void fight(DisplayObject* popup, const Record<RevampedGuildRaidRef>& raid, int difficulty) {
  const auto startBattle = [=] { requestBattle(popup, *raid, difficulty); };

  const Record<DialogRef> story = DialogBook::lookup(raid->loreLink());
  if (story && !story->shown())
    DialogPopup::play(story)->once(event::clear, popup, startBattle);
  else
    startBattle();
}

using Battles = std::vector<Record<RevampedGuildRaidBattleRef>>;

void showSelected(const RevampedDropdown& list, const Battles& battles,
                  const ShowBattle& showBattle) {
  const auto battle = valueAt(battles, list.selectedIndex());
  if (battle) showBattle(*battle);
}

// Updates a tile from the reply to a request to join the raid.
void takeRaid(RevampedGuildZoneTile& tile, const ServerObject& reply) {
  ServerObject raid = reply;
  // The reply doesn't always contain the raid's id.
  if (!raid.has(GUILD_ZONE_RAID_ID)) raid.setInteger(GUILD_ZONE_RAID_ID, tile.raidRef()->id());
  tile.reloadRaidData(raid);
}

}  // namespace

RevampedDropdown& showDifficulties(DisplayObject& placeholder, RevampedGuildZoneTile& tile,
                                   const RevampedGuildRaidRef& raid, const ShowBattle& showBattle) {
  std::vector<DropdownObject> entries;
  for (const auto& battle : raid.battles()) entries.push_back({battle->name()});
  RevampedDropdown* list = &RevampedDropdown::in(placeholder, "Difficulty", std::move(entries));
  list->name = "difficultyDrop";
  list->setIndex(tile.lastSelectedDifficulty());

  showSelected(*list, raid.battles(), showBattle);
  list->on(event::change, &tile, [&tile, list, battles = raid.battles(), showBattle] {
    tile.setLastSelectedDifficulty(list->selectedIndex());
    showSelected(*list, battles, showBattle);
  });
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
  // The server has one request for summoning a boss and for joining a raid that is already running.
  const Request request = GuildRaidDALC::doSummonRaid(tile.raidRef()->id());
  const auto updateTile = [tile = Ref(&tile)](DALCEvent& reply) { takeRaid(*tile, reply.esob); };
  ask(request, owner, joined, {.apply = updateTile});
}

// Returns false if there is no such difficulty, or if the map has closed.
bool attackRaid(DisplayObject& popup, RevampedGuildZoneTile& tile, int difficulty) {
  const Record<RevampedGuildRaidRef> currentTier = tile.liveRaidRef();
  const auto battle = valueAt(currentTier->battles(), difficulty);
  if (!battle || !tile.zonePage()) return false;
  tile.zonePage()->battleRef = battle;  // to be repeated after BattleEvent::BATTLE_RESET

  using Window = RevampedPreBattleSelectWindow;
  const auto teamWindow = make<Window>(Window::GUILD_ZONE_TILE, nullptr, battle);
  const auto onTeamSaved = [popup = &popup, raid = tile.raidRef(), difficulty,
                            teamWindow = teamWindow.get()] {
    teamWindow->remove();
    fight(popup, raid, difficulty);
  };
  teamWindow->pbsContent().once(RevampedPreBattleSelectContent::TEAM_SAVED, &popup, onTeamSaved);
  closeWithoutGuild(*teamWindow);
  DialogManager::showDialog(teamWindow, &popup);
  return true;
}
