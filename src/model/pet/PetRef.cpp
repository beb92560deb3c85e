/*
 * Builds the catalogue entry of a kind of pet from its XML element, with skills, fusion steps and
 * training tiers in tables looked up by id. The constructors resolve links to types, skills, items
 * and equipment subtypes at once through the other books, and the results are kept, so those books
 * have to be filled first. Pictures of the pet are taken from the display of its last training
 * tier. The experience functions at the end share one curve and need no pet.
 */
#include "model/pet/PetRef.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/character/Character.h"
#include "model/equipment/EquipmentBook.h"
#include "model/item/ItemBook.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"

using namespace XMLReader;

namespace {

// The names of animations in the data files and in the artwork.
constexpr struct {
  std::string_view name;
  const char* label;
} movements[] = {{"idle", PetRef::ANIMATION_IDLE},
                 {"attack", PetRef::ANIMATION_ATTACK},
                 {"attack2", PetRef::ANIMATION_ATTACK_TWO}};

template <class T>
IdTable<T> readTable(const pugi::xml_node& pet, const char* group, const char* name) {
  // The id attribute, not the position in the XML, decides where a record goes. Loops over these
  // tables test each record for null before using it.
  IdTable<T> table;
  for (const pugi::xml_node& element : elements(pet, group, name))
    table.put(integer(element, "id"), std::make_shared<const T>(element));
  return table;
}

// If a pet has several <stats> elements, only the last one is used.
PetStats readStats(const pugi::xml_node& pet) {
  const Elements stats = elements(pet, "stats");
  return stats.empty() ? PetStats() : PetStats(stats.back());
}

}  // namespace

// An unknown link or a missing picture only causes a staff warning. The skill is still created, so
// skillRef() has to be checked before use, as loadAssets() does. A negative timedAttack becomes 0.
PetSkillRef::PetSkillRef(const pugi::xml_node& skill)
    : BaseRef(readRef(integer(skill, "id"), skill,
                      {AssetURL::ABILITY_THUMBNAIL, AssetURL::ABILITY_ICON})),
      levelReq_(integer(skill, "levelReq", 1)),
      trainingReq_(integer(skill, "trainingReq")),
      skillRef_(SkillBook::lookupSkillLink(text(skill, "link"))),
      animation_(text(skill, "animation")),
      pos_{double(integer(skill, "xPos")), double(integer(skill, "yPos"))},
      startRank_(integer(skill, "startRank")),
      skillsReq_(ids(skill, "skillsReq")),
      rankCosts_(ids(skill, "rankCosts")),
      required_(flag(skill, "required")),
      specialAttack_(flag(skill, "specialAttack")),
      timedAttack_(std::max(real(skill, "timedAttack"), 0.0)) {
  if (!skillRef_)
    warnStaff("Pet Skill '" + name() + "' has the unknown link '" + text(skill, "link") + "'");
  if (thumbnail().empty()) warnStaff("Pet Skill '" + name() + "' has no thumbnail");
  if (icon().empty()) warnStaff("Pet Skill '" + name() + "' has no icon");
}

std::string PetSkillRef::coloredName() const { return colored(name(), "00FF00"); }

void PetSkillRef::loadAssets(AssetPaths& art) const {
  art.push_back(getThumbnailAsset());
  art.push_back(getIconAsset());
  if (skillRef()) skillRef()->loadFXAssets(art);
}

PetFusionRef::PetFusionRef(const pugi::xml_node& fusion)
    : PetBonusStats(fusion),
      id_(integer(fusion, "id")),
      upgradeDupes_(integer(fusion, "upgradeDupes")),
      maxLevel_(integer(fusion, "maxLevel")) {}

PetTrainingRef::PetTrainingRef(const pugi::xml_node& rank)
    : PetBonusStats(rank), id_(integer(rank, "id")), display_(rank) {
  for (const pugi::xml_node& reward : rank.children("reward"))
    rewards_.push_back(text(reward, "text"));
  for (const pugi::xml_node& item : rank.children("item")) {
    const int type = ItemRef::getItemType(text(item, "type"));
    // An item that ItemBook doesn't know is dropped and so doesn't count as a requirement in
    // meetItemReqs().
    if (Record<ItemRef> record = ItemBook::lookup(integer(item, "id"), type))
      items_.push_back(make<ItemData>(std::move(record), integer(item, "qty")));
  }
}

// Without a current player, a tier that requires items is refused, but one with an empty list
// still passes, because all_of() is true for an empty range.
bool PetTrainingRef::meetItemReqs() const {
  const Character* player = Character::current();
  return std::ranges::all_of(items_, [&](const Ref<ItemData>& item) {
    return player && player->getItemQty(item->itemRef()) >= item->qty();
  });
}

