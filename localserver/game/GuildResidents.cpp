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
// Residents apply to a player's guild if it has fewer members and applicants than this.
constexpr int COMPANY = 4;

// Returns the starting account or resident with this name. Also finds a resident whose name was
// extended because a player had already taken it.
Player& named(Server& server, const std::string& name) {
  if (Player* account = server.accounts.withLogin(name)) return *account;
  for (Player* resident : residents(server))
    if (resident->saved().at(CHARACTER_NAME).get_ref<const std::string&>().starts_with(name))
      return *resident;
  throw std::runtime_error("there is no resident " + name);
}

void addStartingGuilds(Server& server) {
  if (!claimFirstTime(server, "guilds") || !Guild::all(server).empty()) return;
  for (const Json& plan : server.readAccountFile("guilds.json")) {
    const Json& members = plan.at("members");
    const Guild guild = Guild::found(server, named(server, members[0][0]), plan.at("state"));
    guild.state()[GUILD_ANNOUNCEMENTS_POST_DATE] = Loop::wallClock();
    for (const Json& row : members) {
      Player& member = named(server, row[0]);
      if (row[1] != LEADER) guild.admit(member, row[1]);
      guild.addDonated(member, row[2]);
    }
    for (const std::string name : plan.value("applicants", Json::array()))
      guild.addApplicant(named(server, name));
    for (const Json& line : plan.at("chat")) sayToGuild(server, named(server, line[0]), line[1]);
  }
}

// Accepts an applicant while the leader is away. In a player's guild, residents who apply have to
// wait for the leader.
void admitApplicant(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild || !guild->allows(resident, MAY_INVITE) || guild->leader().session) return;
  for (int id : guild->applicants()) {
    if (!isResident(guild->leader()) && isResident(playerWithId(server, id))) continue;
    actAs(server, resident, ServerPlugin::GUILD_DALC, GuildDALC::RESPOND_APPLICATION,
          {{CHARACTER_ID, id}, {GUILD_APPLICATIONSRESPONSE, true}});
    return;
  }
}

void noteNewMember(Server&, const Guild& guild, Player& player) {
  if (!isResident(player) && guild.rankOf(player) != LEADER)
    guild.state()[TO_GREET] = player.state().at(CHARACTER_NAME);
}

// Welcomes new members, and talks to a player who is alone in the chat.
void talkInGuild(Server& server, Player& resident) {
  const auto guild = Guild::of(server, resident);
  if (!guild) return;
  if (const std::string name = guild->view().value(TO_GREET, ""); !name.empty()) {
    guild->state().erase(TO_GREET);
    return sayToGuild(server, resident, nextSaying(server, "welcome", name));
  }
  std::vector<Player*> present = guild->members();
  std::erase_if(present, [](const Player* member) { return !member->session; });
  if (present.size() != 1) return;

  const Json log = actAs(server, resident, ServerPlugin::CHAT_DALC, ChatDALC::LOAD_GUILDLOGS)
                       .value(GUILD_MSG_OBJ, Json::array());
  if (!log.empty() && log.back().at(CHARACTER_ID) == present[0]->id)
    sayToGuild(server, resident,
               nextSaying(server, "answers", log.back().at(CHARACTER_NAME).get<std::string>()));
  else if (feelsLikeIt(server, 15 * guild->size()))
    sayToGuild(server, resident, nextSaying(server, "guild"));
}

void followInvitation(Server& server, Player& resident) {
  if (guildIdOf(resident)) return;
  for (int id : invitationsOf(resident)) {
    const auto guild = Guild::find(server, id);
    if (!guild || guild->size() >= guild->room()) continue;
    answerInvitation(server, resident, id, true);
    return sayToGuild(server, resident, "Thank you for the invitation!");
  }
}

void applyToPlayer(Server& server, Player& resident) {
  if (guildIdOf(resident)) return;
  const auto asked = std::as_const(resident).state().value(ASKED, std::vector<int>());
  for (const Guild& guild : Guild::all(server)) {
    const std::vector<int> waiting = guild.applicants();
    if (guild.size() + std::ssize(waiting) >= COMPANY || isResident(guild.leader()) ||
        std::ranges::count(asked, guild.id()) || std::ranges::count(waiting, resident.id))
      continue;
    resident.state()[ASKED].push_back(guild.id());
    actAs(server, resident, ServerPlugin::GUILD_DALC, GuildDALC::APPLY_GUILD,
          {{GUILD_ID, guild.id()}});
    return;
  }
}

// guild PLAYER none|GUILD [RANK]: moves the player to that guild, even if its rules forbid it. With
// RANK 1, the player becomes its leader.
void placeInGuild(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const auto name = readWord<std::string>(words);
  int rank = RECRUIT;
  words >> rank;
  const std::vector<Guild> guilds = Guild::all(server);
  const auto guild = std::ranges::find(guilds, name, &Guild::name);
  if (name != "none" && guild == guilds.end()) throw std::runtime_error("there is no such guild");
  if (rank < LEADER || rank > RECRUIT) throw std::runtime_error("there is no such rank");
  server.change([&] {
    if (const auto old = Guild::of(server, player); old && old->dismiss(player)) old->pushChange();
    if (name == "none")
      return push(player, ServerPlugin::GUILD_DALC, GuildDALC::GUILD_CHANGE, {{GUILD_RANK, 0}});
    if (rank == LEADER) guild->setRank(guild->leader(), OFFICER);
    guild->admit(player, Rank(rank));
    guild->pushChange();
  });
  if (name != "none" && guild->rankOf(player) != rank)
    throw std::runtime_error("the request was rejected");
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
