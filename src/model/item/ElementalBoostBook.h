#pragma once

#include "model/item/ItemRef.h"

class ServerObject;

// Strengthens pets of one element for a while, in some kinds of battle.
class ElementalBoostRef : public ItemRef {
 public:
  explicit ElementalBoostRef(const pugi::xml_node& boost);

  const std::string& type() const { return type_; }  // the element, as the file writes it
  double perc() const { return perc_; }
  int duration() const { return duration_; }
  bool isValidForBattle(int battleType) const;

 private:
  std::string type_;
  double perc_;
  int duration_;
  std::vector<int> battleTypes_;
};

class ElementalBoostBook : public Catalogue<ElementalBoostRef> {
 public:
  static void init();
};

// A boost at work until a moment on the server's clock.
class ElementalBoostData {
 public:
  ElementalBoostData(Record<ElementalBoostRef> record, double expiration)
      : record_(std::move(record)), expiration_(expiration) {}

  const Record<ElementalBoostRef>& boostRef() const { return record_; }
  double expiration() const { return expiration_; }  // milliseconds since 1970
  double getSecondsRemaining() const;                // below 0 once it has expired
  bool isExpired() const { return getSecondsRemaining() <= 0; }

  // Below 0 when a comes first: the latest to expire does.
  static int compareExpire(const ElementalBoostData& a, const ElementalBoostData& b);
  // Entries that no catalogue has are left out.
  static std::vector<ElementalBoostData> listFromEsObject(const ServerObject& object);

 private:
  Record<ElementalBoostRef> record_;
  double expiration_;
};
