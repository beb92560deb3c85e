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
constexpr double MINUTE = 60'000;
constexpr int INVITATION_DAYS = 7;
// Key in a player's state for the expiry of each invitation, by guild id.
constexpr const char* INVITATIONS = "_guildInvitations";

// Returns the guilds for the lists that players see before they join one. These leave out the
// announcements, which are only for members.
Json listOf(auto&& guilds) {
  Json list = Json::array();
  for (const Guild& guild : guilds) {
    Json shown = guild.toJson();
    shown[GUILD_ANNOUNCEMENTS] = "";
    list.push_back({{GUILD_DATAOBJ, std::move(shown)}});
  }
  return {{GUILD_LISTOBJ, std::move(list)}};
}

// Puts the guilds into a random order, which is the same for everybody and changes every minute.
void shuffleGuilds(std::vector<Guild>& guilds) {
  const auto minute = std::llround(Loop::wallClock() / MINUTE);
  std::ranges::shuffle(guilds, std::mt19937(minute));
}

// Returns one page of the list of all guilds.
Json listGuilds(Session& session, const ServerObject& request) {
  std::vector<Guild> guilds = Guild::all(session.server);
  const int order = request.getInteger(GUILD_SORTTYPE);
  if (order == GuildDALC::LIST_RAND)
    shuffleGuilds(guilds);
  else
    std::ranges::stable_sort(guilds, {}, &Guild::size);
  if (order == GuildDALC::LIST_SORTDESC) std::ranges::reverse(guilds);

  const std::size_t page = std::max(0, request.getInteger(GUILD_LISTPAGE));
  return listOf(guilds | std::views::drop(page * PAGE_SIZE) | std::views::take(PAGE_SIZE));
}

// True if the guild accepts players in the way that a search asks for.
bool recruitsAs(const Guild& guild, int wanted) {
  enum { OPEN, BY_APPLICATION, ALL };               // the choices in the search
  const bool isOpen = guild.view().at(GUILD_OPEN);  // players can join without an application
  if (wanted == ALL) return true;
  return wanted == OPEN ? isOpen : !isOpen;
}

// True if the guild meets the criteria of an advanced search.
bool meetsCriteria(const Guild& guild, const ServerObject& request) {
  const std::vector<int> members = request.getIntegers(GUILD_MEMBERSOBJ);  // minimum and maximum
  if (members.size() != 2) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  const bool fitsSize = guild.size() >= members[0] && guild.size() <= members[1];

  const Json& record = guild.view();
  const bool fitsLevel = record.at(GUILD_HALL_LEVEL) >= request.getInteger(GUILD_HALL_LEVEL);
  const bool fitsRecruitment = recruitsAs(guild, request.getInteger(GUILD_OPEN));

  const std::string location = request.getString(GUILD_LOCATION);
  const bool fitsLocation = location.empty() || record.at(GUILD_LOCATION) == location;

  return fitsSize && fitsLevel && fitsRecruitment && fitsLocation;
}

// Finds guilds by a part of their name or by their initials.
Json searchGuilds(Session& session, const ServerObject& request) {
  std::string text = lowerCase(request.getString(GUILD_SEARCHNAME));
  std::erase(text, ' ');  // names never contain spaces
  const bool isAdvanced = request.has(GUILD_LOCATION);

  std::vector<Guild> found;
  for (const Guild& guild : Guild::all(session.server)) {
    const bool hasName = lowerCase(guild.name()).find(text) != std::string::npos;
    const bool hasInitials = sameIgnoringCase(guild.initials(), text);
    if (!hasName && !hasInitials) continue;
    if (isAdvanced && !meetsCriteria(guild, request)) continue;

    found.push_back(guild);
    if (found.size() == MAX_FOUND) break;
  }
  return listOf(found);
}

// Throws a Refusal if the player can't join any guild. Its code is `errorIfLocked` if they haven't
// completed the zone that unlocks guilds.
void requireMayJoin(Server& server, const Player& player, int errorIfLocked) {
  if (Guild::of(server, player)) throw Refusal{ErrorCode::ALREADY_IN_A_GUILD};
  if (!isReadyForGuilds(player)) throw Refusal{errorIfLocked};
}

// Returns the guild with this id. Throws a Refusal if the player can't join it.
Guild guildToJoin(Server& server, const Player& player, int id) {
  requireMayJoin(server, player, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED);
  const auto guild = Guild::find(server, id);
  if (!guild) throw Refusal{ErrorCode::GUILD_NOT_OPEN};
  if (guild->isFull()) throw Refusal{ErrorCode::GUILD_FULL};
  return *guild;
}

bool areInitials(const Server& server, const std::string& text) {
  const bool hasOnlyLettersAndDigits = isName(text) && text.find_first_of("-_") == text.npos;
  return hasOnlyLettersAndDigits && std::ssize(text) <= variable(server, "guildInitialChars");
}

// Throws a Refusal if another guild has this name or these initials.
void requireUnused(Server& server, const std::string& name, const std::string& initials) {
  for (const Guild& guild : Guild::all(server)) {
    if (sameIgnoringCase(guild.name(), name)) throw Refusal{ErrorCode::GUILD_NAME_IS_TAKEN};
    if (sameIgnoringCase(guild.initials(), initials))
      throw Refusal{ErrorCode::GUILD_INITIALS_ARE_TAKEN};
  }
}

// Returns the region with this short name, or an empty node.
pugi::xml_node findRegion(const Server& server, const std::string& shortName) {
  const pugi::xml_node regions = server.data.root("LocationBook.xml");
  return regions.find_child_by_attribute("shortName", shortName.c_str());
}

