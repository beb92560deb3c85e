/*
 * Tests the record of a player: levels, refills of energy and tickets, items, pets, teams, friends
 * and the reading of server answers. The Player fixture loads small books from XML, records
 * requests in sent and writes the player's events into heard, where eventsOf() picks them up. Time
 * passes only through Loop::step() and Loop::skip(), so countdowns can be checked to the
 * millisecond. Tests based on Login usually look at a second character, which
 * Character::fromEsObject() builds from a changed loginAnswer(). The books must be loaded before
 * anything is looked up in them.
 */
#include "model/character/Character.h"

#include <gmock/gmock.h>

#include "dalcs/AchievementDALC.h"
#include "dalcs/FriendDALC.h"
#include "model/achievements/Achievements.h"
#include "model/battle/BattleType.h"
#include "model/character/CharProfileData.h"
#include "model/chat/ChatData.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/ShardBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/rarity/RarityBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Errors.h"
#include "tests/Load.h"
#include "tests/pets/Answer.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// This must equal energyCooldown in the XML that Player loads, as ENERGY_MAX must equal energyMax
// and TEAM_SIZE petTeamSize.
constexpr double COOLDOWN = 120'000;  // milliseconds until the next point of energy
constexpr int ENERGY_MAX = 10, TEAM_SIZE = 4;
enum { GOLD = 1, ENERGY = 5, DUST = 10 };  // currencies
// Only the first pet has a rarity and fusions in the PetBook below, so tests about fusion and dust
// need that one.
enum { FUSIBLE_PET = 1, OTHER_PET = 2 };
enum { GOLD_POTION = 1, GOLD_AND_EXP_POTION = 2 };

// Counts the errors that the game reports while this object exists.
class ReportedErrors {
 public:
  ReportedErrors() {
    // The handler keeps a pointer to this object, so the destructor has to replace it before the
    // counter disappears.
    catchErrors([this](const std::exception&) { ++count; });
  }
  ~ReportedErrors() { catchErrors({}); }

  int count = 0;
};

// Each test gets a new player and freshly loaded books, but the transport, the current character
// and the list of sent requests are static and outlive a test.
class Player : public testing::Test {
 protected:
  Player() {
    load<VariableBook>("VariableBook.xml", R"(<x><variables><energyMax>10</energyMax>
      <energyCooldown>120000</energyCooldown><ticketMax>1</ticketMax><ticketCooldown>1000</ticketCooldown>
      <bossTicketMax>2</bossTicketMax><petTeamSize>4</petTeamSize><petDuplicateMax>2</petDuplicateMax>
      </variables></x>)");
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='1star' fusionDust='3'/></raritys></x>");
    load<CurrencyBook>("CurrencyBook.xml", R"(<x><currencies><currency id="1" name="Gold"/>
      <currency id="5" name="Energy"/><currency id="10" name="Dust"/></currencies></x>)");
    load<EquipmentBook>("EquipmentBook.xml", "<x><items><item id='1' name='Edge'/></items></x>");
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" rarity="1star"><fusions>
      <fusion id="0"/><fusion id="1"/></fusions></pet><pet id="2" name="b"/></pets></x>)");
    load<TimedModifierBook>("TimedModifierBook.xml", R"(<x>
      <timedmodifier id="1" name="a"><modifiers><modifier type="goldMult"/></modifiers></timedmodifier>
      <timedmodifier id="2" name="b"><modifiers><modifier type="expMult"/><modifier type="goldMult"/></modifiers></timedmodifier></x>)");
    load<ElementalBoostBook>("ElementalBoostBook.xml",
                             "<x><boosts><boost id='1' name='a'/></boosts></x>");
    load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="1" maxPetLevel="20"/>
      <starLevel id="2" minStars="10" maxPetLevel="30"/></x>)");
    // Shards are looked up by the id of their pet. Unlike the books above, this one is given no
    // XML of its own.
    ShardBook::init();
    // Requests end up in a list instead of going to a server. The lambda needs no capture, because
    // the list is static.
    DataAccess::transport = [](const ServerObject& request) { sent.push_back(request); };
    player->on(event::change, nullptr, Handler([this] { heard += "change "; }));
    // Only the types listed here, and the general change above, show up in eventsOf(). A test that
    // expects another event has to add its type first. The handler copies the type, because the
    // loop variable is gone when an event arrives.
    for (Name type :
         {CharacterEvent::LEVEL_CHANGE, CharacterEvent::BPS_CHANGE, CharacterEvent::ENERGY_CHANGE,
          CharacterEvent::ENERGY_MILLISECONDS_CHANGE, CharacterEvent::TICKET_CHANGE,
          CharacterEvent::PET_CHANGE, CharacterEvent::EQUIPMENT_CHANGE,
          CharacterEvent::INVENTORY_CHANGE, CharacterEvent::TEAM_CHANGE,
          CharacterEvent::TEAM_MAX_CHANGE, CharacterEvent::FRIEND_CHANGE})
      player->on(type, nullptr, Handler([=, this] { heard += type.text() + std::string(" "); }));
  }
  ~Player() override {
    // The transport is global, so without this line later tests in the same process would still
    // write their requests into the list.
    DataAccess::transport = ServerPlugin::send;
    Character::setCurrent(nullptr);
  }

  // Returns the events that the player's record dispatches during a change.
  template <class F>
  std::string eventsOf(F change) {
    // Events from the preparation of a test are dropped here, so the result covers only the change
    // itself. It is empty if nothing was dispatched, and pop_back() must not be called on an empty
    // string.
    heard.clear();
    change();
    if (!heard.empty()) heard.pop_back();  // the space after the last event
    return heard;
  }
  static Ref<ItemData> currency(int id, int qty) {
    return make<ItemData>(CurrencyBook::lookup(id), qty);
  }
  // The id selects the kind of pet, while the uid tells two pets of the same kind apart. The level
  // isn't set, so it has the default of PetState.
  static Ref<PetData> pet(int id, int uid, int fusion = 0) {
    return make<PetData>(PetBook::lookup(id), PetState{.uid = uid, .fusion = fusion});
  }
  static std::shared_ptr<const TimedModifierData> potion(int id) {
    constexpr double millisecondsLeft = 60'000;
    return std::make_shared<const TimedModifierData>(TimedModifierBook::lookup(id),
                                                     millisecondsLeft);
  }
  // Returns the player's potions with this effect.
  auto potionsWith(int effect) const {
    // Only the type is filled in, so the search goes by the kind of effect and not by its
    // strength.
    const GameModifier modifier{.type = effect};
    return player->getTimedModifiersWithMatchingModifiers({modifier});
  }
  // Every sword has the uid 6, so a test that needs two pieces of equipment can't take both from
  // here.
  static Ref<EquipmentData> newSword() {
    constexpr int uid = 6, quality = 1;
    return make<EquipmentData>(EquipmentBook::lookup(1), uid, quality);
  }
  static Ref<PetCollection> emptyCollection() {
    const PetCollection::BestValues none;
    return make<PetCollection>(none, none, none);
  }

  // The server's clock is negative until the next point of energy is available.
  void refillIn(double milliseconds) { player->setEnergyMilliseconds(-milliseconds); }
  // Undoes the change of sign in refillIn(): a clock of -120'500 means that 120'500 milliseconds
  // are left.
  double millisecondsUntilRefill() const { return -player->energyMilliseconds(); }

  // The list isn't emptied between tests. A test that counts requests must clear it first, as
  // AreListedOnce does.
  static inline std::vector<ServerObject> sent;  // requests
  Ref<Character> player = make<Character>(7, "Rowan");
  std::string heard;
};

