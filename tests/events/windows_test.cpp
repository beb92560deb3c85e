// Tests windows and tiles of events that can be shown without playing.

#include "model/arena/ArenaEventBook.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/character/CurrentPlayer.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/pet/PetData.h"
#include "model/pvp/PvPEventBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "tests/SharedGame.h"
#include "ui/arena/ArenaVictoryWindow.h"
#include "ui/arena/OpponentSelectWindow.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/event/DailyDungeonWindows.h"
#include "ui/event/EventReward.h"
#include "ui/event/EventRewardsPanels.h"
#include "ui/event/EventRewardsWindow.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"

using namespace EsConstants;

namespace {

std::string textIn(const Sprite& sprite, const char* field) {
  return sprite.child<TextField>(field).text();
}

TEST(EventRewardRanks, AreWrittenAsPlaces) {
  const auto write = [](int place) { return "#" + std::to_string(place); };
  EXPECT_EQ(placesOf({.min = 1, .max = 1}, write), "#1");
  EXPECT_EQ(placesOf({.min = 6, .max = 25}, write), "#6-#25");
  EXPECT_EQ(placesOf({.min = ANY_VALUE.min, .max = 3}, write), "#1-#3");
  EXPECT_EQ(placesOf({.min = 26, .max = ANY_VALUE.max}, write), "#26+");
}

TEST(EventRewardRanks, AreWrittenAsPercentiles) {
  EXPECT_EQ(percentilesOf({.min = 1, .max = 1}), "1%");
  EXPECT_EQ(percentilesOf({.min = 51, .max = ANY_VALUE.max}), "51-100%");
}

// 1.1f is 1.100000023841858 as a double.
TEST(EventMultiplier, IsWrittenWithPrecisionOfFloat) {
  EXPECT_EQ(multiplierText(1.1f), "1.1");
  EXPECT_EQ(multiplierText(2), "2");
}

struct EventWindows : SharedGame {
  // Shows a panel in a window of its own.
  static void show(const Ref<Sprite>& panel) {
    DialogManager::clearDialogs();
    DialogManager::showDialog(make<BasicContentWrapperWindow>(BasicWindowOptions{}, panel));
  }
};

TEST_F(EventWindows, LeaderboardShowsRank) {
  const auto shownRank = [](int rank) {
    const LeaderboardData row{.name = "Kit", .rank = rank};
    return textIn(*make<EventLeaderboardTile>(row), "rankTxt");
  };
  EXPECT_EQ(shownRank(1234), "1234");
  EXPECT_EQ(shownRank(0), "-");
  EXPECT_EQ(shownRank(-1), "-");
}

// The server sends percentiles as negative numbers.
TEST_F(EventWindows, LeaderboardShowsPercentile) {
  const auto shownRank = [](int percentile) {
    const LeaderboardData row{.name = "Kit", .rank = percentile};
    return textIn(*make<EventLeaderboardTile>(row, EventLeaderboardTileOptions{.percent = true}),
                  "rankTxt");
  };
  EXPECT_EQ(shownRank(-12), "12%");
  EXPECT_EQ(shownRank(-150), "-") << "there is no such percentile";
}

// The badge for the rank in a gauntlet's leaderboard has room for three digits.
TEST_F(EventWindows, GauntletLeaderboardShortensLongRanks) {
  const auto shownRank = [](int rank) {
    return textIn(*make<LeaderboardTile>(LeaderboardData{.name = "Kit", .rank = rank}), "placeTxt");
  };
  EXPECT_EQ(shownRank(7), "7");
  EXPECT_EQ(shownRank(1234), "999+");
}

TEST_F(EventWindows, GauntletLeaderboardShowsGuildBeforeName) {
  const auto tile = make<LeaderboardTile>(LeaderboardData{.name = "Kit", .guildInitials = "AB"});
  EXPECT_EQ(textIn(*tile, "nameTxt"), "[AB]Kit");
}

// writeName() shortens texts that are too long.
TEST_F(EventWindows, GauntletHistoryHasRoomForLongDates) {
  const Ref<Sprite> tile = Art::create("PvPEventHistoryTile");
  TextField& date = tile->child<TextField>("dateTxt");
  for (const char* text : {"2026년 12월 26일 21시 58분 58초", "12/26/2026 10:58:58 PM"}) {
    Util::writeName(date, text);
    EXPECT_EQ(date.text(), text);
  }
}

// Shows the rewards of a gauntlet in which everybody below the best 25 % gets the same.
void showGauntletRewardsTo(const EventPlayerInfo& player) {
  pugi::xml_document data;
  data.load_string("<event><rewards><percents><reward min='26'/></percents></rewards></event>");
  const auto gauntlet = std::make_shared<const PvPEventRef>(data.first_child());
  DialogManager::showDialog(make<EventRewardsWindow>(gauntlet, player));
}

TEST_F(EventWindows, GauntletRewardsMarkTierOfPlayer) {
  showGauntletRewardsTo({.rank = 30, .isPercent = true});  // in the best 30 %

  game->expect("EventRewardsTile\"26-100%\"/borderActive");
}

TEST_F(EventWindows, GauntletRewardsMarkNothingForPlayerWhoHasNotFought) {
  constexpr int unranked = 101;  // the last percentage is 100

  showGauntletRewardsTo({.rank = unranked, .isPercent = true});

  game->expect("EventRewardsTile\"26-100%\"");
  game->gone("borderActive");
}

DailyDungeonEventRef dungeonWithChallenges(int count) {
  pugi::xml_document data;
  pugi::xml_node dungeon = data.append_child("event");
  pugi::xml_node challenges = dungeon.append_child("challenges");
  for (int id = 1; id <= count; ++id)
    challenges.append_child("challenge").append_attribute("id") = id;
  return DailyDungeonEventRef(dungeon);
}

TEST_F(EventWindows, ThreeDungeonChallengesFitWithoutScrollBar) {
  DialogManager::showDialog(make<DailyDungeonChallengesWindow>(dungeonWithChallenges(3)));

  game->expect("DailyDungeonChallengeTile#3");
  game->gone("RowList/ScrollBar");
}

TEST_F(EventWindows, FourDungeonChallengesHaveScrollBarBesideThem) {
  DialogManager::showDialog(make<DailyDungeonChallengesWindow>(dungeonWithChallenges(4)));
  game->expect("RowList/ScrollBar");

  const DisplayObject* const stage = nullptr;  // the bounds are relative to it
  const Rect challenge = game->find("DailyDungeonChallengeTile").bounds(stage);
  const Rect scrollBar = game->find("RowList/ScrollBar").bounds(stage);
  EXPECT_LE(challenge.right(), scrollBar.x);
}

struct ArenaWindows : EventWindows {
  static ArenaOpponentInfo opponentWithPower(int power) {
    return {.name = "Pip", .powerLevel = power};
  }
};

// An opponent is medium if the power of both teams differs by less than 20 %.
TEST_F(ArenaWindows, OpponentCardShowsDifficulty) {
  const auto difficultyOf = [](int power) {
    constexpr int ownPower = 1000;
    const auto card = make<OpponentSelectTeamPanel>(ownPower, opponentWithPower(power));
    return textIn(*card, "difficultyTxt");
  };
  EXPECT_EQ(difficultyOf(800), "EASY");
  EXPECT_EQ(difficultyOf(801), "MEDIUM");
  EXPECT_EQ(difficultyOf(1199), "MEDIUM");
  EXPECT_EQ(difficultyOf(1200), "HARD");
}

// The points are the power of both teams, multiplied for the player's winning streak.
TEST_F(ArenaWindows, OpponentCardShowsPointsForVictory) {
  constexpr int ownPower = 1000, power = 800;
  constexpr double multiplier = 1.5;

  const auto card = make<OpponentSelectTeamPanel>(ownPower, opponentWithPower(power), multiplier);

  EXPECT_EQ(textIn(*card, "pointsTxt"), "POINTS: 2,700");
}

TEST_F(ArenaWindows, FightNeedsOpponents) {
  const auto arena = std::make_shared<ArenaPlayerInfo>();
  DialogManager::showDialog(make<OpponentSelectWindow>(
      EventInfoBook::getCurrentEventInfoRef(EventRef::EVENT_TYPE_ARENA), arena));

  game->expect("noOpponentsTxt");
  game->expectGreyed("playBtn");
}

// Shows the window after a victory that brings the player to rank 3 and 500 points.
void showVictory(ServerObject result) {
  result.setInteger(EVENT_RANK, 3).setInteger(EVENT_POINTS, 500).setNumber(EVENT_MULTIPLIER, 1);
  ArenaVictoryData victory(std::make_shared<ArenaPlayerInfo>(), nullptr);
  victory.updateNextValuesFromEsObject(result);
  DialogManager::showDialog(make<ArenaVictoryWindow>(victory));
}

TEST_F(ArenaWindows, VictoryShowsRankOfPlayer) {
  showVictory({});
  game->expect("EventLeaderboardTile/pointsTxt", "500");
  game->expect("EventLeaderboardTile", player().name());
}

// Only the answers of guild arenas contain the guild's points.
TEST_F(ArenaWindows, VictoryInGuildArenaShowsRankOfGuild) {
  showVictory(ServerObject().setInteger(EVENT_GUILD_POINTS, 9000));
  game->expect("EventLeaderboardTile/pointsTxt", "9,000");
  game->expect("EventLeaderboardTile", "Skywardens");
}

// The current arena only ranks players with more than `minimum` points.
struct ArenaPanels : EventWindows {
  // Shows the rewards for ranks to a player with this rank and these points.
  void showRankRewards(int rank, int points) const {
    constexpr bool isPercentile = false;
    show(make<EventRewardsRankPanel>(*arena, rank, points, isPercentile));
  }
  // Shows a leaderboard with 20 other players.
  Ref<EventRewardsLeaderboardPanel> showFullLeaderboard() const {
    const auto board = make<EventRewardsLeaderboardPanel>(self);
    show(board);
    board->populateWithData(std::vector(20, LeaderboardData{.name = "Ann", .value = minimum}));
    return board;
  }

