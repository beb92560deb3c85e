// Tests the guild's windows while other members change the guild, and on slow connections.

#include "dalcs/GuildDALC.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/job/Jobs.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/join/RevampedGuildCreateWindow.h"
#include "ui/menu/MenuScreen.h"

namespace {

using Lines = std::vector<std::string>;
using Rank = GuildRankData;

// Makes the player an officer with every right, in a guild led by Petra.
struct Membership : PlayTest {
  Membership() {
    play({R"(as veteran ask 11 10 {"gui20": [], "gui21": [], "gui22": [1, 2, 3, 4, 6, 7]})",
          R"(as veteran ask 11 29 {"cha0": $Petra})", "as veteran leave", "login veteran"});
  }

  void open(const Lines& buttons) {
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(Page::PAGE_GUILD);
    for (const std::string& button : buttons) game.click(button);
    game.wait(600);
  }
  void petra(const std::string& request) { play({"as Petra ask 11 " + request}); }
  void demote() { petra(R"(12 {"cha0": $veteran, "gui29": 2})"); }
  void kick() { petra(R"(12 {"cha0": $veteran, "gui29": 3})"); }
  void crown() { petra(R"(29 {"cha0": $veteran})"); }
  static int stones() {
    return player().getItemQty(CurrencyBook::lookup(CurrencyRef::CURRENCY_GUILD_RESOURCES));
  }
};

const Lines windows[] = {{"hall"},
                         {"hall", "inviteBtn"},
                         {"hall", "optionsBtn"},
                         {"hall", "optionsBtn", "rosterBtn"},
                         {"hall", "optionsBtn", "permissionsBtn"},
                         {"hall", "optionsBtn", "applicationsBtn", "declineAllBtn"},
                         {"hall", "optionsBtn", "recruitmentBtn"},
                         {"hall", "optionsBtn", "leaveBtn"},
                         {"hall", "upgradeBtn"},
                         {"announcements"},
                         {"applications"},
                         {"treasury"},
                         {"trading"}};

}  // namespace

TEST_F(Membership, KickedPlayerReturnsHomeFromAnyWindow) {
  for (const Lines& buttons : windows) {
    SCOPED_TRACE(buttons.back());
    open(buttons);
    kick();
    game.wait(600);
    EXPECT_FALSE(player().guildData());
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    EXPECT_FALSE(DialogManager::hasPopup());
    tellServer("guild veteran Skywardens 2");
    game.wait(100);
  }
  game.check();
}

TEST_F(Membership, AnyWindowShowsNewRank) {
  for (const Lines& buttons : windows)
    for (bool crowned : {false, true}) {
      SCOPED_TRACE(buttons.back() + (crowned ? " made leader" : " demoted"));
      open(buttons);
      crowned ? crown() : demote();
      game.wait(600);
      EXPECT_EQ(playerGuildRank(), crowned ? Rank::RANK_LEADER : Rank::RANK_SOLDIER);
      EXPECT_FALSE(DialogManager::isLoading());
      EXPECT_EQ(game.has("GuildHallWindow"),
                buttons[0] == "hall" && buttons.back() != "upgradeBtn");
      EXPECT_FALSE(game.has(R"(RevampedDialogWindow"permissions")"));
      if (buttons.back() == "optionsBtn") {
        EXPECT_EQ(game.find("leaderBtn").mouseEnabled, crowned);
        EXPECT_EQ(game.find("permissionsBtn").mouseEnabled, crowned);
      }
      if (buttons[0] == "announcements") EXPECT_EQ(game.find("submitBtn").mouseEnabled, crowned);
      tellServer("guild Petra Skywardens 1");
      tellServer("guild veteran Skywardens 2");
      game.wait(100);
    }
  game.check();
}

TEST_F(Membership, ChangesByOthersKeepSelectionAndInput) {
  open({"hall", "optionsBtn", "rosterBtn", R"(GuildMemberTile"Corvin")"});
  petra(R"(12 {"cha0": $Iris, "gui29": 1})");
  petra(R"(16 {"gui42": 1, "gui30": "News"})");
  play({"wait 600", "expect chosenTxt Corvin"});

  open({"announcements"});
  play({"fill announcementTxt Lamps on at eight", "as Fennel ask 11 6 {\"gui0\": 1}"});
  petra(R"(16 {"gui42": 1, "gui30": "Raid at nine!"})");
  play({"click submitBtn", "wait 600"});
  EXPECT_EQ(player().guildData()->announcements, "Lamps on at eight");

  open({"treasury"});
  play({"server lag 500"});
  petra(R"(16 {"gui42": 1, "gui30": "Raid at ten!"})");
  game.wait(700);
  EXPECT_FALSE(DialogManager::isLoading());
  play({"server lag 0"});
}

