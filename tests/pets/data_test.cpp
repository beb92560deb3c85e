/*
 * Checks that the local server's XML data is complete and consistent, and that its newcomer and
 * veteran accounts fit this data. The PetFiles tests share books that are loaded once, and many of
 * them walk the visible pets, so that a failure can name the pet concerned. The LocalAccounts
 * tests log in first and compare the player's pets, equipment, gems and teams with the records
 * they refer to. Two helpers flatten worn pieces and filled sockets into lists, so that a test can
 * insist on a list with entries before it looks at them.
 */
#include "model/assets/AssetURL.h"
#include "model/audio/SoundBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetRankBook.h"
#include "model/pet/PetRoster.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/pet/PetTeam.h"
#include "model/starLevel/StarLevelBook.h"
#include "tests/LocalData.h"
#include "tests/pets/LocalAccounts.h"

using testing::Ge;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

// Checks the data files of the local server.
class PetFiles : public testing::Test {
 protected:
  // Runs once before the first test of the suite. The warnings are copied last, because a book
  // loaded after the copy could add warnings that LoadWithoutWarnings would miss.
  static void SetUpTestSuite() {
    LocalData::loadItems();
    SoundBook::init();
    PetRankBook::init();
    PetCollectionBook::init();
    SkillBook::checkUse();
    warnings = Project::WARNINGS;
  }

  // Returns the pets that players can get.
  static std::vector<Record<PetRef>> collectiblePets() {
    std::vector<Record<PetRef>> pets;
    // A record may be null, so it is tested before visible() is called through it.
    for (const Record<PetRef>& pet : PetBook::records())
      if (pet && pet->visible()) pets.push_back(pet);
    return pets;
  }

  // Maps each collectible pet to its petTypeRef() and counts the matches, so hidden pets don't
  // count.
  static int countPetsOf(const Record<PetTypeRef>& element) {
    return int(std::ranges::count(collectiblePets(), element, &PetRef::petTypeRef));
  }

  // Static, because SetUpTestSuite() fills it before a fixture object exists.
  static inline std::vector<std::string> warnings;  // found while loading the files
};

TEST_F(PetFiles, LoadWithoutWarnings) { EXPECT_THAT(warnings, IsEmpty()); }

TEST_F(PetFiles, SkillsUseExistingSounds) {
  for (const std::string& sound : LocalData::values("SkillBook", "//@sound"))
    EXPECT_TRUE(SoundBook::lookup(sound))
        << "SkillBook.xml: SoundBook.xml has no sound=\"" << sound << "\"";
}

TEST_F(PetFiles, SkillsUseExistingBuffs) {
  // Links are compared without regard to case, so buffLink="Burn" would match link="burn".
  const std::vector<std::string> buffs = LocalData::values("SkillBook", "//buff/@link");

  for (const std::string& link : LocalData::values("SkillBook", "//@buffLink"))
    EXPECT_THAT(buffs, testing::Contains(testing::StrCaseEq(link)))
        << "SkillBook.xml: no buff has the link of buffLink=\"" << link << "\"";
}

TEST_F(PetFiles, PetsHaveDifferentIds) {
  const auto idsInFile = LocalData::values("PetBook", "//pet[@visible='true']/@id");

  // Compares the loaded pets with the entries in the file. If pets with the same id share one
  // record, the loaded list is shorter: ten entries with one repeated id would leave nine pets.
  EXPECT_THAT(collectiblePets(), SizeIs(idsInFile.size()));
}

TEST_F(PetFiles, CollectiblePetsCanBeFoundAndEquipped) {
  for (const Record<PetRef>& pet : collectiblePets()) {
    SCOPED_TRACE(pet->name());
    EXPECT_TRUE(pet->petTypeRef());
    EXPECT_THAT(pet->shardLocators(), Not(IsEmpty()));
    // The literal is unsigned because SizeIs() compares it with an unsigned size.
    EXPECT_THAT(pet->equipmentSubtypes(), SizeIs(Ge(4u)));
  }
}

// Each fusion raises the rarity by one.
TEST_F(PetFiles, CollectiblePetsCanBeFusedUpToHighestRarity) {
  constexpr int highestRarity = 6, highestLevel = 60;

  for (const Record<PetRef>& pet : collectiblePets()) {
    SCOPED_TRACE(pet->name());
    // Must be an ASSERT, since the next line dereferences the rarity. It ends the test at the
    // first pet without one.
    ASSERT_TRUE(pet->rarityRef());
    // A pet with rarity 2 must have 4 fusions, and one with rarity 0 must have 6, as both sums are
    // 6.
    EXPECT_EQ(pet->rarityRef()->id() + pet->getFusionCount(), highestRarity);
    EXPECT_EQ(pet->getLastFusionRef()->maxLevel(), highestLevel);
  }
}

