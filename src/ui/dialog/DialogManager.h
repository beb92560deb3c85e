#pragma once

#include <functional>
#include <string>
#include <vector>

#include "model/book/Catalogue.h"
#include "runtime/display/TextField.h"
#include "ui/dialog/RevampedDialogWindow.h"

class BasicTabbedWindow;
class Conversation;
class EquipmentData;
class GemRef;
class ItemData;
class ItemRef;
class PetData;
class PetRef;
class TimedModifierRef;
struct CharProfileData;

// How an item's window is shown.
struct ShowItemOptions {
  DisplayObject* parent = nullptr;  // hidden meanwhile
  bool zoom = false;                // it pops in
  bool allowUse = false;            // offers to use it, where that can be
  // Only for a catalogue item
  int quantity = 1, skin = 0;
  int layer = -1;
  bool forceLoot = false;  // equipment can only be looked at
};

// The stack of open windows, the one loading window, and the messages about errors. A window that
// slides out is no longer open.
class DialogManager {
 public:
  // Shows a window on a layer of the root container (the windows' own when none is given). The
  // parent is hidden until the window begins to close, and a field that has the keyboard does
  // without it as long. While the client is disconnected only forced windows are shown.
  static void showDialog(const Ref<DisplayObject>& window, DisplayObject* parent = nullptr,
                         bool force = false, int layer = -1);
  static void showOn(int layer, const Ref<DisplayObject>& window) {
    showDialog(window, nullptr, false, layer);
  }
  // Opens what comes unasked. It waits while the player types a line or holds something with the
  // pointer: what they do is meant for what they see.
  static void whenUndisturbed(const Object* owner, std::function<void()> open);
  static bool isPlayerBusy();
  // For what opens from a control whose own window may stand on any layer.
  static void showAbove(const Ref<DisplayObject>& window, const DisplayObject* control);

  // The oldest open window of the class, or none.
  template <class T>
  static T* getDialogByClass() {
    return first<T>([](const Entry& entry) { return entry.window.get(); });
  }
  // The oldest hidden parent of the class, or none.
  template <class T>
  static T* getParentByClass() {
    return first<T>([](const Entry& entry) { return entry.parent.get(); });
  }
  static DisplayObject* getLastDialog();
  // The last one may lie in a lower layer. `seen` leaves out what has only just come by itself.
  static DisplayObject* getFrontDialog(bool seen = false);
  static DisplayObject* getLastParent();
  static bool hasPopup() { return getLastDialog() != nullptr; }

  // A window begins to close: what it hid comes back, and the keyboard. START_TWEEN tells so, too.
  static void onClosing(DisplayObject* window);
  static void closeAbove(const DisplayObject* window);  // closes what was opened after it
  // Closes all windows, but for those that `keep` names. It is for what the player does: news
  // closes only what has lost its sense.
  static void clearDialogs(bool includeLoading = true,
                           const std::function<bool(DisplayObject*)>& keep = {});
  // For a change of page: whispers stay, and what came by itself and can't have been seen yet.
  static void clearForPage();
  // The way back, by key or button, closes the window in front. False if there is none for it.
  static bool goBack();

  static void showLoading(bool armTimeout = true);
  static void hideLoading(bool fadeOut = false);
  static bool isLoading();

  static void showError(const std::string& text, bool closeApp = false, bool force = false);
  static void showMessage(const std::string& title, const std::string& text);
  static void showSuccess(const std::string& text);
  // A message after which something happens, unless its owner is gone by then.
  static Ref<RevampedDialogWindow> tell(const std::string& title, const std::string& text,
                                        const Object* owner, std::function<void()> closed);
  // A yes/no question. It ends with its owner; whoever cares for a No listens to the dialog. The
  // parent is hidden meanwhile.
  static Ref<RevampedDialogWindow> ask(const std::string& title, const std::string& text,
                                       const Object* owner, std::function<void()> yes,
                                       DisplayObject* parent = nullptr);
  // The dialog of a server error, with what helps there: the shop, the store page, a reload. None
  // for PET_LIMIT.
  static Ref<RevampedDialogWindow> showErrorCode(int code, bool closeApp = false);

  // How the windows are made that every screen opens. A feature registers its own when the program
  // starts; what is not registered opens nothing.
  struct Openers {
    using Window = Ref<DisplayObject>;

    std::function<Window(const Ref<PetData>& pet)> petData;
    std::function<Window(const Record<PetRef>& pet, int skin)> pet;
    std::function<Window(const Ref<EquipmentData>& piece, bool shopOverride, bool forceLoot)>
        equipment;
    std::function<Window(const Record<GemRef>& gem)> gem;
    std::function<Window(const Ref<ItemData>& item, bool zoom, bool allowUse)> item;
    std::function<Window(const Ref<ItemData>& item)> craftedItem;
    std::function<Window(const CharProfileData& profile)> publicProfile;
    std::function<Window(const Ref<Conversation>& conversation)> conversation;
    std::function<Ref<BasicTabbedWindow>(int tab)> shop;
    // The tools or the log-in that leads to them; none while they are open.
    std::function<Window(bool loggedIn)> adminTools;
    std::function<Window()> petViewer;
  };
  static Openers& openers();

  // The window that fits the kind of an owned item, of one of the catalogue, or of one just made.
  static void showItemData(const Ref<ItemData>& item, const ShowItemOptions& options = {});
  static void showItem(const Record<ItemRef>& item, const ShowItemOptions& options = {});
  static void showItemCrafted(const Record<ItemRef>& item, const ShowItemOptions& options = {});

  static void showPublicProfile(int charID);
  static void showPublicProfileByPlayerID(const std::string& playerID);
  // Gives the window: there is one for each conversation.
  static Ref<DisplayObject> showConversation(const Ref<Conversation>& conversation);
  static Ref<DisplayObject> openConversation(int charID);  // none while it is not open
  static bool isConversation(const DisplayObject* window);

  // Switches an open shop to the tab and closes what lies above it, or opens a new one.
  static void openShopPage(int tab);
  static void purchaseSpecials() { openShopPage(0); }
  static void purchaseSummons() { openShopPage(1); }
  static void purchaseResources() { openShopPage(2); }
  static void purchaseCredits() { openShopPage(3); }

  // Asks whether to use a boost. Other items can't be used.
  static void doUseItem(const Record<ItemRef>& item);
  static void doUseTimedModifier(const TimedModifierRef& boost);
  // Raised on every open window once a boost was used: time to close for one that offered it.
  static constexpr Name ITEM_USED{"item_used"};

  // The game's page in the device's store.
  static void showPlatform();

 private:
  struct Entry {
    Ref<DisplayObject> window;
    Weak<DisplayObject> parent;
    Weak<TextField> keyboard;  // the field that had it before
  };
  static std::vector<Entry>& entries();
  static Entry* find(const DisplayObject* window);  // or none

  template <class T, class F>
  static T* first(const F& pick) {
    for (const Entry& entry : entries()) {
      if (auto* found = dynamic_cast<T*>(pick(entry)); found && !entry.window->leaving)
        return found;
    }
    return nullptr;
  }

  static int messageLayer();
  static void returnKeyboard(Entry& closing);
  static void onRemoved(DisplayObject* window);
};
