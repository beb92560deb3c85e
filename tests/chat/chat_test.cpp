#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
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

using testing::EndsWith, testing::HasSubstr, testing::Not;

Json lineOf(int charID, const std::string& name, const std::string& message) {
  return {{"cha0", charID}, {"cha1", name}, {"chat0", message}, {"cha30", false}, {"cha52", false}};
}

std::string times(int count, const std::string& text) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST_F(Talk, InputIsSentRejectedOrRunAsCommand) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  const std::pair<const char*, const char*> rows[] = {
      {"It's 1 < 2 & fine", ": It’s 1 < 2 & fine"},
      {"IT'S 1 < 2 & FINE", "You cannot send the same message twice!"},
      {"   ", "You cannot send blank messages!"},
      {"/", "Unknown command"},
      {"<b></b>", "You cannot send blank messages!"},
      {"/ HELP", " - clear - (clears chat log)"},
      {"/dance", "Unknown command"},
      {"/W", "Correct format: '/W name message'"},
      {"/tell 9", "Correct format: '/tell name message'"},
      {"/w Pip", "Correct format: '/w name message'"},
  };
  for (const auto& [typed, shown] : rows) {
    say(typed);
    EXPECT_THAT(lastLine(), EndsWith(shown)) << typed;
  }
  EXPECT_EQ(text("inputTxt"), "/w Pip");
  say("/clear");
  EXPECT_EQ(text(), "");

  game.wait(4000);
  for (int i = 1; i <= 6; ++i) say("line " + std::to_string(i));
  EXPECT_THAT(text(), EndsWith("line 5\nWhoa! Slow down buddy!"));
  game.wait(1700);
  say("line 7");
  say("line 8");
  EXPECT_THAT(text(), EndsWith("line 7\nWhoa! Slow down buddy!"));
  EXPECT_EQ(text("inputTxt"), "line 8");

  play({"click \"Enabled\"", "click inputTxt", "server has veteran cha36 false"});
  say("/help");
  push("5 1", lineOf(9, "Fennel", "unheard"));
  EXPECT_EQ(lastLine(), "You cannot send messages while chat is disabled!");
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
  play({"click \"Messaging\""});
  for (const char* person : {"Fennel", "Pip"}) {
    play({std::string("click FriendListTile\"") + person + "\"", "wait 500"});
    say("hi");
    EXPECT_THAT(lastLine(), EndsWith(": hi")) << person;
  }
}

TEST_F(Talk, GuildChatAcceptsLongButNotBlankMessages) {
  login();
  openChat();
  play({"click \"Guild\""});
  say("   ");
  EXPECT_EQ(lastLine(), "You cannot send blank messages!");
  say(times(250, "'"));
  EXPECT_THAT(lastLine(), EndsWith(": " + times(250, "’")));
}

TEST_F(Talk, InputRegainsFocusWhenWindowAboveCloses) {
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

  push("5 1", lineOf(idOf("Iris"), "Iris", "look at me"));
  play({"link contentTxt Iris", "click RevampedChatPlayerOptionsWindow/closeBtn",
        "gone RevampedChatPlayerOptionsWindow"});
  say("after a profile");
  EXPECT_THAT(lastLine(), EndsWith(": after a profile"));
}

TEST_F(Talk, WhisperFindsKnownPlayersByName) {
  play({"server friends veteran Pip", "server guild Hazel Skywardens 3", "as Pip enter",
        "as Hazel enter"});
  login();
  openChat();
  play({R"(as Iris ask 5 1 {"chat0": "Hi all!"})"});
  for (const std::string name : {"pip", "Hazel", "[ABC]IRIS"}) {
    say("/w " + name + " psst");
    game.expect("ConversationWindow/contentTxt", "psst");
    play({"click RevampedConversationWindow/closeBtn", "gone ConversationWindow"});
  }
  play({R"(as Pip heard 5 2 {"chat0": "psst"})", R"(as Hazel heard 5 2 {"chat0": "psst"})",
        R"(as Iris heard 5 2 {"chat0": "psst"})"});
  say("/w Tansy psst");
  game.expect("contentTxt", "Couldn't find anybody called Tansy.");
  EXPECT_EQ(text("WorldChat/inputTxt"), "/w Tansy psst");

  // A whisper reaches only its recipient, even when it is sent from the guild tab.
  play({"click \"Guild\"", "wait 100"});
  say("/w Hazel shall we found our own?");
  play({R"(as Hazel heard 5 2 {"chat0": "shall we found our own?"})", "as Hazel unheard 5 3"});
}

