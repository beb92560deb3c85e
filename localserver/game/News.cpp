/*
 * Pushes ticker notices to players, either to one reader or, through the same function, to the
 * players of all other sessions.
 */
#include "localserver/game/News.h"

#include "dalcs/GameDALC.h"
#include "es/EsConstants.h"

namespace localserver {

using namespace EsConstants;

void tell(const Player& reader, const Notice& notice) {
  // Notice holds only a reference, so `about` must outlive this call.
  push(reader, ServerPlugin::GAME_DALC, GameDALC::NOTIFICATION,
       {{CHARACTER_ID, notice.about.id},
        {CHARACTER_NAME, notice.about.state().at(CHARACTER_NAME)},
        {NOTIFICATION_TYPE, notice.type},
        {NOTIFICATION_DATA, notice.data}});
}

void tellOthers(const Server& server, const Notice& notice) {
  // A session's player can be null. The comparison is by address, so a copy of the Player as
  // `about` wouldn't be left out.
  for (const Ref<Session>& session : server.sessions)
    if (session->player && session->player != &notice.about) tell(*session->player, notice);
}

}  // namespace localserver
