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
    // Players can't enter in the last minutes, so add these to the day.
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

// True if an event with this end can't be entered any more.
bool isNearEnd(double end) { return end <= Loop::wallClock() + EventRun::GRACE; }

// True if the event in a row of the schedule has begun.
bool hasBegun(const pugi::xml_node& row) {
  const pugi::xml_node fee = row.child("entry");
  const bool hasUnknownFee = fee && Item(fee).type == 0;
  if (hasUnknownFee) return false;  // clients ignore such rows, too

  const Period period = periodOf(row);
  const bool hasValidDates = period.start < period.end;
  return hasValidDates && period.start <= Loop::wallClock();
}

// Creates the run for a row of the schedule when it is first needed, and simulates the residents'
// victories up to now. Returns nothing if the event hasn't begun.
std::optional<EventRun> prepareRun(Server& server, const EventKind& kind,
                                   const pugi::xml_node& row) {
  if (!hasBegun(row)) return {};

  const std::string key = std::string(kind.link) + " " + dateText(periodOf(row).start);
  Shelf& runs = server.accounts.shelf(RUNS);
  if (!runs.find(key)) runs.edit(key) = newRecord(server, kind, row);
  const auto run = EventRun::stored(server, key);
  if (run) letResidentsPlay(*run);
  return run;
}

// Adopts the event and team size of a new schedule that the staff has uploaded. The run keeps its
// end and fee.
void adoptSchedule(const EventRun& run, const pugi::xml_node& row) {
  const Json fields = scheduledFields(run.server(), run.kind(), row);
  const pugi::xml_node event =
      findRecord(run.server(), run.kind().book, "events", fields.at("event"));
  // Keep the old event if the new one doesn't exist, because its rewards would be unknown.
  if (event) run.editRecord().update(fields);
}

}  // namespace

const EventKind& kindOf(int type) {
  const auto kind = std::ranges::find(EventKinds::all(), type, &EventKind::type);
  if (kind == EventKinds::all().end()) throw Refusal{ErrorCode::INVALID_EVENT};
  return *kind;
}

EventRun EventRun::withId(Server& server, const EventKind& kind, int id) {
  server.data.renew();
  for (const pugi::xpath_node& each : scheduleOf(server, kind.link)) {
    const pugi::xml_node row = each.node();
    if (row.attribute("id").as_int() != id) continue;
    if (const auto run = prepareRun(server, kind, row)) return *run;
  }
  throw Refusal{ErrorCode::INVALID_EVENT};
}

std::optional<EventRun> EventRun::current(Server& server, const EventKind& kind) {
  server.data.renew();
  for (const pugi::xpath_node& each : scheduleOf(server, kind.link)) {
    const pugi::xml_node row = each.node();
    const bool isNearScheduledEnd = isNearEnd(periodOf(row).end);
    if (isNearScheduledEnd) continue;

    // The run can have another end, because it keeps the one that was scheduled when it began.
    const auto run = prepareRun(server, kind, row);
    if (!run || !run->canBeEntered()) continue;

    adoptSchedule(*run, row);
    return run;
  }
  return {};
}

bool EventRun::canBeEntered() const { return !isSettled() && !isNearEnd(end()); }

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

  // Each dungeon can allow another number of pets, and uses only the first pets of the saved team.
  // So the team needs room for the largest of them.
  int largest = usualSize;
  for (const pugi::xpath_node& row : scheduleOf(server, "dailydungeon"))
    largest = std::max(largest, row.node().attribute("teamSize").as_int());
  return largest;
}

}  // namespace localserver
