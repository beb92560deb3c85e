#include "tests/chat/Talk.h"
#include "ui/menu/MenuScreen.h"

namespace {

using testing::EndsWith, testing::HasSubstr;

TEST_F(Talk, InputRegainsFocusWhenWhisperCloses) {
  login();
  openChat();
  whisperFrom("Iris", "Psst!");
  awaitWhisper("Psst!");

  closeWhisper();
  say("after a whisper");

  EXPECT_THAT(lastLine(), EndsWith(": after a whisper"));
}

TEST_F(Talk, WhisperCommandOpensConversation) {
  login();
  openChat();

  say("/w " + std::to_string(idOf("Iris")) + " between us");
  awaitWhisper("Rowan: between us");

  say("this too");
  game.expect("RevampedConversationWindow", "Rowan: this too");
}

// The command accepts names in any case, and with the initials of a guild, as the log shows them.
TEST_F(Talk, WhisperFindsFriendsGuildMembersAndWriters) {
  makeFriends("Pip");
  tellServer("guild Hazel Skywardens 3");  // the veteran's guild
  game.as("Pip");                          // everybody must be online
  game.as("Hazel");
  login();
  openChat();
  game.as("Iris").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Hi all!"}});

  const struct {
    std::string typed, name;
  } cases[] = {{"pip", "Pip"}, {"Hazel", "Hazel"}, {"[ABC]IRIS", "Iris"}};
  for (const auto& [typed, name] : cases) {
    say("/w " + typed + " psst");
    awaitWhisper("psst");
    closeWhisper();
    EXPECT_TRUE(game.as(name).heard(ChatDALC::PRIVATE_MESSAGE, {{CHAT_MESSAGE, "psst"}})) << name;
  }
}

TEST_F(Talk, WhisperToUnknownNameStaysInInput) {
  login();
  openChat();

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
  login();
  openChat();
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

TEST_F(Talk, WhisperStaysOpenWhenPageChanges) {
  const int iris = idOf("Iris");
  login();
  const Point story = game.aim("storyBtn");
  Json whisper = lineOf("Iris", "Psst!", iris);
  whisper.update({{CHAT_PLAYER_NAME, "Iris"}, {CHAT_PLAYER_CHAR_ID, iris}});

  push(ChatDALC::PRIVATE_MESSAGE, whisper);
  game.click(story);  // the button under the window, which isn't visible yet

  game.expect("ZonePage");
  awaitWhisper("Psst!");
  game.type("Yes?");
  EXPECT_EQ(text("inputTxt"), "Yes?");
}

// A player who ignores Fennel. Whispers from ignored players only mark the chat button.
struct IgnoringFennel : Talk {
  IgnoringFennel() {
    game.as("veteran").ask(ChatDALC::IGNORE, {{CHARACTER_ID, idOf("Fennel")}});
    game.as("veteran").leave();
  }
};

TEST_F(IgnoringFennel, HidesWorldMessagesOfEverybodyExceptStaff) {
  login();
  openChat();

  Json line = lineOf("Fennel", "hello", idOf("Fennel"));
  push(ChatDALC::GLOBAL_MESSAGE, line);
  EXPECT_EQ(text(), "");

  line[CHARACTER_MODERATOR] = true;
  push(ChatDALC::GLOBAL_MESSAGE, line);
  EXPECT_THAT(text(), EndsWith(" - Fennel: hello"));
}

TEST_F(IgnoringFennel, WhisperOnlyMarksChatButtonUntilChatIsOpened) {
  login();

  whisperFrom("Fennel", "Psst!");
  game.expect("Chat/badge");
  expectNoWhisper();

  game.click("Chat");
  game.expect("RevampedConversationWindow", "Psst!");
  game.gone("Chat/badge");
}

TEST_F(IgnoringFennel, WritingToIgnoredPlayerShowsTheirWhisper) {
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

TEST_F(IgnoringFennel, MessageFromIgnoredStaffShowsBadge) {
  makeFriends("Fennel");
  tellServer("set Fennel " + std::string(CHARACTER_MODERATOR) + " true");
  login();

  messageFrom("Fennel", "hello");
  game.expect("Chat/badge");

  game.restart();
  login();
  game.expect("Chat/badge");
}

// Before the chat can be used, players confirm that they are old enough and accept the terms.

struct TooYoung : Talk {
  TooYoung() {
    game.login("veteran");
    game.click("Chat");
    game.click("noBtn");  // "Are you at least 13?"
    game.wait(700);
    game.expect("RevampedDialogWindow", "really younger than 13");
  }
};

TEST_F(TooYoung, GetsNoChatOrWhispers) {
  game.click("yesBtn");

  game.gone("Chat");
  whisperFrom("Fennel", "hello child");
  expectNoWhisper();
}

TEST_F(TooYoung, CanBeCorrectedAfterAccidentalAnswer) {
  game.click("noBtn");

  game.click("Chat");

  game.expect("RevampedDialogWindow", "at least 13");
}

TEST_F(TooYoung, DoesNotApplyToNextPlayer) {
  game.click("yesBtn");

  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");
  game.login("staff");
  game.click("Chat");

  // The next player is asked again.
  game.expect("RevampedDialogWindow", "at least 13");
}

TEST_F(Talk, WhisperReceivedBeforeAgreementAppearsOnceWithChat) {
  game.login("veteran");
  whisperFrom("Iris", "hello stranger");
  game.expect("Chat/badge");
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

TEST_F(Talk, FriendsWindowAsksForAgeAndTermsBeforeChat) {
  makeFriends("Fennel");
  game.as("Fennel");  // only friends who are online can receive whispers
  game.login("veteran");
  game.click("More");
  game.click("friendsBtn");
  game.click("FriendListTile\"Fennel\"");

  game.click("chatBtn");
  game.expect("RevampedDialogWindow", "at least 13");
  game.click("yesBtn");
  game.click("RevampedChatAgreementWindow/noBtn");
  expectNoWhisper();

  game.click("chatBtn");
  game.click("RevampedChatAgreementWindow/yesBtn");
  game.expect("RevampedConversationWindow", "FENNEL");
}

}  // namespace
