/*
 * Holds a player's state and dispatches a CharacterEvent after many of the changes, so that
 * listeners can read the new values from the same object. Items take one route in: addItem() sorts
 * them into the pets, the equipment, a currency counter or an inventory stack, and getItemQty()
 * reads from the same four places. New pets also pass through recordGrowth(), which updates the
 * collection and the list that futureShardDust() relies on. Friends, requests and ignored people
 * share templates that keep one entry per character id. Teams are stored at the index that equals
 * their id.
 */
#include "model/character/Character.h"

#include <algorithm>

#include "dalcs/FriendDALC.h"
#include "es/Lists.h"
#include "model/achievements/Achievements.h"
#include "model/battle/BattleKind.h"
#include "model/chat/ChatData.h"
#include "model/chat/Conversation.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/ShardBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/rarity/RarityBook.h"
#include "model/supersonic/VideoOffers.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Numbers.h"

namespace {

// The pointer is created on first use and never deleted, so current() still works in destructors
// that run while the program exits.
Weak<Character>& currentPlayer() {
  static auto* player = new Weak<Character>;
  return *player;
}

// The maximum and the cooldown are functions, so they are read from VariableBook when needed and
// not when these constants are initialized at program start.
const Refill::Kind energyRefill{.max = [] { return VariableBook::energyMax(); },
                                .cooldown = [] { return VariableBook::energyCooldown(); },
                                .change = CharacterEvent::ENERGY_CHANGE,
                                .secondsChange = CharacterEvent::ENERGY_SECONDS_CHANGE,
                                .millisecondsChange = CharacterEvent::ENERGY_MILLISECONDS_CHANGE};
const Refill::Kind tokenRefill{.max = [] { return VariableBook::tokenMax(); },
                               .cooldown = [] { return VariableBook::tokenCooldown(); },
                               .change = CharacterEvent::TOKEN_CHANGE,
                               .secondsChange = CharacterEvent::TOKEN_SECONDS_CHANGE,
                               .millisecondsChange = CharacterEvent::TOKEN_MILLISECONDS_CHANGE};
const Refill::Kind ticketRefill{.max = [] { return VariableBook::ticketMax(); },
                                .cooldown = [] { return VariableBook::ticketCooldown(); },
                                .change = CharacterEvent::TICKET_CHANGE,
                                .secondsChange = CharacterEvent::TICKET_SECONDS_CHANGE,
                                .millisecondsChange = CharacterEvent::TICKET_MILLISECONDS_CHANGE};
// Boss tickets have their own maximum and clock events, but share the cooldown and the change
// event with the normal tickets. A listener can't tell from TICKET_CHANGE alone which of the two
// has changed.
const Refill::Kind bossTicketRefill{
    .max = [] { return VariableBook::bossTicketMax(); },
    .cooldown = [] { return VariableBook::ticketCooldown(); },
    .change = CharacterEvent::TICKET_CHANGE,
    .secondsChange = CharacterEvent::BOSS_TICKET_SECONDS_CHANGE,
    .millisecondsChange = CharacterEvent::BOSS_TICKET_MILLISECONDS_CHANGE};

// Accessors for the currencies that are stored in Character, indexed by currency id. The other
// currencies are in the inventory.
constexpr struct Counter {
  // Both pointers are null in entry 0, which stands for no currency, so that entry must never be
  // called.
  int (Character::*get)() const;
  void (Character::*set)(int);

  int amountOf(const Character& player) const { return (player.*get)(); }
  // Goes through the setter instead of the field, so that side effects aren't lost, such as the
  // new levels in setBps().
  void setAmount(Character& player, int amount) const { (player.*set)(amount); }
} counters[] = {{},
                {&Character::gold, &Character::setGold},
                {&Character::credits, &Character::setCredits},
                {&Character::bps, &Character::setBps},
                {&Character::exp, &Character::setExp},
                {&Character::energy, &Character::setEnergy},
                {&Character::numSpins, &Character::setNumSpins},
                {&Character::tokens, &Character::setTokens},
                {&Character::tickets, &Character::setTickets}};

// Returns null if the item isn't a currency that is stored in Character.
const Counter* findCounter(const ItemRef& item) {
  if (item.itemType() != ItemRef::ITEM_TYPE_CURRENCY) return nullptr;

  // The table has nine entries, so the ids 1 to 8 have a counter. A new entry must stand at the
  // index that equals its currency's id.
  const bool hasCounter = item.id() > 0 && item.id() < std::ssize(counters);
  return hasCounter ? &counters[item.id()] : nullptr;
}

// Valid team ids are 0 to 99. Without a bound, one huge id would make putTeam() fill the list with
// a huge number of empty teams.
constexpr int maxTeams = 100;

// Returns the total battle points needed for a level: 1075 for level 2, as 1 * 258 * 5 / 6 * 5,
// and 2225 for level 3. The result stays a double, because high levels need more points than an
// int can hold and setBps() still has to compare them correctly.
double levelBPs(int level) {
  const double l = level;
  return l <= 1 ? 0 : roundHalfUp((l - 1) * (246 + 4 * l + l * l) * 5 / 6 * 5);
}

// Projection that returns the character id of a list entry.
struct CharID {
  int operator()(const RequestData& person) const { return person.charID; }
  int operator()(const ChatData& person) const { return person.charID; }
  // Handles the lists that hold references, such as friends and conversations. Their entries must
  // not be null.
  template <class T>
  int operator()(const Ref<T>& person) const {
    return person->charID();
  }
};

// The result points into the list and is only valid until the list changes.
template <class T>
const T* findPerson(const std::vector<T>& people, int charID) {
  const auto person = std::ranges::find(people, charID, CharID());
  return person == people.end() ? nullptr : &*person;
}

// Keeps the existing entry if the id is already in the list. Callers use the result to dispatch an
// event only after a real change.
template <class T>
bool addPerson(std::vector<T>& people, const T& person) {
  if (findPerson(people, CharID()(person))) return false;
  people.push_back(person);
  return true;
}

template <class T>
bool removePerson(std::vector<T>& people, int charID) {
  const auto person = std::ranges::find(people, charID, CharID());
  if (person == people.end()) return false;
  people.erase(person);
  return true;
}

template <class T, class Match>
Ref<T> findFirst(const std::vector<Ref<T>>& list, Match match) {
  const auto found = std::ranges::find_if(list, match);
  return found == list.end() ? nullptr : *found;
}

// Adds numbers from the server, whose sum may be too large for an int.
int sum(int a, int b) { return toInt(double(a) + b); }

// Adds to a currency, or to a stack in the inventory.
void addAmount(Character& player, const Record<ItemRef>& item, int qty) {
  // Removals arrive here as negative amounts: a stack of 5 and a qty of -2 leave 3. If there is no
  // stack, a negative amount has no effect, because only positive ones create a stack. The item
  // must not be null.
  Inventory& inventory = player.inventory();
  if (const Counter* counter = findCounter(*item))
    counter->setAmount(player, sum(counter->amountOf(player), qty));
  else if (const Ref<ItemData> stack = inventory.getItem(item->id(), item->itemType()))
    stack->setQty(sum(stack->qty(), qty));
  else if (qty > 0)
    inventory.insertItem(item, qty);
}

bool haveCommonType(const std::vector<GameModifier>& some,
                    const std::vector<GameModifier>& others) {
  // Compares only the types of the modifiers, not their values. If either list is empty, there is
  // no match.
  const auto common =
      std::ranges::find_first_of(some, others, {}, &GameModifier::type, &GameModifier::type);
  return common != some.end();
}

}  // namespace

