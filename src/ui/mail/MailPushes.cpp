/*
 * Keeps the mail indicator current while a menu exists. The constructor listens for new messages
 * and also requests the inbox once, so that messages from before are counted too.
 */
#include "dalcs/MailDALC.h"
#include "ui/mail/MailWindow.h"
#include "ui/menu/MenuPushes.h"

namespace {

// Updates the badge of the mail icon and the open inbox when new messages arrive.
class MailPushes : public MenuPushes {
 public:
  explicit MailPushes(MenuScreen& menu) : MenuPushes(menu) {
    take<MailDALC>(MailDALCEvent::NEW_MESSAGE, &MailPushes::onNewMailMessage);
    ask(MailDALC::doGetMessages(), this, &MailPushes::onMessagesReceived,
        {.loading = false, .showError = false});
  }

 private:
  void onNewMailMessage(Message) {
    // A new message always turns the indicator on, without looking at the rest of the inbox.
    MailWindow::showIndicator(true);
    MailWindow::refreshOpen(MailWindow::KEEP_POSITION, {.loading = false, .showError = false});
  }
  void onMessagesReceived(DALCEvent& reply) {
    const auto messages = InboxMessageData::listFromEsObject(reply.esob);
    MailWindow::showIndicator(MailWindow::determineVisibilityOfIndicator(messages));
  }
};

// Registers the class during static initialisation, so no other code has to name it.
const bool registered = MenuPushes::add<MailPushes>();

}  // namespace