TEST_F(Talk, WhisperWaitsForUnfinishedMessageThenTakesFocus) {
  login();
  openChat();
  const auto whisper = [this](const char* name) {
    play({std::string("as ") + name +
              R"( ask 5 2 {"cha0": $veteran, "chat0": "What is your number?"})",
          "wait 2000"});
  };
  game.type("Half a ");
  whisper("Iris");
  play({"gone ConversationWindow", "type sentence", "key ENTER", "expect ConversationWindow"});
  EXPECT_THAT(text("WorldChat/contentTxt"), EndsWith(": Half a sentence"));

  game.type("555-");
  whisper("Odo");
  play({R"(gone RevampedConversationWindow"ODO")", "type 0199", "key ENTER",
        R"(as Iris heard 5 2 {"chat0": "555-0199"})",
        R"(click RevampedConversationWindow"ODO"/closeBtn)", "type begun", "wait 600",
        R"(click RevampedConversationWindow"IRIS"/closeBtn)", "wait 600", "type to all",
        "expect WorldChat/inputTxt to all", "key ENTER"});
  whisper("Iris");
  EXPECT_EQ(text("RevampedConversationWindow/inputTxt"), "begun");
}

TEST_F(Talk, WhisperStaysOpenWhenPageChanges) {
  login();
  game.wait(2000);
  const Point story = game.aim("storyBtn");
  push("5 2", {{"cha0", 9}, {"cha1", "Iris"}, {"chat0", "Psst!"}, {"chat1", "Iris"}, {"chat2", 9}});
  game.click(story);  // before the whisper is visible
  play({"expect ZonePage", "expect ConversationWindow Psst!", "wait 600", "type Yes?",
        "expect inputTxt Yes?"});
}

TEST_F(Talk, PhoneKeyboardClosesAfterSending) {
  play({"restart platform=1"});
  login();
  openChat();
  play({"click inputTxt"});
  say("Hi!");
  EXPECT_FALSE(Droskans::STAGE()->wantsText());
}

TEST_F(Talk, BackgroundErrorWaitsForUnfinishedMessage) {
  login();
  openChat();
  play({"server lag 1000", "server refuse 93 2 7"});
  ask(CharacterDALC::doSaveConfig(player()), &player(), [] {}, {.loading = false});
  play({"click inputTxt", "type Half a ", "wait 3000", "gone RevampedDialogWindow", "type sentence",
        "expect inputTxt Half a sentence", "key ENTER", "expect RevampedDialogWindow"});
}

TEST_F(Talk, ModeratorSeesWhyMutingFailed) {
  tellServer("set veteran cha52 true");
  login();
  openChat();
  play({R"(as staff ask 5 1 {"chat0": "Behave!"})", "link contentTxt Warden", "click muteBtn"});
  dismiss("only players of a lower rank");
  play({"server refuse 13 5 7", "click muteBtn"});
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
  say("");
  EXPECT_THAT(text(),
              EndsWith(": 안녕 สวัสดี नमस्ते 👩‍👩‍👧"));
}

