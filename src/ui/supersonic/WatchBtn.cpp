/*
 * Offers one rewarded video and counts down while the offer's group has to wait. The waiting times
 * live in the player's videoOffers(), which storeState() fills from server replies. update() only
 * reads them, on each tick of the global timer and after a reply. A click runs through watch() to
 * the ad, whose reward callback runs claim(); the server's answer then brings the item and the new
 * waiting time.
 */
#include "ui/supersonic/WatchBtn.h"

#include "dalcs/VideoOfferDALC.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/supersonic/VideoOffers.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/supersonic/Supersonic.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "utility/Format.h"

namespace {

// These captions start with spaces to leave room for the icon.
constexpr const char *WATCH = "     Watch", *BEFORE_TIME = "    ";

// Stores when the player can watch the next video.
void storeState(DALCEvent& reply) {
  player().videoOffers().setVideoData(VideoOfferData::fromEsObject(reply.esob));
}

// Requests the reward for a video that the player has watched, even if the button no longer exists.
void claim(const VideoOfferRef& offer, const Weak<WatchBtn>& button) {
  const auto takeReward = [button](DALCEvent& reply) {
    if (const Ref<ItemData> item = ItemData::fromEsObject(reply.esob)) {
      player().addItem(item);
      DialogManager::showItemData(item);
    }
    // Must come before update(), which reads the new waiting time from the player.
    storeState(reply);
    if (button && !button->isRemoved()) button->update();
  };
  ask(VideoOfferDALC::doVideoOffer(offer), Character::current(), takeReward);
}

}  // namespace

Ref<WatchBtn> WatchBtn::forBundle(int bundleID) {
  const auto offer = AppInfo::isMobile() ? VideoOfferBook::lookupByBundleID(bundleID) : nullptr;
  return offer ? make<WatchBtn>(offer) : nullptr;
}

WatchBtn::WatchBtn(Record<VideoOfferRef> offer) : offer_(std::move(offer)) {
  Art::fill(*this, "WatchBtn");
  button_ = &child<StateButton>("watchBtn");
  child("videoIcon").mouseEnabled = false;
  Util::setButtonText(*button_, WATCH);
  // The button stays disabled until update() finds the offer's data.
  Util::disableButton(button_);
  button_->on(event::click, this, &WatchBtn::watch);
  ServerPlugin::globalTimer().on(event::timer, this, &WatchBtn::update);

  if (player().videoOffers().getVideoData(offer_->id()))
    WatchBtn::update();
  else
    requestState();
}

void WatchBtn::requestState() {
  // Answers about other offers have the same action code.
  const auto isOurs = [id = offer_->id()](const ServerObject& reply) {
    // A reply without an ID counts as ours, because the default is our own ID.
    return reply.getInteger(EsConstants::VIDEO_OFFER_ID, id) == id;
  };
  ask(VideoOfferDALC::doGetVideoOfferData(offer_->id()), this, &WatchBtn::update,
      {.loading = false, .accepts = isOurs, .apply = [](DALCEvent& reply) { storeState(reply); }});
}

void WatchBtn::update() {
  const VideoOffers& offers = player().videoOffers();
  if (!offers.getVideoData(offer_->id())) return;  // not loaded yet

  // The wait applies to the whole group, so a current entry of another offer in it also blocks
  // this button.
  const std::vector<VideoOfferData> waiting = offers.getCurrentVideoDataForGroup(offer_->groupID());
  ready_ = waiting.empty();
  Util::enableButton(button_);  // even during the countdown, when watch() ignores clicks
  Util::adjustColor(this, ready_ ? 0 : 0.5);
  if (ready_) {
    Util::setButtonText(*button_, WATCH);
  } else {
    // The remaining time is in milliseconds and is passed on in seconds, so 90000 becomes 90.
    const double millisecondsLeft = waiting.front().expiration - ServerPlugin::getDate();
    Util::setButtonText(*button_, BEFORE_TIME + Util::timeFormat(millisecondsLeft / 1000));
  }
}

void WatchBtn::watch() {
  if (!ready_) return;

  AudioManager::playClick();
  // The callback keeps the offer itself but only a weak reference to the button, because the video
  // may end after the button is gone.
  const auto reward = [offer = offer_, button = Weak(this)] { claim(*offer, button); };
  Supersonic::showAd("Item_Store", Character::current(), reward);
}
