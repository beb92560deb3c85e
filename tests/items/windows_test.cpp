/*
 * Plays the item windows through a Driver, which clicks, types and looks at the screen, and checks
 * the effect on the windows, the player and the local server. Tests based on SharedGame share a
 * running game, so they leave it unchanged, restore it or use up different things. ItemWindows
 * logs in for each test, spends gold and items, and compares the player with the server
 * afterwards. Other fixtures apply replies directly, send requests without a window or fill the
 * books with long texts. The uids and tile numbers below belong to the data of the player
 * "veteran".
 */
#include <gmock/gmock.h>
#include <sstream>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/Wire.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemReplies.h"
#include "model/item/MaterialBook.h"
#include "model/item/ShardBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/utility/SaveState.h"
#include "tests/SharedGame.h"
#include "tests/SharedServer.h"
#include "ui/character/CharacterInventoryWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentSelectWindow.h"
#include "ui/equipment/EquipmentUpgradeWindow.h"
#include "ui/gem/GemWindow.h"
#include "ui/item/ItemListWindow.h"
#include "ui/item/ItemLootWindow.h"
#include "ui/item/SortDropdown.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/shop/sharddust/ShardDustWindow.h"
#include "ui/utility/Layout.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Pieces of the veteran's equipment, by uid.
constexpr int PERFECT_PIECE = 101, WORN_CHARM = 107, SPARE_SWORD = 127, GOOD_CHARM = 148,
              SPARE_PIECE = 149, POOR_CHARM = 156;
// Pets of the veteran, by uid. WEARER wears the charm.
constexpr int BARE_PET = 1, WEARER = 37;
// These are ids of kinds of gems in the GemBook, not uids of things that the player owns.
constexpr int RUBY = 1, GRAND_RUBY = 3, SMALL_OPAL = 16;

// The tiles of the spare charms after a search for "charm". Sacrificing one costs 100 gold for each
// per cent of quality that it adds.
constexpr const char *POOR_CHARM_TILE = "ItemTile#1", *GOOD_CHARM_TILE = "ItemTile#2",
                     *THIRD_CHARM_TILE = "ItemTile#3";
// The charms add 2 % and 17 %, which makes 200 and 1,700 gold. The cost isn't reduced if the
// quality reaches its maximum before all of that is used.
constexpr int POOR_CHARM_COST = 2 * 100, GOOD_CHARM_COST = 17 * 100;

// Looks the piece up at each call, so the result is empty once the piece has been sacrificed.
Ref<EquipmentData> piece(int uid) { return player().getEquipment(uid); }
int held(const Record<ItemRef>& item) { return player().getItemQty(item); }
int heldDust() { return held(CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST)); }

// Opens the window of a piece with all its buttons.
void inspect(int uid) { DialogManager::showItemData(piece(uid), {.allowUse = true}); }

void openUpgrade(int uid) {
  DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(piece(uid)));
}

// Presses the back key.
void goBack() { dynamic_cast<GameDisplay&>(*DialogManager::getLastDialog()).doBack(); }

// The click comes first because typing names no target and goes to the field that has the focus.
void search(Driver& game, const std::string& text) {
  game.click("searchTxt");
  game.type(text);
}

// Returns the number of visible objects of this class.
int countOf(const std::string& name, Driver& game) {
  game.comeToRest();
  // Numbers of objects start at 1, and the first one that isn't found ends the count. With #1 to
  // #3 on the screen, #4 is missing and the result is 3.
  int count = 0;
  while (game.has(name + "#" + std::to_string(count + 1))) ++count;
  return count;
}

// Looks at windows without changing anything.
using ItemDetails = SharedGame;

TEST_F(ItemDetails, EquipmentShowsQualityWearerAndBonuses) {
  inspect(WORN_CHARM);

  game->expect("qualityTxt", "Quality: 96%");
  game->expect("equippedTxt", player().getPet(WEARER)->name());
  game->expect("bonusesBtn");
}

TEST_F(ItemDetails, PerfectEquipmentCannotBeUpgraded) {
  inspect(PERFECT_PIECE);

  // The button is still there but disabled. Without allowUse, as in the next test, it is missing
  // altogether.
  game->expectGreyed("upgradeBtn");
}