TEST_F(PetFiles, CollectiblePetsHaveThreeSkills) {
  for (const Record<PetRef>& pet : collectiblePets()) {
    SCOPED_TRACE(pet->name());
    // Skill slots count from 1, not from 0.
    for (int slot = 1; slot <= 3; ++slot) {
      const Record<PetSkillRef> skill = pet->getSkillRef(slot);
      ASSERT_TRUE(skill) << slot;
      EXPECT_TRUE(skill->skillRef()) << skill->name() << " is missing in SkillBook.xml";
    }
  }
}

TEST_F(PetFiles, CollectiblePetsNeedSeveralItemsForEachTraining) {
  for (const Record<PetRef>& pet : collectiblePets()) {
    SCOPED_TRACE(pet->name());
    // Starts at 1 because tier 0 is the state before the first training, which needs no items.
    for (int tier = 1; tier <= PetTrainingRef::MAX_TRAINING; ++tier) {
      ASSERT_TRUE(pet->getTrainingRef(tier)) << "PetBook.xml: <training> has no rank " << tier;
      EXPECT_THAT(pet->getTrainingRef(tier)->getRequiredItems(), SizeIs(Ge(2u))) << tier;
    }
  }
}

TEST_F(PetFiles, CollectiblePetsHaveItemThatRaisesTheirRank) {
  // getRankItem() takes a pet and not its record, so each record is wrapped in a temporary pet.
  for (const Record<PetRef>& pet : collectiblePets())
    EXPECT_TRUE(PetRankBook::getRankItem(*make<PetData>(pet))) << pet->name();
}

// A rank requires a number of pets of the same element.
TEST_F(PetFiles, ThereAreEnoughPetsForEachCollectionRank) {
  // The limit is the number of different collectible pets of the rank's element. A rank that asks
  // for 10 fails if there are only 9.
  for (const Record<PetCollectionRef>& collection : PetCollectionBook::records())
    for (const Record<PetCollectionRankRef>& rank : collection->ranks())
      EXPECT_LE(rank->count(), countPetsOf(rank->pets().type)) << rank->name();
}

// Rarer pets may keep their look.
TEST_F(PetFiles, MostCommonPetsLookDifferentAfterEachTraining) {
  constexpr int lowestRarity = 0;
  // Compares paths, not image contents: two files with the same picture count as different.
  const auto picture = [](const Record<PetRef>& pet, int tier) {
    return pet->getTrainingRef(tier)->display().getThumbnailAsset().path;
  };

  for (const Record<PetRef>& pet : collectiblePets()) {
    if (pet->rarityRef()->id() > lowestRarity) continue;
    // Compares each tier with the one before it, beginning with tier 1 against tier 0. Tiers that
    // aren't neighbours may share a picture.
    for (int tier = 1; tier <= PetTrainingRef::MAX_TRAINING; ++tier)
      EXPECT_NE(picture(pet, tier), picture(pet, tier - 1)) << pet->name();
  }
}

TEST_F(PetFiles, PicturesExist) {
  LocalData::expectPictures("PetBook", "//training/rank/@icon", AssetURL::PET_ICON);
  LocalData::expectPictures("PetBook", "//training/rank/@asset", AssetURL::PET_SWF);
  LocalData::expectPictures("PetBook", "//training/rank/@thumbnail", AssetURL::PET_THUMBNAIL);
  // The self:: conditions limit the search to icons of skills and buffs. A plain //@icon would
  // also find the icons of training ranks, which are checked as PET_ICON above.
  LocalData::expectPictures("PetBook,SkillBook", "//*[self::skill or self::buff]/@icon",
                            AssetURL::ABILITY_ICON);
  LocalData::expectPictures("SkillBook", "//*[self::fx or self::indicator]/@asset",
                            AssetURL::FX_SWF);
  LocalData::expectPictures("PetCollectionBook", "//collection/@icon", AssetURL::COLLECTION_ICON);
}

TEST_F(LocalAccounts, NewcomerStartsWithThreePetsInTeam) {
  const Ref<Character> newcomer = logIn("newcomer@local.test");

  EXPECT_THAT(newcomer->pets(), SizeIs(3));
  EXPECT_THAT(newcomer->getTeamList(PetTeam::TYPE_ATTACK), SizeIs(3));
  EXPECT_EQ(newcomer->starLevelData()->level(), 1);
}

// The tutorial's first battle needs two skills for each pet, the second one with a cooldown.
TEST_F(LocalAccounts, NewcomerPetsHaveSkillsForTutorial) {
  const Ref<Character> newcomer = logIn("newcomer@local.test");
  constexpr int secondSkill = 2;

  // Without this check, an account without pets would skip the loop and pass.
  ASSERT_THAT(newcomer->pets(), Not(IsEmpty()));
  for (const Ref<PetData>& pet : newcomer->pets()) {
    const Record<PetSkillRef> skill = pet->petRef()->getSkillRef(secondSkill);
    // The lock depends on the player's own pet, while the cooldown comes from the shared skill
    // record.
    EXPECT_FALSE(pet->skillIsLocked(secondSkill)) << pet->name();
    EXPECT_GT(skill->skillRef()->cooldown(), 0) << pet->name();
  }
}

