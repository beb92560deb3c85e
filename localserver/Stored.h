#pragma once

#include <map>
#include <ranges>
#include <string>
#include <vector>

#include "localserver/Wire.h"

namespace localserver {

// A record in the database. Use a const reference for reading, because each record that was opened
// for writing is checked for changes when the request ends. Don't keep references beyond the
// request.
class Stored {
 public:
  using Journal = std::vector<Stored*>;  // the records opened for writing since the last save

  Stored(Journal& journal, std::string shelf, Json key, const Json& state)
      : journal_(journal),
        shelf_(std::move(shelf)),
        key_(std::move(key)),
        state_(state),
        saved_(state) {}
  Stored(const Stored&) = delete;

  const Json& state() const { return state_; }
  Json& state() {
    if (!std::exchange(open_, true)) journal_.push_back(this);
    return state_;
  }
  const Json& saved() const { return saved_; }

 private:
  friend class Accounts;

  Journal& journal_;
  const std::string shelf_;  // empty for players
  const Json key_;
  Json state_, saved_;  // null if the record is new or has been erased
  bool open_ = false;
};

// Records of one kind that don't belong to a single player, such as guilds. Their keys are numbers
// or strings. Changes are saved and undone together with those of the players.
//
//   Shelf& guilds = server.accounts.shelf("guilds");
//   const int id = guilds.add({{GUILD_NAME, name}});
//   guilds.edit(id)[GUILD_OPEN] = true;
//   for (const auto& [id, guild] : guilds.all()) …
class Shelf {
 public:
  Shelf(Stored::Journal& journal, std::string name, Shelf* counters)
      : journal_(journal), name_(std::move(name)), counters_(counters) {}

  const Json* find(const Json& key) const;  // null if there is no such record
  // Returns a record for writing. Adds an empty one if there is no such record.
  Json& edit(const Json& key);
  // Adds a record and returns its id. Ids start at 1 and are never reused.
  int add(Json record);
  void erase(const Json& key);

  // Returns pairs of key and record, sorted by key.
  auto all() const {
    using Entry = std::pair<const Json&, const Json&>;
    return records_ | std::views::transform([](const auto& record) {
             return Entry(record.first, record.second.state());
           }) |
           std::views::filter([](const Entry& entry) { return !entry.second.is_null(); });
  }

 private:
  friend class Accounts;

  Stored& place(const Json& key, const Json& state = nullptr);

  Stored::Journal& journal_;
  const std::string name_;
  Shelf* const counters_;  // contains the last id of each shelf
  std::map<Json, Stored> records_;
};

}  // namespace localserver
