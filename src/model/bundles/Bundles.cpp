/*
 * Turns server messages into purchase counters and finds these by bundle id. A list from
 * fromEsObject() starts without any store products, so a caller that replaces an older list has to
 * carry them over with setIapData().
 */
#include "model/bundles/Bundles.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

BundleData BundleData::fromEsObject(const ServerObject& object) {
  return {.id = object.getInteger(BUNDLE_ID),
          .num = object.getInteger(BUNDLE_NUM_USED),
          .time = roundHalfUp(object.getNumber(BUNDLE_TIME))};
}

std::shared_ptr<Bundles> Bundles::fromEsObject(const ServerObject& answer) {
  if (!answer.has(BUNDLE_OBJ)) return nullptr;
  auto bundles = std::make_shared<Bundles>();
  bundles->bundles_ = readList(answer, BUNDLE_OBJ, BundleData::fromEsObject);
  return bundles;
}

// The pointer leads into bundles_, so don't keep it while counters are added: the vector may move
// its elements.
BundleData* Bundles::getBundle(int id) {
  for (BundleData& bundle : bundles_)
    if (bundle.id == id) return &bundle;
  return nullptr;
}

void Bundles::addBundle(const BundleData& bundle) {
  if (!getBundle(bundle.id)) bundles_.push_back(bundle);
}

void Bundles::updateFromEsob(const ServerObject& answer) {
  const BundleData changed{.id = answer.getInteger(BUNDLE_ID, 0),
                           .num = answer.getInteger(BUNDLE_NUM_USED, 0),
                           .time = answer.getNumber(BUNDLE_TIME, 0)};
  if (changed.id == 0) return;  // the answer contains no counter

  // A known counter is overwritten whatever the sign of its id, but an unknown one is only added
  // if its id is positive.
  if (BundleData* known = getBundle(changed.id))
    *known = changed;
  else if (changed.id > 0)  // the offers of other stores have negative ids
    bundles_.push_back(changed);
}

const IAPData* Bundles::getIAPData(std::string_view productID) const {
  for (const IAPData& product : iapData_)
    if (product.productID == productID) return &product;
  return nullptr;
}
