#pragma once

#include "model/book/BaseBook.h"
#include "model/book/BaseRef.h"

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

// The servers of the list on the content host, while the title screen shows them.
class ServerBook {
 public:
  static void init(const pugi::xml_document& list);
  static Record<ServerRef> lookup(int id) { return servers().lookup(id); }
  // In the order of their ids.
  static std::vector<Record<ServerRef>> all();
  static void clearData() { servers().clear(); }

 private:
  static IdTable<ServerRef>& servers();
};
