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

constexpr const char* SITES = "_sites";  // key in a guild's record for its sites, by id
// Key in a player's state for the time when they last looted each spirit well, in any guild.
constexpr const char* LOOTED = "_wellsLooted";
constexpr double MINUTE = HOUR / 60;
constexpr int NOT_JOINED = -1;

std::int64_t now() { return std::llround(Loop::wallClock()); }
std::int64_t timeUntil(const Json& time) {
  return isFarAhead(time) ? 0 : std::max<std::int64_t>(time.get<std::int64_t>() - now(), 0);
}

const Json& partOf(const Json& object, const std::string& key) {
  static const Json nothing = Json::object();
  return object.contains(key) ? object.at(key) : nothing;
}

pugi::xml_node siteList(const Server& server) {
  return server.data.root("GuildZoneBook.xml").child("guildZones");
}

// Sends all members the current state of the raid or spirit well.
void tellMembers(const auto& site) {
  for (const Player* member : site.guild.members())
    if (member->session)
      push(*member, ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_CONTRIBUTE,
           site.describeFor(*member));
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
  return RevampedGuildRaidRef::typeFromString(rules().attribute("type").value()) ==
         RevampedGuildRaidRef::TYPE_HOLD;
}

bool Site::isOpen() const {
  return std::ranges::all_of(XMLReader::ids(entry_, "requiredZones"), [&](int other) {
    return other == 0 ||
           (withId(siteList(server), other) && Raid({server, guild, other}).wasCompleted());
  });
}

int Site::tier() const {
  return rules(view().value("tier", 0)).parent().attribute("tier").as_int();
}

pugi::xml_node Site::rules(int tier) const {
  const pugi::xml_node file = server.data.root(entry_.attribute("xml").value());
  pugi::xml_node upgrade = withNumber(file, "tier", tier);
  if (!upgrade && tier == 0) upgrade = file.child("upgrade");  // the tier at which guilds start
  return (upgrade ? upgrade : file).child("raid");
}

pugi::xml_node Site::rewardFor(const pugi::xml_node& rules, int value) {
  return tierFor(XMLReader::elements(rules, "points", "reward"), value);
}

const Json& Site::view() const { return partOf(partOf(guild.view(), SITES), std::to_string(id)); }

Json& Site::state() const {
  return *guild.state()[SITES].emplace(std::to_string(id), Json::object()).first;
}

const Json& Raid::summonings() const { return partOf(view(), "summonings"); }

Json* Raid::find(int summoning) const { return findEntry(state()["summonings"], "id", summoning); }

bool Raid::isActive() const { return !summonings().empty() && !summonings().back().at("over"); }

bool Raid::isResting() const {
  return !summonings().empty() && timeUntil(summonings().back().at("rested")) > 0;
}

bool Raid::wasCompleted() const { return view().value("completed", false); }

// Keeps the record of the previous raid, because the leaderboard shows it, too.
void Raid::summon() const {
  if (isResting()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN};
  const auto isPaid = [](const Json& fighter) { return fighter.at("paid").get<bool>(); };
  const int number = guild.state()["_summonings"] = guild.view().value("_summonings", 0) + 1;
  Json& raids = state()["summonings"];
  while (raids.size() > 1 && std::ranges::all_of(raids.front().at("fighters"), isPaid))
    raids.erase(0);
  raids.push_back({{"id", number},
                   // Don't use tier(), which returns 0 if the tier is missing in the data file.
                   {"tier", view().value("tier", 0)},
                   {"health", rules().attribute("health").as_int()},
                   {"end", now() + std::llround(rules().attribute("duration").as_int() * MINUTE)},
                   {"rested", 0},
                   {"over", false},
                   {"fighters", Json::array()}});
  state()["help"] = 0;
}

void Raid::join(const Player& player) const {
  Json& fighters = state()["summonings"].back().at("fighters");
  if (findEntry(fighters, "id", player.id)) return;
  fighters.push_back({{"id", player.id}, {"points", 0}, {"paid", false}});
  tellMembers(*this);
}

int Raid::beginBattle(const Player& player) const {
  if (isResting()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN};
  if (!isActive()) throw Refusal{ErrorCode::GUILD_ZONE_RAID_EXPIRED};
  join(player);
  return summonings().back().at("id");
}

void Raid::strike(const Player& player, int summoning, int damage) const {
  Json* raid = find(summoning);
  if (!raid) return;
  Json& fighter = *findEntry(raid->at("fighters"), "id", player.id);
  fighter["points"] = fighter.at("points").get<int>() + damage;
  // A player who has left the guild and come back may already have been paid.
  if (damage > 0) fighter["paid"] = false;
  if (!raid->at("over") && timeUntil(raid->at("end")) > 0) {
    raid->at("health") = std::max(raid->at("health").get<int>() - damage, 0);
    if (raid->at("health") == 0) {
      const int rest = rules(raid->at("tier")).attribute("cooldown").as_int();
      raid->update(
          {{"over", true}, {"end", now()}, {"rested", now() + std::llround(rest * MINUTE)}});
      state()["completed"] = true;
    }
  }
  settle();
  tellMembers(*this);
}

bool Raid::isDue(const Json& raid, const Json& fighter) const {
  // Wait while the reward is missing from the data files.
  if (fighter.at("paid") || !isReadable(rules(raid.at("tier")))) return false;
  const Player& player = playerWithId(server, fighter.at("id"));
  return !mustFinishBattle(player) && (raid.at("over") || guildIdOf(player) != guild.id());
}