Json foundGuild(Session& session, const ServerObject& request) {
  Server& server = session.server;
  Player& player = *session.player;
  // Only players who could also join a guild may found one.
  requireMayJoin(server, player, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED);

  const std::string name = request.getString(GUILD_NAME);
  const std::string initials = request.getString(GUILD_INITIALS);
  const pugi::xml_node region = findRegion(server, request.getString(GUILD_LOCATION));
  const bool isValidName = isName(name) && name.size() <= MAX_NAME_LENGTH;
  if (!isValidName || !areInitials(server, initials) || !region)
    throw Refusal{ErrorCode::ERROR_CREATING_GUILD};
  requireUnused(server, name, initials);

  payGold(player, variable(server, "guildCreateCost"));
  const Guild guild = Guild::found(server, player,
                                   {{GUILD_NAME, name},
                                    {GUILD_INITIALS, initials},
                                    {GUILD_LOCATION, region.attribute("shortName").value()}});

  guild.pushChange();
  return {{CHARACTER_GOLD, player.state().at(CHARACTER_GOLD)},
          {GUILD_PLAYER_OBJ, guild.membershipOf(player)}};
}

// Joins a guild that accepts players without an application.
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
  const bool hasApplied = std::ranges::count(guild.applicants(), player.id);
  if (hasApplied) throw Refusal{ErrorCode::GUILD_APPLIED};

  guild.addApplicant(player);
  return Json::object();
}

Json listApplications(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  Json list = Json::array();
  for (int id : guild.applicants()) {
    const Player& applicant = playerWithId(session.server, id);
    list.push_back({{CHARACTER_ID, id},
                    {CHARACTER_NAME, applicant.state().at(CHARACTER_NAME)},
                    {CHARACTER_LEVEL, applicant.state().at(CHARACTER_LEVEL)}});
  }
  return {{GUILD_APPLICATIONSOBJ, list}};
}

// Returns the applicant named in the request. Throws a Refusal if that player hasn't applied, or
// has joined a guild since.
Player& applicantIn(Server& server, const Guild& guild, const ServerObject& request) {
  Player* player = server.accounts.withId(request.getInteger(CHARACTER_ID));
  if (!player) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  if (std::ranges::count(guild.applicants(), player->id)) return *player;

  const bool hasGuild = guildIdOf(*player) != 0;
  throw Refusal{hasGuild ? ErrorCode::ALREADY_IN_A_GUILD : ErrorCode::STALE_CLIENT_DATA};
}

Json answerApplication(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  const bool accept = request.getBoolean(GUILD_APPLICATIONSRESPONSE);
  Player& applicant = applicantIn(session.server, guild, request);

  if (accept) {
    guild.admit(applicant);
    guild.pushChange();
  } else {
    guild.dropApplicant(applicant);
  }
  return Json::object();
}

Json declineAll(Session& session, const ServerObject&) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  for (int id : guild.applicants()) guild.dropApplicant(playerWithId(session.server, id));
  return Json::object();
}

// Invitations

void sendInvitation(Server& server, const Guild& guild, const Player& host, const Player& guest) {
  // Names can't contain markup, so they don't need to be escaped.
  const std::string hostName = host.state().at(CHARACTER_NAME);
  sendMail(
      server, guest,
      {.sender = hostName,
       .subject = "Join " + guild.name() + "!",
       .text = hostName + " invites you to the guild " + guild.name() + " [" + guild.initials() +
               "]. Its members share a Vault and take on raids together. Will you join them?",
       .type = Letter::GUILD_INVITE,
       .guild = guild.id(),
       .days = INVITATION_DAYS});
  tell(guest, {Notice::GUILD_INVITED, host, guild.name()});
}

Json invite(Session& session, const ServerObject& request) {
  const Guild guild = Guild::require(session, MAY_INVITE);
  Player* guest = session.server.accounts.withPlayerId(request.getString(REFER_CODE));
  if (!guest) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  if (guest == session.player) throw Refusal{ErrorCode::REFER_INVALID_CODE};
  requireMayJoin(session.server, *guest, ErrorCode::GUILD_INVITE_ZONE_NOT_YET_COMPLETED);
  if (guild.isFull()) throw Refusal{ErrorCode::GUILD_FULL};
  const bool isInvited = std::ranges::count(invitationsOf(*guest), guild.id());
  if (isInvited) throw Refusal{ErrorCode::GUILD_ALREADY_INVITED};

  const double expiry = Loop::wallClock() + INVITATION_DAYS * DAY;
  guest->state()[INVITATIONS][std::to_string(guild.id())] = expiry;
  sendInvitation(session.server, guild, *session.player, *guest);
  return Json::object();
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
  for (const auto& [id, expiry] : invitations.items())
    if (expiry > Loop::wallClock()) guilds.push_back(std::stoi(id));
  return guilds;
}

void acceptInvitation(Server& server, Player& player, int guildId) {
  const Guild guild = guildToJoin(server, player, guildId);
  const bool isInvited = std::ranges::count(invitationsOf(player), guildId);
  if (!isInvited) throw Refusal{ErrorCode::GUILD_NOT_OPEN};

  guild.admit(player);
  guild.pushChange();
}

void dropInvitation(Player& player, int guildId) {
  if (player.state().contains(INVITATIONS))
    player.state().at(INVITATIONS).erase(std::to_string(guildId));
}

}  // namespace localserver
