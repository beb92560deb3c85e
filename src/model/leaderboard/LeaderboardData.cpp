/*
 * Builds leaderboard rows, either from the server's answer or, for the player and the player's
 * guild, from local data with a value and rank that the caller supplies.
 */
#include "model/leaderboard/LeaderboardData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"

using namespace EsConstants;

LeaderboardData LeaderboardData::ofPlayer(int value, int rank) {
  const auto guild = player().guildData();
  return {.charID = player().id(),
          .name = player().name(),
          .guildInitials = guild ? guild->initials : "",
          .value = value,
          .rank = rank};
}

LeaderboardData LeaderboardData::ofGuild(int value, int rank) {
  const auto guild = player().guildData();
  // Only the name is replaced, so the row of a guild still has the player's id as charID.
  LeaderboardData row = ofPlayer(value, rank);
  row.name = guild ? guild->name : "NO GUILD";
  return row;
}

std::vector<LeaderboardData> LeaderboardData::listFromEsObject(const ServerObject& answer) {
  std::vector<LeaderboardData> rows;
  eachObject(answer.getObjects(LEADERBOARD_LIST), [&](const ServerObject& row) {
    // Entries without a character id are left out, so there may be fewer rows than the server
    // sent.
    if (!row.has(CHARACTER_ID)) return;
    rows.push_back({.charID = row.getInteger(CHARACTER_ID),
                    .name = row.getString(CHARACTER_NAME),
                    .guildInitials = row.getString(GUILD_INITIALS, ""),
                    .value = row.getInteger(LEADERBOARD_VALUE),
                    .rank = row.getInteger(LEADERBOARD_RANK, -1)});
  });
  return rows;
}
