#include "localserver/game/EventRun.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Mail.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"
#include "utility/Format.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char* RUNS = "eventRuns";  // and each run has a shelf of standings
// In a standing: what the player has scored for guilds before the present one, by their ids.
constexpr const char* LEFT_BEHIND = "_leftBehind";
constexpr const char* FIGHTING = "_fighting";
constexpr const char* LATE = "late";  // in a settled run: who still fights
constexpr double GRACE = HOUR / 6, KEPT = 30 * DAY;

pugi::xml_node scheduleOf(const Server& server, const char* link) {
  return server.data.root("EventInfoBook.xml").child("events").find_child_by_attribute("id", link);
}

// The start and the written end of a row. One that goes by a weekday has those of the last such
// day, in UTC.
std::pair<double, double> datesOf(const pugi::xml_node& row) {
  static constexpr std::string_view fromThursday[] = {"thursday", "friday",  "saturday", "sunday",
                                                      "monday",   "tuesday", "wednesday"};
  if (const pugi::xml_attribute weekday = row.attribute("dayOfWeek")) {
    const int today = Loop::wallClock() / DAY;  // 1970 began on a Thursday
    const double start = (today - (today - indexOfWord(fromThursday, weekday.value())) % 7) * DAY;
    return {start, start + DAY + GRACE};
  }
  const auto read = [&](const char* name) {
    std::string text = row.attribute(name).value();
    std::ranges::replace(text, 'T', ' ');
    return dateOf(text);
  };
  return {read("startDate"), read("endDate")};
}

void addItems(std::vector<Item>& items, const pugi::xml_node& tier) {
  for (const pugi::xml_node& element : tier.children("item")) {
    const Item item(element);
    const auto same = std::ranges::find_if(
        items, [&](const Item& other) { return other.type == item.type && other.id == item.id; });
    if (same == items.end() || item.type == PET || item.type == EQUIPMENT)
      items.push_back(item);
    else
      same->count += item.count;
  }
}

void sortPlaces(std::vector<EventRun::Place>& places) {
  std::ranges::stable_sort(places, std::greater(), &EventRun::Place::points);
}

int placeAmong(const std::vector<EventRun::Place>& places, int id) {
  const auto place = std::ranges::find(places, id, &EventRun::Place::id);
  return place == places.end() ? 0 : place - places.begin() + 1;
}

int pointsOf(const std::vector<EventRun::Place>& places, int id) {
  const int place = placeAmong(places, id);
  return place > 0 ? places[place - 1].points : 0;
}

std::string keyOf(const EventKind& kind, double start) {
  return std::string(kind.link) + " " + dateText(start);
}

// The points of a standing, by the guild that they were won for.
std::map<int, int> sharesOf(const Json& standing) {
  std::map<int, int> shares;
  for (const Json& share : standing.value(LEFT_BEHIND, Json::array()))
    if (share.size() == 2) shares[share[0]] = share[1];
  int rest = standing.at(EVENT_POINTS);
  for (const auto& [guild, points] : shares) rest -= points;
  shares[standing.at(GUILD_ID)] += rest;
  return shares;
}

// Points stay with the guild that they were won for.
void scoreFor(Server& server, const Player& player, int guild) {
  for (const auto& [key, record] : server.accounts.shelf(RUNS).all()) {
    const EventRun run = *EventRun::stored(server, key);
    if (!run.kind().byGuild || run.isOver() || !run.hasEntered(player)) continue;
    Json& standing = run.editStanding(player);
    standing[LEFT_BEHIND] = sharesOf(standing);
    standing[GUILD_ID] = guild;
  }
}

const GuildHooks guildHooks{
    {.joined = [](Server& server, const Guild& guild,
                  Player& player) { scoreFor(server, player, guild.id()); },
     .left = [](Server& server, const Guild&, Player& player) { scoreFor(server, player, 0); }}};

std::string resultText(int rank, int points, bool byGuild) {
  constexpr int HALF = -50;  // of the board; nobody boasts of being among the best 90%
  const std::string scored =
      "You scored " + Util::numberFormat(points) + Util::plural(" point", points);
  if (rank < HALF) return scored + ".";
  return scored + (byGuild ? ", and your guild finished " : " and finished ") +
         (rank > 0 ? "in place " + std::to_string(rank)
                   : "among the best " + std::to_string(-rank) + "%") +
         ".";
}

}  // namespace

