#pragma once

#include "model/book/Catalogue.h"

// A region that a guild can choose as its home.
class LocationRef : public BaseRef {
 public:
  // If `location` is empty, creates an unknown location.
  explicit LocationRef(const pugi::xml_node& location = {});
  static const Record<LocationRef>& DEFAULT();

  const std::string& shortName() const { return shortName_; }  // code used by the server

 private:
  std::string shortName_;
};

class LocationBook : public Catalogue<LocationRef> {
 public:
  static void init();
  // Returns the default location if the id is out of range, and null for gaps in the ids.
  static Record<LocationRef> lookup(int id);
  static int length() { return size(); }
};