  const Record<EventInfoRef> run =
      EventInfoBook::getCurrentEventInfoRef(EventRef::EVENT_TYPE_ARENA);
  const Record<ArenaEventRef> arena = ArenaEventBook::lookup(run->eventID());
  const int minimum = arena->minRankPoints();
  const int enoughPoints = minimum + 1, tooFewPoints = minimum;
  const LeaderboardData self = LeaderboardData::ofPlayer(0, 0);
};

// The mark is a blue panel behind the reward.
TEST_F(ArenaPanels, RankRewardsMarkTierOfPlayer) {
  constexpr int rank = 2;

  showRankRewards(rank, enoughPoints);

  game->expect("EventRankRewardsTile\"2-3\"/bluePanel");
  game->gone("bluePanel#2");  // no second reward is marked
}

TEST_F(ArenaPanels, RankRewardsMarkNothingForPlayerWithTooFewPoints) {
  constexpr int rank = 2;

  showRankRewards(rank, tooFewPoints);

  game->expect("\"Not eligible\"");
  game->gone("bluePanel");
}

// The first two rewards are for 1,000 and 5,000 points.
TEST_F(ArenaPanels, PointRewardsShowProgress) {
  show(make<EventRewardsPointsPanel>(*arena->pointRewards(), 2500));

  game->expect("EventPointsRewardsTile#1", "COMPLETE!");
  game->expect("EventPointsRewardsTile#2", "50%");
}

TEST_F(ArenaPanels, LeaderboardOmitsPlayersBelowMinimum) {
  const auto board = make<EventRewardsLeaderboardPanel>(self);
  show(board);

  board->populateWithData(
      {{.name = "Ann", .value = minimum}, {.name = "Kit", .value = minimum - 1}}, minimum);

  game->expect("\"Ann\"");
  game->gone("\"Kit\"");
}

TEST_F(ArenaPanels, LeaderboardSaysThatPlayerWithoutPointsIsNotEligible) {
  const auto board = make<EventRewardsLeaderboardPanel>(self);
  show(board);

  board->populateWithData({}, minimum);

  game->expect("labelTxt", "Not eligible");
}

// The own row of the player is above the list, and not part of it.
TEST_F(ArenaPanels, LeaderboardScrollsWithPointerOverOwnRow) {
  showFullLeaderboard();
  const Point ownRow = game->aim("EventLeaderboardTile\"" + player().name() + "\"");

  game->wheel(ownRow, -3);

  EXPECT_FALSE(dynamic_cast<RowList&>(game->find("RowList")).atStart());
}

}  // namespace