Character::Character(int id, std::string name)
    : name_(std::move(name)),
      energy_(this, energyRefill),
      tokens_(this, tokenRefill),
      tickets_(this, ticketRefill),
      bossTickets_(this, bossTicketRefill),
      id_(id),
      videoOffers_(std::make_shared<VideoOffers>()) {}

Character::~Character() = default;

Character* Character::current() { return currentPlayer().get(); }
void Character::setCurrent(Character* player) { currentPlayer() = player; }

int Character::getLevelBPs(int level) { return toInt(levelBPs(level)); }

// Can raise several levels at once. With 2300 points, a player at level 1 passes the thresholds
// 1075 and 2225 and stops at level 3, because level 4 needs 3475.
void Character::setBps(int bps) {
  // Stored before the levels rise, so that code reacting to a new level already reads the new
  // points.
  bps_ = bps;
  // Fewer battle points never lower the level.
  while (bps >= levelBPs(level() + 1)) setLevel(level() + 1);
  dispatch(CharacterEvent::BPS_CHANGE);
}

void Character::setSpinMilliseconds(double milliseconds) {
  spinClock_.set(milliseconds);
  dispatch(CharacterEvent::SPIN_MILLISECONDS_CHANGE);
}

int Character::getItemQty(const Record<ItemRef>& item) const {
  if (!item) return 0;

  const int id = item->id();
  const int type = item->itemType();
  // Pets and equipment are counted by their entries with this id, whereas currencies and stacks
  // store their amount as a number.
  if (type == ItemRef::ITEM_TYPE_PET)
    return static_cast<int>(std::ranges::count(pets_, id, &PetData::itemID));
  if (type == ItemRef::ITEM_TYPE_EQUIPMENT)
    return static_cast<int>(std::ranges::count(equipment_, id, &EquipmentData::itemID));
  if (const Counter* counter = findCounter(*item)) return counter->amountOf(*this);

  const Ref<ItemData> stack = inventory_.getItem(id, type);
  return stack ? stack->qty() : 0;
}

