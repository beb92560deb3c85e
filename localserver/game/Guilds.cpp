#include "localserver/game/Guilds.h"

#include "dalcs/GuildDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Keys in a guild's record.
constexpr const char *MEMBERS = "_members", *APPLICANTS = "_applicants";
// Keys in a player's state for their guild and their applications, so that these can be found
// without searching all guilds.
constexpr const char *OWN_GUILD = "_guild", *APPLIED_TO = "_appliedTo";

Shelf& shelf(Server& server) { return server.accounts.shelf("guilds"); }

void addGuildToRecord(Server& server, Player& player, Json& record) {
  const auto guild = Guild::of(server, player);
  if (!guild) return;
  record[GUILD_DATAOBJ] = guild->toJson();
  record[GUILD_PLAYER_OBJ] = guild->membershipOf(player);
}

// Returns the record of a guild that has no members yet.
Json newGuild() {
  return {{GUILD_HALL_LEVEL, 1},
          {GUILD_LOCATION, ""},
          {GUILD_OPEN, false},
          {GUILD_RECRUITMENT_STARS, 0},
          {GUILD_ANNOUNCEMENTS, ""},
          {GUILD_ANNOUNCEMENTS_POST_DATE, 0},
          {GUILD_OFFICERPERMISSIONS,
           {MAY_PROMOTE, MAY_INVITE, MAY_ANNOUNCE, MAY_SUMMON_RAID, MAY_SET_RECRUITMENT, MAY_KICK,
            MAY_SUMMON_ELEMENTAL, MAY_UPGRADE_RAID}},
          {GUILD_SOLDIERPERMISSIONS, Json::array({MAY_SUMMON_RAID})},
          {GUILD_MEMBERPERMISSIONS, Json::array()},
          {MEMBERS, Json::array()},
          {APPLICANTS, Json::array()}};
}

// Adds new fields to guilds that were founded in earlier versions.
void completeGuilds(Server& server) {
  const Json model = newGuild();
  for (const auto& [id, guild] : shelf(server).all())
    shelf(server).edit(id).insert(model.begin(), model.end());  // keeps existing values
}

// Returns the key in a guild's record for the permissions of a rank below the leader.
std::string_view permissionsKeyOf(Rank rank) {
  if (rank == OFFICER) return GUILD_OFFICERPERMISSIONS;
  if (rank == SOLDIER) return GUILD_SOLDIERPERMISSIONS;
  return GUILD_MEMBERPERMISSIONS;  // for recruits
}

// Makes the player with the highest rank the leader. Chooses a resident only if there are no
// players left, because a resident would never step down. The guild must have members.
void appointLeader(const Guild& guild) {
  const std::vector<Player*> members = guild.members();  // the highest rank comes first
  const auto player =
      std::ranges::find_if_not(members, [](const Player* member) { return isResident(*member); });
  const Player& heir = player != members.end() ? **player : *members.front();
  guild.setRank(heir, LEADER);
}

// Returns false if the list doesn't contain the id.
bool removeId(Json& list, int id) {
  return std::erase(list.get_ref<Json::array_t&>(), Json(id)) > 0;
}

const Hooks hooks{{.record = addGuildToRecord}, {.start = completeGuilds, .order = -20}};

}  // namespace

std::optional<Guild> Guild::find(Server& server, int id) {
  if (!shelf(server).find(id)) return {};
  return Guild(server, id);
}

// Also checks the guild's list of members, because the player's record can be out of date if it was
// repaired.
std::optional<Guild> Guild::of(Server& server, const Player& player) {
  const auto guild = find(server, guildIdOf(player));
  if (!guild || !guild->entryOf(player)) return {};
  return guild;
}

Guild Guild::require(Session& session, Permission permission) {
  const auto guild = of(session.server, *session.player);
  if (!guild) throw Refusal{ErrorCode::NOT_IN_A_GUILD};
  if (!guild->allows(*session.player, permission)) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  return *guild;
}

std::vector<Guild> Guild::all(Server& server) {
  std::vector<Guild> guilds;
  for (const auto& [id, record] : shelf(server).all()) guilds.push_back(Guild(server, id));
  return guilds;
}