TEST_F(Membership, DoubleClickAcceptsOnlyOneApplicant) {
  open({"applications"});
  const Point accept = game.aim(R"(GuildApplicantTile"Clover"/acceptBtn)");
  game.click(accept);
  game.wait(150);
  game.click(accept);
  play({"wait 500", "expect roomTxt Members: 10 / 20", R"(click GuildApplicantTile"Odo"/acceptBtn)",
        "expect roomTxt Members: 11 / 20"});
}

TEST_F(Membership, MalformedEntryDoesNotHideOthers) {
  const auto answer = [&](const char* button, const std::string& reply) {
    open({});
    play({"server silence on", std::string("click ") + button, "server push 11 " + reply,
          "server silence off"});
  };
  answer("applications", R"(7 {"gui23": [{"cha0": 8}, {"cha0": 9, "cha1": "Fern", "cha5": 1}]})");
  game.expect(R"(GuildApplicantTile"Fern")");
  answer("hall",
         R"(8 {"gui13": [{"cha0": 8}, )"
         R"({"cha0": 9, "cha1": "Fern", "cha64": true, "gui1": 4, "gui27": 0, "cha65": 0}]})");
  game.expect(R"(GuildMemberTile"Fern")");
}

TEST_F(Membership, LongAnnouncementScrollsAndVisibleOneCountsAsSeen) {
  std::string lines = "stupid";
  for (int i = 0; i < 40; ++i) lines += "\\nx";
  petra(R"(16 {"gui42": 1, "gui30": ")" + lines + "\"}");
  open({"announcements"});
  play({"expect announcementTxt ******", "wheel announcementTxt -3", "wait 600", "check"});
  EXPECT_GT(field("announcementTxt").scrollLine(), 1);

  const auto isSeen = [] {
    return player().guildPlayerData()->lastAnnouncementSeen >=
           player().guildData()->announcementUpdate_DtTm;
  };
  petra(R"(16 {"gui42": 1, "gui30": "Raid at nine!"})");
  play({"expect announcementTxt Raid at nine!", "wait 100"});
  EXPECT_TRUE(isSeen());

  play({"fill announcementTxt Short", "click submitBtn", "wait 100"});
  EXPECT_EQ(player().guildData()->announcements, "Short");
  EXPECT_TRUE(isSeen());
}

TEST_F(Membership, BattleContinuesAfterChangesInGuild) {
  open({"hall"});
  play({"server fight veteran 1 0 3", "until BattleScreen"});
  demote();
  crown();
  game.wait(200);
  EXPECT_EQ(playerGuildRank(), Rank::RANK_LEADER);
  tellServer("guild Petra Skywardens 1");
  kick();
  play({"click autoPlayBtn", "until RevampedVictoryWindow", "repeat nextBtn guildBtn"});
  EXPECT_FALSE(player().guildData());
  play({"click guildBtn", "expect nameBar NO GUILD", "wait 600", "check"});
}

TEST_F(Membership, SimultaneousAnswersAffectRightMembers) {
  open({"hall", "optionsBtn", "rosterBtn"});
  play({"server lag 2000", R"(click GuildMemberTile"Iris")", "click promoteBtn",
        R"(click GuildMemberTile"Corvin")", "server refuse 46 11 12", "click kickBtn",
        "wait 2500"});
  dismiss("permissions");
  game.expect(R"(GuildRosterWindow/GuildMemberTile"Iris"/rankTxt)", "[M]");
  game.expect(R"(GuildRosterWindow/GuildMemberTile"Corvin")");
  game.expect("chosenTxt", "Corvin");  // remains selected for another try

  play({"server lag 0", "as Pip ask 11 6 {\"gui0\": 1}"});
  open({"applications"});
  play({"server lag 2000", R"(click GuildApplicantTile"Odo"/acceptBtn)",
        R"(click GuildApplicantTile"Odo"/acceptBtn)",
        R"(click GuildApplicantTile"Clover"/declineBtn)", "wait 2500",
        R"(gone GuildApplicantTile"Odo")", R"(gone GuildApplicantTile"Clover")",
        R"(expect GuildApplicantTile"Pip")", "gone RevampedDialogWindow",
        "expect roomTxt Members: 10 / 20"});
}

