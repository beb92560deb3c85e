#pragma once

#include <vector>

#include "es/ServerObject.h"

// When the player may watch the video of an offer again.
struct VideoOfferData {
  int offerID = 0;
  double expiration = 0;

  static VideoOfferData fromEsObject(const ServerObject& object);
};

class VideoOffers {
 public:
  const VideoOfferData* getVideoData(int offerID) const;
  void setVideoData(const VideoOfferData& data);
  // The offers of a group that have to wait; all of them wait for the first one.
  std::vector<VideoOfferData> getCurrentVideoDataForGroup(std::string_view groupID) const;

 private:
  std::vector<VideoOfferData> offers_;
};
