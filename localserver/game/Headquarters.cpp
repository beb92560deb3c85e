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

// Returns the highest level in the list whose `threshold`, an attribute, isn't above the amount.
int levelReached(const pugi::xml_node& list, const char* threshold, int amount) {
  int level = 1;
  for (const pugi::xml_node& row : list.children()) {
    if (row.attribute(threshold).as_int() > amount) continue;
    level = std::max(level, row.attribute("level").as_int());
  }
  return level;
}

// Buildings

pugi::xml_node upgradesOf(const Server& server, int building) {
  return buildingBook(server, building).child("upgrades");
}

// Returns the resources that a building needs to reach this level.
int thresholdOf(const Server& server, int building, int level) {
  return atLevel(upgradesOf(server, building), level).attribute("resources").as_int();
}

int resourcesOf(const Server& server, const Guild& guild, int building) {
  const int given = numberAt(guild.view().value(RESOURCES, Json::array()), building);
  if (building != HALL) return given;

  // The hall's level is stored, too, and can be higher than its resources suggest.
  const int hallLevel = guild.view().value(GUILD_HALL_LEVEL, 1);
  return std::max(given, thresholdOf(server, HALL, hallLevel));
}

// Returns the resources that are missing for the next level, or 0 at the highest level.
int neededBy(const Patron& member, int building) {
  const int nextLevel = member.levelOf(building) + 1;
  const int missing = thresholdOf(member.server, building, nextLevel) -
                      resourcesOf(member.server, *member.guild, building);
  return std::max(0, missing);
}

// True if the guild has to upgrade its hall first, because no building can have a higher level.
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

void addResources(const Patron& member, int building, int amount) {
  const Guild& guild = *member.guild;
  const int resources = resourcesOf(member.server, guild, building) + amount;
  placeAt(guild.state()[RESOURCES], building) = resources;
  guild.addDonated(member.player, amount);
}

// Returns how many of the offered resources the building still needs for its next level. Throws a
// Refusal if it can't take any.
int acceptedDonation(const Patron& member, const ServerObject& request) {
  const int building = request.getInteger(GUILD_BUILDING_TYPE);
  const std::int64_t offered = request.getLong(GUILD_BUILDING_RESOURCES);
  const bool isBuilding = building >= 0 && building < BUILDINGS;
  if (!isBuilding || offered <= 0) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const int accepted = std::min<std::int64_t>(offered, neededBy(member, building));
  const bool isStale = request.getInteger(GUILD_BUILDING_LEVEL) != member.levelOf(building);
  if (isStale || accepted == 0) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  if (waitsForHall(member, building)) throw Refusal{ErrorCode::GUILD_NEED_UPGRADE_HALL};
  return accepted;
}

// Updates the level of the hall in the guild's record, which decides how many members it can have.
void updateHallLevel(const Patron& member) {
  const Guild& guild = *member.guild;
  const int level = member.levelOf(HALL);
  if (guild.view().at(GUILD_HALL_LEVEL) >= level) return;

  guild.state()[GUILD_HALL_LEVEL] = level;
  guild.pushChange();
}

Json donate(Session& session, const ServerObject& request) {
  const Patron member = requireMember(session);
  const int building = request.getInteger(GUILD_BUILDING_TYPE);
  const int amount = acceptedDonation(member, request);

  pay(member.player, {CURRENCY, SPIRIT_STONES, amount}, ErrorCode::NOT_ENOUGH_GUILD_RESOURCES);
  addResources(member, building, amount);
  reportDeed(member.player, {.kind = Deed::DONATE, .count = amount});

  const Json change = buildingJson(member, building);
  for (const Player* other : member.guild->members())
    if (other != &member.player)
      push(*other, DALC, GuildDALC::GUILD_BUILDING_CHANGE, {{GUILD_BUILDING, change}});
  if (building == HALL) updateHallLevel(member);
  return {{GUILD_BUILDING_RESOURCES, amount}, {GUILD_BUILDING, change}};
}

