#pragma once

#include "model/book/Catalogue.h"

// A game server that the player can choose.
class ServerRef : public BaseRef {
 public:
  explicit ServerRef(const pugi::xml_node& server);

  bool isDefault() const { return isDefault_; }
  bool isNew() const { return isNew_; }
  bool isHot() const { return isHot_; }

 private:
  bool isDefault_, isNew_, isHot_;
};

// The list of game servers. It is only available while the title screen is open.
class ServerBook : public Catalogue<ServerRef> {
 public:
  static void init(const pugi::xml_document& list);
  // Returns the servers in the order of their ids.
  static std::vector<Record<ServerRef>> all();
  static void clearData() { records_.clear(); }
};
