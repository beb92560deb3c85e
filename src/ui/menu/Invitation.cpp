/*
 * Sends the request for an invitation and reports success or the error in a dialog on the caller's
 * layer, replacing the standard error message.
 */
#include "ui/menu/Invitation.h"

#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

void awaitInvitation(const Request& request, const std::string& thanks, int layer) {
  // Copies the arguments, because the answer arrives after this function has returned.
  ask(request, MenuScreen::current(),
      [=] {
        DialogManager::showDialog(
            make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK,
                                       LangBook::lookupString("general", "success"), thanks),
            nullptr, false, layer);
      },
      {.showError = false, .failed = [layer](DALCEvent& reply) {
         DialogManager::showErrorCode(reply.error(), false, layer);
       }});
}
