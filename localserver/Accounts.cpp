#include "localserver/Accounts.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sqlite3.h>
#include <stdexcept>
#include <unistd.h>
#include <zlib.h>

#include "es/EsConstants.h"
#include "runtime/core/Text.h"

namespace localserver {

namespace fs = std::filesystem;

namespace {

// In older databases, all shared records are in the row with this id.
constexpr int WORLD = 0;
constexpr const char* COUNTERS = "counters";
// Changing this number would make all stored logins invalid.
constexpr int HASH_ROUNDS = 20'000;

using Digest = std::array<unsigned char, 32>;
using Salt = std::array<unsigned char, 16>;

Digest slowHash(const std::string& secret, const Salt& salt) {
  Digest digest;
  PKCS5_PBKDF2_HMAC(secret.data(), static_cast<int>(secret.size()), salt.data(), salt.size(),
                    HASH_ROUNDS, EVP_sha256(), digest.size(), digest.data());
  return digest;
}

[[noreturn]] void fail(sqlite3* database) {
  switch (sqlite3_errcode(database) & 0xff) {  // the primary result code
    case SQLITE_FULL:
      throw DiskError("the disk is full");
    case SQLITE_READONLY:
    case SQLITE_CANTOPEN:
      throw DiskError("the folder or the disk can't be written to");
    case SQLITE_IOERR:
      throw DiskError("the disk isn't working, or its quota is used up");
    case SQLITE_BUSY:
      throw std::runtime_error(
          "accounts.db is in use. First close all windows of the game and any other server");
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
      throw std::runtime_error(
          "accounts.db is damaged. localserver/README.md explains how to save most of it. To "
          "restore a copy or start over, first move it away together with any accounts.db-wal");
  }
  throw std::runtime_error(sqlite3_errmsg(database));
}

class Statement {
 public:
  Statement(sqlite3* database, const std::string& text) {
    if (sqlite3_prepare_v2(database, text.c_str(), -1, &statement_, nullptr) != SQLITE_OK)
      fail(database);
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

  // Fetches the next row. Returns false if there are no more rows.
  bool step() {
    const int result = sqlite3_step(statement_);
    if (result != SQLITE_ROW && result != SQLITE_DONE) fail(sqlite3_db_handle(statement_));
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

// An SQL function that returns a checksum of its arguments. Each row stores the checksum of its
// other columns.
void checksumOf(sqlite3_context* context, int count, sqlite3_value** columns) {
  uLong sum = 0;
  for (int i = 0; i < count; ++i)
    if (const void* bytes = sqlite3_value_blob(columns[i]))
      sum = crc32(sum, static_cast<const Bytef*>(bytes), sqlite3_value_bytes(columns[i]));
  sqlite3_result_int64(context, static_cast<sqlite3_int64>(sum));
}

constexpr const char* FIND_LOGIN =
    "SELECT player, salt, hash FROM logins"
    " WHERE name = ? AND checksum = checksumOf(name, player, salt, hash)";

// Parses the column `state`. Returns null if the row is damaged.
Json readState(Statement& row, int state, int isSound) {
  if (!row.integer(isSound)) return nullptr;
  const Json read = Json::parse(row.text(state), nullptr, false);
  return read.is_discarded() ? Json() : read;
}

// Creates the folder of the database. Throws a DiskError if the disk is full or the database is
// read-only, because then nobody could log in.
void prepareFolder(const std::string& file) {
  std::error_code ignored;
  const fs::path folder = fs::path(file).parent_path();
  const bool created = fs::create_directories(folder, ignored);
  if (created) fs::permissions(folder, fs::perms::owner_all, ignored);

  constexpr std::uintmax_t least = 1 << 20;
  if (fs::space(folder, ignored).available < least) throw DiskError("the disk is full");

  for (const fs::path part : {file, file + "-wal"}) {
    const bool writable = eaccess(part.c_str(), W_OK) == 0;
    if (fs::exists(part, ignored) && !writable)
      throw DiskError(part.filename().string() + " is read-only. Allow this user to write to it");
  }
}

// Keeps other users of this machine from reading the database, because it contains private
// messages.
void makePrivate(const std::string& file) {
  std::error_code ignored;
  for (const char* part : {"", "-wal", "-shm"})
    fs::permissions(file + part, fs::perms::group_all | fs::perms::others_all,
                    fs::perm_options::remove, ignored);
}

void createTables(sqlite3* database) {
  for (const char* text :
       {"CREATE TABLE IF NOT EXISTS states (id INTEGER PRIMARY KEY, state TEXT NOT NULL)",
        "CREATE TABLE IF NOT EXISTS records (shelf TEXT, key TEXT, state TEXT NOT NULL,"
        " PRIMARY KEY (shelf, key))",
        "CREATE TABLE IF NOT EXISTS logins (name TEXT PRIMARY KEY COLLATE NOCASE,"
        " player INTEGER NOT NULL, salt BLOB NOT NULL, hash BLOB NOT NULL)"})
    Statement(database, text).step();
}

void storeRecord(sqlite3* database, const std::string& shelf, const Json& key, const Json& state) {
  Statement(database,
            "REPLACE INTO records (shelf, key, state, checksum)"
            " VALUES (?1, ?2, ?3, checksumOf(?1, ?2, ?3))")
      .bind(shelf)
      .bind(key.dump())
      .bind(state.dump())
      .step();
}

void deleteRecord(sqlite3* database, const std::string& shelf, const Json& key) {
  Statement(database, "DELETE FROM records WHERE shelf = ? AND key = ?")
      .bind(shelf)
      .bind(key.dump())
      .step();
}

bool hasColumn(sqlite3* database, const std::string& table, const std::string& column) {
  return Statement(database, "SELECT 1 FROM pragma_table_info(?) WHERE name = ?")
      .bind(table)
      .bind(column)
      .step();
}

// Returns this text of a player's state in lower case, or an empty string if it is missing.
std::string textForIndex(const Json& state, std::string_view key) {
  const auto text = state.find(key);
  if (text == state.end() || !text->is_string()) return "";
  return lowerCase(text->get<std::string>());
}

}  // namespace

Accounts::Accounts(const std::string& file) : file_(file) {
  prepareFolder(file);
  if (sqlite3_open(file.c_str(), &database_) != SQLITE_OK) fail(database_);
  makePrivate(file);

  // Otherwise a second server could overwrite the data of the first.
  Statement(database_, "PRAGMA locking_mode = EXCLUSIVE").step();
  Statement(database_, "PRAGMA journal_mode = WAL").step();
  Statement(database_, "PRAGMA synchronous = NORMAL").step();
  createTables(database_);

  constexpr int ANY_NUMBER = -1;  // of arguments
  const int result = sqlite3_create_function(database_, "checksumOf", ANY_NUMBER, SQLITE_UTF8,
                                             nullptr, checksumOf, nullptr, nullptr);
  if (result != SQLITE_OK) fail(database_);
  addChecksums();
  load();
}

// Adds checksums to rows that don't have one, such as rows that were repaired by hand.
void Accounts::addChecksums() {
  struct Table {
    std::string name, columns;
  };
  const Table tables[] = {{"states", "id, state"},
                          {"records", "shelf, key, state"},
                          {"logins", "name, player, salt, hash"}};
  for (const auto& [name, columns] : tables) {
    if (!hasColumn(database_, name, "checksum"))
      Statement(database_, "ALTER TABLE " + name + " ADD COLUMN checksum INTEGER").step();
    Statement(database_, "UPDATE " + name + " SET checksum = checksumOf(" + columns +
                             ") WHERE checksum IS NULL")
        .step();
  }
}

void Accounts::load() {
  loadShelves();
  const int rows = loadPlayers();

  // Players are numbered from 1 without gaps, so a missing number means that a row was lost.
  const int lastPlayer = players.empty() ? 0 : players.rbegin()->first;
  const int last = std::max({rows, lastPlayer, lastPlayerWithLogin()});
  for (int id = 1; id <= last; ++id)
    if (!players.contains(id)) replaceDamaged(id);
  reportDamagedLogins();
}

// Loads all players whose rows aren't damaged. Returns the number of rows, including damaged ones.
int Accounts::loadPlayers() {
  int count = 0;
  Json world;
  enum { ID, STATE, IS_SOUND };  // the columns of this query
  Statement rows(database_, "SELECT id, state, checksum = checksumOf(id, state) FROM states");
  while (rows.step()) {
    const int id = rows.integer(ID);
    const Json state = readState(rows, STATE, IS_SOUND);
    const bool isSound = state.is_object();
    if (id == WORLD && isSound) {
      world = state;
      continue;
    }

    // A damaged row with the id of the world counts, too: it may be a player's with a wrong id.
    ++count;
    if (isSound)
      admit(id, state);
    else
      damaged_.insert(id);
  }
  if (world.is_object()) shelveWorld(world);
  return count;
}

// Returns the highest id of a player in the logins that aren't damaged, or 0 if there are none.
int Accounts::lastPlayerWithLogin() const {
  Statement newest(database_,
                   "SELECT max(player) FROM logins"
                   " WHERE checksum = checksumOf(name, player, salt, hash)");
  return newest.step() ? newest.integer(0) : 0;
}

void Accounts::reportDamagedLogins() const {
  Statement rows(database_,
                 "SELECT name FROM logins WHERE checksum <> checksumOf(name, player, salt, hash)");
  while (rows.step())
    std::fprintf(stderr, "%s: the log-in %s is damaged and can't be used\n", file_.c_str(),
                 rows.text(0).c_str());
}

// Loads all shelves. Damaged records are moved to a shelf "unreadable/NAME/ROW", which is never
// loaded.
void Accounts::loadShelves() {
  std::vector<int> damagedRows;
  enum { SHELF, KEY, STATE, IS_SOUND, ROW };  // the columns of this query
  Statement rows(database_,
                 "SELECT shelf, key, state, checksum = checksumOf(shelf, key, state), rowid"
                 " FROM records"
                 " WHERE shelf NOT LIKE 'unreadable/%'");
  while (rows.step()) {
    const std::string name = rows.text(SHELF), keyText = rows.text(KEY);
    const Json key = Json::parse(keyText, nullptr, false);
    const Json record = readState(rows, STATE, IS_SOUND);
    const bool isReadable = !record.is_null() && !key.is_discarded();
    if (isReadable) {
      shelf(name).place(key, record);
      continue;
    }
    std::fprintf(stderr, "%s: the record %s of \"%s\" is damaged and was set aside\n",
                 file_.c_str(), keyText.c_str(), name.c_str());
    damagedRows.push_back(rows.integer(ROW));
  }

  for (int row : damagedRows)
    Statement(database_,
              "UPDATE records SET shelf = 'unreadable/' || shelf || '/' || rowid WHERE rowid = ?")
        .bind(row)
        .step();
}

// Gives a player whose row is damaged or missing an empty state, which is never saved.
void Accounts::replaceDamaged(int id) {
  admit(id, Json::object());
  damaged_.insert(id);

  Statement row(database_, "SELECT name FROM logins WHERE player = ?");
  const bool hasLogin = row.bind(id).step();
  const std::string login = hasLogin ? row.text(0) : "without a log-in";
  std::fprintf(stderr,
               "%s: the record of player %d (%s) is damaged or missing, so they can't log in\n",
               file_.c_str(), id, login.c_str());
}

// Moves the shared records of an older database to their shelves.
void Accounts::shelveWorld(const Json& world) {
  for (const auto& [name, records] : world.items()) {
    for (const auto& [key, record] : records.items()) {
      if (records.is_array())
        shelf(name).add(record);
      else
        shelf(name).edit(key) = record;
    }
  }

  // The journal now contains all of these records. Delete the old row in the same transaction in
  // which they are stored, so that nothing can be lost or moved twice.
  inTransaction([&] {
    for (const Stored* record : journal_) store(*record);
    Statement(database_, "DELETE FROM states WHERE id = ?").bind(WORLD).step();
  });
  save();  // marks the records as saved
}

Accounts::~Accounts() { sqlite3_close(database_); }

bool Accounts::exists(const std::string& login) const {
  return Statement(database_, "SELECT 1 FROM logins WHERE name = ?").bind(login).step();
}

Player* Accounts::find(const std::string& login, const std::string& secret) {
  Statement row(database_, FIND_LOGIN);
  if (!row.bind(login).step()) return nullptr;
  const Digest given = slowHash(secret, row.bytes<16>(1));
  if (CRYPTO_memcmp(given.data(), row.bytes<32>(2).data(), given.size()) != 0) return nullptr;
  return &players.at(row.integer(0));
}

Player* Accounts::withLogin(const std::string& login) {
  Statement row(database_, FIND_LOGIN);
  return row.bind(login).step() ? &players.at(row.integer(0)) : nullptr;
}

// Skips the ids of damaged rows, because those rows must never be overwritten.
int Accounts::nextId() const {
  int id = players.empty() ? 1 : players.rbegin()->first + 1;
  while (damaged_.contains(id)) ++id;
  return id;
}

Player& Accounts::create(const std::string& login, const std::string& secret,
                         const MakeState& stateFor) {
  const int id = nextId();
  const Json state = stateFor(id);
  inTransaction([&] {
    storeLogin(login, secret, id);
    storeState(id, state);
  });
  return admit(id, state);
}

Player& Accounts::createWithoutLogin(const MakeState& stateFor) {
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
  const auto update = [&](Index& index, std::string_view key) {
    index.erase({textForIndex(before, key), id});
    index.insert({textForIndex(after, key), id});
  };
  update(names_, EsConstants::CHARACTER_NAME);
  update(playerIds_, EsConstants::CHARACTER_PLAYER_ID);
}

Player* Accounts::lookUp(const Index& index, const std::string& text) {
  if (text.empty()) return nullptr;
  const std::string wanted = lowerCase(text);
  const auto entry = index.lower_bound({wanted, 0});
  if (entry == index.end() || entry->first != wanted) return nullptr;
  return withId(entry->second);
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
  return const_cast<Accounts*>(this)->shelf(name);  // may create an empty shelf
}

void Accounts::link(const std::string& login, const std::string& secret, const Player& player) {
  inTransaction([&] {
    Statement(database_, "DELETE FROM logins WHERE name = ?").bind(login).step();
    storeLogin(login, secret, player.id);
  });
}

void Accounts::storeLogin(const std::string& login, const std::string& secret, int player) {
  Salt salt;
  if (RAND_bytes(salt.data(), salt.size()) != 1)
    throw std::runtime_error("can't generate random numbers");
  Statement(database_,
            "INSERT INTO logins (name, player, salt, hash, checksum)"
            " VALUES (?1, ?2, ?3, ?4, checksumOf(?1, ?2, ?3, ?4))")
      .bind(login)
      .bind(player)
      .bind(salt)
      .bind(slowHash(secret, salt))
      .step();
}

template <class F>
void Accounts::inTransaction(F changes) {
  Statement(database_, "BEGIN").step();
  try {
    changes();
    Statement(database_, "COMMIT").step();
  } catch (...) {
    // Ignore errors, because SQLite may already have rolled back.
    sqlite3_exec(database_, "ROLLBACK", nullptr, nullptr, nullptr);
    throw;
  }
}

void Accounts::storeState(int id, const Json& state) {
  Statement(database_,
            "REPLACE INTO states (id, state, checksum) VALUES (?1, ?2, checksumOf(?1, ?2))")
      .bind(id)
      .bind(state.dump())
      .step();
}

void Accounts::store(const Stored& record) {
  const bool isPlayer = record.shelf_.empty();  // players don't belong to a shelf
  const bool isErased = record.state_.is_null();
  if (isPlayer) {
    // Never overwrite a damaged row, so that it can still be repaired.
    const int id = record.key_;
    if (!damaged_.contains(id)) storeState(id, record.state_);
  } else if (isErased) {
    deleteRecord(database_, record.shelf_, record.key_);
  } else {
    storeRecord(database_, record.shelf_, record.key_, record.state_);
  }
}

std::vector<Player*> Accounts::openPlayers() const {
  std::vector<Player*> open;
  for (Stored* record : journal_)
    if (record->shelf_.empty()) open.push_back(static_cast<Player*>(record));
  return open;
}

void Accounts::save() {
  // Records that were opened for writing needn't have changed.
  Stored::Journal changed;
  for (Stored* record : journal_)
    if (record->state_ != record->saved_) changed.push_back(record);

  if (!changed.empty()) {
    inTransaction([&] {
      for (const Stored* record : changed) store(*record);
    });
  }

  for (Stored* record : changed) {
    // A player's name may have changed, so update the indices that withName() and withPlayerId()
    // use.
    const bool isPlayer = record->shelf_.empty();
    if (isPlayer) reindex(record->key_, record->saved_, record->state_);
    record->saved_ = record->state_;
  }
  clearJournal();
}

void Accounts::undo() {
  for (Stored* record : journal_) {
    // Don't copy records that haven't changed, because copying takes longer than comparing.
    if (record->state_ != record->saved_) record->state_ = record->saved_;
  }
  clearJournal();
}

// Closes all records, and removes the erased ones from their shelves.
void Accounts::clearJournal() {
  const Stored::Journal closed = std::exchange(journal_, {});
  for (Stored* record : closed) {
    record->open_ = false;
    if (!record->state_.is_null()) continue;
    const Json key = record->key_;  // a copy, because erase() destroys the record
    shelf(record->shelf_).records_.erase(key);
  }
}

}  // namespace localserver
