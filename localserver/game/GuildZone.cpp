#include "localserver/game/GuildZone.h"

#include <algorithm>

#include "dalcs/GuildRaidDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Mail.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "model/raid/GuildZoneBook.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Keys in a guild's record for its sites, by id, and for the number of raids it has summoned.
constexpr const char *SITES = "_sites", *RAID_COUNT = "_summonings";
constexpr const char* RAIDS = "summonings";  // key in a site's state for the latest raids
// Key in a player's state for the time when they last looted each spirit well, in any guild.
constexpr const char* LOOTED = "_wellsLooted";
constexpr double MINUTE = HOUR / 60;
constexpr int NOT_JOINED = -1;

std::int64_t now() { return std::llround(Loop::wallClock()); }

std::int64_t startOfHour() {
  const std::int64_t hour = std::llround(HOUR);
  return now() / hour * hour;
}

std::int64_t timeAfter(int minutes) { return now() + std::llround(minutes * MINUTE); }

// Returns the milliseconds until the time, or 0 if it has passed.
std::int64_t timeUntil(const Json& time) {
  if (isFarAhead(time)) return 0;  // saved while the machine's clock was wrong
  return std::max<std::int64_t>(time.get<std::int64_t>() - now(), 0);
}

// Returns the value of a key, or an empty object if there is no such key.
const Json& partOf(const Json& object, const std::string& key) {
  static const Json nothing = Json::object();
  return object.contains(key) ? object.at(key) : nothing;
}

pugi::xml_node siteList(const Server& server) {
  return server.data.root("GuildZoneBook.xml").child("guildZones");
}

// Sends all members the current state of the raid or spirit well.
void tellMembers(const auto& site) {
  for (const Player* member : site.guild.members()) {
    if (!member->session) continue;
    push(*member, ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_CONTRIBUTE,
         site.describeFor(*member));
  }
}

// Returns the tier to which a <raid> belongs, or 0 if the data file doesn't say it.
int tierOf(const pugi::xml_node& rules) { return rules.parent().attribute("tier").as_int(); }

// Returns the reward for a number of points. Players without points receive nothing, even if the
// data file has a reward for them.
std::vector<Item> itemsFor(const pugi::xml_node& rules, int points) {
  if (points <= 0) return {};

  std::vector<Item> items;
  for (const pugi::xml_node& item : Site::rewardFor(rules, points).children("item"))
    items.emplace_back(item);
  return items;
}

// Returns the items for a number of points, without those that the player has already received for
// their first `paidPoints` points.
std::vector<Item> unpaidItems(const pugi::xml_node& rules, int points, int paidPoints) {
  const std::vector<Item> received = itemsFor(rules, paidPoints);
  std::vector<Item> unpaid;
  for (Item item : itemsFor(rules, points)) {
    for (const Item& earlier : received)
      if (earlier.type == item.type && earlier.id == item.id) item.count -= earlier.count;
    if (item.count > 0) unpaid.push_back(item);
  }
  return unpaid;
}

// Returns a letter about the end of a raid, still without the reward.
Letter letterAbout(const std::string& boss, bool hasFallen) {
  Letter letter{.sender = "The Sunken Court"};
  if (hasFallen) {
    letter.subject = "Victory: " + boss;
    letter.text = boss + " has fallen to your guild!";
  } else {
    letter.subject = "Your share: " + boss;
    letter.text = boss + " still stands.";
  }
  return letter;
}

}  // namespace

Site::Site(Server& server, const Guild& guild, int id)
    : server(server), guild(guild), id(id), entry_(withId(siteList(server), id)) {
  if (!entry_) throw Refusal{ErrorCode::GUILD_RAID_INVALID_ID};
}

std::vector<Site> Site::all(Server& server, const Guild& guild) {
  std::vector<Site> sites;
  for (const pugi::xml_node& entry : siteList(server).children("zone"))
    sites.emplace_back(server, guild, entry.attribute("id").as_int());
  return sites;
}

bool Site::isSpiritWell() const {
  const int type = RevampedGuildRaidRef::typeFromString(rules().attribute("type").value());
  return type == RevampedGuildRaidRef::TYPE_HOLD;
}

