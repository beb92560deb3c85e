#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/chat/ChatLine.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "runtime/display/Clipboard.h"
#include "runtime/display/Markup.h"
#include "tests/chat/Talk.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/FriendOptionsWindow.h"
#include "ui/game/GameNotification.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"

namespace {

using testing::EndsWith, testing::HasSubstr, testing::Not, testing::StartsWith;

std::string times(int count, const std::string& text) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}

TEST_F(Talk, InputIsSentRejectedOrRunAsCommand) {
  tellServer("friends veteran Pip");
  login();
  openChat();

  const struct {
    const char *typed, *shown;
  } cases[] = {{"It's 1 < 2 & fine", ": It’s 1 < 2 & fine"},
               {"IT'S 1 < 2 & FINE", "You cannot send the same message twice!"},
               {"   ", "You cannot send blank messages!"},
               {"<b></b>", "You cannot send blank messages!"},
               {"/", "Unknown command"},
               {"/dance", "Unknown command"},
               {"/ HELP", " - clear - (clears chat log)"},
               {"/W", "Correct format: '/W name message'"},
               {"/tell 9", "Correct format: '/tell name message'"},
               {"/w Pip", "Correct format: '/w name message'"}};
  for (const auto& [typed, shown] : cases) {
    say(typed);
    EXPECT_THAT(lastLine(), EndsWith(shown)) << typed;
  }
  EXPECT_EQ(text("inputTxt"), "/w Pip");  // a rejected message stays in the field

  say("/clear");
  EXPECT_EQ(text(), "");
}

TEST_F(Talk, PlayerCanSendFiveMessagesAtOnceAndThenOneEveryTwoSeconds) {
  login();
  openChat();

  for (int i = 1; i <= 6; ++i) say("line " + std::to_string(i));
  EXPECT_THAT(text(), EndsWith("line 5\nWhoa! Slow down buddy!"));

  game.wait(1700);
  say("line 7");
  say("line 8");
  EXPECT_THAT(text(), EndsWith("line 7\nWhoa! Slow down buddy!"));
  EXPECT_EQ(text("inputTxt"), "line 8");
}

TEST_F(Talk, DisabledChatNeitherSendsNorReceives) {
  login();
  openChat();

  play({"click \"Enabled\"", "click inputTxt"});
  say("/help");
  worldMessageFrom("Fennel", "unheard");

  EXPECT_EQ(lastLine(), "You cannot send messages while chat is disabled!");
  tellServer("has veteran " + std::string(CHARACTER_GLOBAL_CHAT_ENABLED) + " false");
}

TEST_F(Talk, RepeatedMessageIsRejectedOnlyIfSameRecipientGotIt) {
  tellServer("friends veteran Fennel Pip");
  login();
  openChat();

  refuseNext(game.server(), ChatDALC::GLOBAL_MESSAGE, ErrorCode::CHAT_MUTE);
  for (const char* shown : {"Still muted: ", ": hi", "the same message twice!"}) {
    say("hi");
    EXPECT_THAT(lastLine(), HasSubstr(shown));
  }

  game.click("\"Messaging\"");
  for (const std::string name : {"Fennel", "Pip"}) {
    play({"click FriendListTile\"" + name + "\"", "wait 500"});
    say("hi");
    EXPECT_THAT(lastLine(), EndsWith(": hi")) << name;
  }
}

TEST_F(Talk, GuildChatAcceptsLongButNotBlankMessages) {
  login();
  openChat();
  game.click("\"Guild\"");

  say("   ");
  EXPECT_EQ(lastLine(), "You cannot send blank messages!");

  say(times(250, "'"));
  EXPECT_THAT(lastLine(), EndsWith(": " + times(250, "’")));
}

TEST_F(Talk, InputRegainsFocusWhenWhisperCloses) {
  login();
  openChat();
  say("/w " + std::to_string(idOf("Iris")) + " between us");
  game.expect("ConversationWindow/contentTxt", "Rowan: between us");
  game.wait(600);
  say("this too");
  game.expect("ConversationWindow/contentTxt", "Rowan: this too");

  play({"click RevampedConversationWindow/closeBtn", "gone ConversationWindow"});
  say("after a whisper");

  EXPECT_THAT(lastLine(), EndsWith(": after a whisper"));
}

TEST_F(Talk, InputRegainsFocusWhenProfileCloses) {
  login();
  openChat();
  push(ChatDALC::GLOBAL_MESSAGE, lineOf("Iris", "look at me", idOf("Iris")));

  play({"link contentTxt Iris", "click RevampedChatPlayerOptionsWindow/closeBtn",
        "gone RevampedChatPlayerOptionsWindow"});
  say("after a profile");

  EXPECT_THAT(lastLine(), EndsWith(": after a profile"));
}

