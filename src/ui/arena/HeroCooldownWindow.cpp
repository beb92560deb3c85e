/*
 * Counts down a pet's rest once a second, and ends the cooldown when the time is up or the player
 * has paid. Both ways lead to takeOffCooldown(), which stops the clock, clears the cooldown in the
 * arena's record and unlocks the portrait that was passed in. Paying goes from the button through
 * confirmRecharge() to recharge(), which asks the server.
 */
#include "ui/arena/HeroCooldownWindow.h"

#include <cmath>

#include "dalcs/EventDALC.h"
#include "model/arena/ArenaPlayerInfo.h"
#include "model/battle/Roster.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetRef.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

int rechargePrice() { return VariableBook::arenaPetCooldoownCost(); }

}  // namespace

HeroCooldownWindow::HeroCooldownWindow(int eventType, PetPortrait& portrait,
                                       std::shared_ptr<ArenaPlayerInfo> arena)
    : BasicWindow({.title = "Hero Cooldown"}),
      eventType_(eventType),
      pet_(portrait.petData()),
      portrait_(&portrait),
      arena_(std::move(arena)),
      clock_(Timer::every(1000, this, [this] { showTime(); })) {
  setContent(createContent());
  // Shows the time now instead of after the first second. If the rest is already over, this calls
  // takeOffCooldown(), which needs both the content and clock_.
  showTime();
}

Ref<Sprite> HeroCooldownWindow::createContent() {
  const Ref<Sprite> content = Art::create("HeroCooldownWindowContent");
  Util::setFittedText(content->child<TextField>("nameTxt"), pet_->name());
  // This is a second portrait of the same pet; portrait_ stays where it is.
  Util::showIn(content->child("placeholderPet"), make<PetPortrait>(pet_));
  Util::onClick(content->child("profileBtn"), this,
                [this] { DialogManager::showDialog(make<PetWindow>(pet_), this); });

  StateButton& recharge = content->child<StateButton>("rechargeBtn");
  Util::setButtonCost(recharge, rechargePrice(),
                      CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_CREDITS));
  Util::onClick(recharge, this, &HeroCooldownWindow::confirmRecharge);
  return content;
}

void HeroCooldownWindow::showTime() {
  // Rounds up, so that the pet isn't shown as ready too early: with 0.2 s left the window still
  // shows one second, and only 0 or less ends the cooldown.
  const double seconds = std::ceil(Roster::secondsOfRest(*pet_, arena_.get()));
  if (seconds <= 0)
    takeOffCooldown();
  else
    Util::setFittedText(content().child<TextField>("rechargeTxt"),
                        "TIME REMAINING: " + Util::timeFormat(seconds));
}

void HeroCooldownWindow::confirmRecharge() {
  const std::string question = LangBook::lookupString(
      "arena", "recharge", pet_->petRef()->name(), Util::numberFormat(rechargePrice()),
      ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_CURRENCY));
  DialogManager::ask(LangBook::lookupString("general", "confirm"), question, this,
                     [this] { recharge(); });
}

void HeroCooldownWindow::recharge() {
  // Reading the response deducts the price from the player's record.
  const auto pay = [](DALCEvent& reply) { EventCustomActionResponse::fromEsob(reply.esob); };
  // takeOffCooldown() handles the reply, so the payment itself doesn't free the pet before the
  // server has answered.
  ask(EventDALC::doEventCustomAction(EventActionRemoveCooldown(eventType_, pet_->uid())), this,
      &HeroCooldownWindow::takeOffCooldown, {.apply = pay});
}

void HeroCooldownWindow::takeOffCooldown() {
  // Otherwise the next tick would find no time left, and repeat these steps and the flash every
  // second.
  clock_->stop();
  // The record is shared, so its other holders see the change as well.
  arena_->resetCooldownEndTime(pet_->uid());
  // The window holds the portrait weakly, and it may have gone in the meantime.
  if (portrait_) {
    portrait_->setCooldown(0);
    portrait_->unlock();
  }
  Util::disableButton(&content().child("rechargeBtn"));
  Util::setFittedText(content().child<TextField>("rechargeTxt"),
                      Util::upperCase(pet_->name()) + " IS READY");
  content().child("night").setVisible(false);
  Util::flash(&content().child("placeholderPet"));
}
