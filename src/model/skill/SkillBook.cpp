/*
 * Loads skills, their animations, buff indicators and advantages between pet types from
 * SkillBook.xml. A skill has actions, actions can have buffs, buffs have triggers, and triggers
 * have actions again, so both reading and loading assets recurse along this chain. Buffs are
 * registered through SkillBook::addBuff() while the action around them is being read. The
 * constructors look up other entries in SkillBook, so the order in init() matters. Lookups of
 * animations and skills by link count as uses, and checkUse() reports the entries that have none.
 */
#include "model/skill/SkillBook.h"

#include <algorithm>
#include <span>

#include "model/assets/AssetURL.h"
#include "model/audio/SoundBook.h"
#include "model/battle/BattleTarget.h"
#include "model/pet/PetStats.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/display/Markup.h"
#include "utility/Random.h"

using namespace XMLReader;

namespace {

// Words in the data file. The index of each word is the value of the matching constant.
constexpr std::string_view targets[] = {
    "",          "all",    "self",       "selfteam",        "selfteamothers",
    "enemyteam", "select", "selectteam", "selectteamothers"};
// A word inserted in the middle would shift the values of all words after it, so the list and its
// constants must change together.
constexpr std::string_view actions[] = {"none",
                                        "healthchange",
                                        "healthdrain",
                                        "healthtransfer",
                                        "manachange",
                                        "manadrain",
                                        "manatransfer",
                                        "buffremoveall",
                                        "buffremovenegative",
                                        "buffremovepositive",
                                        "skillcooldownrandom",
                                        "healthtotalperc",
                                        "healthcurrentperc",
                                        "transform",
                                        "buffremoveeffecttype"};
constexpr std::string_view effects[] = {"none",
                                        "damagegivenmult",
                                        "damagetakenmult",
                                        "damagegivenredirect",
                                        "damagetakenredirect",
                                        "healinggivenmult",
                                        "healingtakenmult",
                                        "healinggivenredirect",
                                        "healingtakenredirect",
                                        "statmult",
                                        "critchance",
                                        "silence",
                                        "sleep",
                                        "stun",
                                        "untargetable"};
constexpr std::string_view triggers[] = {
    "none",        "turnstart",      "turnend",     "durationend",  "death",
    "kill",        "damagereceived", "damagegiven", "healreceived", "healgiven",
    "abilityused", "swapin",         "swapout",     "removed"};
constexpr std::string_view buffTypes[] = {"none", "negative", "positive", "passive"};
constexpr std::string_view positions[] = {"top", "center", "bottom"};

// Returns 0 if the word is unknown.
int find(std::span<const std::string_view> words, std::string_view word) {
  // An unknown word gives the same result as the first word of the list, which is "none" for
  // actions but "top" for positions. In the list of effects, "stun" gives 13.
  return std::max(0, indexOfWord(words, word));
}

// Reads the pet types that an attribute of SkillBook.xml lists. Skips unknown types with a warning.
std::vector<Record<PetTypeRef>> petTypes(const pugi::xml_node& node, const char* attribute) {
  std::vector<Record<PetTypeRef>> types;
  if (!has(node, attribute)) return types;

  for (const std::string& link : texts(node, attribute)) {
    const Record<PetTypeRef> type = PetTypeBook::getTypeRef(link);
    if (type)
      types.push_back(type);
    else
      warnStaff("SkillBook.xml names the unknown element '" + link + "'");
  }
  return types;
}

// Returns the first pet type of an attribute, or null.
Record<PetTypeRef> petType(const pugi::xml_node& node, const char* attribute) {
  // Unknown names are already gone from the list, so if the first name is unknown and the second
  // is known, this returns the second.
  const auto types = petTypes(node, attribute);
  return types.empty() ? nullptr : types.front();
}

std::vector<int> petTypeIds(const pugi::xml_node& node, const char* attribute) {
  std::vector<int> ids;
  for (const Record<PetTypeRef>& type : petTypes(node, attribute)) ids.push_back(type->id());
  return ids;
}

// Returns the number of nodes that contain this one.
int depthOf(const pugi::xml_node& node) {
  int depth = 0;
  for (pugi::xml_node parent = node.parent(); parent; parent = parent.parent()) ++depth;
  return depth;
}

// Reads the actions of a skill or trigger. They can contain buffs, whose triggers contain actions
// again.
std::vector<SkillActionRef> readActions(const pugi::xml_node& parent) {
  std::vector<SkillActionRef> read;
  // Limit the depth of nested actions, to prevent a stack overflow.
  constexpr int maxDepth = 100;
  // Each round of action, buff and trigger adds 3 to the depth, so about thirty rounds fit within
  // the limit. Beyond it the list stays empty: the buff and its trigger are kept, but the trigger
  // has no actions.
  if (depthOf(parent) > maxDepth) return read;

  for (const pugi::xml_node& action : parent.children("action")) {
    // Counts within this list, so the actions of a nested trigger start at 0 again.
    const int index = static_cast<int>(read.size());
    read.emplace_back(index, action);  // also reads its buffs, which call this function again
  }
  return read;
}

// Loads the sounds of the indicators that a pet shows while it has this buff.
void loadIndicatorSounds(const SkillBuffRef& buff) {
  for (const SkillBuffIndicatorRef& indicator : SkillBook::indicators()) {
    // Without the check for an empty link, an indicator that names no buff would match a buff that
    // has no link.
    const bool belongsToBuff = !indicator.buffLink().empty() && indicator.buffLink() == buff.link();
    if (belongsToBuff) indicator.load();
  }
}

// Adds the animations of the actions to `art`, and starts loading their sounds. Does the same for
// the actions that their buffs trigger later.
void loadActions(const std::vector<SkillActionRef>& actions, AssetPaths& art) {
  for (const SkillActionRef& action : actions) {
    // An action has no animation if the file names none or an unknown one. An animation that
    // several actions share is added once for each of them.
    if (action.fx) action.fx->loadAssets(art);  // also loads its sounds

    for (const Record<SkillBuffRef>& buff : action.buffs) {
      for (const SkillTriggerRef& trigger : buff->triggers()) loadActions(trigger.actions, art);
      loadIndicatorSounds(*buff);
    }
  }
}

}  // namespace

