/*
 * Builds pets from server data and calculates their stats, power level, skills, equipment and
 * pictures. fromEsObject() reads and limits the raw values, then adds stat bonuses, equipment and
 * the server's power level to the new pet. Stat queries go through growth(), which collects gains
 * and percentages, and total(), which applies them to the base value of the level. Setters change
 * the state first and dispatch events last, so listeners read the new values. Power levels also
 * depend on the current character, whose collection adds bonuses.
 */
#include "model/pet/PetData.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "es/EsConstants.h"
#include "es/PetBonusKeys.h"
#include "model/character/Character.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetRankBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

namespace {

// The keys are indexed by stat, so a table of another length would pair them wrongly or be read
// past its end.
static_assert(std::size(PET_BONUS_KEYS) == PetStats::STAT_COUNT);

// Limits a level or upgrade step to a range that can't cause an overflow.
int bounded(int step) { return std::clamp(step, -1, 1000); }

PetState readState(const ServerObject& object) {
  // Steps are limited here and again in the setters, so that later calculations can rely on the
  // range. A level of 5000 becomes 1000, and negative experience becomes 0.
  return {.uid = object.getInteger(PET_UID),
          .name = object.getString(PET_NAME),
          .rank = bounded(object.getInteger(PET_RANK)),
          .fusion = bounded(object.getInteger(PET_FUSION)),
          .training = bounded(object.getInteger(PET_TRAINING)),
          .level = bounded(object.getInteger(PET_LEVEL)),
          .exp = std::max(object.getInteger(PET_EXP), 0),
          .skillSlots = object.getIntegers(PET_SKILL_SLOTS),
          .skinID = object.getInteger(PET_SKIN)};
}

std::array<int, PetStats::STAT_COUNT> readStatBonuses(const ServerObject& object) {
  constexpr int MAX_BONUS = 100'000'000;  // prevents overflows
  std::array<int, PetStats::STAT_COUNT> bonuses{};
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat)
    bonuses[stat] = std::clamp(object.getInteger(PET_BONUS_KEYS[stat]), -MAX_BONUS, MAX_BONUS);
  return bonuses;
}

// Reads the pieces that the pet wears. `object` contains either the pieces themselves or their
// uids, which are then looked up in `owned`.
EquipmentList readEquipment(const ServerObject& object, const EquipmentList* owned) {
  EquipmentList worn;
  // The pieces themselves take precedence over uids. Without either, or with uids but no `owned`,
  // the list stays empty and setEquipment() fills it up with empty slots.
  if (object.has(PET_EQUIPMENT)) {
    for (const ServerObject& piece : object.getObjects(PET_EQUIPMENT)) {
      // An empty slot still needs an entry, because the position in the list is the slot. In a
      // list of piece, empty, piece, the last one belongs in slot 2.
      const bool emptySlot = piece.empty();
      worn.push_back(emptySlot ? nullptr : EquipmentData::fromEsObject(piece));
    }
  } else if (owned && object.has(PET_EQUIPMENT_UIDS)) {
    for (int uid : object.getIntegers(PET_EQUIPMENT_UIDS)) {
      // The uid 0 stands for an empty slot, just as getEquipmentSlotUID() returns it.
      const bool emptySlot = uid == 0;
      worn.push_back(emptySlot ? nullptr : EquipmentData::getEquipmentFromList(*owned, uid));
    }
  }
  return worn;
}

// Returns the uids of the equipment that the player's pets are wearing.
std::set<int> wornUIDs() {
  std::set<int> worn;
  const Character* player = Character::current();
  // Without a player, no piece counts as worn.
  if (!player) return worn;

  for (const Ref<PetData>& pet : player->pets())
    for (const Ref<EquipmentData>& piece : pet->equipment())
      if (piece) worn.insert(piece->uid());
  return worn;
}

// Returns the average of a value over all slots of a team. Empty slots count as 0.
template <class Value>
double average(const PetList& team, Value valueOf) {
  double sum = 0;
  for (const Ref<PetData>& pet : team)
    if (pet) sum += std::invoke(valueOf, *pet);
  // Divides by the size of the list and not by the number of pets. Levels 10 and 20 in a team of
  // four slots give 30 / 4 = 7.5.
  return sum / team.size();
}

}  // namespace

