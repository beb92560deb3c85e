/*
 * Restores store purchases one at a time. A start locks the window, loads the bundle counters if
 * the player has none, and asks the store for its purchases, which become the queue `results_`.
 * next() hands over one entry, and the answer returns to next() through afterMessages(), so a
 * restore begins only after the messages of the previous one are closed. An empty queue leads to
 * finish(), which updates the bundles and closes the window.
 */
#include "ui/more/RestoreTransactions.h"

#include "dalcs/BundleDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/Waiting.h"
#include "ui/item/ItemListWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/payment/Purchase.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"

namespace {

// Returns a window that starts as soon as it is shown, or null if there is nothing to restore.
Ref<GameSprite> openIfPending() {
  if (!Purchase::instance().pendingPurchases()) return nullptr;

  const auto window = make<RestoreTransactions>();
  // The start waits for the stage, because the requests and messages that follow are given this
  // window as their parent.
  window->once(event::toStage, window.get(), &RestoreTransactions::forceRestore);
  return window;
}

const AtStartup registration([] { MenuOpeners::get().restorePurchases = openIfPending; });

// Compares the player's current gold and credits with the totals in the reply. A total missing
// from the reply counts as 0, so a player with 500 gold doesn't match a reply without gold.
bool hasTotalsOf(const ServerObject& reply) {
  return player().gold() == reply.getInteger(EsConstants::CHARACTER_GOLD, 0) &&
         player().credits() == reply.getInteger(EsConstants::CHARACTER_CREDITS, 0);
}

}  // namespace

RestoreTransactions::RestoreTransactions() : BasicWindow({.title = "Restore Transactions"}) {
  const Ref<Sprite> panel = Art::create("RestoreTransactions");
  panel->child<TextField>("descTxt").setText(
      "Restore any previous uncompleted\nin-app transactions");
  Util::onClick(panel->child("restoreBtn"), this, [this] { start(); });
  setContent(panel);
}

void RestoreTransactions::forceRestore() {
  content().child("restoreBtn").setVisible(false);
  start();
}

void RestoreTransactions::start() {
  // closeWindow() checks the same flag, so neither a second click nor the close button can
  // interrupt a run. Nothing resets it, so a window runs only once.
  if (locked_) return;
  locked_ = true;
  Util::disableButton(&closeBtn());
  Util::disableButton(&content().child("restoreBtn"));

  // Restore the purchases even if their counters can't be loaded.
  const auto goOn = [this] { loadInventory(); };
  if (player().bundles())
    goOn();
  else
    ask(BundleDALC::doUpdateBundles(), this, goOn, {.showError = false, .failed = goOn});
}

void RestoreTransactions::loadInventory() {
  Purchase::instance().loadInventory(
      nullptr, behindLoading<PurchaseEvent>(this, [this](auto& answer) { onInventory(answer); }));
}

void RestoreTransactions::onInventory(PurchaseEvent& event) {
  // The entries are copied because they are used up over several later callbacks.
  results_.assign(event.data.begin(), event.data.end());

  // After an error, the list is empty even if there are purchases.
  if (event.success && results_.empty()) DialogManager::showErrorCode(ErrorCode::NO_TRANSACTION);

  // The store may already have shown a message with the reason.
  const bool hasShownReason = DialogManager::getLastDialog() != this;
  if (!event.success && !hasShownReason)
    DialogManager::showError(LangBook::lookupString("error", "inapp_error"));

  // This also follows an error or an empty list: next() then finds no entries and closes the
  // window once the message is gone.
  afterMessages();
}

void RestoreTransactions::next() {
  if (results_.empty()) return finish();
  // The entry is removed only after the call, because pop_front() destroys the object that front()
  // refers to.
  Purchase::instance().restoreIAP(results_.front(), this, {this, &RestoreTransactions::onRestored});
  results_.pop_front();
}

void RestoreTransactions::onRestored(PurchaseEvent& event) {
  // Without `bought` there is nothing to show, but the queue still continues.
  if (event.bought) showBought(event);
  if (MenuScreen* menu = MenuScreen::current()) menu->updateStarterPack();
  afterMessages();
}

void RestoreTransactions::showBought(const PurchaseEvent& event) {
  AudioManager::playSound(SoundRef::PURCHASE);
  // Items are listed in a window of their own. With an empty list, the message appears only if the
  // player already has the totals from the reply.
  if (!event.bought->empty())
    DialogManager::showDialog(make<RevampedItemSelectWindow>(*event.bought), this);
  else if (hasTotalsOf(*event.esob))
    DialogManager::showMessage(LangBook::lookupString("general", "purchased"),
                               LangBook::lookupString("more", "purchase_restore_msg"));
}

// Waits until the player has closed all messages before restoring the next purchase.
void RestoreTransactions::afterMessages() {
  DisplayObject* top = DialogManager::getLastDialog();
  if (!top || top == this) return next();
  // Checks again from the beginning, because another message may be on top now. Two stacked
  // messages therefore take two rounds.
  top->once(event::removed, this, [this] { Loop::nextFrame(this, [this] { afterMessages(); }); });
}

void RestoreTransactions::closeWindow() {
  // A close before the start still goes through finish(), so the bundles are updated in that case
  // too.
  if (locked_) return;
  locked_ = true;
  finish();
}

// Updates the bundles before the window closes.
void RestoreTransactions::finish() {
  // Calls the base class directly, because the override would return at once while `locked_` is
  // set. A failed update also leads here, so it can't keep the window open.
  const auto leave = [this] { BasicWindow::closeWindow(); };
  ask(BundleDALC::doUpdateBundles(), this, leave, {.showError = false, .failed = leave});
}
