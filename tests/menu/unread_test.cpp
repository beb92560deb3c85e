#include "dalcs/GuildDALC.h"
#include "es/EsConstants.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"

namespace {

// A page or window that opens while the server rejects or ignores its request.
struct Screen {
  const char* name;
  std::vector<std::string> way;
  // The codes of the request, and the button that opens the screen.
  const char *request, *open;
  // An object that must not appear after the failure, and one that appears after a retry.
  const char *claim, *truth;
};

void PrintTo(const Screen& screen, std::ostream* out) { *out << screen.name; }

const Screen screens[] = {
    {"Events", {}, "21 0", "eventsBtn", "\"No event is on right now.\"", "EventTile"},
    {"Mail", {}, "18 2", "Mail", "\"You have no mail.\"", "InboxMessageTile"},
    {"Members", {"click guildBtn"}, "11 8", "hall", "GuildMemberTile", "GuildMemberTile"},
    {"Store", {"click guildBtn"}, "11 21", "trading", "\"EMPTY\"", "slot0/costTxt"},
    {"Applicants",
     {"click guildBtn"},
     "11 7",
     "applications",
     "noApplicationsTxt",
     "GuildApplicantTile"},
    {"CompletedRaids", {"click guildBtn"}, "20 6", "portal", "\"STATUS: locked\"", "zone1"},
    {"Raid", {"click guildBtn", "click portal"}, "20 15", "zone1", "\"SUMMON\"", "\"SUMMON\""},
    {"Raids", {"click guildBtn"}, "20 12", "portal", "\"STATUS: available\"", "zone1"},
    {"Ranking",
     {"server score veteran 11 2500", "click eventsBtn",
      "scroll strip EventTile\"Titan Gauntlet\"/enterBtn"},
     "7 2",
     "EventTile\"Titan Gauntlet\"/enterBtn",
     "\"No ranking to show.\"",
     "LeaderboardTile"}};

class FailedRequest : public PlayTest,
                      public testing::WithParamInterface<std::tuple<Screen, bool>> {};

TEST_P(FailedRequest, OffersRetryNotEmptyList) {
  const auto& [screen, lost] = GetParam();
  tellServer(R"(mail veteran {"mes01": "Gift"})");
  game.login("veteran");
  play(screen.way);
  game.wait(1000);
  const Point way = game.aim(screen.open);
  tellServer(lost ? "silence on" : std::string("refuse 147 ") + screen.request);
  game.click(way);
  game.wait(1500);
  EXPECT_FALSE(game.has(screen.claim));
  if (lost) {
    game.wait(60'000);
    tellServer("silence off");
  } else if (game.has("RevampedDialogWindow")) {
    game.click("RevampedDialogWindow/closeBtn");
    game.gone("RevampedDialogWindow");
  }
  game.expect("unreadTxt");
  EXPECT_FALSE(game.has(screen.claim));
  game.click("retryBtn");
  game.expect(screen.truth);
  EXPECT_FALSE(game.has("unreadTxt"));
}

INSTANTIATE_TEST_SUITE_P(, FailedRequest,
                         testing::Combine(testing::ValuesIn(screens), testing::Bool()),
                         [](const auto& info) {
                           return (std::get<1>(info.param) ? "Unanswered" : "Rejected") +
                                  std::string(std::get<0>(info.param).name);
                         });

TEST_F(PlayTest, OutdatedListIsNotShownAfterFailedReload) {
  tellServer(R"(mail veteran {"mes01": "Gift"})");
  play({"login veteran",
        "click Mail",
        "click viewNewBtn",
        "wait 1000",
        "server refuse 147 18 2",
        "click redButton",
        "click RevampedDialogWindow/closeBtn",
        "expect unreadTxt",
        "gone InboxMessageTile",
        "click retryBtn",
        "expect MailWindow You have no mail.",
        "click MailWindow/closeBtn",
        "click guildBtn",
        "click hall",
        "click optionsBtn",
        "click rosterBtn",
        "click GuildRosterWindow/GuildMemberTile#3",
        "server refuse 147 11 8",
        "click kickBtn",
        "click GuildRosterWindow/closeBtn",
        "click GuildOptionsWindow/closeBtn",
        "expect GuildHallWindow/unreadTxt",
        "gone GuildHallWindow/GuildMemberTile",
        "click retryBtn",
        "expect GuildHallWindow/GuildMemberTile"});
}

TEST_F(PlayTest, MissingPermissionOffersNoRetry) {
  play({"server guild veteran MossyPaws 4", "login veteran", "click guildBtn", "click applications",
        "click RevampedDialogWindow/closeBtn", "expect reasonTxt You don't have access to this.",
        "gone retryBtn", "gone unreadTxt", R"(as Hazel ask 11 12 {"cha0": $Juniper, "gui29": 1})",
        "wait 1000", "gone RevampedDialogWindow", "expect reasonTxt", "check",
        "server guild veteran MossyPaws 2", "expect noApplicationsTxt"});
}

TEST_F(PlayTest, GuildListOffersRetry) {
  tellServer("guild veteran none");
  play({"login veteran", "server refuse 147 11 3", "click guildBtn",
        "click RevampedDialogWindow/closeBtn", "expect RevampedGuildJoinWindow/unreadTxt",
        "click retryBtn", R"(expect RevampedGuildJoinTile"MossyPaws")"});
}

// With a normal connection, the circle would only flicker.
TEST_F(PlayTest, LoadingCircleAppearsOnlyForSlowAnswers) {
  tellServer(R"(mail veteran {"mes01": "Gift"})");
  game.login("veteran");
  const auto circle = [&] { return game.find("MailWindow/loadingIcon").alpha(); };
  tellServer("lag 120");
  game.click("Mail");
  EXPECT_FALSE(game.has("InboxMessageTile"));
  for (; !game.has("InboxMessageTile"); game.wait(30)) ASSERT_EQ(circle(), 0);
  game.click("MailWindow/closeBtn");
  tellServer("lag 3000");
  game.click("Mail");
  game.wait(1000);
  EXPECT_EQ(circle(), 1);
}

TEST_F(PlayTest, NextDailyRewardArrivesAtMidnight) {
  play({"server clock 2026-12-27 23:59:40", "login veteran", "click More", "click dailyRewardsBtn",
        "until currentClaimBtn", "click currentClaimBtn", "click RevampedItemListWindow/closeBtn",
        "expect MoreInGameWindow", "audit"});
}

TEST_F(PlayTest, IncompleteAnswerOffersRetryNotEmptyList) {
  play({"login veteran", "click guildBtn", "expect trading"});
  const auto open = [&](const char* way, const DALCAction& action, const char* truth) {
    SCOPED_TRACE(way);
    const Point place = game.aim(way);
    tellServer("silence on");
    game.click(place);
    game.wait(500);
    GuildDALC::parse(ServerObject().setInteger(EsConstants::ACTION_TYPE, action.code));
    tellServer("silence off");
    game.wait(500);
    if (game.has("RevampedDialogWindow")) game.click("RevampedDialogWindow/closeBtn");
    game.click("retryBtn");
    game.expect(truth);
  };
  open("treasury", GuildDALC::GET_TREASURY_INFO, "goldBtn");
  game.click("closeBtn");
  open("trading", GuildDALC::GET_GUILD_STORE_ITEMS, "slot0/costTxt");
  play({"click closeBtn", "click hall", "click optionsBtn"});
  open("rosterBtn", GuildDALC::LOAD_MEMBERS, "GuildRosterWindow/GuildMemberTile");
}

// If the server's update gets lost, players must not have to pay for new stock.
TEST_F(PlayTest, ExpiredStockIsRequestedAgain) {
  game.login("veteran");
  play({"click guildBtn", "click trading", "expect countdownTxt RESETS IN"});
  const std::string left = text("countdownTxt");
  GuildDALC::parse(
      ServerObject()
          .setInteger(EsConstants::ACTION_TYPE, GuildDALC::GET_GUILD_STORE_ITEMS.code)
          .setNumber(EsConstants::GUILD_STORE_EXPIRATION_DATE, ServerPlugin::getDate() + 2000));
  game.wait(10'000);
  EXPECT_EQ(text("countdownTxt").size(), left.size());
}

}  // namespace
