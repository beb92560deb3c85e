#include "dalcs/PvPDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/game/GameSprite.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Clicks.h"
#include "utility/Format.h"

namespace {

// Shows how long the player has been waiting for a live battle. Clicking it lets the player leave
// the queue.
class PvPQueueWindow : public GameSprite {
 public:
  PvPQueueWindow() {
    Art::fill(*this, "PvPQueueWindow");
    Util::makeClickable(*this, {.over = 60});
    Util::onClick(*this, this, &PvPQueueWindow::askToLeave);
    showTime();
    Timer::every(1000, this, [this] {
      ++secondsWaited_;
      showTime();
    });
  }

 private:
  void showTime() { child<TextField>("timeTxt").setText(Util::timeFormat(secondsWaited_)); }

  // The dialog doesn't block clicks on this window, so it may already be open.
  void askToLeave() {
    if (question_) return;
    question_ = DialogManager::ask(LangBook::lookupString("pvp", "leave_queue_title"),
                                   LangBook::lookupString("pvp", "leave_queue_msg"), this,
                                   &PvPQueueWindow::leaveQueue);
  }

  static void leaveQueue() {
    player().setInQueue(false);
    PvPDALC::doQueueLeave();
  }

  Weak<RevampedDialogWindow> question_;
  int secondsWaited_ = 0;
};

const AtStartup registration([] {
  MenuOpeners::get().pvpQueue = [] { return make<PvPQueueWindow>(); };
});

}  // namespace
