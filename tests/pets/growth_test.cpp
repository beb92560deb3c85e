#include <random>

#include "dalcs/EquipmentDALC.h"
#include "dalcs/PetDALC.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemReplies.h"
#include "model/pet/PetRoster.h"
#include "model/pet/PetTypeBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/xml/XMLBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Numbers.h"
#include "tests/pets/Veteran.h"
#include "ui/assets/AssetLoader.h"
#include "ui/drosks/DroskTile.h"
#include "ui/drosks/DroskansPopup.h"
#include "ui/pet/PetInfoWindow.h"
#include "ui/pet/PetShardLocatorWindow.h"
#include "ui/pet/PetViews.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/starLevel/StarLevelWindow.h"
#include "ui/utility/Layout.h"

using namespace PetUpgrades;

namespace {

class Growth : public Veteran {
 protected:
  static void setShards(int id, int count) {
    player().setItemQty(ItemBook::lookup(id, ItemRef::ITEM_TYPE_SHARD), count);
  }
  static void open(const Ref<PetData>& pet, int tab, const PetList& list = {}) {
    DialogManager::showDialog(make<PetWindow>(pet, list, tab));
  }

  // Returns everything that the pet screens can change.
  static std::string record() {
    std::string text = std::to_string(player().gold()) + " " + std::to_string(player().exp());
    for (const Ref<PetData>& pet : player().pets()) {
      for (int value : {pet->level(), pet->exp(), pet->fusion(), pet->training(),
                        int(pet->powerlevel()), pet->getEquipmentSlotUID(0)})
        text += " " + std::to_string(value);
      text += "\n";
    }
    for (const Ref<ItemData>& stack : player().inventory().items())
      text += " " + std::to_string(stack->qty());
    return text + " " + std::to_string(player().equipment().size());
  }
  void expectTheServerAgrees() {
    game.wait(1000);
    const std::string shown = record();
    game.restart();
    game.login("veteran");
    EXPECT_EQ(shown, record());
  }
};

TEST_F(Growth, FusionCostsPriceOfNextGrade) {
  const PetData& glimmoth = *pet(GLIMMOTH);
  const Fusion next = nextFusion(glimmoth).value();
  EXPECT_EQ(std::tuple(next.shards, next.gold, next.stars), std::tuple(15, 1000, 2));
  const struct {
    int shards, gold;
    Lack lack;
  } cases[] = {{15, 1000, Lack::nothing}, {15, 999, Lack::gold}, {14, 0, Lack::items}};
  for (const auto& each : cases) {
    setShards(GLIMMOTH, each.shards);
    player().setGold(each.gold);
    EXPECT_EQ(lackForFusion(player(), glimmoth), each.lack);
    EXPECT_EQ(mayFuse(player(), glimmoth), each.lack != Lack::items);
  }
  setShards(WARHOOF, 99999);
  EXPECT_FALSE(nextFusion(*pet(WARHOOF)));
  EXPECT_FALSE(mayImprove(player(), *PetBook::lookup(WARHOOF)));
}

TEST_F(Growth, RosterIsSortedAndNotifiesOnceFirstFusionIsPossible) {
  const auto names = [](const PetRoster::Kinds& kinds) {
    std::string text;
    for (const Record<PetRef>& kind : kinds) text += kind->name() + " ";
    return text;
  };
  setShards(30, 80);
  const PetRoster roster(player());
  EXPECT_EQ(names(roster.summonable), "Duskstag Duneblade Gloomgill ");
  // Among the missing pets, those with badges come first.
  EXPECT_THAT(names(roster.missing), testing::StartsWith("Glitchling Orchidra "));
  EXPECT_TRUE(std::ranges::is_sorted(roster.owned, std::greater(), &PetData::powerlevel));
  const auto panel = make<DroskansPopupPanel>();
  pet(GLIMMOTH)->setLevel(60);
  panel->setTab(0);
  EXPECT_TRUE(std::ranges::is_sorted(panel->ownedPets(), std::greater(), &PetData::powerlevel));

  for (const Ref<ItemData>& stack : player().inventory().items()) stack->setQty(0);
  setShards(GLOOMGILL, 79);
  EXPECT_TRUE(canSummon(player(), *PetBook::lookup(GLOOMGILL)));
  EXPECT_FALSE(PetRoster::canImproveAny(player()));
  setShards(GLOOMGILL, 80);
  EXPECT_TRUE(PetRoster::canImproveAny(player()));
}

TEST_F(Growth, StatsOnPageAddUpToBattleStats) {
  open(pet(AURORIX), PetWindow::TAB_INFO);
  for (const auto& [stat, field] : SHOWN_STATS) {
    const std::string panel = "HeroStatsPanel/" + std::string(field);
    EXPECT_EQ(toInt(text(panel + "Txt")) + toInt(text(panel + "EquipTxt").substr(1)),
              pet(AURORIX)->characterStat(stat));
  }
}

TEST_F(Growth, DoubleClickUpgradesOnce) {
  open(pet(GLIMMOTH), PetWindow::TAB_INFO);
  for (const auto& [tab, button] :
       {std::pair("infoTab", "expBtn"), {"fusionTab", "fuseBtn"}, {"trainingTab", "trainBtn"}}) {
    game.click(tab);
    const Point at = game.aim(button);
    game.click(at);
    game.wait(100);
    game.click(at);
    game.wait(2000);
  }
  const PetState& state = pet(GLIMMOTH)->state();
  EXPECT_EQ(std::tuple(state.level, state.fusion, state.training), std::tuple(9, 1, 1));
  expectTheServerAgrees();
}

TEST_F(Growth, QuickLevelUpsAnimateOneAtATime) {
  open(pet(GLIMMOTH), PetWindow::TAB_INFO);
  for (int i = 0; i < 2; ++i) {
    game.click("expBtn");
    game.wait(500);
    EXPECT_TRUE(game.has("LevelUpAnimation"));
  }
  EXPECT_FALSE(game.has("LevelUpAnimation#2"));
}

TEST_F(Growth, SlotGlowsOnlyIfEquipmentIsAvailable) {
  open(pet(GLIMMOTH), PetWindow::TAB_EQUIPMENT);
  EXPECT_TRUE(game.has("PetWindow/Weapon/Glow"));
  for (const Ref<EquipmentData>& piece : std::vector(player().equipment()))
    if (!player().getEquippedPet(piece->uid())) player().removeEquipment(piece->uid());
  EXPECT_FALSE(game.has("PetWindow/Weapon/Glow"));
}

TEST_F(Growth, AnswerCountsAfterItsWindowHasClosed) {
  for (const auto& [tab, button] : {std::pair(PetWindow::TAB_INFO, "expBtn"),
                                    {PetWindow::TAB_FUSION, "fuseBtn"},
                                    {PetWindow::TAB_TRAINING, "trainBtn"}}) {
    open(pet(GLIMMOTH), tab);
    Util::click(&game.find(button));
    DialogManager::clearDialogs({.includeLoading = false});
    game.wait(1000);
  }
  EXPECT_EQ(pet(GLIMMOTH)->training(), 1);
  expectTheServerAgrees();
}

TEST_F(Growth, RejectedEquipmentChangeIsShownAndUndone) {
  const Ref<PetData> fernfox = pet(FERNFOX);
  const std::string before = record();
  for (const Ref<EquipmentData>& piece : {player().getEquipment(133), Ref<EquipmentData>()}) {
    refuseNext(game.server(), ErrorCode::INSUFFICIENT_FUNDS);
    changeEquipment(player(), fernfox, EquipmentRef::TYPE_WEAPON, piece);
    EXPECT_EQ(fernfox->getEquipmentSlot(EquipmentRef::TYPE_WEAPON), piece);
    game.expect("RevampedDialogWindow");
    EXPECT_EQ(record(), before);
    DialogManager::clearDialogs();
  }
}

// Sends several changes at once, each for a different slot.
TEST_F(Growth, RejectedEquipmentChangeKeepsOtherChanges) {
  std::mt19937 dice;
  for (unsigned seed = 1; seed <= 40; ++seed) {
    SCOPED_TRACE(seed);
    dice.seed(seed);
    tellServer("lag " + std::to_string(50 + dice() % 500));
    for (int i = 0; i < 8; ++i) {
      if (dice() % 3 == 0) refuseNext(game.server(), ErrorCode::INSUFFICIENT_FUNDS);
      const Ref<EquipmentData> piece = player().equipment()[dice() % player().equipment().size()];
      changeEquipment(player(), player().pets()[i / 2], i % 2,
                      player().getEquippedPet(piece->uid()) ? nullptr : piece);
      game.wait(dice() % 200);
    }
    game.wait(2000);
    tellServer("refuse 0");
    tellServer("lag 0");
    game.audit();
    game.login("veteran");
  }
}

TEST_F(Growth, ReplacedEquipmentIsLostAndRemovingItCostsGold) {
  const int gold = player().gold();
  changeEquipment(player(), pet(FERNFOX), EquipmentRef::TYPE_WEAPON, player().getEquipment(133));
  EXPECT_FALSE(player().getEquipment(121));
  EXPECT_EQ(player().gold(), gold);
  changeEquipment(player(), pet(FERNFOX), EquipmentRef::TYPE_WEAPON, nullptr);
  EXPECT_TRUE(player().getEquipment(133));
  EXPECT_LT(player().gold(), gold);
  expectTheServerAgrees();
}

TEST_F(Growth, UnownedPetCannotBeUpgraded) {
  DialogManager::showItemData(item(ItemRef::ITEM_TYPE_PET, GLIMMOTH));
  for (const auto& [tab, control] : {std::pair("infoTab", "expBtn"),
                                     {"equipmentTab", "Weapon"},
                                     {"fusionTab", "fuseBtn"},
                                     {"trainingTab", "trainBtn"}}) {
    game.click(tab);
    game.expectGreyed(control);
  }
}

TEST_F(Growth, LockedSkillNamesMissingRequirement) {
  pugi::xml_document xml;
  xml.load_string(R"(<pet id="4" name="Moth"><skills>
      <skill id="1" link="mend" name="Mend" icon="mend.png" thumbnail="mend.png" levelReq="9"
        trainingReq="1"/></skills></pet>)");
  const auto kind = std::make_shared<const PetRef>(xml.first_child());
  for (const auto& [training, asked] : {std::pair(0, "TIER 2"), {1, "LEVEL 9"}}) {
    open(make<PetData>(kind, PetState{.training = training}), PetWindow::TAB_INFO);
    game.expect("requirementTxt", asked);
    DialogManager::clearDialogs();
  }
}

TEST_F(Growth, FusionWithoutGoldShowsErrorAndSendsNothing) {
  open(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  player().setGold(0);
  game.click("fuseBtn");
  game.expect("RevampedDialogWindow", "enough gold");
  EXPECT_EQ(pet(GLIMMOTH)->fusion(), 0);
}

TEST_F(Growth, ArrowsKeepTabAndStopAtEndOfList) {
  open(pet(GLIMMOTH), PetWindow::TAB_TRAINING, {pet(GLIMMOTH), pet(AURORIX)});
  EXPECT_FALSE(game.has("PetWindow/leftArrow"));
  game.click("PetWindow/rightArrow");
  game.expect("HeroPanel", "Aurorix");
  game.expect("maxTrainingTxt");
  EXPECT_FALSE(game.has("PetWindow/rightArrow"));
}

TEST_F(Growth, PendingNoticesAppearAfterFusion) {
  player().zones()->getZoneData(3, 2)->setStarsForNode(1, 3);
  open(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  game.wait(3000);
  EXPECT_FALSE(game.has("StarLevelUpPopup"));
  game.click("fuseBtn");
  game.expect("StarLevelUpPopup", "increased to 60");
}

TEST_F(Growth, PendingNoticesAppearAfterLeavingDuringTraining) {
  player().zones()->getZoneData(3, 2)->setStarsForNode(1, 3);
  open(pet(GLIMMOTH), PetWindow::TAB_TRAINING, {pet(GLIMMOTH), pet(AURORIX)});
  play({"click trainBtn", "click PetWindow/rightArrow", "expect StarLevelUpPopup"});
}

TEST_F(Growth, PendingNoticesAppearOnInfoTab) {
  player().zones()->getZoneData(3, 2)->setStarsForNode(1, 3);
  open(pet(GLIMMOTH), PetWindow::TAB_INFO);
  game.expect("StarLevelUpPopup", "increased to 60");
}

TEST_F(Growth, RejectedClaimKeepsRewards) {
  const int claimed = player().lastStarLevelClaimed();
  DialogManager::showDialog(make<StarLevelWindow>());
  refuseNext(game.server(), ErrorCode::INSUFFICIENT_FUNDS);
  game.click("claimBtn");
  game.click("RevampedDialogWindow/\"Close\"");
  EXPECT_EQ(player().lastStarLevelClaimed(), claimed);
  game.click("claimBtn");
  game.expect("RevampedItemListWindow", "Star Rewards");
  EXPECT_EQ(player().lastStarLevelClaimed(), player().starLevelData()->level());
  expectTheServerAgrees();
}

TEST_F(Growth, TopBarUpdatesAfterClaimingStarRewards) {
  game.click("storyBtn");
  game.expect("MenuStarLevelTile", "165");
  DialogManager::showDialog(make<StarLevelWindow>());
  game.click("claimBtn");
  game.expect("MenuStarLevelTile", "200");
}

TEST_F(Growth, BadgeBarKeepsItsSize) {
  open(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  const double height = game.find("PetWindow/progress").height();
  game.click("infoTab");
  game.click("fusionTab");
  EXPECT_EQ(game.find("PetWindow/progress").height(), height);
}

TEST_F(Growth, RosterKeepsScrollPositionAndUpdates) {
  game.click("Heroes");
  game.scroll("DroskansPopupPanel", "DroskTile\"Orchidra\"");
  game.click("DroskTile\"Orchidra\"");
  setShards(ORCHIDRA, 40);
  game.click("PetInfoWindow/closeBtn");
  game.expect("DroskTile\"Orchidra\"/summonBtn");
  EXPECT_FALSE(game.has("DroskTile\"Orchidra\"/progress"));
}

TEST_F(Growth, ElementIconsArePreloaded) {
  for (const Record<PetTypeRef>& type : PetTypeBook::types())
    EXPECT_TRUE(AssetLoader::urlIsCached(type->icon()) &&
                AssetLoader::urlIsCached(type->thumbnail()))
        << type->name();
}

TEST_F(Growth, LongestTextsFit) {
  pugi::xml_document book;
  const pugi::xml_node kind = book.append_copy(game.server().data.root("PetBook.xml"))
                                  .child("pets")
                                  .find_child_by_attribute("id", "25");
  kind.attribute("name") = "Worldmother Wormwood II";
  for (const pugi::xml_node& skill : kind.child("skills"))
    skill.attribute("name") = "Overwhelming Vines";
  std::string story;
  while (story.size() < 300) story += "It sleeps. ";
  kind.attribute("desc") = story.c_str();
  for (int i = 0; i < 8; ++i)
    kind.child("fusions").append_copy(kind.child("fusions").child("locator"));
  XMLBook::addXML("PetBook.xml", std::move(book));
  PetBook::init();
  const auto pet = make<PetData>(PetBook::lookup(ORCHIDRA), PetState{.uid = 999, .training = 1});
  player().addPet(pet);
  const auto tile = make<DroskTile>(pet->petRef());
  tile->standAtCenter();
  const Ref<DisplayObject> windows[] = {
      make<PetWindow>(pet),
      make<PetInfoWindow>(pet->petRef()),
      make<PetSkillsWindow>(pet),
      make<PetShardLocatorWindow>(pet->petRef().get()),
      make<RevampedPetSkillUnlockWindow>(pet->petRef()->getSkillRef(1), pet),
      tile};
  for (const Ref<DisplayObject>& window : windows) {
    DialogManager::showDialog(window);
    game.wait(1000);
    EXPECT_THAT(game.flaws(), testing::IsEmpty());
    if (game.has("nameBanner"))
      EXPECT_LT(game.find("nameBanner").width(), game.find("HeroPanel").width());
    if (game.has("descTxt") && game.has("attackTxt"))
      EXPECT_LT(game.find("descTxt").bounds(nullptr).bottom(),
                game.find("attackTxt").bounds(nullptr).y);
    DialogManager::clearDialogs();
  }
}

TEST_F(Growth, LevelCapNoticeStaysUnlessSetToClose) {
  for (bool autoClose : {true, false}) {
    DialogManager::showDialog(make<StarLevelUpPopup>(20, autoClose));
    game.wait(2800);
    EXPECT_EQ(game.has("StarLevelUpPopup"), !autoClose);
  }
  game.click(Point{5, 5});
  game.gone("StarLevelUpPopup");
}

}  // namespace
