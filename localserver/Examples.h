#pragma once

#include <initializer_list>
#include <string>

#include "localserver/Wire.h"

namespace localserver {

// What is stored, told by an example: of a shelf a key and a record, of "players" an id and a
// state. Each file of game/ declares its own part at file scope:
//
//   static const Examples examples{{MUTES, 1, {{"end", 0.0}, {maybe("by"), 1}}}};
//
// What differs when the server starts is damaged. In an example stand
//   1          for a whole number that is not below it; 5.0 is taken for 5
//   0.0        for a date, or a time in milliseconds
//   maybe(key) for what may be missing; when it differs, the record loses only this
//   EACH       for any other key of an object, and
//   [x]        for a list; both lose only the entries that differ
//   [x, x]     for a list that is kept whole or not at all, as whole(x) gives it
//   null       for anything
// That of "event" holds for the shelf "event pvp 2027-01-31", too.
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
inline Json whole(const Json& entry) { return Json::array({entry, entry}); }

}  // namespace localserver
