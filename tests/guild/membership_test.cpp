// Tests the guild's windows while other members change the guild, and on slow connections.

#include "Droskans.h"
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

// A GUILD_OPTIONS request names one of these and carries the fields that belong to it: the text
// for 1, openness and required stars for 2.
constexpr int ANNOUNCEMENT = 1, RECRUITMENT = 2;  // values of GUILD_OPTION

// In spite of its name, this request deletes the guild only if its last member leaves.
constexpr DALCAction LEAVE_GUILD = GuildDALC::GUILD_DISBAND;

// The player is an officer with most permissions, in a guild led by Petra. Clover and Odo have
// applied to it.
struct Membership : SharedGuildGame {
  // Static, because GoogleTest calls it before it creates any fixture object, so these steps go
  // through shared instead of game. Ranks and permissions are set before rememberServer(), so that
  // the remembered state includes them.
  static void SetUpTestSuite() {
    SharedGuildGame::SetUpTestSuite();
    makePlayerOfficer();
    shared->server().change(setPermissions);
    rememberServer();
  }

  // Besides the first setup, this undoes what the previous pass of a loop has done: a player who
  // was kicked, demoted or made leader is an officer again, and Petra leads the guild again.
  static void makePlayerOfficer() {
    shared->server().control("guild Petra Skywardens 1");  // the leader
    shared->server().control("guild veteran Skywardens 2");
  }

  // Recruits and soldiers start with empty lists. Tests can therefore expect exactly what was
  // ticked, for example only PERMISSION_KICK, and a demotion from officer to soldier takes away
  // every permission the player had.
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
    // Tests call this repeatedly in loops, so dialogs left over from the previous pass must go
    // before the next clicks.
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(Page::PAGE_GUILD);
    for (const std::string& button : buttons) game.click(button);
    // Several tests read the front dialog right after this, so the last click needs time to take
    // effect.
    game.wait(600);
  }
  void openRoster() { open({"hall", "optionsBtn", "rosterBtn"}); }
  void openAsOfficer(const Buttons& buttons) {
    makePlayerOfficer();
    // The rank has been changed on the server. The game needs a moment to learn of it before the
    // buttons are clicked, as some of them depend on the rank.
    game.wait(100);
    open(buttons);
  }

  // Opens a window, and answers its request in place of the server.
  void openWithReply(const char* button, const DALCAction& request, const Json& reply) {
    // The order matters: the page opens while the server still answers, then the server falls
    // silent, and only then does the click send the request. The pushed reply is thus the one that
    // the window gets.
    open({});
    tellServer("silence on");
    game.click(button);
    push(request, reply);
  }
  // Entries in a list of members or applicants
  const Json malformed = {{CHARACTER_ID, 8}};
  // A complete entry, in contrast to the malformed one, which has nothing but an ID. Replies list
  // the malformed entry first, so a reader that gave up at the first bad entry would never reach
  // Fern.
  const Json fern = {{CHARACTER_ID, 9},
                     {CHARACTER_NAME, "Fern"},
                     {CHARACTER_LEVEL, 1},
                     {CHARACTER_IS_ONLINE, true},
                     {CHARACTER_LAST_LOGIN_MILLIS, 0},
                     {GUILD_RANK, Rank::RANK_MEMBER},
                     {GUILD_RESOURCES_DONATED, 0}};

  // Swipes upwards over the list of applicants. The pointer stays pressed.
  void startSwipe() { game.hold(Point{250, 280}); }
  // Together with startSwipe(), this moves the pointer from y = 280 over 200 to 110, which is 170
  // upwards. The caller has to release it.
  void continueSwipe() {
    game.move(Point{250, 200});
    game.wait(200);
    game.move(Point{250, 110});
  }

  // What Petra and others do in the meantime
  int idOf(const std::string& name) { return game.account(name).id; }
  // Promotion, demotion and kick are all the same request and differ only in the value of
  // GUILD_CHANGERANK.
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
  // Lets everybody join without an application.
  void petraOpensGuild() {
    game.as("Petra").ask(
        GuildDALC::GUILD_OPTIONS,
        {{GUILD_OPTION, RECRUITMENT}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 2}});
  }
  void petraDeclines(const std::string& applicant) {
    game.as("Petra").ask(GuildDALC::RESPOND_APPLICATION,
                         {{CHARACTER_ID, idOf(applicant)}, {GUILD_APPLICATIONSRESPONSE, false}});
  }
  // The request holds the lists of all three ranks. Petra sends those of soldiers and officers as
  // the player's game knows them, so that only the recruits' list changes.
  void petraLetsRecruits(int permission) {
    const std::shared_ptr<GuildData> guild = player().guildData();
    game.as("Petra").ask(GuildDALC::SAVE_PERMISSIONS,
                         {{GUILD_MEMBERPERMISSIONS, {permission}},
                          {GUILD_SOLDIERPERMISSIONS, guild->permissionsSoldier},
                          {GUILD_OFFICERPERMISSIONS, guild->permissionsOfficer}});
    // Petra's change has to reach the player's game before the test goes on to save.
    game.wait(200);
  }
  void leaves(const std::string& member) { game.as(member).ask(LEAVE_GUILD); }
  void applies(const std::string& name) {
    game.as(name).ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, skywardens().id()}});
  }
  void leavesGuildAndApplies(const std::string& name) {
    tellServer("guild " + name + " none");
    applies(name);
  }
  void addFiveMembers() {
    for (const std::string name : {"Marlow", "Tobin", "Lark", "Isolde", "Thorne"})
      tellServer("guild " + name + " Skywardens");
  }
  // The new name is sent in quotes. Only the server's data changes here, so a window shows the
  // name once it has loaded its list again.
  void rename(const std::string& name, const std::string& newName) {
    tellServer("set " + name + " " + std::string(CHARACTER_NAME) + " \"" + newName + "\"");
  }

  // Expects the roster to list this member with this rank.
  void expectRank(const std::string& member, int rank) {
    game.expect(inRoster(member) + "/rankTxt", Rank::rankTag(rank));
  }
  // Gives, for example, GuildRosterWindow/GuildMemberTile"Iris". The window is part of the path
  // because the hall lists its members in tiles of the same type.
  static std::string inRoster(const std::string& member) {
    return "GuildRosterWindow/GuildMemberTile\"" + member + "\"";
  }
  static std::string applicant(const std::string& name) {
    return "GuildApplicantTile\"" + name + "\"";
  }
  // Reads the state at this moment, so a test has to give the game time first if a change is still
  // on its way.
  bool isEnabled(const std::string& button) { return game.find(button).mouseEnabled; }
};

