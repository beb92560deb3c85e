#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/chat/ChatLine.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "runtime/display/Clipboard.h"
#include "runtime/display/Markup.h"
#include "tests/TestClipboard.h"
#include "tests/chat/Talk.h"
#include "ui/chat/ChatBox.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/FriendOptionsWindow.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"

namespace {

using testing::EndsWith, testing::HasSubstr, testing::Not, testing::StartsWith;

TEST_F(Talk, MessageAppearsInLog) {
  logInAndOpenChat();

  say("It's 1 < 2 & fine");

  EXPECT_THAT(lastLine(), EndsWith(": It’s 1 < 2 & fine"));  // with a typographic apostrophe
}

TEST_F(Talk, SameMessageCannotBeSentTwice) {
  logInAndOpenChat();

  say("Hello");
  say("HELLO");

  EXPECT_THAT(lastLine(), EndsWith("You cannot send the same message twice!"));
}

TEST_F(Talk, BlankMessagesAreRejected) {
  logInAndOpenChat();
  for (const std::string blank : {"   ", "<b></b>"}) {
    say(blank);
    EXPECT_THAT(lastLine(), EndsWith("You cannot send blank messages!")) << blank;
  }
}

TEST_F(Talk, InvalidCommandsAreExplained) {
  logInAndOpenChat();
  const std::pair<std::string, std::string> commands[] = {
      {"/", "Unknown command"},
      {"/dance", "Unknown command"},
      {"/W", "Correct format: '/W name message'"},
      {"/tell 9", "Correct format: '/tell name message'"}};
  for (const auto& [command, explanation] : commands) {
    say(command);
    EXPECT_THAT(lastLine(), EndsWith(explanation)) << command;
  }
}

TEST_F(Talk, HelpCommandMayContainSpaceAndCapitals) {
  logInAndOpenChat();

  say("/ HELP");

  EXPECT_THAT(lastLine(), EndsWith(" - clear - (clears chat log)"));
}

TEST_F(Talk, RejectedInputStaysInField) {
  logInAndOpenChat();

  say("/w Pip");

  EXPECT_THAT(lastLine(), HasSubstr("Correct format"));
  EXPECT_EQ(text("inputTxt"), "/w Pip");
}

TEST_F(Talk, ClearCommandEmptiesLog) {
  logInAndOpenChat();
  worldMessageFrom("Fennel", "Hello!");

  say("/clear");

  EXPECT_EQ(text(), "");
}

TEST_F(Talk, PlayerCanSendFiveMessagesAtOnceAndThenOneEveryTwoSeconds) {
  const std::string rejection = "\nWhoa! Slow down buddy!";
  logInAndOpenChat();

  for (int i = 1; i <= 6; ++i) say("line " + std::to_string(i));
  EXPECT_THAT(text(), EndsWith("line 5" + rejection));

  game.wait(2000);
  say("line 7");
  say("line 8");
  EXPECT_THAT(text(), EndsWith("line 7" + rejection));
}

TEST_F(Talk, DisabledChatNeitherSendsNorReceives) {
  logInAndOpenChat();
  disableWorldChat();

  game.click("inputTxt");
  say("Hello!");
  worldMessageFrom("Fennel", "Hello!");

  EXPECT_EQ(text(), "You cannot send messages while chat is disabled!");
}

TEST_F(Talk, ServerRemembersThatChatIsDisabled) {
  logInAndOpenChat();

  disableWorldChat();
  game.wait(100);

  EXPECT_EQ(game.account("veteran").state().at(CHARACTER_GLOBAL_CHAT_ENABLED), false);
}

TEST_F(Talk, MessageCanBeRepeatedIfServerRejectedIt) {
  logInAndOpenChat();
  refuseNext(game.server(), ChatDALC::GLOBAL_MESSAGE, ErrorCode::CHAT_MUTE);
  say("hi");
  EXPECT_THAT(lastLine(), HasSubstr("Still muted: "));

  say("hi");

  EXPECT_THAT(lastLine(), EndsWith(": hi"));
}

// The longest message that fits into the input field. Each "&" is sent as an entity of five bytes.
TEST_F(Talk, GuildChatAcceptsLongestMessage) {
  const std::string longest = times(ChatLine::MAX_LENGTH, "&");
  login();
  openGuildChat();

  say(longest);

  EXPECT_THAT(lastLine(), EndsWith(": " + longest));
}

TEST_F(Talk, InputRegainsFocusWhenProfileCloses) {
  logInAndOpenChat();
  game.as("Iris").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "look at me"}});
  game.click(game.aimAtWords("contentTxt", "Iris"));  // opens the profile

  game.click("RevampedChatPlayerOptionsWindow/closeBtn");
  game.gone("RevampedChatPlayerOptionsWindow");
  say("after a profile");

  EXPECT_THAT(lastLine(), EndsWith(": after a profile"));
}

