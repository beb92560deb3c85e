#include "../LocalData.h"
#include "Screen.h"
#include "dalcs/CharacterDALC.h"
#include "model/character/CharProfileData.h"
#include "model/character/Character.h"
#include "model/chat/Conversation.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Panel.h"

namespace {

using namespace EsConstants;
using testing::ElementsAre, testing::HasSubstr, testing::Not;

// Replaces the game's windows with plain ones, and records which of them were opened.
struct Shortcuts : Screen {
  static void SetUpTestSuite() {
    LocalData::loadItems();
    LangBook::init();
  }
  Shortcuts() {
    Character::setCurrent(player);
    DataAccess::transport = [](const ServerObject& request) { sent = request; };
    askHooks() = {.showErrorCode = [this](int code, bool) { note("error", code); }};
    DialogManager::openers() = {
        .petData = [this](const auto& pet) { return note("own pet", pet->petID(), pet->uid()); },
        .pet = [this](const auto& pet, int skin) { return note("pet", pet->id(), skin); },
        .equipment =
            [this](const auto& piece, const EquipmentWindowOptions& options) {
              return note("piece", piece->itemID(), piece->uid(), piece->qualityPerc(),
                          options.shopOverride, options.forceLoot);
            },
        .gem = [this](const auto& gem) { return note("gem", gem->id()); },
        .item =
            [this](const auto& item, const ItemWindowOptions& options) {
              return note("item", item->itemID(), item->qty(), options.zoom, options.allowUse);
            },
        .craftedItem =
            [this](const auto& item) { return note("crafted", item->itemID(), item->qty()); },
        .publicProfile = [this](const auto& profile) { return note("profile", profile.charID); },
        .conversation = [this](const auto& talk) { return note("talk", talk->charID()); },
        .shop =
            [this](int tab) {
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
  ~Shortcuts() override {
    DialogManager::openers() = {};
    DataAccess::transport = ServerPlugin::send;
    askHooks() = {};
    Character::setCurrent(nullptr);
    forgetRequests();
  }

  template <class... N>
  Ref<DisplayObject> note(const std::string& window, N... numbers) {
    std::string text = window;
    ((text += " " + std::to_string(int(numbers))), ...);
    notes.push_back(text);
    const auto made = make<BasicWindow>();
    made->setContent(rectangle({0, 0, 200, 100}));
    return made;
  }
  static void answer(const DALCAction& action, ServerObject reply) {
    CharacterDALC::parse(reply.setInteger(ACTION_TYPE, action.code));
  }
  int lastLayer() { return container->layerOf(DialogManager::getLastDialog()); }

  static inline ServerObject sent;
  std::vector<std::string> notes;
  const Ref<Character> player = make<Character>(7, "Rowan");
};

// An item of each type. The numbers in the notes are those of `note` in the openers above.
struct ItemWindows : Shortcuts {
  const Record<ItemRef> pet = PetBook::lookup(1), piece = EquipmentBook::lookup(1),
                        gem = GemBook::lookup(1), potion = TimedModifierBook::lookup(1);
};

TEST_F(ItemWindows, DependOnTypeOfItem) {
  DialogManager::showItem(pet, {.skin = 3});
  DialogManager::showItem(piece, {.forceLoot = true});
  DialogManager::showItem(gem);
  DialogManager::showItem(potion, {.zoom = true, .quantity = 5});

  EXPECT_THAT(notes, ElementsAre("pet 1 3", "piece 1 0 0 1 1", "gem 1", "item 1 5 1 0"));
}

TEST_F(ItemWindows, DifferForCraftedPotions) {
  for (const auto& item : {pet, piece, gem, potion}) DialogManager::showItemCrafted(item);

  EXPECT_THAT(notes, ElementsAre("pet 1 0", "piece 1 0 0 1 0", "gem 1", "crafted 1 1"));
}

TEST_F(ItemWindows, ShowItemThatPlayerOwns) {
  PetState state;
  state.uid = 40;
  const auto ownPet = make<PetData>(PetBook::lookup(1), state);
  const auto ownPiece = make<EquipmentData>(EquipmentBook::lookup(1), 41, 0);

  DialogManager::showItemData(ownPet);
  DialogManager::showItemData(ownPiece);
  DialogManager::showItemData(ownPiece, {.allowUse = true});
  DialogManager::showItemData(make<ItemData>(gem));
  DialogManager::showItemData(make<ItemData>(potion, 2), {.allowUse = true});

  EXPECT_THAT(notes, ElementsAre("own pet 1 40", "piece 1 41 0 0 1", "piece 1 41 0 0 0", "gem 1",
                                 "item 1 2 0 1"));
}

TEST_F(ItemWindows, ShowNewPetForItemThatOnlyHasItsType) {
  DialogManager::showItemData(make<ItemData>(pet));

  EXPECT_THAT(notes, ElementsAre("own pet 1 0"));
}

TEST_F(ItemWindows, AppearOnRequestedLayerExceptForGems) {
  DialogManager::showItem(pet, {.layer = GameContainer::LAYER_CHAT});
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
  OpenShop() {
    DialogManager::openShopPage(1);
    shop = DialogManager::getDialogByClass<BasicTabbedWindow>();
    wait(600);
  }
  BasicTabbedWindow* shop;
};

TEST_F(OpenShop, ClosesWindowsAboveWhenOpenedAgain) {
  DialogManager::showDialog(note("bundle"), shop);
  auto* bundle = DialogManager::getLastDialog();
  DialogManager::showDialog(note("reward"), bundle);
  DialogManager::showDialog(rectangle({0, 0, 9, 9}));
  wait(600);

  DialogManager::purchaseCredits();
  EXPECT_EQ(shop->selectedTabIndex(), 3);
  EXPECT_TRUE(shop->visible());
  EXPECT_FALSE(bundle->visible());  // must not reappear briefly

  wait(600);
  EXPECT_EQ(DialogManager::getLastDialog(), shop);
  EXPECT_THAT(notes, ElementsAre("shop 1", "bundle", "reward"));
}

TEST_F(OpenShop, IsReplacedWhileItSlidesOut) {
  shop->close();

  DialogManager::purchaseResources();

  EXPECT_THAT(notes, ElementsAre("shop 1", "shop 2"));
}

TEST_F(Shortcuts, ConversationHasOneWindow) {
  const auto first = make<Conversation>(5, "Fern"), second = make<Conversation>(6, "Moss");
  const auto window = DialogManager::showConversation(first);
  EXPECT_EQ(lastLayer(), GameContainer::LAYER_CONVERSATION);
  EXPECT_NE(DialogManager::showConversation(second), window);
  EXPECT_EQ(DialogManager::showConversation(first), window);
  EXPECT_THAT(notes, ElementsAre("talk 5", "talk 6"));
}

TEST_F(Shortcuts, ProfilesAreLoadedFromServer) {
  DialogManager::showPublicProfileByPlayerID("K12");
  EXPECT_EQ(sent.getString(CHARACTER_PLAYER_ID), "K12");

  answer(CharacterDALC::GET_PUBLIC_PROFILE, ServerObject()
                                                .setInteger(CHARACTER_ID, 12)
                                                .setString(CHARACTER_NAME, "Fern")
                                                .setString(CHARACTER_PLAYER_ID, "K12")
                                                .setInteger(GUILD_ID, 0)
                                                .setString(CHARACTER_LAST_LOGIN, "")
                                                .setObjects(CHARACTER_PUBLIC_PETS, {})
                                                .setInteger(ZONE_STARS, 0));
  EXPECT_THAT(notes, ElementsAre("profile 12"));
}

TEST_F(Shortcuts, ErrorReplacesUnknownProfile) {
  constexpr int error = 13;
  DialogManager::showPublicProfile(12);
  EXPECT_EQ(sent.getInteger(CHARACTER_ID), 12);

  answer(CharacterDALC::GET_PUBLIC_PROFILE, ServerObject().setInteger(ACTION_ERROR, error));

  EXPECT_THAT(notes, ElementsAre("error 13"));
}

struct Boosts : Shortcuts {
  static std::shared_ptr<const TimedModifierData> running(const Record<TimedModifierRef>& boost,
                                                          double millisecondsLeft) {
    return std::make_shared<const TimedModifierData>(boost, millisecondsLeft);
  }
  static RevampedDialogWindow& question() {
    return dynamic_cast<RevampedDialogWindow&>(*DialogManager::getLastDialog());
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
  player->setTimedModifiers({running(learning, 9000), running(fortune, 9000)});

  DialogManager::doUseItem(luck);

  EXPECT_THAT(questionText(), HasSubstr("Potion of Learning and Potion of Fortune"));
}

TEST_F(Boosts, DoNotMentionThoseThatHaveEnded) {
  player->setTimedModifiers({running(learning, 0), running(fortune, 9000)});

  DialogManager::doUseItem(luck);

  EXPECT_THAT(questionText(), HasSubstr("Potion of Fortune"));
  EXPECT_THAT(questionText(), Not(HasSubstr("Learning")));
}

TEST_F(Boosts, ReplaceOthersAfterConfirmation) {
  player->addItem(make<ItemData>(luck, 3));
  player->setTimedModifiers({running(learning, 9000), running(fortune, 9000)});
  const auto offer = note("offer");
  DialogManager::showDialog(offer);
  offer->on(DialogManager::ITEM_USED, offer, [offer = offer.get()] { offer->detach(); });
  DialogManager::doUseItem(luck);
  wait(600);

  click(question().yesBtn());
  EXPECT_EQ(sent.getInteger(ITEM_ID), luck->id());
  answer(CharacterDALC::USE_TIMED_MODIFIER,
         ServerObject()
             .setInteger(ITEM_ID, luck->id())
             .setInteger(ITEM_TYPE, ItemRef::ITEM_TYPE_TIMED_MODIFIER)
             .setInteger(ITEM_QTY, 1)
             .setObjects(
                 CHARACTER_TIMED_MODIFIERS,
                 {ServerObject().setInteger(ITEM_ID, luck->id()).setNumber(ITEM_MILLISECONDS, 9)}));

  EXPECT_EQ(player->getItemQty(luck), 3 - 1);
  ASSERT_EQ(player->timedModifiers().size(), 1u);
  EXPECT_EQ(player->timedModifiers()[0]->timedModifierRef(), luck);
  EXPECT_FALSE(DialogManager::hasPopup());  // the offer has closed
}

}  // namespace
