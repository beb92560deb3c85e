/*
 * Reads the bags into a catalogue. Their contents are looked up during reading, so the catalogues
 * of those items must be filled first, or the entries are dropped.
 */
#include "model/item/GrabBagBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

GrabBagRef::GrabBagRef(const pugi::xml_node& bag)
    : ItemRef(ITEM_TYPE_GRABBAG, bag, {AssetURL::GRABBAG_THUMBNAIL, AssetURL::GRABBAG_ICON}),
      items_(ItemLoot::listFromXml(elements(bag, "items", "item"))),
      roll_(integer(bag, "roll")) {}

void GrabBagBook::init() { build(elements(XMLBook::needXML("GrabBagBook.xml"), "grabbag")); }