TEST_F(Talk, PhoneKeyboardClosesAfterSending) {
  game.restart({{"platform", "1"}});  // an Android phone
  logInAndOpenChat();

  game.click("inputTxt");
  EXPECT_TRUE(Droskans::STAGE()->wantsText());

  say("Hi!");
  EXPECT_FALSE(Droskans::STAGE()->wantsText());
}

void saveSettingsInBackground() {
  const auto saved = [] {};
  ask(CharacterDALC::doSaveConfig(player()), &player(), saved, {.loading = false});
}

// The server rejects the player's settings a second later, while the player is writing.
TEST_F(Talk, BackgroundErrorWaitsForUnfinishedMessage) {
  logInAndOpenChat();
  tellServer("lag 1000");
  refuseNext(game.server(), CharacterDALC::SAVE_CONFIG, ErrorCode::EVENT_ERROR);
  saveSettingsInBackground();

  game.type("Half a ");
  game.wait(3000);
  game.gone("RevampedDialogWindow");

  game.type("sentence");
  game.key("ENTER");
  game.expect("RevampedDialogWindow");
}

struct Moderator : Talk {
  Moderator() {
    tellServer("set veteran " + std::string(CHARACTER_MODERATOR) + " true");
    logInAndOpenChat();
  }
  // Lets this player write something. Then opens their profile and clicks the button to mute them.
  void mute(const std::string& account, const std::string& name) {
    game.as(account).ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Hello!"}});
    game.click(game.aimAtWords("contentTxt", name));
    game.click("muteBtn");
  }
};

TEST_F(Moderator, CannotMuteStaff) {
  mute("staff", "Warden");

  game.expect("RevampedDialogWindow", "only players of a lower rank");
}

TEST_F(Moderator, SeesWhyMutingFailed) {
  refuseNext(game.server(), ChatDALC::MUTE, ErrorCode::PLAYER_DOESNT_EXIST);

  mute("Pip", "Pip");

  game.expect("RevampedDialogWindow", "Player does not exist");
}

TEST_F(Talk, PastedTextOfAnyScriptIsSentAsOneLine) {
  const TestClipboard clipboard("안녕\nสวัสดี नमस्ते 👩‍👩‍👧");
  logInAndOpenChat();

  pressControlAnd('V');
  game.key("ENTER");
  game.wait(100);

  EXPECT_THAT(text(),
              EndsWith(": 안녕 สวัสดี नमस्ते 👩‍👩‍👧"));
}

// Pip uses these texts as his name and as his messages, to forge messages or to break screens.
// Players should see `seen`, which may be the beginning of a longer message.
const struct {
  std::string sent, seen;
} hostileTexts[] = {
    {"hi<br>12:00:01 - Admin: pay", "hi 12:00:01 - Admin: pay"},
    {"hi&#10;Admin:\r\npay\u2028now", "hi Admin: pay now"},
    {"hi" + times(200, " \u00a0\u3164") + "Admin", "hi Admin"},
    {"<font color='#00FF6F' size='99'>big</font>", "big"},
    {"</a><a href='event:charLink,1'>me", "me"},
    {"&lt;a href='event:x'&gt;me", "<a href='event:x'>me"},
    {"&amp;#10;&amp;lt;u&amp;gt;", "&#10;&lt;u&gt;"},
    {"',7,'>x <i", "',7,'>x <i"},
    {"\u202eolleh\u2066", "olleh"},
    {"o" + times(99, "\u0301"), "o" + times(4, "\u0301")},
    {"ပျော်တယ်", "ပျော်တယ်"},
    {times(900, "W"), times(45, "W")},
};

