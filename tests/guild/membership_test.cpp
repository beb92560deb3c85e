// Tests the guild's windows while other members change the guild, and on slow connections.

#include "dalcs/GuildDALC.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/job/Jobs.h"
#include "tests/guild/SharedGuildGame.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/join/RevampedGuildCreateWindow.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;
using localserver::Json;
using testing::ElementsAre;

namespace {

using Rank = GuildRankData;
using Buttons = std::vector<std::string>;

constexpr int ANNOUNCEMENT = 1, RECRUITMENT = 2;  // values of GUILD_OPTION

// The player is an officer with most permissions, in a guild led by Petra. Clover and Odo have
// applied to it.
struct Membership : SharedGuildGame {
  static void SetUpTestSuite() {
    SharedGuildGame::SetUpTestSuite();
    makePlayerOfficer();
    shared->server().change(setPermissions);
    rememberServer();
  }

  static void makePlayerOfficer() {
    shared->server().control("guild Petra Skywardens 1");  // the leader
    shared->server().control("guild veteran Skywardens 2");
  }

  static void setPermissions() {
    Json& guild = skywardens().state();
    guild[GUILD_MEMBERPERMISSIONS] = Json::array();
    guild[GUILD_SOLDIERPERMISSIONS] = Json::array();
    guild[GUILD_OFFICERPERMISSIONS] = {
        Rank::PERMISSION_PROMOTIONS,      Rank::PERMISSION_PERMISSIONS,
        Rank::PERMISSION_INVITATIONS,     Rank::PERMISSION_EDIT_MESSAGE,
        Rank::PERMISSION_OPENRECRUITMENT, Rank::PERMISSION_KICK};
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
    game.as("Petra").ask(GuildDALC::GUILD_OPTIONS,
                         {{GUILD_OPTION, ANNOUNCEMENT}, {GUILD_ANNOUNCEMENTS, text}});
  }
  void petraDeclines(const std::string& applicant) {
    game.as("Petra").ask(GuildDALC::RESPOND_APPLICATION,
                         {{CHARACTER_ID, idOf(applicant)}, {GUILD_APPLICATIONSRESPONSE, false}});
  }
  void petraLeaves() { game.as("Petra").ask(GuildDALC::GUILD_DISBAND); }
  void applies(const std::string& name) {
    game.as(name).ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, skywardens().id()}});
  }

  // Expects the roster to list this member with this rank.
  void expectRank(const std::string& member, int rank) {
    game.expect("GuildRosterWindow/GuildMemberTile\"" + member + "\"/rankTxt", Rank::rankTag(rank));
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

// In each window, the player is first an officer, then a soldier, and finally the leader.
TEST_F(Membership, ButtonsFollowRankInOpenWindows) {
  const struct {
    Buttons window;
    const char* buttonForLeader;
  } cases[] = {{{"hall", "optionsBtn"}, "leaderBtn"},
               {{"hall", "optionsBtn"}, "permissionsBtn"},
               {{"announcements"}, "submitBtn"}};
  for (const auto& [window, button] : cases) {
    SCOPED_TRACE(button);
    open(window);

    petraChangesRank("veteran", GuildDALC::DEMOTE);
    game.wait(100);
    EXPECT_FALSE(game.find(button).mouseEnabled);

    petraMakesPlayerLeader();
    game.wait(100);
    EXPECT_TRUE(game.find(button).mouseEnabled);

    makePlayerOfficer();  // for the next case
  }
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
  // Opens a window, and sends this reply instead of the server's own.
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

// Petra is selected at the top of a long list. At its end, a promotion lets the list load again.
TEST_F(Membership, RosterKeepsSelectionWhenItIsScrolledAway) {
  for (const std::string name : {"Marlow", "Tobin", "Lark", "Isolde", "Thorne"})
    tellServer("guild " + name + " Skywardens");
  openRoster();
  game.click("GuildRosterWindow/GuildMemberTile\"Petra\"");
  game.scroll("GuildRosterWindow/RowList", "GuildMemberTile\"Thorne\"");
  game.gone("GuildRosterWindow/GuildMemberTile\"Petra\"");

  petraChangesRank("Thorne", GuildDALC::PROMOTE);

  expectRank("Thorne", Rank::RANK_SOLDIER);
  game.expect("chosenTxt", "Petra");
}

TEST_F(Membership, RosterShowsNewRanksAndNames) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  expectRank("Iris", Rank::RANK_SOLDIER);

  tellServer("set Corvin " + std::string(CHARACTER_NAME) + " \"Corvinus\"");
  petraAnnounces("News");  // lets the list load again
  game.expect("GuildRosterWindow/GuildMemberTile\"Corvinus\"");
}

TEST_F(Membership, RosterKeepsSelectionUntilThatMemberLeaves) {
  openRoster();
  game.click("GuildMemberTile\"Iris\"");

  petraLeaves();
  game.gone("GuildRosterWindow/GuildMemberTile\"Petra\"");
  game.expect("chosenTxt", "Iris");

  game.as("Iris").ask(GuildDALC::GUILD_DISBAND);  // only Iris leaves, because others remain
  game.gone("GuildRosterWindow/GuildMemberTile\"Iris\"");
  game.expectGreyed("kickBtn");
}

// The player promotes Iris, and kicks Corvin before the first answer has arrived. The server
// accepts the promotion, but rejects the kick.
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
  expectRank("Iris", Rank::RANK_SOLDIER);
  game.expect("GuildRosterWindow/GuildMemberTile\"Corvin\"");
  game.expect("chosenTxt", "Corvin");  // remains selected for another try
}