// The buttons that lead from the guild's page to each of its windows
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
                                {"trading"},
                                {"training", "slot0"},
                                {"battlefield", "statusTxt"}};

// Changes of the player's rank

TEST_F(Membership, KickedPlayerReturnsHomeFromAnyWindow) {
  for (const Buttons& window : guildWindows) {
    SCOPED_TRACE(window.back());
    // The previous pass ended with the player outside the guild, so each pass has to restore the
    // rank before it can open the next window.
    openAsOfficer(window);

    petraChangesRank("veteran", GuildDALC::KICK);
    game.wait(600);

    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
    EXPECT_FALSE(DialogManager::hasPopup());
  }
}

TEST_F(Membership, WindowsStayOpenAfterDemotion) {
  for (const Buttons& buttons : guildWindows) {
    SCOPED_TRACE(buttons.back());
    openAsOfficer(buttons);
    // Remembers the object itself. A window that was closed and replaced by a new one of the same
    // kind would fail the comparison below.
    const DisplayObject* window = DialogManager::getFrontDialog();

    petraChangesRank("veteran", GuildDALC::DEMOTE);
    game.wait(600);

    // Makes sure that the demotion has arrived. Otherwise the window might have stayed open merely
    // because nothing had happened yet.
    ASSERT_EQ(playerGuildRank(), Rank::RANK_SOLDIER);
    EXPECT_EQ(DialogManager::getFrontDialog(), window);
  }
}

TEST_F(Membership, WindowsStayOpenForNewLeader) {
  for (const Buttons& buttons : guildWindows) {
    SCOPED_TRACE(buttons.back());
    openAsOfficer(buttons);
    const DisplayObject* window = DialogManager::getFrontDialog();

    // This also takes the lead from Petra. The next pass gives it back to her through
    // openAsOfficer().
    petraMakesPlayerLeader();
    game.wait(600);

    ASSERT_EQ(playerGuildRank(), Rank::RANK_LEADER);
    EXPECT_EQ(DialogManager::getFrontDialog(), window);
  }
}

TEST_F(Membership, DemotedPlayerCanNoLongerChangePermissions) {
  open({"hall", "optionsBtn"});
  EXPECT_TRUE(isEnabled("permissionsBtn"));

  // As a soldier, the player falls under the soldiers' list, which is empty, and so loses
  // PERMISSION_PERMISSIONS.
  petraChangesRank("veteran", GuildDALC::DEMOTE);

  game.expectGreyed("permissionsBtn");
}