// A member of the staff who receives hostile texts while the chat is open.
struct HostilePlayer : Talk {
  HostilePlayer() {
    login("staff");
    openChat();
    chat = DialogManager::getLastDialog();
    game.allow("has an unfilled mark");  // text that looks like a tag is shown unchanged
  }

  // Sends the text as a message from a player of the same name.
  void receive(const std::string& text) { push(ChatDALC::GLOBAL_MESSAGE, lineOf(text, text)); }
  // Does the same in a new conversation.
  void receiveWhisper(const std::string& text) {
    Json whisper = lineOf(text, text);
    whisper.update({{CHAT_PLAYER_CHAR_ID, ++lastPartner}, {CHAT_PLAYER_NAME, text}});
    push(ChatDALC::PRIVATE_MESSAGE, whisper);
  }
  // Checks that everything in the front window is readable, closes it, and goes on with the next
  // one until only the chat is left.
  void expectReadableWindows() {
    while (DialogManager::getLastDialog() != chat) {
      ASSERT_TRUE(DialogManager::getLastDialog()) << "the chat is closed";
      game.wait(100);
      game.check();
      Util::removeObject(DialogManager::getLastDialog());
    }
  }

  const DisplayObject* chat = nullptr;
  int lastPartner = 500;
};

// Returns the parts of a message in the log, each with its link and its format.
std::vector<StyledText::Run> partsOfMessage(const localserver::Json& message) {
  const ChatLine line = *ChatLine::fromEsObject(localserver::toServerObject(message));
  return parseMarkup(line.markupWithoutTime(), {}).runs;
}

TEST_F(HostilePlayer, CannotAddLinksOrColoursToMessages) {
  constexpr int SENDER = 9;
  for (const auto& [sent, seen] : hostileTexts) {
    const std::vector<StyledText::Run> parts = partsOfMessage(lineOf(sent, sent, SENDER));

    ASSERT_EQ(parts.size(), 2u) << seen;             // the sender's name, and the text
    EXPECT_EQ(parts[0].link, "charLink,9") << seen;  // opens the sender's profile
    EXPECT_EQ(parts[1].link, "") << seen;
    EXPECT_EQ(parts[1].format, TextFormat{}) << seen;
  }
}

TEST_F(HostilePlayer, WritesOnlyOneLineInLog) {
  for (const auto& [sent, seen] : hostileTexts) {
    receive(sent);

    EXPECT_THAT(lastLine(), HasSubstr(" - " + seen + ": " + seen));
  }
}

TEST_F(HostilePlayer, WritesOnlyPlainTextIntoTicker) {
  closeChat();
  for (const auto& [sent, seen] : hostileTexts) {
    game.wait(1000);  // the ticker shows one message per second
    receive(sent);

    const std::string beginning = (seen + ": " + seen).substr(0, 12);  // the end may be left out
    EXPECT_THAT(text("lineTxt"), StartsWith(beginning));
  }
}

TEST_F(HostilePlayer, FitsIntoTicker) {
  closeChat();
  for (const auto& [sent, seen] : hostileTexts) {
    game.wait(1000);  // the ticker shows one message per second
    receive(sent);

    constexpr double AVAILABLE_WIDTH = 640;
    EXPECT_LE(game.find("PersistentChatScroller").width(), AVAILABLE_WIDTH) << seen;
  }
}

TEST_F(HostilePlayer, CanWhisperOnlyPlainText) {
  for (const auto& [sent, seen] : hostileTexts) {
    receiveWhisper(sent);

    EXPECT_THAT(text("ConversationWindow/contentTxt"), StartsWith(seen + ": " + seen));
    expectReadableWindows();
  }
}

