#include <span>

#include "dalcs/GuildDALC.h"
#include "model/assets/AssetURL.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildStanding.h"
#include "model/job/Jobs.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/building/GuildBuildingWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"

using namespace EsConstants;

namespace {

std::string goldText(double amount) { return Util::numberFormat(amount) + " Gold"; }

// Shows today's gold with a button to collect it, or the time until more gold is available.
class GuildTreasuryWindowContent : public GameSprite {
 public:
  GuildTreasuryWindowContent() {
    Art::fill(*this, "GuildTreasuryWindowContent");
    Util::showPicture(child("placeholderGold"),
                      std::string(AssetURL::SERVICE_THUMBNAIL) + "Gold2.png");
    countdown_ = make<CountDownTimer>(&child<TextField>("countdownTxt"));
    setShown(offer, false);
    setShown(waiting, false);
  }

  DisplayObject& goldBtn() const { return child("goldBtn"); }

  // Shows the gold if it can be collected now, or else the time until the next collection.
  void setState(double nextCollection, int amount = 0, bool canCollect = false) {
    if (counting_) counting_->stop();
    counting_ = nullptr;

    amount_ = canCollect ? amount : 0;
    child<TextField>("goldTxt").setText(goldText(amount));
    Util::enableButton(&goldBtn(), !player().jobs()->collectedFromTreasury);
    setShown(offer, canCollect);
    setShown(waiting, !canCollect);

    if (canCollect)
      countdown_->stop();
    else
      countdown_->setCountDownTo(nextCollection);
  }

  // Counts the gold down to 0, and then shows the time until the next collection.
  void animateGoldUpdate(double nextCollection) {
    if (amount_ <= 0) {
      setState(nextCollection);
      return;
    }

    constexpr int ticks = 53, tickMilliseconds = 25;
    const int step = std::max(1, amount_ / ticks);
    counting_ =
        make<CountDownTimer>(&child<TextField>("goldTxt"), goldText, tickMilliseconds, step);
    counting_->once(event::complete, this, [this, nextCollection] { fadeOver(nextCollection); });
    counting_->setCountDown(amount_);
    amount_ = 0;
  }

 private:
  using Parts = std::span<const char* const>;
  static constexpr const char *offer[] = {"goldTxt", "goldBtn", "placeholderGold", "shine"},
                              *waiting[] = {"availableTxt", "countdownTxt", "hourglass"};

  void setShown(Parts parts, bool shown) {
    for (const char* name : parts) {
      DisplayObject& part = child(name);
      Tween::stop(&part);  // the part may still be fading
      part.setAlpha(1);
      part.setVisible(shown);
    }
  }

  // Fades out the offer, and then fades in the time until the next collection.
  void fadeOver(double nextCollection) {
    constexpr double seconds = 0.5;
    for (const char* name : offer) {
      DisplayObject* part = &child(name);
      animate(part, seconds, {.alpha = 0}, {.done = [part] { part->setVisible(false); }});
    }

    setShown(waiting, true);
    constexpr double delay = seconds;
    for (const char* name : waiting) Util::fadeIn(&child(name), seconds, delay);
    countdown_->setCountDownTo(nextCollection);
  }

  int amount_ = 0;                 // gold that can be collected
  Ref<CountDownTimer> countdown_;  // shows the time until the next collection
  Ref<CountDownTimer> counting_;   // counts down the collected gold, or null
};

void credit(DALCEvent& reply) {
  const int gold = reply.esob.getInteger(GUILD_TREASURY_GOLD_COLLECTED, 0);
  player().setGold(reply.esob.getInteger(CHARACTER_GOLD, player().gold() + gold));
  player().jobs()->collectedFromTreasury = true;
  noteTreasuryCollect(reply.esob);

  AudioManager::playSound(SoundRef::PURCHASE);
  GameAnalytics::track(GameAnalyticsEventIDs::USE_TREASURY, {{"gold", gold}});
}

// Lets the player collect the treasury's gold. RevampedGuildPage shows the errors.
class GuildTreasuryWindow : public GuildBuildingWindow {
 public:
  explicit GuildTreasuryWindow(GuildBuilding& treasury)
      : GuildBuildingWindow(LangBook::lookupString("title", "treasury"), treasury) {
    setContent(content_);
    Util::onClick(content_->goldBtn(), this, &GuildTreasuryWindow::doCollectTreasuryGold);
    GuildDALC::on(GuildDALCEvent::GET_TREASURY_INFO, this, &GuildTreasuryWindow::onInfo);
    serverContent_ = &ServerContent::forListener(*content_, GuildDALC::doGetTreasuryInfo,
                                                 {.loading = false, .showError = false});
  }

 private:
  void onLevelChange() override { GuildDALC::doGetTreasuryInfo(); }

  void onInfo(DALCEvent& message) {
    if (message.error())
      close();
    else
      showInfo(message.esob);
  }

  void showInfo(const ServerObject& info) {
    content_->setState(info.getNumber(GUILD_TREASURY_NEXT_REFRESH),
                       calculateTreasuryGold(building_->level()),
                       info.getBoolean(GUILD_TREASURY_CAN_COLLECT));
    serverContent_->settle();
  }

  void doCollectTreasuryGold() {
    Util::disableButton(&content_->goldBtn());
    ask(GuildDALC::doCollectTreasuryGold(), this, &GuildTreasuryWindow::onCollected,
        {.loading = false,
         .apply = [](DALCEvent& reply) { credit(reply); },
         .failed = Handler(this, &GuildTreasuryWindow::onRefused)});
  }

  void onCollected(DALCEvent& reply) {
    content_->animateGoldUpdate(reply.esob.getNumber(GUILD_TREASURY_NEXT_REFRESH));
  }

  void onRefused(DALCEvent& reply) {
    // If the gold has already been collected, the reply says when there will be more.
    const bool saysWhen = reply.error() == ErrorCode::GUILD_TREASURY_CANNOT_COLLECT &&
                          reply.esob.has(GUILD_TREASURY_NEXT_REFRESH);
    if (!saysWhen) {
      close();
      return;
    }

    noteTreasuryCollect(reply.esob);
    showInfo(reply.esob);
  }

  const Ref<GuildTreasuryWindowContent> content_ = make<GuildTreasuryWindowContent>();
  ServerContent* serverContent_ = nullptr;
};

}  // namespace

void openGuildTreasury(GuildBuilding& vault) {
  DialogManager::showDialog(make<GuildTreasuryWindow>(vault));
}
