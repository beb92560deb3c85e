/*
 * Keeps at most one cooldown entry per offer, and combines these entries with the catalogue's
 * groups to find the offers of a group that are still on cooldown.
 */
#include "model/supersonic/VideoOffers.h"

#include "es/EsConstants.h"
#include "model/supersonic/VideoOfferBook.h"
#include "plugins/ServerPlugin.h"

VideoOfferData VideoOfferData::fromEsObject(const ServerObject& object) {
  return {object.getInteger(EsConstants::VIDEO_OFFER_ID),
          object.getNumber(EsConstants::VIDEO_OFFER_RENEW_DATE)};
}

// The pointer leads into `offers_`, so it can dangle once setVideoData() appends another entry.
const VideoOfferData* VideoOffers::getVideoData(int offerID) const {
  for (const VideoOfferData& offer : offers_)
    if (offer.offerID == offerID) return &offer;
  return nullptr;
}

void VideoOffers::setVideoData(const VideoOfferData& data) {
  for (VideoOfferData& offer : offers_)
    if (offer.offerID == data.offerID) {
      offer = data;
      return;
    }
  offers_.push_back(data);
}

// Only a cooldown that hasn't ended yet is current.
std::vector<VideoOfferData> VideoOffers::getCurrentVideoDataForGroup(
    std::string_view groupID) const {
  std::vector<VideoOfferData> onCooldown;
  for (const Record<VideoOfferRef>& offer : VideoOfferBook::lookupByGroupID(groupID)) {
    const VideoOfferData* data = getVideoData(offer->id());
    // An offer without an entry isn't on cooldown, nor is one whose date equals the current time.
    if (data && data->expiration > ServerPlugin::getDate()) onCooldown.push_back(*data);
  }
  return onCooldown;
}
