#pragma once

#include <string>

class StateButton;
class TextField;
struct BundleCostRef;
struct BundleRef;

// A price as the shop displays it.
struct Price {
  static Price free() { return {.text = "FREE"}; }
  // Returns the price in the catalogue. Prices in real money are always for one unit.
  static Price listed(const BundleCostRef& cost, int qty = 1);
  // Returns the price that the player would pay now, excluding free units. On mobile devices,
  // prices in real money come from the platform's store. The text is empty if the store hasn't sent
  // a price.
  static Price of(const BundleRef& bundle, int qty = 1);
  static bool isQuoted();  // true if prices come from a mobile device's store

  void writeOn(TextField& field) const;
  void writeOn(StateButton& button) const;

  std::string text{};
  std::string icon{};          // path of the currency's icon
  bool inPortalCoins = false;  // true if the price is in the web portal's own currency
};
