#pragma once

#include <map>
#include <ranges>
#include <string>
#include <vector>

#include "localserver/Wire.h"

namespace localserver {

// A record of the database. Only those that were opened for writing are looked at when a request
// ends, so its cost does not depend on how many others there are. Who only reads, above all when
// going through many, does so by a const reference; nobody keeps a reference beyond the request.
class Stored {
 public:
  using Journal = std::vector<Stored*>;  // what has been opened since the last save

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
  const std::string shelf_;  // empty for a player
  const Json key_;
  Json state_, saved_;  // null where there is no such record yet, or no more
  bool open_ = false;
};

// Records of one kind that belong to no single player, by a number or a text. They are saved and
// taken back together with the players.
//
//   Shelf& guilds = server.accounts.shelf("guilds");
//   const int id = guilds.add({{GUILD_NAME, name}});
//   guilds.edit(id)[GUILD_OPEN] = true;
//   for (const auto& [id, guild] : guilds.all()) …
class Shelf {
 public:
  Shelf(Stored::Journal& journal, std::string name, Shelf* counters)
      : journal_(journal), name_(std::move(name)), counters_(counters) {}

  const Json* find(const Json& key) const;  // or none
  // Makes an empty object where there is none.
  Json& edit(const Json& key);
  // Under a number, from 1 up, that no record of the shelf has ever had.
  int add(Json record);
  void erase(const Json& key);

  // Pairs of key and record, in the order of the keys.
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
  Shelf* const counters_;  // holds the last number of each shelf
  std::map<Json, Stored> records_;
};

}  // namespace localserver
