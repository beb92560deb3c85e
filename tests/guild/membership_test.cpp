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

using namespace EsConstants;
using localserver::Json;
using testing::ElementsAre;

namespace {

using Rank = GuildRankData;
using Buttons = std::vector<std::string>;

// The player is an officer with most permissions, in a guild led by Petra. Clover and Odo have
// applied to it.
struct Membership : PlayTest {
  Membership() {
    makePlayerOfficer();
    game.server().change([this] {
      Json& guild = localserver::Guild::of(game.server(), game.account("Petra")).value().state();
      guild[GUILD_MEMBERPERMISSIONS] = Json::array();
      guild[GUILD_SOLDIERPERMISSIONS] = Json::array();
      guild[GUILD_OFFICERPERMISSIONS] = {
          Rank::PERMISSION_PROMOTIONS,      Rank::PERMISSION_PERMISSIONS,
          Rank::PERMISSION_INVITATIONS,     Rank::PERMISSION_EDIT_MESSAGE,
          Rank::PERMISSION_OPENRECRUITMENT, Rank::PERMISSION_KICK};
    });
    game.login("veteran");
  }

  void makePlayerOfficer() {
    tellServer("guild Petra Skywardens 1");
    tellServer("guild veteran Skywardens 2");
  }

  // Goes to the guild's page and clicks these buttons, one after the other.
  void open(const Buttons& buttons) {
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(Page::PAGE_GUILD);
    for (const std::string& button : buttons) game.click(button);
    game.wait(600);
  }
  void openRoster() { open({"hall", "optionsBtn", "rosterBtn"}); }

  // What Petra does in the meantime
  int idOf(const std::string& name) { return game.account(name).id; }
  void petraChangesRank(const std::string& member, GuildDALC::RankChange change) {
    game.as("Petra").ask(GuildDALC::CHANGE_RANK,
                         {{CHARACTER_ID, idOf(member)}, {GUILD_CHANGERANK, change}});
  }
  void petraMakesPlayerLeader() {
    game.as("Petra").ask(GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, idOf("veteran")}});
  }
  void petraAnnounces(const std::string& text) {
    constexpr int announcement = 1;
    game.as("Petra").ask(GuildDALC::GUILD_OPTIONS,
                         {{GUILD_OPTION, announcement}, {GUILD_ANNOUNCEMENTS, text}});
  }
  void petraDeclines(const std::string& applicant) {
    game.as("Petra").ask(GuildDALC::RESPOND_APPLICATION,
                         {{CHARACTER_ID, idOf(applicant)}, {GUILD_APPLICATIONSRESPONSE, false}});
  }
  void petraLeaves() { game.as("Petra").ask(GuildDALC::GUILD_DISBAND); }
  void applies(const std::string& name) {
    constexpr int skywardens = 1;
    game.as(name).ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, skywardens}});
  }

  static int stones() {
    return player().getItemQty(CurrencyBook::lookup(CurrencyRef::CURRENCY_GUILD_RESOURCES));
  }
};

