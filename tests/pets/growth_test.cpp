/*
 * Plays through the growth of pets in a running game with its server: levels, fusions, trainings,
 * equipment, star rewards and summoning. The Growth tests act through windows or PetUpgrades, look
 * at what the client shows, and often compare it with the server afterwards. A refusal has to be
 * arranged before the request it is meant for, and the error dialog then marks the moment when the
 * answer has been handled. LevelCapNotice and LongTexts run on a shared game instead, for a notice
 * that may close by itself and for screens filled with very long texts.
 */
#include "dalcs/PetDALC.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTypeBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/xml/XMLBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Numbers.h"
#include "tests/SharedGame.h"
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

namespace {

constexpr int WEAPON = EquipmentRef::TYPE_WEAPON, ARMOR = EquipmentRef::TYPE_ARMOR;
constexpr int SPARE_WEAPON = 133;  // uid of a piece that no pet wears

// The tabs of a pet's profile with an upgrade, and the buttons that start it.
constexpr struct {
  // Opens a new window directly on this tab, while `tabButton` reaches the tab in a window that is
  // already open.
  int tab;
  const char *tabButton, *upgradeButton;
} UPGRADES[] = {{PetWindow::TAB_INFO, "infoTab", "expBtn"},
                {PetWindow::TAB_FUSION, "fusionTab", "fuseBtn"},
                {PetWindow::TAB_TRAINING, "trainingTab", "trainBtn"}};

class Growth : public Veteran {
 protected:
  // Opens the profile of a pet. Its arrows lead to the other pets in `browsed`.
  static void openProfile(const Ref<PetData>& pet, int tab, const PetList& browsed = {}) {
    DialogManager::showDialog(make<PetWindow>(pet, browsed, tab));
  }

  // Wins enough stars to raise the level cap of all pets. The player hasn't been told yet.
  static void earnHigherLevelCap() {
    constexpr int zone = 3, difficulty = 2, node = 1, stars = 3;
    player().zones()->getZoneData(zone, difficulty)->setStarsForNode(node, stars);
  }

  static Ref<EquipmentData> spareWeapon() { return player().getEquipment(SPARE_WEAPON); }
  // Reads the slot anew at each call, so tests can compare it before and after the server's
  // answer. The result is null if the slot is empty.
  static Ref<EquipmentData> weaponOf(int petID) { return pet(petID)->getEquipmentSlot(WEAPON); }
  static void giveWeapon(int petID, const Ref<EquipmentData>& weapon) {
    PetUpgrades::changeEquipment(player(), pet(petID), WEAPON, weapon);
  }
  // A null piece stands for an empty slot, so removal takes the same path as replacement.
  static void removeWeapon(int petID) { giveWeapon(petID, nullptr); }
  static void removeArmor(int petID) {
    PetUpgrades::changeEquipment(player(), pet(petID), ARMOR, nullptr);
  }

  static void removeSpareEquipment() {
    // A copy, because removeEquipment() changes the player's list while the loop is running.
    const EquipmentList pieces = player().equipment();
    for (const Ref<EquipmentData>& piece : pieces)
      if (!player().getEquippedPet(piece->uid())) player().removeEquipment(piece->uid());
  }

  void rejectNextEquipmentChange() {
    // Has to be called before the change. It affects one request for an equipment slot, so a
    // second change in the same test is accepted.
    refuseNext(game.server(), PetDALC::SET_EQUIPMENT_SLOT, ErrorCode::INSUFFICIENT_FUNDS);
  }

  void doubleClickSlowly(const std::string& path) {
    // The position is determined once, so the second click hits the same point even if the button
    // has changed or is covered by then.
    const Point button = game.aim(path);
    game.click(button);
    game.wait(100);
    game.click(button);
    // Leaves time for the answer and the animation before the caller goes on.
    game.wait(2000);
  }

  // Returns a pet whose only skill requires level 9 and the first training.
  static Ref<PetData> petWithLockedSkill(const PetState& state) {
    pugi::xml_document xml;
    xml.load_string(R"(<pet id="4" name="Moth"><skills>
        <skill id="1" link="mend" name="Mend" icon="mend.png" thumbnail="mend.png" levelReq="9"
          trainingReq="1"/></skills></pet>)");
    // Callers choose the training, which decides whether the skill lacks both requirements or just
    // the level.
    return make<PetData>(std::make_shared<const PetRef>(xml.first_child()), state);
  }

