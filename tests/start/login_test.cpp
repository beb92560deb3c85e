#include <gmock/gmock.h>
#include <httplib.h>
#include <thread>

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/TextField.h"
#include "runtime/storage/Files.h"
#include "tools/Driver.h"
#include "tools/Script.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "utility/Format.h"

using testing::HasSubstr;

namespace {

std::string textOf(const Driver& game, const std::string& path) {
  return dynamic_cast<TextField&>(game.find(path)).text();
}

void startPlaying(Driver& game) {
  game.wait(4000);
  game.click("playBtn");
  game.wait(2000);
}

void enterLogin(Driver& game, const std::string& email) {
  game.click("passwordTxt");
  game.key("TAB");  // moves to the e-mail field and selects its text
  game.type(email);
  game.key("TAB");
  game.type("pets");
}

void logIn(Driver& game, const std::string& email) {
  enterLogin(game, email);
  game.click("loginBtn");
  game.wait(1500);
}

int count(const Driver& game, const std::string& name) {
  const std::string tree = game.tree();
  int found = 0;
  for (auto at = tree.find(" " + name + " "); at != tree.npos;
       at = tree.find(" " + name + " ", at + 1))
    ++found;
  return found;
}

// Checks that a message reports the lost connection and that all other windows are gone.
void expectDisconnected(Driver& game, const std::string& when) {
  game.wait(500);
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
  const bool known = !Droskans::SAVE_STATE().password().empty();
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(4000);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << when << "\n" << game.tree();
  if (known) {
    ASSERT_EQ(count(game, "MenuScreen"), 1) << when << "\n" << game.tree();
    MenuScreen::current()->doLogout();
    game.wait(1500);
  }
  EXPECT_EQ(count(game, "RevampedCharacterLoginWindow"), 1) << when << "\n" << game.tree();
}

TEST(LogIn, LeadsToMainScreenAndBack) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  EXPECT_EQ(Character::current()->name(), "Rowan") << game.tree();
  EXPECT_THAT(game.tree("MenuScreen"), HasSubstr("'5,000,000'"));

  MenuScreen::current()->doLogout();
  game.wait(1500);
  EXPECT_FALSE(game.has("MenuScreen"));
  EXPECT_EQ(textOf(game, "emailTxt"), "");
  logIn(game, "newcomer@local.test");
  EXPECT_EQ(Character::current()->level(), 1) << game.tree();
}

TEST(LogIn, ScreenIsNeverBlack) {
  Driver game;
  const auto expectPicturesUntil = [&game](const std::string& screen) {
    for (int i = 0; !game.has(screen) && i < 100; ++i, game.wait(34)) {
      EXPECT_NE(game.screenshot()->at(250, 70) & 0xFFFFFF, 0u) << i << "\n" << game.tree();
      if (screen == "BattleScreen")
        EXPECT_FALSE(game.has("MenuScreen")) << "the main screen appeared briefly";
    }
    EXPECT_TRUE(game.has(screen));
  };
  startPlaying(game);
  enterLogin(game, "veteran@local.test");
  game.click("loginBtn");
  expectPicturesUntil("MenuScreen");
  game.wait(2000);
  MenuScreen::current()->doLogout();
  expectPicturesUntil("CharacterLoginWindow");

  logIn(game, "newcomer@local.test");
  game.click("nameTxt");
  game.type("Fern");
  game.click("saveBtn");
  expectPicturesUntil("BattleScreen");
}

TEST(LogIn, NewAccountStartsGame) {
  Driver game;
  startPlaying(game);
  game.click("createBtn");
  game.wait(1000);
  const std::vector<std::string> texts = {"fern@local.test", "leaf", "leaf",
                                          game.server().settings.adminPassword};
  for (const std::string& text : texts) {
    if (text == "fern@local.test") game.click("CharacterCreateWindow/emailTxt");
    game.type(text);
    game.key("TAB");
  }
  game.click("CharacterCreateWindow/createBtn");
  game.wait(1500);
  EXPECT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << game.tree();
}

TEST(LogIn, OnlyWrongPasswordClearsForm) {
  Driver game;
  startPlaying(game);
  enterLogin(game, "veteran@local.test");
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  game.click("loginBtn");
  game.click("RevampedDialogWindow/closeBtn");
  game.click("loginBtn");
  game.wait(2000);
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
  MenuScreen::current()->doLogout();
  game.wait(1500);
  game.click("emailTxt");
  game.type("veteran@local.test");
  game.key("TAB");
  game.type("pet");
  game.key("ENTER");
  game.wait(1000);
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("password"));
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(1000);
  logIn(game, "veteran@local.test");
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
}

TEST(LogIn, UnreadableErrorLeavesFormUsable) {
  Driver game;
  startPlaying(game);
  enterLogin(game, "veteran@local.test");
  game.server().control("silence on");
  game.key("ENTER");
  game.server().sessions.at(0)->push(2, 2, {{"act1", "seven"}});
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_NO_THROW(game.aim("loginBtn"));
}

