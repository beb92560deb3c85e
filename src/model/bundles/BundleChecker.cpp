#include "model/bundles/BundleChecker.h"

#include "dalcs/BundleDALC.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/Bundles.h"
#include "model/character/Character.h"
#include "model/character/PlayerSession.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "utility/Dates.h"

namespace {

class DayCounter : public Dispatcher {
 public:
  void start() {
    day_ = today();
    ServerPlugin::globalTimer().on(event::timer, this, &DayCounter::onSecond);
    BundleDALC::on(BundleDALCEvent::UPDATE_BUNDLES, this, &DayCounter::onBundles);
  }

 private:
  // Returns the current day. The day changes five seconds after midnight, in case the server's
  // clock is slow.
  static double today() {
    constexpr double margin = 5000;  // milliseconds
    return Util::utcDay(Util::dateToNumber() - margin);
  }

  // Requests new counters at the start of each day. Compares dates instead of counting seconds,
  // because the timer stops while the computer sleeps.
  void onSecond() {
    const double day = today();
    if (day == day_) return;

    day_ = day;
    // onBundles() receives the answer.
    ask(BundleDALC::doUpdateBundles(), this, [] {}, {.loading = false, .showError = false});
  }

  // Replaces the player's counters, but keeps the store's prices, which aren't part of the message.
  void onBundles(DALCEvent& message) {
    Character* player = Character::current();
    if (!player || message.esob.has(EsConstants::ACTION_ERROR)) return;

    const std::shared_ptr<Bundles> bundles = Bundles::fromEsObject(message.esob);
    if (!bundles) return;

    if (player->bundles()) bundles->setIapData(player->bundles()->iapData());
    player->setBundles(bundles);
    dispatch(event::change);
  }

  double day_ = 0;  // day of the player's counters
};

DayCounter& dayCounter() {
  static const Ref<DayCounter> counter = make<DayCounter>();
  return *counter;
}

const bool registered = PlayerSession::onEnd([] { dayCounter().endBonds(); });

}  // namespace

bool BundleChecker::isFreeBagAvailable() {
  const Record<BundleRef> bag = BundleBook::lookup(VariableBook::notificationBundleID());
  if (!bag || bag->limitRef.limitType != BundleLimitType::FREEPERDAY) return false;

  // Until the server has sent the player's counters, assume that the bag is still available.
  const Character* player = Character::current();
  const bool isLeft = !player->bundles() || bag->calculateBuysRemaining() > 0;
  return isLeft && player->railManager()->tutorialComplete();
}

void BundleChecker::createInternalTimer() { dayCounter().start(); }
Dispatcher& BundleChecker::internalDispatcher() { return dayCounter(); }
