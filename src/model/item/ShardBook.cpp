#include "model/item/ShardBook.h"

#include "model/assets/AssetURL.h"
#include "model/pet/PetBook.h"
#include "model/rarity/RarityBook.h"

namespace {

// A shard's picture has the same file name as its pet's picture, but is in a different folder.
std::string picture(std::string_view folder, std::string_view ofPet) {
  const std::string_view file = ofPet.substr(ofPet.rfind('/') + 1);
  return file.empty() ? std::string() : std::string(folder).append(file);
}

BaseRef describe(const PetRef& pet) {
  const Record<PetTrainingRef> tier = pet.getFirstTrainingRef();
  return BaseRef(pet.id(), pet.name() + " " + ItemRef::getItemName(ItemRef::ITEM_TYPE_SHARD),
                 "Collect these to summon or increase the power of " + pet.name() + ".",
                 tier ? picture(AssetURL::SHARD_THUMBNAIL, tier->display().thumbnail()) : "",
                 tier ? picture(AssetURL::SHARD_ICON, tier->display().icon()) : "");
}

}  // namespace

ShardRef::ShardRef(const PetRef& pet)
    : ItemRef(ITEM_TYPE_SHARD, describe(pet), RarityBook::lookup("1star")) {}

void ShardBook::init() {
  records_.clear();
  for (const Record<PetRef>& pet : PetBook::records())
    if (pet) records_.put(pet->id(), std::make_shared<const ShardRef>(*pet));
}
