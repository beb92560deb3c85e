#pragma once

#include <string>

#include "dalcs/DataAccess.h"
#include "ui/menu/MenuOpeners.h"

// Base class for handling the server's pushes. Each subclass is registered at file scope, and lives
// as long as the main screen:
//
//   ShopPushes::ShopPushes(MenuScreen& menu) : MenuPushes(menu) {
//     take<BundleDALC>(BundleDALCEvent::UPDATE_BUNDLES, &ShopPushes::onUpdateBundles);
//   }
//   const bool registered = MenuPushes::add<ShopPushes>();
//
// Handlers must read all fields of a message before they change anything. Otherwise a message with
// a missing field would leave the player's record half updated.
class MenuPushes : public Object {
 public:
  template <class T>
  static bool add() {
    MenuOpeners::get().onCreate.push_back([](MenuScreen& menu) { instance<T>() = make<T>(menu); });
    return true;
  }
  // Returns null if nobody is logged in.
  template <class T>
  static T* of() {
    return instance<T>().get();
  }

 protected:
  using Message = const ServerObject&;
  static constexpr bool errorsToo = true;  // for take(), which ignores errors by default

  explicit MenuPushes(MenuScreen& menu);

  template <class Access, class T>
  void take(const DALCAction& event, void (T::*handler)(Message), bool takesErrors = false) {
    Access::on(event, this, [=, this](DALCEvent& message) {
      if (takesErrors || !message.error()) (static_cast<T*>(this)->*handler)(message.esob);
    });
  }
  static int errorOf(Message message);
  // Shows a message in the ticker (GameNotification).
  static void broadcast(int charID, const std::string& name, int type,
                        const std::string& data = {});

  MenuScreen& menu_;

 private:
  template <class T>
  static Weak<T>& instance() {
    static auto* pushes = new Weak<T>;
    return *pushes;
  }
};
