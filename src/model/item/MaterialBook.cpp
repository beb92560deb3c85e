/*
 * Builds the catalogue of materials from MaterialBook.xml and gives each record the item type and
 * picture locations for materials.
 */
#include "model/item/MaterialBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

MaterialRef::MaterialRef(const pugi::xml_node& material)
    : ItemRef(ITEM_TYPE_MATERIAL, material,
              {AssetURL::MATERIAL_THUMBNAIL, AssetURL::MATERIAL_ICON}) {}

void MaterialBook::init() {
  build(elements(XMLBook::needXML("MaterialBook.xml"), "materials", "material"));
}
