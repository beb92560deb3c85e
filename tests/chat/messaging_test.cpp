/*
 * Plays the game through its user interface: clicks and typing act for the logged-in player, while
 * game.as(name) sends requests for other players. Results are read from the widgets, and in places
 * from the player's state in the client or the account on the server. Where a test calls
 * makeFriends, it does so before the login, whereas messages may come before it or reach a running
 * client. Some tests make the server refuse or delay an answer, to see what the chat does with
 * drafts and unread marks.
 */
#include "dalcs/FriendDALC.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "tests/chat/Talk.h"
#include "utility/Dates.h"

// Messages between friends, in the chat's tab "Messaging", and the friends window.

namespace {

using testing::EndsWith, testing::HasSubstr, testing::Not;

struct Messaging : Talk {
  // Tries to open the conversation with a friend, but the server rejects the request for its
  // messages.
  void failToOpenFriend(const std::string& name) {
    // The refusal has to be set up before the click, because the click is what makes the client
    // load the messages.
    refuseNext(game.server(), ChatDALC::LOAD_ONE_TO_ONE_MESSAGES, ErrorCode::EVENT_ERROR);
    game.click("FriendListTile\"" + name + "\"");
    game.click("RevampedDialogWindow/closeBtn");
    game.expect("OneToOneChat", "Select a friend to chat!");
  }
  // Writes something in the world chat. A click on the name opens the conversation with the friend.
  void openFriendFromWorldChat(const std::string& name) {
    game.click("\"World\"");
    game.as(name).ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "Morning!"}});
    game.click(game.aimAtWords("contentTxt", name));
    game.expect("contentTxt", "Your chat with " + name);
  }
  // Removes the only friend, whose conversation is open.
  void removeFriend() {
    game.wait(500);                // otherwise, the next click would be part of a double click
    // No name is given, so this and the final check fit only a list with one friend.
    game.click("FriendListTile");  // opens the friend's profile
    game.click("addFriendBtn");    // "Remove Friend"
    game.click("yesBtn");
    game.gone("FriendListTile");
  }
};

TEST_F(Talk, SameMessageCanBeSentToTwoFriends) {
  makeFriends("Fennel Pip");
  logInAndOpenChat();

  for (const std::string name : {"Fennel", "Pip"}) {
    openFriend(name);
    game.wait(500);
    say("hi");
    // A line starts with the time and the sender, so only its end is compared.
    EXPECT_THAT(lastLine(), EndsWith(": hi")) << name;
  }
}

TEST_F(Talk, HistoryShowsWhenMissedMessageWasSent) {
  makeFriends("Fennel");
  messageFrom("Fennel", "while away");
  // Noted before the clock moves. If a message is sent at ten and read at eleven, the history must
  // say ten, so a client that shows the time of loading fails here.
  const std::string sent = Util::timeOfDay(Loop::wallClock());
  constexpr double hour = 60 * 60 * 1000;
  game.skip(hour);

  logInAndOpenChat();
  openFriend("Fennel");

  EXPECT_EQ(text(), "Your chat with Fennel\n" + sent + " - Fennel: while away");
}

TEST_F(Talk, MessageCannotBeSentBeforeFriendIsSelected) {
  makeFriends("Fennel");
  logInAndOpenChat();

  game.click("\"Messaging\"");

  game.expectGreyed("sendBtn");
}

TEST_F(Talk, BadgeDisappearsWithUnreadFriend) {
  makeFriends("Odo");
  messageFrom("Odo", "goodbye");
  login();
  // Without this check, the test would also pass if the badge had never appeared.
  game.expect("Chat/badge");

  game.as("Odo").ask(FriendDALC::REMOVE_FRIEND, {{CHARACTER_ID, idOf("veteran")}});

  game.gone("Chat/badge");
}

TEST_F(Talk, BadgeShowsUnreadMessageUntilItsConversationIsOpen) {
  makeFriends("Fennel Pip");
  logInAndOpenChat();
  openFriend("Fennel");

  messageFrom("Pip", "psst");
  game.expect("Chat/badge");
  game.expect("FriendListTile\"Pip\"/unreadIcon");
  EXPECT_THAT(text(), Not(HasSubstr("psst")));

  selectFriend("Pip");
  game.expect("contentTxt", "psst");
  game.gone("Chat/badge");
}