void Character::setItemQty(const Record<ItemRef>& item, int qty) {
  if (!item) return;

  // At most one of these places holds the item.
  for (const Ref<EquipmentData>& piece : equipment_)
    if (piece->is(*item)) piece->setQty(qty);
  // Sets an absolute amount, unlike addItem(), which adds to the old one.
  if (const Counter* counter = findCounter(*item)) counter->setAmount(*this, qty);
  if (const Ref<ItemData> stack = inventory_.getItem(item->id(), item->itemType()))
    stack->setQty(qty);

  dispatch(CharacterEvent::INVENTORY_CHANGE);
}

void Character::addItem(const Ref<ItemData>& item) {
  if (!item) return;  // the item isn't in any catalogue

  const Record<ItemRef>& record = item->itemRef();
  const bool isPet = record->itemType() == ItemRef::ITEM_TYPE_PET;
  const bool isEquipment = record->itemType() == ItemRef::ITEM_TYPE_EQUIPMENT;
  // The item type alone isn't enough, because a plain ItemData can also refer to a pet or a piece
  // of equipment. Only the derived classes can be stored in the lists below.
  auto* pet = dynamic_cast<PetData*>(item.get());
  auto* piece = dynamic_cast<EquipmentData*>(item.get());

  if (pet && isPet) {
    addPet(pet);
  } else if (piece) {
    equipment_.push_back(piece);
    dispatchEquipmentChange();
  } else if (isPet || isEquipment) {
    // Plain ItemData objects of these two types end up here, including those that removeItem()
    // creates. Nothing has changed, so this returns before the event is dispatched.
    reportError(record->name() + " isn't a pet or a piece of equipment that a player can own");
    return;
  } else {
    addAmount(*this, record, item->qty());
  }
  dispatch(CharacterEvent::INVENTORY_CHANGE);
}

void Character::addItems(const ItemList& items) {
  // Each item dispatches its own events, so ten stacks cause ten INVENTORY_CHANGE events.
  for (const Ref<ItemData>& item : items) addItem(item);
}

void Character::removeItem(const ItemData& item) {
  // Negated as a double, because the smallest int has no positive counterpart and negating it
  // would overflow.
  const int negativeQty = toInt(-double(item.qty()));
  addItem(make<ItemData>(item.itemRef(), negativeQty));
}

