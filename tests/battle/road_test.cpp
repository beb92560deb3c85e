/*
 * Plays battles in the first zone through the client's own buttons and checks that the client and
 * the local server agree on the results. The fixture prepares a saved account and logs in; each
 * test then opens the zone, enters a node and lets the battle play itself. After a finished
 * battle, a new log-in or a cut connection, one shared check compares the client's current
 * character with the account the server has saved. Steps depend on the screen the previous one
 * left behind, so the zone must be open before a node is entered.
 */
#include <gmock/gmock.h>

#include "es/EsConstants.h"
#include "localserver/game/Holdings.h"
#include "model/item/ItemBook.h"
#include "model/job/JobBook.h"
#include "model/pet/PetData.h"
#include "model/zone/Zones.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"

using namespace EsConstants;
using localserver::Json;

namespace {

// A young team on its way through the first zone, against the local server's own battles.
struct MainRoad : PlayTest {
  MainRoad() {
    play({"server set veteran cha31/0/tea2 [2,4,8,10]", "server set veteran cha13/0/zon3 [0,1,1,1]",
          "server set veteran cha13/0/zon7 [-1,3,3,3]", "login veteran"});
  }

  void openZone() { play({"click storyBtn", "click zone1/hitbox"}); }
  void enter(int node) {
    const std::string button = "node" + std::to_string(node) + "/battleBtn";
    play({"scroll RevampedZoneWindow " + button, "click " + button, "click fightIcon",
          "click autoPlayBtn"});
  }
  void finish() {
    play({"until RevampedVictoryWindow", "wait 6000"});
    // A loop, because more than one unlock window may appear in turn, and each is closed before
    // nextBtn is clicked.
    while (game.has("RevampedPetSkillUnlockWindow"))
      play({"click RevampedPetSkillUnlockWindow/closeBtn", "wait 1000"});
    play({"click nextBtn", "until gone BattleScreen", "wait 8000"});
  }

  const Json& state() { return game.account("veteran").saved(); }
  int victories(int node) {
    return Character::current()->zones()->getZoneData(1, 0)->getNodeCompleteCount(node);
  }

  void expectAgreement(const std::string& when) {
    SCOPED_TRACE(when);
    Character& player = *Character::current();
    EXPECT_EQ(player.gold(), state().at(CHARACTER_GOLD));
    EXPECT_EQ(player.credits(), state().at(CHARACTER_CREDITS));
    localserver::Stored::Journal unsaved;
    localserver::Player stored(unsaved, player.id(), state());
    // Energy is compared with what refill returns for the saved account, not with the saved number
    // itself as gold and credits are.
    EXPECT_EQ(player.energy(),
              refill(game.server(), stored, localserver::ENERGY, 0).at(CHARACTER_ENERGY));
    EXPECT_EQ(player.exp(), state().at(CHARACTER_EXP));
    EXPECT_EQ(player.bps(), state().at(CHARACTER_BPS));
    EXPECT_EQ(player.level(), state().at(CHARACTER_LEVEL));
    EXPECT_EQ(player.equipment().size(), state().at(CHARACTER_EQUIPMENT).size());
    for (const Json& stack : state().at(CHARACTER_INVENTORY_ITEMS))
      EXPECT_EQ(player.getItemQty(ItemBook::lookup(stack.at(ITEM_ID), stack.at(ITEM_TYPE))),
                stack.at(ITEM_QTY))
          << stack;
    for (const Json& pet : state().at(CHARACTER_PETS)) {
      EXPECT_EQ(player.getPet(pet.at(PET_UID))->exp(), pet.at(PET_EXP)) << pet;
      EXPECT_EQ(player.getPet(pet.at(PET_UID))->level(), pet.at(PET_LEVEL)) << pet;
    }
    // The first saved zone entry is compared with zone 1 at difficulty 0, the one these tests
    // play.
    const Json& progress = state().at(CHARACTER_ZONES)[0];
    const Ref<ZoneData> zone = player.zones()->getZoneData(1, 0);
    EXPECT_EQ(Json(zone->nodeCompletes()), progress.at(ZONE_NODE_COMPLETES));
    for (std::size_t node = 0; node < progress.at(ZONE_STARS).size(); ++node)
      EXPECT_EQ(zone->getStarsForNode(node), progress.at(ZONE_STARS)[node]) << node;
    EXPECT_THAT(game.flaws(), testing::IsEmpty());
  }
};

TEST_F(MainRoad, WhatIsWonIsThereAfterANewLogIn) {
  // Read before the first battle, as plain numbers that outlast the restart below.
  const int gold = Character::current()->gold(), exp = Character::current()->getPet(2)->exp();
  openZone();
  for (int node : {4, 5}) {
    enter(node);
    finish();
    expectAgreement("after node " + std::to_string(node));
  }
  play({"restart", "login veteran"});
  expectAgreement("after a new log-in");
  // Two victories at 80 gold each, so the total must be 160 above the start.
  EXPECT_EQ(Character::current()->gold(), gold + 2 * 80);
  EXPECT_GT(Character::current()->getPet(2)->exp(), exp);
  EXPECT_GE(Character::current()->zones()->getZoneData(1, 0)->getStarsForNode(5), 1);
}

TEST_F(MainRoad, GoNowLeavesTheVictoryWindowStanding) {
  openZone();
  enter(4);
  game.until("RevampedVictoryWindow");
  JobRef::navigator(*JobBook::lookup(1));
  game.expect("RevampedDialogWindow", "Leave the battlefield");
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

TEST_F(MainRoad, ACutConnectionLosesNoVictoryAndCountsNoneTwice) {
  // Ends at the menu with no dialog open, so openZone can follow directly.
  const auto reconnect = [&] {
    play({"server drop", "click \"Reconnect\"", "until MenuScreen", "wait 3000"});
    DialogManager::clearDialogs();
  };
  openZone();
  enter(4);
  reconnect();
  EXPECT_EQ(victories(4), 0);
  expectAgreement("cut in the first turn");

  openZone();
  enter(4);
  // Stars are indexed by node, so a fifth entry means the server has saved node 4. The wait ends
  // after at most 5000 steps of 100 ms.
  for (int i = 0; i < 5000 && state().at(CHARACTER_ZONES)[0].at(ZONE_STARS).size() < 5; ++i)
    game.wait(100);
  // The client must still be showing the battle here, or this would repeat the last case below.
  ASSERT_FALSE(game.has("RevampedVictoryWindow"));
  reconnect();
  EXPECT_EQ(victories(4), 1);
  expectAgreement("cut while the last blow is shown");

  openZone();
  enter(4);
  game.until("RevampedVictoryWindow");
  reconnect();
  // The victory from the second cut still counts, so this one makes two.
  EXPECT_EQ(victories(4), 2);
  expectAgreement("cut at the victory window");
}

}  // namespace
