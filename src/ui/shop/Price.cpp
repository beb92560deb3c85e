#include "ui/shop/Price.h"

#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/Bundles.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "ui/payment/Purchase.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Layout.h"
#include "utility/Format.h"
#include "utility/Markup.h"

Price Price::listed(const BundleCostRef& cost, int qty) {
  if (!cost.isMoney)
    return {Util::numberFormat(static_cast<double>(cost.qty) * qty),
            cost.currencyRef ? cost.currencyRef->icon() : ""};
  if (AppInfo::platform() == AppInfo::PLATFORM_KONGREGATE)
    return {.text = cost.kongPrice, .portal = true};
  return {"$" + cost.price};
}

bool Price::isQuoted() { return AppInfo::isMobile() && Purchase::hasStore(); }

Price Price::of(const BundleRef& bundle, int qty) {
  const int paid = bundle.paidBuys(qty);
  if (paid == 0) return free();
  if (!bundle.costRef.isMoney || !isQuoted()) return listed(bundle.costRef, paid);
  const auto counters = player().bundles();
  const IAPData* product = counters ? counters->getIAPData(bundle.costRef.productID) : nullptr;
  return {product ? product->price : ""};
}

void Price::writeOn(TextField& field) const {
  Util::setIconText(field, Util::stripHTML(text), icon);
  Sprite& holder = *field.parent();
  Util::removeObject(holder.find("kredIcon"));
  if (!portal) return;
  Sprite& coin = holder.add(Art::create("KredIcon"));
  coin.name = "kredIcon";
  coin.mouseEnabled = false;
  coin.setPosition(field.x() + (field.width() - field.textWidth()) / 2 - 0.7 * coin.width(),
                   field.y() + field.textHeight() / 2);
}

void Price::writeOn(StateButton& button) const {
  for (TextField* caption : Util::getCaptions(button)) writeOn(*caption);
}
