/*
 * Builds the video offer request by hand, because one offer fills two keys: its id as an integer
 * and its group ID as a string.
 */
#include "dalcs/VideoOfferDALC.h"

#include "model/supersonic/VideoOfferBook.h"

Request VideoOfferDALC::doVideoOffer(const VideoOfferRef& offer) {
  return send(DO_VIDEO_OFFER, ServerObject()
                                  .setInteger(EsConstants::VIDEO_OFFER_ID, offer.id())
                                  .setString(EsConstants::VIDEO_OFFER_GROUP_ID, offer.groupID()));
}
