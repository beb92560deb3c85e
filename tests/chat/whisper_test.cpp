#include "tests/chat/Talk.h"
#include "ui/menu/MenuScreen.h"

namespace {

using testing::EndsWith, testing::HasSubstr;

TEST_F(Talk, InputRegainsFocusWhenWhisperCloses) {
  logInAndOpenChat();
  whisperFrom("Iris", "Psst!");
  awaitWhisper("Psst!");

  closeWhisper();
  say("after a whisper");

  EXPECT_THAT(lastLine(), EndsWith(": after a whisper"));
}

TEST_F(Talk, WhisperCommandOpensConversation) {
  logInAndOpenChat();

  say("/w " + std::to_string(idOf("Iris")) + " between us");
  awaitWhisper("Rowan: between us");

  say("this too");
  game.expect("RevampedConversationWindow", "Rowan: this too");
}

TEST_F(Talk, WhisperFindsFriendWithoutCapitals) {
  makeFriends("Pip");
  game.as("Pip");  // only players who are online can receive whispers
  logInAndOpenChat();

  say("/w pip psst");
  awaitWhisper("psst");

  EXPECT_TRUE(hasHeardWhisper("Pip", "psst"));
}

TEST_F(Talk, WhisperFindsMemberOfOwnGuild) {
  tellServer("guild Hazel Skywardens 3");  // the veteran's guild
  game.as("Hazel");                        // only players who are online can receive whispers
  logInAndOpenChat();

  say("/w Hazel psst");
  awaitWhisper("psst");

  EXPECT_TRUE(hasHeardWhisper("Hazel", "psst"));
}

// The log shows names with the initials of the guild, so players may copy them from there.
TEST_F(Talk, WhisperFindsWriterByNameInLog) {
  logInAndOpenChat();
  game.as("Iris").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Hi all!"}});

  say("/w [ABC]Iris psst");
  awaitWhisper("psst");

  EXPECT_TRUE(hasHeardWhisper("Iris", "psst"));
}

TEST_F(Talk, WhisperToUnknownNameStaysInInput) {
  logInAndOpenChat();

  say("/w Tansy psst");

  game.expect("contentTxt", "Couldn't find anybody called Tansy.");
  EXPECT_EQ(text("inputTxt"), "/w Tansy psst");
}

TEST_F(Talk, WhisperFromGuildTabReachesOnlyItsRecipient) {
  for (const std::string member : {"Hazel", "Odo"}) {
    tellServer("guild " + member + " Skywardens 3");  // the veteran's guild
    game.as(member);                                  // logs the member in
  }
  login();
  openGuildChat();

  say("/w Hazel shall we found our own?");
  game.wait(100);

  const Json question{{CHAT_MESSAGE, "shall we found our own?"}};
  EXPECT_TRUE(game.as("Hazel").heard(ChatDALC::PRIVATE_MESSAGE, question));
  EXPECT_FALSE(game.as("Odo").heard(ChatDALC::PRIVATE_MESSAGE));
  EXPECT_FALSE(game.as("Odo").heard(ChatDALC::GUILD_MESSAGE));
}

TEST_F(Talk, WhisperWaitsForUnfinishedMessage) {
  logInAndOpenChat();
  game.type("Half a ");

  whisperFrom("Iris", "What is your number?");
  expectNoWhisper();

  game.type("sentence");
  game.key("ENTER");
  awaitWhisper("What is your number?");
  EXPECT_THAT(text("WorldChat/contentTxt"), EndsWith(": Half a sentence"));
}

TEST_F(Talk, SecondWhisperWaitsForReplyToFirst) {
  login();
  whisperFrom("Iris", "What is your number?");
  awaitWhisper("What is your number?");
  game.type("555-");

  whisperFrom("Odo", "Hello!");
  game.wait(2000);
  game.gone("RevampedConversationWindow\"ODO\"");

  game.type("0199");
  game.key("ENTER");
  game.expect("RevampedConversationWindow\"ODO\"");
  EXPECT_TRUE(game.as("Iris").heard(ChatDALC::PRIVATE_MESSAGE, {{CHAT_MESSAGE, "555-0199"}}));
}

TEST_F(Talk, WhisperKeepsUnsentTextWhenClosed) {
  login();
  whisperFrom("Iris", "What is your number?");
  awaitWhisper("What is your number?");
  game.type("555-");
  closeWhisper();

  whisperFrom("Iris", "Well?");
  awaitWhisper("Well?");

  EXPECT_EQ(text("RevampedConversationWindow/inputTxt"), "555-");
}

// Windows let clicks through while they are appearing, so the player can still change the page.
TEST_F(Talk, WhisperCanBeAnsweredAfterPageChange) {
  login();
  const Point story = game.aim("storyBtn");
  whisperFrom("Iris", "Psst!");
  game.wait(100);

  game.click(story);  // behind the window
  game.expect("ZonePage");
  awaitWhisper("Psst!");
  game.type("Yes?");

  EXPECT_EQ(text("inputTxt"), "Yes?");
}

// A player who ignores Fennel.
struct IgnoringFennel : Talk {
  IgnoringFennel() {
    game.as("veteran").ask(ChatDALC::IGNORE, {{CHARACTER_ID, idOf("Fennel")}});
    game.as("veteran").leave();
  }
  void makeFennelModerator() {
    tellServer("set Fennel " + std::string(CHARACTER_MODERATOR) + " true");
  }
};

TEST_F(IgnoringFennel, HidesTheirMessagesInWorldChat) {
  logInAndOpenChat();

  game.as("Fennel").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "hello"}});
  game.wait(100);

  EXPECT_EQ(text(), "");
}