TEST_F(Membership, DoubleClickOnSlowConnectionPromotesOnce) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);
  game.click("GuildMemberTile\"Iris\"");
  tellServer("lag 400");

  const Point button = game.aim("promoteBtn");
  game.click(button);
  game.click(button);
  game.wait(3000);

  expectRank("Iris", Rank::RANK_SOLDIER);  // a second promotion would make her an officer
}

TEST_F(Membership, MemberPromotedByTwoOfficersShowsActualRank) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);
  game.click("GuildMemberTile\"Iris\"");

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.click("promoteBtn");

  expectRank("Iris", Rank::RANK_OFFICER);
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

// The player answers a second applicant before the server's answer about the first has arrived.
TEST_F(Membership, PendingAnswersAffectRightApplicants) {
  applies("Pip");
  open({"applications"});
  tellServer("lag 2000");

  game.click("GuildApplicantTile\"Odo\"/acceptBtn");
  game.click("GuildApplicantTile\"Odo\"/acceptBtn");  // an impatient second click
  game.click("GuildApplicantTile\"Clover\"/declineBtn");
  game.wait(2500);

  game.gone("GuildApplicantTile\"Odo\"");
  game.gone("GuildApplicantTile\"Clover\"");
  game.expect("GuildApplicantTile\"Pip\"");
  game.gone("RevampedDialogWindow");  // no error about the second click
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

// While the player swipes the list, Petra declines seven of its applicants. Only Clover and Odo are
// left.
TEST_F(Membership, RemovedApplicantsDisappearDuringSwipe) {
  const char* applicants[] = {"Marlow", "Tobin", "Lark", "Isolde", "Thorne", "Linnet", "Briar"};
  for (const std::string name : applicants) {
    tellServer("guild " + name + " none");
    applies(name);
  }
  open({"applications"});

  const Point inList{250, 280}, higher{250, 200}, atTop{250, 110};
  game.hold(inList);
  for (const char* name : applicants) petraDeclines(name);
  game.move(higher);
  game.wait(200);
  game.move(atTop);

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
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\""});
  refuseNext(game.server(), GuildDALC::SAVE_PERMISSIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("saveBtn");
  dismiss("permissions");
  EXPECT_THAT(player().guildData()->permissionsMember, testing::IsEmpty());

  game.click("saveBtn");

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_KICK));
}