TEST_F(Talk, TextFromOthersCannotForgeMessagesOrBreakLayout) {
  const std::pair<std::string, std::string> rows[] = {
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
  const auto checkAndClose = [&] {
    play({"wait 100", "check"});
    Util::removeObject(DialogManager::getLastDialog());
  };
  const int id = idOf("Pip");
  int partner = 500;
  ChatDALC::doMute(id, 604800, 1, "");
  for (const auto& [sent, seen] : rows) {
    SCOPED_TRACE(seen);
    Json line = lineOf(id, sent, sent);
    const ChatLine read = *ChatLine::fromEsObject(localserver::toServerObject(line));
    EXPECT_EQ(read.name, seen);
    EXPECT_THAT(read.message, testing::StartsWith(seen));
    const std::string whole = seen + ": " + read.message;
    const StyledText styled = parseMarkup(read.markup(false), {});
    ASSERT_EQ(styled.runs.size(), 2u);
    EXPECT_EQ(styled.runs[0].link, "charLink," + std::to_string(id));
    EXPECT_EQ(styled.runs[1], (StyledText::Run{int(whole.size()), {}, ""}));

    // The message appears in the ticker and in the log.
    DialogManager::clearDialogs();
    push("5 1", line);
    EXPECT_THAT(whole, testing::StartsWith(text("lineTxt").substr(0, 20)));
    EXPECT_LE(game.find("PersistentChatScroller").width(), 640);
    openChat();
    EXPECT_THAT(lastLine(), EndsWith(" - " + whole));

    line.update({{"chat2", ++partner}, {"chat1", sent}});
    push("5 2", line);
    EXPECT_EQ(text("ConversationWindow/contentTxt"), whole);
    checkAndClose();

    // The name appears in the profile, the mute list and the ignore list.
    game.server().change(
        [&, sent = sent] { game.server().accounts.withId(id)->state()["cha1"] = sent; });
    play({"click optionsBtn", "click muteListBtn", "click selectBtn", "click ignoreBtn",
          "expect ignoreBtn Unignore"});
    checkAndClose();
    play({"click ChatMuteTile/removeBtn"});
    EXPECT_THAT(text("descTxt"), HasSubstr(seen));
    for (int windows = 3; windows > 0; --windows) checkAndClose();
    player().removeChatData(id);

    // The name appears in the notice, the list of friends and the friend requests.
    const Json person = {{"fre0", id}, {"fre1", sent}, {"cha35", sent}, {"fre2", 1},
                         {"gui0", 1},  {"gui3", sent}, {"fre3", true}};
    push("6 5", person);
    EXPECT_EQ(Droskans::PROJECT()->notification()->child<TextField>("messageTxt").text(),
              seen + " has accepted your friend request");
    push("6 2", person);
    play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt Your chat"});
    EXPECT_EQ(text(), "Your chat with " + seen);
    say("/clear");
    play({"click FriendListRequestTile", "wait 500"});
    checkAndClose();
    DialogManager::showDialog(make<FriendOptionsWindow>(player().getFriendData(id)));
    play({"click removeBtn", "wait 500"});
    EXPECT_THAT(text("descTxt"), HasSubstr(seen));
    for (int windows = 2; windows > 0; --windows) checkAndClose();
    play({"click \"World\""});
    closeChat();
    play({"until gone GameNotification"});
    openChat();
    push("6 9", {{"cha0", id}});
    player().removeRequestData(id);
  }

  for (const char* word : {"&#105;diot", "id<b></b>iot", "id\u200biot", "i\u200ddi\u00adot"}) {
    push("5 1", lineOf(9, "Fennel", word));
    EXPECT_THAT(lastLine(), EndsWith("Fennel: *****")) << word;
  }
}

TEST_F(Talk, LogKeepsLastMessagesEvenDuringBattle) {
  tellServer("set veteran cha36 false");  // off until the chat is opened
  login();
  for (int i = 1; i <= 60; ++i)
    tellServer("push 5 1 " + lineOf(9, "Fennel", std::to_string(i)).dump());
  game.wait(70);
  EXPECT_FALSE(game.has("PersistentChatScroller"));
  openChat();
  EXPECT_EQ(std::ranges::count(text(), '\n'), 50);
  EXPECT_THAT(text(), testing::ContainsRegex("^[0-9:]+ - Fennel: 10\n"));

  play({"server fight veteran 1 0 1", "until ability0", "gone RevampedChatWindow"});
  push("5 1", lineOf(9, "Fennel", "in battle"));
  play({"click chatBtn", "wait 600"});
  EXPECT_THAT(text(), testing::ContainsRegex("Fennel: 60\n[0-9:]+ - Fennel: in battle$"));
  play({"click RevampedChatWindow/closeBtn", "click autoPlayBtn", "click chatBtn",
        "expect RevampedChatWindow", "until gone RevampedChatWindow"});
}

TEST_F(Talk, LogKeepsScrollPositionAndSelection) {
  login();
  openChat();
  const auto others = [this](const char* kind, int lines) {
    for (int i = 1; i <= lines; ++i)
      tellServer("push " + std::string(kind) + " " +
                 lineOf(9, "Fennel", "line " + std::to_string(i)).dump());
    game.wait(300);
  };
  const auto top = [this] {
    std::istringstream lines(text());
    std::string line;
    for (int i = field("contentTxt").scrollLine(); i > 0; --i) std::getline(lines, line);
    return line;
  };
  const auto atEnd = [this] {
    return field("contentTxt").scrollLine() == field("contentTxt").maxScrollLine();
  };
  for (const char* kind : {"5 1", "5 3"}) {
    SCOPED_TRACE(kind);
    if (kind == std::string("5 1"))
      play({"click \"Autoscroll\""});
    else
      play({"click \"Guild\"", "wait 500"});
    others(kind, 110);
    play({"wheel contentTxt -99", "wait 500", "wheel contentTxt 9", "wait 500"});
    const std::string read = top();
    others(kind, 90);
    EXPECT_EQ(top(), read);
    say("/help");
    EXPECT_TRUE(atEnd());

    // Sending a whisper must not scroll this log, because whispers appear in their own window.
    play({"click inputTxt"});
    say("/w Iris psst");
    play({"click RevampedConversationWindow/closeBtn", "wait 500", "wheel contentTxt 9",
          "wait 500"});
    others(kind, 1);
    EXPECT_FALSE(atEnd());
    play({"wheel contentTxt -99", "wait 500"});
  }

  // Select text across several lines, and release the pointer on a name.
  std::string copied;
  const auto before =
      std::exchange(Clipboard::write, [&](const std::string& text) { copied = text; });
  others("5 3", 20);
  game.drag(game.aimAtWords("contentTxt", "line 16"), game.aimAtWords("contentTxt", "Fennel"));
  others("5 3", 1);
  Droskans::STAGE()->pressKey('C', {.ctrl = true});
  Clipboard::write = before;
  EXPECT_THAT(copied, testing::ContainsRegex("16\n.*line 17\n.*line 18\n.*line 19\n"));
  EXPECT_THAT(lastLine(), EndsWith("line 20"));
  EXPECT_FALSE(game.has("RevampedChatPlayerOptionsWindow"));
  // After copying, the player can continue typing.
  play({"type Look!", "expect inputTxt Look!", "wait 100"});
  EXPECT_THAT(lastLine(), EndsWith("line 1"));
  // A click also clears the selection.
  game.drag(game.aimAtWords("contentTxt", "line 18"), game.aimAtWords("contentTxt", "line 19"));
  push("5 3", lineOf(10, "Milo", "Late"));
  EXPECT_THAT(lastLine(), EndsWith("line 1"));
  play({"link contentTxt line", "wait 100"});
  EXPECT_THAT(lastLine(), EndsWith("Late"));

  // A click on a name works even if a message arrives before the button is released.
  game.hold(game.aimAtWords("contentTxt", "Fennel"));
  push("5 3", lineOf(10, "Milo", "Me too!"));
  play({"release", "expect RevampedChatPlayerOptionsWindow Fennel"});
}

TEST_F(Talk, ClickBesideInputKeepsFocus) {
  login();
  openChat();
  push("5 1", lineOf(9, "Fennel", "Hello!"));
  play({"type Half ", "link contentTxt Hello", "type a ", "click \"Autoscroll\"", "type line",
        "expect inputTxt Half a line"});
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
  tellServer("set veteran cha55 9");
  login();
  openChat();
  play({"expect RevampedChatWindow English", "server has veteran cha55 0"});
}

TEST_F(Talk, TickerShowsOneShortenedMessagePerSecond) {
  login();
  openChat();
  push("5 1", lineOf(9, "Fennel", "seen in the window"));
  EXPECT_FALSE(game.has("PersistentChatScroller"));
  closeChat();
  push("5 1", lineOf(9, "Fennel", "first"));
  game.wait(300);
  push("5 1", lineOf(9, "Fennel", "too soon"));
  EXPECT_THAT(text("lineTxt"), EndsWith("Fennel: first"));
  game.wait(2300);  // the ticker is fading out
  push("5 1", lineOf(9, "Fennel of the Farthest Isle", "hi"));
  EXPECT_EQ(text("lineTxt"), "Fennel of the Farthest Isle: hi");
  game.wait(1000);
  push("5 1", lineOf(9, "Fennel", times(100, "F&lt;")));
  game.wait(1000);
  EXPECT_THAT(text("lineTxt"), testing::MatchesRegex("Fennel: (F<){10,60}F? \\.\\.\\."));
  EXPECT_EQ(game.find("PersistentChatScroller").alpha(), 1);
  EXPECT_NEAR(game.find("PersistentChatScroller").width(), 620, 12);
  game.click("shopBtn");  // the shop has no chat
  EXPECT_FALSE(game.has("PersistentChatScroller"));

  game.click("backBtn");
  Droskans::SAVE_STATE().setPersistentChat(false);
  game.wait(1000);
  push("5 1", lineOf(9, "Fennel", "unwanted"));
  EXPECT_FALSE(game.has("PersistentChatScroller"));
}

TEST_F(Talk, IgnoreListHidesEverybodyExceptStaff) {
  play({R"(as veteran ask 5 5 {"cha0": $Fennel})", "as veteran leave"});
  login();
  openChat();
  Json line = lineOf(idOf("Fennel"), "Fennel", "hello");
  push("5 1", line);
  EXPECT_EQ(text(), "");
  line.update({{"cha52", true}, {"gui3", "OWL"}});
  push("5 1", line);
  EXPECT_THAT(text(), EndsWith(" - [OWL]Fennel: hello"));

  // Messages from ignored players don't open a window.
  closeChat();
  play({R"(as Fennel ask 5 2 {"cha0": $veteran, "chat0": "Psst!"})", "expect Chat/badge",
        "gone RevampedConversationWindow", "click Chat", "gone Chat/badge",
        "expect RevampedConversationWindow Psst!", "click RevampedConversationWindow/closeBtn"});
  closeChat();
  play({R"(as Fennel ask 5 2 {"cha0": $veteran, "chat0": "Again!"})", "expect Chat/badge"});
  ChatDALC::doPrivateMessage("What?", idOf("Fennel"));  // also shows what Fennel wrote
  play({"expect RevampedConversationWindow Again!", "gone Chat/badge"});
}

TEST_F(Talk, MessageFromIgnoredFriendShowsBadgeOnlyIfStaff) {
  const std::string line = R"( ask 5 11 {"cha0": $veteran, "chat0": "hello"})";
  play({"server friends veteran Fennel Pip", "server set Fennel cha52 true",
        R"(as veteran ask 5 5 {"cha0": $Fennel})", R"(as veteran ask 5 5 {"cha0": $Pip})",
        "as veteran leave", "as Pip" + line});
  login();
  play({"gone Chat/badge", "as Pip" + line, "wait 500", "gone Chat/badge", "as Fennel" + line,
        "expect Chat/badge", "restart", "login veteran", "expect Chat/badge"});
}

TEST_F(Talk, BadgeStaysUntilMissedMessagesAreRead) {
  play({"server friends veteran Fennel Pip Odo", "server clock +60",
        R"(as Fennel ask 5 11 {"cha0": $veteran, "chat0": "while away"})",
        R"(as Odo ask 5 11 {"cha0": $veteran, "chat0": "goodbye"})"});
  const std::string sent = Util::timeOfDay(Loop::wallClock());
  game.skip(5000);
  login();
  openChat();
  play({"expect Chat/badge", "click \"Messaging\"", "greyed sendBtn",
        "click FriendListTile\"Fennel\"", "expect contentTxt while away"});
  EXPECT_EQ(text(), "Your chat with Fennel\n" + sent + " - Fennel: while away");
  play({"expect Chat/badge", R"(as Odo ask 6 8 {"cha0": $veteran})", "gone Chat/badge",
        R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "psst"})", "expect Chat/badge",
        "expect FriendListTile\"Pip\"/unreadIcon"});
  EXPECT_THAT(text(), Not(HasSubstr("psst")));
  play({"click FriendListTile\"Pip\"", "expect contentTxt psst", "gone Chat/badge"});

  closeChat();
  play({R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "again"})", "expect Chat/badge",
        "expect lineTxt again", "click Chat", "gone Chat/badge", "restart", "login veteran",
        "gone Chat/badge", R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "goodbye"})",
        "expect Chat/badge", "restart", "login veteran", "expect Chat/badge"});
}