TEST_F(Membership, OnlyLeaderCanChooseNewLeader) {
  open({"hall", "optionsBtn"});
  EXPECT_FALSE(isEnabled("leaderBtn"));

  petraMakesPlayerLeader();
  // isEnabled() looks only once, so the new rank must have arrived by then.
  game.wait(100);

  EXPECT_TRUE(isEnabled("leaderBtn"));
}

TEST_F(Membership, DemotedPlayerCanNoLongerSaveAnnouncement) {
  open({"announcements"});
  EXPECT_TRUE(isEnabled("submitBtn"));

  petraChangesRank("veteran", GuildDALC::DEMOTE);

  game.expectGreyed("submitBtn");
}

// Updates while a window is open

// The loading window would block the player's clicks.
TEST_F(Membership, UpdatesByOthersShowNoLoadingWindow) {
  // 600 ms leave time for the news of the change to arrive, for the window to ask for its list,
  // and for a loading window to show up if there is one.
  constexpr int lag = 200, longEnough = 3 * lag;
  for (const char* window : {"hall", "applications"}) {
    open({window});
    tellServer("lag " + std::to_string(lag));

    petraAnnounces("Raid at nine!");  // lets the window load its list again

    // Here the result false is the good one: the whole time has passed without a loading window.
    EXPECT_FALSE(game.waitFor(longEnough, DialogManager::isLoading)) << window;
  }
}

TEST_F(Membership, MalformedApplicantDoesNotHideOthers) {
  openWithReply("applications", GuildDALC::LOAD_APPLICATIONS,
                {{GUILD_APPLICATIONSOBJ, {malformed, fern}}});

  game.expect("GuildApplicantTile\"Fern\"");
}

TEST_F(Membership, MalformedMemberDoesNotHideOthers) {
  openWithReply("hall", GuildDALC::LOAD_MEMBERS, {{GUILD_MEMBERSOBJ, {malformed, fern}}});

  game.expect("GuildMemberTile\"Fern\"");
}

// Roster

// Every change of a rank lets the roster load again.
TEST_F(Membership, RosterKeepsSelectionThatIsScrolledAway) {
  addFiveMembers();  // so many that the roster can be scrolled
  openRoster();
  game.click(inRoster("Petra"));
  game.scroll("GuildRosterWindow/RowList", inRoster("Thorne"));
  // Proves that Petra's tile no longer exists. The selection can then survive only if it is kept
  // apart from the tiles.
  game.gone(inRoster("Petra"));

  // Thorne is in the visible part of the roster, so the new rank on that tile shows that the list
  // has been loaded again before the selection is checked.
  petraChangesRank("Thorne", GuildDALC::PROMOTE);
  expectRank("Thorne", Rank::RANK_SOLDIER);

  game.expect("chosenTxt", "Petra");
}

TEST_F(Membership, RosterShowsNewRanksAndNames) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);

  // The renaming comes first, so that the reload caused by Iris's promotion brings both the new
  // name and the new rank.
  rename("Corvin", "Corvinus");
  petraChangesRank("Iris", GuildDALC::PROMOTE);

  expectRank("Iris", Rank::RANK_SOLDIER);
  game.expect(inRoster("Corvinus"));
}

TEST_F(Membership, RosterKeepsSelectionUntilThatMemberLeaves) {
  openRoster();
  game.click(inRoster("Iris"));

  // Petra's departure changes the list around Iris, so a selection remembered by its position
  // could end up on somebody else.
  leaves("Petra");
  game.gone(inRoster("Petra"));
  game.expect("chosenTxt", "Iris");

  leaves("Iris");
  game.gone(inRoster("Iris"));
  // With Iris gone nobody is selected, and the button must not act on whoever has taken her place.
  game.expectGreyed("kickBtn");
}

// The player kicks Corvin before the game knows that Iris has been promoted.
TEST_F(Membership, PendingRankChangesAffectRightMembers) {
  openRoster();
  // With a lag of 2000 ms, all four clicks happen before the first answer arrives. Each request
  // must keep the member who was selected when its button was clicked, or Iris might be kicked
  // instead of Corvin.
  tellServer("lag 2000");

  game.click(inRoster("Iris"));
  game.click("promoteBtn");
  game.click(inRoster("Corvin"));
  game.click("kickBtn");
  game.wait(2500);

  expectRank("Iris", Rank::RANK_SOLDIER);
  game.gone(inRoster("Corvin"));
}

