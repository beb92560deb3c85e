#pragma once

#include "model/item/ItemRef.h"

class CurrencyRef : public ItemRef {
 public:
  enum {
    CURRENCY_GOLD = 1,
    CURRENCY_CREDITS = 2,
    CURRENCY_BPS = 3,
    CURRENCY_EXP = 4,
    CURRENCY_ENERGY = 5,
    CURRENCY_WHEELSPIN = 6,
    CURRENCY_TOKENS = 7,
    CURRENCY_TICKETS = 8,
    CURRENCY_GUILD_RESOURCES = 9,
    CURRENCY_FUSION_DUST = 10,
    CURRENCY_BATTLEFIELD_TOKEN = 11
  };

  explicit CurrencyRef(const pugi::xml_node& currency);

  static std::string getCurrencyName(int id);
  static std::string getCurrencyIcon(int id);  // empty for an unknown id
};

class CurrencyBook : public Catalogue<CurrencyRef> {
 public:
  static void init();
  // Returns the first currency with this display name, ignoring case.
  static Record<CurrencyRef> lookupByName(std::string_view name);
};
