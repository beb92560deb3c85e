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
    asked_ = false;
    ServerPlugin::globalTimer().on(event::timer, this, &DayCounter::onSecond);
    BundleDALC::on(BundleDALCEvent::UPDATE_BUNDLES, this, &DayCounter::onBundles);
  }

  void refresh() {
    if (std::exchange(asked_, true)) return;
    ask(BundleDALC::doUpdateBundles(), this, [this] { asked_ = false; },
        {.loading = false, .showError = false, .untilAnswered = true});
  }

 private:
  static double today() { return Util::utcDay(Util::dateToNumber()); }

  // By the calendar: no second ticks while the machine sleeps. The server's day may begin a little
  // later than the game's.
  void onSecond() {
    if (std::exchange(day_, today()) == today()) return;
    refresh();
    for (const double seconds : {5, 60}) Loop::later(seconds, this, [this] { refresh(); });
  }

  // An error says nothing about what was bought, and a new list nothing about the store's prices.
  void onBundles(DALCEvent& news) {
    Character* player = Character::current();
    if (!player || news.esob.has(EsConstants::ACTION_ERROR)) return;
    const std::shared_ptr<Bundles> bundles = Bundles::fromEsObject(news.esob);
    if (!bundles) return;
    if (player->bundles()) bundles->setIapData(player->bundles()->iapData());
    player->setBundles(bundles);
    dispatch(event::change);
  }

  double day_ = 0;
  bool asked_ = false;
};

DayCounter& dayCounter() {
  static const Ref<DayCounter> counter = make<DayCounter>();
  return *counter;
}

const bool forgets = PlayerSession::onEnd([] { dayCounter().endBonds(); });

}  // namespace

bool BundleChecker::isFreeBagAvailable() {
  const Character* player = Character::current();
  const Record<BundleRef> bag = BundleBook::lookup(VariableBook::notificationBundleID());
  if (!player || !bag || bag->limitRef.limitType != BundleLimitType::FREEPERDAY) return false;
  return (!player->bundles() || bag->calculateBuysRemaining() > 0) &&
         player->railManager()->tutorialComplete();
}

void BundleChecker::createInternalTimer() { dayCounter().start(); }
void BundleChecker::refresh() { dayCounter().refresh(); }
Dispatcher& BundleChecker::internalDispatcher() { return dayCounter(); }