TEST_F(ItemDetails, EquipmentHasNoButtonsUnlessItCanBeUsed) {
  DialogManager::showItemData(piece(SPARE_SWORD));

  // Waits until the window is there. Otherwise the checks for missing things could pass just
  // because nothing is shown yet.
  game->expect("socket2");
  EXPECT_FALSE(game->has("upgradeBtn"));
  EXPECT_FALSE(game->has("bonusesBtn"));
  EXPECT_FALSE(game->has("\"Quality\""));
}

// Shops show a sample before the player owns the piece. It always has a quality of 80 %.
TEST_F(ItemDetails, SampleOfEquipmentCanOnlyBeClaimed) {
  constexpr int anyKind = 3;
  // Passes a record of the book and not a piece of the player, so there is no uid and the window
  // has to make up a sample.
  DialogManager::showItem(EquipmentBook::lookup(anyKind));
  game->expect("qualityTxt", "Quality: 80%");
  game->expectGreyed("socket0");

  game->click("\"Claim\"");

  game->gone("RevampedEquipmentWindow");
}

// Chooses spare charms that will be sacrificed to upgrade the worn one, which has a quality of 96
// %.
class CharmUpgrade : public SharedGame {
 protected:
  CharmUpgrade() {
    openUpgrade(WORN_CHARM);
    // The tile numbers of the charms hold only for the filtered list, so the search belongs to the
    // setup of each test.
    search(*game, "charm");
  }
};

TEST_F(CharmUpgrade, AddsQualityAndCostOfChosenPieces) {
  game->click(POOR_CHARM_TILE);
  game->expect("qualityBonusTxt", "+2%");
  game->expect("qualityNextTxt", "98%");  // 96 % + 2 %

  // The first charm keeps its tile after it has been chosen, so the good charm is still number 2.
  game->click(GOOD_CHARM_TILE);
  game->expect("qualityNextTxt", "100%");  // the maximum
  // 96 % + 2 % + 17 % would be 115 %. The quality stops at 100 %, but both pieces are charged in
  // full: 200 + 1,700 = 1,900 gold.
  game->expect("costTxt", std::to_string(POOR_CHARM_COST + GOOD_CHARM_COST));
}

TEST_F(CharmUpgrade, AcceptsNoMorePiecesThanItNeeds) {
  // Only 4 % are missing, so the 17 % of this charm are already more than enough.
  game->click(GOOD_CHARM_TILE);
  game->expect("qualityNextTxt", "100%");

  // Instead of adding the piece, this click brings up a message.
  game->click(THIRD_CHARM_TILE);

  game->expect("RevampedDialogWindow", "any better");
}

TEST_F(CharmUpgrade, ClickOnChosenPieceTakesItBack) {
  // A chosen piece gets a small tile of its own, apart from its tile in the list.
  const std::string chosenPiece = "ItemTileSmall#1";
  game->click(POOR_CHARM_TILE);
  game->expect("qualityNextTxt", "98%");

  game->click(chosenPiece);

  game->expect("qualityNextTxt", "96%");  // the current quality
}

TEST_F(ItemDetails, SocketOffersOnlyFittingGems) {
  inspect(WORN_CHARM);

  game->click("socket2");

  constexpr int emeralds = 3, opals = 3;
  EXPECT_EQ(countOf("ItemTile", *game), emeralds + opals);
}

TEST_F(ItemDetails, SocketDoesNotOfferSameGemAgain) {
  inspect(WORN_CHARM);

  game->click("socket0");

  // No gem has been clicked yet. GemIsNotAddedIfServerRejectsPayment chooses one for the same
  // socket and can then press this button.
  game->expectGreyed("equipBtn");
}