TEST_F(Talk, MessageForOpenConversationIsUnreadWhileChatIsClosed) {
  openChatWithFriend("Pip");
  closeChat();

  messageFrom("Pip", "psst");
  // Pip's conversation is still the selected one, but it can't be seen while the chat is closed.
  // Reopening the chat is enough to read the message; the friend isn't selected again.
  game.expect("Chat/badge");

  openChat();
  game.gone("Chat/badge");
}

TEST_F(Talk, ServerRemembersWhichMessagesWereRead) {
  makeFriends("Pip");
  login();
  messageFrom("Pip", "hello");
  openChat();
  openFriend("Pip");
  game.gone("Chat/badge");

  // The client starts anew, so the badge now depends on what the server stored. The second half is
  // the counterpart: a server that marked everything as read would pass the first half alone.
  game.restart();
  login();
  game.gone("Chat/badge");

  messageFrom("Pip", "goodbye");
  game.restart();
  login();
  game.expect("Chat/badge");
}

TEST_F(Messaging, MessageStaysUnreadIfConversationCannotBeOpened) {
  makeFriends("Pip");
  login();
  messageFrom("Pip", "Meet me at noon!");
  openChat();
  game.click("\"Messaging\"");

  failToOpenFriend("Pip");
  game.expect("FriendListTile/unreadIcon");

  selectFriend("Pip");
  game.gone("FriendListTile/unreadIcon");
}

TEST_F(Talk, FriendMessageAppearsEvenWhileWorldChatIsOff) {
  makeFriends("Pip");
  logInAndOpenChat();
  disableWorldChat();
  openFriend("Pip");

  messageFrom("Pip", "Help!");

  game.expect("OneToOneChat/contentTxt", "Help!");
}

TEST_F(Talk, EachFriendKeepsDraft) {
  makeFriends("Pip Milo");
  logInAndOpenChat();
  openFriend("Pip");
  game.type("Dear Pip");

  selectFriend("Milo");
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");

  selectFriend("Pip");
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "Dear Pip");
}

TEST_F(Messaging, DraftIsKeptIfConversationCannotBeOpened) {
  makeFriends("Pip Milo");
  logInAndOpenChat();
  openFriend("Pip");
  game.type("Dear Pip");
  // Leaving Pip's conversation puts the draft aside. The failed attempt to return must not replace
  // it with the empty input of Milo's conversation.
  selectFriend("Milo");

  failToOpenFriend("Pip");
  selectFriend("Pip");

  EXPECT_EQ(text("OneToOneChat/inputTxt"), "Dear Pip");
}

TEST_F(Messaging, OpeningOneConversationKeepsUnreadMarkOfAnother) {
  makeFriends("Pip Milo");
  logInAndOpenChat();
  openFriend("Pip");
  game.click("\"World\"");  // leaves the conversation with Pip
  // Pip's conversation was the last one open. If the client still took it for the current one when
  // Milo's is opened, it would mark this message as read.
  messageFrom("Pip", "Help!");

  openFriendFromWorldChat("Milo");

  game.expect("FriendListTile\"Pip\"/unreadIcon");
}

// The player has already switched to Milo when the server rejects the message to Pip.
TEST_F(Talk, RejectedMessageReturnsToItsOwnConversation) {
  makeFriends("Pip Milo");
  logInAndOpenChat();
  openFriend("Pip");

  // Delays the server's answers, so that the refusal arrives after the switch to Milo.
  tellServer("lag 1500");
  refuseNext(game.server(), ErrorCode::SERVER_MAINTENANCE);
  say("The secret is");
  game.click("FriendListTile\"Milo\"");
  game.wait(4000);  // until the server has answered
  EXPECT_EQ(text("OneToOneChat/inputTxt"), "");

  game.click("FriendListTile\"Pip\"");
  game.expect("inputTxt", "The secret is");
}

// The server rejects messages to a former friend, so the player learns that they aren't delivered.
TEST_F(Talk, FormerFriendStaysRecipient) {
  openChatWithFriend("Pip");

  game.as("Pip").ask(FriendDALC::REMOVE_FRIEND, {{CHARACTER_ID, idOf("veteran")}});
  game.gone("FriendListTile");
  // The tile is gone, but Pip is still the recipient. The refused text goes back into the input
  // instead of being lost.
  say("Come back!");

  EXPECT_THAT(lastLine(), HasSubstr("not currently friends"));
  EXPECT_EQ(text("inputTxt"), "Come back!");
}

