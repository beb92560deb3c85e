// Opens the windows for arena events.

#include "dalcs/EventDALC.h"
#include "model/arena/ArenaBattleRef.h"
#include "runtime/core/AtStartup.h"
#include "ui/arena/ArenaRewardsWindow.h"
#include "ui/arena/ArenaVictoryWindow.h"
#include "ui/arena/HeroCooldownWindow.h"
#include "ui/arena/OpponentSelectWindow.h"
#include "ui/battle/BattleOutcome.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/dialog/DialogManager.h"

namespace {

using Occurrence = EventProcessor::Occurrence;
using Editor = RevampedPreBattleSelectContent;

Ref<DisplayObject> opponentSelect(const Occurrence& occurrence, const Editor::Arena& arena) {
  return make<OpponentSelectWindow>(occurrence, arena);
}

// Builds the team editor in one of two modes: EVENT_TYPE_ARENA gives ARENA_FIGHT, and the guild
// arena, the other type registered below, gives GUILD_ARENA_FIGHT.
Ref<DisplayObject> teamSelect(const Occurrence& occurrence, const Editor::Arena& arena) {
  using Window = Editor::Window;
  const bool alone = occurrence->type() == EventRef::EVENT_TYPE_ARENA;
  return make<Window>(alone ? Window::ARENA_FIGHT : Window::GUILD_ARENA_FIGHT, nullptr,
                      std::make_shared<ArenaBattleRef>(arena, occurrence));
}

// Serves both arena types. Its methods tell them apart by the type of the occurrence they are
// given.
class ArenaEventProcessor : public EventProcessor {
 public:
  void enterEvent(const Occurrence& occurrence, int) override {
    EventInfoBook::lookupEvent(occurrence)->pickNewRandom();
    // The window depends on the reply, so it opens only then. The lambda copies `occurrence`,
    // because the caller's reference may be gone by that time.
    askToEnter(occurrence->type(), 0, this, [occurrence](DALCEvent& reply) {
      const Editor::Arena arena = ArenaPlayerInfo::fromEsob(reply.esob);
      // `arena` is tested first, so an empty pointer isn't dereferenced here. Both an empty
      // pointer and an arena without opponents lead to the team editor.
      DialogManager::showDialog(arena && arena->hasOpponents() ? opponentSelect(occurrence, arena)
                                                               : teamSelect(occurrence, arena));
    });
  }

  void showEventLeaderboard(const Occurrence& occurrence,
                            const EventPlayerInfo& standing) override {
    if (occurrence->type() == EventRef::EVENT_TYPE_ARENA)
      DialogManager::showDialog(make<ArenaRewardsWindow>(occurrence, standing));
    else
      DialogManager::showDialog(make<ArenaGuildRewardsWindow>(occurrence, standing));
  }
};

// Fills in the factories through which other code opens these windows, so that code needn't
// include their headers.
const AtStartup registration([] {
  // Both types share one factory, which makes a new processor on each call.
  for (int type : {EventRef::EVENT_TYPE_ARENA, EventRef::EVENT_TYPE_ARENA_GUILD})
    EventDALC::processors[type] = [] { return Ref<EventProcessor>(make<ArenaEventProcessor>()); };
  // The generic lambda passes on whatever arguments it gets, so the constructor's parameter list
  // isn't repeated here.
  Editor::openers() = {
      .heroCooldown = [](auto&&... values) { return make<HeroCooldownWindow>(values...); },
      .opponentSelect = opponentSelect};
  BattleOutcome::arenaVictoryWindow = [](const ArenaVictoryData& victory) {
    return make<ArenaVictoryWindow>(victory);
  };
});

}  // namespace