TEST_F(Membership, TickedPermissionsStayWhilePlayerLooksAtOtherRanks) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\"", "\"Promotions\""});

  game.click("officerBtn");
  game.click("memberBtn");
  game.click("saveBtn");

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember,
              ElementsAre(Rank::PERMISSION_KICK, Rank::PERMISSION_PROMOTIONS));
}

// The test sends the server's reply itself.
TEST_F(Membership, SavedPermissionsCountEvenIfReplyDoesNotRepeatThem) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\""});
  tellServer("silence on");

  game.click("saveBtn");
  push(GuildDALC::SAVE_PERMISSIONS);

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_KICK));
}

// The player changes the soldiers' permissions, while Petra changes those of the other ranks.
TEST_F(Membership, SavingPermissionsKeepsThoseChangedByOthers) {
  open({"hall", "optionsBtn", "permissionsBtn", "soldierBtn", "\"Kick\""});
  game.click("officerBtn");
  game.click("\"Promotions\"");
  game.click("\"Promotions\"");  // undoes the change, so Petra's counts

  const std::vector<int> forRecruits = {Rank::PERMISSION_OPENRECRUITMENT};
  const std::vector<int> forOfficers = {Rank::PERMISSION_PERMISSIONS, Rank::PERMISSION_RAID_SUMMON};
  game.as("Petra").ask(GuildDALC::SAVE_PERMISSIONS, {{GUILD_MEMBERPERMISSIONS, forRecruits},
                                                     {GUILD_SOLDIERPERMISSIONS, Json::array()},
                                                     {GUILD_OFFICERPERMISSIONS, forOfficers}});
  game.wait(200);
  game.click("saveBtn");

  dismiss("saved");
  const auto guild = player().guildData();
  EXPECT_EQ(guild->permissionsMember, forRecruits);
  EXPECT_EQ(guild->permissionsOfficer, forOfficers);
  EXPECT_THAT(guild->permissionsSoldier, ElementsAre(Rank::PERMISSION_KICK));
}

TEST_F(Membership, RecruitmentShowsChangesByOthers) {
  open({"hall", "optionsBtn", "recruitmentBtn"});
  game.expect("hintTxt");
  EXPECT_FALSE(game.has("hintTxt\"join at once\""));

  game.as("Petra").ask(
      GuildDALC::GUILD_OPTIONS,
      {{GUILD_OPTION, RECRUITMENT}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 2}});

  game.expect("hintTxt", "join at once");
}