bool Character::canAddItem(const Record<ItemRef>& item, int count) const {
  const bool isPet = item && item->itemType() == ItemRef::ITEM_TYPE_PET;
  if (!isPet) return true;  // only pets have a limit

  // If the maximum is 3 and the player has 2 of this pet, one more is allowed, but two more are
  // not.
  return getItemQty(item) + count <= VariableBook::petDuplicateMax();
}

// The uid identifies one pet of the player, while several pets can share the catalogue id that
// getPetByID() takes. That method returns the first of them.
Ref<PetData> Character::getPet(int uid) const {
  return findFirst(pets_, [=](const auto& pet) { return pet->uid() == uid; });
}
Ref<PetData> Character::getPetByID(int petId) const {
  return findFirst(pets_, [=](const auto& pet) { return pet->petID() == petId; });
}
Ref<PetData> Character::getEquippedPet(int equipmentUID) const {
  return findFirst(pets_, [=](const auto& pet) { return pet->hasEquipment(equipmentUID); });
}

void Character::addPet(const Ref<PetData>& pet) {
  // The pet has to be in the list before recordGrowth() runs, so that its power level is updated
  // along with the others.
  pets_.push_back(pet);
  recordGrowth(pet);
  dispatch(CharacterEvent::PET_CHANGE);
}

void Character::recordGrowth(const Ref<PetData>& pet) {
  // A pet is fully fused if there is no next step: at fusion 5, this is the case when the
  // catalogue has no fusion 6.
  const bool fullyFused = !pet->petRef()->getFusionRef(pet->fusion() + 1);
  if (fullyFused) addMaxFusionPet(pet->petID());

  // This comes after the fusion check, so fully fused pets are recorded even while there is no
  // collection.
  if (!petCollection_) return;
  const bool collectionHasGrown = petCollection_->checkPet(pet);
  if (!collectionHasGrown) return;
  // Growth of the collection can change the power of all pets, not just of the one that was
  // checked.
  for (const Ref<PetData>& each : pets_) each->updatePowerLevel();
}

PetCollection* Character::petCollection() const { return petCollection_; }
void Character::setPetCollection(const Ref<PetCollection>& collection) {
  petCollection_ = collection;
}

void Character::addMaxFusionPet(int petId) {
  // Each id is kept once. With duplicates, futureShardDust() would count the same shards twice.
  if (!std::ranges::count(maxFusionPets_, petId)) maxFusionPets_.push_back(petId);
}

int Character::futureShardDust() const {
  double dust = 0;
  // Don't count the shards of other pets, which still need them for their fusions.
  for (int id : maxFusionPets_) {
    const Record<PetRef> pet = PetBook::lookup(id);
    if (!pet || !pet->rarityRef()) continue;

    // A pet's shards have the same id as the pet. If there are no such shards in the catalogue,
    // getItemQty() gets null and returns 0. With 12 shards at 5 dust and 3 shards at 10 dust, the
    // total is 90.
    const double shards = getItemQty(ShardBook::lookup(id));
    dust += shards * pet->rarityRef()->fusionDust();
  }
  return toInt(dust);
}

Ref<EquipmentData> Character::getEquipment(int uid) const {
  return EquipmentData::getEquipmentFromList(equipment_, uid);
}

void Character::removeEquipment(int uid, bool notify) {
  const auto piece = std::ranges::find(equipment_, uid, &EquipmentData::uid);
  if (piece == equipment_.end()) return;
  equipment_.erase(piece);
  // If `notify` is false, listeners don't learn of the removal, so the caller has to tell them if
  // needed. An unknown uid causes no event either way.
  if (notify) dispatchEquipmentChange();
}

