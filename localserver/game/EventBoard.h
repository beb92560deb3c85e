#pragma once

#include "localserver/game/EventRun.h"
#include "model/xml/XMLReader.h"

namespace localserver {

// The scores and the ranking of a run. In some events, guilds are ranked by the points of their
// members.
class EventBoard {
 public:
  static constexpr int UNRANKED = -101;
  struct Place {
    int id, points;
  };

  explicit EventBoard(const EventRun& run);

  // Returns everybody who has enough points to be ranked, starting with the best.
  const std::vector<Place>& ranked() const { return ranked_; }
  int placeOf(int id) const;  // place in ranked(), or 0
  // Returns the place if there is a reward for it. Otherwise returns a percentage as a negative
  // number, such as -20 for the top 20%, or UNRANKED.
  int rankOf(int id) const;
  int pointsOf(int id) const;

 private:
  const EventRun run_;
  std::map<int, int> points_;
  std::vector<Place> ranked_;
};

// Returns one of an event's reward tables: "ranks", "percents", "points" or "guildPoints".
XMLReader::Elements tiersOf(const pugi::xml_node& event, const char* table);
// Returns how many points the player has won for each guild.
std::map<int, int> sharesOf(const Json& standing);
// Returns the guild whose rewards the player shares, or 0 if the player hasn't won any points for
// their guild.
int payingGuild(const Json& standing);
// Returns the points that each player has won for a guild, starting with the best.
std::vector<EventBoard::Place> contributions(const EventRun& run, int guild);
// Returns a player's standing with their rank and multiplier, as fields for a reply.
Json eventStatsOf(const EventRun& run, const Player& player);
// These return the places of players or guilds in the format of LEADERBOARD_LIST.
Json playerRows(Server& server, const std::vector<EventBoard::Place>& places);
Json guildRows(Server& server, const std::vector<EventBoard::Place>& places);

}  // namespace localserver
