#include <algorithm>
#include <cmath>

#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Record.h"
#include "localserver/game/Tutorial.h"
#include "model/error/ErrorCode.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr std::size_t SHOWN_PETS = 4;

Player* findPlayer(Server& server, std::string_view key, const std::string& text) {
  for (auto& [id, player] : server.accounts.players)
    if (sameIgnoringCase(player.state.at(key).get<std::string>(), text)) return &player;
  return nullptr;
}

// A name that nobody else has.
std::string checkName(const Session& session, const std::string& name, std::string_view key,
                      int taken) {
  if (!isName(name)) throw Refusal{ErrorCode::INVALID_PLAYER_NAME};
  const Player* other = findPlayer(session.server, key, name);
  if (other && other != session.player) throw Refusal{taken};
  return name;
}

// The first name is free. Others are bought.
Json chooseName(Session& session, const ServerObject& request) {
  Json& name = session.player->state.at(CHARACTER_NAME);
  if (name != "") throw Refusal{ErrorCode::INVALID_PLAYER_NAME};
  name =
      checkName(session, request.getString(CHARACTER_NAME), CHARACTER_NAME, ErrorCode::NAME_IN_USE);
  confirmStep(session, MAIN_RAIL, NAME_STEP);
  return {{CHARACTER_NAME, name}};
}

Json changePlayerId(Session& session, const ServerObject& request) {
  Json& id = session.player->state.at(CHARACTER_PLAYER_ID);
  id = checkName(session, request.getString(CHARACTER_PLAYER_ID), CHARACTER_PLAYER_ID,
                 ErrorCode::PLAYER_ID_TAKEN);
  return {{CHARACTER_PLAYER_ID, id}};
}

Json& earlierNames(Player& player) {
  return player.state.emplace("_names", Json::array()).first.value();
}

// Only one's own.
Json getEarlierNames(Session& session, const ServerObject& request) {
  if (request.getInteger(CHARACTER_ID) != session.player->id)
    throw Refusal{ErrorCode::INVALID_PLAYER};
  return {{PRIOR_NAMES, earlierNames(*session.player)}};
}

// What the next new name costs: the cheapest first, and in the end always the dearest.
pugi::xml_node nextRename(const Server& server, std::size_t renames) {
  std::vector<pugi::xml_node> services;
  for (const pugi::xml_node& service :
       server.data.root("ServiceBook.xml").child("services").children("service"))
    if (service.attribute("type").value() == std::string_view("name_change"))
      services.push_back(service);
  std::ranges::stable_sort(services, {}, [](const pugi::xml_node& service) {
    return service.attribute("costCredits").as_int();
  });
  return services.empty() ? pugi::xml_node() : services[std::min(renames, services.size() - 1)];
}

// A new name is the one service that clients sell.
Json buyService(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  Json& names = earlierNames(player);
  const pugi::xml_node service = nextRename(session.server, names.size());
  if (!service || service.attribute("id").as_int() != request.getInteger(ITEM_ID) ||
      request.getInteger(CURRENCY_ID) != CREDITS)
    throw Refusal{ErrorCode::INVALID_ITEM};
  pay(player, {CURRENCY, CREDITS, service.attribute("costCredits").as_int()},
      ErrorCode::INSUFFICIENT_FUNDS);
  Json& name = player.state.at(CHARACTER_NAME);
  names.push_back({{CHARACTER_ID, player.id},
                   {PREVIOUS_NAME, name},
                   {LAST_DATE_NAME_WAS_VALID, std::floor(Loop::wallClock())}});
  name =
      checkName(session, request.getString(SERVICE_DATA), CHARACTER_NAME, ErrorCode::NAME_IN_USE);
  return {{CHARACTER_CREDITS, player.state.at(CHARACTER_CREDITS)}};
}

// With the pieces that they wear, which only their owner's client knows.
std::vector<Json> strongestPets(const Server& server, Player& player) {
  std::vector<Json> pets = player.state.at(CHARACTER_PETS);
  for (Json& pet : pets) pet[PET_POWER_LEVEL] = powerOf(statsOf(server, pet, &player));
  std::ranges::stable_sort(pets, std::greater(),
                           [](const Json& pet) { return pet.at(PET_POWER_LEVEL).get<int>(); });
  pets.resize(std::min(pets.size(), SHOWN_PETS));
  for (Json& pet : pets) {
    pet[PET_EQUIPMENT] = Json::array();
    for (int uid : pet.at(PET_EQUIPMENT_UIDS)) {  // the place in the list is the slot
      const Json* piece = findEntry(player.state.at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, uid);
      pet[PET_EQUIPMENT].push_back(piece ? *piece : Json::object());
    }
  }
  return pets;
}

Json getProfile(Session& session, const ServerObject& request) {
  auto& players = session.server.accounts.players;
  Player* player = nullptr;
  if (request.has(CHARACTER_PLAYER_ID)) {
    player =
        findPlayer(session.server, CHARACTER_PLAYER_ID, request.getString(CHARACTER_PLAYER_ID));
  } else if (const auto found = players.find(request.getInteger(CHARACTER_ID));
             found != players.end()) {
    player = &found->second;
  }
  if (!player) throw Refusal{ErrorCode::PLAYER_DOESNT_EXIST};
  Json profile = {{GUILD_ID, 0},
                  {ZONE_STARS, countStars(*player)},
                  {CHARACTER_PUBLIC_PETS, strongestPets(session.server, *player)}};
  for (std::string_view key :
       {CHARACTER_ID, CHARACTER_NAME, CHARACTER_PLAYER_ID, CHARACTER_LAST_LOGIN})
    profile[key] = player->state.at(key);
  return profile;
}

const Answers answers{
    {ServerPlugin::CHARACTER_DALC, 5, chooseName},
    {ServerPlugin::CHARACTER_DALC, 12, changePlayerId},
    {ServerPlugin::CHARACTER_DALC, 17, getProfile},
    {ServerPlugin::CHARACTER_DALC, 33, getEarlierNames},
    {ServerPlugin::MERCHANT_DALC, 2, buyService},
};

}  // namespace

}  // namespace localserver