int BattleTarget::getType(std::string_view word) { return find(targets, word); }
std::string_view BattleTarget::getTypeString(int type) {
  // The check keeps the index inside the list. The word "self" has the value 2, which gives "self"
  // again here, while 0 gives the empty first word.
  return type >= 0 && type < std::ssize(targets) ? targets[type] : "?";
}

int SkillActionRef::getType(std::string_view word) { return find(actions, word); }
int SkillEffectRef::getType(std::string_view word) { return find(effects, word); }
int SkillTriggerRef::getType(std::string_view word) { return find(triggers, word); }
int SkillBuffRef::getType(std::string_view word) { return find(buffTypes, word); }
int SkillBuffIndicatorRef::getPosition(std::string_view word) { return find(positions, word); }

SkillSounds::SkillSounds(const pugi::xml_node& element) : links_(texts(element, "sound")) {
  // SoundBook must be loaded before any skill data is read, because links that it doesn't know at
  // this moment are dropped for good. In return, load() can use the result of its lookups without
  // checking for null.
  std::erase_if(links_, [](const std::string& link) { return !SoundBook::lookup(link); });
}

Ref<SoundRef> SkillSounds::sound() const {
  if (links_.empty()) return nullptr;
  const int last = static_cast<int>(links_.size()) - 1;
  // Picks a new sound on each call. With two links, last is 1, so the index is 0 or 1.
  return SoundBook::lookup(links_[Util::randomInt(0, last)]);
}

void SkillSounds::load() const {
  for (const std::string& link : links_) SoundBook::lookup(link)->load();
}

SkillFXRef::SkillFXRef(int id, const pugi::xml_node& fx)
    : SkillSounds(fx),
      id_(id),
      link_(lowerCase(text(fx, "link"))),
      asset_(text(fx, "asset")),
      blendMode_(text(fx, "blendMode")),
      scale_(real(fx, "scale", 1)),
      grounded_(flag(fx, "grounded")),
      loadLocal_(flag(fx, "loadLocal")) {}

AssetPath SkillFXRef::getAsset() const {
  // Pictures and clips of effects are in the same folder.
  return AssetPath::in({.pictures = AssetURL::FX_SWF, .clips = AssetURL::FX_SWF}, asset_,
                       loadLocal_);
}

void SkillFXRef::loadAssets(AssetPaths& art) const {
  // The picture is just added to the list, for the caller to load, whereas load() deals with the
  // sounds right away.
  art.push_back(getAsset());
  load();
}

