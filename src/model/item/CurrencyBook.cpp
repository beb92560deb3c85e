/*
 * Reads the currencies from their data file and finds them by id or by display name. The static
 * getters go through the catalogue each time and return a fallback for an unknown id, so their
 * callers never handle a null record.
 */
#include "model/item/CurrencyBook.h"

#include "model/assets/AssetURL.h"
#include "model/rarity/RarityBook.h"

using namespace XMLReader;

// BLANK replaces a missing name or description.
CurrencyRef::CurrencyRef(const pugi::xml_node& currency)
    : ItemRef(ITEM_TYPE_CURRENCY,
              readRef(integer(currency, "id"), currency,
                      {AssetURL::CURRENCY_THUMBNAIL, AssetURL::CURRENCY_ICON}, BLANK),
              RarityBook::lookup(text(currency, "rarity"))) {}

std::string CurrencyRef::getCurrencyName(int id) {
  const Record<CurrencyRef> currency = CurrencyBook::lookup(id);
  return currency ? currency->name() : BLANK;
}

std::string CurrencyRef::getCurrencyIcon(int id) {
  const Record<CurrencyRef> currency = CurrencyBook::lookup(id);
  return currency ? currency->icon() : "";
}

void CurrencyBook::init() {
  build(elements(XMLBook::needXML("CurrencyBook.xml"), "currencies", "currency"));
}

Record<CurrencyRef> CurrencyBook::lookupByName(std::string_view name) {
  // An entry in records_ can be null, so it is tested before its name is read.
  for (const Record<CurrencyRef>& currency : records_)
    if (currency && sameIgnoringCase(currency->name(), name)) return currency;
  return nullptr;
}
