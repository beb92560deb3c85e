#include <gmock/gmock.h>

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "localserver/game/Record.h"
#include "model/assets/AssetURL.h"
#include "model/audio/SoundBook.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetRankBook.h"
#include "model/pet/PetRoster.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/pet/PetTeam.h"
#include "model/starLevel/StarLevelBook.h"
#include "runtime/net/Hash.h"
#include "tests/LocalData.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

TEST(PetFiles, ReferOnlyToExistingData) {
  LocalData::loadItems();
  SoundBook::init();
  PetRankBook::init();
  PetCollectionBook::init();
  SkillBook::checkUse();
  EXPECT_THAT(Project::WARNINGS, IsEmpty());

  for (const std::string& sound : LocalData::values("SkillBook", "//@sound"))
    EXPECT_TRUE(SoundBook::lookup(sound))
        << "SkillBook.xml: SoundBook.xml has no sound=\"" << sound << "\"";
  const auto buffs = LocalData::values("SkillBook", "//buff/@link");
  for (const std::string& link : LocalData::values("SkillBook", "//@buffLink"))
    EXPECT_THAT(buffs, testing::Contains(testing::StrCaseEq(link)))
        << "SkillBook.xml: no buff has the link of buffLink=\"" << link << "\"";

  std::vector<Record<PetRef>> pets;  // only pets that players can get
  for (const Record<PetRef>& pet : PetBook::records())
    if (pet && pet->visible()) pets.push_back(pet);
  EXPECT_EQ(pets.size(), LocalData::values("PetBook", "//pet[@visible='true']/@id").size())
      << "some pets have the same id";
  for (const Record<PetRef>& pet : pets) {
    SCOPED_TRACE(pet->name());
    ASSERT_TRUE(pet->petTypeRef() && pet->rarityRef());
    EXPECT_THAT(pet->equipmentSubtypes(), SizeIs(testing::Ge(4u)));
    EXPECT_THAT(pet->shardLocators(), SizeIs(testing::Ge(1u)));
    EXPECT_EQ(pet->getFusionCount(), 6 - pet->rarityRef()->id());
    EXPECT_EQ(pet->getLastFusionRef()->maxLevel(), 60);
    for (int skill = 1; skill <= 3; ++skill)
      EXPECT_TRUE(pet->getSkillRef(skill) && pet->getSkillRef(skill)->skillRef()) << skill;
    for (int tier = 1; tier <= PetTrainingRef::MAX_TRAINING; ++tier) {
      ASSERT_TRUE(pet->getTrainingRef(tier)) << "its training needs rank " << tier;
      EXPECT_THAT(pet->getTrainingRef(tier)->getRequiredItems(), SizeIs(testing::Ge(2u))) << tier;
    }
  }
  for (const Record<PetTypeRef>& type : PetTypeBook::types())
    if (type->visible()) {
      const auto pet =
          std::ranges::find_if(pets, [&](const auto& pet) { return pet->petTypeRef() == type; });
      EXPECT_TRUE(PetRankBook::getRankItem(*make<PetData>(*pet))) << type->name();
    }
  for (const Record<PetCollectionRef>& collection : PetCollectionBook::records())
    for (const Record<PetCollectionRankRef>& rank : collection->ranks()) {
      EXPECT_TRUE(rank->pets().type) << rank->name();
      EXPECT_LE(rank->count(),
                std::ranges::count_if(
                    pets, [&](const auto& pet) { return pet->petTypeRef() == rank->pets().type; }))
          << rank->name();
    }

  for (int id = 1; id <= 8; ++id)  // these pets look different after each training
    for (int tier = 1; tier <= PetTrainingRef::MAX_TRAINING; ++tier)
      EXPECT_NE(PetBook::lookup(id)->getTrainingRef(tier)->display().getThumbnailAsset().path,
                PetBook::lookup(id)->getTrainingRef(tier - 1)->display().getThumbnailAsset().path);

  LocalData::expectPictures("PetBook", "//training/rank/@icon", AssetURL::PET_ICON);
  LocalData::expectPictures("PetBook", "//training/rank/@asset", AssetURL::PET_SWF);
  LocalData::expectPictures("PetBook", "//training/rank/@thumbnail", AssetURL::PET_THUMBNAIL);
  LocalData::expectPictures("PetBook,SkillBook", "//*[self::skill or self::buff]/@icon",
                            AssetURL::ABILITY_ICON);
  LocalData::expectPictures("SkillBook", "//*[self::fx or self::indicator]/@asset",
                            AssetURL::FX_SWF);
  LocalData::expectPictures("PetCollectionBook", "//collection/@icon", AssetURL::COLLECTION_ICON);
}

