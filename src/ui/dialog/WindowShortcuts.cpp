#include <ranges>

#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/CharProfileData.h"
#include "model/character/Character.h"
#include "model/chat/Conversation.h"
#include "model/item/TimedModifierBook.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/dialog/WebPage.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Layout.h"
#include "utility/Format.h"

namespace {

// Creates a window with one of DialogManager::openers(), and shows it. Does nothing if no feature
// has registered the opener.
template <class F, class... A>
void open(const ShowItemOptions& options, const F& opener, A&&... what) {
  if (!opener) return;
  const Ref<DisplayObject> window = opener(std::forward<A>(what)...);
  DialogManager::showDialog(window, options.parent, {.layer = options.layer});
}

template <class T>
Record<T> as(const Record<ItemRef>& item) {
  return std::dynamic_pointer_cast<const T>(item);
}

// Returns the pet itself, or a new one if the item only has the type of the pet.
Ref<PetData> petOf(const Ref<ItemData>& item) {
  if (auto* pet = dynamic_cast<PetData*>(item.get())) return pet;
  return make<PetData>(as<PetRef>(item->itemRef()));
}

// Returns the piece itself, or a sample if the item only has the type of the piece.
Ref<EquipmentData> equipmentOf(const Ref<ItemData>& item) {
  if (auto* piece = dynamic_cast<EquipmentData*>(item.get())) return piece;
  return EquipmentData::sample(as<EquipmentRef>(item->itemRef()));
}

// True for an open window that the player can use, but not for messages and questions.
bool isInteractive(const Ref<DisplayObject>& window) {
  const bool isMessage = dynamic_cast<RevampedDialogWindow*>(window.get());
  return window->mouseEnabled && !window->leaving && !isMessage;
}

// Closes a window, unless it is the loading window.
void closeWindow(DisplayObject* window) {
  if (dynamic_cast<LoadingWindow*>(window)) return;
  if (auto* framed = dynamic_cast<BasicWindow*>(window)) return framed->close();

  // Announce that the window is closing, so that DialogManager shows its hidden parent again.
  window->dispatch(BasicWindow::START_TWEEN);
  Util::removeObject(window);
}

// Updates the player's items and boosts after a boost was used.
void applyBoost(Character& player, const ServerObject& answer) {
  const auto used = ItemData::fromEsObject(answer);
  if (used) player.removeItem(*used);
  player.setTimedModifiers(TimedModifierData::listFromEsObject(answer));
}

// The shop window that was opened last. Null if it no longer exists.
Weak<BasicTabbedWindow>& lastShop() {
  static auto* shop = new Weak<BasicTabbedWindow>;
  return *shop;
}

constexpr const char* conversationPrefix = "Conversation ";
std::string conversationName(int charID) { return conversationPrefix + std::to_string(charID); }

void showProfile(const Request& request) {
  ask(request, nullptr, [](DALCEvent& answer) {
    open({}, DialogManager::openers().publicProfile, CharProfileData::fromEsObject(answer.esob));
  });
}

}  // namespace

DialogManager::Openers& DialogManager::openers() {
  static auto* openers = new Openers;
  return *openers;
}

void DialogManager::showItemData(const Ref<ItemData>& item, const ShowItemOptions& options) {
  const Openers& windows = openers();
  switch (item->itemType()) {
    case ItemRef::ITEM_TYPE_PET:
      return open(options, windows.petData, petOf(item));
    case ItemRef::ITEM_TYPE_EQUIPMENT: {
      const bool hidesButtons = !options.allowUse;
      return open(options, windows.equipment, equipmentOf(item),
                  EquipmentWindowOptions{.forceLoot = hidesButtons});
    }
    case ItemRef::ITEM_TYPE_GEM:
      return open(options, windows.gem, as<GemRef>(item->itemRef()));
    default:
      return open(options, windows.item, item, ItemWindowOptions{options.zoom, options.allowUse});
  }
}

void DialogManager::showItem(const Record<ItemRef>& item, const ShowItemOptions& options) {
  const Openers& windows = openers();
  switch (item->itemType()) {
    case ItemRef::ITEM_TYPE_PET:
      return open(options, windows.pet, as<PetRef>(item), options.skin);
    case ItemRef::ITEM_TYPE_EQUIPMENT:
      return open(options, windows.equipment, EquipmentData::sample(as<EquipmentRef>(item)),
                  EquipmentWindowOptions{.shopOverride = true, .forceLoot = options.forceLoot});
    case ItemRef::ITEM_TYPE_GEM:
      return open({.parent = options.parent}, windows.gem, as<GemRef>(item));
    default:
      return open(options, windows.item, make<ItemData>(item, options.quantity),
                  ItemWindowOptions{options.zoom, options.allowUse});
  }
}