// Teams are indexed by their id, so gaps have to be filled with empty teams.
bool Character::putTeam(const Ref<PetTeam>& team) {
  if (team->id() < 0 || team->id() >= maxTeams) {
    reportError("A team with the invalid id " + std::to_string(team->id()) + " was left out");
    return false;
  }
  // With two teams and the new id 4, this adds empty teams 2, 3 and 4, and the last of them is
  // then replaced. Each filler gets its own index as its id.
  while (std::ssize(teams_) <= team->id())
    teams_.push_back(make<PetTeam>(std::ssize(teams_), "", std::vector<int>()));
  teams_[team->id()] = team;
  return true;
}

Ref<PetTeam> Character::getTeam(int kind) {
  // An empty team that putTeam() added to fill a gap counts as existing, so it is returned as it
  // is and no default team is created.
  if (kind >= 0 && kind < std::ssize(teams_)) return teams_[kind];
  const Ref<PetTeam> team = PetTeam::createDefault(kind);
  // Looking up a team can therefore dispatch TEAM_MAX_CHANGE. If the id is refused, the caller
  // still gets a team, but the character doesn't keep it.
  addTeam(team);
  return team;
}

void Character::addTeam(const Ref<PetTeam>& team) {
  if (putTeam(team)) dispatch(CharacterEvent::TEAM_MAX_CHANGE);
}

Ref<PetTeam> Character::getTeamForBattleType(int battleType) {
  return getTeam(BattleKind::of(battleType).team);
}

PetList Character::getTeamList(int kind) { return getTeam(kind)->getPets(*this); }

// Applies the team in the answer, if any. It has just been saved, or changed by the server.
void Character::checkAutoAssignPet(const ServerObject& answer) {
  if (!answer.has(EsConstants::TEAM_ID)) return;

  const Ref<PetTeam> team = getTeam(answer.getInteger(EsConstants::TEAM_ID));
  // Changes the existing team instead of replacing it, so code that already holds a reference sees
  // the new pets.
  team->setPetUIDs(answer.getIntegers(EsConstants::TEAM_PET_UIDS));
  dispatch(CharacterEvent::TEAM_CHANGE);
}

void Character::setQuestlinesFromEsObject(const ServerObject& object) {
  // A message without this list leaves the known questlines alone, while an empty list removes
  // them.
  if (object.has(EsConstants::QUESTLINE_QUESTLINES))
    questlines_ = readList(object, EsConstants::QUESTLINE_QUESTLINES, QuestlineData::fromEsObject);
}

std::shared_ptr<QuestlineData> Character::getQuestlineDataByQuestlineID(int id) const {
  const auto found = std::ranges::find(questlines_, id, &QuestlineData::id);
  return found == questlines_.end() ? nullptr : *found;
}

TutorialRailManager* Character::railManager() const { return railManager_; }

void Character::onAchievements(DALCEvent& message) {
  for (const ServerObject& achievement : message.esob.getObjects(EsConstants::ACHIEVEMENTS_UPDATED))
    achievements_->updateAchievementProgress(*AchievementData::fromEsObject(achievement));
}

std::vector<Record<TimedModifierData>> Character::getTimedModifiersWithMatchingModifiers(
    const std::vector<GameModifier>& modifiers) const {
  TimedModifiers found;
  // Each entry is added at most once, even if several of its modifiers match, and the order of
  // timedModifiers_ is kept.
  for (const Record<TimedModifierData>& data : timedModifiers_)
    if (haveCommonType(data->timedModifierRef()->modifiers(), modifiers)) found.push_back(data);
  return found;
}

void Character::setElementalBoosts(std::vector<ElementalBoostData> boosts) {
  std::erase_if(boosts, [](const ElementalBoostData& boost) { return boost.isExpired(); });
  std::ranges::stable_sort(boosts, [](const ElementalBoostData& a, const ElementalBoostData& b) {
    // compareExpire() gives a three-way result, but the sort needs to know whether `a` comes
    // strictly first. Equal boosts must yield false, and they then keep their order.
    return ElementalBoostData::compareExpire(a, b) < 0;
  });
  elementalBoosts_ = std::move(boosts);
}