TEST_F(Talk, WhisperFindsFriendsGuildMembersAndWriters) {
  const Json psst{{CHAT_MESSAGE, "psst"}};
  tellServer("friends veteran Pip");
  tellServer("guild Hazel Skywardens 3");
  game.as("Pip");
  game.as("Hazel");
  login();
  openChat();
  game.as("Iris").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Hi all!"}});

  const struct {
    const char *typed, *name;
  } cases[] = {{"pip", "Pip"}, {"Hazel", "Hazel"}, {"[ABC]IRIS", "Iris"}};
  for (const auto& [typed, name] : cases) {
    say(std::string("/w ") + typed + " psst");
    game.expect("ConversationWindow/contentTxt", "psst");
    play({"click RevampedConversationWindow/closeBtn", "gone ConversationWindow"});
    EXPECT_TRUE(game.as(name).heard(ChatDALC::PRIVATE_MESSAGE, psst)) << name;
  }

  say("/w Tansy psst");
  game.expect("contentTxt", "Couldn't find anybody called Tansy.");
  EXPECT_EQ(text("WorldChat/inputTxt"), "/w Tansy psst");
}

TEST_F(Talk, WhisperFromGuildTabReachesOnlyItsRecipient) {
  tellServer("guild Hazel Skywardens 3");
  game.as("Hazel");
  login();
  openChat();
  play({"click \"Guild\"", "wait 100"});

  say("/w Hazel shall we found our own?");
  game.wait(100);

  const Json question{{CHAT_MESSAGE, "shall we found our own?"}};
  EXPECT_TRUE(game.as("Hazel").heard(ChatDALC::PRIVATE_MESSAGE, question));
  EXPECT_FALSE(game.as("Hazel").heard(ChatDALC::GUILD_MESSAGE));
}

TEST_F(Talk, WhisperWaitsForUnfinishedMessageThenTakesFocus) {
  login();
  openChat();
  game.type("Half a ");

  whisperFrom("Iris", "What is your number?");
  game.wait(2000);
  game.gone("ConversationWindow");

  play({"type sentence", "key ENTER", "expect ConversationWindow"});
  EXPECT_THAT(text("WorldChat/contentTxt"), EndsWith(": Half a sentence"));
  // A window that has just appeared ignores ENTER.
  play({"type 555-0199", "wait 600", "key ENTER", "wait 100"});
  EXPECT_TRUE(game.as("Iris").heard(ChatDALC::PRIVATE_MESSAGE, {{CHAT_MESSAGE, "555-0199"}}));
}

TEST_F(Talk, SecondWhisperWaitsForReplyToFirst) {
  login();
  whisperFrom("Iris", "What is your number?");
  play({"expect ConversationWindow", "wait 600", "type 555-"});

  whisperFrom("Odo", "Hello!");
  game.wait(2000);
  game.gone("RevampedConversationWindow\"ODO\"");

  play({"type 0199", "key ENTER", "expect RevampedConversationWindow\"ODO\""});
  EXPECT_TRUE(game.as("Iris").heard(ChatDALC::PRIVATE_MESSAGE, {{CHAT_MESSAGE, "555-0199"}}));
}

TEST_F(Talk, WhisperKeepsUnsentTextWhenClosed) {
  login();
  openChat();
  whisperFrom("Iris", "What is your number?");
  play({"expect ConversationWindow", "wait 600", "type begun", "wait 600",
        "click RevampedConversationWindow/closeBtn", "wait 600"});
  play({"type to all", "expect WorldChat/inputTxt to all", "key ENTER"});

  whisperFrom("Iris", "Well?");
  game.wait(2000);

  EXPECT_EQ(text("RevampedConversationWindow/inputTxt"), "begun");
}

TEST_F(Talk, WhisperStaysOpenWhenPageChanges) {
  login();
  game.wait(2000);
  const Point story = game.aim("storyBtn");

  Json whisper = lineOf("Iris", "Psst!");
  whisper.update({{CHAT_PLAYER_NAME, "Iris"}, {CHAT_PLAYER_CHAR_ID, 9}});
  push(ChatDALC::PRIVATE_MESSAGE, whisper);
  game.click(story);  // before the whisper is visible

  play({"expect ZonePage", "expect ConversationWindow Psst!", "wait 600", "type Yes?",
        "expect inputTxt Yes?"});
}

TEST_F(Talk, PhoneKeyboardClosesAfterSending) {
  play({"restart platform=1"});
  login();
  openChat();

  game.click("inputTxt");
  say("Hi!");

  EXPECT_FALSE(Droskans::STAGE()->wantsText());
}

TEST_F(Talk, BackgroundErrorWaitsForUnfinishedMessage) {
  login();
  openChat();
  tellServer("lag 1000");
  refuseNext(game.server(), CharacterDALC::SAVE_CONFIG, ErrorCode::CHAT_MUTE);
  ask(CharacterDALC::doSaveConfig(player()), &player(), [] {}, {.loading = false});

  play({"click inputTxt", "type Half a ", "wait 3000", "gone RevampedDialogWindow"});

  play({"type sentence", "expect inputTxt Half a sentence", "key ENTER",
        "expect RevampedDialogWindow"});
}