const Buttons guildWindows[] = {{"hall"},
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

// Changes of the player's rank

TEST_F(Membership, KickedPlayerReturnsHomeFromAnyWindow) {
  for (const Buttons& buttons : guildWindows) {
    SCOPED_TRACE(buttons.back());
    open(buttons);

    petraChangesRank("veteran", GuildDALC::KICK);
    game.wait(600);

    EXPECT_FALSE(player().guildData());
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    EXPECT_FALSE(DialogManager::hasPopup());
    makePlayerOfficer();
    game.wait(100);
  }
  game.check();
}

TEST_F(Membership, WindowsStayOpenWhenRankChanges) {
  for (const Buttons& buttons : guildWindows) {
    SCOPED_TRACE(buttons.back());
    open(buttons);
    const DisplayObject* window = DialogManager::getFrontDialog();

    petraChangesRank("veteran", GuildDALC::DEMOTE);
    game.wait(600);
    EXPECT_EQ(playerGuildRank(), Rank::RANK_SOLDIER);
    EXPECT_EQ(DialogManager::getFrontDialog(), window);

    petraMakesPlayerLeader();
    game.wait(600);
    EXPECT_EQ(playerGuildRank(), Rank::RANK_LEADER);
    EXPECT_EQ(DialogManager::getFrontDialog(), window);

    makePlayerOfficer();
    game.wait(100);
  }
  game.check();
}

TEST_F(Membership, ButtonsFollowRankInOpenWindows) {
  const struct {
    Buttons window, affected;
  } cases[] = {{{"hall", "optionsBtn"}, {"leaderBtn", "permissionsBtn"}},
               {{"announcements"}, {"submitBtn"}}};
  for (const auto& [window, affected] : cases) {
    open(window);
    for (const std::string& button : affected) {
      petraChangesRank("veteran", GuildDALC::DEMOTE);
      game.wait(100);
      EXPECT_FALSE(game.find(button).mouseEnabled) << button;

      petraMakesPlayerLeader();
      game.wait(100);
      EXPECT_TRUE(game.find(button).mouseEnabled) << button;
      makePlayerOfficer();
    }
  }
}

TEST_F(Membership, BattleContinuesAfterKick) {
  open({"hall"});
  tellServer("fight veteran 1 0 3");
  game.until("BattleScreen");

  petraChangesRank("veteran", GuildDALC::KICK);

  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.clickUntil("nextBtn", "guildBtn");
  EXPECT_FALSE(player().guildData());
  game.click("guildBtn");
  game.expect("nameBar", "NO GUILD");
  game.wait(600);
  game.check();
}

// Updates while a window is open

TEST_F(Membership, UpdatesDoNotBlockClicks) {
  for (const char* window : {"hall", "applications"}) {
    open({window});
    const Point viewButton = game.aim("viewBtn");
    tellServer("lag 200");

    petraAnnounces("Raid at nine!");
    for (int frame = 0; frame < 20; ++frame) {
      game.wait(33);
      EXPECT_FALSE(DialogManager::isLoading());
    }

    tellServer("lag 0");
    game.click(viewButton);
    game.expect("CharacterPublicProfileWindow");
  }
}

TEST_F(Membership, MalformedEntryDoesNotHideOthers) {
  const Json malformed = {{CHARACTER_ID, 8}};
  const Json applicant = {{CHARACTER_ID, 9}, {CHARACTER_NAME, "Fern"}, {CHARACTER_LEVEL, 1}};
  Json member = applicant;
  member.update({{CHARACTER_IS_ONLINE, true},
                 {GUILD_RANK, 4},
                 {GUILD_RESOURCES_DONATED, 0},
                 {CHARACTER_LAST_LOGIN_MILLIS, 0}});
  const auto openWithReply = [this](const char* button, const DALCAction& request,
                                    const Json& reply) {
    open({});
    tellServer("silence on");
    game.click(button);
    push(request, reply);
    tellServer("silence off");
  };

  openWithReply("applications", GuildDALC::LOAD_APPLICATIONS,
                {{GUILD_APPLICATIONSOBJ, {malformed, applicant}}});
  game.expect("GuildApplicantTile\"Fern\"");

  openWithReply("hall", GuildDALC::LOAD_MEMBERS, {{GUILD_MEMBERSOBJ, {malformed, member}}});
  game.expect("GuildMemberTile\"Fern\"");
}

// Roster

TEST_F(Membership, RosterKeepsSelectionWhenItIsScrolledAway) {
  for (const char* name : {"Marlow", "Tobin", "Lark", "Isolde", "Thorne"})
    tellServer("guild " + std::string(name) + " Skywardens");
  openRoster();
  game.click("GuildRosterWindow/GuildMemberTile\"Petra\"");
  game.scroll("GuildRosterWindow/RowList", "GuildMemberTile\"Thorne\"");
  game.gone("GuildRosterWindow/GuildMemberTile\"Petra\"");

  petraChangesRank("Thorne", GuildDALC::PROMOTE);

  game.expect("GuildRosterWindow/GuildMemberTile\"Thorne\"/rankTxt", "[M]");
  game.expect("chosenTxt", "Petra");
}

TEST_F(Membership, RosterFollowsChangesByOthers) {
  openRoster();
  game.click("GuildMemberTile\"Iris\"");

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.expect("GuildRosterWindow/GuildMemberTile\"Iris\"/rankTxt", "[M]");

  tellServer("set Corvin cha1 \"Corvinus\"");
  petraAnnounces("News");  // the game loads the list again
  game.expect("GuildRosterWindow/GuildMemberTile\"Corvinus\"");

  petraLeaves();
  game.gone("GuildRosterWindow/GuildMemberTile\"Petra\"");
  game.expect("chosenTxt", "Iris");

  game.as("Iris").ask(GuildDALC::GUILD_DISBAND);
  game.expectGreyed("kickBtn");  // nobody is selected any more
}

TEST_F(Membership, PendingRankChangesAffectRightMembers) {
  openRoster();
  tellServer("lag 2000");

  game.click("GuildMemberTile\"Iris\"");
  game.click("promoteBtn");
  game.click("GuildMemberTile\"Corvin\"");
  refuseNext(game.server(), GuildDALC::CHANGE_RANK, ErrorCode::GUILD_PERMISSIONS);
  game.click("kickBtn");
  game.wait(2500);

  dismiss("permissions");
  game.expect("GuildRosterWindow/GuildMemberTile\"Iris\"/rankTxt", "[M]");
  game.expect("GuildRosterWindow/GuildMemberTile\"Corvin\"");
  game.expect("chosenTxt", "Corvin");  // remains selected for another try
}

TEST_F(Membership, DoubleClickOnSlowConnectionPromotesOnce) {
  openRoster();
  tellServer("lag 400");
  game.click("GuildMemberTile\"Iris\"");

  const Point button = game.aim("promoteBtn");
  game.click(button);
  game.click(button);
  game.wait(3000);

  game.expect("GuildMemberTile\"Iris\"/rankTxt", "[M]");
}

TEST_F(Membership, MemberPromotedByTwoOfficersShowsActualRank) {
  openRoster();
  game.click("GuildMemberTile\"Iris\"");

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.click("promoteBtn");

  game.expect("GuildRosterWindow/GuildMemberTile\"Iris\"/rankTxt", "[O]");
}

TEST_F(Membership, FormerMemberCannotBecomeLeader) {
  petraMakesPlayerLeader();
  open({"hall", "optionsBtn", "leaderBtn"});
  game.click("GuildChangeTile\"Petra\"/changeBtn");

  petraLeaves();
  game.click("yesBtn");

  dismiss("changed in the meantime");
  game.click("leaderBtn");
  game.expect("GuildChangeTile\"Iris\"");
  game.gone("GuildChangeTile\"Petra\"");
}

// Applications

TEST_F(Membership, DoubleClickAcceptsOnlyOneApplicant) {
  open({"applications"});

  const Point accept = game.aim("GuildApplicantTile\"Clover\"/acceptBtn");
  game.click(accept);
  game.wait(150);
  game.click(accept);
  game.wait(500);
  game.expect("roomTxt", "Members: 10 / 20");

  game.click("GuildApplicantTile\"Odo\"/acceptBtn");
  game.expect("roomTxt", "Members: 11 / 20");
}

TEST_F(Membership, PendingAnswersAffectRightApplicants) {
  applies("Pip");
  open({"applications"});
  tellServer("lag 2000");

  game.click("GuildApplicantTile\"Odo\"/acceptBtn");
  game.click("GuildApplicantTile\"Odo\"/acceptBtn");
  game.click("GuildApplicantTile\"Clover\"/declineBtn");
  game.wait(2500);

  game.gone("GuildApplicantTile\"Odo\"");
  game.gone("GuildApplicantTile\"Clover\"");
  game.expect("GuildApplicantTile\"Pip\"");
  game.gone("RevampedDialogWindow");
  game.expect("roomTxt", "Members: 10 / 20");
}

TEST_F(Membership, ApplicantCanBeAcceptedAgainAfterError) {
  open({"applications"});
  refuseNext(game.server(), GuildDALC::RESPOND_APPLICATION, ErrorCode::GUILD_FULL);
  game.click("GuildApplicantTile\"Clover\"/acceptBtn");
  dismiss("full");

  game.click("GuildApplicantTile\"Clover\"/acceptBtn");

  game.gone("GuildApplicantTile\"Clover\"");
}

TEST_F(Membership, AcceptingApplicantDeclinedByOthersShowsError) {
  open({"applications"});
  tellServer("lag 400");

  petraDeclines("Odo");
  game.click("GuildApplicantTile\"Odo\"/acceptBtn");  // the game doesn't know it yet

  dismiss("changed in the meantime");
  game.gone("GuildApplicantTile\"Odo\"");
}

TEST_F(Membership, RemovedApplicantsDisappearDuringSwipe) {
  const char* applicants[] = {"Marlow", "Tobin", "Lark", "Isolde", "Thorne", "Linnet", "Briar"};
  for (const std::string name : applicants) {
    tellServer("guild " + name + " none");
    applies(name);
  }
  open({"applications"});

  game.hold(Point{250, 280});
  for (const char* name : applicants) petraDeclines(name);
  game.move(Point{250, 200});
  game.wait(200);
  game.move(Point{250, 110});

  game.gone("GuildApplicantTile\"Briar\"");
  game.release();
  game.expect("GuildApplicantTile\"Odo\"");
}

TEST_F(Membership, DecliningAllCanBeRepeatedAfterError) {
  open({"hall", "optionsBtn", "applicationsBtn", "declineAllBtn"});
  refuseNext(game.server(), GuildDALC::DECLINE_ALL_APPLICATIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("yesBtn");
  dismiss("permissions");
  game.expect("GuildApplicantTile\"Clover\"");

  game.click("declineAllBtn");
  game.click("yesBtn");

  game.gone("GuildApplicationsWindow");
  game.click("applicationsBtn");
  game.expect("noApplicationsTxt");
}

// Permissions and recruitment

TEST_F(Membership, TickedPermissionIsNotGrantedUntilSaved) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\"", "\"Promotions\""});
  refuseNext(game.server(), ErrorCode::GUILD_PERMISSIONS);
  game.click("saveBtn");
  dismiss("permissions");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::IsEmpty());

  game.click("officerBtn");
  game.click("memberBtn");
  game.click("saveBtn");

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember,
              ElementsAre(Rank::PERMISSION_KICK, Rank::PERMISSION_PROMOTIONS));
}

