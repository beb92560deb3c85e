#pragma once

#include <algorithm>
#include <optional>

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

class EventRun;

// Everything that differs between the types of events. Each type registers a row:
//
//   static const EventKinds kinds{{.type = EventRef::EVENT_TYPE_PVP, .link = "pvp", …}};
//
// Events.cpp receives the requests, and passes them to the functions of the row. If the row has no
// function for a request, the request is rejected.
struct EventKind {
  // Handles a request and returns the fields of the reply. `enter` receives the current run, and
  // the others receive the run that the player entered last. If there is none, `custom` receives
  // the current run, and the other requests are rejected.
  using Step = Json (*)(Session& session, const EventRun& run, const ServerObject& request);

  int type;                  // a value of EventRef
  const char *link, *book;   // name in EventInfoBook.xml, and name of the events' file
  int battleType;            // a value of BattleType
  int closed;                // error code if no event of this type is running
  std::vector<int> teams{};  // types of teams that EVENT_SAVE_TEAM can save
  // True if guilds are ranked instead of players. Only guild members can enter such events.
  bool byGuild = false;
  // Returns the points that a resident gets for a victory. If this is null, the event has no
  // ranking and no rewards.
  int (*residentWin)(const EventRun& run, const Player& resident) = nullptr;

  Step enter, battle;
  Step onTeamSaved = nullptr;  // called after a team has been saved
  Step repick = nullptr, custom = nullptr;
  // Discards the opponents that were offered. Returns the fields of the reply.
  Json (*flee)(const EventRun& run, Player& player) = nullptr;

  bool hasRanking() const { return residentWin != nullptr; }
};

using EventKinds = Table<EventKind>;
const EventKind& kindOf(int type);  // throws a Refusal if the type is unknown

// One run of an event in the schedule, with the standings of its players. Don't keep it beyond the
// request.
//
// Players can't enter during the last ten minutes before the scheduled end. Battles that are still
// running at the end count, too.
class EventRun {
 public:
  static constexpr double GRACE = 600'000;

  // Returns the run with this id in the schedule, which can be over. Throws a Refusal if there is
  // none or if it hasn't begun.
  static EventRun withId(Server& server, const EventKind& kind, int id);
  // Returns the run that players can enter now, or nothing. If the staff has uploaded a new
  // schedule, the run adopts its event and team size.
  static std::optional<EventRun> current(Server& server, const EventKind& kind);
  // Returns a run from the database, or nothing if it no longer exists.
  static std::optional<EventRun> stored(Server& server, const std::string& key);
  static std::vector<EventRun> all(Server& server);
  void forget() const;

  Server& server() const { return *server_; }
  const EventKind& kind() const { return *kind_; }
  const std::string& key() const { return key_; }  // unlike ids, keys are never reused
  const Json& record() const;
  Json& editRecord() const;
  int id() const { return record().at("id"); }
  int teamSize() const { return record().at("teamSize"); }
  double end() const { return record().at("end"); }
  std::optional<Item> fee() const;
  pugi::xml_node definition() const;
  bool isOver() const;  // true if no more battles can be started
  bool isSettled() const { return record().contains("settled"); }

  // Returns the player's points, victories, history and so on, with the same keys as messages. Keys
  // that start with "_" are private to the type of event.
  Json standingOf(const Player& player) const;
  Json& editStanding(const Player& player) const;
  Shelf& standings() const;
  bool hasEntered(const Player& player) const;
  std::vector<Player*> entrants() const;

 private:
  EventRun(Server& server, const EventKind& kind, std::string key)
      : server_(&server), kind_(&kind), key_(std::move(key)) {}
  bool canBeEntered() const;

  Server* server_;
  const EventKind* kind_;
  std::string key_;
};

// Simulates the residents' victories up to now.
void letResidentsPlay(const EventRun& run);

inline void addTo(Json& standing, std::string_view key, int amount) {
  standing[key] = standing.at(key).get<int>() + amount;
}
// Returns the factor for the points earned by a victory. It grows with the winning streak.
inline double multiplierOf(int streak) { return (10 + std::min(streak, 10)) / 10.0; }
// Returns how many pets fit into a saved team of this type.
int teamSizeOf(const Server& server, int team);

}  // namespace localserver
