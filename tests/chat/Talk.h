#pragma once

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "tests/PlayTest.h"

using localserver::Json;

// Tests the chat after the player has confirmed their age and accepted the terms.
struct Talk : PlayTest {
  void login(const std::string& account = "veteran") {
    game.login(account);
    Droskans::SAVE_STATE().setAgeVerified(true);
    Droskans::SAVE_STATE().setChatTosVerified(true);
  }
  void openChat() { play({"click Chat", "expect RevampedChatWindow", "wait 600"}); }
  void closeChat() { play({"click RevampedChatWindow/closeBtn", "gone RevampedChatWindow"}); }
  void say(const std::string& text) {
    Droskans::STAGE()->pressKey('A', {.ctrl = true});  // selects all text, to replace it
    game.type(text);
    game.key("ENTER");
    game.wait(70);
  }
  using PlayTest::push;
  void push(const std::string& kind, const Json& data) {
    tellServer("push " + kind + " " + data.dump());
    game.wait(70);
  }

  int idOf(const std::string& name) { return game.server().accounts.withName(name)->id; }
  std::string text(const std::string& path = "contentTxt") { return PlayTest::text(path); }
  std::string lastLine() { return text().substr(text().rfind('\n') + 1); }
};