TEST_F(Talk, FormerMemberNoLongerRequestsGuildLog) {
  static int asked;
  asked = 0;
  DataAccess::transport = [](const ServerObject& request) {
    asked += request.getInteger(EsConstants::DALC_ID) == ServerPlugin::CHAT_DALC &&
             request.getInteger(EsConstants::ACTION_TYPE) == ChatDALC::LOAD_GUILDLOGS.code;
    ServerPlugin::send(request);
  };
  login();
  tellServer("refuse 151 5 " + std::to_string(ChatDALC::LOAD_GUILDLOGS.code));
  openChat();
  EXPECT_EQ(asked, 1);
  tellServer("guild veteran none");
  play({"click \"Guild\"", "expect GuildChat Join a guild", "wait 60000"});
  EXPECT_EQ(asked, 1);
  DataAccess::transport = ServerPlugin::send;
}

TEST_F(Talk, FriendMessageIsReadOnceHistoryIsShown) {
  const auto pipSays = [this](const std::string& line) {
    play({R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": ")" + line + R"("})", "wait 600"});
  };
  tellServer("friends veteran Pip");
  login();
  pipSays("Meet me at noon!");
  openChat();
  play({"click \"Messaging\"", "server refuse 147 5 12", "click FriendListTile",
        "click RevampedDialogWindow/closeBtn", "expect OneToOneChat Select a friend to chat!",
        "wait 600", "expect unreadIcon"});
  pipSays("Well?");
  play({"click FriendListTile", "expect OneToOneChat/contentTxt noon", "gone unreadIcon"});

  play({"click \"World\"", "click \"Enabled\"", "click \"Messaging\""});
  pipSays("Help!");
  game.expect("OneToOneChat/contentTxt", "Help!");  // must be visible, because it counts as read
  closeChat();
  pipSays("Anybody?");
  EXPECT_FALSE(game.has("PersistentChatScroller"));
}

