#include "localserver/Accounts.h"

#include <array>
#include <filesystem>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sqlite3.h>
#include <stdexcept>

namespace localserver {

namespace {

constexpr int WORLD = 0;  // the row of what belongs to no player
constexpr int HASH_ROUNDS = 20'000;

using Digest = std::array<unsigned char, 32>;
using Salt = std::array<unsigned char, 16>;

Digest slowHash(const std::string& secret, const Salt& salt) {
  Digest digest;
  PKCS5_PBKDF2_HMAC(secret.data(), static_cast<int>(secret.size()), salt.data(), salt.size(),
                    HASH_ROUNDS, EVP_sha256(), digest.size(), digest.data());
  return digest;
}

class Statement {
 public:
  Statement(sqlite3* database, const char* text) {
    if (sqlite3_prepare_v2(database, text, -1, &statement_, nullptr) != SQLITE_OK)
      throw std::runtime_error(sqlite3_errmsg(database));
  }
  ~Statement() { sqlite3_finalize(statement_); }
  Statement(const Statement&) = delete;

  Statement& bind(int value) {
    sqlite3_bind_int(statement_, ++bound_, value);
    return *this;
  }
  Statement& bind(const std::string& value) {
    sqlite3_bind_text(statement_, ++bound_, value.data(), static_cast<int>(value.size()),
                      SQLITE_TRANSIENT);
    return *this;
  }
  template <std::size_t N>
  Statement& bind(const std::array<unsigned char, N>& value) {
    sqlite3_bind_blob(statement_, ++bound_, value.data(), N, SQLITE_TRANSIENT);
    return *this;
  }

  // Whether there is a row.
  bool step() {
    const int result = sqlite3_step(statement_);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
      throw std::runtime_error(sqlite3_errmsg(sqlite3_db_handle(statement_)));
    return result == SQLITE_ROW;
  }
  int integer(int column) { return sqlite3_column_int(statement_, column); }
  std::string text(int column) {
    return {static_cast<const char*>(sqlite3_column_blob(statement_, column)),
            static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))};
  }
  template <std::size_t N>
  std::array<unsigned char, N> bytes(int column) {
    std::array<unsigned char, N> bytes{};
    const std::string text = this->text(column);
    std::copy_n(text.begin(), std::min(N, text.size()), bytes.begin());
    return bytes;
  }

 private:
  sqlite3_stmt* statement_ = nullptr;
  int bound_ = 0;
};

}  // namespace

Accounts::Accounts(const std::string& file) {
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
  if (sqlite3_open(file.c_str(), &database_) != SQLITE_OK)
    throw std::runtime_error("can't open " + file);
  for (const char* text :
       {// A second server would overwrite what the first one saves.
        "PRAGMA locking_mode = EXCLUSIVE", "PRAGMA journal_mode = WAL",
        "PRAGMA synchronous = NORMAL",
        "CREATE TABLE IF NOT EXISTS states (id INTEGER PRIMARY KEY, state TEXT NOT NULL)",
        "CREATE TABLE IF NOT EXISTS logins (name TEXT PRIMARY KEY COLLATE NOCASE,"
        " player INTEGER NOT NULL, salt BLOB NOT NULL, hash BLOB NOT NULL)"})
    Statement(database_, text).step();

  Statement rows(database_, "SELECT id, state FROM states");
  while (rows.step()) {
    const int id = rows.integer(0);
    const Json state = Json::parse(rows.text(1));
    if (id == WORLD)
      world = savedWorld_ = state;
    else
      players.emplace(id, Player{id, state, state});
  }
}

Accounts::~Accounts() { sqlite3_close(database_); }

bool Accounts::exists(const std::string& login) const {
  return Statement(database_, "SELECT 1 FROM logins WHERE name = ?").bind(login).step();
}

Player* Accounts::find(const std::string& login, const std::string& secret) {
  Statement row(database_, "SELECT player, salt, hash FROM logins WHERE name = ?");
  if (!row.bind(login).step()) return nullptr;
  const Digest given = slowHash(secret, row.bytes<16>(1));
  if (CRYPTO_memcmp(given.data(), row.bytes<32>(2).data(), given.size()) != 0) return nullptr;
  return &players.at(row.integer(0));
}

Player* Accounts::named(const std::string& login) {
  Statement row(database_, "SELECT player FROM logins WHERE name = ?");
  return row.bind(login).step() ? &players.at(row.integer(0)) : nullptr;
}

Player* Accounts::ownerOf(const std::string& login) {
  Statement row(database_, "SELECT player FROM logins WHERE name = ?");
  return row.bind(login).step() ? &players.at(row.integer(0)) : nullptr;
}

Player& Accounts::create(const std::string& login, const std::string& secret,
                         const std::function<Json(int id)>& stateFor) {
  const int id = players.empty() ? 1 : players.rbegin()->first + 1;
  const Json state = stateFor(id);
  together([&] {
    storeLogin(login, secret, id);
    store(id, state);
  });
  return players.emplace(id, Player{id, state, state}).first->second;
}

void Accounts::link(const std::string& login, const std::string& secret, const Player& player) {
  together([&] {
    Statement(database_, "DELETE FROM logins WHERE name = ?").bind(login).step();
    storeLogin(login, secret, player.id);
  });
}

void Accounts::storeLogin(const std::string& login, const std::string& secret, int player) {
  Salt salt;
  if (RAND_bytes(salt.data(), salt.size()) != 1) throw std::runtime_error("no random numbers");
  Statement(database_, "INSERT INTO logins (name, player, salt, hash) VALUES (?, ?, ?, ?)")
      .bind(login)
      .bind(player)
      .bind(salt)
      .bind(slowHash(secret, salt))
      .step();
}

template <class F>
void Accounts::together(F changes) {
  Statement(database_, "BEGIN").step();
  try {
    changes();
    Statement(database_, "COMMIT").step();
  } catch (...) {
    sqlite3_exec(database_, "ROLLBACK", nullptr, nullptr, nullptr);  // it may have done so itself
    throw;
  }
}

void Accounts::store(int id, const Json& state) {
  Statement(database_, "INSERT OR REPLACE INTO states (id, state) VALUES (?, ?)")
      .bind(id)
      .bind(state.dump())
      .step();
}

void Accounts::save() {
  std::vector<Player*> changed;
  for (auto& [id, player] : players) {
    if (player.state != player.saved) changed.push_back(&player);
  }
  if (changed.empty() && world == savedWorld_) return;
  together([&] {
    for (const Player* player : changed) store(player->id, player->state);
    store(WORLD, world);
  });
  for (Player* player : changed) player->saved = player->state;
  savedWorld_ = world;
}

void Accounts::undo() {
  for (auto& [id, player] : players)
    if (player.state != player.saved) player.state = player.saved;  // copying takes far longer
  world = savedWorld_;
}

}  // namespace localserver