TEST_F(Membership, SavedPermissionsCountEvenIfReplyDoesNotRepeatThem) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\""});
  tellServer("silence on");

  game.click("saveBtn");
  push(GuildDALC::SAVE_PERMISSIONS);

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_KICK));
}

TEST_F(Membership, SavingPermissionsKeepsThoseChangedByOthers) {
  open({"hall", "optionsBtn", "permissionsBtn", "soldierBtn", "\"Kick\"", "officerBtn"});
  game.click("\"Promotions\"");
  game.click("\"Promotions\"");  // unticked and ticked again, so the officers are unchanged

  game.as("Petra").ask(
      GuildDALC::SAVE_PERMISSIONS,
      {{GUILD_MEMBERPERMISSIONS, {Rank::PERMISSION_OPENRECRUITMENT}},
       {GUILD_SOLDIERPERMISSIONS, Json::array()},
       {GUILD_OFFICERPERMISSIONS, {Rank::PERMISSION_PERMISSIONS, Rank::PERMISSION_RAID_SUMMON}}});
  game.wait(200);
  game.click("saveBtn");

  dismiss("saved");
  const auto guild = player().guildData();
  EXPECT_THAT(guild->permissionsMember, ElementsAre(Rank::PERMISSION_OPENRECRUITMENT));
  EXPECT_THAT(guild->permissionsSoldier, ElementsAre(Rank::PERMISSION_KICK));
  EXPECT_THAT(guild->permissionsOfficer,
              ElementsAre(Rank::PERMISSION_PERMISSIONS, Rank::PERMISSION_RAID_SUMMON));
}