TEST_F(Membership, DoubleClickOnSlowConnectionPromotesOnce) {
  open({"hall", "optionsBtn", "rosterBtn"});
  play({"server lag 400", R"(click GuildMemberTile"Iris")"});
  const Point button = game.aim("promoteBtn");
  game.click(button);
  game.click(button);
  play({"wait 3000", R"(expect GuildMemberTile"Iris"/rankTxt [M])"});
}

TEST_F(Membership, MemberPromotedByTwoOfficersShowsActualRank) {
  open({"hall", "optionsBtn", "rosterBtn", R"(GuildMemberTile"Iris")"});
  petra(R"(12 {"cha0": $Iris, "gui29": 1})");
  play({"click promoteBtn", R"(expect GuildRosterWindow/GuildMemberTile"Iris"/rankTxt [O])"});
}

TEST_F(Membership, EndOfStoryGuildKeepsOpenGuildForm) {
  play({"server set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + 60'000), "restart",
        "login staff", "click guildBtn", "click joinGuildBtn",
        "click RevampedGuildJoinWindow/closeBtn", "expect joinGuildBtn", "click joinGuildBtn",
        "click createBtn", "fill guildNameTxt Night Owls", "skip 70000", "wait 3000",
        "expect guildNameTxt Night Owls", "click RevampedGuildCreateWindow/closeBtn",
        "gone RevampedGuildJoinWindow#2", "click RevampedGuildJoinWindow/closeBtn",
        "expect HomePage"});
}

TEST_F(Membership, RosterRemovesMembersWhoLeave) {
  open({"hall", "optionsBtn", "rosterBtn", R"(GuildMemberTile"Iris")"});
  play({"as Petra ask 11 2", R"(gone GuildRosterWindow/GuildMemberTile"Petra")",
        "expect chosenTxt Iris", "as Iris ask 11 2", "greyed kickBtn"});
}

TEST_F(Membership, FailedAcceptKeepsApplicantInList) {
  open({"applications"});
  refuseNext(game.server(), GuildDALC::RESPOND_APPLICATION, ErrorCode::GUILD_FULL);
  game.click(R"(GuildApplicantTile"Clover"/acceptBtn)");
  dismiss("full");
  play({R"(expect GuildApplicantTile#1"Clover")", "server lag 400",
        R"(as Petra ask 11 11 {"cha0": $Odo, "gui24": false})",
        R"(click GuildApplicantTile"Odo"/acceptBtn)"});
  dismiss("changed in the meantime");
  play({R"(gone GuildApplicantTile"Odo")", R"(click GuildApplicantTile"Clover"/acceptBtn)",
        "expect noApplicationsTxt"});
}

TEST_F(Membership, RemovedApplicantsDisappearDuringSwipe) {
  const char* others[] = {"Marlow", "Tobin", "Lark", "Isolde", "Thorne", "Linnet", "Briar"};
  for (const std::string name : others)
    play({"server guild " + name + " none", "as " + name + R"( ask 11 6 {"gui0": 1})"});
  open({"applications"});
  play({"hold 250 280"});
  for (const std::string name : others) petra(R"(11 {"gui24": false, "cha0": $)" + name + "}");
  play({"move 250 200", "wait 200", "move 250 110", R"(gone GuildApplicantTile"Briar")", "release",
        R"(expect GuildApplicantTile"Odo")"});
}

TEST_F(Membership, SelectedMemberStaysSelectedWhenScrolledAway) {
  for (const char* name : {"Marlow", "Tobin", "Lark", "Isolde", "Thorne"})
    tellServer("guild " + std::string(name) + " Skywardens");
  open({"hall", "optionsBtn", "rosterBtn", R"(GuildRosterWindow/GuildMemberTile"Petra")"});
  play({R"(scroll GuildRosterWindow/RowList GuildMemberTile"Thorne")",
        R"(gone GuildRosterWindow/GuildMemberTile"Petra")",
        R"(as Petra ask 11 12 {"cha0": $Thorne, "gui29": 1})",
        R"(expect GuildRosterWindow/GuildMemberTile"Thorne"/rankTxt [M])",
        "expect chosenTxt Petra"});
}

TEST_F(Membership, DeclineAllRemovesApplicantsUnlessRejected) {
  open({"hall", "optionsBtn", "applicationsBtn", "declineAllBtn"});
  play({"server refuse 46 11 15", "click yesBtn"});
  dismiss("permissions");
  play({R"(expect GuildApplicantTile"Clover")", "click declineAllBtn", "click yesBtn",
        "gone GuildApplicationsWindow", "click applicationsBtn", "expect noApplicationsTxt"});
}

