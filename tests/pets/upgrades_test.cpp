/*
 * Checks when a pet may be fused or summoned and how a roster sorts pets. Each test logs in,
 * changes shards or gold where it needs to, and then asks the rule functions or a new PetRoster.
 * Prices are looked up rather than written down, and several tests try one unit below the price
 * and then the price itself.
 */
#include "model/pet/PetRoster.h"
#include "model/pet/PetUpgrades.h"
#include "model/rarity/RarityBook.h"
#include "tests/pets/LocalAccounts.h"
#include "tests/pets/VeteranPets.h"

using namespace PetUpgrades;
using testing::ElementsAre;

namespace {

// The rules for upgrading pets, with the veteran's pets as examples.
class Upgrades : public LocalAccounts {
 protected:
  Upgrades() { logIn("veteran@local.test"); }

  static void removeAllItems() {
    for (const Ref<ItemData>& stack : player().inventory().items()) stack->setQty(0);
  }
  static std::vector<std::string> names(const PetRoster::Kinds& kinds) {
    std::vector<std::string> names;
    for (const Record<PetRef>& kind : kinds) names.push_back(kind->name());
    return names;
  }
};

TEST_F(Upgrades, FusionCostsPriceOfNextRarity) {
  // A fusion is priced by the rarity one ID above the pet's own.
  const Record<RarityRef> nextRarity =
      RarityBook::lookupByID(pet(GLIMMOTH)->petRef()->rarityID() + 1);

  const Fusion next = nextFusion(*pet(GLIMMOTH)).value();

  EXPECT_EQ(next.shards, nextRarity->shards());
  EXPECT_EQ(next.gold, nextRarity->fusionGold());
}

TEST_F(Upgrades, FusionAddsStar) {
  constexpr int starsOfGlimmoth = 1;

  EXPECT_EQ(nextFusion(*pet(GLIMMOTH))->stars, starsOfGlimmoth + 1);
}

TEST_F(Upgrades, FusionReportsMissingShardsBeforeMissingGold) {
  const Fusion price = nextFusion(*pet(GLIMMOTH)).value();

  // Both are one short here, so the answer shows which check comes first.
  setShards(GLIMMOTH, price.shards - 1);
  player().setGold(price.gold - 1);
  EXPECT_EQ(lackForFusion(player(), *pet(GLIMMOTH)), Lack::items);

  setShards(GLIMMOTH, price.shards);
  EXPECT_EQ(lackForFusion(player(), *pet(GLIMMOTH)), Lack::gold);

  player().setGold(price.gold);
  EXPECT_EQ(lackForFusion(player(), *pet(GLIMMOTH)), Lack::nothing);
}

// The game also points out a fusion for which the player still needs gold.
TEST_F(Upgrades, FusionIsPointedOutOnceThereAreEnoughShards) {
  const int price = nextFusion(*pet(GLIMMOTH))->shards;
  player().setGold(0);

  setShards(GLIMMOTH, price - 1);
  EXPECT_FALSE(mayFuse(player(), *pet(GLIMMOTH)));

  setShards(GLIMMOTH, price);
  EXPECT_TRUE(mayFuse(player(), *pet(GLIMMOTH)));
}

TEST_F(Upgrades, FullyGrownPetCannotBeImproved) {
  // With this many shards, a shortage can't be the reason for the refusal.
  setShards(WARHOOF, 99999);

  EXPECT_FALSE(nextFusion(*pet(WARHOOF)));
  EXPECT_FALSE(mayImprove(player(), *PetBook::lookup(WARHOOF)));
}

TEST_F(Upgrades, RosterListsSummonablePetsByRarity) {
  setShards(DUSKSTAG, 80);

  const PetRoster roster(player());

  EXPECT_THAT(names(roster.summonable), ElementsAre("Duskstag", "Duneblade", "Gloomgill"));
}

TEST_F(Upgrades, RosterListsMissingPetsByProgress) {
  // One shard below the cost is the most progress a pet can have while it is still missing.
  setShards(ORCHIDRA, summonCost(*PetBook::lookup(ORCHIDRA)) - 1);

  const PetRoster roster(player());

  // Stops before front() could read an empty list. First place also proves nothing in a list of
  // one.
  ASSERT_GT(roster.missing.size(), 1u);
  EXPECT_EQ(roster.missing.front()->name(), "Orchidra");
}

TEST_F(Upgrades, RosterListsOwnedPetsByPower) {
  const PetRoster roster(player());

  // With std::greater, equal power levels pass: 300, 300, 200 counts as sorted.
  EXPECT_TRUE(std::ranges::is_sorted(roster.owned, std::greater(), &PetData::powerlevel));
}

// The player doesn't have Gloomgill yet.
TEST_F(Upgrades, NewPetIsPointedOutWithEnoughShardsForItsFirstFusion) {
  // PetData made from the book entry alone has no fusions yet, so this is the first price.
  const int price = nextFusion(PetData(PetBook::lookup(GLOOMGILL)))->shards;
  removeAllItems();  // so no other pet can be improved

  setShards(GLOOMGILL, price - 1);
  EXPECT_FALSE(PetRoster::canImproveAny(player()));

  setShards(GLOOMGILL, price);
  EXPECT_TRUE(PetRoster::canImproveAny(player()));
}

}  // namespace
