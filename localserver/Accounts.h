#pragma once

#include <functional>
#include <map>
#include <set>
#include <stdexcept>
#include <string>

#include "localserver/Stored.h"

struct sqlite3;

namespace localserver {

class Session;

// state() is what the player has, under the keys of the log-in reply. Keys that begin with "_" stay
// here.
struct Player : Stored {
  Player(Journal& journal, int id, const Json& state) : Stored(journal, "", id, state), id(id) {}

  const int id;
  Session* session = nullptr;  // while logged in
};

// The database can't be written, and no request can help it. Tells why: "the disk is full".
struct DiskTrouble : std::runtime_error {
  using runtime_error::runtime_error;
};

// Everybody's accounts and what they share, in memory and in a database. A request's changes reach
// the database together or not at all, so that a program killed at any moment leaves it sound.
class Accounts {
 public:
  using Beginning = std::function<Json(int id)>;  // gives the state of a new player

  explicit Accounts(const std::string& file);
  ~Accounts();
  Accounts(const Accounts&) = delete;

  // A log-in is an e-mail address or a platform with the user's id there, in any letter case. Its
  // secret is stored as a slow, salted hash only.
  bool exists(const std::string& login) const;
  Player* find(const std::string& login, const std::string& secret);
  Player* named(const std::string& login);  // for those who need no secret; or none
  Player& create(const std::string& login, const std::string& secret, const Beginning& state);
  Player& createWithoutLogin(const Beginning& state);
  // One more way to log in as the player; it takes the place of an older one of that name.
  void link(const std::string& login, const std::string& secret, const Player& player);

  // Or none. Names and player IDs count in any letter case, as they were saved last.
  Player* withId(int id);
  Player* withName(const std::string& name);
  Player* withPlayerId(const std::string& playerId);

  Shelf& shelf(const std::string& name);
  const Shelf& shelf(const std::string& name) const;

  // The player's record is damaged. It stays in the database as it is, and whatever stands in for
  // it, so that others who know the player can go on, is never saved.
  bool isLeftOut(const Player& player) const { return leftOut_.contains(player.id); }

  // The players whose state has been opened for writing since the last save.
  std::vector<Player*> openPlayers() const;
  void save();
  // Back to what was saved last.
  void undo();

  std::map<int, Player> players;

 private:
  using Index = std::set<std::pair<std::string, int>>;

  template <class F>
  void inTransaction(F changes);
  void addSums();
  void load();
  void loadShelves();
  void leaveOut(int id);
  void shelveWorld(const Json& world);
  void store(const Stored& record);
  void storeState(int id, const Json& state);
  void storeLogin(const std::string& login, const std::string& secret, int player);
  int nextId() const;
  Player& admit(int id, const Json& state);
  void reindex(int id, const Json& before, const Json& after);
  Player* lookUp(const Index& index, const std::string& text);
  void closeJournal();

  const std::string file_;
  sqlite3* database_ = nullptr;
  Stored::Journal journal_;
  std::map<std::string, Shelf> shelves_;
  Index names_, playerIds_;
  std::set<int> leftOut_;
};

}  // namespace localserver