// Ends the raid if its time is up, and pays everybody whose reward is due.
void Raid::settle() const {
  if (isActive() && timeUntil(summonings().back().at("end")) == 0) {
    state()["summonings"].back()["over"] = true;
    tellMembers(*this);
  }
  for (std::size_t i = 0; i < summonings().size(); ++i)
    for (std::size_t k = 0; k < summonings()[i].at("fighters").size(); ++k)
      if (isDue(summonings()[i], summonings()[i].at("fighters")[k])) {
        Json& raid = state()["summonings"][i];
        pay(raid, raid.at("fighters")[k]);
      }
}

void Raid::abandon() const {
  if (summonings().empty()) return;
  for (Json& raid : state()["summonings"])
    for (Json& fighter : raid.at("fighters"))
      if (!fighter.at("paid")) pay(raid, fighter);
}

void Raid::pay(const Json& raid, Json& fighter) const {
  const int points = fighter.at("points"), before = fighter.value("paidFor", 0);
  fighter["paid"] = true;
  fighter["paidFor"] = points;
  if (points <= 0) return;  // no reward for summoning a raid and then leaving
  const pugi::xml_node terms = rules(raid.at("tier"));
  const std::string name = terms.attribute("name").value();
  const bool fallen = raid.at("health") == 0;
  Letter letter{.sender = "The Sunken Court",
                .subject = (fallen ? "Victory: " : "Your share: ") + name,
                .text = name + (fallen ? " has fallen to your guild!" : " still stands.") +
                        " Here is the " + (before > 0 ? "rest of the " : "") + "reward for your " +
                        std::to_string(points) + " points."};
  for (const pugi::xml_node& element : rewardFor(terms, points).children("item")) {
    Item item(element);
    for (const pugi::xml_node& earlier : rewardFor(terms, before).children("item"))
      if (const Item had(earlier); before > 0 && had.type == item.type && had.id == item.id)
        item.count -= had.count;
    if (item.count > 0) letter.items.push_back(item);
  }
  if (!letter.items.empty()) sendMail(server, playerWithId(server, fighter.at("id")), letter);
}

Json Raid::describeFor(const Player& player) const {
  if (summonings().empty()) return nullptr;
  const Json& raid = summonings().back();
  int points = isActive() ? NOT_JOINED : 0;
  for (const Json& fighter : raid.at("fighters"))
    if (fighter.at("id") == player.id) points = fighter.at("points");
  return {{GUILD_ZONE_RAID_ID, id},
          {GUILD_ZONE_RAID_GUILDRAIDID, raid.at("id")},
          {GUILD_ZONE_RAID_TIER, rules(raid.at("tier")).parent().attribute("tier").as_int()},
          {GUILD_ZONE_RAID_HEALTH, raid.at("health")},
          {GUILD_ZONE_RAID_DURATION, timeUntil(raid.at("end"))},
          {GUILD_ZONE_RAID_COOLDOWN, timeUntil(raid.at("rested"))},
          {GUILD_ZONE_IS_ACTIVE, isActive()},
          {GUILD_ZONE_RAID_CHAR_CHAR_ID, player.id},
          {GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID, raid.at("id")},
          {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, points}};
}

Json Raid::leaderboard() const {
  std::vector<Json> lines;
  for (const Json& raid : summonings())
    for (const Json& fighter : raid.at("fighters")) {
      const Player& player = playerWithId(server, fighter.at("id"));
      lines.push_back({{CHARACTER_ID, player.id},
                       {CHARACTER_NAME, player.state().at(CHARACTER_NAME)},
                       {GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED, fighter.at("points")},
                       {GUILD_ZONE_RAID_GUILDRAIDID, raid.at("id")}});
    }
  std::ranges::stable_sort(lines, std::greater(), [](const Json& line) {
    return line.at(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED).get<int>();
  });
  return lines;
}

bool Well::isFound() const {
  return view().contains("health") && !isFarAhead(view().at("lastHour"));
}

void Well::settle() const {
  const std::int64_t hour = std::llround(HOUR), thisHour = now() / hour * hour;
  if (!isFound()) {
    if (!isOpen()) return;
    state().update({{"health", rules().attribute("firstHealth").as_int()},
                    {"lastHit", 0},
                    {"lastHour", thisHour},
                    {"hours", Json::array()}});
    return tellMembers(*this);
  }
  if (view().at("lastHour") >= thisHour) return;
  Json& hours = state().at("hours");
  int health = view().at("health");
  for (std::int64_t time = view().at("lastHour");
       (health > 0 || rewardFor(rules(), 0)) && (time += hour) <= thisHour;) {
    if (rewardFor(rules(), health)) hours.push_back({{"time", time}, {"health", health}});
    if (hours.size() > HOURS_KEPT) hours.erase(0);
    health = std::max(health - rules().attribute("healthPerHour").as_int(), 0);
  }
  state().update({{"health", health}, {"lastHour", thisHour}});
  tellMembers(*this);
}

bool Well::isWhole() const { return view().at("health") >= rules().attribute("health").as_int(); }

void Well::heal(int amount) const {
  settle();
  state().update({{"health", std::min(view().at("health").get<int>() + amount,
                                      rules().attribute("health").as_int())},
                  {"lastHit", now()}});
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
  std::ranges::stable_sort(items, {},
                           [](const Item& item) { return std::pair(item.type, item.id); });
  markLooted(player);
  return giveRewards(server, player, items);
}

void Well::markLooted(Player& player) const { player.state()[LOOTED][std::to_string(id)] = now(); }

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
