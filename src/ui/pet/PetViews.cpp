#include "ui/pet/PetViews.h"

#include "model/item/ShardBook.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "ui/rarity/RarityStars.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"

namespace {

// Returns the options for a skill in a list of all skills that this kind of pet can learn.
SkillTileOptions previewTile(const PetSkillRef& skill) {
  return {.slot = skill.id(), .pressDescribes = true};
}

// Returns the options for a skill of the player's pet. It has a lock until the pet learns it.
SkillTileOptions profileTile(const PetSkillRef& skill, const PetData& pet) {
  const bool untrained = pet.skillIsLockedTraining(skill.id());
  return {.slot = skill.id(),
          .locked = pet.skillIsLocked(skill.id()),
          .levelReq = skill.levelReq(),
          .trainingReq = untrained ? skill.trainingReq() : 0};
}

// Returns the skills of a pet that a row of this kind shows.
std::vector<Record<PetSkillRef>> skillsFor(SkillRow kind, const PetRef& pet) {
  std::vector<Record<PetSkillRef>> shown;
  for (const Record<PetSkillRef>& skill : pet.skills()) {
    if (!skill) continue;
    const int slot = skill->id();  // each skill has the slot with its own number
    const bool hasSlot = slot <= VariableBook::skillSlots();
    if (hasSlot || kind == SkillRow::preview) shown.push_back(skill);
  }
  return shown;
}

}  // namespace

void showStarRow(DisplayObject& placeholder, const PetRef& pet, int fusion) {
  const int count = pet.rarityID() + std::max(pet.getFusionCount(), 1);
  const int lastFilled = pet.rarityID() + fusion;
  Util::showIn(placeholder, RarityStars::createRow(count, lastFilled));
}

void showShardPicture(DisplayObject& placeholder, const PetRef& pet) {
  const Record<ShardRef> shard = ShardBook::lookup(pet.id());
  Util::showPicture(placeholder, shard ? shard->thumbnail() : "");
}

RevampedGuildRaidHealthBar& showShardBar(DisplayObject& placeholder, int held, int needed) {
  const HealthBarOptions options{
      .showHealth = true, .healthName = ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_SHARD)};
  auto& bar = RevampedGuildRaidHealthBar::in(placeholder, needed, held, options);
  bar.name = "progress";

  constexpr Color yellow = 0xFFD56B, orange = 0xE8740F;
  bar.setCustomColors(yellow, orange);
  return bar;
}

void showSkillRow(DisplayObject& placeholder, const Ref<PetData>& pet, SkillRow kind) {
  constexpr double pitch = 102;
  const auto row = make<Sprite>();
  for (const Record<PetSkillRef>& skill : skillsFor(kind, *pet->petRef())) {
    const double x = row->count() * pitch;
    const bool isProfile = kind == SkillRow::profile;
    const auto options = isProfile ? profileTile(*skill, *pet) : previewTile(*skill);

    auto& tile = row->add(make<SkillAbilityTile>(skill, pet, options));
    tile.setX(x);
    tile.on(event::click, &tile, &SkillAbilityTile::onTooltip);
  }
  Util::showIn(placeholder, row, Fit::shrink);
}