  // Expects that the pet has gained one level, one fusion and one training, on the server too.
  void expectOneOfEachUpgrade(const PetData& pet, const PetState& before) {
    // The comparisons are exact, so an upgrade that runs twice fails with before + 2. The caller
    // must copy `before` ahead of the first click.
    EXPECT_EQ(pet.level(), before.level + 1);
    EXPECT_EQ(pet.fusion(), before.fusion + 1);
    EXPECT_EQ(pet.training(), before.training + 1);
    expectServerAgrees();
  }

  // Keeps the order of the player's pets, so two results can be compared as a whole. Fractions are
  // cut off, since only whole numbers matter here.
  static std::vector<int> powerOfPets() {
    std::vector<int> power;
    for (const Ref<PetData>& pet : player().pets()) power.push_back(int(pet->powerlevel()));
    return power;
  }
};

TEST_F(Growth, StatsInProfileAddUpToBattleStats) {
  openProfile(pet(AURORIX), PetWindow::TAB_INFO);

  for (const auto& [stat, field] : SHOWN_STATS) {
    const std::string path = "HeroStatsPanel/" + std::string(field);
    const int value = toInt(text(path + "Txt"));
    // A text of "+15" gives 15. With a value of 120, the battle stat must then be 135. An empty
    // text would make substr() throw.
    const int bonus = toInt(text(path + "EquipTxt").substr(1));  // after the plus sign
    EXPECT_EQ(value + bonus, pet(AURORIX)->characterStat(stat)) << field;
  }
}

TEST_F(Growth, SlowDoubleClickUpgradesOnce) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_INFO);
  // A copy, since the upgrades below change the pet's own state.
  const PetState before = pet(GLIMMOTH)->state();

  for (const auto& upgrade : UPGRADES) {
    game.click(upgrade.tabButton);
    doubleClickSlowly(upgrade.upgradeButton);
  }

  expectOneOfEachUpgrade(*pet(GLIMMOTH), before);
}

TEST_F(Growth, QuickLevelUpsAnimateOneAtATime) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_INFO);

  game.click("expBtn");
  game.wait(500);
  // Comes half a second after the first click, while the first animation is still on the screen.
  game.click("expBtn");
  game.wait(500);

  EXPECT_TRUE(game.has("LevelUpAnimation"));
  EXPECT_FALSE(game.has("LevelUpAnimation#2"));
}

TEST_F(Growth, EmptySlotGlowsOnlyIfPlayerHasEquipmentForIt) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_EQUIPMENT);
  EXPECT_TRUE(game.has("PetWindow/Weapon/Glow"));

  // The window stays open, so the glow has to follow the change of the player's equipment without
  // being opened again.
  removeSpareEquipment();

  EXPECT_FALSE(game.has("PetWindow/Weapon/Glow"));
}

TEST_F(Growth, UpgradeCountsEvenIfWindowClosesBeforeAnswer) {
  const PetState before = pet(GLIMMOTH)->state();

  for (const auto& upgrade : UPGRADES) {
    openProfile(pet(GLIMMOTH), upgrade.tab);
    // Unlike game.click(), this doesn't wait for the answer.
    Util::click(&game.find(upgrade.upgradeButton));
    // Closes the profile while the request is under way, but leaves the loading dialogs alone. The
    // upgrade must therefore not depend on the window that started it.
    DialogManager::clearDialogs({.includeLoading = false});
    game.wait(1000);
  }

  expectOneOfEachUpgrade(*pet(GLIMMOTH), before);
}

