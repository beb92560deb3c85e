#pragma once

#include <optional>
#include <string>
#include <vector>

#include "model/event/EventPlayerInfo.h"
#include "runtime/core/Object.h"

class PetData;

// One of the characters that the player may keep when two accounts become one.
struct CharData {
  int charID = 0;
  std::string name;
  int platform = 0;

  // None for an account without a character.
  static std::optional<CharData> fromEsObject(const ServerObject& object);
};

// What everybody may know about a player.
struct CharProfileData {
  int charID = 0;
  std::string name, playerID;
  int guildID = 0;                           // 0 without a guild
  std::string guildName{}, guildInitials{};  // empty without a guild
  double loginDate = 0;
  std::vector<Ref<PetData>> topPets{};
  std::optional<EventPlayerInfo> pvpEventInfo{};
  int zoneStars = 0;

  static CharProfileData fromEsObject(const ServerObject& object);
};
