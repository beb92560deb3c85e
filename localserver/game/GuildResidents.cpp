// The guilds that exist from the start, and what residents do in guilds.

#include "dalcs/ChatDALC.h"
#include "dalcs/GuildDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Residents.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Key in a resident's state for the guilds to which they have already applied.
constexpr const char* ASKED = "_guildsAsked";
// Key in a guild's record for the name of a new member whom residents will greet.
constexpr const char* TO_GREET = "_toGreet";
constexpr int COMPANY = 4;        // members and applicants whom a player's guild should have
constexpr int CHATTY_TURNS = 15;  // turns after which a resident says something, on average

// True if the resident has this name in residents.json. Underscores were added to it if a player
// had already taken the name.
bool isNamed(const Player& resident, const std::string& name) {
  const std::string fullName = resident.state().at(CHARACTER_NAME);
  const bool onlyUnderscoresFollow = fullName.find_first_not_of('_', name.size()) == fullName.npos;
  return fullName.starts_with(name) && onlyUnderscoresFollow;
}

// Returns the starting account with this login, or the resident with this name.
Player& accountNamed(Server& server, const std::string& name) {
  if (Player* account = server.accounts.withLogin(name)) return *account;
  for (Player* resident : residents(server))
    if (isNamed(*resident, name)) return *resident;
  throw std::runtime_error("there is no resident " + name);
}

// A member of one of the guilds in guilds.json, which describes the format.
struct PlannedMember {
  explicit PlannedMember(const Json& entry)
      : name(entry.at(0)), rank(entry.at(1)), donated(entry.at(2)) {}

  std::string name;
  Rank rank;
  int donated;
};

// Creates one of the guilds in guilds.json.
void addGuild(Server& server, const Json& plan) {
  const Json& members = plan.at("members");
  const PlannedMember leader(members.at(0));
  const Guild guild = Guild::found(server, accountNamed(server, leader.name), plan.at("state"));
  guild.state()[GUILD_ANNOUNCEMENTS_POST_DATE] = Loop::wallClock();

  for (const Json& entry : members) {
    const PlannedMember planned(entry);
    Player& member = accountNamed(server, planned.name);
    if (planned.rank != LEADER) guild.admit(member, planned.rank);
    guild.addDonated(member, planned.donated);
  }
  for (const std::string name : plan.value("applicants", Json::array()))
    guild.addApplicant(accountNamed(server, name));
  for (const Json& line : plan.at("chat")) {
    const std::string speaker = line.at(0), text = line.at(1);
    sayToGuild(server, accountNamed(server, speaker), text);
  }
}

void addStartingGuilds(Server& server) {
  if (!claimFirstTime(server, "guilds") || !Guild::all(server).empty()) return;
  for (const Json& plan : server.readAccountFile("guilds.json")) addGuild(server, plan);
}

// Accepts an applicant while the leader is away.
void admitApplicant(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild || !guild->allows(resident, MAY_INVITE)) return;
  const bool leaderIsAway = !guild->leader().session;
  if (!leaderIsAway) return;

  const bool isPlayersGuild = !isResident(guild->leader());
  for (int id : guild->applicants()) {
    // In a player's guild, residents who apply have to wait until a player answers.
    if (isPlayersGuild && isResident(playerWithId(server, id))) continue;
    actAs(server, resident, ServerPlugin::GUILD_DALC, GuildDALC::RESPOND_APPLICATION,
          {{CHARACTER_ID, id}, {GUILD_APPLICATIONSRESPONSE, true}});
    return;
  }
}

void noteNewMember(Server&, const Guild& guild, Player& player) {
  const bool isFounder = guild.rankOf(player) == LEADER;
  if (isResident(player) || isFounder) return;
  guild.state()[TO_GREET] = player.state().at(CHARACTER_NAME);
}

// Returns the only member who is logged in, or null if there are none or several.
const Player* loneMember(const Guild& guild) {
  std::vector<Player*> present = guild.members();
  std::erase_if(present, [](const Player* member) { return !member->session; });
  return present.size() == 1 ? present[0] : nullptr;
}

// Answers a player who is alone in the chat, or says something from time to time.
void keepCompany(Server& server, const Guild& guild, const Player& player, Player& resident) {
  const Json log = actAs(server, resident, ServerPlugin::CHAT_DALC, ChatDALC::LOAD_GUILDLOGS);
  const Json lines = log.value(GUILD_MSG_OBJ, Json::array());
  const bool playerSpokeLast = !lines.empty() && lines.back().at(CHARACTER_ID) == player.id;

  if (playerSpokeLast) {
    const std::string name = lines.back().at(CHARACTER_NAME);
    sayToGuild(server, resident, nextSaying(server, "answers", name));
  } else if (feelsLikeIt(server, CHATTY_TURNS * guild.size())) {
    sayToGuild(server, resident, nextSaying(server, "guild"));
  }
}