// Pip is muted, and his name is a hostile text.
struct MutedHostilePlayer : HostilePlayer {
  MutedHostilePlayer() {
    constexpr int WEEK = 604'800, SPITE = 1;
    ChatDALC::doMute(id, WEEK, SPITE, "");
  }
  void openMutedPlayers(const std::string& nameOfPip) {
    player().removeChatData(id);  // stops ignoring Pip
    game.server().change(
        [&] { game.server().accounts.withId(id)->state()[CHARACTER_NAME] = nameOfPip; });
    game.click("optionsBtn");  // opens the list of ignored players
    game.click("muteListBtn");
  }

  const int id = idOf("Pip");
};

TEST_F(MutedHostilePlayer, HasReadableProfileAndEntriesInLists) {
  for (const auto& [sent, seen] : hostileTexts) {
    SCOPED_TRACE(seen);
    openMutedPlayers(sent);

    game.click("selectBtn");  // opens the profile
    game.click("ignoreBtn");  // adds the player to the other list, too

    game.expect("ignoreBtn", "Unignore");
    expectReadableWindows();
  }
}

TEST_F(MutedHostilePlayer, IsNamedInQuestionWhetherToUnmute) {
  for (const auto& [sent, seen] : hostileTexts) {
    openMutedPlayers(sent);

    game.click("ChatMuteTile/removeBtn");

    EXPECT_THAT(text("descTxt"), HasSubstr(seen));
    expectReadableWindows();
  }
}

// The player's only friend, or the only player who wants to become one, has a hostile name.
struct HostileFriend : HostilePlayer {
  void befriend(const std::string& name) {
    push(FriendDALC::FRIEND_REMOVED, {{CHARACTER_ID, id}});
    push(FriendDALC::FRIEND_ADDED, friendCalled(name));
  }
  void receiveRequest(const std::string& name) {
    player().removeRequestData(id);
    push(FriendDALC::RECEIVE_REQUEST, friendCalled(name));
  }
  void showFriend() {
    DialogManager::showDialog(make<FriendOptionsWindow>(player().getFriendData(id)));
  }
  Json friendCalled(const std::string& name) const {
    return {{FRIEND_CHARID, id},         {FRIEND_NAME, name}, {FRIEND_LEVEL, 1},
            {CHARACTER_PLAYER_ID, name}, {GUILD_ID, 1},       {GUILD_INITIALS, name},
            {FRIEND_ONLINE, true}};
  }

  const int id = idOf("Pip");
};

TEST_F(HostileFriend, IsAnnouncedInPlainText) {
  befriend("<font color='#00FF6F' size='99'>big</font>");

  EXPECT_EQ(text("GameNotification/messageTxt"), "big has accepted your friend request");
}

TEST_F(HostileFriend, HasReadableConversation) {
  game.click("\"Messaging\"");
  for (const auto& [sent, seen] : hostileTexts) {
    befriend(sent);

    game.click("FriendListTile");
    game.expect("contentTxt", "Your chat");

    EXPECT_EQ(text(), "Your chat with " + seen);
    say("/clear");  // otherwise, the next click would open the friend's profile
  }
}

TEST_F(HostileFriend, HasReadableRequest) {
  game.click("\"Messaging\"");
  for (const auto& name : hostileTexts) {
    receiveRequest(name.sent);

    game.click("FriendListRequestTile");

    game.expect("acceptBtn");
    expectReadableWindows();
  }
}

TEST_F(HostileFriend, IsNamedInQuestionWhetherToRemoveFriend) {
  for (const auto& [sent, seen] : hostileTexts) {
    befriend(sent);
    showFriend();

    game.click("removeBtn");

    game.expect("descTxt");
    EXPECT_THAT(text("descTxt"), HasSubstr(seen));
    expectReadableWindows();
  }
}

