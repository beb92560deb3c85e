#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "model/xml/StaffWarnings.h"
#include "model/xml/XMLBook.h"
#include "model/xml/XMLReader.h"
#include "runtime/core/Lists.h"

// A catalogue record: made when the static data is read, never changed, and kept by whoever still
// shows it when a later log-in brings new data. Records are compared by identity.
template <class T>
using Record = std::shared_ptr<const T>;

// Records by their number. Negative and absurd numbers are refused with a warning.
template <class T>
class IdTable {
 public:
  void clear() { records_.clear(); }
  // Replaces all records by one for each element, in order, so that one can already look up those
  // before it. `first` goes to the constructors before the element.
  template <class... A>
  void build(const XMLReader::Elements& elements, const A&... first) {
    clear();
    for (const pugi::xml_node& element : elements) {
      auto record = std::make_shared<const T>(first..., element);
      if (lookup(record->id()))
        warnStaff("There is another " + std::string(element.name()) + " with the id " +
                  std::to_string(record->id()) + ", and only the last one counts");
      put(record->id(), record);
    }
  }
  // The same for elements without a number of their own: they have that of their place, which goes
  // to the constructors before the element.
  void buildByPlace(const XMLReader::Elements& elements) {
    clear();
    for (const pugi::xml_node& element : elements)
      put(size(), std::make_shared<const T>(size(), element));
  }
  // A later record replaces an earlier one of the same number.
  bool put(int id, Record<T> record) {
    const bool possible = setValueAt(records_, id, std::move(record));
    if (!possible) warnStaff("Record with the impossible id " + std::to_string(id) + " left out");
    return possible;
  }
  // None for a gap or a number outside the table.
  Record<T> lookup(int id) const { return valueAt(records_, id); }
  // The highest number + 1.
  int size() const { return static_cast<int>(records_.size()); }
  // How many there are, without the gaps.
  int count() const { return size() - static_cast<int>(std::ranges::count(records_, nullptr)); }
  auto begin() const { return records_.begin(); }  // gaps included
  auto end() const { return records_.end(); }

 private:
  std::vector<Record<T>> records_;
};

// Records in the order of their file. Of several with the same number the first is found.
template <class T>
class RecordList {
 public:
  void clear() { records_.clear(); }
  // As that of an IdTable.
  template <class... A>
  void build(const XMLReader::Elements& elements, const A&... first) {
    clear();
    for (const pugi::xml_node& element : elements)
      add(std::make_shared<const T>(first..., element));
  }
  void add(Record<T> record) { records_.push_back(std::move(record)); }
  Record<T> lookup(int id) const {
    for (const Record<T>& record : records_)
      if (record->id() == id) return record;
    return nullptr;
  }
  int size() const { return static_cast<int>(records_.size()); }
  auto begin() const { return records_.begin(); }
  auto end() const { return records_.end(); }

 private:
  std::vector<Record<T>> records_;
};