TEST_F(Player, LevelsRequireMoreAndMoreBattlePoints) {
  // Levels 0 and 1 cost nothing. The step from 1 to 2 takes 1075 points and the next one 2225 -
  // 1075 = 1150.
  const std::pair<int, int> table[] = {{0, 0},    {1, 0},    {2, 1075},
                                       {3, 2225}, {6, 6375}, {100, 4391475}};

  for (const auto& [level, points] : table)
    EXPECT_EQ(Character::getLevelBPs(level), points) << level;
}

TEST_F(Player, BattlePointsRaiseEachLevel) {
  // The 2225 points lead from level 0 to level 3 in a single call, yet listeners hear of every
  // level passed, and of the points only after the last one.
  EXPECT_EQ(eventsOf([&] { player->setBps(Character::getLevelBPs(3)); }),
            "LEVEL_CHANGE LEVEL_CHANGE LEVEL_CHANGE BPS_CHANGE");

  EXPECT_EQ(player->level(), 3);
}

TEST_F(Player, KeepsLevelIfBattlePointsFall) {
  player->setBps(Character::getLevelBPs(3));

  // Level 3 needs 2225 points. Losing all of them doesn't take the level back, so levels can't be
  // recomputed from the points alone.
  player->setBps(0);

  EXPECT_EQ(player->level(), 3);
}

TEST_F(Player, StopsAtLastLevelWhoseBattlePointsFitIntoInteger) {
  // The climb has to end although the points still rise. It would go wrong if the points for a
  // further level overflowed and looked small enough to be reached.
  player->setBps(std::numeric_limits<int>::max());

  EXPECT_EQ(player->level(), 800);
}