// The base class is initialized first, so it reads `petRef` and `state.skinID` before the members
// take them over by move.
PetData::PetData(Record<PetRef> petRef, PetState state)
    : ItemData(petRef, 1, state.skinID), petRef_(std::move(petRef)), state_(std::move(state)) {
  updatePowerLevel();
}

// Returns null for a pet that isn't in the catalogue, so callers must test the result.
Ref<PetData> PetData::fromEsObject(const ServerObject& object, const EquipmentList* equipment) {
  const int id = object.getInteger(PET_ID);
  PetState state = readState(object);
  const auto statBonuses = readStatBonuses(object);

  Record<PetRef> petRef = PetBook::lookup(id);
  if (!petRef) {
    ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_PET);
    return nullptr;
  }
  // This has to happen before `petRef` and `state` are moved into the new pet.
  if (state.name.empty()) state.name = petRef->name();

  const auto pet = make<PetData>(std::move(petRef), std::move(state));
  // Set the stat bonuses before the equipment, because setEquipment() updates the power level and
  // should find them in place. The server's power level comes last, or that update would replace
  // it.
  pet->statBonuses_ = statBonuses;
  pet->setEquipment(readEquipment(object, equipment));
  // Prefer the server's value, because it includes the bonuses of the pet's owner.
  pet->powerlevel_ = object.getNumber(PET_POWER_LEVEL, pet->powerlevel_);
  return pet;
}

// Follows the order of fromEsObject(), with the power level last. The copy has its own slots but
// shares the pieces of equipment with this pet.
Ref<PetData> PetData::copy() const {
  const auto copy = make<PetData>(petRef_, state_);
  copy->statBonuses_ = statBonuses_;
  copy->setEquipment(equipment_);
  copy->powerlevel_ = powerlevel_;
  return copy;
}

int PetData::rarity() const { return petRef_->rarityID(); }
Record<PetRankRef> PetData::rankRef() const { return PetRankBook::lookup(rank()); }

// Sends the general event first, then the specific one. Experience, skill slots, stat bonuses and
// equipment dispatch only their specific event, so a listener to event::change alone doesn't hear
// about those.
void PetData::dispatchChange(Name event) {
  dispatch(event::change);
  dispatch(event);
}

void PetData::setName(const std::string& name) {
  state_.name = name;
  dispatchChange(PetEvent::NAME_CHANGE);
}
void PetData::setRank(int rank) {
  state_.rank = bounded(rank);
  dispatchChange(PetEvent::RANK_CHANGE);
}
void PetData::setFusion(int fusion) {
  state_.fusion = bounded(fusion);
  updatePowerLevel();
  dispatchChange(PetEvent::FUSION_CHANGE);
}
void PetData::setTraining(int training) {
  state_.training = bounded(training);
  updatePowerLevel();
  dispatchChange(PetEvent::TRAINING_CHANGE);
}
void PetData::setSkinID(int skinID) {
  state_.skinID = skinID;
  dispatchChange(PetEvent::SKIN_CHANGE);
}
void PetData::setLevel(int level) {
  // Unlike the other setters that use dispatchChange(), this one stays silent if the value is the
  // same.
  if (level == state_.level) return;

  state_.level = bounded(level);
  updatePowerLevel();
  dispatchChange(PetEvent::LEVEL_CHANGE);
}

void PetData::setExp(int exp) {
  state_.exp = std::max(exp, 0);
  dispatch(PetEvent::EXP_CHANGE);
}

int PetData::getMaxLevel() const {
  // Without a record for the current fusion step, the pet counts as being at its maximum level.
  const Record<PetFusionRef> step = fusionRef();
  return step ? step->maxLevel() : level();
}

// Fusion steps start at 0, so a list of 4 gives a maximum of 3. An empty list would give -1, which
// is raised to 0.
int PetData::getMaxFusion() const { return std::max(petRef_->fusions().size() - 1, 0); }

int PetData::getStatBase(int stat) const {
  const PetStats& stats = petRef_->stats();
  // Level 1 has the plain base value. With a base of 50 and a gain of 3, level 11 has 50 + 3 * 10
  // = 80. The product is a double, because it could overflow an int.
  const double gained = double(stats.getStatGain(stat)) * (level() - 1);
  return toInt(stats.getStatBase(stat) + gained);
}

// Without a collection, all bonuses are 0.
PetBonusStats PetData::bonusesOf(const PetCollection* collection) const {
  return collection ? collection->getPetBonusStats(*petRef_) : PetBonusStats();
}