const EventKind& kindOf(int type) {
  const auto kind = std::ranges::find(EventKinds::all(), type, &EventKind::type);
  if (kind == EventKinds::all().end()) throw Refusal{ErrorCode::INVALID_EVENT};
  return *kind;
}

std::optional<EventRun> EventRun::current(Server& server, const EventKind& kind) {
  return inSchedule(server, kind, {});
}

std::optional<EventRun> EventRun::find(Server& server, const EventKind& kind, int id) {
  return inSchedule(server, kind, id);
}

// The record holds all that the schedule said, which moves on.
std::optional<EventRun> EventRun::inSchedule(Server& server, const EventKind& kind,
                                             std::optional<int> id) {
  server.data.renew();
  const double now = Loop::wallClock();
  for (const pugi::xml_node& row : scheduleOf(server, kind.link).children("event")) {
    const auto [start, end] = datesOf(row);
    const int rowId = row.attribute("id").as_int();
    if (id ? rowId != *id : !(start <= now && now < end - GRACE)) continue;
    const EventRun run(server, kind, keyOf(kind, start));
    if (Shelf& runs = server.accounts.shelf(RUNS); !runs.find(run.key_)) {
      Json& record = runs.edit(run.key_) = {
          {"type", kind.type},
          {"id", rowId},
          {"event", row.attribute("eventID").as_int()},
          {"teamSize", row.attribute("teamSize").as_int(variable(server, "petTeamSize"))},
          {"start", start},
          {"end", end}};
      if (const pugi::xml_node entry = row.child("entry")) record["fee"] = Item(entry).toJson();
      // Nobody has taken part, or it was damaged and may have been paid before.
      if (now >= end) record["settled"] = true;
    }
    // It was settled already, before somebody set back the clock.
    if (!id && run.isOver()) continue;
    run.letResidentsPlay();
    return run;
  }
  return {};
}

std::optional<EventRun> EventRun::stored(Server& server, const std::string& key) {
  const Json* record = server.accounts.shelf(RUNS).find(key);
  if (!record) return {};
  return EventRun(server, kindOf(record->at("type")), key);
}

const Json& EventRun::record() const { return *server_->accounts.shelf(RUNS).find(key_); }
Shelf& EventRun::standings() const { return server_->accounts.shelf("event " + key_); }

std::optional<Item> EventRun::fee() const {
  if (!record().contains("fee")) return {};
  const Json& fee = record().at("fee");
  return Item(fee.at(ITEM_TYPE), fee.at(ITEM_ID), fee.at(ITEM_QTY));
}

pugi::xml_node EventRun::definition() const {
  return findRecord(*server_, kind_->book, "events", record().at("event"));
}

bool EventRun::isOver() const {
  return record().contains("settled") || Loop::wallClock() >= record().at("end");
}

bool EventRun::hasEntered(const Player& player) const { return standings().find(player.id); }

std::vector<Player*> EventRun::entrants() const {
  std::vector<Player*> players;
  for (const auto& [id, standing] : standings().all())
    if (Player* player = server_->accounts.withId(id)) players.push_back(player);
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
  if (hasEntered(player)) return standings().edit(player.id);
  const Json first = standingOf(player);
  return standings().edit(player.id) = first;
}

void EventRun::setFighting(const Player& player, bool fighting) const {
  if (fighting)
    editStanding(player)[FIGHTING] = true;
  else
    editStanding(player).erase(FIGHTING);
}

// A mark that has outlived its battle, as when the server was killed, counts for nothing.
bool EventRun::isFighting(const Player& player) const {
  return standingOf(player).contains(FIGHTING) && player.session &&
         localserver::isFighting(*player.session);
}

