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

// Points that residents contribute for each point of a player, and the pause between their battles.
constexpr int HELP_PER_POINT = 4, SECONDS_BETWEEN_HELP = 5;

std::vector<Site> settled(Server& server, const Guild& guild) {
  const std::vector<Site> sites = Site::all(server, guild);
  for (const Site& site : sites) site.isSpiritWell() ? Well(site).settle() : Raid(site).settle();
  return sites;
}

std::vector<Site> sitesOf(Session& session) {
  return settled(session.server, Guild::require(session));
}

// Returns the site named in the request. Throws a Refusal if it isn't open.
Site siteOf(Session& session, const ServerObject& request,
            std::string_view key = GUILD_ZONE_RAID_ID) {
  for (const Site& site : sitesOf(session))
    if (site.id == request.getInteger(key) && site.isOpen()) return site;
  throw Refusal{ErrorCode::GUILD_RAID_INVALID_ID};
}

Json listCompleted(Session& session, const ServerObject&) {
  std::vector<int> ids;
  for (const Site& site : sitesOf(session))
    if (Raid(site).wasCompleted()) ids.push_back(site.id);
  return {{GUILD_ZONE_COMPLETED_RAIDS, ids}};
}

Json describeZone(Session& session, const ServerObject&) {
  Json raids = Json::array(), wells = Json::array();
  for (const Site& site : sitesOf(session)) {
    const Player& player = *session.player;
    const Json record =
        site.isSpiritWell() ? Well(site).describeFor(player) : Raid(site).describeFor(player);
    if (!record.is_null()) (site.isSpiritWell() ? wells : raids).push_back(record);
  }
  return {{GUILD_ZONE_RAIDS, raids},
          {GUILD_ZONE_RAID_CHAR_DATAS, raids},
          {GUILD_ZONE_HOLDPOINTS, wells},
          {GUILD_ZONE_CHAR_HOLDPOINTS, wells}};
}

// Summons a raid, or joins one that is already running. For a spirit well, only returns its state.
Json summon(Session& session, const ServerObject& request) {
  const Site site = siteOf(session, request);
  if (site.isSpiritWell()) return Well(site).describeFor(*session.player);
  const Raid raid(site);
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

Json loot(Player& player, const std::vector<Site>& sites) {
  Json given = Json::array();
  for (const Site& site : sites)
    if (site.isSpiritWell())
      for (const Json& item : Well(site).giveLoot(player)) given.push_back(item);
  if (given.empty()) throw Refusal{ErrorCode::GUILD_HOLDPOINT_DEAD};
  return withTotals(player, given);
}

Json lootWell(Session& session, const ServerObject& request) {
  return loot(*session.player, {siteOf(session, request, GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID)});
}

Json lootAllWells(Session& session, const ServerObject&) {
  return loot(*session.player, sitesOf(session));
}

XMLReader::Elements battlesOf(const Site& site) {
  return XMLReader::elements(site.rules(), "battles", "battle");
}

void bookDamage(const Site& site, const Player& player, int summoning, int damage) {
  const int help = site.view().value("help", 0);
  site.state()["help"] = isResident(player) ? help - damage : help + damage * HELP_PER_POINT;
  site.isSpiritWell() ? Well(site).heal(damage) : Raid(site).strike(player, summoning, damage);
}

// The damage counts for the guild in which the player started the battle.
Json fight(Session& session, const ServerObject& request) {
  Server& server = session.server;
  Player& player = *session.player;
  const Site site = siteOf(session, request);
  const int difficulty = request.getInteger(GUILD_RAID_BATTLE_NODEID);
  if (difficulty < 0 || difficulty >= std::ssize(battlesOf(site)))
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const pugi::xml_node battle = battlesOf(site)[difficulty];
  const bool isSpiritWell = site.isSpiritWell();
  const int summoning = isSpiritWell ? 0 : Raid(site).beginBattle(player);
  const int cost = battle.attribute("honor").as_int();
  const Json tokens = spend(server, player, TOKENS, cost);

  const auto onEnd = [=, &server, guildId = site.guild.id(), id = site.id,
                      damage = battle.attribute("raidDamage").as_int(),
                      loot = std::string(battle.attribute("loot").value()),
                      experience = battle.attribute("exp").as_int()](const BattleEnd& end) {
    if (const auto guild = Guild::find(server, guildId))
      bookDamage({server, *guild, id}, end.player, summoning,
                 damage * (end.won ? 1 : end.own.share));
    if (!end.won) return Json();
    reportDeed(end.player, {.kind = isSpiritWell ? Deed::WIN_WELL : Deed::WIN_RAID, .zone = id});
    return giveSpoils(server, end.player, {.tables = loot, .experience = experience});
  };
  const int type = BattleType::TYPE_GUILD_RAID;
  startBattle(
      server,
      {.type = type,
       .keys = {{GUILD_ZONE_RAID_ID, site.id},
                {GUILD_RAID_BATTLE_NODEID, difficulty},
                {GUILD_ZONE_RAID_TIER, site.tier()}},
       .sides = {BattleSide::playedBy(session, {fightersOf(server, player, PetTeam::TYPE_ATTACK)}),
                 {enemiesOf(server, battle)}},
       .onEnd = onEnd,
       .refund = [=, &server](Player& player) { spend(server, player, TOKENS, -cost); }});
  return tokens;
}

// Returns the index of the hardest battle for which the resident is strong enough and has enough
// tokens.
int difficultyFor(const Site& site, Player& resident) {
  const int tokens = refill(site.server, resident, TOKENS).at(CHARACTER_TOKENS);
  const int level = resident.state().at(CHARACTER_PETS).at(0).at(PET_LEVEL);
  const int fitting = std::ranges::count_if(battlesOf(site), [&](const pugi::xml_node& battle) {
    return battle.attribute("level").as_int() <= level &&
           battle.attribute("honor").as_int() <= tokens;
  });
  return std::max(fitting - 1, 0);
}

bool wantsHelp(const Site& site) {
  return site.view().value("help", 0) > 0 &&
         std::abs(Loop::wallClock() - site.view().value("helped", 0.0)) >=
             SECONDS_BETWEEN_HELP * 1000 &&
         (site.isSpiritWell() ? !Well(site).isWhole() : Raid(site).isActive());
}

void joinIn(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild) return;
  for (const Site& site : Site::all(server, *guild)) {
    if (!wantsHelp(site)) continue;
    site.state()["helped"] = Loop::wallClock();
    actAs(
        server, resident, ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE,
        {{GUILD_ZONE_RAID_ID, site.id}, {GUILD_RAID_BATTLE_NODEID, difficultyFor(site, resident)}});
    return;
  }
}