TEST_F(Membership, PlayerCanApplyToGuildThatIsNoLongerOpen) {
  play({"server guild veteran none", "wait 1000", "click guildBtn",
        R"(expect RevampedGuildJoinTile"MossyPaws"/joinBtn)",
        R"(as Hazel ask 11 16 {"gui42": 2, "gui40": false, "gui41": 0})",
        R"(click RevampedGuildJoinTile"MossyPaws"/joinBtn)"});
  dismiss("can't join");
  game.click(R"(RevampedGuildJoinTile"MossyPaws"/applyBtn)");
  dismiss("on its way");
}

TEST_F(Membership, ListsFollowChangesByOtherOfficers) {
  open({"applications"});
  petra(R"(11 {"cha0": $Clover, "gui24": false})");
  game.gone(R"(GuildApplicantTile"Clover")");
  open({"hall", "optionsBtn", "rosterBtn"});
  petra(R"(12 {"cha0": $Iris, "gui29": 1})");
  game.expect(R"(GuildRosterWindow/GuildMemberTile"Iris"/rankTxt)", "[M]");
  tellServer(R"(set Corvin cha1 "Corvinus")");
  petra(R"(12 {"cha0": $Iris, "gui29": 2})");
  game.expect(R"(GuildRosterWindow/GuildMemberTile"Corvinus")");
}

TEST_F(Membership, SavingKeepsChangesByOthers) {
  open({"hall", "optionsBtn", "permissionsBtn", "soldierBtn", R"("Kick")", "officerBtn",
        R"("Promotions")", R"("Promotions")"});
  petra(R"(10 {"gui20": [6], "gui21": [], "gui22": [2, 3, 5, 6]})");
  play({"wait 200", "click saveBtn"});
  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::ElementsAre(6));
  EXPECT_THAT(player().guildData()->permissionsSoldier, testing::ElementsAre(7));
  EXPECT_THAT(player().guildData()->permissionsOfficer, testing::ElementsAre(2, 3, 5, 6));

  open({"hall", "optionsBtn", "recruitmentBtn"});
  petra(R"(16 {"gui42": 2, "gui40": true, "gui41": 2})");
  game.expect("hintTxt", "join at once");
  refuseNext(game.server(), GuildDALC::GUILD_OPTIONS, ErrorCode::GUILD_PERMISSIONS);
  play({R"(click "Open Recruiting")", "click saveBtn"});
  dismiss("permissions");
  game.click("saveBtn");
  dismiss("settings have been saved");
  EXPECT_FALSE(player().guildData()->isOpen);

  // An update that arrives before the answer must not undo the player's choice.
  tellServer("lag 700");
  game.click(R"("Open Recruiting")");
  petra(R"(12 {"cha0": $Iris, "gui29": 1})");
  game.click("saveBtn");
  dismiss("settings have been saved");
  game.expect("hintTxt", "join at once");
}

TEST_F(Membership, FormerMemberCannotBecomeLeader) {
  crown();
  open({"hall", "optionsBtn", "leaderBtn"});
  play({R"(click GuildChangeTile"Petra"/changeBtn)", "as Petra ask 11 2", "click yesBtn"});
  dismiss("changed in the meantime");
  play({"click leaderBtn", R"(expect GuildChangeTile"Iris")", R"(gone GuildChangeTile"Petra")"});
}

TEST_F(Membership, TickedPermissionIsNotGrantedUntilSaved) {
  open({"hall", "optionsBtn", "permissionsBtn", R"("Kick")", R"("Promotions")"});
  refuseNext(game.server(), ErrorCode::GUILD_PERMISSIONS);
  game.click("saveBtn");
  dismiss("permissions");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::IsEmpty());
  play({"click officerBtn", "click memberBtn", "click saveBtn"});
  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::ElementsAre(7, 1));
  EXPECT_THAT(player().guildData()->permissionsOfficer, testing::ElementsAre(1, 2, 3, 4, 6, 7));

  // A server may confirm the change without repeating the permissions.
  play({R"(click "Kick")", "server silence on", "click saveBtn", "server push 11 10 {}"});
  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::ElementsAre(1));
}

TEST_F(Membership, FullAnnouncementKeepsTextAfterTypingAndFailedSave) {
  const std::string full(200, 'a');
  petra(R"(16 {"gui42": 1, "gui30": ")" + full + "\"}");
  open({"announcements", "announcementTxt"});
  game.type("b");
  EXPECT_EQ(text("announcementTxt"), full);
  game.key("BACKSPACE");
  game.expect("counterTxt", "(199/200)");

  play({"server lag 2000"});
  demote();
  play({"click submitBtn", "wait 2500", "server lag 0", "wait 2500"});
  dismiss("permissions");
  game.expect("counterTxt", "(199/200)");
  game.click("GuildAnnouncementsPopup/closeBtn");
  game.click("hall");
}

