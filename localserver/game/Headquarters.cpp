// The buildings and the treasury of a guild, and the story guild, whose buildings are open to
// players without a guild.
#include "localserver/game/Headquarters.h"

#include "dalcs/BattlefieldDALC.h"
#include "dalcs/GuildDALC.h"
#include "localserver/Switches.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int DALC = ServerPlugin::GUILD_DALC;

// Key in the guild's record for the resources that each building has received.
constexpr const char* RESOURCES = "_buildings";
// Keys in the player's state.
constexpr const char *STORY_ENDS = "_storyGuildEnds", *STORY_WARNED = "_storyGuildWarned",
                     *NEXT_GUILD_DAY = "_nextGuildDay";
constexpr double STORY_LENGTH = 3 * DAY, STORY_WARNING = DAY;

// Returns the highest level in the list for which the amount is sufficient.
int levelReached(const pugi::xml_node& list, const char* threshold, int amount) {
  int level = 1;
  for (const pugi::xml_node& row : list.children())
    if (row.attribute(threshold).as_int() <= amount)
      level = std::max(level, row.attribute("level").as_int());
  return level;
}

// Buildings

pugi::xml_node upgradesOf(const Server& server, int building) {
  return buildingBook(server, building).child("upgrades");
}

int thresholdOf(const Server& server, int building, int level) {
  return atLevel(upgradesOf(server, building), level).attribute("resources").as_int();
}

int resourcesOf(const Server& server, const Guild& guild, int building) {
  const int given = numberAt(guild.view().value(RESOURCES, Json::array()), building);
  if (building != HALL) return given;
  return std::max(given, thresholdOf(server, HALL, guild.view().value(GUILD_HALL_LEVEL, 1)));
}

// Returns the resources that are missing for the next level, or 0 at the highest level.
int neededBy(const Patron& member, int building) {
  return std::max(0, thresholdOf(member.server, building, member.levelOf(building) + 1) -
                         resourcesOf(member.server, *member.guild, building));
}

bool waitsForHall(const Patron& member, int building) {
  return building != HALL && member.levelOf(building) >= member.levelOf(HALL);
}

Json buildingJson(const Patron& member, int building) {
  return {{GUILD_BUILDING_TYPE, building},
          {GUILD_BUILDING_LEVEL, member.levelOf(building)},
          {GUILD_BUILDING_RESOURCES, resourcesOf(member.server, *member.guild, building)}};
}

Patron requireMember(Session& session) {
  return {session.server, *session.player, Guild::require(session)};
}

Json getBuildings(Session& session, const ServerObject&) {
  const Patron member = requireMember(session);
  Json buildings = Json::array();
  for (int building = 0; building < BUILDINGS; ++building)
    buildings.push_back(buildingJson(member, building));
  return {{GUILD_BUILDINGS, buildings}};
}

// Takes only as many resources as the next level still needs.
Json donate(Session& session, const ServerObject& request) {
  const Patron member = requireMember(session);
  const Guild& guild = *member.guild;
  const int building = request.getInteger(GUILD_BUILDING_TYPE);
  const std::int64_t offered = request.getLong(GUILD_BUILDING_RESOURCES);
  if (building < 0 || building >= BUILDINGS || offered <= 0)
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const int level = member.levelOf(building);
  const int taken = std::min<std::int64_t>(offered, neededBy(member, building));
  if (request.getInteger(GUILD_BUILDING_LEVEL) != level || taken == 0)
    throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  if (waitsForHall(member, building)) throw Refusal{ErrorCode::GUILD_NEED_UPGRADE_HALL};
  pay(member.player, {CURRENCY, SPIRIT_STONES, taken}, ErrorCode::NOT_ENOUGH_GUILD_RESOURCES);

  const int resources = resourcesOf(session.server, guild, building) + taken;
  placeAt(guild.state()[RESOURCES], building) = resources;
  guild.addDonated(member.player, taken);
  reportDeed(member.player, {.kind = Deed::DONATE, .count = taken});
  const Json change = {{GUILD_BUILDING, buildingJson(member, building)}};
  for (const Player* other : guild.members())
    if (other != &member.player) push(*other, DALC, GuildDALC::GUILD_BUILDING_CHANGE, change);
  if (building == HALL && member.levelOf(HALL) != level) {
    guild.state()[GUILD_HALL_LEVEL] = member.levelOf(HALL);
    guild.pushChange();  // the guild now has room for more members
  }
  return {{GUILD_BUILDING_RESOURCES, taken}, {GUILD_BUILDING, change.at(GUILD_BUILDING)}};
}