// Summons raids for members who don't have permission to summon them.
void summonForOthers(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild || !guild->allows(resident, MAY_SUMMON_RAID)) return;
  if (std::ranges::none_of(guild->members(), [&](const Player* member) {
        return member->session && !guild->allows(*member, MAY_SUMMON_RAID);
      }))
    return;
  for (const Site& site : Site::all(server, *guild))
    if (!site.isSpiritWell() && site.isOpen() && !Raid(site).isActive() &&
        !Raid(site).isResting()) {
      actAs(server, resident, ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON,
            {{GUILD_ZONE_RAID_ID, site.id}});
      sayToGuild(server, resident, nextSaying(server, "summoned"));
    }
}

// Updates the raids and spirit wells every second, so that players are notified of changes.
void watchClocks(Server& server, Player& player) {
  if (const auto guild = Guild::of(server, player)) settled(server, *guild);
}

void onJoined(Server& server, const Guild& guild, Player& player) {
  for (const Site& site : Site::all(server, guild))
    if (site.isSpiritWell()) Well(site).markLooted(player);
}

void onLeft(Server& server, const Guild& guild, Player&) { settled(server, guild); }

void onDisbanded(Server& server, const Guild& guild) {
  for (const Site& site : Site::all(server, guild)) Raid(site).abandon();
}

// strike PLAYER ZONE DAMAGE: adds damage as if the player had fought in that raid or spirit well.
void addDamage(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Site site(server, Guild::of(server, player).value(), readWord<int>(words));
  settled(server, site.guild);
  bookDamage(site, player, site.isSpiritWell() ? 0 : Raid(site).beginBattle(player),
             readWord<int>(words));
}

// tier PLAYER ZONE TIER: sets the tier of a raid for the player's guild
void setTier(Server& server, std::istream& words) {
  const Guild guild = Guild::of(server, readPlayer(server, words)).value();
  const Site site(server, guild, readWord<int>(words));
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
