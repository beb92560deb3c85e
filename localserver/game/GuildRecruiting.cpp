// Requests of players who look for a guild, found one, or join by application or invitation.

#include <random>

#include "dalcs/GuildDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Mail.h"
#include "localserver/game/News.h"
#include "localserver/game/Record.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr std::size_t PAGE_SIZE = 20, MAX_FOUND = 200, MAX_NAME_LENGTH = 20;
constexpr int INVITATION_DAYS = 7;
// Key in a player's state for the expiry of each invitation, by guild id.
constexpr const char* INVITATIONS = "_guildInvitations";

// Leaves out the announcements, which are only for members.
Json listOf(auto&& guilds) {
  Json list = Json::array();
  for (const Guild& guild : guilds) {
    Json shown = guild.toJson();
    shown[GUILD_ANNOUNCEMENTS] = "";
    list.push_back({{GUILD_DATAOBJ, std::move(shown)}});
  }
  return {{GUILD_LISTOBJ, std::move(list)}};
}

Json listGuilds(Session& session, const ServerObject& request) {
  std::vector<Guild> guilds = Guild::all(session.server);
  const int order = request.getInteger(GUILD_SORTTYPE);
  if (order == GuildDALC::LIST_RAND) {
    std::ranges::shuffle(guilds, std::mt19937(std::llround(Loop::wallClock() / 60'000)));
  } else {
    std::ranges::stable_sort(guilds, {}, &Guild::size);
    if (order == GuildDALC::LIST_SORTDESC) std::ranges::reverse(guilds);
  }
  const std::size_t page = std::max(0, request.getInteger(GUILD_LISTPAGE));
  guilds.erase(guilds.begin(), guilds.begin() + std::min(page * PAGE_SIZE, guilds.size()));
  return listOf(std::span(guilds).first(std::min(PAGE_SIZE, guilds.size())));
}

bool meetsCriteria(const Guild& guild, const ServerObject& request) {
  enum { OPEN, BY_APPLICATION, ALL };
  const Json& record = guild.view();
  const std::vector<int> members = request.getIntegers(GUILD_MEMBERSOBJ);
  if (members.size() != 2) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const int recruiting = request.getInteger(GUILD_OPEN);
  const std::string location = request.getString(GUILD_LOCATION);
  return guild.size() >= members[0] && guild.size() <= members[1] &&
         record.at(GUILD_HALL_LEVEL) >= request.getInteger(GUILD_HALL_LEVEL) &&
         (recruiting == ALL || record.at(GUILD_OPEN) == (recruiting == OPEN)) &&
         (location.empty() || record.at(GUILD_LOCATION) == location);
}

// Ignores spaces in the search text, because names never contain any.
Json searchGuilds(Session& session, const ServerObject& request) {
  std::string text = lowerCase(request.getString(GUILD_SEARCHNAME));
  std::erase(text, ' ');
  std::vector<Guild> found;
  for (const Guild& guild : Guild::all(session.server)) {
    const bool named =
        lowerCase(guild.name()).find(text) != text.npos || sameIgnoringCase(guild.initials(), text);
    if (named && (!request.has(GUILD_LOCATION) || meetsCriteria(guild, request)))
      found.push_back(guild);
    if (found.size() == MAX_FOUND) break;
  }
  return listOf(found);
}

void requireFree(Server& server, const Player& player, int tooEarly) {
  if (Guild::of(server, player)) throw Refusal{ErrorCode::ALREADY_IN_A_GUILD};
  if (!isReadyForGuilds(player)) throw Refusal{tooEarly};
}

void requireRoom(const Guild& guild) {
  if (guild.size() >= guild.room()) throw Refusal{ErrorCode::GUILD_FULL};
}

// Returns the guild with this id. Throws a Refusal if the player can't join it.
Guild guildToJoin(Server& server, const Player& player, int id) {
  requireFree(server, player, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED);
  const auto guild = Guild::find(server, id);
  if (!guild) throw Refusal{ErrorCode::GUILD_NOT_OPEN};
  requireRoom(*guild);
  return *guild;
}

bool areInitials(const Server& server, const std::string& text) {
  return isName(text) && text.find_first_of("-_") == text.npos &&
         std::ssize(text) <= variable(server, "guildInitialChars");
}

Json foundGuild(Session& session, const ServerObject& request) {
  Server& server = session.server;
  Player& player = *session.player;
  requireFree(server, player, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED);
  const std::string name = request.getString(GUILD_NAME),
                    initials = request.getString(GUILD_INITIALS),
                    location = request.getString(GUILD_LOCATION);
  const pugi::xml_node region =
      server.data.root("LocationBook.xml").find_child_by_attribute("shortName", location.c_str());
  if (!isName(name) || name.size() > MAX_NAME_LENGTH || !areInitials(server, initials) || !region)
    throw Refusal{ErrorCode::ERROR_CREATING_GUILD};
  for (const Guild& other : Guild::all(server)) {
    if (sameIgnoringCase(other.name(), name)) throw Refusal{ErrorCode::GUILD_NAME_IS_TAKEN};
    if (sameIgnoringCase(other.initials(), initials))
      throw Refusal{ErrorCode::GUILD_INITIALS_ARE_TAKEN};
  }
  payGold(player, variable(server, "guildCreateCost"));
  const Guild guild = Guild::found(server, player,
                                   {{GUILD_NAME, name},
                                    {GUILD_INITIALS, initials},
                                    {GUILD_LOCATION, region.attribute("shortName").value()}});
  guild.pushChange();
  return {{CHARACTER_GOLD, player.state().at(CHARACTER_GOLD)},
          {GUILD_PLAYER_OBJ, guild.membershipOf(player)}};
}

Json joinGuild(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const Guild guild = guildToJoin(session.server, player, request.getInteger(GUILD_ID));
  if (!guild.view().at(GUILD_OPEN)) throw Refusal{ErrorCode::GUILD_NOT_OPEN};
  if (countStars(player) < guild.view().at(GUILD_RECRUITMENT_STARS))
    throw Refusal{ErrorCode::GUILD_NOT_ENOUGH_STARS};
  guild.admit(player);
  guild.pushChange();
  return Json::object();
}

// Applications

Json apply(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const Guild guild = guildToJoin(session.server, player, request.getInteger(GUILD_ID));
  if (std::ranges::count(guild.applicants(), player.id)) throw Refusal{ErrorCode::GUILD_APPLIED};
  guild.addApplicant(player);
  return Json::object();
}

Json listApplications(Session& session, const ServerObject&) {
  Json list = Json::array();
  for (int id : Guild::require(session, MAY_INVITE).applicants()) {
    const Json& state = std::as_const(playerWithId(session.server, id)).state();
    list.push_back({{CHARACTER_ID, id},
                    {CHARACTER_NAME, state.at(CHARACTER_NAME)},
                    {CHARACTER_LEVEL, state.at(CHARACTER_LEVEL)}});
  }
  return {{GUILD_APPLICATIONSOBJ, list}};
}

Json answerApplication(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  const bool accept = request.getBoolean(GUILD_APPLICATIONSRESPONSE);
  Player* applicant = session.server.accounts.withId(request.getInteger(CHARACTER_ID));
  if (!applicant || !std::ranges::count(guild.applicants(), applicant->id))
    throw Refusal{applicant && guildIdOf(*applicant) ? ErrorCode::ALREADY_IN_A_GUILD
                                                     : ErrorCode::STALE_CLIENT_DATA};
  if (accept) {
    guild.admit(*applicant);
    guild.pushChange();
  } else {
    guild.dropApplicant(*applicant);
  }
  return Json::object();
}

Json declineAll(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  for (int id : guild.applicants()) guild.dropApplicant(playerWithId(session.server, id));
  return Json::object();
}

// Invitations

Json invite(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  Player* guest = session.server.accounts.withPlayerId(request.getString(REFER_CODE));
  if (!guest) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  if (guest == session.player) throw Refusal{ErrorCode::REFER_INVALID_CODE};
  requireFree(session.server, *guest, ErrorCode::GUILD_INVITE_ZONE_NOT_YET_COMPLETED);
  requireRoom(guild);
  if (std::ranges::count(invitationsOf(*guest), guild.id()))
    throw Refusal{ErrorCode::GUILD_ALREADY_INVITED};
  guest->state()[INVITATIONS][std::to_string(guild.id())] =
      Loop::wallClock() + INVITATION_DAYS * DAY;

  const std::string host = session.player->state().at(CHARACTER_NAME);
  // Names can't contain markup, so they don't need to be escaped.
  sendMail(session.server, *guest,
           {.sender = host,
            .subject = "Join " + guild.name() + "!",
            .text = host + " invites you to the guild " + guild.name() + " [" + guild.initials() +
                    "]. Its members share a Vault and take on raids together. Will you join them?",
            .type = Letter::GUILD_INVITE,
            .guild = guild.id(),
            .days = INVITATION_DAYS});
  tell(*guest, {Notice::GUILD_INVITED, *session.player, guild.name()});
  return Json::object();
}

void dropInvitation(Player& player, int guildId) {
  if (player.state().contains(INVITATIONS))
    player.state().at(INVITATIONS).erase(std::to_string(guildId));
}

// Drops the guild's invitation, so that the player can't use it to return after being kicked.
void spendInvitation(Server&, const Guild& guild, Player& player) {
  dropInvitation(player, guild.id());
}

const GuildHooks guildHooks{{.joined = spendInvitation}};

constexpr int DALC = ServerPlugin::GUILD_DALC;
const Answers answers{{DALC, GuildDALC::LOAD_GUILDLIST, listGuilds},
                      {DALC, GuildDALC::SEARCH_GUILD, searchGuilds},
                      {DALC, GuildDALC::GUILD_CREATE, foundGuild},
                      {DALC, GuildDALC::JOIN_GUILD, joinGuild},
                      {DALC, GuildDALC::APPLY_GUILD, apply},
                      {DALC, GuildDALC::LOAD_APPLICATIONS, listApplications},
                      {DALC, GuildDALC::RESPOND_APPLICATION, answerApplication},
                      {DALC, GuildDALC::DECLINE_ALL_APPLICATIONS, declineAll},
                      {DALC, GuildDALC::INVITE_PLAYER, invite}};

}  // namespace

std::vector<int> invitationsOf(const Player& player) {
  std::vector<int> guilds;
  const Json invitations = player.state().value(INVITATIONS, Json::object());
  for (const auto& [id, until] : invitations.items())
    if (until > Loop::wallClock()) guilds.push_back(std::stoi(id));
  return guilds;
}

void answerInvitation(Server& server, Player& player, int guildId, bool accept) {
  if (!accept) return dropInvitation(player, guildId);
  const Guild guild = guildToJoin(server, player, guildId);
  if (!std::ranges::count(invitationsOf(player), guildId)) throw Refusal{ErrorCode::GUILD_NOT_OPEN};
  guild.admit(player);
  guild.pushChange();
}

}  // namespace localserver
