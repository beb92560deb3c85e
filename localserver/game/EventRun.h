#pragma once

#include <algorithm>
#include <optional>

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

class EventRun;

// All that differs by type of event, such as {.type = EventRef::EVENT_TYPE_PVP, .link = "pvp", …}.
// Events.cpp answers the requests. It finds the run, takes its fee, saves teams, and calls the row
// for the rest. A request for which the row has no function is refused.
struct EventKind {
  // Gives the keys of the reply. But for `enter`, the run is the one that the player entered last,
  // and for `custom` without one the present one.
  using Step = Json (*)(Session& session, const EventRun& run, const ServerObject& request);

  int type;                  // of EventRef
  const char *link, *book;   // its name in EventInfoBook.xml, and the file of its events
  int battleType;            // of BattleType
  int closed;                // the error while none is running
  std::vector<int> teams{};  // the kinds that EVENT_SAVE_TEAM saves for it
  bool byGuild = false;      // guilds are ranked, by what their members score; only those enter
  // What a victory brings a resident. Without it nobody is ranked or paid.
  int (*residentWin)(const EventRun& run, const Player& resident) = nullptr;

  Step enter, battle;
  Step teamSaved = nullptr;  // adds to the reply
  Step repick = nullptr, custom = nullptr;
  // Gives up what was offered, and the keys of the reply.
  Json (*flee)(const EventRun& run, Player& player) = nullptr;
};

using EventKinds = Table<EventKind>;
const EventKind& kindOf(int type);  // or refused

// One run of an event in the schedule, for the length of one request, and how its players stand in
// it. It can be entered until ten minutes before its written end, as clients show it. A battle that
// has begun in time counts however late it ends: who still fights is paid afterwards.
class EventRun {
 public:
  static constexpr double GRACE = 600'000;

  // The one with this id in the schedule, or refused.
  static EventRun named(Server& server, const EventKind& kind, int id);
  static std::optional<EventRun> current(Server& server, const EventKind& kind);
  // One that somebody has looked at before; none when it is long past, or its type has gone.
  static std::optional<EventRun> stored(Server& server, const std::string& key);
  static std::vector<EventRun> all(Server& server);  // of these
  void forget() const;

  Server& server() const { return *server_; }
  const EventKind& kind() const { return *kind_; }
  const std::string& key() const { return key_; }  // ids come again, keys don't
  const Json& record() const;
  Json& editRecord() const;
  int id() const { return record().at("id"); }
  int teamSize() const { return record().at("teamSize"); }
  double end() const { return record().at("end"); }
  std::optional<Item> fee() const;
  pugi::xml_node definition() const;
  bool isOver() const;  // nothing can be begun any more
  bool isSettled() const { return record().contains("settled"); }

  // Points, streak, wins, losses, history and whether the fee is paid, under the keys of the wire;
  // with byGuild also the guild that the player scores for. A kind keeps its own under "_" keys.
  Json standingOf(const Player& player) const;
  Json& editStanding(const Player& player) const;
  Shelf& standings() const;
  bool hasEntered(const Player& player) const;
  std::vector<Player*> entrants() const;

 private:
  EventRun(Server& server, const EventKind& kind, std::string key)
      : server_(&server), kind_(&kind), key_(std::move(key)) {}

  Server* server_;
  const EventKind* kind_;
  std::string key_;
};

// Throws the dice for the victories of the residents until now.
void letResidentsPlay(const EventRun& run);

inline void addTo(Json& standing, std::string_view key, int amount) {
  standing[key] = standing.at(key).get<int>() + amount;
}
// For the points of a victory: it grows with the victories in a row.
inline double multiplierOf(int streak) { return (10 + std::min(streak, 10)) / 10.0; }
// How many pets a saved team of this kind holds.
int teamSizeOf(const Server& server, int team);

}  // namespace localserver