TEST_F(Growth, ServerCalculatesSamePowerAfterUpgrade) {
  const std::vector<int> powerBefore = powerOfPets();
  // Power changes in two ways here, through equipment of one pet and through fusion of another, so
  // both calculations are compared with the server's.
  giveWeapon(FERNFOX, spareWeapon());
  openProfile(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  game.click("fuseBtn");
  game.wait(1000);
  const std::vector<int> shownPower = powerOfPets();
  // If nothing had changed, the comparison at the end would prove nothing about upgrades.
  ASSERT_NE(shownPower, powerBefore);

  // Drops the values that the client calculated, so the final comparison can't compare them with
  // themselves.
  game.restart();
  game.login("veteran");  // the server sends its own values

  EXPECT_EQ(powerOfPets(), shownPower);
}

TEST_F(Growth, RejectedReplacementOfEquipmentIsUndone) {
  // A successful replacement destroys the old piece, so the undo has to bring back the piece
  // itself and not just fill the slot.
  const Ref<EquipmentData> oldWeapon = weaponOf(FERNFOX);
  rejectNextEquipmentChange();

  giveWeapon(FERNFOX, spareWeapon());
  EXPECT_EQ(weaponOf(FERNFOX), spareWeapon());  // until the answer arrives

  // Waits for the refusal. Before this dialog, the slot still shows the change that the client
  // made in advance.
  game.expect("RevampedDialogWindow");
  EXPECT_EQ(weaponOf(FERNFOX), oldWeapon);
  expectServerAgrees();
}

TEST_F(Growth, RejectedRemovalOfEquipmentIsUndone) {
  const Ref<EquipmentData> oldWeapon = weaponOf(FERNFOX);
  rejectNextEquipmentChange();

  removeWeapon(FERNFOX);
  EXPECT_FALSE(weaponOf(FERNFOX));  // until the answer arrives

  game.expect("RevampedDialogWindow");
  EXPECT_EQ(weaponOf(FERNFOX), oldWeapon);
  expectServerAgrees();  // the player has also got the fee back
}

// The player changes another pet before the server rejects the first change.
TEST_F(Growth, RejectedEquipmentChangeKeepsChangesOfOtherPets) {
  const Ref<EquipmentData> oldWeapon = weaponOf(FERNFOX);
  rejectNextEquipmentChange();

  removeWeapon(FERNFOX);  // will be rejected
  // An undo that restored all pets to their earlier state would take this weapon away again.
  giveWeapon(WARHOOF, spareWeapon());
  game.expect("RevampedDialogWindow");

  EXPECT_EQ(weaponOf(FERNFOX), oldWeapon);
  EXPECT_EQ(weaponOf(WARHOOF), spareWeapon());
  expectServerAgrees();
}

// Each removal costs gold. The player only gets back the fee for the rejected one.
TEST_F(Growth, RejectedRemovalOfEquipmentKeepsRemovalFromOtherSlot) {
  const Ref<EquipmentData> oldWeapon = weaponOf(FERNFOX);
  rejectNextEquipmentChange();

  removeWeapon(FERNFOX);  // will be rejected
  removeArmor(FERNFOX);
  game.expect("RevampedDialogWindow");

  EXPECT_EQ(weaponOf(FERNFOX), oldWeapon);
  // The undo must be limited to the slot of the refused request, although both slots belong to the
  // same pet.
  EXPECT_FALSE(pet(FERNFOX)->getEquipmentSlot(ARMOR));
  expectServerAgrees();
}

// The player fills the slot again before the server rejects the first change.
TEST_F(Growth, RejectedEquipmentChangeKeepsNewerChangeOfSameSlot) {
  rejectNextEquipmentChange();

  removeWeapon(FERNFOX);  // will be rejected
  giveWeapon(FERNFOX, spareWeapon());
  game.expect("RevampedDialogWindow");

  // The refused change left the slot empty, but it has been filled since. The undo may put the old
  // weapon back only while the slot still holds what the refused change left there.
  EXPECT_EQ(weaponOf(FERNFOX), spareWeapon());
}

TEST_F(Growth, ReplacedEquipmentIsDestroyedForFree) {
  const int gold = player().gold();
  // Keeps the uid and not the piece, because the test asks afterwards whether the player still has
  // a piece with this uid.
  const int oldWeapon = weaponOf(FERNFOX)->uid();

  giveWeapon(FERNFOX, spareWeapon());

  EXPECT_FALSE(player().getEquipment(oldWeapon));
  EXPECT_EQ(player().gold(), gold);
  expectServerAgrees();
}

TEST_F(Growth, RemovedEquipmentIsKeptButCostsGold) {
  const int gold = player().gold();
  const int oldWeapon = weaponOf(FERNFOX)->uid();

  removeWeapon(FERNFOX);

  EXPECT_TRUE(player().getEquipment(oldWeapon));
  // Only the direction is checked, so the test doesn't depend on the amount of the fee.
  EXPECT_LT(player().gold(), gold);
  expectServerAgrees();
}

TEST_F(Growth, PetWithoutOwnerCannotBeUpgraded) {
  // Opens the profile from an item, so the pet shown has no owner.
  DialogManager::showItemData(item(ItemRef::ITEM_TYPE_PET, GLIMMOTH));

  for (const auto& upgrade : UPGRADES) {
    game.click(upgrade.tabButton);
    game.expectGreyed(upgrade.upgradeButton);
  }
  // Equipment has no entry in UPGRADES because it has no upgrade button. Here the slot itself must
  // be greyed.
  game.click("equipmentTab");
  game.expectGreyed("Weapon");
}

// An untrained pet has tier 1.
TEST_F(Growth, LockedSkillNamesMissingTraining) {
  // Level 9 is missing here as well, since the level is the same as in the next test. The notice
  // must name the training first.
  openProfile(petWithLockedSkill({.training = 0}), PetWindow::TAB_INFO);

  // Tiers are shown one higher than the number of trainings: trainingReq="1" becomes TIER 2.
  game.expect("requirementTxt", "TIER 2");
}

TEST_F(Growth, LockedSkillNamesMissingLevel) {
  openProfile(petWithLockedSkill({.training = 1}), PetWindow::TAB_INFO);

  game.expect("requirementTxt", "LEVEL 9");
}

// On the server, the player still has enough gold, so a request would succeed.
TEST_F(Growth, FusionWithoutGoldShowsErrorAndSendsNothing) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  // Changes the client's gold only, and after the window has opened, so the check has to happen at
  // the click.
  player().setGold(0);

  game.click("fuseBtn");

  game.expect("RevampedDialogWindow", "enough gold");
  EXPECT_EQ(pet(GLIMMOTH)->fusion(), 0);
}