// Reads the local server's accounts in the same way as a client that logs in.
class LocalAccounts : public testing::Test {
 protected:
  LocalAccounts() {
    server = make<localserver::Server>(localserver::Settings::isolated());
    Catalogues::build(
        localserver::toServerObject({{std::string(EsConstants::XMLS), server->data.batch()}}));
    DataAccess::transport = [](const ServerObject&) {};
  }
  ~LocalAccounts() override {
    DataAccess::transport = ServerPlugin::send;
    Character::setCurrent(nullptr);
  }

  Ref<Character> logIn(const std::string& email) {
    localserver::Player* account =
        server->accounts.find(email, md5("pets" + server->settings.hashSalt));
    EXPECT_TRUE(account);
    Project::WARNINGS.clear();
    const auto player = Character::fromEsObject(
        localserver::toServerObject(localserver::playerRecord(*server, *account)));
    Character::setCurrent(player);
    EXPECT_THAT(Project::WARNINGS, IsEmpty());
    return player;
  }

  Ref<localserver::Server> server;
};

TEST_F(LocalAccounts, NewcomerHasStartingPetsAndTeam) {
  const auto player = logIn("newcomer@local.test");
  std::vector<int> pets;
  for (const Ref<PetData>& pet : player->pets()) pets.push_back(pet->petID());
  EXPECT_THAT(pets, testing::ElementsAre(1, 2, 4));
  EXPECT_THAT(player->getTeamList(PetTeam::TYPE_ATTACK), SizeIs(3));
  EXPECT_EQ(player->starLevelData()->level(), 1);
  // The tutorial's first battle needs two skills for each pet, the second one with a cooldown.
  for (const Ref<PetData>& pet : player->pets()) {
    EXPECT_FALSE(pet->skillIsLocked(2)) << pet->name();
    EXPECT_GT(pet->petRef()->getSkillRef(2)->skillRef()->cooldown(), 0) << pet->name();
  }
}

TEST_F(LocalAccounts, VeteranHasValidPetsEquipmentAndTeams) {
  const auto player = logIn("veteran@local.test");
  EXPECT_GT(player->starLevelData()->level(), player->lastStarLevelClaimed());
  const PetRoster roster(*player);
  EXPECT_EQ(roster.owned.size(), 35u);
  EXPECT_EQ(roster.summonable.size(), 2u);
  EXPECT_GE(roster.missing.size(), 3u);
  for (const Ref<PetData>& pet : player->pets()) {
    SCOPED_TRACE(pet->name());
    EXPECT_TRUE(pet->fusionRef() && pet->trainingRef() && pet->rankRef());
    EXPECT_LE(pet->level(), std::min(pet->getMaxLevel(), player->starLevelData()->maxPetLevel()));
    EXPECT_EQ(PetRef::getLevelFromExp(pet->exp(), pet->getMaxLevel()), pet->level());
    EXPECT_GE(player->petCollection()->getPetLevel(pet->petID()), pet->level());
    // Each piece of equipment is in the right slot and fits the pet.
    for (int slot = 0; slot < EquipmentRef::typeSize; ++slot)
      if (const Ref<EquipmentData> piece = pet->getEquipmentSlot(slot)) {
        EXPECT_EQ(piece->equipmentRef()->equipmentType(), slot);
        EXPECT_TRUE(
            pet->petRef()->allowEquipmentSubtype(piece->equipmentRef()->equipmentSubtype()));
        EXPECT_LE(piece->quality(), piece->equipmentRef()->maxQuality());
        EXPECT_THAT(piece->gems(), SizeIs(testing::Le(piece->equipmentRef()->slots().size())));
        for (std::size_t socket = 0; socket < piece->gems().size(); ++socket)
          EXPECT_THAT(piece->getGem(socket)->subtypes(),
                      testing::Contains(piece->equipmentRef()->getSubtypeSlot(socket)));
      }
  }
  std::vector<std::size_t> sizes;
  for (int kind = PetTeam::TYPE_ATTACK; kind <= PetTeam::TYPE_BOSS_PVP_ATTACK; ++kind)
    sizes.push_back(player->getTeamList(kind).size());
  EXPECT_THAT(sizes, testing::ElementsAre(4, 4, 4, 4, 4, 4, 3, 3));  // a titan takes one slot
}

}  // namespace