void DialogManager::showItemCrafted(const Record<ItemRef>& item, const ShowItemOptions& options) {
  switch (item->itemType()) {
    case ItemRef::ITEM_TYPE_PET:
    case ItemRef::ITEM_TYPE_EQUIPMENT:
    case ItemRef::ITEM_TYPE_GEM:
      return showItem(item, options);
    default:
      return open({}, openers().craftedItem, make<ItemData>(item, options.quantity));
  }
}

void DialogManager::showPublicProfile(int charID) {
  showProfile(CharacterDALC::doGetPublicProfileFromCharID(charID));
}

void DialogManager::showPublicProfileByPlayerID(const std::string& playerID) {
  showProfile(CharacterDALC::doGetPublicProfileFromPlayerID(playerID));
}

bool DialogManager::isConversation(const DisplayObject* window) {
  return window->name.starts_with(conversationPrefix);
}

Ref<DisplayObject> DialogManager::openConversation(int charID) {
  const std::string name = conversationName(charID);
  for (const Entry& entry : entries()) {
    if (entry.window->name == name && !entry.window->leaving) return entry.window;
  }
  return nullptr;
}

Ref<DisplayObject> DialogManager::showConversation(const Ref<Conversation>& conversation) {
  if (const Ref<DisplayObject> open = openConversation(conversation->charID())) return open;
  if (!openers().conversation) return nullptr;

  const Ref<DisplayObject> window = openers().conversation(conversation);
  window->name = conversationName(conversation->charID());
  showOn(GameContainer::LAYER_CONVERSATION, window);
  return window;
}

void DialogManager::openShopPage(int tab) {
  BasicTabbedWindow* previousShop = lastShop().get();
  const bool isStillOpen = find(previousShop) && !previousShop->leaving;
  if (isStillOpen) {
    previousShop->selectTab(tab);
    closeAbove(previousShop);
    return;
  }
  if (!openers().shop) return;

  const Ref<BasicTabbedWindow> shop = openers().shop(tab);
  lastShop() = shop;
  // The shop's own shade leaves the top of the screen clear, where the resources are shown. Replace
  // it with a full shade if there is another window to cover.
  const bool coversWindow = std::ranges::any_of(entries(), isInteractive, &Entry::window);
  if (coversWindow) shop->addBG();
  showDialog(shop);
}

void DialogManager::closeAbove(const DisplayObject* window) {
  const KeepAlive keep;
  const auto windows = entries();  // copied, because closing a window changes the entries
  const auto isThis = [window](const Entry& entry) { return entry.window == window; };
  const auto position = std::ranges::find_if(windows, isThis);
  if (position == windows.end()) return;

  // Close the oldest window first, so that no hidden parent reappears for a moment.
  for (const Entry& entry : std::ranges::subrange(position + 1, windows.end()))
    closeWindow(entry.window);
}

void DialogManager::doUseItem(const Record<ItemRef>& item) {
  const auto boost = as<TimedModifierRef>(item);  // null for other items, which can't be used here
  const Character* player = Character::current();
  if (!boost || !player) return;

  std::vector<std::string> replaced;
  for (const auto& running : player->getTimedModifiersWithMatchingModifiers(boost->modifiers())) {
    if (running->isActive()) replaced.push_back(running->timedModifierRef()->coloredName());
  }
  std::string text = LangBook::lookupString("dialog", "use_item_confirm", boost->coloredName());
  if (!replaced.empty())
    text += LangBook::lookupString("dialog", "use_item_replace", Util::formatStrings(replaced));
  ask(LangBook::lookupString("dialog", "use_item_title"), text, nullptr,
      [boost] { doUseTimedModifier(*boost); });
}

void DialogManager::doUseTimedModifier(const TimedModifierRef& boost) {
  if (!Character::current()) return;
  ::ask(CharacterDALC::doUseTimedModifier(boost), nullptr, [](DALCEvent& answer) {
    if (!Character::current()) return;
    applyBoost(*Character::current(), answer.esob);
    const auto open = entries();  // copied, because listeners may close windows
    for (const Entry& entry : open) entry.window->dispatch(ITEM_USED);
  });
}

void DialogManager::showPlatform() {
  if (AppInfo::platform() == AppInfo::PLATFORM_ANDROID) showWebPage(AppInfo::ANDROID_APP_URL());
  if (AppInfo::platform() == AppInfo::PLATFORM_IOS) showWebPage(AppInfo::IOS_APP_URL());
}
