#pragma once

#include <string>

class StateButton;
class TextField;
struct BundleCostRef;
struct BundleRef;

// What something costs, as every label and button of the shop shows it.
struct Price {
  static Price free() { return {.text = "FREE"}; }
  // As the catalogue has it. Money is always for one unit.
  static Price listed(const BundleCostRef& cost, int qty = 1);
  // What the player would pay now: free units are taken off, and on devices money reads as their
  // store writes it. The text is empty where that has told nothing.
  static Price of(const BundleRef& bundle, int qty = 1);
  static bool isQuoted();  // by a device's store

  void writeOn(TextField& field) const;
  void writeOn(StateButton& button) const;

  std::string text{};
  std::string icon{};   // of a currency, a content path
  bool portal = false;  // in the portal's coins
};