TEST_F(Membership, RecruitmentShowsChangesByOthersAndCanBeSavedAfterError) {
  open({"hall", "optionsBtn", "recruitmentBtn"});
  constexpr int recruitment = 2;
  game.as("Petra").ask(
      GuildDALC::GUILD_OPTIONS,
      {{GUILD_OPTION, recruitment}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 2}});
  game.expect("hintTxt", "join at once");

  refuseNext(game.server(), GuildDALC::GUILD_OPTIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("\"Open Recruiting\"");
  game.click("saveBtn");
  dismiss("permissions");
  game.click("saveBtn");

  dismiss("settings have been saved");
  EXPECT_FALSE(player().guildData()->isOpen);
}

TEST_F(Membership, RecruitmentKeepsUnsavedChoiceWhenOthersChangeGuild) {
  open({"hall", "optionsBtn", "recruitmentBtn"});
  tellServer("lag 700");

  game.click("\"Open Recruiting\"");
  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.click("saveBtn");  // the update arrives before the answer

  dismiss("settings have been saved");
  game.expect("hintTxt", "join at once");
}

// Announcements

TEST_F(Membership, AnnouncementKeepsUnsavedTextWhenOthersChangeGuild) {
  open({"announcements"});
  play({"fill announcementTxt Lamps on at eight"});

  applies("Fennel");
  petraAnnounces("Raid at nine!");
  game.click("submitBtn");
  game.wait(600);

  EXPECT_EQ(player().guildData()->announcements, "Lamps on at eight");
}