// Returns the ids of four gems in the order at this position of the dropdown.
std::vector<int> sortedGems(int position) {
  // Sets the order through the saved preference instead of a click, before the dropdown is made.
  // The value remains saved afterwards, so each call sets its own.
  Droskans::SAVE_STATE().setGem_select_window_sort_preferences(position);
  const auto dropdown = make<SortDropdown>(std::vector<SortDropdown::Order>{},
                                           &SaveState::gem_select_window_sort_preferences,
                                           &SaveState::setGem_select_window_sort_preferences);
  ItemList gems;
  // This order differs from all the expected ones, so a list that wasn't sorted at all would fail.
  for (int id : {1, 13, 9, 2}) gems.push_back(make<ItemData>(GemBook::lookup(id)));

  std::vector<int> ids;
  for (const Ref<ItemData>& gem : dropdown->sorted(gems)) ids.push_back(gem->itemID());
  return ids;
}

TEST_F(ItemDetails, SortOrderPutsHighestStatFirst) {
  constexpr int attack = 1, health = 3;

  EXPECT_THAT(sortedGems(attack), ElementsAre(2, 1, 13, 9));  // 13 and 9 have none
  EXPECT_THAT(sortedGems(health), ElementsAre(13, 9, 2, 1));
}

TEST_F(ItemDetails, UnknownSortOrderMeansRarity) {
  constexpr int rarity = 0, unknown = 7;

  EXPECT_THAT(sortedGems(unknown), ElementsAre(9, 2, 13, 1));
  // A saved number may lie outside the available orders. It must act like position 0 and not be
  // used as an index.
  EXPECT_EQ(sortedGems(unknown), sortedGems(rarity));
}

// The list contains a copy of the pet, but only the player's own pet can be upgraded.
TEST_F(ItemDetails, RewardListOpensPlayersOwnPet) {
  const Ref<PetData> own = player().getPet(BARE_PET);
  DialogManager::showDialog(make<RevampedItemListWindow>("Rewards", ItemList{own->copy()}));

  game->click("ItemListTile");
  // Waits for the window, so that it can be fetched by its class below.
  game->expect("PetWindow");

  EXPECT_EQ(DialogManager::getDialogByClass<PetWindow>()->petData(), own);
}

// Lets the player choose equipment for a pet.
class EquipmentChooser : public SharedGame {
 protected:
  static constexpr int REMOVAL_PRICE = 3000;

  // The game is shared, so the gold that a test sets has to be put back. A destructor does this
  // even if an assertion ends the test early.
  ~EquipmentChooser() override { player().setGold(gold_); }

  void choose(int pet, int slot, EquipmentSelectWindow::Subtypes subtypes = {}) {
    // Kept in a member because tests ask it for the selected piece after the window has closed.
    // Without subtypes, all kinds for the slot are listed.
    list = make<EquipmentSelectWindow>(slot, subtypes, player().getPet(pet));
    const auto window = make<RevampedEquipmentSelectWindow>(list);
    // The name of the event is captured by copy, because the loop variable no longer exists when
    // the listener runs.
    for (Name type : {event::select, event::clear})
      window->on(type, nullptr, [this, type] { choices.emplace_back(type.text()); });
    DialogManager::showDialog(window);
  }

  Ref<EquipmentSelectWindow> list;   // the pieces in the window
  std::vector<std::string> choices;  // "select" or "clear"

 private:
  // Initialized before the body of a test runs, so this is the amount from before any change.
  const int gold_ = player().gold();
};

TEST_F(EquipmentChooser, ListsFittingPiecesThatNoOtherPetWears) {
  choose(BARE_PET, EquipmentRef::TYPE_WEAPON, {{EquipmentBook::getSubtype("staff")}});

  // Nothing is chosen yet, so there is no power level to show and nothing to equip.
  game->expect("powerLvlTxt", "--");
  game->expectGreyed("equipBtn");
  EXPECT_EQ(countOf("ItemTile", *game), 4);
}

TEST_F(EquipmentChooser, ReportsSelectedPieceAfterQuestion) {
  choose(BARE_PET, EquipmentRef::TYPE_WEAPON);
  search(*game, "Tidebell");
  game->click("ItemTile");

  game->click("equipBtn");
  game->click("yesBtn");
  // The choice is reported after the question has been answered, so the test waits for the window
  // to close before it reads the result.
  game->gone("RevampedEquipmentSelectWindow");

  EXPECT_THAT(choices, ElementsAre("select"));
  EXPECT_EQ(list->selectedData()->equipmentRef()->name(), "Tidebell Staff");
}