void Character::setGuildData(std::shared_ptr<GuildData> guild,
                             std::shared_ptr<GuildPlayerData> member) {
  guildData_ = std::move(guild);
  guildPlayerData_ = std::move(member);
  // The buildings belong to the guild. They are cleared before the event, so that listeners don't
  // find those of a guild the player has left.
  if (!guildData_) guildBuildings_.clear();
  dispatch(CharacterEvent::GUILD_CHANGE);
}

Ref<GuildBuildingData> Character::getGuildBuildingData(int type) {
  const auto known = guildBuildings_.find(type);
  if (known != guildBuildings_.end()) return known->second;

  const Record<GuildBuildingRef> building = GuildBuildingBook::lookup(type);  // never null
  // Buildings without upgrades have no data, so callers must expect null.
  if (!building->canUpgrade()) return nullptr;

  // Create the data on first use, and keep it until the player leaves the guild.
  const auto data = make<GuildBuildingData>(building);
  guildBuildings_[type] = data;
  return data;
}

Ref<FriendData> Character::getFriendData(int charID) const {
  const auto* found = findPerson(friends_, charID);
  return found ? *found : nullptr;
}

void Character::addFriendData(const Ref<FriendData>& data) {
  // A friend who is already in the list causes neither an event nor a request to the server.
  if (!addPerson(friends_, data)) return;
  dispatch(CharacterEvent::FRIEND_CHANGE);
  FriendDALC::doCheckFriendsAchievements();
}

void Character::removeFriendData(int charID) {
  if (removePerson(friends_, charID)) dispatch(CharacterEvent::FRIEND_CHANGE);
}

void Character::setFriendOnline(int charID, bool online) {
  const Ref<FriendData> data = getFriendData(charID);
  if (!data) return;
  data->setOnline(online);
  dispatch(CharacterEvent::FRIEND_CHANGE);
}

void Character::addRequestData(const RequestData& request) {
  if (addPerson(requests_, request)) dispatch(CharacterEvent::REQUEST_CHANGE);
}
void Character::removeRequestData(int charID) {
  if (removePerson(requests_, charID)) dispatch(CharacterEvent::REQUEST_CHANGE);
}

// A result other than null means that the player ignores this person. The pointer is only valid
// until the list of ignored people changes.
const ChatData* Character::getChatData(int charID) const {
  return findPerson(chatIgnores_, charID);
}
void Character::addChatData(const ChatData& entry) {
  if (addPerson(chatIgnores_, entry)) dispatch(CharacterEvent::CHAT_CHANGE);
}
void Character::removeChatData(int charID) {
  if (removePerson(chatIgnores_, charID)) dispatch(CharacterEvent::CHAT_CHANGE);
}

Ref<Conversation> Character::getConversation(int charID) const {
  const auto* found = findPerson(conversations_, charID);
  return found ? *found : nullptr;
}
// Doesn't look for an existing conversation with the same person. conversationWith() does so
// first, and thus avoids a second one.
Ref<Conversation> Character::addConversation(const Ref<Conversation>& conversation) {
  return conversations_.emplace_back(conversation);
}
Ref<Conversation> Character::conversationWith(int charID, const std::string& name) {
  const Ref<Conversation> known = getConversation(charID);
  return known ? known : addConversation(make<Conversation>(charID, name));
}

void Character::checkVIP(const ServerObject& answer) {
  // Many answers can be passed in here, as those without VIP experience change nothing. If it is
  // present, the level is read from the same answer.
  if (!answer.has(EsConstants::CHARACTER_VIP_EXPERIENCE)) return;
  vipCurrentExperience_ = answer.getInteger(EsConstants::CHARACTER_VIP_EXPERIENCE);
  vipLevel_ = answer.getInteger(EsConstants::CHARACTER_VIP_LEVEL);
  CharacterEvent event(CharacterEvent::VIP_LEVEL);
  // The event carries the level and is dispatched even if only the experience has changed, so
  // listeners that celebrate a new level have to compare it with the old one.
  event.level = vipLevel_;
  dispatch(event);
}
