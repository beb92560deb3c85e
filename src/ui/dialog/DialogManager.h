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

struct ShowItemOptions {
  DisplayObject* parent = nullptr;  // hidden while the window is open
  bool zoom = false;                // zooms in when it opens
  bool allowUse = false;            // offers to use the item if possible
  // Only used for items from the catalogue.
  int quantity = 1, skin = 0;
  int layer = -1;
  bool forceLoot = false;  // shows equipment without any actions
};

struct EquipmentWindowOptions {
  bool shopOverride = false;  // shows a Claim button instead of the upgrade button
  bool forceLoot = false;     // shows no buttons
};

struct ItemWindowOptions {
  bool zoom = false;      // zooms in when it opens
  bool allowUse = false;  // offers to use the item if possible
};

struct DialogOptions {
  bool force = false;  // shows the window even while the client is disconnected
  int layer = -1;      // LAYER_DIALOG by default
};

struct ErrorOptions {
  bool closeApp = false;  // exits the program when the player dismisses the error
  bool force = false;     // as in DialogOptions
};

struct ClearOptions {
  bool includeLoading = true;  // also hides the loading window
  // Returns true for the windows to keep.
  std::function<bool(DisplayObject*)> keep = {};
};

// Manages the open windows, the loading window and error messages. A window that is sliding out no
// longer counts as open.
class DialogManager {
 public:
  // Shows a window. The parent is hidden until the window closes. Does nothing while the client is
  // disconnected, unless the options say otherwise.
  static void showDialog(const Ref<DisplayObject>& window, DisplayObject* parent = nullptr,
                         const DialogOptions& options = {});
  static void showOn(int layer, const Ref<DisplayObject>& window) {
    showDialog(window, nullptr, {.layer = layer});
  }
  // Opens a window that the player didn't ask for. Waits while the player is typing or pressing the
  // pointer, so that their input doesn't go to the new window by mistake.
  static void whenUndisturbed(const Object* owner, std::function<void()> open);
  static bool isPlayerBusy();
  // Shows a window on the layer of the control that opens it, or on LAYER_DIALOG if that is higher.
  static void showAbove(const Ref<DisplayObject>& window, const DisplayObject* control);

  // Returns the oldest open window of class T, or null.
  template <class T>
  static T* getDialogByClass() {
    return first<T>([](const Entry& entry) { return entry.window.get(); });
  }
  // Returns the oldest hidden parent of class T, or null.
  template <class T>
  static T* getParentByClass() {
    return first<T>([](const Entry& entry) { return entry.parent.get(); });
  }
  static DisplayObject* getLastDialog();
  // Returns the topmost window, which isn't always the last one opened.
  static DisplayObject* getFrontDialog();
  // Like getFrontDialog(), but ignores windows that have just opened by themselves.
  static DisplayObject* getFrontSeenDialog();
  static DisplayObject* getLastParent();
  static bool hasPopup() { return getLastDialog() != nullptr; }

  // Shows the parent of a closing window again, and restores the keyboard focus. Windows that
  // dispatch START_TWEEN don't need this call.
  static void onClosing(DisplayObject* window);
  static void closeAbove(const DisplayObject* window);  // closes all windows opened later
  // Closes all windows. Call it only in response to the player's input, not to updates from the
  // server.
  static void clearDialogs(const ClearOptions& options = {});
  // Closes all windows when the page changes, except private conversations and windows that have
  // just opened by themselves.
  static void clearForPage();
  // Passes the back key to the window in front. Returns false if no window can handle it.
  static bool goBack();

  // Shows the loading window. If it gets no answer for a minute, the session ends.
  static void showLoading();
  // Shows the loading window until it is hidden. The caller must make sure that this happens.
  static void showLoadingWithoutTimeout();
  static void hideLoading();
  static void fadeOutLoading();
  static bool isLoading();