Json EventRun::statsOf(const Player& player) const {
  const Json standing = standingOf(player);
  const int guild = standing.at(GUILD_ID);
  Json stats = {{EVENT_TYPE, kind_->type},
                {EVENT_ID, id()},
                {EVENT_RANK, rankOf(board(), kind_->byGuild ? guild : player.id)},
                {EVENT_MULTIPLIER, multiplierOf(standing.at(EVENT_STREAK))}};
  for (std::string_view key :
       {EVENT_POINTS, EVENT_STREAK, EVENT_WINS, EVENT_LOSSES, EVENT_ENTRY_PAID})
    stats[key] = standing.at(key);
  if (kind_->byGuild) stats[EVENT_GUILD_POINTS] = pointsOf(scores(), guild);
  return stats;
}

// Of all players, or of the guilds that are still there.
std::vector<EventRun::Place> EventRun::scores() const {
  std::map<int, int> sums;
  for (const auto& [id, standing] : standings().all())
    if (kind_->byGuild)
      for (const auto& [guild, points] : sharesOf(standing)) sums[guild] += points;
    else
      sums[id] = standing.at(EVENT_POINTS);
  std::vector<Place> places;
  for (const auto& [id, points] : sums)
    if (!kind_->byGuild || Guild::find(*server_, id)) places.push_back({id, points});
  return places;
}

std::vector<EventRun::Place> EventRun::board() const {
  if (!kind_->residentWin) return {};
  const int least = definition().attribute("minRankPoints").as_int();
  std::vector<Place> places = scores();
  std::erase_if(places, [&](const Place& place) { return place.points <= least; });
  sortPlaces(places);
  return places;
}

int EventRun::placeOf(int id) const { return placeAmong(board(), id); }

std::vector<EventRun::Place> EventRun::contributions(int guild) const {
  std::vector<Place> places;
  for (const auto& [id, standing] : standings().all())
    if (const int points = sharesOf(standing)[guild]; points > 0) places.push_back({id, points});
  sortPlaces(places);
  return places;
}

// A place as far down as places are paid, and below that a share of the board.
int EventRun::rankOf(const std::vector<Place>& board, int id) const {
  const int place = placeAmong(board, id);
  if (place == 0) return UNRANKED;
  const auto tiers = definition().child("rewards").child("ranks").children("reward");
  if (std::any_of(tiers.begin(), tiers.end(), [&](auto& tier) { return isWithin(tier, place); }))
    return place;
  return -static_cast<int>(std::ceil(100.0 * place / board.size()));
}

// Their victories are thrown with dice for each hour that has begun, so the board also moves while
// the server is off. The stronger they are, the more they play. All of them open the run.
void EventRun::letResidentsPlay() const {
  constexpr int OPENING_WINS = 3;
  const double start = record().at("start"), end = record().at("end");
  const int played = record().value("hours", 0);
  const int hours = std::ceil((std::min(Loop::wallClock() + 1, end - GRACE) - start) / HOUR);
  if (!kind_->residentWin || hours <= played) return;
  server_->accounts.shelf(RUNS).edit(key_)["hours"] = hours;

  const std::vector<Player*> all = residents(*server_);
  std::mt19937 dice(static_cast<unsigned>(start / HOUR) * 31 + kind_->type + played * 1009);
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (kind_->byGuild && !guildIdOf(*all[i])) continue;
    const int worth = kind_->residentWin(*this, *all[i]);
    const double zeal = 0.05 + 0.6 * i / all.size();
    Json& standing = editStanding(*all[i]);
    for (int hour = played; hour < hours; ++hour) {
      const int wins = hour == 0 ? OPENING_WINS : dice() % 1000 < zeal * 1000;
      addTo(standing, EVENT_WINS, wins);
      addTo(standing, EVENT_POINTS, wins * worth * (70 + dice() % 60) / 100);
    }
  }
}

void EventRun::settle() const {
  letResidentsPlay();
  const std::vector<Player*> players = entrants();
  if (kind_->flee)
    for (Player* player : players) kind_->flee(*this, *player);
  server_->accounts.shelf(RUNS).edit(key_)["settled"] = true;
  if (kind_->residentWin) pay(players);
}

void EventRun::payLate() const {
  std::vector<Player*> players;
  for (int id : record().value(LATE, Json::array()))
    if (Player* player = server_->accounts.withId(id)) players.push_back(player);
  if (!std::ranges::all_of(players, [this](const Player* one) { return isFighting(*one); }))
    pay(players);
}

