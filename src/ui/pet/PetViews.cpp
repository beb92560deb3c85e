#include "ui/pet/PetViews.h"

#include "model/item/ShardBook.h"
#include "model/pet/PetData.h"
#include "ui/rarity/RarityStars.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"

void showStarRow(DisplayObject& placeholder, const PetRef& pet, int fusion) {
  const int all = pet.rarityID() + std::max(pet.getFusionCount(), 1);
  const auto row = make<Sprite>();
  for (int i = 0; i < all; ++i)
    row->add(make<RarityStar>(i <= pet.rarityID() + fusion)).setX(i * RarityStars::OFFSET_X);
  Util::showIn(placeholder, row);
}

void showShardPicture(DisplayObject& placeholder, const PetRef& pet) {
  const Record<ShardRef> shard = ShardBook::lookup(pet.id());
  Util::showPicture(placeholder, shard ? shard->thumbnail() : "");
}

RevampedGuildRaidHealthBar& showShardBar(DisplayObject& placeholder, int held, int needed) {
  const auto bar = make<RevampedGuildRaidHealthBar>(
      needed, held, placeholder.width(), placeholder.height(),
      HealthBarOptions{.showHealth = true,
                       .healthName = ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_SHARD)});
  bar->name = "progress";
  bar->setCustomColors(0xFFD56B, 0xE8740F);
  Util::showIn(placeholder, bar, Fit::none);
  return *bar;
}

void showSkillRow(DisplayObject& placeholder, const Ref<PetData>& pet, int lastSkill,
                  bool showLocks) {
  constexpr double pitch = 96;
  const auto row = make<Sprite>();
  for (const Record<PetSkillRef>& skill : pet->petRef()->skills()) {
    if (!skill || skill->id() > lastSkill) continue;
    auto& tile = row->add(make<SkillAbilityTile>(
        skill, pet,
        SkillTileOptions{.slot = skill->id(),
                         .locked = showLocks && pet->skillIsLocked(skill->id()),
                         .levelReq = skill->levelReq(),
                         .trainingReq = skill->trainingReq()}));
    tile.setX(row->count() * pitch);
    tile.on(event::click, &tile, &SkillAbilityTile::onTooltip);
  }
  Util::showIn(placeholder, row, Fit::shrink);
}
