// Tests what screens show if the server rejects their requests, doesn't answer or answers late.

#include <gmock/gmock.h>

#include "dalcs/EventDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "dalcs/LeaderboardDALC.h"
#include "dalcs/MailDALC.h"
#include "es/EsConstants.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildData.h"
#include "tests/SharedServer.h"
#include "tests/guild/SharedGuildGame.h"

namespace {

using namespace EsConstants;
using testing::Not;
using testing::StartsWith;

// The text that a screen shows, next to a button, if a request has failed.
constexpr const char* COULD_NOT_BE_LOADED = "unreadTxt";

// The command that sends a letter to the player.
constexpr const char* SEND_LETTER = R"(mail veteran {"mes01": "Gift"})";

// A page or window that shows the answer to a request.
struct Screen {
  const char* name;
  std::vector<std::string> steps;  // lead from the home page to the button below
  const char* button;              // opens the screen
  DALCAction request;
  const char* mustNotShow;  // would mean that the answer was empty
  const char* afterRetry;   // appears once the request succeeds
};

void PrintTo(const Screen& screen, std::ostream* out) { *out << screen.name; }

const Screen screens[] = {{.name = "Events",
                           .steps = {},
                           .button = "eventsBtn",
                           .request = EventDALC::EVENT_ALL_STATS,
                           .mustNotShow = "\"No event is on right now.\"",
                           .afterRetry = "EventTile"},
                          {.name = "Mail",
                           .steps = {},
                           .button = "Mail",
                           .request = MailDALC::GET_MESSAGES,
                           .mustNotShow = "\"You have no mail.\"",
                           .afterRetry = "InboxMessageTile"},
                          {.name = "Members",
                           .steps = {"click guildBtn"},
                           .button = "hall",
                           .request = GuildDALC::LOAD_MEMBERS,
                           .mustNotShow = "GuildMemberTile",
                           .afterRetry = "GuildMemberTile"},
                          {.name = "Store",
                           .steps = {"click guildBtn"},
                           .button = "trading",
                           .request = GuildDALC::GET_GUILD_STORE_ITEMS,
                           .mustNotShow = "\"EMPTY\"",
                           .afterRetry = "slot0/costTxt"},
                          {.name = "Applicants",
                           .steps = {"click guildBtn"},
                           .button = "applications",
                           .request = GuildDALC::LOAD_APPLICATIONS,
                           .mustNotShow = "noApplicationsTxt",
                           .afterRetry = "GuildApplicantTile"},
                          {.name = "CompletedRaids",
                           .steps = {"click guildBtn"},
                           .button = "portal",
                           .request = GuildRaidDALC::GET_UNIQUE_COMPLETED_GUILD_RAIDS,
                           .mustNotShow = "\"STATUS: locked\"",
                           .afterRetry = "zone1"},
                          {.name = "Raid",
                           .steps = {"click guildBtn", "click portal"},
                           .button = "zone1",
                           .request = GuildRaidDALC::GET_RAID_UPGRADE_DATA,
                           .mustNotShow = "\"SUMMON\"",
                           .afterRetry = "\"SUMMON\""},
                          {.name = "Raids",
                           .steps = {"click guildBtn"},
                           .button = "portal",
                           .request = GuildRaidDALC::GET_ALL_GUILD_ZONE_DATA,
                           .mustNotShow = "\"STATUS: available\"",
                           .afterRetry = "zone1"},
                          {.name = "Ranking",
                           .steps = {"server score veteran 11 2500", "click eventsBtn",
                                     "scroll strip EventTile\"Titan Gauntlet\"/enterBtn"},
                           .button = "EventTile\"Titan Gauntlet\"/enterBtn",
                           .request = LeaderboardDALC::GET_LEADERBOARD,
                           .mustNotShow = "\"No ranking to show.\"",
                           .afterRetry = "LeaderboardTile"}};

class FailedRequest : public SharedGuildGame, public testing::WithParamInterface<Screen> {
 protected:
  FailedRequest() {
    tellServer(SEND_LETTER);
    play(screen.steps);
    game.wait(1000);
  }