SkillBuffRef::SkillBuffRef(int id, const pugi::xml_node& buff)
    : BaseRef(readRef(id, buff, {AssetURL::ABILITY_THUMBNAIL, AssetURL::ABILITY_ICON})),
      link_(text(buff, "link")),
      type_(getType(text(buff, "type"))) {
  for (const pugi::xml_node& effect : buff.children("effect")) {
    // The size before the insertion is the effect's position, so the indices run 0, 1, 2 in the
    // order of the file. linkType is null if the attribute is missing or names no known type.
    effects_.push_back({.index = static_cast<int>(effects_.size()),
                        .type = SkillEffectRef::getType(text(effect, "type")),
                        .amount = integer(effect, "amount"),
                        .linkType = petType(effect, "linkType")});
  }
  for (const pugi::xml_node& trigger : buff.children("trigger")) {
    // Reading the actions registers the buffs nested in them, so those are in SkillBook before
    // this buff is.
    triggers_.push_back({.type = SkillTriggerRef::getType(text(trigger, "type")),
                         .removeBuff = flag(trigger, "removeBuff"),
                         .actions = readActions(trigger)});
  }
  if (icon().empty()) warnStaff("Buff '" + name() + "' has no icon.");
}

bool SkillBuffRef::hasEffect(int type) const {
  return std::ranges::count(effects_, type, &SkillEffectRef::type) > 0;
}

std::string SkillBuffRef::coloredName() const {
  constexpr const char* purple = "FF77FF";
  return colored(name(), purple);
}

// Looking up the animation counts as a use of it, so checkUse() doesn't report animations that an
// action names. triggerAlive is on unless the file turns it off, while triggerDead has to be
// turned on.
SkillActionRef::SkillActionRef(int index, const pugi::xml_node& action)
    : index(index),
      type(getType(text(action, "type"))),
      minAmount(integer(action, "minAmount")),
      maxAmount(integer(action, "maxAmount")),
      multiplier(real(action, "multiplier")),
      target(BattleTarget::getType(text(action, "target"))),
      stat(PetStats::getStatType(text(action, "stat"))),
      triggerDead(flag(action, "triggerDead")),
      triggerAlive(unlessFalse(action, "triggerAlive")),
      fx(has(action, "fx") ? SkillBook::lookupFXLink(text(action, "fx")) : nullptr) {
  // The buffs are shared with SkillBook, which gives them their ids.
  for (const pugi::xml_node& buff : action.children("buff"))
    buffs.push_back(SkillBook::addBuff(buff));
}

// Reading the actions has effects outside this object: it registers their buffs in SkillBook and
// counts the uses of their animations.
SkillRef::SkillRef(const pugi::xml_node& skill)
    : link_(text(skill, "link")),
      desc_(text(skill, "desc")),
      manaCost_(integer(skill, "manaCost")),
      healthCost_(integer(skill, "healthCost")),
      cooldown_(integer(skill, "cooldown")),
      selectTarget_(BattleTarget::getType(text(skill, "selectTarget"))),
      instant_(flag(skill, "instant")),
      selectDead_(flag(skill, "selectDead")),
      selectAlive_(unlessFalse(skill, "selectAlive")),
      targetTypes_(petTypeIds(skill, "selectTargetTypes")),
      excludeTypes_(petTypeIds(skill, "selectExcludeTypes")),
      actions_(readActions(skill)) {}

// An empty list means that the skill has no restriction, so every type matches.
bool SkillRef::hasTargetType(int type) const {
  return targetTypes_.empty() || std::ranges::count(targetTypes_, type);
}

// Here an empty list matches nothing. A type can be in both lists, so a caller has to check this
// as well as hasTargetType().
bool SkillRef::hasExcludeType(int type) const { return std::ranges::count(excludeTypes_, type); }

// Looks at the buffs that the skill's own actions apply, not at those that a trigger of such a
// buff would apply later.
bool SkillRef::hasBuffType(int type) const {
  return std::ranges::any_of(actions_, [=](const SkillActionRef& action) {
    return std::ranges::count(action.buffs, type, &SkillBuffRef::type) > 0;
  });
}

void SkillRef::loadFXAssets(AssetPaths& art) const { loadActions(actions_, art); }

SkillBuffIndicatorRef::SkillBuffIndicatorRef(const pugi::xml_node& indicator)
    : SkillSounds(indicator),
      effectType_(has(indicator, "effectType")
                      ? SkillEffectRef::getType(text(indicator, "effectType"))
                      : -1),
      position_(getPosition(text(indicator, "position"))),
      buffLink_(lowerCase(text(indicator, "buffLink"))),
      asset_(text(indicator, "asset")),
      loadLocal_(flag(indicator, "loadLocal")) {}

