#include "localserver/Examples.h"

#include <algorithm>
#include <limits>
#include <map>

namespace localserver {

namespace {

std::map<std::string, Examples::Row>& exampleTable() {
  static auto* table = new std::map<std::string, Examples::Row>;
  return *table;
}

// Of a value that is compared with an example, all that differs is taken out.
class Comparison {
 public:
  std::string firstDifference;

  // False for what is of no use at all.
  bool fits(const Json& example, Json& value, const std::string& place) {
    if (example.is_null() && !value.is_discarded()) return true;
    const bool alike =
        example.is_number() ? numberFits(example, value) : example.type() == value.type();
    if (!alike) note(place);
    if (example.is_object())
      return objectFits(example, alike ? value : value = Json::object(), place);
    return alike && (!example.is_array() || listFits(example, value, place));
  }

 private:
  void note(const std::string& place) {
    if (firstDifference.empty()) firstDifference = place.empty() ? "all of it" : place;
  }

  static bool numberFits(const Json& example, Json& value) {
    constexpr double latest = 1e13;  // a date, some centuries from now
    if (!value.is_number() || value < example) return false;
    if (example.is_number_float()) return value <= latest;
    if (value > std::numeric_limits<int>::max()) return false;
    // Other programs write 5 as 5.0.
    if (value.is_number_float() && value == value.get<int>()) value = value.get<int>();
    return value.is_number_integer();
  }

  bool listFits(const Json& example, Json& list, const std::string& place) {
    const auto differs = [&, i = 0](Json& entry) mutable {
      return !fits(example[0], entry, place + "/" + std::to_string(i++));
    };
    if (example.size() > 1) return std::none_of(list.begin(), list.end(), differs);
    std::erase_if(list.get_ref<Json::array_t&>(), differs);
    return true;
  }

  bool objectFits(const Json& example, Json& object, const std::string& place) {
    auto& entries = object.get_ref<Json::object_t&>();
    for (auto entry = entries.begin(); entry != entries.end();) {
      const Json* part = partOf(example, entry->first);
      const bool stays = !part || fits(*part, entry->second, place + "/" + entry->first);
      stays ? void(++entry) : void(entry = entries.erase(entry));
    }
    for (const auto& [name, part] : example.items()) {
      if (name.starts_with('?') || name == Examples::EACH || entries.contains(name)) continue;
      note(place + "/" + name);
      return false;
    }
    return true;
  }

  static const Json* partOf(const Json& example, const std::string& key) {
    auto part = example.find(key);
    if (part == example.end()) part = example.find(maybe(key));
    if (part == example.end()) part = example.find(Examples::EACH);
    return part == example.end() ? nullptr : &*part;
  }
};

// All that is known of a shelf. A server has thousands of records to compare at its start.
const Examples::Row& exampleOf(const std::string& shelf) {
  static std::map<std::string, Examples::Row> known;
  const auto [whole, isNew] = known.try_emplace(shelf);
  for (std::size_t length = 0; isNew && length != shelf.npos;) {
    length = shelf.find(' ', length + 1);
    if (const auto row = exampleTable().find(shelf.substr(0, length)); row != exampleTable().end())
      whole->second.add(row->second);
  }
  return whole->second;
}

}  // namespace

Examples::Examples(std::initializer_list<Row> rows) {
  for (const Row& row : rows) exampleTable()[row.shelf].add(row);
}

void Examples::Row::add(const Row& other) {
  key = other.key;
  other.record.is_object() ? record.update(other.record) : void(record = other.record);
}

std::string Examples::fit(const std::string& shelf, const Json& key, Json& record) {
  const Row& example = exampleOf(shelf);
  Comparison comparison;
  Json known = key;
  if (!comparison.fits(example.key, known, "the key") ||
      !comparison.fits(example.record, record, ""))
    record = nullptr;
  return comparison.firstDifference;
}

}  // namespace localserver