// Donates a few stones to the building with the lowest level. Leaves the last level to players, who
// earn reputation by donating.
void donateSome(Server& server, Player& resident) {
  const auto member = Patron::of(server, resident);
  if (!member) return;
  int chosen = HALL;
  for (int building : {TREASURY, TRADING, TRAINING})
    if (member->levelOf(building) < member->levelOf(chosen)) chosen = building;
  const int level = member->levelOf(chosen);
  if (level + 1 >= upgradesOf(server, chosen).last_child().attribute("level").as_int()) return;
  const int stones =
      std::min(2 + static_cast<int>(7 * nextRandom(resident)), neededBy(*member, chosen));
  give(server, resident, {CURRENCY, SPIRIT_STONES, stones});
  actAs(server, resident, DALC, GuildDALC::UPGRADE_BUILDING,
        {{GUILD_BUILDING_TYPE, chosen},
         {GUILD_BUILDING_LEVEL, level},
         {GUILD_BUILDING_RESOURCES, stones}});
}

// The treasury

Json treasuryInfo(const Player& player) {
  const double last = player.state().value(TREASURY_COLLECTED, 0.0);
  return {{GUILD_TREASURY_NEXT_REFRESH, nextMidnight()},
          {GUILD_TREASURY_LAST_COLLECT, last},
          {GUILD_TREASURY_CAN_COLLECT, !dateText(last).starts_with(today())}};
}

Json getTreasury(Session& session, const ServerObject&) {
  return treasuryInfo(Patron::require(session).player);
}

Json collectGold(Session& session, const ServerObject&) {
  const Patron patron = Patron::require(session);
  Player& player = patron.player;
  if (Json info = treasuryInfo(player); !info.at(GUILD_TREASURY_CAN_COLLECT)) {
    // Also send the current state, because the client's copy is out of date.
    info[ACTION_ERROR] = ErrorCode::GUILD_TREASURY_CANNOT_COLLECT;
    return info;
  }
  const int gold = GuildBuildingTreasuryRef(buildingBook(session.server, TREASURY))
                       .getPayoutForLevel(patron.rewardLevel(TREASURY));
  give(session.server, player, {CURRENCY, GOLD, gold});
  player.state()[TREASURY_COLLECTED] = Loop::wallClock();
  reportDeed(player, {.kind = Deed::USE_BUILDING, .building = TREASURY});
  Json reply = treasuryInfo(player);
  reply[GUILD_TREASURY_GOLD_COLLECTED] = gold;
  reply[CHARACTER_GOLD] = player.state().at(CHARACTER_GOLD);
  return reply;
}

void awaitMidnight(Server&, Player& player) { player.state()[NEXT_GUILD_DAY] = nextMidnight(); }

// After midnight, sends the state of the refilled treasury and the new stock of the stores.
void startNewDay(Server& server, Player& player) {
  if (std::as_const(player).state().value(NEXT_GUILD_DAY, 0.0) >= nextMidnight()) return;
  awaitMidnight(server, player);
  const auto patron = Patron::of(server, player);
  if (!patron) return;
  push(player, DALC, GuildDALC::GET_TREASURY_INFO, treasuryInfo(player));
  for (int store : {TRAINING, TRADING})
    push(player, DALC, GuildDALC::GET_GUILD_STORE_ITEMS, stockMessage(*patron, store));
}

// The story guild

double storyTimeLeft(const Player& player) {
  return player.state().value(STORY_ENDS, 0.0) - Loop::wallClock();
}

Json checkStoryGuild(Session& session, const ServerObject& request) {
  using Status = GuildStoryGuildStatus;
  Json& state = session.player->state();
  int status = Status::NORMAL;
  if (!state.contains(STORY_ENDS)) {
    if (!request.getBoolean(GUILD_STORY_TRY_START) || !isReadyForGuilds(*session.player))
      return {{GUILD_STORY_STATUS, Status::NOT_STARTED}};
    state[STORY_ENDS] = Loop::wallClock() + STORY_LENGTH;
    status = Status::STARTED;
  }
  const double left = storyTimeLeft(*session.player);
  if (left <= 0) return {{GUILD_STORY_STATUS, Status::EXPIRED}};
  if (left <= STORY_WARNING && !state.contains(STORY_WARNED)) status = Status::NEEDS_NOTIFY;
  return {{GUILD_STORY_STATUS, status}, {GUILD_STORY_EXPIRATION_DATE, state.at(STORY_ENDS)}};
}