TEST_F(EquipmentChooser, BackKeyAndCloseButtonCancelReplacement) {
  choose(WEARER, EquipmentRef::TYPE_NECK);
  game->click("ItemTile#1");

  // The same button reads "Replace" once a tile is chosen and "Remove" as long as none is, so the
  // label in the selector also checks the state.
  game->click("replaceBtn\"Replace\"");
  goBack();
  game->gone("RevampedDialogWindow");

  // This works only if the back key closed just the question and left the window behind it open
  // with its chosen tile.
  game->click("replaceBtn\"Replace\"");
  game->click("RevampedDialogWindow/closeBtn");
  game->gone("RevampedDialogWindow");
  EXPECT_THAT(choices, IsEmpty());
}

TEST_F(EquipmentChooser, RemovesPieceIfPlayerCanPay) {
  choose(WEARER, EquipmentRef::TYPE_NECK);
  // Having exactly the price is enough. One gold less, as in the next test, is not.
  player().setGold(REMOVAL_PRICE);

  game->click("replaceBtn\"Remove\"");
  game->click("yesBtn");

  EXPECT_THAT(choices, ElementsAre("clear"));
}

TEST_F(EquipmentChooser, DoesNotRemovePieceForTooLittleGold) {
  choose(WEARER, EquipmentRef::TYPE_NECK);
  // The gold changes after the window has opened, so the window must look at the current amount
  // and not at one that it remembered.
  player().setGold(REMOVAL_PRICE - 1);

  game->click("replaceBtn\"Remove\"");
  game->click("yesBtn");

  game->expect("RevampedDialogWindow", "enough gold");
  EXPECT_THAT(choices, IsEmpty());
}

// The question about a replacement has a second button, which only removes the old piece.
TEST_F(EquipmentChooser, NamesPriceIfPlayerRemovesPieceInsteadOfReplacingIt) {
  choose(WEARER, EquipmentRef::TYPE_NECK);
  game->click("ItemTile#1");

  game->click("replaceBtn\"Replace\"");
  // Here noBtn doesn't cancel. It leads to a second question that names the price, and only the
  // answer to that one reports "clear".
  game->click("noBtn\"Remove\"");
  game->expect("RevampedDialogWindow", "3,000");
  game->click("yesBtn");

  EXPECT_THAT(choices, ElementsAre("clear"));
}

class ItemWindows : public SharedServer {
 protected:
  ItemWindows() { game.login("veteran"); }
  // Runs after each test, so the windows that a test leaves open are also checked for texts that
  // are cut off.
  void TearDown() override { game.check(); }

  // Starts the client afresh, which separates what the server or the saved settings keep from what
  // the client only calculated or remembered.
  void logInAgain() {
    game.restart();
    game.login("veteran");
  }

  // Chooses a charm to sacrifice for the worn one. The game asks whether to do it.
  void prepareUpgrade() {
    openUpgrade(WORN_CHARM);
    search(game, "charm");
    game.click(GOOD_CHARM_TILE);
    game.click("upgradeBtn");
    // Stops at the question, so that each test can give the answer in its own way.
    game.expect("yesBtn");
  }

  // Puts a small opal into the empty socket of the charm.
  void addOpalToCharm() {
    inspect(WORN_CHARM);
    game.click("socket2");
    search(game, "small opal");
    game.click("ItemTile");
    game.click("equipBtn");
    game.click("yesBtn");
    game.gone("GemSelectWindow");
    // The plus marks an empty socket. Callers read the player right after this, so it isn't enough
    // that the window with the gems has closed.
    game.gone("socket2/plus");
  }
};

TEST_F(ItemWindows, UpgradeCostsGoldAndChosenPiece) {
  const int gold = player().gold();
  prepareUpgrade();

  game.click("yesBtn");
  game.wait(500);

  // The whole 1,700 gold are due although the charm lacked only 4 % of quality.
  EXPECT_EQ(player().gold(), gold - GOOD_CHARM_COST);
  EXPECT_FALSE(piece(GOOD_CHARM));
  EXPECT_TRUE(piece(POOR_CHARM));  // wasn't chosen
  // The client could show the right numbers without the server having stored them.
  expectServerAgrees();
}

