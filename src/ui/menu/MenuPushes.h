#pragma once

#include <string>

#include "dalcs/DataAccess.h"
#include "ui/menu/MenuOpeners.h"

// A family's ear on the main screen: it takes what the server tells unasked, whatever page, window
// or battle is on display. One is made with each main screen and ends with it:
//
//   ShopPushes::ShopPushes(MenuScreen& menu) : MenuPushes(menu) {
//     take<BundleDALC>(BundleDALCEvent::UPDATE_BUNDLES, &ShopPushes::onUpdateBundles);
//   }
//   const bool registered = MenuPushes::enter<ShopPushes>();
//
// A handler reads what it needs before it changes anything, so that a message that lacks a key
// leaves the record whole.
class MenuPushes : public Object {
 public:
  template <class T>
  static bool enter() {
    MenuOpeners::get().onCreate.push_back([](MenuScreen& menu) { instance<T>() = make<T>(menu); });
    return true;
  }
  // None while nobody plays.
  template <class T>
  static T* of() {
    return instance<T>().get();
  }

 protected:
  using Message = const ServerObject&;
  static constexpr bool errorsToo = true;  // else a message with an error code is passed over

  explicit MenuPushes(MenuScreen& menu);

  template <class Access, class T>
  void take(const DALCAction& event, void (T::*handler)(Message), bool takesErrors = false) {
    Access::on(event, this, [=, this](DALCEvent& message) {
      if (takesErrors || !message.error()) (static_cast<T*>(this)->*handler)(message.esob);
    });
  }
  static int errorOf(Message message);
  // A notice for the ticker (GameNotification).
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