TEST_F(Membership, SwipeScrollsAnnouncementWithoutSelectingText) {
  std::string lines;
  for (int i = 0; i < 30; ++i) lines += "line\\n";
  petra(R"(16 {"gui42": 1, "gui30": ")" + lines + "\"}");
  play({"restart platform=1", "login veteran"});
  open({"announcements", "announcementTxt"});
  play({"drag announcementTxt 0 -60", "wait 500", "type b", "expect counterTxt (151/200)"});
  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
}

TEST_F(Membership, LeavingGuildForfeitsStonesOnlyIfSuccessful) {
  play({"server give veteran currency 9 40", "restart", "login veteran"});
  const int held = stones();
  refuseNext(game.server(), GuildDALC::GUILD_DISBAND, ErrorCode::NOT_IN_A_GUILD);
  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("not currently in a guild");
  EXPECT_EQ(stones(), held);
  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("You have left");
  EXPECT_EQ(stones(), 0);
  play({"restart", "login veteran"});
  EXPECT_EQ(stones(), 0);
  EXPECT_FALSE(player().guildData());
}

TEST_F(Membership, GuildUpdatesDoNotBlockClicks) {
  open({});
  play({"server lag 200"});
  crown();
  for (int i = 0; i < 20; ++i) {
    game.wait(33);
    EXPECT_FALSE(DialogManager::isLoading());
  }
  EXPECT_EQ(player().guildPlayerData()->rank, Rank::RANK_LEADER);

  play({"server lag 0"});
  for (const char* list : {"hall", "applications"}) {
    open({list});
    const Point view = game.aim("viewBtn");
    petra(R"(16 {"gui42": 1, "gui30": "News"})");
    game.wait(100);
    game.click(view);
    game.expect("CharacterPublicProfileWindow");
  }
}

TEST_F(PlayTest, GuildSearchWorksAgainAfterSwitchingView) {
  play({"server set staff _storyGuildEnds 0", "login staff", "click guildBtn", "click advancedBtn",
        "click placeholderRecruiting/RevampedDropdown", "click \"APPLICATION\"", "click searchBtn",
        R"(expect RevampedGuildJoinTile"NightOwls")", "click basicBtn", "click searchTxt",
        "type moss", "click searchBtn", R"(expect RevampedGuildJoinTile"MossyPaws")",
        "click advancedBtn", "click searchBtn", R"(expect RevampedGuildJoinTile"NightOwls")"});
}

TEST_F(PlayTest, WidestNamesFitInGuildWindows) {
  const auto wide = [](int length) { return '"' + std::string(length, 'W') + '"'; };
  play({R"(as Pip ask 11 1 {"gui3": "WWW", "gui38": "EU", "gui2": )" + wide(20) + "}",
        R"(as Pip ask 11 16 {"gui42": 1, "gui30": )" + wide(200) + "}",
        R"(as Tansy ask 11 6 {"gui0": 6})", "server set Pip cha1 " + wide(45),
        "server set Tansy cha1 " + wide(44), "server set staff _storyGuildEnds 0", "login staff"});
  for (const char* button :
       {"guildBtn", "", "hall", "optionsBtn", "rosterBtn", "GuildRosterWindow/GuildMemberTile",
        "closeBtn", "leaderBtn", "changeBtn", "noBtn", "closeBtn", "closeBtn", "closeBtn",
        "announcements", "closeBtn", "applications"}) {
    *button ? game.click(button) : tellServer("guild staff " + std::string(20, 'W') + " 1");
    game.wait(700);
    EXPECT_THAT(game.flaws(), testing::IsEmpty()) << button;
  }
}

TEST_F(PlayTest, FoundingGuildShowsNoJoinMessageButCountsForQuest) {
  play({"server set staff cha38 [1,2,3,4,5,6,7,8,9,10,11,12,13]", "login staff"});
  ASSERT_EQ(player().jobs()->getActiveJob(14)->progress, 0);
  DialogManager::showDialog(make<RevampedGuildCreateWindow>());
  play({"click guildNameTxt", "type Fox Den", "key TAB", "type FOXY", "click createBtn"});
  game.expect("RevampedDialogWindow", "has been founded");
  EXPECT_EQ(player().guildData()->name, "FoxDen");
  EXPECT_EQ(player().guildData()->initials, "FOX");
  EXPECT_FALSE(game.has("GameNotification"));
  EXPECT_EQ(player().jobs()->getActiveJob(14)->progress, 1);
}