TEST_F(Growth, ArrowKeepsTab) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_TRAINING, {pet(GLIMMOTH), pet(AURORIX)});

  game.click("PetWindow/rightArrow");

  game.expect("HeroPanel", "Aurorix");
  // The name alone would also be right if the arrow had switched to another tab. This text belongs
  // to the training tab.
  game.expect("maxTrainingTxt");
}

TEST_F(Growth, ArrowsStopAtEndsOfList) {
  const PetList pets{pet(GLIMMOTH), pet(AURORIX)};

  openProfile(pets.front(), PetWindow::TAB_INFO, pets);
  EXPECT_FALSE(game.has("PetWindow/leftArrow"));
  EXPECT_TRUE(game.has("PetWindow/rightArrow"));

  // Otherwise the arrows of the first window could still be found and spoil the next two checks.
  DialogManager::clearDialogs();
  openProfile(pets.back(), PetWindow::TAB_INFO, pets);
  EXPECT_TRUE(game.has("PetWindow/leftArrow"));
  EXPECT_FALSE(game.has("PetWindow/rightArrow"));
}

TEST_F(Growth, HigherLevelCapIsAnnouncedAfterFusion) {
  earnHigherLevelCap();
  openProfile(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  // Gives a premature notice time to appear. On this tab, it must wait until the player has fused
  // the pet.
  game.wait(3000);
  EXPECT_FALSE(game.has("StarLevelUpPopup"));

  game.click("fuseBtn");

  game.expect("StarLevelUpPopup", "increased to 60");
}

// The player switches to another pet during the animation of the training.
TEST_F(Growth, HigherLevelCapIsAnnouncedEvenIfPlayerLeavesTrainedPet) {
  earnHigherLevelCap();
  openProfile(pet(GLIMMOTH), PetWindow::TAB_TRAINING, {pet(GLIMMOTH), pet(AURORIX)});

  game.click("trainBtn");
  game.click("PetWindow/rightArrow");

  // The notice must not depend on the end of an animation that belongs to the pet the player has
  // left.
  game.expect("StarLevelUpPopup");
}

TEST_F(Growth, HigherLevelCapIsAnnouncedOnInfoTab) {
  earnHigherLevelCap();

  // Opening this tab is enough, without an upgrade, unlike on the fusion tab.
  openProfile(pet(GLIMMOTH), PetWindow::TAB_INFO);

  game.expect("StarLevelUpPopup", "increased to 60");
}

TEST_F(Growth, RejectedClaimOfStarRewardsCanBeRepeated) {
  const int claimed = player().lastStarLevelClaimed();
  DialogManager::showDialog(make<StarLevelWindow>());

  // No kind of request is given, so this refuses whichever comes next, which is the claim.
  refuseNext(game.server(), ErrorCode::INSUFFICIENT_FUNDS);
  game.click("claimBtn");
  game.click("RevampedDialogWindow/\"Close\"");
  // A refused claim must not count as claimed, or the second click would have nothing left to
  // claim.
  EXPECT_EQ(player().lastStarLevelClaimed(), claimed);

  game.click("claimBtn");
  game.expect("RevampedItemListWindow", "Star Rewards");
  // One claim covers all levels reached so far, not just the next one.
  EXPECT_EQ(player().lastStarLevelClaimed(), player().starLevelData()->level());
  expectServerAgrees();  // the server has paid the rewards once, too
}

TEST_F(Growth, TopBarShowsNextStarLevelAfterClaim) {
  const Record<StarLevelData> reached = player().starLevelData();
  // Read before the claim. If the reached level needs 20 stars and the next one 35, the bar shows
  // 20 until the claim and 35 after it.
  const int starsForNext = StarLevelBook::getNextLevelStars(reached->level());
  game.click("storyBtn");  // on this page, the top bar shows stars
  game.expect("MenuStarLevelTile", std::to_string(reached->minStars()));

  DialogManager::showDialog(make<StarLevelWindow>());
  game.click("claimBtn");

  game.expect("MenuStarLevelTile", std::to_string(starsForNext));
}

TEST_F(Growth, ShardBarKeepsItsSizeWhenTabIsShownAgain) {
  openProfile(pet(GLIMMOTH), PetWindow::TAB_FUSION);
  const double height = game.find("PetWindow/progress").height();

  game.click("infoTab");
  // Shows the tab for the second time. A layout that scaled the bar from its current size would
  // change the height here.
  game.click("fusionTab");

  EXPECT_EQ(game.find("PetWindow/progress").height(), height);
}

// Orchidra is far down in the list, so its tile is only visible if the list keeps its position.
TEST_F(Growth, RosterOffersPetOnceItCanBeSummoned) {
  const std::string tile = "DroskTile\"Orchidra\"";
  game.click("Heroes");
  game.scroll("DroskansPopupPanel", tile);
  game.click(tile);

  // Sets exactly the cost, the smallest number of shards that must be enough for summoning.
  setShards(ORCHIDRA, PetUpgrades::summonCost(*PetBook::lookup(ORCHIDRA)));
  // Leads back to the list, which has to update the tile without being opened or scrolled again.
  game.click("PetInfoWindow/closeBtn");

  game.expect(tile + "/summonBtn");
  EXPECT_FALSE(game.has(tile + "/progress"));
}

TEST_F(Growth, RosterIsSortedAgainWhenTabIsSelected) {
  // Created before the level changes, so the order it starts with may be outdated.
  const auto roster = make<DroskansPopupPanel>();
  pet(GLIMMOTH)->setLevel(60);

  roster->setTab(0);

  // With std::greater the strongest pet comes first, and pets of equal power may stand in either
  // order.
  EXPECT_TRUE(std::ranges::is_sorted(roster->ownedPets(), std::greater(), &PetData::powerlevel));
}

TEST_F(Growth, ElementIconsArePreloaded) {
  // The test opens no window that would load the icons, so they must be in the cache already.
  for (const Record<PetTypeRef>& type : PetTypeBook::types()) {
    EXPECT_TRUE(AssetLoader::urlIsCached(type->icon())) << type->name();
    EXPECT_TRUE(AssetLoader::urlIsCached(type->thumbnail())) << type->name();
  }
}

class LevelCapNotice : public SharedGame {
 protected:
  static constexpr double DURATION = 2800;  // of a notice that closes by itself

  static void show(bool autoClose) {
    constexpr int levelCap = 20;
    DialogManager::showDialog(make<StarLevelUpPopup>(levelCap, autoClose));
  }
};

TEST_F(LevelCapNotice, CanCloseByItself) {
  constexpr bool autoClose = true;
  show(autoClose);
  EXPECT_TRUE(game->has("StarLevelUpPopup"));

  game->wait(DURATION);

  EXPECT_FALSE(game->has("StarLevelUpPopup"));
}

TEST_F(LevelCapNotice, CanStayUntilClick) {
  constexpr bool autoClose = false;
  constexpr Point besideNotice{5, 5};
  show(autoClose);
  // Waits as long as the other notice needs to close, to show that this one has no such timer.
  game->wait(DURATION);
  EXPECT_TRUE(game->has("StarLevelUpPopup"));

  // A click anywhere outside the notice must be enough, so this one aims near the corner of the
  // screen.
  game->click(besideNotice);

  game->gone("StarLevelUpPopup");
}

// Replaces Orchidra's texts with the longest ones that the screens must have room for.
class LongTexts : public SharedGame {
 protected:
  static void SetUpTestSuite() {
    // Must come first, since the code below uses the game's server and its player.
    SharedGame::SetUpTestSuite();

    pugi::xml_document book;
    // Edits a copy, so the server's own data keeps the original texts.
    const pugi::xml_node pets =
        book.append_copy(game->server().data.root("PetBook.xml")).child("pets");
    // If there were no such pet, pugixml would return an empty node and silently ignore the
    // changes below.
    pugi::xml_node orchidra = pets.find_child_by_attribute("id", std::to_string(ORCHIDRA).c_str());

    orchidra.attribute("name") = "Worldmother Wormwood II";
    // The sentence has 11 characters with its space. After 27 rounds the story has 297, so one
    // more round brings it to 308.
    std::string story;
    while (story.size() < 300) story += "It sleeps. ";
    orchidra.attribute("desc") = story.c_str();
    // A pugixml node is a handle to the document, so the attribute can be changed through a const
    // reference.
    for (const pugi::xml_node& skill : orchidra.child("skills"))
      skill.attribute("name") = "Overwhelming Vines";
    pugi::xml_node fusions = orchidra.child("fusions");
    // child() returns the first locator each time, so the list grows by eight copies of it.
    for (int i = 0; i < 8; ++i) fusions.append_copy(fusions.child("locator"));

    XMLBook::addXML("PetBook.xml", std::move(book));
    // The book must be built again before the lookup below, or the new pet would get a record with
    // the old texts.
    PetBook::init();
    player().addPet(make<PetData>(PetBook::lookup(ORCHIDRA), PetState{.uid = 999, .training = 1}));
  }

  // Shows the object, and fails if one of its texts is cut off.
  static void expectToFit(const Ref<DisplayObject>& object) {
    DialogManager::showDialog(object);
    game->check();
  }

  // Initialized anew for each test, after SetUpTestSuite() has given the pet to the player.
  const Ref<PetData> orchidra = pet(ORCHIDRA);
};

TEST_F(LongTexts, FitIntoSkillList) { expectToFit(make<PetSkillsWindow>(orchidra)); }

TEST_F(LongTexts, FitIntoListOfPlacesForShards) {
  expectToFit(make<PetShardLocatorWindow>(orchidra->petRef().get()));
}

TEST_F(LongTexts, FitIntoNoticeOfNewSkill) {
  // All skills got the same long name, so the first one can stand for the others.
  const Record<PetSkillRef> skill = orchidra->petRef()->getSkillRef(1);
  expectToFit(make<RevampedPetSkillUnlockWindow>(skill, orchidra));
}

TEST_F(LongTexts, FitIntoTileOfRoster) {
  const auto tile = make<DroskTile>(orchidra->petRef());
  // There is no list around the tile to give it a place, so it is positioned before it is shown.
  tile->standAtCenter();
  expectToFit(tile);
}

TEST_F(LongTexts, FitIntoProfile) {
  expectToFit(make<PetWindow>(orchidra));

  // A banner that grows with the name would cut nothing off, but it could become wider than the
  // panel.
  EXPECT_LT(game->find("nameBanner").width(), game->find("HeroPanel").width());
}

TEST_F(LongTexts, FitIntoPreviewAboveStats) {
  expectToFit(make<PetInfoWindow>(orchidra->petRef()));

  // Both rectangles are requested with the same argument, so that their coordinates can be
  // compared.
  const Rect description = game->find("descTxt").bounds(nullptr);
  const Rect stats = game->find("attackTxt").bounds(nullptr);
  // Touching isn't allowed either: a description that ends at 200 needs stats that start below
  // 200.
  EXPECT_LT(description.bottom(), stats.y);
}

}  // namespace
