#pragma once

#include "model/book/Catalogue.h"

// Base class for catalogues whose file also defines subtypes of its items.
template <class T>
class SubtypeBook {
 public:
  static Record<T> lookupSubtype(int id) { return subtypes_.lookup(id); }
  static const LinkTable<T>& subtypes() { return subtypes_; }
  static int subtypeSize() { return subtypes_.size(); }
  static Record<T> getSubtype(std::string_view link) { return subtypes_.find(link); }
  static std::vector<Record<T>> getSubtypeList(const std::vector<std::string>& links) {
    return subtypes_.findAll(links);
  }

 protected:
  static inline LinkTable<T> subtypes_;
};
