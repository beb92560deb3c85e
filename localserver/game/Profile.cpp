/*
 * Answers requests that set or show a player's identity: the free first name, the player id, paid
 * name changes, the list of earlier names and the public profile. New names and ids pass one
 * shared check before they are written to the player's state, and a paid change takes its price
 * before that check. Paid changes and the list of earlier names share one array in the state,
 * whose length also decides the price of the next change. A handler stops by throwing a Refusal,
 * and otherwise returns the reply as JSON.
 */
#include <algorithm>
#include <cmath>

#include "dalcs/CharacterDALC.h"
#include "dalcs/MerchantDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Record.h"
#include "localserver/game/Tutorial.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr std::size_t SHOWN_PETS = 4;

// Throws a Refusal if the player can't have this name. `owner` is the player who has it now, or
// null.
void requireFree(const Session& session, const std::string& name, const Player* owner,
                 int errorIfTaken) {
  // Player ids go through this check as well, so they have to follow the same rules as names.
  if (!isName(name)) throw Refusal{ErrorCode::INVALID_PLAYER_NAME};
  // A player who asks for the name or id that they already have isn't refused.
  const bool isTaken = owner && owner != session.player;
  if (isTaken) throw Refusal{errorIfTaken};
}

void requireFreeName(const Session& session, const std::string& name) {
  requireFree(session, name, session.server.accounts.withName(name), ErrorCode::NAME_IN_USE);
}

// Chooses the player's first name, which costs nothing. Later changes use buyService().
Json chooseName(Session& session, const ServerObject& request) {
  Json& name = session.player->state().at(CHARACTER_NAME);
  // The free choice works only while the name is still empty, so it can't replace a paid change.
  if (name != "") throw Refusal{ErrorCode::INVALID_PLAYER_NAME};
  const std::string& wanted = request.getString(CHARACTER_NAME);
  requireFreeName(session, wanted);

  name = wanted;
  // This comes last, so that a refused name leaves the tutorial step unconfirmed.
  confirmStep(session, MAIN_RAIL, NAME_STEP);
  return {{CHARACTER_NAME, name}};
}

Json changePlayerId(Session& session, const ServerObject& request) {
  const std::string& wanted = request.getString(CHARACTER_PLAYER_ID);
  requireFree(session, wanted, session.server.accounts.withPlayerId(wanted),
              ErrorCode::PLAYER_ID_TAKEN);

  session.player->state()[CHARACTER_PLAYER_ID] = wanted;
  return {{CHARACTER_PLAYER_ID, wanted}};
}

// Creates the list on first use, so a player who has never paid for a change gets an empty one,
// with size 0.
Json& earlierNames(Player& player) {
  if (!player.state().contains("_names")) player.state()["_names"] = Json::array();
  return player.state()["_names"];
}

// Players can only see their own earlier names.
Json getEarlierNames(Session& session, const ServerObject& request) {
  if (request.getInteger(CHARACTER_ID) != session.player->id)
    throw Refusal{ErrorCode::INVALID_PLAYER};
  return {{PRIOR_NAMES, earlierNames(*session.player)}};
}

// Returns the service that the player has to buy for their next name change. Each change costs more
// than the last, up to a maximum.
pugi::xml_node nextRename(const Server& server, std::size_t renames) {
  const auto priceOf = [](const pugi::xml_node& service) {
    return service.attribute("costCredits").as_int();
  };
  std::vector<pugi::xml_node> renamings;
  for (const pugi::xml_node& service :
       server.data.root("ServiceBook.xml").child("services").children("service")) {
    const bool isRenaming = service.attribute("type").value() == std::string_view("name_change");
    // A service without an id also reads as 0 and is left out.
    const bool isForSale = service.attribute("id").as_int() != 0;
    if (isRenaming && isForSale) renamings.push_back(service);
  }
  // Without this, size() - 1 below would wrap around. The caller treats the empty node as nothing
  // on offer.
  if (renamings.empty()) return {};

  std::ranges::stable_sort(renamings, {}, priceOf);
  // With prices of 100, 200 and 300, a player with no earlier changes pays 100. After five changes
  // the index is min(5, 2) = 2, so the price stays at 300.
  return renamings[std::min(renames, renamings.size() - 1)];
}

