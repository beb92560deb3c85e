#include <gmock/gmock.h>

#include "Project.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetRankBook.h"
#include "model/pet/PetShardLocatorRef.h"
#include "model/pet/PetTeam.h"
#include "model/pet/PetTypeBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/rarity/RarityBook.h"
#include "model/skill/SkillBook.h"
#include "model/variable/VariableBook.h"
#include "tests/Load.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Pet 3 has every attribute, and pet 5 has almost none.
class Pets : public testing::Test {
 protected:
  Pets() {
    load<RarityBook>("RarityBook.xml",
                     "<x><raritys><rarity link='common'/><rarity link='rare'/></raritys></x>");
    load<PetTypeBook>(
        "PetTypeBook.xml",
        "<x><types><type link='none'/><type link='tech'/><type link='dark'/></types></x>");
    load<SkillBook>("SkillBook.xml", "<x><skills><skill link='Bite'/></skills></x>");
    load<GemBook>("GemBook.xml", "<x/>");
    load<EquipmentBook>("EquipmentBook.xml",
                        R"(<x><subtypes><subtype link="sword"/></subtypes><items>
      <item id="1" name="Edge" type="weapon" subtype="sword" attackGain="25" healthPerc="0.04"/>
      <item id="2" name="Ring" type="ring" luckGain="1"/></items></x>)");
    load<EquipmentSetBook>("EquipmentSetBook.xml", "<x/>");
    load<MaterialBook>("MaterialBook.xml",
                       "<x><materials><material id='4' name='Seed'/></materials></x>");
    load<PetBook>("PetBook.xml", R"(<x><pets>
      <pet id="2" name="Tag"><fusions><fusion id="1"/></fusions></pet>
      <pet id="3" name="Old"/>
      <pet id="3" name="Rex" rarity="RARE" type="Tech" equipmentSubtypes="sword,gone" exchangable="FALSE">
        <stats attackBase="1"/>
        <stats attackBase="50" attackGain="5" magicBase="20" magicGain="2" armorBase="30" armorGain="3"
          resistBase="25" resistGain="2" healthBase="400" healthGain="40" luckBase="10" luckGain="1"/>
        <skills>
          <skill id="1" link="bite" name="Bite" icon="a.png" thumbnail="a.png"/>
          <skill id="2" name="Roar" icon="a.png" levelReq="5" trainingReq="1" timedAttack="-2"/>
          <skill id="4" link="gone" name="Nap" icon="a.png" thumbnail="a.png" trainingReq="1"/>
        </skills>
        <fusions>
          <fusion id="0" maxLevel="10"/>
          <fusion id="1" maxLevel="20" attackPerc="0.1" attackGain="10" healthPerc="0.1" healthGain="50"/>
          <locator text="Over there" objective="DEFEAT" target="zonenode" zoneID="2" nodeID="7" difficulty="1"/>
        </fusions>
        <training>
          <rank id="0" asset="a.svg" thumbnail="a.png" hitbox="10,20"/>
          <rank id="1" asset="a.svg" icon="b.png" flipped="True" attackPerc="0.05" attackGain="5" armorGain="5">
            <reward text="More"/><reward text="And more"/>
            <item type="material" id="4" qty="3"/><item type="material" id="5" qty="1"/><item type="nothing" id="4"/>
          </rank>
          <rank id="2" asset="c.svg" thumbnail="c.png"/>
        </training>
        <locator text="Not read"/>
      </pet>
      <pet id="5" name="Dot"/>
    </pets></x>)");
    load<SkinBook>("SkinBook.xml", R"(<x><skins><skin id="1" name="Coat">
      <training id="1" asset="coat.svg"/></skin></skins></x>)");
    load<PetRankBook>("PetRankBook.xml", R"(<x><ranks><rank id="0"/>
      <rank id="2" attackPerc="0.02" upgradeRank="3" itemQty="9"/></ranks><items>
      <item itemID="4" itemType="material" type="tech"/><item itemID="9" itemType="material" type="dark"/>
      </items></x>)");
    load<PetCollectionBook>("PetCollectionBook.xml", R"(<x><collections>
      <collection name="All"><rank count="1"><bonus type="tech" attackPerc="0.03" healthPerc="0.03"/>
        <bonus type="dark" attackPerc="9"/><bonus rarity="common" attackPerc="9"/></rank></collection></collections></x>)");
    load<VariableBook>("VariableBook.xml",
                       "<x><variables><petTeamSize>3</petTeamSize></variables></x>");
  }
  ~Pets() override { Character::setCurrent(nullptr); }

