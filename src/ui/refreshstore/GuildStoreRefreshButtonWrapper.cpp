#include "ui/refreshstore/GuildStoreRefreshButtonWrapper.h"

#include "model/item/CurrencyBook.h"
#include "runtime/art/Art.h"
#include "ui/utility/Slot.h"

GuildStoreRefreshButtonWrapper::GuildStoreRefreshButtonWrapper(int currencyID) {
  Art::fill(*this, "GuildStoreRefreshButtonWrapper");
  if (const Record<CurrencyRef> currency = CurrencyBook::lookup(currencyID))
    Util::showPicture(child("placeholderIcon"), currency->icon());
}
