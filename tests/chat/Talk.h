#pragma once

#include "Droskans.h"
#include "dalcs/ChatDALC.h"
#include "model/utility/SaveState.h"
#include "tests/PlayTest.h"

using localserver::Json;
using namespace EsConstants;

// Plays the chat after the player has confirmed their age and accepted the terms.
struct Talk : PlayTest {
  void login(const std::string& account = "veteran") {
    game.login(account);
    Droskans::SAVE_STATE().setAgeVerified(true);
    Droskans::SAVE_STATE().setChatTosVerified(true);
  }
  void openChat() { play({"click Chat", "expect RevampedChatWindow", "wait 600"}); }
  void closeChat() { play({"click RevampedChatWindow/closeBtn", "gone RevampedChatWindow"}); }

  // Replaces the text in the input field and sends it.
  void say(const std::string& text) {
    Droskans::STAGE()->pressKey('A', {.ctrl = true});  // selects all text
    game.type(text);
    game.key("ENTER");
    game.wait(70);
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
  std::string text(const std::string& path = "contentTxt") { return PlayTest::text(path); }
  std::string lastLine() { return text().substr(text().rfind('\n') + 1); }
};
