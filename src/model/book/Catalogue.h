#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "model/book/BaseBook.h"
#include "model/book/BaseRef.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Text.h"

// The folders with the pictures for one type of record.
struct PictureFolders {
  std::string_view thumbnail, icon;
};

// Returns the path of the picture named in an XML field, or an empty string if there is none.
std::string picturePath(const pugi::xml_node& element, const char* name, std::string_view folder);

// Reads the fields that most elements of the static data share: "name", "desc", "thumbnail", "icon"
// and "loadLocal". `blank` replaces a missing name or description.
BaseRef readRef(int id, const pugi::xml_node& element, const PictureFolders& folders,
                std::string_view blank = "");

// Base class of catalogues whose records are found by id. Derived classes add an init() function
// that calls build(XMLReader::elements(…)). `Table` is an IdTable or a RecordList.
template <class T, class Table = IdTable<T>>
class Catalogue {
 public:
  static Record<T> lookup(int id) { return records_.lookup(id); }
  static int size() { return records_.size(); }  // for an IdTable, the highest id + 1
  static const Table& records() { return records_; }

 protected:
  static void build(const XMLReader::Elements& elements) { records_.build(elements); }

  static inline Table records_;
};

// A table whose records can also be found by their link, a name used in the data files. The id of a
// record is its position in the file.
template <class T>
class LinkTable : public IdTable<T> {
 public:
  // Returns the first record with this link, ignoring case, or null.
  Record<T> find(std::string_view link) const {
    for (const Record<T>& record : *this)
      if (sameIgnoringCase(record->link(), link)) return record;
    return nullptr;
  }

  // Skips unknown links.
  std::vector<Record<T>> findAll(const std::vector<std::string>& links) const {
    std::vector<Record<T>> found;
    for (const std::string& link : links)
      if (Record<T> record = find(link)) found.push_back(std::move(record));
    return found;
  }
};

// A record that the data files refer to by its link. Text about it is shown in its colour.
class LinkedRef : public BaseRef {
 public:
  LinkedRef(int id, const pugi::xml_node& element, const PictureFolders& folders);

  const std::string& link() const { return link_; }
  const std::string& color() const { return color_; }  // hexadecimal, without "#"
  Color colorUint() const;                             // 0 if color() is invalid
  // Returns the text with markup that shows it in the record's colour.
  std::string convertString(std::string_view text) const;

 protected:
  std::string link_;

 private:
  std::string color_;
};