TEST_F(Membership, RejectedKickCanBeRepeated) {
  openRoster();
  game.click(inRoster("Corvin"));
  // Only the next request is refused, so the second click on the same button can succeed.
  refuseNext(game.server(), GuildDALC::CHANGE_RANK, ErrorCode::GUILD_PERMISSIONS);
  game.click("kickBtn");
  dismiss("permissions");

  game.click("kickBtn");  // Corvin is still selected

  game.gone(inRoster("Corvin"));
}

TEST_F(Membership, DoubleClickOnSlowConnectionPromotesOnce) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);
  game.click(inRoster("Iris"));
  tellServer("lag 400");

  // The point is determined once, so both clicks hit the same spot, whatever state the button is
  // in by then. The second one falls within the lag of 400 ms, before the first has been answered.
  const Point button = game.aim("promoteBtn");
  game.click(button);
  game.click(button);
  // Long enough for a second promotion to show, if one had been sent by mistake.
  game.wait(3000);

  expectRank("Iris", Rank::RANK_SOLDIER);  // a second promotion would make her an officer
}

// The first promotion makes a recruit a soldier, and the second one an officer.
TEST_F(Membership, MemberPromotedByTwoPlayersShowsActualRank) {
  openRoster();
  expectRank("Iris", Rank::RANK_MEMBER);
  game.click(inRoster("Iris"));

  petraChangesRank("Iris", GuildDALC::PROMOTE);
  game.click("promoteBtn");

  // The roster may still show a recruit when the player clicks. Counting one rank up from there
  // would give a soldier, so the tile has to follow the rank that the server reports.
  expectRank("Iris", Rank::RANK_OFFICER);
}

TEST_F(Membership, FormerMemberCannotBecomeLeader) {
  // Only a leader can use leaderBtn, so the player has to take over first. Petra stays in the
  // guild and can be chosen as successor.
  petraMakesPlayerLeader();
  open({"hall", "optionsBtn", "leaderBtn"});
  game.click("GuildChangeTile\"Petra\"/changeBtn");

  // She leaves while the question is still open, so the confirmation refers to somebody who is no
  // longer a member.
  leaves("Petra");
  game.click("yesBtn");

  dismiss("changed in the meantime");
  // The list is opened again and must now offer Iris, but no longer Petra.
  game.click("leaderBtn");
  game.expect("GuildChangeTile\"Iris\"");
  game.gone("GuildChangeTile\"Petra\"");
}

// Applications

TEST_F(Membership, DoubleClickAcceptsOnlyOneApplicant) {
  open({"applications"});
  const Point firstAcceptButton = game.aim(applicant("Clover") + "/acceptBtn");

  game.click(firstAcceptButton);
  // Gives the first answer time to arrive and the list time to move up, so that the second click
  // lands on Odo's button. Coming so soon after the first, it must not count.
  game.wait(150);
  game.click(firstAcceptButton);  // Odo takes Clover's place in the list
  game.wait(500);

  game.gone(applicant("Clover"));
  game.expect(applicant("Odo"));
}

// The player answers Clover before the game knows that Odo has been accepted.
TEST_F(Membership, PendingAnswersAffectRightApplicants) {
  // Pip is a third applicant whom nobody answers. If an answer went to the wrong row after the
  // list had moved, Pip could disappear.
  applies("Pip");
  open({"applications"});
  tellServer("lag 2000");

  game.click(applicant("Odo") + "/acceptBtn");
  game.click(applicant("Clover") + "/declineBtn");
  game.wait(2500);

  game.gone(applicant("Odo"));
  game.gone(applicant("Clover"));
  game.expect(applicant("Pip"));
}

TEST_F(Membership, SecondClickOnPendingApplicantShowsNoError) {
  constexpr int lag = 2000;
  open({"applications"});
  tellServer("lag " + std::to_string(lag));

  game.click(applicant("Odo") + "/acceptBtn");
  game.click(applicant("Odo") + "/acceptBtn");
  // 6000 ms with this lag. If the second click had sent a request of its own, its error message
  // would have appeared by then.
  game.wait(3 * lag);  // long enough for the answers to both clicks

  game.gone(applicant("Odo"));
  game.gone("RevampedDialogWindow");
}

TEST_F(Membership, ApplicantCanBeAcceptedAgainAfterError) {
  open({"applications"});
  refuseNext(game.server(), GuildDALC::RESPOND_APPLICATION, ErrorCode::GUILD_FULL);
  game.click(applicant("Clover") + "/acceptBtn");
  dismiss("full");

  // The refusal must leave Clover in the list with a button that works again. The server refuses
  // just one request, so this one goes through.
  game.click(applicant("Clover") + "/acceptBtn");

  game.gone(applicant("Clover"));
}

