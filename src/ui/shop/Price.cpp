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
  if (!cost.isMoney) {
    const double total = static_cast<double>(cost.qty) * qty;
    return {.text = Util::numberFormat(total),
            .icon = cost.currencyRef ? cost.currencyRef->icon() : ""};
  }

  // Offers for real money are only sold one at a time, so `qty` doesn't matter.
  if (AppInfo::platform() == AppInfo::PLATFORM_KONGREGATE)
    return {.text = cost.kongPrice, .inPortalCoins = true};
  return {.text = "$" + cost.price};
}

bool Price::isQuoted() { return AppInfo::isMobile() && Purchase::hasStore(); }

Price Price::of(const BundleRef& bundle, int qty) {
  const int paid = bundle.paidBuys(qty);
  if (paid == 0) return free();

  const bool storeSetsPrice = bundle.costRef.isMoney && isQuoted();
  if (!storeSetsPrice) return listed(bundle.costRef, paid);

  // The store sells one unit at a time. Without its price, the text stays empty.
  const auto bundles = player().bundles();
  const IAPData* product = bundles ? bundles->getIAPData(bundle.costRef.productID) : nullptr;
  return {.text = product ? product->price : ""};
}

void Price::writeOn(TextField& field) const {
  Util::setIconText(field, Util::stripHTML(text), icon);

  Sprite& holder = *field.parent();
  Util::removeObject(holder.find("kredIcon"));  // from an earlier price
  if (!inPortalCoins) return;

  Sprite& coin = holder.add(Art::create("KredIcon"));
  coin.name = "kredIcon";
  coin.mouseEnabled = false;

  // Put the coin in front of the centred text. Its origin is its centre.
  constexpr double halfCoin = 0.5, gap = 0.2;  // relative to the coin's width
  const double textStart = field.x() + (field.width() - field.textWidth()) / 2;
  coin.setPosition(textStart - (halfCoin + gap) * coin.width(), field.y() + field.textHeight() / 2);
}

void Price::writeOn(StateButton& button) const {
  for (TextField* caption : Util::getCaptions(button)) writeOn(*caption);
}
