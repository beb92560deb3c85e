/*
 * Ties a window to a run of an event: the window is closed once the run is over or, for a guild
 * arena, once the player has no guild. The timer announces the end, while leaving the guild closes
 * the window without a message.
 */
#include "ui/event/RunWindow.h"

#include "dalcs/EventDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/profile/PetWindow.h"

Ref<DisplayObject> endingWith(const Record<EventInfoRef>& occurrence,
                              const Ref<GameSprite>& window) {
  if (!occurrence) return window;
  const int type = occurrence->type();
  const auto end = [type, window = window.get()] {
    EventDALC::doEventFlee(type);
    // Whoever has gone on to one of the pets is no longer about the run.
    DialogManager::closeWithKin(window,
                                [](DisplayObject* each) { return dynamic_cast<PetWindow*>(each); });
  };
  // Guild changes that still leave the player in a guild don't end the run.
  if (type == EventRef::EVENT_TYPE_ARENA_GUILD)
    player().on(CharacterEvent::GUILD_CHANGE, window, [end] {
      if (!player().guildData()) end();
    });
  // Extra time in milliseconds: with a buffer of 5 minutes, a PvP window would stay until 300,000
  // ms after the end.
  const double grace = EventRef::isPvP(type) ? EventInfoBook::EVENT_END_BUFFER_MINUTES * 60'000 : 0;
  Timer::every(1000, window.get(), [=, window = window.get()] {
    // A disabled window or a pending request only delays the end, as the timer checks again a
    // second later.
    if (occurrence->getMillisecondsUntilEnd() + grace > 0 || window->disabled() ||
        DialogManager::isLoading())
      return;
    end();
    DialogManager::whenUndisturbed(nullptr, [type] {
      const bool dungeon = type == EventRef::EVENT_TYPE_DAILY_DUNGEON;
      DialogManager::showMessage(
          EventRef::getEventName(type),
          LangBook::lookupString("event", dungeon ? "dungeon_ended" : "ended"));
    });
  });
  return window;
}