// But for those who still fight.
void EventRun::pay(const std::vector<Player*>& players) const {
  Json& late = server_->accounts.shelf(RUNS).edit(key_)[LATE] = Json::array();
  const std::vector<Place> ranked = board(), all = scores();
  const std::string name = definition().attribute("name").value();
  for (const Player* player : players) {
    if (isFighting(*player)) {
      late.push_back(player->id);
      continue;
    }
    const Json standing = standingOf(*player);
    const int points = standing.at(EVENT_POINTS), last = standing.at(GUILD_ID);
    if (points <= 0) continue;
    // Joining the winners at the last moment earns nothing of theirs.
    const int guild = sharesOf(standing)[last] > 0 ? last : 0;
    const int rank = rankOf(ranked, kind_->byGuild ? guild : player->id);
    const std::vector<Item> items =
        rewardsOf(definition(), rank, points, kind_->byGuild ? pointsOf(all, guild) : 0);
    sendMail(*server_, *player,
             {.sender = "Master of Games",
              .subject = name + " has ended",
              .text = resultText(rank, points, kind_->byGuild) +
                      (items.empty() ? " Better luck next time!" : " Here is what you have won."),
              .items = items});
  }
}

void EventRun::settleAll(Server& server) {
  Shelf& runs = server.accounts.shelf(RUNS);
  std::vector<EventRun> due, late, old;
  for (const auto& [key, record] : runs.all()) {
    const bool settled = record.contains("settled");
    if (Loop::wallClock() >= record.at("end").get<double>() + (settled ? KEPT : 0))
      (settled ? old : due).push_back(*stored(server, key));
    else if (settled)
      late.push_back(*stored(server, key));
  }
  for (const EventRun& run : late) run.payLate();
  for (const EventRun& run : due) run.settle();
  for (const EventRun& run : old) {
    for (const Player* player : run.entrants()) run.standings().erase(player->id);
    runs.erase(run.key_);
  }
}

Json leaderboardRows(Server& server, const std::vector<EventRun::Place>& places, bool ofGuilds) {
  Json rows = Json::array();
  for (const auto& [id, points] : places) {
    const Player* player = ofGuilds ? nullptr : server.accounts.withId(id);
    const auto guild = player ? Guild::of(server, *player) : Guild::find(server, id);
    if (!player && !guild) continue;
    rows.push_back(
        {{CHARACTER_ID, id},
         {CHARACTER_NAME, player ? player->state().at(CHARACTER_NAME) : Json(guild->name())},
         {GUILD_INITIALS, guild ? guild->initials() : ""},
         {LEADERBOARD_VALUE, points},
         {LEADERBOARD_RANK, rows.size() + 1}});
  }
  return rows;
}

double multiplierOf(int streak) { return (10 + std::min(streak, 10)) / 10.0; }

std::vector<Item> rewardsOf(const pugi::xml_node& event, int rank, int points, int guildPoints) {
  const pugi::xml_node tables = event.child("rewards");
  std::vector<Item> items;
  addItems(items, tables.child(rank > 0 ? "ranks" : "percents").find_child([&](auto tier) {
    return rank > EventRun::UNRANKED && isWithin(tier, std::abs(rank));
  }));
  for (const auto& [table, reached] : {std::pair("points", points), {"guildPoints", guildPoints}})
    for (const pugi::xml_node& tier : tables.child(table).children("reward"))
      if (tier.attribute("min").as_int() <= reached) addItems(items, tier);
  return items;
}

int teamSizeOf(const Server& server, int team) {
  int size = variable(server, "petTeamSize");
  if (team == PetTeam::TYPE_BOSS_PVP_ATTACK || team == PetTeam::TYPE_BOSS_PVP_DEFENSE)
    return size - 1;  // the boss takes a place
  if (team == PetTeam::TYPE_DAILY_DUNGEON)
    for (const pugi::xml_node& row : scheduleOf(server, "dailydungeon").children("event"))
      size = std::max(size, row.attribute("teamSize").as_int());
  return size;
}

}  // namespace localserver
