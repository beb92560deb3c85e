/*
 * Plays the whole game against a local server to check log-in, log-out, lost connections, changed
 * server data and portals. Each test creates a Driver, reaches the log-in form with startPlaying,
 * and then acts through windows or through the server. The server can be told to stay silent,
 * answer late, refuse a request or drop the connection, which puts the game into states that are
 * otherwise hard to hit. Helpers that end in expectReconnect leave the log-in form open, so
 * several such cases can follow each other in one test.
 */
#include <gmock/gmock.h>

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/TextField.h"
#include "runtime/storage/Files.h"
#include "tests/start/Answering.h"
#include "tools/Driver.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "utility/Format.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::string textOf(const Driver& game, const std::string& path) {
  // The cast to a reference throws if the object at this path isn't a text field, so a wrong path
  // can't pass as an empty text.
  return dynamic_cast<TextField&>(game.find(path)).text();
}

// Leaves the title screen, which leads to the log-in form, or to the main screen if the password is
// stored.
void startPlaying(Driver& game) {
  game.wait(4000);
  game.click("playBtn");
  game.wait(2000);
}

// Types into the selected text field and the ones after it.
void typeIntoFields(Driver& game, const std::vector<std::string>& texts) {
  for (const std::string& text : texts) {
    game.type(text);
    game.key("TAB");
  }
}

void fillLoginForm(Driver& game, const std::string& email, const std::string& password = "pets") {
  // Starting in the password field lets the TAB key select the old e-mail, so that typing replaces
  // it. The form isn't submitted, because callers differ in how they do that.
  game.click("passwordTxt");
  game.key("TAB");  // moves to the e-mail field and selects its text
  game.type(email);
  game.key("TAB");
  game.type(password);
}

// Needs an open log-in form. It doesn't check the outcome, as a new player gets to choose a name
// while others reach the main screen.
void logIn(Driver& game, const std::string& email) {
  fillLoginForm(game, email);
  game.click("loginBtn");
  game.wait(1500);
}

void logOut(Driver& game) {
  // Calls the main screen directly, so the player must be logged in.
  MenuScreen::current()->doLogout();
  game.wait(1500);
}

// Returns how many objects on the screen have this name or class.
int count(const Driver& game, const std::string& name) {
  const std::string tree = game.tree();
  // The spaces make sure that only whole words count: "Project" isn't found within a longer name.
  const std::string word = " " + name + " ";

  int found = 0;
  // The search goes on just one character further, because neighbours may share a space. In " A A
  // " the word " A " is found at 0 and at 2.
  for (auto at = tree.find(word); at != tree.npos; at = tree.find(word, at + 1)) ++found;
  return found;
}

// Checks that a message reports the lost connection and that all other windows are gone.
void expectDisconnected(Driver& game, const std::string& when) {
  game.wait(500);
  // A failed ASSERT leaves only this function. The calling test goes on.
  ASSERT_EQ(count(game, "RevampedDialogWindow"), 1) << when << "\n" << game.tree();
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("RECONNECT")) << when;
  for (const char* gone :
       {"MenuScreen", "RevampedCharacterLoginWindow", "LoadingWindow", "Project"})
    EXPECT_EQ(count(game, gone), 0) << when << "\n" << game.tree();
}

// Checks that the player can reconnect. This opens the log-in form, or the main screen if the
// password is stored.
void expectReconnect(Driver& game, const std::string& when) {
  expectDisconnected(game, when);
  // Read before reconnecting, because it decides which screen the game will open by itself.
  const bool passwordIsStored = !Droskans::SAVE_STATE().password().empty();

  game.click("RevampedDialogWindow/closeBtn");
  game.wait(4000);

  EXPECT_FALSE(game.has("RevampedDialogWindow")) << when << "\n" << game.tree();
  if (passwordIsStored) {
    // There must be exactly one main screen. Logging out then leads to the form, so both ways end
    // at the same point.
    ASSERT_EQ(count(game, "MenuScreen"), 1) << when << "\n" << game.tree();
    logOut(game);
  }
  EXPECT_EQ(count(game, "RevampedCharacterLoginWindow"), 1) << when << "\n" << game.tree();
}