// A site is open once the guild has completed the raids that it requires.
bool Site::isOpen() const {
  for (int required : XMLReader::ids(entry_, "requiredZones")) {
    if (required == 0) continue;  // in the data file, 0 means that no raid is required

    const bool exists = !withId(siteList(server), required).empty();
    if (!exists || !Raid({server, guild, required}).wasCompleted()) return false;
  }
  return true;
}

// Returns the tier of the rules that apply, which aren't always those of the stored tier.
int Site::tier() const { return tierOf(rules(storedTier())); }

pugi::xml_node Site::rules(int tier) const {
  const pugi::xml_node file = server.data.root(entry_.attribute("xml").value());
  if (const pugi::xml_node upgrade = withNumber(file, "tier", tier)) return upgrade.child("raid");

  // Guilds start at tier 0, even if the file has no such tier.
  const pugi::xml_node firstUpgrade = file.child("upgrade");
  if (tier == 0 && firstUpgrade) return firstUpgrade.child("raid");
  return file.child("raid");
}

pugi::xml_node Site::rewardFor(const pugi::xml_node& rules, int value) {
  return tierFor(XMLReader::elements(rules, "points", "reward"), value);
}

const Json& Site::view() const { return partOf(partOf(guild.view(), SITES), std::to_string(id)); }

Json& Site::state() {
  return *guild.state()[SITES].emplace(std::to_string(id), Json::object()).first;
}

const Json& Raid::summonings() const { return partOf(view(), RAIDS); }

Json& Raid::editSummonings() { return state()[RAIDS]; }

bool Raid::isActive() const { return !summonings().empty() && !summonings().back().at("over"); }

bool Raid::isResting() const {
  if (summonings().empty()) return false;
  return timeUntil(summonings().back().at("rested")) > 0;
}

bool Raid::wasCompleted() const { return view().value("completed", false); }

// Deletes the oldest raids whose fighters have all been paid. Keeps the latest raid in any case,
// because the leaderboard also shows the raid before the current one.
void Raid::dropPaidRaids() {
  const auto isPaid = [](const Json& fighter) { return fighter.at("paid").get<bool>(); };
  Json& raids = editSummonings();
  while (raids.size() > 1 && std::ranges::all_of(raids.front().at("fighters"), isPaid))
    raids.erase(0);
}

void Raid::summon() {
  if (isResting()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN};
  dropPaidRaids();

  const int id = guild.view().value(RAID_COUNT, 0) + 1;
  guild.state()[RAID_COUNT] = id;
  editSummonings().push_back({{"id", id},
                              {"tier", storedTier()},
                              {"health", rules().attribute("health").as_int()},
                              {"end", timeAfter(rules().attribute("duration").as_int())},
                              {"rested", 0},  // time until which the boss rests after a victory
                              {"over", false},
                              {"fighters", Json::array()}});
  state()[HELP_WANTED] = 0;
}

// Adds the player to the fighters of the latest raid.
void Raid::join(const Player& player) {
  Json& fighters = editSummonings().back().at("fighters");
  if (findEntry(fighters, "id", player.id)) return;
  fighters.push_back({{"id", player.id}, {"points", 0}, {"paid", false}});
  tellMembers(*this);
}

int Raid::beginBattle(const Player& player) {
  if (isResting()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN};
  if (!isActive()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_EXPIRED};
  join(player);
  return summonings().back().at("id");
}

void Raid::strike(const Player& player, int summoning, int damage) {
  Json* raid = findEntry(editSummonings(), "id", summoning);
  if (!raid) return;  // newer raids have replaced it

  // beginBattle() has added the player to the fighters.
  Json& fighter = *findEntry(raid->at("fighters"), "id", player.id);
  fighter["points"] = fighter.at("points").get<int>() + damage;
  // A player who has left the guild and come back may already have been paid.
  if (damage > 0) fighter["paid"] = false;

  const bool isRunning = !raid->at("over") && timeUntil(raid->at("end")) > 0;
  if (isRunning) weaken(*raid, damage);
  settle();
  tellMembers(*this);
}

// Subtracts the damage from the boss's health, which ends the raid if nothing is left.
void Raid::weaken(Json& raid, int damage) {
  const int health = std::max(raid.at("health").get<int>() - damage, 0);
  raid["health"] = health;
  if (health > 0) return;

  raid["over"] = true;
  raid["end"] = now();
  // The guild can't summon this boss again until then.
  const int cooldownMinutes = rules(raid.at("tier")).attribute("cooldown").as_int();
  raid["rested"] = timeAfter(cooldownMinutes);
  state()["completed"] = true;
}

