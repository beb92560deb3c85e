/*
 * Puts two check boxes into a prepared panel, each tied to one flag in SaveState by
 * addSettingBox(), which loads the flag and stores every change, so closing needs no extra step.
 */
#include "ui/notifications/NotificationsWindow.h"

#include "runtime/art/Art.h"
#include "ui/options/SettingBox.h"

NotificationsWindow::NotificationsWindow() : BasicWindow({.title = "Notifications"}) {
  const Ref<Sprite> panel = Art::create("NotificationsPanel");
  addSettingBox(panel->child("placeholderEnergy"), "Energy Full", &SaveState::notificationEnergy,
                &SaveState::setNotificationEnergy);
  addSettingBox(panel->child("placeholderFreeBag"), "Free Daily Bag",
                &SaveState::notificationFreeBag, &SaveState::setNotificationFreeBag);
  setContent(panel);
}