int lowestBuilding(const Patron& member) {
  int lowest = HALL;
  for (int building : {TREASURY, TRADING, TRAINING})
    if (member.levelOf(building) < member.levelOf(lowest)) lowest = building;
  return lowest;
}

// Donates a few stones to the building with the lowest level.
void donateSome(Server& server, Player& resident) {
  const auto member = Patron::of(server, resident);
  if (!member) return;
  const int building = lowestBuilding(*member);
  const int level = member->levelOf(building);

  // Leave the last level to players, who earn reputation by donating.
  const int highestLevel = upgradesOf(server, building).last_child().attribute("level").as_int();
  if (level + 1 >= highestLevel) return;

  const int intended = 2 + static_cast<int>(7 * nextRandom(resident));  // 2 to 8 stones
  const int stones = std::min(intended, neededBy(*member, building));
  give(server, resident, {CURRENCY, SPIRIT_STONES, stones});
  actAs(server, resident, DALC, GuildDALC::UPGRADE_BUILDING,
        {{GUILD_BUILDING_TYPE, building},
         {GUILD_BUILDING_LEVEL, level},
         {GUILD_BUILDING_RESOURCES, stones}});
}

// The treasury

Json treasuryInfo(const Player& player) {
  const double lastTime = player.state().value(TREASURY_COLLECTED, 0.0);
  const bool collectedToday = dateText(lastTime).starts_with(today());
  return {{GUILD_TREASURY_NEXT_REFRESH, nextMidnight()},
          {GUILD_TREASURY_LAST_COLLECT, lastTime},
          {GUILD_TREASURY_CAN_COLLECT, !collectedToday}};
}

Json getTreasury(Session& session, const ServerObject&) {
  return treasuryInfo(Patron::require(session).player);
}

Json collectGold(Session& session, const ServerObject&) {
  const Patron patron = Patron::require(session);
  Player& player = patron.player;
  Json info = treasuryInfo(player);
  if (!info.at(GUILD_TREASURY_CAN_COLLECT)) {
    // Also send the current state, because the client's copy is out of date.
    info[ACTION_ERROR] = ErrorCode::GUILD_TREASURY_CANNOT_COLLECT;
    return info;
  }

  const GuildBuildingTreasuryRef treasury(buildingBook(session.server, TREASURY));
  const int gold = treasury.getPayoutForLevel(patron.rewardLevel(TREASURY));
  give(session.server, player, {CURRENCY, GOLD, gold});
  player.state()[TREASURY_COLLECTED] = Loop::wallClock();
  reportDeed(player, {.kind = Deed::USE_BUILDING, .building = TREASURY});

  Json reply = treasuryInfo(player);
  reply[GUILD_TREASURY_GOLD_COLLECTED] = gold;
  reply[CHARACTER_GOLD] = player.state().at(CHARACTER_GOLD);
  return reply;
}

// Stores when the player's next day begins.
void setNextDay(Server&, Player& player) { player.state()[NEXT_GUILD_DAY] = nextMidnight(); }

bool hasNextDayBegun(const Player& player) {
  return player.state().value(NEXT_GUILD_DAY, 0.0) < nextMidnight();
}

