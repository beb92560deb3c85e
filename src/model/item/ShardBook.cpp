/*
 * Derives one shard from each pet instead of reading a data file, so PetBook must be filled before
 * init() runs. Name, description and pictures come from the pet, while the rarity is the same for
 * all shards.
 */
#include "model/item/ShardBook.h"

#include "model/assets/AssetURL.h"
#include "model/pet/PetBook.h"
#include "model/rarity/RarityBook.h"

namespace {

// A shard's picture has the same file name as its pet's picture, but is in a different folder.
std::string picture(const char* folder, const std::string& petPicture) {
  // If there is no slash, rfind() returns npos, and adding 1 wraps it to 0, which keeps the whole
  // string.
  const std::string file = petPicture.substr(petPicture.rfind('/') + 1);
  return file.empty() ? "" : folder + file;
}

BaseRef describeShardOf(const PetRef& pet) {
  const std::string name = pet.name() + " " + ItemRef::getItemName(ItemRef::ITEM_TYPE_SHARD);
  const std::string description =
      "Collect these to summon or increase the power of " + pet.name() + ".";

  const Record<PetTrainingRef> tier = pet.getFirstTrainingRef();
  // Without a training tier there is no artwork to borrow, so the shard gets no pictures.
  if (!tier) return BaseRef(pet.id(), name, description);
  return BaseRef(pet.id(), name, description,
                 picture(AssetURL::SHARD_THUMBNAIL, tier->display().thumbnail()),
                 picture(AssetURL::SHARD_ICON, tier->display().icon()));
}

}  // namespace

ShardRef::ShardRef(const PetRef& pet)
    : ItemRef(ITEM_TYPE_SHARD, describeShardOf(pet), RarityBook::lookup("1star")) {}

void ShardBook::init() {
  records_.clear();
  for (const Record<PetRef>& pet : PetBook::records())
    if (pet) records_.put(pet->id(), std::make_shared<const ShardRef>(*pet));
}
