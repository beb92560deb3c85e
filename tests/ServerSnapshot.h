/*
 * Copies the player records and the listed shelves on construction, and writes them back on each
 * restore(). The copies themselves stay unchanged, so one snapshot can serve many tests. It holds
 * the server by reference, so the server must outlive it.
 */
#pragma once

#include <map>
#include <string>

#include "localserver/Server.h"

// Remembers the players of a server, with their friends, messages, mail and guilds, and restores
// them for the next test.
class ServerSnapshot {
 public:
  explicit ServerSnapshot(localserver::Server& server) : server_(server) {
    for (const auto& [id, player] : server.accounts.players) players_[id] = player.saved();
    for (const char* shelf : SHELVES) shelves_[shelf] = contentsOf(shelf);
  }

  void restore() {
    server_.change([this] {
      restorePlayers();
      restoreShelves();
    });
  }

 private:
  using Json = localserver::Json;
  using Records = std::map<Json, Json>;

  static constexpr const char* SHELVES[] = {
      "friends", "friendRequests", "gifts",     "ignored", "missed",     "whisperers", "overheard",
      "talks",   "mutes",          "chatRates", "guilds",  "guildChats", "mailboxes"};

  Records contentsOf(const std::string& shelf) {
    Records records;
    for (const auto& [id, record] : server_.accounts.shelf(shelf).all()) records[id] = record;
    return records;
  }

  void restorePlayers() {
    for (auto& [id, player] : server_.accounts.players) {
      const auto atStart = players_.find(id);
      // Such an account has no copy to return to, so it stays on the server as it is.
      if (atStart == players_.end()) continue;  // a test has created this account
      if (player.saved() != atStart->second) player.state() = atStart->second;
    }
  }

  void restoreShelves() {
    for (const auto& [name, atStart] : shelves_) {
      localserver::Shelf& shelf = server_.accounts.shelf(name);
      // Clearing the shelf first removes records that a test has added. The loop runs over a copy
      // from contentsOf(), so erasing doesn't disturb it. A shelf that was empty at the start ends
      // up empty again.
      for (const auto& [id, record] : contentsOf(name)) shelf.erase(id);
      for (const auto& [id, record] : atStart) shelf.edit(id) = record;
    }
  }

  localserver::Server& server_;
  std::map<int, Json> players_;
  std::map<std::string, Records> shelves_;
};