// Changes the player's name, and adds the old one to their earlier names.
void rename(Player& player, const std::string& newName) {
  Json& name = player.state().at(CHARACTER_NAME);
  // The old name has to be stored before the assignment below, because `name` refers to the state
  // itself.
  earlierNames(player).push_back({{CHARACTER_ID, player.id},
                                  {PREVIOUS_NAME, name},
                                  {LAST_DATE_NAME_WAS_VALID, std::floor(Loop::wallClock())}});
  name = newName;
}

// Name changes are the only service that clients offer.
Json buyService(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  // The first name from chooseName() isn't in this list, so the first paid change has the lowest
  // price.
  const pugi::xml_node service = nextRename(session.server, earlierNames(player).size());
  // The client has to name the same service that is computed here, so a request based on an
  // outdated price is refused.
  const bool isOffered = service && service.attribute("id").as_int() == request.getInteger(ITEM_ID);
  if (!isOffered || request.getInteger(CURRENCY_ID) != CREDITS)
    throw Refusal{ErrorCode::INVALID_ITEM};

  pay(player, {CURRENCY, CREDITS, service.attribute("costCredits").as_int()});
  const std::string& wanted = request.getString(SERVICE_DATA);
  requireFreeName(session, wanted);  // if this throws a Refusal, the player gets the diamonds back
  rename(player, wanted);
  return {{CHARACTER_CREDITS, player.state().at(CHARACTER_CREDITS)}};
}

// Builds the public record of every pet before sorting, because publicPet() is what fills in the
// power to sort by.
std::vector<Json> strongestPets(const Server& server, const Player& player) {
  std::vector<Json> pets;
  for (const Json& pet : player.state().at(CHARACTER_PETS))
    pets.push_back(publicPet(server, pet, player));

  const auto power = [](const Json& pet) { return pet.at(PET_POWER_LEVEL).get<int>(); };
  std::ranges::stable_sort(pets, std::greater(), power);
  // Only ever shortens the list: ten pets become four, but two stay two.
  pets.resize(std::min(pets.size(), SHOWN_PETS));
  return pets;
}

// If the request contains a player id, that decides, and the character id isn't read.
Player& requestedPlayer(Accounts& accounts, const ServerObject& request) {
  Player* player = request.has(CHARACTER_PLAYER_ID)
                       ? accounts.withPlayerId(request.getString(CHARACTER_PLAYER_ID))
                       : accounts.withId(request.getInteger(CHARACTER_ID));
  if (!player) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  return *player;
}

Json getProfile(Session& session, const ServerObject& request) {
  Player& player = requestedPlayer(session.server.accounts, request);
  Json profile = whoIs(session.server, player);
  profile.update({{CHARACTER_LAST_LOGIN, player.state().at(CHARACTER_LAST_LOGIN)},
                  {ZONE_STARS, countStars(player)},
                  {CHARACTER_PUBLIC_PETS, strongestPets(session.server, player)}});
  // The hooks run after the profile's own fields are set and before it is returned.
  runHooks(&Hook::profile, session.server, player, profile);
  return profile;
}

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::CUSTOMIZE, chooseName},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::CHANGE_PLAYER_ID, changePlayerId},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::GET_PUBLIC_PROFILE, getProfile},
    {ServerPlugin::CHARACTER_DALC, CharacterDALC::PRIOR_NAME, getEarlierNames},
    {ServerPlugin::MERCHANT_DALC, MerchantDALC::BUY_SERVICE, buyService},
};

}  // namespace

}  // namespace localserver