int PetData::getStatTotal(int stat, const PetCollection* collection, BonusSources flat) const {
  return total(stat, bonusesOf(collection), flat);
}

// Contains no flat gains from equipment, as growth() leaves them out. getStatBonuses() returns
// those.
int PetData::getStatGainTotal(int stat, const PetCollection* collection) const {
  return toInt(growth(stat, bonusesOf(collection)).gain);
}

double PetData::getStatPercTotal(int stat, const PetCollection* collection) const {
  return growth(stat, bonusesOf(collection)).percent;
}

// Percentages are added and not multiplied: 0.1 and 0.2 make 0.3, not 0.32.
void PetData::Growth::add(const PetBonusStats& bonuses, int stat) {
  gain += bonuses.getStatGain(stat);
  percent += bonuses.getStatPerc(stat);
}

// Sums up what fusion, training, rank, equipment and collection add to a stat. A step without a
// record adds nothing.
PetData::Growth PetData::growth(int stat, const PetBonusStats& collection) const {
  Growth sum;
  if (const Record<PetFusionRef> fusion = fusionRef()) sum.add(*fusion, stat);
  if (const Record<PetTrainingRef> training = trainingRef()) sum.add(*training, stat);
  if (const Record<PetRankRef> rank = rankRef()) sum.add(*rank, stat);

  // Leave out the flat gains of the equipment, because getStatBonuses() contains them.
  sum.percent += equipmentBonuses_.getStatPerc(stat);
  sum.percent += setBonuses_.getStatPerc(stat);

  sum.add(collection, stat);
  return sum;
}

int PetData::total(int stat, const PetBonusStats& collection, BonusSources flat) const {
  const Growth grown = growth(stat, collection);
  // Percentages apply to the base and the gains, but not to the flat bonuses, which are added
  // afterwards. A base of 100 with a gain of 20, 0.25 percent as a fraction and a flat bonus of 10
  // gives 120 * 1.25 + 10 = 160.
  const double value = (getStatBase(stat) + grown.gain) * (1 + grown.percent);
  return toInt(value + getStatBonuses(stat, flat));
}

// `sources` selects the pet's own bonuses, those of its equipment and sets, or both. The sum is a
// double, so that adding large values can't overflow before toInt().
int PetData::getStatBonuses(int stat, BonusSources sources) const {
  double sum = 0;
  if (sources.pet) sum += statBonus(stat);
  if (sources.equipment) {
    sum += equipmentBonuses_.getStatGain(stat);
    sum += setBonuses_.getStatGain(stat);
  }
  return toInt(sum);
}

int PetData::characterStat(int stat) const {
  const Character* player = Character::current();
  // Without a player, the stat is calculated without collection bonuses.
  const PetCollection* collection = player ? player->petCollection() : nullptr;
  return getStatTotal(stat, collection);
}

int PetData::getStatMult(int stat, int percent, const PetCollection* collection) const {
  // Convert before multiplying, because the product could overflow an int. 15 percent of 250 is
  // 37.5, which becomes 37.
  return toInt(double(getStatTotal(stat, collection)) * percent / 100);
}

void PetData::setStatBonus(int stat, int bonus) {
  if (!PetStats::isStat(stat)) return;
  statBonuses_[stat] = bonus;
  dispatch(PetEvent::STATS_CHANGE);
}

// The limit rises with the level, because getStatBase() does. Gains, percentages and bonuses don't
// affect it.
int PetData::getStatBonusMax(int stat) const {
  return toInt(getStatBase(stat) * VariableBook::petStatBonusMaxMult());
}

double PetData::powerlevel() const {
  // NaN marks a power level that isn't known yet. Without a player it stays NaN, so the next call
  // tries again.
  if (std::isnan(powerlevel_)) powerlevel_ = calculatePowerLevel();
  return powerlevel_;
}

