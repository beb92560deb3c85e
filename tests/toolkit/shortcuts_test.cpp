/*
 * Tests which window each shortcut of DialogManager opens, for items, the shop, conversations,
 * profiles and potions. The Shortcuts fixture puts its own functions into the manager's openers,
 * the error hook and the transport to the server. A test calls a shortcut and then compares the
 * texts in `notes`, or looks at the request in `sent`. Where the server has to reply, `answer`
 * passes a made-up reply to the parser, as if it had arrived. The other fixtures build on this one
 * and add items, an open shop or running boosts. These hooks are global, so the destructor has to
 * put them back after each test.
 */
#include "../LocalData.h"
#include "Screen.h"
#include "dalcs/CharacterDALC.h"
#include "model/character/CharProfileData.h"
#include "model/character/Character.h"
#include "model/chat/Conversation.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/shop/ShopBook.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Panel.h"

namespace {

using namespace EsConstants;
using testing::ElementsAre, testing::HasSubstr, testing::Not;

// Replaces the game's windows with plain ones, and notes which of them were opened.
struct Shortcuts : Screen {
  // GoogleTest calls this before it creates the first fixture of a suite. That is early enough for
  // the members of derived fixtures, which look up items in their initializers.
  static void SetUpTestSuite() {
    LocalData::loadItems();
    LangBook::init();
  }
  Shortcuts() {
    Character::setCurrent(player);
    // `sent` is static and outlives a test, so an old request would otherwise still be there.
    sent = {};
    DataAccess::transport = [](const ServerObject& request) { sent = request; };
    // An error code is noted instead of shown. The window that `note` returns isn't needed here.
    askHooks() = {.showErrorCode = [this](int code, bool) { note("error", code); }};
    DialogManager::openers() = {
        .petData = [this](const auto& pet) { return note(pet->uid() ? "own pet" : "new pet"); },
        .pet = [this](const auto&, int skin) { return note("pet with skin", skin); },
        .equipment =
            [this](const auto& piece, const EquipmentWindowOptions& options) {
              // A uid of 0 means that the piece isn't owned by anybody yet.
              const std::string owner = piece->uid() ? "own" : "new";
              // `forceLoot` is checked first, so a piece with both options is noted as "without
              // buttons".
              const std::string buttons = options.forceLoot      ? " without buttons"
                                          : options.shopOverride ? " to claim"
                                                                 : "";
              return note(owner + " equipment" + buttons);
            },
        .gem = [this](const auto&) { return note("gem"); },
        .item =
            [this](const auto& item, const ItemWindowOptions& options) {
              const std::string zoom = options.zoom ? " zoomed in" : "";
              const std::string use = options.allowUse ? " to use" : "";
              return note("potion x" + std::to_string(item->qty()) + zoom + use);
            },
        .craftedItem =
            [this](const auto& item) {
              return note("crafted potion x" + std::to_string(item->qty()));
            },
        .publicProfile = [this](const auto& profile) { return note("profile", profile.charID); },
        .conversation = [this](const auto& talk) { return note("talk", talk->charID()); },
        .shop =
            [this](int tab) {
              // The tests ask for the selected tab, so the shop needs a real tabbed window instead
              // of the plain one from `note`. Its four tabs allow the indices 0 to 3.
              note("shop", tab);
              BasicTabbedWindowOptions options;
              for (int i = 0; i < 4; ++i)
                options.allTabs.push_back({make<RevampedTab>("Tab"), rectangle({0, 0, 600, 300})});
              options.defaultTabToDisplay = tab;
              return make<BasicTabbedWindow>(options);
            },
        .adminTools = {},
        .petViewer = {}};
  }
  // Most of the hooks capture `this`, so they must be gone before the fixture is. This body runs
  // before the members are destroyed.
  ~Shortcuts() override {
    DialogManager::openers() = {};
    DataAccess::transport = ServerPlugin::send;
    askHooks() = {};
    Character::setCurrent(nullptr);
    forgetRequests();
  }

  static Ref<BasicWindow> plainWindow() {
    const auto window = make<BasicWindow>();
    window->setContent(rectangle({0, 0, 200, 100}));
    return window;
  }
  // Notes what was opened, and returns a window for it.
  Ref<DisplayObject> note(const std::string& what, std::optional<int> number = {}) {
    // A number is added after a space, even if it is 0: "pet with skin" and 0 become "pet with
    // skin 0".
    notes.push_back(number ? what + " " + std::to_string(*number) : what);
    return plainWindow();
  }
  // `reply` is a copy, so the action code can be added to it here. The parser needs the code to
  // tell which request is answered.
  static void answer(const DALCAction& action, ServerObject reply) {
    CharacterDALC::parse(reply.setInteger(ACTION_TYPE, action.code));
  }
  int lastLayer() { return container->layerOf(DialogManager::getLastDialog()); }