TEST_F(ItemWindows, UpgradeStrengthensWearerEvenIfWindowClosesBeforeAnswer) {
  const double power = player().getPet(WEARER)->powerlevel();
  prepareUpgrade();

  // Unlike game.click(), this doesn't wait for the answer.
  Util::click(&game.find("yesBtn"));
  // Takes the window away while the request is under way. Updating the piece and the power of its
  // wearer must therefore not depend on the window still being there.
  DialogManager::getDialogByClass<RevampedEquipmentUpgradeWindow>()->remove();
  game.wait(500);

  EXPECT_EQ(piece(WORN_CHARM)->qualityDisplay(), "100%");
  EXPECT_GT(player().getPet(WEARER)->powerlevel(), power);
}

TEST_F(ItemWindows, AddingGemCostsGemAndFee) {
  constexpr int fee = 100;
  const Record<ItemRef> opal = GemBook::lookup(SMALL_OPAL);
  const int gold = player().gold(), opals = held(opal);

  addOpalToCharm();

  // Socket 2 is the last one, so its gem is at the end of the ids.
  EXPECT_EQ(piece(WORN_CHARM)->getGemIDs().back(), SMALL_OPAL);
  EXPECT_EQ(held(opal), opals - 1);
  EXPECT_EQ(player().gold(), gold - fee);
  expectServerAgrees();
}

TEST_F(ItemWindows, AddedGemStrengthensWearer) {
  const double powerBefore = player().getPet(WEARER)->powerlevel();

  addOpalToCharm();

  const double power = player().getPet(WEARER)->powerlevel();
  EXPECT_GT(power, powerBefore);
  logInAgain();
  // Compares doubles without a tolerance, so client and server must calculate the power in exactly
  // the same way. A change to the formula on one side alone breaks this.
  EXPECT_EQ(player().getPet(WEARER)->powerlevel(), power);  // calculated by the server
}

TEST_F(ItemWindows, GemIsNotAddedIfServerRejectsPayment) {
  const int gold = player().gold();
  const std::vector<int> gems = piece(WORN_CHARM)->getGemIDs();
  inspect(WORN_CHARM);
  game.click("socket0");
  // The path limits the search to tiles inside the window with the gems.
  game.click("GemSelectWindow/ItemTile");

  // Set up right before the payment, so that it hits this request and no earlier one. A gem needs
  // a payment, so without it neither the gold nor the sockets may change.
  refuseNext(game.server(), CharacterDALC::REMOVE_GOLD, ErrorCode::SERVER_MAINTENANCE);
  game.click("equipBtn");
  game.click("yesBtn");
  game.expect("RevampedDialogWindow");

  EXPECT_EQ(player().gold(), gold);
  EXPECT_EQ(piece(WORN_CHARM)->getGemIDs(), gems);
}

// The list contains a copy of the piece, but only the player's own piece can be upgraded.
TEST_F(ItemWindows, RewardListOpensPlayersOwnEquipment) {
  const Ref<EquipmentData> own = piece(SPARE_SWORD);
  DialogManager::showDialog(make<RevampedItemListWindow>("Rewards", ItemList{own->copy()}));
  game.click("ItemListTile");
  game.expect("socket0/plus");  // the first socket is empty

  own->setGems({GemBook::lookup(GRAND_RUBY)});

  game.gone("socket0/plus");  // the window wouldn't notice it if it showed the copy
}

TEST_F(ItemWindows, GrinderTurnsShardsIntoPromisedDust) {
  const int promised = player().futureShardDust();
  const int dust = heldDust();
  // With no dust to gain, the checks below would pass even if the button did nothing.
  ASSERT_GT(promised, 0);
  DialogManager::showDialog(make<ShardDustWindow>());

  game.click("crunchBtn");

  game.expect("amountToGainTxt", "0");
  game.gone("ItemThumbnail");  // no shards are left
  EXPECT_EQ(heldDust(), dust + promised);
  expectServerAgrees();
}