TEST_F(Talk, ModeratorSeesWhyMutingFailed) {
  tellServer("set veteran " + std::string(CHARACTER_MODERATOR) + " true");
  login();
  openChat();
  game.as("staff").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Behave!"}});

  play({"link contentTxt Warden", "click muteBtn"});
  dismiss("only players of a lower rank");

  refuseNext(game.server(), ChatDALC::MUTE, ErrorCode::PLAYER_DOESNT_EXIST);
  game.click("muteBtn");
  dismiss("Player does not exist");
}

TEST_F(Talk, PastedTextOfAnyScriptIsSentAsOneLine) {
  login();
  openChat();
  const auto before = std::exchange(Clipboard::read, [] {
    return "안녕\nสวัสดี नमस्ते 👩‍👩‍👧";
  });

  Droskans::STAGE()->pressKey('V', {.ctrl = true});
  Clipboard::read = before;
  game.key("ENTER");
  game.wait(100);

  EXPECT_THAT(text(),
              EndsWith(": 안녕 สวัสดี नमस्ते 👩‍👩‍👧"));
}

// A player whose name and messages try to disturb the screens of others. Pip has this part.
struct HostilePlayer : Talk {
  // Closes the front window after checking that everything in it is readable.
  void checkAndClose(int windows = 1) {
    for (int i = 0; i < windows; ++i) {
      play({"wait 100", "check"});
      Util::removeObject(DialogManager::getLastDialog());
    }
  }

  // Expects one line of markup with a single link, to the player's profile.
  void expectHarmlessMarkup(const Json& message, const std::string& name) {
    const ChatLine line = *ChatLine::fromEsObject(localserver::toServerObject(message));
    EXPECT_EQ(line.name, name);
    EXPECT_THAT(line.message, StartsWith(name));

    const StyledText styled = parseMarkup(line.markupWithoutTime(), {});
    const std::string whole = name + ": " + line.message;
    const StyledText::Run plainText{int(whole.size()), {}, ""};
    ASSERT_EQ(styled.runs.size(), 2u);
    EXPECT_EQ(styled.runs[0].link, "charLink," + std::to_string(id));
    EXPECT_EQ(styled.runs[1], plainText);
  }

  void expectInTickerAndLog(const Json& message, const std::string& whole) {
    DialogManager::clearDialogs();
    push(ChatDALC::GLOBAL_MESSAGE, message);
    EXPECT_THAT(whole, StartsWith(text("lineTxt").substr(0, 20)));
    EXPECT_LE(game.find("PersistentChatScroller").width(), 640);

    openChat();
    EXPECT_THAT(lastLine(), EndsWith(" - " + whole));
  }

  void expectInWhisper(Json message, const std::string& name, const std::string& whole) {
    message.update({{CHAT_PLAYER_CHAR_ID, ++partner}, {CHAT_PLAYER_NAME, name}});
    push(ChatDALC::PRIVATE_MESSAGE, message);
    EXPECT_EQ(text("ConversationWindow/contentTxt"), whole);
    checkAndClose();
  }

  // Opens the player's profile, the list of muted players and that of ignored players.
  void expectInProfileAndLists(const std::string& sentName, const std::string& name) {
    game.server().change(
        [&] { game.server().accounts.withId(id)->state()[CHARACTER_NAME] = sentName; });
    play({"click optionsBtn", "click muteListBtn", "click selectBtn", "click ignoreBtn",
          "expect ignoreBtn Unignore"});
    checkAndClose();

    game.click("ChatMuteTile/removeBtn");
    EXPECT_THAT(text("descTxt"), HasSubstr(name));
    checkAndClose(3);
    player().removeChatData(id);
  }

  // Lets the player ask to be a friend and become one.
  void expectInFriendsAndRequests(const std::string& sentName, const std::string& name) {
    const Json person = {{FRIEND_CHARID, id},  {FRIEND_NAME, sentName},
                         {FRIEND_LEVEL, 1},    {CHARACTER_PLAYER_ID, sentName},
                         {GUILD_ID, 1},        {GUILD_INITIALS, sentName},
                         {FRIEND_ONLINE, true}};
    push(FriendDALC::FRIEND_ADDED, person);
    EXPECT_EQ(Droskans::PROJECT()->notification()->child<TextField>("messageTxt").text(),
              name + " has accepted your friend request");

    push(FriendDALC::RECEIVE_REQUEST, person);
    play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt Your chat"});
    EXPECT_EQ(text(), "Your chat with " + name);
    say("/clear");

    play({"click FriendListRequestTile", "wait 500"});
    checkAndClose();
    DialogManager::showDialog(make<FriendOptionsWindow>(player().getFriendData(id)));
    play({"click removeBtn", "wait 500"});
    EXPECT_THAT(text("descTxt"), HasSubstr(name));
    checkAndClose(2);
  }