TEST_F(Membership, RecruitmentCanBeSavedAgainAfterError) {
  open({"hall", "optionsBtn", "recruitmentBtn", "\"Open Recruiting\""});
  refuseNext(game.server(), GuildDALC::GUILD_OPTIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("saveBtn");
  dismiss("permissions");
  EXPECT_FALSE(player().guildData()->isOpen);

  game.click("saveBtn");

  dismiss("settings have been saved");
  EXPECT_TRUE(player().guildData()->isOpen);
}

TEST_F(Membership, RecruitmentKeepsUnsavedChoiceWhenOthersChangeGuild) {
  open({"hall", "optionsBtn", "recruitmentBtn", "\"Open Recruiting\""});

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.wait(100);
  game.click("saveBtn");

  dismiss("settings have been saved");
  EXPECT_TRUE(player().guildData()->isOpen);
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

TEST_F(Membership, SwearWordsInAnnouncementAreHidden) {
  petraAnnounces("stupid raid");

  open({"announcements"});

  game.expect("announcementTxt", "****** raid");
}

TEST_F(Membership, LongAnnouncementCanBeScrolled) {
  std::string announcement;
  for (int line = 0; line < 40; ++line) announcement += "x\n";
  petraAnnounces(announcement);
  open({"announcements"});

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
  EXPECT_EQ(field("announcementTxt").text(), full);

  game.key("BACKSPACE");
  game.expect("counterTxt", "(199/200)");
}

// Most other errors while saving close the game.
TEST_F(Membership, AnnouncementWithoutPermissionKeepsTextAndGameOpen) {
  open({"announcements"});
  play({"fill announcementTxt Lamps"});
  refuseNext(game.server(), GuildDALC::GUILD_OPTIONS, ErrorCode::GUILD_PERMISSIONS);

  game.click("submitBtn");

  dismiss("permissions");
  game.expect("announcementTxt", "Lamps");
  game.click("GuildAnnouncementsPopup/closeBtn");
  game.gone("GuildAnnouncementsPopup");
}

// Leaving, joining and founding

// Has to be the last test of its class, because the stones are gone afterwards.
TEST_F(Membership, LeavingGuildForfeitsStonesOnlyIfSuccessful) {
  const Record<ItemRef> stones = CurrencyBook::lookup(CurrencyRef::CURRENCY_GUILD_RESOURCES);
  const int held = player().getItemQty(stones);
  ASSERT_GT(held, 0);

  refuseNext(game.server(), GuildDALC::GUILD_DISBAND, ErrorCode::NOT_IN_A_GUILD);
  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("not currently in a guild");
  EXPECT_EQ(player().getItemQty(stones), held);

  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});
  dismiss("You have left");
  EXPECT_EQ(player().getItemQty(stones), 0);
  using namespace localserver;
  EXPECT_EQ(countOf(game.account("veteran"), CURRENCY, SPIRIT_STONES), 0) << "on the server";
}

TEST_F(PlayTest, BattleContinuesAfterKickFromGuild) {
  game.login("veteran");
  game.click("guildBtn");
  game.click("hall");
  tellServer("fight veteran 1 0 3");  // at node 3 of the first isle
  game.until("BattleScreen");

  tellServer("guild veteran none");

  game.click("autoPlayBtn");
  game.until("RevampedVictoryWindow");
  game.clickUntil("nextBtn", "guildBtn");
  game.click("guildBtn");
  game.expect("nameBar", "NO GUILD");
  game.check();
}

TEST_F(PlayTest, SwipeOnPhoneScrollsAnnouncementWithoutSelectingText) {
  std::string announcement;
  for (int line = 0; line < 30; ++line) announcement += "line\n";
  game.as("veteran").ask(GuildDALC::GUILD_OPTIONS,
                         {{GUILD_OPTION, ANNOUNCEMENT}, {GUILD_ANNOUNCEMENTS, announcement}});
  game.as("veteran").leave();
  constexpr const char* android = "1";
  game.restart({{"platform", android}});
  game.login("veteran");
  game.click("guildBtn");
  game.click("announcements");
  game.click("announcementTxt");

  play({"drag announcementTxt 0 -60"});
  game.wait(500);
  game.type("b");

  // Typing would have replaced selected text.
  game.expect("counterTxt", "(" + std::to_string(announcement.size() + 1) + "/200)");
  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
}

// The player has no guild, and the visit to the story guild is over.
struct GuildJoinWindow : PlayTest {
  GuildJoinWindow() {
    tellServer("set staff _storyGuildEnds 0");
    game.login("staff");
    game.click("guildBtn");
  }
};

TEST_F(GuildJoinWindow, KeepsFiltersWhilePlayerSearchesByName) {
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
  game.gone("RevampedGuildJoinTile\"MossyPaws\"");
}

