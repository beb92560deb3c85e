/*
 * Signs the player in to the game service and reports the outcome once through a callback.
 */
#include "ui/social/GamesSignIn.h"

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/gamecenter/GameCenter.h"
#include "ui/dialog/Waiting.h"
#include "ui/game/GameContainer.h"

void signInToGames(const Object* owner, std::function<void(bool success)> done) {
  const auto answered = [done = std::move(done)](GamecenterEvent& signIn) { done(signIn.success); };
  // Listen before signing in, or an immediate answer would be missed.
  CharacterDALC::once(GamecenterEvent::LOGGED_IN, Droskans::CONTAINER(),
                      behindLoading<GamecenterEvent>(owner, answered));
  GameCenter::signIn(true);
}