  // Undoes what the functions above have changed.
  void forget() {
    game.click("\"World\"");
    closeChat();
    game.untilGone("GameNotification");
    openChat();
    push(FriendDALC::FRIEND_REMOVED, {{CHARACTER_ID, id}});
    player().removeRequestData(id);
  }

  const int id = idOf("Pip");
  int partner = 500;  // id of the last conversation
};

TEST_F(HostilePlayer, CannotForgeMessagesOrBreakLayout) {
  const struct {
    std::string sent, seen;
  } texts[] = {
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
  login("staff");
  openChat();
  game.allow("has an unfilled mark");  // text that looks like a tag is shown unchanged
  constexpr int week = 604'800, spite = 1;
  ChatDALC::doMute(id, week, spite, "");

  for (const auto& [sent, seen] : texts) {
    SCOPED_TRACE(seen);
    const Json message = lineOf(sent, sent, id);
    const std::string whole =
        seen + ": " + ChatLine::fromEsObject(localserver::toServerObject(message))->message;
    expectHarmlessMarkup(message, seen);
    expectInTickerAndLog(message, whole);
    expectInWhisper(message, sent, whole);
    expectInProfileAndLists(sent, seen);
    expectInFriendsAndRequests(sent, seen);
    forget();
  }
}

TEST_F(Talk, FilterFindsDisguisedWords) {
  login();
  openChat();

  for (const char* word : {"&#105;diot", "id<b></b>iot", "id\u200biot", "i\u200ddi\u00adot"}) {
    worldMessageFrom("Fennel", word);
    EXPECT_THAT(lastLine(), EndsWith("Fennel: *****")) << word;
  }
}

TEST_F(Talk, LogKeepsLastMessagesEvenBeforeChatIsOpenedAndDuringBattle) {
  // The world chat is off until the player opens it.
  tellServer("set veteran " + std::string(CHARACTER_GLOBAL_CHAT_ENABLED) + " false");
  login();
  for (int i = 1; i <= 60; ++i)
    pushToAll(game.server(), ChatDALC::GLOBAL_MESSAGE, lineOf("Fennel", std::to_string(i)));
  game.wait(70);
  EXPECT_FALSE(game.has("PersistentChatScroller"));

  openChat();
  constexpr int lines = 51;
  EXPECT_EQ(std::ranges::count(text(), '\n'), lines - 1);
  EXPECT_THAT(text(), testing::ContainsRegex("^[0-9:]+ - Fennel: 10\n"));

  play({"server fight veteran 1 0 1", "until ability0", "gone RevampedChatWindow"});
  worldMessageFrom("Fennel", "in battle");
  play({"click chatBtn", "wait 600"});
  EXPECT_THAT(text(), testing::ContainsRegex("Fennel: 60\n[0-9:]+ - Fennel: in battle$"));
}

TEST_F(Talk, ChatClosesWhenBattleEnds) {
  login();
  play({"server fight veteran 1 0 1", "until ability0", "click autoPlayBtn", "click chatBtn",
        "expect RevampedChatWindow", "until gone RevampedChatWindow"});
}

// The world chat and the guild chat, while others write many messages.
struct BusyLog : Talk {
  void receive(const DALCAction& message, int lines) {
    for (int i = 1; i <= lines; ++i)
      pushToAll(game.server(), message, lineOf("Fennel", "line " + std::to_string(i)));
    game.wait(300);
  }
  void openGuildChat() {
    openChat();
    play({"click \"Guild\"", "wait 500"});
  }

  std::string firstVisibleLine() {
    std::istringstream lines(text());
    std::string line;
    for (int i = field("contentTxt").scrollLine(); i > 0; --i) std::getline(lines, line);
    return line;
  }
  bool isAtEnd() { return field("contentTxt").scrollLine() == field("contentTxt").maxScrollLine(); }

  void expectToKeepPosition(const DALCAction& message) {
    receive(message, 110);
    play({"wheel contentTxt -99", "wait 500", "wheel contentTxt 9", "wait 500"});
    const std::string line = firstVisibleLine();

    receive(message, 90);
    EXPECT_EQ(firstVisibleLine(), line);

    say("/help");
    EXPECT_TRUE(isAtEnd());  // the player wants to see the answer
  }
  // Whispers appear in their own window.
  void expectNotToScrollAfterWhisper(const DALCAction& message) {
    game.click("inputTxt");
    say("/w Iris psst");
    play({"click RevampedConversationWindow/closeBtn", "wait 500", "wheel contentTxt 9",
          "wait 500"});

    receive(message, 1);

    EXPECT_FALSE(isAtEnd());
  }
};

TEST_F(BusyLog, KeepsScrollPositionInWorldChat) {
  login();
  openChat();
  game.click("\"Autoscroll\"");

  expectToKeepPosition(ChatDALC::GLOBAL_MESSAGE);
  expectNotToScrollAfterWhisper(ChatDALC::GLOBAL_MESSAGE);
}

TEST_F(BusyLog, KeepsScrollPositionInGuildChat) {
  login();
  openGuildChat();

  expectToKeepPosition(ChatDALC::GUILD_MESSAGE);
  expectNotToScrollAfterWhisper(ChatDALC::GUILD_MESSAGE);
}

TEST_F(BusyLog, KeepsSelectionUntilItIsCopied) {
  login();
  openGuildChat();
  std::string copied;
  const auto before =
      std::exchange(Clipboard::write, [&](const std::string& text) { copied = text; });

  // Select text across several lines, and release the pointer on a name.
  receive(ChatDALC::GUILD_MESSAGE, 20);
  game.drag(game.aimAtWords("contentTxt", "line 16"), game.aimAtWords("contentTxt", "Fennel"));
  receive(ChatDALC::GUILD_MESSAGE, 1);
  Droskans::STAGE()->pressKey('C', {.ctrl = true});
  Clipboard::write = before;

  EXPECT_THAT(copied, testing::ContainsRegex("16\n.*line 17\n.*line 18\n.*line 19\n"));
  EXPECT_THAT(lastLine(), EndsWith("line 20"));
  EXPECT_FALSE(game.has("RevampedChatPlayerOptionsWindow"));

  // Now the player can continue typing, and the new message appears.
  play({"type Look!", "expect inputTxt Look!", "wait 100"});
  EXPECT_THAT(lastLine(), EndsWith("line 1"));
}

TEST_F(BusyLog, ClickClearsSelectionAndShowsNewMessages) {
  login();
  openGuildChat();
  receive(ChatDALC::GUILD_MESSAGE, 20);
  game.drag(game.aimAtWords("contentTxt", "line 18"), game.aimAtWords("contentTxt", "line 19"));
  guildMessageFrom("Milo", "Late");
  EXPECT_THAT(lastLine(), EndsWith("line 20"));

  play({"link contentTxt line", "wait 100"});

  EXPECT_THAT(lastLine(), EndsWith("Late"));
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
  login();
  openChat();
  worldMessageFrom("Fennel", "Hello!");

  play({"type Half ", "link contentTxt Hello", "type a ", "click \"Autoscroll\"", "type line"});

  game.expect("inputTxt", "Half a line");
}

TEST_F(Talk, NextPlayerStartsWithEmptyChat) {
  login();
  openChat();
  say("for my eyes");
  const Weak<DisplayObject> window = &game.find("RevampedChatWindow");

  MenuScreen::current()->doLogout();
  play({"until CharacterLoginWindow", "wait 1500"});
  EXPECT_FALSE(window);

  login("staff");
  openChat();
  EXPECT_EQ(text(), "");
}

TEST_F(Talk, UnknownChannelFallsBackToFirstOne) {
  const std::string channel = std::string(CHARACTER_CHAT_CHANNEL) + " ";
  tellServer("set veteran " + channel + "9");
  login();

  openChat();

  game.expect("RevampedChatWindow", "English");
  tellServer("has veteran " + channel + "0");
}

TEST_F(Talk, TickerShowsOneMessagePerSecondWhileChatIsClosed) {
  login();
  openChat();
  worldMessageFrom("Fennel", "seen in the window");
  EXPECT_FALSE(game.has("PersistentChatScroller"));

  closeChat();
  worldMessageFrom("Fennel", "first");
  game.wait(300);
  worldMessageFrom("Fennel", "too soon");
  EXPECT_THAT(text("lineTxt"), EndsWith("Fennel: first"));

  game.wait(2300);  // the ticker is fading out
  worldMessageFrom("Fennel", "next");
  game.wait(1000);
  EXPECT_THAT(text("lineTxt"), EndsWith("Fennel: next"));
  EXPECT_EQ(game.find("PersistentChatScroller").alpha(), 1);
}

TEST_F(Talk, TickerShortensOnlyLongMessages) {
  login();
  openChat();
  closeChat();

  worldMessageFrom("Fennel of the Farthest Isle", "hi");
  EXPECT_EQ(text("lineTxt"), "Fennel of the Farthest Isle: hi");

  game.wait(1000);
  worldMessageFrom("Fennel", times(100, "F&lt;"));
  EXPECT_THAT(text("lineTxt"), testing::MatchesRegex("Fennel: (F<){10,60}F? \\.\\.\\."));
  EXPECT_NEAR(game.find("PersistentChatScroller").width(), 620, 12);
}

TEST_F(Talk, TickerIsHiddenOnPagesWithoutChatAndIfSwitchedOff) {
  login();
  openChat();
  closeChat();
  worldMessageFrom("Fennel", "hi");
  EXPECT_TRUE(game.has("PersistentChatScroller"));

  game.click("shopBtn");
  EXPECT_FALSE(game.has("PersistentChatScroller"));

  game.click("backBtn");
  Droskans::SAVE_STATE().setPersistentChat(false);
  game.wait(1000);
  worldMessageFrom("Fennel", "unwanted");
  EXPECT_FALSE(game.has("PersistentChatScroller"));
}

// A player who ignores Fennel.
struct Ignoring : Talk {
  void ignore(const std::string& name) {
    game.as("veteran").ask(ChatDALC::IGNORE, {{CHARACTER_ID, idOf(name)}});
    game.as("veteran").leave();
  }
};

TEST_F(Ignoring, HidesWorldMessagesOfEverybodyExceptStaff) {
  ignore("Fennel");
  login();
  openChat();

  Json line = lineOf("Fennel", "hello", idOf("Fennel"));
  push(ChatDALC::GLOBAL_MESSAGE, line);
  EXPECT_EQ(text(), "");

  line.update({{CHARACTER_MODERATOR, true}, {GUILD_INITIALS, "OWL"}});
  push(ChatDALC::GLOBAL_MESSAGE, line);
  EXPECT_THAT(text(), EndsWith(" - [OWL]Fennel: hello"));
}

TEST_F(Ignoring, WhisperOnlyMarksChatButtonUntilChatIsOpened) {
  ignore("Fennel");
  login();

  whisperFrom("Fennel", "Psst!");
  play({"expect Chat/badge", "gone RevampedConversationWindow"});

  play({"click Chat", "gone Chat/badge", "expect RevampedConversationWindow Psst!"});
}

TEST_F(Ignoring, WritingToIgnoredPlayerShowsTheirWhisper) {
  ignore("Fennel");
  login();
  whisperFrom("Fennel", "Again!");
  game.expect("Chat/badge");

  ChatDALC::doPrivateMessage("What?", idOf("Fennel"));

  play({"expect RevampedConversationWindow Again!", "gone Chat/badge"});
}

TEST_F(Ignoring, MessageFromIgnoredFriendShowsBadgeOnlyIfStaff) {
  tellServer("friends veteran Fennel Pip");
  tellServer("set Fennel " + std::string(CHARACTER_MODERATOR) + " true");
  ignore("Fennel");
  ignore("Pip");
  messageFrom("Pip", "while away");
  login();
  game.gone("Chat/badge");

  messageFrom("Pip", "hello");
  play({"wait 500", "gone Chat/badge"});

  messageFrom("Fennel", "hello");
  play({"expect Chat/badge", "restart", "login veteran", "expect Chat/badge"});
}

TEST_F(Talk, HistoryShowsWhenMissedMessageWasSent) {
  tellServer("friends veteran Fennel");
  tellServer("clock +60");
  messageFrom("Fennel", "while away");
  const std::string sent = Util::timeOfDay(Loop::wallClock());
  game.skip(5000);
  login();
  openChat();

  play({"expect Chat/badge", "click \"Messaging\"", "greyed sendBtn", "click FriendListTile",
        "expect contentTxt while away"});

  EXPECT_EQ(text(), "Your chat with Fennel\n" + sent + " - Fennel: while away");
  game.gone("Chat/badge");
}

TEST_F(Talk, BadgeDisappearsWithUnreadFriend) {
  tellServer("friends veteran Odo");
  messageFrom("Odo", "goodbye");
  login();
  game.expect("Chat/badge");

  game.as("Odo").ask(FriendDALC::REMOVE_FRIEND, {{CHARACTER_ID, idOf("veteran")}});

  game.gone("Chat/badge");
}

TEST_F(Talk, BadgeShowsUnreadMessagesUntilTheirConversationIsOpen) {
  tellServer("friends veteran Fennel Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Fennel\"",
        "expect contentTxt Your chat with Fennel"});

  messageFrom("Pip", "psst");
  play({"expect Chat/badge", "expect FriendListTile\"Pip\"/unreadIcon"});
  EXPECT_THAT(text(), Not(HasSubstr("psst")));

  play({"click FriendListTile\"Pip\"", "expect contentTxt psst", "gone Chat/badge"});

  closeChat();
  messageFrom("Pip", "again");
  play({"expect Chat/badge", "expect lineTxt again", "click Chat", "gone Chat/badge"});
}