double PetData::calculatePowerLevel() const {
  const Character* player = Character::current();
  if (!player) return powerlevel_;  // the bonuses of the player's collection are unknown

  // Fetch the collection bonuses once, because all six stats need them and each query searches all
  // reached ranks.
  const PetBonusStats collection = bonusesOf(player->petCollection());
  const auto valueOf = [&](int stat) { return total(stat, collection, ALL_BONUSES); };

  // The server uses the same weights.
  const int strength = std::max(valueOf(PetStats::STAT_ATTACK), valueOf(PetStats::STAT_MAGIC));
  const double armor = valueOf(PetStats::STAT_ARMOR) / 4.0;
  const double resist = valueOf(PetStats::STAT_RESIST) / 4.0;
  const double health = valueOf(PetStats::STAT_HEALTH) / 9.0;
  const double luck = valueOf(PetStats::STAT_LUCK) * 0.7;
  // Only the higher of attack and magic counts. Attack 300, magic 200, armor 40, resist 80, health
  // 900 and luck 10 give 300 + 10 + 20 + 100 + 7 = 437.
  return roundHalfUp(strength + armor + resist + health + luck);
}

void PetData::setSkillSlots(std::vector<int> slots) {
  state_.skillSlots = std::move(slots);
  dispatch(PetEvent::SKILL_SLOTS_CHANGE);
}

void PetData::setSkillSlot(int slot, int skill) {
  // Work on a copy, so that a slot that setValueAt() refuses changes nothing and dispatches no
  // event.
  std::vector<int> slots = skillSlots();
  if (setValueAt(slots, slot, skill)) setSkillSlots(std::move(slots));
}

// A skill is locked as long as either requirement is missing. An id that the pet doesn't have
// counts as not locked.
bool PetData::skillIsLocked(int skill) const {
  const Record<PetSkillRef> ref = petRef_->getSkillRef(skill);
  return ref && (ref->levelReq() > level() || ref->trainingReq() > training());
}

// Ignores the level, so that callers can tell which requirement is missing.
bool PetData::skillIsLockedTraining(int skill) const {
  const Record<PetSkillRef> ref = petRef_->getSkillRef(skill);
  return ref && ref->trainingReq() > training();
}

bool PetData::skillIsEquipped(int skill) const {
  return std::ranges::count(skillSlots(), skill) > 0;
}

// Ids without a skill are left out, so an index in the result isn't a slot number.
PetData::Skills PetData::getSkills() const {
  Skills skills;
  for (int id : skillSlots())
    if (Record<PetSkillRef> skill = petRef_->getSkillRef(id)) skills.push_back(std::move(skill));
  return skills;
}

// Contains locked skills too, because only the slots are compared.
PetData::Skills PetData::getUnequipedSkills() const {
  Skills skills;
  for (const Record<PetSkillRef>& skill : petRef_->skills())
    if (skill && !skillIsEquipped(skill->id())) skills.push_back(skill);
  return skills;
}

// Returns the skills that the pet has learnt. Pets start with the skills of level 1, so they never
// learn those.
PetData::Skills PetData::getKnownSkills() const {
  Skills skills;
  for (const Record<PetSkillRef>& skill : petRef_->skills()) {
    if (!skill) continue;
    const bool learntByLevel = skill->levelReq() > 1 && level() >= skill->levelReq();
    const bool learntByTraining = skill->trainingReq() > 0 && training() >= skill->trainingReq();
    // One way of learning is enough here, while skillIsLocked() asks for both requirements. A
    // skill with level 10 and training 2 is listed at level 10 with training 0.
    if (learntByLevel || learntByTraining) skills.push_back(skill);
  }
  return skills;
}

void PetData::setEquipment(EquipmentList equipment) {
  equipment_ = std::move(equipment);
  // Ensures one entry for each equipment type: missing slots become null and surplus entries are
  // dropped. setEquipmentSlot() depends on this when it uses the slot as an index.
  equipment_.resize(EquipmentRef::typeSize);
  updateEquipmentBonuses();
}

int PetData::getEquipmentSlotUID(int slot) const {
  const Ref<EquipmentData> piece = getEquipmentSlot(slot);
  return piece ? piece->uid() : 0;
}

// A null piece empties the slot. Whether the piece belongs in this slot is not tested, so callers
// must pass its own type.
void PetData::setEquipmentSlot(const Ref<EquipmentData>& piece, int slot) {
  if (slot < 0 || slot >= EquipmentRef::typeSize) return;

  equipment_[slot] = piece;
  updateEquipmentBonuses();
}

// Keeps a 0 for each empty slot, so that the position still tells the slot.
std::vector<int> PetData::getEquipmentUIDs() const {
  std::vector<int> uids;
  for (int slot = 0; slot < EquipmentRef::typeSize; ++slot)
    uids.push_back(getEquipmentSlotUID(slot));
  return uids;
}

