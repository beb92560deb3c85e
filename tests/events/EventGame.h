#pragma once

#include "dalcs/EventDALC.h"
#include "tests/PlayTest.h"

// Plays events from the events page, on which each event has a card.
struct EventGame : PlayTest {
  void openPage(const std::string& account = "veteran") {
    game.login(account);
    game.click("eventsBtn");
    game.expect("EventPage");
  }
  // Returns the path of the card that contains this text, such as the event's name.
  static std::string card(const std::string& text) { return "EventTile\"" + text + "\""; }
  // Scrolls to a card and clicks a button on it.
  void clickOnCard(const std::string& text, const std::string& button) {
    scrollToCard(text);
    game.click(card(text) + "/" + button);
  }
  void scrollToCard(const std::string& text) {
    game.expect("EventTile");  // the cards arrive a moment after the page
    game.scroll("strip", card(text) + "/rewardsBtn");
  }
  // Sets the date in UTC. The game only adopts it when it starts.
  void restartAt(const std::string& date) {
    tellServer("clock " + date);
    game.restart();
  }
};