TEST_F(Membership, LongAnnouncementCanBeScrolledAndHasNoSwearWords) {
  std::string announcement = "stupid";
  for (int line = 0; line < 40; ++line) announcement += "\nx";
  petraAnnounces(announcement);

  open({"announcements"});
  game.expect("announcementTxt", "******");
  play({"wheel announcementTxt -3"});

  game.wait(600);
  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
  game.check();
}

TEST_F(Membership, AnnouncementCountsAsSeenWhileItsWindowIsOpen) {
  const auto isSeen = [] {
    return player().guildPlayerData()->lastAnnouncementSeen >=
           player().guildData()->announcementUpdate_DtTm;
  };
  open({"announcements"});

  petraAnnounces("Raid at nine!");
  game.expect("announcementTxt", "Raid at nine!");
  game.wait(100);
  EXPECT_TRUE(isSeen());

  play({"fill announcementTxt Short"});
  game.click("submitBtn");
  game.wait(100);
  EXPECT_EQ(player().guildData()->announcements, "Short");
  EXPECT_TRUE(isSeen());
}

TEST_F(Membership, FullAnnouncementAcceptsNoMoreText) {
  const std::string full(200, 'a');
  petraAnnounces(full);
  open({"announcements", "announcementTxt"});

  game.type("b");
  EXPECT_EQ(text("announcementTxt"), full);

  game.key("BACKSPACE");
  game.expect("counterTxt", "(199/200)");
}

TEST_F(Membership, RejectedAnnouncementKeepsTextAndGameOpen) {
  open({"announcements"});
  play({"fill announcementTxt Lamps"});
  tellServer("lag 2000");

  petraChangesRank("veteran", GuildDALC::DEMOTE);  // the game doesn't know it yet
  game.click("submitBtn");
  game.wait(2500);
  tellServer("lag 0");
  game.wait(2500);

  dismiss("permissions");
  EXPECT_EQ(text("announcementTxt"), "Lamps");
  game.click("GuildAnnouncementsPopup/closeBtn");
  game.click("hall");
}

TEST_F(Membership, SwipeOnPhoneScrollsAnnouncementWithoutSelectingText) {
  std::string announcement;
  for (int line = 0; line < 30; ++line) announcement += "line\n";
  petraAnnounces(announcement);
  play({"restart platform=1", "login veteran"});
  open({"announcements", "announcementTxt"});

  play({"drag announcementTxt 0 -60", "wait 500", "type b"});

  game.expect("counterTxt", "(" + std::to_string(announcement.size() + 1) + "/200)");
  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
}

// Leaving, joining and founding

TEST_F(Membership, LeavingGuildForfeitsStonesOnlyIfSuccessful) {
  tellServer("give veteran currency 9 40");
  game.restart();
  game.login("veteran");
  const int held = stones();
  ASSERT_GE(held, 40);

  refuseNext(game.server(), GuildDALC::GUILD_DISBAND, ErrorCode::NOT_IN_A_GUILD);
  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("not currently in a guild");
  EXPECT_EQ(stones(), held);

  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("You have left");
  EXPECT_EQ(stones(), 0);

  game.restart();
  game.login("veteran");
  EXPECT_EQ(stones(), 0);
  EXPECT_FALSE(player().guildData());
}

// The player has no guild, and the visit to the story guild is over.
struct GuildJoinWindow : PlayTest {
  GuildJoinWindow() {
    tellServer("set staff _storyGuildEnds 0");
    game.login("staff");
    game.click("guildBtn");
  }
};

TEST_F(GuildJoinWindow, RepeatsSearchAfterSwitchingView) {
  game.click("advancedBtn");
  game.click("placeholderRecruiting/RevampedDropdown");
  game.click("\"APPLICATION\"");
  game.click("searchBtn");
  game.expect("RevampedGuildJoinTile\"NightOwls\"");

  game.click("basicBtn");
  play({"fill searchTxt moss"});
  game.click("searchBtn");
  game.expect("RevampedGuildJoinTile\"MossyPaws\"");

  game.click("advancedBtn");
  game.click("searchBtn");
  game.expect("RevampedGuildJoinTile\"NightOwls\"");
}