TEST_F(Talk, EachFriendKeepsDraftAndUnreadMark) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"",
        "expect contentTxt Your chat with Pip", "type Dear Pip", "click FriendListTile\"Milo\"",
        "expect contentTxt Your chat with Milo"});
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");
  play({"server refuse 147 5 12", "click FriendListTile\"Pip\"",
        "click RevampedDialogWindow/closeBtn", "wait 600", "key ENTER",
        "click FriendListTile\"Pip\"", "expect inputTxt Dear Pip", "click \"World\"",
        R"(as Milo ask 5 1 {"chat0": "Morning!"})",
        R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "Help!"})", "link contentTxt Milo",
        "expect contentTxt Your chat with Milo", "expect FriendListTile\"Pip\"/unreadIcon"});
}

TEST_F(Talk, RejectedMessageReturnsToItsOwnConversation) {
  tellServer("friends veteran Pip Milo");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile\"Pip\"",
        "expect contentTxt Your chat with Pip", "server lag 1500", "server refuse 151",
        "type The secret is", "key ENTER", "wait 200", "click FriendListTile\"Milo\"",
        "wait 4000"});
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");
  play({"click FriendListTile\"Pip\"", "expect inputTxt The secret is"});
}

// The server rejects messages to a former friend, so the player learns that they aren't delivered.
TEST_F(Talk, FormerFriendStaysRecipient) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "expect contentTxt Your chat", "wait 500",
        "click FriendListTile", "click addFriendBtn", "click yesBtn", "gone FriendListTile"});
  EXPECT_EQ(text("OneToOneChat/contentTxt"), "");
  play({"click inputTxt"});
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
  play({"expect contentTxt chat with Milo",
        R"(as Milo ask 5 11 {"cha0": $veteran, "chat0": "Are you there?"})", "wait 70"});
  game.click(pip);
  game.expect("contentTxt", "chat with Pip");
}

