/*
 * Loads the elements of pets from PetTypeBook.xml into a static table and builds the paths of
 * their artwork. The table is empty until init() has run, so lookups by link or id must come
 * later. The records keep only file names, and the paths are put together on each call.
 */
#include "model/pet/PetTypeBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

PetTypeRef::PetTypeRef(int id, const pugi::xml_node& type)
    : LinkedRef(id, type, {AssetURL::PET_TYPE_THUMBNAIL, AssetURL::PET_TYPE_ICON}),
      visible_(unlessFalse(type, "visible")),
      turnIndicator_(text(type, "turnIndicator")),
      deathAsset_(text(type, "deathAsset")),
      heroBackground_(text(type, "heroBackground")) {
  // The link is kept in lower case, however the data file writes it.
  link_ = lowerCase(link_);
}

AssetPath PetTypeRef::getTurnIndicatorAsset() const {
  return AssetPath::in({AssetURL::PET_TYPE_IMAGE, AssetURL::PET_TYPE_SWF}, turnIndicator_,
                       loadLocal());
}

AssetPath PetTypeRef::getDeathAsset() const {
  // This artwork is in the same folder as the pets' artwork.
  return AssetPath::in({AssetURL::PET_IMAGE, AssetURL::PET_SWF}, deathAsset_);
}

std::string PetTypeRef::getDeathAssetURL() const { return getDeathAsset().path; }

std::vector<int> PetTypeBook::getTypeArray(const std::vector<std::string>& links) {
  std::vector<int> ids;
  for (const Record<PetTypeRef>& type : types_.findAll(links)) ids.push_back(type->id());
  return ids;
}

void PetTypeBook::init() {
  types_.buildByPlace(elements(XMLBook::needXML("PetTypeBook.xml"), "types", "type"));
}
