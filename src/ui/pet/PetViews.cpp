#include "ui/pet/PetViews.h"

#include "model/item/ShardBook.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "ui/rarity/RarityStars.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"

void showStarRow(DisplayObject& placeholder, const PetRef& pet, int fusion) {
  const int all = pet.rarityID() + std::max(pet.getFusionCount(), 1);
  Util::showIn(placeholder, RarityStars::createRow(all, pet.rarityID() + fusion));
}

void showShardPicture(DisplayObject& placeholder, const PetRef& pet) {
  const Record<ShardRef> shard = ShardBook::lookup(pet.id());
  Util::showPicture(placeholder, shard ? shard->thumbnail() : "");
}

RevampedGuildRaidHealthBar& showShardBar(DisplayObject& placeholder, int held, int needed) {
  auto& bar = RevampedGuildRaidHealthBar::in(
      placeholder, needed, held,
      {.showHealth = true, .healthName = ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_SHARD)});
  bar.name = "progress";
  bar.setCustomColors(0xFFD56B, 0xE8740F);
  return bar;
}

void showSkillRow(DisplayObject& placeholder, const Ref<PetData>& pet, SkillRow kind) {
  const bool preview = kind == SkillRow::preview;
  constexpr double pitch = 102;
  const auto row = make<Sprite>();
  for (const Record<PetSkillRef>& skill : pet->petRef()->skills()) {
    if (!skill || (!preview && skill->id() > VariableBook::skillSlots())) continue;
    const bool untrained = pet->skillIsLockedTraining(skill->id());
    auto& tile = row->add(make<SkillAbilityTile>(
        skill, pet,
        SkillTileOptions{.slot = skill->id(),
                         .pressDescribes = preview,
                         .locked = !preview && pet->skillIsLocked(skill->id()),
                         .levelReq = skill->levelReq(),
                         .trainingReq = untrained ? skill->trainingReq() : 0}));
    tile.setX(row->count() * pitch);
    tile.on(event::click, &tile, &SkillAbilityTile::onTooltip);
  }
  Util::showIn(placeholder, row, Fit::shrink);
}
