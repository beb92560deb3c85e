#pragma once

#include "model/event/EventInfoBook.h"
#include "ui/game/GameSprite.h"

// Opponents, teams and rests belong to a run, and the windows that show them end with it, or with
// the guild that takes part. The player is told. A fight that has been asked for goes ahead, and
// one that is paid for may begin for as long as the server lets it count. Gives the window.
Ref<DisplayObject> endingWith(const Record<EventInfoRef>& occurrence,
                              const Ref<GameSprite>& window);