// After midnight, sends the state of the refilled treasury and the new stock of the stores.
void startNewDay(Server& server, Player& player) {
  if (!hasNextDayBegun(player)) return;
  setNextDay(server, player);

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

// Returns the status of a time in the story guild that isn't over.
int runningStatus(const Player& player, bool hasJustStarted) {
  using Status = GuildStoryGuildStatus;
  // Repeat the warning until markWarningRead() is called.
  const bool wasWarned = player.state().contains(STORY_WARNED);
  if (storyTimeLeft(player) <= STORY_WARNING && !wasWarned) return Status::NEEDS_NOTIFY;
  return hasJustStarted ? Status::STARTED : Status::NORMAL;
}

// Returns the status of the player's time in the story guild. Starts that time if the client asks
// for it and the player has unlocked guilds.
Json startOrCheckStoryGuild(Session& session, const ServerObject& request) {
  using Status = GuildStoryGuildStatus;
  Player& player = *session.player;
  const bool startsNow = !player.state().contains(STORY_ENDS);
  if (startsNow) {
    const bool mayStart = request.getBoolean(GUILD_STORY_TRY_START) && isReadyForGuilds(player);
    if (!mayStart) return {{GUILD_STORY_STATUS, Status::NOT_STARTED}};
    player.state()[STORY_ENDS] = Loop::wallClock() + STORY_LENGTH;
  }

  if (storyTimeLeft(player) <= 0) return {{GUILD_STORY_STATUS, Status::EXPIRED}};
  return {{GUILD_STORY_STATUS, runningStatus(player, startsNow)},
          {GUILD_STORY_EXPIRATION_DATE, player.state().at(STORY_ENDS)}};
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
  const Player& player = readPlayer(server, words);
  const int building = readWord<int>(words);
  const int resources = readWord<int>(words);

  server.change([&] {
    const Guild guild = Guild::of(server, player).value();
    placeAt(guild.state()[RESOURCES], building) = resources;
    if (building == HALL)
      guild.state()[GUILD_HALL_LEVEL] =
          levelReached(upgradesOf(server, HALL), "resources", resources);
  });
}

const Answers answers{
    {DALC, GuildDALC::GET_ALL_BUILDINGS, getBuildings},
    {DALC, GuildDALC::UPGRADE_BUILDING, donate},
    {DALC, GuildDALC::GET_TREASURY_INFO, getTreasury},
    {DALC, GuildDALC::COLLECT_TREASURY_GOLD, collectGold},
    {DALC, GuildDALC::CHECK_STORY_GUILD, startOrCheckStoryGuild},
    {DALC, GuildDALC::STORY_GUILD_NOTIFICATION_READ, markWarningRead},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_DATA, getBattlefield},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_NODE_STATUS, getBattlefield},
    {ServerPlugin::BATTLEFIELD_DALC, BattlefieldDALC::GET_BATTLEFIELD_AREA_STATUS, getBattlefield},
};
const Hooks hooks{{.eachSecondFor = startNewDay, .entered = setNextDay}};
const GuildHooks guildHooks{{.joined = endStoryGuild, .left = endStoryGuild}};
const Habits habits{{"donate", 900, donateSome}};
const Switches switches{{"building", setBuilding}};

}  // namespace

pugi::xml_node buildingBook(const Server& server, int building) {
  switch (building) {
    case HALL:
      return server.data.root("GuildHallBook.xml").child("hall");
    case TRAINING:
      return server.data.root("GuildTrainingGroundBook.xml").child("training");
    case TRADING:
      return server.data.root("GuildTradingPostBook.xml").child("trading");
    case TREASURY:
      return server.data.root("GuildTreasuryBook.xml").child("treasury");
    default:
      throw std::out_of_range("there is no building " + std::to_string(building));
  }
}

pugi::xml_node atLevel(const pugi::xml_node& list, int level) {
  return withNumber(list, "level", levelReached(list, "level", level));
}

std::optional<Patron> Patron::of(Server& server, Player& player) {
  const std::optional<Guild> guild = Guild::of(server, player);
  const bool isGuest = !guild && storyTimeLeft(player) > 0;
  if (!guild && !isGuest) return {};
  return Patron{server, player, guild};
}

Patron Patron::require(Session& session) {
  if (const auto patron = of(session.server, *session.player)) return *patron;
  const bool wasGuest = session.player->state().value(STORY_ENDS, 0.0) > 0;
  throw Refusal{wasGuest ? ErrorCode::GUILD_STORY_EXPIRED : ErrorCode::NOT_IN_A_GUILD};
}

int Patron::levelOf(int building) const {
  if (!guild) return 1;  // guests of the story guild
  const int resources = resourcesOf(server, *guild, building);
  return levelReached(upgradesOf(server, building), "resources", resources);
}

int Patron::rewardLevel(int building) const {
  const pugi::xml_node reputations = server.data.root("GuildReputation.xml").child("reputations");
  const int donated = guild ? guild->donated(player) : 0;
  const int reputation = levelReached(reputations, "resourcesDonated", donated);
  return std::min(levelOf(building), reputation);
}

}  // namespace localserver