// The server is slow, so the second click comes before the first answer.
TEST_F(ItemWindows, DoubleClickOnGrinderSendsOneRequest) {
  DialogManager::showDialog(make<ShardDustWindow>());
  int answers = 0;
  const auto listener = make<Object>();
  // Counts answers and not clicks, because a second request would bring an answer of its own.
  CharacterDALC::on(CharacterDALC::GRIND_MAX_FUSION_SHARDS, listener, [&] { ++answers; });
  tellServer("lag 300");

  // The position is taken once, so the second click hits the same spot even if the button changes
  // after the first.
  const Point button = game.aim("crunchBtn");
  game.click(button);
  game.click(button);
  game.wait(1000);  // long enough for two answers

  EXPECT_EQ(answers, 1);
}

// Receives replies that say how much is left after a purchase. The lowest possible number must not
// turn into a huge positive one.
class LowestAmount : public SharedGame {
 protected:
  using Json = localserver::Json;
  // The lowest int is one further from zero than the highest, so negating it, or subtracting it
  // from zero or more, goes out of range.
  static constexpr int LOWEST = std::numeric_limits<int>::min();

  static void receiveDustLeft(int amount) {
    using namespace EsConstants;
    const Json reply = {{CHARACTER_FUSION_DUST, amount}, {FUSION_DUST_PETS_GRINDED, {WEARER}}};
    // Applies the reply straight to the player, so no server has to send such a number.
    applyShardGrind(player(), localserver::toServerObject(reply));
  }
  static void receiveMaterialLeft(const ItemRef& material, int amount) {
    using namespace EsConstants;
    const Json left = {
        {ITEM_ID, material.id()}, {ITEM_TYPE, material.itemType()}, {ITEM_QTY, amount}};
    const Json reply = {{PET_UID, 0}, {CHARACTER_GOLD, 5}, {CHARACTER_INVENTORY_ITEMS, {left}}};
    PetUpgrades::applyTraining(player(), localserver::toServerObject(reply));
  }
};

TEST_F(LowestAmount, OfDustDoesNotMakePlayerRich) {
  // The player must start with some dust. Otherwise the last check would hold even if the reply
  // had been ignored.
  ASSERT_GT(heldDust(), 0);

  receiveDustLeft(LOWEST);

  // Zero and negative amounts are both accepted. Only a positive one would let the player spend
  // dust.
  EXPECT_LE(heldDust(), 0);
}

TEST_F(LowestAmount, OfMaterialDoesNotMakePlayerRich) {
  const Record<ItemRef> material = MaterialBook::lookup(3);
  ASSERT_GT(held(material), 0);

  receiveMaterialLeft(*material, LOWEST);

  EXPECT_LE(held(material), 0);
}

// Sends requests that the windows never send. The tests share a game, because each of them uses up
// other things.
class InvalidRequests : public SharedGame {
 protected:
  static constexpr int NO_ERROR = 0;

  int errorFor(const Request& request) {
    // Stands for no answer at all. It differs from NO_ERROR, so a request that is never answered
    // can't pass as a success.
    int error = -1;
    ask(request, nullptr, [&] { error = NO_ERROR; },
        {.showError = false, .failed = [&](DALCEvent& reply) { error = reply.error(); }});
    // Both callbacks write to the local variable, so this has to be long enough for the answer to
    // arrive before the method returns.
    game->wait(500);
    return error;
  }
  // The target has to be a piece that the player owns, since it is dereferenced. The sacrifices
  // are sent as bare uids, so they may name pieces that don't exist.
  int errorForUpgrade(int target, const std::vector<int>& sacrifices) {
    return errorFor(EquipmentDALC::doUpgradeQuality(*piece(target), sacrifices));
  }
  // Pays 100 gold for a gem and puts it into a socket of the spare sword.
  int errorForGem(int socket, int gem) {
    // Sent before the request for the gem, because the server expects the fee to be paid by then.
    // Only the error of the second request is returned.
    CharacterDALC::doRemoveGold(100);
    return errorFor(
        EquipmentDALC::doSetGemSlot(socket, *piece(SPARE_SWORD), GemBook::lookup(gem).get()));
  }
};

