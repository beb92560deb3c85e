#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "es/ServerObject.h"

// How often the player has bought a bundle in its current period.
struct BundleData {
  int id = 0, num = 0;
  double time = 0;

  static BundleData fromEsObject(const ServerObject& object);
};

// What the platform's store says about one of its products.
struct IAPData {
  std::string productID, name;
  std::string price;  // as the store writes it in the player's currency
};

class Bundles {
 public:
  // None for an answer without the list.
  static std::shared_ptr<Bundles> fromEsObject(const ServerObject& answer);

  BundleData* getBundle(int id);
  // Nothing changes when the bundle is known already.
  void addBundle(const BundleData& bundle);
  // Takes over the one bundle that the answer to a purchase may name.
  void updateFromEsob(const ServerObject& answer);

  // Empty until the store has told.
  const std::vector<IAPData>& iapData() const { return iapData_; }
  void setIapData(std::vector<IAPData> data) { iapData_ = std::move(data); }
  const IAPData* getIAPData(std::string_view productID) const;

 private:
  std::vector<BundleData> bundles_;
  std::vector<IAPData> iapData_;
};
