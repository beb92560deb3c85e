#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "model/book/BaseBook.h"
#include "model/book/BaseRef.h"
#include "runtime/core/Geometry.h"
#include "runtime/core/Text.h"

// The folders in which a kind of record keeps its pictures.
struct PictureFolders {
  std::string_view thumbnail, icon;
};

// The path of the picture that an element names; empty where it names none.
std::string picturePath(const pugi::xml_node& element, const char* name, std::string_view folder);

// What most elements of the static data have in common: "name", "desc", "thumbnail", "icon" and
// "loadLocal". `blank` stands for a missing name or description.
BaseRef readRef(int id, const pugi::xml_node& element, const PictureFolders& folders,
                std::string_view blank = "");

// The face of a catalogue that keeps its records by the number that each gives itself. A book
// derives from it and adds its init(), mostly one line: build(XMLReader::elements(…)). The table
// may be a RecordList instead.
template <class T, class Table = IdTable<T>>
class Catalogue {
 public:
  static Record<T> lookup(int id) { return records_.lookup(id); }
  static int size() { return records_.size(); }  // of an IdTable: the highest number + 1
  static const Table& records() { return records_; }

 protected:
  static void build(const XMLReader::Elements& elements) { records_.build(elements); }

  static inline Table records_;
};

// Records that others name by their link. They are numbered by their place.
template <class T>
class LinkTable : public IdTable<T> {
 public:
  // The first with this link, in any letter case.
  Record<T> find(std::string_view link) const {
    for (const Record<T>& record : *this)
      if (sameIgnoringCase(record->link(), link)) return record;
    return nullptr;
  }

  // Links that name nothing are left out.
  std::vector<Record<T>> findAll(const std::vector<std::string>& links) const {
    std::vector<Record<T>> found;
    for (const std::string& link : links)
      if (Record<T> record = find(link)) found.push_back(std::move(record));
    return found;
  }
};

// A record that others name by its link, with a color for the texts about it.
class LinkedRef : public BaseRef {
 public:
  LinkedRef(int id, const pugi::xml_node& element, const PictureFolders& folders);

  const std::string& link() const { return link_; }
  const std::string& color() const { return color_; }  // hexadecimal, without "#"
  Color colorUint() const;                             // 0 for a text that is no color
  // Marked up to show in the record's color.
  std::string convertString(std::string_view text) const;

 protected:
  std::string link_;

 private:
  std::string color_;
};