TEST_F(GuildJoinWindow, OffersToApplyIfGuildIsNoLongerOpen) {
  game.expect("RevampedGuildJoinTile\"MossyPaws\"/joinBtn");
  constexpr int recruitment = 2;
  game.as("Hazel").ask(
      GuildDALC::GUILD_OPTIONS,
      {{GUILD_OPTION, recruitment}, {GUILD_OPEN, false}, {GUILD_RECRUITMENT_STARS, 0}});

  game.click("RevampedGuildJoinTile\"MossyPaws\"/joinBtn");
  dismiss("can't join");

  game.click("RevampedGuildJoinTile\"MossyPaws\"/applyBtn");
  dismiss("on its way");
}

// The player is a guest of the story guild for another minute.
struct GuildGuest : PlayTest {
  GuildGuest() {
    tellServer("set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + 60'000));
    game.login("staff");
    game.click("guildBtn");
    game.click("joinGuildBtn");
  }
};

TEST_F(GuildGuest, StaysAfterClosingListOfGuilds) {
  game.click("RevampedGuildJoinWindow/closeBtn");

  game.expect("joinGuildBtn");
}

TEST_F(GuildGuest, CanFinishFoundingGuildAfterEndOfVisit) {
  game.click("createBtn");
  play({"fill guildNameTxt Night Owls"});

  game.skip(70'000);
  game.wait(3000);

  game.expect("guildNameTxt", "Night Owls");
  game.click("RevampedGuildCreateWindow/closeBtn");
  game.gone("RevampedGuildJoinWindow#2");
  game.click("RevampedGuildJoinWindow/closeBtn");
  game.expect("HomePage");
}

TEST_F(PlayTest, FoundingGuildShowsNoJoinMessageButCountsForQuest) {
  constexpr int joinGuild = 14;
  tellServer("set staff cha38 [1,2,3,4,5,6,7,8,9,10,11,12,13]");  // unlocks the quest
  game.login("staff");
  ASSERT_EQ(player().jobs()->getActiveJob(joinGuild)->progress, 0);
  DialogManager::showDialog(make<RevampedGuildCreateWindow>());

  game.click("guildNameTxt");
  game.type("Fox Den");
  game.key("TAB");
  game.type("FOXY");
  game.click("createBtn");

  game.expect("RevampedDialogWindow", "has been founded");
  EXPECT_EQ(player().guildData()->name, "FoxDen");   // spaces are removed
  EXPECT_EQ(player().guildData()->initials, "FOX");  // initials have at most three letters
  EXPECT_FALSE(game.has("GameNotification"));
  EXPECT_EQ(player().jobs()->getActiveJob(joinGuild)->progress, 1);
}

TEST_F(PlayTest, WidestNamesFitInGuildWindows) {
  const std::string guild(20, 'W');
  game.as("Pip").ask(GuildDALC::GUILD_CREATE,
                     {{GUILD_NAME, guild}, {GUILD_INITIALS, "WWW"}, {GUILD_LOCATION, "EU"}});
  constexpr int announcement = 1, newGuild = 6;
  game.as("Pip").ask(GuildDALC::GUILD_OPTIONS,
                     {{GUILD_OPTION, announcement}, {GUILD_ANNOUNCEMENTS, std::string(200, 'W')}});
  game.as("Tansy").ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, newGuild}});
  tellServer("set Pip cha1 " + Json(std::string(45, 'W')).dump());
  tellServer("set Tansy cha1 " + Json(std::string(44, 'W')).dump());
  tellServer("set staff _storyGuildEnds 0");
  game.login("staff");
  const auto clickAndLook = [this](const char* button) {
    game.click(button);
    game.wait(700);
    EXPECT_THAT(game.flaws(), testing::IsEmpty()) << button;
  };

  clickAndLook("guildBtn");  // lists the guilds to join
  tellServer("guild staff " + guild + " 1");
  for (const char* button : {"hall", "optionsBtn", "rosterBtn", "GuildRosterWindow/GuildMemberTile",
                             "closeBtn", "leaderBtn", "changeBtn", "noBtn", "closeBtn", "closeBtn",
                             "closeBtn", "announcements", "closeBtn", "applications"})
    clickAndLook(button);
}

}  // namespace
