/*
 * Plays the way from the title screen through the log-in to the main screen and back, pressing
 * what a player would press and then looking for names and texts on the screen. The helpers build
 * on each other: startPlaying() leaves the title screen, and logIn() fills in the form through
 * enterLogin() and sends it. The waits let screens change and answers arrive before the next step.
 * The last test also silences the server or drops its connection at chosen moments.
 */
#include <gmock/gmock.h>

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "runtime/display/TextField.h"
#include "tools/Driver.h"

using testing::HasSubstr;

namespace {

// Throws std::bad_cast if the path leads to something other than a text field.
std::string textOf(const Driver& game, const std::string& path) {
  return dynamic_cast<TextField&>(game.find(path)).text();
}

void startPlaying(Driver& game) {
  game.wait(4000);
  game.click("playBtn");
  game.wait(2000);
}

void enterLogin(Driver& game, const std::string& email) {
  game.click("emailTxt");
  // Typing adds to what the field holds, so a remembered address would end up there twice.
  if (textOf(game, "emailTxt") != email) game.type(email);  // it may be remembered
  game.key("TAB");
  game.type("pets");
}

void logIn(Driver& game, const std::string& email) {
  enterLogin(game, email);
  game.click("loginBtn");
  game.wait(1500);
}

// The connection is gone: a message says so, and its button leads back to the log-in.
void expectWayBack(Driver& game, const std::string& when) {
  game.wait(500);
  // A failure here leaves only this function; the calling test goes on with its next step.
  ASSERT_TRUE(game.has("RevampedDialogWindow")) << when << "\n" << game.tree();
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("RECONNECT")) << when;
  EXPECT_FALSE(game.has("MenuScreen")) << when;
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(2500);
  EXPECT_FALSE(game.has("RevampedDialogWindow")) << when << "\n" << game.tree();
  EXPECT_TRUE(game.has("loginBtn")) << when << "\n" << game.tree();
}

TEST(Road, FromTheTitleThroughTheLogInToTheMainScreenAndBack) {
  Driver game;
  startPlaying(game);
  logIn(game, "veteran@local.test");
  EXPECT_EQ(textOf(game, "MenuScreen/nameTxt"), "Rowan") << game.tree();
  EXPECT_EQ(textOf(game, "MenuScreen/levelTxt"), "100");
  EXPECT_THAT(game.tree("MenuScreen"), HasSubstr("'5,000,000'"));

  game.click("MenuScreen/StandardBlueButton");
  game.wait(1500);
  EXPECT_FALSE(game.has("MenuScreen"));
  EXPECT_EQ(textOf(game, "emailTxt"), "");
  logIn(game, "newcomer@local.test");
  EXPECT_EQ(textOf(game, "MenuScreen/levelTxt"), "1") << game.tree();
}

TEST(Road, ANewAccountLeadsStraightIntoTheGame) {
  Driver game;
  startPlaying(game);
  game.click("createBtn");
  game.wait(1000);
  // TAB leads from field to field, so the texts have to follow the order of the form. They are
  // made std::string because == on two char pointers would compare addresses.
  for (const std::string text : {"fern@local.test", "leaf", "leaf", "islekeeper"}) {
    if (text == "fern@local.test") game.click("CharacterCreateWindow/emailTxt");
    game.type(text);
    game.key("TAB");
  }
  game.click("CharacterCreateWindow/createBtn");
  game.wait(1500);
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
}

TEST(Road, AWrongPasswordIsToldAndCanBeCorrected) {
  Driver game;
  startPlaying(game);
  game.click("emailTxt");
  game.type("veteran@local.test");
  game.key("TAB");
  game.type("pet");
  game.key("ENTER");
  game.wait(1000);
  ASSERT_TRUE(game.has("RevampedDialogWindow"));
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(1000);
  game.click("passwordTxt");
  // The field still holds "pet", so one more letter makes it "pets".
  game.type("s");
  game.click("loginBtn");
  game.wait(1500);
  EXPECT_TRUE(game.has("MenuScreen")) << game.tree();
}

TEST(Road, ARememberedLogInIsUsedAtTheNextStart) {
  {
    // The block ends the first game before the second starts, which then has to find what was
    // saved.
    Driver game;
    startPlaying(game);
    logIn(game, "veteran@local.test");
    // What a credential service would keep.
    Droskans::SAVE_STATE().save("PASSWORD", "pets");
  }
  Driver game(800, 480, true);
  startPlaying(game);
  EXPECT_EQ(textOf(game, "MenuScreen/nameTxt"), "Rowan") << game.tree();
}

TEST(Road, ALostConnectionNeverEndsInAnEmptyScreen) {
  Driver game;
  game.wait(4000);
  game.server().control("silence on");
  game.click("playBtn");
  game.wait(500);
  game.server().control("silence off");
  game.server().control("drop");
  expectWayBack(game, "while logging in to the server");

  game.server().control("drop");
  expectWayBack(game, "at the log-in form");

  enterLogin(game, "veteran@local.test");
  // Silence has to come before the click, or the answer could arrive before the connection drops.
  game.server().control("silence on");
  game.click("loginBtn");
  game.server().control("silence off");
  game.server().control("drop");
  expectWayBack(game, "while the player's record is on its way");

  logIn(game, "veteran@local.test");
  ASSERT_TRUE(game.has("MenuScreen"));
  game.server().control("drop");
  expectWayBack(game, "in the main screen");

  logIn(game, "veteran@local.test");
  game.server().control("silence on");
  game.click("MenuScreen/StandardBlueButton");
  game.server().control("silence off");
  // Nothing is dropped this time, and ending the silence doesn't bring back the lost answer. The
  // game has to give up waiting by itself, so the wait must outlast its patience.
  game.wait(61'000);
  expectWayBack(game, "after a log-out that the server never answered");
}

}  // namespace
