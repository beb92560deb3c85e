#pragma once

#include "localserver/Server.h"
#include "localserver/game/Holdings.h"

namespace localserver {

// Of a kind in one letter: each is opened by itself when the letter is claimed.
constexpr int MAX_BAGS = 100;

// Subject and text are markup: escape what a player has written.
struct Letter {
  enum Type { PLAIN, ITEMS, GUILD_INVITE, GO_NOW, READ_MORE };  // numbered as in messages

  std::string sender{}, subject{}, text{};
  std::vector<Item> items{};  // with some, a plain letter is one of ITEMS
  Type type = PLAIN;
  std::string link{};     // the page of GO_NOW, the address of READ_MORE
  std::string picture{};  // a path on the content host
  int guild = 0;          // which invites
  int days = 30;          // until it expires; one that brings something waits until that is taken
};

// Puts it into the player's mailbox, and tells who is logged in. Residents get no mail.
void sendMail(Server& server, const Player& player, const Letter& letter);

}  // namespace localserver