  static void showError(const std::string& text, const ErrorOptions& options = {});
  static void showMessage(const std::string& title, const std::string& text);
  static void showSuccess(const std::string& text);
  // Shows a message. Calls `closed` when the player closes it, if the owner still exists.
  static Ref<RevampedDialogWindow> tell(const std::string& title, const std::string& text,
                                        const Object* owner, std::function<void()> closed);
  // Shows a dialog with a yes/no question, and calls `yes` if the player agrees. Otherwise, the
  // dialog dispatches DIALOG_NO. The dialog closes together with its owner.
  static Ref<RevampedDialogWindow> ask(const std::string& title, const std::string& text,
                                       const Object* owner, std::function<void()> yes,
                                       DisplayObject* parent = nullptr);
  // Shows an error from the server. Some errors add a button, for example to open the shop. Returns
  // null for PET_LIMIT, which isn't shown.
  static Ref<RevampedDialogWindow> showErrorCode(int code, const ErrorOptions& options = {});

  // Functions that create windows used by many screens. Each feature registers its own functions at
  // startup.
  struct Openers {
    using Window = Ref<DisplayObject>;

    std::function<Window(const Ref<PetData>& pet)> petData;
    std::function<Window(const Record<PetRef>& pet, int skin)> pet;
    std::function<Window(const Ref<EquipmentData>& piece, const EquipmentWindowOptions& options)>
        equipment;
    std::function<Window(const Record<GemRef>& gem)> gem;
    std::function<Window(const Ref<ItemData>& item, const ItemWindowOptions& options)> item;
    std::function<Window(const Ref<ItemData>& item)> craftedItem;
    std::function<Window(const CharProfileData& profile)> publicProfile;
    std::function<Window(const Ref<Conversation>& conversation)> conversation;
    std::function<Ref<BasicTabbedWindow>(int tab)> shop;
    // Creates the window for the staff tools, or for logging in to them. Returns null if the window
    // is already open.
    std::function<Window(bool loggedIn)> adminTools;
    std::function<Window()> petViewer;
  };
  static Openers& openers();

  // Show an item that the player owns, an item from the catalogue, or an item that was just
  // crafted.
  static void showItemData(const Ref<ItemData>& item, const ShowItemOptions& options = {});
  static void showItem(const Record<ItemRef>& item, const ShowItemOptions& options = {});
  static void showItemCrafted(const Record<ItemRef>& item, const ShowItemOptions& options = {});

  static void showPublicProfile(int charID);
  static void showPublicProfileByPlayerID(const std::string& playerID);
  // Returns the conversation's window, and opens it if necessary.
  static Ref<DisplayObject> showConversation(const Ref<Conversation>& conversation);
  static Ref<DisplayObject> openConversation(int charID);  // null if it is not open
  static bool isConversation(const DisplayObject* window);

  // Opens the shop at a tab. If the shop is already open, closes all windows above it.
  static void openShopPage(int tab);
  static void purchaseSpecials() { openShopPage(0); }
  static void purchaseSummons() { openShopPage(1); }
  static void purchaseResources() { openShopPage(2); }
  static void purchaseCredits() { openShopPage(3); }

  // Asks the player whether to use a boost. Does nothing for other items.
  static void doUseItem(const Record<ItemRef>& item);
  static void doUseTimedModifier(const TimedModifierRef& boost);
  // Dispatched on all open windows after the player has used a boost.
  static constexpr Name ITEM_USED{"item_used"};

  // Opens the game's page in the device's app store.
  static void showPlatform();

 private:
  struct Entry {
    Ref<DisplayObject> window;
    Weak<DisplayObject> parent;
    Weak<TextField> previousFocus;
  };
  static std::vector<Entry>& entries();
  static Entry* find(const DisplayObject* window);  // null if it is not open

  template <class T, class F>
  static T* first(const F& pick) {
    for (const Entry& entry : entries()) {
      if (auto* found = dynamic_cast<T*>(pick(entry)); found && !entry.window->leaving)
        return found;
    }
    return nullptr;
  }

  // Returns the topmost window for which `counts` returns true, or null.
  static DisplayObject* frontWhere(bool (*counts)(const DisplayObject& window));
  static int messageLayer();
  static void restoreFocus(Entry& closing);
  static void onRemoved(DisplayObject* window);
};