// Welcomes new members, and talks to a player who is alone in the chat.
void talkInGuild(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild) return;

  const std::string newcomer = guild->view().value(TO_GREET, "");
  if (!newcomer.empty()) {
    guild->state().erase(TO_GREET);
    sayToGuild(server, resident, nextSaying(server, "welcome", newcomer));
  } else if (const Player* player = loneMember(*guild)) {
    keepCompany(server, *guild, *player, resident);
  }
}

// Accepts an invitation to a guild that still has room.
void followInvitation(Server& server, Player& resident) {
  if (guildIdOf(resident) != 0) return;
  for (int id : invitationsOf(resident)) {
    const auto guild = Guild::find(server, id);
    if (!guild || guild->isFull()) continue;

    acceptInvitation(server, resident, id);
    sayToGuild(server, resident, "Thank you for the invitation!");
    return;
  }
}

// True if the guild has a player as its leader, and only a few members and applicants.
bool needsCompany(const Guild& guild) {
  const auto people = guild.size() + std::ssize(guild.applicants());
  return people < COMPANY && !isResident(guild.leader());
}

bool hasAppliedTo(const Guild& guild, const Player& resident) {
  const auto asked = resident.state().value(ASKED, std::vector<int>());
  return std::ranges::count(asked, guild.id()) ||
         std::ranges::count(guild.applicants(), resident.id);
}

// Lets a resident without a guild apply to a small guild of a player, but only once to each.
void applyToSmallGuild(Server& server, Player& resident) {
  if (guildIdOf(resident) != 0) return;
  for (const Guild& guild : Guild::all(server)) {
    if (hasAppliedTo(guild, resident) || !needsCompany(guild)) continue;

    resident.state()[ASKED].push_back(guild.id());
    actAs(server, resident, ServerPlugin::GUILD_DALC, GuildDALC::APPLY_GUILD,
          {{GUILD_ID, guild.id()}});
    return;
  }
}

void leaveGuild(Server& server, Player& player) {
  const auto guild = Guild::of(server, player);
  if (!guild) return;
  const bool stillExists = guild->dismiss(player);
  if (stillExists) guild->pushChange();
}

Guild guildNamed(Server& server, const std::string& name) {
  for (const Guild& guild : Guild::all(server))
    if (guild.name() == name) return guild;
  throw std::runtime_error("there is no such guild");
}

// Moves a player from their guild to another. Throws an error if the new guild is full.
void moveToGuild(Server& server, Player& player, const Guild& guild, Rank rank) {
  // If the new guild rejects the player, this undoes everything, so they stay in their old one.
  server.change([&] {
    leaveGuild(server, player);
    if (rank == LEADER) guild.setRank(guild.leader(), OFFICER);
    guild.admit(player, rank);
    guild.pushChange();
  });
  // change() doesn't report a rejection, so check whether the player has joined.
  const bool hasJoined = guild.rankOf(player) == rank;
  if (!hasJoined) throw std::runtime_error("the request was rejected");
}

// guild PLAYER none|GUILD [RANK]: moves the player to that guild, even if its rules forbid it. With
// RANK 1, the player becomes its leader.
void placeInGuild(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const auto name = readWord<std::string>(words);
  const bool namesRank = !(words >> std::ws).eof();
  const int rank = namesRank ? readWord<int>(words) : RECRUIT;
  if (rank < LEADER || rank > RECRUIT) throw std::runtime_error("there is no such rank");

  if (name != "none") {
    moveToGuild(server, player, guildNamed(server, name), Rank(rank));
    return;
  }
  server.change([&] {
    leaveGuild(server, player);
    push(player, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE, {{GUILD_RANK, NO_RANK}});
  });
}

// Run this before the hooks of features that depend on guilds.
const Hooks hooks{{.start = addStartingGuilds, .order = -10}};
const GuildHooks guildHooks{{.joined = noteNewMember}};
const Habits habits{{"admit", 8, admitApplicant},
                    {"follow", 6, followInvitation},
                    {"apply", 60, applyToSmallGuild},
                    {"talk", 20, talkInGuild}};
const Switches switches{{"guild", placeInGuild}};

}  // namespace

}  // namespace localserver