TEST_F(Membership, AcceptingApplicantDeclinedByOthersShowsError) {
  open({"applications"});
  tellServer("lag 400");

  petraDeclines("Odo");
  game.click(applicant("Odo") + "/acceptBtn");  // the game doesn't know it yet

  dismiss("changed in the meantime");
  game.gone(applicant("Odo"));
}

// Clover and Odo are the first in a long list of applicants.
TEST_F(Membership, DeclinedApplicantsDisappearDuringSwipe) {
  const std::vector<std::string> others = {"Marlow", "Tobin", "Lark", "Isolde", "Thorne", "Briar"};
  // Takes these six out of their guild first and lets them apply afterwards. With Clover and Odo,
  // the list has eight applicants.
  for (const std::string& name : others) leavesGuildAndApplies(name);
  open({"applications"});

  startSwipe();
  // The applicants are declined between pressing and moving, so the list changes while the pointer
  // holds it.
  for (const std::string& name : others) petraDeclines(name);
  continueSwipe();

  // Checked before the release, because the list has to update during the swipe and not just after
  // it. Odo, whom nobody declined, must still be there at the end.
  game.gone(applicant("Briar"));
  game.release();
  game.expect(applicant("Odo"));
}

TEST_F(Membership, DecliningAllCanBeRepeatedAfterError) {
  open({"hall", "optionsBtn", "applicationsBtn", "declineAllBtn"});
  refuseNext(game.server(), GuildDALC::DECLINE_ALL_APPLICATIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("yesBtn");
  dismiss("permissions");

  game.click("declineAllBtn");
  game.click("yesBtn");
  game.gone("GuildApplicationsWindow");

  // Asks the server's own data, since a closed window alone would not prove that the applications
  // are gone.
  EXPECT_THAT(skywardens().applicants(), testing::IsEmpty());
}

// Permissions and recruitment

TEST_F(Membership, PermissionsCanBeSavedAgainAfterError) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\""});
  refuseNext(game.server(), GuildDALC::SAVE_PERMISSIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("saveBtn");
  dismiss("permissions");
  // After a refusal the game's data must be unchanged, although the checkbox in the window stays
  // ticked. The second click on saveBtn relies on that tick.
  EXPECT_THAT(player().guildData()->permissionsMember, testing::IsEmpty());

  game.click("saveBtn");

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_KICK));
}

TEST_F(Membership, TickedPermissionsStayWhilePlayerLooksAtOtherRanks) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\"", "\"Promotions\""});

  game.click("officerBtn");
  // Recruits are the rank that the window shows first, which is why the two ticks above needed no
  // click on memberBtn. Coming back must not load the saved, empty list over them.
  game.click("memberBtn");
  game.click("saveBtn");

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember,
              ElementsAre(Rank::PERMISSION_KICK, Rank::PERMISSION_PROMOTIONS));
}

// The server may confirm the new permissions without repeating them.
TEST_F(Membership, SavedPermissionsCountAfterEmptyReply) {
  open({"hall", "optionsBtn", "permissionsBtn", "\"Kick\""});

  tellServer("silence on");  // the test answers in its place
  game.click("saveBtn");
  // The reply has no content, so the game has to take over the permissions that it sent itself.
  push(GuildDALC::SAVE_PERMISSIONS);

  dismiss("saved");
  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_KICK));
}

// The player changes the permissions of soldiers, while Petra changes those of recruits.
TEST_F(Membership, SavingPermissionsKeepsThoseChangedByOthers) {
  open({"hall", "optionsBtn", "permissionsBtn", "soldierBtn", "\"Kick\""});

  // Saving sends the lists of all ranks. The soldiers' list must come from the player's ticks, but
  // the recruits' list from Petra's change. An old copy of it would be empty and would erase her
  // permission.
  petraLetsRecruits(Rank::PERMISSION_PROMOTIONS);
  game.click("saveBtn");
  dismiss("saved");

  const auto guild = player().guildData();
  EXPECT_THAT(guild->permissionsSoldier, ElementsAre(Rank::PERMISSION_KICK));
  EXPECT_THAT(guild->permissionsMember, ElementsAre(Rank::PERMISSION_PROMOTIONS));
}