TEST(LogIn, OpensMainScreenOfPlayer) {
  Driver game;
  startPlaying(game);

  logIn(game, "veteran@local.test");

  game.expect("MenuScreen", "5,000,000");  // the veteran's gold
  EXPECT_EQ(Character::current()->name(), "Rowan");
}

TEST(LogIn, AnotherPlayerCanLogInAfterLogOut) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");

  logOut(game);
  EXPECT_FALSE(game.has("MenuScreen"));
  // The form must not show the e-mail of the previous player.
  EXPECT_EQ(textOf(game, "emailTxt"), "");

  logIn(game, "newcomer@local.test");
  EXPECT_EQ(Character::current()->level(), 1) << game.tree();
}

// Checks that something is drawn in the upper left part of the screen.
void expectPicture(Driver& game) {
  constexpr unsigned RGB = 0xFFFFFF, BLACK = 0;
  // The mask removes the alpha channel, since opaque black would otherwise differ from 0. One
  // pixel stands for the whole area.
  EXPECT_NE(game.screenshot()->at(250, 70) & RGB, BLACK) << game.tree();
}

// Plays until this screen appears, and calls `check` for each frame before it.
void checkFramesUntil(Driver& game, const std::string& screen, const std::function<void()>& check) {
  constexpr double FRAME = 34;  // milliseconds
  // Gives up after 100 frames, which is 3.4 seconds. The check comes before the wait, so it also
  // covers the moment right after the click that the caller made.
  for (int i = 0; i < 100 && !game.has(screen); ++i) {
    check();
    game.wait(FRAME);
  }
  EXPECT_TRUE(game.has(screen));
}

TEST(LogIn, ScreenIsNeverBlackDuringLogInAndLogOut) {
  Driver game;
  startPlaying(game);
  fillLoginForm(game, "veteran@local.test");

  game.click("loginBtn");
  checkFramesUntil(game, "MenuScreen", [&] { expectPicture(game); });
  // Lets the main screen settle, so that the second half checks the log-out alone.
  game.wait(2000);

  MenuScreen::current()->doLogout();
  checkFramesUntil(game, "CharacterLoginWindow", [&] { expectPicture(game); });
}

TEST(LogIn, NewPlayerSeesNeitherBlackNorMainScreenBeforeFirstBattle) {
  Driver game;
  startPlaying(game);
  logIn(game, "newcomer@local.test");
  game.click("nameTxt");
  game.type("Fern");

  game.click("saveBtn");

  // Saving the name must lead straight to the battle, so even a single frame with the main screen
  // is a failure.
  checkFramesUntil(game, "BattleScreen", [&] {
    expectPicture(game);
    EXPECT_FALSE(game.has("MenuScreen"));
  });
}

void openAccountForm(Driver& game) {
  game.click("createBtn");
  game.wait(1000);
}

TEST(LogIn, NewAccountStartsGame) {
  Driver game;
  startPlaying(game);
  openAccountForm(game);

  const std::string email = "fern@local.test", password = "leaf";
  game.click("CharacterCreateWindow/emailTxt");
  // The order is that of the fields: e-mail, password, the password again, and the server's admin
  // password.
  typeIntoFields(game, {email, password, password, game.server().settings.adminPassword});
  game.click("CharacterCreateWindow/createBtn");

  game.expect("RevampedCharacterCustomizeWindow");
}

TEST(LogIn, FormStaysFilledDuringMaintenance) {
  Driver game;
  startPlaying(game);
  fillLoginForm(game, "veteran@local.test");
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  game.click("loginBtn");
  game.click("RevampedDialogWindow/closeBtn");

  // Nothing is typed again, so this only succeeds if the form has kept the e-mail and password.
  // Only one request was refused.
  game.click("loginBtn");
  game.wait(2000);

  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
}

TEST(LogIn, WrongPasswordClearsForm) {
  Driver game;
  startPlaying(game);
  fillLoginForm(game, "veteran@local.test", "wrong");
  game.key("ENTER");

  game.expect("RevampedDialogWindow", "password");
  game.click("RevampedDialogWindow/closeBtn");

  EXPECT_EQ(textOf(game, "emailTxt"), "");
  EXPECT_EQ(textOf(game, "passwordTxt"), "");
}

