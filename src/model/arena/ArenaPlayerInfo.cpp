/*
 * Converts the server's answer about an arena event into the player's standing, the opponents on
 * offer and the cooldowns of pets. ArenaPlayerInfo::fromEsob() is the entry point and reads the
 * opponents through ArenaOpponentInfo, which also rates an opponent against the power of the
 * player's team.
 */
#include "model/arena/ArenaPlayerInfo.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/pet/PetData.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

ArenaOpponentInfo ArenaOpponentInfo::fromEsob(const ServerObject& object) {
  const auto readPet = [](const ServerObject& pet) { return PetData::fromEsObject(pet); };
  ArenaOpponentInfo opponent{.charID = object.getInteger(CHARACTER_ID),
                             .name = object.getString(CHARACTER_NAME),
                             .pets = readList(object, CHARACTER_PUBLIC_PETS, readPet),
                             .powerLevel = object.getInteger(PET_POWER_LEVEL)};
  for (const Ref<PetData>& pet : opponent.pets) pet->setUpForArena();
  return opponent;
}

std::vector<ArenaOpponentInfo> ArenaOpponentInfo::fromEsobList(const ServerObject& answer) {
  return readList(answer, EVENT_OPPONENTS, fromEsob);
}

// The margin is a fifth of the team's power. For a team power of 100, opponents up to 80 are easy,
// those from 120 are hard and those between are medium. Dividing by 5.0 keeps the fraction: a team
// power of 7 has a margin of 1.4, so 5 is easy and 9 is hard.
ArenaOpponentInfo::Difficulty ArenaOpponentInfo::difficultyFor(int teamPower) const {
  const double margin = teamPower / 5.0;
  if (powerLevel <= teamPower - margin) return DIFFICULTY_EASY;
  if (powerLevel >= teamPower + margin) return DIFFICULTY_HARD;
  return DIFFICULTY_MEDIUM;
}

double ArenaOpponentInfo::pointsFor(int teamPower, double multiplier) const {
  // Adding as double avoids integer overflow. Powers of 100 and 120 with a multiplier of 1.5 give
  // 330 points.
  return roundHalfUp((double(teamPower) + powerLevel) * multiplier);
}

std::shared_ptr<ArenaPlayerInfo> ArenaPlayerInfo::fromEsob(const ServerObject& answer) {
  // An answer without points has no arena standing, so callers must handle null.
  if (!answer.has(EVENT_POINTS)) return nullptr;

  auto info = std::make_shared<ArenaPlayerInfo>();
  info->points = answer.getInteger(EVENT_POINTS);
  info->streak = answer.getInteger(EVENT_STREAK);
  info->repick = answer.getInteger(EVENT_REPICK);
  info->multiplier = answer.getNumber(EVENT_MULTIPLIER);
  info->opponents = ArenaOpponentInfo::fromEsobList(answer);
  // Cooldowns are optional, and without them the map stays empty.
  if (!answer.has(EVENT_COOLDOWNS)) return info;

  for (const ServerObject& cooldown : answer.getObjects(EVENT_COOLDOWNS)) {
    const int pet = cooldown.getInteger(PET_UID);
    info->cooldowns_[pet] = cooldown.getNumber(EVENT_COOLDOWN_TIME);
  }
  return info;
}

// Returns 0 for a pet that has no cooldown entry.
double ArenaPlayerInfo::getCooldownEndTime(int petUID) const {
  const auto cooldown = cooldowns_.find(petUID);
  return cooldown == cooldowns_.end() ? 0 : cooldown->second;
}