// Unlike the animations of skills, indicators have their pictures in a separate folder from their
// clips.
AssetPath SkillBuffIndicatorRef::getAsset() const {
  return AssetPath::in({.pictures = AssetURL::FX_IMAGE, .clips = AssetURL::FX_SWF}, asset_,
                       loadLocal_);
}

// SoundBook and PetTypeBook must be ready before this call, because sounds and pet types are
// resolved during reading, and unknown ones are left out.
void SkillBook::init() {
  const pugi::xml_node root = XMLBook::needXML("SkillBook.xml");
  buffs_.clear();
  // Buff ids start at 0 again, to match the emptied list.
  buffCount_ = 0;
  skills_.clear();
  modifiers_.clear();
  indicators_.clear();

  for (const pugi::xml_node& indicator : elements(root, "indicators", "indicator"))
    indicators_.emplace_back(indicator);
  fx_.buildByPlace(elements(root, "fx", "fx"));
  for (const pugi::xml_node& modifier : elements(root, "modifiers", "modifier"))
    addModifier(modifier);

  // Skills refer to animations, so read them last.
  for (const pugi::xml_node& skill : elements(root, "skills", "skill")) {
    const auto record = std::make_shared<const SkillRef>(skill);
    // If two skills have the same link apart from case, the later one replaces the earlier one.
    skills_[lowerCase(record->link())] = record;
  }
}

// Reads a buff, and registers it with the next free id.
Record<SkillBuffRef> SkillBook::addBuff(const pugi::xml_node& buff) {
  // Take the id before reading the buff, because the buffs nested in it get the next ids.
  const int id = buffCount_;
  // If buff A contains buff B, A takes 0 and B takes 1, although B is stored first. The next buff
  // after A gets 2. Raising the count after the constructor would give B the id of A.
  ++buffCount_;

  const auto record = std::make_shared<const SkillBuffRef>(id, buff);
  buffs_.put(id, record);
  return record;
}

// Skips advantages that name an unknown type.
void SkillBook::addModifier(const pugi::xml_node& modifier) {
  const auto attacker = petType(modifier, "attackerType");
  const auto defender = petType(modifier, "defenderType");
  // petType() has already warned about an unknown name, so nothing is reported here. A missing
  // attribute also ends up here, without a warning.
  if (!attacker || !defender) return;
  modifiers_.push_back({.attackerType = attacker,
                        .defenderType = defender,
                        .damageMultiplier = real(modifier, "damageMultiplier"),
                        .healMultiplier = real(modifier, "healMultiplier")});
}

Record<SkillFXRef> SkillBook::lookupFXLink(std::string_view link) {
  // Goes through the animations in order, so the first of two with the same link wins. A hit
  // raises useCount, so a lookup that isn't a real use would hide an unused animation from
  // checkUse().
  for (const Record<SkillFXRef>& fx : fx_) {
    if (!sameIgnoringCase(fx->link(), link)) continue;
    ++fx->useCount;
    return fx;
  }
  return nullptr;
}

Record<SkillRef> SkillBook::lookupSkillLink(std::string_view link) {
  // The keys are stored in lower case, so the link has to be converted too. An unknown link gives
  // null and counts nothing.
  const auto skill = skills_.find(lowerCase(link));
  if (skill == skills_.end()) return nullptr;
  ++skill->second->useCount;
  return skill->second;
}

// The direction matters: an advantage of type 1 over type 2 isn't found when 2 attacks 1. The
// pointer leads into modifiers_, so it must not be kept across a call of init(). Null means that
// the file lists no advantage for this pair.
const PetModifierRef* SkillBook::lookupModifierLink(int attackerType, int defenderType) {
  const auto found = std::ranges::find_if(modifiers_, [=](const PetModifierRef& modifier) {
    return modifier.attackerType->id() == attackerType &&
           modifier.defenderType->id() == defenderType;
  });
  return found == modifiers_.end() ? nullptr : &*found;
}

// Animations get their uses while init() reads the skills, but skills get theirs from calls of
// lookupSkillLink(). Call this after the other books have looked up their skills, or it reports
// skills that are in use.
void SkillBook::checkUse() {
  for (const Record<SkillFXRef>& fx : fx_)
    if (fx->useCount == 0) warnStaff("FX '" + fx->link() + "' is not being used");
  for (const auto& [link, skill] : skills_)
    if (skill->useCount == 0) warnStaff("Skill '" + skill->link() + "' is not being used");
}