PetRef::PetRef(const pugi::xml_node& pet)
    : ItemRef(ITEM_TYPE_PET, pet),
      type_(PetTypeBook::getTypeRef(text(pet, "type"))),
      stats_(readStats(pet)),
      equipmentSubtypes_(EquipmentBook::getSubtypeList(texts(pet, "equipmentSubtypes"))),
      mana_(integer(pet, "mana", 1)),
      specialMoveIn_(integer(pet, "specialMoveIn")),
      specialMoveOut_(integer(pet, "specialMoveOut")),
      exchangable_(unlessFalse(pet, "exchangable")),
      visible_(flag(pet, "visible")),
      skills_(readTable<PetSkillRef>(pet, "skills", "skill")),
      fusions_(readTable<PetFusionRef>(pet, "fusions", "fusion")),
      trainings_(readTable<PetTrainingRef>(pet, "training", "rank")) {
  for (const pugi::xml_node& locator : elements(pet, "fusions", "locator"))
    shardLocators_.push_back(std::make_shared<const PetShardLocatorRef>(locator));
}

// Successive calls must not share a bound: after levels 1 to 5, continue from 6, or the skills of
// level 5 are returned twice.
std::vector<Record<PetSkillRef>> PetRef::getLevelSkills(int from, int to) const {
  std::vector<Record<PetSkillRef>> found;
  for (const Record<PetSkillRef>& skill : skills_)
    if (skill && skill->levelReq() >= from && skill->levelReq() <= to) found.push_back(skill);
  return found;
}

std::vector<Record<PetTrainingRef>> PetRef::getTrainingVisuals() const {
  std::vector<Record<PetTrainingRef>> visuals;
  std::string lastAsset;
  for (const Record<PetTrainingRef>& tier : trainings_) {
    if (!tier) continue;
    const std::string& asset = tier->display().asset();
    // Only the tier added last is compared, so a look that comes back is listed again: the assets
    // a, a, b, a yield the first, third and fourth tiers. Tiers without an asset name are always
    // added.
    const bool looksTheSame = !lastAsset.empty() && asset == lastAsset;
    if (looksTheSame) continue;

    visuals.push_back(tier);
    lastAsset = asset;
  }
  return visuals;
}

bool PetRef::allowEquipmentSubtype(const Record<EquipmentSubtypeRef>& subtype) const {
  return !subtype || std::ranges::count(equipmentSubtypes_, subtype) > 0;
}

// This function and the next three look up the last tier on each call and return an empty result,
// or false, if there is none.
std::string PetRef::thumbnail() const {
  const Record<PetTrainingRef> tier = getLastTrainingRef();
  return tier ? tier->display().thumbnail() : "";
}

std::string PetRef::icon() const {
  const Record<PetTrainingRef> tier = getLastTrainingRef();
  return tier ? tier->display().icon() : "";
}

bool PetRef::loadLocal() const {
  const Record<PetTrainingRef> tier = getLastTrainingRef();
  return tier && tier->display().loadLocal();
}

AssetPath PetRef::getAsset() const {
  const Record<PetTrainingRef> tier = getLastTrainingRef();
  return tier ? tier->display().getAsset() : AssetPath{};
}

Color PetRef::getItemColor() const { return type_ ? type_->colorUint() : ItemRef::getItemColor(); }

int PetRef::getExpFromLevel(int level) {
  if (level <= 1) return 0;
  // Multiplying in double avoids the overflow that a 32-bit int would have from level 1291. Level
  // 2 needs 10.4 + 80 = 90.4, rounded to 90, and level 3 needs 35.1 + 120 = 155.1, rounded to 155.
  const double cube = double(level) * level * level;
  return toInt(roundHalfUp(cube * 1.3 + 40.0 * level));
}

// Climbs one level at a time while the experience covers the next level's total, so 154 gives
// level 2 and 155 gives level 3. The result is at least 1, even if the cap is lower.
int PetRef::getLevelFromExp(int exp, int cap) {
  int level = 1;
  while (level < cap && exp >= getExpFromLevel(level + 1)) ++level;
  return level;
}

std::string PetRef::animationLabelLookup(std::string_view name) {
  // For example, "ATTACK2" gives "Crit", but "hit" gives an empty string because the table has no
  // entry for it.
  for (const auto& movement : movements)
    if (sameIgnoringCase(name, movement.name)) return movement.label;
  return "";
}
