// Requests for raids and spirit wells, their battles, and how residents take part in them.

#include <algorithm>
#include <cmath>

#include "dalcs/GameDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "localserver/Switches.h"
#include "localserver/game/Battles.h"
#include "localserver/game/GuildZone.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Residents.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "model/xml/XMLReader.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int HELP_PER_POINT = 4;  // damage by residents for each point of damage by players
constexpr double TIME_BETWEEN_HELP = 5000;  // in milliseconds

// Updates all sites of the guild, and returns them.
std::vector<Site> updateSites(Server& server, const Guild& guild) {
  const std::vector<Site> sites = Site::all(server, guild);
  for (const Site& site : sites) {
    if (site.isSpiritWell())
      Well(site).settle();
    else
      Raid(site).settle();
  }
  return sites;
}

std::vector<Site> sitesOf(Session& session) {
  return updateSites(session.server, Guild::require(session));
}

// Returns the site whose id is in the request. Throws a Refusal if it isn't open.
Site siteOf(Session& session, const ServerObject& request,
            std::string_view key = GUILD_ZONE_RAID_ID) {
  const int id = request.getInteger(key);
  for (const Site& site : sitesOf(session))
    if (site.id == id && site.isOpen()) return site;
  throw Refusal{ErrorCode::GUILD_RAID_INVALID_ID};
}

Json listCompleted(Session& session, const ServerObject&) {
  std::vector<int> ids;
  for (const Site& site : sitesOf(session))
    if (Raid(site).wasCompleted()) ids.push_back(site.id);
  return {{GUILD_ZONE_COMPLETED_RAIDS, ids}};
}

// Returns the site's state for this player. Null for a raid that has never been summoned, and for a
// spirit well that the guild hasn't discovered.
Json describeSite(const Site& site, const Player& player) {
  if (site.isSpiritWell()) return Well(site).describeFor(player);
  return Raid(site).describeFor(player);
}

Json describeZone(Session& session, const ServerObject&) {
  Json raids = Json::array(), wells = Json::array();
  for (const Site& site : sitesOf(session)) {
    const Json record = describeSite(site, *session.player);
    if (record.is_null()) continue;
    Json& records = site.isSpiritWell() ? wells : raids;
    records.push_back(record);
  }
  // These records also contain the player's own part, which clients expect in separate lists.
  return {{GUILD_ZONE_RAIDS, raids},
          {GUILD_ZONE_RAID_CHAR_DATAS, raids},
          {GUILD_ZONE_HOLDPOINTS, wells},
          {GUILD_ZONE_CHAR_HOLDPOINTS, wells}};
}

// Summons a raid, or joins one that is already running. For a spirit well, only returns its state.
Json summon(Session& session, const ServerObject& request) {
  const Site site = siteOf(session, request);
  if (site.isSpiritWell()) return describeSite(site, *session.player);

  Raid raid(site);
  if (!raid.isActive()) {
    Guild::require(session, MAY_SUMMON_RAID);
    raid.summon();
  }
  raid.join(*session.player);
  return raid.describeFor(*session.player);
}

Json describeTier(Session& session, const ServerObject& request) {
  const Site site = siteOf(session, request);
  return {{GUILD_ZONE_RAID_ID, site.id},
          {GUILD_ID, site.guild.id()},
          {GUILD_ZONE_RAID_TIER, site.tier()},
          {GUILD_ZONE_RAID_UPGRADE_CONTRIBUTION, 0.0}};
}

Json rankMembers(Session& session, const ServerObject& request) {
  return {{GUILD_ZONE_RAID_LEADERBOARD, Raid(siteOf(session, request)).leaderboard()}};
}

// Gives the player the loot of all these spirit wells. Throws a Refusal if there is none.
Json loot(Player& player, const std::vector<Site>& sites) {
  Json given = Json::array();
  for (const Site& site : sites) {
    if (!site.isSpiritWell()) continue;
    for (const Json& item : Well(site).giveLoot(player)) given.push_back(item);
  }
  if (given.empty()) throw Refusal{ErrorCode::GUILD_HOLDPOINT_DEAD};
  return withTotals(player, given);
}

Json lootWell(Session& session, const ServerObject& request) {
  const Site well = siteOf(session, request, GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID);
  return loot(*session.player, {well});
}

Json lootAllWells(Session& session, const ServerObject&) {
  return loot(*session.player, sitesOf(session));
}

XMLReader::Elements battlesOf(const Site& site) {
  return XMLReader::elements(site.rules(), "battles", "battle");
}

// When a player has fought, residents should do HELP_PER_POINT times as much damage. When a
// resident has fought, less help is needed.
void updateHelpWanted(Site& site, const Player& fighter, int damage) {
  const int change = isResident(fighter) ? -damage : damage * HELP_PER_POINT;
  site.state()[HELP_WANTED] = site.view().value(HELP_WANTED, 0) + change;
}