Guild Guild::found(Server& server, Player& leader, const Json& keys) {
  Json record = newGuild();
  record.update(keys);
  const Guild guild(server, shelf(server).add(std::move(record)));
  guild.admit(leader, LEADER);
  return guild;
}

const Json& Guild::view() const {
  const Json* record = shelf(*server_).find(id_);
  if (!record) throw Refusal{ErrorCode::NOT_IN_A_GUILD};
  return *record;
}

Json& Guild::state() const {
  view();  // throws if the guild is gone (edit() would create an empty one)
  return shelf(*server_).edit(id_);
}

std::string Guild::name() const { return view().at(GUILD_NAME); }
std::string Guild::initials() const { return view().at(GUILD_INITIALS); }

// Members

const Json* Guild::entryOf(const Player& player) const {
  for (const Json& entry : view().at(MEMBERS))
    if (entry.at(CHARACTER_ID) == player.id) return &entry;
  return nullptr;
}

Json& Guild::editEntry(const Player& member) const {
  Json* entry = findEntry(state().at(MEMBERS), CHARACTER_ID, member.id);
  if (!entry) throw Refusal{ErrorCode::NOT_IN_A_GUILD};
  return *entry;
}

std::vector<Player*> Guild::members() const {
  std::vector<Player*> players;
  for (Rank rank : {LEADER, OFFICER, SOLDIER, RECRUIT}) {
    // The record lists the members in the order in which they joined.
    for (const Json& entry : view().at(MEMBERS)) {
      if (entry.at(GUILD_RANK) != rank) continue;
      players.push_back(server_->accounts.withId(entry.at(CHARACTER_ID)));
    }
  }
  return players;
}

Player& Guild::leader() const { return *members().at(0); }
int Guild::size() const { return std::ssize(view().at(MEMBERS)); }

int Guild::maxMembers() const {
  const pugi::xml_node sizes =
      server_->data.root("GuildHallBook.xml").child("hall").child("guildSizes");
  const int hallLevel = view().at(GUILD_HALL_LEVEL);

  int most = 0;
  for (const pugi::xml_node& step : sizes) {
    if (step.attribute("level").as_int() > hallLevel) continue;
    most = std::max(most, step.child("guildSize").attribute("max").as_int());
  }
  return most;
}

Rank Guild::rankOf(const Player& player) const {
  const Json* entry = entryOf(player);
  if (!entry) return NO_RANK;
  return entry->at(GUILD_RANK);
}

bool Guild::allows(const Player& player, Permission permission) const {
  const Rank rank = rankOf(player);
  if (rank == NO_RANK) return false;
  if (rank == LEADER || permission == ANY_MEMBER) return true;

  const std::vector<int> granted = view().at(permissionsKeyOf(rank));
  return std::ranges::count(granted, permission) > 0;
}

int Guild::donated(const Player& member) const {
  const Json* entry = entryOf(member);
  if (!entry) return 0;
  return entry->at(GUILD_RESOURCES_DONATED);
}

void Guild::addDonated(const Player& member, int amount) const {
  editEntry(member)[GUILD_RESOURCES_DONATED] = donated(member) + amount;
}

void Guild::setRank(const Player& member, Rank rank) const { editEntry(member)[GUILD_RANK] = rank; }

void Guild::markAnnouncementSeen(const Player& member) const {
  editEntry(member)[GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE] = view().at(GUILD_ANNOUNCEMENTS_POST_DATE);
}

void Guild::admit(Player& player, Rank rank) const {
  if (of(*server_, player)) throw Refusal{ErrorCode::ALREADY_IN_A_GUILD};
  if (isFull()) throw Refusal{ErrorCode::GUILD_FULL};

  state().at(MEMBERS).push_back({{CHARACTER_ID, player.id},
                                 {GUILD_RANK, rank},
                                 {GUILD_RESOURCES_DONATED, 0},
                                 {GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE, 0}});
  player.state()[OWN_GUILD] = id_;

  // Withdraw the player's applications, including those to other guilds.
  for (int id : player.state().value(APPLIED_TO, std::vector<int>()))
    if (const auto guild = find(*server_, id)) guild->dropApplicant(player);
  player.state().erase(APPLIED_TO);

  reportDeed(player, {.kind = Deed::JOIN_GUILD});
  runHooks(&GuildHook::joined, *server_, *this, player);
}

