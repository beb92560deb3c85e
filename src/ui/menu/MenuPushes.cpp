/*
 * Ties push handlers to the lifetime of the main screen, and passes the server's notifications to
 * the ticker.
 */
#include "ui/menu/MenuPushes.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/GameDALC.h"
#include "ui/game/GameNotification.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

// The registry in add() holds only a weak reference, so without the captured Ref the handler would
// be freed as soon as its creation hook returns.
MenuPushes::MenuPushes(MenuScreen& menu) : menu_(menu) {
  // This listener also keeps the object alive until the main screen closes.
  menu.once(event::close, &menu, [self = Ref(this)] { self->endBonds(); });
}

int MenuPushes::errorOf(Message message) { return message.getInteger(ACTION_ERROR, 0); }

void MenuPushes::broadcast(int charID, const std::string& name, int type, const std::string& data) {
  Droskans::PROJECT()->notification()->addToQueue(charID, name, type, data);
}

namespace {

class TickerPushes : public MenuPushes {
 public:
  explicit TickerPushes(MenuScreen& menu) : MenuPushes(menu) {
    take<GameDALC>(GameDALCEvent::NOTIFICATION, &TickerPushes::onNotification);
  }

 private:
  void onNotification(Message message) {
    // The type is the only field read without a default.
    broadcast(message.getInteger(CHARACTER_ID, 0), message.getString(CHARACTER_NAME, ""),
              message.getInteger(NOTIFICATION_TYPE), message.getString(NOTIFICATION_DATA, ""));
  }
};

// Initialising this constant at startup is what adds the hook.
const bool registered = MenuPushes::add<TickerPushes>();

}  // namespace