void Raid::endIfTimeIsUp() {
  if (!isActive() || timeUntil(summonings().back().at("end")) > 0) return;
  editSummonings().back()["over"] = true;
  tellMembers(*this);
}

// True if the fighter should receive their reward now.
bool Raid::isDue(const Json& raid, const Json& fighter) const {
  // Wait while the reward is missing from the data files.
  if (fighter.at("paid") || !isReadable(rules(raid.at("tier")))) return false;

  const Player& player = playerWithId(server, fighter.at("id"));
  const bool canEarnMore = !raid.at("over") && guildIdOf(player) == guild.id();
  return !canEarnMore && !mustFinishBattle(player);
}

bool Raid::owesRewards() const {
  for (const Json& raid : summonings())
    for (const Json& fighter : raid.at("fighters"))
      if (isDue(raid, fighter)) return true;
  return false;
}

void Raid::settle() {
  endIfTimeIsUp();

  // This runs every second, so open the guild's record for writing only if somebody gets paid.
  if (!owesRewards()) return;
  for (Json& raid : editSummonings())
    for (Json& fighter : raid.at("fighters"))
      if (isDue(raid, fighter)) pay(raid, fighter);
}

void Raid::abandon() {
  if (summonings().empty()) return;
  for (Json& raid : editSummonings())
    for (Json& fighter : raid.at("fighters"))
      if (!fighter.at("paid")) pay(raid, fighter);
}

// Sends the reward for all points that haven't been paid yet.
void Raid::pay(const Json& raid, Json& fighter) {
  const int points = fighter.at("points");
  const int paidPoints = fighter.value("paidFor", 0);
  // strike() resets "paid" if the player earns more points, but not "paidFor".
  fighter["paid"] = true;
  fighter["paidFor"] = points;

  const pugi::xml_node terms = rules(raid.at("tier"));
  const std::vector<Item> items = unpaidItems(terms, points, paidPoints);
  if (items.empty()) return;

  const bool hasFallen = raid.at("health") == 0;
  Letter letter = letterAbout(terms.attribute("name").value(), hasFallen);
  const std::string reward = paidPoints > 0 ? "rest of the reward" : "reward";
  letter.text += " Here is the " + reward + " for your " + std::to_string(points) + " points.";
  letter.items = items;
  sendMail(server, playerWithId(server, fighter.at("id")), letter);
}

Json Raid::describeFor(const Player& player) const {
  if (summonings().empty()) return nullptr;
  const Json& raid = summonings().back();
  const Json* fighter = findEntry(raid.at("fighters"), "id", player.id);
  int points = isActive() ? NOT_JOINED : 0;
  if (fighter) points = fighter->at("points");

  return {{GUILD_ZONE_RAID_ID, id},
          {GUILD_ZONE_RAID_GUILDRAIDID, raid.at("id")},
          {GUILD_ZONE_RAID_TIER, tierOf(rules(raid.at("tier")))},
          {GUILD_ZONE_RAID_HEALTH, raid.at("health")},
          {GUILD_ZONE_RAID_DURATION, timeUntil(raid.at("end"))},
          {GUILD_ZONE_RAID_COOLDOWN, timeUntil(raid.at("rested"))},
          {GUILD_ZONE_IS_ACTIVE, isActive()},
          {GUILD_ZONE_RAID_CHAR_CHAR_ID, player.id},
          {GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID, raid.at("id")},
          {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, points}};
}

// Returns the fighters of the latest raids, those with the most points first.
Json Raid::leaderboard() const {
  std::vector<Json> lines;
  for (const Json& raid : summonings()) {
    for (const Json& fighter : raid.at("fighters")) {
      const Player& player = playerWithId(server, fighter.at("id"));
      lines.push_back({{CHARACTER_ID, player.id},
                       {CHARACTER_NAME, player.state().at(CHARACTER_NAME)},
                       {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, fighter.at("points")},
                       {GUILD_ZONE_RAID_GUILDRAIDID, raid.at("id")}});
    }
  }

  const auto points = [](const Json& line) {
    return line.at(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED).get<int>();
  };
  std::ranges::stable_sort(lines, std::greater(), points);
  return lines;
}