TEST_F(Talk, ServerRemembersWhichMessagesWereRead) {
  tellServer("friends veteran Pip");
  login();
  messageFrom("Pip", "hello");
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt hello",
        "gone Chat/badge"});

  play({"restart", "login veteran", "gone Chat/badge"});

  messageFrom("Pip", "goodbye");
  play({"expect Chat/badge", "restart", "login veteran", "expect Chat/badge"});
}

TEST_F(Talk, FormerMemberNoLongerRequestsGuildLog) {
  static int requests;
  requests = 0;
  DataAccess::transport = [](const ServerObject& request) {
    const bool isForLog = request.getInteger(DALC_ID) == ServerPlugin::CHAT_DALC &&
                          request.getInteger(ACTION_TYPE) == ChatDALC::LOAD_GUILDLOGS.code;
    if (isForLog) ++requests;
    ServerPlugin::send(request);
  };
  login();
  refuseNext(game.server(), ChatDALC::LOAD_GUILDLOGS, ErrorCode::SERVER_MAINTENANCE);
  openChat();
  EXPECT_EQ(requests, 1);

  tellServer("guild veteran none");
  play({"click \"Guild\"", "expect GuildChat Join a guild", "wait 60000"});

  EXPECT_EQ(requests, 1);
  DataAccess::transport = ServerPlugin::send;
}