TEST_F(InvalidRequests, ToUpgradePerfectEquipmentAreRejected) {
  EXPECT_EQ(errorForUpgrade(PERFECT_PIECE, {POOR_CHARM}), ErrorCode::EQUIPMENT_MAX_QUALITY);
}

TEST_F(InvalidRequests, ToSacrificeUnavailableEquipmentAreRejectedWithoutLoss) {
  constexpr int unknown = 9999;
  // In this order: the same piece twice, the piece that is being upgraded, one that a pet wears,
  // and a uid that nobody has.
  for (int invalid : {SPARE_PIECE, SPARE_SWORD, WORN_CHARM, unknown})
    EXPECT_EQ(errorForUpgrade(SPARE_SWORD, {SPARE_PIECE, invalid}), ErrorCode::INVALID_EQUIPMENT)
        << invalid;

  // Succeeds only if the rejected requests didn't use up the spare piece. It does use it up, so it
  // has to come last.
  EXPECT_EQ(errorForUpgrade(SPARE_SWORD, {SPARE_PIECE}), NO_ERROR);
}

TEST_F(InvalidRequests, ToSetGemIntoWrongSocketAreRejected) {
  constexpr int forRuby = 0, forEmerald = 1, missing = 3;

  EXPECT_EQ(errorForGem(missing, RUBY), ErrorCode::INVALID_GEM_SLOT);
  EXPECT_EQ(errorForGem(forEmerald, RUBY), ErrorCode::INVALID_GEM_SLOT);
  // The same gem with the same payment is accepted here, so the errors above come from the socket.
  // Sockets are counted from 0.
  EXPECT_EQ(errorForGem(forRuby, RUBY), NO_ERROR);
}

TEST_F(InvalidRequests, ToSetGemForTooLittleGoldAreRejected) {
  constexpr int forRuby = 0, expensiveRuby = 3;

  // The helper always pays 100 gold, which is too little for this gem. The socket itself would
  // fit.
  EXPECT_EQ(errorForGem(forRuby, expensiveRuby), ErrorCode::NOT_ENOUGH_GOLD);
}

// The filter "Training" shows only materials.
TEST_F(ItemWindows, InventoryRemembersFilter) {
  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());
  game.click("dropdown");
  game.click("\"Training\"");

  logInAgain();
  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());

  game.expect("dropdown", "Training");
  // The search by type leaves out empty stacks, so its size can be compared with the number of
  // tiles.
  const auto materials = player().inventory().getItemsByType(ItemRef::ITEM_TYPE_MATERIAL);
  EXPECT_EQ(countOf("ItemTileSmall", game), std::ssize(materials));
}

TEST_F(ItemWindows, InventoryKeepsScrollPositionWhenItemsChange) {
  DialogManager::showDialog(make<RevampedCharacterInventoryWindow>());
  const std::string beforeScrolling = game.tree("ItemTileSmall#1");  // includes its position
  game.wheel(game.aim("ItemTileSmall#8"), -6);
  game.wait(1000);
  const std::string scrolled = game.tree("ItemTileSmall#1");
  // If the list hadn't moved, keeping its position would prove nothing.
  ASSERT_NE(scrolled, beforeScrolling);

  // Announces a change without making one, so the list is updated while its tiles stay comparable.
  player().dispatch(CharacterEvent::INVENTORY_CHANGE);
  game.wait(1000);

  EXPECT_EQ(game.tree("ItemTileSmall#1"), scrolled);
}

// Plays with the longest names and the largest numbers that the windows must have room for.
class LongTexts : public SharedGame {
 protected:
  static constexpr int HUGE_NUMBER = 987654321;

