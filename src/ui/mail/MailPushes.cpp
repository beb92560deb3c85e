#include "dalcs/MailDALC.h"
#include "model/mail/InboxMessageData.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/MenuPushes.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

namespace {

class MailPushes : public MenuPushes {
 public:
  explicit MailPushes(MenuScreen& menu);

 private:
  void onNewMailMessage(Message news);
};

MailPushes::MailPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<MailDALC>(MailDALCEvent::NEW_MESSAGE, &MailPushes::onNewMailMessage);
  ask(MailDALC::doGetMessages(), this,
      [this](DALCEvent& reply) {
        const auto inbox = InboxMessageData::listFromEsObject(reply.esob);
        if (!std::ranges::all_of(inbox, &InboxMessageData::isOpened)) onNewMailMessage(reply.esob);
      },
      {.loading = false, .showError = false});
}

void MailPushes::onNewMailMessage(Message) {
  menu_.mailBtn().homePageIcon().makeIndicatorVisible(true);
}

const bool entered = MenuPushes::enter<MailPushes>();

}  // namespace
