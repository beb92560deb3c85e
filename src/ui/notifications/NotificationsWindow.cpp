#include "ui/notifications/NotificationsWindow.h"

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/Layout.h"

NotificationsWindow::NotificationsWindow() : BasicWindow({.title = "Notifications"}) {
  const Ref<Sprite> panel = Art::create("NotificationsPanel");
  const auto offer = [&](const char* place, const char* label, bool on,
                         void (SaveState::*store)(bool)) {
    const auto box = make<CheckBox>(label, on);
    box->on(event::change, this,
            [store, box = box.get()] { (Droskans::SAVE_STATE().*store)(box->checked()); });
    Util::usePlaceHolder(&panel->child(place), box, false);
  };
  const SaveState& saved = Droskans::SAVE_STATE();
  offer("placeholderEnergy", "Energy Full", saved.notificationEnergy(),
        &SaveState::setNotificationEnergy);
  offer("placeholderFreeBag", "Free Daily Bag", saved.notificationFreeBag(),
        &SaveState::setNotificationFreeBag);
  setContent(panel);
}