TEST_F(Talk, FriendMessageIsReadOnlyOnceHistoryIsShown) {
  tellServer("friends veteran Pip");
  login();
  messageFrom("Pip", "Meet me at noon!");
  game.wait(600);
  openChat();

  game.click("\"Messaging\"");
  refuseNext(game.server(), ChatDALC::LOAD_ONE_TO_ONE_MESSAGES, ErrorCode::EVENT_ERROR);
  play({"click FriendListTile", "click RevampedDialogWindow/closeBtn",
        "expect OneToOneChat Select a friend to chat!", "wait 600", "expect unreadIcon"});

  play({"click FriendListTile", "expect OneToOneChat/contentTxt noon", "gone unreadIcon"});
}

TEST_F(Talk, FriendMessageAppearsInConversationEvenWhileWorldChatIsOff) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt Your chat",
        "click \"World\"", "click \"Enabled\"", "click \"Messaging\""});

  messageFrom("Pip", "Help!");
  game.expect("OneToOneChat/contentTxt", "Help!");  // must be visible, because it counts as read

  closeChat();
  messageFrom("Pip", "Anybody?");
  game.wait(600);
  EXPECT_FALSE(game.has("PersistentChatScroller"));
}

TEST_F(Talk, EachFriendKeepsDraftEvenIfHistoryCannotBeLoaded) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"",
        "expect contentTxt Your chat with Pip", "type Dear Pip"});

  play({"click FriendListTile\"Milo\"", "expect contentTxt Your chat with Milo"});
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");

  refuseNext(game.server(), ChatDALC::LOAD_ONE_TO_ONE_MESSAGES, ErrorCode::EVENT_ERROR);
  play({"click FriendListTile\"Pip\"", "click RevampedDialogWindow/closeBtn", "wait 600",
        "key ENTER", "click FriendListTile\"Pip\"", "expect inputTxt Dear Pip"});
}

