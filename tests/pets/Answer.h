/*
 * Builds a login answer that Character::fromEsObject() accepts, so that a test has to add, change
 * or remove only the field it is about. Optional fields, such as the VIP level or the clock of the
 * boss tickets, are left out.
 */
#pragma once

#include "es/EsConstants.h"
#include "es/ServerObject.h"

// Returns a login answer that contains only the required fields.
inline ServerObject loginAnswer() {
  using namespace EsConstants;
  ServerObject answer;
  for (auto key : {CHARACTER_BPS, CHARACTER_LEVEL, CHARACTER_ENERGY, CHARACTER_TOKENS,
                   CHARACTER_TICKETS, CHARACTER_RATING, CHARACTER_GOLD, CHARACTER_CREDITS,
                   CHARACTER_EXP, CHARACTER_ZONE_ID, CHARACTER_ZONE_DIFFICULTY, CHARACTER_TEAMS_MAX,
                   CHARACTER_NUM_SPINS, CHARACTER_NUM_FREE_SPINS, CHARACTER_DAILY,
                   CHARACTER_DAILY_ONE_WEEK, CHARACTER_CHAT_CHANNEL, STAR_LAST_LEVEL_CLAIMED})
    answer.setInteger(key, 0);
  // The dates carry no time zone. The reader takes them as UTC.
  for (auto key : {CHARACTER_CREATE_TIME, CHARACTER_DAILY_TIME, CHARACTER_CHAT_MUTE_TIME,
                   CHARACTER_LAST_DAILY_JOB_UPDATE, CHARACTER_LAST_LOGIN})
    answer.setString(key, "2016-03-21 14:05:09.0");
  for (auto key : {CHARACTER_MODERATOR, CHARACTER_ADMIN, CHARACTER_GLOBAL_CHAT_ENABLED,
                   CHARACTER_FRIEND_REQUESTS_ENABLED})
    answer.setBoolean(key, false);
  // Clocks are negative while a refill is pending, so each of these has one second left and the
  // energy isn't refilled during reading.
  for (auto key : {CHARACTER_SPIN_MILLISECONDS, CHARACTER_ENERGY_MILLISECONDS,
                   CHARACTER_TOKEN_MILLISECONDS, CHARACTER_TICKET_MILLISECONDS})
    answer.setNumber(key, -1000);
  // The lists are empty but present, because a login without CHARACTER_PETS, for example, is
  // rejected.
  for (auto key : {CHARACTER_INVENTORY_ITEMS, CHARACTER_EQUIPMENT, CHARACTER_PETS, CHARACTER_TEAMS,
                   CHARACTER_FRIENDS, CHARACTER_REQUESTS, CHARACTER_ZONES, CHARACTER_CHAT_IGNORES,
                   CHARACTER_JOBS_ACTIVE, CHARACTER_TIMED_MODIFIERS, CHARACTER_ACHIEVEMENTS,
                   TUTORIAL_ALL_RAILS, STARTER_PACK_OBJ})
    answer.setObjects(key, {});
  // A battle speed of 2 is read as the factor 0.5.
  return answer.setInteger(CHARACTER_ID, 7)
      .setInteger(CHARACTER_BATTLE_SPEED, 2)
      .setString(CHARACTER_NAME, "Rowan")
      .setString(CHARACTER_USERNAME, "keeper7")
      .setString(CHARACTER_PLAYER_ID, "K7")
      .setIntegers(CHARACTER_JOBS_COMPLETE, {})
      .setObject(PET_COLLECTION, ServerObject()
                                     .setIntegers(PET_LEVELS, {})
                                     .setIntegers(PET_FUSIONS, {})
                                     .setIntegers(PET_TRAINING, {}));
}
