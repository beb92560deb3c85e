/*
 * Sends the messages about buying bundles, including those that carry a store's receipt. Requests
 * that consist of nothing but their arguments are Sender objects, while the three with a receipt
 * are functions that start from receipt() and add their own fields. Both kinds go through
 * `access`, which records the request and returns it for ask().
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class BundleDALC : public DALC<BundleDALC, ServerPlugin::BUNDLE_DALC> {
 public:
  // PURCHASE_ERROR, START_IAP and CLOSE_IAP have no event name, so on() and once() would throw for
  // them. Their answers can be handled through ask().
  static constexpr Action UPDATE_BUNDLES{1, "UPDATE_BUNDLES"}, CAN_BUY{2, "CAN_BUY"},
      VALIDATE_PURCHASE{3, "VALIDATE_PURCHASE"}, PURCHASE_ERROR{4}, BUY_ITEM{5, "BUY_ITEM"},
      CHECK_WEB{6, "CHECK_WEB"}, START_IAP{7}, RESTORE_IAP{8, "RESTORE_IAP"}, CLOSE_IAP{9},
      BUY_STEAM{10, "STEAM_BUY"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doUpdateBundles{UPDATE_BUNDLES};
  static constexpr Sender<int> doCanBuy{CAN_BUY, EsConstants::BUNDLE_ID};
  static Request doValidatePurchase(int bundleID, std::string_view data,
                                    std::string_view signature = "") {
    return send(VALIDATE_PURCHASE,
                receipt(data, signature).setInteger(EsConstants::BUNDLE_ID, bundleID));
  }
  static Request doPurchaseError(std::string_view itemID, int bundleID, std::string_view error,
                                 std::string_view data, std::string_view signature = "") {
    // The unqualified PURCHASE_ERROR is the action with code 4. EsConstants::PURCHASE_ERROR is the
    // key of the error text.
    return send(PURCHASE_ERROR, receipt(data, signature)
                                    .setString(EsConstants::ITEM_ID, itemID)
                                    .setInteger(EsConstants::BUNDLE_ID, bundleID)
                                    .setString(EsConstants::PURCHASE_ERROR, error));
  }
  // doBuyItem(7, 2) sends bundle 7 with quantity 2. Swapped arguments would still compile.
  static constexpr Sender<int, int> doBuyItem{BUY_ITEM, EsConstants::BUNDLE_ID,
                                              EsConstants::ITEM_QTY};
  static constexpr Sender<int> doCheckWeb{CHECK_WEB, EsConstants::BUNDLE_ID};
  static constexpr Sender<std::string_view, int> doStartIAP{
      START_IAP, EsConstants::BUNDLE_PRODUCT_ID, EsConstants::BUNDLE_ID};
  static Request doRestoreIAP(std::string_view data, std::string_view signature = "") {
    return send(RESTORE_IAP, receipt(data, signature));
  }
  static constexpr Sender<std::string_view, int> doCloseIAP{
      CLOSE_IAP, EsConstants::BUNDLE_PRODUCT_ID, EsConstants::BUNDLE_ID};

 private:
  // Returns the store's receipt for a purchase. Only some stores sign it.
  static ServerObject receipt(std::string_view data, std::string_view signature) {
    ServerObject request;
    request.setString(EsConstants::PURCHASE_DATA, data);
    // Without a signature the key is left out, not sent as an empty string.
    if (!signature.empty()) request.setString(EsConstants::PURCHASE_SIGNATURE, signature);
    return request;
  }
};

using BundleDALCEvent = BundleDALC;
