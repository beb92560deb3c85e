#pragma once

#include <initializer_list>
#include <vector>

namespace localserver {

// A table whose rows are registered at file scope in game/, before the server starts:
//
//   static const Answers answers{{ServerPlugin::PET_DALC, PetDALC::TRAIN, train}};
//   static const Hooks hooks{{.record = addFriends, .left = tellFriends}};
template <class Row>
class Table {
 public:
  Table(std::initializer_list<Row> rows) { all().insert(all().end(), rows); }

  static std::vector<Row>& all() {
    static auto* all = new std::vector<Row>;
    return *all;
  }
};

// Calls the given hook of every row that defines it.
template <class Row, class... A>
void runHooks(void (*Row::*hook)(A...), auto&... arguments) {
  for (const Row& row : Table<Row>::all())
    if (row.*hook) (row.*hook)(arguments...);
}

}  // namespace localserver
