#include "localserver/game/EventRun.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "model/utility/DateRef.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "utility/Dates.h"

namespace localserver {

using namespace EsConstants;

namespace {

// The shelf of all runs. Each run has another shelf for its standings.
constexpr const char* RUNS = "eventRuns";

pugi::xpath_node_set scheduleOf(const Server& server, const std::string& link) {
  const std::string path = "events[1]/type[@id='" + link + "']/event";
  return server.data.root("EventInfoBook.xml").select_nodes(path.c_str());
}

struct Period {
  double start, end;
};

// Returns the most recent start of this day of the week in UTC, such as "friday".
double latestStartOf(const std::string& weekday) {
  const int day = DateRef::getDay(lowerCase(weekday));
  const int today = Loop::wallClock() / DAY;               // in days since 1970
  const int dayOfToday = (today + DateRef::THURSDAY) % 7;  // 1970 began on a Thursday
  const int daysAgo = (dayOfToday - day + 7) % 7;
  return (today - daysAgo) * DAY;
}

// Returns when the event in a row of the schedule takes place. A row can have a weekday instead of
// dates.
Period periodOf(const pugi::xml_node& row) {
  if (const pugi::xml_attribute weekday = row.attribute("dayOfWeek")) {
    const double start = latestStartOf(weekday.value());
    return {start, start + DAY + EventRun::GRACE};
  }
  return {Util::parseDate(row.attribute("startDate").value()),
          Util::parseDate(row.attribute("endDate").value())};
}

// Returns the fields of a run's record that follow the schedule.
Json scheduledFields(const Server& server, const EventKind& kind, const pugi::xml_node& row) {
  int teamSize = variable(server, "petTeamSize");
  if (kind.type == EventRef::EVENT_TYPE_DAILY_DUNGEON)  // other types ignore teamSize
    teamSize = row.attribute("teamSize").as_int(teamSize);
  return {{"id", row.attribute("id").as_int()},
          {"event", row.attribute("eventID").as_int()},
          {"teamSize", teamSize}};
}

Json newRecord(const Server& server, const EventKind& kind, const pugi::xml_node& row) {
  const Period period = periodOf(row);
  Json record = scheduledFields(server, kind, row);
  record.update({{"type", kind.type}, {"start", period.start}, {"end", period.end}});
  if (const pugi::xml_node fee = row.child("entry")) record["fee"] = Item(fee).toJson();
  // If the run is already over, its record may have been lost after the rewards were paid, so don't
  // pay them again.
  if (Loop::wallClock() >= period.end) record["settled"] = true;
  return record;
}

// Returns the event run for a row in the schedule, or nothing if the event hasn't begun. Creates
// the run when it is first needed.
std::optional<EventRun> runOf(Server& server, const EventKind& kind, const pugi::xml_node& row) {
  const Period period = periodOf(row);
  const bool hasBegun = period.start <= Loop::wallClock();
  const bool hasValidDates = period.start < period.end;
  if (!hasBegun || !hasValidDates) return {};
  const pugi::xml_node fee = row.child("entry");
  const bool hasUnknownFee = fee && Item(fee).type == 0;
  if (hasUnknownFee) return {};  // clients ignore such rows, too

  const std::string key = std::string(kind.link) + " " + dateText(period.start);
  Shelf& runs = server.accounts.shelf(RUNS);
  if (!runs.find(key)) runs.edit(key) = newRecord(server, kind, row);
  const auto run = EventRun::stored(server, key);
  if (run) letResidentsPlay(*run);
  return run;
}

}  // namespace

const EventKind& kindOf(int type) {
  const auto kind = std::ranges::find(EventKinds::all(), type, &EventKind::type);
  if (kind == EventKinds::all().end()) throw Refusal{ErrorCode::INVALID_EVENT};
  return *kind;
}

EventRun EventRun::named(Server& server, const EventKind& kind, int id) {
  server.data.renew();
  for (const pugi::xpath_node& each : scheduleOf(server, kind.link)) {
    const pugi::xml_node row = each.node();
    if (row.attribute("id").as_int() != id) continue;
    if (const auto run = runOf(server, kind, row)) return *run;
  }
  throw Refusal{ErrorCode::INVALID_EVENT};
}

// Returns the current run of an event. If the staff has uploaded a new schedule, the run uses the
// new event and team size, but keeps its end and fee.
std::optional<EventRun> EventRun::current(Server& server, const EventKind& kind) {
  server.data.renew();
  const double earliestEnd = Loop::wallClock() + GRACE;  // nobody can enter shortly before the end
  for (const pugi::xpath_node& each : scheduleOf(server, kind.link)) {
    const pugi::xml_node row = each.node();
    if (periodOf(row).end <= earliestEnd) continue;
    const auto run = runOf(server, kind, row);
    // Skip runs that have already ended. Their end can differ from the schedule, for example if the
    // clock was set back.
    if (!run || run->isSettled() || run->end() <= earliestEnd) continue;

    // Keep the old event if the new one doesn't exist, because its rewards would be unknown.
    const Json fields = scheduledFields(server, kind, row);
    const bool eventExists = !findRecord(server, kind.book, "events", fields.at("event")).empty();
    if (eventExists) run->editRecord().update(fields);
    return run;
  }
  return {};
}

std::optional<EventRun> EventRun::stored(Server& server, const std::string& key) {
  const Json* record = server.accounts.shelf(RUNS).find(key);
  if (!record) return {};
  const int type = record->at("type");
  const auto kind = std::ranges::find(EventKinds::all(), type, &EventKind::type);
  if (kind == EventKinds::all().end()) return {};
  return EventRun(server, *kind, key);
}

std::vector<EventRun> EventRun::all(Server& server) {
  std::vector<EventRun> runs;
  for (const auto& [key, record] : server.accounts.shelf(RUNS).all())
    if (const auto run = stored(server, key)) runs.push_back(*run);
  return runs;
}

void EventRun::forget() const {
  for (const Player* player : entrants()) standings().erase(player->id);
  server_->accounts.shelf(RUNS).erase(key_);
}

const Json& EventRun::record() const { return *server_->accounts.shelf(RUNS).find(key_); }
Json& EventRun::editRecord() const { return server_->accounts.shelf(RUNS).edit(key_); }
Shelf& EventRun::standings() const { return server_->accounts.shelf("event " + key_); }

std::optional<Item> EventRun::fee() const {
  if (!record().contains("fee")) return {};
  const Json& fee = record().at("fee");
  return Item(fee.at(ITEM_TYPE), fee.at(ITEM_ID), fee.at(ITEM_QTY));
}

pugi::xml_node EventRun::definition() const {
  return findRecord(*server_, kind_->book, "events", record().at("event"));
}

bool EventRun::isOver() const { return isSettled() || Loop::wallClock() >= end(); }

bool EventRun::hasEntered(const Player& player) const { return standings().find(player.id); }

std::vector<Player*> EventRun::entrants() const {
  std::vector<Player*> players;
  for (const auto& [id, standing] : standings().all())
    players.push_back(server_->accounts.withId(id));
  return players;
}

Json EventRun::standingOf(const Player& player) const {
  if (const Json* standing = standings().find(player.id)) return *standing;
  return {{EVENT_POINTS, 0},
          {EVENT_STREAK, 0},
          {EVENT_WINS, 0},
          {EVENT_LOSSES, 0},
          {EVENT_ENTRY_PAID, false},
          {EVENT_HISTORY, Json::array()},
          {GUILD_ID, kind_->byGuild ? guildIdOf(player) : 0}};
}

Json& EventRun::editStanding(const Player& player) const {
  if (!hasEntered(player)) {
    const Json initial = standingOf(player);
    standings().edit(player.id) = initial;
  }
  return standings().edit(player.id);
}

int teamSizeOf(const Server& server, int team) {
  const int usualSize = variable(server, "petTeamSize");
  const bool hasBoss =
      team == PetTeam::TYPE_BOSS_PVP_ATTACK || team == PetTeam::TYPE_BOSS_PVP_DEFENSE;
  if (hasBoss) return usualSize - 1;  // the boss takes one place
  if (team != PetTeam::TYPE_DAILY_DUNGEON) return usualSize;

  // The schedule can allow larger teams in dungeons.
  int largest = usualSize;
  for (const pugi::xpath_node& row : scheduleOf(server, "dailydungeon"))
    largest = std::max(largest, row.node().attribute("teamSize").as_int());
  return largest;
}

}  // namespace localserver
