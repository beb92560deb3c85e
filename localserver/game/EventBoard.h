#pragma once

#include "localserver/game/EventRun.h"
#include "model/xml/XMLReader.h"

namespace localserver {

// Who has scored what in a run, and the places that it gives: of players, or of guilds, for which
// their members score.
class EventBoard {
 public:
  static constexpr int UNRANKED = -101;
  struct Place {
    int id, points;
  };

  explicit EventBoard(const EventRun& run);

  // Who has the points to be ranked, from the first place down.
  const std::vector<Place>& ranked() const { return ranked_; }
  int placeOf(int id) const;  // among these; 0 for none
  // A place as far down as places are paid, and below that a share of the board: -20 for one among
  // the best 20%.
  int rankOf(int id) const;
  int pointsOf(int id) const;

 private:
  const EventRun run_;
  std::map<int, int> points_;
  std::vector<Place> ranked_;
};

// What an event pays for "ranks", "percents", "points" or "guildPoints". The last table counts.
XMLReader::Elements tiersOf(const pugi::xml_node& event, const char* table);
// The points of a standing, by the guild that they were won for. They stay with it.
std::map<int, int> sharesOf(const Json& standing);
// The guild that pays the player too, or 0: who joins the winners at the last moment has earned
// nothing of theirs.
int payingGuild(const Json& standing);
// What each player has scored for a guild, the best first.
std::vector<EventBoard::Place> contributions(const EventRun& run, int guild);
// What replies tell of a player's standing, with rank and multiplier.
Json eventStatsOf(const EventRun& run, const Player& player);
// Places as LEADERBOARD_LIST holds them.
Json leaderboardRows(Server& server, const std::vector<EventBoard::Place>& places, bool ofGuilds);

}  // namespace localserver