TEST_F(Talk, FilterFindsDisguisedWords) {
  logInAndOpenChat();

  for (const char* word : {"&#105;diot", "id<b></b>iot", "id\u200biot", "i\u200ddi\u00adot"}) {
    worldMessageFrom("Fennel", word);
    EXPECT_THAT(lastLine(), EndsWith("Fennel: *****")) << word;
  }
}

TEST_F(Talk, LogStartsWithLatestMessagesFromBeforeItWasOpened) {
  login();
  const int sent = ChatBox::MAX_LINES + 9;
  for (int i = 1; i <= sent; ++i)
    pushToAll(game.server(), ChatDALC::GLOBAL_MESSAGE, lineOf("Fennel", std::to_string(i)));

  openChat();

  EXPECT_EQ(std::ranges::count(text(), '\n') + 1, ChatBox::MAX_LINES);
  EXPECT_THAT(text(), EndsWith("Fennel: " + std::to_string(sent)));
}

TEST_F(Talk, LogContinuesDuringBattle) {
  logInAndOpenChat();
  worldMessageFrom("Fennel", "before");

  startBattle();
  worldMessageFrom("Fennel", "in battle");
  game.click("chatBtn");

  EXPECT_THAT(text(), testing::ContainsRegex("Fennel: before\n[0-9:]+ - Fennel: in battle$"));
}

TEST_F(Talk, ChatClosesWhenBattleEnds) {
  login();
  startBattle();
  game.click("autoPlayBtn");

  game.click("chatBtn");
  game.expect("RevampedChatWindow");

  game.untilGone("RevampedChatWindow");
}

// A chat in which Fennel writes "line 1", "line 2" and so on.
struct BusyLog : Talk {
  void receive(const DALCAction& message, int lines) {
    for (int i = 0; i < lines; ++i)
      pushToAll(game.server(), message, lineOf("Fennel", "line " + std::to_string(++lastNumber)));
    game.wait(300);
  }

  std::string firstVisibleLine() {
    std::istringstream lines(text());
    std::string line;
    for (int i = field("contentTxt").scrollLine(); i > 0; --i) std::getline(lines, line);
    return line;
  }
  bool isAtEnd() { return field("contentTxt").scrollLine() == field("contentTxt").maxScrollLine(); }

  void scrollUp(int lines) {
    game.wheel(game.aim("contentTxt"), lines);
    game.wait(500);
  }

  void expectToKeepPosition(const DALCAction& message) {
    receive(message, 110);
    scrollUp(-99);  // to the end
    scrollUp(9);
    const std::string line = firstVisibleLine();

    receive(message, 90);

    EXPECT_EQ(firstVisibleLine(), line);
  }

  int lastNumber = 0;
};

TEST_F(BusyLog, KeepsScrollPositionInWorldChat) {
  logInAndOpenChat();
  game.click("\"Autoscroll\"");

  expectToKeepPosition(ChatDALC::GLOBAL_MESSAGE);
}

TEST_F(BusyLog, KeepsScrollPositionInGuildChat) {
  login();
  openGuildChat();

  expectToKeepPosition(ChatDALC::GUILD_MESSAGE);
}

TEST_F(BusyLog, ScrollsToAnswerOfCommand) {
  login();
  openGuildChat();
  receive(ChatDALC::GUILD_MESSAGE, 50);
  scrollUp(9);
  ASSERT_FALSE(isAtEnd());

  say("/help");

  EXPECT_TRUE(isAtEnd());
}

// After a command, the log scrolls down to the next line, which is the answer. A whisper has no
// answer, so the next line is only a message from somebody else.
TEST_F(BusyLog, DoesNotScrollAfterWhisper) {
  login();
  openGuildChat();
  receive(ChatDALC::GUILD_MESSAGE, 50);
  say("/w Iris psst");
  closeWhisper();
  scrollUp(9);

  guildMessageFrom("Milo", "Me too!");

  EXPECT_FALSE(isAtEnd());
}