TEST_F(Messaging, RemovingFriendClearsConversation) {
  openChatWithFriend("Pip");
  EXPECT_EQ(text("OneToOneChat/contentTxt"), "Your chat with Pip");

  removeFriend();

  EXPECT_EQ(text("OneToOneChat/contentTxt"), "");
}

// Otherwise the player would click the wrong friend.
TEST_F(Talk, MessagesDoNotReorderFriends) {
  makeFriends("Pip Milo");
  logInAndOpenChat();
  openFriend("Pip");
  // Both positions are fixed before any message is sent. If the list were sorted by the latest
  // message, Milo's would move him above Pip, and a click on the old position would open the wrong
  // conversation.
  const Point pip = game.aim("FriendListTile\"Pip\""), milo = game.aim("FriendListTile\"Milo\"");

  say("Hello!");
  game.click(milo);
  game.expect("contentTxt", "chat with Milo");

  messageFrom("Milo", "Are you there?");
  game.click(pip);
  game.expect("contentTxt", "chat with Pip");
}

// The friends window

TEST_F(Talk, FriendsWindowOpensUnreadConversation) {
  makeFriends("Pip");
  login();
  messageFrom("Pip", "psst");
  openFriendsWindow();

  game.click("FriendListTile");
  game.click("chatBtn");

  game.expect("OneToOneChat/contentTxt", "psst");
  game.gone("Chat/badge");
}

TEST_F(Talk, FriendsWindowReturnsToChatThatOpenedIt) {
  openChatWithFriend("Pip");
  game.click("friendsBtn");
  messageFrom("Pip", "psst");

  game.click("FriendWindow/FriendListTile");
  game.click("chatBtn");

  game.expect("OneToOneChat/contentTxt", "psst");
  game.gone("FriendWindow");
}

TEST_F(Talk, MessageStaysUnreadWhileFriendsWindowCoversChat) {
  openChatWithFriend("Pip");
  game.click("friendsBtn");

  messageFrom("Pip", "psst");
  game.expect("FriendWindow/unreadIcon");

  game.click("FriendWindow/closeBtn");
  // Pip's conversation was selected all along, so uncovering it counts as reading.
  game.expect("contentTxt", "psst");
  game.gone("Chat/badge");
}

// Opens the friends window with a request from Fennel.
struct FriendRequest : Talk {
  // The request is made before the login, so it's already waiting when the friends window opens.
  FriendRequest() {
    game.as("Fennel").ask(FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, idOf("veteran")}});
    login();
    openFriendsWindow();
    game.click("FriendListRequestTile");
  }
};

TEST_F(FriendRequest, RemainsIfItCannotBeAccepted) {
  refuseNext(game.server(), FriendDALC::ACCEPT_REQUEST, ErrorCode::MAX_FRIENDS);

  game.click("acceptBtn");

  dismiss("maximum amount of friends");
  EXPECT_EQ(player().requests().size(), 1u);
}

TEST_F(FriendRequest, IsAcceptedOnlyOnceByDoubleClick) {
  // A second attempt to accept would be refused, since the first one uses up the friend request,
  // and the refusal would open a dialog.
  doubleClickOnSlowConnection("acceptBtn");

  EXPECT_FALSE(game.has("RevampedDialogWindow"));  // no error
  EXPECT_EQ(player().friends().size(), 1u);
}

TEST_F(Talk, DoubleClickCollectsGiftOnlyOnce) {
  constexpr int giftInGold = 500;
  makeFriends("Pip");
  game.as("Pip").ask(FriendDALC::SEND_GIFT,
                     {{FRIEND_CHARID, idOf("veteran")}, {FRIEND_GIFT_ALL, false}});
  login();
  // Taken before collecting. A gift counted twice would add 1000 instead of 500, and comparing
  // both the client's amount and the server's shows on which side it happened.
  const int gold = player().gold();
  openFriendsWindow();

  doubleClickOnSlowConnection("collectBtn");

  EXPECT_FALSE(game.has("RevampedDialogWindow"));  // no error
  EXPECT_EQ(player().gold(), gold + giftInGold);
  EXPECT_EQ(game.account("veteran").state().at(CHARACTER_GOLD), gold + giftInGold);
}

}  // namespace