bool PetData::hasEquipment(int uid) const {
  return EquipmentData::getEquipmentFromList(equipment_, uid);
}

// Must run after every change to `equipment_`, because the stats read the stored sums and not the
// pieces. The sums come before the power level, which uses them, and the event comes last.
void PetData::updateEquipmentBonuses() {
  equipmentBonuses_.clear();
  for (const Ref<EquipmentData>& piece : equipment_)
    if (piece) equipmentBonuses_.addBonuses(piece->bonuses());
  setBonuses_ = EquipmentData::getEquipmentSetBonusStats(equipment_);

  updatePowerLevel();
  dispatch(PetEvent::EQUIPMENT_CHANGE);
}

// Offers pieces only for slots that are empty on this pet. Pieces worn by any of the player's pets
// are left out, as are subtypes that this kind of pet can't wear.
EquipmentList PetData::getEquippableItems(const EquipmentList& pieces) const {
  // Collect the uids once, instead of searching all pets for each piece.
  const std::set<int> worn = wornUIDs();

  EquipmentList fitting;
  for (const Ref<EquipmentData>& piece : pieces) {
    if (!piece || worn.contains(piece->uid())) continue;
    const EquipmentRef& kind = *piece->equipmentRef();
    const bool slotIsEmpty = !getEquipmentSlot(kind.equipmentType());
    if (slotIsEmpty && petRef_->allowEquipmentSubtype(kind.equipmentSubtype()))
      fitting.push_back(piece);
  }
  return fitting;
}

bool PetData::hasEquippableItemSlot(int slot, const EquipmentList& pieces) const {
  // The filtered list has no null entries, so the test can use each piece directly. An occupied
  // slot always gives false.
  return std::ranges::any_of(getEquippableItems(pieces), [=](const Ref<EquipmentData>& piece) {
    return piece->equipmentRef()->equipmentType() == slot;
  });
}

Ref<EquipmentData> PetData::getFirstEquippableItem(const EquipmentList& pieces) const {
  const EquipmentList fitting = getEquippableItems(pieces);
  return fitting.empty() ? nullptr : fitting.front();
}

// Looks for the skin's tier for the current training first, then for the pet's own tier. Returns
// null if the pet has no tiers at all, which the functions below must handle.
Record<PetDisplayRef> PetData::getDisplay() const {
  // The returned pointers keep the tier alive, because it contains the display.
  const Record<SkinRef> skin = skinID() > 0 ? SkinBook::lookup(skinID()) : nullptr;
  const Record<SkinTrainingRef> skinTier = skin ? skin->getTrainingRef(training()) : nullptr;
  if (skinTier) return {skinTier, &skinTier->display()};

  Record<PetTrainingRef> tier = trainingRef();
  // Fall back to the last tier, because the server may know more tiers than the catalogue.
  if (!tier) tier = petRef_->getLastTrainingRef();
  if (!tier) return nullptr;
  return {tier, &tier->display()};
}

Rect PetData::getHitbox() const {
  const Record<PetDisplayRef> display = getDisplay();
  // A pet without a display still gets an area of 48 by 48.
  return display ? display->hitbox() : Rect{0, 0, 48, 48};
}

AssetPath PetData::getAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getAsset() : AssetPath{};
}
AssetPath PetData::getThumbnailAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getThumbnailAsset() : AssetPath{};
}
AssetPath PetData::getIconAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getIconAsset() : AssetPath{};
}

// Calculates each pet anew with the current character's collection, instead of taking the stored
// value, which may come from the server. Empty slots add nothing.
double PetData::calculateTeamPowerLevel(const PetList& team) {
  double sum = 0;
  for (const Ref<PetData>& pet : team)
    if (pet) sum += pet->calculatePowerLevel();
  return sum;
}

// This and the following averages pass a getter, which average() calls on each pet through
// std::invoke().
double PetData::calculateTeamAverageLevel(const PetList& team) {
  return average(team, &PetData::level);
}
double PetData::calculateTeamAverageRank(const PetList& team) {
  return average(team, &PetData::rank);
}
double PetData::calculateTeamAverageFusion(const PetList& team) {
  return average(team, &PetData::fusion);
}
double PetData::calculateTeamAverageTraining(const PetList& team) {
  return average(team, &PetData::training);
}