TEST_F(Membership, UndoneChangeDoesNotReplacePermissionsSetByOthers) {
  open({"hall", "optionsBtn", "permissionsBtn"});
  game.click("\"Kick\"");
  // The list is now as empty as it was at the beginning, so it must count as unchanged. Saving it
  // as an edit would replace Petra's permission with nothing.
  game.click("\"Kick\"");  // clears the checkbox again

  petraLetsRecruits(Rank::PERMISSION_PROMOTIONS);
  game.click("saveBtn");
  dismiss("saved");

  EXPECT_THAT(player().guildData()->permissionsMember, ElementsAre(Rank::PERMISSION_PROMOTIONS));
}

TEST_F(Membership, RecruitmentShowsChangesByOthers) {
  open({"hall", "optionsBtn", "recruitmentBtn"});
  // Waits for the hint itself first. Without this, the next check could pass just because the
  // window was not there yet.
  game.expect("hintTxt");
  EXPECT_FALSE(game.has("hintTxt\"join at once\""));

  petraOpensGuild();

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

  // The promotion has nothing to do with recruitment, but it updates the guild while the choice is
  // unsaved. If the window then reset its fields, the guild would be saved as closed.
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
  // This changes the very text that the player is editing. The player's unsaved text must stay in
  // the field and win when it is submitted.
  petraAnnounces("Raid at nine!");
  game.click("submitBtn");
  game.wait(600);

  EXPECT_EQ(player().guildData()->announcements, "Lamps on at eight");
}

TEST_F(Membership, SwearWordsInAnnouncementAreHidden) {
  petraAnnounces("stupid raid");

  open({"announcements"});

  // Each letter of the word becomes an asterisk, six for "stupid", and the rest of the text stays
  // readable.
  game.expect("announcementTxt", "****** raid");
}

TEST_F(Membership, LongAnnouncementCanBeScrolled) {
  std::string announcement;
  // 40 lines of two characters make 80, well within the limit of 200, yet too many lines to fit
  // the field.
  for (int line = 0; line < 40; ++line) announcement += "x\n";
  petraAnnounces(announcement);
  open({"announcements"});

  play({"wheel announcementTxt -3"});
  game.wait(600);  // the text moves smoothly

  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
}

// The comparison includes equality: an announcement that was changed at the very moment of the
// last look counts as seen.
bool hasSeenAnnouncement() {
  return player().guildPlayerData()->lastAnnouncementSeen >=
         player().guildData()->announcementUpdate_DtTm;
}

TEST_F(Membership, AnnouncementCountsAsSeenWhileItsWindowIsOpen) {
  open({"announcements"});

  // The new text gets a later time than the one noted when the window was opened, so the window
  // has to note the time again as the text arrives.
  petraAnnounces("Raid at nine!");
  game.expect("announcementTxt", "Raid at nine!");
  game.wait(100);

  EXPECT_TRUE(hasSeenAnnouncement());
}

TEST_F(Membership, OwnAnnouncementCountsAsSeen) {
  open({"announcements"});

  play({"fill announcementTxt Raid at nine!"});
  game.click("submitBtn");
  game.wait(100);

  EXPECT_EQ(player().guildData()->announcements, "Raid at nine!");
  EXPECT_TRUE(hasSeenAnnouncement());
}

TEST_F(Membership, FullAnnouncementAcceptsNoMoreText) {
  const std::string full(200, 'a');
  petraAnnounces(full);
  open({"announcements", "announcementTxt"});

  // The text is full of the letter a, so a b would be noticed even if it replaced a letter instead
  // of being added. Deleting one then shows that the field still accepts editing.
  game.type("b");
  EXPECT_EQ(field("announcementTxt").text(), full);

  game.key("BACKSPACE");
  game.expect("counterTxt", "(199/200)");
}

// Most other errors while saving close the game.
TEST_F(Membership, AnnouncementWithoutPermissionKeepsTextAndGameOpen) {
  bool isClosed = false;
  const auto listener = make<Object>();
  // Closing is reported as an event on the stage, so the test notes it in a flag that it can check
  // after the refused attempt.
  Droskans::STAGE()->on(event::close, listener.get(), [&] { isClosed = true; });
  open({"announcements"});
  play({"fill announcementTxt Lamps"});

  refuseNext(game.server(), GuildDALC::GUILD_OPTIONS, ErrorCode::GUILD_PERMISSIONS);
  game.click("submitBtn");
  dismiss("permissions");

  EXPECT_FALSE(isClosed);
  game.expect("announcementTxt", "Lamps");
}

// Leaving, joining and founding

int ownStones() { return player().getItemQty(CurrencyBook::lookup(localserver::SPIRIT_STONES)); }