TEST_F(GuildJoinWindow, OffersToApplyIfGuildIsNoLongerOpen) {
  game.expect("RevampedGuildJoinTile\"MossyPaws\"/joinBtn");
  game.as("Hazel").ask(
      GuildDALC::GUILD_OPTIONS,
      {{GUILD_OPTION, RECRUITMENT}, {GUILD_OPEN, false}, {GUILD_RECRUITMENT_STARS, 0}});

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
  game.click("createBtn");  // opens a window above the list of guilds
  play({"fill guildNameTxt FoxDen", "fill guildInitialsTxt FOX"});

  game.skip(70'000);  // the visit ends
  game.wait(3000);
  game.gone("RevampedGuildJoinWindow#2");  // no second list of guilds has opened
  game.click("createBtn");                 // founds the guild

  game.expect("RevampedDialogWindow", "has been founded");
}

// The window for founding a guild, opened by a player without one.
struct GuildCreateWindow : PlayTest {
  GuildCreateWindow() {
    // Completing the first quests unlocks the one for joining a guild.
    tellServer("set staff " + std::string(CHARACTER_JOBS_COMPLETE) +
               " [1,2,3,4,5,6,7,8,9,10,11,12,13]");
    game.login("staff");
    DialogManager::showDialog(make<RevampedGuildCreateWindow>());
  }

  void foundGuild(const std::string& name, const std::string& initials) {
    game.click("guildNameTxt");
    game.type(name);
    game.key("TAB");
    game.type(initials);
    game.click("createBtn");
    game.expect("RevampedDialogWindow", "has been founded");
  }
};

TEST_F(GuildCreateWindow, RemovesSpacesAndShortensInitials) {
  foundGuild("Fox Den", "FOXY");

  EXPECT_EQ(player().guildData()->name, "FoxDen");
  EXPECT_EQ(player().guildData()->initials, "FOX");
}

TEST_F(GuildCreateWindow, ShowsNoJoinMessageButCountsForQuest) {
  constexpr int joinGuild = 14;
  ASSERT_EQ(player().jobs()->getActiveJob(joinGuild)->progress, 0);

  foundGuild("Foxes", "FOX");

  EXPECT_FALSE(game.has("GameNotification"));
  EXPECT_EQ(player().jobs()->getActiveJob(joinGuild)->progress, 1);
}

// The guild, its leader Pip and its applicant Tansy have names of only the widest letter.
struct WidestGuildNames : PlayTest {
  WidestGuildNames() {
    const std::string guild(20, 'W');
    constexpr int newGuild = 6;
    Client& pip = game.as("Pip");
    pip.ask(GuildDALC::GUILD_CREATE,
            {{GUILD_NAME, guild}, {GUILD_INITIALS, "WWW"}, {GUILD_LOCATION, "EU"}});
    pip.ask(GuildDALC::GUILD_OPTIONS,
            {{GUILD_OPTION, ANNOUNCEMENT}, {GUILD_ANNOUNCEMENTS, std::string(200, 'W')}});
    game.as("Tansy").ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, newGuild}});
    rename("Pip", std::string(45, 'W'));
    rename("Tansy", std::string(44, 'W'));

    tellServer("set staff _storyGuildEnds 0");  // lets the page list the guilds to join
    game.login("staff");
    game.click("guildBtn");
    expectNoFlaws("list of guilds");
    tellServer("guild staff " + guild + " 1");
  }

  void rename(const std::string& player, const std::string& name) {
    tellServer("set " + player + " " + std::string(CHARACTER_NAME) + " \"" + name + "\"");
  }
  void expectNoFlaws(const std::string& window) {
    game.wait(700);
    EXPECT_THAT(game.flaws(), testing::IsEmpty()) << window;
  }
};

TEST_F(WidestGuildNames, FitInAllWindows) {
  const Buttons windows[] = {
      {"hall"},
      {"hall", "optionsBtn", "rosterBtn", "GuildRosterWindow/GuildMemberTile"},
      {"hall", "optionsBtn", "leaderBtn"},
      {"hall", "optionsBtn", "leaderBtn", "changeBtn"},
      {"announcements"},
      {"applications"}};
  for (const Buttons& buttons : windows) {
    DialogManager::clearDialogs();
    for (const std::string& button : buttons) game.click(button);
    expectNoFlaws(buttons.back());
  }
}

}  // namespace