TEST_F(Talk, FriendsWindowOpensUnreadConversation) {
  play({"server friends veteran Pip", "as Pip enter"});
  login();
  play({R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "psst"})", "click More", "click friendsBtn",
        "click FriendListTile", "click chatBtn", "expect OneToOneChat/contentTxt psst",
        "gone ConversationWindow", "gone Chat/badge", "click friendsBtn",
        R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "again"})", "click FriendListTile",
        "click chatBtn", "expect OneToOneChat/contentTxt again", "gone FriendWindow"});
}

TEST_F(Talk, MessageStaysUnreadWhileFriendsWindowCoversChat) {
  tellServer("friends veteran Pip");
  login();
  openChat();
  play({"click \"Messaging\"", "click FriendListTile", "click friendsBtn", "expect FriendWindow",
        R"(as Pip ask 5 11 {"cha0": $veteran, "chat0": "psst"})", "expect FriendWindow/unreadIcon",
        "click FriendWindow/closeBtn", "expect contentTxt psst", "gone Chat/badge"});
}

TEST_F(Talk, PlayerWhoIsTooYoungGetsNoChatOrWhispers) {
  play({"login veteran", "click Chat", "click noBtn", "wait 700", "click noBtn", "click Chat",
        "click noBtn", "wait 700", "click yesBtn", "gone Chat",
        R"(as Fennel ask 5 2 {"cha0": $veteran, "chat0": "hello child"})", "wait 600",
        "gone ConversationWindow"});
  // The player's age is asked again on the event page, and when another player logs in.
  play({"click eventsBtn", "click Chat", "expect RevampedDialogWindow at least 13", "key F9",
        "until CharacterLoginWindow", "login staff", "click Chat",
        "expect RevampedDialogWindow at least 13"});
}