// Players lose their spirit stones when they leave a guild.
TEST_F(Membership, FailedAttemptToLeaveGuildCostsNoStones) {
  const int stones = ownStones();
  // With no stones at the beginning, the comparison at the end would hold even if they had been
  // taken away.
  ASSERT_GT(stones, 0);
  // Must come before open(), whose last click already sends the request to leave.
  refuseNext(game.server(), LEAVE_GUILD, ErrorCode::NOT_IN_A_GUILD);

  open({"hall", "optionsBtn", "leaveBtn", "yesBtn"});

  dismiss("not currently in a guild");
  EXPECT_EQ(ownStones(), stones);
}

TEST_F(PlayTest, LeavingGuildForfeitsStones) {
  game.login("veteran");
  ASSERT_GT(ownStones(), 0);

  for (const char* button : {"guildBtn", "hall", "optionsBtn", "leaveBtn", "yesBtn"})
    game.click(button);

  dismiss("You have left");
  EXPECT_EQ(ownStones(), 0);
}

// The player has begun a battle while the guild's page was open.
struct BattleOfMember : PlayTest {
  BattleOfMember() {
    game.login("veteran");
    game.click("guildBtn");
    game.click("hall");
    tellServer("fight veteran 1 0 3");  // at node 3 of the first isle
    game.until("BattleScreen");
  }

  void kickPlayer() { tellServer("guild veteran none"); }
  void winAndLeave() {
    game.click("autoPlayBtn");
    game.until("RevampedVictoryWindow");
    // Several screens may follow the victory, so nextBtn is clicked until the menu with guildBtn
    // is back.
    game.clickUntil("nextBtn", "guildBtn");
  }
};

TEST_F(BattleOfMember, ContinuesAfterKickFromGuild) {
  kickPlayer();

  winAndLeave();

  game.click("guildBtn");
  game.expect("nameBar", "NO GUILD");
}

// The player reads a long announcement on an Android phone.
struct AnnouncementOnPhone : PlayTest {
  AnnouncementOnPhone() {
    std::string announcement;
    // 30 lines of five characters make 150, which stays below the limit of 200 characters.
    for (int line = 0; line < 30; ++line) announcement += "line\n";
    game.as("veteran").ask(GuildDALC::GUILD_OPTIONS,
                           {{GUILD_OPTION, ANNOUNCEMENT}, {GUILD_ANNOUNCEMENTS, announcement}});
    // The announcement was written through a second client with the same account. It leaves before
    // the game logs in as that player.
    game.as("veteran").leave();

    constexpr const char* android = "1";
    game.restart({{"platform", android}});
    game.login("veteran");
    game.click("guildBtn");
    game.click("announcements");
    game.click("announcementTxt");
  }
};

TEST_F(AnnouncementOnPhone, IsScrolledByDraggingInsteadOfSelected) {
  play({"drag announcementTxt 0 -60"});
  game.wait(500);

  EXPECT_GT(field("announcementTxt").scrollLine(), 1);
  EXPECT_FALSE(field("announcementTxt").marked()) << "text has been selected";
}

// The player has no guild, and the visit to the story guild is over.
struct GuildJoinWindow : PlayTest {
  GuildJoinWindow() {
    // An end at time 0 lies in the past, so the guild's page offers the list of guilds to join.
    tellServer("set staff _storyGuildEnds 0");
    game.login("staff");
    game.click("guildBtn");
  }

  // Finds only guilds that demand an application.
  void searchWithFilter() {
    game.click("advancedBtn");
    game.click("placeholderRecruiting/RevampedDropdown");
    game.click("\"APPLICATION\"");
    game.click("searchBtn");
  }
  // Deliberately doesn't choose "APPLICATION" again. The MossyPaws can then be missing from the
  // result only if the window has kept the filter.
  void repeatSearchWithFilter() {
    game.click("advancedBtn");
    game.click("searchBtn");
  }
  void searchByName(const std::string& name) {
    game.click("basicBtn");
    play({"fill searchTxt " + name});
    game.click("searchBtn");
  }

  // From now on, players have to apply to the MossyPaws, who are led by Hazel.
  void closeMossyPaws() {
    game.as("Hazel").ask(
        GuildDALC::GUILD_OPTIONS,
        {{GUILD_OPTION, RECRUITMENT}, {GUILD_OPEN, false}, {GUILD_RECRUITMENT_STARS, 0}});
  }

  static std::string found(const std::string& guild) {
    return "RevampedGuildJoinTile\"" + guild + "\"";
  }
};

