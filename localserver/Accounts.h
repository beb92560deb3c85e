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

// A player's account. The state contains the fields that clients receive when they log in, and
// private fields whose names start with "_".
struct Player : Stored {
  Player(Journal& journal, int id, const Json& state) : Stored(journal, "", id, state), id(id) {}

  const int id;
  Session* session = nullptr;  // null unless the player is logged in
};

// Thrown when the database can't be written. what() returns the reason, such as "the disk is full".
struct DiskError : std::runtime_error {
  using runtime_error::runtime_error;
};

// Stores all accounts and shared records, in memory and in a database. Each request is saved in one
// transaction, so the database stays consistent even if the program is killed.
class Accounts {
 public:
  using MakeState = std::function<Json(int id)>;  // returns the state of a new player

  explicit Accounts(const std::string& file);
  ~Accounts();
  Accounts(const Accounts&) = delete;

  // A login is an e-mail address, or "PLATFORM/ID" for a user of a platform. Logins are not
  // case-sensitive. Secrets are stored only as slow, salted hashes.
  bool exists(const std::string& login) const;
  Player* find(const std::string& login, const std::string& secret);
  // Finds a player without checking the secret. Returns null if there is no such login.
  Player* withLogin(const std::string& login);
  Player& create(const std::string& login, const std::string& secret, const MakeState& state);
  Player& createWithoutLogin(const MakeState& state);
  // Adds a login for the player. Replaces any existing login with the same name.
  void link(const std::string& login, const std::string& secret, const Player& player);

  // These return null if there is no such player. Names and player IDs are not case-sensitive.
  // withName() and withPlayerId() find changed values only after save().
  Player* withId(int id);
  Player* withName(const std::string& name);
  Player* withPlayerId(const std::string& playerId);

  Shelf& shelf(const std::string& name);
  const Shelf& shelf(const std::string& name) const;

  // True if the player's record in the database is damaged. Changes to such a player are never
  // saved, so that the record can still be repaired.
  bool isDamaged(const Player& player) const { return damaged_.contains(player.id); }

  // Returns the players whose state was opened for writing since the last save.
  std::vector<Player*> openPlayers() const;
  void save();
  // Discards all changes since the last save.
  void undo();

  std::map<int, Player> players;

 private:
  using Index = std::set<std::pair<std::string, int>>;

  template <class F>
  void inTransaction(F changes);
  void addChecksums();
  void load();
  void loadShelves();
  int loadPlayers();
  int lastPlayerWithLogin() const;
  void reportDamagedLogins() const;
  void replaceDamaged(int id);
  void shelveWorld(const Json& world);
  void store(const Stored& record);
  void storeState(int id, const Json& state);
  void storeLogin(const std::string& login, const std::string& secret, int player);
  int nextId() const;
  Player& admit(int id, const Json& state);
  void reindex(int id, const Json& before, const Json& after);
  Player* lookUp(const Index& index, const std::string& text);
  void clearJournal();

  const std::string file_;
  sqlite3* database_ = nullptr;
  Stored::Journal journal_;
  std::map<std::string, Shelf> shelves_;
  Index names_, playerIds_;
  std::set<int> damaged_;
};

}  // namespace localserver
