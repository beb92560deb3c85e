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
constexpr int COMPANY = 4;
constexpr int CHATTY_TURNS = 15;  // turns after which a resident says something, on average

// Returns the starting account or resident with this name. Also finds a resident whose name was
// extended because a player had already taken it.
Player& accountNamed(Server& server, const std::string& name) {
  if (Player* account = server.accounts.withLogin(name)) return *account;
  for (Player* resident : residents(server)) {
    const std::string fullName = resident->saved().at(CHARACTER_NAME);
    if (fullName.starts_with(name)) return *resident;
  }
  throw std::runtime_error("there is no resident " + name);
}

// Creates one of the guilds in guilds.json, which describes the format.
void addGuild(Server& server, const Json& plan) {
  const Json& members = plan.at("members");
  Player& leader = accountNamed(server, members[0][0]);
  const Guild guild = Guild::found(server, leader, plan.at("state"));
  guild.state()[GUILD_ANNOUNCEMENTS_POST_DATE] = Loop::wallClock();

  for (const Json& entry : members) {
    Player& member = accountNamed(server, entry[0]);
    const Rank rank = entry[1];
    const int donated = entry[2];
    if (rank != LEADER) guild.admit(member, rank);
    guild.addDonated(member, donated);
  }
  for (const std::string name : plan.value("applicants", Json::array()))
    guild.addApplicant(accountNamed(server, name));
  for (const Json& line : plan.at("chat"))
    sayToGuild(server, accountNamed(server, line[0]), line[1]);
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
    if (!guild || guild->size() >= guild->room()) continue;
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

// Applies to a player's small guild, but only once to each.
void applyToPlayer(Server& server, Player& resident) {
  if (guildIdOf(resident) != 0) return;
  const auto asked = resident.saved().value(ASKED, std::vector<int>());
  for (const Guild& guild : Guild::all(server)) {
    const bool hasAsked = std::ranges::count(asked, guild.id()) ||
                          std::ranges::count(guild.applicants(), resident.id);
    if (hasAsked || !needsCompany(guild)) continue;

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

// guild PLAYER none|GUILD [RANK]: moves the player to that guild, even if its rules forbid it. With
// RANK 1, the player becomes its leader.
void placeInGuild(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const auto name = readWord<std::string>(words);
  int rank = RECRUIT;
  words >> rank;  // doesn't change the rank if the command has no RANK
  if (rank < LEADER || rank > RECRUIT) throw std::runtime_error("there is no such rank");

  if (name == "none") {
    server.change([&] {
      leaveGuild(server, player);
      push(player, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE, {{GUILD_RANK, NO_RANK}});
    });
    return;
  }

  const std::vector<Guild> guilds = Guild::all(server);
  const auto guild = std::ranges::find(guilds, name, &Guild::name);
  if (guild == guilds.end()) throw std::runtime_error("there is no such guild");
  server.change([&] {
    leaveGuild(server, player);
    if (rank == LEADER) guild->setRank(guild->leader(), OFFICER);
    guild->admit(player, Rank(rank));
    guild->pushChange();
  });
  if (guild->rankOf(player) != rank) throw std::runtime_error("the request was rejected");
}

// Run this before the hooks of features that depend on guilds.
const Hooks hooks{{.start = addStartingGuilds, .order = -10}};
const GuildHooks guildHooks{{.joined = noteNewMember}};
const Habits habits{{"admit", 8, admitApplicant},
                    {"follow", 6, followInvitation},
                    {"apply", 60, applyToPlayer},
                    {"talk", 20, talkInGuild}};
const Switches switches{{"guild", placeInGuild}};

}  // namespace

}  // namespace localserver