// The player has selected text from "line 16" to the name in "line 20". A new message has to wait
// until the selection is gone, because it would move the text.
struct SelectedLog : BusyLog {
  SelectedLog() {
    login();
    openGuildChat();
    receive(ChatDALC::GUILD_MESSAGE, 20);
    game.drag(game.aimAtWords("contentTxt", "line 16"), game.aimAtWords("contentTxt", "Fennel"));
  }

  TestClipboard clipboard;
};

TEST_F(SelectedLog, HoldsBackNewMessage) {
  guildMessageFrom("Milo", "Me too!");

  EXPECT_THAT(text(), Not(HasSubstr("Me too!")));
}

TEST_F(SelectedLog, ShowsNewMessageAfterClick) {
  guildMessageFrom("Milo", "Me too!");

  game.click(game.aimAtWords("contentTxt", "line"));
  game.wait(100);

  EXPECT_THAT(lastLine(), EndsWith("Milo: Me too!"));
}

// The new message had to wait, because text was selected.
TEST_F(SelectedLog, ShowsNewMessageWhenPlayerWritesAfterCopying) {
  guildMessageFrom("Milo", "Me too!");
  pressControlAnd('C');

  game.type("Look!");
  game.wait(100);

  EXPECT_THAT(lastLine(), EndsWith("Milo: Me too!"));
}

TEST_F(SelectedLog, DoesNotOpenProfileOfNameWhereSelectionEnds) {
  EXPECT_FALSE(game.has("RevampedChatPlayerOptionsWindow"));
}

TEST_F(SelectedLog, CanBeCopied) {
  pressControlAnd('C');

  EXPECT_THAT(clipboard.content, testing::ContainsRegex("16\n.*line 17\n.*line 18\n.*line 19\n"));
}

TEST_F(SelectedLog, LeavesInputReadyAfterCopying) {
  pressControlAnd('C');

  game.type("Look!");

  EXPECT_EQ(text("inputTxt"), "Look!");
}

TEST_F(BusyLog, ClickOnNameWorksEvenIfMessageArrivesBeforeRelease) {
  login();
  openGuildChat();
  receive(ChatDALC::GUILD_MESSAGE, 20);

  game.hold(game.aimAtWords("contentTxt", "Fennel"));
  guildMessageFrom("Milo", "Me too!");
  game.release();

  game.expect("RevampedChatPlayerOptionsWindow", "Fennel");
}

TEST_F(Talk, ClickBesideInputKeepsFocus) {
  logInAndOpenChat();
  worldMessageFrom("Fennel", "Hello!");

  game.type("Half ");
  game.click(game.aimAtWords("contentTxt", "Hello"));
  game.type("a ");
  game.click("\"Autoscroll\"");
  game.type("line");

  EXPECT_EQ(text("inputTxt"), "Half a line");
}

void logOut(Driver& game) {
  MenuScreen::current()->doLogout();
  game.until("CharacterLoginWindow");
}

TEST_F(Talk, NextPlayerStartsWithEmptyChat) {
  logInAndOpenChat();
  say("for my eyes");

  logOut(game);
  login("staff");
  openChat();

  EXPECT_EQ(text(), "");
}

// While its window is closed, the chat is only hidden.
TEST_F(Talk, ChatIsDeletedAfterLogOut) {
  logInAndOpenChat();
  const Weak<DisplayObject> window = &game.find("RevampedChatWindow");

  logOut(game);
  game.wait(1500);  // until the main screen has disappeared

  EXPECT_FALSE(window);
}

TEST_F(Talk, UnknownChannelFallsBackToFirstOne) {
  tellServer("set veteran " + std::string(CHARACTER_CHAT_CHANNEL) + " 9");
  login();

  openChat();

  game.expect("RevampedChatWindow", "English");
  EXPECT_EQ(game.account("veteran").state().at(CHARACTER_CHAT_CHANNEL), 0);
}