bool Well::isFound() const {
  return view().contains("health") && !isFarAhead(view().at("lastHour"));
}

void Well::settle() {
  if (isFound())
    passHours();
  else if (isOpen())
    discover();
}

void Well::discover() {
  state().update({{"health", rules().attribute("firstHealth").as_int()},
                  {"lastHit", 0},
                  {"lastHour", startOfHour()},
                  {"hours", Json::array()}});
  tellMembers(*this);
}

// Stores that there was loot at this time. Its value depends on the health.
static void addLoot(Json& hours, std::int64_t time, int health) {
  hours.push_back({{"time", time}, {"health", health}});
  if (hours.size() > Well::HOURS_KEPT) hours.erase(0);
}

// Produces loot and takes away health for each full hour since the last call.
void Well::passHours() {
  const std::int64_t lastHour = view().at("lastHour"), thisHour = startOfHour();
  if (lastHour >= thisHour) return;

  const std::int64_t hour = std::llround(HOUR);
  const int healthPerHour = rules().attribute("healthPerHour").as_int();
  const bool yieldsWithoutHealth = rewardFor(rules(), 0);
  int health = view().at("health");
  Json& hours = state().at("hours");
  for (std::int64_t time = lastHour + hour; time <= thisHour; time += hour) {
    if (health <= 0 && !yieldsWithoutHealth) break;  // nothing changes any more
    if (rewardFor(rules(), health)) addLoot(hours, time, health);
    health = std::max(health - healthPerHour, 0);
  }

  state().update({{"health", health}, {"lastHour", thisHour}});
  tellMembers(*this);
}

bool Well::isWhole() const { return view().at("health") >= rules().attribute("health").as_int(); }

void Well::heal(int amount) {
  settle();  // first takes away the health that the well has lost until now

  const int maximum = rules().attribute("health").as_int();
  const int health = std::min(view().at("health").get<int>() + amount, maximum);
  state().update({{"health", health}, {"lastHit", now()}});
  tellMembers(*this);
}

std::int64_t Well::lastLooted(const Player& player) const {
  const auto time = partOf(player.state(), LOOTED).value(std::to_string(id), std::int64_t{0});
  return isFarAhead(time) ? 0 : time;
}

std::vector<pugi::xml_node> Well::lootOf(const Player& player) const {
  const std::int64_t looted = lastLooted(player);
  std::vector<pugi::xml_node> rewards;
  for (const Json& hour : partOf(view(), "hours"))
    if (hour.at("time") > looted) rewards.push_back(rewardFor(rules(), hour.at("health")));
  return rewards;
}

Json Well::giveLoot(Player& player) const {
  std::vector<Item> items;
  for (const pugi::xml_node& reward : lootOf(player)) {
    requireKnown(server, reward);
    addItems(items, reward);
  }
  // List the items in the same order every time.
  const auto order = [](const Item& item) { return std::pair(item.type, item.id); };
  std::ranges::stable_sort(items, {}, order);

  markLooted(player);
  return giveRewards(server, player, items);
}

void Well::markLooted(Player& player) const { player.state()[LOOTED][std::to_string(id)] = now(); }

// Each site has only one spirit well, so the site's id also serves as the id of the well and of the
// player's part in it.
Json Well::describeFor(const Player& player) const {
  if (!isFound()) return nullptr;
  return {{GUILD_ZONE_HOLDPOINT_ID, id},
          {GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID, id},
          {GUILD_ZONE_HOLDPOINT_HEALTH, view().at("health")},
          {GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR, rules().attribute("healthPerHour").as_int()},
          {GUILD_ZONE_HOLDPOINT_LAST_HIT, view().at("lastHit")},
          {GUILD_ZONE_HOLDPOINT_LAST_HOURLY, view().at("lastHour")},
          {GUILD_ZONE_HOLDPOINT_CAN_LOOT, !lootOf(player).empty()},
          {GUILD_ZONE_CHAR_HOLDPOINT_ID, id},
          {GUILD_ZONE_CHAR_HOLDPOINT_HOLDPOINTID, id},
          {GUILD_ZONE_CHAR_HOLDPOINT_CHAR_ID, player.id},
          {GUILD_ZONE_CHAR_HOLDPOINT_COLLECT_DATE, lastLooted(player)}};
}

}  // namespace localserver