// Returns false if the guild is deleted, because its last member has left.
bool Guild::dismiss(Player& member) const {
  std::erase_if(state().at(MEMBERS).get_ref<Json::array_t&>(),
                [&](const Json& entry) { return entry.at(CHARACTER_ID) == member.id; });
  member.state().erase(OWN_GUILD);

  const bool isEmpty = size() == 0;
  // If the leader has left, leader() returns the member with the highest remaining rank.
  const bool needsLeader = !isEmpty && rankOf(leader()) != LEADER;
  if (needsLeader) appointLeader(*this);
  runHooks(&GuildHook::left, *server_, *this, member);

  if (isEmpty) {
    runHooks(&GuildHook::disbanded, *server_, *this);
    shelf(*server_).erase(id_);
  }
  return !isEmpty;
}

// Applicants

std::vector<int> Guild::applicants() const { return view().at(APPLICANTS); }

void Guild::addApplicant(Player& player) const {
  state().at(APPLICANTS).push_back(player.id);
  player.state()[APPLIED_TO].push_back(id_);
  tellRecruiters();
}

void Guild::dropApplicant(Player& player) const {
  const bool hadApplied = removeId(state().at(APPLICANTS), player.id);
  if (!hadApplied) return;

  if (player.state().contains(APPLIED_TO)) removeId(player.state().at(APPLIED_TO), id_);
  tellRecruiters();
}

void Guild::tellRecruiters() const {
  for (const Player* member : members())
    if (allows(*member, MAY_INVITE)) pushChangeTo(*member);
}

// Messages

Json Guild::toJson() const {
  const Player& leadingPlayer = leader();
  Json guild = {{GUILD_ID, id_},
                // Only a guild's buildings have levels, not the guild itself.
                {GUILD_LEVEL, 1},
                {GUILD_EXP, 0},
                {GUILD_MAXMEMBERS, maxMembers()},
                {GUILD_NUMMEMBERS, size()},
                {GUILD_NUM_APPLICATIONS, view().at(APPLICANTS).size()},
                {GUILD_LEADER, leadingPlayer.state().at(CHARACTER_NAME)}};

  // Keys that start with "_" are for the server only.
  for (const auto& [key, value] : view().items())
    if (!key.starts_with('_')) guild[key] = value;
  return guild;
}

Json Guild::membershipOf(const Player& member) const {
  Json membership = *entryOf(member);
  membership[GUILD_ID] = id_;
  membership[GUILD_TREASURY_LAST_COLLECT] = member.state().value(TREASURY_COLLECTED, 0.0);
  return membership;
}

void Guild::push(int dalc, Action action, const Json& data) const {
  for (const Player* member : members()) localserver::push(*member, dalc, action, data);
}

void Guild::pushChange() const {
  for (const Player* member : members()) pushChangeTo(*member);
}

void Guild::pushChangeTo(const Player& member) const {
  if (!member.session) return;  // saves the work of describing the guild
  localserver::push(member, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE,
                    {{GUILD_DATAOBJ, toJson()}, {GUILD_PLAYER_OBJ, membershipOf(member)}});
}

int guildIdOf(const Player& player) { return player.state().value(OWN_GUILD, 0); }

Json guildKeysOf(Server& server, const Player& player) {
  const auto guild = Guild::of(server, player);
  if (!guild) return {{GUILD_ID, 0}};
  return {
      {GUILD_ID, guild->id()}, {GUILD_NAME, guild->name()}, {GUILD_INITIALS, guild->initials()}};
}

bool isReadyForGuilds(const Player& player) {
  const auto isCompletedFirstZone = [](const Json& zone) {
    return zone.at(ZONE_ID) == 1 && zone.at(ZONE_DIFFICULTY) == 0 && zone.at(ZONE_COMPLETES) > 0;
  };
  return std::ranges::any_of(player.state().at(CHARACTER_ZONES), isCompletedFirstZone);
}

}  // namespace localserver
