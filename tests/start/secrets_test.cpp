/*
 * Plays through account creation, a lost connection, two log-ins and some failing requests while
 * stdout and stderr are captured, then searches the output for secrets. The steps share one
 * Driver, whose server supplies the admin password and the salt. They run in a fixed order, since
 * the log-ins use the account created first.
 */
#include <gmock/gmock.h>

#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "tools/Driver.h"

using testing::HasSubstr, testing::Not;

namespace {

// The test searches for these as plain substrings, so each value must be a text that harmless
// output wouldn't contain.
constexpr const char *PASSWORD = "Tr0ubador", *WRONG_PASSWORD = "Wr0ngOne";
constexpr const char *PURCHASE = "purchase-data", *TOKEN = "user-token";

void createAccount(Driver& game) {
  game.wait(4000);
  game.click("playBtn");
  game.wait(2000);
  game.click("createBtn");
  game.wait(1000);

  game.click("CharacterCreateWindow/emailTxt");
  const std::string adminPassword = game.server().settings.adminPassword;
  // TAB moves on after each text, so their order must match that of the input fields, with the
  // password entered twice.
  for (const std::string& text : {std::string("fern@local.test"), std::string(PASSWORD),
                                  std::string(PASSWORD), adminPassword}) {
    game.type(text);
    game.key("TAB");
  }
  game.click("CharacterCreateWindow/createBtn");
  game.wait(1500);
  EXPECT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << game.tree();
}

void reconnect(Driver& game) {
  game.server().control("drop");
  game.wait(500);
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(2500);
}

void logIn(Driver& game, const std::string& password) {
  // Bypasses the log-in window and passes only the hash, which is why the test looks for hashes as
  // well as plain passwords.
  CharacterDALC::doLoginEmail("fern@local.test", ServerPlugin::generateHash(password));
  game.wait(500);
}

// Sends requests with secrets that fail, because they are incomplete or unknown.
void sendFailingRequests(Driver& game) {
  BundleDALC::doValidatePurchase(1, PURCHASE, PURCHASE);

  const auto token = ServerObject().setString(EsConstants::USER_TOKEN, TOKEN);
  CharacterDALC::access.send(CharacterDALC::LOGIN_PLATFORM, token, CharacterDALC::LOGIN_PLATFORM);

  // The number 99 stands for no known action, which should provoke the "unknown request" message
  // that the test expects.
  constexpr DALCAction unknown{ServerPlugin::CHARACTER_DALC, 99};
  const auto password = ServerObject().setString(EsConstants::CHARACTER_PASSWORD,
                                                 ServerPlugin::generateHash(PASSWORD));
  CharacterDALC::access.send(unknown, password, unknown);
  game.wait(500);
}

TEST(Secrets, AreNeverPrintedByGameOrServer) {
  std::vector<std::string> secrets = {PASSWORD, WRONG_PASSWORD, PURCHASE, TOKEN};
  // Capturing starts before the Driver exists and ends after its block, so output from starting
  // and shutting down is searched too.
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  {
    Driver game;
    secrets.push_back(game.server().settings.adminPassword);
    secrets.push_back(game.server().settings.hashSalt);
    createAccount(game);
    reconnect(game);
    logIn(game, WRONG_PASSWORD);
    logIn(game, PASSWORD);
    secrets.push_back(ServerPlugin::generateHash(WRONG_PASSWORD));
    secrets.push_back(ServerPlugin::generateHash(PASSWORD));
    sendFailingRequests(game);
  }
  const std::string printed =
      testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();

  EXPECT_THAT(printed, HasSubstr("unknown request"));  // so errors are printed at all
  for (const std::string& secret : secrets) EXPECT_THAT(printed, Not(HasSubstr(secret)));
}

}  // namespace
