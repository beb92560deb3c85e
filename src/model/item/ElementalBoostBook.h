#pragma once

#include "model/item/ItemRef.h"

class ServerObject;

// Strengthens pets of one element for a limited time, in certain kinds of battle.
class ElementalBoostRef : public ItemRef {
 public:
  explicit ElementalBoostRef(const pugi::xml_node& boost);

  const std::string& type() const { return type_; }  // element, as written in the data file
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

// A boost that the player has activated.
class ElementalBoostData {
 public:
  ElementalBoostData(Record<ElementalBoostRef> record, double expiration)
      : record_(std::move(record)), expiration_(expiration) {}

  const Record<ElementalBoostRef>& boostRef() const { return record_; }
  double expiration() const { return expiration_; }  // milliseconds since 1970, server time
  double getSecondsRemaining() const;                // negative after it has expired
  bool isExpired() const { return getSecondsRemaining() <= 0; }

  // Returns a negative number if `a` expires later than `b`.
  static int compareExpire(const ElementalBoostData& a, const ElementalBoostData& b);
  // Skips boosts that aren't in the catalogue.
  static std::vector<ElementalBoostData> listFromEsObject(const ServerObject& object);

 private:
  Record<ElementalBoostRef> record_;
  double expiration_;
};