  void openScreen() {
    game.click(screen.button);
    game.wait(1500);
    EXPECT_FALSE(game.has(screen.mustNotShow));
  }

  void waitForTimeout() { game.wait(60'000); }

  // Such as "This could not be loaded." instead of "You have no mail."
  void expectFailureMessage() {
    game.expect(COULD_NOT_BE_LOADED);
    EXPECT_FALSE(game.has(screen.mustNotShow));
  }

  const Screen& screen = GetParam();
};

TEST_P(FailedRequest, OffersRetryAfterRejection) {
  refuseNext(game.server(), screen.request, ErrorCode::EVENT_ERROR);
  openScreen();
  game.click("RevampedDialogWindow/closeBtn");  // the error of the server
  expectFailureMessage();

  game.click("retryBtn");

  game.expect(screen.afterRetry);
  EXPECT_FALSE(game.has(COULD_NOT_BE_LOADED));
}

TEST_P(FailedRequest, OffersRetryWithoutAnswer) {
  tellServer("silence on");
  openScreen();
  waitForTimeout();
  expectFailureMessage();

  tellServer("silence off");
  game.click("retryBtn");

  game.expect(screen.afterRetry);
  EXPECT_FALSE(game.has(COULD_NOT_BE_LOADED));
}

INSTANTIATE_TEST_SUITE_P(, FailedRequest, testing::ValuesIn(screens),
                         [](const auto& info) { return std::string(info.param.name); });

// Screens that wait for an answer of the server.
class Loading : public SharedServer {
 protected:
  // Opens the hall of the guild, which lists its members, and in front of it the roster, where the
  // leader can kick them.
  void openHallAndRoster() {
    for (const char* button : {"guildBtn", "hall", "optionsBtn", "rosterBtn"}) game.click(button);
  }
  void kickMember() {
    game.click("GuildRosterWindow/GuildMemberTile#3");  // any member except the player
    game.click("kickBtn");
  }
  void returnToHall() {
    game.click("GuildRosterWindow/closeBtn");
    game.click("GuildOptionsWindow/closeBtn");
  }

  // Lets the stock of the store expire, which normally happens at midnight.
  void letStockExpire() {
    push(GuildDALC::GET_GUILD_STORE_ITEMS,
         {{GUILD_STORE_EXPIRATION_DATE, ServerPlugin::getDate()}});
  }

  // Opens a window, and answers its request with a message that contains no data.
  void openWithoutData(const char* button, const DALCAction& request) {
    const Point place = game.aim(button);
    tellServer("silence on");
    game.click(place);
    game.wait(500);

    GuildDALC::parse(ServerObject().setInteger(ACTION_TYPE, request.code));
    tellServer("silence off");
    game.wait(500);
    if (game.has("RevampedDialogWindow")) game.click("RevampedDialogWindow/closeBtn");
  }
};

// After the player has deleted a message, the game requests the remaining ones.
TEST_F(Loading, FailureHidesOutdatedMail) {
  tellServer(SEND_LETTER);
  game.login("veteran");
  game.click("Mail");
  game.click("viewNewBtn");
  refuseNext(game.server(), MailDALC::GET_MESSAGES, ErrorCode::EVENT_ERROR);

  game.click("redButton");  // deletes the message
  game.click("RevampedDialogWindow/closeBtn");

  game.expect(COULD_NOT_BE_LOADED);
  game.gone("InboxMessageTile");
}

// After the leader has kicked somebody, the game requests the new list of members.
TEST_F(Loading, FailureHidesOutdatedMembersInHall) {
  game.login("veteran");
  openHallAndRoster();
  refuseNext(game.server(), GuildDALC::LOAD_MEMBERS, ErrorCode::EVENT_ERROR);

  kickMember();
  returnToHall();

  game.expect("GuildHallWindow", "This could not be loaded.");
  game.gone("GuildHallWindow/GuildMemberTile");
}

// Opens the applications to a guild as a member who isn't allowed to see them. The game says so in
// a dialog, which the player closes, and then in the window.
class MissingPermission : public SharedServer {
 protected:
  MissingPermission() {
    joinGuildAs(GuildRankData::RANK_MEMBER);
    game.login("veteran");
    game.click("guildBtn");
    game.click("applications");
    game.click("RevampedDialogWindow/closeBtn");
  }

  void joinGuildAs(int rank) { tellServer("guild veteran MossyPaws " + std::to_string(rank)); }

  void promoteAnotherMember() {
    game.as("Hazel").ask(GuildDALC::CHANGE_RANK, {{CHARACTER_ID, game.account("Juniper").id},
                                                  {GUILD_CHANGERANK, GuildDALC::PROMOTE}});
  }
};

TEST_F(MissingPermission, ShowsReasonWithoutRetry) {
  game.expect("reasonTxt", "You don't have access to this.");
  game.gone("retryBtn");
  game.gone("unreadTxt");
}

// After each promotion in the guild, the window requests the applications again.
TEST_F(MissingPermission, IsReportedInDialogOnlyOnce) {
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << "the player hasn't closed it";

  promoteAnotherMember();
  game.wait(1000);

  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST_F(MissingPermission, EndsWithPromotion) {
  joinGuildAs(GuildRankData::RANK_OFFICER);

  game.expect("noApplicationsTxt");
}

TEST_F(Loading, FailureOfGuildListOffersRetry) {
  tellServer("guild veteran none");
  game.login("veteran");
  refuseNext(game.server(), GuildDALC::LOAD_GUILDLIST, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  game.click("RevampedDialogWindow/closeBtn");  // the error of the server
  game.expect(COULD_NOT_BE_LOADED);

  game.click("retryBtn");

  game.expect("RevampedGuildJoinTile\"MossyPaws\"");
}

// If the answer arrives quickly, the circle would only flicker.
TEST_F(Loading, IsShownByCircleAfterMoment) {
  game.login("veteran");
  tellServer("lag 3000");

  game.click("Mail");
  game.wait(100);
  EXPECT_EQ(game.find("MailWindow/loadingIcon").alpha(), 0);

  game.wait(1000);
  EXPECT_EQ(game.find("MailWindow/loadingIcon").alpha(), 1);
}

TEST_F(Loading, TreasuryWithoutDataOffersRetry) {
  game.login("veteran");
  game.click("guildBtn");

  openWithoutData("treasury", GuildDALC::GET_TREASURY_INFO);

  game.click("retryBtn");
  game.expect("goldBtn");
}

TEST_F(Loading, StoreWithoutDataOffersRetry) {
  game.login("veteran");
  game.click("guildBtn");

  openWithoutData("trading", GuildDALC::GET_GUILD_STORE_ITEMS);

  game.click("retryBtn");
  game.expect("slot0/costTxt");
}

TEST_F(Loading, RosterWithoutDataOffersRetry) {
  game.login("veteran");
  game.click("guildBtn");
  game.click("hall");
  game.click("optionsBtn");

  openWithoutData("rosterBtn", GuildDALC::LOAD_MEMBERS);

  game.click("retryBtn");
  game.expect("GuildRosterWindow/GuildMemberTile");
}

// At midnight, the store restocks, and the server sends the new stock. If that message is lost, the
// window has to request the stock.
TEST_F(Loading, IsRepeatedWhenStockExpires) {
  constexpr const char* timeUntilMidnight = "RESETS IN: 11:59";  // tests start at noon
  game.login("veteran");
  game.click("guildBtn");
  game.click("trading");
  game.expect("countdownTxt", timeUntilMidnight);

  letStockExpire();
  EXPECT_THAT(text("countdownTxt"), Not(StartsWith(timeUntilMidnight)));

  game.wait(10'000);
  EXPECT_THAT(text("countdownTxt"), StartsWith(timeUntilMidnight));
}

}  // namespace
