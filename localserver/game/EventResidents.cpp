#include <cmath>
#include <random>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/EventRun.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Residents.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

// Adds random victories of the residents for each hour that has passed, even if the server was off.
// Stronger residents win more often.
void letResidentsPlay(const EventRun& run) {
  constexpr int OPENING_WINS = 3;
  const EventKind& kind = run.kind();
  const double start = run.record().at("start");
  const int played = run.record().value("hours", 0);
  const int hours =
      std::ceil((std::min(Loop::wallClock() + 1, run.end() - EventRun::GRACE) - start) / HOUR);
  if (!kind.residentWin || hours <= played) return;
  run.editRecord()["hours"] = hours;

  const std::vector<Player*> all = residents(run.server());
  std::mt19937 dice(static_cast<unsigned>(start / HOUR) * 31 + kind.type + played * 1009);
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (kind.byGuild && !guildIdOf(*all[i])) continue;
    const int worth = kind.residentWin(run, *all[i]);
    const double winChance = 0.05 + 0.6 * i / all.size();
    Json& standing = run.editStanding(*all[i]);
    for (int hour = played; hour < hours; ++hour) {
      const int wins = hour == 0 ? OPENING_WINS : dice() % 1000 < winChance * 1000;
      addTo(standing, EVENT_WINS, wins);
      addTo(standing, EVENT_POINTS, wins * worth * (70 + dice() % 60) / 100);
    }
  }
}

}  // namespace localserver