// Leaves the game waiting for the reply to its log-in. The silence covers just this click, so
// later requests in the test are answered.
void logInWithoutAnswer(Driver& game) {
  fillLoginForm(game, "veteran@local.test");
  game.server().control("silence on");
  game.click("loginBtn");
  game.server().control("silence off");
}

void answerLogIn(localserver::Server& server, const localserver::Json& reply) {
  const DALCAction& request = CharacterDALC::LOGIN_EMAIL;
  // Sends the reply as if it answered the log-in. There must be a connected session, or at()
  // throws.
  server.sessions.at(0)->push(request.dalc, request, reply);
}

TEST(LogIn, CanBeRepeatedAfterUnreadableError) {
  Driver game;
  startPlaying(game);
  logInWithoutAnswer(game);

  // The error code can't be converted to a number. The game must still show a message and leave
  // the form usable.
  answerLogIn(game.server(), {{EsConstants::ACTION_ERROR, "not a number"}});
  game.click("RevampedDialogWindow/closeBtn");
  game.click("loginBtn");

  game.expect("MenuScreen");
}

TEST(LogIn, ClosesOpenDialogs) {
  Driver game;
  startPlaying(game);
  fillLoginForm(game, "veteran@local.test");
  // Leave time to open a dialog before the player is logged in.
  game.server().control("lag 300");
  game.key("ENTER");
  DialogManager::showMessage("Left", "open");

  // Longer than the lag of 300, so the reply arrives while the dialog is open and has to close it.
  game.wait(1500);

  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST(LogIn, RememberedPasswordIsUsedAtNextStart) {
  {
    // The block destroys the first game before the second one starts, as if the player had quit
    // and come back.
    Driver game;
    startPlaying(game);
    logIn(game, "veteran@local.test");
    // Store the password as a credential service would.
    Droskans::SAVE_STATE().save("PASSWORD", "pets");
  }
  // The settings must be kept, or the stored password would be gone. With it, startPlaying ends in
  // the main screen without any form.
  Driver game(800, 480, {.keepSettings = true});
  startPlaying(game);
  EXPECT_EQ(Character::current()->name(), "Rowan") << game.tree();
}

// Notes the error reports that the game sends to the server.
class SentErrors {
 public:
  // The notes are static because the transport is a plain function without access to an object.
  // They are cleared here, so that a test sees only its own.
  SentErrors() {
    traces.clear();
    DataAccess::transport = sendAndNote;
  }
  ~SentErrors() { DataAccess::transport = ServerPlugin::send; }

  static inline std::vector<std::string> traces;

 private:
  static void sendAndNote(const ServerObject& request) {
    for (const ServerObject& error : request.getObjects(EsConstants::ERR_LOG_LIST))
      traces.push_back(error.getString(EsConstants::ERR_LOG_STACK_TRACE));
    // The request is still sent, since the game can't open the log-in form without the server's
    // answers.
    ServerPlugin::send(request);
  }
};

// The report must not wait for the log-in, which may cause the next crash.
TEST(LogIn, EarlierCrashIsReportedBeforePlayerLogsIn) {
  Driver game;
  const std::string report = Files::storage("crash");
  Files::write(report, "signal SEGV\n");
  // Declared after the game, so the normal transport is back before the game is destroyed.
  const SentErrors errors;

  startPlaying(game);  // opens the log-in form

  EXPECT_THAT(errors.traces, ElementsAre("signal SEGV\n"));
  EXPECT_FALSE(std::filesystem::exists(report)) << "it would be sent again";
}

void logOutWithoutAnswer(Driver& game) {
  logIn(game, "veteran@local.test");
  game.server().control("silence on");
  MenuScreen::current()->doLogout();
  // Gives the request time to reach the server while it is silent. Without this wait it could be
  // answered after all.
  game.wait(100);
  game.server().control("silence off");
}

void rejectLogOut(Driver& game) {
  logIn(game, "veteran@local.test");
  // Names the action, so that no other request uses up the refusal. The player stays logged in,
  // and closing the message returns to the main screen.
  refuseNext(game.server(), CharacterDALC::LOGOUT, ErrorCode::BAD_CLIENT_DATA);
  MenuScreen::current()->doRelog();
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(500);
}

void dropAndReconnect(Driver& game, const std::string& when) {
  game.server().control("drop");
  expectReconnect(game, when);
}

TEST(LogIn, PlayerCanReconnectBeforeLogIn) {
  Driver game;
  startPlaying(game);
  // Every case starts at the log-in form, where the reconnection before it has ended.
  dropAndReconnect(game, "at the log-in form");

  openAccountForm(game);
  dropAndReconnect(game, "while an account is being created");

  logInWithoutAnswer(game);
  dropAndReconnect(game, "while the player's record is loading");
}

TEST(LogIn, PlayerCanReconnectAfterLogIn) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  dropAndReconnect(game, "in the main screen");

  logOutWithoutAnswer(game);
  dropAndReconnect(game, "while logging out");

  rejectLogOut(game);
  dropAndReconnect(game, "after a rejected log-out");
}