  static inline ServerObject sent;  // the last request
  std::vector<std::string> notes;
  const Ref<Character> player = make<Character>(7, "Rowan");
};

// An item of each type.
struct ItemWindows : Shortcuts {
  const Record<ItemRef> pet = PetBook::lookup(1), piece = EquipmentBook::lookup(1),
                        gem = GemBook::lookup(1), potion = TimedModifierBook::lookup(1);
};

TEST_F(ItemWindows, DependOnTypeOfItem) {
  // Without options, a pet has skin 0 and a potion has quantity 1.
  for (const auto& item : {pet, gem, potion}) DialogManager::showItem(item);

  EXPECT_THAT(notes, ElementsAre("pet with skin 0", "gem", "potion x1"));
}

TEST_F(ItemWindows, FollowTheirOptions) {
  DialogManager::showItem(pet, {.skin = 3});
  DialogManager::showItem(piece, {.forceLoot = true});
  DialogManager::showItem(potion, {.zoom = true, .quantity = 5});

  EXPECT_THAT(notes, ElementsAre("pet with skin 3", "new equipment without buttons",
                                 "potion x5 zoomed in"));
}

TEST_F(ItemWindows, DifferForCraftedItems) {
  // A crafted piece arrives with `shopOverride`, and a crafted potion has an opener of its own.
  // Pets and gems open as they do in `showItem`.
  for (const auto& item : {pet, piece, gem, potion}) DialogManager::showItemCrafted(item);

  EXPECT_THAT(notes,
              ElementsAre("pet with skin 0", "new equipment to claim", "gem", "crafted potion x1"));
}

TEST_F(ItemWindows, ShowPetOfPlayer) {
  PetState state;
  state.uid = 40;  // only pets that somebody owns have one

  DialogManager::showItemData(make<PetData>(PetBook::lookup(1), state));

  EXPECT_THAT(notes, ElementsAre("own pet"));
}

struct OwnItemWindows : ItemWindows {
  static constexpr int UID = 41, QUALITY = 0;
  // The uid is what makes this piece "own". The potions below need none, because their note shows
  // the quantity instead.
  const Ref<ItemData> ownPiece = make<EquipmentData>(EquipmentBook::lookup(1), UID, QUALITY);
  const Ref<ItemData> ownPotions = make<ItemData>(potion, 2);
};

TEST_F(OwnItemWindows, HaveButtonsIfItemCanBeUsed) {
  DialogManager::showItemData(ownPiece, {.allowUse = true});
  DialogManager::showItemData(ownPotions, {.allowUse = true});

  EXPECT_THAT(notes, ElementsAre("own equipment", "potion x2 to use"));
}

TEST_F(OwnItemWindows, HaveNoButtonsIfItemCannotBeUsed) {
  // Each type learns this in its own way: equipment gets `forceLoot`, while a potion gets
  // `allowUse` as it is.
  DialogManager::showItemData(ownPiece, {.allowUse = false});
  DialogManager::showItemData(ownPotions, {.allowUse = false});

  EXPECT_THAT(notes, ElementsAre("own equipment without buttons", "potion x2"));
}

TEST_F(ItemWindows, ShowNewPetForItemThatOnlyHasItsType) {
  // This is a plain ItemData and no PetData. The opener for pet data must still get a pet, with a
  // uid of 0.
  DialogManager::showItemData(make<ItemData>(pet));

  EXPECT_THAT(notes, ElementsAre("new pet"));
}

TEST_F(ItemWindows, AppearOnRequestedLayerExceptForGems) {
  DialogManager::showItem(pet, {.layer = GameContainer::LAYER_CHAT});
  // `lastLayer` looks at the newest window, so it must be checked before the next one opens.
  EXPECT_EQ(lastLayer(), GameContainer::LAYER_CHAT);

  DialogManager::showItem(gem, {.layer = GameContainer::LAYER_CHAT});
  EXPECT_EQ(lastLayer(), GameContainer::LAYER_DIALOG);
}

TEST_F(ItemWindows, HideTheirParent) {
  const auto page = rectangle({0, 0, 9, 9});

  DialogManager::showItemData(make<ItemData>(pet), {.parent = page});

  EXPECT_FALSE(page->visible());
}

struct OpenShop : Shortcuts {
  // The base constructor has already replaced the opener, so this opens the fixture's tabbed
  // window. Nothing here owns `shop`: the pointer is valid only as long as the window exists.
  OpenShop() {
    DialogManager::openShopPage(ShopType::SUMMONS);
    shop = DialogManager::getDialogByClass<BasicTabbedWindow>();
    wait(600);
  }
  BasicTabbedWindow* shop;
};

TEST_F(OpenShop, ShowsRequestedTabWhenOpenedAgain) {
  DialogManager::openShopPage(ShopType::RUBIES);

  EXPECT_EQ(shop->selectedTabIndex(), ShopType::RUBIES);
  // A second note would mean that the opener was called again. Instead, the open window has to
  // change its tab.
  EXPECT_THAT(notes, ElementsAre("shop 1")) << "the same window";
}

// The player looks at a bundle in the shop, and at a reward in the bundle. Each window hides the
// one below it.
struct CoveredShop : OpenShop {
  CoveredShop() {
    // The order matters: the shop is the parent of the bundle, and the bundle is the parent of the
    // reward.
    DialogManager::showDialog(bundle, shop);
    DialogManager::showDialog(reward, bundle);
    wait(600);
  }
  const Ref<BasicWindow> bundle = plainWindow(), reward = plainWindow();
};

TEST_F(CoveredShop, ClosesWindowsAboveWhenOpenedAgain) {
  DialogManager::openShopPage(ShopType::RUBIES);
  wait(600);

  EXPECT_TRUE(shop->visible());
  // A window without a stage has been taken off the screen, while a hidden one would still have
  // it.
  EXPECT_FALSE(bundle->stage());
  EXPECT_FALSE(reward->stage());
}

// If the reward closed first, the bundle would appear for a moment.
TEST_F(CoveredShop, DoesNotShowHiddenWindowWhileItCloses) {
  DialogManager::openShopPage(ShopType::RUBIES);

  EXPECT_FALSE(bundle->visible());
}

TEST_F(OpenShop, IsReplacedWhileItSlidesOut) {
  // A shop that is sliding out is still on the stage, but it must not be used again. The opener is
  // therefore called a second time, which adds "shop 2".
  shop->close();

  DialogManager::purchaseResources();

  EXPECT_EQ(DialogManager::getDialogByClass<BasicTabbedWindow>()->selectedTabIndex(),
            ShopType::RESOURCES);
  EXPECT_THAT(notes, ElementsAre("shop 1", "shop 2"));
}

TEST_F(Shortcuts, ConversationHasOneWindow) {
  const auto withFern = make<Conversation>(5, "Fern"), withMoss = make<Conversation>(6, "Moss");
  const auto window = DialogManager::showConversation(withFern);

  EXPECT_NE(DialogManager::showConversation(withMoss), window);
  // The first window is found again although another conversation was opened in between.
  EXPECT_EQ(DialogManager::showConversation(withFern), window);
}

TEST_F(Shortcuts, ConversationsHaveLayerOfTheirOwn) {
  DialogManager::showConversation(make<Conversation>(5, "Fern"));

  EXPECT_THAT(notes, ElementsAre("talk 5"));
  EXPECT_EQ(lastLayer(), GameContainer::LAYER_CONVERSATION);
}

// Returns the profile of a player without pets.
ServerObject profileOf(int charID) {
  return ServerObject()
      .setInteger(CHARACTER_ID, charID)
      .setString(CHARACTER_NAME, "Fern")
      .setString(CHARACTER_PLAYER_ID, "K12")
      .setInteger(GUILD_ID, 0)
      .setString(CHARACTER_LAST_LOGIN, "")
      .setObjects(CHARACTER_PUBLIC_PETS, {})
      .setInteger(ZONE_STARS, 0);
}

TEST_F(Shortcuts, ProfilesAreLoadedFromServer) {
  DialogManager::showPublicProfileByPlayerID("K12");
  EXPECT_EQ(sent.getString(CHARACTER_PLAYER_ID), "K12");

  // The request names the player by "K12", but the note has the 12 from the reply. So the window
  // is built from what the server sent.
  answer(CharacterDALC::GET_PUBLIC_PROFILE, profileOf(12));

  EXPECT_THAT(notes, ElementsAre("profile 12"));
}

TEST_F(Shortcuts, ProfilesAreFoundByIdOfCharacter) {
  DialogManager::showPublicProfile(12);

  EXPECT_EQ(sent.getInteger(CHARACTER_ID), 12);
}

TEST_F(Shortcuts, UnknownProfileLeadsToError) {
  constexpr int unknownPlayer = 12, error = 13;
  DialogManager::showPublicProfile(unknownPlayer);

  // The reply has an error instead of a profile. The single note also proves that no profile
  // window was opened.
  answer(CharacterDALC::GET_PUBLIC_PROFILE, ServerObject().setInteger(ACTION_ERROR, error));

  EXPECT_THAT(notes, ElementsAre("error " + std::to_string(error)));
}

struct Boosts : Shortcuts {
  static std::shared_ptr<const TimedModifierData> running(const Record<TimedModifierRef>& boost,
                                                          double millisecondsLeft) {
    return std::make_shared<const TimedModifierData>(boost, millisecondsLeft);
  }
  static RevampedDialogWindow& question() {
    // A dialog must be open. The cast throws std::bad_cast if the newest one isn't a question.
    return dynamic_cast<RevampedDialogWindow&>(*DialogManager::getLastDialog());
  }
  // A window ignores clicks while it fades in, so the wait must come before the click.
  void clickYes() {
    wait(600);  // until the question has opened
    click(question().yesBtn());
  }
  static std::string questionText() {
    const auto& panel = dynamic_cast<Panel&>(question().content());
    return panel.contents().child<TextField>("descTxt").text();
  }

