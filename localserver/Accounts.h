#pragma once

#include <functional>
#include <map>
#include <string>

#include "localserver/Wire.h"

struct sqlite3;

namespace localserver {

class Session;

struct Player {
  const int id;
  // What the player has, under the keys of the log-in reply. Keys that begin with "_" stay here.
  Json state;
  Json saved{};
  Session* session = nullptr;  // while logged in
};

// Everybody's accounts, in memory and in a database. A request's changes reach the database
// together or not at all, so that a program killed at any moment leaves it sound.
class Accounts {
 public:
  explicit Accounts(const std::string& file);
  ~Accounts();
  Accounts(const Accounts&) = delete;

  // A log-in is an e-mail address or a platform with the user's id there, in any letter case. Its
  // secret is stored as a slow, salted hash only.
  bool exists(const std::string& login) const;
  Player* find(const std::string& login, const std::string& secret);
  Player* named(const std::string& login);    // for the server's own use
  Player* ownerOf(const std::string& login);  // for those who need no secret; or none
  Player& create(const std::string& login, const std::string& secret,
                 const std::function<Json(int id)>& state);
  // One more way to log in as the player; it takes the place of an older one of that name.
  void link(const std::string& login, const std::string& secret, const Player& player);

  void save();
  // Back to what was saved last.
  void undo();

  std::map<int, Player> players;
  Json world = Json::object();  // what belongs to no single player

 private:
  template <class F>
  void together(F changes);
  void store(int id, const Json& state);
  void storeLogin(const std::string& login, const std::string& secret, int player);

  sqlite3* database_ = nullptr;
  Json savedWorld_ = Json::object();
};

}  // namespace localserver
