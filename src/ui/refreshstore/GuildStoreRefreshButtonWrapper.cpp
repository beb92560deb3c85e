/*
 * Builds the refresh button from its artwork, puts the currency's icon into the placeholder, and
 * switches the wrapper and the button inside it on or off together.
 */
#include "ui/refreshstore/GuildStoreRefreshButtonWrapper.h"

#include "model/item/CurrencyBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Slot.h"

GuildStoreRefreshButtonWrapper::GuildStoreRefreshButtonWrapper(int currencyID) {
  Art::fill(*this, "GuildStoreRefreshButtonWrapper");
  Util::showPicture(child("placeholderIcon"), CurrencyRef::getCurrencyIcon(currencyID));
}

void GuildStoreRefreshButtonWrapper::setEnabled(bool on) {
  Util::enableButton(this, on);
  mouseChildren = on;  // also enables or disables the inner button
}