TEST_F(Talk, WhisperReceivedBeforeAgreementAppearsWithChat) {
  play({"login veteran", R"(as Iris ask 5 2 {"cha0": $veteran, "chat0": "hello stranger"})",
        "expect Chat/badge", "gone ConversationWindow", "click Chat", "click yesBtn",
        "click RevampedChatAgreementWindow/yesBtn", "expect ConversationWindow hello stranger",
        "click RevampedConversationWindow/closeBtn", "click RevampedChatWindow/closeBtn",
        "gone Chat/badge", "click Chat", "wait 600", "gone ConversationWindow"});
}

TEST_F(Talk, EveryWayIntoChatAsksForAgeAndTerms) {
  play({"server friends veteran Fennel", "as Fennel enter", "login veteran",
        R"(as Iris ask 5 2 {"cha0": $veteran, "chat0": "hello stranger"})", "wait 600",
        "gone ConversationWindow", "click More", "click friendsBtn",
        "click FriendListTile\"Fennel\"", "click chatBtn",
        "expect RevampedDialogWindow at least 13", "click yesBtn",
        "click RevampedChatAgreementWindow/noBtn", "gone ConversationWindow", "click chatBtn",
        "click RevampedChatAgreementWindow/yesBtn", "expect ConversationWindow",
        R"(as Iris ask 5 2 {"cha0": $veteran, "chat0": "still here"})",
        "expect ConversationWindow still here"});
  EXPECT_THAT(text("RevampedConversationWindow\"IRIS\"/contentTxt"),
              HasSubstr("Iris: hello stranger"));
}

TEST_F(Talk, ServerCanDisableChat) {
  game.server().data.put("VariableBook.xml", "<x><variables/></x>");
  play({"login veteran", "gone Chat", "click eventsBtn", "gone Chat", "server fight veteran 1 0 3",
        "until ability0", "gone BattleScreen/chatBtn"});
}

TEST_F(Talk, FriendsAndGiftsSurviveSlowOrRejectedAnswers) {
  play({"server friends veteran Pip", R"(as Fennel ask 6 15 {"cha0": $veteran})",
        R"(as Pip ask 6 10 {"fre0": 0, "fre5": true})"});
  login();
  const auto gold = player().gold();
  play({"click More", "click friendsBtn", "click FriendListRequestTile", "server refuse 20 6 3",
        "click acceptBtn"});
  dismiss("maximum amount of friends");
  EXPECT_EQ(player().requests().size(), 1u);

  tellServer("lag 400");
  for (const char* button : {"acceptBtn", "collectBtn"}) {
    const Point twice = game.aim(button);
    game.click(twice);
    game.click(twice);
    game.wait(1500);
    EXPECT_FALSE(game.has("RevampedDialogWindow")) << button;
  }
  EXPECT_EQ(player().friends().size(), 2u);
  EXPECT_EQ(player().gold(), gold + 500);
  tellServer("has veteran cha7 " + std::to_string(gold + 500));
}

}  // namespace
