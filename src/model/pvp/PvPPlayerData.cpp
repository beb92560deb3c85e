/*
 * Turns a server answer into an opponent with a team of pets. The presence of the opponent's id
 * alone decides whether there is a result. The pets are collected first and then moved into it.
 */
#include "model/pvp/PvPPlayerData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"

using namespace EsConstants;

std::optional<PvPPlayerData> PvPPlayerData::fromEsObject(const ServerObject& answer) {
  if (!answer.has(PVP_PLAYER_ID)) return {};
  PetList pets;
  eachObject(answer, CHARACTER_PUBLIC_PETS, [&](const ServerObject& entry) {
    // Entries that don't yield a pet are left out, so the list holds no null pointers.
    if (const Ref<PetData> pet = PetData::fromEsObject(entry)) pets.push_back(pet);
  });
  // These initialisers must stay in the order of the struct's members, or the code won't compile.
  return PvPPlayerData{.charID = answer.getInteger(PVP_PLAYER_ID),
                       .playerID = answer.getString(PVP_PLAYER_PLAYERID),
                       .name = answer.getString(PVP_PLAYER_NAME),
                       .level = answer.getInteger(PVP_PLAYER_LEVEL),
                       .rank = answer.getInteger(PVP_PLAYER_RANK),
                       .guildInitials = answer.getString(GUILD_INITIALS, ""),
                       .pets = std::move(pets),
                       .playerWinPoints = answer.getInteger(PVP_PLAYER_WIN_POINTS),
                       .playerLosePoints = answer.getInteger(PVP_PLAYER_LOSE_POINTS),
                       .enemyWinPoints = answer.getInteger(PVP_ENEMY_WIN_POINTS),
                       .enemyLosePoints = answer.getInteger(PVP_ENEMY_LOSE_POINTS)};
}