  const Record<TimedModifierRef> learning = TimedModifierBook::lookup(1),
                                 fortune = TimedModifierBook::lookup(2),
                                 luck = TimedModifierBook::lookup(3);
};

TEST_F(Boosts, AreTheOnlyItemsThatCanBeUsed) {
  DialogManager::doUseItem(GemBook::lookup(1));

  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Boosts, AskBeforeTheyReplaceOthers) {
  // Both boosts still have time left, so the question has to name both, joined by "and".
  player->setTimedModifiers({running(learning, 9000), running(fortune, 9000)});

  DialogManager::doUseItem(luck);

  EXPECT_THAT(questionText(), HasSubstr("Potion of Learning and Potion of Fortune"));
}

TEST_F(Boosts, DoNotMentionThoseThatHaveEnded) {
  // A boost with 0 milliseconds left is still in the player's list, but it counts as ended.
  player->setTimedModifiers({running(learning, 0), running(fortune, 9000)});

  DialogManager::doUseItem(luck);

  EXPECT_THAT(questionText(), HasSubstr("Potion of Fortune"));
  EXPECT_THAT(questionText(), Not(HasSubstr("Learning")));
}

TEST_F(Boosts, AreUsedOnlyAfterConfirmation) {
  DialogManager::doUseItem(luck);
  // The constructor emptied `sent`, so a missing ITEM_ID shows that nothing has been requested
  // yet.
  EXPECT_FALSE(sent.has(ITEM_ID));

  clickYes();
  EXPECT_EQ(sent.getInteger(ITEM_ID), luck->id());
}

// The player has three potions of luck, while another boost is running.
struct PotionsOfLuck : Boosts {
  PotionsOfLuck() {
    player->addItem(make<ItemData>(luck, 3));
    player->setTimedModifiers({running(fortune, 9000)});
  }
  // Uses one of them. The server accepts it.
  void useOne() {
    DialogManager::doUseItem(luck);
    clickYes();

    // The reply lists all boosts that run from now on. Fortune isn't among them, so it must end
    // when the player's list is replaced.
    const auto nowRunning =
        ServerObject().setInteger(ITEM_ID, luck->id()).setNumber(ITEM_MILLISECONDS, 9000);
    answer(CharacterDALC::USE_TIMED_MODIFIER,
           ServerObject()
               .setInteger(ITEM_ID, luck->id())
               .setInteger(ITEM_TYPE, ItemRef::ITEM_TYPE_TIMED_MODIFIER)
               .setInteger(ITEM_QTY, 1)
               .setObjects(CHARACTER_TIMED_MODIFIERS, {nowRunning}));
  }
};

TEST_F(PotionsOfLuck, ReplaceOtherBoosts) {
  useOne();

  // The assertion ends the test if the list is empty, before its first element is read.
  ASSERT_EQ(player->timedModifiers().size(), 1u);
  EXPECT_EQ(player->timedModifiers()[0]->timedModifierRef(), luck);
}

TEST_F(PotionsOfLuck, AreUsedUpOneByOne) {
  useOne();

  EXPECT_EQ(player->getItemQty(luck), 3 - 1);
}

TEST_F(PotionsOfLuck, ReportTheirUseToOpenWindows) {
  const auto window = plainWindow();
  DialogManager::showDialog(window);
  int reports = 0;
  // The window must listen before the potion is used, because the event is sent while the reply is
  // handled.
  window->on(DialogManager::ITEM_USED, window, [&] { ++reports; });

  useOne();

  EXPECT_EQ(reports, 1);
}

}  // namespace