TEST_F(Talk, OpeningOneConversationKeepsUnreadMarkOfAnother) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"",
        "expect contentTxt Your chat with Pip", "click \"World\""});
  game.as("Milo").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Morning!"}});
  messageFrom("Pip", "Help!");

  play({"link contentTxt Milo", "expect contentTxt Your chat with Milo"});

  game.expect("FriendListTile\"Pip\"/unreadIcon");
}

TEST_F(Talk, RejectedMessageReturnsToItsOwnConversation) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"",
        "expect contentTxt Your chat with Pip"});

  tellServer("lag 1500");
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  play(
      {"type The secret is", "key ENTER", "wait 200", "click FriendListTile\"Milo\"", "wait 4000"});

  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");
  play({"click FriendListTile\"Pip\"", "expect inputTxt The secret is"});
}

// The server rejects messages to a former friend, so the player learns that they aren't delivered.
TEST_F(Talk, FormerFriendStaysRecipient) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt Your chat", "wait 500"});

  play({"click FriendListTile", "click addFriendBtn", "click yesBtn", "gone FriendListTile"});
  EXPECT_EQ(text("OneToOneChat/contentTxt"), "");

  game.click("inputTxt");
  say("Come back!");
  EXPECT_THAT(lastLine(), HasSubstr("not currently friends"));
  EXPECT_EQ(text("inputTxt"), "Come back!");
}

TEST_F(Talk, NewMessageDoesNotReorderFriends) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"", "expect contentTxt chat with Pip",
        "wait 600"});
  const Point pip = game.aim("FriendListTile\"Pip\""), milo = game.aim("FriendListTile\"Milo\"");
  say("Hello!");
  game.click(milo);
  game.expect("contentTxt", "chat with Milo");

  messageFrom("Milo", "Are you there?");
  game.wait(70);
  game.click(pip);

  game.expect("contentTxt", "chat with Pip");
}

