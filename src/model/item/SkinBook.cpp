/*
 * Loads the skins with their artwork for each training tier, and finds the skins that belong to a
 * pet.
 */
#include "model/item/SkinBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

SkinTrainingRef::SkinTrainingRef(const pugi::xml_node& training)
    : id_(integer(training, "id")), display_(training) {}

SkinRef::SkinRef(const pugi::xml_node& skin)
    : ItemRef(ITEM_TYPE_SKIN, skin, {AssetURL::PET_THUMBNAIL, AssetURL::PET_ICON}),
      petId_(integer(skin, "petID")) {
  for (const pugi::xml_node& training : skin.children("training")) {
    const auto tier = std::make_shared<const SkinTrainingRef>(training);
    // Stored under the tier's own id, not its position in the file, because getTrainingRef() looks
    // tiers up by id.
    trainings_.put(tier->id(), tier);
  }
}

void SkinBook::init() { build(elements(XMLBook::needXML("SkinBook.xml"), "skins", "skin")); }

// The result is empty if the pet has no skins.
std::vector<Record<SkinRef>> SkinBook::getPetSkins(int petId) {
  std::vector<Record<SkinRef>> skins;
  for (const Record<SkinRef>& skin : records_)
    if (skin && skin->petId() == petId) skins.push_back(skin);
  return skins;
}