TEST_F(Player, RefillsEnergyWhenCountdownEnds) {
  player->setEnergy(5);
  refillIn(65'000);

  // These milliseconds contain only 64 whole seconds, so one of the 65 is still to be counted. The
  // next step completes it.
  Loop::step(64'999);
  EXPECT_EQ(player->energy(), 5);

  Loop::step(1);
  EXPECT_EQ(player->energy(), 6);
}

// Energy comes up to a second early, because the countdown has only whole seconds. The player then
// waits longer for the next point.
TEST_F(Player, WaitsLongerAfterEarlyRefill) {
  constexpr double early = 500;  // milliseconds
  player->setEnergy(5);
  refillIn(10'000 + early);

  // The 10'500 milliseconds hold ten whole seconds, so the point arrives after 10'000. The
  // remaining 500 are added to the next wait, which becomes 120'500, so coming early doesn't speed
  // up refills in the long run.
  Loop::step(10'000);

  EXPECT_EQ(player->energy(), 5 + 1);
  EXPECT_NEAR(millisecondsUntilRefill(), COOLDOWN + early, 1e-6);
}

// The game isn't running while the computer sleeps, but catches up afterwards.
TEST_F(Player, RefillsEnergyWhileComputerSleeps) {
  player->setEnergy(2);
  refillIn(COOLDOWN / 2);

  // The first point is due after 60'000 of the 600'000 milliseconds, and others follow at 180'000,
  // 300'000, 420'000 and 540'000. That makes five, and 2 + 5 stays below the maximum of 10, which
  // would otherwise hide a wrong count.
  Loop::skip(5 * COOLDOWN);
  Loop::step(0);

  EXPECT_EQ(player->energy(), 2 + 5);
}

TEST_F(Player, ContinuesCountdownWhileComputerSleeps) {
  refillIn(65'000);

  Loop::skip(30'000);
  // A step of zero length lets the game notice the time that was skipped without adding any.
  Loop::step(0);

  EXPECT_NEAR(player->energySeconds(), 65 - 30, 1);
}

TEST_F(Player, CatchesUpWithOverdueRefills) {
  player->setEnergy(5);

  // The clock becomes +300'000. Points were due 300'000, 180'000 and 60'000 milliseconds ago,
  // which makes three, and the next one follows in 60'000.
  refillIn(-2.5 * COOLDOWN);  // the first refill was due 2.5 cooldowns ago

  EXPECT_EQ(player->energy(), 5 + 3);  // the first one, and two more since then
  EXPECT_DOUBLE_EQ(millisecondsUntilRefill(), COOLDOWN / 2);
}

TEST_F(Player, RefillsEnergyAtOnceIfLessThanOneSecondIsLeft) {
  player->setEnergy(5);

  // 800 milliseconds contain no whole second, so there is nothing to count down. The point comes
  // during this call, and the 800 are added to the next wait, which becomes 120'800.
  refillIn(800);

  EXPECT_EQ(player->energy(), 5 + 1);
  EXPECT_DOUBLE_EQ(millisecondsUntilRefill(), 800 + COOLDOWN);
}

TEST_F(Player, HasNoCountdownWithFullEnergy) {
  player->setEnergy(ENERGY_MAX);
  // The clock says that a refill is overdue, but with full energy neither this nor the two
  // cooldowns below may add a point or dispatch an event.
  refillIn(-5);

  EXPECT_EQ(eventsOf([&] { Loop::step(COOLDOWN * 2); }), "");
  EXPECT_EQ(player->energy(), ENERGY_MAX);
}

TEST_F(Player, ReportsRefillBeforeNewCountdown) {
  player->setEnergy(9);

  // A clock of 0 means that the refill is due, so the energy rises from 9 to 10 within this call.
  // A listener that reacts to the countdown already finds the new energy.
  EXPECT_EQ(eventsOf([&] { player->setEnergyMilliseconds(0); }),
            "ENERGY_CHANGE ENERGY_MILLISECONDS_CHANGE ENERGY_MILLISECONDS_CHANGE");
}

TEST_F(Player, DoesNotRefillEnergyBoughtAboveMaximum) {
  player->setEnergy(ENERGY_MAX - 1);
  refillIn(COOLDOWN);
  // The countdown started at 9 points, and the purchase lifts the energy to 14 while it runs. When
  // it ends, the energy must neither grow to 15 nor be cut to 10.
  player->setEnergy(ENERGY_MAX + 4);

  const std::string events = eventsOf([&] { Loop::step(2 * COOLDOWN); });

  EXPECT_EQ(player->energy(), ENERGY_MAX + 4);
  // The clock may still report changes here: ENERGY_MILLISECONDS_CHANGE doesn't contain the text
  // ENERGY_CHANGE.
  EXPECT_THAT(events, testing::Not(testing::HasSubstr("ENERGY_CHANGE")));
}

TEST_F(Player, ReportsBossTicketsLikeTickets) {
  // Both kinds of tickets share one event, so a listener has to read both values to learn which
  // has changed.
  EXPECT_EQ(eventsOf([&] { player->setBossTickets(1); }), "TICKET_CHANGE");
}

TEST_F(Player, RefillsBossTicketsSeparatelyFromTickets) {
  constexpr double untilRefill = 2000;  // milliseconds
  player->setBossTickets(0);
  player->setBossTicketMilliseconds(-untilRefill);  // negative, like the clock of the energy

  // One boss ticket is due after these two whole seconds. The ordinary tickets stay at 0, because
  // their clock is a separate one.
  Loop::step(untilRefill);

  EXPECT_EQ(player->bossTickets(), 1);
  EXPECT_EQ(player->tickets(), 0);
}

// Gold has no event of its own, only the general "change".
TEST_F(Player, ReportsNewItemsByKind) {
  player->setPetCollection(emptyCollection());

  // Every kind ends with INVENTORY_CHANGE, and the more specific event comes first. A listener for
  // the whole inventory therefore needs only the last one.
  EXPECT_EQ(eventsOf([&] { player->addItem(currency(GOLD, 3)); }), "change INVENTORY_CHANGE");
  EXPECT_EQ(eventsOf([&] { player->addItem(pet(FUSIBLE_PET, 5)); }), "PET_CHANGE INVENTORY_CHANGE");
  EXPECT_EQ(eventsOf([&] { player->addItem(newSword()); }), "EQUIPMENT_CHANGE INVENTORY_CHANGE");
}

TEST_F(Player, RecordsNewPetInCollection) {
  player->setPetCollection(emptyCollection());

  player->addItem(pet(FUSIBLE_PET, 5));

  // pet() sets no level, so the 1 is the level that a new pet has by default.
  EXPECT_EQ(player->petCollection()->getPetLevel(FUSIBLE_PET), 1);
}

TEST_F(Player, LosesNothingWithoutStackOfItem) {
  // Without a stack the quantity stays at 0 and doesn't become -5. This differs from the next
  // test, where a stack exists.
  player->removeItem(*currency(DUST, 5));

  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(DUST)), 0);
}

TEST_F(Player, CanOweItems) {
  player->addItem(currency(DUST, 50));

  // An existing stack may fall below zero: 50 - 70 leaves -20. The debt is kept and not cut off at
  // 0.
  player->removeItem(*currency(DUST, 70));

  EXPECT_EQ(player->getItemQty(CurrencyBook::lookup(DUST)), 50 - 70);
}

TEST_F(Player, KeepsEnergyAsCurrency) {
  const Record<ItemRef> energy = CurrencyBook::lookup(ENERGY);

  player->addItem(currency(ENERGY, 2));
  EXPECT_EQ(player->energy(), 2);

  // Energy has two ways in, as an item and as a property, but only one value. Setting the quantity
  // replaces the 2 points, so the result is 9 and not 11.
  player->setItemQty(energy, 9);
  EXPECT_EQ(player->energy(), 9);
  EXPECT_EQ(player->getItemQty(energy), 9);
}

TEST_F(Player, ReportsNewQuantityOfEnergy) {
  const Record<ItemRef> energy = CurrencyBook::lookup(ENERGY);

  EXPECT_EQ(eventsOf([&] { player->setItemQty(energy, 9); }), "ENERGY_CHANGE INVENTORY_CHANGE");
}

TEST_F(Player, IgnoresUnknownItems) {
  // A null item counts as one that the player doesn't have. Adding it does nothing, and not even
  // INVENTORY_CHANGE is dispatched.
  EXPECT_EQ(player->getItemQty(nullptr), 0);
  EXPECT_EQ(eventsOf([&] { player->addItem(nullptr); }), "");
}

// A pet needs data of its own, such as its level.
TEST_F(Player, ReportsErrorInsteadOfAddingPetAsOrdinaryItem) {
  ReportedErrors errors;

  // This is a plain ItemData although it refers to a pet, so it has no uid, level or fusion. The
  // error goes to the handler and the call returns normally, without a new pet.
  player->addItem(make<ItemData>(PetBook::lookup(FUSIBLE_PET)));

  EXPECT_EQ(errors.count, 1);
  EXPECT_THAT(player->pets(), IsEmpty());
}

TEST_F(Player, RemovesEquipmentByUid) {
  const Ref<EquipmentData> sword = newSword();
  player->addItem(sword);

  constexpr int unknown = 99;
  // A uid that nobody has leaves the list as it was.
  player->removeEquipment(unknown);
  EXPECT_THAT(player->equipment(), ElementsAre(sword));

  player->removeEquipment(sword->uid());
  EXPECT_THAT(player->equipment(), IsEmpty());
}

// removeItem() is only for items without a uid.
TEST_F(Player, ReportsErrorInsteadOfRemovingEquipmentAsOrdinaryItem) {
  const Ref<EquipmentData> sword = newSword();
  player->addItem(sword);
  ReportedErrors errors;

  // The equipment is passed as an ordinary item, but it is still recognized. The call reports the
  // error and the sword stays.
  player->removeItem(*sword);

  EXPECT_EQ(errors.count, 1);
  EXPECT_THAT(player->equipment(), ElementsAre(sword));
}

// The variable petDuplicateMax allows two.
TEST_F(Player, CanOwnTwoPetsOfSameKind) {
  const Record<PetRef> kind = PetBook::lookup(FUSIBLE_PET);
  player->addPet(pet(FUSIBLE_PET, 5));
  // One pet of the kind is below the limit of 2, so another fits. The second one reaches the
  // limit. The quantity of a kind of pet is the number of pets owned.
  EXPECT_TRUE(player->canAddItem(kind));

  player->addPet(pet(FUSIBLE_PET, 6));
  EXPECT_FALSE(player->canAddItem(kind));
  EXPECT_EQ(player->getItemQty(kind), 2);
}

TEST_F(Player, FindsFirstPetOfKind) {
  player->addPet(pet(FUSIBLE_PET, 5));
  player->addPet(pet(FUSIBLE_PET, 6));

  // getPetByID() takes the kind and returns the pet that was added first. getPet() takes a uid
  // instead, and 7 belongs to no pet here.
  EXPECT_EQ(player->getPetByID(FUSIBLE_PET)->uid(), 5);
  EXPECT_FALSE(player->getPet(7));
}

// A fully fused pet has no use for its shards, so the player can turn them into dust.
TEST_F(Player, GetsSameDustForShardsWithSecondFullyFusedPet) {
  // The numbers follow from the XML: the rarity of this pet gives 3 dust, and its highest fusion
  // is 1. Four shards are worth 4 * 3 = 12, and the second pet must not double that to 24.
  constexpr int shards = 4, dustPerShard = 3, lastFusion = 1;
  player->addItem(make<ItemData>(ShardBook::lookup(FUSIBLE_PET), shards));

  player->addPet(pet(FUSIBLE_PET, 1, lastFusion));
  EXPECT_EQ(player->futureShardDust(), shards * dustPerShard);

  player->addPet(pet(FUSIBLE_PET, 2, lastFusion));
  EXPECT_EQ(player->futureShardDust(), shards * dustPerShard);
}

TEST_F(Player, GetsNoDustForShardsThatPetStillNeeds) {
  player->addItem(make<ItemData>(ShardBook::lookup(FUSIBLE_PET), 4));

  // Its fusion is 0 and the last one is 1, so the shards are still of use and count for no dust.
  player->addPet(pet(FUSIBLE_PET, 5));

  EXPECT_EQ(player->futureShardDust(), 0);
}

// Teams are numbered from 0. The gap before a new team is filled with teams without slots.
TEST_F(Player, CreatesMissingTeams) {
  // Asking for a team has a side effect: it creates the teams 0 to 7, but reports the new number
  // only once.
  EXPECT_EQ(eventsOf([&] { player->getTeam(7); }), "TEAM_MAX_CHANGE");

  EXPECT_THAT(player->teams(), SizeIs(7 + 1));
  EXPECT_THAT(player->getTeam(7)->petUIDs(), SizeIs(TEAM_SIZE));
  // This reads the list directly, because getTeam() can itself change teams.
  EXPECT_THAT(player->teams()[6]->petUIDs(), IsEmpty());
}

TEST_F(Player, ReportsAbsurdTeamNumberInsteadOfCreatingTeams) {
  ReportedErrors errors;

  // The number fits into an int, so only a limit on the number of teams can stop this. The caller
  // gets a team that isn't in the player's list.
  const Ref<PetTeam> team = player->getTeam(2'000'000'000);

  EXPECT_EQ(errors.count, 1);
  EXPECT_THAT(player->teams(), IsEmpty());
  EXPECT_TRUE(team) << "callers still need a team";
}

TEST_F(Player, ReportsNegativeTeamNumber) {
  ReportedErrors errors;

  // A negative number would point before the start of the list, so it is reported just like one
  // that is too large.
  const Ref<PetTeam> team = player->getTeam(-1);

  EXPECT_EQ(errors.count, 1);
  EXPECT_TRUE(team) << "callers still need a team";
}

TEST_F(Player, HasOwnTeamsForSomeTypesOfBattle) {
  constexpr int unknownType = 99;
  const std::pair<int, int> teams[] = {{BattleType::TYPE_BOSS_PVP, PetTeam::TYPE_BOSS_PVP_ATTACK},
                                       {BattleType::TYPE_ARENA_GUILD, PetTeam::TYPE_ARENA_GUILD},
                                       {BattleType::TYPE_BATTLEFIELD, PetTeam::TYPE_ATTACK},
                                       {unknownType, PetTeam::TYPE_ATTACK}};

  // Battles without a team of their own, including unknown types, use the attack team. Both sides
  // ask the same player, so they have to return the same object.
  for (const auto& [battle, team] : teams)
    EXPECT_EQ(player->getTeamForBattleType(battle), player->getTeam(team)) << battle;
}

TEST_F(Player, NumbersTeamsBeyondLargestInteger) {
  // Names count from 1 while teams count from 0, so the name needs 2147483647 + 1. That doesn't
  // fit into an int, and the sum has to be formed in a wider type.
  EXPECT_EQ(PetTeam::createDefault(2147483647)->name(), "Team 2147483648");
}

// The answer that brings a new pet can also put it into a team.
TEST_F(Player, NewPetJoinsTeamChosenByServer) {
  constexpr int team = 2, emptySlot = 0;
  const Ref<PetData> newPet = pet(FUSIBLE_PET, 5);
  player->addPet(newPet);

  // The answer names pets only by uid, which is why the pet is added first. The uid 0 marks an
  // empty slot and is left out of getTeamList().
  player->checkAutoAssignPet(ServerObject()
                                 .setInteger(TEAM_ID, team)
                                 .setIntegers(TEAM_PET_UIDS, {emptySlot, newPet->uid()}));

  EXPECT_THAT(player->getTeamList(team), ElementsAre(newPet));
}

TEST_F(Player, NewPetJoinsNoTeamIfServerChoosesNone) {
  // Most answers concern no team, so missing fields are normal here and must not cause an error.
  const ServerObject answerWithoutTeam;

  EXPECT_EQ(eventsOf([&] { player->checkAutoAssignPet(answerWithoutTeam); }), "");
}

class Friends : public Player {
 protected:
  static constexpr int FERN = 3;

  // The friend starts offline, so that going online is a real change. The tests keep this
  // reference to see what the player does with the object.
  const Ref<FriendData> fern = FriendData::fromEsObject(ServerObject()
                                                            .setInteger(FRIEND_CHARID, FERN)
                                                            .setString(FRIEND_NAME, "Fern")
                                                            .setString(CHARACTER_PLAYER_ID, "K3")
                                                            .setInteger(FRIEND_LEVEL, 2)
                                                            .setInteger(GUILD_ID, 0)
                                                            .setBoolean(FRIEND_ONLINE, false));
};

TEST_F(Friends, AreListedOnce) {
  sent.clear();

  EXPECT_EQ(eventsOf([&] { player->addFriendData(fern); }), "FRIEND_CHANGE");
  EXPECT_EQ(eventsOf([&] { player->addFriendData(fern); }), "");

  // The second call finds the id in the list, so it causes neither an event nor a request.
  EXPECT_THAT(sent, SizeIs(1));
}

TEST_F(Friends, ReportWhenTheyComeOnline) {
  player->addFriendData(fern);
  constexpr int stranger = 4;

  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(stranger, true); }), "");
  EXPECT_EQ(eventsOf([&] { player->setFriendOnline(FERN, true); }), "FRIEND_CHANGE");

  // The player's list holds this very object and not a copy, so the change is visible through the
  // test's own reference.
  EXPECT_TRUE(fern->online());
}

TEST_F(Friends, CanBeRemoved) {
  player->addFriendData(fern);

  EXPECT_EQ(eventsOf([&] { player->removeFriendData(FERN); }), "FRIEND_CHANGE");

  EXPECT_FALSE(player->getFriendData(FERN));
}

TEST_F(Player, IgnoresEachChatterOnce) {
  player->addChatData({3, "Fern", ""});
  player->addChatData({3, "Fern again", ""});

  EXPECT_THAT(player->chatIgnores(), SizeIs(1));
  // Chatters are told apart by id. The first entry wins, so a later name for the same id is
  // ignored.
  EXPECT_EQ(player->getChatData(3)->name, "Fern");
}

TEST_F(Player, KeepsActiveElementalBoostsWithLatestEndFirst) {
  // The time is read once and shared by all boosts. The exact comparisons below would fail if each
  // boost asked the clock again.
  const double now = ServerPlugin::getDate();
  const auto endingIn = [=](double seconds) {
    return ElementalBoostData(ElementalBoostBook::lookup(1), now + seconds * 1000);
  };

  // The boost that ended five seconds ago is dropped. The others are sorted, so the one with 60
  // seconds left moves before the one with 10.
  player->setElementalBoosts({endingIn(10), endingIn(-5), endingIn(60)});

  ASSERT_THAT(player->elementalBoosts(), SizeIs(2));
  EXPECT_EQ(player->elementalBoosts()[0].expiration(), now + 60'000);
  EXPECT_EQ(player->elementalBoosts()[1].expiration(), now + 10'000);
}

TEST_F(Player, FindsPotionsByTheirEffect) {
  const auto forGold = potion(GOLD_POTION), forBoth = potion(GOLD_AND_EXP_POTION);
  player->setTimedModifiers({forGold, forBoth});

  // The second potion has both effects and is found by either. One matching modifier is enough,
  // and the potions keep their order.
  EXPECT_THAT(potionsWith(GameModifier::TYPE_GOLD_MULT), ElementsAre(forGold, forBoth));
  EXPECT_THAT(potionsWith(GameModifier::TYPE_EXP_MULT), ElementsAre(forBoth));
}

// Reads the answer to a login.
class Login : public Player {
 protected:
  static constexpr int ACHIEVEMENT = 1;

  // All numbers are 1, also the fusion, which is already the last one for FUSIBLE_PET. A test that
  // depends on it should set it itself. PET_EQUIPMENT_UIDS is optional and therefore missing.
  static ServerObject serverPet(int uid, int id) {
    ServerObject object;
    for (auto key :
         {PET_RANK, PET_FUSION, PET_TRAINING, PET_LEVEL, PET_EXP, PET_SKIN, PET_ATTACK_BONUS,
          PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
      object.setInteger(key, 1);
    return object.setInteger(PET_UID, uid)
        .setInteger(PET_ID, id)
        .setString(PET_NAME, "")
        .setIntegers(PET_SKILL_SLOTS, {});
  }
  static ServerObject serverEquipment(int uid) {
    return ServerObject()
        .setInteger(EQUIPMENT_ID, 1)
        .setInteger(EQUIPMENT_UID, uid)
        .setInteger(EQUIPMENT_QUALITY, 1)
        .setIntegers(EQUIPMENT_GEMS, {});
  }
  // The team's id doubles as the uid of its only pet, so team 0 has just an empty slot.
  static ServerObject serverTeam(int id) {
    return ServerObject()
        .setInteger(TEAM_ID, id)
        .setString(TEAM_NAME, "")
        .setIntegers(TEAM_PET_UIDS, {id});
  }
  static ServerObject guildMembership(int guildID) {
    return ServerObject()
        .setInteger(GUILD_ID, guildID)
        .setInteger(GUILD_RANK, 1)
        .setNumber(GUILD_RESOURCES_DONATED, 0)
        .setNumber(GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE, 0)
        .setNumber(GUILD_TREASURY_LAST_COLLECT, 0);
  }
  static ServerObject achievement(int rank) {
    return ServerObject()
        .setInteger(ACHIEVEMENT_ID, ACHIEVEMENT)
        .setInteger(ACHIEVEMENT_PROGRESS, 5)
        .setInteger(ACHIEVEMENT_RANK, rank);
  }
  // Plays the part of a server that reports progress without being asked. It can be called before
  // or after a login is read, and the last two tests of Login cover both.
  static void pushAchievement(int rank) {
    AchievementDALC::parse(ServerObject()
                               .setInteger(ACTION_TYPE, AchievementDALC::UPDATE_ACHIEVEMENT.code)
                               .setObjects(ACHIEVEMENTS_UPDATED, {achievement(rank)}));
  }
};

TEST_F(Login, ReadsIdAndLevels) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_ID, 12)
                                  .setInteger(CHARACTER_LEVEL, 7)
                                  .setInteger(CHARACTER_VIP_LEVEL, 3);

  const Ref<Character> read = Character::fromEsObject(answer);

  EXPECT_EQ(read->id(), 12);
  EXPECT_EQ(read->level(), 7);
  EXPECT_EQ(read->vipLevel(), 3);
}

TEST_F(Login, TurnsBattleSpeedIntoFactorForDurations) {
  const ServerObject twiceAsFast = loginAnswer().setInteger(CHARACTER_BATTLE_SPEED, 2);

  // Durations are multiplied by the factor, so twice the speed gives 0.5.
  EXPECT_EQ(Character::fromEsObject(twiceAsFast)->battleSpeed(), 1 / 2.0);
}

TEST_F(Login, ReadsDatesInUTC) {
  const ServerObject answer =
      loginAnswer().setString(CHARACTER_CREATE_TIME, "2016-03-21 14:05:09.0");

  EXPECT_EQ(Character::fromEsObject(answer)->createTime(),
            Util::parseDate("2016-03-21 14:05:09 UTC"));
}

TEST_F(Login, ReadsWarningsForStaff) {
  const ServerObject answer = loginAnswer().setStrings(SERVER_WARNINGS, {"low disk"});

  EXPECT_THAT(Character::fromEsObject(answer)->serverWarnings(), ElementsAre("low disk"));
}

TEST_F(Login, WithoutStarsLeadsToFirstStarLevel) {
  // The first star level asks for no stars, while the second asks for 10.
  EXPECT_EQ(Character::fromEsObject(loginAnswer())->starLevelData()->id(), 1);
}

TEST_F(Login, KeepsLevelFromServerEvenIfBattlePointsAreTooLow) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_BPS, Character::getLevelBPs(2))
                                  .setInteger(CHARACTER_LEVEL, 7);

  // The 1075 points are only enough for level 2, but reading a login must not correct the server's
  // level.
  EXPECT_EQ(Character::fromEsObject(answer)->level(), 7);
}

// The server's clock is negative until the next point of energy is available.
TEST_F(Login, StartsCountdownForEnergy) {
  constexpr int secondsLeft = 65;
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_ENERGY, 5)
                                  .setNumber(CHARACTER_ENERGY_MILLISECONDS, -secondsLeft * 1000);

  const Ref<Character> read = Character::fromEsObject(answer);

  EXPECT_NEAR(read->energySeconds(), secondsLeft, 1);
}

TEST_F(Login, RefillsBossTicketAtOnceIfItsClockIsMissing) {
  // Neither the clock nor the number of boss tickets is in the answer. The count goes from 0 to 1
  // and not to the maximum of 2, so a missing clock is worth a single ticket.
  EXPECT_EQ(Character::fromEsObject(loginAnswer())->bossTickets(), 1);
}

TEST_F(Login, SkipsPetsOfUnknownKind) {
  constexpr int unknownKind = 99;
  const ServerObject answer = loginAnswer().setObjects(
      CHARACTER_PETS, {serverPet(1, unknownKind), serverPet(2, FUSIBLE_PET)});

  const Ref<Character> read = Character::fromEsObject(answer);

  ASSERT_THAT(read->pets(), SizeIs(1));
  // The uid shows that the known pet survived. One unknown kind doesn't spoil the rest of the
  // list.
  EXPECT_EQ(read->pets()[0]->uid(), 2);
}

TEST_F(Login, GivesPetsTheirEquipment) {
  constexpr int sword = 12;
  // The pet carries only the uid of its sword. The sword itself is in the list of equipment, and
  // reading has to join the two.
  const ServerObject wearer = serverPet(1, FUSIBLE_PET).setIntegers(PET_EQUIPMENT_UIDS, {sword});
  const ServerObject answer = loginAnswer()
                                  .setObjects(CHARACTER_EQUIPMENT, {serverEquipment(sword)})
                                  .setObjects(CHARACTER_PETS, {wearer});

  const Ref<Character> read = Character::fromEsObject(answer);

  ASSERT_THAT(read->pets(), SizeIs(1));
  EXPECT_EQ(read->getEquippedPet(sword), read->pets()[0]);
}

TEST_F(Login, ListsEachKindOfFullyFusedPetOnce) {
  constexpr int lastFusion = 1;
  const ServerObject answer = loginAnswer().setObjects(
      CHARACTER_PETS, {serverPet(1, FUSIBLE_PET).setInteger(PET_FUSION, lastFusion),
                       serverPet(2, FUSIBLE_PET).setInteger(PET_FUSION, lastFusion)});

  // The result lists kinds and not uids, so two pets of kind 1 give a single entry.
  EXPECT_THAT(Character::fromEsObject(answer)->maxFusionPets(), ElementsAre(FUSIBLE_PET));
}

// The player may have six teams, but has saved only the first and the fourth.
TEST_F(Login, CreatesTeamsThatWereNeverSaved) {
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_TEAMS_MAX, 6)
                                  .setObjects(CHARACTER_TEAMS, {serverTeam(0), serverTeam(3)});

  const Ref<Character> read = Character::fromEsObject(answer);

  // The limit of six means the teams 0 to 5. The gaps get default names, counted from 1, and the
  // last team has four slots, unlike the gaps that getTeam() fills.
  ASSERT_THAT(read->teams(), SizeIs(6));
  EXPECT_EQ(read->teams()[2]->name(), "Team 3");
  EXPECT_THAT(read->teams()[5]->petUIDs(), SizeIs(TEAM_SIZE));
}