TEST(LogIn, ClosesOpenDialogs) {
  Driver game;
  startPlaying(game);
  enterLogin(game, "veteran@local.test");
  Script(game).run("server lag 300");
  game.key("ENTER");
  DialogManager::showMessage("Left", "open");
  game.wait(1500);
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST(LogIn, RememberedPasswordIsUsedAtNextStart) {
  {
    Driver game;
    startPlaying(game);
    logIn(game, "veteran@local.test");
    // Store the password as a credential service would.
    Droskans::SAVE_STATE().save("PASSWORD", "pets");
  }
  Driver game(800, 480, {.keepSettings = true});
  startPlaying(game);
  EXPECT_EQ(Character::current()->name(), "Rowan") << game.tree();
}

// Crashes must be reported before the player logs in, because logging in may cause the next crash.
TEST(LogIn, EarlierCrashIsReportedFirst) {
  Driver game;
  Files::write(Files::storage("crash"), "signal SEGV\n");
  startPlaying(game);
  EXPECT_TRUE(game.has("RevampedCharacterLoginWindow"));
  EXPECT_FALSE(std::filesystem::exists(Files::storage("crash")));
}

// Stages of logging in, each with a function that gets there from the log-in form.
const struct {
  const char* name;
  void (*go)(Driver& game);
} steps[] = {
    {"at the log-in form", [](Driver&) {}},
    {"while an account is being created",
     [](Driver& game) {
       game.click("createBtn");
       game.wait(1000);
     }},
    {"while the player's record is loading",
     [](Driver& game) {
       enterLogin(game, "veteran@local.test");
       game.server().control("silence on");
       game.click("loginBtn");
       game.server().control("silence off");
     }},
    {"in the main screen", [](Driver& game) { logIn(game, "veteran@local.test"); }},
    {"while logging out",
     [](Driver& game) {
       logIn(game, "veteran@local.test");
       game.server().control("silence on");
       MenuScreen::current()->doLogout();
       game.wait(100);
       game.server().control("silence off");
     }},
};

TEST(LogIn, LostConnectionLeadsBackFromEveryStep) {
  Driver game;
  startPlaying(game);
  for (const auto& step : steps) {
    for (const char* time : {"", ", a second time"}) {
      const std::string when = std::string(step.name) + time;
      step.go(game);
      game.server().control("drop");
      expectReconnect(game, when);
    }
  }
  logIn(game, "newcomer@local.test");
  EXPECT_EQ(count(game, "MenuScreen"), 1) << game.tree();
}

TEST(LogIn, ConnectionMayDropAgainWhileReconnecting) {
  Driver game;
  game.wait(4000);
  game.server().control("silence on");
  game.click("playBtn");
  game.wait(500);
  game.server().control("drop");
  expectDisconnected(game, "while logging in to the server");

  for (const char* when : {"at the first new attempt", "at the second"}) {
    game.click("RevampedDialogWindow/closeBtn");
    game.wait(300);
    game.server().control("drop");
    expectDisconnected(game, when);
  }

  game.server().control("silence off");
  game.click("RevampedDialogWindow/closeBtn");
  while (!ServerPlugin::engine().connected()) game.wait(10);
  game.server().control("drop");  // the answer has arrived, but hasn't been read yet
  expectDisconnected(game, "before the data is read");
  ServerPlugin::disconnect();
  Droskans::doConnectionClosed();
  expectReconnect(game, "after a second disconnect behind the message");
}

TEST(LogIn, SilentServerTimesOutAfterOneMinute) {
  Driver game;
  game.wait(4000);
  game.server().control("silence on");
  game.click("playBtn");
  game.wait(59'000);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << game.tree();
  game.wait(2000);
  game.server().control("silence off");
  expectReconnect(game, "while logging in to the server");

  for (const bool relog : {false, true}) {
    logIn(game, "veteran@local.test");
    game.server().control("silence on");
    relog ? MenuScreen::current()->doRelog() : MenuScreen::current()->doLogout();
    game.wait(100);
    game.server().control("silence off");
    game.wait(61'000);
    expectReconnect(game, relog ? "while changing the account" : "while logging out");
  }
}

TEST(LogIn, CanBeRetriedWithoutHostOrServer) {
  Driver game;
  const Launch whole = AppInfo::launch();
  Launch without = whole;
  without.contentUrl = "http://127.0.0.1:1/";
  AppInfo::init(without);
  game.wait(4000);
  for (int i = 0; i < 2; ++i) {
    ASSERT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("TRY AGAIN")) << i << game.tree();
    if (i == 1) AppInfo::init(whole);
    game.click("RevampedDialogWindow/closeBtn");
    game.wait(1000);
  }
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << game.tree();

  AppInfo::init(without);
  game.click("playBtn");
  game.wait(1000);
  expectDisconnected(game, "without the address of the game server");

  httplib::Server host;
  host.set_keep_alive_max_count(1);
  host.Get("/ServerWeb.xml", [](const httplib::Request&, httplib::Response& response) {
    response.set_content("<server host='127.0.0.1' port='1'/>", "text/xml");
  });
  without.contentUrl =
      "http://127.0.0.1:" + std::to_string(host.bind_to_any_port("127.0.0.1")) + "/";
  std::thread thread([&] { host.listen_after_bind(); });
  AppInfo::init(without);
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(1000);
  expectDisconnected(game, "without a game server");
  host.stop();
  thread.join();

  AppInfo::init(whole);
  expectReconnect(game, "after everything works again");
}

TEST(LogIn, NewServerDataRequiresReconnecting) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  const Ref<Character> player = Character::current();
  ASSERT_TRUE(player->bundles());
  ASSERT_EQ(Droskans::SAVE_STATE().password(), "pets");
  // After an update, pictures may have changed even if their names are the same.
  const std::string picture = "zembo_assets/images/pets/thumbnail/none.png";
  AssetLoader::getDisplayAsset(picture);
  const std::string book = Files::read(Files::project("localserver/data/VariableBook.xml"));
  game.server().data.put("VariableBook.xml", Util::fillIn(book, "<loadingTag>", "<loadingTag>b"));
  game.server().control("push 1 3");
  game.wait(100);
  EXPECT_FALSE(player->bundles());
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("new")) << game.tree();
  expectReconnect(game, "after new data");
  EXPECT_FALSE(AssetLoader::urlIsCached(picture));
}