  static void SetUpTestSuite() {
    // Takes the place of the setup of SharedGame for this suite and runs once. The game has to
    // exist first, because its server holds the books. The restart makes the client read the
    // changed books, and the login has to precede the quantities, which belong to the logged-in
    // player.
    game = std::make_unique<Driver>();
    for (const char* file : {"EquipmentBook.xml", "GemBook.xml", "MaterialBook.xml"})
      lengthen(file);
    game->restart();
    game->login("veteran");

    player().setItemQty(ShardBook::lookup(WEARER), HUGE_NUMBER);
    player().setItemQty(CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST), HUGE_NUMBER);
    player().setItemQty(GemBook::lookup(GRAND_RUBY), HUGE_NUMBER);
  }

  static void lengthen(const char* file) {
    pugi::xml_document book;
    // Edits a copy. The server gets the result as text at the end, when all attributes have been
    // changed.
    book.append_copy(game->server().data.root(file));
    // The path selects attributes that exist, so an element without a description, for example,
    // doesn't get one.
    const auto setAll = [&](const char* attributes, const char* value) {
      for (const pugi::xpath_node& each : book.select_nodes(attributes))
        each.attribute().set_value(value);
    };
    // Only elements with an id are changed, which leaves names elsewhere in the book alone.
    setAll("//*[@id]/@name", "Woebegone Wanderer's Mammoth Warhammer");
    setAll("//*[@id]/@desc",
           "It was carried over every mountain of the isles, twice, by somebody who was looking "
           "for something else, and it has ^never^ stopped telling the story to whoever picks it "
           "up.");
    // Has nine digits, as many as HUGE_NUMBER, and still fits into a 32-bit integer.
    setAll("//*[@id]/@attackGain", "187654321");

    std::ostringstream text;
    book.save(text);
    game->server().data.spoil(file, text.str());
  }

  static void openChoiceOfWeapon() {
    constexpr std::nullopt_t allSubtypes = std::nullopt;
    const auto weapons = make<EquipmentSelectWindow>(EquipmentRef::TYPE_WEAPON, allSubtypes,
                                                     player().getPet(WEARER));
    DialogManager::showDialog(make<RevampedEquipmentSelectWindow>(weapons));
  }

  // Fails if a text on the screen is cut off.
  static void expectTextsToFit() { game->check(); }
  static void expectToFit(const Ref<BasicWindow>& window) {
    DialogManager::showDialog(window);
    expectTextsToFit();
    // Closes the window, so that the next check doesn't look at this one again.
    window->remove();
  }
};

TEST_F(LongTexts, FitIntoItemLists) {
  // Covers a material, a gem, shards, a piece of equipment and a pet, and both large and small
  // quantities.
  const ItemList oneOfEachKind{make<ItemData>(MaterialBook::lookup(1), HUGE_NUMBER),
                               make<ItemData>(GemBook::lookup(GRAND_RUBY), 2),
                               make<ItemData>(ShardBook::lookup(WEARER), 7), piece(SPARE_SWORD),
                               player().getPet(WEARER)};

  expectToFit(make<RevampedItemListWindow>("Rewards", oneOfEachKind));
  // A list without any items has to open and fit as well.
  expectToFit(make<RevampedItemListWindow>("Rewards", ItemList()));
  expectToFit(make<RevampedItemSelectWindow>(oneOfEachKind));
}

TEST_F(LongTexts, FitIntoWindowsOfSingleItems) {
  const auto material = make<ItemData>(MaterialBook::lookup(1), HUGE_NUMBER);
  const auto shards = make<ItemData>(ShardBook::lookup(WEARER), 7);

  expectToFit(make<RevampedItemLootWindow>(material));
  expectToFit(make<RevampedItemLootWindow>(shards));
  expectToFit(make<RevampedGemWindow>(GemBook::lookup(GRAND_RUBY)));
  expectToFit(make<ShardDustWindow>());
}

TEST_F(LongTexts, FitIntoEquipmentWindowAndItsGems) {
  inspect(SPARE_SWORD);
  // A check sees only what is on the screen at that moment, so it is repeated after each step that
  // opens or changes a window.
  expectTextsToFit();

  game->click("socket0");
  game->click("GemSelectWindow/ItemTile");
  expectTextsToFit();

  game->click("equipBtn");  // asks whether to pay the fee
  expectTextsToFit();
}

TEST_F(LongTexts, FitIntoUpgradeWithChosenPiece) {
  openUpgrade(SPARE_SWORD);

  game->click("ItemTile");

  expectTextsToFit();
}

TEST_F(LongTexts, FitIntoChoiceOfWeapon) {
  openChoiceOfWeapon();

  game->click("ItemTile#3");  // compares this weapon with the worn one

  expectTextsToFit();
}

}  // namespace
