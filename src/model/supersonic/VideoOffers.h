#pragma once

#include <vector>

#include "es/ServerObject.h"

// The time when the player can watch an offer's video again.
struct VideoOfferData {
  int offerID = 0;
  double expiration = 0;

  static VideoOfferData fromEsObject(const ServerObject& object);
};

class VideoOffers {
 public:
  const VideoOfferData* getVideoData(int offerID) const;
  void setVideoData(const VideoOfferData& data);
  // Returns the offers in this group that are on cooldown. If there are any, the whole group is
  // unavailable.
  std::vector<VideoOfferData> getCurrentVideoDataForGroup(std::string_view groupID) const;

 private:
  std::vector<VideoOfferData> offers_;
};
