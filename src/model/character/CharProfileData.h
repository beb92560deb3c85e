#pragma once

#include <optional>
#include <string>
#include <vector>

#include "model/event/EventPlayerInfo.h"
#include "runtime/core/Object.h"

class PetData;

// A character that the player can keep when two accounts are merged.
struct CharData {
  int charID = 0;
  std::string name;
  int platform = 0;

  // Returns nullopt if the account has no character.
  static std::optional<CharData> fromEsObject(const ServerObject& object);
};

struct CharProfileData {
  int charID = 0;
  std::string name, playerID;
  int guildID = 0;                           // 0 if not in a guild
  std::string guildName{}, guildInitials{};  // empty if not in a guild
  double loginDate = 0;
  std::vector<Ref<PetData>> topPets{};
  std::optional<EventPlayerInfo> pvpEventInfo{};
  int zoneStars = 0;

  static CharProfileData fromEsObject(const ServerObject& object);
};