TEST(LogIn, ConnectionMayDropAgainWhileReconnecting) {
  Driver game;
  startPlaying(game);
  game.server().control("drop");
  expectDisconnected(game, "at the log-in form");

  // The silence holds the new connection halfway, so that it can be dropped there. It has to end
  // before expectReconnect, whose own attempt needs answers.
  game.server().control("silence on");
  game.click("\"Reconnect\"");
  game.wait(300);  // the game connects, but the server doesn't answer
  game.server().control("drop");
  game.server().control("silence off");

  expectReconnect(game, "while reconnecting");
}

// Connects to the server, but doesn't read its first answer yet.
void connectWithoutReading(Driver& game) {
  game.click("playBtn");
  const auto isConnected = [] { return ServerPlugin::engine().connected(); };
  // Polls in steps of 10 milliseconds for at most a second and stops as soon as the connection
  // exists, which leaves the first answer unread.
  for (int i = 0; i < 100 && !isConnected(); ++i) game.wait(10);
  ASSERT_TRUE(isConnected());
}

TEST(LogIn, ConnectionMayDropBeforeAnswerIsRead) {
  Driver game;
  connectWithoutReading(game);

  game.server().control("drop");

  expectReconnect(game, "before the answer is read");
}

// Several parts of the game may notice that the connection is lost.
TEST(LogIn, LostConnectionIsReportedOnlyOnce) {
  Driver game;
  startPlaying(game);
  game.server().control("drop");
  game.expect("RevampedDialogWindow", "Reconnect");
  const std::string firstMessage = textOf(game, "descTxt");

  // Reports the same loss a second time. The dialog must keep the text of the first report.
  Droskans::doConnectionClosed("another message");

  EXPECT_EQ(textOf(game, "descTxt"), firstMessage);
}

