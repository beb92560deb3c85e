#pragma once

#include <functional>
#include <string>
#include <vector>

#include "runtime/display/DisplayObject.h"
#include "ui/dialog/RevampedDialogWindow.h"

// The stack of open windows, the one loading window, and the messages about errors.
class DialogManager {
 public:
  // Shows a window on a layer of the root container (the windows' own when none is given). The
  // parent is hidden until the window begins to close. While the client is disconnected only forced
  // windows are shown.
  static void showDialog(const Ref<DisplayObject>& window, DisplayObject* parent = nullptr,
                         bool force = false, int layer = -1);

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
  static DisplayObject* getLastParent();
  static bool hasPopup() { return !entries().empty(); }

  // Closes all windows, but for those that `keep` names, which then stay on their own.
  static void clearDialogs(bool includeLoading = true,
                           const std::function<bool(DisplayObject*)>& keep = {});

  static void showLoading(bool fadeIn = false, bool armTimeout = true);
  static void hideLoading(bool fadeOut = false);
  static bool isLoading();

  static void showError(const std::string& text, bool closeApp = false, bool force = false);
  static void showMessage(const std::string& title, const std::string& text);
  // A yes/no question. What Yes does ends with its owner; whoever cares for a No listens to the
  // dialog.
  static Ref<RevampedDialogWindow> ask(const std::string& title, const std::string& text,
                                       const Object* owner, std::function<void()> yes);
  // The dialog of a server error, with what helps there: the shop, the store page, a reload. None
  // for the errors that say nothing.
  static Ref<RevampedDialogWindow> showErrorCode(int code, bool closeApp = false, int layer = -1);

  // Windows that features open for everybody. A feature registers its own when the program starts;
  // what is not registered opens nothing.
  struct Openers {
    std::function<void(int tab)> shop;
  };
  static Openers& openers();

  static void openShopPage(int tab);
  static void purchaseSpecials() { openShopPage(0); }
  static void purchaseSummons() { openShopPage(1); }
  static void purchaseResources() { openShopPage(2); }
  static void purchaseCredits() { openShopPage(3); }
  // The game's page in the device's store.
  static void showPlatform();

 private:
  struct Entry {
    Ref<DisplayObject> window;
    Weak<DisplayObject> parent;
    bool closing = false;
  };
  static std::vector<Entry>& entries();
  static Entry* find(const DisplayObject* window);  // or none

  template <class T, class F>
  static T* first(const F& pick) {
    for (const Entry& entry : entries()) {
      if (auto* found = dynamic_cast<T*>(pick(entry))) return found;
    }
    return nullptr;
  }

  static int messageLayer();
  static void onClosing(DisplayObject* window);
  static void onRemoved(DisplayObject* window);
};