Json markWarningRead(Session& session, const ServerObject&) {
  session.player->state()[STORY_WARNED] = true;
  return Json::object();
}

// Players can't be guests of the story guild after they have joined a guild.
void endStoryGuild(Server&, const Guild&, Player& player) { player.state()[STORY_ENDS] = 0; }

// Returns an empty battlefield, because this server doesn't support guild battlefields.
Json getBattlefield(Session& session, const ServerObject&) {
  Guild::require(session);
  Json reply = {{BATTLEFIELD_PERSONAL_POINTS, 0}, {BATTLEFIELD_GUILD_TOTAL_POINTS, 0}};
  for (std::string_view list :
       {BATTLEFIELD_AREA_DATA, BATTLEFIELD_NODE_DATA, BATTLEFIELD_GUILD_NODE_STATUS,
        BATTLEFIELD_GUILD_AREA_STATUS, CHARACTER_INVENTORY_ITEMS, EVENT_COOLDOWNS})
    reply[list] = Json::array();
  return reply;
}

// building PLAYER TYPE RESOURCES: sets the resources of a building in the player's guild.
void setBuilding(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const int building = readWord<int>(words), resources = readWord<int>(words);
  server.change([&] {
    const Guild guild = Guild::of(server, player).value();
    const int level = levelReached(upgradesOf(server, building), "resources", resources);
    placeAt(guild.state()[RESOURCES], building) = resources;
    if (building == HALL) guild.state()[GUILD_HALL_LEVEL] = level;
  });
}

const Answers answers{
    {DALC, GuildDALC::GET_ALL_BUILDINGS, getBuildings},
    {DALC, GuildDALC::UPGRADE_BUILDING, donate},
    {DALC, GuildDALC::GET_TREASURY_INFO, getTreasury},
    {DALC, GuildDALC::COLLECT_TREASURY_GOLD, collectGold},
    {DALC, GuildDALC::CHECK_STORY_GUILD, checkStoryGuild},
    {DALC, GuildDALC::STORY_GUILD_NOTIFICATION_READ, markWarningRead},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_DATA, getBattlefield},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_NODE_STATUS, getBattlefield},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_AREA_STATUS, getBattlefield},
};
const Hooks hooks{{.eachSecondFor = startNewDay, .entered = awaitMidnight}};
const GuildHooks guildHooks{{.joined = endStoryGuild, .left = endStoryGuild}};
const Habits habits{{"donate", 900, donateSome}};
const Switches switches{{"building", setBuilding}};

}  // namespace

pugi::xml_node buildingBook(const Server& server, int building) {
  static constexpr std::array<std::pair<const char*, const char*>, BUILDINGS> books{
      {{"GuildHallBook.xml", "hall"},
       {"GuildTrainingGroundBook.xml", "training"},
       {"GuildTradingPostBook.xml", "trading"},
       {"GuildTreasuryBook.xml", "treasury"}}};
  const auto [file, element] = books.at(building);
  return server.data.root(file).child(element);
}

pugi::xml_node atLevel(const pugi::xml_node& list, int level) {
  return withNumber(list, "level", levelReached(list, "level", level));
}

std::optional<Patron> Patron::of(Server& server, Player& player) {
  const std::optional<Guild> guild = Guild::of(server, player);
  if (!guild && storyTimeLeft(player) <= 0) return {};
  return Patron{server, player, guild};
}

Patron Patron::require(Session& session) {
  if (const auto patron = of(session.server, *session.player)) return *patron;
  const bool wasGuest = session.player->state().value(STORY_ENDS, 0.0) > 0;
  throw Refusal{wasGuest ? ErrorCode::GUILD_STORY_EXPIRED : ErrorCode::NOT_IN_A_GUILD};
}

int Patron::levelOf(int building) const {
  if (!guild) return 1;
  return levelReached(upgradesOf(server, building), "resources",
                      resourcesOf(server, *guild, building));
}

int Patron::rewardLevel(int building) const {
  const pugi::xml_node reputations = server.data.root("GuildReputation.xml").child("reputations");
  return std::min(levelOf(building), levelReached(reputations, "resourcesDonated",
                                                  guild ? guild->donated(player) : 0));
}

}  // namespace localserver