// Adds the damage of a battle to a raid, or heals a spirit well by it. `summoning` is the value
// that Raid::beginBattle() has returned, or 0 for a spirit well.
void bookDamage(Site site, const Player& player, int summoning, int damage) {
  updateHelpWanted(site, player, damage);
  if (site.isSpiritWell())
    Well(site).heal(damage);
  else
    Raid(site).strike(player, summoning, damage);
}

// Returns the <battle> with the difficulty in the request. Throws a Refusal if there is none.
pugi::xml_node battleIn(const Site& site, const ServerObject& request) {
  const XMLReader::Elements battles = battlesOf(site);
  const int difficulty = request.getInteger(GUILD_RAID_BATTLE_NODEID);
  if (difficulty < 0 || difficulty >= std::ssize(battles))
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return battles[difficulty];
}

// What has to be known at the end of a battle, when its site may have changed.
struct RaidBattle {
  int guild, site;
  bool isSpiritWell;
  int summoning;  // for Raid::strike()
  int damage, experience;
  std::string loot;
};

// Returns what endBattle() needs. `summoning` is the value that joinBattle() has returned.
RaidBattle recordOf(const Site& site, const pugi::xml_node& battle, int summoning) {
  return {.guild = site.guild.id(),
          .site = site.id,
          .isSpiritWell = site.isSpiritWell(),
          .summoning = summoning,
          .damage = battle.attribute("raidDamage").as_int(),
          .experience = battle.attribute("exp").as_int(),
          .loot = battle.attribute("loot").value()};
}

// Counts the damage of a battle, and gives the player their reward for a victory.
Json endBattle(Server& server, const RaidBattle& battle, const BattleEnd& end) {
  // The damage counts for the guild in which the player started the battle.
  if (const auto guild = Guild::find(server, battle.guild)) {
    // After a defeat, only the share of the enemies' health that was lost counts.
    const double share = end.won ? 1 : end.own.enemyHealthLost;
    bookDamage({server, *guild, battle.site}, end.player, battle.summoning, battle.damage * share);
  }
  if (!end.won) return nullptr;

  const Deed::Kind deed = battle.isSpiritWell ? Deed::WIN_WELL : Deed::WIN_RAID;
  reportDeed(end.player, {.kind = deed, .zone = battle.site});
  return giveSpoils(server, end.player, {.tables = battle.loot, .experience = battle.experience});
}

// Returns the value to pass to bookDamage() as `summoning`.
int joinBattle(const Site& site, const Player& player) {
  return site.isSpiritWell() ? 0 : Raid(site).beginBattle(player);
}

// Starts a battle in a raid or spirit well. Returns the player's remaining tokens for the reply.
Json fight(Session& session, const ServerObject& request) {
  Server& server = session.server;
  Player& player = *session.player;
  const Site site = siteOf(session, request);
  const pugi::xml_node node = battleIn(site, request);
  const int summoning = joinBattle(site, player);
  // If the player can't afford the battle, this throws a Refusal, which also undoes the line above.
  const int cost = node.attribute("honor").as_int();
  const Json tokens = spend(server, player, TOKENS, cost);

  const RaidBattle battle = recordOf(site, node, summoning);
  const auto onEnd = [&server, battle](const BattleEnd& end) {
    return endBattle(server, battle, end);
  };
  const auto returnTokens = [&server, cost](Player& payer) { refund(server, payer, TOKENS, cost); };
  const std::vector<Fighter> team = fightersOf(server, player, PetTeam::TYPE_ATTACK);
  const int difficulty = request.getInteger(GUILD_RAID_BATTLE_NODEID);
  startBattle(server, {.type = BattleType::TYPE_GUILD_RAID,
                       .keys = {{GUILD_ZONE_RAID_ID, site.id},
                                {GUILD_RAID_BATTLE_NODEID, difficulty},
                                {GUILD_ZONE_RAID_TIER, site.tier()}},
                       .sides = {BattleSide::playedBy(session, {team}), {enemiesOf(server, node)}},
                       .onEnd = onEnd,
                       .refund = returnTokens});
  return tokens;
}

// Returns the index of the hardest battle for which the resident is strong enough and has enough
// tokens. If there is none, returns 0 for the easiest battle.
int difficultyFor(const Site& site, Player& resident) {
  const int tokens = refill(site.server, resident, TOKENS).at(CHARACTER_TOKENS);
  const int level = resident.state().at(CHARACTER_PETS).at(0).at(PET_LEVEL);
  const auto isPossible = [&](const pugi::xml_node& battle) {
    return battle.attribute("level").as_int() <= level &&
           battle.attribute("honor").as_int() <= tokens;
  };
  // Each battle needs a higher level and more tokens than the one before, so the possible ones come
  // first.
  const int possible = std::ranges::count_if(battlesOf(site), isPossible);
  const int hardest = possible - 1;
  return std::max(hardest, 0);
}