  static Ref<EquipmentData> piece(int id, int uid) {
    return make<EquipmentData>(EquipmentBook::lookup(id), uid, 100);
  }
  // Returns a pet whose stats, with the bonus of collection(), are 160, 38, 62, 43, 947 and 19.
  static Ref<PetData> rex() {
    const auto pet = make<PetData>(
        PetBook::lookup(3),
        PetState{.uid = 7, .name = "Rexie", .rank = 2, .fusion = 1, .training = 1, .level = 10});
    pet->setEquipmentSlot(piece(1, 12), EquipmentRef::TYPE_WEAPON);
    pet->setStatBonus(PetStats::STAT_ATTACK, 3);
    return pet;
  }
  static Ref<PetCollection> collection() {
    return make<PetCollection>(PetCollection::BestValues{0, 0, 0, 1}, PetCollection::BestValues{},
                               PetCollection::BestValues{});
  }
  static ServerObject wire(int petId) {
    using namespace EsConstants;
    ServerObject object;
    for (auto key :
         {PET_UID, PET_RANK, PET_TRAINING, PET_LEVEL, PET_EXP, PET_SKIN, PET_ATTACK_BONUS,
          PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
      object.setInteger(key, 1);
    return object.setInteger(PET_FUSION, 0)
        .setInteger(PET_ID, petId)
        .setString(PET_NAME, "")
        .setIntegers(PET_SKILL_SLOTS, {4, 1});
  }
};

TEST_F(Pets, ReadAttributesFromCatalog) {
  EXPECT_EQ(PetBook::size(), 6);
  EXPECT_FALSE(PetBook::lookup(4));
  const Record<PetRef> rex = PetBook::lookup(3);
  EXPECT_EQ(rex->name(), "Rex");
  EXPECT_EQ(rex->petTypeRef(), PetTypeBook::getTypeRef("tech"));
  EXPECT_EQ(rex->rarityRef(), RarityBook::lookup("rare"));
  EXPECT_EQ(rex->stats().getStatBase(PetStats::STAT_ATTACK), 50);
  EXPECT_FALSE(rex->exchangable());
  EXPECT_TRUE(PetBook::lookup(5)->exchangable());

  EXPECT_EQ(rex->getSkillRef(1)->skillRef(), SkillBook::lookupSkillLink("bite"));
  EXPECT_FALSE(rex->getSkillRef(4)->skillRef());
  EXPECT_EQ(rex->getSkillRef(2)->timedAttack(), 0);
  EXPECT_THAT(rex->getLevelSkills(2, 5), ElementsAre(rex->getSkillRef(2)));

  const Record<PetTrainingRef> tier = rex->getTrainingRef(1);
  EXPECT_THAT(tier->getRewardsText(), ElementsAre("More", "And more"));
  ASSERT_EQ(tier->getRequiredItems().size(), 1u);
  EXPECT_EQ(tier->getRequiredItems()[0]->qty(), 3);
  EXPECT_THAT(rex->getTrainingVisuals(),
              ElementsAre(rex->getTrainingRef(0), rex->getTrainingRef(2)));
  EXPECT_EQ(rex->thumbnail(), rex->getLastTrainingRef()->display().thumbnail());
  const Rect box = rex->getFirstTrainingRef()->display().hitbox();
  EXPECT_EQ(box.x, 10);
  EXPECT_EQ(box.width, 100);

  ASSERT_EQ(rex->shardLocators().size(), 1u);
  const PetShardLocatorRef& hint = *rex->shardLocators()[0];
  EXPECT_EQ(hint.desc(), "Over there");
  EXPECT_EQ(hint.objective(), JobRef::OBJ_DEFEAT);
  EXPECT_EQ(hint.target(), JobRef::TARGET_NODE_IN_ZONE);
  EXPECT_EQ(hint.nodeID(), 7);
  EXPECT_EQ(PetRef::animationLabelLookup("ATTACK2"), "Crit");
}

TEST_F(Pets, WithoutDataUseDefaults) {
  const auto dot = make<PetData>(PetBook::lookup(5), PetState{.fusion = 9, .training = 9});
  EXPECT_EQ(dot->getStatTotal(PetStats::STAT_HEALTH), 0);
  EXPECT_EQ(dot->getMaxLevel(), 1);
  EXPECT_EQ(dot->getMaxFusion(), 0);
  EXPECT_FALSE(dot->getDisplay());
  EXPECT_EQ(dot->getHitbox().width, 48);
  EXPECT_EQ(dot->petRef()->thumbnail(), "");
}

TEST_F(Pets, WithoutRarityCannotBeFused) {
  EXPECT_FALSE(PetUpgrades::nextFusion(*make<PetData>(PetBook::lookup(2))));
}

TEST(PetExperience, MatchesLevelTable) {
  const std::pair<int, int> levels[] = {{-5, 0},  {1, 0},   {2, 90},    {3, 155},   {4, 243},
                                        {5, 363}, {6, 521}, {10, 1700}, {15, 4988}, {20, 11200}};
  for (const auto& [level, exp] : levels) EXPECT_EQ(PetRef::getExpFromLevel(level), exp) << level;
  EXPECT_EQ(PetRef::getLevelFromExp(362, 20), 4);
  EXPECT_EQ(PetRef::getLevelFromExp(363, 20), 5);
  EXPECT_EQ(PetRef::getLevelFromExp(100000, 3), 3);
  EXPECT_EQ(PetRef::getLevelFromExp(50, 0), 1);
  EXPECT_EQ(PetRef::getLevelFromExp(-1, 10), 1);
}

TEST_F(Pets, StatsIncludeAllBonuses) {
  const auto pet = rex();
  const auto best = collection();
  const int expected[] = {160, 38, 62, 43, 947, 19};
  for (int stat = 1; stat <= 6; ++stat)
    EXPECT_EQ(pet->getStatTotal(stat, best), expected[stat - 1]) << PetStats::getStatName(stat);
  EXPECT_EQ(pet->getStatTotal(PetStats::STAT_ATTACK, best, {.pet = true, .equipment = false}), 135);
  EXPECT_EQ(pet->getStatTotal(PetStats::STAT_ATTACK), 156);
  EXPECT_EQ(pet->getStatMult(PetStats::STAT_ATTACK, 50, best), 80);
  EXPECT_EQ(pet->getStatBonuses(PetStats::STAT_ATTACK), 28);
}

TEST_F(Pets, KeepPowerFromServerUntilChanged) {
  const auto unknown = PetData::fromEsObject(wire(3));
  EXPECT_TRUE(std::isnan(unknown->powerlevel()));

  const auto player = make<Character>(1, "Rowan");
  Character::setCurrent(player);
  const auto read = PetData::fromEsObject(wire(3).setNumber(EsConstants::PET_POWER_LEVEL, 77));
  EXPECT_EQ(read->powerlevel(), 77);
  EXPECT_GT(unknown->powerlevel(), 100);
  read->setRank(2);
  EXPECT_EQ(read->powerlevel(), 77);
  read->setLevel(2);
  EXPECT_EQ(read->powerlevel(), PetData::calculateTeamPowerLevel({read, nullptr}));
  player->setPetCollection(collection());
  const auto worked = rex();
  worked->updatePowerLevel();
  EXPECT_EQ(worked->powerlevel(), 305);
  EXPECT_EQ(worked->characterAttack(), 160);
}

TEST_F(Pets, DispatchEventsForChanges) {
  const auto pet = rex();
  std::string heard;
  const auto listen = [&](Name type, char letter) {
    pet->on(type, nullptr, Handler([&heard, letter] { heard += letter; }));
  };
  listen(event::change, 'c');
  listen(PetEvent::FUSION_CHANGE, 'f');
  listen(PetEvent::LEVEL_CHANGE, 'l');
  listen(PetEvent::EXP_CHANGE, 'e');
  listen(PetEvent::EQUIPMENT_CHANGE, 'q');
  listen(PetEvent::SKILL_SLOTS_CHANGE, 's');
  const auto eventsOf = [&](auto change) {
    heard.clear();
    change();
    return heard;
  };
  EXPECT_EQ(eventsOf([&] { pet->setTraining(2); }), "cf");
  EXPECT_EQ(eventsOf([&] { pet->setLevel(pet->level()); }), "");
  EXPECT_EQ(eventsOf([&] { pet->setLevel(11); }), "cl");
  EXPECT_EQ(eventsOf([&] { pet->setExp(9); }), "e");
  EXPECT_EQ(eventsOf([&] { pet->setEquipmentSlot(nullptr, 0); }), "q");
  EXPECT_EQ(eventsOf([&] { pet->setEquipmentSlot(nullptr, 7); }), "");
  EXPECT_EQ(eventsOf([&] { pet->setSkillSlot(2, 9); }), "s");
  EXPECT_THAT(pet->skillSlots(), ElementsAre(0, 0, 9));
}

TEST_F(Pets, ReadTheirEquipment) {
  using namespace EsConstants;
  Project::WARNINGS.clear();
  EXPECT_FALSE(PetData::fromEsObject(wire(4)));
  EXPECT_EQ(Project::WARNINGS.size(), 1u);
  EXPECT_THROW(PetData::fromEsObject(wire(3).setString(PET_SKIN, "x")), std::exception);

  const EquipmentList owned{piece(2, 5), piece(1, 12)};
  const ServerObject object = wire(3).setIntegers(PET_EQUIPMENT_UIDS, {12, 0, 0, 99});
  const auto pet = PetData::fromEsObject(object, &owned);
  EXPECT_EQ(pet->name(), "Rex");
  EXPECT_EQ(pet->getEquipmentSlot(0), owned[1]);
  EXPECT_THAT(pet->getEquipmentUIDs(), ElementsAre(12, 0, 0, 0, 0, 0, 0));
  EXPECT_FALSE(PetData::fromEsObject(object)->getEquipmentSlot(0));
  EXPECT_EQ(pet->getDisplay()->asset(), "coat.svg");
  for (int tier : {2, 3}) {  // the catalogue ends at 2
    pet->setTraining(tier);
    EXPECT_EQ(pet->getDisplay()->asset(), "c.svg");
  }
}

TEST_F(Pets, LearnSkillsByLevelAndTraining) {
  const auto ids = [](const PetData::Skills& skills) {
    std::vector<int> ids;
    for (const auto& skill : skills) ids.push_back(skill->id());
    return ids;
  };
  const auto pet = make<PetData>(PetBook::lookup(3), PetState{.level = 6, .skillSlots = {4, 3, 1}});
  EXPECT_THAT(ids(pet->getSkills()), ElementsAre(4, 1));
  EXPECT_THAT(ids(pet->getUnequipedSkills()), ElementsAre(2));
  EXPECT_THAT(ids(pet->getKnownSkills()), ElementsAre(2));  // its level is high enough
  EXPECT_TRUE(pet->skillIsLocked(2));                       // its training is too low
  EXPECT_FALSE(pet->skillIsLocked(3));
  pet->setTraining(1);
  EXPECT_THAT(ids(pet->getKnownSkills()), ElementsAre(2, 4));
  EXPECT_FALSE(pet->skillIsLocked(2));
}

TEST_F(Pets, CanWearOnlyFittingUnusedEquipment) {
  const auto player = make<Character>(1, "Rowan");
  Character::setCurrent(player);
  const auto pet = make<PetData>(PetBook::lookup(3)), dot = make<PetData>(PetBook::lookup(5));
  player->addPet(pet);
  player->addPet(dot);
  const EquipmentList pieces{nullptr, piece(1, 1), piece(1, 2), piece(2, 3)};
  dot->setEquipmentSlot(pieces[1], EquipmentRef::TYPE_WEAPON);
  EXPECT_THAT(pet->getEquippableItems(pieces), ElementsAre(pieces[2], pieces[3]));
  EXPECT_THAT(dot->getEquippableItems(pieces), ElementsAre(pieces[3]));
  EXPECT_TRUE(pet->hasEquippableItemSlot(EquipmentRef::TYPE_RING, pieces));
  EXPECT_FALSE(pet->hasEquippableItemSlot(EquipmentRef::TYPE_HELM, pieces));
}

TEST_F(Pets, FindTheirRankItem) {
  EXPECT_EQ(PetRankBook::size(), 3);
  EXPECT_FALSE(PetRankBook::lookup(1));
  EXPECT_EQ(PetRankBook::lookup(0)->upgradeRank(), -1);
  EXPECT_EQ(PetRankBook::lookup(0)->itemQty(), 1);
  const Record<ItemRef> seed = MaterialBook::lookup(4);
  EXPECT_EQ(PetRankBook::getRankItem(*rex()), seed);
  EXPECT_TRUE(PetRankBook::isRankItem(seed));
  EXPECT_FALSE(PetRankBook::getRankItem(*make<PetData>(PetBook::lookup(5))));
}

TEST_F(Pets, FormTeams) {
  const auto player = make<Character>(1, "Rowan");
  player->addPet(rex());
  const auto team = make<PetTeam>(3, "", std::vector<int>{0, 7, 99, 0});
  EXPECT_EQ(team->name(), "Team 4");
  EXPECT_THAT(team->getPets(*player), ElementsAre(player->pets()[0]));
  EXPECT_EQ(team->getOpenSlot(*player), 1);

  const auto clone = team->clone();
  clone->addPetToSlot(7, 5);
  EXPECT_THAT(clone->petUIDs(), ElementsAre(0, 7, 99, 0, 0, 7));
  clone->clearSlot(-1);
  clone->clearSlot(6);
  EXPECT_EQ(clone->petUIDs().size(), 6u);
  EXPECT_EQ(team->petUIDs().size(), 4u);
  EXPECT_EQ(team->getSlot(4), -1);
  EXPECT_EQ(team->getPetSlot(99), 2);
  EXPECT_FALSE(PetTeam::createDefault(0)->isValid());
}

class Collections : public Pets {
 protected:
  Collections() {
    load<PetBook>("PetBook.xml", R"(<x><pets><pet id="1" name="a" type="tech"/>
      <pet id="2" name="b" type="tech"/><pet id="3" name="c" type="tech"/>
      <pet id="4" name="d" type="tech" rarity="rare"/><pet id="5" name="e" type="tech"/>
      <pet id="6" name="f" type="dark"/></pets></x>)");
    load<PetCollectionBook>("PetCollectionBook.xml", R"(<x><collections><collection name="Tech">
      <rank type="tech" count="2" level="5"><bonus attackGain="1"/></rank>
      <rank type="tech" count="4" level="5"><bonus attackGain="10"/><bonus rarity="rare" attackGain="5"/></rank>
      <rank type="tech" count="6" level="5"><bonus attackGain="100"/></rank></collection>
      <collection name="Closed"><rank count="7"/><rank count="0"><bonus attackGain="1000"/></rank></collection>
      </collections></x>)");
  }
};

TEST_F(Collections, GrantBonusOfHighestRankReached) {
  const auto best = make<PetCollection>(PetCollection::BestValues{0, 5, 5, 5, 4, 0, 9},
                                        PetCollection::BestValues{}, PetCollection::BestValues{});
  const Record<PetCollectionRef> tech = PetCollectionBook::lookup(0);
  EXPECT_EQ(best->getCollectionRank(*tech), tech->getRankRef(0));
  EXPECT_FALSE(best->getCollectionRank(*PetCollectionBook::lookup(1)));
  EXPECT_EQ(best->getCollectionData(tech).nextRankCount, 3);
  EXPECT_EQ(best->getPetBonusStats(*PetBook::lookup(6)).getStatGain(1), 1);

  int changes = 0;
  best->on(event::change, nullptr, Handler([&] { ++changes; }));
  const auto grown = [](int id, int level) {
    return make<PetData>(PetBook::lookup(id), PetState{.level = level});
  };
  EXPECT_FALSE(best->checkPet(grown(4, 4)));
  EXPECT_FALSE(best->checkPet(nullptr));
  EXPECT_TRUE(best->checkPets({grown(4, 5), grown(4, 3)}));
  EXPECT_EQ(changes, 1);
  EXPECT_TRUE(best->checkPet(grown(4, 6)));
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(best->getPetLevel(4), 6);
  EXPECT_EQ(best->getPetBonusStats(*PetBook::lookup(1)).getStatGain(1), 10);
  EXPECT_EQ(best->getPetBonusStats(*PetBook::lookup(4)).getStatGain(1), 15);
  EXPECT_EQ(best->getBonusStats(nullptr, nullptr).getStatGain(1), 10);
}

TEST_F(Collections, CompletedCollectionStrengthensOtherPets) {
  load<PetCollectionBook>("PetCollectionBook.xml", R"(<x><collections><collection name="Two">
    <rank count="2"><bonus attackGain="100"/></rank></collection></collections></x>)");
  const auto player = make<Character>(1, "Rowan");
  Character::setCurrent(player);
  player->setPetCollection(make<PetCollection>(
      PetCollection::BestValues{}, PetCollection::BestValues{}, PetCollection::BestValues{}));
  const auto first = make<PetData>(PetBook::lookup(1), PetState{.uid = 1, .level = 1});
  player->addPet(first);
  const double alone = first->powerlevel();
  player->addPet(make<PetData>(PetBook::lookup(2), PetState{.uid = 2, .level = 1}));
  EXPECT_EQ(first->powerlevel(), alone + 100);
}

}  // namespace