TEST(LogIn, RejectedLogOutChangesNothing) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  refuseNext(game.server(), CharacterDALC::LOGOUT, ErrorCode::INSUFFICIENT_FUNDS);
  MenuScreen::current()->doRelog();
  game.wait(500);
  game.click("RevampedDialogWindow/noBtn");
  game.wait(500);
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
  game.server().control("drop");
  expectReconnect(game, "after a rejected log-out");
}

TEST(LogIn, DataFilesMayBeMissingOrBroken) {
  const struct {
    const char* spoiled;
    bool needed;
  } cases[] = {{"PetBook.xml", true},
               {"PetBook.xml <data><pets><pet", true},
               {"VariableBook.xml nonsense", true},
               {"FilterBook.xml", true},
               {"SoundBook.xml", true},
               {"LootBook.xml", false},
               {"BattlefieldUnitBook.xml <data", false},
               {"Zone2.xml", false}};
  for (const auto& [spoiled, needed] : cases) {
    Driver game;
    ASSERT_EQ(game.server().control(std::string("spoil ") + spoiled), "ok");
    startPlaying(game);
    EXPECT_EQ(game.has("RevampedCharacterLoginWindow"), !needed) << spoiled << "\n" << game.tree();
    if (needed) {
      EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("log")) << spoiled;
    } else {
      logIn(game, "veteran@local.test");
      EXPECT_TRUE(game.has("MenuScreen")) << spoiled << "\n" << game.tree();
    }
  }
}

TEST(LogIn, StaffSeeDataWarnings) {
  Driver game;
  for (auto& [id, player] : game.server().accounts.players) {
    player.state()[EsConstants::CHARACTER_ADMIN] = true;
    player.state()[EsConstants::SERVER_WARNINGS] = {"The moon is missing"};
  }
  game.server().control("spoil LootBook.xml <data");
  startPlaying(game);
  logIn(game, "veteran@local.test");
  const std::string text = textOf(game, "ServerWarningsWindow/contentTxt");
  EXPECT_THAT(text, HasSubstr("SERVER WARNINGS :::::\n- The moon is missing\n"));
  EXPECT_THAT(text, HasSubstr("- The data file LootBook.xml is left out"));
  game.click("ServerWarningsWindow/closeBtn");
  game.wait(500);
  EXPECT_FALSE(game.has("ServerWarningsWindow"));
}

// Portals accept only their own version of the game, and log in their players automatically.
TEST(LogIn, PortalLogsInItsPlayers) {
  Driver game;
  Launch launch = AppInfo::launch();
  launch.platform = AppInfo::PLATFORM_KONGREGATE;
  launch.userID = "7";
  launch.userToken = "secret";
  launch.swfVersion = "1.2.3";
  AppInfo::init(launch);
  startPlaying(game);
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("REFRESH")) << game.tree();

  launch.swfVersion = AppInfo::getVersion();
  AppInfo::init(launch);
  Droskans::doConnectionClosed();
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(2500);
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("short break")) << game.tree();
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(1000);
  ASSERT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << game.tree();

  // The game logs in again after changing the account, but not after an ordinary log-out.
  for (const bool relog : {true, false}) {
    Droskans::PROJECT()->relog = relog;
    MenuScreen::current()->doLogout();
    game.wait(1500);
    EXPECT_EQ(game.has("RevampedCharacterCustomizeWindow"), relog) << game.tree();
    EXPECT_EQ(game.has("RevampedCharacterLoginWindow"), !relog);
    EXPECT_FALSE(Droskans::PROJECT()->relog);
  }
}

}  // namespace