// True if a resident should fight at this site now.
bool wantsHelp(const Site& site) {
  const bool isCalled = site.view().value(HELP_WANTED, 0) > 0;
  // The last time can be in the future if the clock was set back.
  const double sinceLastHelp = std::abs(Loop::wallClock() - site.view().value("helped", 0.0));
  if (!isCalled || sinceLastHelp < TIME_BETWEEN_HELP) return false;
  return site.isSpiritWell() ? !Well(site).isWhole() : Raid(site).isActive();
}

// Lets the resident fight where players have fought.
void joinIn(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild) return;
  std::vector<Site> sites = Site::all(server, *guild);
  const auto site = std::ranges::find_if(sites, wantsHelp);
  if (site == sites.end()) return;

  site->state()["helped"] = Loop::wallClock();
  const int battle = difficultyFor(*site, resident);  // the nodes of a raid are its difficulties
  actAs(server, resident, ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE,
        {{GUILD_ZONE_RAID_ID, site->id}, {GUILD_RAID_BATTLE_NODEID, battle}});
}

bool canBeSummoned(const Site& site) {
  if (site.isSpiritWell() || !site.isOpen()) return false;
  return !Raid(site).isActive() && !Raid(site).isResting();
}

// Summons raids while a member is logged in who may not summon them.
void summonForOthers(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild || !guild->allows(resident, MAY_SUMMON_RAID)) return;
  const auto needsHelp = [&](const Player* member) {
    return member->session && !guild->allows(*member, MAY_SUMMON_RAID);
  };
  if (std::ranges::none_of(guild->members(), needsHelp)) return;

  for (const Site& site : Site::all(server, *guild)) {
    if (!canBeSummoned(site)) continue;
    actAs(server, resident, ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON,
          {{GUILD_ZONE_RAID_ID, site.id}});
    sayToGuild(server, resident, nextSaying(server, "summoned"));
  }
}

// Updates the raids and spirit wells every second, so that players are notified of changes.
void watchClocks(Server& server, Player& player) {
  if (const auto guild = Guild::of(server, player)) updateSites(server, *guild);
}

// New members can't claim the loot of earlier hours.
void onJoined(Server& server, const Guild& guild, Player& player) {
  for (const Site& site : Site::all(server, guild))
    if (site.isSpiritWell()) Well(site).markLooted(player);
}

// Pays the player for the raids in which they fought.
void onLeft(Server& server, const Guild& guild, Player&) { updateSites(server, guild); }

void onDisbanded(Server& server, const Guild& guild) {
  for (const Site& site : Site::all(server, guild)) Raid(site).abandon();
}

// strike PLAYER ZONE DAMAGE: adds damage as if the player had fought in that raid or spirit well.
void addDamage(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Site site(server, Guild::of(server, player).value(), readWord<int>(words));
  const int damage = readWord<int>(words);

  updateSites(server, site.guild);  // a raid whose time is up must end first
  const int summoning = joinBattle(site, player);
  bookDamage(site, player, summoning, damage);
}

// tier PLAYER ZONE TIER: sets the tier of a raid for the player's guild
void setTier(Server& server, std::istream& words) {
  const Guild guild = Guild::of(server, readPlayer(server, words)).value();
  Site site(server, guild, readWord<int>(words));
  const int tier = readWord<int>(words);
  if (!site.rules(tier)) throw std::runtime_error("the raid has no such tier");
  site.state()["tier"] = tier;
}

constexpr int DALC = ServerPlugin::GUILDRAID_DALC;
const Answers answers{{DALC, GuildRaidDALC::GET_UNIQUE_COMPLETED_GUILD_RAIDS, listCompleted},
                      {DALC, GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA, describeZone},
                      {DALC, GuildRaidDALC::RAID_SUMMON, summon},
                      {DALC, GuildRaidDALC::GET_RAID_UPGRADE_DATA, describeTier},
                      {DALC, GuildRaidDALC::GET_RAID_LEADERBOARD, rankMembers},
                      {DALC, GuildRaidDALC::GIVE_HOLDPOINT_LOOT, lootWell},
                      {DALC, GuildRaidDALC::GET_ALL_HOLDPOINT_LOOT, lootAllWells},
                      {ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE, fight}};
const Hooks hooks{{.eachSecondFor = watchClocks}};
const GuildHooks guildHooks{{.joined = onJoined, .left = onLeft, .disbanded = onDisbanded}};
const Habits habits{{"raid", 3, joinIn}, {"summon", 20, summonForOthers}};
const Switches switches{{"strike", addDamage}, {"tier", setTier}};

}  // namespace

}  // namespace localserver