TEST(LogIn, SilentServerTimesOutAfterOneMinute) {
  Driver game;
  game.wait(4000);
  game.server().control("silence on");
  game.click("playBtn");

  // One second before the limit nothing may happen. The next two seconds pass it, at 61 seconds
  // after the click.
  game.wait(59'000);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << game.tree();
  game.wait(2000);
  game.server().control("silence off");

  expectReconnect(game, "while logging in to the server");
}

// Differs from logOutWithoutAnswer in calling doRelog, which is meant to log in again after the
// log-out.
void changeAccountWithoutAnswer(Driver& game) {
  logIn(game, "veteran@local.test");
  game.server().control("silence on");
  MenuScreen::current()->doRelog();
  game.wait(100);
  game.server().control("silence off");
}

TEST(LogIn, LeavingAccountTimesOutAfterOneMinute) {
  Driver game;
  startPlaying(game);

  logOutWithoutAnswer(game);
  game.wait(61'000);
  expectReconnect(game, "while logging out");

  changeAccountWithoutAnswer(game);
  game.wait(61'000);
  expectReconnect(game, "while changing the account");
}

// Makes the game load its files from this address.
void setContentUrl(const std::string& address) {
  // Copies the current launch values and changes only the address, so the platform and all other
  // parameters stay the same.
  Launch launch = AppInfo::launch();
  launch.contentUrl = address;
  AppInfo::init(launch);
}

constexpr const char* NOBODY_ANSWERS = "http://127.0.0.1:1/";

TEST(LogIn, TitleScreenWaitsForContentHost) {
  Driver game;
  const std::string workingUrl = AppInfo::contentUrl();
  setContentUrl(NOBODY_ANSWERS);
  game.until("RevampedDialogWindow", "Try Again");

  game.click("\"Try Again\"");
  game.wait(1000);
  game.expect("RevampedDialogWindow", "Try Again");  // still no answer

  // Changing the address while the dialog is open is enough, because each attempt uses the current
  // one.
  setContentUrl(workingUrl);
  game.click("\"Try Again\"");
  game.gone("RevampedDialogWindow");
}

TEST(LogIn, SucceedsOnceServerAddressIsAvailable) {
  Driver game;
  const std::string workingUrl = AppInfo::contentUrl();
  // The title screen needs the content host as well. It has to be loaded before the host
  // disappears, or the test would fail there and not at the server's address.
  game.wait(4000);
  setContentUrl(NOBODY_ANSWERS);
  game.click("playBtn");
  expectDisconnected(game, "without the address of the game server");

  setContentUrl(workingUrl);

  expectReconnect(game, "after the address has become available");
}

TEST(LogIn, SucceedsOnceGameServerRuns) {
  Driver game;
  const std::string workingUrl = AppInfo::contentUrl();
  game.wait(4000);
  // Here the content host does answer, but the address it gives leads nowhere. The failure thus
  // comes one step later than in the test above.
  const Answering host("<server host='127.0.0.1' port='1'/>");  // nobody answers at this port
  setContentUrl(host.address);
  game.click("playBtn");
  expectDisconnected(game, "without a game server");

  setContentUrl(workingUrl);  // contains the port of the running server

  expectReconnect(game, "after the server has started");
}

// The server announces that its data files have changed.
TEST(LogIn, NewServerDataRequiresReconnecting) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");

  pushToAll(game.server(), GameDALC::XML_UPDATE);

  game.expect("RevampedDialogWindow", "There are new things in the game.");
  // The announcement is handled like a lost connection, only with a message of its own.
  expectReconnect(game, "after new data");
}

// Changes the value in the data files that the server changes whenever it has new pictures.
void changeLoadingTag(localserver::StaticData& data) {
  const std::string book = Files::read(Files::project("localserver/data/VariableBook.xml"));
  // Puts a "b" in front of the value, which makes it differ from any earlier one. The file in the
  // project is only read.
  data.put("VariableBook.xml", Util::fillIn(book, "<loadingTag>", "<loadingTag>b"));
}

// New pictures may have the names of old ones.
TEST(LogIn, ForgetsPicturesIfServerHasNewOnes) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  const std::string picture = "zembo_assets/images/dialog/bramblord.png";
  AssetLoader::getDisplayAsset(picture);
  game.wait(500);
  // Makes sure that the picture was cached at all, since the last check would otherwise prove
  // nothing.
  EXPECT_TRUE(AssetLoader::urlIsCached(picture));

  changeLoadingTag(game.server().data);
  // The game gets the data files when it connects, so it notices the new value only after
  // reconnecting.
  dropAndReconnect(game, "after the server has new pictures");

  EXPECT_FALSE(AssetLoader::urlIsCached(picture));
}

// The old offers refer to data files that no longer exist.
TEST(LogIn, NewServerDataRemovesOldOffers) {
  Driver game;
  game.login("veteran");
  // Holds on to this player, so that the last check looks at the same object whatever happens to
  // the current one.
  const Ref<Character> player = Character::current();
  ASSERT_TRUE(player->bundles());

  pushToAll(game.server(), GameDALC::XML_UPDATE);
  game.wait(100);

  EXPECT_FALSE(player->bundles());
}

TEST(LogIn, RejectedLogOutChangesNothing) {
  Driver game;
  startPlaying(game);

  rejectLogOut(game);

  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
}

// data_test.cpp lists the necessary files.
TEST(LogIn, IsImpossibleWithoutNecessaryFile) {
  Driver game;
  // Must come before startPlaying, which fetches the files. The game then reports an error and
  // never offers the form.
  game.server().control("spoil PetBook.xml");

  startPlaying(game);

  EXPECT_FALSE(game.has("RevampedCharacterLoginWindow")) << game.tree();
  game.expect("RevampedDialogWindow", ErrorCode::getErrorMessage(ErrorCode::LOGIN_ERROR));
}

TEST(LogIn, IsPossibleWithoutUnnecessaryFiles) {
  Driver game;
  localserver::StaticData& data = game.server().data;
  const std::string missing;
  data.spoil("LootBook.xml", missing);
  data.spoil("Zone2.xml", missing);
  // Covers a file that arrives but can't be parsed, besides the two that don't arrive.
  data.spoil("BattlefieldUnitBook.xml", "<data");  // isn't valid XML

  startPlaying(game);
  logIn(game, "veteran@local.test");

  game.expect("MenuScreen");
}

TEST(LogIn, StaffSeeDataWarnings) {
  Driver game;
  localserver::Json& veteran = game.account("veteran").state();
  // Both changes to the record must be made before the log-in, which sends it to the game.
  veteran[EsConstants::CHARACTER_ADMIN] = true;
  veteran[EsConstants::SERVER_WARNINGS] = {"The moon is missing"};
  game.server().data.spoil("LootBook.xml", "<data");  // isn't valid XML

  startPlaying(game);
  logIn(game, "veteran@local.test");

  game.expect("ServerWarningsWindow", "The moon is missing");
  // The window combines two sources: warnings from the server's record and those that the game
  // noted while reading the files.
  game.expect("ServerWarningsWindow", "The data file LootBook.xml is left out");
}

// Starts the game on a portal, which logs in this user automatically.
void openPortal(const std::string& gameVersion, const std::string& user = "7") {
  // Replaces the launch values of a game that already runs, so it must be called before the game
  // logs in.
  Launch launch = AppInfo::launch();
  launch.platform = AppInfo::PLATFORM_KONGREGATE;
  launch.userID = user;
  launch.userToken = "secret";
  launch.swfVersion = gameVersion;
  AppInfo::init(launch);
}

TEST(PortalVersion, MustBeThatOfGame) {
  Driver game;
  openPortal("1.2.3");

  startPlaying(game);

  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("REFRESH")) << game.tree();
}

