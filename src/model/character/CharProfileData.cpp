/*
 * Reads characters from server messages, either as the short record for merging accounts or as a
 * full profile with pets and event results.
 */
#include "model/character/CharProfileData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/pet/PetData.h"
#include "utility/Dates.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

std::optional<CharData> CharData::fromEsObject(const ServerObject& object) {
  // The id decides whether there is a character at all, so it is checked before the other fields
  // are read.
  if (!object.has(CHARACTER_ID)) return {};
  return CharData{object.getInteger(CHARACTER_ID), object.getString(CHARACTER_NAME),
                  object.getInteger(USER_PLATFORM)};
}

CharProfileData CharProfileData::fromEsObject(const ServerObject& object) {
  const auto readPet = [](const ServerObject& pet) { return PetData::fromEsObject(pet); };
  // The guild's name and initials fall back to empty strings. The event info is read from the
  // profile's own object, not from a nested one.
  return {.charID = object.getInteger(CHARACTER_ID),
          .name = Util::plainName(object.getString(CHARACTER_NAME)),
          .playerID = object.getString(CHARACTER_PLAYER_ID),
          .guildID = object.getInteger(GUILD_ID),
          .guildName = object.getString(GUILD_NAME, ""),
          .guildInitials = object.getString(GUILD_INITIALS, ""),
          .loginDate = Util::parseServerDate(object.getString(CHARACTER_LAST_LOGIN)),
          .topPets = readList(object, CHARACTER_PUBLIC_PETS, readPet),
          .pvpEventInfo = EventPlayerInfo::fromEsObject(object),
          .zoneStars = object.getInteger(ZONE_STARS)};
}