TEST_F(Talk, FriendsWindowOpensUnreadConversation) {
  tellServer("friends veteran Pip");
  game.as("Pip");
  login();

  messageFrom("Pip", "psst");
  play({"click More", "click friendsBtn", "click FriendListTile", "click chatBtn",
        "expect OneToOneChat/contentTxt psst", "gone ConversationWindow", "gone Chat/badge"});

  // The friends window can also be opened from the chat.
  game.click("friendsBtn");
  messageFrom("Pip", "again");
  play({"click FriendListTile", "click chatBtn", "expect OneToOneChat/contentTxt again",
        "gone FriendWindow"});
}

TEST_F(Talk, MessageStaysUnreadWhileFriendsWindowCoversChat) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "click friendsBtn", "expect FriendWindow"});

  messageFrom("Pip", "psst");
  game.expect("FriendWindow/unreadIcon");

  play({"click FriendWindow/closeBtn", "expect contentTxt psst", "gone Chat/badge"});
}

TEST_F(Talk, PlayerWhoIsTooYoungGetsNoChatOrWhispers) {
  // The first NO may be a mistake, so the game asks whether the player really is too young.
  play({"login veteran", "click Chat", "click noBtn", "wait 700", "click noBtn"});

  play({"click Chat", "click noBtn", "wait 700", "click yesBtn", "gone Chat"});
  whisperFrom("Fennel", "hello child");
  play({"wait 600", "gone ConversationWindow"});

  // The player's age is asked again on the event page, and when another player logs in.
  play({"click eventsBtn", "click Chat", "expect RevampedDialogWindow at least 13", "key F9",
        "until CharacterLoginWindow", "login staff", "click Chat",
        "expect RevampedDialogWindow at least 13"});
}

TEST_F(Talk, WhisperReceivedBeforeAgreementAppearsWithChat) {
  game.login("veteran");
  whisperFrom("Iris", "hello stranger");
  play({"expect Chat/badge", "gone ConversationWindow"});

  play({"click Chat", "click yesBtn", "click RevampedChatAgreementWindow/yesBtn",
        "expect ConversationWindow hello stranger"});

  // It appears only once.
  play({"click RevampedConversationWindow/closeBtn", "click RevampedChatWindow/closeBtn",
        "gone Chat/badge", "click Chat", "wait 600", "gone ConversationWindow"});
}

TEST_F(Talk, FriendsWindowAsksForAgeAndTermsBeforeChat) {
  tellServer("friends veteran Fennel");
  game.as("Fennel");
  game.login("veteran");
  whisperFrom("Iris", "hello stranger");
  play({"wait 600", "gone ConversationWindow"});

  play({"click More", "click friendsBtn", "click FriendListTile\"Fennel\"", "click chatBtn",
        "expect RevampedDialogWindow at least 13", "click yesBtn",
        "click RevampedChatAgreementWindow/noBtn", "gone ConversationWindow"});
  play({"click chatBtn", "click RevampedChatAgreementWindow/yesBtn", "expect ConversationWindow"});

  whisperFrom("Iris", "still here");
  game.expect("ConversationWindow", "still here");
  EXPECT_THAT(text("RevampedConversationWindow\"IRIS\"/contentTxt"),
              HasSubstr("Iris: hello stranger"));
}

TEST_F(Talk, ServerCanDisableChat) {
  game.server().data.put("VariableBook.xml", "<x><variables/></x>");

  play({"login veteran", "gone Chat", "click eventsBtn", "gone Chat"});

  play({"server fight veteran 1 0 3", "until ability0", "gone BattleScreen/chatBtn"});
}

TEST_F(Talk, FriendRequestRemainsIfItCannotBeAccepted) {
  game.as("Fennel").ask(FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, idOf("veteran")}});
  login();
  play({"click More", "click friendsBtn", "click FriendListRequestTile"});

  refuseNext(game.server(), FriendDALC::ACCEPT_REQUEST, ErrorCode::MAX_FRIENDS);
  game.click("acceptBtn");

  dismiss("maximum amount of friends");
  EXPECT_EQ(player().requests().size(), 1u);
}

TEST_F(Talk, DoubleClicksAcceptFriendAndGiftsOnlyOnce) {
  tellServer("friends veteran Pip");
  game.as("Fennel").ask(FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, idOf("veteran")}});
  game.as("Pip").ask(FriendDALC::SEND_GIFT, {{FRIEND_CHARID, 0}, {FRIEND_GIFT_ALL, true}});
  login();
  const int gold = player().gold();
  play({"click More", "click friendsBtn", "click FriendListRequestTile"});

  tellServer("lag 400");
  for (const char* button : {"acceptBtn", "collectBtn"}) {
    const Point place = game.aim(button);
    game.click(place);
    game.click(place);
    game.wait(1500);
    EXPECT_FALSE(game.has("RevampedDialogWindow")) << button;
  }

  EXPECT_EQ(player().friends().size(), 2u);
  EXPECT_EQ(player().gold(), gold + 500);
  EXPECT_EQ(game.account("veteran").state().at(CHARACTER_GOLD), gold + 500);
}

}  // namespace