TEST_F(LocalAccounts, VeteranStillHasRewardsAndPetsToCollect) {
  const Ref<Character> veteran = logIn("veteran@local.test");
  const PetRoster roster(*veteran);

  // A star level above the last claimed one leaves a reward to collect, for example level 5 with
  // level 4 claimed.
  EXPECT_GT(veteran->starLevelData()->level(), veteran->lastStarLevelClaimed());
  EXPECT_THAT(roster.summonable, Not(IsEmpty()));
  EXPECT_THAT(roster.missing, Not(IsEmpty()));
}

TEST_F(LocalAccounts, VeteranPetsHaveValidUpgrades) {
  const Ref<Character> veteran = logIn("veteran@local.test");

  ASSERT_THAT(veteran->pets(), Not(IsEmpty()));
  for (const Ref<PetData>& pet : veteran->pets()) {
    SCOPED_TRACE(pet->name());
    EXPECT_TRUE(pet->fusionRef());
    EXPECT_TRUE(pet->trainingRef());
    EXPECT_TRUE(pet->rankRef());
    EXPECT_LE(pet->level(), pet->getMaxLevel());
    EXPECT_LE(pet->level(), veteran->starLevelData()->maxPetLevel());
    // Level and experience describe the same progress, so the level must be the one that the
    // experience yields under the pet's own maximum.
    EXPECT_EQ(pet->level(), PetRef::getLevelFromExp(pet->exp(), pet->getMaxLevel()));
    // The collection's level for this pet must not lag behind the pet that the player owns.
    EXPECT_LE(pet->level(), veteran->petCollection()->getPetLevel(pet->petID()));
  }
}

// A piece with the place where it was found, so that the place can be compared with what the
// piece's record says.
struct WornPiece {
  Ref<PetData> pet;
  int slot;
  Ref<EquipmentData> piece;
};

// Tries each slot index below typeSize for each pet and leaves out empty slots, so `piece` is
// never null in the result.
std::vector<WornPiece> wornPieces(const Character& player) {
  std::vector<WornPiece> worn;
  for (const Ref<PetData>& pet : player.pets())
    for (int slot = 0; slot < EquipmentRef::typeSize; ++slot)
      if (const Ref<EquipmentData> piece = pet->getEquipmentSlot(slot))
        worn.push_back({pet, slot, piece});
  return worn;
}

TEST_F(LocalAccounts, VeteranEquipmentFitsItsPetsAndSlots) {
  // The character returned by logIn() lives until the end of this statement, which covers the
  // whole call of wornPieces().
  const std::vector<WornPiece> worn = wornPieces(*logIn("veteran@local.test"));

  ASSERT_THAT(worn, Not(IsEmpty()));
  for (const auto& [pet, slot, piece] : worn) {
    const EquipmentRef& kind = *piece->equipmentRef();
    // The type of a piece is also the index of its slot, so a piece in slot 2 must have type 2.
    EXPECT_EQ(kind.equipmentType(), slot) << kind.name();
    EXPECT_TRUE(pet->petRef()->allowEquipmentSubtype(kind.equipmentSubtype())) << kind.name();
    EXPECT_LE(piece->quality(), kind.maxQuality()) << kind.name();
  }
}

struct SocketWithGem {
  Record<GemSubtypeRef> subtype;  // the kind of gem that fits
  Record<GemRef> gem;
};

// Looks at all equipment of the player, worn or not. The same index reads the gem from the piece
// and the accepted subtype from its record, so both must number the sockets alike.
std::vector<SocketWithGem> socketsWithGems(const Character& player) {
  std::vector<SocketWithGem> sockets;
  for (const Ref<EquipmentData>& piece : player.equipment())
    for (int socket = 0; socket < std::ssize(piece->gems()); ++socket)
      if (const Record<GemRef> gem = piece->getGem(socket))
        sockets.push_back({piece->equipmentRef()->getSubtypeSlot(socket), gem});
  return sockets;
}

TEST_F(LocalAccounts, VeteranGemsFitTheirSockets) {
  const std::vector<SocketWithGem> sockets = socketsWithGems(*logIn("veteran@local.test"));

  ASSERT_THAT(sockets, Not(IsEmpty()));
  for (const auto& [subtype, gem] : sockets) {
    ASSERT_TRUE(subtype) << gem->name();
    // A gem can have several subtypes, and one that matches the socket is enough.
    EXPECT_THAT(gem->subtypes(), testing::Contains(subtype)) << gem->name();
  }
}

TEST_F(LocalAccounts, VeteranHasTeamForEachKindOfBattle) {
  const Ref<Character> veteran = logIn("veteran@local.test");

  // Relies on consecutive numbers for the kinds of teams. A kind numbered above
  // TYPE_BOSS_PVP_ATTACK would need a new upper limit here.
  for (int kind = PetTeam::TYPE_ATTACK; kind <= PetTeam::TYPE_BOSS_PVP_ATTACK; ++kind)
    EXPECT_THAT(veteran->getTeamList(kind), SizeIs(Ge(3u))) << kind;
}

}  // namespace