TEST_F(Login, ReadsGuildMembershipEvenIfGuildItselfIsMissing) {
  constexpr int guild = 4;

  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setObject(GUILD_PLAYER_OBJ, guildMembership(guild)));

  EXPECT_EQ(read->guildPlayerData()->guildID, guild);
  // Membership and guild come from separate fields, so code that finds the one can't assume the
  // other.
  EXPECT_FALSE(read->guildData());
}

TEST_F(Login, RejectsIncompleteRecord) {
  // The complete answer has to be accepted first. Otherwise the exceptions below could have
  // another cause than the removed field.
  ASSERT_TRUE(Character::fromEsObject(loginAnswer()));

  for (auto key : {CHARACTER_ID, CHARACTER_TEAMS_MAX, CHARACTER_PETS, STAR_LAST_LEVEL_CLAIMED,
                   PET_COLLECTION, CHARACTER_TICKET_MILLISECONDS, TUTORIAL_ALL_RAILS}) {
    // Each round starts from a complete answer, so exactly one field is missing at a time.
    ServerObject answer = loginAnswer();
    answer.remove(key);
    EXPECT_THROW(Character::fromEsObject(answer), std::exception) << key;
  }
}

TEST_F(Login, RejectsVipExperienceWithoutLevel) {
  // Both VIP fields may be absent, as in loginAnswer(), but experience makes the level a required
  // field.
  EXPECT_THROW(Character::fromEsObject(loginAnswer().setInteger(CHARACTER_VIP_EXPERIENCE, 1)),
               std::exception);
}

