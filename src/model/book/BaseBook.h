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

// A catalogue record. Records never change, and remain valid as long as something uses them, even
// after the catalogue has been replaced.
template <class T>
using Record = std::shared_ptr<const T>;

// A table of records by id. Skips records with negative or very large ids, and warns staff about
// them.
template <class T>
class IdTable {
 public:
  void clear() { records_.clear(); }
  // Replaces the table with one record for each element. Passes `first` and the element to each
  // constructor, which can look up earlier records.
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
  // Same as build(), but uses each element's index as its id. The index is passed to the
  // constructor before the element.
  void buildByPlace(const XMLReader::Elements& elements) {
    clear();
    for (const pugi::xml_node& element : elements)
      put(size(), std::make_shared<const T>(size(), element));
  }
  // Replaces an earlier record with the same id. Returns false if the id is out of range.
  bool put(int id, Record<T> record) {
    const bool possible = setValueAt(records_, id, std::move(record));
    if (!possible) warnStaff("Record with the impossible id " + std::to_string(id) + " left out");
    return possible;
  }
  // Returns null if there is no such record.
  Record<T> lookup(int id) const { return valueAt(records_, id); }
  // Returns the highest id + 1.
  int size() const { return static_cast<int>(records_.size()); }
  // Returns the number of records, not counting gaps.
  int count() const { return size() - static_cast<int>(std::ranges::count(records_, nullptr)); }
  auto begin() const { return records_.begin(); }  // includes gaps, which are null
  auto end() const { return records_.end(); }

 private:
  std::vector<Record<T>> records_;
};

// Records in the order of the data file. If several have the same id, lookup() returns the first.
template <class T>
class RecordList {
 public:
  void clear() { records_.clear(); }
  // Same as IdTable::build().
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
