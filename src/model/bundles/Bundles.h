#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "es/ServerObject.h"

// Counts how often the player has bought a bundle in the current period.
struct BundleData {
  int id = 0, num = 0;
  double time = 0;  // date of the first purchase in the period

  static BundleData fromEsObject(const ServerObject& object);
};

// A product in the platform's store.
struct IAPData {
  std::string productID, name;
  std::string price;  // in the player's currency, as formatted by the store
};

class Bundles {
 public:
  // Returns null if the answer contains no list of bundles.
  static std::shared_ptr<Bundles> fromEsObject(const ServerObject& answer);

  BundleData* getBundle(int id);
  // Does nothing if there already is an entry for this bundle.
  void addBundle(const BundleData& bundle);
  // Updates a counter from the answer to a purchase.
  void updateFromEsob(const ServerObject& answer);

  // Empty until the store has answered.
  const std::vector<IAPData>& iapData() const { return iapData_; }
  void setIapData(std::vector<IAPData> data) { iapData_ = std::move(data); }
  const IAPData* getIAPData(std::string_view productID) const;

 private:
  std::vector<BundleData> bundles_;
  std::vector<IAPData> iapData_;
};
