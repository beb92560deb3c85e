#pragma once

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

// Maximum number of grab bags of one kind in a letter. Claiming the letter opens all of them at
// once.
constexpr int MAX_BAGS = 100;

// A letter to a player. Its subject and text are markup, so escape anything that a player has
// written.
struct Letter {
  enum Type { PLAIN, ITEMS, GUILD_INVITE, GO_NOW, READ_MORE };  // numbered as in messages

  std::string sender{}, subject{}, text{};
  std::vector<Item> items{};  // a PLAIN letter with items is sent as ITEMS
  Type type = PLAIN;
  std::string link{};     // a page for GO_NOW, a URL for READ_MORE
  std::string picture{};  // path on the content host
  int guild = 0;          // id of the guild that sends an invitation
  static constexpr int USUAL_DAYS = 30;
  // Days until the letter expires. Letters with unclaimed items don't expire.
  int days = USUAL_DAYS;
};

// Delivers the letter, and notifies the player if they are logged in. Residents get no mail.
void sendMail(Server& server, const Player& player, const Letter& letter);

}  // namespace localserver
