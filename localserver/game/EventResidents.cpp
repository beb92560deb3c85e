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

namespace {

constexpr int OPENING_WINS = 3;  // each resident's victories in the first hour
// The chance of a victory in each further hour is lowest for the weakest resident, and almost
// CHANCE_RANGE higher for the strongest.
constexpr double LOWEST_CHANCE = 0.05, CHANCE_RANGE = 0.6;

// Returns how many hours of the run have begun. The residents stop when players can't enter any
// more.
int hoursBegun(const EventRun& run) {
  const double start = run.record().at("start");
  const double now = std::min(Loop::wallClock() + 1, run.end() - EventRun::GRACE);
  return std::ceil((now - start) / HOUR);
}

// Returns a number that differs between events, and between the hours of an event.
unsigned seedFor(const EventRun& run, int hour) {
  const double start = run.record().at("start");
  return static_cast<unsigned>(start / HOUR) * 31 + run.kind().type + hour * 1009;
}

// Returns a resident's random number of victories in an hour of the run.
int winsIn(int hour, double winChance, std::mt19937& dice) {
  if (hour == 0) return OPENING_WINS;
  const bool wins = dice() % 1000 < winChance * 1000;
  return wins ? 1 : 0;
}

// Some hours of a run, without the hour `end`.
struct Hours {
  int first, end;
};

// Adds a resident's random victories in these hours to their standing.
void addVictories(Json& standing, const Hours& hours, double winChance, int pointsPerWin,
                  std::mt19937& dice) {
  for (int hour = hours.first; hour < hours.end; ++hour) {
    const int wins = winsIn(hour, winChance, dice);
    const int luck = 70 + dice() % 60;  // varies the points, in per cent
    addTo(standing, EVENT_WINS, wins);
    addTo(standing, EVENT_POINTS, wins * pointsPerWin * luck / 100);
  }
}

}  // namespace

// Adds random victories of the residents for each hour that has passed, even if the server was off.
void letResidentsPlay(const EventRun& run) {
  const EventKind& kind = run.kind();
  const Hours hours{.first = run.record().value("hours", 0), .end = hoursBegun(run)};
  if (!kind.hasRanking() || hours.end <= hours.first) return;
  run.editRecord()["hours"] = hours.end;

  std::mt19937 dice(seedFor(run, hours.first));
  const std::vector<Player*> all = residents(run.server());  // from the weakest to the strongest
  for (std::size_t i = 0; i < all.size(); ++i) {
    const Player& resident = *all[i];
    if (kind.byGuild && guildIdOf(resident) == 0) continue;

    const int pointsPerWin = kind.residentWin(run, resident);
    const double winChance = LOWEST_CHANCE + CHANCE_RANGE * i / all.size();
    addVictories(run.editStanding(resident), hours, winChance, pointsPerWin, dice);
  }
}

}  // namespace localserver