// Beside the chat button, the ticker shows the latest message. It ignores the world chat until the
// player has opened the chat for the first time.
struct Ticker : Talk {
  Ticker() {
    login();
    openChat();
    closeChat();
  }
  bool isVisible() { return game.has("PersistentChatScroller"); }
  double width() { return game.find("PersistentChatScroller").width(); }
  static double availableWidth() {
    return MenuScreen::current()->chatButton().parent()->child("placeholderChatLine").width();
  }
};

TEST_F(Ticker, IsHiddenWhileChatIsOpen) {
  openChat();

  worldMessageFrom("Fennel", "hi");

  EXPECT_FALSE(isVisible());
}

TEST_F(Ticker, SkipsMessagesThatArriveWithinOneSecond) {
  worldMessageFrom("Fennel", "first");
  game.wait(300);
  worldMessageFrom("Fennel", "too soon");
  game.wait(1000);

  EXPECT_EQ(text("lineTxt"), "Fennel: first");
}

// A message disappears after 2.5 seconds, and needs another half a second to fade out.
TEST_F(Ticker, ShowsMessageThatArrivesDuringFadeOut) {
  worldMessageFrom("Fennel", "first");
  game.wait(2600);
  ASSERT_LT(game.find("PersistentChatScroller").alpha(), 1);

  worldMessageFrom("Fennel", "next");
  game.wait(1000);

  EXPECT_EQ(text("lineTxt"), "Fennel: next");
  EXPECT_EQ(game.find("PersistentChatScroller").alpha(), 1);
}

TEST_F(Ticker, ShowsLongNameIfMessageIsShort) {
  worldMessageFrom("Fennel of the Farthest Isle", "hi");

  EXPECT_EQ(text("lineTxt"), "Fennel of the Farthest Isle: hi");
}

TEST_F(Ticker, ShortensMessageToAvailableWidth) {
  worldMessageFrom("Fennel", times(250, "F"));

  EXPECT_THAT(text("lineTxt"), testing::MatchesRegex("Fennel: F+ \\.\\.\\."));
  constexpr double WIDTH_OF_LETTER = 12;
  EXPECT_NEAR(width(), availableWidth(), WIDTH_OF_LETTER);
}

TEST_F(Ticker, DisappearsWhenPageChanges) {
  worldMessageFrom("Fennel", "hi");
  ASSERT_TRUE(isVisible());

  game.click("shopBtn");

  EXPECT_FALSE(isVisible());
}

TEST_F(Ticker, CanBeSwitchedOff) {
  Droskans::SAVE_STATE().setPersistentChat(false);

  worldMessageFrom("Fennel", "unwanted");

  EXPECT_FALSE(isVisible());
}

TEST_F(Ticker, ShowsMessageFromFriend) {
  makeFriends("Pip");

  messageFrom("Pip", "Anybody?");

  game.expect("lineTxt", "Pip: Anybody?");
}

TEST_F(Ticker, HidesMessagesFromFriendsWhileWorldChatIsOff) {
  makeFriends("Pip");
  openChat();
  disableWorldChat();
  closeChat();

  messageFrom("Pip", "Anybody?");
  game.wait(600);

  EXPECT_FALSE(isVisible());
}

// Without a guild, the game must not request the guild's log. The server would reject that, and an
// error message would appear in the chat.
TEST_F(Talk, GuildChatIsClosedAndEmptyAfterLeavingGuild) {
  login();
  openGuildChat();
  guildMessageFrom("Milo", "Hello!");

  tellServer("guild veteran none");
  game.expect("GuildChat", "Join a guild");
  game.wait(60'000);  // until any request would have failed

  EXPECT_EQ(text("GuildChat/contentTxt"), "");
}

// Without chat settings in the game data, there is no chat.
TEST_F(PlayTest, ServerCanDisableChat) {
  game.server().data.put("VariableBook.xml", "<x><variables/></x>");

  game.login("veteran");
  game.gone("Chat");

  game.click("eventsBtn");
  game.gone("Chat");

  tellServer("fight veteran 1 0 3");  // starts a battle
  game.until("ability0");
  game.gone("BattleScreen/chatBtn");
}

}  // namespace
