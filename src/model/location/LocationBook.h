#pragma once

#include "model/book/Catalogue.h"

// A region that guilds call their home.
class LocationRef : public BaseRef {
 public:
  // Without an element it is nowhere.
  explicit LocationRef(const pugi::xml_node& location = {});
  static const Record<LocationRef>& DEFAULT();

  const std::string& shortName() const { return shortName_; }  // as the server knows it

 private:
  std::string shortName_;
};

class LocationBook : public Catalogue<LocationRef> {
 public:
  static void init();
  // The default for a number outside the list, none for a gap in it.
  static Record<LocationRef> lookup(int id);
  static int length() { return size(); }
};