TEST_F(IgnoringFennel, ShowsTheirMessagesIfTheyAreModerator) {
  makeFennelModerator();
  logInAndOpenChat();

  game.as("Fennel").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "hello"}});
  game.wait(100);

  EXPECT_THAT(text(), EndsWith("Fennel: hello"));
}

// Whispers from ignored players aren't lost, but they don't open a window by themselves.
TEST_F(IgnoringFennel, WhisperWaitsUntilChatIsOpened) {
  login();
  whisperFrom("Fennel", "Psst!");
  game.expect("Chat/badge");
  expectNoWhisper();

  game.click("Chat");

  game.expect("RevampedConversationWindow", "Psst!");
  game.gone("Chat/badge");
}

// Whispers from ignored players wait until the player opens the chat or writes to them.
TEST_F(IgnoringFennel, WritingToFennelShowsWaitingWhisper) {
  login();
  whisperFrom("Fennel", "Again!");
  game.expect("Chat/badge");

  ChatDALC::doPrivateMessage("What?", idOf("Fennel"));

  game.expect("RevampedConversationWindow", "Again!");
  game.gone("Chat/badge");
}

TEST_F(IgnoringFennel, MessageFromIgnoredFriendShowsNoBadge) {
  makeFriends("Fennel");
  messageFrom("Fennel", "while away");
  login();
  game.gone("Chat/badge");

  messageFrom("Fennel", "hello");
  game.wait(500);

  game.gone("Chat/badge");
}

// The messages of moderators may be important.
TEST_F(IgnoringFennel, MessageFromIgnoredModeratorShowsBadge) {
  makeFriends("Fennel");
  makeFennelModerator();
  login();

  messageFrom("Fennel", "hello");

  game.expect("Chat/badge");
}

TEST_F(IgnoringFennel, MissedMessageFromIgnoredModeratorShowsBadge) {
  makeFriends("Fennel");
  makeFennelModerator();
  messageFrom("Fennel", "while away");

  login();

  game.expect("Chat/badge");
}

// Before the chat can be used, players confirm that they are old enough and accept the terms.

// The player has answered that they are younger than 13, and is asked whether this is true.
struct TooYoung : Talk {
  TooYoung() {
    game.login("veteran");
    game.click("Chat");
    game.click("noBtn");  // "Are you at least 13?"
    game.wait(700);
    game.expect("RevampedDialogWindow", "really younger than 13");
  }
  void confirmAnswer() { game.click("yesBtn"); }
  void takeBackAnswer() { game.click("noBtn"); }
};

TEST_F(TooYoung, GetsNoChatOrWhispers) {
  confirmAnswer();

  game.gone("Chat");
  whisperFrom("Fennel", "hello child");
  expectNoWhisper();
}

TEST_F(TooYoung, CanBeCorrectedAfterAccidentalAnswer) {
  takeBackAnswer();

  game.click("Chat");

  game.expect("RevampedDialogWindow", "at least 13");
}

TEST_F(TooYoung, DoesNotApplyToNextPlayer) {
  confirmAnswer();
  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");

  game.login("staff");
  game.click("Chat");

  game.expect("RevampedDialogWindow", "at least 13");  // asks the next player, too
}

TEST_F(Talk, FirstWhisperAppearsOnceWhenPlayerAcceptsTerms) {
  game.login("veteran");
  whisperFrom("Iris", "hello stranger");
  expectNoWhisper();

  game.click("Chat");
  game.click("yesBtn");  // old enough
  game.click("RevampedChatAgreementWindow/yesBtn");
  awaitWhisper("hello stranger");

  closeWhisper();
  closeChat();
  game.click("Chat");
  expectNoWhisper();
}

// A player who has never used the chat wants to write to a friend in the friends window.
struct FirstConversation : Talk {
  FirstConversation() {
    makeFriends("Fennel");
    game.as("Fennel");  // only friends who are online can receive whispers
    game.login("veteran");
    openFriendsWindow();
    game.click("FriendListTile\"Fennel\"");
    game.click("chatBtn");
  }
};

TEST_F(FirstConversation, OpensAfterQuestionsAboutAgeAndTerms) {
  game.expect("RevampedDialogWindow", "at least 13");
  game.click("yesBtn");
  game.click("RevampedChatAgreementWindow/yesBtn");

  game.expect("RevampedConversationWindow", "FENNEL");
}

TEST_F(FirstConversation, DoesNotOpenIfPlayerRejectsTerms) {
  game.click("yesBtn");  // old enough
  game.click("RevampedChatAgreementWindow/noBtn");

  expectNoWhisper();
}

}  // namespace