TEST_F(Login, ReplacesUnusableValues) {
  // The fields are present but useless, which is treated more gently than a missing field. A speed
  // of 0 would lead to a division by zero, and NaN makes ordinary comparisons of the clock false.
  const ServerObject answer = loginAnswer()
                                  .setInteger(CHARACTER_BATTLE_SPEED, 0)
                                  .setString(CHARACTER_CREATE_TIME, "yesterday")
                                  .setNumber(CHARACTER_ENERGY_MILLISECONDS, NAN);

  const Ref<Character> read = Character::fromEsObject(answer);

  EXPECT_EQ(read->battleSpeed(), 1);            // the usual speed
  EXPECT_TRUE(std::isnan(read->createTime()));  // no date
  EXPECT_EQ(read->energy(), ENERGY_MAX);        // the refill counts as overdue
}

TEST_F(Login, ReportsAbsurdNumberOfTeamsInsteadOfCreatingThem) {
  ReportedErrors errors;

  const Ref<Character> read =
      Character::fromEsObject(loginAnswer().setInteger(CHARACTER_TEAMS_MAX, 2'000'000'000));

  // The login still succeeds, but with a short list. Creating two billion teams would use up the
  // memory.
  EXPECT_GT(errors.count, 0);
  EXPECT_LT(read->teams().size(), 1000u);
}

TEST_F(Login, AppliesAchievementsThatArrivedEarlier) {
  constexpr int oldRank = 0, newRank = 1;
  // No character has been read yet, so the new rank has to wait. The login then brings the old
  // rank 0, and checkPending() must run after it, or the older value would remain.
  pushAchievement(newRank);

  const Ref<Character> read = Character::fromEsObject(
      loginAnswer().setObjects(CHARACTER_ACHIEVEMENTS, {achievement(oldRank)}));
  AchievementDALC::checkPending();  // called after each login

  EXPECT_EQ(read->achievements()->getAchievement(ACHIEVEMENT)->rank(), newRank);
}

TEST_F(Login, AppliesLaterAchievementsAtOnce) {
  constexpr int oldRank = 0, newRank = 2;
  const Ref<Character> read = Character::fromEsObject(
      loginAnswer().setObjects(CHARACTER_ACHIEVEMENTS, {achievement(oldRank)}));

  // The character exists by now, so no checkPending() is needed. Rank 2 can't be mistaken for the
  // rank 1 of the test above.
  pushAchievement(newRank);

  EXPECT_EQ(read->achievements()->getAchievement(ACHIEVEMENT)->rank(), newRank);
}

class Profiles : public Login {
 protected:
  static ServerObject shortProfile() {
    return ServerObject()
        .setInteger(CHARACTER_ID, 3)
        .setString(CHARACTER_NAME, "Fern")
        .setInteger(USER_PLATFORM, 2);
  }
  // Returns a profile that contains only the required fields.
  static ServerObject fullProfile() {
    // A guild ID of 0 means that the player has no guild, so the name of a guild isn't required
    // either.
    constexpr int noGuild = 0;
    return shortProfile()
        .setString(CHARACTER_PLAYER_ID, "K3")
        .setInteger(GUILD_ID, noGuild)
        .setString(CHARACTER_LAST_LOGIN, "2016-03-21 14:05:09")
        .setInteger(ZONE_STARS, 12)
        .setObjects(CHARACTER_PUBLIC_PETS, {});
  }
};

TEST_F(Profiles, OfOthersMayBeShort) {
  EXPECT_EQ(CharData::fromEsObject(shortProfile())->platform, 2);
  // An empty object gives null instead of an exception, so callers have to check the result.
  EXPECT_FALSE(CharData::fromEsObject({}));
}

TEST_F(Profiles, MayLackGuildAndEvent) {
  const CharProfileData profile = CharProfileData::fromEsObject(fullProfile());

  EXPECT_EQ(profile.zoneStars, 12);
  // A missing name is read as empty text, and missing information about an event as an empty
  // pointer or value that tests false.
  EXPECT_EQ(profile.guildName, "");
  EXPECT_FALSE(profile.pvpEventInfo);
}

TEST_F(Profiles, SkipPetsOfUnknownKind) {
  constexpr int unknownKind = 99;
  const ServerObject object = fullProfile().setObjects(
      CHARACTER_PUBLIC_PETS, {serverPet(1, unknownKind), serverPet(2, FUSIBLE_PET)});

  // The same rule as for a login holds here: the unknown pet is left out and the profile stays
  // usable.
  EXPECT_THAT(CharProfileData::fromEsObject(object).topPets, SizeIs(1));
}

}  // namespace
