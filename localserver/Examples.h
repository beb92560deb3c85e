#pragma once

#include <initializer_list>
#include <string>

#include "localserver/Wire.h"

namespace localserver {

// What is stored, told by an example. Each file of game/ declares its own part at file scope:
//
//   static const Examples examples{{MUTES, 1, {{"end", 0.0}, {maybe("by"), 1}}}};
//
// These are a shelf, or "players", with a key and a record. Those of "event" hold for the shelf
// "event pvp 2027-01-31" too. When the server starts, what differs is put aside:
//
// - A number is not below that of the example. A whole one fits into an int, one with a point is a
//   date or time in milliseconds.
// - What is there by maybe() may be missing, and is taken out alone when it differs. So is one
// entry
//   of a list, or of an object whose keys are told by EACH.
// - In a list with several examples the places count, so it is whole or of no use.
// - Null stands for anything.
class Examples {
 public:
  static constexpr const char* EACH = "*";
  struct Row {
    std::string shelf;
    Json key, record;

    void add(const Row& other);
  };

  Examples(std::initializer_list<Row> rows);
  // Leaves of the record what is like the example, or null. Gives the first place that differed;
  // nothing when there is none.
  static std::string fit(const std::string& shelf, const Json& key, Json& record);
};

inline std::string maybe(std::string_view key) { return "?" + std::string(key); }

}  // namespace localserver
