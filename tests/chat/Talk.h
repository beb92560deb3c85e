#pragma once

#include "Droskans.h"
#include "dalcs/ChatDALC.h"
#include "model/utility/SaveState.h"
#include "tests/SharedServer.h"
#include "tests/Times.h"

using namespace EsConstants;

// Plays the chat after the player has confirmed their age and accepted the terms.
struct Talk : SharedServer {
  // Makes these players friends of the veteran. The game shows new friends after the next log-in.
  void makeFriends(const std::string& names) { tellServer("friends veteran " + names); }
  void login(const std::string& account = "veteran") {
    game.login(account);
    Droskans::SAVE_STATE().setAgeVerified(true);
    Droskans::SAVE_STATE().setChatTosVerified(true);
  }

  // Clicks again before the server has answered the first click.
  void doubleClickOnSlowConnection(const std::string& path) {
    tellServer("lag 400");
    const Point at = game.aim(path);
    game.click(at);
    game.click(at);
    game.wait(1500);
  }

  // The chat window and its tabs

  void openChat() {
    game.click("Chat");
    awaitInput("RevampedChatWindow");
  }
  void logInAndOpenChat() {
    login();
    openChat();
  }
  // Makes this player the veteran's only friend, and opens the conversation with them.
  void openChatWithFriend(const std::string& friendName) {
    makeFriends(friendName);
    logInAndOpenChat();
    openFriend(friendName);
  }
  void openFriendsWindow() {
    game.click("More");
    game.click("friendsBtn");
  }
  void closeChat() {
    game.click("RevampedChatWindow/closeBtn");
    game.gone("RevampedChatWindow");
  }
  void openGuildChat() {
    openChat();
    game.click("\"Guild\"");
    game.wait(500);
  }
  // Unchecks the box "Enabled".
  void disableWorldChat() { game.click("\"Enabled\""); }
  // Opens the conversation with a friend, in the tab "Messaging".
  void openFriend(const std::string& name) {
    game.click("\"Messaging\"");
    selectFriend(name);
  }
  void selectFriend(const std::string& name) {
    game.click("FriendListTile\"" + name + "\"");
    game.expect("OneToOneChat/contentTxt", "Your chat with " + name);
  }

  static void pressControlAnd(char key) { Droskans::STAGE()->pressKey(key, {.ctrl = true}); }
  // Replaces the text in the input field and sends it.
  void say(const std::string& text) {
    pressControlAnd('A');  // selects all text
    game.type(text);
    game.key("ENTER");
    game.wait(70);
  }

  // Starts a battle at the first node of the campaign.
  void startBattle() {
    tellServer("fight veteran 1 0 1");  // isle, difficulty and node
    game.until("ability0");
  }

  // Whispers appear in a window of their own.

  void awaitWhisper(const std::string& text) {
    game.expect("RevampedConversationWindow", text);
    awaitInput("RevampedConversationWindow");
  }
  void expectNoWhisper() {
    game.wait(600);
    game.gone("RevampedConversationWindow");
  }
  void closeWhisper() {
    game.click("RevampedConversationWindow/closeBtn");
    game.gone("RevampedConversationWindow");
  }

  // Other players write to the veteran, or to everybody.

  void whisperFrom(const std::string& name, const std::string& text) {
    game.as(name).ask(ChatDALC::PRIVATE_MESSAGE,
                      {{CHARACTER_ID, idOf("veteran")}, {CHAT_MESSAGE, text}});
  }
  void messageFrom(const std::string& friendName, const std::string& text) {
    game.as(friendName)
        .ask(ChatDALC::ONE_TO_ONE_MESSAGE, {{CHARACTER_ID, idOf("veteran")}, {CHAT_MESSAGE, text}});
  }
  // Returns whether the player has received a whisper with this text since the last call.
  bool hasHeardWhisper(const std::string& name, const std::string& text) {
    return game.as(name).heard(ChatDALC::PRIVATE_MESSAGE, {{CHAT_MESSAGE, text}}).has_value();
  }
  void worldMessageFrom(const std::string& name, const std::string& text) {
    push(ChatDALC::GLOBAL_MESSAGE, lineOf(name, text));
  }
  void guildMessageFrom(const std::string& name, const std::string& text) {
    push(ChatDALC::GUILD_MESSAGE, lineOf(name, text));
  }
  // Returns a message as the server sends it. The sender needs no account.
  static Json lineOf(const std::string& name, const std::string& text, int charID = 9) {
    return {{CHARACTER_ID, charID},
            {CHARACTER_NAME, name},
            {CHAT_MESSAGE, text},
            {CHARACTER_ADMIN, false},
            {CHARACTER_MODERATOR, false}};
  }

  int idOf(const std::string& name) { return game.account(name).id; }
  std::string text(const std::string& path = "contentTxt") { return SharedServer::text(path); }
  std::string lastLine() { return text().substr(text().rfind('\n') + 1); }

 private:
  // A window that has just appeared ignores clicks and the ENTER key.
  void awaitInput(const std::string& window) {
    game.expect(window);
    game.wait(600);
  }
};