// Players log in automatically. New ones then choose a name.
struct Portal : testing::Test {
  // The member below is created before this body runs, so the game already exists when its launch
  // values are replaced.
  Portal() { openPortal(AppInfo::getVersion()); }

  Driver game;
};

TEST_F(Portal, LogInCanBeRetriedAfterMaintenance) {
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  startPlaying(game);
  game.expect("RevampedDialogWindow", "short break");

  game.click("RevampedDialogWindow/closeBtn");  // logs in again

  game.expect("RevampedCharacterCustomizeWindow");
}

TEST_F(Portal, LogsInNextUserAfterChangingAccount) {
  startPlaying(game);
  const int firstPlayer = Character::current()->id();
  // Changed while the first user is still logged in. The log-in that follows doRelog must use the
  // new id and not the old one.
  openPortal(AppInfo::getVersion(), "8");  // another user of the portal

  MenuScreen::current()->doRelog();
  game.wait(1500);

  game.expect("RevampedCharacterCustomizeWindow");
  EXPECT_NE(Character::current()->id(), firstPlayer);
  EXPECT_FALSE(Droskans::PROJECT()->relog) << "the next log-out would log in again, too";
}

TEST_F(Portal, ShowsLogInFormAfterLogOut) {
  startPlaying(game);
  EXPECT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << "the player is logged in";

  // Unlike doRelog, a plain log-out must not log the portal's user in again.
  logOut(game);

  EXPECT_FALSE(game.has("RevampedCharacterCustomizeWindow"));
  EXPECT_TRUE(game.has("RevampedCharacterLoginWindow"));
}

}  // namespace