// The filter hides the MossyPaws, who let everybody join. A search by name ignores the filter.
TEST_F(GuildJoinWindow, KeepsFilterWhilePlayerSearchesByName) {
  searchWithFilter();
  searchByName("MossyPaws");
  game.expect(found("MossyPaws"));

  repeatSearchWithFilter();

  game.expect(found("NightOwls"));
  game.gone(found("MossyPaws"));
}

// The MossyPaws close their guild while the player looks at it.
TEST_F(GuildJoinWindow, OffersToApplyIfGuildIsNoLongerOpen) {
  // Makes sure that the list was loaded while the guild was still open, so that the click below
  // acts on outdated information.
  game.expect(found("MossyPaws") + "/joinBtn");
  closeMossyPaws();

  game.click(found("MossyPaws") + "/joinBtn");
  dismiss("can't join");

  // The same tile must now have a button to apply, without another search.
  game.click(found("MossyPaws") + "/applyBtn");
  dismiss("on its way");
}

// The player is a guest of the story guild for another minute.
struct GuildGuest : PlayTest {
  GuildGuest() {
    // The time is in milliseconds, so the visit ends 60 seconds from now.
    tellServer("set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + 60'000));
    game.login("staff");
    game.click("guildBtn");
    game.click("joinGuildBtn");
  }

  void waitUntilVisitIsOver() {
    constexpr int longerThanVisit = 70'000;
    // 70 seconds exceed the remaining minute by ten, so the visit is certainly over when the game
    // looks at the time again.
    game.skip(longerThanVisit);
    game.wait(3000);  // the game notices it
  }
};

TEST_F(GuildGuest, StaysAfterClosingListOfGuilds) {
  game.click("RevampedGuildJoinWindow/closeBtn");
  game.wait(600);

  game.expect("joinGuildBtn");  // on the page of the story guild
}

TEST_F(GuildGuest, CanFinishFoundingGuildAfterEndOfVisit) {
  game.click("RevampedGuildJoinWindow/createBtn");
  // The fields are filled in during the visit and submitted after it. Both the window and its
  // contents must survive the change in between.
  play({"fill guildNameTxt FoxDen", "fill guildInitialsTxt FOX"});

  waitUntilVisitIsOver();
  game.click("RevampedGuildCreateWindow/createBtn");

  game.expect("RevampedDialogWindow", "has been founded");
}

// The window for founding a guild, opened by a player without one.
struct GuildCreateWindow : PlayTest {
  GuildCreateWindow() {
    // Completing the first quests unlocks the one for joining a guild.
    tellServer("set staff " + std::string(CHARACTER_JOBS_COMPLETE) +
               " [1,2,3,4,5,6,7,8,9,10,11,12,13]");
    game.login("staff");
    // Opens the window directly, without the guild's page and its list of guilds.
    DialogManager::showDialog(make<RevampedGuildCreateWindow>());
  }

  void foundGuild(const std::string& name, const std::string& initials) {
    game.click("guildNameTxt");
    game.type(name);
    // Moves from the name to the initials by keyboard, so the second text also depends on the
    // order of the fields.
    game.key("TAB");
    game.type(initials);
    game.click("createBtn");
    game.expect("RevampedDialogWindow", "has been founded");
  }
};

TEST_F(GuildCreateWindow, RemovesSpacesAndShortensInitials) {
  // "Fox Den" loses its space and becomes "FoxDen", while "FOXY" is cut to its first three
  // letters.
  foundGuild("Fox Den", "FOXY");

  EXPECT_EQ(player().guildData()->name, "FoxDen");
  EXPECT_EQ(player().guildData()->initials, "FOX");
}

TEST_F(GuildCreateWindow, ShowsNoJoinMessageButCountsForQuest) {
  // The quest that follows the thirteen completed ones. Founding a guild has to raise its progress
  // from 0 to 1, just as joining one would.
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
    // 45 and 44 letters, so that the two names are as wide as possible and still differ.
    rename("Pip", std::string(45, 'W'));
    rename("Tansy", std::string(44, 'W'));

    tellServer("set staff _storyGuildEnds 0");  // lets the page list the guilds to join
    game.login("staff");
    game.click("guildBtn");
    expectNoFlaws("list of guilds");
    // Comes after the check of the list, which is shown only to players without a guild. Rank 1
    // makes the player the leader, who may use leaderBtn.
    tellServer("guild staff " + guild + " 1");
  }

  void rename(const std::string& player, const std::string& name) {
    tellServer("set " + player + " " + std::string(CHARACTER_NAME) + " \"" + name + "\"");
  }
  // Gives the window time to settle before looking for flaws, and names it in the message if there
  // are some.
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
