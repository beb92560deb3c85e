#include "localserver/Accounts.h"

#include <array>
#include <filesystem>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sqlite3.h>
#include <stdexcept>

#include "es/EsConstants.h"
#include "runtime/core/Text.h"

namespace localserver {

namespace {

constexpr int WORLD = 0;  // in older databases, the one row for all that is on shelves now
constexpr const char* COUNTERS = "counters";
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
        "CREATE TABLE IF NOT EXISTS records (shelf TEXT, key TEXT, state TEXT NOT NULL,"
        " PRIMARY KEY (shelf, key))",
        "CREATE TABLE IF NOT EXISTS logins (name TEXT PRIMARY KEY COLLATE NOCASE,"
        " player INTEGER NOT NULL, salt BLOB NOT NULL, hash BLOB NOT NULL)"})
    Statement(database_, text).step();
  load();
}

void Accounts::load() {
  for (Statement rows(database_, "SELECT shelf, key, state FROM records"); rows.step();)
    shelf(rows.text(0)).place(Json::parse(rows.text(1)), Json::parse(rows.text(2)));

  Json world;
  for (Statement rows(database_, "SELECT id, state FROM states"); rows.step();) {
    if (rows.integer(0) == WORLD)
      world = Json::parse(rows.text(1));
    else
      admit(rows.integer(0), Json::parse(rows.text(1)));
  }
  if (!world.is_null()) shelveWorld(world);
}

void Accounts::shelveWorld(const Json& world) {
  for (const auto& [name, records] : world.items()) {
    for (const auto& [key, record] : records.items()) {
      if (records.is_array())
        shelf(name).add(record);
      else
        shelf(name).edit(key) = record;
    }
  }
  together([&] {
    for (const Stored* record : journal_) store(*record);
    Statement(database_, "DELETE FROM states WHERE id = ?").bind(WORLD).step();
  });
  save();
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

Player& Accounts::create(const std::string& login, const std::string& secret,
                         const Beginning& stateFor) {
  const int id = nextId();
  const Json state = stateFor(id);
  together([&] {
    storeLogin(login, secret, id);
    storeState(id, state);
  });
  return admit(id, state);
}

Player& Accounts::createWithoutLogin(const Beginning& stateFor) {
  const int id = nextId();
  const Json state = stateFor(id);
  storeState(id, state);
  return admit(id, state);
}

Player& Accounts::admit(int id, const Json& state) {
  reindex(id, Json::object(), state);
  return players.try_emplace(id, journal_, id, state).first->second;
}

void Accounts::reindex(int id, const Json& before, const Json& after) {
  for (const auto& [index, key] : {std::pair(&names_, EsConstants::CHARACTER_NAME),
                                   std::pair(&playerIds_, EsConstants::CHARACTER_PLAYER_ID)}) {
    const auto entry = [id, key = key](const Json& state) {
      const auto text = state.find(key);
      return std::pair(
          text != state.end() && text->is_string() ? lowerCase(std::string(*text)) : "", id);
    };
    index->erase(entry(before));
    index->insert(entry(after));
  }
}

Player* Accounts::lookUp(const Index& index, const std::string& text) {
  const auto entry = index.lower_bound({lowerCase(text), 0});
  const bool found = !text.empty() && entry != index.end() && entry->first == lowerCase(text);
  return found ? withId(entry->second) : nullptr;
}

Player* Accounts::withId(int id) {
  const auto found = players.find(id);
  return found == players.end() ? nullptr : &found->second;
}

Player* Accounts::withName(const std::string& name) { return lookUp(names_, name); }
Player* Accounts::withPlayerId(const std::string& playerId) { return lookUp(playerIds_, playerId); }

Shelf& Accounts::shelf(const std::string& name) {
  Shelf* counters = name == COUNTERS ? nullptr : &shelf(COUNTERS);
  return shelves_.try_emplace(name, journal_, name, counters).first->second;
}

const Shelf& Accounts::shelf(const std::string& name) const {
  return const_cast<Accounts*>(this)->shelf(name);  // at most it sets up an empty one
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

void Accounts::storeState(int id, const Json& state) {
  Statement(database_, "INSERT OR REPLACE INTO states (id, state) VALUES (?, ?)")
      .bind(id)
      .bind(state.dump())
      .step();
}

void Accounts::store(const Stored& record) {
  if (record.shelf_.empty()) return storeState(record.key_, record.state_);
  const bool erased = record.state_.is_null();
  Statement change(database_,
                   erased ? "DELETE FROM records WHERE shelf = ? AND key = ?"
                          : "INSERT OR REPLACE INTO records (shelf, key, state) VALUES (?, ?, ?)");
  change.bind(record.shelf_).bind(record.key_.dump());
  if (!erased) change.bind(record.state_.dump());
  change.step();
}

std::vector<Player*> Accounts::openPlayers() const {
  std::vector<Player*> open;
  for (Stored* record : journal_)
    if (record->shelf_.empty()) open.push_back(static_cast<Player*>(record));
  return open;
}

void Accounts::save() {
  Stored::Journal changed = journal_;
  std::erase_if(changed, [](const Stored* record) { return record->state_ == record->saved_; });
  if (!changed.empty()) {
    together([&] {
      for (const Stored* record : changed) store(*record);
    });
  }
  for (Stored* record : changed) {
    if (record->shelf_.empty()) reindex(record->key_, record->saved_, record->state_);
    record->saved_ = record->state_;
  }
  closeJournal();
}

void Accounts::undo() {
  for (Stored* record : journal_)
    if (record->state_ != record->saved_) record->state_ = record->saved_;  // copying takes longer
  closeJournal();
}

void Accounts::closeJournal() {
  for (Stored* record : std::exchange(journal_, {})) {
    record->open_ = false;
    if (record->state_.is_null()) shelf(record->shelf_).records_.erase(Json(record->key_));
  }
}

}  // namespace localserver
