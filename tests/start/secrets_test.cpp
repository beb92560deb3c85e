#include <gmock/gmock.h>

#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "tools/Driver.h"

using testing::HasSubstr, testing::Not;

namespace {

void fill(Driver& game, const std::string& window, const std::vector<std::string>& texts) {
  game.click(window + "/emailTxt");
  for (const std::string& text : texts) {
    game.type(text);
    game.key("TAB");
  }
}

// Checks everything that client and server print while a player creates an account, mistypes the
// password and logs in, and when requests with secrets fail.
TEST(Secrets, AreNeverPrinted) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  std::vector<std::string> secrets = {"Tr0ubador", "Wr0ngOne", "purchase-data", "user-token"};
  {
    Driver game;
    const auto settings = game.server().settings;
    secrets.insert(secrets.end(), {settings.adminPassword, settings.hashSalt});
    game.wait(4000);
    game.click("playBtn");
    game.wait(2000);
    game.click("createBtn");
    game.wait(1000);
    fill(game, "CharacterCreateWindow",
         {"fern@local.test", "Tr0ubador", "Tr0ubador", settings.adminPassword});
    game.click("CharacterCreateWindow/createBtn");
    game.wait(1500);
    EXPECT_TRUE(game.has("RevampedCharacterCustomizeWindow")) << game.tree();
    game.server().control("drop");
    game.wait(500);
    game.click("RevampedDialogWindow/closeBtn");
    game.wait(2500);
    for (const char* password : {"Wr0ngOne", "Tr0ubador"}) {
      CharacterDALC::doLoginEmail("fern@local.test", ServerPlugin::generateHash(password));
      game.wait(500);
      secrets.push_back(ServerPlugin::generateHash(password));
    }

    // These requests fail, because they are incomplete or unknown.
    BundleDALC::doValidatePurchase(1, "purchase-data", "purchase-data");
    constexpr DALCAction unknown{ServerPlugin::CHARACTER_DALC, 99};
    CharacterDALC::access.send(CharacterDALC::LOGIN_PLATFORM,
                               ServerObject().setString(EsConstants::USER_TOKEN, "user-token"),
                               CharacterDALC::LOGIN_PLATFORM);
    CharacterDALC::access.send(
        unknown, ServerObject().setString(EsConstants::CHARACTER_PASSWORD, secrets.back()),
        unknown);
    game.wait(500);
  }
  const std::string printed =
      testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
  EXPECT_THAT(printed, HasSubstr("unknown request"));
  for (const std::string& secret : secrets) EXPECT_THAT(printed, Not(HasSubstr(secret)));
}

}  // namespace
