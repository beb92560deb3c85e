/*
 * Sends two requests about video offers: one asks for an offer's data by its integer id, the other
 * takes the whole offer and sends its id and group ID.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class VideoOfferRef;

class VideoOfferDALC : public DALC<VideoOfferDALC, ServerPlugin::VIDEO_OFFER_DALC> {
 public:
  static constexpr Action GET_VIDEO_OFFER_DATA{1, "GET_VIDEO_OFFER_DATA"},
      DO_VIDEO_OFFER{2, "DO_VIDEO_OFFER"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<int> doGetVideoOfferData{GET_VIDEO_OFFER_DATA,
                                                   EsConstants::VIDEO_OFFER_ID};
  static Request doVideoOffer(const VideoOfferRef& offer);
};

using VideoOfferDALCEvent = VideoOfferDALC;
