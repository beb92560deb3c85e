#include "model/leaderboard/LeaderboardData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"

using namespace EsConstants;

LeaderboardData LeaderboardData::ofPlayer(int value, int rank) {
  const auto& guild = player().guildData();
  return {player().id(), player().name(), guild ? guild->initials : "", value, rank};
}

LeaderboardData LeaderboardData::ofGuild(int value, int rank) {
  LeaderboardData row = ofPlayer(value, rank);
  row.name = player().guildData() ? player().guildData()->name : "NO GUILD";
  return row;
}

std::vector<LeaderboardData> LeaderboardData::listFromEsObject(const ServerObject& answer) {
  std::vector<LeaderboardData> rows;
  eachObject(answer.getObjects(LEADERBOARD_LIST), [&](const ServerObject& row) {
    if (row.has(CHARACTER_ID))
      rows.push_back({row.getInteger(CHARACTER_ID), row.getString(CHARACTER_NAME),
                      row.getString(GUILD_INITIALS, ""), row.getInteger(LEADERBOARD_VALUE),
                      row.getInteger(LEADERBOARD_RANK, -1)});
  });
  return rows;
}
